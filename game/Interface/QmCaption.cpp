#include "QmCaption.h"

#include "3ddevice.h"
#include "QmButtonNames.h"
#include "QmGameState.h"
#include "QmTextTable.h"
#include "TwUiDrawView.h"
#include "TwUiFont.h"
#include "twkernel.h"

#include <algorithm>
#include <string>

constexpr int BAR_HEIGHT = 108;

void CQmCaption::Setup()
{
    const C3DDevice& device = *Kernel().GetDevice();
    m_nWidth = device.GetBackBufferWidth();
    m_nHeight = device.GetBackBufferHeight();
}

void CQmCaption::Update()
{
    constexpr float fBarStep = 0.025f, fTimeStep = 0.1f;
    constexpr int nTimeUpdates = 6;
    if (IsStageStill())
        return;
    m_fBar = std::clamp(m_fBar + (m_bLetterBox ? fBarStep : -fBarStep), 0.0f, 1.0f);
    if (m_fTime > 0 && IsInterfaceTick(nTimeUpdates))
        m_fTime = std::max(m_fTime - fTimeStep, 0.0f);
}

void CQmCaption::Show(int nText)
{
    const std::string text = GetTableText(nText);
    if (text.empty())
        return;
    Show(text.c_str());
    m_nText = nText;
}

void CQmCaption::Show(const char* szText)
{
    constexpr float fCharacterTime = 0.1f, fShortest = 1;
    m_nText = -1;
    m_Text = szText;
    m_fTime = std::max(float(m_Text.size()) * fCharacterTime, fShortest);
}

void CQmCaption::Render()
{
    CTwKernel& kernel = Kernel();
    kernel.SetUILayer(-1);
    const int nBottom = m_nHeight - BAR_HEIGHT;
    if (m_fBar > 0)
        for (const int y : {0, nBottom})
            kernel.DrawUIRect(1, 0, y, m_nWidth, BAR_HEIGHT, 0, 0, 0, 0, m_fBar);
    if (m_fTime <= 0 || IsPaused())   // menus have a line of their own there
        return;
    const std::string text =
        "@(color=255,255,255,255)@(scale=1.0,1.0)@(align=1)" + (m_nText == -1 ? m_Text : NameButtons(GetTableText(m_nText).c_str(), 0));
    int nWidth, nRise, nLines;   // the last line stands where a single one does
    g_pUiFont->MeasureText(&nWidth, &nRise, &nLines, 0, 0, m_nWidth, -1, text.c_str());
    g_pUiFont->DrawText(0, nBottom + BAR_HEIGHT / 2 - nRise, m_nWidth, -1, text.c_str(), 1);
}
