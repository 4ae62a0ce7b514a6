/*
 * Holds a tree of items and shows the unfolded ones as the rows of a scrolling control. A handle
 * is the address of its item, and m_Items knows which addresses are in the tree, so handles from
 * outside are looked up there before use. Changes to the structure mark the row list old, and Rows
 * rebuilds it when next asked. A notice to the owner may delete items or the whole control, so
 * code that goes on after one tests IsAlive and Has again. The functions at the end find the
 * control behind a window handle and do nothing without one.
 */
#include "rowcontrol.h"

#include <algorithm>
#include <unordered_set>

// Owned by the children of its parent. They hold pointers, so an item keeps its address, and with
// it its handle, when siblings come, go or are sorted.
struct TreeItem
{
    CString strText;
    int nImage = 0, nSelectedImage = 0;
    LPARAM nData = 0;
    // TVIS flags, with the number of the state image in bits 12 to 15
    UINT nState = 0;
    mutable int nWidth = 0;        // of the label; 0: to be measured
    TreeItem* pParent = nullptr;   // of a top item: the invisible root
    size_t nPlace = 0;             // in its children, unless some before it came or went since
    std::vector<std::unique_ptr<TreeItem>> children;
};

namespace {

constexpr int INDENT = 19;
constexpr int STATE_WIDTH = 18;
constexpr int TEXT_MARGIN = 2;

class TreeControl : public RowControl
{
public:
    // The root is neither a row nor in m_Items; it gives the top items a parent and a list to live
    // in.
    explicit TreeControl(Window& window) : RowControl(window) { m_Root.nState = TVIS_EXPANDED; }

    using RowControl::Changed;

    // Looks the address up without following it, so it can be asked about items already deleted.
    bool Has(const TreeItem* pItem) const { return pItem && m_Items.contains(pItem); }
    // Null and TVI_ROOT both mean the root here; an unknown handle gives null.
    TreeItem* Resolve(HTREEITEM hItem) { return !hItem || hItem == TVI_ROOT ? &m_Root : Has(hItem) ? hItem : nullptr; }
    int GetCount() const { return int(m_Items.size()); }

    TreeItem* Insert(std::unique_ptr<TreeItem> pItem, TreeItem& parent, HTREEITEM hAfter)
    {
        auto& siblings = parent.children;
        auto at = siblings.end();
        if (hAfter == TVI_FIRST) {
            at = siblings.begin();
        } else if (hAfter == TVI_SORT) {
            // Goes before the first greater text, so equal texts keep the order in which they
            // came. This presumes that the siblings are already sorted.
            at = std::find_if(siblings.begin(), siblings.end(),
                              [&](const auto& p) { return _stricmp(p->strText.c_str(), pItem->strText.c_str()) > 0; });
        } else if (hAfter != TVI_LAST) {
            // An unknown hAfter leaves the iterator at the end; a known one is stepped over, as
            // true adds 1.
            at = std::find_if(siblings.begin(), siblings.end(), [=](const auto& p) { return p.get() == hAfter; });
            at += at != siblings.end();
        }
        TreeItem* pAdded = pItem.get();
        pAdded->pParent = &parent;
        // GetParts gives no room for a box to an item whose state image is 0, so the unchecked
        // state has to be set as well.
        if (m_Window.nStyle & TVS_CHECKBOXES)
            pAdded->nState |= ToCheckState(false);
        m_Items.insert(pAdded);
        siblings.insert(at, std::move(pItem));
        RowsChanged();
        return pAdded;
    }

    void Delete(TreeItem& item)
    {
        if (&item == &m_Root) {
            // Ended while the edited item still exists.
            EndEdit(true);
            // Cleared at once, so emptying the tree sends no selection notices.
            m_pCaret = m_pDrop = m_pAnchor = nullptr;
            // Looks at the list anew in each round, as the owner may change it while being told.
            while (!m_Root.children.empty() && IsAlive())
                Forget(*m_Root.children.back(), true);
            RowsChanged();
            return;
        }
        // the selection moves to a neighbour before its item goes
        if (IsInside(m_pCaret, item)) {
            // The next sibling, else the previous, else the parent; a lone top item leaves no
            // selection.
            TreeItem* pNext = Sibling(item, 1);
            pNext = pNext ? pNext : Sibling(item, -1);
            pNext = pNext ? pNext : item.pParent == &m_Root ? nullptr : item.pParent;
            TreeItem* pItem = &item;
            Select(pNext, TVC_UNKNOWN, false);
            // The owner was asked and told, and may have deleted the item itself.
            if (!IsAlive() || !Has(pItem))
                return;
            // The owner refused the move, but the caret cannot stay on an item that goes.
            if (IsInside(m_pCaret, item))
                m_pCaret = nullptr;
        }
        if (IsInside(m_pEdited, item))
            EndEdit(true);
        Forget(item, true);
        RowsChanged();
    }

    // Places are renumbered on demand: if the item is not at its noted place, all siblings get
    // theirs anew. A walk along the siblings thus needs one pass and no search at each step. Not
    // for the root, which has no parent.
    static TreeItem* Sibling(const TreeItem& item, int nStep)
    {
        const auto& siblings = item.pParent->children;
        if (item.nPlace >= siblings.size() || siblings[item.nPlace].get() != &item)
            for (size_t i = 0; i < siblings.size(); ++i)
                siblings[i]->nPlace = i;
        const size_t nSibling = item.nPlace + size_t(nStep);   // far beyond the end before the first
        return nSibling < siblings.size() ? siblings[nSibling].get() : nullptr;
    }

    /// Rows that are not folded away, from top to bottom.
    const std::vector<TreeItem*>& Rows() const
    {
        // The caller gets a reference to the one list, whose contents are replaced by the first
        // call after a change. What must outlive a notice has to be copied.
        if (m_bRowsOld) {
            m_Rows.clear();
            AddRows(m_Root);
            m_bRowsOld = false;
        }
        return m_Rows;
    }
    // Searches all rows; -1 for null and for items folded away.
    int RowOf(const TreeItem* pItem) const
    {
        const auto it = std::find(Rows().begin(), Rows().end(), pItem);
        return it == Rows().end() ? -1 : int(it - Rows().begin());
    }
    // Needed when rows come, go or change their order; Changed alone is enough where just widths
    // or looks differ.
    void RowsChanged()
    {
        m_bRowsOld = true;
        Changed();
    }

    bool IsMulti() const { return m_Window.nStyle & TVS_MULTISELECT; }

    /// Moves the selection; asks and tells unless it is silent. false: refused.
    bool Select(TreeItem* pItem, UINT nHow, bool bSilent, UINT nFlags = 0)
    {
        TreeItem* pOld = Has(m_pCaret) ? m_pCaret : nullptr;
        // Worked out before asking, so that a choice which changes nothing sends no notices.
        const std::vector<TreeItem*> selected = SelectedAfter(pItem, nFlags);
        if (pItem == pOld && selected == Selected())
            return true;
        NMTREEVIEW notice = {{}, nHow, Describe(pOld), Describe(pItem), {}};
        // A nonzero answer refuses. The new item may also have been deleted by the owner
        // meanwhile.
        if (!bSilent && (NotifyRecord(TVN_SELCHANGING, notice) || !IsAlive() || (pItem && !Has(pItem))))
            return false;
        // Collected again, since the owner may have changed states during the notice.
        for (TreeItem* p : Selected())
            p->nState &= ~TVIS_SELECTED;
        for (TreeItem* p : selected) {
            if (Has(p))
                p->nState |= TVIS_SELECTED;
        }
        m_pCaret = pItem;
        // Shift extends from a fixed end, so the anchor stays for the next Shift click.
        if (!(nFlags & MK_SHIFT))
            m_pAnchor = pItem;
        Invalidate();
        if (!bSilent) {
            // Described anew, as the states have changed and the old item may no longer exist.
            notice.itemOld = Describe(Has(pOld) ? pOld : nullptr);
            notice.itemNew = Describe(pItem);
            NotifyRecord(TVN_SELCHANGED, notice);
        }
        return true;
    }

    std::vector<TreeItem*> Selected() const
    {
        std::vector<TreeItem*> items;
        for (const TreeItem* p : m_Items) {
            if (p->nState & TVIS_SELECTED)
                items.push_back(const_cast<TreeItem*>(p));
        }
        // Sorted by address, as in SelectedAfter, so that Select can compare the two lists; the
        // order says nothing about rows.
        std::sort(items.begin(), items.end());
        return items;
    }

    bool Expand(TreeItem& item, UINT nAction, bool bSilent)
    {
        const bool bOpen = item.nState & TVIS_EXPANDED;
        // Any action other than toggle and expand folds.
        const bool bNew = nAction == TVE_TOGGLE ? !bOpen : nAction == TVE_EXPAND;
        // false means that nothing changed, as for an item without children.
        if (bNew == bOpen || &item == &m_Root || item.children.empty())
            return false;
        // An address for Has to test, as the item may be deleted during the notices below.
        TreeItem* pItem = &item;
        NMTREEVIEW notice = {{}, UINT(bNew ? TVE_EXPAND : TVE_COLLAPSE), {}, Describe(pItem), {}};
        if (!bSilent && (NotifyRecord(TVN_ITEMEXPANDING, notice) || !IsAlive() || !Has(pItem)))
            return false;
        pItem->nState ^= TVIS_EXPANDED;
        // what is folded away cannot stay selected
        if (!bNew && m_pCaret != pItem && IsInside(m_pCaret, *pItem))
            Select(pItem, TVC_UNKNOWN, bSilent);
        // Comes before the last notice, so the owner already finds the new rows.
        RowsChanged();
        if (!bSilent && IsAlive() && Has(pItem))
            NotifyRecord(TVN_ITEMEXPANDED, notice);
        return true;
    }

    void Reveal(TreeItem& item)
    {
        // An item has a row only once all its ancestors are open. They open silently, so the owner
        // cannot refuse halfway.
        for (TreeItem* p = item.pParent; p != &m_Root; p = p->pParent)
            Expand(*p, TVE_EXPAND, true);
        EnsureVisible(RowOf(&item));
    }

    // The edges do not decrease from nButton to nEnd. A column that is absent shares its edge with
    // the next, so HitTest cannot hit it and PaintRow leaves it out.
    struct Parts
    {
        int nButton, nState, nIcon, nLabel, nEnd;   // left edges
    };
    Parts GetParts(const TreeItem& item) const
    {
        int nLevel = 0;
        for (const TreeItem* p = item.pParent; p != &m_Root; p = p->pParent)
            ++nLevel;
        const DWORD nStyle = m_Window.nStyle;
        // Top items get a button column only if lines or buttons are to start at the root.
        const bool bRootButtons = nStyle & TVS_LINESATROOT && nStyle & (TVS_HASBUTTONS | TVS_HASLINES);
        Parts parts;
        // Unscrolled, a top item with such a column has its button at 2 and the next edge at 21;
        // without it they are -17 and 2, so the button falls outside.
        parts.nButton = (nLevel - !bRootButtons) * INDENT - GetLeft() + 2;
        parts.nState = parts.nButton + INDENT;
        // Bits 12 to 15 are the number of the state image; 0 means none and takes no room.
        parts.nIcon =
            parts.nState + (item.nState >> 12 & 15 && (m_StateImages.GetImageCount() || nStyle & TVS_CHECKBOXES) ? STATE_WIDTH : 0);
        // An image 16 wide takes 19, gap included.
        parts.nLabel = parts.nIcon + (m_Images.GetImageCount() ? m_Images.GetImageSize().cx + 3 : 0);
        parts.nEnd = parts.nLabel + LabelWidth(item);
        return parts;
    }
    int LabelWidth(const TreeItem& item) const
    {
        // The margins make the result at least 5, so even an empty text counts as measured
        // afterwards. Whoever changes the text or TVIS_BOLD must set nWidth back to 0.
        if (!item.nWidth) {
            CFont font = GetFont();
            font.m_bBold = item.nState & TVIS_BOLD;
            item.nWidth = QFontMetrics(ToQt(font)).horizontalAdvance(ToQt(item.strText)) + 2 * TEXT_MARGIN + 1;
        }
        return item.nWidth;
    }

    TreeItem* HitTest(POINT point, UINT* pFlags) const
    {
        const int nRow = RowAt(point.y);
        TreeItem* pItem = nRow < 0 ? nullptr : Rows()[size_t(nRow)];
        UINT nFlags = TVHT_NOWHERE;
        if (pItem) {
            const Parts parts = GetParts(*pItem);
            const bool bButton = m_Window.nStyle & TVS_HASBUTTONS && !pItem->children.empty();
            // Tested from left to right, so the first edge beyond the point decides. Where no
            // button is shown, its column counts as indent.
            nFlags = point.x < parts.nButton  ? TVHT_ONITEMINDENT
                     : point.x < parts.nState ? (bButton ? TVHT_ONITEMBUTTON : TVHT_ONITEMINDENT)
                     : point.x < parts.nIcon  ? TVHT_ONITEMSTATEICON
                     : point.x < parts.nLabel ? TVHT_ONITEMICON
                     : point.x < parts.nEnd   ? TVHT_ONITEMLABEL
                                              : TVHT_ONITEMRIGHT;
        }
        if (pFlags)
            *pFlags = nFlags;
        return pItem;
    }

    void SetText(TreeItem& item, const char* szText)
    {
        item.strText = szText;
        item.nWidth = 0;
        Changed();
    }

    HWND EditLabel(TreeItem& item)
    {
        // EditRect needs a row, so the item is unfolded and scrolled to first.
        Reveal(item);
        TreeItem* pItem = &item;
        NMTVDISPINFO notice = {{}, Describe(pItem)};
        if (NotifyRecord(TVN_BEGINLABELEDIT, notice) || !IsAlive() || !Has(pItem))
            return nullptr;
        EndEdit(true);   // of another one
        // FinishEdit takes and clears m_pEdited, so the former edit has to end before this is set;
        // EditRect then reads it.
        m_pEdited = pItem;
        return BeginEdit(EditRect(), pItem->strText);
    }

    static TVITEM Describe(const TreeItem* pItem)
    {
        // The text points into the item, so a description is good only until the text changes or
        // the item goes.
        return pItem ? TVITEM{const_cast<TreeItem*>(pItem), pItem->nState, pItem->strText.c_str(), pItem->nData}
                     : TVITEM{nullptr, 0, "", 0};
    }

    int RowCount() const override { return int(Rows().size()); }
    CString RowText(int nRow) const override { return Rows()[size_t(nRow)]->strText; }
    int CaretRow() const override { return RowOf(m_pCaret); }

    TreeItem m_Root;
    TreeItem* m_pCaret = nullptr;
    TreeItem* m_pDrop = nullptr;
    CImageList m_Images;
    CImageList m_StateImages;

protected:
    int ContentWidth() const override
    {
        int nWidth = 0;
        // GetParts gives places shifted by the scroll position; adding GetLeft takes the shift
        // out, so scrolling does not change the width.
        for (const TreeItem* p : Rows())
            nWidth = std::max(nWidth, GetParts(*p).nEnd + GetLeft());
        return nWidth;
    }

    void Paint(CDC& dc) override
    {
        const RECT rows = RowsRect();
        dc.IntersectClipRect(rows);
        for (int i = GetTop(); IsInView(i); ++i)
            PaintRow(dc, i);
        CustomDraw custom(GetHandle(), dc, rows);
        // The conditions are tested again for each row, as the owner's drawing may change or
        // destroy the tree.
        for (int i = GetTop(); custom.WantsItems() && IsAlive() && IsInView(i); ++i) {
            const TreeItem* pItem = Rows()[size_t(i)];
            const UINT nState = (pItem->nState & TVIS_SELECTED ? CDIS_SELECTED : 0) | (pItem == m_pCaret && HasFocus() ? CDIS_FOCUS : 0);
            custom.DrawItem(RowRect(i), intptr_t(pItem), nState, pItem->nData);
        }
    }

    void Press(POINT point, UINT nFlags) override
    {
        UINT nHit;
        TreeItem* pItem = HitTest(point, &nHit);
        m_bEditOnRelease = false;
        if (!pItem)
            return;
        // The button folds without choosing the item. The caret moves only if it would be folded
        // away.
        if (nHit == TVHT_ONITEMBUTTON) {
            Expand(*pItem, TVE_TOGGLE, false);
            return;
        }
        const bool bFullRow = m_Window.nStyle & TVS_FULLROWSELECT;
        if (!(nHit & TVHT_ONITEM) && !bFullRow)
            return;
        // A click on a label edits it only if the item was the caret before, so this is settled
        // before Select moves the caret.
        m_bEditOnRelease =
            pItem == m_pCaret && nHit == TVHT_ONITEMLABEL && m_Window.nStyle & TVS_EDITLABELS && !(nFlags & (MK_SHIFT | MK_CONTROL));
        if (nHit == TVHT_ONITEMSTATEICON && m_Window.nStyle & TVS_CHECKBOXES)
            return;   // the release switches it
        // Noted before Select, so that a click on the item already chosen does not unfold it alone
        // once more.
        const bool bWasSelected = pItem == m_pCaret;
        // several selected ones stay together for a drag; the release leaves one
        m_bChooseOnRelease = IsMulti() && pItem->nState & TVIS_SELECTED && !(nFlags & (MK_SHIFT | MK_CONTROL)) && Selected().size() > 1;
        if (!m_bChooseOnRelease)
            Select(pItem, TVC_BYMOUSE, false, nFlags);
        if (IsAlive() && Has(pItem) && m_Window.nStyle & TVS_SINGLEEXPAND && !bWasSelected && m_pCaret == pItem)
            ExpandAlone(*pItem);
    }

    void Release(POINT point) override
    {
        UINT nHit;
        TreeItem* pItem = HitTest(point, &nHit);
        // The press left several items selected in case of a drag. BeginDrag would have cleared
        // the flag, so there was none and the clicked item is selected alone.
        if (std::exchange(m_bChooseOnRelease, false) && pItem)
            Select(pItem, TVC_BYMOUSE, false);
        // Both the selection above and NM_CLICK run code of the owner, hence IsAlive before and
        // after. A nonzero answer skips the handling below.
        if (!IsAlive() || NotifyHeader(NM_CLICK) || !IsAlive())
            return;
        if (nHit == TVHT_ONITEMSTATEICON && m_Window.nStyle & TVS_CHECKBOXES && Has(pItem))
            ToggleCheck(*pItem);
        // The edit does not start here but in EditTimer, which tests caret and focus again.
        if (std::exchange(m_bEditOnRelease, false))
            StartEditTimer();
    }

    void DoubleClick(POINT point) override
    {
        UINT nHit;
        TreeItem* pItem = HitTest(point, &nHit);
        if (nHit == TVHT_ONITEMBUTTON) {
            // A hit on the button implies an item, so pItem is not null here.
            Expand(*pItem, TVE_TOGGLE, false);
            return;
        }
        if (!NotifyHeader(NM_DBLCLK) && IsAlive() && Has(pItem) && nHit & (TVHT_ONITEMICON | TVHT_ONITEMLABEL))
            Expand(*pItem, TVE_TOGGLE, false);
    }

    void BeginDrag(POINT point) override
    {
        // After a drag, the release must not cut the selection down to one item.
        m_bChooseOnRelease = false;
        NotifyDrag(TVN_BEGINDRAG, point);
    }

    void PressRight(POINT point, UINT) override
    {
        UINT nHit;
        TreeItem* pItem = HitTest(point, &nHit);
        // An item already selected is left alone, so a right click does not break up a selection
        // of several.
        if (IsMulti() && pItem && nHit & TVHT_ONITEM && !(pItem->nState & TVIS_SELECTED))
            Select(pItem, TVC_BYMOUSE, false);
    }

    bool ReleaseRight(POINT) override { return NotifyHeader(NM_RCLICK); }
    // Control is dropped, so a key moves the selection and does not toggle items.
    void MoveCaret(int nRow, UINT nFlags) override { Select(Rows()[size_t(nRow)], TVC_BYKEYBOARD, false, nFlags & MK_SHIFT); }
    LRESULT NotifyKey(UINT nKey) override
    {
        NMKEY notice = {{}, WORD(nKey), 0};
        return NotifyRecord(TVN_KEYDOWN, notice);
    }

    bool PressKey(UINT nKey) override
    {
        if (!Has(m_pCaret))
            return false;
        TreeItem& item = *m_pCaret;
        const bool bOpen = item.nState & TVIS_EXPANDED && !item.children.empty();
        switch (nKey) {
        case VK_LEFT:
            // An open item is folded first; the next press goes to its parent. The right key
            // mirrors this: it unfolds first and then goes to the first child.
            if (bOpen)
                Expand(item, TVE_COLLAPSE, false);
            else if (item.pParent != &m_Root)
                Select(item.pParent, TVC_BYKEYBOARD, false);
            break;
        case VK_RIGHT:
            if (bOpen)
                Select(item.children[0].get(), TVC_BYKEYBOARD, false);
            else
                Expand(item, TVE_EXPAND, false);
            break;
        case VK_ADD:
            Expand(item, TVE_EXPAND, false);
            break;
        case VK_SUBTRACT:
            Expand(item, TVE_COLLAPSE, false);
            break;
        case VK_SPACE:
            if (!(m_Window.nStyle & TVS_CHECKBOXES))
                return false;
            ToggleCheck(item);
            break;
        case VK_F2:
            if (!(m_Window.nStyle & TVS_EDITLABELS))
                return false;
            EditLabel(item);
            return true;
        default:
            return false;
        }
        // The caret may have moved, so its row is looked up anew; item may be gone by now.
        if (IsAlive())
            EnsureVisible(CaretRow());
        return true;
    }

    void FocusChanged(bool bFocus) override { NotifyHeader(bFocus ? NM_SETFOCUS : NM_KILLFOCUS); }

    RECT EditRect() const override
    {
        RECT rect = RowRect(RowOf(m_pEdited));
        const Parts parts = GetParts(*m_pEdited);
        rect.left = parts.nLabel;
        // Leaves room to type: a label 20 wide gets a field of 60, one 100 wide gets 130.
        rect.right = std::max(parts.nEnd + 30, parts.nLabel + 60);
        return rect;
    }
    void FinishEdit(const char* szText) override
    {
        // Taken out first, so that ending the edit again during the notice finds nothing to do.
        TreeItem* pItem = std::exchange(m_pEdited, nullptr);
        if (!Has(pItem))
            return;
        NMTVDISPINFO notice = {{}, Describe(pItem)};
        notice.item.pszText = szText;
        // A null text leaves the label as it was, though the owner is told all the same. Otherwise
        // a nonzero answer accepts the new text.
        if (NotifyRecord(TVN_ENDLABELEDIT, notice) && szText && IsAlive() && Has(pItem))
            SetText(*pItem, szText);
    }
    void EditTimer() override
    {
        if (Has(m_pCaret) && HasFocus())
            EditLabel(*m_pCaret);
    }

private:
    void AddRows(const TreeItem& parent) const
    {
        // An item comes before its children, and those of a folded one are left out, which gives
        // the order on the screen.
        for (const auto& pItem : parent.children) {
            m_Rows.push_back(pItem.get());
            if (pItem->nState & TVIS_EXPANDED)
                AddRows(*pItem);
        }
    }

    /// Is it the item, or below it?
    static bool IsInside(const TreeItem* p, const TreeItem& item)
    {
        // Climbs until it meets the item or runs out of parents; null is inside nothing.
        while (p && p != &item)
            p = p->pParent;
        return p;
    }

    // Takes the whole branch out of m_Items and out of the four pointers kept to single items,
    // without freeing it. From then on Has denies these items, though they still exist.
    void ForgetTree(TreeItem& item)
    {
        for (const auto& pChild : item.children)
            ForgetTree(*pChild);
        m_Items.erase(&item);
        for (TreeItem** pp : {&m_pCaret, &m_pDrop, &m_pAnchor, &m_pEdited}) {
            if (*pp == &item)
                *pp = nullptr;
        }
    }

    void TellDeleted(const TreeItem& item)
    {
        // Children are reported before their parent. Has no longer knows the handles in these
        // notices, but their text and data can still be read.
        for (size_t i = 0; i < item.children.size(); ++i)
            TellDeleted(*item.children[i]);
        NMTREEVIEW notice = {{}, 0, Describe(&item), {}, {}};
        NotifyRecord(TVN_DELETEITEM, notice);
    }

    void Forget(TreeItem& item, bool bTell)
    {
        // out of the tree first, so that a notice cannot meet it again
        auto& siblings = item.pParent->children;
        const auto it = std::find_if(siblings.begin(), siblings.end(), [&](const auto& p) { return p.get() == &item; });
        // This local owns the branch until the method returns, so TellDeleted still finds it
        // whole. After that, item refers to nothing.
        const std::unique_ptr<TreeItem> pItem = std::move(*it);
        siblings.erase(it);
        ForgetTree(*pItem);
        m_bRowsOld = true;
        if (bTell)
            TellDeleted(*pItem);
    }

    std::vector<TreeItem*> SelectedAfter(TreeItem* pItem, UINT nFlags) const
    {
        std::vector<TreeItem*> items;
        // No anchor, or one folded away, gives -1, and Shift then has no effect.
        const int nRow = RowOf(pItem), nAnchor = RowOf(m_pAnchor);
        if (IsMulti() && nFlags & MK_SHIFT && nRow >= 0 && nAnchor >= 0) {
            // Both ends belong to the selection: an anchor in row 2 and a click in row 5 give rows
            // 2 to 5, and so does the reverse.
            items.assign(Rows().begin() + std::min(nRow, nAnchor), Rows().begin() + std::max(nRow, nAnchor) + 1);
        } else if (IsMulti() && nFlags & MK_CONTROL && pItem) {
            items = Selected();
            // Control takes a selected item out and puts an unselected one in.
            if (std::erase(items, pItem) == 0)
                items.push_back(pItem);
        } else if (pItem) {
            items = {pItem};
        }
        std::sort(items.begin(), items.end());
        return items;
    }

    void ExpandAlone(TreeItem& item)
    {
        // A copy, since the owner may add or delete siblings during the notices; Has leaves out
        // those that are gone.
        const auto siblings = Siblings(item);
        for (TreeItem* p : siblings) {
            if (p != &item && IsAlive() && Has(p))
                Expand(*p, TVE_COLLAPSE, false);
        }
        if (IsAlive() && Has(&item))
            Expand(item, TVE_EXPAND, false);
    }
    static std::vector<TreeItem*> Siblings(const TreeItem& item)
    {
        std::vector<TreeItem*> items;
        for (const auto& p : item.pParent->children)
            items.push_back(p.get());
        return items;
    }

    void ToggleCheck(TreeItem& item)
    {
        const UINT nState = ToCheckState(!IsCheckState(item.nState));
        // Replaces the number of the state image and keeps the other flags.
        item.nState = (item.nState & ~TVIS_STATEIMAGEMASK) | nState;
        Invalidate();
    }

    void NotifyDrag(int nCode, POINT point)
    {
        // Over empty space, Describe gives a null handle, and no drag is reported.
        NMTREEVIEW notice = {{}, 0, {}, Describe(HitTest(point, nullptr)), point};
        if (notice.itemNew.hItem && !(m_Window.nStyle & TVS_DISABLEDRAGDROP))
            NotifyRecord(nCode, notice);
    }

    void PaintRow(CDC& dc, int nRow) const
    {
        const TreeItem& item = *Rows()[size_t(nRow)];
        const Parts parts = GetParts(item);
        const RECT row = RowRect(nRow);
        const int nMiddle = (row.top + row.bottom) / 2;
        if (m_Window.nStyle & TVS_HASLINES)
            PaintLines(dc, item, parts, row);
        // The last test leaves out top items without a button column, whose button would lie left
        // of the content.
        if (m_Window.nStyle & TVS_HASBUTTONS && !item.children.empty() && parts.nButton >= -GetLeft())
            PaintButton(dc, parts.nButton + INDENT / 2, nMiddle, item.nState & TVIS_EXPANDED);

        const UINT nState = item.nState >> 12 & 15;
        // State images given by the program take precedence over the boxes drawn here, in which
        // state 2 is the checked one.
        if (parts.nIcon > parts.nState && m_Window.nStyle & TVS_CHECKBOXES && !m_StateImages.GetImageCount())
            DrawCheck(dc, {parts.nState, row.top, parts.nIcon, row.bottom}, nState == 2);
        else if (parts.nIcon > parts.nState)
            m_StateImages.Draw(dc, int(nState), parts.nState, nMiddle - m_StateImages.GetImageSize().cy / 2);

        // Without the focus, the selection is hidden unless the style keeps it or a label is being
        // edited. The selected image follows the same rule.
        const bool bSelected = item.nState & TVIS_SELECTED && (HasFocus() || m_Window.nStyle & TVS_SHOWSELALWAYS || GetEdit());
        const bool bDrop = &item == m_pDrop || item.nState & TVIS_DROPHILITED;
        // While there is a drop target, the selection leaves the strong colour to it and turns
        // grey.
        const bool bStrong = bDrop || (bSelected && HasFocus() && !m_pDrop);
        if (parts.nLabel > parts.nIcon)
            m_Images.Draw(dc, bSelected ? item.nSelectedImage : item.nImage, parts.nIcon, nMiddle - m_Images.GetImageSize().cy / 2,
                          item.nState & TVIS_CUT ? UINT(ILD_SELECTED) : UINT(ILD_NORMAL));
        RECT label = {parts.nLabel, row.top, parts.nEnd, row.bottom};
        if (m_Window.nStyle & TVS_FULLROWSELECT)
            label.right = std::max(label.right, row.right);
        if (bStrong || bSelected)
            dc.FillSolidRect(label, bStrong ? GetSysColor(COLOR_HIGHLIGHT) : RGB(208, 208, 208));
        if (&item == m_pCaret && HasFocus())
            dc.DrawFocusRect(label);
        dc.SetTextColor(bStrong ? GetSysColor(COLOR_HIGHLIGHTTEXT) : TextColor());
        CFont font = GetFont();
        // LabelWidth measures with the same font, so both must treat boldness alike.
        font.m_bBold = item.nState & TVIS_BOLD;
        dc.SetFont(font);
        label.left += TEXT_MARGIN;
        dc.DrawText(item.strText.c_str(), label, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_NOCLIP);
    }

    void PaintLines(CDC& dc, const TreeItem& item, const Parts& parts, const RECT& row) const
    {
        const COLORREF nColor = RGB(176, 176, 176);
        const int nMiddle = (row.top + row.bottom) / 2;
        int x = parts.nButton + INDENT / 2;
        const bool bRootLines = m_Window.nStyle & TVS_LINESATROOT;
        if (item.pParent == &m_Root && !bRootLines)
            return;
        dc.FillSolidRect({x, nMiddle, parts.nState - 1, nMiddle + 1}, nColor);
        // The first top item has nothing above it, so its line starts in the middle; the line of a
        // last sibling ends there.
        const bool bFirst = item.pParent == &m_Root && !Sibling(item, -1);
        dc.FillSolidRect({x, bFirst ? nMiddle : row.top, x + 1, Sibling(item, 1) ? row.bottom : nMiddle}, nColor);
        for (const TreeItem* p = item.pParent; p != &m_Root; p = p->pParent) {
            x -= INDENT;
            // The line of an ancestor passes through this row only if it has a further sibling
            // below.
            if (Sibling(*p, 1) && (p->pParent != &m_Root || bRootLines))
                dc.FillSolidRect({x, row.top, x + 1, row.bottom}, nColor);
        }
    }

    static void PaintButton(CDC& dc, int x, int y, bool bOpen)
    {
        // A box of 9 pixels around x and y holding a stroke of 5 as the minus; a second stroke
        // makes it a plus.
        const RECT box = {x - 4, y - 4, x + 5, y + 5};
        dc.FillSolidRect(box, GetSysColor(COLOR_WINDOW));
        dc.FrameRect(box, GetSysColor(COLOR_BTNSHADOW));
        dc.FillSolidRect({x - 2, y, x + 3, y + 1}, RGB(0, 0, 0));
        if (!bOpen)
            dc.FillSolidRect({x, y - 2, x + 1, y + 3}, RGB(0, 0, 0));
    }

    // All items in the tree, without the root
    std::unordered_set<const TreeItem*> m_Items;
    // Up to date only while m_bRowsOld is false
    mutable std::vector<TreeItem*> m_Rows;
    mutable bool m_bRowsOld = true;
    // Fixed end of a Shift selection
    TreeItem* m_pAnchor = nullptr;
    TreeItem* m_pEdited = nullptr;
    bool m_bEditOnRelease = false;
    bool m_bChooseOnRelease = false;
};

TreeControl* FindTree(HWND hWnd) { return FindBehaviour<TreeControl>(hWnd); }

TreeItem* FindItem(HWND hTree, HTREEITEM hItem)
{
    // A result implies that the tree exists, which is why callers use FindTree unchecked
    // afterwards. The root is not found here, unlike in Resolve.
    const TreeControl* pTree = FindTree(hTree);
    return pTree && pTree->Has(hItem) ? hItem : nullptr;
}
}

void RegisterTree() { RegisterControlClass(CLASS_TREE, MakeBehaviour<TreeControl>); }

HTREEITEM InsertTreeItem(HWND hTree, const char* szText, int nImage, int nSelectedImage, HTREEITEM hParent, HTREEITEM hAfter, LPARAM nData)
{
    TreeControl* pTree = FindTree(hTree);
    TreeItem* pParent = pTree ? pTree->Resolve(hParent) : nullptr;
    if (!pParent)
        return nullptr;
    auto pItem = std::make_unique<TreeItem>();
    pItem->strText = szText;
    pItem->nImage = nImage;
    pItem->nSelectedImage = nSelectedImage;
    pItem->nData = nData;
    return pTree->Insert(std::move(pItem), *pParent, hAfter ? hAfter : TVI_LAST);
}

bool DeleteTreeItem(HWND hTree, HTREEITEM hItem)
{
    TreeControl* pTree = FindTree(hTree);
    // Only TVI_ROOT empties the tree; null deletes nothing, although Resolve takes it for the
    // root.
    TreeItem* pItem = !pTree ? nullptr : hItem == TVI_ROOT ? &pTree->m_Root : FindItem(hTree, hItem);
    if (pItem)
        pTree->Delete(*pItem);
    // Tells whether there was such an item. The pointer is not followed, as the item may be freed
    // by now.
    return pItem;
}

HTREEITEM GetTreeNextItem(HWND hTree, HTREEITEM hItem, UINT nRelation)
{
    TreeControl* pTree = FindTree(hTree);
    TreeItem* pItem = pTree ? pTree->Resolve(hItem) : nullptr;
    if (!pItem)
        return nullptr;
    // Null for rows outside the list, so the cases below may ask for one beyond either end.
    const auto rowAt = [&](int i) { return i >= 0 && i < pTree->RowCount() ? pTree->Rows()[size_t(i)] : nullptr; };
    const bool bRoot = pItem == &pTree->m_Root;
    switch (nRelation) {
    case TVGN_ROOT:
        return pTree->m_Root.children.empty() ? nullptr : pTree->m_Root.children[0].get();
    case TVGN_CHILD:
        return pItem->children.empty() ? nullptr : pItem->children[0].get();
    case TVGN_NEXT:
        return bRoot ? nullptr : TreeControl::Sibling(*pItem, 1);
    case TVGN_PREVIOUS:
        return bRoot ? nullptr : TreeControl::Sibling(*pItem, -1);
    case TVGN_PARENT:
        // The invisible root is kept from callers, so a top item has no parent for them.
        return bRoot || pItem->pParent == &pTree->m_Root ? nullptr : pItem->pParent;
    case TVGN_FIRSTVISIBLE:
        return rowAt(pTree->GetTop());
    case TVGN_NEXTVISIBLE:
        // A folded item has row -1, and one more would be row 0, a wrong neighbour; hence the
        // test.
        return bRoot || pTree->RowOf(pItem) < 0 ? nullptr : rowAt(pTree->RowOf(pItem) + 1);
    case TVGN_PREVIOUSVISIBLE:
        return bRoot ? nullptr : rowAt(pTree->RowOf(pItem) - 1);
    case TVGN_DROPHILITE:
        return pTree->m_pDrop;
    case TVGN_CARET:
        return pTree->m_pCaret;
    default:
        return nullptr;
    }
}

int GetTreeCount(HWND hTree)
{
    const TreeControl* pTree = FindTree(hTree);
    return pTree ? pTree->GetCount() : 0;
}

CString GetTreeItemText(HWND hTree, HTREEITEM hItem)
{
    const TreeItem* pItem = FindItem(hTree, hItem);
    return pItem ? pItem->strText : CString();
}

void SetTreeItemText(HWND hTree, HTREEITEM hItem, const char* szText)
{
    if (TreeItem* pItem = FindItem(hTree, hItem)) {
        FindTree(hTree)->SetText(*pItem, szText);
    }
}

void GetTreeItemImage(HWND hTree, HTREEITEM hItem, int* pImage, int* pSelectedImage)
{
    const TreeItem* pItem = FindItem(hTree, hItem);
    *pImage = pItem ? pItem->nImage : 0;
    *pSelectedImage = pItem ? pItem->nSelectedImage : 0;
}

void SetTreeItemImage(HWND hTree, HTREEITEM hItem, int nImage, int nSelectedImage)
{
    if (TreeItem* pItem = FindItem(hTree, hItem)) {
        pItem->nImage = nImage;
        pItem->nSelectedImage = nSelectedImage;
        // The images of a list share one size, so nothing moves and a repaint is enough.
        InvalidateRect(hTree, nullptr);
    }
}

LPARAM GetTreeItemData(HWND hTree, HTREEITEM hItem)
{
    const TreeItem* pItem = FindItem(hTree, hItem);
    return pItem ? pItem->nData : 0;
}

void SetTreeItemData(HWND hTree, HTREEITEM hItem, LPARAM nData)
{
    if (TreeItem* pItem = FindItem(hTree, hItem))
        pItem->nData = nData;
}

UINT GetTreeItemState(HWND hTree, HTREEITEM hItem, UINT nMask)
{
    const TreeItem* pItem = FindItem(hTree, hItem);
    return pItem ? pItem->nState & nMask : 0;
}

void SetTreeItemState(HWND hTree, HTREEITEM hItem, UINT nState, UINT nMask)
{
    TreeItem* pItem = FindItem(hTree, hItem);
    if (!pItem)
        return;
    const UINT nBefore = pItem->nState;
    pItem->nState = (nBefore & ~nMask) | (nState & nMask);
    // TVIS_BOLD may have changed, and with it the width of the label.
    pItem->nWidth = 0;
    // Folding in this way sends no notices and leaves the caret where it is, unlike Expand.
    if ((nBefore ^ pItem->nState) & TVIS_EXPANDED)
        FindTree(hTree)->RowsChanged();
    else
        FindTree(hTree)->Changed();
}

bool GetTreeCheck(HWND hTree, HTREEITEM hItem) { return IsCheckState(GetTreeItemState(hTree, hItem, TVIS_STATEIMAGEMASK)); }

void SetTreeCheck(HWND hTree, HTREEITEM hItem, bool bCheck) { SetTreeItemState(hTree, hItem, ToCheckState(bCheck), TVIS_STATEIMAGEMASK); }

bool SelectTreeItem(HWND hTree, HTREEITEM hItem)
{
    TreeControl* pTree = FindTree(hTree);
    TreeItem* pItem = FindItem(hTree, hItem);
    // Null is allowed and clears the selection; an unknown handle is refused.
    if (!pTree || (hItem && !pItem))
        return false;
    if (pItem)
        pTree->Reveal(*pItem);   // first: who is told may look only at what is unfolded
    return pTree->Select(pItem, TVC_UNKNOWN, false);
}

void SelectTreeItemSilent(HWND hTree, HTREEITEM hItem)
{
    TreeControl* pTree = FindTree(hTree);
    TreeItem* pItem = FindItem(hTree, hItem);
    if (!pTree || (hItem && !pItem))
        return;
    pTree->Select(pItem, TVC_UNKNOWN, true);
    if (pItem)
        pTree->Reveal(*pItem);
}

void SetTreeDropTarget(HWND hTree, HTREEITEM hItem)
{
    if (TreeControl* pTree = FindTree(hTree)) {
        // Null or an unknown handle takes the mark away.
        pTree->m_pDrop = FindItem(hTree, hItem);
        InvalidateRect(hTree, nullptr);
    }
}

bool ExpandTreeItem(HWND hTree, HTREEITEM hItem, UINT nAction)
{
    TreeItem* pItem = FindItem(hTree, hItem);
    return pItem && FindTree(hTree)->Expand(*pItem, nAction, true);
}

void EnsureTreeItemVisible(HWND hTree, HTREEITEM hItem)
{
    if (TreeItem* pItem = FindItem(hTree, hItem))
        FindTree(hTree)->Reveal(*pItem);
}

void SetTreeFirstVisible(HWND hTree, HTREEITEM hItem)
{
    if (TreeItem* pItem = FindItem(hTree, hItem)) {
        // Unfolding comes first, as a folded item has no row to put at the top.
        FindTree(hTree)->Reveal(*pItem);
        FindTree(hTree)->SetTop(FindTree(hTree)->RowOf(pItem));
    }
}

RECT GetTreeItemRect(HWND hTree, HTREEITEM hItem, bool bLabel)
{
    const TreeControl* pTree = FindTree(hTree);
    const TreeItem* pItem = FindItem(hTree, hItem);
    const int nRow = pItem ? pTree->RowOf(pItem) : -1;
    // Empty when the item is folded away or scrolled out of view. A row found implies that pTree
    // is not null.
    if (nRow < 0 || !pTree->IsInView(nRow))
        return {0, 0, 0, 0};
    RECT rect = pTree->RowRect(nRow);
    if (bLabel) {
        rect.left = pTree->GetParts(*pItem).nLabel;
        rect.right = pTree->GetParts(*pItem).nEnd;
    }
    return rect;
}

HTREEITEM HitTestTree(HWND hTree, POINT point, UINT* pFlags)
{
    const TreeControl* pTree = FindTree(hTree);
    return pTree ? pTree->HitTest(point, pFlags) : nullptr;
}

void SortTreeChildren(HWND hTree, HTREEITEM hParent, const std::function<int(LPARAM, LPARAM)>& compare)
{
    TreeControl* pTree = FindTree(hTree);
    TreeItem* pParent = pTree ? pTree->Resolve(hParent) : nullptr;
    if (!pParent)
        return;
    // Sorts one level, and whole branches move along. Equal items keep their order; without
    // compare, the texts are compared regardless of case. The noted places go wrong by this, and
    // Sibling renumbers them on its next use.
    std::stable_sort(pParent->children.begin(), pParent->children.end(), [&](const auto& a, const auto& b) {
        return (compare ? compare(a->nData, b->nData) : _stricmp(a->strText.c_str(), b->strText.c_str())) < 0;
    });
    pTree->RowsChanged();
}

void SetTreeImages(HWND hTree, const CImageList& images, bool bState)
{
    if (TreeControl* pTree = FindTree(hTree)) {
        (bState ? pTree->m_StateImages : pTree->m_Images) = images;
        // A repaint would not be enough, since the width of the images shifts the labels.
        pTree->Changed();
    }
}

HWND EditTreeLabel(HWND hTree, HTREEITEM hItem)
{
    TreeItem* pItem = FindItem(hTree, hItem);
    return pItem ? FindTree(hTree)->EditLabel(*pItem) : nullptr;
}
