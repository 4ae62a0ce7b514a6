/*
 * Lists the movie's effects in one column and keeps the marked rows in step with the document's
 * selection. Rows are found by their text, so the effect's name is the key for images, renaming
 * and marks. Mouse and key input runs through the control first, then ShowMarked tells the
 * document if its selection no longer fits the marks. Inserting and removing go through the
 * document.
 */
#include "TWRTMEffectList.h"
#include "TWRealtimeMovieToolDoc.h"
#include "resource.h"
#include <algorithm>

const MsgMap& CTWRTMEffectList::Map()
{
    using List = CTWRTMEffectList;
    // The list handles its own notifications, which Windows sends to the parent, and the menu
    // commands, which arrive here because the popup menu names this list as its owner.
    static const MsgMap map{CListCtrl::Map,
                            {ReflectNotify<&List::OnClick>(NM_CLICK), ReflectNotify<&List::OnRClick>(NM_RCLICK),
                             ReflectNotify<&List::OnListKey>(LVN_KEYDOWN), Wm<WM_SIZE, &List::OnSize>(),
                             Command<&List::OnInsert>(ID_INSERT), Command<&List::OnRemove>(ID_REMOVE_ALL)}};
    return map;
}

bool CTWRTMEffectList::Create(CWnd* pParent, UINT nID)
{
    if (!CListCtrl::Create(WS_CHILD | WS_VISIBLE | WS_BORDER | LVS_REPORT | LVS_SHOWSELALWAYS, {}, pParent, nID))
        return false;
    CImageList images;
    images.Create(IDB_TREE);
    SetImageList(images);
    SetExtendedStyle(LVS_EX_FULLROWSELECT);
    SetFont(&ToolkitFont());
    InsertColumn(0, "Effect");
    return true;
}

void CTWRTMEffectList::OnSize(UINT nType, int cx, int cy)
{
    CListCtrl::OnSize(nType, cx, cy);
    SetColumnWidth(0, cx);
}

void CTWRTMEffectList::Fill()
{
    // The marks go with the rows and are not restored here.
    DeleteAllItems();
    const CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    for (const CString& strName : pDoc->GetNames(ENTITY_EFFECT)) {
        InsertItem(GetItemCount(), strName.c_str());
        // Looks the row up by name, so the row has to be inserted first.
        SetEffectImage(strName, pDoc->GetEventType(strName));
    }
}

int CTWRTMEffectList::FindEffect(const CString& strName) const
{
    // Runs from the last row down and ends at -1 when nothing matches: of three rows it tries 2, 1
    // and 0.
    int nItem = GetItemCount() - 1;
    while (nItem >= 0 && GetItemText(nItem) != strName)
        --nItem;
    return nItem;
}

void CTWRTMEffectList::SetEffectImage(const CString& strName, int nType)
{
    constexpr int nCamera = 9, nOther = 19;
    SetItemImage(FindEffect(strName), nType == RM_EVENT_USE_CAMERA ? nCamera : nOther);
}

void CTWRTMEffectList::SelectEffect(const CString& strName)
{
    // Set while ShowMarked talks to the document. Without this, a selection coming back from there
    // would reduce several marked rows to one.
    if (m_bChoosing)
        return;
    const int nSelected = FindEffect(strName);
    // Several rows can be marked at once, so each one is set or cleared. An unknown name gives -1,
    // which clears them all.
    for (int i = 0; i < GetItemCount(); ++i)
        SetItemState(i, i == nSelected ? LVIS_SELECTED | LVIS_FOCUSED : 0, LVIS_SELECTED | LVIS_FOCUSED);
    if (nSelected != -1)
        EnsureVisible(nSelected);
}

LRESULT CTWRTMEffectList::WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // The control has to act first, because ShowMarked reads the marks that it leaves.
    const LRESULT nResult = CListCtrl::WindowProc(nMessage, wParam, lParam);
    if (nMessage == WM_LBUTTONDOWN || nMessage == WM_RBUTTONDOWN || nMessage == WM_KEYDOWN || nMessage == WM_CHAR)
        ShowMarked();
    return nResult;
}

/// After mouse or keys changed the marks: the selected effect is one of those that are marked.
void CTWRTMEffectList::ShowMarked()
{
    CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    const MovieEntity& selection = pDoc->GetSelection();
    const int nFirst = GetNextItem(-1, LVNI_SELECTED);
    const bool bEffect = selection.nKind == ENTITY_EFFECT;
    // Without marks there is work only if an effect is selected, which is then dropped. With
    // marks, a selected effect that is among them stays: with rows 1 and 3 marked and 3 selected
    // nothing happens, but once 3 loses its mark, row 1 is selected.
    if (nFirst == -1 ? !bEffect : bEffect && GetItemState(FindEffect(selection.strName), LVIS_SELECTED))
        return;
    m_bChoosing = true;
    pDoc->SelectEntity(nFirst == -1 ? MovieEntity() : MovieEntity{ENTITY_EFFECT, GetItemText(nFirst)});
    m_bChoosing = false;
}

void CTWRTMEffectList::OnClick(NMHDR* pHeader, LRESULT*)
{
    // Clears a selection of another kind too, which ShowMarked leaves alone when no row is marked.
    if (reinterpret_cast<NMITEMACTIVATE*>(pHeader)->iItem == -1)
        CTWRealtimeMovieToolDoc::Get()->SelectEntity({});
}

void CTWRTMEffectList::OnRClick(NMHDR* pHeader, LRESULT*)
{
    if (CTWRealtimeMovieToolDoc::Get()->IsPlaying())
        return;
    const bool bItem = reinterpret_cast<NMITEMACTIVATE*>(pHeader)->iItem != -1;
    CMenu menus;
    menus.LoadMenu(IDR_ROOT_MENUS);
    CMenu menu = *menus.GetSubMenu(0);
    menu.ModifyMenu(ID_INSERT, MF_STRING, ID_INSERT, "Insert new effect");
    menu.ModifyMenu(ID_REMOVE_ALL, MF_STRING, ID_REMOVE_ALL, "Remove effects");
    // Inserting is offered on empty space only, removing on a row only.
    menu.EnableMenuItem(bItem ? ID_INSERT : ID_REMOVE_ALL, MF_GRAYED);
    POINT point;
    ::GetCursorPos(&point);
    menu.TrackPopupMenu(TPM_LEFTALIGN, point.x + 5, point.y, this);
}

void CTWRTMEffectList::OnListKey(NMHDR* pHeader, LRESULT* pResult)
{
    *pResult = reinterpret_cast<const NMKEY*>(pHeader)->wVKey == VK_DELETE;   // its row may be gone
    // During playback the key still counts as handled, but nothing is removed.
    if (*pResult && !CTWRealtimeMovieToolDoc::Get()->IsPlaying())
        OnRemove();
}

void CTWRTMEffectList::OnInsert()
{
    CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    // Selected first, since the move takes no entity and works on the selection.
    pDoc->SelectEntity(pDoc->CreateEntity(ENTITY_EFFECT));
    pDoc->MoveSelectedToView();
}

void CTWRTMEffectList::OnRemove()
{
    std::vector<CString> names;
    int nFirst = 0;
    // Names are gathered before anything is removed, as row numbers shift with each removal. Going
    // upwards leaves the topmost marked row in nFirst.
    for (int i = GetItemCount() - 1; i >= 0; --i)
        if (GetItemState(i, LVIS_SELECTED)) {
            names.push_back(GetItemText(i));
            nFirst = i;
        }
    if (names.empty() || AfxMessageBox("정말로 삭제 하시겠습니까?", MB_YESNO) != IDYES)
        return;
    for (const CString& strName : names)
        CTWRealtimeMovieToolDoc::Get()->RemoveEntity({ENTITY_EFFECT, strName});
    // With rows 1 and 3 of five removed, row 1 is selected, the former row 2. With only row 4
    // removed, the limit gives row 3, the new last one.
    if (GetItemCount() > 0)
        CTWRealtimeMovieToolDoc::Get()->SelectEntity({ENTITY_EFFECT, GetItemText(std::min(nFirst, GetItemCount() - 1))});
}
