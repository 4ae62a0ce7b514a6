#include "QmSpeech.h"

#include "QmButtonNames.h"
#include "QmGameState.h"
#include "QmTextTable.h"
#include "TwUiDrawView.h"
#include "TwUiFont.h"
#include "twkernel.h"

#include <algorithm>
#include <string>

void CQmSpeech::Bind(const CQmUVTable* pPortrait)
{
    *this = CQmSpeech();
    m_pPortrait = pPortrait;
}

void CQmSpeech::Start(int nPortrait, int nText, int nLength, int x, int y, int nWidth, int nHeight)
{
    constexpr int nShortest = 20;
    m_nX = x;
    m_nY = y;
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_nPortrait = nPortrait;
    m_nSlide -= GetPortraitWidth();
    m_bActive = true;
    m_nText = nText;
    m_nDisplayTime = std::max(nLength / 2, nShortest);
}

void CQmSpeech::Update()
{
    constexpr int nTimeUpdates = 6, nSlideUpdates = 10;
    if (!m_bActive || IsStageStill())
        return;
    const int nWidth = GetPortraitWidth(), nStep = std::max(nWidth / nSlideUpdates, 1);
    if (m_nDisplayTime == 0) {
        m_nSlide = std::max(m_nSlide - nStep, -nWidth);
        m_bActive = m_nSlide > -nWidth;
    } else if (m_nSlide < 0) {
        m_nSlide = std::min(m_nSlide + nStep, 0);
    } else if (IsInterfaceTick(nTimeUpdates)) {
        --m_nDisplayTime;
    }
}

/// Many words take several lines, and the room above the panel when it has no more.
void CQmSpeech::DrawWords(int nLeft) const
{
    constexpr int nBandAbove = 10, nBandHeight = 52;   // dark, so that the words can be read on any ground
    const std::string words = "@(reset)" + NameButtons(GetTableText(m_nText).c_str(), 0);
    const int nRight = m_nX + m_nWidth;
    int nWidth, nMoreLines, nLines;
    g_pUiFont->MeasureText(&nWidth, &nMoreLines, &nLines, nLeft, 0, nRight, -1, words.c_str());
    const int nTop = std::min(m_nY + m_nHeight / 4, m_nY + m_nHeight - nBandHeight - nMoreLines);
    Kernel().DrawUIRect(1, m_nX, nTop - nBandAbove, m_nWidth, nBandHeight + nMoreLines, 0, 0, 0, 0, 0.5f);
    g_pUiFont->DrawText(nLeft, nTop, nRight, -1, words.c_str(), 1);
}

void CQmSpeech::Render()
{
    constexpr int nGap = 8;
    if (!m_bActive)
        return;
    CTwKernel& kernel = Kernel();
    kernel.SetUILayer(-1);
    CQmInterfaceSprite portrait;
    if (m_nPortrait != -1)
        m_pPortrait->SetSprite(m_nPortrait, &portrait, 0);
    if (m_nDisplayTime != 0)
        DrawWords(m_nX + portrait.nWidth + nGap);
    portrait.x = m_nSlide;
    portrait.y = m_nY + m_nHeight - portrait.nHeight;
    portrait.Draw();
}
