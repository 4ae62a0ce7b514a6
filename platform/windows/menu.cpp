/*
 * Keeps menus as plain vectors of items with nested popups, which the CMenu methods search and
 * edit by ID or position. Qt comes in when TrackPopupMenu shows a menu: FillMenu builds a QMenu
 * from a copy, or puts a ColumnMenu into it if there are column breaks. Both report to one
 * Tracking, which tells the owner of the highlighted item and keeps the chosen ID. TrackPopupMenu
 * waits until the popup is hidden, then posts or returns that ID.
 */
#include "core.h"

#include <QActionGroup>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QStyle>
#include <QStyleOptionMenuItem>
#include <QWidgetAction>
#include <algorithm>

namespace {

constexpr UINT COLUMN_BREAKS = MF_MENUBREAK | MF_MENUBARBREAK;

// A row with neither ID nor text becomes a separator; popups are converted recursively. The -1
// means no image.
std::vector<CMenu::Item> MakeItems(const std::vector<MenuItem>& rows)
{
    std::vector<CMenu::Item> items;
    for (const MenuItem& row : rows) {
        CMenu::Item item = {UINT(row.bPopup               ? MF_POPUP
                                 : row.nID || *row.szText ? MF_STRING
                                                          : MF_SEPARATOR),
                            row.nID, row.szText, nullptr, -1};
        if (row.bPopup) {
            item.pPopup = std::make_shared<CMenu>();
            item.pPopup->m_Items = MakeItems(row.popup);
        }
        items.push_back(std::move(item));
    }
    return items;
}

/// The caption alone: without mnemonic and key text.
CString PlainText(const CString& strText)
{
    CString strPlain;
    // Without a tab, find() gives npos and substr() takes the whole text. "&Open\tCtrl+O" becomes
    // "Open".
    for (const char c : strText.substr(0, strText.find('\t'))) {
        if (c != '&')
            strPlain += c;
    }
    return strPlain;
}

/// What a shown menu tells of itself.
struct Tracking
{
    HWND hOwner = nullptr;
    // 0 as long as nothing is chosen, so an item with ID 0 counts as no choice.
    UINT nChosen = 0;

    void TellSelect(const CMenu& menu, const CMenu::Item& item, int nPos) const
    {
        // A popup is reported by its position, other items by their ID.
        const UINT nID = item.nFlags & MF_POPUP ? UINT(nPos) : item.nID;
        // The low word holds the ID or position, the high word the flags: ID 100 with flags 8
        // gives 0x00080064. The cast to DWORD keeps a set top bit from spreading into a wider
        // WPARAM.
        SendMessage(hOwner, WM_MENUSELECT, WPARAM(DWORD(MAKELONG(int(nID), int(item.nFlags)))), LPARAM(&menu));
    }
};

/// The rows of a menu with column breaks, which Qt's menus lack: the one entry of a popup.
class ColumnMenu : public QWidget
{
public:
    // Lays the items out from top to bottom, with a new column at each break. A column's width is
    // known only at its end, so Widen then stretches its rows to the widest.
    ColumnMenu(const CMenu& menu, Tracking& tracking) : m_Menu(menu), m_Tracking(tracking)
    {
        // Moves must arrive without a pressed button too, or the highlight wouldn't follow the
        // pointer.
        setMouseTracking(true);
        setFocusPolicy(Qt::StrongFocus);   // the popup's keys come here
        QPoint at;
        int nWidth = 0, nHeight = 0;
        size_t nFirst = 0;
        for (size_t i = 0; i < menu.m_Items.size(); ++i) {
            const CMenu::Item& item = menu.m_Items[i];
            // A break on the first item opens no column, as there is nothing to its left.
            if (i > 0 && item.nFlags & COLUMN_BREAKS) {
                Widen(nFirst, i, nWidth);
                nFirst = i;
                // After a column at 0 that is 80 wide, the next starts at 80, or at 83 with
                // MF_MENUBARBREAK; the 3 pixels make room for the line.
                at = {at.x() + nWidth + (item.nFlags & MF_MENUBARBREAK ? 3 : 0), 0};
                nWidth = 0;
            }
            // the empty row that only carries a break takes no room
            const bool bEmpty = item.strText.empty() && !(item.nFlags & MF_SEPARATOR);
            const QStyleOptionMenuItem option = MakeOption(i);
            const QSize text(fontMetrics().horizontalAdvance(option.text), fontMetrics().height());
            const QSize size = bEmpty ? QSize() : style()->sizeFromContents(QStyle::CT_MenuItem, &option, text, this);
            // Rows without room get a rectangle too, so that indexes in m_Rects and m_Items stay
            // the same.
            m_Rects.emplace_back(at, bEmpty ? QSize(0, 0) : size);
            nWidth = std::max(nWidth, size.width());
            at.ry() += std::max(0, size.height());
            nHeight = std::max(nHeight, at.y());
        }
        // No break follows the last column, so it is stretched here.
        Widen(nFirst, m_Rects.size(), nWidth);
        setFixedSize(at.x() + nWidth, nHeight);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        for (size_t i = 0; i < m_Rects.size(); ++i) {
            if (m_Rects[i].isEmpty())
                continue;
            QStyleOptionMenuItem option = MakeOption(i);
            option.rect = m_Rects[i];
            style()->drawControl(QStyle::CE_MenuItem, &option, &painter, this);
            // The line lies in the middle of the 3 pixel gap: for a column at 83 the gap is 80 to
            // 82 and the line is at 81. It runs the full height, not just that of the row.
            if (m_Menu.m_Items[i].nFlags & MF_MENUBARBREAK)
                painter.fillRect(option.rect.left() - 2, 0, 1, height(), ToColor(GetSysColor(COLOR_BTNSHADOW)));
        }
    }
    void showEvent(QShowEvent*) override { setFocus(); }
    void keyPressEvent(QKeyEvent* pEvent) override
    {
        switch (pEvent->key()) {
        case Qt::Key_Up:
            return SetHot(FindNext(-1, false));
        case Qt::Key_Down:
            return SetHot(FindNext(1, false));
        case Qt::Key_Left:
            return SetHot(FindNext(-1, true));
        case Qt::Key_Right:
            return SetHot(FindNext(1, true));
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return Choose(m_nHot);
        }
        // The base class ignores other keys, such as Escape, so they go on to the popup around
        // this widget.
        QWidget::keyPressEvent(pEvent);
    }
    void mouseMoveEvent(QMouseEvent* pEvent) override { SetHot(ItemAt(pEvent->pos())); }
    void leaveEvent(QEvent*) override
    {
        m_nHot = -1;
        update();
    }
    // Accepts the press so that it doesn't pass on to the popup; the choice is made on release.
    void mousePressEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent* pEvent) override { Choose(ItemAt(pEvent->pos())); }

private:
    void SetHot(int nHot)
    {
        // Without this test each mouse move within a row would repaint and tell the owner again.
        if (std::exchange(m_nHot, nHot) == nHot)
            return;
        update();
        if (nHot >= 0)
            m_Tracking.TellSelect(m_Menu, m_Menu.m_Items[size_t(nHot)], nHot);
    }

    void Choose(int nItem)
    {
        // A release or Enter where nothing can be chosen leaves the menu open.
        if (nItem < 0)
            return;
        m_Tracking.nChosen = m_Menu.m_Items[size_t(nItem)].nID;
        // This widget may sit in a nested popup, so the whole chain is closed from the innermost
        // outwards. TrackPopupMenu waits for the outermost to disappear.
        while (QWidget* pPopup = QApplication::activePopupWidget())
            pPopup->close();
    }

    /// The entry that an arrow key leads to: the next one, or that beside it.
    int FindNext(int nStep, bool bBeside) const
    {
        const int nCount = int(m_Rects.size());
        // With nothing highlighted, a step forward starts at the first item and a step back at the
        // last.
        for (int i = m_nHot < 0 && nStep < 0 ? nCount - 1 : m_nHot + nStep; i >= 0 && i < nCount; i += nStep) {
            // Items beside each other have the same top. With two columns of three equal rows,
            // Right on item 1 passes 2 and 3 and stops at 4.
            const bool bLevel = m_nHot < 0 || m_Rects[size_t(i)].top() == m_Rects[size_t(m_nHot)].top();
            if (IsChoosable(size_t(i)) && (!bBeside || bLevel))
                return i;
        }
        // Nothing found: the highlight stays, without wrapping round.
        return m_nHot;
    }

    // Mouse and keys share this rule, so neither can highlight a greyed item, a separator or a row
    // without room.
    bool IsChoosable(size_t i) const
    {
        return !m_Rects[i].isEmpty() && !(m_Menu.m_Items[i].nFlags & (MF_GRAYED | MF_DISABLED | MF_SEPARATOR));
    }

    void Widen(size_t nFirst, size_t nEnd, int nWidth)
    {
        for (size_t i = nFirst; i < nEnd; ++i) {
            // An empty rectangle must stay empty, as that marks a row that is neither painted nor
            // chosen.
            if (!m_Rects[i].isEmpty())
                m_Rects[i].setWidth(nWidth);
        }
    }

    int ItemAt(QPoint point) const
    {
        for (size_t i = 0; i < m_Rects.size(); ++i) {
            if (m_Rects[i].contains(point) && IsChoosable(i))
                return int(i);
        }
        return -1;
    }

    // Used for measuring as well as painting, so that both work with the same text, font and check
    // mark.
    QStyleOptionMenuItem MakeOption(size_t i) const
    {
        const CMenu::Item& item = m_Menu.m_Items[i];
        QStyleOptionMenuItem option;
        option.initFrom(this);
        option.state = item.nFlags & (MF_GRAYED | MF_DISABLED) ? QStyle::State_None : QStyle::State_Enabled;
        if (option.state == QStyle::State_None)
            option.palette.setCurrentColorGroup(QPalette::Disabled);
        if (int(i) == m_nHot)
            option.state |= QStyle::State_Selected;
        option.menuItemType = item.nFlags & MF_SEPARATOR ? QStyleOptionMenuItem::Separator : QStyleOptionMenuItem::Normal;
        option.checkType = item.nFlags & MF_CHECKED ? QStyleOptionMenuItem::NonExclusive : QStyleOptionMenuItem::NotCheckable;
        option.checked = item.nFlags & MF_CHECKED;
        // Set for all rows, so that texts line up whether or not an item is checked.
        option.menuHasCheckableItems = true;
        option.text = ToShown(item.strText);
        option.font = font();
        return option;
    }

    // Both references must outlive the widget; TrackPopupMenu sees to that by the order of its
    // variables.
    const CMenu& m_Menu;
    Tracking& m_Tracking;
    std::vector<QRect> m_Rects;
    int m_nHot = -1;
};

// Declared ahead because AddItem and FillMenu call each other for nested popups.
void FillMenu(QMenu& shown, const CMenu& menu, Tracking& tracking);

void AddItem(QMenu& shown, const CMenu& menu, int nPos, Tracking& tracking)
{
    const CMenu::Item& item = menu.m_Items[size_t(nPos)];
    QAction* pAction;
    if (item.nFlags & MF_SEPARATOR) {
        shown.addSeparator();
        return;
    }
    if (item.pPopup) {
        QMenu* pPopup = shown.addMenu(ToShown(item.strText));
        FillMenu(*pPopup, *item.pPopup, tracking);
        pAction = pPopup->menuAction();
    } else {
        pAction = shown.addAction(ToShown(item.strText));
        // The ID is stored by value, but tracking by reference, so it must exist as long as the
        // QMenu.
        QObject::connect(pAction, &QAction::triggered, &shown, [&tracking, nID = item.nID] { tracking.nChosen = nID; });
    }
    pAction->setEnabled(!(item.nFlags & (MF_GRAYED | MF_DISABLED)));
    if (item.nFlags & MF_CHECKED) {
        pAction->setCheckable(true);
        // Qt shows a radio mark for an action in an exclusive group. A group of its own gives the
        // item that mark without unchecking others.
        if (item.nFlags & MF_RADIO)
            pAction->setActionGroup(new QActionGroup(&shown));
        pAction->setChecked(true);
    }
    if (item.nImage >= 0)
        pAction->setIcon(GetImageIcon(menu.m_Images, item.nImage));
    // Popups are connected too, so the owner also hears of a highlighted submenu.
    QObject::connect(pAction, &QAction::hovered, &shown,
                     [&tracking, &menu, nPos] { tracking.TellSelect(menu, menu.m_Items[size_t(nPos)], nPos); });
}

void FillMenu(QMenu& shown, const CMenu& menu, Tracking& tracking)
{
    const bool bColumns =
        std::any_of(menu.m_Items.begin(), menu.m_Items.end(), [](const auto& item) { return item.nFlags & COLUMN_BREAKS; });
    // One break is enough to have the whole popup drawn by ColumnMenu.
    if (bColumns) {
        QWidgetAction* pAction = new QWidgetAction(&shown);
        // The action takes ownership of the widget and is itself owned by the QMenu.
        pAction->setDefaultWidget(new ColumnMenu(menu, tracking));
        shown.addAction(pAction);
        return;
    }
    for (int i = 0; i < menu.GetMenuItemCount(); ++i)
        AddItem(shown, menu, i, tracking);
}
}

bool CMenu::LoadMenu(UINT nID)
{
    const MenuRes* pRes = FindMenuRes(nID);
    // An unknown ID leaves the menu empty and gives false.
    m_Items = pRes ? MakeItems(pRes->items) : std::vector<Item>();
    return pRes;
}

bool CMenu::CreatePopupMenu()
{
    m_Items.clear();
    return true;
}

CMenu* CMenu::GetSubMenu(int nPos) const
{
    // Null for an item without popup as well as for a wrong position. The item keeps ownership.
    return nPos >= 0 && size_t(nPos) < m_Items.size() ? m_Items[size_t(nPos)].pPopup.get() : nullptr;
}

CMenu* CMenu::FindPopup(const char* szCaption) const
{
    // Both captions are stripped, so "Tools" finds "&Tools".
    const CString strCaption = PlainText(szCaption);
    for (const Item& item : m_Items) {
        if (!item.pPopup)
            continue;
        if (PlainText(item.strText) == strCaption)
            return item.pPopup.get();
        // Goes into a popup before looking at the next item, so a match inside an early popup wins
        // over a later one at this level.
        if (CMenu* pInside = item.pPopup->FindPopup(szCaption))
            return pInside;
    }
    return nullptr;
}

// A position counts in this menu alone, while an ID is looked for in nested popups too. Popups and
// separators never match by ID. ppMenu and pIndex are written only on a match, which InsertMenu
// relies on.
CMenu::Item* CMenu::Find(UINT nItem, UINT nFlags, CMenu** ppMenu, int* pIndex)
{
    for (size_t i = 0; i < m_Items.size(); ++i) {
        const bool bHere =
            nFlags & MF_BYPOSITION ? i == nItem : !m_Items[i].pPopup && m_Items[i].nID == nItem && !(m_Items[i].nFlags & MF_SEPARATOR);
        if (bHere) {
            if (ppMenu)
                *ppMenu = this;
            if (pIndex)
                *pIndex = int(i);
            return &m_Items[i];
        }
        Item* pInside = m_Items[i].pPopup && !(nFlags & MF_BYPOSITION) ? m_Items[i].pPopup->Find(nItem, nFlags, ppMenu, pIndex) : nullptr;
        if (pInside)
            return pInside;
    }
    return nullptr;
}

bool CMenu::AppendMenu(UINT nFlags, UINT nID, const char* szText)
{
    // MF_BYPOSITION says how a call names its item and isn't a property of the item, so it is not
    // stored.
    m_Items.push_back({nFlags & ~UINT(MF_BYPOSITION), nID, szText ? szText : "", nullptr, -1});
    return true;
}

bool CMenu::InsertMenu(UINT nItem, UINT nFlags, UINT nID, const char* szText)
{
    // These defaults mean the end of this menu and stay if Find has no match. Position 10 in a
    // menu of three items thus appends at index 3, while an unknown ID fails.
    CMenu* pMenu = this;
    int nIndex = GetMenuItemCount();
    if (!Find(nItem, nFlags, &pMenu, &nIndex) && !(nFlags & MF_BYPOSITION))
        return false;
    // With an ID, the new item goes before the found one, in whichever popup that lies.
    pMenu->m_Items.insert(pMenu->m_Items.begin() + nIndex, {nFlags & ~UINT(MF_BYPOSITION), nID, szText ? szText : "", nullptr, -1});
    return true;
}

bool CMenu::DeleteMenu(UINT nItem, UINT nFlags)
{
    CMenu* pMenu = nullptr;
    int nIndex = 0;
    if (!Find(nItem, nFlags, &pMenu, &nIndex))
        return false;
    // Erases from the menu that holds the item, which may be a nested one. Item pointers from
    // there on are no longer valid.
    pMenu->m_Items.erase(pMenu->m_Items.begin() + nIndex);
    return true;
}

bool CMenu::ModifyMenu(UINT nItem, UINT nFlags, UINT nID, const char* szText)
{
    Item* pItem = Find(nItem, nFlags);
    if (!pItem)
        return false;
    // The flags are replaced, so a check mark or grey state is lost unless passed again. MF_POPUP
    // stays because the item keeps its popup.
    pItem->nFlags = (nFlags & ~UINT(MF_BYPOSITION)) | (pItem->nFlags & MF_POPUP);
    pItem->nID = nID;
    pItem->strText = szText ? szText : "";
    return true;
}

UINT CMenu::EnableMenuItem(UINT nItem, UINT nFlags)
{
    constexpr UINT nMask = MF_GRAYED | MF_DISABLED;
    Item* pItem = Find(nItem, nFlags);
    if (!pItem)
        return UINT(-1);
    // Changes just the two state bits and returns their old value; passing neither bit enables the
    // item.
    return std::exchange(pItem->nFlags, (pItem->nFlags & ~nMask) | (nFlags & nMask)) & nMask;
}

UINT CMenu::CheckMenuItem(UINT nItem, UINT nFlags)
{
    Item* pItem = Find(nItem, nFlags);
    if (!pItem)
        return UINT(-1);
    // MF_RADIO is left alone; AddItem looks at it only for a checked item.
    return std::exchange(pItem->nFlags, (pItem->nFlags & ~UINT(MF_CHECKED)) | (nFlags & MF_CHECKED)) & MF_CHECKED;
}

bool CMenu::CheckMenuRadioItem(UINT nFirst, UINT nLast, UINT nItem, UINT nFlags)
{
    // For IDs 10 to 12 with 11 chosen, 10 and 12 lose their check and 11 gets check and radio
    // mark. IDs without an item are skipped.
    for (UINT n = nFirst; n <= nLast; ++n) {
        if (Item* pItem = Find(n, nFlags))
            pItem->nFlags = (pItem->nFlags & ~UINT(MF_CHECKED)) | (n == nItem ? MF_CHECKED | MF_RADIO : 0);
    }
    return Find(nItem, nFlags);
}

UINT CMenu::GetMenuState(UINT nItem, UINT nFlags) const
{
    // Find itself changes nothing; it isn't const because it gives out an item that can be written
    // to.
    const Item* pItem = const_cast<CMenu*>(this)->Find(nItem, nFlags);
    return pItem ? pItem->nFlags : UINT(-1);
}

CString CMenu::GetMenuString(UINT nItem, UINT nFlags) const
{
    const Item* pItem = const_cast<CMenu*>(this)->Find(nItem, nFlags);
    return pItem ? pItem->strText : CString();
}

void CMenu::SetItemImage(UINT nItem, UINT nFlags, int nImage)
{
    if (Item* pItem = Find(nItem, nFlags))
        pItem->nImage = nImage;
}

UINT CMenu::TrackPopupMenu(UINT nFlags, int x, int y, WindowArg owner)
{
    if (m_Items.empty())
        return 0;
    const ModalScope scope;
    // tracking and kept come before shown and so are destroyed after it, as its connections and
    // any ColumnMenu refer to them.
    Tracking tracking = {owner, 0};
    const CMenu kept = *this;   // the program may change or destroy its own meanwhile
    QMenu shown(GetWidget(GetTopLevelWindow(owner)));
    FillMenu(shown, kept, tracking);
    // Known only once the menu is filled, and needed for the alignment below.
    const QSize size = shown.sizeHint();
    ReleaseCapture();
    // For x = 300 and a width of 120, the left edge is at 180 with right alignment, 240 with
    // centre and 300 otherwise.
    shown.popup({nFlags & TPM_RIGHTALIGN    ? x - size.width()
                 : nFlags & TPM_CENTERALIGN ? x - size.width() / 2
                                            : x,
                 nFlags & TPM_BOTTOMALIGN ? y - size.height() : y});
    // popup() returns at once, so events are served here until the menu is hidden.
    ServeUntil([&] { return !shown.isVisible(); });
    // Flags of 0xFFFF without a menu are the sign that the menu has closed.
    SendMessage(owner, WM_MENUSELECT, WPARAM(DWORD(MAKELONG(0, 0xFFFF))), 0);
    // Posted, so the owner handles the command after this call. With TPM_RETURNCMD the caller gets
    // just the returned ID.
    if (tracking.nChosen && !(nFlags & TPM_RETURNCMD))
        PostMessage(owner, WM_COMMAND, tracking.nChosen, 0);
    return tracking.nChosen;
}

CMenu* GetSystemMenu(HWND hWnd)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow)
        return nullptr;
    // Made on first request; until then ShowSystemMenu shows nothing for the window.
    if (!pWindow->pSystemMenu)
        pWindow->pSystemMenu = std::make_unique<CMenu>();
    return pWindow->pSystemMenu.get();
}

void ShowSystemMenu(Window& window, LPARAM nPoint)
{
    if (!window.pSystemMenu)
        return;
    POINT point = {GET_X_LPARAM(nPoint), GET_Y_LPARAM(nPoint)};
    // -1 stands for no pointer position, so the menu opens at the top left of the client area.
    if (nPoint == -1) {
        point = {0, 0};
        ClientToScreen(window.hWnd, &point);
    }
    // Copied because the window may be destroyed while the menu serves events, and the reference
    // must not be used after that.
    const HWND hWnd = window.hWnd;
    // The command is asked for as a result because it has to go out as WM_SYSCOMMAND, not
    // WM_COMMAND.
    if (const UINT nCommand = window.pSystemMenu->TrackPopupMenu(TPM_RETURNCMD, point.x, point.y, hWnd))
        SendMessage(hWnd, WM_SYSCOMMAND, nCommand, nPoint);
}
