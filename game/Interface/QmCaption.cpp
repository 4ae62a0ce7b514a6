#include "QmCaption.h"

#include "3ddevice.h"
#include "QmGameState.h"
#include "TwUiDrawView.h"
#include "TwUiFont.h"
#include "twkernel.h"
#include "wintext.h"

#include <algorithm>
#include <cstring>
#include <string>

constexpr int BAR_HEIGHT = 108;

void CQmCaption::Setup()
{
    const C3DDevice& device = *CTwKernel::GetInstance()->GetDevice();
    m_nWidth = device.GetBackBufferWidth();
    m_nHeight = device.GetBackBufferHeight();
}

void CQmCaption::Update()
{
    constexpr float fBarStep = 0.025f, fTimeStep = 0.1f;
    constexpr int nTimeUpdates = 6;
    if (IsPaused())
        return;
    m_fBar = std::clamp(m_fBar + (m_bLetterBox ? fBarStep : -fBarStep), 0.0f, 1.0f);
    if (m_fTime > 0 && IsInterfaceTick(nTimeUpdates))
        m_fTime = std::max(m_fTime - fTimeStep, 0.0f);
}

void CQmCaption::Show(const char* szText)
{
    constexpr float fCharacterTime = 0.1f, fShortest = 1;
    CopyText(m_szText, sizeof m_szText, szText);
    m_fTime = std::max(float(std::strlen(m_szText)) * fCharacterTime, fShortest);
}

void CQmCaption::Render()
{
    CTwKernel& kernel = *CTwKernel::GetInstance();
    kernel.SetUILayer(-1);
    const int nBottom = m_nHeight - BAR_HEIGHT;
    if (m_fBar > 0)
        for (const int y : {0, nBottom})
            kernel.DrawUIRect(1, 0, y, m_nWidth, BAR_HEIGHT, 0, 0, 0, 0, m_fBar);
    if (m_fTime > 0 && !IsPaused())   // menus have a line of their own there
        g_pUiFont->DrawText(0, nBottom + BAR_HEIGHT / 2, m_nWidth, -1,
                            (std::string("@(color=255,255,255,255)@(scale=1.0,1.0)@(align=1)") + m_szText).c_str(), 1);
}
