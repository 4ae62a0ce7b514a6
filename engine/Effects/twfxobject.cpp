#include "twfxobject.h"

#include "twdiagnostics.h"
#include "twfxloadobject.h"
#include "twfxmeshelement.h"
#include "twfxparticleelement.h"
#include "twfxplelement.h"
#include "twkernel.h"

CTwFXObject::CTwFXObject()
{
    m_nObjectType = TW_FX_OBJECT;
    m_nShadowType = 0;
    m_bInstancing = false;
    m_bShow = true;
}

static std::unique_ptr<CTwFXElement> CreateInstanceOf(const CTwFXElement* pTemplate)
{
    switch (pTemplate->GetType()) {
    case FX_ELEMENT_MESH:
        return std::make_unique<CTwFXMeshElement>(static_cast<const CTwFXMeshElement*>(pTemplate));
    case FX_ELEMENT_PARTICLE:
        return std::make_unique<CTwFXParticleElement>(static_cast<const CTwFXParticleElement*>(pTemplate));
    case FX_ELEMENT_POINT_LIGHT:
        return std::make_unique<CTwFXPointLightElement>(static_cast<const CTwFXPointLightElement*>(pTemplate));
    default:
        return nullptr;
    }
}

void CTwFXObject::CreateElements(CTwFXTemplate* pTemplate)
{
    TwAssert(m_pVecElement.empty(), "m_pVecElement.empty()");
    m_pTemplate = pTemplate;
    m_nTotalFrames = pTemplate->GetTotalFrames();
    for (const auto& pSource : pTemplate->GetElements()) {
        std::unique_ptr<CTwFXElement> pElement = CreateInstanceOf(pSource.get());
        if (!pElement)
            return;
        m_pVecElement.push_back(std::move(pElement));
        m_pVecElement.back()->CreateInstance();
    }
    SetPlayState(FX_STOP, 0);
}

CTwFXElement* CTwFXObject::GetElement(int n) const { return n >= 0 && n < GetElementCount() ? m_pVecElement[n].get() : nullptr; }

int CTwFXObject::SetFrame(DWORD nFrame)
{
    m_nFrame = nFrame;
    for (const auto& pElement : m_pVecElement)
        pElement->SetFrame(nFrame);
    return GetElementCount();
}

int CTwFXObject::SetPlayState(int nState, int nLoops)
{
    m_nState = nState;
    const DWORD nTick = CTwKernel::GetFXFrame();
    switch (nState) {
    case FX_PLAY:
        SetFrame(DWORD(-1));
        m_nStartTick = nTick;
        m_nLoops = nLoops >= 1 ? nLoops - 1 : nLoops;
        break;
    case FX_STOP:
        SetShow(false);
        ProcessElements();
        break;
    case FX_PAUSE:
        m_nPausedFrame = m_nFrame;
        break;
    case FX_RESUME:
        m_nStartTick = nTick - m_nPausedFrame;
        break;
    case FX_END_LOOPING:
        m_nLoops = 0;
        break;
    default:
        break;
    }
    return 1;
}

void CTwFXObject::Update()
{
    const DWORD nTick = CTwKernel::GetFXFrame();
    if (m_nState == FX_PLAY || m_nState == FX_RESUME || m_nState == FX_END_LOOPING) {
        m_nState = FX_PLAY;
        m_nFrame = nTick - m_nStartTick;
    } else if (m_nState == FX_STOP)
        SetShow(false);
    else if (m_nState == FX_PAUSE)
        m_nPausedFrame = m_nFrame;

    if (m_nFrame < m_nTotalFrames)
        return;
    if (m_nLoops == 0) {
        m_nState = FX_STOP;
        m_nFrame = m_nTotalFrames;
        return;
    }
    --m_nLoops;
    m_nStartTick = nTick;
    m_nFrame -= m_nTotalFrames;
}

void CTwFXObject::ProcessElements()
{
    for (const auto& pElement : m_pVecElement) {
        pElement->SetParentMatrix(&m_Matrix);
        pElement->Process(m_nFrame, m_fDistance);
    }
}

bool CTwFXObject::UpdateLinks(float fCameraDistance)
{
    CTwObject::UpdateLinks(fCameraDistance);
    m_fDistance = fCameraDistance;
    Update();
    ProcessElements();
    return true;
}

void CTwFXObject::SetShow(bool bShow)
{
    CTwObject::SetShow(bShow);
    for (const auto& pElement : m_pVecElement)
        if (bShow)
            pElement->Show();
        else
            pElement->Hide();
}

void CTwFXObject::Release()
{
    for (const auto& pElement : m_pVecElement)
        pElement->DeleteInstance();
}

bool CTwFXObject::GetBox(TwOBB* pBox)
{
    constexpr float fHalfSize = 1000;
    *pBox = TwOBB();
    pBox->vCenter = D3DXVECTOR3(m_Matrix.m[3]);
    for (int nAxis = 0; nAxis < 3; ++nAxis) {
        pBox->vAxis[nAxis] = D3DXVECTOR3(m_Matrix.m[nAxis]);
        pBox->fExtent[nAxis] = fHalfSize;
    }
    return true;
}
