#include "twfxparticleelement.h"

#include "twdatastream.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twparticle.h"

CTwFXParticleElement::CTwFXParticleElement(const CTwFXParticleElement* pTemplate) : CTwFXElement(FX_ELEMENT_PARTICLE, pTemplate)
{
    if (!pTemplate)
        return;
    m_nIterate = pTemplate->m_nIterate;
    m_nLoop = pTemplate->m_nLoop;
    m_nBounded = pTemplate->m_nBounded;
    if (m_nLoadIndex != -1)
        Kernel().AddParticleGroupRef(m_nLoadIndex);
}

CTwFXParticleElement::~CTwFXParticleElement()
{
    if (m_nParticleIndex != -1)
        Kernel().DeleteParticleObject(m_nParticleIndex);
    if (m_nLoadIndex != -1)
        Kernel().ReleaseParticleGroup(m_nLoadIndex);
    m_nLoadIndex = -1;
}

int CTwFXParticleElement::Load(CTwDataStream* pStream)
{
    TwAssert(m_nLoadIndex == -1, "m_nLoadIndex == -1");
    if (!CTwFXElement::Load(pStream))
        return 0;
    for (int* pFlag : {&m_nIterate, &m_nLoop, &m_nBounded})
        if (pStream->Read(pFlag, 4, 4) != 4)
            return 0;
    m_nLoadIndex = Kernel().LoadParticleGroup(-1, m_Name.c_str());
    m_bLacksFile = m_nLoadIndex == -1;
    return !m_bLacksFile;
}

int CTwFXParticleElement::CreateInstance()
{
    TwAssert(m_nParticleIndex == -1, "m_nParticleIndex == -1");
    m_nParticleIndex = Kernel().CreateParticleObject(m_nLoadIndex, m_nLoop != 0, m_nIterate != 0, &m_World, 1, nullptr, false);
    Kernel().SetParticleKeepAlive(m_nParticleIndex, true);   // it goes with its element
    return m_nParticleIndex >= 0;
}

void CTwFXParticleElement::Process(DWORD nFrame, float fDistance)
{
    if (!Kernel().IsParticleObjectAlive(m_nParticleIndex))
        return;
    CTwFXElement::Process(nFrame, fDistance);
    const bool bShow = m_bVisible && (m_nBounded == 1 ? IsActiveAt(nFrame) : nFrame >= m_nStartFrame && nFrame != DWORD(-1));
    Kernel().ShowParticle(m_nParticleIndex, bShow);
    if (!bShow)
        return;
    const int nOwnFrame = int(nFrame - m_nStartFrame), nLength = int(m_nEndFrame - m_nStartFrame);
    Kernel().GetParticleObject(m_nParticleIndex)->m_nStopFrame = nOwnFrame < nLength ? -1 : nLength;   // those in the air live on
    Kernel().SetParticleFrame(m_nParticleIndex, nOwnFrame);
    Kernel().UpdateParticle(m_nParticleIndex, &m_World, true, m_Color);
}

void CTwFXParticleElement::SetFrame(DWORD nFrame)
{
    if (m_nParticleIndex != -1)
        Kernel().SetParticleFrame(m_nParticleIndex, int(nFrame));
}

int CTwFXParticleElement::GetInstanceFrame() { return m_nParticleIndex == -1 ? 0 : Kernel().GetParticleFrame(m_nParticleIndex); }
