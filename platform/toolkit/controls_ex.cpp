/*
 * Tree and button controls that handle their messages through the table in Map, which names the
 * base class's table for the rest. The buttons keep their state in members, call Invalidate when
 * it changes and report to the parent with NotifyCommand. The folder tree reads the disk step by
 * step: a folder with subfolders first gets a placeholder child, which ReadFolder replaces when
 * the folder is expanded or SetPath passes through it.
 */
#include "controls_ex.h"
#include "toolkit.h"
#include <algorithm>

// The style is removed first and then added again if bEnable is true, as the product is otherwise
// 0.
void CXTTreeCtrl::EnableMultiSelect(bool bEnable) { ModifyStyle(TVS_MULTISELECT, bEnable * TVS_MULTISELECT); }

std::vector<HTREEITEM> CXTTreeCtrl::GetSelectedItems() const
{
    std::vector<HTREEITEM> items;
    // Goes through the items from top to bottom but passes over those under a collapsed parent.
    for (HTREEITEM hItem = GetRootItem(); hItem; hItem = GetNextVisibleItem(hItem)) {
        if (GetItemState(hItem, TVIS_SELECTED))
            items.push_back(hItem);
    }
    return items;
}

HTREEITEM CXTTreeCtrl::GetOnlySelected() const
{
    const std::vector<HTREEITEM> selected = GetSelectedItems();
    // Null stands for no selection as well as for several items.
    return selected.size() == 1 ? selected[0] : nullptr;
}

void CXTTreeCtrl::SelectOnly(HTREEITEM hItem) { SelectItem(hItem); }

void CXTTreeCtrl::ClearSelection() { SelectItem(nullptr); }

const MsgMap& CColorButton::Map()
{
    static const MsgMap map{CWnd::Map, {Wm<WM_PAINT, &CColorButton::OnPaint>(), Wm<WM_LBUTTONUP, &CColorButton::OnLButtonUp>()}};
    return map;
}

/// A dialog's template names the class, which is known by the time its members are made.
CColorButton::CColorButton()
{
    WNDCLASSEX windowClass;
    windowClass.hbrBackground = COLOR_BTNFACE + 1;
    windowClass.lpszClassName = CLASS_NAME;
    RegisterClassEx(&windowClass);   // once; later calls change nothing
}

bool CColorButton::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    return CWnd::Create(CLASS_NAME, "", WS_CHILD | WS_VISIBLE | WS_TABSTOP, rect, pParent, nID);
}

void CColorButton::SetColor(COLORREF nColor)
{
    m_nColor = nColor;
    Invalidate();
}

void CColorButton::OnPaint()
{
    CPaintDC dc(this);
    RECT rect;
    GetClientRect(&rect);
    dc.DrawButtonFrame(rect, false);
    const RECT swatch = {rect.left + 4, rect.top + 4, rect.right - 4, rect.bottom - 4};
    // A disabled button shows the face colour instead of its own, which m_nColor keeps.
    dc.FillSolidRect(swatch, IsWindowEnabled() ? m_nColor : ::GetSysColor(COLOR_BTNFACE));
    dc.FrameRect(swatch, ::GetSysColor(COLOR_BTNSHADOW));
}

static bool IsInside(const CWnd* pWnd, POINT point)
{
    RECT rect;
    pWnd->GetClientRect(&rect);
    // Right and bottom lie outside: a width of 20 takes x from 0 to 19. Negative values occur
    // while the mouse is captured.
    return point.x >= 0 && point.y >= 0 && point.x < rect.right && point.y < rect.bottom;
}

void CColorButton::OnLButtonUp(UINT, POINT point)
{
    if (!IsInside(this, point))
        return;
    // Kept in a local variable because the button may be destroyed while the dialog is open, and
    // then its members must not be touched.
    const HWND hWnd = m_hWnd;
    CColorDialog dialog(m_nColor, 0, this);
    if (dialog.DoModal() != IDOK || !::IsWindow(hWnd))
        return;
    SetColor(dialog.GetColor());
    ::NotifyCommand(m_hWnd, CPN_SELCHANGE);
}

const MsgMap& CImageButton::Map()
{
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_PAINT, &CImageButton::OnPaint>(), Wm<WM_LBUTTONDOWN, &CImageButton::OnLButtonDown>(),
                             Wm<WM_MOUSEMOVE, &CImageButton::OnMouseMove>(), Wm<WM_LBUTTONUP, &CImageButton::OnLButtonUp>(),
                             Wm<WM_CAPTURECHANGED, &CImageButton::OnCaptureChanged>()}};
    return map;
}

bool CImageButton::Create(const RECT& rect, CWnd* pParent, UINT nID, const CImageList& images, int nFirst)
{
    // Images are set before the window exists, so that its first painting finds them.
    m_Images = images;
    m_nFirst = nFirst;
    return CWnd::Create(AfxRegisterWndClass(0, IDC_ARROW, COLOR_BTNFACE + 1), "", WS_CHILD | WS_VISIBLE, rect, pParent, nID);
}

void CImageButton::SetCheck(bool bCheck)
{
    m_bCheck = bCheck;
    Invalidate();
}

void CImageButton::OnPaint()
{
    CPaintDC dc(this);
    RECT rect;
    GetClientRect(&rect);
    const int nState = !IsWindowEnabled() ? 2 : m_bPressed || m_bCheck ? 1 : 0;
    // Normal, pressed and disabled pictures follow each other from m_nFirst. With m_nFirst 3 the
    // disabled one is 5, and in a list of only 5 images number 3 is drawn instead.
    const int nImage = m_nFirst + nState < m_Images.GetImageCount() ? m_nFirst + nState : m_nFirst;
    const SIZE size = m_Images.GetImageSize();
    m_Images.Draw(dc, nImage, (rect.right - size.cx) / 2, (rect.bottom - size.cy) / 2);
}

void CImageButton::OnLButtonDown(UINT, POINT)
{
    // With the capture, moves and the release arrive here even when the mouse has left the button.
    SetCapture();
    m_bPressed = true;
    Invalidate();
}

void CImageButton::OnMouseMove(UINT, POINT point)
{
    // Dragging off the button lifts it and coming back presses it again, so a release outside is
    // no click.
    const bool bPressed = ::GetCapture() == m_hWnd && IsInside(this, point);
    if (std::exchange(m_bPressed, bPressed) != bPressed)
        Invalidate();
}

void CImageButton::OnLButtonUp(UINT, POINT)
{
    // Must be read before ReleaseCapture, which leads to OnCaptureChanged, where the flag is
    // cleared.
    const bool bClick = m_bPressed;
    if (::GetCapture() == m_hWnd)
        ::ReleaseCapture();
    if (bClick)
        ::NotifyCommand(m_hWnd, BN_CLICKED);
}

void CImageButton::OnCaptureChanged(CWnd*)
{
    m_bPressed = false;
    Invalidate();
}

const MsgMap& CFolderTree::Map()
{
    static const MsgMap map{CTreeCtrl::Map, {ReflectNotify<&CFolderTree::OnExpanding>(TVN_ITEMEXPANDING)}};
    return map;
}

constexpr const char* UNREAD = "...";   // stands for the folders of one that was never expanded

bool CFolderTree::Create(DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID)
{
    if (!CTreeCtrl::Create(nStyle | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT, rect, pParent, nID))
        return false;
    const HTREEITEM hDrive = InsertItem("C:", TVI_ROOT);
    // The placeholder gives the drive a button to expand it, before anything is read from the
    // disk.
    InsertItem(UNREAD, hDrive);
    return true;
}

CString CFolderTree::GetPathOf(HTREEITEM hItem) const
{
    const HTREEITEM hParent = GetParentItem(hItem);
    // Climbs to the root and joins the names on the way back, as in C:\Windows\Fonts.
    return hParent ? GetPathOf(hParent) + '\\' + GetItemText(hItem) : GetItemText(hItem);
}

CString CFolderTree::GetPath() const
{
    const HTREEITEM hItem = GetSelectedItem();
    if (!hItem)
        return "";
    // The drive alone needs the backslash, since "C:" would mean the current folder on it.
    return GetParentItem(hItem) ? GetPathOf(hItem) : GetPathOf(hItem) + '\\';
}

/// The names of the folders in a folder.
static std::vector<CString> ListFolders(const CString& strPath)
{
    std::vector<CString> names;
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA((strPath + "\\*").c_str(), &found);
    if (hSearch == INVALID_HANDLE_VALUE)
        return names;
    do {
        // Leaves out "." and ".." and also other names that begin with a dot, so no real folder
        // can be mistaken for the placeholder.
        if (found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY && found.cFileName[0] != '.')
            names.push_back(found.cFileName);
    } while (FindNextFileA(hSearch, &found));
    FindClose(hSearch);
    return names;
}

void CFolderTree::ReadFolder(HTREEITEM hItem)
{
    const HTREEITEM hFirst = GetChildItem(hItem);
    // Only a folder that still has its placeholder is read, so calling this again does nothing.
    if (!hFirst || GetItemText(hFirst) != UNREAD)
        return;
    const CString strPath = GetPathOf(hItem);
    for (const CString& strName : ListFolders(strPath)) {
        const HTREEITEM hFolder = InsertItem(strName.c_str(), hItem);
        // Looks one level deeper, so that only folders that contain others can be expanded.
        if (!ListFolders(strPath + '\\' + strName).empty())
            InsertItem(UNREAD, hFolder);
    }
    // Deleted last, so that the folder is not without children while new ones are added.
    DeleteItem(hFirst);
}

void CFolderTree::OnExpanding(NMHDR* pHeader, LRESULT*) { ReadFolder(reinterpret_cast<const NMTREEVIEW*>(pHeader)->itemNew.hItem); }

void CFolderTree::SetPath(const char* szPath)
{
    HTREEITEM hItem = GetRootItem();
    CString strRest = szPath;
    // Drops the drive without comparing it. A path without a backslash becomes empty, and the root
    // is selected.
    strRest.erase(0, std::min(strRest.size(), strRest.find('\\')));
    while (hItem && !strRest.empty()) {
        // "\Windows\Fonts" gives nEnd 8 and the name "Windows", and leaves "\Fonts" for the next
        // round.
        const size_t nEnd = std::min(strRest.size(), strRest.find('\\', 1));
        const CString strName = strRest.substr(1, nEnd - 1);
        strRest.erase(0, nEnd);
        // Double backslashes and one at the end give empty names, which are skipped.
        if (strName.empty())
            continue;
        // The children must be in the tree before the search below, so this does not rely on
        // Expand to have them read.
        ReadFolder(hItem);
        Expand(hItem, TVE_EXPAND);
        HTREEITEM hChild = GetChildItem(hItem);
        while (hChild && _stricmp(GetItemText(hChild).c_str(), strName.c_str()) != 0)
            hChild = GetNextSiblingItem(hChild);
        // An unknown folder ends the search, and the deepest one found is selected.
        if (!hChild)
            break;
        hItem = hChild;
    }
    SelectItem(hItem);
    EnsureVisible(hItem);
}
