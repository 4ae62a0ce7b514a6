#include "TWTriggerManager.h"
#include "TWTriggerTypes.h"
#include "TriggerClipboard.h"
#include "guitest.h"

const ProgramResources g_Resources = {};

static LRESULT MainProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    if (nMessage == WM_DESTROY)
        PostQuitMessage(0);
    return DefWindowProc(hWnd, nMessage, wParam, lParam);
}

/// The clipboard belongs to a program with a window.
int WinMain(HINSTANCE, HINSTANCE, const char*, int nShow)
{
    WNDCLASSEX wc;
    wc.lpfnWndProc = MainProc;
    wc.lpszClassName = "MAIN";
    RegisterClassEx(&wc);
    ShowWindow(CreateWindowEx(0, "MAIN", "Triggers", WS_OVERLAPPEDWINDOW, 0, 0, 200, 100, nullptr, 0, nullptr, nullptr), nShow);
    MSG msg;
    while (GetMessage(&msg, nullptr, 0, 0))
        DispatchMessage(&msg);
    return 0;
}

TEST(TriggerClipboard, CarriesItemsToOtherTriggers)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        TWTriggerDefaultData text;
        text.SetType(TWTriggerDefaultData::TW_TG_TYPE_STRING);
        text.SetString("Ford");
        CTwTriggerCondition condition;
        condition.m_nType = 11;
        condition.m_nGroup = 2;
        condition.AddParam(text);
        CTwTrigger from, to;
        from.AddCondition(CTwTriggerCondition());
        from.AddCondition(condition);
        from.m_Conditions[1]->m_nDisabled = 1;

        TriggerClipboard clipboard;
        clipboard.CopyConditions(&from, {1});
        clipboard.PasteActions(to.m_Actions);
        clipboard.PasteConditions(to.m_Conditions);
        EXPECT_EQ(to.m_Actions.size(), 0u);
        ASSERT_EQ(to.m_Conditions.size(), 1u);
        EXPECT_EQ(to.m_Conditions[0]->m_nType, 11);
        EXPECT_EQ(to.m_Conditions[0]->m_nGroup, -1);
        EXPECT_TRUE(to.m_Conditions[0]->IsEnabled());
        EXPECT_STREQ(to.m_Conditions[0]->m_Params.at(0).GetString(), "Ford");

        clipboard.CopyConditions(&from, {});
        clipboard.PasteConditions(to.m_Conditions);
        EXPECT_EQ(to.m_Conditions.size(), 1u);

        TWTriggerManager manager(false);
        CTwTriggerVariable& variable = *manager.m_Variables.emplace_back(new CTwTriggerVariable);
        for (int i = 0; i < CTwTriggerVariable::valueCount; ++i)
            variable.AddValue(text);
        clipboard.SetManager(&manager);
        clipboard.CopyVariables({0});
        clipboard.PasteVariables(manager.m_Variables);
        ASSERT_EQ(manager.m_Variables.size(), 2u);
        EXPECT_STREQ(manager.m_Variables[1]->GetName(), "Ford");
    });
}

static TWTriggerDefaultData Number(int n, int nDefinition)
{
    TWTriggerDefaultData value;
    value.SetType(TWTriggerDefaultData::TW_TG_TYPE_INT);
    value.SetInt(n);
    value.m_nDefIndex = nDefinition;
    return value;
}

static TWTriggerDefaultData Text(const char* szText)
{
    TWTriggerDefaultData value;
    value.SetType(TWTriggerDefaultData::TW_TG_TYPE_STRING);
    value.SetString(szText);
    return value;
}

/// A variable and a trigger of each name.
static void Fill(TWTriggerManager& manager, const std::vector<const char*>& names)
{
    for (const char* szName : names) {
        manager.m_Variables.emplace_back(new CTwTriggerVariable)->AddValue(Text(szName));
        manager.AddTrigger(szName);
    }
}

/// It switches a trigger on, and names it, a variable of the same place and something that is neither.
static CTwTriggerAction MakeAction(int nPlace)
{
    CTwTriggerAction action;
    action.m_nType = ACT_TRIGGER_ACTIVATE;
    action.AddParam(Number(nPlace, -1));
    action.AddParam(Number(nPlace, VARIABLE_DEFINITION));
    action.AddParam(Number(nPlace, COMPARE_DEFINITION));
    return action;
}

static std::vector<int> PasteNumbers(TriggerClipboard& clipboard)
{
    CTwTrigger to;
    clipboard.PasteActions(to.m_Actions);
    std::vector<int> numbers;
    for (const auto& pAction : to.m_Actions)
        for (const TWTriggerDefaultData& param : pAction->m_Params)
            if (param.IsInteger())
                numbers.push_back(param.GetInt());
    return numbers;
}

TEST(TriggerClipboard, AnotherMapFindsVariablesAndTriggersByName)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        TWTriggerManager here(false), there(false);
        Fill(here, {"Ford", "Hill", "Hill", "Camp"});
        Fill(there, {"Hill", "Camp", "Hill", "길 [2]"});
        TriggerClipboard clipboard, other;
        clipboard.SetManager(&here);
        other.SetManager(&there);
        const struct
        {
            int nHere, nThere;
        } cases[] = {{0, -1}, {1, 0}, {2, 2}, {3, 1}, {-1, -1}};
        for (const auto& c : cases) {
            CTwTrigger from;
            from.AddAction(MakeAction(c.nHere));
            clipboard.CopyActions(&from, {0});
            EXPECT_EQ(PasteNumbers(other), (std::vector{c.nThere, c.nThere, c.nHere}));
        }
    });
}

TEST(TriggerClipboard, WhatWasCopiedFollowsItsMap)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        TWTriggerManager manager(false);
        Fill(manager, {"Hill", "Ford", "Hill", "Camp"});
        CTwTriggerAction action = MakeAction(2);
        action.AddParam(Text("Riders"));
        manager.m_Triggers[3]->AddAction(action);
        TriggerClipboard clipboard, other;
        clipboard.SetManager(&manager);
        other.SetManager(&manager);
        clipboard.CopyActions(manager.m_Triggers[3].get(), {0});
        manager.DeleteTrigger(3);   // what was cut is in the clipboard alone

        manager.m_Triggers[2]->SetName("Weir");
        manager.MoveTrigger(2, 1);
        manager.DeleteVariable(0);
        manager.RenameReferences(REFERENCE_TROOP, "Riders", "Hillmen");
        EXPECT_EQ(PasteNumbers(clipboard), (std::vector{1, 1, 2}));
        CTwTrigger to;
        clipboard.PasteActions(to.m_Actions);
        EXPECT_STREQ(to.m_Actions.at(0)->m_Params.at(3).GetString(), "Hillmen");
        EXPECT_EQ(PasteNumbers(other), (std::vector{0, 1, 2}));   // another program goes by the names

        // What another program copies takes its place, and so does another map.
        other.CopyActions(&to, {});
        EXPECT_EQ(PasteNumbers(clipboard), std::vector<int>());
        clipboard.CopyActions(&to, {0});
        manager.Clear();
        Fill(manager, {"Camp", "Hill", "Weir"});
        EXPECT_EQ(PasteNumbers(clipboard), (std::vector{2, 1, 2}));
    });
}
