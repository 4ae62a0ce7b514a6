#include "QmFadeEffect.h"

#include "3ddevice.h"
#include "QmGameState.h"
#include "twkernel.h"

#include <algorithm>

constexpr int updatesASecond = 60;

void CQmFadeEffect::FadeIn(int nSeconds, const float* pRGB)
{
    for (int i = 0; i < 3; i++)
        m_fColor[i] = pRGB ? pRGB[i] : 0;
    m_nTotal = std::max(nSeconds, 0) * updatesASecond;
    m_nStep = 0;
    m_bIn = true;
    m_bCovered = false;
}

void CQmFadeEffect::FadeOut(int nSeconds)
{
    m_nTotal = m_nStep = std::max(nSeconds, 0) * updatesASecond;
    m_bIn = m_bCovered = false;
}

void CQmFadeEffect::Uncover()
{
    m_nTotal = -1;
    m_bCovered = false;
}

bool CQmFadeEffect::Step()
{
    if (m_bIn)
        return m_nStep == m_nTotal || ++m_nStep == m_nTotal;
    return m_nStep == 0 || (--m_nStep, false);
}

void CQmFadeEffect::Update()
{
    if (m_nTotal == -1 && !m_bCovered)
        return;
    float fAlpha = 1;
    if (m_nTotal != -1) {
        const bool bDone = !IsPaused() && Step();
        fAlpha = m_nTotal > 0 ? float(m_nStep) / float(m_nTotal) : float(m_bIn);
        if (bDone) {
            m_nTotal = -1;
            m_bCovered = m_bIn;
        }
    }
    CTwKernel& kernel = *CTwKernel::GetInstance();
    kernel.SetUILayer(-1);
    const C3DDevice& device = *kernel.GetDevice();
    kernel.DrawUIRect(1, 0, 0, device.GetBackBufferWidth(), device.GetBackBufferHeight(), 0, m_fColor[0], m_fColor[1], m_fColor[2], fAlpha);
}
