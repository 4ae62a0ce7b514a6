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

TEST(TriggerClipboard, ItemsKeepTheirVariablesAndTriggersByName)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        const auto number = [](int n, int nDefinition) {
            TWTriggerDefaultData value;
            value.SetType(TWTriggerDefaultData::TW_TG_TYPE_INT);
            value.SetInt(n);
            value.m_nDefIndex = nDefinition;
            return value;
        };
        const auto fill = [](TWTriggerManager& manager, const std::vector<std::string>& names) {
            for (const std::string& name : names) {
                TWTriggerDefaultData value;
                value.SetType(TWTriggerDefaultData::TW_TG_TYPE_STRING);
                value.SetString(name.c_str());
                manager.m_Variables.emplace_back(new CTwTriggerVariable)->AddValue(value);
                manager.AddTrigger(name.c_str());
            }
        };
        TWTriggerManager here(false), there(false);
        fill(here, {"Ford", "Hill", "Hill", "Camp"});
        fill(there, {"Hill", "Camp", "Hill", "길 [2]"});
        TriggerClipboard clipboard;
        const struct
        {
            int nHere, nThere;
        } cases[] = {{0, -1}, {1, 0}, {2, 2}, {3, 1}, {-1, -1}};
        for (const auto& c : cases) {
            CTwTrigger from, to;
            CTwTriggerAction action;
            action.m_nType = ACT_TRIGGER_ACTIVATE;
            action.AddParam(number(c.nHere, -1));
            action.AddParam(number(c.nHere, VARIABLE_DEFINITION));
            action.AddParam(number(c.nHere, COMPARE_DEFINITION));
            from.AddAction(action);
            clipboard.SetManager(&here);
            clipboard.CopyActions(&from, {0});
            clipboard.SetManager(&there);
            clipboard.PasteActions(to.m_Actions);
            ASSERT_EQ(to.m_Actions.size(), 1u);
            const std::vector<TWTriggerDefaultData>& params = to.m_Actions[0]->m_Params;
            EXPECT_EQ(params[0].GetInt(), c.nThere) << c.nHere;
            EXPECT_EQ(params[1].GetInt(), c.nThere) << c.nHere;
            EXPECT_EQ(params[2].GetInt(), c.nHere);
        }
    });
}
