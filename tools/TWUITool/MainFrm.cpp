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
    constexpr SIZE listSize = {200, 200}, propertySize = {270, 200};
    // The lists of the modes take the same place, one at a time.
    static const std::vector<PaneRow> rows = {
        {ID_PANE_OPERATION_TYPE, "Operation Type", ClassOf<CControlTypeView>, DOCK_LEFT, listSize},
        {ID_PANE_SCENE_LIST, "Scene List", ClassOf<CSceneListView>, DOCK_BOTTOM, listSize, 0},
        {ID_PANE_FONT_LIST, "Font Attribute List", ClassOf<CFontAttrListView>, DOCK_BOTTOM, listSize, 0, 1, false},
        {ID_PANE_TEXTURE_LIST, "Texure List", ClassOf<CTextureListView>, DOCK_BOTTOM, listSize, 0, 1, false},
        {ID_PANE_IMAGE_LIST, "Image List", ClassOf<CImageListView>, DOCK_BOTTOM, listSize, 0, 1, false},
        {ID_PANE_PROPERTY, "Control Property", ClassOf<CCtrlPropertyView>, DOCK_RIGHT, propertySize},
        {ID_PANE_UV_LIST, "Image UV Property", ClassOf<CImageUVProperty>, DOCK_BOTTOM, propertySize, 5, -1, false},
    };
    return rows;
}

const MsgMap& CMainFrame::Map()
{
    static const MsgMap map{CToolMainFrame::Map,
                            {Wm<WM_CREATE, &CMainFrame::OnCreate>(), Command<&CMainFrame::OnNextPane>(ID_NEXT_PANE),
                             Command<&CMainFrame::OnPrevPane>(ID_PREV_PANE)}};
    return map;
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    if (CToolMainFrame::OnCreate(pCreate) == -1 ||
        !AddBars({ID_SEPARATOR, ID_INDICATOR_LANGUAGE, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL},
                 {{IDR_MAINFRAME, "Standard"}, {IDR_UI_BAR, "Ui Bar"}, {IDR_ALIGN_BAR, "Alignment Bar"}}) ||
        !m_PaneHost.Create(this, GetPaneRows()))
        return -1;
    SetIcon(IDR_ICON);
    RestorePlaces();
    for (const PaneRow& row : GetPaneRows())   // places are kept; what is shown follows the editing mode
        ShowPane(row.nID, row.bShown);
    return 0;
}

CMainFrame* CMainFrame::Get() { return dynamic_cast<CMainFrame*>(AfxGetMainWnd()); }

void CMainFrame::ShowPane(UINT nID, bool bShow)
{
    CXTPDockingPaneManager& manager = m_PaneHost.GetManager();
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
        if (!m_PaneHost.GetManager().IsPaneClosed(row.nID))
            views.push_back(GetPaneView(row.nID));
    }
    const int nCount = int(views.size());
    int nAt = 0;
    while (nAt < nCount && ::GetFocus() != views[nAt]->m_hWnd && !::IsChild(views[nAt]->m_hWnd, ::GetFocus()))
        ++nAt;
    CWnd* pView = views[(nAt % nCount + nStep + nCount) % nCount];
    CWnd* pControl = pView == GetActiveView() ? nullptr : pView->GetWindow(GW_CHILD);
    (pControl ? pControl : pView)->SetFocus();
}
