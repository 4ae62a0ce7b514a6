#include "SceneListView.h"
#include "MainFrm.h"
#include "TwUiSystem.h"
#include "TwUiToolView.h"
#include "WindowTools.h"
#include "resource.h"
#include <algorithm>
#include <iterator>

const MsgMap& CSceneListView::Map()
{
    using View = CSceneListView;
    static const MsgMap map{CFormView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(),
                             Notify<&View::OnSelChanged>(IDC_TREE, TVN_SELCHANGED), Command<&View::OnChangeZOrder>(IDC_TOP),
                             Command<&View::OnChangeZOrder>(IDC_UP), Command<&View::OnChangeZOrder>(IDC_DOWN),
                             Command<&View::OnChangeZOrder>(IDC_BOTTOM), Message<&View::OnSelect>(UWM_SCENE_SELECT),
                             Message<&View::OnAddWindow>(UWM_SCENE_ADD_WINDOW), Message<&View::OnAddLayer>(UWM_SCENE_ADD_LAYER),
                             Message<&View::OnReset>(UWM_SCENE_RESET), Message<&View::OnReselect>(UWM_SCENE_RESELECT),
                             Message<&View::OnRemove>(UWM_SCENE_REMOVE)}};
    return map;
}

CSceneListView::CSceneListView() : CFormView(IDD_SCENE_LIST) {}

CSceneListView* CSceneListView::Get()
{
    const CMainFrame* pFrame = CMainFrame::Get();
    return pFrame ? static_cast<CSceneListView*>(pFrame->GetPaneView(ID_PANE_SCENE_LIST)) : nullptr;
}

int CSceneListView::OnCreate(CREATESTRUCT* pCreate)
{
    const int nResult = CFormView::OnCreate(pCreate);
    SetScrollSizes(MM_TEXT, {0, 0});   // the tree scrolls by itself
    return nResult;
}

void CSceneListView::OnInitialUpdate()
{
    CFormView::OnInitialUpdate();
    if (std::exchange(m_bSetUp, true))
        return;
    m_Tree.SubclassDlgItem(IDC_TREE, this);
    m_Tree.EnableMultiSelect();
    CImageList icons, order;
    icons.Create(IDB_ICONS);
    m_Tree.SetImageList(icons);
    order.Create(IDB_ORDER);
    constexpr int buttons[] = {IDC_TOP, IDC_BOTTOM, IDC_UP, IDC_DOWN};
    for (int i = 0; i < 4; ++i)
        ::SetButtonImages(::GetDlgItem(m_hWnd, buttons[i]), order, 2 * i, 2 * i + 1);
    OnReset(0, 0);
    RECT client;
    GetClientRect(&client);
    OnSize(SIZE_RESTORED, client.right, client.bottom);
}

void CSceneListView::OnSize(UINT nType, int cx, int cy)
{
    constexpr int nButtonHeight = 20, nTreeTop = 42;
    CFormView::OnSize(nType, cx, cy);
    if (!m_bSetUp)
        return;
    const auto place = [&](int nID, int nColumn, int nRow) {
        GetDlgItem(nID)->MoveWindow(nColumn * cx / 2, nRow * nButtonHeight, (nColumn + 1) * cx / 2 - nColumn * cx / 2, nButtonHeight);
    };
    place(IDC_TOP, 0, 0);
    place(IDC_UP, 1, 0);
    place(IDC_BOTTOM, 0, 1);
    place(IDC_DOWN, 1, 1);
    m_Tree.MoveWindow(0, nTreeTop, cx, std::max(0, cy - nTreeTop));
}

// The tree's item data are window handles.

HTREEITEM CSceneListView::FindItem(TwUiHandle hWnd) const
{
    for (HTREEITEM hLayer = hWnd ? m_Tree.GetChildItem(m_hRoot) : nullptr; hLayer; hLayer = m_Tree.GetNextSiblingItem(hLayer)) {
        if (m_Tree.GetItemData(hLayer) == hWnd)
            return hLayer;
        for (HTREEITEM hItem = m_Tree.GetChildItem(hLayer); hItem; hItem = m_Tree.GetNextSiblingItem(hItem)) {
            if (m_Tree.GetItemData(hItem) == hWnd)
                return hItem;
        }
    }
    return nullptr;
}

TwUiWindow* CSceneListView::GetWindowOf(HTREEITEM hItem) const { return hItem ? TwUiGetWindow(m_Tree.GetItemData(hItem)) : nullptr; }

HTREEITEM CSceneListView::InsertWindow(const TwUiWindow& window, HTREEITEM hParent)
{
    const int nIcon = GetTypeIcon(window.m_nType);
    return m_Tree.InsertItem(GetClassName(window), nIcon, nIcon, hParent, TVI_LAST, window.GetHWnd());
}

LRESULT CSceneListView::OnReset(WPARAM, LPARAM)
{
    m_hRoot = m_hCurrent = nullptr;
    m_Tree.DeleteAllItems();
    m_hRoot = m_hCurrent = m_Tree.InsertItem("Scene List", ICON_ROOT, ICON_ROOT);
    return 0;
}

LRESULT CSceneListView::OnAddWindow(WPARAM hWnd, LPARAM)
{
    const TwUiWindow* pWindow = TwUiGetWindow(static_cast<TwUiHandle>(hWnd));
    const HTREEITEM hParent = pWindow->m_pParent ? FindItem(pWindow->m_pParent->GetHWnd()) : m_hRoot;
    m_hCurrent = InsertWindow(*pWindow, hParent);
    m_Tree.Expand(m_hRoot, TVE_EXPAND);
    m_Tree.Expand(hParent, TVE_EXPAND);
    return 0;
}

LRESULT CSceneListView::OnAddLayer(WPARAM hWnd, LPARAM)
{
    OnAddWindow(hWnd, 0);
    const HTREEITEM hLayer = m_hCurrent;
    for (const TwUiWindow* pChild : TwUiGetWindow(static_cast<TwUiHandle>(hWnd))->m_children)
        m_hCurrent = InsertWindow(*pChild, hLayer);
    m_Tree.Expand(hLayer, TVE_EXPAND);
    return 0;
}

LRESULT CSceneListView::OnReselect(WPARAM, LPARAM)
{
    m_Tree.SelectItemSilent(m_hCurrent);
    return 0;
}

LRESULT CSceneListView::OnSelect(WPARAM nAction, LPARAM hWnd)
{
    const HTREEITEM hItem = FindItem(hWnd);
    if (nAction == 1) {
        if (hItem)
            m_Tree.SetItemText(hItem, GetClassName(*GetWindowOf(hItem)));
        return 0;
    }
    m_hCurrent = hItem;
    m_Tree.SelectItemSilent(hItem);
    for (const TwUiWindow* pWindow : TwUiSystem::GetInstance()->m_selection)   // controls go with their scene
        if (!TwUiSystem::GetInstance()->IsSelected(pWindow->m_pParent))
            m_Tree.SetItemState(FindItem(pWindow->GetHWnd()), TVIS_SELECTED, TVIS_SELECTED);
    return 0;
}

LRESULT CSceneListView::OnRemove(WPARAM hWnd, LPARAM)
{
    const HTREEITEM hItem = FindItem(static_cast<TwUiHandle>(hWnd));
    m_Tree.SelectItemSilent(nullptr);   // the next item is not picked by itself
    m_hCurrent = nullptr;
    m_Tree.DeleteItem(hItem);
    return 0;
}

bool CSceneListView::GetParentForNew(int nType, TwUiWindow** ppLayer) const
{
    *ppLayer = nullptr;
    if (nType == TwUiTYPE_LAYER)
        return true;
    TwUiWindow* pWindow = GetWindowOf(m_hCurrent);
    if (!pWindow) {
        ::MessageBoxA(m_hWnd, "Before making the Layer, there is not a possibility of making the Control.", "Warning!!",
                      MB_OK | MB_ICONWARNING);
        return false;
    }
    *ppLayer = pWindow->m_pParent ? pWindow->m_pParent : pWindow;
    return true;
}

void CSceneListView::OnSelChanged(NMHDR*, LRESULT*)
{
    const TwUiWindow* pClicked = GetWindowOf(m_Tree.GetSelectedItem());
    std::vector<TwUiWindow*> windows;
    for (const HTREEITEM hItem : m_Tree.GetSelectedItems()) {
        TwUiWindow* pWindow = GetWindowOf(hItem);
        if (pWindow && pClicked && !pWindow->m_pParent == !pClicked->m_pParent)
            windows.push_back(pWindow);
        else
            m_Tree.SetItemState(hItem, 0, TVIS_SELECTED);   // a scene would bring all its controls
    }
    if (windows.empty())   // the selection stays
        return CTwUiToolView::NotifySelection();
    TwUiSystem* pSystem = TwUiSystem::GetInstance();
    pSystem->m_selection.clear();   // commands go to what was picked here
    if (windows.size() > 1)
        for (TwUiWindow* pWindow : windows)
            pSystem->ToggleSelection(pWindow);
    m_hCurrent = FindItem(windows.front()->GetHWnd());
    pSystem->SetFocusWindow(windows.front());
    CTwUiToolView::Redraw();
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES, WPARAM(windows.front()->GetHWnd()));
}

/// The selected controls keep their order among themselves.
void CSceneListView::OnChangeZOrder(UINT nID)
{
    TwUiWindow* pWindow = GetWindowOf(m_hCurrent);
    const int nCode = nID == IDC_TOP ? 0 : nID == IDC_UP ? 1 : nID == IDC_DOWN ? 2 : 3;
    if (!pWindow || !pWindow->m_pParent)
        return;
    TwUiSystem& system = *TwUiSystem::GetInstance();
    const std::vector<TwUiWindow*>& children = pWindow->m_pParent->m_children;
    const auto isMoved = [&](TwUiWindow* p) { return p == pWindow || system.IsSelected(p); };
    std::vector<TwUiWindow*> moved;
    std::copy_if(children.begin(), children.end(), std::back_inserter(moved), isMoved);
    if (nID == IDC_TOP || nID == IDC_DOWN)
        std::reverse(moved.begin(), moved.end());
    for (TwUiWindow* p : moved) {
        const auto place = std::find(children.begin(), children.end(), p);
        const bool bWaits = (nID == IDC_UP && place != children.begin() && isMoved(place[-1])) ||
                            (nID == IDC_DOWN && place + 1 != children.end() && isMoved(place[1]));
        if (!bWaits)
            system.ChangeZOrder(p, nCode);
    }
    const HTREEITEM hLayer = m_Tree.GetParentItem(m_hCurrent);
    m_hCurrent = nullptr;
    m_Tree.SelectItemSilent(nullptr);
    while (const HTREEITEM hItem = m_Tree.GetChildItem(hLayer))
        m_Tree.DeleteItem(hItem);
    for (const TwUiWindow* pChild : pWindow->m_pParent->m_children)
        InsertWindow(*pChild, hLayer);
    OnSelect(0, pWindow->GetHWnd());
    CTwUiToolDoc::Get()->TakeSnapshot();
    CTwUiToolView::Redraw();
}
