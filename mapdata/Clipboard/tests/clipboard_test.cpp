#include "TWTriggerManager.h"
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
