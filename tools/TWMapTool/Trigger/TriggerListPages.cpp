// The pages with lists: a trigger's conditions and actions, and the variables.
#include "MapDialogs.h"
#include "TWMapToolDoc.h"
#include "TWTriggerTreeView.h"
#include "TriggerContentView.h"
#include "triggerids.h"
#include "triggermessages.h"
#include <algorithm>

constexpr int MARGIN = 20;
constexpr DWORD CHILD = WS_CHILD | WS_VISIBLE;

static const CFont& GetTextFont()
{
    // Static, because a control only uses the font it is given and does not own it.
    static const CFont font("새굴림", 12, true);
    return font;
}

const MsgMap& CTriggerListPage::Map()
{
    using Page = CTriggerListPage;
    // Both lists send the same messages and are told apart by their control ID, which GetKind
    // turns into the kind. The three clipboard commands share one update handler.
    static const MsgMap map{
        CTriggerPage::Map,
        {Wm<WM_CREATE, &Page::OnCreate>(), Message<&Page::OnNameKey>(WM_TRIGGER_KEY),
         Control<&Page::OnNameChange>(ID_TRIGGER_NAME, EN_CHANGE), Control<&Page::OnNameLeft>(ID_TRIGGER_NAME, EN_KILLFOCUS),
         Message<&Page::OnListOpen>(WM_TRIGGER_LIST_OPEN), Message<&Page::OnListKey>(WM_TRIGGER_LIST_KEY),
         Message<&Page::OnOrEnable>(WM_TRIGGER_OR_ENABLE), Notify<&Page::OnBeginDrag>(ID_CONDITIONS, LVN_BEGINDRAG),
         Notify<&Page::OnBeginDrag>(ID_ACTIONS, LVN_BEGINDRAG), Control<&Page::OnOr>(ID_OR, BN_CLICKED),
         Control<&Page::OnToggle>(ID_TOGGLE_ITEMS, BN_CLICKED), Control<&Page::OnToggleAll>(ID_TOGGLE_ALL_ITEMS, BN_CLICKED),
         Command<&Page::OnCopy>(ID_EDIT_COPY), Command<&Page::OnCut>(ID_EDIT_CUT), Command<&Page::OnPaste>(ID_EDIT_PASTE),
         Update<&Page::OnUpdateClipboard>(ID_EDIT_COPY), Update<&Page::OnUpdateClipboard>(ID_EDIT_CUT),
         Update<&Page::OnUpdateClipboard>(ID_EDIT_PASTE)}};
    return map;
}

int CTriggerListPage::OnCreate(CREATESTRUCT* pCreate)
{
    if (CTriggerPage::OnCreate(pCreate) == -1)
        return -1;
    // The controls start without a size; Layout places them once the size of the page is known.
    constexpr RECT none = {0, 0, 0, 0};
    m_NameLabel.Create("Trigger Name", CHILD | SS_CENTER | SS_CENTERIMAGE, none, this, ID_TRIGGER_NAME_LABEL);
    m_Name.Create(CHILD | WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL, none, this, ID_TRIGGER_NAME);
    m_Or.Create("or", CHILD | WS_TABSTOP, none, this, ID_OR);
    m_Toggle.Create(" Enable/Disable ", CHILD | WS_TABSTOP, none, this, ID_TOGGLE_ITEMS);
    m_ToggleAll.Create(" Enable/Disable All", CHILD | WS_TABSTOP, none, this, ID_TOGGLE_ALL_ITEMS);
    for (CWnd* pControl : std::initializer_list<CWnd*>{&m_NameLabel, &m_Name, &m_Or, &m_Toggle, &m_ToggleAll})
        pControl->SetFont(&GetTextFont());
    m_Lists[ITEM_CONDITION].Create("Condition list", this, ID_CONDITIONS_TITLE, ID_CONDITIONS);
    m_Lists[ITEM_ACTION].Create("Action list", this, ID_ACTIONS_TITLE, ID_ACTIONS);
    // OnOrEnable switches it on when the condition list reports a pair.
    m_Or.EnableWindow(false);
    return 0;
}

void CTriggerListPage::Layout(int nWidth, int nHeight)
{
    constexpr int nListTop = 70, nGap = 5;
    const int nRight = nWidth - MARGIN, nBottom = nHeight - MARGIN;
    // The conditions get two fifths of the height: with nHeight 490 the bottom is 470 and the
    // middle 70 + 400 * 2 / 5 = 230, so the actions go from 235 to 470.
    const int nMiddle = nListTop + (nBottom - nListTop) * 2 / 5;   // triggers do more than they ask
    m_NameLabel.MoveWindow({MARGIN, 20, 130, 40});
    // These are corners, not sizes: left, top, right, bottom. The field therefore grows with the
    // page.
    m_Name.MoveWindow({130, 20, nRight, 40});
    m_Or.MoveWindow({MARGIN, 45, 90, 65});
    m_Toggle.MoveWindow({95, 45, 215, 65});
    m_ToggleAll.MoveWindow({nRight - 130, 45, nRight, 65});
    m_Lists[ITEM_CONDITION].Place({MARGIN, nListTop, nRight, nMiddle});
    m_Lists[ITEM_ACTION].Place({MARGIN, nMiddle + nGap, nRight, nBottom});
}

CTwTrigger* CTriggerListPage::GetTrigger() const { return m_View.GetTrigger(); }

void CTriggerListPage::Fill()
{
    const CTwTrigger* pTrigger = GetTrigger();
    // Without a trigger the controls are off. The handlers of the lists, keys and buttons count on
    // this and use GetTrigger() without a test.
    for (CWnd* pControl : std::initializer_list<CWnd*>{&m_Name, &m_Toggle, &m_ToggleAll})
        pControl->EnableWindow(pTrigger != nullptr);
    for (CTWTriggerListCtrl& list : m_Lists)
        list.Enable(pTrigger != nullptr);
    if (!pTrigger) {
        // This sends EN_CHANGE, but OnNameChange finds no trigger, so the hint is not stored as a
        // name.
        m_Name.SetWindowText(Manager().m_Triggers.empty() ? "Double-click \"Trigger list\" to make a trigger" : "");
        return;
    }
    if (m_Name.GetWindowText() != pTrigger->m_szName)   // else the caret stays, for who types on after saving
        m_Name.SetWindowText(pTrigger->m_szName);
    for (const TRIGGER_ITEM kind : {ITEM_CONDITION, ITEM_ACTION}) {
        std::vector<TWTriggerListRow> rows;
        for (int i = 0; i < CountItems(*pTrigger, kind); ++i) {
            CTwTriggerItem& item = GetItem(*pTrigger, kind, i);
            // Written anew at each filling, so that the row follows the present parameters and the
            // names they refer to.
            RenderItemSentence(Manager(), item);
            // The row's text, whether it is switched off, and whether it is an alternative to the
            // row below.
            rows.push_back({item.m_szText, !item.IsEnabled(), kind == ITEM_CONDITION && IsAlternative(*pTrigger, i)});
        }
        m_Lists[kind].SetRows(std::move(rows), 0, kind == ITEM_CONDITION ? "Add new condition" : "Add new action");
    }
}

void CTriggerListPage::SelectRow(TRIGGER_ITEM kind, int nRow)
{
    m_Lists[kind].SetFocus();
    m_Lists[kind].SelectRow(nRow);
}

void CTriggerListPage::Changed()
{
    // Shows the list as the data now is, which also drops the selection's old meaning; callers
    // that want rows selected do it after this call.
    Fill();
    m_View.OnTriggersEdited();
}

static TRIGGER_ITEM GetKind(LPARAM nID) { return nID == ID_CONDITIONS ? ITEM_CONDITION : ITEM_ACTION; }

// Name

void CTriggerListPage::OnNameChange()
{
    CTwTrigger* pTrigger = GetTrigger();
    // After Fill has set the field, text and name are equal, so merely showing a trigger does not
    // mark the map as changed. SetName refuses a name that is too long, which then stays in the
    // field but not in the trigger.
    if (pTrigger && m_Name.GetWindowText() != pTrigger->m_szName && pTrigger->SetName(m_Name.GetWindowText().c_str()))
        m_View.OnTriggersEdited();
}

/// A name that is too long gives way to the last one that was not.
void CTriggerListPage::OnNameLeft()
{
    if (const CTwTrigger* pTrigger = GetTrigger())
        m_Name.SetWindowText(pTrigger->m_szName);
}

LRESULT CTriggerListPage::OnNameKey(WPARAM nKey, LPARAM)
{
    // OnNameChange stores each name that fits while it is typed, so a difference at Return means
    // that SetName refused it.
    if (nKey == VK_RETURN && m_Name.GetWindowText() != GetTrigger()->m_szName)
        AfxMessageBox("String is too long to input.(0~256)");
    else if (nKey == VK_TAB)
        SelectRow(ITEM_CONDITION, 0);
    return 0;
}

// Lists

LRESULT CTriggerListPage::OnListOpen(WPARAM, LPARAM nID)
{
    CTwTrigger* pTrigger = GetTrigger();
    const TRIGGER_ITEM kind = GetKind(nID);
    const int nRow = m_Lists[kind].GetCurrentRow(), nCount = CountItems(*pTrigger, kind);
    // Rows 0 to nCount - 1 are items; the row for adding or no row at all leads to a new one. With
    // three conditions, row 1 opens the second, row 3 or -1 adds number 3.
    if (nRow >= 0 && nRow < nCount) {
        // Replaces this page and destroys its windows, so nothing of it may be used after this
        // call. The same holds for ShowNewItem below.
        m_View.ShowPage(kind == ITEM_CONDITION ? TRIGGER_PAGE_CONDITION : TRIGGER_PAGE_ACTION, nRow);
        return 0;
    }
    // The item is added before its page is shown, because that page edits one that is already in
    // the trigger.
    if (kind == ITEM_CONDITION)
        Manager().AddConditionFromTemplate(pTrigger, 0);
    else
        Manager().AddActionFromTemplate(pTrigger, 0);
    // An unchanged count is the sign that the template gave nothing to add.
    if (CountItems(*pTrigger, kind) == nCount) {
        AfxMessageBox("There are no kinds to choose from: data\\TWConditionActionList is missing or empty.", MB_ICONWARNING);
        return 0;
    }
    m_View.OnTriggersEdited();
    m_View.ShowNewItem(kind, nCount);
    return 0;
}

/// Whether the selected rows, if any, may go.
static bool ConfirmRows(const CTWTriggerListCtrl& list, const std::vector<std::string>& users = {})
{
    const std::vector<int> rows = list.GetSelectedRows();
    if (rows.empty())
        return false;
    // One row is named by its text in quotes, several only by their number, such as "3 rows".
    return ConfirmDeletion(rows.size() == 1 ? '"' + list.GetItemText(rows[0], 1) + '"' : std::to_string(rows.size()) + " rows", users);
}

LRESULT CTriggerListPage::OnListKey(WPARAM nKey, LPARAM nID)
{
    const TRIGGER_ITEM kind = GetKind(nID);
    if (nKey == VK_RETURN)
        OnListOpen(0, nID);
    else if (nKey == VK_DELETE && ConfirmRows(m_Lists[kind]))
        RemoveSelected(kind);
    else if (nKey == VK_TAB && kind == ITEM_CONDITION)
        SelectRow(ITEM_ACTION, 0);
    else if (nKey == VK_TAB)
        m_Name.SetFocus();
    return 0;
}

void CTriggerListPage::RemoveSelected(TRIGGER_ITEM kind)
{
    // Taken before the edit, since Changed fills the list again.
    const std::vector<int> rows = m_Lists[kind].GetSelectedRows();
    if (rows.empty())
        return;
    RemoveItems(*GetTrigger(), kind, rows);
    Changed();
    // The selection goes to what now stands in the first removed place: after removing 1 and 3 of
    // five rows it is row 1. If the end was removed, that is the row for adding.
    m_Lists[kind].SelectRow(rows.front());
}

LRESULT CTriggerListPage::OnOrEnable(WPARAM bPair, LPARAM nID)
{
    // The action list sends this message too, but only conditions can be alternatives.
    if (nID == ID_CONDITIONS)
        m_Or.EnableWindow(bPair);
    return 0;
}

void CTriggerListPage::OnOr()
{
    const std::vector<int> rows = m_Lists[ITEM_CONDITION].GetSelectedRows();
    if (rows.size() != 2)
        return;
    // Kept as a reference because ToggleAlternative may put a separator above the pair. Joining
    // rows 2 and 3 right below another group moves them to 3 and 4, and FindItem then gives 3.
    const CTwTriggerItem& upper = GetItem(*GetTrigger(), ITEM_CONDITION, rows[0]);
    ToggleAlternative(*GetTrigger(), rows[0]);
    Changed();
    m_Lists[ITEM_CONDITION].SelectRows(FindItem(*GetTrigger(), ITEM_CONDITION, upper), 2);
}

int CTriggerListPage::GetFocusedList() const
{
    // The list that had the focus last, not the one that has it: a click on a button has already
    // taken the focus away.
    const CTWTriggerListCtrl* pList = CTWTriggerListCtrl::GetLastFocused();
    return pList == &m_Lists[ITEM_CONDITION] ? ITEM_CONDITION : pList == &m_Lists[ITEM_ACTION] ? ITEM_ACTION : -1;
}

void CTriggerListPage::OnToggle()
{
    const int nList = GetFocusedList();
    if (nList == -1)
        return;
    for (const int nRow : m_Lists[nList].GetSelectedRows())
        GetItem(*GetTrigger(), TRIGGER_ITEM(nList), nRow).ToggleEnable();
    Changed();
}

void CTriggerListPage::OnToggleAll()
{
    // An active trigger gets everything switched off, any other gets everything switched on.
    GetTrigger()->SetAllDisabled(GetTrigger()->IsActive());
    Changed();
}

// Clipboard and dragging

void CTriggerListPage::OnUpdateClipboard(CCmdUI* pUI) { pUI->Enable(GetTrigger() && GetFocusedList() != -1); }

void CTriggerListPage::Copy(TRIGGER_ITEM kind)
{
    const std::vector<int> rows = m_Lists[kind].GetSelectedRows();
    if (rows.empty())   // what was cut before stays in the clipboard
        return;
    if (kind == ITEM_CONDITION)
        m_View.GetClipboard().CopyConditions(GetTrigger(), rows);
    else
        m_View.GetClipboard().CopyActions(GetTrigger(), rows);
}

void CTriggerListPage::OnCut()
{
    // The list's number serves as an index here and in OnPaste, so -1 must not get this far;
    // OnUpdateClipboard disables the commands in that case.
    if (m_Lists[GetFocusedList()].GetSelectedRows().empty())
        return;
    // The copy needs the rows that RemoveSelected takes out next.
    OnCopy();
    RemoveSelected(TRIGGER_ITEM(GetFocusedList()));
}

/// Inserts what lies in the clipboard; -1: at the end. false: nothing of that kind.
static bool Paste(TriggerClipboard& clipboard, CTwTriggerBase& owner, TRIGGER_ITEM kind, int nRow)
{
    // Only the list of the asked kind gets filled. For actions InsertConditions then has nothing
    // to insert and just renumbers the groups.
    TWOwnedList<CTwTriggerCondition> conditions;
    TWOwnedList<CTwTriggerAction> actions;
    if (kind == ITEM_CONDITION)
        clipboard.PasteConditions(conditions);
    else
        clipboard.PasteActions(actions);
    if (nRow < 0)
        nRow = CountItems(owner, kind);
    InsertConditions(owner, nRow, conditions);
    for (const auto& pAction : actions)
        owner.InsertAction(nRow++, *pAction);
    return !conditions.empty() || !actions.empty();
}

void CTriggerListPage::OnPaste()
{
    const auto kind = TRIGGER_ITEM(GetFocusedList());
    // Inserts above the current row; the row for adding has the number of items, so pasting there
    // puts them at the end.
    if (Paste(m_View.GetClipboard(), *GetTrigger(), kind, m_Lists[kind].GetCurrentRow()))
        Changed();
}

/// How many of the rows, which are ascending, lie before nRow.
static int CountBefore(const std::vector<int>& rows, int nRow)
{
    // Finds the first row not below nRow: for rows 1, 4, 6 and nRow 4 it gives 1, since row 4
    // itself does not count.
    return int(std::lower_bound(rows.begin(), rows.end(), nRow) - rows.begin());
}

/// Whether the rows lie where they are dropped: the hand was not still at a click.
static bool IsSlip(const std::vector<int>& rows, int nTarget)
{
    // Only rows without a gap count as unmoved: 2, 3, 4 dropped at 3 stay, but 2 and 4 dropped at
    // 3 are brought together, as 4 - 2 + 1 is 3 and not 2. There must be at least one row.
    return nTarget >= rows.front() && nTarget <= rows.back() && rows.back() - rows.front() + 1 == int(rows.size());
}

void CTriggerListPage::OnBeginDrag(NMHDR* pHeader, LRESULT*)
{
    const TRIGGER_ITEM kind = GetKind(pHeader->idFrom);
    CTWTriggerListCtrl& list = m_Lists[kind];
    const std::vector<int> rows = list.GetSelectedRows();
    POINT drop;
    if (!DragRows(list, &drop))
        return;
    const int nTrigger = Doc().FindView<CTWTriggerTreeView>()->TriggerAtPoint(drop);
    const int nTarget = list.RowAtPoint(drop);
    // Tested before Copy, so that a slip does not replace what is in the clipboard.
    if (IsSlip(rows, nTarget))
        return;
    // Done for each real drop: one on the tree pastes from the clipboard, and one outside both
    // views leaves the rows there and changes nothing else.
    Copy(kind);
    if (nTrigger != -1) {
        // Dropping on a trigger in the tree adds copies at its end and leaves the originals. It
        // may be the trigger shown here, so the lists are filled again.
        Paste(m_View.GetClipboard(), *Manager().m_Triggers[size_t(nTrigger)], kind, -1);
        Changed();
    } else if (nTarget != -1) {
        // The item keeps its address while it moves. Separators that come or go above it can shift
        // its row, so the row is looked up afterwards instead of being derived from nTarget.
        const CTwTriggerItem& first = GetItem(*GetTrigger(), kind, rows[0]);
        MoveItems(*GetTrigger(), kind, rows, nTarget);
        Changed();
        list.SelectRows(FindItem(*GetTrigger(), kind, first), int(rows.size()));
    }
}

// Variables

const MsgMap& CTriggerVariableListPage::Map()
{
    using Page = CTriggerVariableListPage;
    static const MsgMap map{CTriggerPage::Map,
                            {Wm<WM_CREATE, &Page::OnCreate>(), Message<&Page::OnListOpen>(WM_TRIGGER_LIST_OPEN),
                             Message<&Page::OnListKey>(WM_TRIGGER_LIST_KEY), Notify<&Page::OnBeginDrag>(ID_VARIABLES, LVN_BEGINDRAG)}};
    return map;
}

int CTriggerVariableListPage::OnCreate(CREATESTRUCT* pCreate)
{
    if (CTriggerPage::OnCreate(pCreate) == -1)
        return -1;
    return m_List.Create("Variable list", this, ID_VARIABLES_TITLE, ID_VARIABLES) ? 0 : -1;
}

void CTriggerVariableListPage::Layout(int nWidth, int nHeight) { m_List.Place({MARGIN, 45, nWidth - MARGIN, nHeight - MARGIN}); }

void CTriggerVariableListPage::Fill()
{
    std::vector<TWTriggerListRow> rows;
    // One row for each variable in the same order, so a row number is also the variable's number.
    for (const auto& pVariable : Manager().m_Variables)
        rows.push_back({pVariable->GetName()});
    m_List.SetRows(std::move(rows), 1, "Add new condition");
}

LRESULT CTriggerVariableListPage::OnListOpen(WPARAM, LPARAM)
{
    const int nRow = m_List.GetCurrentRow(), nCount = m_List.GetRowCount();
    // As in the trigger's lists, the row for adding or no row at all asks for a new one.
    const bool bNew = nRow < 0 || nRow >= nCount;
    if (bNew) {
        Manager().AddVariableDefault();
        m_View.OnTriggersEdited();
    }
    // nCount was read before the addition, so it is the number of the new variable at the end.
    // This call replaces the page, and only the return may follow.
    m_View.ShowVariable(bNew ? nCount : nRow, bNew);
    return 0;
}

LRESULT CTriggerVariableListPage::OnListKey(WPARAM nKey, LPARAM nID)
{
    if (nKey == VK_RETURN)
        return OnListOpen(0, nID);
    const std::vector<int> rows = m_List.GetSelectedRows();
    // The question names what still uses these variables. ConfirmRows also refuses an empty
    // selection, so rows.front() below has a row.
    if (nKey != VK_DELETE || !ConfirmRows(m_List, Manager().FindUsers(REFERENCE_VARIABLE, rows)))
        return 0;
    // Backwards, because each deletion moves the later variables up by one.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        Manager().DeleteVariable(*row);
    Fill();
    m_List.SelectRow(rows.front());
    m_View.OnTriggersEdited();
    return 0;
}

void CTriggerVariableListPage::OnBeginDrag(NMHDR*, LRESULT*)
{
    const std::vector<int> rows = m_List.GetSelectedRows();
    POINT drop;
    if (!DragRows(m_List, &drop))
        return;
    const int nTarget = m_List.RowAtPoint(drop);
    if (IsSlip(rows, nTarget))
        return;
    m_View.GetClipboard().CopyVariables(rows);
    // Dropped outside the list, the variables are only copied.
    if (nTarget == -1)
        return;
    // Each move leaves the places of the rows that are still to be moved.
    const int nBefore = CountBefore(rows, nTarget), nCount = int(rows.size());
    // Rows at or below the target move up, the topmost first, which shifts only rows above their
    // old place. For rows 1 and 4 dropped at 3, nBefore is 1 and this calls MoveVariable(4, 3).
    for (int i = nBefore; i < nCount; ++i)
        Manager().MoveVariable(rows[size_t(i)], nTarget + i - nBefore);
    // Rows above the target move down, the lowest first, which shifts only rows below their old
    // place. In the same example this calls MoveVariable(1, 2).
    for (int i = nBefore - 1; i >= 0; --i)
        Manager().MoveVariable(rows[size_t(i)], nTarget - nBefore + i);
    Fill();
    // The moved rows now lie together, starting above the target by as many as came from there: 3
    // - 1 = 2, so rows 2 and 3 are selected.
    m_List.SelectRows(nTarget - nBefore, nCount);
    m_View.OnTriggersEdited();
}
