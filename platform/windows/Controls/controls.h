// Controls: classes, styles, notices, and what a program may ask of them. A dead handle, or one of another class, answers 0.
#pragma once

#include "gdi.h"

#include <functional>

// Window classes
constexpr const char* CLASS_STATIC = "Static";
constexpr const char* CLASS_BUTTON = "Button";
constexpr const char* CLASS_EDIT = "Edit";
constexpr const char* CLASS_RICHEDIT = "RichEdit";
constexpr const char* CLASS_COMBOBOX = "ComboBox";
constexpr const char* CLASS_LISTBOX = "ListBox";
constexpr const char* CLASS_SCROLLBAR = "ScrollBar";
constexpr const char* CLASS_SLIDER = "Slider";
constexpr const char* CLASS_SPIN = "Spin";
constexpr const char* CLASS_TREE = "Tree";
constexpr const char* CLASS_LIST = "List";

// Notices go to the owner, are always sent, and name the control
void SetNoticeOwner(HWND hControl, HWND hOwner);   // null: the parent again
HWND GetNoticeOwner(HWND hControl);
/// WM_COMMAND of a control of the program's own.
LRESULT NotifyCommand(HWND hControl, int nCode);

struct NMHDR
{
    HWND hwndFrom;
    intptr_t idFrom;
    int code;
};
/// WM_NOTIFY: fills in the window and its id.
LRESULT NotifyOwner(HWND hControl, int nCode, NMHDR* pHeader);

enum   // codes of WM_NOTIFY; programs' own controls use positive ones
{
    NM_CLICK = -1,    // NMITEMACTIVATE from lists, NMHDR from others
    NM_DBLCLK = -2,   // tree: not 0 stops expanding
    NM_RCLICK = -3,
    NM_SETFOCUS = -6,
    NM_KILLFOCUS = -7,
    NM_CUSTOMDRAW = -8,   // NMCUSTOMDRAW; answer CDRF_

    LVN_ITEMCHANGING = -100,   // NMLISTVIEW; not 0 refuses
    LVN_ITEMCHANGED = -101,
    LVN_KEYDOWN = -102,          // NMKEY, before the key acts; not 0 stops it
    LVN_BEGINDRAG = -103,        // NMLISTVIEW
    LVN_COLUMNCLICK = -104,      // NMLISTVIEW: iSubItem is the column
    LVN_BEGINLABELEDIT = -105,   // NMLVDISPINFO; not 0 refuses
    LVN_ENDLABELEDIT = -106,     // pszText null: cancelled; not 0 takes the text
    LVN_DELETEITEM = -107,       // NMLISTVIEW

    TVN_SELCHANGING = -200,   // NMTREEVIEW; not 0 refuses
    TVN_SELCHANGED = -201,
    TVN_ITEMEXPANDING = -202,   // NMTREEVIEW: action TVE_; not 0 refuses
    TVN_ITEMEXPANDED = -203,
    TVN_KEYDOWN = -204,          // NMKEY, before the key acts; not 0 stops it
    TVN_BEGINDRAG = -205,        // NMTREEVIEW: itemNew, ptDrag
    TVN_BEGINLABELEDIT = -207,   // NMTVDISPINFO; not 0 refuses
    TVN_ENDLABELEDIT = -208,     // pszText null: cancelled; not 0 takes the text
    TVN_DELETEITEM = -209,       // NMTREEVIEW: itemOld

    UDN_DELTAPOS = -300,   // NMUPDOWN; not 0 refuses
    TCN_SELCHANGE = -400,
};

struct NMKEY
{
    NMHDR hdr;
    WORD wVKey;
    UINT flags;
};

// Custom draw: sent while the control paints, after its own picture is complete
enum   // stages
{
    CDDS_PREPAINT = 1,
    CDDS_POSTPAINT = 2,
    CDDS_ITEM = 0x10000,
    CDDS_ITEMPREPAINT = CDDS_ITEM | CDDS_PREPAINT,
    CDDS_ITEMPOSTPAINT = CDDS_ITEM | CDDS_POSTPAINT,
};
enum   // answers
{
    CDRF_DODEFAULT = 0,
    CDRF_NEWFONT = 2,
    CDRF_NOTIFYPOSTPAINT = 0x10,
    CDRF_NOTIFYITEMDRAW = 0x20,
};
enum   // items of a slider
{
    TBCD_TICS = 1,
    TBCD_THUMB = 2,
    TBCD_CHANNEL = 3,
};
// state of an item
constexpr UINT CDIS_SELECTED = 1;
constexpr UINT CDIS_FOCUS = 16;
struct NMCUSTOMDRAW
{
    NMHDR hdr;
    DWORD dwDrawStage;
    CDC* pDC;
    RECT rc;
    intptr_t dwItemSpec;   // row of a list, HTREEITEM of a tree, part of a slider
    UINT uItemState;
    LPARAM lItemlParam;   // item data
};

struct CTLCOLORINFO   // WM_CTLCOLOR: the answer is the ground, the DC's text colour the text
{
    CDC* pDC;
    HWND hControl;
    UINT nKind;
};
constexpr UINT CTLCOLOR_EDIT = 1;
constexpr UINT CTLCOLOR_LISTBOX = 2;
constexpr UINT CTLCOLOR_BTN = 3;
constexpr UINT CTLCOLOR_SCROLLBAR = 5;
constexpr UINT CTLCOLOR_STATIC = 6;

struct DRAWITEMSTRUCT   // WM_DRAWITEM of LVS_OWNERDRAWFIXED
{
    HWND hwndItem;
    int CtlID;
    int itemID;
    UINT itemState;   // ODS_
    CDC* pDC;
    RECT rcItem;
    intptr_t itemData;
};
constexpr UINT ODS_SELECTED = 1;
constexpr UINT ODS_DISABLED = 4;
constexpr UINT ODS_FOCUS = 16;

// Static

constexpr DWORD SS_LEFT = 0;
constexpr DWORD SS_CENTER = 1;
constexpr DWORD SS_RIGHT = 2;
constexpr DWORD SS_ICON = 3;   // its text is "#" and the number of an image resource, or SetStaticImage sets it
constexpr DWORD SS_BITMAP = 4;
constexpr DWORD SS_ETCHEDFRAME = 5;
constexpr DWORD SS_BLACKFRAME = 6;
constexpr DWORD SS_TYPEMASK = 0x1F;
constexpr DWORD SS_NOPREFIX = 0x80;
constexpr DWORD SS_NOTIFY = 0x100;   // STN_CLICKED, STN_DBLCLK
constexpr DWORD SS_CENTERIMAGE = 0x200;
constexpr DWORD SS_SUNKEN = 0x1000;
enum
{
    STN_CLICKED,
    STN_DBLCLK,
};
void SetStaticImage(HWND hStatic, const CBitmap& bitmap);

// Buttons

constexpr DWORD BS_PUSHBUTTON = 0;
constexpr DWORD BS_DEFPUSHBUTTON = 1;
constexpr DWORD BS_CHECKBOX = 2;   // check boxes and radio buttons switch themselves
constexpr DWORD BS_AUTOCHECKBOX = 3;
constexpr DWORD BS_RADIOBUTTON = 4;
constexpr DWORD BS_3STATE = 5;
constexpr DWORD BS_AUTO3STATE = 6;
constexpr DWORD BS_GROUPBOX = 7;
constexpr DWORD BS_AUTORADIOBUTTON = 8;
constexpr DWORD BS_TYPEMASK = 0xF;
constexpr DWORD BS_PUSHLIKE = 0x1000;   // a check box that looks like a push button and stays down
constexpr DWORD BS_FLAT = 0x8000;
constexpr int BN_CLICKED = 0;
enum
{
    BST_UNCHECKED,
    BST_CHECKED,
    BST_INDETERMINATE,
};
int GetButtonCheck(HWND hButton);
void SetButtonCheck(HWND hButton, int nCheck);   // silent
bool GetButtonPressed(HWND hButton);
void SetButtonImages(HWND hButton, const CImageList& images, int nNormal, int nPressed = -1);
void ClickButton(HWND hButton);   // as if the user had

// Edits. Several lines end in CR LF for the program; positions count bytes of that text

constexpr DWORD ES_LEFT = 0;
constexpr DWORD ES_CENTER = 1;
constexpr DWORD ES_RIGHT = 2;
constexpr DWORD ES_MULTILINE = 4;
constexpr DWORD ES_UPPERCASE = 8;
constexpr DWORD ES_LOWERCASE = 16;
constexpr DWORD ES_PASSWORD = 32;
constexpr DWORD ES_AUTOVSCROLL = 64;
constexpr DWORD ES_AUTOHSCROLL = 128;
constexpr DWORD ES_READONLY = 0x800;
constexpr DWORD ES_WANTRETURN = 0x1000;
constexpr DWORD ES_NUMBER = 0x2000;
enum
{
    EN_SETFOCUS = 0x100,
    EN_KILLFOCUS = 0x200,
    EN_CHANGE = 0x300,
    EN_UPDATE = 0x400,
    EN_MAXTEXT = 0x501,
    EN_SELCHANGE = 0x702,   // rich edit
};
void LimitEditText(HWND hEdit, int nBytes);          // 0: no limit
void SetEditSel(HWND hEdit, int nStart, int nEnd);   // 0, -1: everything; -1: nothing
void GetEditSel(HWND hEdit, int* pStart, int* pEnd);
void ReplaceEditSel(HWND hEdit, const char* szText, bool bCanUndo = true);
CString GetEditSelText(HWND hEdit);
void SetEditReadOnly(HWND hEdit, bool bReadOnly);
int GetEditLineCount(HWND hEdit);
CString GetEditLine(HWND hEdit, int nLine);
int GetEditLineFromChar(HWND hEdit, int nPosition);   // -1: the caret's
bool CanUndoEdit(HWND hEdit);
bool CanRedoEdit(HWND hEdit);
void UndoEdit(HWND hEdit);
void RedoEdit(HWND hEdit);
void EmptyEditUndo(HWND hEdit);
void CutEdit(HWND hEdit);
void CopyEdit(HWND hEdit);
void PasteEdit(HWND hEdit);
void ClearEdit(HWND hEdit);
void SetEditColors(HWND hEdit, COLORREF nText, COLORREF nGround);
void SetRichEditTabs(HWND hEdit, int nPixels);
/// Gives the position of the next text behind the caret's selection, or -1.
int FindEditText(HWND hEdit, const char* szText, int nFrom, bool bMatchCase);

// Combo boxes

constexpr DWORD CBS_DROPDOWN = 2;
constexpr DWORD CBS_DROPDOWNLIST = 3;
constexpr DWORD CBS_TYPEMASK = 3;
constexpr DWORD CBS_AUTOHSCROLL = 64;
constexpr DWORD CBS_SORT = 256;
enum
{
    CBN_SELCHANGE = 1,
    CBN_SETFOCUS = 3,
    CBN_KILLFOCUS = 4,
    CBN_EDITCHANGE = 5,
    CBN_EDITUPDATE = 6,
    CBN_DROPDOWN = 7,
    CBN_CLOSEUP = 8,
};
int AddComboText(HWND hCombo, const char* szText);   // the position it has got
void ResetCombo(HWND hCombo);
int GetComboCount(HWND hCombo);
int GetComboSel(HWND hCombo);   // -1: none
int SetComboSel(HWND hCombo, int i);
CString GetComboText(HWND hCombo, int i);
intptr_t GetComboData(HWND hCombo, int i);
void SetComboData(HWND hCombo, int i, intptr_t nData);
int FindComboText(HWND hCombo, int nAfter, const char* szText, bool bExact);   // without regard to case; begins with it, or is it
bool IsComboListShown(HWND hCombo);
void LimitComboText(HWND hCombo, int nBytes);
void SetComboEditSel(HWND hCombo, int nStart, int nEnd);

// List boxes

constexpr DWORD LBS_NOTIFY = 1;
constexpr DWORD LBS_SORT = 2;
constexpr DWORD LBS_MULTIPLESEL = 8;       // a click switches a row
constexpr DWORD LBS_EXTENDEDSEL = 0x800;   // Control and Shift clicks
constexpr DWORD LBS_NOSEL = 0x4000;
enum
{
    LBN_SELCHANGE = 1,
    LBN_DBLCLK = 2,
    LBN_SETFOCUS = 4,
    LBN_KILLFOCUS = 5,
};
int AddListBoxText(HWND hList, const char* szText);
void DeleteListBoxText(HWND hList, int i);
void ResetListBox(HWND hList);
int GetListBoxCount(HWND hList);
int GetListBoxSel(HWND hList);   // of a single selection; else the caret row. -1: none
int SetListBoxSel(HWND hList, int i);
bool IsListBoxSel(HWND hList, int i);
void SelectListBoxRow(HWND hList, int i, bool bSelect);   // several selected; i = -1: all
std::vector<int> GetListBoxSelItems(HWND hList);
int GetListBoxCaret(HWND hList);
void SetListBoxCaret(HWND hList, int i);
CString GetListBoxText(HWND hList, int i);
intptr_t GetListBoxData(HWND hList, int i);
void SetListBoxData(HWND hList, int i, intptr_t nData);
int FindListBoxText(HWND hList, int nAfter, const char* szText, bool bExact);
int GetListBoxTop(HWND hList);
void SetListBoxTop(HWND hList, int i);
RECT GetListBoxItemRect(HWND hList, int i);
void SetListBoxExtent(HWND hList, int nPixels);   // horizontal

// Scroll bars. They do not move by themselves: the program sets the position

constexpr DWORD SBS_HORZ = 0;
constexpr DWORD SBS_VERT = 1;
enum   // codes of WM_HSCROLL and WM_VSCROLL
{
    SB_LINEUP = 0,
    SB_LINELEFT = 0,
    SB_LINEDOWN = 1,
    SB_LINERIGHT = 1,
    SB_PAGEUP = 2,
    SB_PAGELEFT = 2,
    SB_PAGEDOWN = 3,
    SB_PAGERIGHT = 3,
    SB_THUMBPOSITION = 4,
    SB_THUMBTRACK = 5,
    SB_TOP = 6,
    SB_LEFT = 6,
    SB_BOTTOM = 7,
    SB_RIGHT = 7,
    SB_ENDSCROLL = 8,
};
struct SCROLLINFO
{
    int nMin = 0, nMax = 100;
    int nPage = 0;   // the highest position is nMax - nPage + 1
    int nPos = 0;
    int nTrackPos = 0;
};
void SetScrollBarInfo(HWND hBar, const SCROLLINFO& info);
SCROLLINFO GetScrollBarInfo(HWND hBar);
int SetScrollBarPos(HWND hBar, int nPos);   // the one before
int GetScrollBarPos(HWND hBar);
void SetScrollBarRange(HWND hBar, int nMin, int nMax);

// Sliders: the position moves first, then the owner is told by WM_HSCROLL or WM_VSCROLL

constexpr DWORD TBS_AUTOTICKS = 1;
constexpr DWORD TBS_VERT = 2;
constexpr DWORD TBS_NOTICKS = 16;
constexpr DWORD TBS_ENABLESELRANGE = 32;
constexpr DWORD TBS_FIXEDLENGTH = 64;
constexpr DWORD TBS_NOTHUMB = 128;
enum
{
    TB_LINEUP,
    TB_LINEDOWN,
    TB_PAGEUP,
    TB_PAGEDOWN,
    TB_THUMBPOSITION,   // with the position
    TB_THUMBTRACK,      // with the position
    TB_TOP,
    TB_BOTTOM,
    TB_ENDTRACK,
};
int GetSliderPos(HWND hSlider);
void SetSliderPos(HWND hSlider, int nPos);   // silent
void SetSliderRange(HWND hSlider, int nMin, int nMax);
int GetSliderMin(HWND hSlider);
int GetSliderMax(HWND hSlider);
void SetSliderPageSize(HWND hSlider, int nStep);
void SetSliderTicFreq(HWND hSlider, int nStep);
int GetSliderTicPos(HWND hSlider, int i);   // client coordinate of the tick of value minimum + i + 1
void SetSliderSelection(HWND hSlider, int nMin, int nMax);
void GetSliderSelection(HWND hSlider, int* pMin, int* pMax);

// Up-down buttons: the buddy's text follows the position

constexpr DWORD UDS_WRAP = 1;
constexpr DWORD UDS_SETBUDDYINT = 2;
constexpr DWORD UDS_AUTOBUDDY = 16;   // the control created just before
constexpr DWORD UDS_ARROWKEYS = 32;
constexpr DWORD UDS_HORZ = 64;
struct NMUPDOWN
{
    NMHDR hdr;
    int iPos;
    int iDelta;
};
void SetSpinRange(HWND hSpin, int nLower, int nUpper);   // 100 to 0 until it is called
void GetSpinRange(HWND hSpin, int* pLower, int* pUpper);
int SetSpinPos(HWND hSpin, int nPos);
int GetSpinPos(HWND hSpin);   // from the buddy's text
HWND SetSpinBuddy(HWND hSpin, HWND hBuddy);

// Trees

using HTREEITEM = struct TreeItem*;
const HTREEITEM TVI_ROOT = HTREEITEM(~uintptr_t(0xFFFF));
const HTREEITEM TVI_FIRST = HTREEITEM(~uintptr_t(0xFFFE));
const HTREEITEM TVI_LAST = HTREEITEM(~uintptr_t(0xFFFD));
const HTREEITEM TVI_SORT = HTREEITEM(~uintptr_t(0xFFFC));

constexpr DWORD TVS_HASBUTTONS = 1;
constexpr DWORD TVS_HASLINES = 2;
constexpr DWORD TVS_LINESATROOT = 4;
constexpr DWORD TVS_EDITLABELS = 8;
constexpr DWORD TVS_DISABLEDRAGDROP = 16;
constexpr DWORD TVS_SHOWSELALWAYS = 32;
constexpr DWORD TVS_CHECKBOXES = 256;   // state image 1 off, 2 on
constexpr DWORD TVS_SINGLEEXPAND = 0x400;
constexpr DWORD TVS_FULLROWSELECT = 0x1000;
constexpr DWORD TVS_MULTISELECT = 0x2000;   // Control and Shift clicks
// state of an item
constexpr UINT TVIS_SELECTED = 2;
constexpr UINT TVIS_CUT = 4;
constexpr UINT TVIS_DROPHILITED = 8;
constexpr UINT TVIS_BOLD = 16;
constexpr UINT TVIS_EXPANDED = 32;
constexpr UINT TVIS_STATEIMAGEMASK = 0xF000;
enum
{
    TVE_COLLAPSE = 1,
    TVE_EXPAND = 2,
    TVE_TOGGLE = 3,
};
enum
{
    TVGN_ROOT,
    TVGN_NEXT,
    TVGN_PREVIOUS,
    TVGN_PARENT,
    TVGN_CHILD,
    TVGN_FIRSTVISIBLE,
    TVGN_NEXTVISIBLE,   // next row, whether in view or not
    TVGN_PREVIOUSVISIBLE,
    TVGN_DROPHILITE,
    TVGN_CARET,   // the selected item
};
constexpr UINT TVHT_NOWHERE = 1;   // below the last row
constexpr UINT TVHT_ONITEMICON = 2;
constexpr UINT TVHT_ONITEMLABEL = 4;
constexpr UINT TVHT_ONITEMINDENT = 8;
constexpr UINT TVHT_ONITEMBUTTON = 16;
constexpr UINT TVHT_ONITEMRIGHT = 32;
constexpr UINT TVHT_ONITEMSTATEICON = 64;
constexpr UINT TVHT_ONITEM = TVHT_ONITEMICON | TVHT_ONITEMLABEL | TVHT_ONITEMSTATEICON;
struct TVITEM
{
    HTREEITEM hItem;
    UINT state;
    const char* pszText;
    LPARAM lParam;
};
struct NMTREEVIEW
{
    NMHDR hdr;
    UINT action;   // TVC_ or TVE_
    TVITEM itemOld, itemNew;
    POINT ptDrag;
};
constexpr UINT TVC_UNKNOWN = 0;   // by the program
constexpr UINT TVC_BYMOUSE = 1;
constexpr UINT TVC_BYKEYBOARD = 2;
struct NMTVDISPINFO
{
    NMHDR hdr;
    TVITEM item;
};
HTREEITEM InsertTreeItem(HWND hTree, const char* szText, int nImage, int nSelectedImage, HTREEITEM hParent = TVI_ROOT,
                         HTREEITEM hAfter = TVI_LAST, LPARAM nData = 0);
bool DeleteTreeItem(HWND hTree, HTREEITEM hItem);   // TVI_ROOT: all
HTREEITEM GetTreeNextItem(HWND hTree, HTREEITEM hItem, UINT nRelation);
int GetTreeCount(HWND hTree);
CString GetTreeItemText(HWND hTree, HTREEITEM hItem);
void SetTreeItemText(HWND hTree, HTREEITEM hItem, const char* szText);
void GetTreeItemImage(HWND hTree, HTREEITEM hItem, int* pImage, int* pSelectedImage);
void SetTreeItemImage(HWND hTree, HTREEITEM hItem, int nImage, int nSelectedImage);
LPARAM GetTreeItemData(HWND hTree, HTREEITEM hItem);
void SetTreeItemData(HWND hTree, HTREEITEM hItem, LPARAM nData);
UINT GetTreeItemState(HWND hTree, HTREEITEM hItem, UINT nMask);
void SetTreeItemState(HWND hTree, HTREEITEM hItem, UINT nState, UINT nMask);
bool GetTreeCheck(HWND hTree, HTREEITEM hItem);
void SetTreeCheck(HWND hTree, HTREEITEM hItem, bool bCheck);
bool SelectTreeItem(HWND hTree, HTREEITEM hItem);   // notifies; null: none
void SelectTreeItemSilent(HWND hTree, HTREEITEM hItem);
void SetTreeDropTarget(HWND hTree, HTREEITEM hItem);
bool ExpandTreeItem(HWND hTree, HTREEITEM hItem, UINT nAction);   // silent
void EnsureTreeItemVisible(HWND hTree, HTREEITEM hItem);
void SetTreeFirstVisible(HWND hTree, HTREEITEM hItem);
RECT GetTreeItemRect(HWND hTree, HTREEITEM hItem, bool bLabel);   // empty when not in view
HTREEITEM HitTestTree(HWND hTree, POINT point, UINT* pFlags = nullptr);
void SortTreeChildren(HWND hTree, HTREEITEM hParent, const std::function<int(LPARAM, LPARAM)>& compare = nullptr);   // by text without it
void SetTreeImages(HWND hTree, const CImageList& images, bool bState = false);
HWND EditTreeLabel(HWND hTree, HTREEITEM hItem);

// Report lists

constexpr DWORD LVS_REPORT = 1;
constexpr DWORD LVS_SINGLESEL = 4;
constexpr DWORD LVS_SHOWSELALWAYS = 8;
constexpr DWORD LVS_SORTASCENDING = 16;
constexpr DWORD LVS_SORTDESCENDING = 32;
constexpr DWORD LVS_EDITLABELS = 0x200;
constexpr DWORD LVS_OWNERDRAWFIXED = 0x400;   // WM_DRAWITEM to the owner for each row
constexpr DWORD LVS_NOCOLUMNHEADER = 0x4000;
constexpr DWORD LVS_NOSORTHEADER = 0x8000;
constexpr DWORD LVS_EX_GRIDLINES = 1;
constexpr DWORD LVS_EX_CHECKBOXES = 4;
constexpr DWORD LVS_EX_HEADERDRAGDROP = 16;
constexpr DWORD LVS_EX_FULLROWSELECT = 32;
/// How the state of a row or item holds its check box: as the number of the picture that shows it.
constexpr UINT ToCheckState(bool bChecked) { return bChecked ? 0x2000 : 0x1000; }
constexpr bool IsCheckState(UINT nState) { return nState >> 12 == 2; }

constexpr DWORD LVS_EX_OWNROWS = 0x10000;   // the control draws ground and header; NM_CUSTOMDRAW draws the rows
enum
{
    LVCFMT_LEFT,
    LVCFMT_RIGHT,
    LVCFMT_CENTER,
};
// state of a row
constexpr UINT LVIS_FOCUSED = 1;
constexpr UINT LVIS_SELECTED = 2;
constexpr UINT LVIS_CUT = 4;
constexpr UINT LVIS_DROPHILITED = 8;
constexpr UINT LVIS_STATEIMAGEMASK = 0xF000;
constexpr UINT LVNI_ALL = 0;
constexpr UINT LVNI_FOCUSED = 1;
constexpr UINT LVNI_SELECTED = 2;
constexpr UINT LVHT_NOWHERE = 1;
constexpr UINT LVHT_ONITEMICON = 2;
constexpr UINT LVHT_ONITEMLABEL = 4;
constexpr UINT LVHT_ONITEMSTATEICON = 8;
constexpr UINT LVHT_ONITEMRIGHT = 16;   // in the row, right of all columns
constexpr UINT LVHT_ONHEADER = 32;
struct NMLISTVIEW
{
    NMHDR hdr;
    int iItem, iSubItem;
    UINT uNewState, uOldState;
    POINT ptAction;
    LPARAM lParam;   // item data
};
using NMITEMACTIVATE = NMLISTVIEW;
struct NMLVDISPINFO
{
    NMHDR hdr;
    int iItem, iSubItem;
    const char* pszText;
    LPARAM lParam;
};
int InsertListColumn(HWND hList, int i, const char* szText, int nFormat = LVCFMT_LEFT, int nWidth = 100);
int GetListColumnCount(HWND hList);
int GetListColumnWidth(HWND hList, int i);
void SetListColumnWidth(HWND hList, int i, int nWidth);   // -1: the widest text, -2: and the header
int InsertListItem(HWND hList, int i, const char* szText, int nImage = -1, LPARAM nData = 0);
void DeleteListItem(HWND hList, int i);
void DeleteAllListItems(HWND hList);
int GetListItemCount(HWND hList);
CString GetListItemText(HWND hList, int i, int nColumn);
void SetListItemText(HWND hList, int i, int nColumn, const char* szText);
int GetListItemImage(HWND hList, int i);
void SetListItemImage(HWND hList, int i, int nImage);
LPARAM GetListItemData(HWND hList, int i);
void SetListItemData(HWND hList, int i, LPARAM nData);
UINT GetListItemState(HWND hList, int i, UINT nMask);
void SetListItemState(HWND hList, int i, UINT nState, UINT nMask);   // i = -1: all rows
bool GetListCheck(HWND hList, int i);
void SetListCheck(HWND hList, int i, bool bCheck);
int GetListNextItem(HWND hList, int nAfter, UINT nFlags);   // -1 as nAfter: from the start; answer -1: none
int GetListSelectedCount(HWND hList);
int FindListItem(HWND hList, int nAfter, const char* szText, bool bExact);
int FindListItemData(HWND hList, int nAfter, LPARAM nData);
void EnsureListItemVisible(HWND hList, int i);
int GetListTopIndex(HWND hList);
int GetListCountPerPage(HWND hList);
RECT GetListItemRect(HWND hList, int i, bool bLabel = false);
RECT GetListSubItemRect(HWND hList, int i, int nColumn);
RECT GetListHeaderRect(HWND hList, int nColumn = -1);   // -1: the whole header
int HitTestList(HWND hList, POINT point, UINT* pFlags = nullptr, int* pColumn = nullptr);
void SortListItems(HWND hList, const std::function<int(LPARAM, LPARAM)>& compare);   // of item data
void SetListImages(HWND hList, const CImageList& images);
void SetListExtendedStyle(HWND hList, DWORD nStyle);
HWND EditListLabel(HWND hList, int i);
CBitmap CreateListDragImage(HWND hList, int i, POINT* pHot);   // the row as it looks; the hot spot is its corner

// Trees and report lists

void SetRowColors(HWND hControl, COLORREF nText, COLORREF nGround);
void SetRowHeight(HWND hControl, int nPixels);

/// Tells above a field, for a while, why it did not take what the user gave it.
void ShowRefusal(HWND hWnd, const RECT& field, const CString& strReason);
void HideRefusal();

/// A small text window beside the pointer, shown and hidden by the program.
class CToolTip
{
public:
    CToolTip() = default;
    ~CToolTip();
    CToolTip(const CToolTip&) = delete;
    CToolTip& operator=(const CToolTip&) = delete;

    bool Create(WindowArg owner);
    void SetTitle(const char* szTitle);
    void SetText(const char* szText);
    void SetMaxWidth(int nPixels);
    void Show(int x, int y);        // top left, on the screen
    void ShowAbove(int x, int y);   // bottom left
    void Hide();
    bool IsShown() const;
    HWND GetWindow() const { return m_hWnd; }

private:
    static LRESULT TipProc(HWND, UINT, WPARAM, LPARAM);
    void Paint(CDC& dc);
    SIZE Measure(CDC& dc) const;

    HWND m_hWnd = nullptr;
    CString m_strTitle;
    CString m_strText;
    int m_nMaxWidth = 300;
};
