#include "PaneLists.h"
#include "MainFrm.h"
#include "TWMapEditView.h"
#include "TWMapToolDoc.h"
#include "resource.h"
#include <algorithm>

static CTWMapToolDoc& Doc() { return *CTWMapToolDoc::Get(); }

const MsgMap& CTWRecordListCtrl::Map()
{
    using List = CTWRecordListCtrl;
    static const MsgMap map{
        CListCtrl::Map,
        {Wm<WM_SIZE, &List::OnSize>(), Wm<WM_KEYDOWN, &List::OnKeyDown>(), ReflectNotify<&List::OnItemChanged>(LVN_ITEMCHANGED)}};
    return map;
}

bool CTWRecordListCtrl::Create(CWnd* pParent, UINT nID)
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE | LVS_REPORT | LVS_NOCOLUMNHEADER | LVS_SINGLESEL | LVS_SHOWSELALWAYS;
    if (!CListCtrl::Create(nStyle, {0, 0, 0, 0}, pParent, nID))
        return false;
    InsertColumn(0, "");
    return true;
}

bool CTWRecordListCtrl::PreTranslateMessage(MSG* pMsg)
{
    return CTWMapEditView::TakePaneKey(*pMsg) || CListCtrl::PreTranslateMessage(pMsg);
}

void CTWRecordListCtrl::OnSize(UINT nType, int cx, int cy)
{
    CListCtrl::OnSize(nType, cx, cy);
    SetColumnWidth(0, cx - 1);
}

void CTWRecordListCtrl::Show(const std::vector<CString>& rows, int nSelected)
{
    constexpr UINT nState = LVIS_SELECTED | LVIS_FOCUSED;
    m_bFilling = true;
    while (GetItemCount() > int(rows.size()))
        DeleteItem(GetItemCount() - 1);
    for (int i = 0; i < int(rows.size()); ++i) {
        const CString& strText = rows[size_t(i)];
        if (i == GetItemCount())
            InsertItem(i, "");
        if (GetItemText(i) != strText)
            SetItemText(i, 0, strText.c_str());
        const bool bSelected = i == nSelected;
        if (bSelected != (GetItemState(i, LVIS_SELECTED) != 0))
            SetItemState(i, bSelected ? nState : 0, nState);
        if (bSelected)
            EnsureVisible(i);
    }
    m_bFilling = false;
}

void CTWRecordListCtrl::OnItemChanged(NMHDR* pHeader, LRESULT*)
{
    const auto* pNotice = reinterpret_cast<const NMLISTVIEW*>(pHeader);
    if (!m_bFilling && pNotice->uNewState == (LVIS_SELECTED | LVIS_FOCUSED))
        SelectRecord(pNotice->iItem);
}

void CTWRecordListCtrl::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    if (nKey != VK_DELETE)
        CListCtrl::OnKeyDown(nKey, nRepeat, nFlags);
    else if (GetNextItem(-1, LVNI_SELECTED) != -1)
        DeleteRecord();
}

/// The place of the selected one; -1: none.
template <class Rects>
static int FindSelected(const Rects& rects)
{
    const auto& items = rects.GetItems();
    const auto found = std::find_if(items.begin(), items.end(), [&](const auto& p) { return p.get() == rects.GetSelected(); });
    return found == items.end() ? -1 : int(found - items.begin());
}

void CTWAreaListCtrl::Refresh()
{
    std::vector<CString> rows;
    for (const auto& pArea : Doc().m_Areas.GetItems())
        rows.push_back(CString("Area[") + pArea->szName + "] : " + std::to_string(pArea->nID));
    Show(rows, FindSelected(Doc().m_Areas));
}

void CTWAreaListCtrl::SelectRecord(int nRow) { Doc().SelectArea(Doc().m_Areas.GetItems()[size_t(nRow)].get()); }
void CTWAreaListCtrl::DeleteRecord() { Doc().DeleteSelectedArea(); }

void CTWTroopListCtrl::Refresh()
{
    std::vector<CString> rows;
    for (const auto& pTroop : Doc().m_Troops.GetItems())
        rows.push_back(CString("Troop[") + pTroop->szName + ']');
    Show(rows, FindSelected(Doc().m_Troops));
}

void CTWTroopListCtrl::SelectRecord(int nRow) { Doc().SelectTroop(Doc().m_Troops.GetItems()[size_t(nRow)].get()); }
void CTWTroopListCtrl::DeleteRecord() { Doc().DeleteSelectedTroop(); }

void CTWPathListCtrl::Refresh()
{
    std::vector<CString> rows;
    for (const TWMapPath& path : Doc().m_Paths.GetLines())
        rows.push_back(CString("Path[") + path.szName + ']');
    Show(rows, Doc().m_Paths.GetSelected().nLine);
}

void CTWPathListCtrl::SelectRecord(int nRow) { Doc().SelectPath(nRow); }
void CTWPathListCtrl::DeleteRecord() { Doc().DeleteSelectedPath(); }

// Kinds of props

const MsgMap& CTWPropManTreeCtrl::Map()
{
    static const MsgMap map{CTreeCtrl::Map, {ReflectNotify<&CTWPropManTreeCtrl::OnSelChanged>(TVN_SELCHANGED)}};
    return map;
}

bool CTWPropManTreeCtrl::Create(CWnd* pParent, UINT nID)
{
    constexpr DWORD nStyle =
        WS_CHILD | WS_VISIBLE | WS_BORDER | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS | TVS_DISABLEDRAGDROP;
    if (!CTreeCtrl::Create(nStyle, {0, 0, 0, 0}, pParent, nID))
        return false;
    CImageList images;
    images.Create(IDB_PROP_TREE);
    SetImageList(images);
    Refresh();
    return true;
}

bool CTWPropManTreeCtrl::PreTranslateMessage(MSG* pMsg)
{
    return CTWMapEditView::TakePaneKey(*pMsg) || CTreeCtrl::PreTranslateMessage(pMsg);
}

void CTWPropManTreeCtrl::Refresh()
{
    if (m_Shown == Doc().m_Props.GetSkinList().m_vecLine)
        return;
    m_Shown = Doc().m_Props.GetSkinList().m_vecLine;
    DeleteAllItems();
    constexpr int nGroupImage = 0, nFirstImage = 3, nLastType = 5;
    std::vector<HTREEITEM> parents;   // the last item of each depth
    for (const TWSkinListLine& line : m_Shown) {
        const auto nDepth = std::min(size_t(std::max(line.nDepth, 0)), parents.size());
        const int nType = line.nPropType >= -1 && line.nPropType <= nLastType ? line.nPropType : nLastType;
        const int nImage = line.bGroup ? nGroupImage : nFirstImage + nType;
        parents.resize(nDepth);
        parents.push_back(InsertItem(line.szName, nImage, nImage, nDepth == 0 ? TVI_ROOT : parents.back(), TVI_LAST,
                                     line.bGroup ? -1 : line.nBufferIndex));
    }
}

void CTWPropManTreeCtrl::OnSelChanged(NMHDR* pHeader, LRESULT*)
{
    const auto* pNotice = reinterpret_cast<const NMTREEVIEW*>(pHeader);
    if (!pNotice->itemNew.hItem || pNotice->itemNew.lParam < 0)
        return;
    Doc().FindView<CTWMapEditView>()->PlaceProps(int(pNotice->itemNew.lParam));
    SelectItemSilent(Doc().m_Props.HasPreview() ? pNotice->itemNew.hItem : nullptr);   // marked while it is placed
    CMainFrame::Get()->RefreshPropertyItem(ITEMS_OF_KIND);
}
