/*
 * Gives a tool's main window its bars, passes messages between panes, and saves and restores the
 * layout. In WM_CREATE the bars and panes must be made before RestorePlaces, which arranges what
 * exists. OnDestroy writes the same sections that RestorePlaces reads.
 */
#include "ToolMainFrame.h"

constexpr UINT MAIN_MENU = 128;   // the same number in every tool
constexpr const char* WINDOW_SECTION = "WindowPos";

// GetKeyState is negative while the key is down.
bool IsCommandKey(UINT nKey) { return ::GetKeyState(VK_CONTROL) < 0 && nKey >= 'A' && nKey <= 'Z'; }

const MsgMap& CToolMainFrame::Map()
{
    static const MsgMap map{
        CToolFrame::Map, {Wm<WM_DESTROY, &CToolMainFrame::OnDestroy>(), Message<&CToolMainFrame::OnPaneNotify>(XTPWM_DOCKINGPANE_NOTIFY)}};
    return map;
}

LRESULT CToolMainFrame::SendToPane(UINT nID, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // Null while there is no main window or when it is of another class; the message is then
    // dropped and 0 returned.
    const auto* pFrame = dynamic_cast<CToolMainFrame*>(AfxGetMainWnd());
    const CWnd* pView = pFrame ? pFrame->GetPaneView(nID) : nullptr;
    return pView ? pView->SendMessage(nMessage, wParam, lParam) : 0;
}

bool CToolMainFrame::AddBars(const std::vector<UINT>& indicators, const std::vector<Bar>& bars)
{
    if (!m_StatusBar.Create(this) || !GetCommandBars().SetMenuBar("Menu Bar", MAIN_MENU))
        return false;
    m_StatusBar.SetIndicators(indicators);
    CToolBar* pLeft = nullptr;
    for (const Bar& bar : bars) {
        CToolBar* pBar = GetCommandBars().AddToolBar(bar.nID, bar.szTitle);
        if (!pBar)
            return false;
        // The first bar stays where it was added; each later one docks right of the one before it.
        if (pLeft)
            GetCommandBars().DockRightOf(pBar, pLeft);
        pLeft = pBar;
    }
    return true;
}

void CToolMainFrame::RestorePlaces(bool bWindow)
{
    CXTWindowPos place;
    if (bWindow && place.Load(WINDOW_SECTION))
        place.Apply(this);
    // Stays false until here, so a window that is destroyed earlier, or has a fixed size, does not
    // overwrite the saved place.
    m_bKeepWindow = bWindow;
    GetCommandBars().LoadState(m_szBarsSection);
    m_PaneHost.GetManager().LoadLayout(m_szLayout);
}

void CToolMainFrame::OnDestroy()
{
    if (m_bKeepWindow)
        CXTWindowPos().Save(this, WINDOW_SECTION);
    GetCommandBars().SaveState(m_szBarsSection);
    m_PaneHost.GetManager().SaveLayout(m_szLayout);
    CToolFrame::OnDestroy();
}
