/*
 * Provides the controls with which the kind of an item and its parameters are edited. The field
 * and the choice list hand Return, Tab and Escape to the parent, and all notices go through Tell,
 * which adds the control ID. CTWTriggerSeachEdit filters the numbered kinds by what is typed and
 * keeps each entry's position with its row. CTWTriggerParamCtrl joins a label to either a field or
 * a list; Load shows a value there and Store writes it back if it is acceptable.
 */
#include "TWTriggerParamCtrl.h"
#include "TWTriggerComboData.h"
#include "triggermessages.h"
#include "wintext.h"
#include <algorithm>

constexpr int LABEL_SHARE = 5;   // the left fifth
// The height of a combo box includes its dropped-down list, so the closed box looks no taller for
// it.
constexpr int LIST_HEIGHT = 400;

static void Tell(const CWnd& control, UINT nMessage, WPARAM wParam)
{
    control.GetParent()->SendMessage(nMessage, wParam, control.GetDlgCtrlID());
}

static const CFont& GetFieldFont()
{
    static const CFont font("새굴림", 12);
    return font;
}

// Fields

const MsgMap& CTWTriggerEdit::Map()
{
    static const MsgMap map{CEdit::Map,
                            {Wm<WM_KEYDOWN, &CTWTriggerEdit::OnKeyDown>(), Wm<WM_CHAR, &CTWTriggerEdit::OnChar>(),
                             Wm<WM_LBUTTONDBLCLK, &CTWTriggerEdit::OnLButtonDblClk>()}};
    return map;
}

static bool IsEditorKey(UINT nKey) { return nKey == VK_RETURN || nKey == VK_TAB || nKey == VK_ESCAPE; }

void CTWTriggerEdit::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // The key is only swallowed here; OnChar reports it. Doing both would tell the parent twice
    // about one press.
    if (!IsEditorKey(nKey))
        CEdit::OnKeyDown(nKey, nRepeat, nFlags);
}

void CTWTriggerEdit::OnChar(UINT nCharacter, UINT nRepeat, UINT nFlags)
{
    if (IsEditorKey(nCharacter))   // their characters have the same numbers
        Tell(*this, WM_TRIGGER_KEY, nCharacter);
    else
        CEdit::OnChar(nCharacter, nRepeat, nFlags);
}

void CTWTriggerEdit::OnLButtonDblClk(UINT nFlags, POINT point)
{
    CEdit::OnLButtonDblClk(nFlags, point);
    Tell(*this, WM_TRIGGER_PARAM_PICK, 0);
}

const MsgMap& CTWTriggerComboBox::Map()
{
    static const MsgMap map{CComboBox::Map,
                            {Wm<WM_KEYDOWN, &CTWTriggerComboBox::OnKeyDown>(), Wm<WM_CHAR, &CTWTriggerComboBox::OnChar>(),
                             Wm<WM_MOUSEWHEEL, &CTWTriggerComboBox::OnMouseWheel>(),
                             ReflectControl<&CTWTriggerComboBox::OnSelChange>(CBN_SELCHANGE)}};
    return map;
}

void CTWTriggerComboBox::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // Reported on the key press already, unlike in the text field.
    if (IsEditorKey(nKey))
        Tell(*this, WM_TRIGGER_KEY, nKey);
    else
        CComboBox::OnKeyDown(nKey, nRepeat, nFlags);
}

void CTWTriggerComboBox::OnChar(UINT nCharacter, UINT nRepeat, UINT nFlags)
{
    constexpr DWORD nLongestPause = 1000;   // milliseconds
    // The unsigned difference stays right when the tick count wraps around to 0. After more than a
    // second, a digit begins a new number.
    if (::GetTickCount() - m_nTyped > nLongestPause)
        m_strNumber.clear();
    if (nCharacter < '0' || nCharacter > '9')
        return CComboBox::OnChar(nCharacter, nRepeat, nFlags);
    m_nTyped = ::GetTickCount();
    m_strNumber += char(nCharacter);
    // The space closes the number, so that "1 " does not match the start of "12 Name". Typing 1
    // and then 2 within a second looks for "1 " and then for "12 ".
    const int nRow = ::FindComboText(m_hWnd, -1, (m_strNumber + ' ').c_str(), false);
    if (nRow == -1 || nRow == GetCurSel())
        return;
    SetCurSel(nRow);
    // SetCurSel sends no CBN_SELCHANGE, so the parent has to be told here.
    OnSelChange();
}

/// It moves the page: another kind of condition would cost the values.
bool CTWTriggerComboBox::OnMouseWheel(UINT nFlags, int nDelta, POINT point)
{
    // Packs the message again, with the key flags in the low word and the distance in the high
    // one. The DWORD keeps a negative distance, such as -120, from spreading its sign into the
    // upper half of a 64-bit WPARAM.
    GetParent()->SendMessage(WM_MOUSEWHEEL, WPARAM(DWORD(MAKELONG(nFlags, nDelta))), MAKELONG(point.x, point.y));
    return true;
}

// Sends the row and not the entry. In a filtered list the two differ, and GetEntry translates.
void CTWTriggerComboBox::OnSelChange() { Tell(*this, WM_TRIGGER_COMBO_SELECT, WPARAM(GetCurSel())); }

// Kinds

const MsgMap& CTWTriggerSeachEdit::Map()
{
    static const MsgMap map{CTWTriggerEdit::Map, {ReflectControl<&CTWTriggerSeachEdit::OnChange>(EN_CHANGE)}};
    return map;
}

bool CTWTriggerSeachEdit::Create(CWnd* pParent, UINT nID, UINT nComboID)
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP;
    if (!CEdit::Create(nStyle | ES_AUTOHSCROLL, {0, 0, 0, 0}, pParent, nID) ||
        !m_Combo.Create(nStyle | CBS_DROPDOWNLIST, {0, 0, 100, LIST_HEIGHT}, pParent, nComboID))
        return false;
    SetFont(&GetFieldFont());
    m_Combo.SetFont(&GetFieldFont());
    return true;
}

void CTWTriggerSeachEdit::Place(const RECT& rect)
{
    // A rectangle from 0 to 500 is split at 100: the field ends there and the list begins at 106.
    const int nSplit = rect.left + (rect.right - rect.left) / LABEL_SHARE;
    MoveWindow({rect.left, rect.top, nSplit, rect.bottom});
    m_Combo.MoveWindow({nSplit + 6, rect.top, rect.right, rect.top + LIST_HEIGHT});
}

void CTWTriggerSeachEdit::SetEntries(std::vector<CString> entries)
{
    m_Entries = std::move(entries);
    m_Combo.ResetContent();
    // The item data keeps the position in m_Entries, since rows move up when others are filtered
    // out. With Kill, Move and Kill all, the search "kill" leaves "1 Kill" and "3 Kill all", whose
    // data are 0 and 2.
    for (const int i : Filter(m_Entries, GetWindowText()))
        m_Combo.SetItemData(m_Combo.AddString((std::to_string(i + 1) + ' ' + m_Entries[size_t(i)]).c_str()), i);
    // When the filter leaves nothing, this selects nothing and GetEntry returns -1.
    m_Combo.SetCurSel(0);
}

void CTWTriggerSeachEdit::Select(int nEntry)
{
    // Cleared first, so that an entry which the filter has hidden leaves no other one selected.
    m_Combo.SetCurSel(-1);
    for (int i = 0; i < m_Combo.GetCount(); ++i)
        if (m_Combo.GetItemData(i) == nEntry)
            m_Combo.SetCurSel(i);
}

int CTWTriggerSeachEdit::GetEntry() const
{
    const int nRow = m_Combo.GetCurSel();
    return nRow < 0 ? -1 : int(m_Combo.GetItemData(nRow));
}

std::vector<int> CTWTriggerSeachEdit::Filter(const std::vector<CString>& entries, const CString& strSearch)
{
    const int nCount = int(entries.size());
    std::vector<int> found;
    if (!strSearch.empty() && strSearch[0] >= '0' && strSearch[0] <= '9') {
        // Of 10 entries, "3" leaves those from position 2 on, "0" leaves all and "99" only the
        // last. The inner std::max keeps the upper bound at 0 or more for an empty list, as
        // std::clamp needs it to be no lower than the other.
        for (int i = std::clamp(atoi(strSearch.c_str()) - 1, 0, std::max(nCount - 1, 0)); i < nCount; ++i)
            found.push_back(i);
        return found;
    }
    // Works on a copy, so the entries keep their case. An empty search is found in every entry and
    // leaves them all.
    const auto lower = [](CString strText) {
        _strlwr(strText.data());
        return strText;
    };
    for (int i = 0; i < nCount; ++i)
        if (lower(entries[size_t(i)]).find(lower(strSearch)) != CString::npos)
            found.push_back(i);
    return found;
}

void CTWTriggerSeachEdit::OnChange()
{
    // The entries pass through the by-value parameter and return to m_Entries unchanged; only the
    // filter runs again, with the new text.
    SetEntries(std::move(m_Entries));
    // Sent after the list is filled, so that the parent can ask GetEntry for the new choice.
    Tell(*this, WM_TRIGGER_SEARCH, 0);
}

// Parameters

constexpr const char* PICK_HINT = "Please, double click here";

CTWTriggerParamCtrl::CTWTriggerParamCtrl(const char* szCaption, const char* szKey, bool bCombo, CWnd* pParent, UINT nLabelID, UINT nID)
    : m_strKey(szKey)
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE;
    m_Label.Create(szCaption, nStyle | SS_CENTER | SS_CENTERIMAGE, {0, 0, 0, 0}, pParent, nLabelID);
    m_Label.SetFont(&GetFieldFont());
    // Decides for good which control gets a window. Load, Store and SetFocus tell the two cases
    // apart by m_Combo.m_hWnd.
    if (!bCombo) {
        m_Edit.Create(nStyle | WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL, {0, 0, 0, 0}, pParent, nID);
        m_Edit.SetFont(&GetFieldFont());
        return;
    }
    m_Combo.Create(nStyle | WS_BORDER | WS_TABSTOP | CBS_DROPDOWNLIST, {0, 0, 100, LIST_HEIGHT}, pParent, nID);
    m_Combo.SetFont(&GetFieldFont());
    if (m_strKey == "FXID")
        TWTriggerComboData::GetInstance()->LoadFXList();   // the effect tool may have made one meanwhile
}

/// The lists of the map's AI and music may have changed since.
void CTWTriggerParamCtrl::FillChoices()
{
    TWTriggerComboData& lists = *TWTriggerComboData::GetInstance();
    std::vector<CString> choices;
    // Row i must stay item i of the key's list, since Store turns the selected row back into an
    // item by its number.
    for (int i = 0; i < lists.GetComboCount(m_strKey.c_str()); ++i) {
        const TWTriggerComboItem& choice = *lists.GetComboItem(m_strKey.c_str(), i);
        choices.push_back(std::to_string(choice.nValue) + ' ' + choice.szText);
    }
    if (choices == m_Choices)
        return;
    m_Choices = std::move(choices);
    m_Combo.ResetContent();
    for (const CString& strChoice : m_Choices)
        m_Combo.AddString(strChoice.c_str());
}

void CTWTriggerParamCtrl::Place(const RECT& rect)
{
    const int nSplit = rect.left + (rect.right - rect.left) / LABEL_SHARE;
    m_Label.MoveWindow({rect.left, rect.top, nSplit, rect.bottom});
    m_Edit.MoveWindow({nSplit, rect.top, rect.right, rect.bottom});
    m_Combo.MoveWindow({nSplit, rect.top, rect.right, rect.top + LIST_HEIGHT});
}

void CTWTriggerParamCtrl::SetPicked()
{
    m_bPicked = true;
    m_Edit.SetReadOnly();
}

void CTWTriggerParamCtrl::Load(const TWTriggerDefaultData& value)
{
    constexpr int nMostDigits = 9;
    if (m_Combo.m_hWnd) {
        // Must come before the selection, because the row counts in the list as it is now.
        FillChoices();
        int nChoice = -1;
        if (value.IsInteger())
            TWTriggerComboData::GetInstance()->GetComboItemEx(m_strKey.c_str(), value.GetInt(), &nChoice);
        m_Combo.SetCurSel(nChoice);
        return;
    }
    const char* szText = value.IsString() ? value.GetString() : nullptr;
    // A picked value is unset when its text is null or empty, or its number is -1; the hint then
    // takes its place.
    if (m_bPicked && (value.IsString() ? !szText || !*szText : value.GetInt() == -1)) {
        m_Edit.SetWindowText(PICK_HINT);
    } else if (value.IsString()) {
        m_Edit.LimitText(TWTriggerDefaultData::MAX_TEXT);
        m_Edit.SetWindowText(szText ? szText : "");
    } else if (value.IsInteger()) {
        // Nine digits reach 999999999, which fits an int, while ten could exceed 2147483647. The
        // limit holds for typing, not for the text set below.
        m_Edit.LimitText(nMostDigits);
        m_Edit.SetWindowText(std::to_string(value.GetInt()));
    } else if (value.GetFloat() != -1) {
        // Written with six decimals: 1.5 appears as 1.500000.
        m_Edit.SetWindowText(std::to_string(value.GetFloat()));
    }
}

void CTWTriggerParamCtrl::Store(TWTriggerDefaultData& value) const
{
    if (m_Combo.m_hWnd) {
        // Without a selected choice the value stays as it was.
        const TWTriggerComboItem* pChoice = TWTriggerComboData::GetInstance()->GetComboItem(m_strKey.c_str(), m_Combo.GetCurSel());
        if (pChoice && value.IsInteger())
            value.SetInt(pChoice->nValue);
        else if (pChoice)
            value.SetString(pChoice->szText);
        return;
    }
    const CString strText = m_Edit.GetWindowText();
    if (!value.IsString() && !(value.IsInteger() ? IsWholeNumber(strText.c_str()) : IsNumbers(strText.c_str()))) {
        RECT client;
        m_Edit.GetClientRect(&client);
        // A text of blanks, signs and points alone may be the start of a number, such as "-"
        // before "-5". The value is then kept without a message.
        if (strText.find_first_not_of(" +-.") != CString::npos)   // else it goes on
            ShowRefusal(m_Edit.m_hWnd, client, '"' + strText + "\" is not a valid value here. " + value.ToText() + " is kept.");
        return;
    }
    if (value.IsString())
        value.SetString(strText.c_str());
    else if (value.IsInteger())
        value.SetInt(atoi(strText.c_str()));
    else
        value.SetFloat(float(atof(strText.c_str())));
}

void CTWTriggerParamCtrl::SetFocus()
{
    if (m_Combo.m_hWnd) {
        m_Combo.SetFocus();
        return;
    }
    m_Edit.SetFocus();
    // Selects the whole text, so that typing replaces it.
    m_Edit.SetSel(0, -1);
}

// The window is tested first: a list parameter's field has a null handle, which would equal the
// null that GetFocus returns when nothing has the focus.
bool CTWTriggerParamCtrl::IsTypedInto() const { return m_Edit.m_hWnd && ::GetFocus() == m_Edit.m_hWnd; }
