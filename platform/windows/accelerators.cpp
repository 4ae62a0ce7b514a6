/*
 * Turns keyboard messages into menu commands. A message is held against the table's rows in order,
 * and the first that fits decides: its command is sent, unless the focused control edits text and
 * needs that key itself. True is returned only after a command was sent.
 */
#include "menu.h"

#include <cstring>
#include <map>

static BYTE GetModifierFlags()
{
    return BYTE((GetKeyState(VK_SHIFT) < 0 ? ACC_SHIFT : 0) | (GetKeyState(VK_CONTROL) < 0 ? ACC_CONTROL : 0) |
                (GetKeyState(VK_MENU) < 0 ? ACC_ALT : 0));
}

static bool Fits(const AccelRow& row, const MSG& msg)
{
    constexpr BYTE nModifiers = ACC_SHIFT | ACC_CONTROL | ACC_ALT;
    if (row.nKey != msg.wParam)
        return false;
    // Modifiers must match exactly: a row for Ctrl+S does not fit Ctrl+Shift+S. Key releases fit
    // no row.
    if (row.nFlags & ACC_VIRTKEY)
        return (msg.message == WM_KEYDOWN || msg.message == WM_SYSKEYDOWN) && (row.nFlags & nModifiers) == GetModifierFlags();
    return msg.message == (row.nFlags & ACC_ALT ? WM_SYSCHAR : WM_CHAR);   // a character already holds Shift
}

bool IsKeyOfEdit(const MSG* pMsg)
{
    const bool bKey = pMsg->message >= WM_KEYFIRST && pMsg->message <= WM_KEYLAST;
    if (!bKey || !(SendMessage(GetFocus(), WM_GETDLGCODE, 0, 0) & DLGC_EDITING))
        return false;
    const WPARAM nKey = pMsg->wParam;
    const BYTE nModifiers = GetModifierFlags();
    if (pMsg->message == WM_CHAR || pMsg->message == WM_SYSCHAR)
        return pMsg->message == WM_CHAR;
    // Zero is ruled out because strchr would find it at the string's end.
    if (nModifiers == ACC_CONTROL)
        return nKey == VK_INSERT || (nKey < 128 && nKey && strchr("ACVXYZ", int(nKey)));
    // Shift+Home stays with the edit control, while F1 to F24 are left to the table.
    return !(nModifiers & (ACC_CONTROL | ACC_ALT)) && !(nKey >= VK_F1 && nKey < VK_F1 + 24u);
}

bool TranslateAccelerator(HWND hWnd, const std::vector<AccelRow>& rows, const MSG* pMsg)
{
    if (pMsg->message < WM_KEYFIRST || pMsg->message > WM_KEYLAST)
        return false;
    for (const AccelRow& row : rows) {
        if (!Fits(row, *pMsg))
            continue;
        if (IsKeyOfEdit(pMsg))
            return false;
        // The high word 1 marks an accelerator: command 100 arrives as 0x10064.
        SendMessage(hWnd, WM_COMMAND, WPARAM(DWORD(MAKELONG(int(row.nCommand), 1))), 0);
        return true;
    }
    return false;
}

bool TranslateAccelerator(HWND hWnd, UINT nTable, const MSG* pMsg)
{
    const AccelRes* pRes = FindAccelRes(nTable);
    return pRes && TranslateAccelerator(hWnd, pRes->rows, pMsg);
}
