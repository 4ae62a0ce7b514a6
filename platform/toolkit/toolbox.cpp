/*
 * A toolbox of folders, drawn as a stack of title bars with the items of the active folder between
 * them. m_nActive, m_nTop and the folders are the whole state; the rectangles are computed from
 * them on demand, and painting and hit tests use the same functions, so a click meets what is
 * drawn. Changes to folders, items or scrolling end in UpdateBar, which corrects the scroll
 * position, sets the bar and repaints. What the user does is reported to the owner through Tell.
 */
#include "toolbox.h"
#include "toolkit.h"
#include <algorithm>

constexpr int FOLDER_HEIGHT = 22;
constexpr int ITEM_HEIGHT = 20;
enum : UINT
{
    // Starts at 1, because TrackPopupMenu returns 0 when nothing was chosen.
    ID_REMOVE_ITEM = 1,
    ID_REMOVE_FOLDER = 2
};   // of the context menu

const MsgMap& CToolBox::Map()
{
    using Box = CToolBox;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_CREATE, &Box::OnCreate>(), Wm<WM_PAINT, &Box::OnPaint>(), Wm<WM_SIZE, &Box::OnSize>(),
                             Wm<WM_LBUTTONDOWN, &Box::OnLButtonDown>(), Wm<WM_CONTEXTMENU, &Box::OnContextMenu>(),
                             Wm<WM_MOUSEWHEEL, &Box::OnMouseWheel>(), Wm<WM_VSCROLL, &Box::OnVScroll>()}};
    return map;
}

bool CToolBox::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    // WS_CLIPCHILDREN keeps OnPaint, which fills the whole client area, from drawing over the
    // scroll bar.
    return CWnd::Create(AfxRegisterWndClass(CS_DBLCLKS), "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, rect, pParent, nID);
}

int CToolBox::OnCreate(CREATESTRUCT* pCreate)
{
    // The bar is created hidden; UpdateBar shows it when the items need it. If either window
    // fails, -1 cancels the creation.
    return CWnd::OnCreate(pCreate) == -1 || !m_Bar.Create(WS_CHILD | SBS_VERT, {0, 0, 10, 10}, this, 0) ? -1 : 0;
}

void CToolBox::SetImages(const CImageList& images)
{
    m_Images = images;
    Invalidate();
}

// A new folder already holds the item "Pointer" at index 0, and the first folder becomes the
// active one. Returns the folder's index.
int CToolBox::AddFolder(const char* szCaption)
{
    m_Folders.push_back({szCaption, {{"Pointer", 0, 0}}});
    if (m_nActive < 0)
        m_nActive = 0;
    UpdateBar();
    return int(m_Folders.size()) - 1;
}

// Returns the item's index, which is 1 for the first one added, after the pointer. A wrong folder
// makes at() throw.
int CToolBox::AddItem(int nFolder, const char* szCaption, int nIcon, intptr_t nData)
{
    std::vector<Item>& items = m_Folders.at(nFolder).items;
    items.push_back({szCaption, nIcon, nData});
    UpdateBar();
    return int(items.size()) - 1;
}

void CToolBox::EnableItem(int nFolder, int nItem, bool bEnable)
{
    m_Folders.at(nFolder).items.at(nItem).bEnabled = bEnable;
    Invalidate();
}

// Selects in the active folder and ignores an index out of range. The owner is not told;
// OnLButtonDown does that for clicks.
void CToolBox::SelectItem(int nItem)
{
    if (m_nActive >= 0 && nItem >= 0 && nItem < GetItemCount(m_nActive))
        m_Folders[m_nActive].nSelected = nItem;
    Invalidate();
}

int CToolBox::GetSelectedItem() const { return m_nActive < 0 ? -1 : m_Folders[m_nActive].nSelected; }

intptr_t CToolBox::GetItemData(int nFolder, int nItem) const { return m_Folders.at(nFolder).items.at(nItem).nData; }

int CToolBox::GetItemCount(int nFolder) const { return int(m_Folders.at(nFolder).items.size()); }

void CToolBox::SetActiveFolder(int nFolder)
{
    if (nFolder < 0 || nFolder >= int(m_Folders.size()))
        return;
    m_nActive = nFolder;
    // The scroll position belonged to the items of the former folder.
    m_nTop = 0;
    UpdateBar();
}

void CToolBox::RemoveItem(int nFolder, int nItem)
{
    Folder& folder = m_Folders.at(nFolder);
    folder.items.erase(folder.items.begin() + nItem);
    // Keeps the same item selected when one before it goes: with 3 selected, removing 1 gives 2.
    // If the selected item itself goes, the one before it is selected, or item 0. nItem must be
    // valid, as erase does not check it.
    if (folder.nSelected >= nItem)
        folder.nSelected = std::max(0, folder.nSelected - 1);
    UpdateBar();
}

void CToolBox::RemoveFolder(int nFolder)
{
    m_Folders.erase(m_Folders.begin() + nFolder);
    // The active index follows its folder: with 2 active, removing 1 gives 1. Removing folder 0
    // while it is active leaves 0, or -1 when no folder is left.
    if (m_nActive >= nFolder)
        m_nActive = std::max(m_nActive - 1, m_Folders.empty() ? -1 : 0);
    UpdateBar();
}

// Waits for the owner's answer. For the two removals, a result other than 0 means that the toolbox
// must not remove anything itself.
LRESULT CToolBox::Tell(int nCode, int nIndex) { return GetOwner()->SendMessage(XTPWM_TOOLBOX_NOTIFY, nCode, nIndex); }

/// Titles up to the open folder stand at the top, the others at the bottom.
RECT CToolBox::GetFolderRect(int nFolder) const
{
    RECT client;
    GetClientRect(&client);
    const int nBelow = int(m_Folders.size()) - nFolder;
    // With a height of 300, three folders and folder 0 active, the titles start at 0, 300 - 44 =
    // 256 and 300 - 22 = 278.
    const int y = nFolder <= m_nActive ? nFolder * FOLDER_HEIGHT : client.bottom - nBelow * FOLDER_HEIGHT;
    return {0, y, client.right, y + FOLDER_HEIGHT};
}

// The space between the upper and the lower titles, less the scroll bar if there is one. Without
// folders it is the whole client area.
RECT CToolBox::GetItemsRect() const
{
    RECT client;
    GetClientRect(&client);
    const int nBelow = int(m_Folders.size()) - m_nActive - 1;
    const int nTop = (m_nActive + 1) * FOLDER_HEIGHT;
    // A window too low for its titles gives an empty rectangle instead of one with a negative
    // height.
    RECT rect = {0, nTop, client.right, std::max<int>(nTop, client.bottom - nBelow * FOLDER_HEIGHT)};
    // With 234 pixels between the titles, 11 items (220) fit and 12 (240) need the bar. The test
    // of m_nActive comes first, since GetItemCount throws for -1.
    if (m_nActive >= 0 && GetItemCount(m_nActive) * ITEM_HEIGHT > rect.bottom - rect.top)
        rect.right -= ::GetSystemMetrics(SM_CXVSCROLL);
    return rect;
}

// The result is not clipped, so a scrolled item may lie partly or wholly under the titles. With
// the area at 22 and m_nTop at 30, item 2 starts at 22 + 40 - 30 = 32.
RECT CToolBox::GetItemRect(int nItem) const
{
    const RECT items = GetItemsRect();
    const int y = items.top + nItem * ITEM_HEIGHT - m_nTop;
    return {items.left, y, items.right, y + ITEM_HEIGHT};
}

void CToolBox::UpdateBar()
{
    RECT client;
    GetClientRect(&client);
    const RECT items = GetItemsRect();
    const int nSeen = items.bottom - items.top;
    const int nTotal = m_nActive < 0 ? 0 : GetItemCount(m_nActive) * ITEM_HEIGHT;
    const bool bNeeded = nTotal > nSeen;
    // Must follow every change of size or content, or the items could stay scrolled past their
    // end. If they all fit, the position becomes 0.
    m_nTop = std::clamp(m_nTop, 0, std::max(0, nTotal - nSeen));
    if (bNeeded) {
        m_Bar.MoveWindow({items.right, items.top, client.right, items.bottom});
        SCROLLINFO info;
        // The range includes its last value. For 240 pixels of items and 234 seen, the bar's
        // furthest position is 239 - 234 + 1 = 6, the same limit as in the clamp above.
        info.nMax = nTotal - 1;
        info.nPage = nSeen;
        info.nPos = m_nTop;
        m_Bar.SetScrollInfo(info);
    }
    m_Bar.ShowWindow(bNeeded ? SW_SHOWNA : SW_HIDE);
    Invalidate();
}

// Takes any value, even a negative one, since UpdateBar brings it into range.
void CToolBox::ScrollTo(int nTop)
{
    m_nTop = nTop;
    UpdateBar();
}

void CToolBox::OnPaint()
{
    constexpr UINT nFormat = DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX;
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, ::GetSysColor(COLOR_BTNFACE));
    dc.SetBkMode(TRANSPARENT);
    dc.SetFont(ToolkitFont());
    // The items are drawn before the titles and unclipped; the titles painted later hide what
    // reaches over the edge.
    for (int i = 0; m_nActive >= 0 && i < GetItemCount(m_nActive); ++i) {
        const Folder& folder = m_Folders[m_nActive];
        const Item& item = folder.items[i];
        const RECT rect = GetItemRect(i);
        if (i == folder.nSelected) {
            dc.FillSolidRect(rect, RGB(193, 210, 238));
            dc.FrameRect(rect, RGB(49, 106, 197));
        }
        // Without images the icons are left out, but the captions keep their indent.
        if (m_Images.GetImageCount())
            m_Images.Draw(dc, item.nIcon, rect.left + 6, rect.top + 2);
        dc.SetTextColor(item.bEnabled ? 0 : ::GetSysColor(COLOR_GRAYTEXT));
        dc.DrawText(item.strCaption.c_str(), {rect.left + 28, rect.top, rect.right, rect.bottom}, nFormat);
    }
    dc.SetTextColor(0);
    dc.SetFont(CFont("", ToolkitFont().m_nPixels, true));
    for (int i = 0; i < int(m_Folders.size()); ++i) {   // over the items that are scrolled below them
        const RECT rect = GetFolderRect(i);
        dc.FillSolidRect(rect, ::GetSysColor(COLOR_BTNFACE));
        dc.DrawButtonFrame(rect, false);
        dc.DrawText(m_Folders[i].strCaption.c_str(), {rect.left + 6, rect.top, rect.right - 4, rect.bottom}, nFormat);
    }
}

void CToolBox::OnSize(UINT, int, int) { UpdateBar(); }

void CToolBox::OnLButtonDown(UINT, POINT point)
{
    CXTPPropertyGrid::CommitEdit();   // tools are commands, too
    // The titles are tested before the items, as they are drawn on top of them. A click on the
    // open folder's title ends here without a notice.
    for (int i = 0; i < int(m_Folders.size()); ++i) {
        if (!IsInside(GetFolderRect(i), point))
            continue;
        if (i != m_nActive) {
            SetActiveFolder(i);
            Tell(TOOLBOX_FOLDER_CHANGED, i);
        }
        return;
    }
    // With the area at 22 and m_nTop at 30, a click at y = 60 gives 68 / 20 = item 3.
    const int nItem = (point.y - GetItemsRect().top + m_nTop) / ITEM_HEIGHT;
    // The order matters: the index is used only after the folder, the point and the item count
    // have been checked.
    if (m_nActive < 0 || !IsInside(GetItemsRect(), point) || nItem >= GetItemCount(m_nActive) ||
        !m_Folders[m_nActive].items[nItem].bEnabled)
        return;
    SelectItem(nItem);
    Tell(TOOLBOX_ITEM_CLICKED, nItem);
}

void CToolBox::OnContextMenu(CWnd*, POINT point)
{
    // A copy for the hit tests; the menu below needs the point in screen coordinates.
    POINT client = point;
    ScreenToClient(&client);
    int nFolder = int(m_Folders.size()) - 1;
    // Ends with -1 if no title was hit, which lets the items be considered.
    while (nFolder >= 0 && !IsInside(GetFolderRect(nFolder), client))
        --nFolder;
    const bool bItem = nFolder < 0 && m_nActive >= 0 && IsInside(GetItemsRect(), client);
    const int nItem = (client.y - GetItemsRect().top + m_nTop) / ITEM_HEIGHT;
    if (nFolder < 0 && !(bItem && nItem > 0 && nItem < GetItemCount(m_nActive)))   // the pointer stays
        return;

    CMenu menu;
    menu.CreatePopupMenu();
    menu.AppendMenu(MF_STRING, bItem ? ID_REMOVE_ITEM : ID_REMOVE_FOLDER, bItem ? "Remove Item" : "Remove Folder");
    const UINT nChosen = menu.TrackPopupMenu(TPM_RETURNCMD, point.x, point.y, this);
    if (nChosen == ID_REMOVE_ITEM && !Tell(TOOLBOX_REMOVE_ITEM, nItem))
        RemoveItem(m_nActive, nItem);
    else if (nChosen == ID_REMOVE_FOLDER && !Tell(TOOLBOX_REMOVE_FOLDER, nFolder))
        RemoveFolder(nFolder);
}

bool CToolBox::OnMouseWheel(UINT, int nDelta, POINT)
{
    // One notch of 120 moves by three items, 60 pixels, and a negative delta scrolls down.
    // Multiplying before dividing keeps the small deltas of fine wheels: 30 gives 15 pixels.
    ScrollTo(m_nTop - nDelta * 3 * ITEM_HEIGHT / 120);
    return true;
}

void CToolBox::OnVScroll(UINT nCode, int nPosition, CWnd*)
{
    const int nPage = m_Bar.GetScrollInfo().nPage;
    // Indexed by the scroll codes 0 to 3: line up, line down, page up, page down. The page is the
    // height that UpdateBar gave the bar.
    const int steps[] = {-ITEM_HEIGHT, ITEM_HEIGHT, -nPage, nPage};
    if (nCode <= SB_PAGEDOWN)
        ScrollTo(m_nTop + steps[nCode]);
    else if (nCode == SB_THUMBTRACK || nCode == SB_THUMBPOSITION)
        ScrollTo(nPosition);
}
