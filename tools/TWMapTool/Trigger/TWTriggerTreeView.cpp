/*
 * Fills a tree with a row for each trigger under a trigger list, next to fixed rows for events and
 * variables, and turns the chosen row into a page of CTriggerContentView. A row's item data is the
 * index into the document's triggers, or a negative constant for a fixed row, so a change in their
 * number or order calls for Rebuild, while new names or images need only RefreshRows. Rebuild sets
 * m_bFilling so that its own selecting shows no page; AddTrigger and DeleteTrigger therefore
 * select a trigger afterwards.
 */
#include "TWTriggerTreeView.h"
#include "MapDialogs.h"
#include "TWMapToolDoc.h"
#include "TriggerContentView.h"
#include "resource.h"
#include <algorithm>

enum
{
    IMAGE_ACTIVE,
    IMAGE_TRIGGERS,
    IMAGE_EVENTS,
    IMAGE_VARIABLES,
    IMAGE_DISABLED
};

const MsgMap& CTWTriggerTreeView::Map()
{
    using View = CTWTriggerTreeView;
    static const MsgMap map{CTreeView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDblClk>(),
                             ReflectNotify<&View::OnSelChanged>(TVN_SELCHANGED), ReflectNotify<&View::OnTreeKey>(TVN_KEYDOWN)}};
    return map;
}

static auto& GetTriggers() { return CTWMapToolDoc::Get()->m_Triggers.m_Triggers; }

int CTWTriggerTreeView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CTreeView::OnCreate(pCreate) == -1)
        return -1;
    // The chosen row stays marked while the focus is in the page at the right.
    ModifyStyle(0, TVS_SHOWSELALWAYS);
    CImageList images;
    images.Create(IDB_TRIGGER_TREE);
    GetTreeCtrl().SetImageList(images);
    return 0;
}

void CTWTriggerTreeView::OnUpdate(CView*, LPARAM lHint, CObject*)
{
    const HTREEITEM hSelected = GetTreeCtrl().GetSelectedItem();
    // An edit of the triggers keeps the selected row by its item data; when the map goes, the
    // selection falls back to the trigger list. Without m_hTriggers the tree has not been filled
    // yet, so the first update fills it whatever the hint is.
    if (lHint == HINT_TRIGGERS || lHint == HINT_MAP_GOES || !m_hTriggers)
        Rebuild(hSelected && lHint != HINT_MAP_GOES ? GetTreeCtrl().GetItemData(hSelected) : TRIGGER_LIST);
}

static CString GetRowText(int nTrigger) { return std::to_string(nTrigger) + " - " + GetTriggers()[size_t(nTrigger)]->m_szName; }

static int GetRowImage(int nTrigger) { return GetTriggers()[size_t(nTrigger)]->IsActive() ? IMAGE_ACTIVE : IMAGE_DISABLED; }

void CTWTriggerTreeView::Rebuild(LPARAM nSelect)
{
    CTreeCtrl& tree = GetTreeCtrl();
    // Deleting and selecting rows sends TVN_SELCHANGED. While this is set OnSelChanged ignores it,
    // so the page at the right stays as it is.
    m_bFilling = true;
    tree.DeleteAllItems();
    m_hTriggers = tree.InsertItem("Trigger list", IMAGE_TRIGGERS, IMAGE_TRIGGERS, TVI_ROOT, TVI_LAST, TRIGGER_LIST);
    tree.InsertItem("Event list", IMAGE_EVENTS, IMAGE_EVENTS, TVI_ROOT, TVI_LAST, EVENT_LIST);
    tree.InsertItem("Variable list", IMAGE_VARIABLES, IMAGE_VARIABLES, TVI_ROOT, TVI_LAST, VARIABLE_LIST);
    for (int i = 0; i < int(GetTriggers().size()); ++i)
        tree.InsertItem(GetRowText(i).c_str(), GetRowImage(i), GetRowImage(i), m_hTriggers, TVI_LAST, i);
    // Has to come before FindRow, which does not see the rows of a closed parent.
    tree.Expand(m_hTriggers, TVE_EXPAND);
    if (const HTREEITEM hSelect = FindRow(nSelect))
        tree.SelectItem(hSelect);
    m_bFilling = false;
}

void CTWTriggerTreeView::RefreshRows()
{
    CTreeCtrl& tree = GetTreeCtrl();
    for (HTREEITEM hItem = tree.GetChildItem(m_hTriggers); hItem; hItem = tree.GetNextSiblingItem(hItem)) {
        const int nTrigger = int(tree.GetItemData(hItem));
        tree.SetItemText(hItem, GetRowText(nTrigger).c_str());
        tree.SetItemImage(hItem, GetRowImage(nTrigger), GetRowImage(nTrigger));
    }
}

HTREEITEM CTWTriggerTreeView::FindRow(LPARAM nData)
{
    CTreeCtrl& tree = GetTreeCtrl();
    HTREEITEM hItem = tree.GetRootItem();
    while (hItem && tree.GetItemData(hItem) != nData)
        hItem = tree.GetNextVisibleItem(hItem);
    return hItem;
}

void CTWTriggerTreeView::SelectTrigger(int nTrigger) { GetTreeCtrl().SelectItem(FindRow(nTrigger)); }

int CTWTriggerTreeView::TriggerAtPoint(POINT screen)
{
    ScreenToClient(&screen);
    RECT client;
    GetClientRect(&client);
    if (screen.x < 0 || screen.y < 0 || screen.x >= client.right || screen.y >= client.bottom)
        return -1;
    const HTREEITEM hItem = GetTreeCtrl().HitTest(screen);
    // The fixed rows are no triggers, so their -1 to -3 all become -1: row data 2 gives 2,
    // EVENT_LIST gives max(-2, -1) = -1.
    return hItem ? std::max(int(GetTreeCtrl().GetItemData(hItem)), -1) : -1;
}

void CTWTriggerTreeView::OnSelChanged(NMHDR* pHeader, LRESULT*)
{
    auto* pContent = CTWMapToolDoc::Get()->FindView<CTriggerContentView>();
    if (m_bFilling || !pContent)
        return;
    const auto* pNotice = reinterpret_cast<const NMTREEVIEW*>(pHeader);
    // No selection counts as the trigger list. Its -1 goes on to ShowPage, where it means that no
    // trigger is chosen.
    const LPARAM nData = pNotice->itemNew.hItem ? pNotice->itemNew.lParam : TRIGGER_LIST;
    if (nData == EVENT_LIST)
        pContent->ShowPage(TRIGGER_PAGE_EVENT, -1);
    else if (nData == VARIABLE_LIST)
        pContent->ShowPage(TRIGGER_PAGE_VARIABLE_LIST, 0);
    else
        pContent->ShowPage(TRIGGER_PAGE_TRIGGER, int(nData));
}

void CTWTriggerTreeView::OnTreeKey(NMHDR* pHeader, LRESULT* pResult)
{
    const HTREEITEM hSelected = GetTreeCtrl().GetSelectedItem();
    *pResult = 0;
    // The fixed rows have negative data and cannot be deleted.
    if (reinterpret_cast<const NMKEY*>(pHeader)->wVKey == VK_DELETE && hSelected && GetTreeCtrl().GetItemData(hSelected) >= 0) {
        DeleteTrigger(int(GetTreeCtrl().GetItemData(hSelected)));
        *pResult = 1;   // its row is gone
    }
}

void CTWTriggerTreeView::OnLButtonDblClk(UINT nFlags, POINT point)
{
    if (m_hTriggers && GetTreeCtrl().HitTest(point) == m_hTriggers)
        AddTrigger();
    else
        CTreeView::OnLButtonDblClk(nFlags, point);
}

void CTWTriggerTreeView::AddTrigger()
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    doc.m_Triggers.AddTrigger("New Trigger");
    doc.SetModifiedFlag();
    Rebuild();
    // The last trigger is taken to be the new one. Rebuild has cleared m_bFilling by now, so
    // selecting it shows its page.
    SelectTrigger(int(GetTriggers().size()) - 1);
}

void CTWTriggerTreeView::DeleteTrigger(int nTrigger)
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    if (!ConfirmDeletion("trigger " + GetRowText(nTrigger), doc.m_Triggers.FindUsers(REFERENCE_TRIGGER, std::vector{nTrigger})))
        return;
    doc.FindView<CTriggerContentView>()->ShowPage(TRIGGER_PAGE_TRIGGER, -1);   // lets go of it
    doc.m_Triggers.DeleteTrigger(nTrigger);
    doc.SetModifiedFlag();
    Rebuild();
    // Selects the trigger that moved up into this number, or the last one: after deleting 4 of 0
    // to 4, min(4, 3) gives 3. When none is left it is -1, which finds the trigger list.
    SelectTrigger(std::min(nTrigger, int(GetTriggers().size()) - 1));
}
