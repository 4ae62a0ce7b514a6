/*
 * Turns a table of rows into docking panes, and keeps for each pane id the window that belongs in
 * it. Create makes the panes and their views first; a window is attached only when OnPaneNotify
 * hears that its pane is showing. Windows given by SetPaneWindow take the same path.
 */
#include "PaneHost.h"

bool CPaneHost::Create(CToolFrame* pFrame, const std::vector<PaneRow>& rows)
{
    if (!m_Manager.Install(pFrame))
        return false;
    // Panes are made in table order, so a row can refer only to rows above it.
    const auto paneOf = [&](int nRow) { return nRow < 0 ? nullptr : m_Manager.FindPane(rows[nRow].nID); };
    for (const PaneRow& row : rows) {
        CDockingPane* pPane = m_Manager.CreatePane(row.nID, row.size, row.nSide, paneOf(row.nBeside));
        pPane->SetTitle(row.szCaption);
        if (row.pfnViewClass && !CreatePaneView(pFrame, row))
            return false;
        if (CDockingPane* pOnto = paneOf(row.nTabOnto))
            m_Manager.AttachPane(pPane, pOnto);
        if (!row.bShown)
            m_Manager.ClosePane(row.nID);
    }
    return true;
}

bool CPaneHost::CreatePaneView(CToolFrame* pFrame, const PaneRow& row)
{
    CCreateContext context;
    context.m_pNewViewClass = row.pfnViewClass();
    auto* pHost = new CFrameWnd;
    const RECT rect = {0, 0, row.size.cx, row.size.cy};
    if (!pHost->Create(nullptr, "", WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, rect, pFrame, row.nID, &context))
        return false;
    // Entered before the initial update, so that a view can already be found by GetPaneView while
    // it handles that message.
    m_Windows[row.nID] = pHost;
    pHost->SendMessageToDescendants(WM_INITIALUPDATE);
    return true;
}

LRESULT CPaneHost::OnPaneNotify(WPARAM nAction, LPARAM lPane)
{
    auto* pPane = reinterpret_cast<CDockingPane*>(lPane);
    const auto window = m_Windows.find(pPane->GetID());
    if (window == m_Windows.end())
        return 0;
    if (nAction == PANE_SHOWING && !pPane->GetWindow())
        pPane->Attach(window->second);
    return 1;
}

CWnd* CPaneHost::GetPaneView(UINT nID) const
{
    const auto window = m_Windows.find(nID);
    if (window == m_Windows.end())
        return nullptr;
    // For a view made here the entry is its frame, whose child is the view; a tool's own window is
    // returned itself.
    return dynamic_cast<CFrameWnd*>(window->second) ? window->second->GetWindow(GW_CHILD) : window->second;
}
