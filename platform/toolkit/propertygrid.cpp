/*
 * Shows captions and values in two columns under category rows, with one shared edit field, a list
 * of choices, a scroll bar and an optional tool bar and help area. The visible rows are a flat
 * list made from the tree of items; Changed discards it, and places and windows are worked out
 * from it anew. Mouse and keys lead through SelectItem and BeginEdit to EndEdit, which hands a
 * typed value to its item, while Tell informs the owner. Items and owner may replace the whole
 * content during such a call, so removed items are kept until it ends and the state is tested
 * again after it.
 */
#include "propertygrid.h"
#include "toolkit.h"
#include "qttext.h"
#include "qtwindow.h"
#include <QTimer>
#include <QToolTip>
#include <algorithm>

constexpr int ROW_HEIGHT = 19;
constexpr int INDENT = 14;   // of each level, and the room for the sign that opens a row
constexpr int BUTTON_WIDTH = 17;
constexpr int HELP_HEIGHT = 56;
// Also the width of its square buttons: the first covers x from 0 to 25, the second from 26 to 51.
constexpr int TOOLBAR_HEIGHT = 26;
constexpr UINT EDIT_ID = 1;
constexpr UINT CHOICES_ID = 2;
// Indexes into m_Colors. The initial colours in the constructor and the parameters of
// SetCustomColors follow the same order.
enum
{
    HELP_BACK,
    HELP_TEXT,
    LINES,
    VIEW_BACK,
    VIEW_TEXT,
    CATEGORY_TEXT
};

/// The open list of an item's choices. It closes when it loses the focus, and what is marked then counts. Return and Escape end it as
/// they end the grid's editor.
class CChoiceList : public CListBox
{
public:
    MESSAGE_MAP;

    explicit CChoiceList(CXTPPropertyGridItem* pItem) : m_pItem(pItem) {}

    // The grid handles Return and Escape for the list. Once the item has been removed it has no
    // grid, and the key takes its usual way.
    bool PreTranslateMessage(MSG* pMsg) override { return m_pItem->GetGrid() && m_pItem->GetGrid()->PreTranslateMessage(pMsg); }

    void Choose(bool bByUser = false)
    {
        // The text is read before the mark is cleared. Giving the focus away runs OnKillFocus,
        // which calls this again; that inner call then finds no mark and changes nothing.
        const int i = GetCurSel();
        const CString strChoice = i < 0 ? "" : GetText(i);
        SetCurSel(-1);   // once
        CXTPPropertyGrid* pGrid = m_pItem->GetGrid();
        if (!pGrid)
            return;
        // SetFocus makes OnKillFocus record the opener, though a choice and not a press has closed
        // the list. It is cleared again, or the next press there would be swallowed.
        if (::GetFocus() == m_hWnd) {
            pGrid->SetFocus();
            m_Opener = {};
        }
        // Choosing the present value again is reported as a confirmation when the user did it. A
        // mere loss of the focus tells the owner nothing.
        if (i >= 0 && strChoice != m_pItem->GetValue())
            m_pItem->OnValueChanged(strChoice.c_str());
        else if (i >= 0 && bByUser)
            pGrid->Tell(GRID_VALUE_CONFIRMED, m_pItem);
    }

    /// Has the press there closed the list, which it would open anew? Only the grid's next press can have done so.
    bool TakeClosingPress(POINT point) { return IsInside(std::exchange(m_Opener, {}), point); }

private:
    void OnLButtonUp(UINT nFlags, POINT point)
    {
        // The base class comes first, so that the list is done with the release before its mark is
        // read.
        CListBox::OnLButtonUp(nFlags, point);
        Choose(true);
    }
    /// A letter finds its choice, also where it is a key of the program.
    LRESULT OnGetDialogCode(WPARAM, LPARAM) { return DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_EDITING; }
    void OnKillFocus(CWnd* pNew)
    {
        CListBox::OnKillFocus(pNew);
        ShowWindow(SW_HIDE);
        // Recorded when the focus goes to the grid itself; a press in another window leaves no
        // opener behind.
        if (const CXTPPropertyGrid* pGrid = m_pItem->GetGrid(); pGrid && pNew == pGrid)
            m_Opener = pGrid->GetOpenerRect(m_pItem);
        Choose();
    }

    CXTPPropertyGridItem* m_pItem;
    RECT m_Opener{};   // once the grid has taken the focus: where a press opens the list
};

const MsgMap& CChoiceList::Map()
{
    static const MsgMap map{CListBox::Map,
                            {Wm<WM_LBUTTONUP, &CChoiceList::OnLButtonUp>(), Wm<WM_KILLFOCUS, &CChoiceList::OnKillFocus>(),
                             Message<&CChoiceList::OnGetDialogCode>(WM_GETDLGCODE)}};
    return map;
}

/// While one lives, removed items are kept: their functions are still running.
class CXTPPropertyGrid::ItemCall
{
public:
    // Calls can nest, and the count shows when the outermost one has ended.
    explicit ItemCall(CXTPPropertyGrid& grid) : m_Grid(grid) { ++grid.m_nCalls; }
    ~ItemCall()
    {
        // Deletion is posted and not done here, as functions further up the stack may still hold
        // an item.
        if (--m_Grid.m_nCalls == 0 && !m_Grid.m_Removed.empty())
            m_Grid.PostMessage(WM_DELETEREMOVED);
    }
    ItemCall(const ItemCall&) = delete;

private:
    CXTPPropertyGrid& m_Grid;
};

const MsgMap& CXTPPropertyGrid::Map()
{
    using Grid = CXTPPropertyGrid;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_CREATE, &Grid::OnCreate>(),
                             Wm<WM_PAINT, &Grid::OnPaint>(),
                             Wm<WM_SIZE, &Grid::OnSize>(),
                             Wm<WM_LBUTTONDOWN, &Grid::OnLButtonDown>(),
                             Wm<WM_LBUTTONDBLCLK, &Grid::OnLButtonDblClk>(),
                             Wm<WM_LBUTTONUP, &Grid::OnLButtonUp>(),
                             Wm<WM_MOUSEMOVE, &Grid::OnMouseMove>(),
                             Wm<WM_CAPTURECHANGED, &Grid::OnCaptureChanged>(),
                             Wm<WM_SETCURSOR, &Grid::OnSetCursor>(),
                             Wm<WM_MOUSEWHEEL, &Grid::OnMouseWheel>(),
                             Wm<WM_VSCROLL, &Grid::OnVScroll>(),
                             Wm<WM_KEYDOWN, &Grid::OnKeyDown>(),
                             Wm<WM_CHAR, &Grid::OnChar>(),
                             Wm<WM_SETFOCUS, &Grid::OnSetFocus>(),
                             Wm<WM_KILLFOCUS, &Grid::OnKillFocus>(),
                             Message<&Grid::OnGetFont>(WM_GETFONT),
                             Message<&Grid::OnGetDlgCode>(WM_GETDLGCODE),
                             Message<&Grid::OnDeleteRemoved>(WM_DELETEREMOVED),
                             Control<&Grid::OnEditChange>(EDIT_ID, EN_CHANGE),
                             Control<&Grid::OnEditKillFocus>(EDIT_ID, EN_KILLFOCUS)}};
    return map;
}

// The grid that last opened its field or list, so CommitEdit needs no grid to be named.
CXTPPropertyGrid* CXTPPropertyGrid::s_pEditing = nullptr;

CXTPPropertyGrid::CXTPPropertyGrid()
    : m_Colors{::GetSysColor(COLOR_BTNFACE), 0, ::GetSysColor(COLOR_BTNFACE), RGB(255, 255, 255), 0, ::GetSysColor(COLOR_BTNTEXT)}
{}

CXTPPropertyGrid::~CXTPPropertyGrid()
{
    if (s_pEditing == this)
        s_pEditing = nullptr;
    m_Categories.clear();   // while the grid is still whole: some items have windows in it
    m_Removed.clear();
}

bool CXTPPropertyGrid::Create(const RECT& rect, CWnd* pParent, UINT nID, DWORD)
{
    const char* szClass = AfxRegisterWndClass(CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW);
    return CWnd::Create(szClass, "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | WS_TABSTOP, rect, pParent, nID);
}

int CXTPPropertyGrid::OnCreate(CREATESTRUCT* pCreate)
{
    // Both windows start hidden and live as long as the grid. The one field serves whichever item
    // is edited; PlaceWindows and UpdateScrollBar put the two in place.
    if (CWnd::OnCreate(pCreate) == -1 || !m_Edit.Create(WS_CHILD | ES_AUTOHSCROLL, {0, 0, 10, 10}, this, EDIT_ID) ||
        !m_Bar.Create(WS_CHILD | SBS_VERT, {0, 0, 10, 10}, this, 0))
        return -1;
    m_Edit.SetFont(&ToolkitFont());
    return 0;
}

void CXTPPropertyGrid::ShowHelp(bool bShow)
{
    m_bHelp = bShow;
    Changed();
}

void CXTPPropertyGrid::ShowToolBar(bool bShow)
{
    m_bToolBar = bShow;
    Changed();
}

void CXTPPropertyGrid::SetCustomColors(COLORREF nHelpBack, COLORREF nHelpText, COLORREF nLines, COLORREF nViewBack, COLORREF nViewText,
                                       COLORREF nCategoryText)
{
    const COLORREF colors[] = {nHelpBack, nHelpText, nLines, nViewBack, nViewText, nCategoryText};
    std::copy(std::begin(colors), std::end(colors), m_Colors);
    m_Edit.SetColors(nViewText, nViewBack);
    Invalidate();
}

CXTPPropertyGridItem* CXTPPropertyGrid::AddCategory(const char* szCaption)
{
    auto* pItem = new CXTPPropertyGridItem(szCaption);
    pItem->m_bCategory = true;
    // Without flags a category has neither field nor button, so BeginEdit does nothing on it.
    pItem->m_nFlags = 0;
    m_Categories.emplace_back(pItem);
    pItem->JoinGrid(this);
    Changed();
    return pItem;
}

void CXTPPropertyGrid::ResetContent()
{
    // Keeps the items alive through the calls below. When it ends as the outermost call, it posts
    // the message that deletes them.
    const ItemCall call(*this);
    // Cleared before the field is hidden: losing the focus calls EndEdit, which must find no item
    // to write to.
    m_pEditItem = nullptr;
    m_Edit.ShowWindow(SW_HIDE);
    // The pointer is null before the item is called, so code that comes back here meets no half
    // removed selection.
    if (CXTPPropertyGridItem* pSelected = std::exchange(m_pSelected, nullptr))
        pSelected->OnDeselect();
    for (auto& pItem : m_Categories) {
        // An item without a grid is the sign that SelectItem, OnLButtonDown and ShowChoices test
        // after a call that may have replaced the content.
        pItem->JoinGrid(nullptr);
        m_Removed.push_back(std::move(pItem));
    }
    // Must come after the items have left the grid. Hiding the list can take its focus and run
    // Choose, which gives up when the item has no grid.
    if (m_pChoices)
        m_pChoices->ShowWindow(SW_HIDE);   // its item is no longer here to be changed
    m_Categories.clear();
    m_nTop = 0;
    Changed();
}

LRESULT CXTPPropertyGrid::OnDeleteRemoved(WPARAM, LPARAM)
{
    if (m_nCalls)
        return 0;   // the end of the call posts again
    // The list points to an item that may be among the removed ones, so it goes first.
    m_pChoices.reset();
    // Moved to a local variable, so a destructor that comes back to the grid finds the list of
    // removed items empty.
    const CXTPPropertyGridItems removed = std::exchange(m_Removed, {});
    return 0;
}

// Depth first, with a parent before its children. Of several items that fit, the first in tree
// order is found, also when it is hidden or its parent is closed.
template <class F>
static CXTPPropertyGridItem* FindIf(const CXTPPropertyGridItems& items, const F& fits)
{
    for (const auto& pItem : items) {
        if (fits(pItem.get()))
            return pItem.get();
        if (CXTPPropertyGridItem* pFound = FindIf(pItem->GetChildren(), fits))
            return pFound;
    }
    return nullptr;
}

CXTPPropertyGridItem* CXTPPropertyGrid::FindItem(UINT nID) const
{
    return FindIf(m_Categories, [nID](const CXTPPropertyGridItem* p) { return p->GetID() == nID; });
}

CXTPPropertyGridItem* CXTPPropertyGrid::FindItem(const char* szCaption) const
{
    return FindIf(m_Categories, [szCaption](const CXTPPropertyGridItem* p) { return p->GetCaption() == szCaption; });
}

LRESULT CXTPPropertyGrid::Tell(int nCode, CXTPPropertyGridItem* pItem)
{
    // The owner may call ResetContent from here. The item stays allocated until the outermost call
    // has ended, but callers have to check whether it still belongs to the grid.
    const ItemCall call(*this);
    return GetOwner()->SendMessage(XTPWM_PROPERTYGRID_NOTIFY, nCode, reinterpret_cast<LPARAM>(pItem));
}

// Rows

void CXTPPropertyGrid::AddRow(CXTPPropertyGridItem* pItem, int nLevel) const
{
    // A hidden item takes its whole branch out of the rows.
    if (pItem->IsHidden())
        return;
    m_Rows.push_back({pItem, nLevel});
    // The children of a category stay at its level, 0, and their own children come at level 1.
    if (pItem->IsExpanded())
        for (const auto& pChild : pItem->GetChildren())
            AddRow(pChild.get(), pItem->IsCategory() ? nLevel : nLevel + 1);
}

const std::vector<CXTPPropertyGrid::Row>& CXTPPropertyGrid::GetRows() const
{
    // Made on demand after Changed has cleared the flag. A rebuild fills the same vector, so
    // references and iterators into it do not outlast a call that may change the items.
    if (std::exchange(m_bRowsValid, true))
        return m_Rows;
    m_Rows.clear();
    std::vector<CXTPPropertyGridItem*> items;   // those of all categories by name, or the categories
    for (const auto& pCategory : m_Categories) {
        if (!m_bSorted)
            items.push_back(pCategory.get());
        else
            for (const auto& pItem : pCategory->GetChildren())
                items.push_back(pItem.get());
    }
    // Sorts the first level; children stay below their parent in their own order. Equal captions
    // keep the order of their categories.
    if (m_bSorted)
        std::stable_sort(items.begin(), items.end(), [](const auto* a, const auto* b) { return a->GetCaption() < b->GetCaption(); });
    for (CXTPPropertyGridItem* pItem : items)
        AddRow(pItem, 0);
    return m_Rows;
}

void CXTPPropertyGrid::Changed()
{
    m_bRowsValid = false;
    // A grid can be filled before its window exists; the rows are then just marked as outdated.
    if (!m_hWnd)
        return;
    // Comes before the windows are placed, as it may pull m_nTop back, on which their places
    // depend.
    UpdateScrollBar();
    PlaceWindows();
    Invalidate();
}

RECT CXTPPropertyGrid::GetListRect() const
{
    RECT rect;
    GetClientRect(&rect);
    if (m_bToolBar)
        rect.top += TOOLBAR_HEIGHT;
    // A window lower than the help area gives an empty list and not one of negative height.
    if (m_bHelp)
        rect.bottom = std::max<int>(rect.top, rect.bottom - HELP_HEIGHT);
    // Ten rows need 190 pixels; at a height of 189 the list gives up the width of the scroll bar.
    // UpdateScrollBar recognises the need for the bar by this narrower width.
    if (int(GetRows().size()) * ROW_HEIGHT > rect.bottom - rect.top)
        rect.right = std::max<int>(rect.left, rect.right - ::GetSystemMetrics(SM_CXVSCROLL));
    return rect;
}

int CXTPPropertyGrid::GetDividerPos() const
{
    const RECT list = GetListRect();
    // The divider is a fraction, so it moves along when the grid is resized. In a list 200 wide,
    // 0.5 gives 100, within limits of 24 and 170. Below a width of 54 the upper limit is raised to
    // 24, as clamp needs limits that do not cross.
    return std::clamp(int(m_fDivider * list.right), INDENT + 10, std::max<int>(INDENT + 10, list.right - 30));
}

RECT CXTPPropertyGrid::GetRowRect(int nRow) const
{
    const RECT list = GetListRect();
    // With m_nTop at 5, row 7 begins 38 pixels below the top of the list. Rows scrolled out get
    // places outside it, which callers have to test.
    const int y = list.top + (nRow - m_nTop) * ROW_HEIGHT;
    return {0, y, list.right, y + ROW_HEIGHT};
}

RECT CXTPPropertyGrid::GetItemRect(const CXTPPropertyGridItem* pItem) const
{
    const std::vector<Row>& rows = GetRows();
    const auto row = std::find_if(rows.begin(), rows.end(), [pItem](const Row& r) { return r.pItem == pItem; });
    // For an item without a row the index is one past the last; that place is dropped by the test
    // below. Callers recognise the empty rectangle by equal left and right edges.
    const RECT rect = GetRowRect(int(row - rows.begin()));
    const RECT list = GetListRect();
    const bool bInView = row != rows.end() && rect.top >= list.top && rect.top < list.bottom;
    return bInView ? rect : RECT{0, 0, 0, 0};
}

RECT CXTPPropertyGrid::GetButtonRect(const CXTPPropertyGridItem* pItem) const
{
    const bool bButton = pItem->GetFlags() & (ITEM_HAS_BROWSE_BUTTON | ITEM_HAS_COMBO_BUTTON);
    const RECT rect = GetItemRect(pItem);
    // The button belongs to the selected, writable item, so at most one is seen at a time.
    if (!bButton || pItem != m_pSelected || pItem->IsReadOnly() || rect.right == rect.left)
        return {0, 0, 0, 0};
    return {rect.right - BUTTON_WIDTH, rect.top, rect.right, rect.bottom - 1};
}

RECT CXTPPropertyGrid::GetOpenerRect(const CXTPPropertyGridItem* pItem) const
{
    RECT rect = GetButtonRect(pItem);
    // Without an edit field a press on the value opens the list just as the button does, so the
    // whole value column counts.
    if (rect.right > rect.left && !(pItem->GetFlags() & ITEM_HAS_EDIT))
        rect.left = GetDividerPos();
    return rect;
}

CXTPPropertyGridItem* CXTPPropertyGrid::HitTest(POINT point) const
{
    const RECT list = GetListRect();
    if (point.y < list.top || point.y >= list.bottom || point.x >= list.right)
        return nullptr;
    // With the list starting at 26 and m_nTop at 3, a press at y 70 gives 3 + 44 / 19 = 5. Below
    // the last row there is no item.
    const size_t nRow = m_nTop + (point.y - list.top) / ROW_HEIGHT;
    return nRow < GetRows().size() ? GetRows()[nRow].pItem : nullptr;
}

void CXTPPropertyGrid::UpdateScrollBar()
{
    const RECT list = GetListRect();
    const int nRows = int(GetRows().size());
    const int nSeen = std::max(1, (list.bottom - list.top) / ROW_HEIGHT);
    // Pulls the list back when rows have gone: with 20 rows and 8 seen, the top row is at most 12.
    // The scroll bar gets the same limit from its last row, 19, and its page, 8.
    m_nTop = std::clamp(m_nTop, 0, std::max(0, nRows - nSeen));
    RECT client;
    GetClientRect(&client);
    const bool bNeeded = list.right < client.right;
    if (bNeeded) {
        m_Bar.MoveWindow({list.right, list.top, client.right, list.bottom});
        SCROLLINFO info;
        info.nMax = nRows - 1;
        info.nPage = nSeen;
        info.nPos = m_nTop;
        m_Bar.SetScrollInfo(info);
    }
    m_Bar.ShowWindow(bNeeded ? SW_SHOWNA : SW_HIDE);
}

void CXTPPropertyGrid::ScrollTo(int nTop)
{
    const int nOld = std::exchange(m_nTop, nTop);
    UpdateScrollBar();
    // Compared after clamping, so a request beyond either end draws nothing anew. Callers may pass
    // any number.
    if (m_nTop != nOld) {
        PlaceWindows();
        Invalidate();
    }
}

void CXTPPropertyGrid::EnsureVisible(const CXTPPropertyGridItem* pItem)
{
    // The parents are opened first, because GetRows has no row for an item in a closed branch.
    for (CXTPPropertyGridItem* p = pItem->GetParentItem(); p; p = p->GetParentItem()) {
        if (!p->IsExpanded())
            p->Expand();
    }
    const std::vector<Row>& rows = GetRows();
    const auto row = std::find_if(rows.begin(), rows.end(), [pItem](const Row& r) { return r.pItem == pItem; });
    const RECT list = GetListRect();
    const int nRow = int(row - rows.begin());
    const int nSeen = std::max(1, (list.bottom - list.top) / ROW_HEIGHT);
    // Moves as little as possible: with 8 rows seen from 0 on, row 10 needs a top row of 3 and
    // becomes the last one seen.
    if (nRow < m_nTop)
        ScrollTo(nRow);
    else if (nRow >= m_nTop + nSeen)
        ScrollTo(nRow - nSeen + 1);
}

void CXTPPropertyGrid::PlaceWindows()
{
    if (m_pEditItem) {
        // When its item is scrolled out the field is hidden but not ended, so the typed text is
        // still there when the item returns.
        const RECT rect = m_pEditItem->GetValueRect();
        m_Edit.MoveWindow(rect);
        m_Edit.ShowWindow(rect.right > rect.left ? SW_SHOWNA : SW_HIDE);
    }
    if (m_pSelected) {   // windows of its own are made at its place
        const ItemCall call(*this);
        m_pSelected->OnDeselect();
        // OnDeselect may have led to ResetContent, which clears the selection.
        if (m_pSelected)
            m_pSelected->OnSelect();
    }
}

// Selection and editing

void CXTPPropertyGrid::SelectItem(CXTPPropertyGridItem* pItem)
{
    if (pItem == m_pSelected)
        return;
    const ItemCall call(*this);
    // The old value is settled while its item is still selected. Its owner may react by replacing
    // the items, hence the test that follows.
    EndEdit(true);
    if (pItem && pItem->GetGrid() != this)
        return;   // the edit's notice has replaced the items
    if (CXTPPropertyGridItem* pOld = std::exchange(m_pSelected, nullptr))
        pOld->OnDeselect();
    m_pSelected = pItem;
    if (pItem) {
        EnsureVisible(pItem);
        pItem->OnSelect();
    }
    Invalidate();
    // Told last, when the grid is in order again, since the owner may change the content in its
    // answer.
    Tell(GRID_SELECTION_CHANGED, pItem);
}

void CXTPPropertyGrid::BeginEdit(const char* szTyped)
{
    CXTPPropertyGridItem* pItem = m_pSelected;
    // An item that is being edited already is left alone, so a second call does not reset what was
    // typed.
    if (!pItem || m_pEditItem == pItem || pItem->IsReadOnly())
        return;
    EnsureVisible(pItem);
    if (!(pItem->GetFlags() & ITEM_HAS_EDIT)) {
        if (pItem->GetFlags() & ITEM_HAS_COMBO_BUTTON)
            ShowChoices(pItem);
        return;
    }
    m_pEditItem = pItem;
    s_pEditing = this;
    // EndEdit writes nothing unless this is set, so opening a field and leaving it has no effect.
    // A first letter typed on the row counts as a change.
    m_bTyped = szTyped;
    // Setting the text raises EN_CHANGE, which OnEditChange must not take for typing.
    m_bOpening = true;
    m_Edit.LimitText(pItem->GetTextLimit());
    m_Edit.SetWindowText(szTyped ? szTyped : pItem->GetValue().c_str());
    m_Edit.EmptyUndoBuffer();   // an equal text would keep what was typed into another value
    m_bOpening = false;
    m_Edit.MoveWindow(pItem->GetValueRect());
    m_Edit.ShowWindow(SW_SHOW);
    m_Edit.SetFocus();
    if (szTyped) {
        // The letter has replaced the old value, so typing goes on behind it, and the owner is
        // told here because the notice was held back above. Otherwise the whole value is selected
        // for the next key to replace.
        const int nEnd = int(strlen(szTyped));
        m_Edit.SetSel(nEnd, nEnd);
        Tell(GRID_EDIT_CHANGED, pItem);
    } else {
        m_Edit.SetSel(0, -1);
    }
}

void CXTPPropertyGrid::EndEdit(bool bCommit)
{
    // A choice marked in the open list counts before the field is dealt with.
    if (bCommit && m_pChoices)
        m_pChoices->Choose();
    // Cleared first: moving the focus below raises EN_KILLFOCUS, which calls EndEdit(true) again.
    // That call must find no item, or Escape would store the text after all.
    CXTPPropertyGridItem* pItem = std::exchange(m_pEditItem, nullptr);
    if (!pItem)
        return;
    const ItemCall call(*this);
    HideRefusal();
    const CString strText = m_Edit.GetWindowText();
    if (::GetFocus() == m_Edit.m_hWnd)
        SetFocus();
    m_Edit.ShowWindow(SW_HIDE);
    // An equal text is reported as confirmed, a valid one goes to the item, and for another one
    // the item keeps its value while the user is told why.
    if (bCommit && m_bTyped) {
        if (strText == pItem->GetValue())
            Tell(GRID_VALUE_CONFIRMED, pItem);
        else if (pItem->IsValue(strText.c_str()))
            pItem->OnValueChanged(strText.c_str());
        else
            ShowRefusal(m_hWnd, pItem->GetValueRect(), '"' + strText + "\" is not a valid value here. The old one is kept.");
    }
    Invalidate();
}

void CXTPPropertyGrid::CommitEdit()
{
    // Cleared before the edit is ended, so a nested call finds nothing to commit.
    if (CXTPPropertyGrid* pGrid = std::exchange(s_pEditing, nullptr))
        pGrid->EndEdit(true);
}

void CXTPPropertyGrid::OnEditChange()
{
    if (m_bOpening || !m_pEditItem)
        return;
    m_bTyped = true;
    Tell(GRID_EDIT_CHANGED, m_pEditItem);
}

void CXTPPropertyGrid::OnEditKillFocus() { EndEdit(true); }

void CXTPPropertyGrid::ShowChoices(CXTPPropertyGridItem* pItem)
{
    constexpr int nMaxRows = 12;
    EndEdit(true);
    const RECT value = pItem->GetValueRect();
    // Tested after EndEdit, whose notices may have replaced the items or changed their choices. An
    // item out of view has no place to open at.
    if (pItem->GetGrid() != this || pItem->Constraints().empty() || value.right == value.left)
        return;
    m_pChoices = std::make_unique<CChoiceList>(pItem);
    const int nRows = std::min<int>(nMaxRows, int(pItem->Constraints().size()));
    CDC dc(this);
    dc.SetFont(ToolkitFont());
    int nWidth = GetListRect().right - value.left;
    for (const CString& strChoice : pItem->Constraints())   // the list may be wider than its column
        nWidth = std::max<int>(nWidth, dc.GetTextExtent(strChoice.c_str()).cx + ::GetSystemMetrics(SM_CXVSCROLL));
    // Up to 12 rows are seen at once, which makes the list at most 12 * 19 + 4 = 232 high.
    RECT place = {value.left, value.bottom, value.left + nWidth, value.bottom + nRows * ROW_HEIGHT + 4};
    ClientToScreen(&place);
    const RECT screen = GetScreenAround({place.left, place.top});
    // Where the screen ends at 1920 and the list would reach 1940, it moves 20 to the left.
    const LONG nOutside = std::max(0, place.right - screen.right);
    place.left -= nOutside;
    place.right -= nOutside;
    if (place.bottom > screen.bottom)   // no room below the item: above it
        place = {place.left, place.top - (place.bottom - place.top) - ROW_HEIGHT, place.right, place.top - ROW_HEIGHT};
    if (!m_pChoices->CreateEx(WS_EX_TOOLWINDOW, CLASS_LISTBOX, "", WS_POPUP | WS_BORDER | LBS_NOTIFY, place, this, CHOICES_ID))
        return;
    m_pChoices->SetFont(&ToolkitFont());
    // The present value is marked, so closing the list without another choice yields an equal text
    // and changes nothing.
    for (const CString& strChoice : pItem->Constraints()) {
        const int nRow = m_pChoices->AddString(strChoice.c_str());
        if (strChoice == pItem->GetValue())
            m_pChoices->SetCurSel(nRow);
    }
    m_pChoices->ShowWindow(SW_SHOW);
    m_pChoices->SetFocus();
    s_pEditing = this;
}

/// When its first press has opened the field, the whole value stays selected.
bool CXTPPropertyGrid::OnEditDoubleClick(const MSG& press)
{
    const ItemCall call(*this);
    int nStart, nEnd;
    // Read before the item is called, as OnDoubleClick may change the text or the selection.
    m_Edit.GetSel(nStart, nEnd);
    m_pEditItem->OnDoubleClick();
    // The item has ended the edit, so nothing is left for the field to do.
    if (!m_pEditItem)
        return true;
    if (nStart == nEnd)
        return false;
    ::DispatchMessage(&press);   // the field counts presses: a third one selects all, too
    m_Edit.SetSel(0, -1);
    return true;
}

bool CXTPPropertyGrid::PreTranslateMessage(MSG* pMsg)
{
    if (pMsg->hwnd == m_Edit.m_hWnd && pMsg->message == WM_LBUTTONDBLCLK && m_pEditItem)
        return OnEditDoubleClick(*pMsg);
    const bool bEnds = pMsg->message == WM_KEYDOWN && (pMsg->wParam == VK_RETURN || pMsg->wParam == VK_ESCAPE);
    if (bEnds && m_pChoices && pMsg->hwnd == m_pChoices->m_hWnd) {
        // Without a mark, Choose just gives the focus back to the grid.
        if (pMsg->wParam == VK_ESCAPE)
            m_pChoices->SetCurSel(-1);
        m_pChoices->Choose(true);
        return true;
    }
    if (pMsg->hwnd != m_Edit.m_hWnd || pMsg->message != WM_KEYDOWN)
        return CWnd::PreTranslateMessage(pMsg);
    switch (pMsg->wParam) {
    case VK_RETURN:
    case VK_TAB:
        // Tab ends the edit and leaves the focus in the grid.
        EndEdit(true);
        return true;
    case VK_ESCAPE:
        EndEdit(false);
        return true;
    case VK_UP:
    case VK_DOWN:
        EndEdit(true);
        MoveSelection(pMsg->wParam == VK_UP ? -1 : 1);
        SetFocus();   // the owner of a changed value may have moved it
        return true;
    default:
        return false;
    }
}

void CXTPPropertyGrid::MoveSelection(int nRows)
{
    const std::vector<Row>& rows = GetRows();
    if (rows.empty())
        return;
    const auto row = std::find_if(rows.begin(), rows.end(), [this](const Row& r) { return r.pItem == m_pSelected; });
    // Without a selection the count starts at -1, so Down selects row 0; Up is clamped to row 0,
    // too.
    const int nNow = row == rows.end() ? -1 : int(row - rows.begin());
    SelectItem(rows[std::clamp(nNow + nRows, 0, int(rows.size()) - 1)].pItem);
}

void CXTPPropertyGrid::OnKeyDown(UINT nKey, UINT, UINT)
{
    const RECT list = GetListRect();
    // A page is one row less than is seen: of 8 rows, one stays in view.
    const int nPage = std::max(1, (list.bottom - list.top) / ROW_HEIGHT - 1);
    switch (nKey) {
    case VK_UP:
        return MoveSelection(-1);
    case VK_DOWN:
        return MoveSelection(1);
    case VK_PRIOR:
        return MoveSelection(-nPage);
    case VK_NEXT:
        return MoveSelection(nPage);
    case VK_RETURN:
        return BeginEdit();
    case VK_LEFT:
    case VK_RIGHT:
        if (m_pSelected && !m_pSelected->GetChildren().empty())
            m_pSelected->Expand(nKey == VK_RIGHT);
        return;
    default:
        Default();
    }
}

void CXTPPropertyGrid::OnChar(UINT nCharacter, UINT, UINT)
{
    // Control characters such as Return reach OnKeyDown as keys and must not start an edit as
    // text.
    if (nCharacter < ' ')
        return;
    BeginEdit(GetCharText(nCharacter).c_str());
    if (m_pChoices && ::GetFocus() == m_pChoices->m_hWnd)   // the letter finds its choice
        m_pChoices->SendMessage(WM_CHAR, nCharacter);
}

void CXTPPropertyGrid::OnLButtonDown(UINT, POINT point)
{
    constexpr int nDividerGrip = 3;
    // Begins before SetFocus, which takes the focus from the field or the list and so may commit a
    // value.
    const ItemCall call(*this);
    SetFocus();
    if (m_pChoices && m_pChoices->TakeClosingPress(point))
        return;
    if (m_bToolBar && point.y < TOOLBAR_HEIGHT) {
        // The left button shows categories, the right one the sorted list. Pressing the one that
        // is already active does nothing.
        const bool bSorted = point.x >= TOOLBAR_HEIGHT;
        if (point.x < 2 * TOOLBAR_HEIGHT && bSorted != m_bSorted) {
            m_bSorted = bSorted;
            Changed();
            Tell(GRID_SORT_CHANGED, m_pSelected);
        }
        return;
    }
    CXTPPropertyGridItem* pItem = HitTest(point);
    if (!pItem)
        return;
    // With the divider at 100, x from 97 to 103 takes hold of it. OnSetCursor uses the same
    // distance.
    if (!pItem->IsCategory() && abs(point.x - GetDividerPos()) <= nDividerGrip) {
        m_bDividing = true;
        SetCapture();
        return;
    }
    SelectItem(pItem);
    // A notice may have removed the item. It can still be asked because the ItemCall above keeps
    // it.
    if (pItem->GetGrid() != this)
        return;
    const std::vector<Row>& rows = GetRows();
    const auto row = std::find_if(rows.begin(), rows.end(), [pItem](const Row& r) { return r.pItem == pItem; });
    const int nSign = row == rows.end() ? 0 : row->nLevel * INDENT;
    const RECT button = GetButtonRect(pItem);
    // The sign comes first, then the button, then the value; a press on the caption just selects.
    // At level 1 the sign covers x from 14 to 27.
    if (!pItem->GetChildren().empty() && point.x >= nSign && point.x < nSign + INDENT)
        pItem->Expand(!pItem->IsExpanded());
    else if (button.right > button.left && point.x >= button.left)
        pItem->OnInplaceButtonDown();
    else if (point.x > GetDividerPos())
        BeginEdit();
}

void CXTPPropertyGrid::OnLButtonDblClk(UINT nFlags, POINT point)
{
    if (m_pSelected && IsInside(GetOpenerRect(m_pSelected), point))
        return OnLButtonDown(nFlags, point);   // each press counts there
    const ItemCall call(*this);
    CXTPPropertyGridItem* pItem = HitTest(point);
    if (!pItem)
        return;
    SelectItem(pItem);
    if (pItem->IsCategory() || point.x <= GetDividerPos())
        pItem->Expand(!pItem->IsExpanded());
    else if (!pItem->IsReadOnly())
        pItem->OnDoubleClick();
}

/// While the mouse rests on a text that its column cuts, a tip shows it whole.
static void ShowWhole(const CXTPPropertyGrid& grid, const CString& strText, const RECT& column)
{
    CDC dc(grid.m_hWnd);
    dc.SetFont(ToolkitFont());
    QWidget* pWidget = ::GetWidget(grid.m_hWnd);
    const QRect place(column.left, column.top, column.right - column.left, column.bottom - column.top);
    // The tip is bound to this rectangle, so Qt takes it away when the mouse leaves the column.
    if (dc.GetTextExtent(strText.c_str()).cx > place.width())
        QToolTip::showText(pWidget->mapToGlobal(place.bottomLeft()), ToQt(strText), pWidget, place);
    else
        QToolTip::hideText();
}

void CXTPPropertyGrid::OnMouseMove(UINT, POINT point)
{
    if (!m_bDividing) {
        const CXTPPropertyGridItem* pItem = HitTest(point);
        if (!pItem || pItem->IsCategory())
            QToolTip::hideText();
        else if (point.x > GetDividerPos())
            ShowWhole(*this, pItem->GetValue(), pItem->GetValueRect());
        else
            ShowWhole(*this, pItem->GetCaption(), {2 * INDENT, GetItemRect(pItem).top, GetDividerPos(), GetItemRect(pItem).bottom});
        return;
    }
    // An x of 60 in a list 200 wide gives 0.3. GetDividerPos applies the limits in pixels, and the
    // lower bound of 1 avoids a division by zero.
    m_fDivider = std::clamp(double(point.x) / std::max<int>(1, GetListRect().right), 0.0, 1.0);
    PlaceWindows();
    Invalidate();
}

void CXTPPropertyGrid::OnLButtonUp(UINT, POINT)
{
    // The flag is not cleared here. Giving up the capture sends WM_CAPTURECHANGED, which also
    // arrives when another window takes the mouse.
    if (m_bDividing)
        ::ReleaseCapture();
}

bool CXTPPropertyGrid::OnSetCursor(CWnd* pWnd)
{
    POINT point;
    ::GetCursorPos(&point);
    ScreenToClient(&point);
    const CXTPPropertyGridItem* pItem = HitTest(point);
    if (pWnd != this || !pItem || pItem->IsCategory() || abs(point.x - GetDividerPos()) > 3)
        return CWnd::OnSetCursor(pWnd);
    ::SetCursor(IDC_SIZEWE);
    return true;
}

bool CXTPPropertyGrid::OnMouseWheel(UINT, int nDelta, POINT)
{
    // One notch of 120 moves three rows, and a positive turn goes up.
    ScrollTo(m_nTop - nDelta * 3 / 120);
    return true;
}

void CXTPPropertyGrid::OnVScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    if (pBar != &m_Bar)
        return CWnd::OnVScroll(nCode, nPosition, pBar);
    const int nPage = m_Bar.GetScrollInfo().nPage;
    // In the order of SB_LINEUP, SB_LINEDOWN, SB_PAGEUP and SB_PAGEDOWN, whose values are 0 to 3.
    const int steps[] = {-1, 1, -nPage, nPage};
    if (nCode <= SB_PAGEDOWN)
        ScrollTo(m_nTop + steps[nCode]);
    else if (nCode == SB_THUMBTRACK || nCode == SB_THUMBPOSITION)
        ScrollTo(nPosition);
}

void CXTPPropertyGrid::OnSize(UINT, int, int)
{
    UpdateScrollBar();
    PlaceWindows();
}

void CXTPPropertyGrid::OnSetFocus(CWnd*) { Invalidate(); }

void CXTPPropertyGrid::OnKillFocus(CWnd*) { Invalidate(); }

LRESULT CXTPPropertyGrid::OnGetFont(WPARAM, LPARAM) { return reinterpret_cast<LRESULT>(&ToolkitFont()); }

// Without these a dialog would use arrows and Return for itself. Tab is not asked for, so it still
// leaves the grid.
LRESULT CXTPPropertyGrid::OnGetDlgCode(WPARAM, LPARAM) { return DLGC_WANTARROWS | DLGC_WANTRETURN | DLGC_WANTCHARS; }

// Drawing

/// A plus or minus in a box.
static void DrawSign(CDC& dc, int x, int y, bool bExpanded)
{
    constexpr int nSize = 9;
    const COLORREF nColor = RGB(80, 80, 80);
    dc.FillSolidRect({x, y, x + nSize, y + nSize}, RGB(255, 255, 255));
    dc.FrameRect({x, y, x + nSize, y + nSize}, nColor);
    dc.FillSolidRect({x + 2, y + nSize / 2, x + nSize - 2, y + nSize / 2 + 1}, nColor);
    // The upright stroke turns the minus into a plus. The odd size of 9 gives both strokes a
    // middle pixel.
    if (!bExpanded)
        dc.FillSolidRect({x + nSize / 2, y + 2, x + nSize / 2 + 1, y + nSize - 2}, nColor);
}

void CXTPPropertyGrid::DrawRow(CDC& dc, int nRow)
{
    constexpr UINT nFormat = DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX;
    const auto [pItem, nLevel] = GetRows()[nRow];
    const RECT rect = GetRowRect(nRow);
    // The field is a window of its own, but the row looks active while the focus is in it.
    const bool bFocus = ::GetFocus() == m_hWnd || ::GetFocus() == m_Edit.m_hWnd;
    const bool bSelected = pItem == m_pSelected;
    const int nText = (nLevel + 1) * INDENT + 2;

    if (pItem->IsCategory()) {
        dc.FillSolidRect(rect, m_Colors[LINES]);
        dc.SetFont(CFont("", ToolkitFont().m_nPixels, true));
        dc.SetTextColor(m_Colors[CATEGORY_TEXT]);
        dc.DrawText(pItem->GetCaption().c_str(), {nText, rect.top, rect.right, rect.bottom - 1}, nFormat);
        if (bSelected && bFocus)
            dc.DrawFocusRect({INDENT, rect.top + 1, rect.right - 1, rect.bottom - 1});
    } else {
        const int nDivider = GetDividerPos();
        dc.FillSolidRect({rect.left, rect.top, INDENT, rect.bottom}, m_Colors[LINES]);
        dc.FillSolidRect({INDENT, rect.top, rect.right, rect.bottom}, m_Colors[VIEW_BACK]);
        const RECT caption = {INDENT, rect.top, nDivider, rect.bottom - 1};
        if (bSelected)
            dc.FillSolidRect(caption, ::GetSysColor(bFocus ? COLOR_HIGHLIGHT : COLOR_BTNSHADOW));
        dc.SetFont(ToolkitFont());
        const COLORREF nTextColor = pItem->IsReadOnly() ? ::GetSysColor(COLOR_GRAYTEXT) : m_Colors[VIEW_TEXT];
        dc.SetTextColor(bSelected ? ::GetSysColor(COLOR_HIGHLIGHTTEXT) : nTextColor);
        dc.DrawText(pItem->GetCaption().c_str(), {nText, caption.top, caption.right - 2, caption.bottom}, nFormat);
        // The field covers the value of the item being edited. DrawValue returns the room that it
        // leaves for the text.
        if (pItem != m_pEditItem) {
            const RECT value = pItem->DrawValue(dc, pItem->GetValueRect());
            dc.SetTextColor(nTextColor);
            dc.DrawText(pItem->GetValue().c_str(), {value.left + 3, value.top, value.right - 1, value.bottom}, nFormat);
        }
        // The lines come after the fills and texts, which would otherwise paint over them.
        dc.FillSolidRect({nDivider, rect.top, nDivider + 1, rect.bottom}, m_Colors[LINES]);
        dc.FillSolidRect({INDENT, rect.bottom - 1, rect.right, rect.bottom}, m_Colors[LINES]);
        if (const RECT button = GetButtonRect(pItem); button.right > button.left) {
            dc.DrawButtonFrame(button, false);
            const int x = (button.left + button.right) / 2;
            const int y = (button.top + button.bottom) / 2;
            if (pItem->GetFlags() & ITEM_HAS_COMBO_BUTTON) {
                // Four lines of 7, 5, 3 and 1 pixels form a triangle that points down.
                for (int i = 0; i < 4; ++i)
                    dc.FillSolidRect({x - 3 + i, y - 2 + i, x + 4 - i, y - 1 + i}, 0);
            } else {
                for (int i = -1; i <= 1; ++i)
                    dc.FillSolidRect({x + 3 * i, y + 2, x + 3 * i + 1, y + 3}, 0);
            }
        }
    }
    if (!pItem->GetChildren().empty())
        DrawSign(dc, nLevel * INDENT + 2, (rect.top + rect.bottom) / 2 - 5, pItem->IsExpanded());
}

void CXTPPropertyGrid::DrawHelp(CDC& dc)
{
    RECT rect;
    GetClientRect(&rect);
    rect.top = std::max<int>(0, rect.bottom - HELP_HEIGHT);
    dc.FillSolidRect(rect, m_Colors[HELP_BACK]);
    dc.FillSolidRect({0, rect.top, rect.right, rect.top + 1}, ::GetSysColor(COLOR_BTNSHADOW));
    if (!m_pSelected)
        return;
    dc.SetTextColor(m_Colors[HELP_TEXT]);
    dc.SetFont(CFont("", ToolkitFont().m_nPixels, true));
    dc.DrawText(m_pSelected->GetCaption().c_str(), {4, rect.top + 3, rect.right - 4, rect.top + 3 + ROW_HEIGHT},
                DT_SINGLELINE | DT_NOPREFIX);
    dc.SetFont(ToolkitFont());
    dc.DrawText(m_pSelected->GetDescription().c_str(), {4, rect.top + 3 + ROW_HEIGHT, rect.right - 4, rect.bottom},
                DT_WORDBREAK | DT_NOPREFIX);
}

void CXTPPropertyGrid::DrawToolBar(CDC& dc)
{
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect({0, 0, client.right, TOOLBAR_HEIGHT}, ::GetSysColor(COLOR_BTNFACE));
    dc.SetFont(ToolkitFont());
    dc.SetTextColor(::GetSysColor(COLOR_BTNTEXT));
    const char* const texts[] = {"+", "AZ"};
    for (int i = 0; i < 2; ++i) {
        // The same squares that OnLButtonDown tests, drawn one pixel smaller on each side.
        const RECT button = {i * TOOLBAR_HEIGHT + 1, 1, (i + 1) * TOOLBAR_HEIGHT - 1, TOOLBAR_HEIGHT - 1};
        dc.DrawButtonFrame(button, true, m_bSorted == (i == 1));
        dc.DrawText(texts[i], button, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
}

void CXTPPropertyGrid::OnPaint()
{
    CPaintDC dc(this);
    dc.SetBkMode(TRANSPARENT);
    const RECT list = GetListRect();
    dc.FillSolidRect(list, m_Colors[VIEW_BACK]);
    // Stops at the first row that begins below the list. The last one drawn may reach past its
    // end, so the help area is painted afterwards and covers the rest.
    for (int i = m_nTop; i < int(GetRows().size()) && GetRowRect(i).top < list.bottom; ++i)
        DrawRow(dc, i);
    if (m_bHelp)
        DrawHelp(dc);
    if (m_bToolBar)
        DrawToolBar(dc);
}
