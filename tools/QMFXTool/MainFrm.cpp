/*
 * Builds the tool's main window around a table of dockable panes and routes commands to them.
 * OnCreate makes the bars, then the panes from GetPaneRows; afterwards the menu handlers show,
 * hide or activate panes through the pane manager of m_PaneHost. PANE_COMMANDS links the menu
 * commands to their panes. The free functions let code that does not know CMainFrame send to
 * panes, show them and report messages.
 */
#include "MainFrm.h"
#include "FXToolManager.h"
#include "FrameControlPaneView.h"
#include "KeyControlPaneView.h"
#include "PaneLink.h"
#include "ParticlePaneView.h"
#include "ParticlePrevPaneView.h"
#include "PropertiesPaneView.h"
#include "TableColorPaneView.h"
#include "TableGraphPaneView.h"
#include "WorkspacePaneView.h"
#include "resource.h"
#include "twdiagnostics.h"
#include <algorithm>

namespace {

const std::vector<PaneRow>& GetPaneRows()
{
    // Positions of the first four rows, by which later rows name an earlier one: Particle Preview
    // refers to row 1, Particle List. Whoever moves or inserts a row among them must change this
    // enum too.
    enum
    {
        FRAME_CONTROL,
        PARTICLE_LIST,
        PARTICLE_PREVIEW,
        WORKSPACE
    };
    static const std::vector<PaneRow> rows = {
        {ID_PANE_FRAME_CONTROL, "Frame Control", ClassOf<CFrameControlPaneView>, DOCK_BOTTOM, {250, 250}},
        {ID_PANE_PARTICLE_LIST, "Particle List", ClassOf<CParticlePaneView>, DOCK_RIGHT, {250, 500}},
        {ID_PANE_PARTICLE_PREVIEW, "Particle Preview", ClassOf<CParticlePrevPaneView>, DOCK_TOP, {250, 250}, PARTICLE_LIST},
        {ID_PANE_WORKSPACE, "Workspace", ClassOf<CWorkspacePaneView>, DOCK_LEFT, {250, 300}},
        {ID_PANE_PROPERTIES, "Properties", ClassOf<CPropertiesPaneView>, DOCK_BOTTOM, {250, 150}, WORKSPACE},
        {ID_PANE_TABLE_GRAPH, "Table Graph", ClassOf<CTableGraphPaneView>, DOCK_BOTTOM, {250, 150}, -1, FRAME_CONTROL},
        {ID_PANE_TABLE_COLOR, "Table Color", ClassOf<CTableColorPaneView>, DOCK_BOTTOM, {250, 150}, -1, FRAME_CONTROL},
        {ID_PANE_KEY_CONTROL, "Key Control", ClassOf<CKeyControlPaneView>, DOCK_BOTTOM, {250, 150}, -1, FRAME_CONTROL},
    };
    return rows;
}

/// Commands that show and hide a pane.
constexpr struct
{
    UINT nCommand, nPane;
} PANE_COMMANDS[] = {
    {ID_WINDOW_WORKSPACE, ID_PANE_WORKSPACE},
    {ID_WINDOW_PARTICLE_LIST, ID_PANE_PARTICLE_LIST},
    {ID_WINDOW_PARTICLE_PREVIEW, ID_PANE_PARTICLE_PREVIEW},
    {ID_WINDOW_FRAME_CONTROL, ID_PANE_FRAME_CONTROL},
    {ID_WINDOW_PROPERTIES, ID_PANE_PROPERTIES},
    {ID_WINDOW_TABLE_GRAPH, ID_PANE_TABLE_GRAPH},
    {ID_WINDOW_TABLE_COLOR, ID_PANE_TABLE_COLOR},
    {ID_WINDOW_KEY_CONTROL, ID_PANE_KEY_CONTROL},
};

// The search stops before the last row, so the iterator can be dereferenced even when nothing
// matches: an unlisted command gives the last row, ID_PANE_KEY_CONTROL.
UINT FindPaneOfCommand(UINT nCommand)
{
    return std::find_if(std::begin(PANE_COMMANDS), std::end(PANE_COMMANDS) - 1, [=](const auto& row) { return row.nCommand == nCommand; })
        ->nPane;
}

}

const MsgMap& CMainFrame::Map()
{
    // Both pane ranges run from ID_WINDOW_WORKSPACE to ID_WINDOW_KEY_CONTROL, so the commands in
    // PANE_COMMANDS have to lie between these two.
    static const MsgMap map{CToolMainFrame::Map,
                            {Wm<WM_CREATE, &CMainFrame::OnCreate>(), Wm<WM_DESTROY, &CMainFrame::OnDestroy>(),
                             CommandRange<&CMainFrame::OnTogglePane>(ID_WINDOW_WORKSPACE, ID_WINDOW_KEY_CONTROL),
                             UpdateRange<&CMainFrame::OnUpdatePane>(ID_WINDOW_WORKSPACE, ID_WINDOW_KEY_CONTROL),
                             CommandRange<&CMainFrame::OnActivatePane>(ID_ACTIVATE_FIRST, ID_ACTIVATE_LAST)}};
    return map;
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    m_szBarsSection = m_szLayout = "QMFXTool Frame";
    // The steps run in this order and stop at the first that fails; the -1 then makes Windows
    // destroy the window.
    if (CToolMainFrame::OnCreate(pCreate) == -1 ||
        !AddBars({ID_SEPARATOR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL},
                 {{IDR_MAINFRAME, "Standard"}, {IDR_VIEW_CONTROL, "View Control"}, {IDR_PLAY_CONTROL, "Play Control"}}) ||
        !m_PaneHost.Create(this, GetPaneRows()))
        return -1;
    // Standard is the first bar in the list passed above, and this index relies on it.
    CToolBar& standard = *GetCommandBars().GetToolBars()[0];
    standard.SetButtonSize(24);
    for (const UINT nID : {ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE})
        standard.ShowCaption(nID);
    m_PaneHost.GetManager().ShowPane(ID_PANE_FRAME_CONTROL);

    std::vector<UINT> panes;
    for (const PaneRow& row : GetPaneRows())
        panes.push_back(row.nID);
    m_PaneHost.GetManager().SetIcons(IDB_PANES, panes.data(), int(panes.size()));
    SetIcon(IDR_ICON);
    RestorePlaces();
    return 0;
}

void CMainFrame::OnDestroy()
{
    CFXToolManager::DestroyInstance();   // while the panes can still let go of what it holds
    CToolMainFrame::OnDestroy();
}

// Panes

void CMainFrame::OnTogglePane(UINT nCommand)
{
    const UINT nPane = FindPaneOfCommand(nCommand);
    if (m_PaneHost.GetManager().IsPaneClosed(nPane))
        m_PaneHost.GetManager().ShowPane(nPane);
    else
        m_PaneHost.GetManager().ClosePane(nPane);
}

void CMainFrame::OnUpdatePane(CCmdUI* pUI)
{
    // The check mark follows the manager's own state, so it is right however the pane was opened
    // or closed.
    pUI->Enable();
    pUI->SetCheck(!m_PaneHost.GetManager().IsPaneClosed(FindPaneOfCommand(pUI->m_nID)));
}

void CMainFrame::OnActivatePane(UINT nCommand)
{
    // Indexed by the distance from ID_ACTIVATE_FIRST: that command opens Workspace, the next one
    // Frame Control. ID_ACTIVATE_LAST may lie at most seven above it, or the index leaves the
    // array.
    constexpr UINT panes[] = {ID_PANE_WORKSPACE,   ID_PANE_FRAME_CONTROL, ID_PANE_KEY_CONTROL,   ID_PANE_TABLE_GRAPH,
                              ID_PANE_TABLE_COLOR, ID_PANE_PROPERTIES,    ID_PANE_PARTICLE_LIST, ID_PANE_PARTICLE_PREVIEW};
    ActivatePane(panes[nCommand - ID_ACTIVATE_FIRST]);
}

void CMainFrame::ActivatePane(UINT nID) { m_PaneHost.GetManager().ShowPane(nID); }

// What the model reaches

LRESULT SendToPane(UINT nPane, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    return CMainFrame::SendToPane(nPane, nMessage, wParam, lParam);
}

void ShowPane(UINT nPane)
{
    // Before the main window exists there is nothing to show, and the call does nothing.
    if (CMainFrame* pFrame = CMainFrame::Get())
        pFrame->ActivatePane(nPane);
}

int ShowMessage(const CString& strText, const char* szCaption, UINT nType)
{
    const CWnd* pFrame = CMainFrame::Get();
    TwClearAssertText();   // the engine's own report of the same
    // Without a frame the box has no owner window, so a message can be shown even before the main
    // window exists.
    return pFrame ? pFrame->MessageBox(strText.c_str(), szCaption, nType) : ::MessageBoxA(nullptr, strText.c_str(), szCaption, nType);
}
