#include "MainFrm.h"
#include "resource.h"

constexpr const char* BARS_SECTION = "CommandBars";
constexpr const char* LAYOUT_NAME = "NormalLayout";
const UINT CMainFrame::m_nWorkPane = ID_PANE_WORK;

const MsgMap& CMainFrame::Map()
{
    using Frame = CMainFrame;
    static const MsgMap map{CToolFrame::Map,
                            {Wm<WM_CREATE, &Frame::OnCreate>(), Wm<WM_CLOSE, &Frame::OnClose>(),
                             Message<&Frame::OnPaneNotify>(XTPWM_DOCKINGPANE_NOTIFY),
                             UpdateRange<&Frame::OnUpdateIndicator>(ID_INDICATOR_TIME, ID_INDICATOR_CAMERA)}};
    return map;
}

CMainFrame* CMainFrame::Get() { return static_cast<CMainFrame*>(AfxGetMainWnd()); }

bool CMainFrame::PreCreateWindow(CREATESTRUCT& create)
{
    create.x = create.y = 0;
    create.cx = ::GetSystemMetrics(SM_CXFULLSCREEN);
    create.cy = ::GetSystemMetrics(SM_CYFULLSCREEN);
    create.style |= WS_CLIPCHILDREN | WS_CLIPSIBLINGS;
    return CToolFrame::PreCreateWindow(create);
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    constexpr int nCameraWidth = 350, nTimeWidth = 200;
    if (CToolFrame::OnCreate(pCreate) == -1 || !m_StatusBar.Create(this))
        return -1;
    m_StatusBar.SetIndicators(
        {ID_SEPARATOR, ID_INDICATOR_CAMERA, ID_INDICATOR_TIME, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL});
    m_StatusBar.SetPaneInfo(STATUS_CAMERA, ID_INDICATOR_CAMERA, 0, nCameraWidth);
    m_StatusBar.SetPaneInfo(STATUS_TIME, ID_INDICATOR_TIME, 0, nTimeWidth);
    if (!CreateBars() || !CreatePanes())
        return -1;
    SetIcon(IDR_ICON);
    GetCommandBars().LoadState(BARS_SECTION);
    m_PaneHost.GetManager().LoadLayout(LAYOUT_NAME);
    return 0;
}

bool CMainFrame::CreateBars()
{
    CCommandBars& bars = GetCommandBars();
    if (!bars.SetMenuBar("Menu Bar", IDR_MAINFRAME))
        return false;
    CToolBar* pStandard = bars.AddToolBar(IDR_MAINFRAME, "Standard");
    CToolBar* pRun = bars.AddToolBar(IDR_RUN, "Run");
    if (!pStandard || !pRun)
        return false;
    bars.DockRightOf(pRun, pStandard);
    return true;
}

bool CMainFrame::CreatePanes()
{
    constexpr int nWorkHeight = 270;   // shows all rows of the timeline
    enum
    {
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
    m_PaneHost.SetPaneWindow(ID_PANE_TREE, &m_Tree);
    m_PaneHost.SetPaneWindow(ID_PANE_PROPERTY, &m_Property);
    m_PaneHost.SetPaneWindow(ID_PANE_EFFECTS, &m_Effects);
    m_PaneHost.SetPaneWindow(ID_PANE_OBJECTS, &m_Objects);
    if (!m_PaneHost.Create(this, rows))
        return false;
    m_PaneHost.GetManager().SetIcons(IDB_PANES, icons, static_cast<int>(std::size(icons)));
    for (const UINT nID : {ID_PANE_WORK, ID_PANE_TREE})
        m_PaneHost.GetManager().ShowPane(nID);
    return true;
}

void CMainFrame::OnClose()
{
    CXTPPropertyGrid::CommitEdit();
    for (const UINT nID : {ID_PANE_TREE, ID_PANE_WORK})
        m_PaneHost.GetManager().ShowPane(nID);
    GetCommandBars().SaveState(BARS_SECTION);
    m_PaneHost.GetManager().SaveLayout(LAYOUT_NAME);
    CToolFrame::OnClose();
}

void CMainFrame::RefreshPanes()
{
    m_Tree.Rebuild();
    m_Effects.Fill();
    m_Property.ShowEntity({});
    m_Objects.Rebuild();
    if (CWorkDummyView* pWork = GetWork())
        pWork->SetFrame(0);
}
