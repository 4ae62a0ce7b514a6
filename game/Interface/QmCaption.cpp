#include "QmCaption.h"

#include "3ddevice.h"
#include "QmButtonNames.h"
#include "QmCameraObject.h"
#include "QmFrameTimer.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmInterfaceManager.h"
#include "QmTextTable.h"
#include "TwLanguage.h"
#include "TwUiDrawView.h"
#include "TwUiFont.h"
#include "dinput.h"
#include "twkernel.h"
#include "winfile.h"
#include "wintext.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace {

constexpr int BAR_HEIGHT = 108;
const std::string STYLE = std::string(WHITE_TEXT) + "@(scale=1.0,1.0)@(align=1)";

int MeasureWidth(const std::string& text)
{
    int nWidth, nHeight, nLines;
    g_pUiFont->MeasureText(&nWidth, &nHeight, &nLines, 0, 0, -1, -1, (STYLE + text).c_str());
    return nWidth;
}

float GetReadingTime(int nLength)   // seconds
{
    constexpr float fCharacterTime = 0.1f, fShortest = 1;
    return std::max(float(nLength) * fCharacterTime, fShortest);
}

/// Begins a new line at a gap where what follows has no room any more.
std::string BreakAtGaps(std::string text, const std::string& gap, int nWidth)
{
    size_t nLine = 0;
    for (size_t nGap = text.find(gap); nGap != std::string::npos;) {
        const size_t nNext = text.find(gap, nGap + gap.size());
        if (MeasureWidth(text.substr(nLine, nNext - nLine)) <= nWidth) {
            nGap = nNext;
            continue;
        }
        text.replace(nGap, gap.size(), "\n");
        nLine = nGap + 1;
        nGap = text.find(gap, nLine);
    }
    return text;
}

}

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
    if (!m_Notices.empty() && !IsPaused() && !IsCaptionSeen() && --m_Notices.front().nUpdates <= 0)
        m_Notices.pop_front();
    if (IsStageStill())
        return;
    m_fBar = std::clamp(m_fBar + (m_bLetterBox ? fBarStep : -fBarStep), 0.0f, 1.0f);
    if (m_fTime > 0 && IsInterfaceTick(nTimeUpdates))
        m_fTime = std::max(m_fTime - fTimeStep, 0.0f);
}

void CQmCaption::Show(int nText, int nLength)
{
    m_nText = nText;
    m_fTime = GetReadingTime(nLength);
}

std::string CQmCaption::EncodeNotice(const std::string& words)
{
    char szStart[MAX_PATH];
    GetCurrentDirectoryA(sizeof szStart, szStart);
    std::string text = words;
    if (const size_t nPath = text.find(szStart); nPath != std::string::npos)
        text.erase(nPath, strlen(szStart) + 1);
    text = ToUtf8(text);
    std::ranges::replace(text, '\\', '/');   // the font takes "\n" for a line end
    return EncodeText(text, g_Language.GetCodePage());
}

void CQmCaption::AddNotice(const std::string& words)
{
    const std::string text = EncodeNotice(words);
    if (std::ranges::find(m_Notices, text, &Notice::Text) == m_Notices.end())
        m_Notices.push_back({text, int(GetReadingTime(int(words.size())) * UPDATES_PER_SECOND)});
}

bool CQmCaption::IsInNotices(const std::string& name) const
{
    return std::ranges::any_of(m_Notices, [&](const Notice& notice) { return notice.Text.find(name) != std::string::npos; });
}

/// Not in the camera's editor, which has its own lines there.
bool CQmCaption::IsCaptionSeen() const
{
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    return m_fTime > 0 && !(pCamera && pCamera->GetEditMode());
}

void CQmCaption::Render()
{
    CTwKernel& kernel = Kernel();
    kernel.SetUILayer(-1);
    if (m_fBar > 0)
        for (const int y : {0, m_nHeight - BAR_HEIGHT})
            kernel.DrawUIRect(1, 0, y, m_nWidth, BAR_HEIGHT, 0, 0, 0, 0, m_fBar);
    if (IsPaused())
        return;   // menus have lines of their own there
    if (!IsCaptionSeen()) {
        if (!m_Notices.empty())
            DrawLines(m_Notices.front().Text, " ", 0, m_nWidth);   // the font breaks no lines in Japanese
        return;
    }
    const std::string text = GetTableText(m_nText);
    if (g_QMGameData.nPlayerCount != 2 || text.find("@btn_") == std::string::npos) {
        DrawLines(NameButtons(text.c_str(), 0), HINT_GAP, 0, m_nWidth);
        return;
    }
    constexpr int nMargin = 12;                                          // clear of the bar between the two pictures
    const int nPlayers = HasController(0) || HasController(1) ? 2 : 1;   // who can move
    for (int nPlayer = 0; nPlayer < nPlayers; ++nPlayer)                 // each has his own keys
        DrawLines(NameButtons(text.c_str(), nPlayer), HINT_GAP, m_nWidth / 2 * nPlayer + nMargin, m_nWidth / 2 * (nPlayer + 1) - nMargin);
}

/// The last line stands where a single one does; a third one pushes them down. What would lie under the picture of who speaks
/// stands beside it.
void CQmCaption::DrawLines(const std::string& text, const char* szGap, int nLeft, int nRight) const
{
    constexpr int nLineHeight = 32, nGap = 8;
    std::string lines = BreakAtGaps(text, szGap, nRight - nLeft);
    const int nSpeakerEnd = CQmInterfaceManager::HasInstance() ? CQmInterfaceManager::GetInstance()->GetSpeakerEnd() : 0;
    if (nLeft < nSpeakerEnd && (nLeft + nRight - MeasureWidth(lines)) / 2 < nSpeakerEnd) {
        nLeft = nSpeakerEnd + nGap;
        lines = BreakAtGaps(text, szGap, nRight - nLeft);
    }
    lines.insert(0, STYLE);
    int nWidth, nRise, nLines;
    g_pUiFont->MeasureText(&nWidth, &nRise, &nLines, nLeft, 0, nRight, -1, lines.c_str());
    const int nTop = std::max(m_nHeight - BAR_HEIGHT / 2 - nRise, m_nHeight - BAR_HEIGHT);   // below what is spoken
    g_pUiFont->DrawText(nLeft, std::min(nTop, m_nHeight - nLineHeight - nRise), nRight, -1, lines.c_str(), 1);
}
