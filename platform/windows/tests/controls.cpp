#include "program.h"
#include "qttext.h"
#include "qtwindow.h"

#include <QGuiApplication>
#include <QInputMethodEvent>

#include <chrono>
#include <thread>

namespace {

std::string Number(int n) { return std::to_string(n); }

/// Logs each notice of the main window's controls; the answer comes from g_Answers.
std::map<int, LRESULT> g_Answers;

void LogNotices()
{
    g_Answers.clear();
    g_Log.clear();   // of the test before
    g_OnMessage = [](HWND, UINT nMessage, WPARAM wParam, LPARAM lParam, LRESULT* pResult) {
        if (nMessage == WM_COMMAND) {
            static const std::map<int, const char*> names = {{EN_UPDATE, "update"}, {EN_CHANGE, "change"}, {EN_SELCHANGE, "selection"}};
            if (const auto it = names.find(HIWORD(wParam)); it != names.end())
                g_Log.push_back(it->second);
            else if (HIWORD(wParam) == BN_CLICKED)
                g_Log.push_back("click " + Number(LOWORD(wParam)));
            return true;
        }
        if (nMessage == WM_HSCROLL) {
            g_Log.push_back("scroll " + Number(GetScrollCode(wParam)) + " " + Number(GetScrollPosition(wParam)));
            return true;
        }
        if (nMessage != WM_NOTIFY)
            return false;
        const NMHDR* pHeader = reinterpret_cast<const NMHDR*>(lParam);
        const auto* pList = reinterpret_cast<const NMLISTVIEW*>(lParam);
        const auto* pTree = reinterpret_cast<const NMTREEVIEW*>(lParam);
        const auto* pLabel = reinterpret_cast<const NMTVDISPINFO*>(lParam);
        *pResult = g_Answers.contains(pHeader->code) ? g_Answers[pHeader->code] : 0;
        switch (pHeader->code) {
        case LVN_ITEMCHANGING:
        case LVN_ITEMCHANGED:
            g_Log.push_back((pHeader->code == LVN_ITEMCHANGING ? "changing " : "changed ") + Number(pList->iItem) + ": " +
                            Number(int(pList->uOldState)) + " to " + Number(int(pList->uNewState)));
            break;
        case NM_CLICK:
            g_Log.push_back("click");
            break;
        case NM_DBLCLK:
            g_Log.push_back("double");
            break;
        case NM_RCLICK:
            g_Log.push_back("right");
            break;
        case LVN_BEGINDRAG:
        case TVN_BEGINDRAG:
            g_Log.push_back("drag");
            break;
        case LVN_COLUMNCLICK:
            g_Log.push_back("column " + Number(pList->iSubItem));
            break;
        case TVN_SELCHANGING:
            g_Log.push_back("selecting " + CString(pTree->itemNew.pszText));
            break;
        case TVN_SELCHANGED:
            g_Log.push_back("selected " + CString(pTree->itemNew.pszText));
            break;
        case TVN_ITEMEXPANDING:
            g_Log.push_back("expanding " + CString(pTree->itemNew.pszText));
            break;
        case TVN_BEGINLABELEDIT:
            g_Log.push_back("edit");
            break;
        case TVN_ENDLABELEDIT:
            InvalidateRect(pHeader->hwndFrom, nullptr, false);   // as under a message that the name is taken
            UpdateWindow(pHeader->hwndFrom);
            g_Log.push_back(pLabel->item.pszText ? "edited " + CString(pLabel->item.pszText) : "cancelled");
            break;
        default:
            break;
        }
        return true;
    };
}

using Log = std::vector<std::string>;

/// As an input method: gives the finished text and shows the open one.
void Compose(GuiProgram& program, const char* szOpen, const char* szDone = "")
{
    program.Run([=] {
        QInputMethodEvent event(ToQt(szOpen), {});
        event.setCommitString(ToQt(szDone));
        QObject* pFocus = QGuiApplication::focusObject() ? QGuiApplication::focusObject() : GetWidget(GetFocus());
        QCoreApplication::sendEvent(pFocus, &event);
    });
}

POINT Middle(const RECT& r) { return {(r.left + r.right) / 2, (r.top + r.bottom) / 2}; }
}

TEST(Press, EndsWhereTheButtonIsReleased)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    const HWND hField = program.Run([] { return MakeChild(CLASS_EDIT, "refused", 0, {10, 10, 110, 32}, 1); });
    const HWND hOther = program.Run([] { return MakeChild(CLASS_BUTTON, "Other", BS_PUSHBUTTON, {10, 400, 110, 430}, 2); });
    LogNotices();
    const auto logNotices = g_OnMessage;
    g_OnMessage = [=](HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam, LRESULT* pResult) {
        if (nMessage == WM_COMMAND && wParam == MAKELONG(1, EN_KILLFOCUS) && GetFocus() != hField)
            DialogBox(100, hWnd, [](HWND, UINT, WPARAM, LPARAM) { return false; });
        return logNotices(hWnd, nMessage, wParam, lParam, pResult);
    };
    const struct
    {
        const char* szClass;
        DWORD nStyle;
    } controls[] = {
        {CLASS_BUTTON, BS_PUSHBUTTON}, {CLASS_TREE, 0}, {CLASS_LIST, LVS_REPORT}, {CLASS_SLIDER, 0}, {CLASS_SCROLLBAR, SBS_VERT}};
    for (const auto& control : controls) {
        for (const bool bOverDialog : {true, false}) {
            SCOPED_TRACE(CString(control.szClass) + (bOverDialog ? ", released over the dialog" : ", released behind it"));
            const HWND hControl = program.Run([&] { return MakeChild(control.szClass, "", control.nStyle, {10, 50, 210, 250}, 3); });
            program.Run([=] { SetFocus(hField); });
            program.Press(hControl, 100, 150);
            const HWND hDialog = program.Top("모든 컨트롤");
            program.Release(bOverDialog ? hDialog : hMain, 5, 5);
            program.Run([=] { EndDialog(hDialog, IDOK); });
            EXPECT_EQ(program.Run([] { return GetCapture(); }), nullptr);
            EXPECT_GE(program.Run([] { return GetKeyState(VK_LBUTTON); }), 0);
            program.Run([] { TakeLog(); });
            program.Click(hOther, 20, 10);
            EXPECT_EQ(program.Run(TakeLog), std::vector<std::string>{"click 2"});
            program.Run([=] { DestroyWindow(hControl); });
        }
    }
    program.Run([] { g_OnMessage = nullptr; });
}

TEST(Edit, TypedTextPassesTheSubclassFirst)
{
    static std::vector<int> chars;
    static bool bCallBase;
    GuiProgram program;
    program.Main();
    const HWND hEdit = program.Run([] {
        const HWND h = MakeChild(CLASS_EDIT, "", 0, {10, 10, 200, 32}, 1);
        SetWindowLongPtr(h, GWL_WNDPROC, intptr_t(WNDPROC([](HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam) -> LRESULT {
                             if (nMessage == WM_CHAR) {
                                 chars.push_back(int(wParam));
                                 if (!bCallBase)
                                     return 0;
                                 const CString strBefore = GetWindowText(hWnd);
                                 const LRESULT nResult = DefWindowProc(hWnd, nMessage, wParam, lParam);
                                 EXPECT_NE(GetWindowText(hWnd), strBefore) << "seen at once";
                                 return nResult;
                             }
                             return DefWindowProc(hWnd, nMessage, wParam, lParam);
                         })));
        SetFocus(h);
        return h;
    });
    bCallBase = true;
    program.Type("Ab한");
    EXPECT_EQ(program.Text(hEdit), "Ab한");
    EXPECT_EQ(chars, (std::vector<int>{'A', 'b', 0xC7D1}));
    bCallBase = false;
    program.Type("x가");
    EXPECT_EQ(program.Text(hEdit), "Ab한");
}

TEST(Edit, TakesLettersThatTheCodePageLacks)
{
    GuiProgram program;
    program.Main();
    for (const DWORD nStyle : {0u, DWORD(ES_MULTILINE)}) {
        const HWND hEdit = program.Run([&] {
            const HWND h = MakeChild(CLASS_EDIT, "", nStyle, {10, 10, 200, 60}, 1);
            SetFocus(h);
            return h;
        });
        const std::string umlaut = FromUtf8("\u00e4"), accent = FromUtf8("\u00e9");
        program.Type(("x" + umlaut + accent).c_str());
        EXPECT_EQ(program.Text(hEdit), "x" + umlaut + accent);
        program.Key(VK_BACK);
        EXPECT_EQ(program.Text(hEdit), "x" + umlaut) << "one Backspace takes one letter";
        program.Run([] {   // as a remote desktop sends it
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent event(type, Qt::Key_unknown, Qt::NoModifier, ToQt("한"));
                QCoreApplication::sendEvent(GetWidget(GetFocus()), &event);
            }
        });
        EXPECT_EQ(program.Text(hEdit), "x" + umlaut + "한");
        program.Run([&] { DestroyWindow(hEdit); });
    }
}

TEST(Edit, AnOpenSyllableStaysInItsField)
{
    GuiProgram program;
    program.Main();
    static std::vector<std::string> left;   // texts at the moment that the focus leaves
    for (const DWORD nStyle : {0u, DWORD(ES_MULTILINE)}) {
        HWND hFirst = nullptr, hSecond = nullptr;
        program.Run([&] {
            hFirst = MakeChild(CLASS_EDIT, "", nStyle, {10, 10, 200, 60}, 1);
            hSecond = MakeChild(CLASS_EDIT, "", nStyle, {10, 80, 200, 130}, 2);
            SetFocus(hFirst);
        });
        left.clear();
        g_OnMessage = [](HWND, UINT nMessage, WPARAM wParam, LPARAM lParam, LRESULT*) {
            if (nMessage == WM_COMMAND && HIWORD(wParam) == EN_KILLFOCUS)
                left.push_back(GetWindowText(HWND(lParam)));
            return false;
        };
        Compose(program, "하");
        Compose(program, "그", "한");
        EXPECT_EQ(program.Text(hFirst), "한") << "the open syllable is only shown";
        program.Click(hSecond, 20, 10);
        EXPECT_EQ(program.Text(hFirst), "한그");
        EXPECT_EQ(program.Text(hSecond), "");
        EXPECT_EQ(left, std::vector<std::string>{"한그"}) << "whoever takes the text then has all of it";
        // a click into the same field puts the syllable where it was shown, not where the click goes
        Compose(program, "글");
        program.Click(hSecond, 150, 10);
        Compose(program, "끝");
        program.Click(hSecond, 3, 8);
        program.Type("x");
        EXPECT_EQ(program.Text(hSecond), "x글끝");
        program.Run([&] {
            g_OnMessage = nullptr;
            DestroyWindow(hFirst);
            DestroyWindow(hSecond);
        });
    }
}

TEST(Edit, KeepsLimitsAndTakesEditingKeys)
{
    GuiProgram program;
    program.Main();
    HWND hDigits = nullptr, hText = nullptr;
    program.Run([&] {
        hDigits = MakeChild(CLASS_EDIT, "", ES_NUMBER, {10, 10, 200, 32}, 1);
        hText = MakeChild(CLASS_EDIT, "", 0, {10, 40, 200, 62}, 2);
        LimitEditText(hText, 5);
        SetFocus(hDigits);
    });
    program.Type("1a-2");
    EXPECT_EQ(program.Text(hDigits), "12");
    program.Run([=] { SetFocus(hText); });
    program.Type("가나다");   // two bytes each
    EXPECT_EQ(program.Text(hText), "가나");
    program.Key(VK_HOME);
    program.Key(VK_DELETE);
    program.Type("z");
    program.Key(VK_BACK);
    program.Type("y");
    EXPECT_EQ(program.Text(hText), "y나");
    program.Key('A', MK_CONTROL);
    program.Key('C', MK_CONTROL);
    program.Key(VK_END);
    program.Key(VK_BACK);
    program.Key('V', MK_CONTROL);
    EXPECT_EQ(program.Text(hText), "yy나");
    program.Key('Z', MK_CONTROL);
    EXPECT_EQ(program.Text(hText), "y");
    program.Key('Y', MK_CONTROL);
    EXPECT_EQ(program.Text(hText), "yy나");
    program.DoubleClick(hText, 10, 10);
    program.Type("w");
    EXPECT_EQ(program.Text(hText), "w");
}

TEST(Edit, KeepsItsTextWhenTheClipboardHoldsNone)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        ASSERT_TRUE(OpenClipboard(nullptr));
        EmptyClipboard();
        SetClipboardData(RegisterClipboardFormatA("Test rows"), GlobalAlloc(GMEM_MOVEABLE, 8));
        CloseClipboard();
    });
    for (const DWORD nStyle : {DWORD(0), ES_MULTILINE}) {
        HWND hEdit = nullptr;
        program.Run([&] { SetFocus(hEdit = MakeChild(CLASS_EDIT, "abc", nStyle, {10, 10, 200, 60}, 1)); });
        program.Key('A', MK_CONTROL);
        program.Key('V', MK_CONTROL);
        EXPECT_EQ(program.Text(hEdit), "abc") << nStyle;
        program.Run([=] { PasteEdit(hEdit); });
        EXPECT_EQ(program.Text(hEdit), "abc") << nStyle;
        program.Run([=] { DestroyWindow(hEdit); });
    }
}

TEST(Edit, TheFirstClickIntoANumberTakesAllOfIt)
{
    GuiProgram program;
    program.Main();
    HWND hNumber = nullptr, hText = nullptr;
    program.Run([&] {
        hNumber = MakeChild(CLASS_EDIT, "0", 0, {10, 10, 200, 32}, 1);
        hText = MakeChild(CLASS_EDIT, "ab", 0, {10, 40, 200, 62}, 2);
    });
    program.Click(hNumber, 2, 10);
    program.Type("1.5");
    EXPECT_EQ(program.Text(hNumber), "1.5");
    program.Click(hNumber, 2, 10);
    program.Type("2");   // where the second click puts the caret
    EXPECT_EQ(program.Text(hNumber), "21.5");
    program.Click(hText, 2, 10);
    program.Type("c");
    EXPECT_EQ(program.Text(hText), "cab");
    program.Run([=] { SetFocus(hNumber); });   // as the Tab key does
    program.Click(hNumber, 2, 10);
    program.Type("34");
    program.Click(hNumber, 2, 10);
    program.Type("1");
    EXPECT_EQ(program.Text(hNumber), "134");
    program.Run([=] { SetWindowTextA(hNumber, "-1"); });
    program.DoubleClick(hNumber, 10, 10);
    program.Type("3");   // the sign goes, too
    EXPECT_EQ(program.Text(hNumber), "3");
}

TEST(Edit, ADragFromElsewhereSelectsNothing)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    HWND hEdit = nullptr;
    program.Run([&] { hEdit = MakeChild(CLASS_EDIT, "abc", 0, {10, 40, 200, 62}, 1); });
    const auto getSelected = [&] { return program.Run([=] { return GetEditSelText(hEdit); }); };
    program.Drag(hMain, {{5, 5}, {60, 50}, {150, 50}});
    EXPECT_EQ(getSelected(), "");
    program.Drag(hEdit, {{2, 10}, {60, 10}, {150, 10}});
    EXPECT_EQ(getSelected(), "abc");
}

TEST(Edit, TellsOfChangesAsItsKindDoes)
{
    GuiProgram program;
    program.Main();
    HWND hLine = nullptr, hText = nullptr, hRich = nullptr;
    program.Run([&] {
        hLine = MakeChild(CLASS_EDIT, "", 0, {10, 10, 200, 32}, 1);
        hText = MakeChild(CLASS_EDIT, "", ES_MULTILINE, {10, 40, 200, 100}, 2);
        hRich = MakeChild(CLASS_RICHEDIT, "", 0, {10, 110, 200, 200}, 3);
        LogNotices();
        SetWindowTextA(hLine, "a");
        SetWindowTextA(hLine, "a");   // also the same text
    });
    EXPECT_EQ(program.Run(TakeLog), (Log{"update", "change", "update", "change"}));
    program.Run([=] { SetWindowTextA(hText, "a\r\nb"); });
    EXPECT_EQ(program.Run(TakeLog), Log{});
    program.Run([=] {
        SetFocus(hText);
        SetEditSel(hText, 3, 4);   // behind the line end, which counts two
    });
    program.Type("c");
    EXPECT_EQ(program.Text(hText), "a\r\nc");
    EXPECT_EQ(program.Run(TakeLog), (Log{"update", "change"}));

    program.Run([=] { SetWindowTextA(hRich, "one\ntwo\r\nthree"); });
    EXPECT_EQ(program.Run(TakeLog), (Log{"update", "change"}));
    EXPECT_EQ(program.Text(hRich), "one\ntwo\nthree") << "all lines end as the first";
    program.Run([=] { SetEditSel(hRich, 4, 7); });
    EXPECT_EQ(program.Run(TakeLog), Log{"selection"});
    EXPECT_EQ(program.Run([=] { return GetEditSelText(hRich); }), "two");
}

TEST(List, TellsEachRowWhoseStateChanges)
{
    GuiProgram program;
    program.Main();
    HWND hList = nullptr;
    program.Run([&] {
        hList = MakeChild(CLASS_LIST, "", LVS_REPORT, {10, 10, 310, 200}, 1);
        InsertListColumn(hList, 0, "Name");
        InsertListColumn(hList, 1, "Size");
        for (int i = 0; i < 4; ++i)
            InsertListItem(hList, i, ("row " + Number(i)).c_str());
        LogNotices();
    });
    const auto click = [&](int i, UINT nFlags = MK_LBUTTON) {
        const POINT at = Middle(program.Run([=] { return GetListItemRect(hList, i, true); }));
        program.Click(hList, at.x, at.y, nFlags);
        return program.Run(TakeLog);
    };
    EXPECT_EQ(click(1), (Log{"changing 1: 0 to 3", "changed 1: 0 to 3", "click"}));
    program.Key(VK_DOWN);
    EXPECT_EQ(program.Run(TakeLog), (Log{"changing 1: 3 to 0", "changed 1: 3 to 0", "changing 2: 0 to 3", "changed 2: 0 to 3"}));
    EXPECT_EQ(click(0, MK_LBUTTON | MK_CONTROL),
              (Log{"changing 2: 3 to 2", "changed 2: 3 to 2", "changing 0: 0 to 3", "changed 0: 0 to 3", "click"}));
    program.Run([=] { SetListItemState(hList, 3, LVIS_SELECTED, LVIS_SELECTED); });
    EXPECT_EQ(program.Run(TakeLog), (Log{"changing 3: 0 to 2", "changed 3: 0 to 2"}));

    program.Run([] { g_Answers[LVN_ITEMCHANGING] = 1; });
    click(1);
    EXPECT_EQ(program.Run([=] { return GetListItemState(hList, 1, LVIS_SELECTED); }), 0u) << "refused";

    const POINT header = Middle(program.Run([=] { return GetListHeaderRect(hList, 1); }));
    program.Click(hList, header.x, header.y);
    EXPECT_EQ(program.Run(TakeLog), Log{"column 1"});
    const int nRight = program.Run([=] { return GetListHeaderRect(hList, 0).right; });
    program.Drag(hList, {{nRight, 5}, {nRight + 30, 5}});
    EXPECT_EQ(program.Run([=] { return GetListColumnWidth(hList, 0); }), 130);
}

TEST(List, ShiftSelectsFromTheRowThatTheProgramChose)
{
    GuiProgram program;
    program.Main();
    const HWND hList = program.Run([] {
        const HWND h = MakeChild(CLASS_LIST, "", LVS_REPORT, {10, 10, 200, 200}, 1);
        InsertListColumn(h, 0, "Name");
        for (int i = 0; i < 7; ++i)
            InsertListItem(h, i, Number(i).c_str());
        return h;
    });
    const HWND hBox = program.Run([] {
        const HWND h = MakeChild(CLASS_LISTBOX, "", LBS_EXTENDEDSEL, {210, 10, 400, 200}, 2);
        for (int i = 0; i < 7; ++i)
            AddListBoxText(h, Number(i).c_str());
        return h;
    });
    const auto click = [&](HWND h, const RECT& row, UINT nFlags) { program.Click(h, Middle(row).x, Middle(row).y, nFlags); };
    const auto listRow = [&](int i) { return program.Run([=] { return GetListItemRect(hList, i, true); }); };
    const auto boxRow = [&](int i) { return program.Run([=] { return GetListBoxItemRect(hBox, i); }); };
    click(hList, listRow(6), MK_LBUTTON);
    click(hBox, boxRow(6), MK_LBUTTON);
    program.Run([=] {   // as after a move of the row
        SetListItemState(hList, -1, 0, LVIS_SELECTED | LVIS_FOCUSED);
        SetListItemState(hList, 1, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
        SelectListBoxRow(hBox, -1, false);
        SelectListBoxRow(hBox, 1, true);
    });
    click(hList, listRow(3), MK_LBUTTON | MK_SHIFT);
    click(hBox, boxRow(3), MK_LBUTTON | MK_SHIFT);
    for (int i = 0; i < 7; ++i) {
        const bool bExpected = i >= 1 && i <= 3;
        EXPECT_EQ(program.Run([=] { return GetListItemState(hList, i, LVIS_SELECTED) != 0; }), bExpected) << i;
        EXPECT_EQ(program.Run([=] { return IsListBoxSel(hBox, i); }), bExpected) << i;
    }
}

TEST(List, AddsUpTheSmallStepsOfATouchpad)
{
    GuiProgram program;
    program.Main();
    const HWND hList = program.Run([] {
        const HWND h = MakeChild(CLASS_LISTBOX, "", 0, {10, 10, 200, 110}, 1);
        for (int i = 0; i < 50; ++i)
            AddListBoxText(h, Number(i).c_str());
        return h;
    });
    const auto top = [=] { return GetListBoxTop(hList); };
    for (int i = 0; i < 7; ++i)
        program.Wheel(hList, 20, 20, -15);
    EXPECT_EQ(program.Run(top), 2);
    program.Wheel(hList, 20, 20, -15);
    EXPECT_EQ(program.Run(top), 3);
    program.Wheel(hList, 20, 20, 30);   // the other way starts anew
    EXPECT_EQ(program.Run(top), 3);
}

TEST(List, FindsTheWholeNameThatIsTyped)
{
    GuiProgram program;
    program.Main();
    const std::pair<const char*, int> cases[] = {{"right", 0}, {"right h", 2}};
    for (const auto& [szTyped, nRow] : cases) {
        const HWND hList = program.Run([] {
            const HWND h = MakeChild(CLASS_LISTBOX, "", 0, {10, 10, 200, 110}, 1);
            for (const char* szText : {"Right", "Right Arm", "Right Hand"})
                AddListBoxText(h, szText);
            SetFocus(h);
            return h;
        });
        program.Type(szTyped);
        EXPECT_EQ(program.Run([=] { return GetListBoxSel(hList); }), nRow) << szTyped;
        program.Run([=] { DestroyWindow(hList); });
    }
}

TEST(Tree, AsksAndTells)
{
    GuiProgram program;
    program.Main();
    HWND hTree = nullptr;
    HTREEITEM hA = nullptr, hB = nullptr, hInner = nullptr;
    program.Run([&] {
        hTree = MakeChild(CLASS_TREE, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_EDITLABELS, {10, 10, 310, 200}, 1);
        hA = InsertTreeItem(hTree, "A", 0, 0);
        hInner = InsertTreeItem(hTree, "inner", 0, 0, hA);
        hB = InsertTreeItem(hTree, "B", 0, 0);
        LogNotices();
    });
    const auto click = [&](HTREEITEM hItem, UINT nFlags = MK_LBUTTON) {
        const POINT at = Middle(program.Run([=] { return GetTreeItemRect(hTree, hItem, true); }));
        program.Click(hTree, at.x, at.y, nFlags);
        return program.Run(TakeLog);
    };
    const auto selected = [&] { return program.Run([=] { return GetTreeNextItem(hTree, nullptr, TVGN_CARET); }); };
    EXPECT_EQ(click(hA), (Log{"selecting A", "selected A", "click"}));
    program.Run([] { g_Answers[TVN_SELCHANGING] = 1; });
    EXPECT_EQ(click(hB), (Log{"selecting B", "click"}));
    EXPECT_EQ(selected(), hA) << "refused";
    program.Run([] { g_Answers.clear(); });
    EXPECT_EQ(click(hB, MK_RBUTTON), Log{"right"});
    EXPECT_EQ(selected(), hA) << "a right click selects nothing";

    program.Key(VK_RIGHT);
    program.Key(VK_RIGHT);
    EXPECT_EQ(program.Run(TakeLog), (Log{"expanding A", "selecting inner", "selected inner"}));

    // label edit: taken, refused, cancelled
    const auto edit = [&](const char* szText, UINT nLastKey) {
        program.Key(VK_F2);
        program.Type(szText);
        program.Key(nLastKey);
        return program.Run(TakeLog);
    };
    program.Run([] { g_Answers[TVN_ENDLABELEDIT] = 1; });
    EXPECT_EQ(edit("new", VK_RETURN), (Log{"edit", "edited new"}));
    EXPECT_EQ(program.Run([=] { return GetTreeItemText(hTree, hInner); }), "new");
    program.Run([] { g_Answers[TVN_ENDLABELEDIT] = 0; });
    edit("other", VK_RETURN);
    EXPECT_EQ(edit("third", VK_ESCAPE), (Log{"edit", "cancelled"}));
    program.Run([=] {
        EditTreeLabel(hTree, hB);
        EditTreeLabel(hTree, hInner);
    });
    program.Key(VK_ESCAPE);
    EXPECT_EQ(program.Run(TakeLog), (Log{"edit", "edit", "cancelled", "cancelled"}));
    EXPECT_EQ(program.Run([=] { return GetTreeItemText(hTree, hInner); }), "new");

    // a second click edits the row, unless something else follows at once
    constexpr DWORD nLongEnough = 600;
    click(hInner);
    click(hA);
    Sleep(nLongEnough);
    EXPECT_EQ(program.Run(TakeLog), Log());
    click(hA);
    Sleep(nLongEnough);
    EXPECT_EQ(program.Run(TakeLog), Log{"edit"});
    program.Key(VK_ESCAPE);
    program.Run(TakeLog);

    const POINT from = Middle(program.Run([=] { return GetTreeItemRect(hTree, hB, true); }));
    program.Drag(hTree, {from, {from.x + 2, from.y}, {from.x + 20, from.y}});
    EXPECT_EQ(program.Run(TakeLog), (Log{"selecting B", "selected B", "drag"}));
    EXPECT_TRUE(program.Run([=] { return DeleteTreeItem(hTree, TVI_ROOT) && GetTreeCount(hTree) == 0; }));
}

TEST(Slider, PlacesTicksAndTellsCodes)
{
    GuiProgram program;
    program.Main();
    HWND hSlider = nullptr;
    program.Run([&] {
        hSlider = MakeChild(CLASS_SLIDER, "", TBS_AUTOTICKS, {10, 10, 277, 40}, 1);   // 240 pixels between the first and the last tick
        SetSliderRange(hSlider, 0, 120);
        LogNotices();
    });
    EXPECT_EQ(program.Run([=] { return GetSliderTicPos(hSlider, 0); }), 15);
    EXPECT_EQ(program.Run([=] { return GetSliderTicPos(hSlider, 118); }), 251);
    program.Click(hSlider, 200, 10);
    EXPECT_EQ(program.Run(TakeLog), (Log{"scroll 3 0", "scroll 8 0"}));
    EXPECT_EQ(program.Run([=] { return GetSliderPos(hSlider); }), 24);
    program.Key(VK_LEFT);
    EXPECT_EQ(program.Run(TakeLog), (Log{"scroll 0 0", "scroll 8 0"}));
    program.Drag(hSlider, {{13 + 46, 10}, {13 + 100, 10}});
    EXPECT_EQ(program.Run(TakeLog), (Log{"scroll 5 50", "scroll 4 50", "scroll 8 0"}));

    // held beside the thumb, it comes to the pointer and stays there
    program.Run([=] { SetSliderPos(hSlider, 0); });
    program.Press(hSlider, 13 + 30, 10);
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    EXPECT_EQ(program.Run(TakeLog), (Log{"scroll 3 0"}));
    program.Release(hSlider, 13 + 30, 10);
    EXPECT_EQ(program.Run(TakeLog), Log{"scroll 8 0"});
}

TEST(Spin, CountsTowardsTheUpperEndOfItsRange)
{
    GuiProgram program;
    program.Main();
    HWND hEdit = nullptr, hSpin = nullptr;
    program.Run([&] {
        hEdit = MakeChild(CLASS_EDIT, "5", 0, {10, 10, 100, 32}, 1);
        hSpin = MakeChild(CLASS_SPIN, "", UDS_AUTOBUDDY | UDS_SETBUDDYINT | UDS_ARROWKEYS, {100, 10, 116, 32}, 2);
    });
    program.Click(hSpin, 8, 4);
    EXPECT_EQ(program.Text(hEdit), "4") << "the range starts as 100 down to 0";
    program.Run([=] { SetSpinRange(hSpin, 0, 6); });
    for (int i = 0; i < 3; ++i)
        program.Click(hSpin, 8, 4);
    EXPECT_EQ(program.Text(hEdit), "6");
    program.Run([=] { SetFocus(hEdit); });
    program.Key(VK_DOWN);
    EXPECT_EQ(program.Text(hEdit), "5");
}

TEST(Button, RadioButtonsOfAGroupExcludeOneAnother)
{
    GuiProgram program;
    program.Main();
    std::vector<HWND> buttons;
    program.Run([&] {
        for (int i = 0; i < 4; ++i)
            buttons.push_back(MakeChild(CLASS_BUTTON, "Choice", BS_AUTORADIOBUTTON | (i == 0 || i == 2 ? WS_GROUP : 0),
                                        {10, 10 + 25 * i, 150, 30 + 25 * i}, i));
        LogNotices();
    });
    for (const int i : {0, 1, 3, 3})
        program.Click(buttons[size_t(i)], 8, 10);
    EXPECT_EQ(program.Run(TakeLog), (Log{"click 0", "click 1", "click 3", "click 3"}));
    std::vector<int> checks;
    for (const HWND h : buttons)
        checks.push_back(program.Run([=] { return GetButtonCheck(h); }));
    EXPECT_EQ(checks, (std::vector<int>{0, 1, 0, 1}));
}

TEST(Button, ThatHidesWhilePressedKeepsNoLaterClick)
{
    GuiProgram program;
    program.Main();
    HWND hStop = nullptr, hOther = nullptr;
    program.Run([&] {
        hStop = MakeChild(CLASS_BUTTON, "Stop", BS_PUSHBUTTON, {10, 10, 150, 30}, 1);
        hOther = MakeChild(CLASS_BUTTON, "Other", BS_PUSHBUTTON, {10, 40, 150, 60}, 2);
    });
    program.Press(hStop, 5, 5);
    program.Run([=] { ShowWindow(hStop, SW_HIDE); });   // as when a play ends
    program.Release(hStop, 5, 5);
    program.Run(LogNotices);
    program.Click(hOther, 5, 5);
    EXPECT_EQ(program.Run(TakeLog), Log{"click 2"});
}

TEST(ScrollBar, StaysWhereTheProgramPutsIt)
{
    GuiProgram program;
    program.Main();
    HWND hBar = nullptr;
    program.Run([&] {
        hBar = MakeChild(CLASS_SCROLLBAR, "", SBS_HORZ, {10, 10, 210, 26}, 1);
        SetScrollBarInfo(hBar, {0, 200000, 1000, 100000, 0});
        LogNotices();
    });
    program.Click(hBar, 195, 8);
    EXPECT_EQ(program.Run(TakeLog), (Log{"scroll 1 0", "scroll 8 0"}));
    EXPECT_EQ(program.Run([=] { return GetScrollBarPos(hBar); }), 100000);
}

TEST(ComboBox, TellsTheUsersChoiceOnly)
{
    GuiProgram program;
    program.Main();
    HWND hCombo = nullptr;
    int nChanges = 0;
    program.Run([&] {
        hCombo = MakeChild(CLASS_COMBOBOX, "", CBS_DROPDOWNLIST, {10, 10, 150, 210}, 1);
        for (const char* sz : {"하나", "둘", "셋"})
            SetComboData(hCombo, AddComboText(hCombo, sz), sz[0]);
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
            nChanges += nMessage == WM_COMMAND && HIWORD(wParam) == CBN_SELCHANGE;
            return false;
        };
        EXPECT_EQ(GetComboSel(hCombo), -1);
        SetComboSel(hCombo, 0);
        RECT rect;
        GetClientRect(hCombo, &rect);
        EXPECT_EQ(rect.bottom, 22) << "the rest of the height is the list's";
    });
    EXPECT_EQ(nChanges, 0);
    program.Click(hCombo, 50, 10);
    EXPECT_TRUE(program.WaitFor([=] { return IsComboListShown(hCombo); }));
    program.Key(VK_DOWN);
    program.Key(VK_RETURN);
    EXPECT_TRUE(program.WaitFor([=] { return !IsComboListShown(hCombo); }));
    EXPECT_EQ(program.Text(hCombo), "둘");
    EXPECT_EQ(nChanges, 1);
    program.Run([] { g_OnMessage = nullptr; });
}
