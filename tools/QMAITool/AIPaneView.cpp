/*
 * Shows one unit of CAIToolData as a tree of three levels, with the unit at the root, its scripts
 * below it and their function calls below these, and turns selection, drops and menu commands into
 * changes of that data. Items carry no pointers: GetPlace finds the objects again from an item's
 * text and position, so the tree and the data must keep the same order. ShowPlace then hands what
 * was found to the property and description panes. Handlers that change something alter the data
 * first and bring the tree in line afterwards.
 */
#include "AIPaneView.h"
#include "AIToolData.h"
#include "AddFolderDlg.h"
#include "MainFrm.h"
#include "resource.h"

const MsgMap& CAIPaneView::Map()
{
    // Getting the focus leads to the same handler as a new selection, so coming back to the tree
    // shows its item again even though the selection has not changed.
    static const MsgMap map{
        CPaneForm::Map,
        {Message<&CAIPaneView::OnSelectUnit>(UM_SELECT_UNIT), Message<&CAIPaneView::OnDropFunction>(UM_DROP_FUNCTION),
         Notify<&CAIPaneView::OnSelChanged>(IDC_TREE, TVN_SELCHANGED), Notify<&CAIPaneView::OnSelChanged>(IDC_TREE, NM_SETFOCUS),
         Notify<&CAIPaneView::OnBeginLabelEdit>(IDC_TREE, TVN_BEGINLABELEDIT),
         Notify<&CAIPaneView::OnEndLabelEdit>(IDC_TREE, TVN_ENDLABELEDIT), Wm<WM_CONTEXTMENU, &CAIPaneView::OnContextMenu>(),
         Command<&CAIPaneView::OnCreateFolder>(ID_CREATE_FOLDER), Command<&CAIPaneView::OnRemove>(ID_REMOVE),
         Command<&CAIPaneView::OnUp>(ID_UP), Command<&CAIPaneView::OnDown>(ID_DOWN)}};
    return map;
}

CAIPaneView::CAIPaneView() : CPaneForm(IDD_AI_SETTING, IDC_TREE) {}

void CAIPaneView::SetUp()
{
    m_Tree.SubclassDlgItem(IDC_TREE, this);
    // With several items selectable, the handlers ask for the only selected one and have to cope
    // with a null item, for which GetPlace returns an empty Place.
    m_Tree.EnableMultiSelect();
    CImageList images;
    images.Create(IDB_TREE);
    m_Tree.SetImageList(images);
}

// The depth of an item decides what it is: no parent means the unit, a parent without a parent of
// its own means an element, anything deeper a function call. Parts that cannot be found stay null,
// and callers test for that.
CAIPaneView::Place CAIPaneView::GetPlace(HTREEITEM hItem) const
{
    Place place;
    place.pUnit = hItem ? CAIToolData::GetInstance()->FindUnit(m_strUnit.c_str()) : nullptr;
    const HTREEITEM hParent = hItem ? m_Tree.GetParentItem(hItem) : nullptr;
    if (!place.pUnit || !hParent)
        return place;
    const bool bFunction = m_Tree.GetParentItem(hParent);
    // Elements are found by the text of their item, so that text must equal m_strName exactly,
    // letter case included.
    place.pElement = place.pUnit->FindElement(m_Tree.GetItemText(bFunction ? hParent : hItem).c_str());
    if (bFunction && place.pElement) {   // by its place, since a script may call a function twice
        size_t i = 0;
        // Counts the siblings before the item: the third call has two, so i ends at 2 and
        // m_Functions[2] is meant. An index behind the end gives null.
        for (HTREEITEM hBefore = hItem; (hBefore = m_Tree.GetPrevSiblingItem(hBefore));)
            ++i;
        place.pFunction = i < place.pElement->m_Functions.size() ? place.pElement->m_Functions[i].get() : nullptr;
    }
    return place;
}

// An empty Place clears both panes. The panes get pointers into the data itself, which is why
// OnRemove calls this with an empty Place before it destroys anything.
void CAIPaneView::ShowPlace(const Place& place)
{
    const std::string* pText = place.pFunction  ? &place.pFunction->m_strDescription
                               : place.pElement ? &place.pElement->m_strDescription
                                                : nullptr;
    // The description pane gets an element to edit only if the element itself is selected and its
    // script could be read. For a function call it gets the text alone.
    CAIElementData* pEditable = place.pFunction || (place.pElement && !place.pElement->GetError().empty()) ? nullptr : place.pElement;
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UM_SHOW_PARAMETERS, reinterpret_cast<WPARAM>(place.pFunction));
    CMainFrame::SendToPane(ID_PANE_DESCRIPTION, UM_SHOW_DESCRIPTION, reinterpret_cast<WPARAM>(pText ? pText->c_str() : nullptr),
                           reinterpret_cast<LPARAM>(pEditable));
}

LRESULT CAIPaneView::OnSelectUnit(WPARAM szUnit, LPARAM)
{
    const CString strUnit = reinterpret_cast<const char*>(szUnit);
    ShowPlace({});
    m_strUnit.clear();   // no item stands for anything while the tree is emptied
    m_Tree.DeleteAllItems();
    m_strUnit = strUnit;
    if (strUnit.empty())
        return 0;

    // A name that FindUnit doesn't know still gets this root, but no children; GetPlace then finds
    // no unit, and the commands stay disabled.
    const HTREEITEM hRoot = m_Tree.InsertItem(strUnit.c_str(), IMAGE_UNIT, IMAGE_UNIT + 1);
    if (const CAIUnitData* pUnit = CAIToolData::GetInstance()->FindUnit(strUnit.c_str())) {
        // Elements and calls are inserted in the order of their vectors. For the calls this
        // matters, since GetPlace takes the position among the siblings as the index in
        // m_Functions.
        for (const auto& pElement : pUnit->m_Elements) {
            const HTREEITEM hElement = m_Tree.InsertItem(pElement->m_strName.c_str(), IMAGE_ELEMENT, IMAGE_ELEMENT + 1, hRoot);
            for (const auto& pFunction : pElement->m_Functions)
                m_Tree.InsertItem(pFunction->m_strFileName.c_str(), IMAGE_FUNCTION, IMAGE_FUNCTION + 1, hElement);
        }
    }
    m_Tree.Expand(hRoot, TVE_EXPAND);
    m_Tree.ClearSelection();
    m_Tree.SelectOnly(hRoot);
    return 0;
}

void CAIPaneView::OnSelChanged(NMHDR*, LRESULT*) { ShowPlace(GetPlace(m_Tree.GetOnlySelected())); }

/// Names the script, with the game and maps that would no longer find it.
static CString DescribeUse(const CAIElementData& element)
{
    const CString strUsers = element.GetUsers();
    return element.m_strPath + (strUsers.empty() ? "\n" : "\nis used by:\n\n" + strUsers + "\nWithout it these units stand still. ");
}

// Asks only if the game or a map names the script, because neither is changed along with the file.
// "No" is the default button, so a hasty Enter renames nothing.
bool CAIPaneView::MayRename(const CAIElementData& element)
{
    const CString strText = DescribeUse(element) + "Rename \"" + element.m_strName + "\"?";
    return element.GetUsers().empty() || MessageBox(strText.c_str(), "Rename", MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) == IDYES;
}

void CAIPaneView::OnBeginLabelEdit(NMHDR* pHeader, LRESULT* pResult)
{
    // A result other than 0 keeps the tree from starting the edit. This happens for the unit,
    // which has no pElement, and for a call, which has a pFunction.
    const Place place = GetPlace(reinterpret_cast<const NMTVDISPINFO*>(pHeader)->item.hItem);
    *pResult = !place.pElement || place.pFunction;   // only scripts have names to change
}

void CAIPaneView::OnEndLabelEdit(NMHDR* pHeader, LRESULT*)
{
    const TVITEM& item = reinterpret_cast<const NMTVDISPINFO*>(pHeader)->item;
    const Place place = GetPlace(item.hItem);
    // The text is null when the user cancelled the edit. An unchanged name ends here too, before
    // it could be taken for a duplicate of itself.
    if (!item.pszText || !place.pElement || place.pFunction || place.pElement->m_strName == item.pszText)
        return;
    const CString strName = item.pszText;
    if (place.pUnit->FindElement(strName.c_str()))
        MessageBox("같은 이름의 폴더가 존재합니다.", "에러", MB_OK);
    else if (MayRename(*place.pElement) && place.pElement->SetName(strName.c_str()))
        m_Tree.SetItemText(item.hItem, strName.c_str());
}

void CAIPaneView::OnContextMenu(CWnd*, POINT point)
{
    const HTREEITEM hItem = m_Tree.GetOnlySelected();
    const Place place = GetPlace(hItem);
    CMenu menu;
    menu.LoadMenu(IDR_AI_CONTEXT);
    CMenu* pPopup = menu.GetSubMenu(0);
    const auto enable = [pPopup](UINT nID, bool bEnable) { pPopup->EnableMenuItem(nID, bEnable ? MF_ENABLED : MF_GRAYED); };
    // Only the root can get a new script, and only calls can be moved. Removing works for scripts
    // and calls alike, as pElement is set for both.
    enable(ID_CREATE_FOLDER, place.pUnit && hItem == m_Tree.GetRootItem());
    enable(ID_REMOVE, place.pElement);
    enable(ID_UP, place.pFunction);
    enable(ID_DOWN, place.pFunction);
    if (point.x == -1 && point.y == -1) {   // by the keyboard
        // The keyboard gives no position, so the menu opens below the selected item, or at the
        // corner of the tree if there is none.
        const RECT rect = hItem ? m_Tree.GetItemRect(hItem, true) : RECT{0, 0, 0, 0};
        point = {rect.left, rect.bottom};
        m_Tree.ClientToScreen(&point);
    }
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

void CAIPaneView::OnCreateFolder()
{
    const HTREEITEM hRoot = m_Tree.GetOnlySelected();
    const Place place = GetPlace(hRoot);
    if (!place.pUnit || place.pElement)
        return;
    CAddFolderDlg dialog(CAIElementData::GetNameLimit(*place.pUnit), this);
    // The dialog object lives on through the loop, so name and description are still there for the
    // next try. CreateElement has told the user the reason by then.
    do {   // a name that is refused can be mended
        if (dialog.DoModal() != IDOK)
            return;
    } while (!place.pUnit->CreateElement(dialog.m_strName.c_str(), dialog.m_strDescription.c_str()));
    const HTREEITEM hElement = m_Tree.InsertItem(dialog.m_strName.c_str(), IMAGE_ELEMENT, IMAGE_ELEMENT + 1, hRoot);
    m_Tree.EnsureVisible(hElement);
    m_Tree.SelectOnly(hElement);
}

void CAIPaneView::OnRemove()
{
    const HTREEITEM hItem = m_Tree.GetOnlySelected();
    const Place place = GetPlace(hItem);
    if (!place.pElement)
        return;
    // Only a whole script needs the question, because its file goes at once. A removed call merely
    // marks the script as modified.
    if (!place.pFunction) {
        const CString strText = DescribeUse(*place.pElement) + "Its file will be deleted. Remove \"" + place.pElement->m_strName + "\"?";
        if (MessageBox(strText.c_str(), "Remove", MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) != IDYES)
            return;
    }
    ShowPlace({});   // nothing shows what is about to go
    // The name is passed as a copy, since RemoveElement destroys the element that owns the
    // original.
    const bool bRemoved = place.pFunction ? place.pElement->RemoveFunction(place.pFunction)
                                          : place.pUnit->RemoveElement(CString(place.pElement->m_strName).c_str());
    if (!bRemoved)
        return;
    m_Tree.DeleteItem(hItem);
    // Example: of the calls A, B and C, B is removed. While its item still stood, C had two
    // siblings before it and index 2, behind the end of the shortened vector; now it has index 1
    // and is found.
    ShowPlace(GetPlace(m_Tree.GetOnlySelected()));   // the tree chose the next item while this one still counted
}

void CAIPaneView::MoveFunction(int nDirection)
{
    const HTREEITEM hItem = m_Tree.GetOnlySelected();
    const Place place = GetPlace(hItem);
    if (!place.pFunction)
        return;
    const CString strFunction = place.pFunction->m_strFileName;
    place.pElement->MoveFunction(place.pFunction, nDirection);
    place.pElement->SetModified(true);
    // At either end there is no neighbour; the vector was left in its order there as well, so the
    // tree needs no change.
    const HTREEITEM hOther = nDirection < 0 ? m_Tree.GetPrevSiblingItem(hItem) : m_Tree.GetNextSiblingItem(hItem);
    if (!hOther)
        return;
    m_Tree.SetItemText(hItem, m_Tree.GetItemText(hOther).c_str());   // the items change their roles
    m_Tree.SetItemText(hOther, strFunction.c_str());
    // The selection goes along with the moved call, so the same command can be repeated to carry
    // it further.
    m_Tree.SelectOnly(hOther);
}

LRESULT CAIPaneView::OnDropFunction(WPARAM nItem, LPARAM nPoint)
{
    // The tree and this view are both told; the point is the receiver's, and here that is the same place.
    const POINT point = {SHORT(HIWORD(nPoint)), SHORT(LOWORD(nPoint))};
    UINT nHit = 0;
    const HTREEITEM hElement = m_Tree.HitTest(point, &nHit);
    const Place place = GetPlace(hElement);
    // Only a script can take the function: a drop beside an item, on the unit or on another call
    // does nothing.
    if (!(nHit & TVHT_ONITEM) || !place.pElement || place.pFunction)
        return 0;
    CString strFunction;
    // The drop brings just the index in the function list. That pane writes the name into
    // strFunction through the pointer, so the call has to be finished before the next line reads
    // it.
    CMainFrame::SendToPane(ID_PANE_FUNCTION_LIST, UM_GET_FUNCTION_NAME, nItem, reinterpret_cast<LPARAM>(&strFunction));
    if (strFunction.empty() || !place.pElement->AddFunction(strFunction.c_str()))
        return 0;
    // AddFunction has put the call at the end of m_Functions, and the item must likewise be the
    // last child, or GetPlace would find another call for it.
    const HTREEITEM hFunction = m_Tree.InsertItem(strFunction.c_str(), IMAGE_FUNCTION, IMAGE_FUNCTION + 1, hElement);
    m_Tree.EnsureVisible(hFunction);
    m_Tree.SelectOnly(hFunction);
    return 0;
}
