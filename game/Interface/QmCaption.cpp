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

constexpr int barHeight = 108;

void CQmCaption::Setup()
{
    const C3DDevice& device = *CTwKernel::GetInstance()->GetDevice();
    m_nWidth = device.GetBackBufferWidth();
    m_nHeight = device.GetBackBufferHeight();
}

void CQmCaption::Update()
{
    constexpr float barStep = 0.025f, timeStep = 0.1f;
    constexpr int timeUpdates = 6;
    if (IsPaused())
        return;
    m_fBar = std::clamp(m_fBar + (m_bLetterBox ? barStep : -barStep), 0.0f, 1.0f);
    if (m_fTime > 0 && IsInterfaceTick(timeUpdates))
        m_fTime = std::max(m_fTime - timeStep, 0.0f);
}

void CQmCaption::Show(const char* szText)
{
    constexpr float characterTime = 0.1f, shortest = 1;
    CopyText(m_szText, sizeof m_szText, szText);
    m_fTime = std::max(float(std::strlen(m_szText)) * characterTime, shortest);
}

void CQmCaption::Render()
{
    CTwKernel& kernel = *CTwKernel::GetInstance();
    kernel.SetUILayer(-1);
    const int nBottom = m_nHeight - barHeight;
    if (m_fBar > 0)
        for (const int y : {0, nBottom})
            kernel.DrawUIRect(1, 0, y, m_nWidth, barHeight, 0, 0, 0, 0, m_fBar);
    if (m_fTime > 0 && !IsPaused())   // menus have a line of their own there
        g_pUiFont->DrawText(0, nBottom + barHeight / 2, m_nWidth, -1,
                            (std::string("@(color=255,255,255,255)@(scale=1.0,1.0)@(align=1)") + m_szText).c_str(), 1);
}
