#include "twfxloadobject.h"

#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfxmeshelement.h"
#include "twfxparticleelement.h"
#include "twfxplelement.h"
#include "twkernel.h"
#include "twmemorystream.h"
#include "twprofile.h"

#include <cstring>

static std::unique_ptr<CTwFXElement> CreateElement(int nType)
{
    switch (nType) {
    case FX_ELEMENT_MESH:
        return std::make_unique<CTwFXMeshElement>(nullptr);
    case FX_ELEMENT_PARTICLE:
        return std::make_unique<CTwFXParticleElement>(nullptr);
    case FX_ELEMENT_POINT_LIGHT:
        return std::make_unique<CTwFXPointLightElement>(nullptr);
    default:
        return nullptr;
    }
}

int CTwFXTemplate::Load(const char* szFile)
{
    CTwMemLog::Begin(("Load FX : " + std::string(szFile)).c_str());
    const int nLoaded = LoadFromFile(szFile);
    CTwMemLog::End();
    if (nLoaded)
        m_FileName = szFile;
    return nLoaded;
}

int CTwFXTemplate::LoadFromFile(const char* szFile)
{
    void* pData;
    DWORD nSize;
    if (FAILED(LoadFile(szFile, &pData, &nSize)))
        return 0;
    CTwMemoryStream stream(pData, nSize);
    const int nLoaded = LoadFromStream(&stream);
    TwFreeFileData(pData);
    if (!nLoaded && !m_bLacksFile)
        TwTellFile("Load FX fail %s", szFile);
    return nLoaded;
}

int CTwFXTemplate::LoadFromStream(CTwDataStream* pStream)
{
    constexpr int nHeaderSize = 28, nVersionOffset = 24;
    char szHeader[nHeaderSize];
    int nElements;
    if (pStream->Read(szHeader, nHeaderSize, 0) != nHeaderSize)
        return 0;
    std::memcpy(&g_fFXFileVersion, szHeader + nVersionOffset, sizeof g_fFXFileVersion);
    if (!(g_fFXFileVersion > 0) || pStream->Read(&m_nTotalFrames, 4, 4) != 4 || pStream->Read(&nElements, 4, 4) != 4)
        return 0;
    for (int i = 0; i < nElements; ++i) {
        int nType;
        if (pStream->Read(&nType, 4, 4) != 4)
            return 0;
        std::unique_ptr<CTwFXElement> pElement = CreateElement(nType);
        if (!pElement || !pElement->Load(pStream)) {
            m_bLacksFile = pElement && pElement->LacksFile();
            return 0;
        }
        m_Elements.push_back(std::move(pElement));
    }
    return 1;
}

void CTwFXTemplate::AddRef()
{
    TwAssert(!IsRenderThread(), "!IsRenderThread()");
    ++m_nRefCount;
}

int CTwFXTemplate::Release()
{
    TwAssert(!IsRenderThread(), "!IsRenderThread()");
    return --m_nRefCount;
}
