#include "TWMapToolView.h"
#include "TWTriggerTreeView.h"
#include "TriggerContentView.h"
#include "fixture.h"
#include "triggerids.h"
#include "twdiagnostics.h"
#include <cstring>

/// The trigger page on a map with an area, three troops, a variable and four triggers.
class TriggerEditor : public MapTool
{
protected:
    TriggerEditor()
    {
        Start();
        m_pProgram->Run([] {
            Doc().CreateArea(1000, 1000, 3000, 4000);
            strcpy(Doc().m_Areas.GetItems()[0]->szName, "Ford");
            for (const char* szName : {"Vanguard", "Riders", "Hillmen"})
                AddTroop(szName);
            Doc().m_Map.SetTextTableName("UserTextTable0000_KOR.txt");
            Doc().m_Map.SetTroopAIScript("Greyford.vxs");

            Manager().AddVariableDefault();
            Manager().m_Variables[0]->m_Values[CTwTriggerVariable::NAME].SetString("stage");

            Manager().AddTrigger("Opening");
            AddAction(ACT_TIME_MARK, {0});
            Manager().AddTrigger("Contact");
            AddCondition(CON_TROOP_ATTACKED, {"Vanguard"});
            AddAction(ACT_MESSAGE_SAY, {6, 2002});
            Manager().AddTrigger("Flank");
            AddCondition(CON_VAR, {0, 1, 0});
            AddCondition(CON_TIME_ELAPSED_FROM_MARK, {0, 60, 4});
            AddAction(ACT_AISET, {"Hillmen", 14});
            AddAction(ACT_POINT_TROOP_ON, {"Hillmen", 40});
            Manager().AddTrigger("Victory");
            AddCondition(CON_COMPARE_TROOP_HP, {"Hillmen", 0, 4});
            AddAction(ACT_MISSION_COMPLETED, {});
            Doc().UpdateAllViews(nullptr, HINT_TRIGGERS);
            CMainFrame::Get()->ActivatePage(1);
        });
        m_hTree = m_pProgram->Run([] { return Doc().FindView<CTWTriggerTreeView>()->m_hWnd; });
    }

    HWND Control(UINT nID)
    {
        const HWND hPage = m_pProgram->Run([] { return ::GetWindow(Doc().FindView<CTriggerContentView>()->m_hWnd, GW_CHILD); });
        return m_pProgram->Child(hPage, nID);
    }
    void ClickRow(HWND hList, int nRow, UINT nFlags = MK_LBUTTON)
    {
        const POINT point = RowPoint(hList, nRow);
        m_pProgram->Click(hList, point.x, point.y, nFlags);
    }
    void OpenRow(HWND hList, int nRow)
    {
        ClickRow(hList, nRow);
        m_pProgram->Key(VK_RETURN);
    }
    POINT RowPoint(HWND hList, int nRow)
    {
        const RECT row = m_pProgram->Run([=] { return GetListItemRect(hList, nRow); });
        return {row.left + 70, (row.top + row.bottom) / 2};
    }
    POINT TreeRow(const char* szText)
    {
        const RECT rect = m_pProgram->Run([=, this]() -> RECT {
            for (HTREEITEM hItem = GetTreeNextItem(m_hTree, nullptr, TVGN_ROOT); hItem;
                 hItem = GetTreeNextItem(m_hTree, hItem, TVGN_NEXTVISIBLE))
                if (GetTreeItemText(m_hTree, hItem) == szText)
                    return GetTreeItemRect(m_hTree, hItem, true);
            return {0, 0, 0, 0};
        });
        EXPECT_NE(rect.bottom, 0) << "no row " << szText;
        return {rect.left + 10, (rect.top + rect.bottom) / 2};
    }
    void ClickTree(const char* szText)
    {
        const POINT point = TreeRow(szText);
        m_pProgram->Click(m_hTree, point.x, point.y);
    }
    /// In a list box
    void ClickText(HWND hList, const char* szText)
    {
        const RECT row = m_pProgram->Run([=]() -> RECT {
            const int nRow = FindListBoxText(hList, -1, szText, true);
            EXPECT_GE(nRow, 0) << szText;
            SetListBoxTop(hList, nRow);
            return GetListBoxItemRect(hList, nRow);
        });
        m_pProgram->Click(hList, row.left + 10, (row.top + row.bottom) / 2);
    }
    std::vector<CString> Rows(UINT nList)
    {
        const HWND hList = Control(nList);
        return m_pProgram->Run([=] {
            std::vector<CString> rows;
            for (int i = 0; i < GetListItemCount(hList); ++i)
                rows.push_back(GetListItemText(hList, i, 1));
            return rows;
        });
    }

    HWND m_hTree = nullptr;
};

TEST_F(TriggerEditor, ConditionsAreMadeFromTemplates)
{
    GuiProgram& program = *m_pProgram;
    ClickTree("1 - Contact");
    const std::vector<CString> before = {"[Vanguard] 부대가 공격받는다", "Add new condition"};
    EXPECT_EQ(Rows(ID_CONDITIONS), before);

    // Escape leaves no trace of a new one, nor of another kind for the old one.
    OpenRow(Control(ID_CONDITIONS), 1);
    program.Key(VK_ESCAPE);
    OpenRow(Control(ID_CONDITIONS), 0);
    program.Click(Control(ID_CONDITION_SEARCH), 5, 5);
    program.Type("12");
    program.Key(VK_ESCAPE);
    EXPECT_EQ(Rows(ID_CONDITIONS), before);

    program.Run([] { Doc().SetModifiedFlag(false); });
    for (const UINT nKey : {VK_ESCAPE, VK_RETURN}) {
        OpenRow(Control(ID_CONDITIONS), 0);
        program.Key(nKey);
        EXPECT_FALSE(program.Run([] { return Doc().IsModified(); }));   // it was only looked at
    }
    OpenRow(Control(ID_CONDITIONS), 0);
    program.Click(Control(ID_CONDITION_SEARCH), 5, 5);
    program.Type("12");
    program.Run([] { Doc().SetModifiedFlag(false); });   // saved meanwhile
    program.Key(VK_ESCAPE);
    EXPECT_TRUE(program.Run([] { return Doc().IsModified(); }));
    program.Run([] { Doc().SetModifiedFlag(false); });
    OpenRow(Control(ID_CONDITIONS), 1);
    EXPECT_TRUE(program.Run([] { return Doc().IsModified(); }));   // it stays, also when the user goes on elsewhere
    program.Click(Control(ID_CONDITION_SEARCH), 5, 5);
    program.Type("12");   // a troop in an area
    program.DoubleClick(Control(ID_CONDITION_PARAM), 5, 5);
    const HWND hTroops = program.Top("Select Troop");
    ClickText(program.Child(hTroops, IDC_PLACE_LIST), "Riders");
    program.Key(VK_RETURN);
    program.DoubleClick(Control(ID_CONDITION_PARAM + 1), 5, 5);
    const HWND hAreas = program.Top("Select Area");
    ClickText(program.Child(hAreas, IDC_PLACE_LIST), "Ford");
    program.Click(program.Child(hAreas, IDC_PLACE_SELECT), 5, 5);
    program.DoubleClick(Control(ID_CONDITION_PARAM), 5, 5);   // a look at where the troop stands
    program.Top("Select Troop");
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Text(Control(ID_SENTENCE)), "[Riders] 부대가 [Ford] 구역 안에 있다");
    program.Key(VK_RETURN);
    EXPECT_EQ(Rows(ID_CONDITIONS), (std::vector<CString>{before[0], "[Riders] 부대가 [Ford] 구역 안에 있다", before[1]}));

    // Numbers are typed, choices are chosen.
    ClickTree("2 - Flank");
    OpenRow(Control(ID_ACTIONS), 1);
    program.Click(Control(ID_ACTION_PARAM + 1), 5, 5);
    program.Type("30");   // takes the old number's place, as after a Tab
    program.Click(Control(ID_COMPLETE), 5, 5);
    EXPECT_EQ(Rows(ID_ACTIONS)[1], "[Hillmen] 부대를 [30]초 동안 표시한다");
    OpenRow(Control(ID_ACTIONS), 1);
    program.Key(VK_TAB);
    program.Key(VK_TAB);
    program.Type("1234567890");
    program.Click(Control(ID_COMPLETE), 5, 5);
    EXPECT_EQ(Rows(ID_ACTIONS)[1], "[Hillmen] 부대를 [123456789]초 동안 표시한다");
    OpenRow(Control(ID_ACTIONS), 1);
    const HWND hKind = Control(ID_ACTION_KIND);
    program.Run([=] { SetFocus(hKind); });
    program.Type("6");   // not 60, the next one that begins so
    EXPECT_EQ(program.Run([=] { return GetComboSel(hKind); }), 5);
    program.Key(VK_ESCAPE);

    const CString strMap = program.GetFolder() + "\\maps\\Other.twmap";
    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_SAVE_AS);
    EXPECT_FALSE(program.Run([] { return Doc().IsModified(); }));
    TWTriggerManager saved(false);
    ASSERT_TRUE(saved.LoadBinary((program.GetFolder() + "\\maps\\Other.twtrg").c_str()));
    EXPECT_STREQ(saved.m_Triggers[1]->m_Conditions[1]->m_Params[1].GetString(), "Ford");
    EXPECT_EQ(saved.m_Triggers[2]->m_Actions[1]->m_Params[1].GetInt(), 123456789);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(TriggerEditor, RowsAreCopiedMovedAndJoined)
{
    GuiProgram& program = *m_pProgram;
    ClickTree("2 - Flank");
    const std::vector<CString> conditions = Rows(ID_CONDITIONS);
    ASSERT_EQ(conditions.size(), 3u);

    // copied below themselves, then the first onto the last
    const HWND hList = Control(ID_CONDITIONS);
    ClickRow(hList, 0);
    ClickRow(hList, 1, MK_LBUTTON | MK_SHIFT);
    program.Key('C', MK_CONTROL);
    ClickRow(hList, 2);
    program.Key('V', MK_CONTROL);
    const CString &a = conditions[0], &b = conditions[1], &strLast = conditions[2];
    EXPECT_EQ(Rows(ID_CONDITIONS), (std::vector<CString>{a, b, a, b, strLast}));
    program.Drag(hList, {RowPoint(hList, 0), RowPoint(hList, 1), RowPoint(hList, 3)});
    EXPECT_EQ(Rows(ID_CONDITIONS), (std::vector<CString>{b, a, a, b, strLast}));

    // "or" is for neighbours; the game joins conditions that both have a group
    const auto groups = [] {
        std::vector<int> result;
        for (const auto& pCondition : Manager().m_Triggers[2]->m_Conditions)
            result.push_back(pCondition->m_nGroup);
        return result;
    };
    ClickRow(hList, 1);
    ClickRow(hList, 3, MK_LBUTTON | MK_CONTROL);
    EXPECT_FALSE(program.Run([hOr = Control(ID_OR)] { return IsWindowEnabled(hOr); }));
    ClickRow(hList, 2);
    ClickRow(hList, 3, MK_LBUTTON | MK_CONTROL);
    program.Click(Control(ID_OR), 5, 5);
    EXPECT_EQ(program.Run(groups), (std::vector{-1, -1, 3, 3}));
    ClickRow(hList, 0);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(groups), (std::vector{-1, 2, 2}));
    ClickRow(hList, 2);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(groups), (std::vector{-1, -1}));

    // two actions onto another trigger, which gets copies
    const HWND hActions = Control(ID_ACTIONS);
    const std::vector<CString> actions = Rows(ID_ACTIONS);
    ClickRow(hActions, 0);
    ClickRow(hActions, 1, MK_LBUTTON | MK_CONTROL);
    const POINT target = program.Run([this, point = TreeRow("3 - Victory"), hActions]() mutable {
        ClientToScreen(m_hTree, &point);
        ScreenToClient(hActions, &point);
        return point;
    });
    program.Drag(hActions, {RowPoint(hActions, 0), RowPoint(hActions, 1), target});
    EXPECT_EQ(Rows(ID_ACTIONS), actions);
    ClickTree("3 - Victory");
    const std::vector<CString> victory = Rows(ID_ACTIONS);
    ASSERT_EQ(victory.size(), 4u);
    EXPECT_EQ(victory[1], actions[0]);
    EXPECT_EQ(victory[2], actions[1]);

    // switched off, and on again
    program.Click(Control(ID_TOGGLE_ALL_ITEMS), 5, 5);
    EXPECT_FALSE(program.Run([] { return Manager().m_Triggers[3]->IsActive(); }));
    ClickRow(Control(ID_ACTIONS), 0);
    program.Click(Control(ID_TOGGLE_ITEMS), 5, 5);
    EXPECT_TRUE(program.Run([] { return Manager().m_Triggers[3]->m_Actions[0]->IsEnabled(); }));
}

TEST_F(TriggerEditor, WhatWasCutStaysUntilSomethingElseIsCopied)
{
    GuiProgram& program = *m_pProgram;
    ClickTree("2 - Flank");
    const std::vector<CString> actions = Rows(ID_ACTIONS);
    ClickRow(Control(ID_ACTIONS), 0);
    ClickRow(Control(ID_ACTIONS), 1, MK_LBUTTON | MK_SHIFT);
    program.Key('X', MK_CONTROL);
    EXPECT_EQ(Rows(ID_ACTIONS).size(), 1u);
    ClickTree("3 - Victory");
    const auto slip = [&](UINT nList, int nRow) {   // a click whose hand is not quite still
        const HWND hList = Control(nList);
        const POINT from = RowPoint(hList, nRow), to = {from.x + 12, from.y + 2};
        program.Drag(hList, {from, to, to});
    };
    slip(ID_CONDITIONS, 0);
    slip(ID_CONDITIONS, 1);   // the row for a new one
    slip(ID_ACTIONS, 0);
    slip(ID_ACTIONS, 1);
    program.Key('C', MK_CONTROL);   // of nothing
    program.Key('V', MK_CONTROL);
    EXPECT_EQ(Rows(ID_ACTIONS), (std::vector<CString>{Rows(ID_ACTIONS)[0], actions[0], actions[1], actions[2]}));
}

TEST_F(TriggerEditor, EditsLeaveAlternativesAlternatives)
{
    GuiProgram& program = *m_pProgram;
    ClickTree("2 - Flank");
    const HWND hList = Control(ID_CONDITIONS);
    ClickRow(hList, 0);
    ClickRow(hList, 1, MK_LBUTTON | MK_SHIFT);
    program.Click(Control(ID_OR), 5, 5);
    const auto alternatives = [] {   // conditions that the one below can stand for
        std::vector<int> result;
        for (int i = 0; i < CountItems(*Manager().m_Triggers[2], ITEM_CONDITION); ++i)
            if (IsAlternative(*Manager().m_Triggers[2], i))
                result.push_back(i);
        return result;
    };
    OpenRow(Control(ID_CONDITIONS), 2);   // a new one
    program.Key(VK_ESCAPE);
    EXPECT_EQ(program.Run(alternatives), std::vector{0});
    OpenRow(Control(ID_CONDITIONS), 0);
    program.Click(Control(ID_CONDITION_SEARCH), 5, 5);
    program.Type("12");
    EXPECT_EQ(program.Run(alternatives), std::vector{0});
    program.Key(VK_ESCAPE);
    EXPECT_EQ(program.Run(alternatives), std::vector{0});
    ClickRow(Control(ID_CONDITIONS), 1);
    program.Key('C', MK_CONTROL);
    program.Key('V', MK_CONTROL);   // between them
    EXPECT_EQ(program.Run(alternatives), (std::vector{0, 1}));
    ClickRow(Control(ID_CONDITIONS), 1);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(alternatives), std::vector{0});
}

/// Conditions as letters, alternatives in brackets, switched-off ones as capitals: "(ab)C(de)". A minus keeps groups apart.
static void SetConditions(CTwTrigger& trigger, const std::string& text)
{
    int nGroup = -1;
    for (const char c : text)
        if (c == '(' || c == ')') {
            nGroup = c == '(' ? 0 : -1;
        } else {
            CTwTriggerCondition condition;
            condition.m_nType = tolower(c);
            condition.m_nGroup = nGroup;
            trigger.AddCondition(condition);
            trigger.m_Conditions.back()->m_nDisabled = isupper(c) != 0;
        }
}

static std::string GetConditions(const CTwTrigger& trigger)
{
    std::string text;
    for (int i = 0; i < CountItems(trigger, ITEM_CONDITION); ++i) {
        const CTwTriggerCondition& condition = *trigger.m_Conditions[size_t(i)];
        const bool bAbove = i > 0 && IsAlternative(trigger, i - 1), bBelow = IsAlternative(trigger, i);
        text += !bAbove && bBelow ? "(" : "";
        const bool bSeparator = condition.m_nType == CON_INPUTSTICK_NEUTRAL && !condition.IsEnabled();
        text += char(bSeparator ? '-' : condition.IsEnabled() ? condition.m_nType : toupper(condition.m_nType));
        text += bAbove && !bBelow ? ")" : "";
    }
    return text;
}

TEST(TriggerGroups, StayApartUntilTheConditionBetweenThemIsDeletedTwice)
{
    const struct
    {
        std::string before;
        std::vector<int> rows;
        int nTarget;   // -1: they are deleted
        std::string after;
    } cases[] = {
        {"(ab)c(de)", {2}, -1, "(ab)-(de)"},    {"(ab)C(de)", {2}, -1, "(abde)"},       {"(ab)cf(de)", {2, 3}, -1, "(ab)-(de)"},
        {"(ab)cf(de)", {2}, -1, "(ab)f(de)"},   {"(ab)c(de)", {1, 2}, -1, "a(de)"},     {"(ab)c(de)f(gh)", {2, 3, 4, 5}, -1, "(ab)-(gh)"},
        {"(abc)d", {1}, -1, "(ac)d"},           {"(ab)c(de)", {0, 1, 2, 3, 4}, -1, ""}, {"(ab)c(de)", {2}, 0, "c(ab)-(de)"},
        {"(ab)C(de)", {2}, 0, "C(ab)-(de)"},    {"(ab)c(de)f", {2}, 5, "(ab)-(de)cf"},  {"(ab)c(de)", {2}, 4, "(ab)-(dce)"},
        {"(ab)c(de)", {0, 1}, 3, "c(ab)-(de)"}, {"(abc)d(ef)", {0}, 4, "(bc)da(ef)"},   {"d(abc)", {3}, 1, "d(cab)"},
    };
    for (const auto& c : cases) {
        CTwTrigger trigger;
        SetConditions(trigger, c.before);
        if (c.nTarget == -1)
            RemoveItems(trigger, ITEM_CONDITION, c.rows);
        else
            MoveItems(trigger, ITEM_CONDITION, c.rows, c.nTarget);
        EXPECT_EQ(GetConditions(trigger), c.after) << c.before << ", row " << c.rows[0] << " to " << c.nTarget;
    }
}

TEST(TriggerGroups, TheButtonJoinsTwoAndTheirGroup)
{
    const struct
    {
        const char *szBefore, *szAfter;
        int nUpper;
    } cases[] = {{"abc", "a(bc)", 1},        {"a(bc)", "abc", 1},        {"(ab)c", "(abc)", 1},
                 {"a(bc)", "(abc)", 0},      {"(abcd)", "(ab)cd", 1},    {"(abc)", "a(bc)", 0},
                 {"(ab)cd", "(ab)-(cd)", 2}, {"ab(cd)", "(ab)-(cd)", 0}, {"(ab)c(de)", "(abc)-(de)", 1}};
    for (const auto& c : cases) {
        CTwTrigger trigger;
        SetConditions(trigger, c.szBefore);
        ToggleAlternative(trigger, c.nUpper);
        EXPECT_EQ(GetConditions(trigger), c.szAfter) << c.szBefore << ' ' << c.nUpper;
    }
}

TEST_F(TriggerEditor, NamesMayHoldBrackets)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] { Doc().Rename(REFERENCE_TROOP, Doc().m_Troops.FindByName("Hillmen")->szName, "Men [of the] hills"); });
    for (int i = 0; i < 3; ++i) {
        ClickTree("1 - Contact");
        ClickTree("2 - Flank");
        EXPECT_EQ(Rows(ID_ACTIONS)[1], "[Men [of the] hills] 부대를 [40]초 동안 표시한다");
    }
}

TEST_F(TriggerEditor, VariablesKeepTheirReferences)
{
    GuiProgram& program = *m_pProgram;
    ClickTree("Variable list");
    OpenRow(Control(ID_VARIABLES), 1);
    program.Type("kills");
    program.Key(VK_RETURN);
    EXPECT_EQ(Rows(ID_VARIABLES), (std::vector<CString>{"stage", "kills", "Add new condition"}));
    program.Key(VK_UP);
    program.Key(VK_RETURN);   // opens the one above
    EXPECT_EQ(program.Text(Control(ID_VARIABLE_PARAM)), "stage");
    program.Type("s");
    program.Key(VK_ESCAPE);
    OpenRow(Control(ID_VARIABLES), 2);   // a new one
    program.Type("hits");
    program.Key(VK_ESCAPE);
    EXPECT_EQ(Rows(ID_VARIABLES), (std::vector<CString>{"stage", "kills", "Add new condition"}));
    const HWND hList = Control(ID_VARIABLES);
    program.Drag(hList, {RowPoint(hList, 1), RowPoint(hList, 1), RowPoint(hList, 0)});
    EXPECT_EQ(Rows(ID_VARIABLES), (std::vector<CString>{"kills", "stage", "Add new condition"}));
    ClickTree("2 - Flank");
    EXPECT_EQ(Rows(ID_CONDITIONS)[0].find("변수 [stage]"), 0u) << Rows(ID_CONDITIONS)[0];
}

TEST_F(TriggerEditor, TheSelectedVariablesGo)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        for (const char* szName : {"kills", "hits"}) {
            Manager().AddVariableDefault();
            Manager().m_Variables.back()->m_Values[CTwTriggerVariable::NAME].SetString(szName);
        }
    });
    ClickTree("Variable list");
    const HWND hList = Control(ID_VARIABLES);
    ClickRow(hList, 2);
    for (int i = 0; i < 2; ++i)   // on and off again
        ClickRow(hList, 1, MK_LBUTTON | MK_CONTROL);
    program.Answer(IDYES);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Delete \"hits\"?\nUndo does not bring it back."});
    EXPECT_EQ(Rows(ID_VARIABLES), (std::vector<CString>{"stage", "kills", "Add new condition"}));
    ClickRow(hList, 0);
    ClickRow(hList, 1, MK_LBUTTON | MK_SHIFT);
    program.Answer(IDYES);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Delete 2 rows?\nUndo does not bring it back.\nThese triggers use it:\n2 - Flank"});
    EXPECT_EQ(Rows(ID_VARIABLES), std::vector<CString>{"Add new condition"});
}

TEST_F(TriggerEditor, TriggersChangeTheirOrder)
{
    GuiProgram& program = *m_pProgram;
    const auto names = [] {
        CString strNames;
        for (const auto& pTrigger : Manager().m_Triggers)
            strNames += CString(pTrigger->m_szName) + ' ';
        return strNames;
    };
    const POINT root = TreeRow("Trigger list");
    program.DoubleClick(m_hTree, root.x, root.y);
    program.Click(Control(ID_TRIGGER_NAME), 5, 5);
    program.Key('A', MK_CONTROL);
    program.Type("La");
    program.Run([] { Doc().UpdateAllViews(nullptr, HINT_TRIGGERS); });   // as saving does
    program.Type("st");
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Run(names), "Opening Contact Flank Victory Last ");

    program.Run([] { Manager().m_Triggers[1]->m_Actions[0]->m_nDisabled = 1; });
    program.Run([] { CMainFrame::Get()->PostMessage(WM_COMMAND, ID_TRIGGER_SORT); });
    const HWND hDialog = program.Top("Trigger Change"), hList = program.Child(hDialog, IDC_TEXT_LIST);
    ClickText(hList, "Contact - TRUE");
    program.Click(program.Child(hDialog, IDC_TRIGGER_UP), 5, 5);
    program.Click(program.Child(hDialog, IDC_TRIGGER_UP), 5, 5);   // stays at the top
    EXPECT_EQ(program.Run(names), "Contact Opening Flank Victory Last ");
    EXPECT_FALSE(program.Run([] { return Manager().m_Triggers[0]->m_Actions[0]->IsEnabled(); }));
    program.Key('C', MK_CONTROL);
    program.Click(program.Child(hDialog, IDC_TRIGGER_DOWN), 5, 5);   // another stands in its place
    program.Click(program.Child(hDialog, IDC_TRIGGER_UP), 5, 5);
    program.Click(program.Child(hDialog, IDC_TRIGGER_DOWN), 5, 5);
    ClickText(hList, "Last - TRUE");
    program.Key('V', MK_CONTROL);
    ClickText(hList, "Victory - TRUE");
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(names), "Opening Contact Flank Contact Last ");
    EXPECT_FALSE(program.Run([] { return Manager().m_Triggers[3]->m_Actions[0]->IsEnabled(); }));
    program.Key('C', MK_CONTROL);   // nothing is selected: what was copied before stays
    program.Key('V', MK_CONTROL);
    EXPECT_EQ(program.Run(names), "Contact Opening Contact Flank Contact Last ");
    program.Click(program.Child(hDialog, IDC_TRIGGER_CLOSE), 5, 5);
    TreeRow("4 - Contact");
}

TEST_F(TriggerEditor, AnotherMapLetsGoOfWhatIsEdited)
{
    GuiProgram& program = *m_pProgram;
    const auto newMap = [&] {
        program.Run([] { Doc().SetModifiedFlag(false); });
        program.Command(ID_FILE_NEW);
        program.Top("TWMapTool - Map Size -");
        program.Key(VK_RETURN);
        EXPECT_TRUE(program.Run([] { return Manager().m_Triggers.empty(); }));
        EXPECT_TRUE(program.Run([] { return CMainFrame::Get()->ActivatePage(1); }));   // the new map is shown
        EXPECT_EQ(Rows(ID_CONDITIONS), std::vector<CString>());
    };
    const CString strMap = program.GetFolder() + "\\maps\\Stage.twmap";
    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_SAVE_AS);
    ClickTree("1 - Contact");
    OpenRow(Control(ID_ACTIONS), 0);
    newMap();
    ClickTree("Variable list");
    OpenRow(Control(ID_VARIABLES), 0);
    program.Type("kills");
    newMap();
    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_OPEN);
    program.Run([] { CMainFrame::Get()->ActivatePage(1); });
    ClickTree("1 - Contact");
    EXPECT_EQ(Rows(ID_CONDITIONS).size(), 2u);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(TriggerEditor, DeletingAsksFirst)
{
    GuiProgram& program = *m_pProgram;
    const auto count = [] { return Manager().m_Triggers.size(); };
    const size_t nBefore = program.Run(count);
    ClickTree("1 - Contact");
    program.Answer(IDNO);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(count), nBefore);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Delete trigger 1 - Contact?\nUndo does not bring it back."});
    program.Answer(IDYES);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(count), nBefore - 1);
}

TEST_F(TriggerEditor, NamesThatAreGoneAreReported)
{
    GuiProgram& program = *m_pProgram;
    const std::vector<CString> allIsWell = {"All triggers find their names, and battles know what they ask and do."};
    program.Command(ID_TEST_TRIGGER);
    EXPECT_EQ(program.Boxes(), allIsWell);
    program.Run([] {
        Doc().SelectTroop(Doc().m_Troops.FindByName("Vanguard"));
        Doc().DeleteSelectedTroop();
    });
    program.Boxes();
    program.Command(ID_TEST_TRIGGER);
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_FALSE(boxes.empty());
    EXPECT_EQ(boxes[0].find("\nTroopName:Vanguard\n"), 0u) << boxes[0];

    // Its name is empty now. Nothing was chosen for the new ones, or what has gone since.
    program.Run([] {
        AddAction(ACT_EFFECTFX_SET, {-1, "", 0});
        AddAction(ACT_MESSAGE_SHOW, {-1});
        AddAction(ACT_MESSAGE_SHOW, {29999});
        AddAction(ACT_TRIGGER_ACTIVATE, {4});
        AddAction(ACT_TRIGGER_ACTIVATE, {3});
        AddAction(ACT_VAR_SET, {1, 0});
        AddAction(ACT_AISET, {"Hillmen", 99});
        AddAction(ACT_SET_GUARDIAN_TROOP, {"Hillmen", 2, 0, 14});   // of the third hero
        AddAction(ACT_TIME_MARK, {15});
    });
    program.Command(ID_TEST_TRIGGER);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"These name nothing, or nothing that can do it:\n"
                                                    "1 - Contact: CON_TROOP_ATTACKED: Troop\n"
                                                    "3 - Victory: ACT_EFFECTFX_SET: Effect, Area\n"
                                                    "3 - Victory: ACT_MESSAGE_SHOW: Text number\n"
                                                    "3 - Victory: ACT_MESSAGE_SHOW: Text number\n"
                                                    "3 - Victory: ACT_TRIGGER_ACTIVATE: Trigger\n"
                                                    "3 - Victory: ACT_VAR_SET: Variable\n"
                                                    "3 - Victory: ACT_AISET: AI\n"
                                                    "3 - Victory: ACT_SET_GUARDIAN_TROOP: Player (0 or 1)\n"
                                                    "3 - Victory: ACT_TIME_MARK: Mark (0 to 14)"});

    program.Run([] {
        Manager().m_Triggers.back()->m_Actions.clear();
        AddAction(ACT_CAM_SET, {1});
        AddAction(ACT_CAM_SET, {99});
        AddAction(ACT_EFFECT_FOG, {2, 0});
        AddAction(ACT_EFFECT_FOG, {99, 0});
        constexpr int nTent = 9;
        Doc().m_Props.SelectKind(nTent);
        strcpy(Doc().m_Props.Place({5000, 0, 12000}).at(0)->szName, "Tent");
        AddAction(ACT_GATE_OPEN, {"Tent"});
        AddAction(ACT_DESTROY_BRIDGE, {"Tent"});
    });
    program.Command(ID_TEST_TRIGGER);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"These name nothing, or nothing that can do it:\n"
                                                    "1 - Contact: CON_TROOP_ATTACKED: Troop\n"
                                                    "3 - Victory: ACT_CAM_SET: Camera\n"
                                                    "3 - Victory: ACT_EFFECT_FOG: Light set\n"
                                                    "3 - Victory: ACT_GATE_OPEN: Gate\n"
                                                    "3 - Victory: ACT_DESTROY_BRIDGE: Prop"});
}

TEST_F(TriggerEditor, AKindThatTheListLacksCanBecomeItsFirst)
{
    m_pProgram->Run([] { Manager().m_Triggers[0]->m_Actions[0]->m_nType = ACTION_COUNT; });
    ClickTree("0 - Opening");
    OpenRow(Control(ID_ACTIONS), 0);
    EXPECT_EQ(m_pProgram->Text(Control(ID_ACTION_KIND)), "");
    m_pProgram->Key(VK_DOWN);
    EXPECT_EQ(m_pProgram->Run([] { return Manager().m_Triggers[0]->m_Actions[0]->m_nType; }), ACT_AI_DISABLE);
}

TEST_F(TriggerEditor, NewThingsDoNotTakeTheNamesOfThoseThatAreGone)
{
    m_pProgram->Run([] {
        AddCondition(CON_TROOP_ATTACKED, {"Troop3"});
        AddAction(ACT_POINT_AREA_ON, {"NewArea0001", 5});
        AddAction(ACT_AISETPATH, {"Path0", 0});
        AddAction(ACT_DESTROY_BRIDGE, {"Prop0"});
        Doc().CreateTroop(5000, 5000, 7000, 8000);
        EXPECT_STREQ(Doc().m_Troops.GetItems().back()->szName, "Troop4");
        Doc().CreateArea(5000, 5000, 7000, 8000);
        EXPECT_STREQ(Doc().m_Areas.GetItems().back()->szName, "NewArea0002");
        Doc().m_Paths.BeginLine({1000, 0, 1000});
        Doc().m_Paths.SetLastPoint(0, {9000, 0, 1000});
        Doc().m_Paths.FinishLine();
        EXPECT_STREQ(Doc().m_Paths.GetLines()[0].szName, "Path1");
        CTwMapProp prop;
        prop.nParam[0] = 1;
        Doc().m_Props.NameSettings({&prop});
        EXPECT_STREQ(prop.szName, "Prop1");
    });
}

TEST_F(TriggerEditor, OfTwoWithOneNameTriggersFollowTheFirst)
{
    m_pProgram->Run([] {
        const auto& troops = Doc().m_Troops.GetItems();
        strcpy(troops[1]->szName, "Hillmen");   // before the third, as in an older map
        const auto getMeant = [] { return std::string(Manager().m_Triggers[3]->m_Conditions[0]->m_Params[0].GetString()); };
        Doc().Rename(REFERENCE_TROOP, troops[2]->szName, "Others");
        EXPECT_EQ(getMeant(), "Hillmen");
        Doc().Rename(REFERENCE_TROOP, troops[1]->szName, "Riders");
        EXPECT_EQ(getMeant(), "Riders");
    });
}

TEST_F(TriggerEditor, SavingTellsOnceThatValuesAreMissing)
{
    m_pProgram->Run([] {
        Manager().AddTrigger("Begun");
        AddCondition(CON_COMPARE_TROOP_HP, {"", -1, -1});
        AddAction(ACT_POINT_TROOP_ON, {"Hillmen", -1});
    });
    m_pProgram->ChooseFile((m_pProgram->GetFolder() + "\\maps\\Begun.twmap").c_str());
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(),
              std::vector<CString>{
                  "The map is saved. Its triggers lack 3 values. On the page \"Trigger\", Build > \"Test trigger..\" says where."});
    EXPECT_STREQ(TwGetAssertText(), "");   // would show with the next picture of the map
}

TEST_F(TriggerEditor, WhatBattlesDoNotKnowIsReported)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        AddCondition(CON_FORCE_ELIMINATED, {});
        AddAction(ACT_ADD_OBJECTIVE, {});
        AddAction(ACT_BGM_PLAY, {});
        AddAction(ACT_TROOP_INVULNERABLE, {"Riders"});
    });
    program.Command(ID_TEST_TRIGGER);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"These do nothing in a battle:\n3 - Victory: CON_FORCE_ELIMINATED\n"
                                                    "3 - Victory: ACT_ADD_OBJECTIVE\n3 - Victory: ACT_BGM_PLAY\n"
                                                    "3 - Victory: ACT_TROOP_INVULNERABLE"});
}

TEST_F(TriggerEditor, WhatBattlesDoNotKnowIsMarkedInTheLists)
{
    m_pProgram->Run([] {
        for (const char* szLanguage : {"KOR", "JPN"}) {
            setenv("TARNWELL_LANGUAGE", szLanguage, 1);
            const TWTriggerManager manager(true);
            const CString strKnown = manager.m_ConditionTemplates.at(CON_VAR)->m_szCaption;
            const CString strUnknown = manager.m_ConditionTemplates.at(CON_TROOP_ENGAGED)->m_szCaption;
            const CString strMark = strUnknown.substr(strUnknown.rfind(" ("));
            EXPECT_EQ(strKnown.find(strMark), CString::npos);
            for (const auto& pCondition : manager.m_ConditionTemplates)
                EXPECT_EQ(strstr(pCondition->m_szCaption, strMark.c_str()) == nullptr,
                          IsKnownInBattle(TRIGGER_CONDITION(pCondition->m_nType)))
                    << szLanguage << ' ' << pCondition->m_szCaption;
            for (const auto& pAction : manager.m_ActionTemplates)
                EXPECT_EQ(strstr(pAction->m_szCaption, strMark.c_str()) == nullptr, IsKnownInBattle(TRIGGER_ACTION(pAction->m_nType)))
                    << szLanguage << ' ' << pAction->m_szCaption;
        }
        unsetenv("TARNWELL_LANGUAGE");
    });
}

TEST_F(TriggerEditor, EffectsThatWereMadeMeanwhileAreOffered)
{
    const auto countEffects = [this] { return m_pProgram->Run([] { return TWTriggerComboData::GetInstance()->GetComboCount("FXID"); }); };
    const int nBefore = countEffects();
    m_pProgram->Run([] {
        const std::filesystem::path list = std::filesystem::current_path() / "data/FxList.txt";
        std::filesystem::remove(list);   // a link to that of the starter data
        std::filesystem::copy_file(RUN_DIR "/data/FxList.txt", list);
        std::ofstream(list, std::ios::app) << "900 \"mine.tfx\"\n";
        AddAction(ACT_EFFECTFX_SET, {0, "Ford", 0});
        Doc().UpdateAllViews(nullptr, HINT_TRIGGERS);
    });
    ClickTree("3 - Victory");
    OpenRow(Control(ID_ACTIONS), 1);
    EXPECT_EQ(countEffects(), nBefore + 1);
}

TEST_F(TriggerEditor, AnOpenActionOffersTheAIOfTheMapsNewScript)
{
    GuiProgram& program = *m_pProgram;
    ClickTree("2 - Flank");
    OpenRow(Control(ID_ACTIONS), 0);
    const HWND hAI = Control(ID_ACTION_PARAM + 1);
    program.Run([=] {
        SetFocus(hAI);
        Doc().m_Map.SetTroopAIScript("Greyford.vxs");
        strcpy(Doc().m_Troops.FindByName("Hillmen")->szName, "Clans");
        Manager().RenameReferences(REFERENCE_TROOP, "Hillmen", "Clans");
        Doc().UpdateAllViews(nullptr, HINT_TRIGGERS);
    });
    program.Wheel(hAI, 5, 5, -120);
    EXPECT_EQ(program.Text(hAI), "14 Line");
    EXPECT_EQ(program.Text(Control(ID_SENTENCE)), "[Clans] 부대에 AI [Line]");
    program.Key(VK_DOWN);
    EXPECT_EQ(program.Text(Control(ID_SENTENCE)), "[Clans] 부대에 AI [Guard]");
}

TEST_F(TriggerEditor, AfterALookAtTheMapOneGoesOnWhereOneWas)
{
    GuiProgram& program = *m_pProgram;
    const auto getTab = [](int nPage) {
        auto* pTabs = Doc().FindView<CTWMapToolView>();
        const POINT point = Middle(pTabs->GetTabRect(nPage));
        return std::pair(pTabs->m_hWnd, point);
    };
    ClickTree("2 - Flank");
    for (const UINT nID : {ID_CONDITIONS, ID_TRIGGER_NAME}) {
        program.Click(Control(nID), 70, 5);
        for (const int nPage : {CTWMapToolView::PAGE_MAP, CTWMapToolView::PAGE_TRIGGER}) {
            const auto [hTabs, point] = program.Run([=] { return getTab(nPage); });
            program.Click(hTabs, point.x, point.y);
        }
        EXPECT_EQ(program.Run([] { return GetFocus(); }), Control(nID));
    }
}

TEST_F(TriggerEditor, TextsAreChosenByWhatTheySay)
{
    GuiProgram& program = *m_pProgram;
    ClickTree("1 - Contact");
    OpenRow(Control(ID_ACTIONS), 0);
    program.DoubleClick(Control(ID_ACTION_PARAM + 1), 5, 5);
    const HWND hDialog = program.Top("Text"), hList = program.Child(hDialog, IDC_TEXT_LIST);
    EXPECT_EQ(program.Text(program.Child(hDialog, IDC_TEXT_ID)), "2002");
    const CString strRow = program.Run([=] { return GetListBoxText(hList, 0); });
    ClickText(hList, strRow.c_str());
    program.Click(program.Child(hDialog, IDC_TEXT_EXIT), 5, 5);
    EXPECT_EQ(program.Text(Control(ID_SENTENCE)), "[CAPTAIN] 말: 글 [2000]");

    program.DoubleClick(Control(ID_ACTION_PARAM + 1), 5, 5);
    const HWND hAgain = program.Top("Text");
    program.DoubleClick(program.Child(hAgain, IDC_TEXT_ID), 5, 5);
    program.Type("2003");
    program.Click(program.Child(hAgain, IDC_TEXT_EXIT), 5, 5);
    EXPECT_EQ(program.Text(Control(ID_SENTENCE)), "[CAPTAIN] 말: 글 [2003]");
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}
