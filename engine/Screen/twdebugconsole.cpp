/*
 * Keeps the latest console lines in a ring and draws them on a panel at the top of the screen.
 * While the console is visible its newest line counts as the one being typed, so incoming reports
 * are placed above it. m_nNewest, m_nCount and m_nScroll together decide which lines Render shows.
 */
#include "twdebugconsole.h"
#include <sstream>
#include "3ddevice.h"
#include "printtotext.h"
#include "twdiagnostics.h"
#include "twkernel.h"

namespace {

constexpr int LINE_HEIGHT = 16;
constexpr int TEXT_LEFT = 60;
constexpr int FLAT_COLOR = 1;   // element mode

}

CTwDebugConsole::CTwDebugConsole()
{
    g_pfnConsoleLine = [](const char* szText) { GetInstance()->AddReport(szText); };
}

CTwDebugConsole::~CTwDebugConsole() { g_pfnConsoleLine = nullptr; }

void CTwDebugConsole::Init(C3DDevice* pDevice)
{
    // A width of 1024 gives a height of 341 and 21 visible lines.
    m_nPanelWidth = pDevice->GetBackBufferWidth();
    m_nPanelHeight = m_nPanelWidth / 3;
    m_nVisibleLines = m_nPanelHeight / LINE_HEIGHT;
    Kernel().CreateUI();
}

void CTwDebugConsole::Print(const char* szFormat, ...)
{
    va_list args;
    va_start(args, szFormat);
    PrintV(szFormat, args);
    va_end(args);
}

void CTwDebugConsole::PrintV(const char* szFormat, va_list pArgs) { AddLine(PrintToTextV(szFormat, pArgs).c_str()); }

void CTwDebugConsole::AddLine(const char* szText)
{
    // Once the ring is full, the new line overwrites the oldest and the count stays.
    m_nNewest = (m_nNewest + 1) % MAX_LINES;
    if (m_nCount < MAX_LINES)
        ++m_nCount;
    m_Lines[m_nNewest] = szText;
    if (m_bVisible)
        m_nScroll = 0;
}

void CTwDebugConsole::AddReport(const char* szText)
{
    const bool bTyping = m_bVisible && m_nCount > 0;
    // Has to be a copy, because RemoveLastLine clears the original.
    const std::string typed = bTyping ? m_Lines[m_nNewest] : "";
    if (bTyping)
        RemoveLastLine();
    std::istringstream report(szText);
    for (std::string line; std::getline(report, line);)
        AddLine(line.c_str());
    if (bTyping)
        AddLine(typed.c_str());
}

void CTwDebugConsole::SetLastLine(const char* szText)
{
    if (m_nCount > 0)
        m_Lines[m_nNewest] = szText;
    if (m_bVisible)
        m_nScroll = 0;
}

void CTwDebugConsole::RemoveLastLine()
{
    if (m_nCount == 0)
        return;
    m_Lines[m_nNewest].clear();
    // Adding MAX_LINES - 1 steps back by one without going negative: from 0 it leads to the last
    // slot.
    m_nNewest = (m_nNewest + MAX_LINES - 1) % MAX_LINES;
    --m_nCount;
}

void CTwDebugConsole::Scroll(int nLines)
{
    const int nScroll = m_nScroll + nLines;
    // A step that would go too far is refused, not shortened. With 30 lines and 21 visible the
    // limit is 9, so 3 more from 8 changes nothing.
    if (m_bVisible && nScroll >= 0 && nScroll + m_nVisibleLines <= m_nCount)
        m_nScroll = nScroll;
}

void CTwDebugConsole::Render()
{
    if (!m_bVisible)
        return;
    CTwKernel& kernel = Kernel();
    kernel.SetUILayer(-1);
    kernel.DrawUIRect(FLAT_COLOR, 0, 0, m_nPanelWidth, m_nPanelHeight, 0, 0.5f, 0.5f, 0.5f, 0.7f);
    for (int i = 0; i < m_nVisibleLines && i + m_nScroll < m_nCount; ++i) {
        // The newest line is at the bottom and older ones go upwards. i + m_nScroll stays below
        // m_nCount, so adding MAX_LINES is enough to keep the index from going negative.
        const std::string& line = m_Lines[(m_nNewest - i - m_nScroll + MAX_LINES) % MAX_LINES];
        kernel.DrawUIString(TEXT_LEFT, m_nPanelHeight - LINE_HEIGHT * (i + 1), line.c_str(), 1, 1, 1, 1);
    }
}
