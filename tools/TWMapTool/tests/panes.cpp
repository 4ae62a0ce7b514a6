#include "PropertyPane.h"
#include "TWMapToolView.h"
#include "TWMapTypes.h"
#include "fixture.h"

/// The panes beside a map with two troops and some props, one of each named in a trigger.
class MapToolPanes : public MapTool
{
protected:
    MapToolPanes()
    {
        Start();
        m_pProgram->Run([] {
            for (const char* szName : {"Bowmen", "Riders"})
                AddTroop(szName);
            Doc().SelectTroop(nullptr);
            Doc().m_Props.SelectKind(1);
            int nID = 0;
            for (const char* szName : {"Hut", "Bridge", "Gate", "Well"}) {
                CTwMapProp& prop = *Doc().m_Props.Place({5000.0f * float(nID + 1), 0, 20000}).at(0);
                strcpy(prop.szName, szName);
                prop.nID = nID++;
            }
            Doc().m_Props.SelectKind(-1);
            Manager().AddTrigger("Opening");
            AddAction(ACT_AISET, {"Bowmen", 14});
            AddAction(ACT_GATE_OPEN, {"Gate"});
            Doc().UpdateAllViews(nullptr);
        });
    }

    CXTPPropertyGrid* Grid(UINT nPane)
    {
        const HWND hPane = m_pProgram->Pane(nPane);
        return m_pProgram->Run([=] { return &dynamic_cast<CTWPropertyPane*>(CWnd::FromHandle(hPane))->GetGrid(); });
    }
    /// As the user does it: a click on the value, then keys.
    void Type(UINT nPane, UINT nItem, const char* szText)
    {
        CXTPPropertyGrid* pGrid = Grid(nPane);
        const RECT line = m_pProgram->Run([=] {
            pGrid->EnsureVisible(pGrid->FindItem(nItem));
            return pGrid->GetItemRect(pGrid->FindItem(nItem));
        });
        m_pProgram->Click(pGrid->m_hWnd, (line.left + line.right) * 3 / 4, (line.top + line.bottom) / 2);
        m_pProgram->Key('A', MK_CONTROL);
        m_pProgram->Key(VK_DELETE);
        m_pProgram->Type(szText);
        m_pProgram->Key(VK_RETURN);
    }
    /// By the button behind the value.
    HWND OpenDialog(UINT nItem, const char* szCaption)
    {
        ClickButton(nItem);
        return m_pProgram->Top(szCaption);
    }
    void ClickButton(UINT nItem)
    {
        CXTPPropertyGrid* pGrid = Grid(ID_PANE_PROPERTIES);
        const RECT line = m_pProgram->Run([=] {
            pGrid->EnsureVisible(pGrid->FindItem(nItem));
            return pGrid->GetItemRect(pGrid->FindItem(nItem));
        });
        m_pProgram->Click(pGrid->m_hWnd, line.right - 8, (line.top + line.bottom) / 2);
    }
    CString Shown(UINT nPane, UINT nItem)
    {
        return m_pProgram->Run([=, pGrid = Grid(nPane)] { return pGrid->FindItem(nItem)->GetValue(); });
    }
    /// Clicks the record's row in its pane.
    void ClickRow(UINT nPane, const char* szText)
    {
        const HWND hList = m_pProgram->Pane(nPane);
        const RECT row = m_pProgram->Run([=] { return GetListItemRect(hList, FindListItem(hList, -1, szText, true)); });
        ASSERT_NE(row.bottom, 0) << szText;
        m_pProgram->Click(hList, row.left + 10, (row.top + row.bottom) / 2);
    }
    /// Whether an action names it.
    static bool IsInTriggers(const char* szName)
    {
        for (const auto& pTrigger : Doc().m_Triggers.m_Triggers)
            for (const auto& pAction : pTrigger->m_Actions)
                for (TWTriggerDefaultData& param : pAction->m_Params)
                    if (strcmp(param.ToText(), szName) == 0)
                        return true;
        return false;
    }
};

TEST_F(MapToolPanes, TroopsChangeAsTheirPropertiesSay)
{
    enum : UINT
    {
        NAME = 3,
        UNIT_1 = 1001,
        AI_1 = 1011,
        COLUMNS = 2001,
        ROWS = 2002,
        SPACING = 2003,
        TEAM = 3001,
        SPEED = 3004,
        FACING = 3007
    };
    GuiProgram& program = *m_pProgram;
    program.Run([] { CMainFrame::Get()->ShowTroopPanes(); });

    // without a selection: what new troops begin with
    Type(ID_PANE_EXTENDED, TEAM, "3");
    EXPECT_EQ(program.Run([] { return Doc().m_TroopDefaults.nTeam; }), 3);
    Type(ID_PANE_EXTENDED, NAME, "Hero");   // each has its own
    EXPECT_EQ(Shown(ID_PANE_EXTENDED, NAME), "");

    ClickRow(ID_PANE_TROOPS, "Troop[Bowmen]");
    const auto getTroop = [] { return TWMapTroop(*Doc().m_Troops.GetSelected()); };
    EXPECT_EQ(Shown(ID_PANE_EXTENDED, UNIT_1), "Spearman");
    EXPECT_EQ(Shown(ID_PANE_EXTENDED, TEAM), "0");
    Type(ID_PANE_EXTENDED, TEAM, "1");
    const float fMiddle = (program.Run(getTroop).x0 + program.Run(getTroop).x1) / 2;
    Type(ID_PANE_EXTENDED, COLUMNS, "10");
    const TWMapTroop troop = program.Run(getTroop);
    EXPECT_EQ(troop.nTeam, 1);
    EXPECT_EQ(troop.x1 - troop.x0, 10 * 100 * (troop.nSpacing == -1 ? 5 : troop.nSpacing));
    EXPECT_EQ((troop.x0 + troop.x1) / 2, fMiddle);
    Type(ID_PANE_EXTENDED, ROWS, "4");
    const float fSpacing = (troop.x1 - troop.x0) / 10;
    const struct
    {
        const char* szFacing;
        float fColumnsX, fColumnsZ;   // how many columns wide and deep the rectangle is
    } ways[] = {{"East", 4, 10}, {"North", 10, 4}, {"South-west", 14 * 0.7071f, 14 * 0.7071f}, {"West", 4, 10}};
    for (const auto& way : ways) {
        program.Run([&, pGrid = Grid(ID_PANE_EXTENDED)] { pGrid->FindItem(FACING)->OnValueChanged(way.szFacing); });
        const TWMapTroop turned = program.Run(getTroop);
        EXPECT_NEAR(turned.x1 - turned.x0, way.fColumnsX * fSpacing, 1) << way.szFacing;
        EXPECT_NEAR(turned.z1 - turned.z0, way.fColumnsZ * fSpacing, 1) << way.szFacing;
    }
    Type(ID_PANE_EXTENDED, COLUMNS, "6");
    EXPECT_NEAR(program.Run(getTroop).z1 - program.Run(getTroop).z0, 6 * fSpacing, 1);
    EXPECT_NEAR(program.Run(getTroop).x1 - program.Run(getTroop).x0, 4 * fSpacing, 1);
    for (const UINT nID : {COLUMNS, SPEED}) {
        Type(ID_PANE_EXTENDED, nID, "2000000000");   // no more than the game takes
        EXPECT_EQ(Shown(ID_PANE_EXTENDED, nID), "100");
    }
    Type(ID_PANE_EXTENDED, SPACING, "0");   // all on one spot
    Type(ID_PANE_EXTENDED, COLUMNS, "10");
    EXPECT_GT(program.Run(getTroop).x1, program.Run(getTroop).x0);

    // another unit has other scripts
    program.Run([this, pGrid = Grid(ID_PANE_EXTENDED)] {
        pGrid->FindItem(AI_1)->OnValueChanged("Spearman_Default.ai");
        pGrid->FindItem(UNIT_1)->OnValueChanged("Archer");
        const std::vector<CString>& scripts = pGrid->FindItem(AI_1)->Constraints();
        ASSERT_FALSE(scripts.empty());
        EXPECT_EQ(scripts[0].find("Archer_"), 0u) << scripts[0];
        EXPECT_EQ(pGrid->FindItem(AI_1)->GetValue(), "-1");   // its usual one
    });

    // triggers follow a new name; one that is taken is refused
    Type(ID_PANE_EXTENDED, NAME, "Archers");
    EXPECT_STREQ(program.Run(getTroop).szName, "Archers");
    EXPECT_TRUE(program.Run([] { return IsInTriggers("Archers") && !IsInTriggers("Bowmen"); }));
    ClickRow(ID_PANE_TROOPS, "Troop[Archers]");
    Type(ID_PANE_EXTENDED, NAME, "Riders");
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"There is a Troop using same name.\r\n Recover to the last saved setting."});
    EXPECT_EQ(Shown(ID_PANE_EXTENDED, NAME), "Archers");
}

TEST_F(MapToolPanes, ModesHaveTheirLettersAlsoInTheLists)
{
    GuiProgram& program = *m_pProgram;
    const auto getMode = [] { return Doc().FindView<CTWMapEditView>()->GetMode(); };
    const bool bGrid = program.IsChecked(ID_VIEW_GRID);
    program.Run([] { CMainFrame::Get()->ShowTroopPanes(); });
    ClickRow(ID_PANE_TROOPS, "Troop[Bowmen]");
    program.Key(VK_F4);   // a command of the menu
    EXPECT_NE(program.IsChecked(ID_VIEW_GRID), bGrid);
    const auto getCameraHeight = [] { return Doc().m_Scene.m_Camera.m_Position.y; };
    program.Run([] { Doc().m_Scene.ResetCamera(); });
    const float fHeight = program.Run(getCameraHeight);
    program.Run([] { Doc().m_Scene.TopDownCamera(); });
    program.Key(192);   // the backtick
    EXPECT_EQ(program.Run(getCameraHeight), fHeight);
    program.Key('A');
    EXPECT_EQ(program.Run(getMode), MODE_AREA);
    program.Key('T');
    const HWND hTree = program.Pane(ID_PANE_PROPS);
    program.Click(hTree, 60, 8);   // a group
    ASSERT_EQ(program.Run([] { return GetFocus(); }), hTree);
    program.Key('G');
    EXPECT_EQ(program.Run(getMode), MODE_PATH);
    EXPECT_FALSE(program.Run([] { return Doc().m_Props.HasPreview(); }));

    program.Run([] { Doc().FindView<CTWMapEditView>()->PlaceProps(1); });
    CXTPPropertyGrid* pGrid = Grid(ID_PANE_PROPERTIES);
    const RECT line = program.Run([=] {
        pGrid->EnsureVisible(pGrid->FindItem(ITEM_PROP_COUNT));
        return pGrid->GetItemRect(pGrid->FindItem(ITEM_PROP_COUNT));
    });
    program.Click(pGrid->m_hWnd, line.right * 3 / 4, line.top + 5);   // the value
    program.Type("5");
    program.Click(hTree, 60, 8);
    EXPECT_EQ(program.Run([] { return GetFocus(); }), hTree);
    program.Click(pGrid->m_hWnd, 40, line.top + 5);   // the caption
    program.Key(VK_ESCAPE);
    EXPECT_FALSE(program.Run([] { return Doc().m_Props.HasPreview(); }));
    program.Click(pGrid->m_hWnd, line.right * 3 / 4, line.top + 5);   // the value
    program.Key(VK_ESCAPE);
    program.Key('G');
    EXPECT_EQ(program.Run(getMode), MODE_PATH);
    program.Command(ID_MODE_PROP);
    const RECT title = program.Run([=] {
        pGrid->EnsureVisible(pGrid->FindItem(ITEM_PROP_COUNT)->GetParentItem());
        return pGrid->GetItemRect(pGrid->FindItem(ITEM_PROP_COUNT)->GetParentItem());
    });
    program.Click(pGrid->m_hWnd, title.right / 2, title.top + 5);
    program.Key('G');
    EXPECT_EQ(program.Run(getMode), MODE_PATH);

    program.Command(ID_MODE_PROP);
    Type(ID_PANE_PROPERTIES, ITEM_PROP_HEIGHT, "");   // Return where nothing can be typed
    program.Key('G');
    EXPECT_EQ(program.Run(getMode), MODE_PATH);
    for (const UINT nKey : {VK_ESCAPE, VK_RETURN}) {
        program.Command(ID_MODE_PROP);
        ClickButton(ITEM_PROP_SNAP);   // shows the list of choices
        program.Key(nKey);
        program.Key('G');
        EXPECT_EQ(program.Run(getMode), MODE_PATH) << nKey;
    }

    program.Run([] { CMainFrame::Get()->ActivatePage(CTWMapToolView::PAGE_TRIGGER); });
    program.Run([] { CMainFrame::Get()->ShowTroopPanes(); });
    ClickRow(ID_PANE_TROOPS, "Troop[Riders]");
    program.Key('A');
    EXPECT_EQ(program.Run(getMode), MODE_PATH);
}

TEST_F(MapToolPanes, NumbersAndNamesStayTheirOwn)
{
    enum : UINT
    {
        TROOP_NAME = 3,
        AREA_ID = 20001,
        AREA_NAME = 20002
    };
    constexpr const char* szLong = "TheAreaWithTheLongestNameOfAll1";   // 31 characters
    GuiProgram& program = *m_pProgram;
    program.Run([=] {
        Doc().CreateArea(20000, 20000, 24000, 24000);
        Doc().CreateArea(30000, 30000, 34000, 34000);
        strcpy(Doc().m_Areas.GetItems()[0]->szName, "Bowmen");   // as a troop
        strcpy(Doc().m_Areas.GetItems()[1]->szName, szLong);
        Doc().OnListsChanged();
        AddCondition(CON_TROOP_IN_AREA, {"Bowmen", "Bowmen"});
        CMainFrame::Get()->ShowAreaPanes();
    });
    const auto selected = [] { return TWMapArea(*Doc().m_Areas.GetSelected()); };
    ClickRow(ID_PANE_AREAS, "Area[Bowmen] : 0");
    Type(ID_PANE_EXTENDED, AREA_ID, "1");
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"There is a Area using same ID.\r\nRecover to the last saved setting."});
    EXPECT_EQ(Shown(ID_PANE_EXTENDED, AREA_ID), "0");
    Type(ID_PANE_EXTENDED, AREA_NAME, "");
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"It needs a name.\r\nRecover to the last saved setting."});
    Type(ID_PANE_EXTENDED, AREA_NAME, (CString(szLong) + "23").c_str());   // the same when it is cut
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"There is a Area using same name.\r\n Recover to the last saved setting."});
    EXPECT_EQ(Shown(ID_PANE_EXTENDED, AREA_NAME), "Bowmen");
    Type(ID_PANE_EXTENDED, AREA_NAME, "Weir");   // the troop keeps its name
    program.Run([] {
        const auto& params = Manager().m_Triggers.back()->m_Conditions.back()->m_Params;
        EXPECT_STREQ(params[0].GetString(), "Bowmen");
        EXPECT_STREQ(params[1].GetString(), "Weir");
    });

    // An older map may have doubles.
    program.Run([] {
        Doc().m_Areas.GetItems()[1]->nID = 0;
        Doc().SelectArea(nullptr);
    });
    ClickRow(ID_PANE_AREAS, (CString("Area[") + szLong + "] : 0").c_str());
    EXPECT_STREQ(program.Run(selected).szName, szLong);
    program.Command(ID_MODE_AREA);
    ClickAt(22000, 22000);
    EXPECT_STREQ(program.Run(selected).szName, "Weir");
    ClickAt(32000, 32000);
    program.Answer(IDYES);
    program.Key(VK_DELETE);
    program.Run([] {
        ASSERT_EQ(Doc().m_Areas.GetItems().size(), 1u);
        EXPECT_STREQ(Doc().m_Areas.GetItems()[0]->szName, "Weir");
    });
    program.Boxes();

    // Cut tells which triggers it leaves without their area; Paste brings it back to them.
    ClickAt(22000, 22000);
    program.Answer(IDNO);
    program.Command(ID_EDIT_CUT);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Delete Weir?\nUndo does not bring it back.\nThese triggers use it:\n0 - Opening"});
    EXPECT_EQ(program.Run([] { return Doc().m_Areas.GetItems().size(); }), 1u);
    program.Answer(IDYES);
    program.Command(ID_EDIT_CUT);
    EXPECT_TRUE(program.Run([] { return Doc().m_Areas.GetItems().empty(); }));
    program.Command(ID_EDIT_PASTE);
    program.Command(ID_EDIT_PASTE);
    program.Run([] {
        ASSERT_EQ(Doc().m_Areas.GetItems().size(), 2u);
        EXPECT_STREQ(Doc().m_Areas.GetItems()[0]->szName, "Weir");
        EXPECT_STRNE(Doc().m_Areas.GetItems()[1]->szName, "Weir");
    });
}

TEST_F(MapToolPanes, UndoBringsNamesAndHeightsBack)
{
    GuiProgram& program = *m_pProgram;
    const auto select = [](const char* szName) {
        Doc().m_Props.ClearSelection();
        for (const auto& pProp : Doc().m_Props.GetProps())
            if (strcmp(pProp->szName, szName) == 0)
                Doc().m_Props.Select(pProp.get());
        Doc().OnPropSelectionChanged();
    };
    const auto undo = [&] {
        program.Run([] {
            Doc().SetEditMode(PART_PROP);
            Doc().Undo();
        });
    };
    const std::vector<CString> question = {"Do without Gate?\nThese triggers use it:\n0 - Opening"};
    program.Run([&] {
        Doc().CheckPoint(PART_PROP);
        select("Gate");
    });
    program.Answer(IDNO);
    Type(ID_PANE_PROPERTIES, ITEM_PROP_NAME, "");
    EXPECT_EQ(program.Boxes(), question);
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_NAME), "Gate");
    program.Answer(IDYES);
    Type(ID_PANE_PROPERTIES, ITEM_PROP_NAME, "");
    EXPECT_FALSE(program.Run([] { return Doc().m_Props.IsNameUsed("Gate"); }));
    undo();
    EXPECT_TRUE(program.Run([] { return Doc().m_Props.IsNameUsed("Gate") && IsInTriggers("Gate"); }));
    program.Boxes();

    program.Command(ID_MODE_PROP);
    program.Run([&] { select("Gate"); });
    program.Answer(IDYES);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Boxes(), question);
    undo();
    EXPECT_TRUE(program.Run([] { return Doc().m_Props.IsNameUsed("Gate") && IsInTriggers("Gate"); }));

    // A prop with settings cannot be without a name: the file would lose them.
    program.Run([&] { select("Well"); });
    Type(ID_PANE_PROPERTIES, ITEM_PROP_SETTING, "5");
    Type(ID_PANE_PROPERTIES, ITEM_PROP_NAME, "");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_NAME), "Prop0");

    // One that keeps its height does so through the undoing of other edits.
    program.Run([&, pGrid = Grid(ID_PANE_PROPERTIES)] {
        select("Hut");
        const CTwMapProp& hut = *Doc().m_Props.GetSingle();
        pGrid->FindItem(ITEM_PROP_KEEPS_HEIGHT)->OnValueChanged("TRUE");
        Doc().m_Painter.AddHeight(300);
        Doc().CheckPoint(PART_HEIGHT);
        EXPECT_EQ(hut.y, 0);
        EXPECT_EQ(hut.fHeightOffset, -300);
        select("Bridge");
        Doc().m_Props.RotateSelection(120);
        Doc().CheckPoint(PART_PROP);
        Doc().SetEditMode(PART_PROP);
        Doc().Undo();
        select("Hut");
        EXPECT_EQ(Doc().m_Props.GetSingle()->y, 0);
        EXPECT_TRUE(Doc().m_Props.GetSingle()->bKeepHeight);
    });
}

TEST_F(MapToolPanes, UndoLeavesTriggersWithThePropThatTheyMean)
{
    GuiProgram& program = *m_pProgram;
    const auto select = [](const char* szName) {
        Doc().m_Props.ClearSelection();
        for (const auto& pProp : Doc().m_Props.GetProps())
            if (strcmp(pProp->szName, szName) == 0)
                Doc().m_Props.Select(pProp.get());
        Doc().OnPropSelectionChanged();
    };
    program.Command(ID_MODE_PROP);
    program.Run([&] {
        Doc().CheckPoint(PART_PROP);
        select("Gate");
    });
    program.Answer(IDYES);
    program.Key(VK_DELETE);
    program.Run([&] { select("Well"); });
    Type(ID_PANE_PROPERTIES, ITEM_PROP_NAME, "Gate");   // in its place
    Type(ID_PANE_PROPERTIES, ITEM_PROP_NAME, "Door");
    EXPECT_TRUE(program.Run([] { return IsInTriggers("Door"); }));
    program.Command(ID_EDIT_UNDO);
    program.Command(ID_EDIT_UNDO);
    program.Command(ID_EDIT_UNDO);
    EXPECT_TRUE(program.Run([] { return Doc().m_Props.IsNameUsed("Gate") && Doc().m_Props.IsNameUsed("Well"); }));
    EXPECT_TRUE(program.Run([] { return IsInTriggers("Gate"); }));
}

TEST_F(MapToolPanes, TheMapChangesAsItsPropertiesSay)
{
    GuiProgram& program = *m_pProgram;
    Type(ID_PANE_PROPERTIES, ITEM_SKY, "");   // a map keeps its sky
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_SKY), "sky.skin");
    for (const UINT nID : {UINT(ITEM_SKY), UINT(ITEM_LAYER), UINT(ITEM_BILLBOARD_TEXTURE)}) {
        const CString strBefore = Shown(ID_PANE_PROPERTIES, nID);
        Type(ID_PANE_PROPERTIES, nID, "nothing.dds");
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 1u) << nID;
        EXPECT_NE(boxes[0].find("\\nothing.dds'"), CString::npos) << boxes[0];
        EXPECT_EQ(Shown(ID_PANE_PROPERTIES, nID), strBefore);
    }
    Type(ID_PANE_PROPERTIES, ITEM_LAYER, "test_title_layer03.dds");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_LAYER), "test_title_layer03.dds");
    Type(ID_PANE_PROPERTIES, ITEM_LAYER, "");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_LAYER), "test_title_layer00.dds");
    for (const UINT nID : {ITEM_FAR_PLANE, ITEM_FOG_END}) {   // at 0 battles would show nothing
        const CString strBefore = Shown(ID_PANE_PROPERTIES, nID);
        Type(ID_PANE_PROPERTIES, nID, "0");
        EXPECT_EQ(Shown(ID_PANE_PROPERTIES, nID), strBefore) << nID;
    }
    const auto getFog = [] { return std::pair(Doc().m_Map.m_Env.fFogStart, Doc().m_Map.m_Env.fFogEnd); };
    Type(ID_PANE_PROPERTIES, ITEM_FOG_END, "30000");   // nearer than where it began
    EXPECT_EQ(program.Run(getFog), std::pair(30000.0f, 30000.0f));
    Type(ID_PANE_PROPERTIES, ITEM_FOG_START, "40000");
    Type(ID_PANE_PROPERTIES, ITEM_FOG_END, "60000");
    EXPECT_EQ(program.Run(getFog), std::pair(40000.0f, 60000.0f));
    Type(ID_PANE_PROPERTIES, ITEM_PROP_SMALLEST, "-5");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_SMALLEST), "0");
    Type(ID_PANE_PROPERTIES, ITEM_PROP_LARGEST, "-5");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_LARGEST), "0");
    Type(ID_PANE_PROPERTIES, ITEM_PROP_COUNT, "-2000000000");   // a click would place them until memory ends
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_COUNT), "-1000");

    Type(ID_PANE_PROPERTIES, ITEM_LIGHT_COLOR, "FF8000");
    Type(ID_PANE_PROPERTIES, ITEM_LIGHT_STEPS, "2");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_LIGHT_COLOR), "FF8000");
    EXPECT_FLOAT_EQ(program.Run([] { return Doc().m_Map.m_Env.Diffuse[0]; }), 2);
    program.Run([] { CMainFrame::Get()->RefreshAllPropertyItems(); });
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_LIGHT_COLOR), "FF8000");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_LIGHT_STEPS), "2");

    program.Run([] {
        for (const auto& pProp : Doc().m_Props.GetProps())
            if (strcmp(pProp->szName, "Gate") == 0)
                Doc().m_Props.Select(pProp.get());
        Doc().OnPropSelectionChanged();
    });
    Type(ID_PANE_PROPERTIES, ITEM_PROP_TURN, "64");
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetSingle()->GetYaw(); }), 64);
    const HWND hDialog = OpenDialog(ITEM_PROP_SIZE, "Prop setting");
    EXPECT_EQ(program.Text(program.Child(hDialog, IDC_SCALE_TURN)), "64");
    program.Click(program.Child(hDialog, IDC_SCALE_TURN), 5, 5);
    program.Key('A', MK_CONTROL);
    program.Type("96");
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetSingle()->GetYaw(); }), 96);
    const CString strID = Shown(ID_PANE_PROPERTIES, ITEM_PROP_ID);
    Type(ID_PANE_PROPERTIES, ITEM_PROP_NAME, "Bridge");
    Type(ID_PANE_PROPERTIES, ITEM_PROP_ID, "1");
    EXPECT_EQ(program.Boxes().size(), 2u);
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_NAME), "Gate");
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_ID), strID);
    Type(ID_PANE_PROPERTIES, ITEM_PROP_NAME, "Door");
    EXPECT_TRUE(program.Run([] { return IsInTriggers("Door") && !IsInTriggers("Gate"); }));
    program.Run([] {
        Doc().SetEditMode(PART_PROP);
        Doc().Undo();
        EXPECT_TRUE(Doc().m_Props.IsNameUsed("Gate"));
        EXPECT_TRUE(IsInTriggers("Gate"));
    });
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(MapToolPanes, AllSelectedPropsChangeInOneStep)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        Doc().SetEditMode(PART_PROP);
        for (const float x : {30000.0f, 34000.0f}) {
            CTwMapProp prop;
            prop.nTypeID = 1;
            prop.SetScale(0x323232);
            prop.SetPosition(x, 0, 30000);
            Doc().m_Props.Select(Doc().m_Props.AddProp(prop));
        }
        Doc().CheckPoint(PART_PROP);
        Doc().OnPropSelectionChanged();
    });
    const auto get = [&](auto getValue) {   // of both; they are made anew by Undo
        return program.Run([=] {
            const auto& props = Doc().m_Props.GetProps();
            return std::pair(getValue(*props[props.size() - 2]), getValue(*props.back()));
        });
    };
    const auto getTurn = [](const CTwMapProp& prop) { return prop.GetYaw(); };
    const auto getSize = [](const CTwMapProp& prop) { return prop.GetScale(); };
    const auto getSetting = [](const CTwMapProp& prop) { return prop.nParam[0]; };
    Type(ID_PANE_PROPERTIES, ITEM_PROP_SETTING, "5");
    EXPECT_EQ(get(getSetting), std::pair(5, 5));
    const auto [first, second] = get([](const CTwMapProp& prop) { return std::string(prop.szName); });
    EXPECT_TRUE(!first.empty() && !second.empty() && first != second) << first << ", " << second;
    const HWND hDialog = OpenDialog(ITEM_PROP_SIZE, "Prop setting");
    for (const UINT nField : {IDC_SCALE_TURN, IDC_SCALE_X}) {
        program.Click(program.Child(hDialog, nField), 5, 5);
        program.Key('A', MK_CONTROL);
        program.Type("96");
    }
    program.Key(VK_RETURN);
    EXPECT_EQ(get(getTurn), std::pair(96, 96));
    EXPECT_EQ(get(getSize), std::pair(0x603232, 0x603232));
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_TURN), "96");
    program.Run([] { Doc().Undo(); });
    EXPECT_EQ(get(getTurn), std::pair(0, 0));
    EXPECT_EQ(get(getSize), std::pair(0x323232, 0x323232));
    EXPECT_EQ(get(getSetting), std::pair(5, 5));
    program.Run([] { Doc().Undo(); });
    EXPECT_EQ(get(getSetting), std::pair(0, 0));

    // The first has the usual size already.
    program.Run([] { Doc().m_Props.GetSelection()[1]->SetScale(0x101010); });
    program.Click(program.Child(OpenDialog(ITEM_PROP_SIZE, "Prop setting"), IDC_SCALE_DEFAULT), 5, 5);
    program.Click(program.Child(program.Top("Prop setting"), IDOK), 5, 5);
    EXPECT_EQ(get(getSize), std::pair(0x323232, 0x323232));

    // What is entered is the first one's value already.
    program.Run([] {
        CTwMapProp& second = *Doc().m_Props.GetSelection()[1];
        second.SetYaw(7);
        second.nParam[0] = 8;
        second.bKeepHeight = true;
        second.SetScale(0x101010);
    });
    Type(ID_PANE_PROPERTIES, ITEM_PROP_TURN, "0");
    EXPECT_EQ(get(getTurn), std::pair(0, 0));
    Type(ID_PANE_PROPERTIES, ITEM_PROP_SETTING, "0");
    EXPECT_EQ(get(getSetting), std::pair(0, 0));
    ClickButton(ITEM_PROP_KEEPS_HEIGHT);   // shows the list of choices
    program.Key(VK_RETURN);
    EXPECT_EQ(get([](const CTwMapProp& prop) { return prop.bKeepHeight; }), std::pair(false, false));
    program.Click(program.Child(OpenDialog(ITEM_PROP_SIZE, "Prop setting"), IDC_SCALE_X), 5, 5);
    program.Key('A', MK_CONTROL);
    program.Type("50");
    program.Key(VK_RETURN);
    EXPECT_EQ(get(getSize), std::pair(0x323232, 0x323232));

    Type(ID_PANE_PROPERTIES, ITEM_PROP_SIZE, "60,70, 80");
    EXPECT_EQ(get(getSize), std::pair(0x3C4650, 0x3C4650));
    for (const char* szNone : {"300,50,50", "50,50", "50,50,50m"})
        Type(ID_PANE_PROPERTIES, ITEM_PROP_SIZE, szNone);
    EXPECT_EQ(get(getSize), std::pair(0x3C4650, 0x3C4650));
}

TEST_F(MapToolPanes, CancelInAPropertysDialogLeadsBackToTheMap)
{
    GuiProgram& program = *m_pProgram;
    for (const UINT nItem : {ITEM_PROP_SIZE, ITEM_SKY, ITEM_FOG_COLOR}) {
        program.Command(ID_MODE_PROP);
        ClickButton(nItem);   // tests cancel dialogs of files and colours by themselves
        if (nItem == ITEM_PROP_SIZE)
            program.Click(program.Child(program.Top("Prop setting"), IDCANCEL), 5, 5);
        program.Key('A');
        EXPECT_EQ(program.Run([] { return Doc().FindView<CTWMapEditView>()->GetMode(); }), MODE_AREA) << nItem;
    }
}

TEST_F(MapToolPanes, ANewPropShowsItsOwnTurn)
{
    m_pProgram->Run([] {
        TWPropManager& props = Doc().m_Props;
        props.Select(props.GetProps()[0].get());
        props.GetSingle()->SetYaw(64);
        Doc().OnPropSelectionChanged();
    });
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_TURN), "64");
    m_pProgram->Run([] { Doc().FindView<CTWMapEditView>()->PlaceProps(1); });
    EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_PROP_TURN), "0");
    Type(ID_PANE_PROPERTIES, ITEM_PROP_TURN, "96");
    m_pProgram->Run([] {
        EXPECT_EQ(Doc().m_Props.Place({30000, 0, 30000}).at(0)->GetYaw(), 96);
        EXPECT_EQ(Doc().m_Props.GetSingle()->GetYaw(), 64);
    });
}

TEST_F(MapToolPanes, BrushesAndCommandsAreAtHand)
{
    GuiProgram& program = *m_pProgram;
    const HWND hWork = program.Pane(ID_PANE_WORKSPACE);
    const auto clickLink = [&](UINT nID) {
        const RECT link = program.Run([=] {
            const auto* pPanel = dynamic_cast<CTaskPanel*>(CWnd::FromHandle(hWork));
            return pPanel->GetItemRect(pPanel->FindItem(nID));
        });
        program.Click(hWork, link.left + 30, (link.top + link.bottom) / 2);
    };
    clickLink(20004);
    EXPECT_EQ(program.Run([] { return Doc().m_Painter.GetBrushIndex(); }), 3);
    clickLink(5103);
    EXPECT_EQ(program.Run([] { return Doc().m_Painter.m_nLayer; }), 2);

    // the strength counts when the slider is left
    const HWND hSlider = program.Child(hWork, 1002);
    program.Click(hSlider, 10, 10);
    program.Key(VK_END);
    EXPECT_EQ(program.Run([] { return Doc().m_Painter.GetBrush().GetStrength(); }), 10);
    program.Key('R');   // the heights' brush has a strength of its own
    EXPECT_EQ(program.Run([] { return Doc().m_Painter.GetBrush().GetStrength(); }), 10);
    program.Key('R');
    EXPECT_EQ(program.Run([] { return Doc().m_Painter.GetBrush().GetStrength(); }), 255);

    program.Command(ID_SHOW_COMMANDS);
    const HWND hDialog = program.Top("Command");
    program.Type("AreaCnt");
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Text(program.Child(hDialog, IDC_OUTPUT)), "CMD> AreaCnt\r\nArea Count : 0\r\n");
    program.Type("none");
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Text(program.Child(hDialog, IDC_OUTPUT)), "CMD> none\r\nInvalid command\r\n");
    program.Key(VK_ESCAPE);
}

TEST_F(MapToolPanes, PropsAreChosenInTheirList)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        for (const auto& pProp : Doc().m_Props.GetProps())
            pProp->nID = -1;   // as props have it that nobody numbered
        Doc().m_Props.Select(Doc().m_Props.GetProps()[2].get());
    });
    program.Command(ID_PROP_LIST);
    const HWND hList = program.Child(program.Top("PropList Dialog"), IDC_PROP_LIST);
    EXPECT_TRUE(program.Run([=] { return GetListItemState(hList, 2, LVIS_SELECTED) != 0; }));
    const RECT row = program.Run([=] { return GetListItemRect(hList, 3); });
    program.Click(hList, row.left + 10, (row.top + row.bottom) / 2);
    EXPECT_TRUE(program.Run([] { return Doc().m_Props.GetSingle() == Doc().m_Props.GetProps()[3].get(); }));

    const auto countRows = [=] { return dynamic_cast<CListCtrl*>(CWnd::FromHandle(hList))->GetItemCount(); };
    const int nRows = program.Run(countRows);
    program.Command(ID_MODE_PROP);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(countRows), nRows - 1);
}

TEST_F(MapToolPanes, WhatTheMapTakesItGivesBack)
{
    GuiProgram& program = *m_pProgram;
    const CString strMap = program.GetFolder() + "\\maps\\v1.2";
    program.Run([] {
        Doc().CreateArea(20000, 20000, 24000, 24000);
        Doc().m_Paths.BeginLine({1000, 0, 1000});
        Doc().m_Paths.SetLastPoint(0, {9000, 0, 1000});
        Doc().m_Paths.FinishLine();
    });
    const auto select = [&] {
        program.Run([] {
            Doc().m_Props.Select(Doc().m_Props.GetProps()[1].get());
            Doc().OnPropSelectionChanged();
            Doc().SelectPath(0);
            Doc().SelectArea(Doc().m_Areas.GetItems()[0].get());
            Doc().SelectTroop(Doc().m_Troops.GetItems()[1].get());
            CMainFrame::Get()->RefreshAllPropertyItems();
        });
    };
    const auto visit = [&](const auto& visitor) {   // the values that a user can change
        for (const UINT nPane : {ID_PANE_PROPERTIES, ID_PANE_EXTENDED}) {
            program.Run([=] { nPane == ID_PANE_EXTENDED ? CMainFrame::Get()->ShowTroopPanes() : CMainFrame::Get()->ShowPropPanes(); });
            program.Run([&, pGrid = Grid(nPane)] {
                for (const auto& pCategory : pGrid->GetCategories())
                    for (const auto& pItem : pCategory->GetChildren())
                        if (!pItem->IsReadOnly())
                            visitor(*pItem);
            });
        }
    };
    const char* const rounds[][2] = {{"2000000000", "가, \"나\".2 "}, {"-2000000000", "%d [x] \\ 이름이 아주 긴 것"}};
    for (const auto& [szNumber, szText] : rounds) {
        select();
        visit([&](CXTPPropertyGridItem& item) {
            const bool bName = item.GetTextLimit() > 0 && item.GetTextLimit() < 63;
            if (dynamic_cast<CXTPPropertyGridItemNumber*>(&item) || dynamic_cast<CXTPPropertyGridItemDouble*>(&item))
                item.OnValueChanged(szNumber);
            else if (bName || item.GetID() == ITEM_PROP_TEXT)
                item.OnValueChanged((szText + std::to_string(item.GetID() % 97)).c_str());
        });
        select();
        std::map<UINT, CString> shown, again;
        visit([&](const CXTPPropertyGridItem& item) { shown[item.GetID()] = item.GetValue(); });
        program.Boxes();
        program.ChooseFile(strMap.c_str());
        program.Command(ID_FILE_SAVE_AS);
        program.ChooseFile((strMap + ".twmap").c_str());
        program.Command(ID_FILE_OPEN);
        EXPECT_EQ(program.Boxes(), std::vector<CString>());
        select();
        visit([&](const CXTPPropertyGridItem& item) { again[item.GetID()] = item.GetValue(); });
        for (const auto& [nID, strValue] : shown)
            EXPECT_EQ(again[nID], strValue) << nID << ' ' << szNumber;
    }
}

TEST_F(MapToolPanes, OnlyASelectedPropTakesNameAndSettings)
{
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_PROP);
    const struct
    {
        const char* szCase;
        void (*pfnSelect)(TWPropManager& props);
    } cases[] = {
        {"nothing", [](TWPropManager&) {}},
        {"grass",
         [](TWPropManager& props) {
             props.SelectKind(FIRST_BILLBOARD_TYPE);
             Doc().PlaceBillboards({10000, 0, 10000});
             props.SelectKind(-1);
             props.SelectInRect(9000, 9000, 11000, 11000, true);
             ASSERT_TRUE(props.GetSingle());
         }},
        {"a prop, while another is placed",
         [](TWPropManager& props) {
             props.ClearSelection();
             props.Select(props.GetProps()[0].get());
             props.SelectKind(1);
         }},
    };
    const UINT items[] = {ITEM_PROP_KEEPS_HEIGHT, ITEM_PROP_ID, ITEM_PROP_NAME, ITEM_PROP_SETTING, ITEM_PROP_TEXT};
    const auto isGrey = [pGrid = Grid(ID_PANE_PROPERTIES)](UINT nID) { return pGrid->FindItem(nID)->IsReadOnly(); };
    for (const auto& c : cases)
        program.Run([&] {
            c.pfnSelect(Doc().m_Props);
            Doc().OnPropSelectionChanged();
            for (const UINT nID : items)
                EXPECT_TRUE(isGrey(nID)) << c.szCase << ' ' << nID;
            for (const UINT nID : {ITEM_KIND_SINGLE, ITEM_KIND_DISTANCE})   // they belong to what is being placed
                EXPECT_EQ(isGrey(nID), !Doc().m_Props.HasPreview()) << c.szCase << ' ' << nID;
        });

    program.Command(ID_MODE_AREA);   // nothing is placed any more
    program.Run([&] {
        for (const UINT nID : items)
            EXPECT_FALSE(isGrey(nID)) << nID;
        for (const UINT nID : {ITEM_KIND_SINGLE, ITEM_KIND_DISTANCE})
            EXPECT_TRUE(isGrey(nID)) << nID;
    });
}

TEST_F(MapToolPanes, FilesThatBattlesWouldMissAreRefused)
{
    GuiProgram& program = *m_pProgram;
    const CString strLong = CString(60, 'x') + ".dds";
    const struct
    {
        UINT nID;
        CString strName;
        bool bTaken;
    } cases[] = {
        {ITEM_TEXTS, "CampTexts.txt", false}, {ITEM_TEXTS, "Camp.2_KOR.txt", false},      {ITEM_TEXTS, "Camp_KOR.txt", true},
        {ITEM_LAYER, strLong, false},         {ITEM_BILLBOARD_TEXTURE, "own.dds", false}, {ITEM_BILLBOARD_TEXTURE, "tile_bb_fm.dds", true},
    };
    for (const auto& c : cases) {
        program.Run([&, pGrid = Grid(ID_PANE_PROPERTIES)] { pGrid->FindItem(c.nID)->OnValueChanged(c.strName.c_str()); });
        EXPECT_EQ(program.Boxes().size(), size_t(!c.bTaken)) << c.strName;
        EXPECT_EQ(Shown(ID_PANE_PROPERTIES, c.nID) == c.strName, c.bTaken) << c.strName;
    }

    // Billboards need their texture.
    program.Run([] {
        Doc().m_Props.SelectKind(FIRST_BILLBOARD_TYPE);
        Doc().PlaceBillboards({10000, 0, 10000});
        Doc().m_Props.SelectKind(-1);
    });
    for (const int nAnswer : {IDNO, IDYES}) {
        program.Answer(nAnswer);
        program.Command(ID_CLEAR_BILLBOARD_NAME);
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 1u);
        EXPECT_EQ(boxes[0].find("1 billboard will be gone"), 0u) << boxes[0];
        EXPECT_EQ(Shown(ID_PANE_PROPERTIES, ITEM_BILLBOARD_TEXTURE), nAnswer == IDNO ? "tile_bb_fm.dds" : "");
    }
}
