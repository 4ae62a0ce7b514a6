/*
 * Implements a list box of single text rows, with selection, caret and sorted insertion, on top of
 * RowControl, which is asked for geometry, scrolling and notices. Mouse and key hooks end in
 * Choose, which updates caret, anchor and selection together and then tells the owner. The free
 * functions below look the control up from its window handle and change the same rows directly,
 * without a selection notice. When the handle or index leads nowhere they return a neutral value
 * or do nothing.
 */
#include "rowcontrol.h"

#include <algorithm>

namespace {

class ListBoxControl : public RowControl
{
public:
    struct Row
    {
        CString strText;
        intptr_t nData = 0;
        bool bSelected = false;
    };

    using RowControl::RowControl;

    // Neither multiple-choice style is set. Choose and GetListBoxSel branch on this, so it decides
    // both what a click does and what the selection query reports.
    bool IsSingle() const { return !(m_Window.nStyle & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL)); }

    int Insert(int i, const char* szText)
    {
        m_Rows.insert(m_Rows.begin() + i, {szText});
        // Keeps the caret on the same row when one is put in at or above it: caret 2 becomes 3 for
        // an insert at 2, and stays 2 for an insert at 3. A caret of -1 stays -1, as i is not
        // negative.
        m_nCaret += m_nCaret >= i;
        Changed();
        return i;
    }

    void Remove(int i)
    {
        m_Rows.erase(m_Rows.begin() + i);
        // Removing the caret's own row leaves no caret; removing one above it moves it up. With
        // caret 3, removing row 1 gives 2 and removing row 3 gives -1.
        m_nCaret = m_nCaret == i ? -1 : m_nCaret > i ? m_nCaret - 1 : m_nCaret;
        Changed();
    }

    void Reset()
    {
        m_Rows.clear();
        m_nCaret = -1;
        Changed();
    }

    /// Selects this row and no other; -1: none at all.
    void SelectOnly(int nRow)
    {
        for (size_t i = 0; i < m_Rows.size(); ++i)
            m_Rows[i].bSelected = int(i) == nRow;
        Invalidate();
    }

    void SetExtent(int nPixels)
    {
        // The width comes from the caller and is not measured from the texts. ContentWidth hands
        // it to the base class.
        m_nExtent = nPixels;
        Changed();
    }

    std::vector<Row> m_Rows;
    int m_nCaret = -1;
    int m_nAnchor = 0;   // where a selection with Shift begins

protected:
    int RowCount() const override { return int(m_Rows.size()); }
    int ContentWidth() const override { return m_nExtent; }
    CString RowText(int nRow) const override { return m_Rows[size_t(nRow)].strText; }
    int CaretRow() const override { return m_nCaret; }

    void Paint(CDC& dc) override
    {
        dc.IntersectClipRect(RowsRect());
        // The index goes straight into m_Rows, so the loop relies on IsInView turning false at the
        // end of the rows.
        for (int i = GetTop(); IsInView(i); ++i) {
            const Row& row = m_Rows[size_t(i)];
            RECT rect = RowRect(i);
            if (row.bSelected)
                dc.FillSolidRect(rect, GetSysColor(COLOR_HIGHLIGHT));
            dc.SetTextColor(row.bSelected ? GetSysColor(COLOR_HIGHLIGHTTEXT) : TextColor());
            if (i == m_nCaret && HasFocus())
                dc.DrawFocusRect(rect);
            // Done after the ground and the focus frame, which span the whole row; only the text
            // has a margin and scrolls sideways. With GetLeft at 10 the text starts 7 pixels left
            // of the row's edge, and the clip rectangle set above cuts it.
            rect.left += 3 - GetLeft();
            dc.DrawText(row.strText.c_str(), rect, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_NOCLIP);
        }
    }

    void Press(POINT point, UINT nFlags) override
    {
        const int nRow = RowAt(point.y);
        if (nRow >= 0 && !(m_Window.nStyle & LBS_NOSEL))
            Choose(nRow, nFlags, true);
    }
    void Release(POINT) override {}
    void DoubleClick(POINT point) override
    {
        if (RowAt(point.y) >= 0)
            Notify(LBN_DBLCLK);
    }
    // Passing false keeps a caret move from toggling a row, so in a multiple-choice list the
    // arrows can walk over rows without changing them.
    void MoveCaret(int nRow, UINT nFlags) override { Choose(nRow, nFlags, false); }
    bool PressKey(UINT nKey) override
    {
        if (nKey != VK_SPACE || IsSingle() || m_nCaret < 0)
            return false;
        // MK_CONTROL stops an extended list from dropping its other rows, and true lets the row
        // toggle.
        Choose(m_nCaret, MK_CONTROL, true);
        return true;
    }
    void FocusChanged(bool bFocus) override { Notify(bFocus ? LBN_SETFOCUS : LBN_KILLFOCUS); }

private:
    void Choose(int nRow, UINT nFlags, bool bClick)
    {
        // A full copy of the old rows, needed to find out at the end whether any selection flag
        // really changed.
        const std::vector<Row> before = m_Rows;
        Row& row = m_Rows[size_t(nRow)];
        const bool bExtended = m_Window.nStyle & LBS_EXTENDEDSEL;
        m_nCaret = nRow;
        // Only Shift in an extended list leaves the anchor in place, so successive Shift clicks
        // pivot on one row: after a click on 2, Shift on 5 selects 2 to 5, and Shift on 0 then
        // selects 0 to 2.
        if (!(bExtended && nFlags & MK_SHIFT))
            m_nAnchor = nRow;
        if (IsSingle() || (bExtended && !(nFlags & (MK_SHIFT | MK_CONTROL)))) {
            SelectOnly(nRow);
        } else if (bExtended && nFlags & MK_SHIFT) {
            // The range replaces the whole selection; rows outside it are cleared. An anchor of
            // -1, left by SetListBoxSel, makes the range start at row 0.
            const int nFirst = std::min(m_nAnchor, nRow), nLast = std::max(m_nAnchor, nRow);
            for (int i = 0; i < RowCount(); ++i)
                m_Rows[size_t(i)].bSelected = i >= nFirst && i <= nLast;
        } else if (bClick) {
            row.bSelected = !row.bSelected;
        }
        Invalidate();
        const bool bSame =
            std::equal(before.begin(), before.end(), m_Rows.begin(), [](const Row& a, const Row& b) { return a.bSelected == b.bSelected; });
        // Sent last, when caret, anchor and flags have their new values, so an owner that queries
        // the list in its handler sees the result. Choosing the row that is already the sole
        // selection sends nothing.
        if (!bSame)
            Notify(LBN_SELCHANGE);
    }

    int m_nExtent = 0;
};

ListBoxControl* FindListBox(HWND hWnd) { return FindBehaviour<ListBoxControl>(hWnd); }

/// The row and its control; null: no such row.
ListBoxControl::Row* FindRow(HWND hList, int i)
{
    ListBoxControl* pList = FindListBox(hList);
    // The pointer goes into the vector, so it must not be kept across an insertion or removal.
    return pList && i >= 0 && size_t(i) < pList->m_Rows.size() ? &pList->m_Rows[size_t(i)] : nullptr;
}
}

void RegisterListBox() { RegisterControlClass(CLASS_LISTBOX, MakeBehaviour<ListBoxControl>); }

int AddListBoxText(HWND hList, const char* szText)
{
    ListBoxControl* pList = FindListBox(hList);
    if (!pList)
        return -1;
    size_t i = pList->m_Rows.size();
    // Walks up from the end past rows that sort after the new text, ignoring case. Equal texts
    // stop the walk, so a newcomer lands behind its equals: adding "bee" to "ant", "Bee", "cow"
    // gives index 2. Without LBS_SORT the row is appended.
    while (GetWindowLongPtr(hList, GWL_STYLE) & LBS_SORT && i > 0 && _stricmp(pList->m_Rows[i - 1].strText.c_str(), szText) > 0)
        --i;
    return pList->Insert(int(i), szText);
}

void DeleteListBoxText(HWND hList, int i)
{
    if (FindRow(hList, i))
        FindListBox(hList)->Remove(i);
}

void ResetListBox(HWND hList)
{
    if (ListBoxControl* pList = FindListBox(hList))
        pList->Reset();
}

int GetListBoxCount(HWND hList)
{
    const ListBoxControl* pList = FindListBox(hList);
    return pList ? int(pList->m_Rows.size()) : 0;
}

int GetListBoxSel(HWND hList)
{
    const ListBoxControl* pList = FindListBox(hList);
    if (!pList)
        return -1;
    // With multiple choice there is no one selected row, so the caret stands in for it, whether or
    // not that row is selected. A single-choice list looks at the flags instead, because
    // SetListBoxCaret can move the caret away from the selected row.
    if (!pList->IsSingle())
        return pList->m_nCaret;
    const std::vector<int> selected = GetListBoxSelItems(hList);
    return selected.empty() ? -1 : selected[0];
}

int SetListBoxSel(HWND hList, int i)
{
    ListBoxControl* pList = FindListBox(hList);
    if (!pList)
        return -1;
    // An index that names no row becomes -1, which clears caret, anchor and selection alike. The
    // result is returned, so the caller can tell.
    pList->m_nCaret = pList->m_nAnchor = FindRow(hList, i) ? i : -1;
    pList->SelectOnly(pList->m_nCaret);
    pList->EnsureVisible(pList->m_nCaret);
    return pList->m_nCaret;
}

bool IsListBoxSel(HWND hList, int i)
{
    const auto* pRow = FindRow(hList, i);
    return pRow && pRow->bSelected;
}

void SelectListBoxRow(HWND hList, int i, bool bSelect)
{
    // The first row selected in an empty selection becomes the anchor, so a later Shift click
    // extends from it. This must be tested before the loop below sets any flag.
    if (bSelect && FindRow(hList, i) && GetListBoxSelItems(hList).empty())
        FindListBox(hList)->m_nAnchor = i;
    for (int n = 0; n < GetListBoxCount(hList); ++n) {
        // A negative index means every row. The caret is left alone in either case.
        if (i < 0 || n == i)
            FindRow(hList, n)->bSelected = bSelect;
    }
    InvalidateRect(hList, nullptr);
}

std::vector<int> GetListBoxSelItems(HWND hList)
{
    std::vector<int> rows;
    for (int i = 0; i < GetListBoxCount(hList); ++i) {
        if (IsListBoxSel(hList, i))
            rows.push_back(i);
    }
    return rows;
}

int GetListBoxCaret(HWND hList)
{
    const ListBoxControl* pList = FindListBox(hList);
    return pList ? pList->m_nCaret : -1;
}

void SetListBoxCaret(HWND hList, int i)
{
    // Moves the caret without touching selection or anchor; a bad index is ignored.
    if (FindRow(hList, i)) {
        FindListBox(hList)->m_nCaret = i;
        FindListBox(hList)->EnsureVisible(i);
        InvalidateRect(hList, nullptr);
    }
}

CString GetListBoxText(HWND hList, int i)
{
    const auto* pRow = FindRow(hList, i);
    return pRow ? pRow->strText : CString();
}

intptr_t GetListBoxData(HWND hList, int i)
{
    const auto* pRow = FindRow(hList, i);
    return pRow ? pRow->nData : 0;
}

void SetListBoxData(HWND hList, int i, intptr_t nData)
{
    if (auto* pRow = FindRow(hList, i))
        pRow->nData = nData;
}

int FindListBoxText(HWND hList, int nAfter, const char* szText, bool bExact)
{
    const int nCount = GetListBoxCount(hList);
    for (int n = 0; n < nCount; ++n) {
        // The search wraps and tries the starting row last: with five rows and nAfter 3 the order
        // is 4, 0, 1, 2, 3. Anything below -1 counts as -1, which starts at row 0. An empty list
        // never enters the loop, so there is no division by zero.
        const int i = (std::max(nAfter, -1) + 1 + n) % nCount;
        const CString strRow = GetListBoxText(hList, i);
        // Both forms ignore case; the inexact one compares only the beginning of the row, so an
        // empty search text matches the first row tried.
        if (bExact ? _stricmp(strRow.c_str(), szText) == 0 : _strnicmp(strRow.c_str(), szText, strlen(szText)) == 0)
            return i;
    }
    return -1;
}

int GetListBoxTop(HWND hList)
{
    const ListBoxControl* pList = FindListBox(hList);
    return pList ? pList->GetTop() : 0;
}

void SetListBoxTop(HWND hList, int i)
{
    if (ListBoxControl* pList = FindListBox(hList))
        pList->SetTop(i);
}

RECT GetListBoxItemRect(HWND hList, int i) { return FindRow(hList, i) ? FindListBox(hList)->RowRect(i) : RECT{0, 0, 0, 0}; }

void SetListBoxExtent(HWND hList, int nPixels)
{
    if (ListBoxControl* pList = FindListBox(hList))
        pList->SetExtent(nPixels);
}
