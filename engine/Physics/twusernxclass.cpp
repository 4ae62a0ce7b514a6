#include "twusernxclass.h"

#include "twdiagnostics.h"
#include "twkernel.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"
#include "twphysicstrigger.h"
#include "winfile.h"

#include <cstring>

static void Report(const char* message)
{
    TwDebugPrint("Novodex : %s\n", message);
    TwAssert(false, "Novodex");
}

void CTwUserOutputStream::ReportError(int code, const char* message, const char*, int)
{
    constexpr int firstWarning = 205;
    if (code < firstWarning)
        Report(message);
}

int CTwUserOutputStream::ReportAssertion(const char* message, const char*, int)
{
    Report(message);
    return 0;   // go on
}

void CTwUserOutputStream::Print(const char* message) { Report(message); }

void CTwTriggerReport::onTrigger(NxShape& trigger, NxShape& other, int status)
{
    if (!trigger.appData || !other.appData)
        return;
    auto* pTrigger = static_cast<CTwPhysicsTrigger*>(trigger.userData);
    auto* pOther = static_cast<CTwPhysicsActorBase*>(other.GetActor().userData);
    if (pTrigger && pOther)
        pTrigger->OnTrigger(status, pOther);
}

void CTwUserDebugRenderer::renderData(const NxDebugRenderable& data)
{
    CTwKernel::GetInstance()->GetPhysicsMgr()->CollectDebugGeometry(data);
}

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

void CTwUserStream::ReadBuffer(void* data, UINT bytes) { TwAssert(m_pFile && fread(data, 1, bytes, m_pFile) == bytes, "fread"); }

NxStream& CTwUserStream::StoreBuffer(const void* data, UINT bytes)
{
    TwAssert(m_pFile && fwrite(data, 1, bytes, m_pFile) == bytes, "fwrite");
    return *this;
}

void CTwMemoryWriteBuffer::ReadBuffer(void*, UINT) { TwAssert(false, "CTwMemoryWriteBuffer::ReadBuffer"); }

NxStream& CTwMemoryWriteBuffer::StoreBuffer(const void* data, UINT bytes)
{
    const BYTE* pBytes = static_cast<const BYTE*>(data);
    m_Data.insert(m_Data.end(), pBytes, pBytes + bytes);
    return *this;
}

void CTwMemoryReadBuffer::ReadBuffer(void* data, UINT bytes)
{
    std::memcpy(data, m_pPosition, bytes);
    m_pPosition += bytes;
}

NxStream& CTwMemoryReadBuffer::StoreBuffer(const void*, UINT)
{
    TwAssert(false, "CTwMemoryReadBuffer::StoreBuffer");
    return *this;
}
