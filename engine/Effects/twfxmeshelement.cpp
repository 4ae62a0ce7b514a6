#include "twfxmeshelement.h"

#include "twdatastream.h"
#include "twdiagnostics.h"
#include "twkernel.h"

CTwFXMeshElement::CTwFXMeshElement(const CTwFXMeshElement* pTemplate)
    : CTwFXElement(FX_ELEMENT_MESH, pTemplate), m_pData(pTemplate ? pTemplate->m_pData : std::make_shared<TwFXMeshData>())
{
    if (pTemplate && m_nLoadIndex != -1)
        Kernel().GetSkin(m_nLoadIndex);
}

CTwFXMeshElement::~CTwFXMeshElement() { ReleaseSkin(); }

void CTwFXMeshElement::ReleaseSkin()
{
    if (m_nLoadIndex != -1)
        Kernel().ReleaseSkin(m_nLoadIndex);
    m_nLoadIndex = -1;
}

int CTwFXMeshElement::Load(CTwDataStream* pStream)
{
    if (!CTwFXElement::Load(pStream) || !m_pData->Load(pStream, g_fFXFileVersion))
        return 0;
    ReleaseSkin();
    m_nLoadIndex = Kernel().ShareSkin(m_Name.c_str());
    m_bLacksFile = m_nLoadIndex == -1;
    if (m_bLacksFile)
        TwDebugPrint("%s load fail in FX\n", m_Name.c_str());
    return !m_bLacksFile;
}

int CTwFXMeshElement::CreateInstance()
{
    const bool bCreated = m_Instance.Create(m_nLoadIndex);
    m_nObject = m_Instance.GetObject();
    return bCreated;
}

void CTwFXMeshElement::DeleteInstance()
{
    m_Instance.Delete();
    m_nObject = -1;
}

void CTwFXMeshElement::Process(DWORD nFrame, float)
{
    if (!m_bVisible || m_nObject == -1 || !IsActiveAt(nFrame))
        return;
    EvaluateColor(nFrame);
    m_World = m_Instance.Update(*m_pData, {GetNormalizedTime(nFrame), GetRelativeFrame(nFrame), EvaluatePosition(nFrame),
                                           EvaluateRotation(nFrame), EvaluateScale(nFrame), m_Color, m_pParent});
}
