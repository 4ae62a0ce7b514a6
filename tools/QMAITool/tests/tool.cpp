/*
 * Drives the AI script tool through its own windows and checks the result in the panes, in
 * CAIToolData and in the files on disk. Each test calls Launch; many then pick a unit in
 * ID_PANE_CHAR_LIST and one of its elements or calls in ID_PANE_AI_SETTING. Lambdas given to Run
 * read or change the program's state and finish before the test goes on. Files a test adds are
 * written before Launch, and an Answer is set before the action that raises the message box, whose
 * text Boxes then yields.
 */
#include "AIToolData.h"
#include "fixture.h"
#include "resource.h"
#include "toolkit.h"
#include "wholesaves.h"
#include <algorithm>

/// Finds rows of the panes by their texts.
class ToolTest : public StartFolder
{
protected:
    // Walks the rows in display order and takes the first whose text is exactly szText, so a
    // changed unit shown as "*Spearman" is not found as "Spearman". TVGN_NEXTVISIBLE skips the
    // children of collapsed items, so their parent must be expanded first.
    POINT GetTreeRow(HWND hTree, const char* szText)
    {
        return m_pProgram->Run([=]() -> POINT {
            for (HTREEITEM h = GetTreeNextItem(hTree, nullptr, TVGN_ROOT); h; h = GetTreeNextItem(hTree, h, TVGN_NEXTVISIBLE)) {
                if (GetTreeItemText(hTree, h) != szText)
                    continue;
                const RECT rect = GetTreeItemRect(hTree, h, true);
                return {rect.left + 5, (rect.top + rect.bottom) / 2};
            }
            // The failure is recorded but the test goes on, and ClickRow then clicks at 0, 0;
            // later failures may simply follow from this one.
            ADD_FAILURE() << "no row " << szText;
            return {0, 0};
        });
    }

    void ClickRow(HWND hTree, const char* szText)
    {
        const POINT at = GetTreeRow(hTree, szText);
        m_pProgram->Click(hTree, at.x, at.y);
    }
};

TEST_F(ToolTest, DragsAFunctionIntoAnElementAndSavesItsValue)
{
    Launch();
    GuiProgram& program = *m_pProgram;
    const HWND hUnits = GetControl(ID_PANE_CHAR_LIST, IDC_TREE);
    const HWND hElements = GetControl(ID_PANE_AI_SETTING, IDC_TREE);
    const HWND hFunctions = GetControl(ID_PANE_FUNCTION_LIST, IDC_FUNCTION_LIST);
    const HWND hText = GetControl(ID_PANE_DESCRIPTION, IDC_DESCRIPTION);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    ClickRow(hUnits, "Spearman");
    ClickRow(hElements, "Default");
    EXPECT_EQ(program.Text(hText).substr(0, 5), "Keeps");
    const RECT from = program.Run([=] { return GetListItemRect(hFunctions, FindListItem(hFunctions, -1, "HoldPlace.ai_func", true)); });
    // Drag takes its points relative to one window, the function list, so the drop point found in
    // the element tree is turned into screen and then into list coordinates.
    POINT to = GetTreeRow(hElements, "Default");
    program.Run([&] {
        ClientToScreen(hElements, &to);
        ScreenToClient(hFunctions, &to);
    });
    const POINT start = {from.left + 60, from.top + 8};
    // Adding the row height selects the row below first. The Ctrl click on HoldPlace would then
    // leave two rows selected in a list that allows several.
    program.Click(hFunctions, start.x, start.y + from.bottom - from.top);
    program.Click(hFunctions, start.x, start.y, MK_LBUTTON | MK_CONTROL);
    EXPECT_EQ(program.Run([=] { return GetListSelectedCount(hFunctions); }), 1);   // as many as can be dragged
    // The two short steps stay on the row, at 40 and 20 pixels from its left edge, and are long
    // enough for a drag to start before the mouse leaves for the tree.
    program.Drag(hFunctions, {start, {start.x - 20, start.y}, {start.x - 40, start.y}, to});
    EXPECT_EQ(program.Run([=] { return GetTreeItemText(hUnits, GetTreeNextItem(hUnits, nullptr, TVGN_CARET)); }), "*Spearman");
    EXPECT_FALSE(program.Run([=] { return IsWindowEnabled(hText); }));   // a function's text is not ours

    auto* pGrid =
        static_cast<CXTPPropertyGrid*>(program.Run([&] { return CWnd::FromHandle(GetControl(ID_PANE_PROPERTY, IDC_PROPERTY_GRID)); }));
    const RECT value = program.Run([=] { return pGrid->GetCategories().at(0)->GetChildren().at(0)->GetValueRect(); });
    program.Click(pGrid->m_hWnd, value.left + 5, value.top + 5);
    program.Type("850");
    program.Command(ID_FILE_SAVE);   // takes over what is still being typed
    EXPECT_EQ(program.Run([=] { return GetTreeItemText(hUnits, GetTreeNextItem(hUnits, nullptr, TVGN_CARET)); }), "Spearman");
    const std::string script = ReadText(program.GetFolder() + "\\Data\\AI\\Unit\\Spearman_Default.ai");
    EXPECT_NE(script.find("#include_ai \"Function\\HoldPlace.ai_func\"\n"), std::string::npos);
    // The call stands directly before AI_FUNC_END, so a function dropped on the element goes
    // behind the calls it already had.
    EXPECT_NE(script.find("\t\tHoldPlace 850 \n\tAI_FUNC_END"), std::string::npos) << script;
}

TEST_F(ToolTest, MovesTheChosenCallAndAsksBeforeAFileGoes)
{
    // Z is the control: it starts with the calls of Default, must keep them while Default is
    // reordered, and is then the file to be removed.
    WriteBytes(Drive("Data/AI/Unit/Spearman_Z.ai"), ReadBytes(Drive("Data/AI/Unit/Spearman_Default.ai")));   // the same calls
    Launch();
    GuiProgram& program = *m_pProgram;
    const CString strOther = program.GetFolder() + "\\Data\\AI\\Unit\\Spearman_Z.ai";
    const HWND hElements = GetControl(ID_PANE_AI_SETTING, IDC_TREE);
    ClickRow(GetControl(ID_PANE_CHAR_LIST, IDC_TREE), "Spearman");
    // Reads the order from the data, not from the tree. Both lookups are used without a check, so
    // szElement must name an existing element of Spearman.
    const auto getCalls = [&](const char* szElement) {
        return program.Run([=] {
            std::vector<CString> calls;
            for (const auto& pFunction : CAIToolData::GetInstance()->FindUnit("Spearman")->FindElement(szElement)->m_Functions)
                calls.push_back(pFunction->m_strFileName);
            return calls;
        });
    };
    const std::vector<CString> before = getCalls("Default");
    // The rotate below reaches begin() + 3, so fewer than three calls have to end the test here.
    ASSERT_GT(before.size(), 2u);
    program.Run([=] {
        ExpandTreeItem(hElements, GetTreeNextItem(hElements, GetTreeNextItem(hElements, nullptr, TVGN_ROOT), TVGN_CHILD), TVE_EXPAND);
    });
    ClickRow(hElements, before[0].c_str());
    const auto command = [&](UINT nID) { program.Run([=] { SendMessage(GetParent(hElements), WM_COMMAND, nID, 0); }); };
    for (int i = 0; i < 2; ++i)
        command(ID_DOWN);
    std::vector<CString> moved = before;
    // Two steps down for the first call: a, b, c, d becomes b, c, a, d.
    std::rotate(moved.begin(), moved.begin() + 1, moved.begin() + 3);
    EXPECT_EQ(getCalls("Default"), moved);
    EXPECT_EQ(getCalls("Z"), before);

    ClickRow(hElements, "Z");
    // No comes first because the file must still be there for Yes.
    for (const int nAnswer : {IDNO, IDYES}) {
        if (nAnswer == IDYES)   // who only presses Return keeps it
            program.Answer(nAnswer);
        command(ID_REMOVE);
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 1u);
        EXPECT_NE(boxes[0].find("Spearman_Z.ai"), CString::npos);
        // _access returns 0 while the file exists, so this expects the file to be there after No
        // and waits for it to go after Yes.
        EXPECT_TRUE(program.WaitFor([&] { return (_access(strOther.c_str(), 0) == 0) == (nAnswer == IDNO); }));
    }
}

TEST_F(ToolTest, ARemovedCallLeavesTheNextOneInView)
{
    Launch();
    GuiProgram& program = *m_pProgram;
    const HWND hElements = GetControl(ID_PANE_AI_SETTING, IDC_TREE);
    ClickRow(GetControl(ID_PANE_CHAR_LIST, IDC_TREE), "Spearman");
    program.Run([=] {
        ExpandTreeItem(hElements, GetTreeNextItem(hElements, GetTreeNextItem(hElements, nullptr, TVGN_ROOT), TVGN_CHILD), TVE_EXPAND);
    });
    ClickRow(hElements, "TroopCommand.ai_func");
    program.Run([=] { SendMessage(GetParent(hElements), WM_COMMAND, ID_REMOVE, 0); });
    // The selection has to move to the call that followed the removed one, and the description
    // pane has to change with it.
    const HTREEITEM hNext = program.Run([=] { return GetTreeNextItem(hElements, nullptr, TVGN_CARET); });
    EXPECT_EQ(program.Run([=] { return GetTreeItemText(hElements, hNext); }), "BattleMelee_Type1.ai_func");
    EXPECT_EQ(program.Text(GetControl(ID_PANE_DESCRIPTION, IDC_DESCRIPTION)).substr(0, 6), "Fights");
    EXPECT_EQ(program.Run([=] { return EditTreeLabel(hElements, hNext); }), nullptr);   // a function isn't renamed here
}

TEST_F(ToolTest, ShowsTheDescriptionOfWhatWasClickedLast)
{
    Launch();
    const HWND hElements = GetControl(ID_PANE_AI_SETTING, IDC_TREE);
    const HWND hFunctions = GetControl(ID_PANE_FUNCTION_LIST, IDC_FUNCTION_LIST);
    const HWND hText = GetControl(ID_PANE_DESCRIPTION, IDC_DESCRIPTION);
    ClickRow(GetControl(ID_PANE_CHAR_LIST, IDC_TREE), "Spearman");
    const RECT row = m_pProgram->Run([=] { return GetListItemRect(hFunctions, FindListItem(hFunctions, -1, "HoldPlace.ai_func", true)); });
    // In the second round neither click changes a selection, so a pane that listened to selection
    // changes alone would keep the old text.
    for (int i = 0; i < 2; ++i) {   // the second time both are selected already
        ClickRow(hElements, "Default");
        EXPECT_EQ(m_pProgram->Text(hText).substr(0, 5), "Keeps") << i;
        EXPECT_TRUE(m_pProgram->Run([=] { return IsWindowEnabled(hText); })) << i;
        m_pProgram->Click(hFunctions, row.left + 60, row.top + 8);
        EXPECT_EQ(m_pProgram->Text(hText).substr(0, 4), "Runs") << i;
    }
}

TEST_F(ToolTest, EachScriptBelongsToOneUnit)
{
    // The name can be read two ways: unit Slinger with element Prop_Night, or unit Slinger_Prop
    // with element Night. Until Slinger_Prop exists the first applies; adding it must move the
    // script to the longer unit name, not show it under both.
    std::filesystem::copy(Linux("Data/AI/Unit/Archer_Default.ai"), Linux("Data/AI/Unit/Slinger_Prop_Night.ai"));
    Launch();
    m_pProgram->Main();
    m_pProgram->Run([] {
        CAIToolData& data = *CAIToolData::GetInstance();
        EXPECT_TRUE(data.FindUnit("Slinger")->FindElement("Prop_Night"));
        data.AddUnit("Slinger_Prop");
        EXPECT_FALSE(data.FindUnit("Slinger")->FindElement("Prop_Night"));
        EXPECT_TRUE(data.FindUnit("Slinger_Prop")->FindElement("Night"));
    });
}

TEST_F(ToolTest, AsksBeforeChangesAreLost)
{
    Launch();
    GuiProgram& program = *m_pProgram;
    const HWND hMain = program.Main();
    ClickRow(GetControl(ID_PANE_CHAR_LIST, IDC_TREE), "Archer");
    ClickRow(GetControl(ID_PANE_AI_SETTING, IDC_TREE), "Default");
    const HWND hText = GetControl(ID_PANE_DESCRIPTION, IDC_DESCRIPTION);
    program.Click(hText, 5, 5);
    program.Type("한 ");
    const std::string path = program.GetFolder() + "\\Data\\AI\\Unit\\Archer_Default.ai";

    // Three attempts to close follow: Cancel keeps the window, Yes with a read-only file keeps it
    // too, and Yes with a writable file ends the program.
    program.Answer(IDCANCEL);
    // Posted, not sent, so Run returns without waiting for the box that WM_CLOSE brings up.
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Save the changed AI scripts?"});
    EXPECT_TRUE(program.Run([=] { return IsWindow(hMain); }));
    SetFileAttributesA(path.c_str(), FILE_ATTRIBUTE_READONLY);
    program.Answer(IDYES);
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    const std::vector<CString> boxes = program.Boxes();   // it could not be saved, so the program stays
    ASSERT_EQ(boxes.size(), 2u);
    EXPECT_NE(boxes[1].find("Save Error < .\\Data\\AI\\Unit\\Archer_Default.ai >"), CString::npos) << boxes[1];
    SetFileAttributesA(path.c_str(), FILE_ATTRIBUTE_NORMAL);
    program.Answer(IDYES);
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    EXPECT_TRUE(program.WaitForEnd());
    EXPECT_NE(ReadText(path).find("한 Shoots"), std::string::npos);
}

TEST_F(ToolTest, OpeningAndClosingChangesNoFile)
{
    Launch();
    // Choosing a unit and an element fills the panes, and that must not count as an edit.
    ExpectFolderStays([&] {
        ClickRow(GetControl(ID_PANE_CHAR_LIST, IDC_TREE), "Archer");
        ClickRow(GetControl(ID_PANE_AI_SETTING, IDC_TREE), "Default");
    });
}

TEST_F(ToolTest, NoSaveLosesWork)
{
    Launch();
    ClickRow(GetControl(ID_PANE_CHAR_LIST, IDC_TREE), "Archer");
    ClickRow(GetControl(ID_PANE_AI_SETTING, IDC_TREE), "Default");
    const HWND hText = GetControl(ID_PANE_DESCRIPTION, IDC_DESCRIPTION);
    // Adds another x on each call and leaves it unconfirmed in the edit field, so the save has to
    // fetch it from there.
    const auto change = [&] {
        m_pProgram->Click(hText, 5, 5);
        m_pProgram->Type("x");
    };
    ExpectWholeSaves(*m_pProgram, {"Data/AI/Unit/Archer_Default.ai"}, change, [&] { m_pProgram->Command(ID_FILE_SAVE); });
}

TEST_F(ToolTest, PanesAreAsWideAtEachStart)
{
    std::vector<int> widths;
    for (int nStart = 0; nStart < 4; ++nStart) {
        m_pProgram.reset();
        Launch();
        const HWND hUnits = GetControl(ID_PANE_CHAR_LIST, IDC_TREE);
        widths.push_back(m_pProgram->Run([=] {
            RECT client;
            GetClientRect(hUnits, &client);
            // Done after the measurement: starts 0 and 1 are measured with the description pane
            // docked, 2 and 3 with it floating, and the unit pane must be equally wide in all
            // four.
            if (nStart == 1)   // from then on
                static_cast<CToolFrame*>(AfxGetMainWnd())->GetPaneManager()->FindPane(ID_PANE_DESCRIPTION)->Float(true);
            return int(client.right);
        }));
    }
    EXPECT_EQ(widths, std::vector<int>(4, widths[0]));
}

TEST_F(ToolTest, KeepsItsPanesWhereTheyWereLeft)
{
    const auto findPane = [](UINT nID) { return static_cast<CToolFrame*>(AfxGetMainWnd())->GetPaneManager()->FindPane(nID); };
    // The first start finds the description pane docked and floats it; the second has to find it
    // floating.
    for (const bool bSecond : {false, true}) {
        m_pProgram.reset();
        Launch();
        m_pProgram->Main();
        m_pProgram->Run([&] {
            EXPECT_EQ(findPane(ID_PANE_DESCRIPTION)->IsFloating(), bSecond);
            EXPECT_FALSE(findPane(ID_PANE_PROPERTY)->IsClosed());
            findPane(ID_PANE_DESCRIPTION)->Float(true);
            EXPECT_TRUE(findPane(ID_PANE_DESCRIPTION)->IsFloating());
        });
    }
}

TEST_F(ToolTest, PanesComeBackAsHighAsTheyWere)
{
    Launch();
    m_pProgram->Main();
    CXTPDockingPaneManager& panes = *m_pProgram->Run([] { return static_cast<CToolFrame*>(AfxGetMainWnd())->GetPaneManager(); });
    const auto getHeight = [&](UINT nID) {
        return m_pProgram->Run([&] {
            RECT client;
            GetClientRect(panes.FindPane(nID)->GetWindow()->m_hWnd, &client);
            return int(client.bottom);
        });
    };
    for (const UINT nID : {ID_PANE_AI_SETTING, ID_PANE_PROPERTY, ID_PANE_FUNCTION_LIST, ID_PANE_DESCRIPTION}) {
        // Measured once and compared twice, so a drift adds up: going from 200 to 202 after
        // docking passes, but 204 after closing and showing does not.
        const int nHeight = getHeight(nID);
        m_pProgram->Run([&] { panes.FindPane(nID)->Float(true); });
        m_pProgram->Run([&] { panes.FindPane(nID)->Float(false); });
        EXPECT_NEAR(getHeight(nID), nHeight, 3) << nID << " floated";
        m_pProgram->Run([&] { panes.ClosePane(nID); });
        m_pProgram->Run([&] { panes.ShowPane(nID); });
        EXPECT_NEAR(getHeight(nID), nHeight, 3) << nID << " was closed";
    }
}

TEST_F(ToolTest, DialogsFit)
{
    Launch();
    m_pProgram->Main();
    ExpectDialogsFit(*m_pProgram);
}
