/*
 * Connects the physics SDK to the engine: messages go to the debug output, trigger events to the
 * trigger object and debug geometry to the manager. The streams carry mesh data to and from a file
 * or memory, with all typed values passing through ReadBuffer and StoreBuffer.
 */
#include "twusernxclass.h"

#include "twdiagnostics.h"
#include "twkernel.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"
#include "twphysicstrigger.h"
#include "winfile.h"

#include <cstring>

static void Report(const char* szMessage)
{
    TwDebugPrint("Novodex : %s\n", szMessage);
    TwAssert(false, "Novodex");
}

void CTwUserOutputStream::ReportError(int nCode, const char* szMessage, const char*, int)
{
    // Code 204 is still reported, 205 and above are dropped.
    constexpr int nFirstWarning = 205;
    if (nCode < nFirstWarning)
        Report(szMessage);
}

int CTwUserOutputStream::ReportAssertion(const char* szMessage, const char*, int)
{
    Report(szMessage);
    return 0;   // go on
}

void CTwUserOutputStream::Print(const char* szMessage) { Report(szMessage); }

void CTwTriggerReport::onTrigger(NxShape& trigger, NxShape& other, int nStatus)
{
    // Shapes created without an owner, such as the ground, end here.
    if (!trigger.appData || !other.appData)
        return;
    // The pointer comes back from void, so it must have been stored as exactly a
    // CTwPhysicsTrigger*. The other actor's user data is null once ReleaseActor has queued it,
    // which silences bodies that wait for their release.
    auto* pTrigger = static_cast<CTwPhysicsTrigger*>(trigger.userData);
    auto* pOther = static_cast<CTwPhysicsActorBase*>(other.GetActor().userData);
    if (pTrigger && pOther)
        pTrigger->OnTrigger(nStatus, pOther);
}

void CTwUserDebugRenderer::renderData(const NxDebugRenderable& data) { Kernel().GetPhysicsMgr()->CollectDebugGeometry(data); }

CTwUserOutputStream* GetUserOutputStream()
{
    static CTwUserOutputStream s_Stream;
    return &s_Stream;
}

CTwTriggerReport* GetUserTriggerReport()
{
    static CTwTriggerReport s_Report;
    return &s_Report;
}

CTwUserDebugRenderer* GetUserDebugRenderer()
{
    static CTwUserDebugRenderer s_Renderer;
    return &s_Renderer;
}

CTwUserStream::CTwUserStream(const char* szFile, bool bLoad) : m_pFile(OpenBinaryFile(szFile, bLoad ? "r" : "w")) {}

CTwUserStream::~CTwUserStream()
{
    if (m_pFile)
        fclose(m_pFile);
}

// The read happens inside the assert's argument, so that argument has to be evaluated in every
// build.
void CTwUserStream::ReadBuffer(void* pData, UINT nBytes) { TwAssert(m_pFile && fread(pData, 1, nBytes, m_pFile) == nBytes, "fread"); }

NxStream& CTwUserStream::StoreBuffer(const void* pData, UINT nBytes)
{
    TwAssert(m_pFile && fwrite(pData, 1, nBytes, m_pFile) == nBytes, "fwrite");
    return *this;
}

void CTwMemoryWriteBuffer::ReadBuffer(void*, UINT) { TwAssert(false, "CTwMemoryWriteBuffer::ReadBuffer"); }

// Appending may move the data, so GetData should be called only after the last store.
NxStream& CTwMemoryWriteBuffer::StoreBuffer(const void* pData, UINT nBytes)
{
    const BYTE* pBytes = static_cast<const BYTE*>(pData);
    m_Data.insert(m_Data.end(), pBytes, pBytes + nBytes);
    return *this;
}

// The buffer knows no length: the caller must not read more than was stored.
void CTwMemoryReadBuffer::ReadBuffer(void* pData, UINT nBytes)
{
    std::memcpy(pData, m_pPosition, nBytes);
    m_pPosition += nBytes;
}

NxStream& CTwMemoryReadBuffer::StoreBuffer(const void*, UINT)
{
    TwAssert(false, "CTwMemoryReadBuffer::StoreBuffer");
    return *this;
}
