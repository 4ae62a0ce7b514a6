/*
 * Gives the window layer's controls an object form, with members that pass m_hWnd on to the
 * layer's functions. Text, rows, selections and positions stay in the window, and the objects add
 * only the name of their window class. An object is therefore of use only while it has a window,
 * either from Create or attached by DDX_Control. CControl puts the class name into the creation
 * data; CEditControl and CRowCtrl gather what their derived classes share. Rows are named by index
 * in lists and by handle in trees.
 */
#pragma once
#include "wnd.h"

// The controls as objects. Each ability has one member, which calls the window layer.

/// Shared by the control classes: a window class of the layer, and a window made from it.
class CControl : public CWnd
{
public:
    // Only the pointer is kept, so the name must outlive the object. The classes below pass the
    // layer's CLASS_ constants.
    explicit CControl(const char* szClass) : m_szClass(szClass) {}

    // Creates the control without text. CStatic and CButton hide this overload with one that takes
    // a text.
    bool Create(DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID) { return CWnd::Create(m_szClass, "", nStyle, rect, pParent, nID); }
    bool PreCreateWindow(CREATESTRUCT& create) override
    {
        // Replaces whatever class the creation data named, so the window always matches the
        // object, whichever way it is created.
        create.szClass = m_szClass;
        return CWnd::PreCreateWindow(create);
    }

private:
    const char* m_szClass;
};

class CStatic : public CControl
{
public:
    CStatic() : CControl(CLASS_STATIC) {}

    // The default 0xFFFF is -1 in 16 bits, the customary number for labels that the program never
    // looks up.
    bool Create(const char* szText, DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID = 0xFFFF)
    {
        return CWnd::Create(CLASS_STATIC, szText, nStyle, rect, pParent, nID);
    }
    void SetImage(const CBitmap& bitmap) { SetStaticImage(m_hWnd, bitmap); }
};

class CButton : public CControl
{
public:
    CButton() : CControl(CLASS_BUTTON) {}

    // Hides the version in CControl, so a button is always created with a text argument, which may
    // be "".
    bool Create(const char* szText, DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID)
    {
        return CWnd::Create(CLASS_BUTTON, szText, nStyle, rect, pParent, nID);
    }
    // An int, so values beyond 0 and 1 get through. The bool form of DDX_Check turns any non-zero
    // state into true.
    int GetCheck() const { return GetButtonCheck(m_hWnd); }
    void SetCheck(int nCheck) { SetButtonCheck(m_hWnd, nCheck); }
    bool IsPressed() const { return GetButtonPressed(m_hWnd); }
    // nNormal and nPressed are indexes into images. The default of -1 is no index and names no
    // picture for the pressed state.
    void SetImages(const CImageList& images, int nNormal, int nPressed = -1) { SetButtonImages(m_hWnd, images, nNormal, nPressed); }
    void Click() { ClickButton(m_hWnd); }
};

/// What edits of one line, of several and rich edits have in common.
class CEditControl : public CControl
{
public:
    using CControl::CControl;

    // DDV_MaxChars passes its number to the same layer function unconverted, so both limits count
    // in the same unit.
    void LimitText(int nBytes) { LimitEditText(m_hWnd, nBytes); }
    // 0 and -1 select the whole text, which is how CDataExchange::Fail marks a wrong entry.
    void SetSel(int nStart, int nEnd) { SetEditSel(m_hWnd, nStart, nEnd); }
    void GetSel(int& nStart, int& nEnd) const { GetEditSel(m_hWnd, &nStart, &nEnd); }
    // Works on the current selection, so set that first with SetSel. With nothing selected the
    // text goes in at the caret.
    void ReplaceSel(const char* szText, bool bCanUndo = true) { ReplaceEditSel(m_hWnd, szText, bCanUndo); }
    void SetReadOnly(bool bReadOnly = true) { SetEditReadOnly(m_hWnd, bReadOnly); }
    int GetLineCount() const { return GetEditLineCount(m_hWnd); }
    CString GetLine(int nLine) const { return GetEditLine(m_hWnd, nLine); }
    // The default -1 stands for the line of the current selection, as with EM_LINEFROMCHAR, not
    // for the last line.
    int LineFromChar(int nPosition = -1) const { return GetEditLineFromChar(m_hWnd, nPosition); }
    bool CanUndo() const { return CanUndoEdit(m_hWnd); }
    bool CanRedo() const { return CanRedoEdit(m_hWnd); }
    void Undo() { UndoEdit(m_hWnd); }
    void Redo() { RedoEdit(m_hWnd); }
    // Drops the undo steps, so changes made before this call can no longer be taken back with
    // Undo.
    void EmptyUndoBuffer() { EmptyEditUndo(m_hWnd); }
    void Cut() { CutEdit(m_hWnd); }
    void Copy() { CopyEdit(m_hWnd); }
    void Paste() { PasteEdit(m_hWnd); }
    // Deletes the selected text only and leaves the clipboard alone. To empty the edit, select
    // everything first.
    void Clear() { ClearEdit(m_hWnd); }
    void SetColors(COLORREF nText, COLORREF nGround) { SetEditColors(m_hWnd, nText, nGround); }
};

// Has the whole behaviour of CEditControl and fixes only the window class.
class CEdit : public CEditControl
{
public:
    CEdit() : CEditControl(CLASS_EDIT) {}
};

class CRichEditCtrl : public CEditControl
{
public:
    CRichEditCtrl() : CEditControl(CLASS_RICHEDIT) {}

    void SetTabs(int nPixels) { SetRichEditTabs(m_hWnd, nPixels); }
    // To find the next hit, start behind the last one: after a hit at 10, a search from 10 would
    // find it again and one from 11 goes on.
    int FindText(const char* szText, int nFrom, bool bMatchCase) const { return FindEditText(m_hWnd, szText, nFrom, bMatchCase); }
};

class CComboBox : public CControl
{
public:
    CComboBox() : CControl(CLASS_COMBOBOX) {}

    // Use the returned index for SetItemData. In a sorted box the new row need not be the last
    // one.
    int AddString(const char* szText) { return AddComboText(m_hWnd, szText); }
    void ResetContent() { ResetCombo(m_hWnd); }
    int GetCount() const { return GetComboCount(m_hWnd); }
    // Negative when no row is chosen, for instance when the user typed a text of his own. Check it
    // before using it as an index.
    int GetCurSel() const { return GetComboSel(m_hWnd); }
    // A negative result means that no row was selected. DDX_CBString relies on this to put the
    // text in by itself.
    int SetCurSel(int i) { return SetComboSel(m_hWnd, i); }
    // Wide enough for a pointer. Nothing in this class frees what it points to, so that stays with
    // the caller.
    intptr_t GetItemData(int i) const { return GetComboData(m_hWnd, i); }
    void SetItemData(int i, intptr_t nData) { SetComboData(m_hWnd, i, nData); }
    // The search begins behind nAfter, so -1 includes row 0. The whole text must match, not just
    // its beginning.
    int FindStringExact(int nAfter, const char* szText) const { return FindComboText(m_hWnd, nAfter, szText, true); }
    void LimitText(int nBytes) { LimitComboText(m_hWnd, nBytes); }
    // Inside this class the plain name SetEditSel means this member. The layer's function of that
    // name for edits needs a leading ::.
    void SetEditSel(int nStart, int nEnd) { SetComboEditSel(m_hWnd, nStart, nEnd); }
};

class CListBox : public CControl
{
public:
    CListBox() : CControl(CLASS_LISTBOX) {}

    // As in the combo box, a sorted list may place the row elsewhere, so go by the returned index.
    int AddString(const char* szText) { return AddListBoxText(m_hWnd, szText); }
    void ResetContent() { ResetListBox(m_hWnd); }
    int GetCount() const { return GetListBoxCount(m_hWnd); }
    // Meant for lists with a single selection. With multiple selection, ask GetSel for one row or
    // GetSelItems for the chosen rows.
    int GetCurSel() const { return GetListBoxSel(m_hWnd); }
    int SetCurSel(int i) { return SetListBoxSel(m_hWnd, i); }
    bool GetSel(int i) const { return IsListBoxSel(m_hWnd, i); }
    // For lists with multiple selection: changes this one row and leaves the others as they are,
    // where SetCurSel picks a single row.
    void SetSel(int i, bool bSelect = true) { SelectListBoxRow(m_hWnd, i, bSelect); }
    // The result is a copy of the indexes. It does not follow later changes of the selection or of
    // the rows.
    std::vector<int> GetSelItems() const { return GetListBoxSelItems(m_hWnd); }
    // The row with the keyboard focus, which in a list with multiple selection need not be a
    // selected one.
    int GetCaretIndex() const { return GetListBoxCaret(m_hWnd); }
    void SetCaretIndex(int i) { SetListBoxCaret(m_hWnd, i); }
    CString GetText(int i) const { return GetListBoxText(m_hWnd, i); }
    intptr_t GetItemData(int i) const { return GetListBoxData(m_hWnd, i); }
    void SetItemData(int i, intptr_t nData) { SetListBoxData(m_hWnd, i, nData); }
    int FindStringExact(int nAfter, const char* szText) const { return FindListBoxText(m_hWnd, nAfter, szText, true); }
    int GetTopIndex() const { return GetListBoxTop(m_hWnd); }
    void SetTopIndex(int i) { SetListBoxTop(m_hWnd, i); }
    RECT GetItemRect(int i) const { return GetListBoxItemRect(m_hWnd, i); }
    // The width that can be scrolled to. A list box does not measure its rows, so pass the width
    // of the widest text.
    void SetHorizontalExtent(int nPixels) { SetListBoxExtent(m_hWnd, nPixels); }
};

class CScrollBar : public CControl
{
public:
    CScrollBar() : CControl(CLASS_SCROLLBAR) {}

    // By the platform's rule a page shortens the travel: a range of 0 to 99 with a page of 10 ends
    // at position 90.
    void SetScrollInfo(const SCROLLINFO& info) { SetScrollBarInfo(m_hWnd, info); }
    SCROLLINFO GetScrollInfo() const { return GetScrollBarInfo(m_hWnd); }
    int GetScrollPos() const { return GetScrollBarPos(m_hWnd); }
    int SetScrollPos(int nPos) { return SetScrollBarPos(m_hWnd, nPos); }
    void SetScrollRange(int nMin, int nMax) { SetScrollBarRange(m_hWnd, nMin, nMax); }
};

class CSliderCtrl : public CControl
{
public:
    CSliderCtrl() : CControl(CLASS_SLIDER) {}

    int GetPos() const { return GetSliderPos(m_hWnd); }
    void SetPos(int nPos) { SetSliderPos(m_hWnd, nPos); }
    // Both ends belong to the range, so 0 to 10 gives eleven positions.
    void SetRange(int nMin, int nMax) { SetSliderRange(m_hWnd, nMin, nMax); }
    int GetRangeMin() const { return GetSliderMin(m_hWnd); }
    int GetRangeMax() const { return GetSliderMax(m_hWnd); }
    void SetPageSize(int nStep) { SetSliderPageSize(m_hWnd, nStep); }
    void SetTicFreq(int nStep) { SetSliderTicFreq(m_hWnd, nStep); }
    int GetTicPos(int i) const { return GetSliderTicPos(m_hWnd, i); }
    // A marked part of the range, kept apart from the position that SetPos moves.
    void SetSelection(int nMin, int nMax) { SetSliderSelection(m_hWnd, nMin, nMax); }
    void GetSelection(int& nMin, int& nMax) const { GetSliderSelection(m_hWnd, &nMin, &nMax); }
};

class CSpinButtonCtrl : public CControl
{
public:
    CSpinButtonCtrl() : CControl(CLASS_SPIN) {}

    // The bounds may stand in reverse order: on Windows a lower bound above the upper one turns
    // the direction of the arrows round. Do not sort them before the call.
    void SetRange(int nLower, int nUpper) { SetSpinRange(m_hWnd, nLower, nUpper); }
    void GetRange(int& nLower, int& nUpper) const { GetSpinRange(m_hWnd, &nLower, &nUpper); }
    int SetPos(int nPos) { return SetSpinPos(m_hWnd, nPos); }
    int GetPos() const { return GetSpinPos(m_hWnd); }
    // Reads the handle out of pBuddy, so it must not be null and its window should exist already.
    // The layer answers with a handle, which FromHandle turns into an object.
    CWnd* SetBuddy(CWnd* pBuddy) { return FromHandle(SetSpinBuddy(m_hWnd, pBuddy->m_hWnd)); }
};

/// What trees and report lists have in common.
class CRowCtrl : public CControl
{
public:
    using CControl::CControl;

    void SetColors(COLORREF nText, COLORREF nGround) { SetRowColors(m_hWnd, nText, nGround); }
    void SetItemHeight(int nPixels) { SetRowHeight(m_hWnd, nPixels); }
};

class CTreeCtrl : public CRowCtrl
{
public:
    CTreeCtrl() : CRowCtrl(CLASS_TREE) {}

    // Without further arguments the item has no picture and goes to the end of the top level. Keep
    // the returned handle, as the other members name the item by it.
    HTREEITEM InsertItem(const char* szText, int nImage = -1, int nSelectedImage = -1, HTREEITEM hParent = TVI_ROOT,
                         HTREEITEM hAfter = TVI_LAST, LPARAM nData = 0)
    {
        return InsertTreeItem(m_hWnd, szText, nImage, nSelectedImage, hParent, hAfter, nData);
    }
    // Takes nullptr or a handle in second place. A plain 0 there picks the overload with images,
    // since it matches int exactly.
    HTREEITEM InsertItem(const char* szText, HTREEITEM hParent, HTREEITEM hAfter = TVI_LAST)
    {
        return InsertTreeItem(m_hWnd, szText, -1, -1, hParent, hAfter, 0);
    }
    bool DeleteItem(HTREEITEM hItem) { return DeleteTreeItem(m_hWnd, hItem); }
    // TVI_ROOT stands for the invisible parent of the top level, so deleting it empties the tree.
    bool DeleteAllItems() { return DeleteTreeItem(m_hWnd, TVI_ROOT); }
    // The way through the tree: the members below each fix one relation. A null result means there
    // is no such item and ends a walk over siblings.
    HTREEITEM GetNextItem(HTREEITEM hItem, UINT nRelation) const { return GetTreeNextItem(m_hWnd, hItem, nRelation); }
    // Needs no starting item, hence the nullptr. The other top-level items follow by
    // GetNextSiblingItem.
    HTREEITEM GetRootItem() const { return GetNextItem(nullptr, TVGN_ROOT); }
    HTREEITEM GetChildItem(HTREEITEM hItem) const { return GetNextItem(hItem, TVGN_CHILD); }
    HTREEITEM GetNextSiblingItem(HTREEITEM hItem) const { return GetNextItem(hItem, TVGN_NEXT); }
    HTREEITEM GetPrevSiblingItem(HTREEITEM hItem) const { return GetNextItem(hItem, TVGN_PREVIOUS); }
    HTREEITEM GetParentItem(HTREEITEM hItem) const { return GetNextItem(hItem, TVGN_PARENT); }
    HTREEITEM GetFirstVisibleItem() const { return GetNextItem(nullptr, TVGN_FIRSTVISIBLE); }
    // Visible here means not hidden under a collapsed parent. The item may still lie below the
    // edge of the window.
    HTREEITEM GetNextVisibleItem(HTREEITEM hItem) const { return GetNextItem(hItem, TVGN_NEXTVISIBLE); }
    HTREEITEM GetSelectedItem() const { return GetNextItem(nullptr, TVGN_CARET); }
    // Looks for a real first child. An item whose children are added only when it is expanded
    // counts as having none until then.
    bool ItemHasChildren(HTREEITEM hItem) const { return GetChildItem(hItem) != nullptr; }
    int GetCount() const { return GetTreeCount(m_hWnd); }
    CString GetItemText(HTREEITEM hItem) const { return GetTreeItemText(m_hWnd, hItem); }
    void SetItemText(HTREEITEM hItem, const char* szText) { SetTreeItemText(m_hWnd, hItem, szText); }
    // An item has two pictures, one for its normal state and one for when it is selected. Both are
    // written through the references.
    void GetItemImage(HTREEITEM hItem, int& nImage, int& nSelected) const { GetTreeItemImage(m_hWnd, hItem, &nImage, &nSelected); }
    void SetItemImage(HTREEITEM hItem, int nImage, int nSelected) { SetTreeItemImage(m_hWnd, hItem, nImage, nSelected); }
    LPARAM GetItemData(HTREEITEM hItem) const { return GetTreeItemData(m_hWnd, hItem); }
    void SetItemData(HTREEITEM hItem, LPARAM nData) { SetTreeItemData(m_hWnd, hItem, nData); }
    UINT GetItemState(HTREEITEM hItem, UINT nMask) const { return GetTreeItemState(m_hWnd, hItem, nMask); }
    // Only the bits in nMask change: state 0x10 with mask 0x30 sets 0x10, clears 0x20 and leaves
    // the rest.
    void SetItemState(HTREEITEM hItem, UINT nState, UINT nMask) { SetTreeItemState(m_hWnd, hItem, nState, nMask); }
    bool GetCheck(HTREEITEM hItem) const { return GetTreeCheck(m_hWnd, hItem); }
    void SetCheck(HTREEITEM hItem, bool bCheck = true) { SetTreeCheck(m_hWnd, hItem, bCheck); }
    bool SelectItem(HTREEITEM hItem) { return SelectTreeItem(m_hWnd, hItem); }
    void SelectItemSilent(HTREEITEM hItem) { SelectTreeItemSilent(m_hWnd, hItem); }
    void SelectDropTarget(HTREEITEM hItem) { SetTreeDropTarget(m_hWnd, hItem); }
    void SelectSetFirstVisible(HTREEITEM hItem) { SetTreeFirstVisible(m_hWnd, hItem); }
    bool Expand(HTREEITEM hItem, UINT nAction) { return ExpandTreeItem(m_hWnd, hItem, nAction); }
    void EnsureVisible(HTREEITEM hItem) { EnsureTreeItemVisible(m_hWnd, hItem); }
    // With bLabel the rectangle covers just the text, otherwise the whole line of the item.
    RECT GetItemRect(HTREEITEM hItem, bool bLabel) const { return GetTreeItemRect(m_hWnd, hItem, bLabel); }
    // The point is in client coordinates, so a screen position has to be converted first. pFlags
    // may be left out.
    HTREEITEM HitTest(POINT point, UINT* pFlags = nullptr) const { return HitTestTree(m_hWnd, point, pFlags); }
    // Sorts the direct children of hParent, not their descendants. The comparison gets the items'
    // data, not their texts or handles, so the data must be set before. Without one, the layer
    // receives an empty function.
    void SortChildren(HTREEITEM hParent, const std::function<int(LPARAM, LPARAM)>& compare = nullptr)
    {
        SortTreeChildren(m_hWnd, hParent, compare);
    }
    // bState chooses between the list of ordinary pictures and the one of state pictures, which
    // are set independently.
    void SetImageList(const CImageList& images, bool bState = false) { SetTreeImages(m_hWnd, images, bState); }
    CWnd* EditLabel(HTREEITEM hItem) { return FromHandle(EditTreeLabel(m_hWnd, hItem)); }
};

class CListCtrl : public CRowCtrl
{
public:
    CListCtrl() : CRowCtrl(CLASS_LIST) {}

    MESSAGE_MAP;

    // The default width is 100 pixels, and the text is aligned to the left.
    int InsertColumn(int i, const char* szText, int nFormat = LVCFMT_LEFT, int nWidth = 100)
    {
        return InsertListColumn(m_hWnd, i, szText, nFormat, nWidth);
    }
    int GetColumnCount() const { return GetListColumnCount(m_hWnd); }
    void SetColumnWidth(int i, int nWidth) { SetListColumnWidth(m_hWnd, i, nWidth); }
    // Fills column 0 only; the other columns follow with SetItemText. Use the returned row for
    // that, as a sorted list may not put it at i.
    int InsertItem(int i, const char* szText, int nImage = -1, LPARAM nData = 0)
    {
        return InsertListItem(m_hWnd, i, szText, nImage, nData);
    }
    // The rows behind move up by one. To delete rows 2 and 5, begin with 5; after deleting 2
    // first, the old row 5 is row 4.
    void DeleteItem(int i) { DeleteListItem(m_hWnd, i); }
    void DeleteAllItems() { DeleteAllListItems(m_hWnd); }
    int GetItemCount() const { return GetListItemCount(m_hWnd); }
    CString GetItemText(int i, int nColumn = 0) const { return GetListItemText(m_hWnd, i, nColumn); }
    void SetItemText(int i, int nColumn, const char* szText) { SetListItemText(m_hWnd, i, nColumn, szText); }
    int GetItemImage(int i) const { return GetListItemImage(m_hWnd, i); }
    void SetItemImage(int i, int nImage) { SetListItemImage(m_hWnd, i, nImage); }
    LPARAM GetItemData(int i) const { return GetListItemData(m_hWnd, i); }
    void SetItemData(int i, LPARAM nData) { SetListItemData(m_hWnd, i, nData); }
    UINT GetItemState(int i, UINT nMask) const { return GetListItemState(m_hWnd, i, nMask); }
    // As in the tree, bits outside nMask keep their value, so a row can be selected without
    // touching its focus.
    void SetItemState(int i, UINT nState, UINT nMask) { SetListItemState(m_hWnd, i, nState, nMask); }
    bool GetCheck(int i) const { return GetListCheck(m_hWnd, i); }
    void SetCheck(int i, bool bCheck = true) { SetListCheck(m_hWnd, i, bCheck); }
    // Begins behind nAfter: start with -1 to include row 0, then pass each result back in until it
    // is negative.
    int GetNextItem(int nAfter, UINT nFlags) const { return GetListNextItem(m_hWnd, nAfter, nFlags); }
    int GetSelectedCount() const { return GetListSelectedCount(m_hWnd); }
    int FindItem(int nAfter, const char* szText, bool bExact = true) const { return FindListItem(m_hWnd, nAfter, szText, bExact); }
    // Finds a row again by its data after sorting, when its old index no longer fits.
    int FindItemData(int nAfter, LPARAM nData) const { return FindListItemData(m_hWnd, nAfter, nData); }
    void EnsureVisible(int i) { EnsureListItemVisible(m_hWnd, i); }
    int GetTopIndex() const { return GetListTopIndex(m_hWnd); }
    int GetCountPerPage() const { return GetListCountPerPage(m_hWnd); }
    RECT GetItemRect(int i, bool bLabel = false) const { return GetListItemRect(m_hWnd, i, bLabel); }
    RECT GetSubItemRect(int i, int nColumn) const { return GetListSubItemRect(m_hWnd, i, nColumn); }
    RECT GetHeaderRect(int nColumn = -1) const { return GetListHeaderRect(m_hWnd, nColumn); }
    // pFlags and pColumn are optional; pass pColumn to learn which column was hit as well as the
    // row.
    int HitTest(POINT point, UINT* pFlags = nullptr, int* pColumn = nullptr) const { return HitTestList(m_hWnd, point, pFlags, pColumn); }
    // The comparison sees only the data of two rows, so every row needs data that tells it apart.
    // Indexes kept from before the call may name other rows afterwards.
    void SortItems(const std::function<int(LPARAM, LPARAM)>& compare) { SortListItems(m_hWnd, compare); }
    void SetImageList(const CImageList& images) { SetListImages(m_hWnd, images); }
    void SetExtendedStyle(DWORD nStyle) { SetListExtendedStyle(m_hWnd, nStyle); }
    CWnd* EditLabel(int i) { return FromHandle(EditListLabel(m_hWnd, i)); }
    CBitmap CreateDragImage(int i, POINT* pHot) const { return CreateListDragImage(m_hWnd, i, pHot); }

    /// Draws one row of a list with LVS_OWNERDRAWFIXED.
    virtual void DrawItem(DRAWITEMSTRUCT*) {}

private:
    LRESULT OnDrawItem(WPARAM, LPARAM lParam);
};
