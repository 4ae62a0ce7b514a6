/*
 * Builds the main window and keeps its panes in step with the document. OnCreate makes the bars
 * first, then CreatePanes creates the pane windows, hands them to the pane host and lets the host
 * lay them out from a table of rows. RefreshPanes is the single call that brings the panes to a
 * new document state, and it also resets the timeline to frame 0.
 */
#include "MainFrm.h"
#include "resource.h"

const UINT CMainFrame::m_nWorkPane = ID_PANE_WORK;

const MsgMap& CMainFrame::Map()
{
    using Frame = CMainFrame;
    static const MsgMap map{CToolMainFrame::Map,
                            {Wm<WM_CREATE, &Frame::OnCreate>(), Wm<WM_CLOSE, &Frame::OnClose>(),
                             UpdateRange<&Frame::OnUpdateIndicator>(ID_INDICATOR_TIME, ID_INDICATOR_CAMERA)}};
    return map;
}

CMainFrame* CMainFrame::Get() { return static_cast<CMainFrame*>(AfxGetMainWnd()); }

bool CMainFrame::PreCreateWindow(CREATESTRUCT& create)
{
    // The window starts at the top left corner with the size of a full-screen client area on the
    // primary monitor.
    create.x = create.y = 0;
    create.cx = ::GetSystemMetrics(SM_CXFULLSCREEN);
    create.cy = ::GetSystemMetrics(SM_CYFULLSCREEN);
    create.style |= WS_CLIPCHILDREN | WS_CLIPSIBLINGS;
    return CToolMainFrame::PreCreateWindow(create);
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    constexpr int nCameraWidth = 350, nTimeWidth = 200;
    // The order matters, because || stops at the first failure: bars and panes are built only on a
    // created frame. Returning -1 makes the window creation fail.
    if (CToolMainFrame::OnCreate(pCreate) == -1 ||
        !AddBars({ID_SEPARATOR, ID_INDICATOR_CAMERA, ID_INDICATOR_TIME, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL},
                 {{IDR_MAINFRAME, "Standard"}, {IDR_RUN, "Run"}}) ||
        !CreatePanes())
        return -1;
    // The STATUS_ values are positions in the indicator list above: the separator is 0, the camera
    // 1 and the time 2. Reordering that list means changing the enum too.
    m_StatusBar.SetPaneInfo(STATUS_CAMERA, ID_INDICATOR_CAMERA, 0, nCameraWidth);
    m_StatusBar.SetPaneInfo(STATUS_TIME, ID_INDICATOR_TIME, 0, nTimeWidth);
    SetIcon(IDR_ICON);
    RestorePlaces(false);
    return 0;
}

bool CMainFrame::CreatePanes()
{
    constexpr int nWorkHeight = 270;   // shows all rows of the timeline
    enum
    {
        // Positions in the rows below, by which the Effect and Object rows name the row they
        // belong to. They must follow the order of the first three rows.
        TREE,
        PROPERTY,
        WORK
    };
    static const std::vector<PaneRow> rows = {
        {ID_PANE_TREE, "Resource tree", nullptr, DOCK_LEFT, {240, 120}},
        {ID_PANE_PROPERTY, "Property", nullptr, DOCK_RIGHT, {250, 120}},
        {ID_PANE_WORK, "Work window", ClassOf<CWorkDummyView>, DOCK_BOTTOM, {1000, nWorkHeight}},
        {ID_PANE_EFFECTS, "Effect List", nullptr, DOCK_LEFT, {240, 120}, TREE, TREE},
        {ID_PANE_OBJECTS, "Object List", nullptr, DOCK_BOTTOM, {1000, nWorkHeight}, WORK, WORK},
    };
    constexpr UINT icons[] = {ID_PANE_TREE, ID_PANE_PROPERTY, ID_PANE_WORK, 132, ID_PANE_EFFECTS, 134, ID_PANE_OBJECTS};
    if (!m_Tree.Create(this, ID_PANE_TREE) || !m_Property.Create(this, ID_PANE_PROPERTY) || !m_Effects.Create(this, ID_PANE_EFFECTS) ||
        !m_Objects.Create(this, ID_PANE_OBJECTS))
        return false;
    // The host gets its windows before Create lays out the rows. The work pane has no window here,
    // as its row names a view class instead.
    m_PaneHost.SetPaneWindow(ID_PANE_TREE, &m_Tree);
    m_PaneHost.SetPaneWindow(ID_PANE_PROPERTY, &m_Property);
    m_PaneHost.SetPaneWindow(ID_PANE_EFFECTS, &m_Effects);
    m_PaneHost.SetPaneWindow(ID_PANE_OBJECTS, &m_Objects);
    if (!m_PaneHost.Create(this, rows))
        return false;
    m_PaneHost.GetManager().SetIcons(IDB_PANES, icons, int(std::size(icons)));
    for (const UINT nID : {ID_PANE_WORK, ID_PANE_TREE})
        m_PaneHost.GetManager().ShowPane(nID);
    return true;
}

void CMainFrame::OnClose()
{
    for (const UINT nID : {ID_PANE_TREE, ID_PANE_WORK})
        m_PaneHost.GetManager().ShowPane(nID);
    CToolMainFrame::OnClose();
}

void CMainFrame::RefreshPanes()
{
    m_Tree.Rebuild();
    m_Effects.Fill();
    // A default entity is of kind ENTITY_SETTINGS, so the property pane goes back to the settings
    // and keeps no name from the previous document.
    m_Property.ShowEntity({});
    m_Objects.Rebuild();
    if (CWorkDummyView* pWork = GetWork()) {
        pWork->GetFrames().ClearSelection();
        pWork->SetFrame(0);
    }
}
