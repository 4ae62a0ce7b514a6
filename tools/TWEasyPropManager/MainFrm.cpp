#include "MainFrm.h"
#include "resource.h"

constexpr const char* BARS_SECTION = "CommandBars";
constexpr const char* LAYOUT_NAME = "NormalLayout";
constexpr const char* WINDOW_SECTION = "WindowPos";

const MsgMap& CMainFrame::Map()
{
    static const MsgMap map{CToolFrame::Map,
                            {Wm<WM_CREATE, &CMainFrame::OnCreate>(), Wm<WM_DESTROY, &CMainFrame::OnDestroy>(),
                             Message<&CMainFrame::OnPaneNotify>(XTPWM_DOCKINGPANE_NOTIFY)}};
    return map;
}

CTWPropManTreeCtrl* CMainFrame::GetTree()
{
    auto* pFrame = dynamic_cast<CMainFrame*>(AfxGetMainWnd());
    return pFrame && pFrame->m_Tree.m_hWnd ? &pFrame->m_Tree : nullptr;
}

bool CMainFrame::PreCreateWindow(CREATESTRUCT& create)
{
    create.cx = 1024;
    create.cy = 768;
    return CToolFrame::PreCreateWindow(create);
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    constexpr UINT pane = ID_PANE_PROPS;
    if (CToolFrame::OnCreate(pCreate) == -1 || !m_StatusBar.Create(this))
        return -1;
    m_StatusBar.SetIndicators({ID_SEPARATOR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL});
    CCommandBars& bars = GetCommandBars();
    if (!bars.SetMenuBar("Menu Bar", IDR_MAINFRAME) || !bars.AddToolBar(IDR_MAINFRAME, "Standard") || !m_Panes.Install(this))
        return -1;
    m_Panes.CreatePane(pane, {300, 120}, DOCK_LEFT)->SetTitle(LoadText(ID_PANE_PROPS).c_str());
    m_Panes.SetIcons(IDB_PANES, &pane, 1);
    SetIcon(IDR_ICON);
    CXTWindowPos place;
    if (place.Load(WINDOW_SECTION))
        place.Apply(this);
    bars.LoadState(BARS_SECTION);
    m_Panes.LoadLayout(LAYOUT_NAME);
    m_Panes.ShowPane(ID_PANE_PROPS);
    return 0;
}

void CMainFrame::OnDestroy()
{
    CXTWindowPos().Save(this, WINDOW_SECTION);
    GetCommandBars().SaveState(BARS_SECTION);
    m_Panes.SaveLayout(LAYOUT_NAME);
    CToolFrame::OnDestroy();
}

LRESULT CMainFrame::OnPaneNotify(WPARAM nAction, LPARAM lPane)
{
    auto* pPane = reinterpret_cast<CDockingPane*>(lPane);
    if (nAction == PANE_SHOWING && !pPane->GetWindow()) {
        m_Tree.CreateInPane(this);
        pPane->Attach(&m_Tree);
    }
    return 1;
}
