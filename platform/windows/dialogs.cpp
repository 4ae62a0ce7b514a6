/*
 * Builds dialogs from tables of items and handles their keys. ReadRows turns the flat table into
 * rows of measured cells, Arrange gives each cell its place, and MakeControls creates the controls
 * there. DialogBox does this in a new window, places it, lets the program initialise it and stays
 * in RunModal until the dialog ends. The keyboard part keeps no state: IsDialogMessage has to see
 * a message before it is dispatched, and finds its way by listing the live controls and asking
 * them for their WM_GETDLGCODE answer.
 */
#include "core.h"

#include <algorithm>

namespace {

constexpr int GAP = 7;
constexpr int BORDER = 10;
constexpr int GROUP_TITLE = 20;
constexpr int LINE = 23;   // height of a row of buttons and edits; lower items stand in its middle

const CFont& DialogFont()
{
    static const CFont font("", 12);
    return font;
}

SIZE MeasureText(const char* szText)
{
    // The & of a mnemonic takes no width here, and a line break in the text adds to the height.
    const QSize size = QFontMetrics(ToQt(DialogFont())).size(Qt::TextShowMnemonic, ToQt(szText));
    return {size.width(), size.height()};
}

struct Row;
/// An item with its place in the rows around it; a group holds rows of its own.
struct Cell
{
    // Not owned: points into the table given to ReadRows, which must stay unchanged until the
    // controls are made.
    const DialogItem* pItem;
    SIZE size;
    // Counted from the corner of the rows it belongs to, so inside a group not from the dialog's
    // corner.
    POINT at = {};
    std::vector<Row> rows;
};
struct Row
{
    std::vector<Cell> cells;
    int nHeight = 0;
};

SIZE GetDefaultSize(const DialogItem& item)
{
    const SIZE text = MeasureText(item.szText);
    switch (item.nKind) {
    case DLG_LABEL:
        return {text.cx + 1, std::max<LONG>(18, text.cy)};
    case DLG_EDIT:
        return item.nStyle & ES_MULTILINE ? SIZE{300, 120} : SIZE{120, 22};
    case DLG_COMBO:
        return {120, 22};
    case DLG_PUSH:
    case DLG_DEFPUSH:
        return {std::max<LONG>(75, text.cx + 16), LINE};
    case DLG_CHECK:
    case DLG_RADIO:
        return {text.cx + 20, 18};
    case DLG_LISTBOX:
    case DLG_LIST:
    case DLG_TREE:
        return {250, 160};
    case DLG_SLIDER:
        return item.nStyle & TBS_VERT ? SIZE{30, 120} : SIZE{200, 30};
    case DLG_SPIN:
        return {16, 22};
    case DLG_SCROLL:
        // Without a style of its own a scroll bar is vertical, just as GetKind creates it.
        return item.nStyle & SBS_VERT || !item.nStyle ? SIZE{16, 100} : SIZE{100, 16};
    case DLG_ICON:
        return {32, 32};
    default:
        return {100, 60};
    }
}

SIZE Arrange(std::vector<Row>& rows, bool bButtonsRight, LONG nLeastWidth = 0);

/// Reads rows up to the end of the group, or of the table.
std::vector<Row> ReadRows(const std::vector<DialogItem>& items, size_t& i)
{
    std::vector<Row> rows(1);
    // Nested calls share i: the inner one stops on DLG_END and the loop of the outer one steps
    // over it. The end of the table closes whatever groups are still open.
    for (; i < items.size() && items[i].nKind != DLG_END; ++i) {
        const DialogItem& item = items[i];
        if (item.nKind == DLG_ROW) {
            rows.emplace_back();
            continue;
        }
        Cell cell = {&item, GetDefaultSize(item), {}, {}};
        if (item.nKind == DLG_GROUP) {
            ++i;
            cell.rows = ReadRows(items, i);
            const SIZE inner = Arrange(cell.rows, false);
            // The frame adds a border left, right and below, and the title's height above: rows of
            // 200 x 50 under a short title make a group of 220 x 80.
            cell.size = {std::max(inner.cx, MeasureText(item.szText).cx) + 2 * BORDER, inner.cy + GROUP_TITLE + BORDER};
        }
        // Zero keeps the size worked out above. A size given for a group changes only its frame;
        // the rows in it are already arranged.
        if (item.nWidth)
            cell.size.cx = item.nWidth;
        if (item.nHeight)
            cell.size.cy = item.nHeight;
        // An up-down control takes its width out of the item before it, so that both fill the
        // place of one: an edit of 120 shrinks to 104 beside a spin of 16.
        if (item.nKind == DLG_SPIN && !rows.back().cells.empty()) {
            Cell& buddy = rows.back().cells.back();
            buddy.size.cx -= cell.size.cx;
            cell.size.cy = buddy.size.cy;
        }
        rows.back().cells.push_back(std::move(cell));
    }
    // An empty row would still add a gap, and Arrange relies on each row having a last cell.
    std::erase_if(rows, [](const Row& row) { return row.cells.empty(); });
    return rows;
}

bool HasLeadingLabel(const Row& row) { return row.cells.size() > 1 && row.cells[0].pItem->nKind == DLG_LABEL; }

SIZE Arrange(std::vector<Row>& rows, bool bButtonsRight, LONG nLeastWidth)
{
    // Leading labels share the width of the widest, so that what follows them lines up: labels of
    // 40 and 65 both let the next item begin at 65 + 7 = 72. A label alone in its row does not
    // count.
    LONG nLabel = 0;
    for (const Row& row : rows) {
        if (HasLeadingLabel(row))
            nLabel = std::max(nLabel, row.cells[0].size.cx);
    }
    SIZE total = {nLeastWidth, 0};
    for (Row& row : rows) {
        if (HasLeadingLabel(row))
            row.cells[0].size.cx = nLabel;
        for (const Cell& cell : row.cells)
            row.nHeight = std::max<int>(row.nHeight, cell.size.cy);
        int x = 0;
        for (Cell& cell : row.cells) {
            // Takes back the gap after the item before, so that the spin touches it; at the start
            // of a row there is none.
            if (cell.pItem->nKind == DLG_SPIN)
                x -= x ? GAP : 0;
            // Low items are centred in the first line of the row, not in its whole height. Beside
            // an edit of 120 a label of 18 moves down by (23 - 18) / 2 = 2, while the edit itself
            // stays at the top.
            const int nRoom = std::min(row.nHeight, LINE);
            cell.at = {x, total.cy + std::max<LONG>(0, (nRoom - cell.size.cy) / 2)};
            x += cell.size.cx + GAP;
        }
        total.cx = std::max<LONG>(total.cx, x - GAP);
        total.cy += row.nHeight + GAP;
    }
    // Drops the gap below the last row; without rows the sum would be negative.
    total.cy = std::max<LONG>(0, total.cy - GAP);
    const auto isButton = [](const Cell& cell) { return cell.pItem->nKind == DLG_PUSH || cell.pItem->nKind == DLG_DEFPUSH; };
    if (bButtonsRight && rows.size() > 1 && std::all_of(rows.back().cells.begin(), rows.back().cells.end(), isButton)) {
        const Cell& last = rows.back().cells.back();
        // Worked out before the loop, which also moves the cell that last refers to. With a total
        // of 300 and two buttons of 75, the right edge is at 157 and both move by 143.
        const int nShift = total.cx - last.at.x - last.size.cx;
        for (Cell& cell : rows.back().cells)
            cell.at.x += nShift;
    }
    return total;
}

// nStyle is added to what the item asks for, whereas nUsual gives way entirely: a tree that names
// one style of its own loses all the usual ones.
struct Kind
{
    const char* szClass;
    DWORD nStyle;
    DWORD nUsual;   // when the item names no style of its own
};
Kind GetKind(const DialogItem& item)
{
    switch (item.nKind) {
    case DLG_LABEL:   // a single line stands level with the control beside it
        return {CLASS_STATIC, item.nHeight > LINE || strchr(item.szText, '\n') ? 0 : SS_CENTERIMAGE, SS_LEFT};
    case DLG_EDIT:
        return {CLASS_EDIT, WS_TABSTOP | (item.nStyle & ES_MULTILINE ? 0 : ES_AUTOHSCROLL), 0};
    case DLG_PUSH:
        return {CLASS_BUTTON, WS_TABSTOP | BS_PUSHBUTTON, 0};
    case DLG_DEFPUSH:
        return {CLASS_BUTTON, WS_TABSTOP | BS_DEFPUSHBUTTON, 0};
    case DLG_CHECK:
        // Button types are numbers in a shared field, so a type that the item names must replace
        // the automatic one, not be mixed with it.
        return {CLASS_BUTTON, WS_TABSTOP | (item.nStyle & BS_TYPEMASK ? 0 : BS_AUTOCHECKBOX), 0};
    case DLG_RADIO:
        return {CLASS_BUTTON, WS_TABSTOP | BS_AUTORADIOBUTTON, 0};
    case DLG_COMBO:
        return {CLASS_COMBOBOX, WS_TABSTOP | (item.nStyle & CBS_TYPEMASK ? 0 : CBS_DROPDOWNLIST), 0};
    case DLG_LISTBOX:
        return {CLASS_LISTBOX, WS_TABSTOP | WS_BORDER, LBS_NOTIFY};
    case DLG_LIST:
        return {CLASS_LIST, WS_TABSTOP | WS_BORDER | LVS_REPORT, 0};
    case DLG_TREE:
        return {CLASS_TREE, WS_TABSTOP | WS_BORDER, TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT};
    case DLG_SLIDER:
        return {CLASS_SLIDER, WS_TABSTOP, TBS_AUTOTICKS};
    case DLG_SPIN:
        return {CLASS_SPIN, 0, UDS_AUTOBUDDY | UDS_SETBUDDYINT | UDS_ARROWKEYS};
    case DLG_SCROLL:
        return {CLASS_SCROLLBAR, 0, SBS_VERT};
    case DLG_ICON:
        return {CLASS_STATIC, SS_ICON, 0};
    case DLG_CUSTOM:
        return {item.szText, WS_TABSTOP, 0};
    case DLG_GROUP:
        return {CLASS_BUTTON, BS_GROUPBOX, 0};
    default:
        return {CLASS_STATIC, 0, SS_SUNKEN};
    }
}

// Makes the controls in the order of the table, which becomes their tab order. All are children of
// the dialog, also those in a group box, so origin is in the dialog's client area.
void MakeControls(HWND hDialog, const std::vector<Row>& rows, POINT origin, bool& bAfterRadio)
{
    for (const Row& row : rows) {
        for (const Cell& cell : row.cells) {
            const DialogItem& item = *cell.pItem;
            const Kind kind = GetKind(item);
            // the first radio button of a row of them begins a group, and so does what follows the last
            const bool bRadio = item.nKind == DLG_RADIO;
            // Set wherever radio buttons begin or end: in edit, radio, radio, button it goes to
            // the first radio and to the button. The flag is passed by reference to carry on
            // across rows and into groups.
            const DWORD nGroup = std::exchange(bAfterRadio, bRadio) != bRadio ? WS_GROUP : 0;
            const DWORD nStyle = WS_CHILD | WS_VISIBLE | kind.nStyle | nGroup | (item.nStyle ? item.nStyle : kind.nUsual);
            const POINT at = {origin.x + cell.at.x, origin.y + cell.at.y};
            // A custom item's text names its window class, so it is not shown.
            const char* szText = item.nKind == DLG_CUSTOM ? "" : item.szText;
            const HWND hControl = CreateWindowEx(0, kind.szClass, szText, nStyle, at.x, at.y, cell.size.cx, cell.size.cy, hDialog, item.nID,
                                                 nullptr, nullptr);
            if (!hControl)
                OutputDebugStringA((CString("Dialog control of an unknown class: ") + kind.szClass + "\n").c_str());
            if (item.nKind == DLG_GROUP)
                MakeControls(hDialog, cell.rows, {at.x + BORDER, at.y + GROUP_TITLE}, bAfterRadio);
        }
    }
}

class DialogControl : public Behaviour
{
public:
    using Behaviour::Behaviour;
    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        // The default would destroy the window while its modal loop runs; as a Cancel command the
        // program decides.
        if (nMessage == WM_CLOSE)
            return SendMessage(GetHandle(), WM_COMMAND, IDCANCEL, LPARAM(GetDlgItem(GetHandle(), IDCANCEL)));
        return Behaviour::Process(nMessage, wParam, lParam);
    }
};

LRESULT DialogProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // The window's object is the dialog function. If it returns true, the answer is the value
    // stored under DWL_MSGRESULT; otherwise the message takes the default way.
    const DLGPROC pfnDialog = DLGPROC(GetWindowObject(hWnd));
    return pfnDialog && pfnDialog(hWnd, nMessage, wParam, lParam) ? GetWindowLongPtr(hWnd, DWL_MSGRESULT)
                                                                  : DefWindowProc(hWnd, nMessage, wParam, lParam);
}

/// Every control below a window in tab order; containers that are no controls are passed through.
void ListControls(HWND hParent, std::vector<HWND>& controls)
{
    for (HWND h = GetWindow(hParent, GW_CHILD); h; h = GetWindow(h, GW_HWNDNEXT)) {
        const Window* pWindow = Find(h);
        if (!(pWindow->nStyle & WS_VISIBLE) || !IsWindowEnabled(h))   // the dialog itself may not be shown yet
            continue;
        // Labels are listed too, since mnemonics and groups need them. A listed control is not
        // searched for children.
        if (pWindow->pBehaviour || pWindow->nStyle & WS_TABSTOP)
            controls.push_back(h);
        else
            ListControls(h, controls);
    }
}

LRESULT GetDialogCode(HWND hWnd) { return SendMessage(hWnd, WM_GETDLGCODE, 0, 0); }

/// Controls of the same group: from one with WS_GROUP to before the next.
std::vector<HWND> ListGroup(HWND hDialog, HWND hControl)
{
    std::vector<HWND> controls, group;
    ListControls(hDialog, controls);
    bool bHere = false;
    for (const HWND h : controls) {
        // Each WS_GROUP starts the list afresh until the control has been met. With groups A B, C
        // D and E, asking for D drops A B and stops at E. A control that is not listed gets the
        // last group, so MoveInGroup looks for it again.
        if (GetWindowLongPtr(h, GWL_STYLE) & WS_GROUP) {
            if (bHere)
                break;
            group.clear();
        }
        bHere |= h == hControl;
        group.push_back(h);
    }
    return group;
}

/// Tab meets only the chosen button of a radio group.
bool IsTabStop(HWND hDialog, HWND hControl)
{
    if (!(GetWindowLongPtr(hControl, GWL_STYLE) & WS_TABSTOP))
        return false;
    if (!(GetDialogCode(hControl) & DLGC_RADIO) || GetButtonCheck(hControl))
        return true;
    const std::vector<HWND> group = ListGroup(hDialog, hControl);
    // While no button of the group is chosen, each of them is a tab stop; otherwise the group
    // could not be reached.
    return std::none_of(group.begin(), group.end(), [](HWND h) { return GetDialogCode(h) & DLGC_RADIO && GetButtonCheck(h); });
}

void FocusControl(HWND hControl)
{
    SetFocus(hControl);
    // Handlers run by the change of focus may have destroyed the control. Selected text is
    // replaced by the first letter typed.
    if (IsWindow(hControl) && GetDialogCode(hControl) & DLGC_TEXT)
        SetEditSel(hControl, 0, -1);
}

void MoveInGroup(HWND hDialog, HWND hControl, int nStep)
{
    std::vector<HWND> group = ListGroup(hDialog, hControl);
    const bool bRadio = GetDialogCode(hControl) & DLGC_RADIO;
    std::erase_if(group,
                  [=](HWND h) { return bool(GetDialogCode(h) & DLGC_RADIO) != bRadio || !(GetWindowLongPtr(h, GWL_STYLE) & WS_TABSTOP); });
    const auto it = std::find(group.begin(), group.end(), hControl);
    if (it == group.end() || group.size() < 2)
        return;
    // Adding the size keeps the sum from going below zero: one step back from 0 among three gives
    // (0 - 1 + 3) % 3 = 2.
    const size_t i = size_t(it - group.begin() + nStep + ptrdiff_t(group.size())) % group.size();
    SetFocus(group[i]);
    if (bRadio)
        ClickButton(group[i]);
}

void PressDefault(HWND hDialog)
{
    const HWND hFocus = GetFocus();
    const HWND hDefault = GetDlgItem(hDialog, GetDefaultButton(hDialog));
    // A focused push button goes before the default one. Without either the dialog gets IDOK; a
    // disabled button swallows the key.
    const HWND hButton = GetDialogCode(hFocus) & (DLGC_PUSH | DLGC_DEFPUSH) ? hFocus : hDefault;
    if (!hButton)
        SendMessage(hDialog, WM_COMMAND, IDOK, 0);
    else if (IsWindowEnabled(hButton))
        ClickButton(hButton);
}

bool HasMnemonic(HWND hControl, WPARAM nChar)
{
    const CString strText = GetWindowText(hControl);
    // A doubled & is a plain character and is skipped as a pair, so "Save && E&xit" answers to x.
    // The first single & decides. Setting bit 32 makes letters equal in either case; isalnum keeps
    // out signs that it would mix up, such as [ and {.
    for (size_t i = strText.find('&'); i != CString::npos && i + 1 < strText.size(); i = strText.find('&', i + 2)) {
        if (strText[i + 1] != '&')
            return nChar < 128 && (strText[i + 1] | 32) == char(nChar | 32) && isalnum(int(nChar));
    }
    return false;
}

bool PressMnemonic(HWND hDialog, WPARAM nChar)
{
    std::vector<HWND> controls;
    ListControls(hDialog, controls);
    for (size_t i = 0; i < controls.size(); ++i) {
        const LRESULT nCode = GetDialogCode(controls[i]);
        if (nCode & DLGC_EDITING || !HasMnemonic(controls[i], nChar))
            continue;
        if (nCode & DLGC_STATIC) {
            // A label cannot take the focus and hands it to the next tab stop after it. The key
            // counts as used even if none follows.
            const auto next = std::find_if(controls.begin() + ptrdiff_t(i), controls.end(), [=](HWND h) { return IsTabStop(hDialog, h); });
            if (next != controls.end())
                FocusControl(*next);
        } else {
            SetFocus(controls[i]);
            ClickButton(controls[i]);
        }
        return true;
    }
    return false;
}
}

void RegisterDialog()
{
    // The ground is what GetGround finds for the controls inside a dialog.
    RegisterControlClass(CLASS_DIALOG, MakeBehaviour<DialogControl>, CS_DBLCLKS, IDC_ARROW, GetSysColor(COLOR_BTNFACE));
}

// Returns the client size that the controls need, margins included, and leaves the window's own
// size alone; PlaceDialog applies it.
SIZE CreateDialogControls(HWND hWnd, const DialogRes& dialog)
{
    size_t i = 0;
    std::vector<Row> rows = ReadRows(dialog.items, i);
    // A title is bold on most desktops and shares its bar with an icon and buttons.
    const LONG nTitle = *dialog.szCaption ? MeasureText(dialog.szCaption).cx * 5 / 4 + 80 : 0;
    const SIZE size = Arrange(rows, true, nTitle);
    bool bAfterRadio = false;
    MakeControls(hWnd, rows, {BORDER, BORDER}, bAfterRadio);
    return {size.cx + 2 * BORDER, size.cy + 2 * BORDER};
}

SIZE CreateDialogControls(HWND hWnd, UINT nTemplate)
{
    const DialogRes* pRes = FindDialogRes(nTemplate);
    return pRes ? CreateDialogControls(hWnd, *pRes) : SIZE{0, 0};
}

void PlaceDialog(HWND hWnd, SIZE client)
{
    RECT around = {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    const HWND hOwner = GetTopLevelWindow(GetParent(hWnd));
    if (IsWindowVisible(hOwner))
        GetWindowRect(hOwner, &around);
    // Centres on the owner if it is visible, else on the screen: between 100 and 900 a width of
    // 300 begins at (1000 - 300) / 2 = 350.
    const LONG x = (around.left + around.right - client.cx) / 2, y = (around.top + around.bottom - client.cy) / 2;
    const RECT place = MoveIntoScreen({x, y, x + client.cx, y + client.cy});
    MoveWindow(hWnd, place.left, place.top, client.cx, client.cy);
    if (!(GetWindowLongPtr(hWnd, GWL_STYLE) & WS_THICKFRAME))
        GetWidget(hWnd)->setFixedSize(client.cx, client.cy);
}

void InitDialog(HWND hWnd, LPARAM lParam)
{
    const HWND hFirst = GetNextDlgTabItem(hWnd, nullptr, false);
    // True asks for the focus to be set here, false means that the program has set it. The first
    // tab stop is looked up again because the handler may have enabled, hidden or added controls.
    if (SendMessage(hWnd, WM_INITDIALOG, WPARAM(hFirst), lParam) && IsWindow(hWnd))
        FocusControl(GetNextDlgTabItem(hWnd, nullptr, false));
}

intptr_t DialogBox(UINT nTemplate, WindowArg owner, DLGPROC pfnDialog, LPARAM lInit)
{
    const DialogRes* pRes = FindDialogRes(nTemplate);
    if (!pRes)
        return -1;
    // The size is a placeholder until the controls have been arranged.
    const HWND hDialog =
        CreateWindowFor({0, 0, 100, 100, WS_POPUP | WS_CAPTION | WS_SYSMENU, 0, pRes->szCaption, CLASS_DIALOG, 0, owner, nullptr},
                        DialogProc, reinterpret_cast<void*>(pfnDialog));
    if (!hDialog)
        return -1;
    PlaceDialog(hDialog, CreateDialogControls(hDialog, *pRes));
    // DialogProc returns this for handled messages, so a plain true from WM_INITDIALOG reaches
    // InitDialog as 1.
    SetWindowLongPtr(hDialog, DWL_MSGRESULT, 1);
    InitDialog(hDialog, lInit);
    const intptr_t nResult = RunModal(hDialog);
    DestroyWindow(hDialog);
    return nResult;
}

void EndDialog(HWND hWnd, intptr_t nResult) { EndModal(hWnd, nResult); }

HWND GetNextDlgTabItem(HWND hDialog, HWND hControl, bool bPrevious)
{
    std::vector<HWND> controls;
    ListControls(hDialog, controls);
    // The starting control stays in the list even if it is no tab stop, or its neighbour could not
    // be found. A null start leads to the first stop, or backwards to the last.
    std::erase_if(controls, [=](HWND h) { return h != hControl && !IsTabStop(hDialog, h); });
    if (controls.empty())
        return nullptr;
    if (bPrevious)
        std::reverse(controls.begin(), controls.end());
    const auto it = std::find(controls.begin(), controls.end(), hControl);
    return it == controls.end() || it + 1 == controls.end() ? controls.front() : it[1];
}

bool IsDialogMessage(HWND hDialog, MSG* pMsg)
{
    if (pMsg->hwnd != hDialog && !IsChild(hDialog, pMsg->hwnd))
        return false;
    const LRESULT nCode = GetDialogCode(pMsg->hwnd);
    // With Alt a letter is tried as a mnemonic in any control, without it only where the control
    // wants no characters. If nothing matches, false lets the message go on to its window.
    if (pMsg->message == WM_SYSCHAR || (pMsg->message == WM_CHAR && !(nCode & DLGC_WANTCHARS)))
        return PressMnemonic(hDialog, pMsg->wParam);
    if (pMsg->message != WM_KEYDOWN)
        return false;
    const HWND hFocus = pMsg->hwnd;
    switch (pMsg->wParam) {
    case VK_TAB:
        if (nCode & DLGC_WANTTAB || GetKeyState(VK_CONTROL) < 0)
            return false;
        FocusControl(GetNextDlgTabItem(hDialog, hFocus, GetKeyState(VK_SHIFT) < 0));
        return true;
    case VK_LEFT:
    case VK_UP:
    case VK_RIGHT:
    case VK_DOWN:
        if (nCode & DLGC_WANTARROWS || hFocus == hDialog)
            return false;
        MoveInGroup(hDialog, hFocus, pMsg->wParam == VK_LEFT || pMsg->wParam == VK_UP ? -1 : 1);
        return true;
    case VK_RETURN:
        if (nCode & DLGC_WANTRETURN)
            return false;
        PressDefault(hDialog);
        return true;
    case VK_ESCAPE:
        if ((nCode & DLGC_WANTALLKEYS) == DLGC_WANTALLKEYS)
            return false;
        // Escape works without a Cancel button too, but a disabled one blocks it; either way the
        // key is used up.
        if (const HWND hCancel = GetDlgItem(hDialog, IDCANCEL); !hCancel || IsWindowEnabled(hCancel))
            SendMessage(hDialog, WM_COMMAND, IDCANCEL, LPARAM(hCancel));
        return true;
    default:
        return false;
    }
}

int GetDefaultButton(HWND hDialog)
{
    // Looks only at direct children and takes the first that calls itself the default; 0 means
    // none. Whether it is enabled is left to PressDefault.
    for (HWND h = GetWindow(hDialog, GW_CHILD); h; h = GetWindow(h, GW_HWNDNEXT)) {
        if (GetDialogCode(h) & DLGC_DEFPUSH)
            return GetDlgCtrlID(h);
    }
    return 0;
}

bool CheckDlgButton(HWND hDialog, int nID, int nCheck)
{
    SetButtonCheck(GetDlgItem(hDialog, nID), nCheck);
    // Tells whether the dialog has a control with that ID, not whether its state changed.
    return GetDlgItem(hDialog, nID);
}

bool SetDlgItemTextA(HWND hDialog, int nID, const char* szText)
{
    SetWindowTextA(GetDlgItem(hDialog, nID), szText);
    return GetDlgItem(hDialog, nID);
}
