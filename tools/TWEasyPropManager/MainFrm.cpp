#include "MainFrm.h"
#include "resource.h"
#include <algorithm>

const MsgMap& CMainFrame::Map()
{
    static const MsgMap map{CToolMainFrame::Map, {Wm<WM_CREATE, &CMainFrame::OnCreate>()}};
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
    create.cy = std::min(768, ::GetSystemMetrics(SM_CYFULLSCREEN));
    return CToolMainFrame::PreCreateWindow(create);
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    constexpr UINT nPane = ID_PANE_PROPS;
    if (CToolMainFrame::OnCreate(pCreate) == -1 ||
        !AddBars({ID_SEPARATOR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL}, {{IDR_MAINFRAME, "Standard"}}) ||
        !m_PaneHost.Create(this, {{nPane, "Props List", nullptr, DOCK_LEFT, {300, 120}}}))
        return -1;
    m_Tree.CreateInPane(this);
    m_PaneHost.SetPaneWindow(nPane, &m_Tree);
    m_PaneHost.GetManager().SetIcons(IDB_PANES, &nPane, 1);
    SetIcon(IDR_ICON);
    RestorePlaces();
    m_PaneHost.GetManager().ShowPane(nPane);
    return 0;
}
