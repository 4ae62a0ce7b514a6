/*
 * Implements a report-style list with columns, header, pictures, check boxes and label editing on
 * top of RowControl. Mouse and keyboard hooks lead to Choose or ToggleCheck, and these, like the
 * public state functions, go through SetState, which asks the owner before a change and reports it
 * afterwards. Since the owner's handlers may delete rows or the window itself, code that goes on
 * after a notice checks again what it still needs. The focused row is held twice, as a state bit
 * in the row and as m_nCaret, and the two must stay in step. The free functions at the end resolve
 * a handle and an index before they reach the control.
 */
#include "rowcontrol.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr int TEXT_MARGIN = 4;
constexpr int DIVIDER_REACH = 4;   // pixels beside a divider that still grip it
// Limits only dragging a divider; SetListColumnWidth accepts smaller widths, down to 0.
constexpr int LEAST_WIDTH = 8;

class ListControl : public RowControl
{
public:
    // Holds at least one text from insertion on, and grows only when a later column is filled, so
    // texts may be shorter than the column list and readers must check. nState mixes focus,
    // selection and drop highlight with the check box state, which sits under LVIS_STATEIMAGEMASK.
    struct Row
    {
        std::vector<CString> texts;
        int nImage = -1;
        LPARAM nData = 0;
        UINT nState = 0;
    };
    struct Column
    {
        CString strText;
        int nFormat = LVCFMT_LEFT;
        int nWidth = 100;
    };

    using RowControl::RowControl;

    std::vector<Row> m_Rows;
    std::vector<Column> m_Columns;
    // A permutation of the column indices. Dragging a header changes only this, so column numbers
    // and the texts in the rows keep their meaning: {2, 0, 1} shows column 2 at the far left.
    std::vector<int> m_Order;   // columns from left to right
    CImageList m_Images;
    DWORD m_nExtended = 0;

    using RowControl::BeginEdit;
    using RowControl::Changed;
    using RowControl::RowsRect;
    using RowControl::TextWidth;

    // Takes the header's mouse messages before the base class sees them; the rest goes on to
    // RowControl.
    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        const int x = GET_X_LPARAM(lParam), y = GET_Y_LPARAM(lParam);
        // The lParam of WM_SETCURSOR carries no position, so the pointer is asked for and brought
        // into client coordinates. Returning 1 keeps the cursor from being replaced. During a
        // resize the test is skipped.
        if (nMessage == WM_SETCURSOR && m_nResizing < 0) {
            POINT point;
            GetCursorPos(&point);
            ScreenToClient(GetHandle(), &point);
            if (point.y >= 0 && point.y < HeaderHeight() && DividerAt(point.x) >= 0) {
                SetCursor(IDC_SIZEWE);
                return 1;
            }
        }
        if (nMessage == WM_MOUSEMOVE && m_nResizing >= 0) {
            Column& column = m_Columns[size_t(m_nResizing)];
            // The width follows the pointer from the column's left edge: with the edge at 60, x =
            // 150 gives 90, and x = 62 gives the minimum of 8.
            column.nWidth = std::max(LEAST_WIDTH, x - ColumnLeft(m_nResizing));
            Changed();
            return 0;
        }
        // Columns change places while the button is still down, not on release, so this runs for
        // each move of the mouse.
        if (nMessage == WM_MOUSEMOVE && m_nHeaderPressed >= 0 && m_nExtended & LVS_EX_HEADERDRAGDROP) {
            MoveColumn(m_nHeaderPressed, x);
            return 0;
        }
        if (nMessage == WM_LBUTTONDBLCLK && y < HeaderHeight() && DividerAt(x) >= 0) {
            // A double click on a divider fits its column to the widest text, the header's
            // included.
            m_Columns[size_t(DividerAt(x))].nWidth = WidestText(DividerAt(x), true);
            Changed();
            return 0;
        }
        return RowControl::Process(nMessage, wParam, lParam);
    }

    void EndHeader() { m_nHeaderPressed = m_nResizing = -1; }

    // Adds up the widths of the columns shown before this one, less the horizontal scroll. With
    // widths 100, 50, 80, order {2, 0, 1} and a scroll of 10, column 0 starts at 70 and column 1
    // at 170. An index that is not in m_Order yields the right end of all columns.
    int ColumnLeft(int nColumn) const
    {
        int x = -GetLeft();
        for (const int i : m_Order) {
            if (i == nColumn)
                break;
            x += m_Columns[size_t(i)].nWidth;
        }
        return x;
    }

    RECT CellRect(int nRow, int nColumn) const
    {
        RECT rect = RowRect(nRow);
        rect.left = ColumnLeft(nColumn);
        // A list without columns gets a cell of no width, so callers may ask for column 0 at any
        // time.
        rect.right = rect.left + (size_t(nColumn) < m_Columns.size() ? m_Columns[size_t(nColumn)].nWidth : 0);
        return rect;
    }

    /// Where a row's first column shows its state picture, its picture and its text.
    struct Parts
    {
        RECT state, icon, label;
    };
    // Cuts the first cell from left to right, each part limited by the cell's right edge. For a
    // cell from 0 to 100 with check boxes and pictures 16 wide, state is 0 to 18, icon 18 to 36
    // and label 36 to 100. Without check boxes or pictures the matching part is empty.
    Parts GetParts(int nRow) const
    {
        const RECT cell = CellRect(nRow, 0);
        const int nState = m_nExtended & LVS_EX_CHECKBOXES ? 18 : 0;
        const int nIcon = m_Images.GetImageCount() ? m_Images.GetImageSize().cx + 2 : 0;
        Parts parts = {cell, cell, cell};
        parts.state.right = std::min<LONG>(cell.right, cell.left + nState);
        parts.icon = {parts.state.right, cell.top, std::min<LONG>(cell.right, parts.state.right + nIcon), cell.bottom};
        parts.label.left = parts.icon.right;
        return parts;
    }

    int HitTest(POINT point, UINT* pFlags, int* pColumn) const
    {
        const int nRow = RowAt(point.y);
        // Holds only until a row is found; a hit on a row replaces it below.
        UINT nFlags = point.y >= 0 && point.y < HeaderHeight() ? LVHT_ONHEADER : LVHT_NOWHERE;
        int nColumn = -1;
        for (size_t i = 0; i < m_Columns.size(); ++i) {
            const int nLeft = ColumnLeft(int(i));
            // The right edge is excluded, so a point on the border of two neighbours belongs to
            // one of them only.
            if (point.x >= nLeft && point.x < nLeft + m_Columns[i].nWidth)
                nColumn = int(i);
        }
        if (nRow >= 0) {
            const Parts parts = GetParts(nRow);
            // Only column 0 is split into parts; a hit in any later column counts as label. The
            // tests run from right to left, so an empty icon or state part can never be reported.
            nFlags = nColumn < 0                                  ? LVHT_ONITEMRIGHT
                     : nColumn > 0 || point.x >= parts.label.left ? LVHT_ONITEMLABEL
                     : point.x >= parts.icon.left                 ? LVHT_ONITEMICON
                                                                  : LVHT_ONITEMSTATEICON;
        }
        if (pFlags)
            *pFlags = nFlags;
        if (pColumn)
            *pColumn = nColumn;
        return nRow;
    }

    /// Changes one row's state bits. The owner is asked before, and may refuse, and is told afterwards.
    void SetState(int nRow, UINT nState, UINT nMask)
    {
        if (nRow < 0 || size_t(nRow) >= m_Rows.size())
            return;
        // Bits outside the mask survive: a focused row (1) given LVIS_SELECTED (2) under mask 2
        // becomes 3. If nothing changes, the owner is not bothered.
        const UINT nOld = m_Rows[size_t(nRow)].nState, nNew = (nOld & ~nMask) | (nState & nMask);
        if (nOld == nNew)
            return;
        NMLISTVIEW notice = {{}, nRow, 0, nNew, nOld, {}, m_Rows[size_t(nRow)].nData};
        // The owner may have destroyed the list or removed rows while it was asked, so both are
        // checked before the row is touched by index again.
        if (NotifyRecord(LVN_ITEMCHANGING, notice) || !IsAlive() || size_t(nRow) >= m_Rows.size())
            return;
        m_Rows[size_t(nRow)].nState = nNew;
        // Keeps m_nCaret in step with the focus bit. A row that loses the bit clears the caret
        // only if the caret is still on it, so it cannot wipe out one that has already moved to
        // another row.
        if (nNew & LVIS_FOCUSED)
            m_nCaret = nRow;
        else if (nOld & LVIS_FOCUSED && m_nCaret == nRow)
            m_nCaret = -1;
        Invalidate();
        NotifyRecord(LVN_ITEMCHANGED, notice);
    }

    /// Gives every row the state that the function names for it. Rows that lose focus or selection come first.
    template <class F>
    void SetStates(F stateOf)
    {
        constexpr UINT nMask = LVIS_FOCUSED | LVIS_SELECTED;
        // Two passes over the rows: first those that lose a bit, then the others. Thus the owner
        // never hears of a new focus before the old one was given up, unless it refused that loss.
        // A row whose loss was refused still counts as a loser in the second pass and is not asked
        // again.
        for (const bool bLosers : {true, false}) {
            // Size and life are tested on each turn, because SetState calls the owner.
            for (size_t i = 0; i < m_Rows.size() && IsAlive(); ++i) {
                const UINT nNew = stateOf(int(i));
                // A loser has a focus or selection bit that its new state lacks. Going from
                // focused and selected (3) to selected only (2) leaves 1, so that row belongs to
                // the first pass.
                if (bLosers == bool(m_Rows[i].nState & nMask & ~nNew))
                    SetState(int(i), nNew, nMask);
            }
        }
    }

    bool IsSingle() const { return m_Window.nStyle & LVS_SINGLESEL; }
    // Goes through SetState, so the owner can refuse a tick as it can a selection.
    void ToggleCheck(int nRow)
    {
        const bool bOn = IsCheckState(m_Rows[size_t(nRow)].nState);
        SetState(nRow, ToCheckState(!bOn), LVIS_STATEIMAGEMASK);
    }

    // The result is never below 16. A row needs its text, both margins, 2 spare pixels and, in
    // column 0, the room of the state and icon parts: a text of 40 beside a check box and no
    // picture takes 40 + 8 + 2 + 18 = 68.
    int WidestText(int nColumn, bool bHeader) const
    {
        int nWidth = bHeader ? TextWidth(m_Columns[size_t(nColumn)].strText) + 16 : 16;
        for (size_t i = 0; i < m_Rows.size(); ++i) {
            const int nParts = nColumn ? 0 : GetParts(int(i)).label.left - CellRect(int(i), 0).left;
            if (size_t(nColumn) < m_Rows[i].texts.size())
                nWidth = std::max(nWidth, TextWidth(m_Rows[i].texts[size_t(nColumn)]) + 2 * TEXT_MARGIN + 2 + nParts);
        }
        return nWidth;
    }

    int RowCount() const override { return int(m_Rows.size()); }
    // Without a header this is 0, so tests of the kind y < HeaderHeight() fail for every point
    // inside the window, and the header code stays idle.
    int HeaderHeight() const override { return m_Window.nStyle & LVS_NOCOLUMNHEADER ? 0 : RowHeight() + 2; }
    CString RowText(int nRow) const override { return m_Rows[size_t(nRow)].texts.empty() ? CString() : m_Rows[size_t(nRow)].texts[0]; }
    int CaretRow() const override { return m_nCaret; }

    // Opens the edit field unless the owner answers LVN_BEGINLABELEDIT with a nonzero value. The
    // row must exist on entry. It is checked again after the notice, since the handler may have
    // deleted it.
    HWND EditLabel(int nRow)
    {
        EnsureVisible(nRow);
        NMLVDISPINFO notice = {{}, nRow, 0, m_Rows[size_t(nRow)].texts[0].c_str(), m_Rows[size_t(nRow)].nData};
        if (NotifyRecord(LVN_BEGINLABELEDIT, notice) || !IsAlive() || size_t(nRow) >= m_Rows.size())
            return nullptr;
        EndEdit(true);   // of another one
        // Must precede EditRect, which reads it, and follow EndEdit, since finishing an edit
        // resets it to -1.
        m_nEdited = nRow;
        return BeginEdit(EditRect(), RowText(nRow));
    }

    // To be called before the rows themselves change, while m_nEdited still names the right row
    // for the text being stored. With caret 4, an insert at 4 gives 5, a removal at 2 gives 3 and
    // a removal at 4 gives -1. With nBy 0 it only ends an edit at or below nFrom.
    void RowsMoved(int nFrom, int nBy)
    {
        m_nCaret = nBy < 0 && m_nCaret == nFrom ? -1 : m_nCaret >= nFrom ? m_nCaret + nBy : m_nCaret;
        if (m_nEdited >= nFrom)
            EndEdit(true);
    }

    // The row with LVIS_FOCUSED, or -1. Code that sets the bit without SetState must adjust this
    // too.
    int m_nCaret = -1;
    int m_nAnchor = 0;   // where a selection with Shift begins

protected:
    int ContentWidth() const override
    {
        return std::accumulate(m_Columns.begin(), m_Columns.end(), 0, [](int n, const Column& column) { return n + column.nWidth; });
    }

    void Paint(CDC& dc) override
    {
        const RECT rows = RowsRect();
        // The clip to the rows holds only until RestoreDC; the header is painted after that, since
        // it lies outside the clipped area.
        dc.SaveDC();
        dc.IntersectClipRect(rows);
        for (int i = GetTop(); IsInView(i); ++i) {
            // Three ways to draw a row: the owner does it by WM_DRAWITEM, nobody does here because
            // LVS_EX_OWNROWS leaves it to the custom draw step below, or PaintRow does it.
            if (m_Window.nStyle & LVS_OWNERDRAWFIXED)
                AskOwnerToDraw(dc, i);
            else if (!(m_nExtended & LVS_EX_OWNROWS))
                PaintRow(dc, i);
            // WM_DRAWITEM runs the owner's code, which may have destroyed the list.
            if (!IsAlive())
                return;
        }
        if (m_nExtended & LVS_EX_GRIDLINES)
            PaintGrid(dc, rows);
        // Comes after rows and grid, so what is drawn in this step lies on top of both.
        CustomDraw custom(GetHandle(), dc, rows);
        for (int i = GetTop(); custom.WantsItems() && IsAlive() && IsInView(i); ++i) {
            const Row& row = m_Rows[size_t(i)];
            custom.DrawItem(RowRect(i), i, StateFlags(row), row.nData);
        }
        dc.RestoreDC(-1);
        if (IsAlive() && HeaderHeight())
            PaintHeader(dc);
    }

    // A press on the header starts a resize or a column press and leaves the rows alone. Elsewhere
    // it toggles a check box or changes the selection.
    void Press(POINT point, UINT nFlags) override
    {
        EndHeader();
        if (point.y < HeaderHeight()) {
            m_nResizing = DividerAt(point.x);
            if (m_nResizing < 0)
                HitTest(point, nullptr, &m_nHeaderPressed);
            Invalidate();
            return;
        }
        UINT nHit;
        int nRow = HitTest(point, &nHit, nullptr);
        // A point in the row's line but not on the row counts as beside all rows, which makes
        // Choose clear the selection.
        if (nRow >= 0 && !IsOnRow(nRow, point, nHit))
            nRow = -1;
        // Worked out before Choose runs, since it asks for the state before this press: only a
        // plain press on the label of a row already focused and selected may start an edit. The
        // first click on a row just selects it.
        m_bEditOnRelease = nRow >= 0 && nRow == m_nCaret && m_Rows[size_t(nRow)].nState & LVIS_SELECTED && nHit == LVHT_ONITEMLABEL &&
                           m_Window.nStyle & LVS_EDITLABELS && !(nFlags & (MK_SHIFT | MK_CONTROL));
        // Ticking a box changes neither selection nor focus.
        if (nHit == LVHT_ONITEMSTATEICON && nRow >= 0)
            ToggleCheck(nRow);
        else
            Choose(nRow, nFlags);
    }

    void Release(POINT point) override
    {
        // Both facts are saved first, because EndHeader clears the fields they come from.
        const int nHeader = m_nHeaderPressed;
        const bool bResized = m_nResizing >= 0;
        EndHeader();
        if (bResized)
            return;
        if (nHeader >= 0) {
            Invalidate();
            NMLISTVIEW notice = {{}, -1, nHeader, 0, 0, point, 0};
            // The column reported is the one that was pressed. Releasing below the header cancels
            // the click, and LVS_NOSORTHEADER suppresses the notice.
            if (point.y < HeaderHeight() && !(m_Window.nStyle & LVS_NOSORTHEADER))
                NotifyRecord(LVN_COLUMNCLICK, notice);
            return;
        }
        NotifyPoint(NM_CLICK, point);
        // The edit does not open here but in EditTimer, after a delay. The flag is taken and
        // cleared in one step, so one press can start one edit at most.
        if (IsAlive() && std::exchange(m_bEditOnRelease, false))
            StartEditTimer();
    }

    void PressLost() override
    {
        EndHeader();
        Invalidate();
    }

    void DoubleClick(POINT point) override
    {
        if (point.y >= HeaderHeight())
            NotifyPoint(NM_DBLCLK, point);
    }

    void BeginDrag(POINT point) override
    {
        EndHeader();
        NotifyPoint(LVN_BEGINDRAG, point);
    }

    void PressRight(POINT point, UINT nFlags) override
    {
        UINT nHit;
        const int nRow = HitTest(point, &nHit, nullptr);
        // A press on a selected row keeps the whole selection, so a menu can apply to all of it;
        // any other press selects that row alone or clears the selection. Ctrl and Shift are
        // masked out so that they neither toggle nor extend.
        if (point.y >= HeaderHeight() && !(nRow >= 0 && m_Rows[size_t(nRow)].nState & LVIS_SELECTED))
            Choose(nRow >= 0 && IsOnRow(nRow, point, nHit) ? nRow : -1, nFlags & ~UINT(MK_CONTROL | MK_SHIFT));
    }

    // True when the owner answered NM_RCLICK with a nonzero value.
    bool ReleaseRight(POINT point) override { return point.y >= HeaderHeight() && NotifyPoint(NM_RCLICK, point); }
    void MoveCaret(int nRow, UINT nFlags) override { Choose(nRow, nFlags); }
    LRESULT NotifyKey(UINT nKey) override
    {
        NMKEY notice = {{}, WORD(nKey), 0};
        return NotifyRecord(LVN_KEYDOWN, notice);
    }
    // Keys act on the caret's row, so without a caret none is used here. With check boxes the
    // space bar ticks and does not select; without them it selects, or toggles while Ctrl is down.
    bool PressKey(UINT nKey) override
    {
        if (m_nCaret < 0)
            return false;
        if (nKey == VK_SPACE && m_nExtended & LVS_EX_CHECKBOXES)
            ToggleCheck(m_nCaret);
        else if (nKey == VK_SPACE)
            Choose(m_nCaret, GetKeyState(VK_CONTROL) < 0 ? MK_CONTROL : 0);
        else if (nKey == VK_F2 && m_Window.nStyle & LVS_EDITLABELS)
            EditLabel(m_nCaret);
        else
            return false;
        return true;
    }
    void FocusChanged(bool bFocus) override { NotifyHeader(bFocus ? NM_SETFOCUS : NM_KILLFOCUS); }

    RECT EditRect() const override
    {
        RECT label = GetParts(m_nEdited).label;
        // Gives the field at least 40 pixels, even where the column is too narrow to show a label.
        label.right = std::max<LONG>(label.right, label.left + 40);
        return label;
    }
    // Stores the text only if the owner answers LVN_ENDLABELEDIT with a nonzero value. A null text
    // stands for a cancelled edit: the owner is still told, but the row keeps its label.
    void FinishEdit(const char* szText) override
    {
        // Cleared before the owner is called, so rows inserted or deleted in its handler do not
        // make RowsMoved end the same edit twice.
        const int nRow = std::exchange(m_nEdited, -1);
        if (nRow < 0 || size_t(nRow) >= m_Rows.size())
            return;
        NMLVDISPINFO notice = {{}, nRow, 0, szText, m_Rows[size_t(nRow)].nData};
        if (NotifyRecord(LVN_ENDLABELEDIT, notice) && szText && size_t(nRow) < m_Rows.size())
            m_Rows[size_t(nRow)].texts[0] = szText;
    }
    void EditTimer() override
    {
        // Caret and focus may have changed since the timer was started, so the row is taken
        // afresh, and a list without focus opens no editor.
        if (m_nCaret >= 0 && HasFocus())
            EditLabel(m_nCaret);
    }

private:
    UINT StateFlags(const Row& row) const
    {
        return (row.nState & LVIS_SELECTED ? CDIS_SELECTED : 0) | (row.nState & LVIS_FOCUSED && HasFocus() ? CDIS_FOCUS : 0);
    }

    /// Whether a point in a row's line counts as being on the row: beyond the first column only when rows are selected over their
    /// whole width.
    bool IsOnRow(int nRow, POINT point, UINT nHit) const
    {
        // In whole-row modes any column counts, but not the space right of the last one. Otherwise
        // only the cell of column 0 does, wherever that column has been dragged.
        if (m_nExtended & (LVS_EX_FULLROWSELECT | LVS_EX_OWNROWS) || m_Window.nStyle & LVS_OWNERDRAWFIXED)
            return nHit != LVHT_ONITEMRIGHT;
        const RECT cell = CellRect(nRow, 0);
        return point.x >= cell.left && point.x < cell.right;
    }

    LRESULT NotifyPoint(int nCode, POINT point)
    {
        int nColumn;
        const int nRow = HitTest(point, nullptr, &nColumn);
        // Outside the rows the index is -1 and the data 0.
        NMLISTVIEW notice = {{}, nRow, nColumn, 0, 0, point, nRow < 0 ? 0 : m_Rows[size_t(nRow)].nData};
        return NotifyRecord(nCode, notice);
    }

    /// Changes selection and focus as a click on the row, or an arrow key that leads to it, does. -1: a click beside all rows.
    void Choose(int nRow, UINT nFlags)
    {
        const auto stateOf = [this](int i) { return m_Rows[size_t(i)].nState; };
        if (nRow < 0) {
            // A plain click on empty space drops the selection but keeps the focus where it is.
            // With Ctrl or Shift nothing changes, so a missed click does not cost the user a
            // selection.
            if (!(nFlags & (MK_CONTROL | MK_SHIFT)))
                SetStates([=](int i) { return stateOf(i) & LVIS_FOCUSED; });
            return;
        }
        // Shift keeps the anchor, except in a single-choice list, where Shift has no effect.
        if (!(nFlags & MK_SHIFT) || IsSingle())
            m_nAnchor = nRow;
        if (!IsSingle() && nFlags & MK_SHIFT) {
            // Anchor 2 and a Shift click on 5 select rows 2 to 5, deselect the rest and focus row
            // 5.
            const int nFirst = std::min(m_nAnchor, nRow), nLast = std::max(m_nAnchor, nRow);
            SetStates([=](int i) { return UINT(i == nRow ? LVIS_FOCUSED : 0) | UINT(i >= nFirst && i <= nLast ? LVIS_SELECTED : 0); });
        } else if (!IsSingle() && nFlags & MK_CONTROL) {
            // The toggled state is worked out once, before SetStates. Worked out inside the
            // lambda, it would flip again in the second pass, after the first had changed the row.
            const UINT nOwn = LVIS_FOCUSED | (~stateOf(nRow) & LVIS_SELECTED);
            SetStates([=](int i) { return i == nRow ? nOwn : stateOf(i) & LVIS_SELECTED; });
        } else {
            SetStates([=](int i) { return i == nRow ? UINT(LVIS_FOCUSED | LVIS_SELECTED) : 0; });
        }
    }

    /// The column whose right edge lies there; -1: none.
    int DividerAt(int x) const
    {
        // Searched from right to left, so where dividers lie close together the right one wins. A
        // column of width 0 shares its edge with its left neighbour and can thus still be pulled
        // open. A divider at 100 is gripped from 96 to 104.
        for (size_t i = m_Order.size(); i-- > 0;) {
            const int nRight = ColumnLeft(m_Order[i]) + m_Columns[size_t(m_Order[i])].nWidth;
            if (std::abs(x - nRight) <= DIVIDER_REACH)
                return m_Order[i];
        }
        return -1;
    }

    void MoveColumn(int nColumn, int x)
    {
        int nOver = -1;
        // Only the column under x is wanted; y = 0 serves as a point in the header.
        HitTest({x, 0}, nullptr, &nOver);
        if (nOver < 0 || nOver == nColumn)
            return;
        const auto from = std::find(m_Order.begin(), m_Order.end(), nColumn), to = std::find(m_Order.begin(), m_Order.end(), nOver);
        // only past the other's middle, else both would change places for ever
        const int nMiddle = ColumnLeft(nOver) + m_Columns[size_t(nOver)].nWidth / 2;
        // The columns between the two close up. In order 0, 1, 2, 3, dragging 0 onto 2 gives 1, 2,
        // 0, 3, and dragging 3 onto 1 gives 0, 3, 1, 2.
        if (from < to && x > nMiddle)
            std::rotate(from, from + 1, to + 1);
        else if (from > to && x < nMiddle)
            std::rotate(to, from, from + 1);
        Invalidate();
    }

    void AskOwnerToDraw(CDC& dc, int nRow)
    {
        const Row& row = m_Rows[size_t(nRow)];
        const UINT nState =
            (row.nState & LVIS_SELECTED ? UINT(ODS_SELECTED) : 0) | (row.nState & LVIS_FOCUSED && HasFocus() ? UINT(ODS_FOCUS) : 0);
        DRAWITEMSTRUCT item = {GetHandle(), GetDlgCtrlID(GetHandle()), nRow, nState, &dc, RowRect(nRow), row.nData};
        // The rectangle starts at the scrolled left edge and covers all columns, even those out of
        // view, so the owner can place cells by adding up widths.
        item.rcItem.left = -GetLeft();
        item.rcItem.right = std::max<LONG>(item.rcItem.right, item.rcItem.left + ContentWidth());
        // Fonts, colours and clipping that the owner sets are undone before the next row is drawn.
        const int nSaved = dc.SaveDC();
        SendMessage(GetNoticeOwner(GetHandle()), WM_DRAWITEM, WPARAM(item.CtlID), LPARAM(&item));
        dc.RestoreDC(nSaved);
    }

    // Paints from back to front: ground, check box, picture, texts and the focus frame last, so
    // that nothing covers it.
    void PaintRow(CDC& dc, int nRow) const
    {
        const Row& row = m_Rows[size_t(nRow)];
        const Parts parts = GetParts(nRow);
        const bool bFull = m_nExtended & LVS_EX_FULLROWSELECT;
        // A list without focus shows its selection only with LVS_SHOWSELALWAYS, and then on grey.
        // A drop target is marked in the highlight colour regardless of focus.
        const bool bShown = HasFocus() || m_Window.nStyle & LVS_SHOWSELALWAYS;
        const bool bSelected = (row.nState & LVIS_SELECTED && bShown) || row.nState & LVIS_DROPHILITED;
        const COLORREF nGround = HasFocus() || row.nState & LVIS_DROPHILITED ? GetSysColor(COLOR_HIGHLIGHT) : RGB(208, 208, 208);
        RECT marked = parts.label;
        if (bFull)
            marked.right = std::max<LONG>(marked.right, ContentWidth() - GetLeft());
        if (bSelected)
            dc.FillSolidRect(marked, nGround);
        if (m_nExtended & LVS_EX_CHECKBOXES)
            DrawCheck(dc, parts.state, IsCheckState(row.nState));
        // A negative index means no picture. It is centred in the row: between 20 and 40, a height
        // of 16 starts at 22.
        if (row.nImage >= 0)
            m_Images.Draw(dc, row.nImage, parts.icon.left, (parts.icon.top + parts.icon.bottom - m_Images.GetImageSize().cy) / 2);
        // Stops at the shorter of columns and texts, so a row not filled to the end leaves its
        // last cells blank.
        for (size_t i = 0; i < m_Columns.size() && i < row.texts.size(); ++i) {
            RECT cell = i ? CellRect(nRow, int(i)) : parts.label;
            cell.left += TEXT_MARGIN;
            cell.right -= TEXT_MARGIN;
            const UINT nAlign = m_Columns[i].nFormat == LVCFMT_RIGHT    ? DT_RIGHT
                                : m_Columns[i].nFormat == LVCFMT_CENTER ? DT_CENTER
                                                                        : DT_LEFT;
            // The light text colour is used only on the highlight colour; on the grey ground of an
            // unfocused list the normal one remains.
            const bool bOnMark = bSelected && (i == 0 || bFull) && nGround == GetSysColor(COLOR_HIGHLIGHT);
            dc.SetTextColor(bOnMark ? GetSysColor(COLOR_HIGHLIGHTTEXT) : TextColor());
            dc.DrawText(row.texts[i].c_str(), cell, nAlign | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
        }
        if (row.nState & LVIS_FOCUSED && HasFocus())
            dc.DrawFocusRect(marked);
    }

    void PaintGrid(CDC& dc, const RECT& rows) const
    {
        const COLORREF nColor = RGB(222, 222, 222);
        // Each line takes the last pixel of its row and the lines go on below the last item, down
        // to the window's edge. With the rows starting at 20 and a row height of 18 they lie at 37
        // and 55.
        for (int y = rows.top + RowHeight() - 1; y < rows.bottom; y += RowHeight())
            dc.FillSolidRect({rows.left, y, rows.right, y + 1}, nColor);
        for (size_t i = 0; i < m_Columns.size(); ++i) {
            const int x = ColumnLeft(int(i)) + m_Columns[i].nWidth - 1;
            dc.FillSolidRect({x, rows.top, x + 1, rows.bottom}, nColor);
        }
    }

    void PaintHeader(CDC& dc) const
    {
        const RECT client = ClientRect();
        RECT header = {0, 0, client.right, HeaderHeight()};
        dc.FillSolidRect(header, GetSysColor(COLOR_BTNFACE));
        dc.FillSolidRect({0, header.bottom - 1, header.right, header.bottom}, GetSysColor(COLOR_BTNSHADOW));
        dc.SetTextColor(TextColor());
        for (size_t i = 0; i < m_Columns.size(); ++i) {
            const Column& column = m_Columns[i];
            // Placed by ColumnLeft, so the header follows the same scroll and column order as the
            // cells beneath it.
            RECT cell = {ColumnLeft(int(i)), 0, 0, header.bottom};
            cell.right = cell.left + column.nWidth;
            // Leaves out the last pixel at the right and the bottom, which belong to the divider
            // and the shadow line.
            if (int(i) == m_nHeaderPressed)
                dc.FillSolidRect({cell.left, 0, cell.right - 1, cell.bottom - 1}, RGB(216, 216, 216));
            dc.FillSolidRect({cell.right - 1, 2, cell.right, cell.bottom - 2}, GetSysColor(COLOR_BTNSHADOW));
            cell.left += TEXT_MARGIN;
            cell.right -= TEXT_MARGIN;
            const UINT nAlign = column.nFormat == LVCFMT_RIGHT ? DT_RIGHT : column.nFormat == LVCFMT_CENTER ? DT_CENTER : DT_LEFT;
            dc.DrawText(column.strText.c_str(), cell, nAlign | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
        }
    }

    // The row whose label is being edited, or -1. It is an index, so an edit must end before rows
    // at or above that position are added, removed or sorted.
    int m_nEdited = -1;
    bool m_bEditOnRelease = false;
    // At most one of this and m_nResizing is set: a press on the header looks for a divider first
    // and for a column only if there is none. Both hold a column index, or -1.
    int m_nHeaderPressed = -1;
    int m_nResizing = -1;
};

ListControl* FindList(HWND hWnd) { return FindBehaviour<ListControl>(hWnd); }

ListControl::Row* FindRow(HWND hList, int i)
{
    ListControl* pList = FindList(hList);
    // Points into the vector, so look the row up again after any notice, insertion or removal.
    return pList && i >= 0 && size_t(i) < pList->m_Rows.size() ? &pList->m_Rows[size_t(i)] : nullptr;
}

ListControl::Column* FindColumn(HWND hList, int i)
{
    ListControl* pList = FindList(hList);
    return pList && i >= 0 && size_t(i) < pList->m_Columns.size() ? &pList->m_Columns[size_t(i)] : nullptr;
}
}

void RegisterList() { RegisterControlClass(CLASS_LIST, MakeBehaviour<ListControl>); }

void DrawCheck(CDC& dc, const RECT& room, bool bChecked)
{
    constexpr int nSize = 13;
    // With 2 pixels on the left and a size of 13, the box ends at 15 and fits into the 18 pixels
    // GetParts sets aside. It is centred vertically: a room from 20 to 38 gives y = 22.
    const int x = room.left + 2, y = (room.top + room.bottom - nSize) / 2;
    dc.FillSolidRect({x, y, x + nSize, y + nSize}, GetSysColor(COLOR_WINDOW));
    dc.FrameRect({x, y, x + nSize, y + nSize}, GetSysColor(COLOR_3DDKSHADOW));
    if (!bChecked)
        return;
    dc.SetPen(CPen(PS_SOLID, 2, RGB(0, 0, 0)));
    const POINT tick[] = {{x + 3, y + 6}, {x + 5, y + 9}, {x + 10, y + 3}};
    dc.Polyline(tick, 3);
}

int InsertListColumn(HWND hList, int i, const char* szText, int nFormat, int nWidth)
{
    ListControl* pList = FindList(hList);
    if (!pList)
        return -1;
    const int nCount = int(pList->m_Columns.size());
    // Any position out of range means the end.
    i = i < 0 || i > nCount ? nCount : i;
    pList->m_Columns.insert(pList->m_Columns.begin() + i, {szText, nFormat, nWidth});
    // The columns from i on have moved up by one, so their numbers in the order must follow before
    // the new one is added. Inserting at 1 into {1, 0} gives {2, 0} and then {2, 1, 0}.
    for (int& n : pList->m_Order)
        n += n >= i;
    pList->m_Order.insert(pList->m_Order.begin() + i, i);
    for (ListControl::Row& row : pList->m_Rows) {
        // Shifts the existing texts along with their columns. Shorter rows need nothing, as a
        // missing text is read as an empty one.
        if (size_t(i) < row.texts.size())
            row.texts.insert(row.texts.begin() + i, CString());
    }
    pList->Changed();
    return i;
}

int GetListColumnCount(HWND hList)
{
    const ListControl* pList = FindList(hList);
    return pList ? int(pList->m_Columns.size()) : 0;
}

int GetListColumnWidth(HWND hList, int i)
{
    const auto* pColumn = FindColumn(hList, i);
    return pColumn ? pColumn->nWidth : 0;
}

void SetListColumnWidth(HWND hList, int i, int nWidth)
{
    if (auto* pColumn = FindColumn(hList, i)) {
        // A negative width asks for a fit to the contents: -2 takes the header text into account,
        // other negative values only the rows.
        pColumn->nWidth = nWidth >= 0 ? nWidth : FindList(hList)->WidestText(i, nWidth == -2);
        FindList(hList)->Changed();
    }
}

int InsertListItem(HWND hList, int i, const char* szText, int nImage, LPARAM nData)
{
    ListControl* pList = FindList(hList);
    if (!pList)
        return -1;
    const int nCount = int(pList->m_Rows.size());
    i = i < 0 || i > nCount ? nCount : i;
    const DWORD nStyle = DWORD(GetWindowLongPtr(hList, GWL_STYLE));
    if (nStyle & (LVS_SORTASCENDING | LVS_SORTDESCENDING)) {
        // With a sort style the requested position is ignored and the row goes behind its equals:
        // adding "b" to "a", "b", "b", "c" in ascending order gives 3. This presumes that the rows
        // are in order already. Column 0 is compared, ignoring case.
        const auto goesBefore = [&](const ListControl::Row& row) {
            const int n = _stricmp(row.texts[0].c_str(), szText);
            return nStyle & LVS_SORTASCENDING ? n <= 0 : n >= 0;
        };
        i = int(std::find_if_not(pList->m_Rows.begin(), pList->m_Rows.end(), goesBefore) - pList->m_Rows.begin());
    }
    // Before the insertion, because it may have to finish an edit by the row's old index.
    pList->RowsMoved(i, 1);
    pList->m_Rows.insert(pList->m_Rows.begin() + i, {{szText}, nImage, nData, 0});
    pList->Changed();
    return i;
}

void DeleteListItem(HWND hList, int i)
{
    ListControl* pList = FindList(hList);
    if (!FindRow(hList, i))
        return;
    // Sent while the row still exists, so the owner can read it and release what its data refers
    // to.
    NMLISTVIEW notice = {{}, i, 0, 0, 0, {}, FindRow(hList, i)->nData};
    NotifyOwner(hList, LVN_DELETEITEM, &notice.hdr);
    // The handler may have removed rows or the list itself; FindRow covers both.
    if (!FindRow(hList, i))
        return;
    pList->RowsMoved(i, -1);
    pList->m_Rows.erase(pList->m_Rows.begin() + i);
    pList->Changed();
}

void DeleteAllListItems(HWND hList)
{
    ListControl* pList = FindList(hList);
    if (!pList)
        return;
    // Ends an open edit while its row still exists; the caret is reset separately below. No
    // LVN_DELETEITEM is sent here, so an owner that frees row data on that notice must do so
    // itself.
    pList->RowsMoved(0, 0);
    pList->m_Rows.clear();
    pList->m_nCaret = -1;
    pList->Changed();
}

int GetListItemCount(HWND hList)
{
    const ListControl* pList = FindList(hList);
    return pList ? int(pList->m_Rows.size()) : 0;
}

CString GetListItemText(HWND hList, int i, int nColumn)
{
    const auto* pRow = FindRow(hList, i);
    return pRow && nColumn >= 0 && size_t(nColumn) < pRow->texts.size() ? pRow->texts[size_t(nColumn)] : CString();
}

void SetListItemText(HWND hList, int i, int nColumn, const char* szText)
{
    auto* pRow = FindRow(hList, i);
    // Column 0 is accepted even before any column exists, since each row has a first text.
    if (!pRow || nColumn < 0 || nColumn >= std::max(1, GetListColumnCount(hList)))
        return;
    // Only ever grows: setting column 3 in a row with one text makes four, with 1 and 2 empty. The
    // row is not sorted anew afterwards.
    pRow->texts.resize(std::max(pRow->texts.size(), size_t(nColumn) + 1));
    pRow->texts[size_t(nColumn)] = szText;
    InvalidateRect(hList, nullptr);
}

int GetListItemImage(HWND hList, int i)
{
    const auto* pRow = FindRow(hList, i);
    return pRow ? pRow->nImage : -1;
}

void SetListItemImage(HWND hList, int i, int nImage)
{
    if (auto* pRow = FindRow(hList, i)) {
        pRow->nImage = nImage;
        InvalidateRect(hList, nullptr);
    }
}

LPARAM GetListItemData(HWND hList, int i)
{
    const auto* pRow = FindRow(hList, i);
    return pRow ? pRow->nData : 0;
}

void SetListItemData(HWND hList, int i, LPARAM nData)
{
    if (auto* pRow = FindRow(hList, i))
        pRow->nData = nData;
}

UINT GetListItemState(HWND hList, int i, UINT nMask)
{
    const auto* pRow = FindRow(hList, i);
    return pRow ? pRow->nState & nMask : 0;
}

void SetListItemState(HWND hList, int i, UINT nState, UINT nMask)
{
    ListControl* pList = FindList(hList);
    if (!pList)
        return;
    // A negative index applies the change to every row. The count is read on each turn, because
    // the owner is called in between.
    if (i < 0) {
        for (int n = 0; n < GetListItemCount(hList); ++n)
            pList->SetState(n, nState, nMask);
        return;
    }
    if (!FindRow(hList, i))
        return;
    // one row has the focus, and with a single selection one is selected; the losers come first
    const UINT nTaken = nState & nMask & (LVIS_FOCUSED | (pList->IsSingle() ? LVIS_SELECTED : 0));
    // Takes the bits from all other rows first. In a multiple-choice list setting focus and
    // selection takes only the focus away from them, in a single-choice list both. A change of
    // check state takes nothing, so the loop does not run.
    for (int n = 0; nTaken && n < GetListItemCount(hList); ++n) {
        if (n != i)
            pList->SetState(n, 0, nTaken);
    }
    // A later Shift click then extends from the row that was given the focus by code.
    if (nTaken & LVIS_FOCUSED)
        pList->m_nAnchor = i;
    pList->SetState(i, nState, nMask);
}

bool GetListCheck(HWND hList, int i) { return IsCheckState(GetListItemState(hList, i, LVIS_STATEIMAGEMASK)); }
// Uses the same path as a click on the box, so the owner is asked and told; a negative index sets
// every row.
void SetListCheck(HWND hList, int i, bool bCheck) { SetListItemState(hList, i, ToCheckState(bCheck), LVIS_STATEIMAGEMASK); }

// Searches downwards without wrapping, for a row that has all the given bits. With flags 0 every
// row matches, so it simply returns the next one. Start with -1 to include row 0.
int GetListNextItem(HWND hList, int nAfter, UINT nFlags)
{
    for (int i = std::max(nAfter, -1) + 1; i < GetListItemCount(hList); ++i) {
        if (GetListItemState(hList, i, nFlags) == nFlags)
            return i;
    }
    return -1;
}

int GetListSelectedCount(HWND hList)
{
    int nCount = 0;
    for (int i = GetListNextItem(hList, -1, LVNI_SELECTED); i >= 0; i = GetListNextItem(hList, i, LVNI_SELECTED))
        ++nCount;
    return nCount;
}

// Starts below nAfter and, in contrast to FindListBoxText, does not wrap to the top. Only column 0
// is searched, ignoring case, and the inexact form accepts any row that begins with the text.
int FindListItem(HWND hList, int nAfter, const char* szText, bool bExact)
{
    for (int i = std::max(nAfter, -1) + 1; i < GetListItemCount(hList); ++i) {
        const CString strRow = GetListItemText(hList, i, 0);
        if (bExact ? _stricmp(strRow.c_str(), szText) == 0 : _strnicmp(strRow.c_str(), szText, strlen(szText)) == 0)
            return i;
    }
    return -1;
}

int FindListItemData(HWND hList, int nAfter, LPARAM nData)
{
    for (int i = std::max(nAfter, -1) + 1; i < GetListItemCount(hList); ++i) {
        if (GetListItemData(hList, i) == nData)
            return i;
    }
    return -1;
}

void EnsureListItemVisible(HWND hList, int i)
{
    if (ListControl* pList = FindList(hList))
        pList->EnsureVisible(i);
}

int GetListTopIndex(HWND hList)
{
    const ListControl* pList = FindList(hList);
    return pList ? pList->GetTop() : 0;
}

int GetListCountPerPage(HWND hList)
{
    const ListControl* pList = FindList(hList);
    return pList ? pList->RowsInView() : 0;
}

RECT GetListItemRect(HWND hList, int i, bool bLabel)
{
    const ListControl* pList = FindList(hList);
    if (!FindRow(hList, i))
        return {0, 0, 0, 0};
    // Without columns there is no label part to measure, so the whole row is returned.
    return bLabel && !pList->m_Columns.empty() ? pList->GetParts(i).label : pList->RowRect(i);
}

RECT GetListSubItemRect(HWND hList, int i, int nColumn)
{
    return FindRow(hList, i) && FindColumn(hList, nColumn) ? FindList(hList)->CellRect(i, nColumn) : RECT{0, 0, 0, 0};
}

RECT GetListHeaderRect(HWND hList, int nColumn)
{
    const ListControl* pList = FindList(hList);
    // A negative column asks for the whole header, so only other numbers have to exist.
    if (!pList || (nColumn >= 0 && !FindColumn(hList, nColumn)))
        return {0, 0, 0, 0};
    if (nColumn < 0)
        return {0, 0, pList->RowsRect().right, pList->HeaderHeight()};
    const int nLeft = pList->ColumnLeft(nColumn);
    return {nLeft, 0, nLeft + pList->m_Columns[size_t(nColumn)].nWidth, pList->HeaderHeight()};
}

int HitTestList(HWND hList, POINT point, UINT* pFlags, int* pColumn)
{
    const ListControl* pList = FindList(hList);
    // In a list without columns the result is -1 and neither output is written, so callers should
    // set them beforehand.
    return pList && !pList->m_Columns.empty() ? pList->HitTest(point, pFlags, pColumn) : -1;
}

void SortListItems(HWND hList, const std::function<int(LPARAM, LPARAM)>& compare)
{
    ListControl* pList = FindList(hList);
    if (!pList)
        return;
    // Must come before the sort: m_nEdited is an index, and the text would otherwise go to
    // whatever row ends up there.
    pList->EndEdit(true);
    // The owner compares only the data values of two rows. Rows it calls equal keep their order,
    // so sorting by one column and then by another keeps the first order within equals.
    std::stable_sort(pList->m_Rows.begin(), pList->m_Rows.end(),
                     [&](const ListControl::Row& a, const ListControl::Row& b) { return compare(a.nData, b.nData) < 0; });
    // The focus bit travels with its row, so the caret is found again from it.
    pList->m_nCaret = GetListNextItem(hList, -1, LVNI_FOCUSED);
    pList->Changed();
}

void SetListImages(HWND hList, const CImageList& images)
{
    if (ListControl* pList = FindList(hList)) {
        pList->m_Images = images;
        pList->Changed();
    }
}

void SetListExtendedStyle(HWND hList, DWORD nStyle)
{
    if (ListControl* pList = FindList(hList)) {
        // Replaces all extended bits at once; to add one, pass the others as well.
        pList->m_nExtended = nStyle;
        pList->Changed();
    }
}

HWND EditListLabel(HWND hList, int i) { return FindRow(hList, i) ? FindList(hList)->EditLabel(i) : nullptr; }

CBitmap CreateListDragImage(HWND hList, int i, POINT* pHot)
{
    const RECT row = GetListItemRect(hList, i);
    const SIZE size = {row.right - row.left, row.bottom - row.top};
    CBitmap bitmap(size.cx, size.cy);
    // The image is copied from the window's own pixels, so pending repaints have to be done first,
    // or the copy would show an old state.
    UpdateWindow(hList);
    CDC target(bitmap), source(hList);
    target.BitBlt(0, 0, size.cx, size.cy, source, row.left, row.top);
    // Gives the row's top left corner in the list's client coordinates; the caller can subtract it
    // from the pointer's position to get the grip point inside the image.
    if (pHot)
        *pHot = {row.left, row.top};
    return bitmap;
}
