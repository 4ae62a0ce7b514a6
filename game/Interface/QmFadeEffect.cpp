#include "QmFadeEffect.h"

#include "3ddevice.h"
#include "QmFrameTimer.h"
#include "QmGameState.h"
#include "twkernel.h"

void CQmFadeEffect::FadeIn(int nSeconds, const float* pRGB)
{
    for (int i = 0; i < 3; ++i)
        m_fColor[i] = pRGB ? pRGB[i] : 0;
    m_nTotal = ToUpdates(nSeconds);
    m_nStep = 0;
    m_bIn = true;
    m_bCovered = false;
}

void CQmFadeEffect::FadeOut(int nSeconds)
{
    m_nTotal = m_nStep = ToUpdates(nSeconds);
    m_bIn = m_bCovered = false;
}

bool CQmFadeEffect::Step()
{
    if (m_bIn)
        return m_nStep == m_nTotal || ++m_nStep == m_nTotal;
    return m_nStep == 0 || (--m_nStep, false);
}

void CQmFadeEffect::Update()
{
    if (m_nTotal == -1 || IsStageStill() || !Step())
        return;
    m_nTotal = -1;
    m_bCovered = m_bIn;
}

void CQmFadeEffect::Render()
{
    if (m_nTotal == -1 && !m_bCovered)
        return;
    const float fAlpha = m_bCovered ? 1 : m_nTotal > 0 ? float(m_nStep) / float(m_nTotal) : 0;
    CTwKernel& kernel = Kernel();
    const C3DDevice& device = *kernel.GetDevice();
    kernel.SetUILayer(-1);
    kernel.DrawUIRect(1, 0, 0, device.GetBackBufferWidth(), device.GetBackBufferHeight(), 0, m_fColor[0], m_fColor[1], m_fColor[2], fAlpha);
}
