/*
 * Shows the bridge's effect files by name and state, in the bridge's order, so a row number is
 * also the effect's index. The editor calls FillList when a state changes and ShowOpenFile when it
 * has loaded a file. A double-click goes the other way and makes the editor save its file and load
 * the clicked one.
 */
#include "twfxlistview.h"
#include "twfxricheditview.h"
#include "twmaintabview.h"
#include "twmtbridge.h"
#include <algorithm>

enum
{
    COLUMN_NAME,
    COLUMN_STATUS
};

const MsgMap& CTwFxListView::Map()
{
    static const MsgMap map{CXTListView::Map,
                            {Wm<WM_CREATE, &CTwFxListView::OnCreate>(), Wm<WM_SIZE, &CTwFxListView::OnSize>(),
                             ReflectNotify<&CTwFxListView::OnDoubleClick>(NM_DBLCLK)}};
    return map;
}

bool CTwFxListView::PreCreateWindow(CREATESTRUCT& create)
{
    create.style |= LVS_SHOWSELALWAYS | LVS_NOCOLUMNHEADER | LVS_SINGLESEL;
    return CXTListView::PreCreateWindow(create);
}

int CTwFxListView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CXTListView::OnCreate(pCreate) == -1)
        return -1;
    GetListCtrl().SetExtendedStyle(LVS_EX_GRIDLINES | LVS_EX_FULLROWSELECT);
    GetListCtrl().InsertColumn(COLUMN_NAME, "Name");
    GetListCtrl().InsertColumn(COLUMN_STATUS, "Status");
    return 0;
}

void CTwFxListView::OnInitialUpdate()
{
    CXTListView::OnInitialUpdate();
    FillList();
}

void CTwFxListView::FillList()
{
    CListCtrl& list = GetListCtrl();
    // Adds the missing rows and renews the state of each: with 3 rows and 5 effects, rows 3 and 4
    // are inserted. Names of existing rows are not renewed, so effects must keep their index.
    for (int i = 0; i < CTwMTBridge::GetInstance()->GetFxCount(); ++i) {
        const FxFileEntry& entry = *CTwMTBridge::GetInstance()->GetFxEntry(i);
        if (i >= list.GetItemCount())
            list.InsertItem(i, GetFileNameFromPath(entry.strPath.c_str()));
        // A failed compile hides the mark of an unsaved change.
        list.SetItemText(i, COLUMN_STATUS, entry.bCompileFailed ? "X" : entry.bModified ? "*" : "0 / 0");
    }
}

void CTwFxListView::ShowOpenFile()
{
    FillList();
    const int nRow = CTwMTBridge::GetInstance()->GetCurrentFx();
    GetListCtrl().SetItemState(nRow, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    GetListCtrl().EnsureVisible(nRow);
}

void CTwFxListView::OnSize(UINT nType, int cx, int cy)
{
    CXTListView::OnSize(nType, cx, cy);
    // Leaves room for the vertical scroll bar even while it is hidden. With cx 317 and a bar of
    // 17, the columns get 210 and 90. The max keeps a very narrow window from giving negative
    // widths.
    const int nRoom = std::max(cx - GetSystemMetrics(SM_CXVSCROLL), 0);
    GetListCtrl().SetColumnWidth(COLUMN_NAME, nRoom * 7 / 10);
    GetListCtrl().SetColumnWidth(COLUMN_STATUS, nRoom * 3 / 10);
}

void CTwFxListView::OnDoubleClick(NMHDR* pHeader, LRESULT*)
{
    const int nRow = reinterpret_cast<const NMITEMACTIVATE*>(pHeader)->iItem;
    if (nRow == -1)
        return;
    auto* pEditor = CTwFxRichEditView::GetInstance();
    // If saving fails, nothing is loaded, so the unsaved text stays in the editor, which still
    // comes to the front.
    if (pEditor->SaveFx())
        pEditor->LoadFx(nRow, false);
    CTwMainTabView::GetInstance()->ActivateFxEditor();
}
