#include "MainFrm.h"
#include "ControlTypeView.h"
#include "CtrlPropertyView.h"
#include "FontAttrListView.h"
#include "SceneListView.h"
#include "TextureListView.h"
#include "ImageUVProperty.h"
#include "resource.h"

static const std::vector<PaneRow>& GetPaneRows()
{
    constexpr SIZE LIST_SIZE = {200, 200}, PROPERTY_SIZE = {270, 200};
    static const std::vector<PaneRow> rows = {
        {ID_PANE_OPERATION_TYPE, "Operation Type", ClassOf<CControlTypeView>, DOCK_LEFT, LIST_SIZE},
        {ID_PANE_SCENE_LIST, "Scene List", ClassOf<CSceneListView>, DOCK_BOTTOM, LIST_SIZE, 0},
        {ID_PANE_FONT_LIST, "Font Attribute List", ClassOf<CFontAttrListView>, DOCK_BOTTOM, LIST_SIZE, 0, -1, false},
        {ID_PANE_TEXTURE_LIST, "Texure List", ClassOf<CTextureListView>, DOCK_BOTTOM, LIST_SIZE, 0, -1, false},
        {ID_PANE_IMAGE_LIST, "Image List", ClassOf<CImageListView>, DOCK_BOTTOM, LIST_SIZE, 0, -1, false},
        {ID_PANE_PROPERTY, "Control Property", ClassOf<CCtrlPropertyView>, DOCK_RIGHT, PROPERTY_SIZE},
        {ID_PANE_UV_LIST, "Image UV Property", ClassOf<CImageUVProperty>, DOCK_BOTTOM, PROPERTY_SIZE, 5, -1, false},
    };
    return rows;
}

constexpr const char* BARS_SECTION = "CommandBars";
constexpr const char* LAYOUT_NAME = "NormalLayout";
constexpr const char* WINDOW_SECTION = "WindowPos";

const MsgMap& CMainFrame::Map()
{
    static const MsgMap map{CToolFrame::Map,
                            {Wm<WM_CREATE, &CMainFrame::OnCreate>(), Wm<WM_DESTROY, &CMainFrame::OnDestroy>(),
                             Command<&CMainFrame::OnNextPane>(ID_NEXT_PANE), Command<&CMainFrame::OnPrevPane>(ID_PREV_PANE),
                             Message<&CMainFrame::OnPaneNotify>(XTPWM_DOCKINGPANE_NOTIFY)}};
    return map;
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    if (CToolFrame::OnCreate(pCreate) == -1 || !m_StatusBar.Create(this))
        return -1;
    m_StatusBar.SetIndicators({ID_SEPARATOR, ID_INDICATOR_LANGUAGE, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL});
    CCommandBars& bars = GetCommandBars();
    CToolBar* pStandard = bars.SetMenuBar("Menu Bar", IDR_MAINFRAME) ? bars.AddToolBar(IDR_MAINFRAME, "Standard") : nullptr;
    CToolBar* pUi = pStandard ? bars.AddToolBar(IDR_UI_BAR, "Ui Bar") : nullptr;
    CToolBar* pAlignment = pUi ? bars.AddToolBar(IDR_ALIGN_BAR, "Alignment Bar") : nullptr;
    if (!pAlignment || !m_Panes.Create(this, GetPaneRows()))
        return -1;
    bars.DockRightOf(pUi, pStandard);
    bars.DockRightOf(pAlignment, pUi);
    SetIcon(IDR_ICON);
    CXTWindowPos place;
    if (place.Load(WINDOW_SECTION))
        place.Apply(this);
    bars.LoadState(BARS_SECTION);
    if (m_Panes.GetManager().LoadLayout(LAYOUT_NAME)) {
        for (const PaneRow& row : GetPaneRows())   // places are kept; what is shown follows the editing mode
            ShowPane(row.nID, row.bShown);
    }
    return 0;
}

void CMainFrame::OnDestroy()
{
    CXTWindowPos().Save(this, WINDOW_SECTION);
    GetCommandBars().SaveState(BARS_SECTION);
    m_Panes.GetManager().SaveLayout(LAYOUT_NAME);
    CToolFrame::OnDestroy();
}

CMainFrame* CMainFrame::Get() { return dynamic_cast<CMainFrame*>(AfxGetMainWnd()); }

LRESULT CMainFrame::SendToPane(UINT nID, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    const CMainFrame* pFrame = Get();
    const CWnd* pView = pFrame ? pFrame->GetPaneView(nID) : nullptr;
    return pView ? pView->SendMessage(nMessage, wParam, lParam) : 0;
}

void CMainFrame::ShowPane(UINT nID, bool bShow)
{
    CXTPDockingPaneManager& manager = m_Panes.GetManager();
    const bool bClosed = manager.IsPaneClosed(nID);
    if (bShow && bClosed)
        manager.ShowPane(nID);
    else if (!bShow && !bClosed)
        manager.ClosePane(nID);
}

void CMainFrame::SetStatusText(UINT nID, const char* szText)
{
    const int nPane = m_StatusBar.CommandToIndex(nID);
    CDC dc(&m_StatusBar);
    dc.SetFont(DefaultGuiFont());
    m_StatusBar.SetPaneInfo(nPane, nID, 0, dc.GetTextExtent(szText).cx);
    m_StatusBar.SetPaneText(nPane, szText);
}

void CMainFrame::MoveFocus(int nStep)
{
    std::vector<CWnd*> views = {GetActiveView()};
    for (const PaneRow& row : GetPaneRows()) {
        if (!m_Panes.GetManager().IsPaneClosed(row.nID))
            views.push_back(GetPaneView(row.nID));
    }
    const int nCount = static_cast<int>(views.size());
    int nAt = 0;
    while (nAt < nCount && ::GetFocus() != views[nAt]->m_hWnd && !::IsChild(views[nAt]->m_hWnd, ::GetFocus()))
        ++nAt;
    CWnd* pView = views[(nAt % nCount + nStep + nCount) % nCount];
    CWnd* pControl = pView == GetActiveView() ? nullptr : pView->GetWindow(GW_CHILD);
    (pControl ? pControl : pView)->SetFocus();
}
