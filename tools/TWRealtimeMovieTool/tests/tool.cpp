/*
 * Drives the running movie tool as a user would and compares its document, windows and files with
 * what should come out. Code that touches the program goes through Run, while clicks, keys, drags
 * and commands go to its windows. Answers to questions and file dialogs are set with Answer and
 * ChooseFile before the step that opens them, and Boxes afterwards hands over the messages shown
 * since it was last called, so a test that counts boxes has to collect them step by step. One
 * second of the timeline is one page of 40 frames, which turns a frame into page and column: frame
 * 90 is page 2, column 10.
 */
#include "fixture.h"
#include "twkernel.h"
#include "twparticle.h"
#include "twmesh.h"
#include "twobject.h"
#include "wholesaves.h"

#include <algorithm>
#include <array>

/// What a user does with mouse and keys, from the first actor to the saved movie.
TEST_F(MovieTool, ASceneIsMadeByMouseAndKeys)
{
    GuiProgram& program = *m_pProgram;
    CMainFrame* pFrame = program.Run([] { return CMainFrame::Get(); });
    CXTPPropertyGrid& grid = pFrame->m_Property.GetGrid();
    // The node is scrolled into view before its rectangle is read, since scrolling moves the rows.
    // The click lands five pixels inside the label, at half its height.
    const auto clickNode = [&](const MovieEntity& entity, UINT nButton) {
        const RECT row = program.Run([&] {
            const HTREEITEM hItem = pFrame->m_Tree.FindNode(entity);
            pFrame->m_Tree.EnsureVisible(hItem);
            return pFrame->m_Tree.GetItemRect(hItem, true);
        });
        program.Click(pFrame->m_Tree.m_hWnd, row.left + 5, Middle(row).y, nButton);
    };
    // As with the tree, the grid scrolls first and the rectangle is read afterwards. A click to
    // the right of the value would hit the button beside it, one inside the value starts editing.
    const auto clickValue = [&](UINT nID, bool bButton) {
        const RECT row = program.Run([&] {
            grid.EnsureVisible(grid.FindItem(nID));
            return grid.FindItem(nID)->GetValueRect();
        });
        program.Click(grid.m_hWnd, bButton ? row.right + 8 : row.left + 5, Middle(row).y);
    };
    // The file is named before the button is pressed, because the press opens the dialog that
    // takes the name. The click on the value comes first so that the item is the one in use.
    const auto pick = [&](UINT nID, const char* szFile) {
        clickValue(nID, false);
        program.ChooseFile(GetPath(szFile).c_str());
        program.Run([&] { grid.FindItem(nID)->OnInplaceButtonDown(); });
    };
    // Ctrl+A selects the old text so that typing replaces it instead of adding to it, and Return
    // hands the new value over.
    const auto type = [&](UINT nID, const char* szText) {
        clickValue(nID, false);
        program.Key('A', MK_CONTROL);
        program.Type(szText);
        program.Key(VK_RETURN);
    };

    // The map has to be there before the actor, which is put where the mouse points at the ground.
    pick(PROPERTY_MAP_FILE, "data\\map\\Greyford.twmap");
    EXPECT_EQ(program.Run([] { return Doc().m_Map.m_File.m_Height.nCellsX; }), 120);

    // an actor on the ground under the mouse
    const HWND hGame =
        program.Run([] { return static_cast<CTWRealtimeMovieToolView*>(CMainFrame::Get()->GetActiveView())->GetGameView().m_hWnd; });
    program.Click(hGame, 300, 200);
    program.Answer(IDYES);
    program.Key('C');
    EXPECT_EQ(program.Run([] { return Doc().GetSelection().strName; }), "NewObject000");
    // A position beyond 1000 shows that the actor stands under the mouse and was not left at the
    // origin.
    EXPECT_GT(program.Run([] { return Doc().GetSelectedObject()->Frame.GetPosition().z; }), 1000);
    type(PROPERTY_OBJECT_NAME, "Guard");
    pick(PROPERTY_SKIN, "data\\char\\Soldier\\Spearman1.skin");
    pick(PROPERTY_ANIMATION, "data\\char\\Soldier\\Soldier.ta");
    EXPECT_GT(program.Run([] { return Movie().FindObject("Guard")->GetAniCount(); }), 5);

    // an act by the menu of its folder, then on the timeline by E and a drag
    program.Run([] { Doc().SelectEntity(Doc().CreateEntity(ENTITY_ACT, "Guard")); });
    type(PROPERTY_ACT_NAME, "March");
    const HWND hFrames = program.Run([=] { return pFrame->GetWork()->GetFrames().m_hWnd; });
    const auto cell = [&](int nColumn, int nRow) {
        return Middle(program.Run([=] { return pFrame->GetWork()->GetFrames().GetCellRect({nColumn, nRow}); }));
    };
    const auto getFrame = [](const char* szEffect) { return Movie().FindEffect(szEffect)->nStartFrame; };
    // The click chooses column 4 on the first page, so the event that S makes there starts at
    // frame 4. S also decides the type of the event, which is why a sound is expected.
    program.Click(hFrames, cell(4, 2).x, cell(4, 2).y);
    program.Key('S');
    EXPECT_EQ(program.Run([&] { return getFrame("NewEffect000"); }), 4);
    EXPECT_EQ(program.Run([] { return Doc().GetEventType("NewEffect000"); }), int(RM_EVENT_USE_SOUND));
    // The drag passes over column 9 on its way, and the place where the button is released counts.
    // The row changes as well but has no part in the start frame.
    program.Drag(hFrames, {cell(4, 2), cell(9, 3), cell(20, 1)});
    EXPECT_EQ(program.Run([&] { return getFrame("NewEffect000"); }), 20);
    // Delete takes the event off the timeline and leaves its record: FindEffect still finds it,
    // with -1 as the start frame that means it is not placed.
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run([&] { return getFrame("NewEffect000"); }), -1);
    clickNode({ENTITY_ACT, "March", "Guard"}, MK_LBUTTON);   // was shown before the event
    EXPECT_EQ(program.Run([] { return Doc().GetSelection(); }), (MovieEntity{ENTITY_ACT, "March", "Guard"}));

    // the cursor: one second on, then three frames
    const HWND hSeconds = program.Child(program.Run([=] { return pFrame->GetWork()->m_hWnd; }), 2);
    // One second and three frames make 1 * 40 + 3 = 43. In the second click 101 is where the
    // columns begin and 15 the width of each, so the mouse is five pixels inside column 3.
    program.Click(hSeconds, 125, 10);
    program.Click(hFrames, 101 + 3 * 15 + 5, 10);
    EXPECT_EQ(program.Run([] { return Doc().GetCursorFrame(); }), 43);
    program.Key(VK_LEFT);
    EXPECT_EQ(program.Run([] { return Doc().GetCursorFrame(); }), 42);

    // a camera where the view is, with a second key
    program.Click(hGame, 300, 200);
    program.Answer(IDYES);
    program.Key('N');
    // The first key was made with the cursor on frame 42. With the cursor now on 122 the way from
    // the first key to the second lasts 122 - 42 = 80 frames.
    program.Run([=] { pFrame->GetWork()->SetFrame(122); });
    program.Wheel(hGame, 300, 200, -120);
    program.Answer(IDYES);
    program.Key('M');
    const auto getWay = [] { return Movie().FindCamera("NewCamera000")->GetKey(0)->nDurationFrames; };
    EXPECT_EQ(program.Run(getWay), 80);

    // once an event films with it, its way begins there
    program.Run([] {
        CRMEffect* pEvent = Movie().FindEffect(Doc().CreateEntity(ENTITY_EFFECT).strName.c_str());
        pEvent->nType = RM_EVENT_USE_CAMERA;
        pEvent->pCamera = Movie().FindCamera("NewCamera000");
        pEvent->nStartFrame = 100;
        // The update asks for key 1 again, still at cursor frame 122. The camera's time now counts
        // from the start of the event that films with it, so the first way becomes 122 - 100 = 22
        // frames.
        Doc().UpdateCameraKey({ENTITY_CAMERA_KEY, "NewCamera000", "", 1});
    });
    EXPECT_EQ(program.Run(getWay), 22);

    const CString strPath = GetPath("Guard.twrtm");
    // The same path is chosen twice, once for saving and once for opening, and the new movie in
    // between proves that the act comes from the file and not from memory.
    program.ChooseFile(strPath.c_str());
    program.Command(ID_FILE_SAVE_AS);
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_OBJECT).size(); }), 0u);
    program.ChooseFile(strPath.c_str());
    program.Command(ID_FILE_OPEN);
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_ACT, "Guard"); }), std::vector<CString>{"March"});

    // removing an object takes its tracks out of the timeline
    program.Run([] { Doc().PlaceEntity({ENTITY_ACT, "March", "Guard"}, 0, 0); });
    clickNode({ENTITY_OBJECT, "Guard"}, MK_RBUTTON);
    // The right click opened the menu of the node; Down moves to its first entry and Return takes
    // it.
    program.Key(VK_DOWN);
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_OBJECT).size(); }), 0u);
    EXPECT_FALSE(program.Run([] { return Doc().m_Pages.GetSignal(0, 0, 0) != nullptr; }));
    program.Boxes();   // the questions
}

TEST_F(MovieTool, BarsOfTracksAreDraggedAlongTheTime)
{
    GuiProgram& program = *m_pProgram;
    // The panel object is fetched inside the program and kept as a reference, because its window
    // handle, bars and zoom are needed in many steps below.
    CPanelItemWnd& items = *program.Run([] { return &CMainFrame::Get()->m_Objects.GetItems(); });
    program.Run([] {
        const CString strObject = Doc().CreateEntity(ENTITY_OBJECT).strName;
        Doc().ApplyProperty({ENTITY_OBJECT, strObject}, PROPERTY_ANIMATION, "Soldier.ta",
                            GetStartFolder() + "\\Data\\char\\Soldier\\Soldier.ta");
        Doc().ApplyProperty({ENTITY_OBJECT, strObject}, PROPERTY_SKIN, "Archer1.skin",
                            GetStartFolder() + "\\Data\\char\\Soldier\\Archer1.skin");
        Doc().CreateTrackAt({ENTITY_ACT, "", strObject}, 80, 1);
    });
    const MovieEntity act = {ENTITY_ACT, "NewAct000", "NewObject000"};
    // Row 3 is chosen on purpose: the expectation after the drag looks for the signal in row 0, so
    // the old row is not carried along.
    program.Run([&] { Doc().PlaceEntity(act, 80, 3); });
    const HWND hItems = program.Run([&] { return items.m_hWnd; });
    // A fixed window size gives the bars room and makes the pixel distances of the drag the same
    // in each run.
    program.Run([&] { ::MoveWindow(items.GetParent()->m_hWnd, 0, 0, 900, 200, true); });
    // The rectangle is asked for anew on each call, since moving, zooming and repeating all change
    // where the bar lies. at(0) throws if the object has no bar, which ends the test instead of
    // measuring nothing.
    const auto getBar = [&] {
        return program.Run([&] {
            const CRMObject* pObject = Movie().FindObject("NewObject000");
            return items.GetBarRect(0, 0, CPanelItemWnd::GetBars(*pObject, 0).at(0));
        });
    };
    const POINT start = {getBar().left + 1, Middle(getBar()).y};
    // Thirty pixels to the right move the act from frame 80 to 140, which is two frames for each
    // pixel at this zoom. Frame 140 is page 3, column 20, because 3 * 40 + 20 = 140.
    program.Drag(hItems, {start, {start.x + 10, start.y}, {start.x + 30, start.y}});
    EXPECT_EQ(program.Run([] { return Movie().FindObject("NewObject000")->FindAct("NewAct000")->nStartFrame; }), 140);
    EXPECT_TRUE(program.Run([] { return Doc().m_Pages.GetSignal(3, 20, 0) && !Doc().m_Pages.GetSignal(2, 0, 3); }));
    const int nWidth = getBar().right - getBar().left;
    // Zooming in doubles the bar, and three repeats then make it three times as long again, 2 * 3
    // = 6 times the first width. The allowed errors of 1 and 3 pixels cover the rounding to whole
    // pixels.
    program.Run([&] { items.Zoom(true); });
    EXPECT_NEAR(getBar().right - getBar().left, 2 * nWidth, 1);
    program.Run([&] { Doc().ApplyProperty(act, PROPERTY_ACT_REPEAT, "3"); });
    EXPECT_NEAR(getBar().right - getBar().left, 6 * nWidth, 3);

    // Delete means the act that the panes show, whatever it is called by now
    const auto getStart = [&] { return program.Run([] { return Movie().FindObject("NewObject000")->FindAct("cheer")->nStartFrame; }); };
    // The object is selected after the renaming, so no act is shown when Delete arrives and the
    // start must stay at 140. Once the act is selected by its new name the same key takes it off
    // the timeline.
    program.Run([&] {
        Doc().RenameEntity(act, "cheer");
        Doc().SelectEntity({ENTITY_OBJECT, "NewObject000"});
        items.SendMessage(WM_KEYDOWN, VK_DELETE);
    });
    EXPECT_EQ(getStart(), 140);
    program.Run([&] {
        Doc().SelectEntity({ENTITY_ACT, "cheer", "NewObject000"});
        items.SendMessage(WM_KEYDOWN, VK_DELETE);
    });
    EXPECT_EQ(getStart(), -1);

    // among the tracks of all kinds, a new one is an act
    program.Run([&] { items.ShowTracks(CPanelItemWnd::TRACKS); });
    // The click lies right of the labels, on the area of the tracks. Its menu leads to the list of
    // animations, where the double click chooses one. The act that was taken off the timeline
    // still exists, so two are counted.
    program.Click(hItems, CPanelItemWnd::LABEL_WIDTH + 10, 10, MK_RBUTTON);
    for (const UINT nKey : {VK_DOWN, VK_RETURN})
        program.Key(nKey);
    program.DoubleClick(program.Child(program.Top("Ani list"), IDC_ANI_LIST), 5, 25);
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_ACT, "NewObject000").size(); }), 2u);
}

TEST_F(MovieTool, AreasAndObjectsAreMovedOnTheGround)
{
    GuiProgram& program = *m_pProgram;
    const HWND hGame =
        program.Run([] { return static_cast<CTWRealtimeMovieToolView*>(CMainFrame::Get()->GetActiveView())->GetGameView().m_hWnd; });
    // Turns a point on the ground at height 0 into a pixel of the game view, so that the drags can
    // be written in the units of the map. The projection uses the camera as it stands at the time
    // of the call.
    const auto at = [&](float x, float z) {
        return program.Run([=] {
            POINT point{};
            ProjectToView(*Doc().m_Scene.GetCamera(), {x, 0, z}, Doc().m_Scene.GetViewSize(), point);
            return point;
        });
    };
    program.Command(ID_MODE_AREA);
    // Dragging over empty ground opens an area between the first and the last point. The edge is
    // compared with a tolerance because a pixel covers several units of the map.
    program.Drag(hGame, {at(2000, 3000), at(2500, 3500), at(3000, 4000)});
    const auto getEdge = [] { return Doc().m_Areas.GetItems().at(0)->x1; };
    EXPECT_NEAR(program.Run(getEdge), 3000, 40);
    // This drag starts inside the area, so it moves the area instead of making one: 1000 units to
    // the right bring the right edge from 3000 to 4000.
    program.Drag(hGame, {at(2500, 3500), at(3000, 3500), at(3500, 3500)});
    EXPECT_NEAR(program.Run(getEdge), 4000, 60);
    program.Key(VK_DELETE);
    EXPECT_TRUE(program.Run([] { return Doc().m_Areas.GetItems().empty(); }));

    // Two actors stand 400 units apart, at x 5000 and 5400, both at z 5000. The later drags are
    // laid out around these places.
    program.Run([] {
        for (const float x : {5000.0f, 5400.0f}) {
            Doc().SelectEntity(Doc().CreateEntity(ENTITY_OBJECT));
            Doc().MoveSelected({x, 0, 5000});
        }
    });
    program.Command(ID_MODE_SELECT);
    // The rectangle runs from 4500 to 6000 in x and from 4500 to 5500 in z and so holds both
    // actors. The expected message tells the user that two objects were selected.
    program.Drag(hGame, {at(4500, 4500), at(5000, 5000), at(6000, 5500)});
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"2 개의 오브젝트가 선택되었습니다."});
    // The mouse takes hold of NewObject000 at x 5000, but the check looks at NewObject001, because
    // the whole group has to move with the actor that is dragged.
    program.Drag(hGame, {at(5000, 5000), at(5000, 5500), at(5000, 6000)});
    EXPECT_NEAR(program.Run([] { return Movie().FindObject("NewObject001")->Frame.GetPosition().z; }), 6000, 60);

    // In this mode just the actor under the mouse moves and becomes the selected one, even though
    // a group was chosen before.
    program.Command(ID_MODE_OBJECT);
    program.Drag(hGame, {at(5000, 6000), at(4500, 6000), at(4000, 6000)});
    EXPECT_NEAR(program.Run([] { return Movie().FindObject("NewObject000")->Frame.GetPosition().x; }), 4000, 60);
    EXPECT_EQ(program.Run([] { return Doc().GetSelection().strName; }), "NewObject000");

    // a group forgets what is removed
    program.Command(ID_MODE_SELECT);
    // After the moves the actors stand at x 4000 and 5400, both at z 6000, so this rectangle holds
    // the two again. Removing one of them leaves the group empty, not with a single member.
    program.Drag(hGame, {at(3500, 5500), at(4500, 6000), at(5800, 6500)});
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(program.Run([] { return Doc().m_Group.size(); }), 2u);
    program.Run([] { Doc().RemoveEntity({ENTITY_OBJECT, "NewObject000"}); });
    EXPECT_TRUE(program.Run([] { return Doc().m_Group.empty(); }));

    // the selected light turns with the mouse, and its page tells so
    program.Run([] {
        Doc().SelectEntity(Doc().CreateEntity(ENTITY_LIGHT));
        // Creating the light has already modified the document. The flag is cleared so that the
        // last check can tell whether the drag sets it.
        Doc().SetModifiedFlag(false);
    });
    program.Drag(hGame, {{200, 100}, {250, 100}, {300, 100}}, MK_RBUTTON | MK_SHIFT | MK_CONTROL);
    // The value is read from the property grid as text, not from the light itself, so the test
    // fails if the light turns while the page keeps its old number.
    const auto getDirection = [] {
        return atof(CMainFrame::Get()->m_Property.GetGrid().FindItem(PROPERTY_LIGHT_DIRECTION)->GetValue().c_str());
    };
    EXPECT_GT(std::abs(program.Run(getDirection)), 0.1);
    EXPECT_TRUE(program.Run([] { return Doc().IsModified(); }));
}

TEST_F(MovieTool, FilesThatCannotBeReadOrWrittenLeaveAllAsItWas)
{
    GuiProgram& program = *m_pProgram;
    // One object is the content that must survive the failed attempts to open a file, and it is
    // counted after them.
    program.Run([] { Doc().CreateEntity(ENTITY_OBJECT); });
    const CString strBad = GetPath("bad.twrtm");
    const std::string file = ToLinuxPath(strBad.c_str());
    std::ofstream(file) << "no movie";
    // Each failure has to show one box that names the file, followed by a line break. Boxes hands
    // the messages over and begins afresh, so this must be called after each failure, before the
    // next one.
    const auto expectBox = [&](const CString& strName) {
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 1u);
        EXPECT_NE(boxes[0].find(strName + '\n'), CString::npos) << boxes[0];
    };
    EXPECT_FALSE(program.Run([&] { return Doc().OnOpenDocument(strBad.c_str()); }));
    expectBox(strBad);
    EXPECT_FALSE(program.Run([&] { return Doc().OnOpenDocument(GetPath("none.twrtm").c_str()); }));
    expectBox(GetPath("none.twrtm"));
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_OBJECT).size(); }), 1u);
    // The folder in this path does not exist, which makes writing fail where the earlier two cases
    // fail in reading.
    const CString strNowhere = GetPath("nowhere\\a.twrtm");
    EXPECT_FALSE(program.Run([&] { return Doc().OnSaveDocument(strNowhere.c_str()); }));
    expectBox(strNowhere);

    // a movie and its timeline are saved together
    program.ChooseFile(GetPath("a.twrtm").c_str());
    // Saving writes two files with the same stem, a.twrtm for the movie and a.twpd for the
    // timeline. The bytes are kept to compare them after the failed save.
    program.Command(ID_FILE_SAVE_AS);
    const std::string movieBytes = ReadBytes(GetPath("a.twrtm"));
    // The new object makes the movie differ from the saved one. With the timeline write-protected
    // the save has to fail as a whole: the movie file keeps its old bytes and the document stays
    // modified, so that the two files still belong together and the change can be saved later.
    program.Run([] { Doc().CreateEntity(ENTITY_OBJECT); });
    SetFileAttributesA(GetPath("a.twpd").c_str(), FILE_ATTRIBUTE_READONLY);
    program.Command(ID_FILE_SAVE);
    expectBox(GetPath("a.twpd"));
    EXPECT_TRUE(program.Run([] { return Doc().IsModified(); }));
    EXPECT_EQ(ReadBytes(GetPath("a.twrtm")), movieBytes);
}

TEST_F(MovieTool, OpeningAndClosingChangesNoFile)
{
    // The folder is compared around these steps, so a file that is written merely by opening a
    // movie makes the test fail. The pitch is a setting of the view: it is accepted, and yet it
    // must not mark the movie as modified.
    ExpectFolderStays([&] {
        m_pProgram->ChooseFile(GetPath("data\\RealMovie\\Parley.twrtm").c_str());
        m_pProgram->Command(ID_FILE_OPEN);
        m_pProgram->Run([] {
            EXPECT_TRUE(Doc().ApplyProperty({ENTITY_SETTINGS}, PROPERTY_CAMERA_PITCH, "40"));
            EXPECT_FALSE(Doc().IsModified());   // nobody is asked to save a view
        });
    });
}

TEST_F(MovieTool, RocksDoNotLookLikeTheActors)
{
    m_pProgram->ChooseFile(GetPath("data\\RealMovie\\Parley.twrtm").c_str());
    m_pProgram->Command(ID_FILE_OPEN);
    m_pProgram->Run([] {
        // The number of a prop's kind and the number of an actor's skin can be the same. If the
        // map looked its kinds up among the skins, kind 1 would show an actor's mesh, so the mesh
        // of the first rock is asked for its file name.
        constexpr int nRock = 1;   // a small number, as the actors' skins have
        const auto& props = Doc().m_Map.m_File.m_vecProp;
        const auto rock = std::find_if(props.begin(), props.end(), [](const TWMapProp& prop) { return prop.nTypeID == nRock; });
        // The search may end without a rock, and the iterator must not be read then, so the lambda
        // is left here.
        ASSERT_NE(rock, props.end());
        EXPECT_STREQ(Kernel().GetObject(rock->nObject)->GetMesh()->GetFileName(), "RockA.tm");
    });
}

TEST_F(MovieTool, NoSaveLosesWork)
{
    m_pProgram->ChooseFile(GetPath("a.twrtm").c_str());
    m_pProgram->Command(ID_FILE_SAVE_AS);
    int nFrame = 0;
    // Each call creates an effect, which changes the movie, and places it at the next frame, which
    // changes the timeline. Both files thus differ from the last save, and the growing number
    // finds a column whose row 0 is free.
    const auto change = [&] { m_pProgram->Run([&] { Doc().PlaceEntity(Doc().CreateEntity(ENTITY_EFFECT), ++nFrame, 0); }); };
    ExpectWholeSaves(*m_pProgram, {"a.twrtm", "a.twpd"}, change, [&] { m_pProgram->Command(ID_FILE_SAVE); });
}

TEST_F(MovieTool, ReportsListsAndExportsTellWhatTheMovieHas)
{
    GuiProgram& program = *m_pProgram;
    program.ChooseFile(GetPath("data\\RealMovie\\Parley.twrtm").c_str());
    program.Command(ID_FILE_OPEN);
    // The file is read in binary mode so that the carriage returns stay in the text, since the
    // expectations below contain them.
    const auto read = [&](const char* szFile) {
        std::ifstream file(ToLinuxPath(GetPath(szFile).c_str()), std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    program.Command(ID_EFFECT_REPORT);
    const std::string report = read("twrtmReport.txt");
    EXPECT_NE(report.find(" Name : [Warden]\r\nSkin name : Warden1.skin "), std::string::npos);
    EXPECT_NE(report.find("Cut to Across                    Use Camera              240  \"Across\"\r\n"), std::string::npos);
    program.Command(ID_TROOP_REPORT);
    EXPECT_NE(read("twrtmTroop.txt").find("Company "), std::string::npos);
    program.ChooseFile(GetPath("land.twter").c_str());
    program.Command(ID_EXPORT_TERRAIN);
    EXPECT_EQ(read("land.twter").substr(0, 9), "121 121\r\n");

    // lights and areas go from one movie to another
    program.Run([] {
        Doc().CreateEntity(ENTITY_LIGHT);
        Doc().CreateArea(1000, 1000, 3000, 2000);
    });
    program.Command(ID_SAVE_LIGHTS);
    // With the flag cleared the new movie does not ask about unsaved changes. The list of boxes
    // below is compared exactly, so a question here would show up in it beside the notice about
    // the exported terrain.
    program.Run([] { Doc().SetModifiedFlag(false); });
    program.Command(ID_FILE_NEW);
    program.Command(ID_LOAD_LIGHTS);
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_LIGHT); }), std::vector<CString>{"Light00"});
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_AREA); }), std::vector<CString>{"Area00"});
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"지형 정보를 외부 파일로 생성하였습니다."});
    // A second light makes the movie differ from the saved lights. Loading asks first, and with No
    // as the answer both lights stay; if they had been replaced, one would be left.
    program.Run([] { Doc().CreateEntity(ENTITY_LIGHT); });
    program.Answer(IDNO);
    program.Command(ID_LOAD_LIGHTS);   // would replace them
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_LIGHT).size(); }), 2u);
    EXPECT_EQ(program.Boxes().size(), 1u);
}

TEST_F(MovieTool, WhatNamesARecordFollowsItsNewName)
{
    m_pProgram->Run([] {
        // Several records name others here: the event names a camera and an object, the horse its
        // rider, and the package a lip by its full name. These are texts and not pointers, so
        // renaming has to reach each of them.
        const MovieEntity rider = Doc().CreateEntity(ENTITY_OBJECT), horse = Doc().CreateEntity(ENTITY_OBJECT);
        const MovieEntity camera = Doc().CreateEntity(ENTITY_CAMERA), event = Doc().CreateEntity(ENTITY_EFFECT);
        const MovieEntity lip = Doc().CreateEntity(ENTITY_LIP, rider.strName), package = Doc().CreateEntity(ENTITY_PACKAGE);
        Doc().SetEventType(event.strName, RM_EVENT_USE_CAMERA);
        Doc().ApplyProperty(event, PROPERTY_EFFECT_TARGET, camera.strName);
        Doc().ApplyProperty(event, PROPERTY_EFFECT_OBJECT, rider.strName);
        // The number added to the property is the slot, so the rider goes into LinkedObjects[3],
        // where it is looked for below. The type and name of the package's item use slot 0.
        Doc().ApplyProperty(horse, PROPERTY_LINKED_OBJECT + 3, rider.strName);
        Doc().ApplyProperty(package, PROPERTY_ITEM_TYPE, "Lip");
        Doc().ApplyProperty(package, PROPERTY_ITEM_NAME, GetFullName(lip));

        EXPECT_TRUE(Doc().RenameEntity(camera, "Close"));
        EXPECT_TRUE(Doc().RenameEntity(rider, "Rider"));
        EXPECT_TRUE(Doc().RenameEntity(horse, ""));   // keeps its name
        // The event, the horse and the package kept their names, so their entities still find the
        // records. The entities of the camera and the rider hold the old names and could not be
        // used for that any more.
        const CRMEffect& effect = *Movie().FindEffect(event.strName.c_str());
        EXPECT_STREQ(effect.Target.c_str(), "Close");
        EXPECT_STREQ(effect.ObjectName.c_str(), "Rider");
        EXPECT_STREQ(Movie().FindObject(horse.strName.c_str())->LinkedObjects[3].c_str(), "Rider");
        // The full name of a track is its own name, two colons and the name of its object. The lip
        // was not renamed itself, but its owner was, and so the second half has to change.
        EXPECT_EQ(Movie().FindPackage(package.strName.c_str())->Items[0].Name.c_str(), lip.strName + "::Rider");
    });
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(MovieTool, TracksKeepTheirFilesAndTheirPlaceOnTheTimeline)
{
    m_pProgram->Run([] {
        const CString strObject = Doc().CreateEntity(ENTITY_OBJECT).strName, strData = GetStartFolder() + "\\Data\\";
        const MovieEntity act = Doc().CreateEntity(ENTITY_ACT, strObject), lip = Doc().CreateEntity(ENTITY_LIP, strObject);
        // Frame 50 is page 1, column 10. Typing a start therefore moves the signal from the first
        // page to the second, where it goes into row 0 although it was placed in row 3.
        EXPECT_TRUE(Doc().PlaceEntity(act, 10, 3));
        EXPECT_TRUE(Doc().ApplyProperty(act, PROPERTY_ACT_START, "50"));
        EXPECT_TRUE(!Doc().m_Pages.GetSignal(0, 10, 3) && Doc().m_Pages.GetSignal(1, 10, 0));
        // Typing -1 takes the act off the timeline, and it is then offered for insertion again.
        // Typing a frame afterwards puts it back, so the signal and the start frame agree
        // whichever of them is changed.
        EXPECT_TRUE(Doc().ApplyProperty(act, PROPERTY_ACT_START, "-1"));
        EXPECT_EQ(Doc().GetInsertable(ENTITY_ACT).size(), 1u);
        EXPECT_FALSE(Doc().m_Pages.GetSignal(1, 10, 0));
        EXPECT_TRUE(Doc().ApplyProperty(act, PROPERTY_ACT_START, "50"));
        EXPECT_TRUE(Doc().GetInsertable(ENTITY_ACT).empty() && Doc().m_Pages.GetSignal(1, 10, 0));

        // a sound from elsewhere does not take the keys' folder with it
        EXPECT_TRUE(Doc().ApplyProperty(lip, PROPERTY_LIP_FILE, "Warden.ltf", strData + "RealMovie\\Warden.ltf"));
        EXPECT_TRUE(Doc().ApplyProperty(lip, PROPERTY_LIP_WAVE, "horn.wav", strData + "Sound\\horn.wav"));
        EXPECT_STREQ(Movie().FindLip(GetFullName(lip).c_str())->Folder, "RealMovie\\");
    });
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);   // which tells where the sound is looked for
}

TEST_F(MovieTool, WhatFindsNoPlaceStaysWhereItWas)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        const CString strObject = Doc().CreateEntity(ENTITY_OBJECT).strName;
        Doc().CreateTrackAt({ENTITY_ACT, "", strObject}, 80, 1);   // as the object list does
        const MovieEntity act = {ENTITY_ACT, "NewAct000", strObject};
        EXPECT_TRUE(Doc().m_Pages.GetSignal(2, 0, 0));
        // The effects fill all rows of frame 90, so the act at frame 80 cannot go there. The next
        // attempt aims at the first frame behind the last page. Both must leave the signal and the
        // start frame alone, and each shows its own message.
        for (int i = 0; i < CTimelinePage::ROWS; ++i)
            EXPECT_TRUE(Doc().PlaceEntity(Doc().CreateEntity(ENTITY_EFFECT), 90, i));
        EXPECT_FALSE(Doc().SetTrackStart(act, 90));
        EXPECT_FALSE(Doc().MoveSignal(80, 0, CTimelinePageData::PAGES * FRAMES_PER_SECOND, 0));
        EXPECT_TRUE(Doc().m_Pages.GetSignal(2, 0, 0));
        EXPECT_EQ(Movie().FindObject(strObject.c_str())->FindAct("NewAct000")->nStartFrame, 80);

        // a wave that is inserted once more moves
        const MovieEntity wave = Doc().CreateEntity(ENTITY_WAVE);
        EXPECT_TRUE(Doc().PlaceEntity(wave, 10, 0));
        EXPECT_EQ(Doc().GetInsertable(ENTITY_WAVE).size(), 1u);
        EXPECT_TRUE(Doc().PlaceEntity(wave, 20, 0));
        EXPECT_FALSE(Doc().m_Pages.GetSignal(0, 10, 0));
    });
    EXPECT_EQ(program.Boxes(), (std::vector<CString>{"There is no free row at this frame.", "The timeline ends after one hour."}));

    // a name that would part a track from its object
    EXPECT_FALSE(program.Run([] { return Doc().RenameEntity({ENTITY_OBJECT, "NewObject000"}, "a::b"); }));
    EXPECT_EQ(program.Boxes().size(), 1u);
    program.Run([] {
        // The camera's first key has index 0. A negative duration is refused and the 12 that was
        // set before must remain.
        const MovieEntity camera = Doc().CreateCameraHere(), key = {ENTITY_CAMERA_KEY, camera.strName, "", 0};
        EXPECT_TRUE(Doc().ApplyProperty(key, PROPERTY_KEY_DURATION, "12"));
        EXPECT_FALSE(Doc().ApplyProperty(key, PROPERTY_KEY_DURATION, "-5"));
        EXPECT_EQ(Movie().FindCamera(camera.strName.c_str())->GetKey(0)->nDurationFrames, 12);
    });
}

TEST_F(MovieTool, WhatIsRemovedIsNamedBefore)
{
    GuiProgram& program = *m_pProgram;
    // An act belongs to the guard and an effect refers to him, so removing him touches both. The
    // wave is neither placed nor named by another record.
    program.Run([] {
        const CString strActor = Doc().CreateEntity(ENTITY_OBJECT).strName;
        Doc().RenameEntity({ENTITY_OBJECT, strActor}, "Guard");
        Doc().RenameEntity(Doc().CreateEntity(ENTITY_ACT, "Guard"), "March");
        const MovieEntity event = Doc().CreateEntity(ENTITY_EFFECT);
        Doc().ApplyProperty(event, PROPERTY_EFFECT_OBJECT, "Guard");
        Doc().CreateEntity(ENTITY_WAVE);
    });
    // Asks first and removes on consent, and returns the boxes of that one attempt, so an empty
    // list means that nothing was asked.
    const auto remove = [&](const MovieEntity& entity) {
        program.Run([&] {
            if (Doc().AskToRemove(entity))
                Doc().RemoveEntity(entity);
        });
        return program.Boxes();
    };
    // With No as the answer the guard and his act must remain. The question itself has to list
    // what would be lost, by kind and name.
    program.Answer(IDNO);
    const std::vector<CString> boxes = remove({ENTITY_OBJECT, "Guard"});
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("Act March"), CString::npos) << boxes[0];
    EXPECT_NE(boxes[0].find("Effect NewEffect000"), CString::npos) << boxes[0];
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_ACT, "Guard").size(); }), 1u);
    // No question appears for the wave, so it is removed at once, although No is the answer that
    // was set.
    EXPECT_EQ(remove({ENTITY_WAVE, "NewWave000"}), std::vector<CString>());   // which nobody misses
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_WAVE).size(); }), 0u);
}

TEST_F(MovieTool, EveryRecordOfTheTreeFindsAPlaceOnTheTimeline)
{
    GuiProgram& program = *m_pProgram;
    CGridProgressWnd& frames = CMainFrame::Get()->GetWork()->GetFrames();
    // The insertion shows two lists one after the other under the same title, first the kinds and
    // then the records of the chosen kind. The entry is found by its exact text, so that part of a
    // longer name does not match.
    const auto choose = [&](const char* szEntry) {   // in the list that is open
        const HWND hDialog = program.Top("Event list");
        program.Run([=] {
            auto* pList = static_cast<CListBox*>(CWnd::FromHandle(GetDlgItem(hDialog, IDC_EVENT_LIST)));
            pList->SetCurSel(pList->FindStringExact(-1, szEntry));
            ClickButton(GetDlgItem(hDialog, IDOK));
        });
    };
    program.Run([] {
        Doc().CreateEntity(ENTITY_BONE, Doc().CreateEntity(ENTITY_OBJECT).strName);
        Doc().CreateEntity(ENTITY_PACKAGE);
    });
    const struct
    {
        const char *szKind, *szName;
    } cases[] = {{"Bone", "NewBone000::NewObject000"}, {"Package", "Package00"}};
    // Each kind gets its own row of column 5, so the second insertion does not meet the first.
    for (int nRow = 0; nRow < 2; ++nRow) {
        const POINT cell = Middle(program.Run([&] { return frames.GetCellRect({5, nRow}); }));
        program.Click(frames.m_hWnd, cell.x, cell.y);
        // The message is posted, not sent: the command opens a dialog, and a sent message would
        // keep Run from returning until that dialog was closed, while closing it is the work of
        // the next lines.
        program.Run([&] { frames.PostMessage(WM_COMMAND, ID_EVENT_INSERT); });
        choose(cases[nRow].szKind);
        choose(cases[nRow].szName);
        EXPECT_TRUE(program.Run([=] { return Doc().m_Pages.GetSignal(0, 5, nRow) != nullptr; })) << cases[nRow].szKind;
        EXPECT_EQ(program.Run([] { return GetFullName(Doc().GetSelection()); }), cases[nRow].szName);
    }
}

TEST_F(MovieTool, ACameraOfTheTreeFilmsFromWhereTheAuthorWas)
{
    GuiProgram& program = *m_pProgram;
    CTWRTMWorkTree& tree = CMainFrame::Get()->m_Tree;
    const RECT row = program.Run([&] {
        // The folder of the cameras has no entity to look it up by, so the top level of the tree
        // is walked until the text matches. The folder must exist, because the loop has no other
        // end.
        HTREEITEM hRoot = tree.GetRootItem();
        while (tree.GetItemText(hRoot) != "Camera")
            hRoot = tree.GetNextSiblingItem(hRoot);
        return tree.GetItemRect(hRoot, true);
    });
    program.Click(tree.m_hWnd, row.left + 5, Middle(row).y, MK_RBUTTON);
    // The first entry of the folder's menu makes the camera, at the place where the view is at
    // this moment.
    for (const UINT nKey : {VK_DOWN, VK_RETURN})
        program.Key(nKey);
    program.Run([] {
        // The view has not moved since the camera was made, so its height now is the height the
        // camera has to film from.
        const float fHeight = Doc().m_Scene.m_View.Frame.GetPosition().y;
        const MovieEntity event = Doc().CreateEntity(ENTITY_EFFECT);
        Doc().SetEventType(event.strName, RM_EVENT_USE_CAMERA);
        Doc().ApplyProperty(event, PROPERTY_EFFECT_TARGET, "NewCamera000");
        Doc().PlaceEntity(event, 0, 0);
        // The view is taken elsewhere first. Otherwise it would already stand at the expected
        // height and the check would pass even if the camera had no effect.
        Doc().m_Scene.m_View.Frame.SetPosition(0, 500, 0);
        Doc().m_Bridge.m_bCameraView = true;
        // The event at frame 0 films with the new camera. With the camera view switched on,
        // seeking to the cursor puts the view where that camera is, which brings the first height
        // back.
        Doc().SeekToCursor();
        EXPECT_EQ(Doc().m_Scene.m_View.Frame.GetPosition().y, fHeight);
    });
}

TEST_F(MovieTool, DeleteRemovesWhatTheTreeShowsAsChosen)
{
    GuiProgram& program = *m_pProgram;
    CTWRTMWorkTree& tree = CMainFrame::Get()->m_Tree;
    // Selects the node, sends Delete to the tree and returns how many waves are left. An empty
    // entity stands for the node of the settings, which cannot be removed, so the wave has to
    // survive the first call.
    const auto press = [&](const MovieEntity& entity) {
        program.Run([&] {
            tree.SelectItem(tree.FindNode(entity));
            tree.SendMessage(WM_KEYDOWN, VK_DELETE);
        });
        return program.Run([] { return Doc().GetNames(ENTITY_WAVE).size(); });
    };
    program.Run([] { Doc().CreateEntity(ENTITY_WAVE); });
    EXPECT_EQ(press({}), 1u);   // the settings stay
    EXPECT_EQ(press({ENTITY_WAVE, "NewWave000"}), 0u);

    // Sixty waves are more than the tree shows at once, so the fiftieth is reached by scrolling.
    // After the removal the first visible item must not be the settings at the top, or the user
    // would have lost the place.
    constexpr size_t nMany = 60;
    program.Run([] {
        for (size_t i = 0; i < nMany; ++i)
            Doc().CreateEntity(ENTITY_WAVE);
    });
    EXPECT_EQ(press({ENTITY_WAVE, "NewWave050"}), nMany - 1);
    EXPECT_NE(program.Run([&] { return tree.GetFirstVisibleItem(); }), tree.FindNode({})) << "the next one is still seen";
}

TEST_F(MovieTool, TheEffectThatIsMarkedIsTheOneThatIsEdited)
{
    GuiProgram& program = *m_pProgram;
    CTWRTMEffectList& list = CMainFrame::Get()->m_Effects;
    program.Run([&] {
        for (int i = 0; i < 3; ++i)
            Doc().CreateEntity(ENTITY_EFFECT);
        // The pane is brought to the front before a row is measured and clicked, since the list
        // must be on screen for the mouse to reach it.
        CMainFrame::Get()->GetPaneManager()->ShowPane(ID_PANE_EFFECTS);
    });
    const RECT row = program.Run([&] { return list.GetItemRect(0); });
    program.Click(list.m_hWnd, row.left + 5, Middle(row).y);
    // Reads the name on the property page, which belongs to the effect that is being edited.
    // Comparing it with the marks in the list shows whether the two agree.
    const auto getShown = [&] {
        return program.Run([] { return CMainFrame::Get()->m_Property.GetGrid().FindItem(PROPERTY_EFFECT_NAME)->GetValue(); });
    };
    EXPECT_EQ(getShown(), "NewEffect000");
    program.Key(VK_DOWN);
    EXPECT_EQ(getShown(), "NewEffect001");
    // Shift extends the marks from row 1 to row 2. The page stays with the effect that was edited
    // before, and does not jump to the one that was added.
    program.Key(VK_DOWN, MK_SHIFT);   // now there are two
    EXPECT_EQ(getShown(), "NewEffect001");
    EXPECT_EQ(program.Run([&] { return list.GetSelectedCount(); }), 2u);
    const auto at = [&](int nRow) { return POINT{row.left + 5, Middle(program.Run([&] { return list.GetItemRect(nRow); })).y}; };
    const auto click = [&](int nRow, UINT nFlags) { program.Click(list.m_hWnd, at(nRow).x, at(nRow).y, MK_LBUTTON | nFlags); };
    // Ctrl takes row 2 out of the marks again. Row 1 is still marked and was on the page already,
    // so nothing changes there.
    click(2, MK_CONTROL);
    EXPECT_EQ(getShown(), "NewEffect001") << "the other one was taken away";

    click(0, 0);
    // Shift marks rows 0 to 2. The drag then starts on row 2, which is marked already, and
    // pressing the button there leaves that row as the chosen one.
    click(2, MK_SHIFT);
    program.Drag(list.m_hWnd, {at(2), at(1), at(0)});
    EXPECT_EQ(getShown(), "NewEffect002") << "the press chose it alone";
    program.Key(VK_UP, MK_CONTROL);
    program.Key(VK_DOWN, MK_CONTROL);
    EXPECT_EQ(getShown(), "NewEffect001");
    // Row 1 is the marked one, so this click leaves none, and the document falls back to the empty
    // entity.
    click(1, MK_CONTROL);
    EXPECT_TRUE(program.Run([] { return Doc().GetSelection() == MovieEntity(); }));
    click(0, 0);
    click(2, MK_SHIFT);
    // Of the three marked rows the first is taken away. Rows 1 and 2 stay, and the page goes to
    // the upper of them.
    click(0, MK_CONTROL);
    EXPECT_EQ(getShown(), "NewEffect001") << "the first of those that stay";
    EXPECT_EQ(program.Run([&] { return list.GetSelectedCount(); }), 2u);

    // The new name differs from that of row 0 in its letters' case alone. The mark has to be found
    // again by the exact name, or it would move to the wrong row.
    program.Run([] { Doc().RenameEntity({ENTITY_EFFECT, "NewEffect001"}, "NEWEFFECT000"); });
    EXPECT_TRUE(program.Run([&] { return list.GetItemState(1, LVIS_SELECTED); })) << "not its namesake in small letters";
}

TEST_F(MovieTool, ADamagedTimelineCanBeMadeAgain)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        const CString strActor = Doc().CreateEntity(ENTITY_OBJECT).strName;
        // The act and the effect go to different frames, so that each can be looked for on its own
        // after the timeline was made again.
        Doc().PlaceEntity(Doc().CreateEntity(ENTITY_ACT, strActor), 7, 0);
        Doc().PlaceEntity(Doc().CreateEntity(ENTITY_EFFECT), 9, 0);
    });
    program.ChooseFile(GetPath("a.twrtm").c_str());
    program.Command(ID_FILE_SAVE_AS);
    const std::string pages = ReadBytes(GetPath("a.twpd"));
    // The last three bytes are cut off, so the timeline ends in the middle of an entry. The movie
    // file is whole, and opening must still load it and show one message.
    WriteBytes(GetPath("a.twpd"), pages.substr(0, pages.size() - 3));
    program.Command(ID_FILE_NEW);
    program.ChooseFile(GetPath("a.twrtm").c_str());
    program.Command(ID_FILE_OPEN);
    EXPECT_EQ(program.Boxes().size(), 1u);
    // The signals are made from the start frames in the records. Doing it a second time adds them
    // once more, so the effect lies in row 0 and, as that is taken, in row 1 too.
    for (int i = 0; i < 2; ++i) {
        program.Answer(IDYES);
        program.Command(ID_REMAKE_SIGNALS);
    }
    program.Run([] {
        const auto getStart = [] { return Movie().FindEffect("NewEffect000")->nStartFrame; };
        EXPECT_TRUE(Doc().m_Pages.GetSignal(0, 9, 0) && Doc().m_Pages.GetSignal(0, 9, 1));   // twice, as it was asked for
        // The record has one start frame for both signals. It must keep 9 as long as one of them
        // remains and become -1 when the last is gone.
        EXPECT_TRUE(Doc().RemoveSignal(9, 0));
        EXPECT_EQ(getStart(), 9) << "it is still seen there";
        EXPECT_TRUE(Doc().RemoveSignal(9, 1));
        EXPECT_EQ(getStart(), -1);

        // The act has not come back to the timeline by itself and is offered for insertion
        // instead, so it is placed by hand at its old frame. After that there is nothing left to
        // insert.
        const std::vector<MovieEntity> acts = Doc().GetInsertable(ENTITY_ACT);
        ASSERT_EQ(acts.size(), 1u);
        EXPECT_TRUE(Doc().PlaceEntity(acts[0], 7, 0));
        EXPECT_TRUE(Doc().GetInsertable(ENTITY_ACT).empty());
    });
    program.Boxes();

    // The movie is copied without its timeline, so b.twrtm is opened while b.twpd does not exist.
    // The answer No is set for the question about the unsaved changes of the movie before.
    WriteBytes(GetPath("b.twrtm"), ReadBytes(GetPath("a.twrtm")));
    program.Answer(IDNO);
    program.ChooseFile(GetPath("b.twrtm").c_str());
    program.Command(ID_FILE_OPEN);
    program.Boxes();
    // The timeline appears after the movie was opened, and the document in memory knows nothing of
    // it. Saving must ask before it writes over that file, and No has to leave the bytes as they
    // are.
    WriteBytes(GetPath("b.twpd"), pages);   // the timeline that was missing
    program.Answer(IDNO);
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(ReadBytes(GetPath("b.twpd")), pages);
}

TEST_F(MovieTool, FilesThatAreMissingNowAreNotForgotten)
{
    m_pProgram->Run([] {
        for (const char* szSkin : {"Gone.skin", "Gone.skin", "Spearman1.skin"}) {
            // The names go straight into the records, because choosing a file that does not exist
            // would not get them there. The first two actors share a skin, the third has one that
            // exists.
            CRMObject& actor = *Movie().FindObject(Doc().CreateEntity(ENTITY_OBJECT).strName.c_str());
            actor.SkinFolder = actor.AniFolder = "char\\Soldier\\";
            actor.SkinName = szSkin;
            actor.AniName = "Gone.ta";
            actor.Parts[1].SkinName = "Cape.skin";
        }
        const MovieEntity wave = Doc().CreateEntity(ENTITY_WAVE);
        Movie().FindWave(wave.strName.c_str())->WaveFile = "gone.wav";
    });
    m_pProgram->ChooseFile(GetPath("a.twrtm").c_str());
    m_pProgram->Command(ID_FILE_SAVE_AS);
    // These bytes hold the names of files that cannot be found. Opening and saving must give the
    // same bytes again, so a file that is missing for now is not dropped from the movie.
    const std::string movieBytes = ReadBytes(GetPath("a.twrtm"));
    m_pProgram->Command(ID_FILE_NEW);
    m_pProgram->ChooseFile(GetPath("a.twrtm").c_str());
    m_pProgram->Command(ID_FILE_OPEN);
    const std::vector<CString> boxes = m_pProgram->Boxes();
    EXPECT_GT(boxes.size(), 1u);
    // Two actors want the same missing skin, and one message has to be enough for both.
    EXPECT_EQ(std::count(boxes.begin(), boxes.end(), "Gone.skin NO FILE"), 1);
    // A line that starts with a slash is a Linux path; the report is for people, who look for the
    // file under that name and not under a drive letter.
    EXPECT_NE(ReadBytes(GetPath("ErrorReport.txt")).find("\n/"), std::string::npos);   // a path as people know it
    m_pProgram->Run([] { Doc().OnSaveDocument(Doc().GetPathName().c_str()); });
    EXPECT_EQ(ReadBytes(GetPath("a.twrtm")), movieBytes);
}

TEST_F(MovieTool, PointsOfAPathStaySelected)
{
    GuiProgram& program = *m_pProgram;
    const MovieEntity point = {ENTITY_CAMERA_KEY, "NewCamera000", "", 1};
    program.Run([&] {
        const MovieEntity camera = Doc().CreateCameraHere();
        // This adds the key with index 1, which is the point that is selected below.
        Doc().AddCameraKey(camera);
        // The view is moved away from the camera and the camera view is switched on. Neither
        // selecting the point nor adding another key may then pull the view back, which the check
        // of x 5000 proves.
        Doc().m_Scene.m_View.Frame.SetPosition(5000, 900, 5000);
        Doc().m_Bridge.m_bCameraView = true;
        Doc().SelectEntity(point);
        Doc().AddCameraKey(point);
        EXPECT_EQ(Doc().GetSelection(), point);
        EXPECT_EQ(Doc().m_Scene.m_View.Frame.GetPosition().x, 5000);
        // The name is set through the point, but it belongs to the camera. The selection has to
        // follow with the new camera name and the same index, so that the user stays on the point.
        EXPECT_TRUE(Doc().ApplyProperty(point, PROPERTY_CAMERA_NAME, "Close"));
        EXPECT_EQ(Doc().GetSelection(), (MovieEntity{ENTITY_CAMERA_KEY, "Close", "", 1}));
        EXPECT_EQ(Doc().GetNames(ENTITY_CAMERA), std::vector<CString>{"Close"});
    });
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(MovieTool, ManyCamerasLeaveRoomForActors)
{
    constexpr int nMeshes = 1000;   // that the engine holds
    m_pProgram->Run([] {
        // If each camera took one of the engine's meshes, none would be left for the object, and
        // its handle would be -1.
        for (int i = 0; i < nMeshes; ++i)
            Movie().InsertCamera("");
        EXPECT_NE(Movie().FindObject(Doc().CreateEntity(ENTITY_OBJECT).strName.c_str())->GetHandle(), -1);
    });
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(MovieTool, FilesFromElsewhereAreRefused)
{
    for (const char* szFile : {"Spearman1.skin", "data\\map\\Greyford.twmap"}) {
        // The same steps run for a file outside the data folder, which is refused with one
        // message, and for a map inside it, which is accepted in silence. The flag chooses the
        // entity and the property and is also the expected result.
        const bool bMap = strstr(szFile, "map");
        m_pProgram->Run([&] {
            const MovieEntity actor = bMap ? MovieEntity() : Doc().CreateEntity(ENTITY_OBJECT);
            const UINT nID = bMap ? PROPERTY_MAP_FILE : PROPERTY_SKIN;
            EXPECT_EQ(Doc().ApplyProperty(actor, nID, TwGetFileName(szFile), GetPath(szFile)), bMap);
        });
        EXPECT_EQ(m_pProgram->Boxes().size(), bMap ? 0u : 1u) << szFile;
    }
}

TEST_F(MovieTool, FilesWhoseNamesTheMovieCannotHoldAreRefused)
{
    const CString strFolder = "All the soldiers of the eastern garrison as they stood at the bridge";   // longer than its field
    // The folder's name has 68 characters, and the link gives the soldiers' files this long path
    // without copying them. The program is started again so that it meets the folder from the
    // beginning.
    std::filesystem::create_directory_symlink(RUN_DIR "/data/char/Soldier", Linux("data/" + strFolder));
    Stop();
    Start();
    const CString strPath = GetPath("data\\") + strFolder + "\\Spearman1.skin";
    const auto [bApplied, nModel] = m_pProgram->Run([&] {
        const MovieEntity actor = Doc().CreateEntity(ENTITY_OBJECT);
        const bool bDone = Doc().ApplyProperty(actor, PROPERTY_SKIN, "Spearman1.skin", strPath);
        // Both results leave Run together, since the handle has to be read while the program is at
        // rest after the attempt. The refused skin must not cost the actor the model it had.
        return std::pair(bDone, Movie().FindObject(actor.strName.c_str())->GetHandle());
    });
    EXPECT_FALSE(bApplied);
    EXPECT_NE(nModel, -1);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
}

TEST_F(MovieTool, NobodyCarriesWhoCarriesHim)
{
    m_pProgram->Run([] {
        const MovieEntity horse = Doc().CreateEntity(ENTITY_OBJECT), rider = Doc().CreateEntity(ENTITY_OBJECT),
                          spear = Doc().CreateEntity(ENTITY_OBJECT);
        // The horse carries the rider and the rider carries the spear. The next attempts are an
        // object that carries itself and a spear that carries the horse, which would close a ring
        // of three; each is refused with a message.
        EXPECT_TRUE(Doc().ApplyProperty(horse, PROPERTY_LINKED_OBJECT + 1, rider.strName));
        EXPECT_TRUE(Doc().ApplyProperty(rider, PROPERTY_LINKED_OBJECT, spear.strName));
        EXPECT_FALSE(Doc().ApplyProperty(horse, PROPERTY_LINKED_OBJECT, horse.strName));
        EXPECT_FALSE(Doc().ApplyProperty(spear, PROPERTY_LINKED_OBJECT, horse.strName));
    });
    EXPECT_EQ(m_pProgram->Boxes().size(), 2u);
}

TEST_F(MovieTool, ActorsAreTakenByTheHeadToo)
{
    GuiProgram& program = *m_pProgram;
    const HWND hGame =
        program.Run([] { return static_cast<CTWRealtimeMovieToolView*>(CMainFrame::Get()->GetActiveView())->GetGameView().m_hWnd; });
    const auto [head, side] = program.Run([] {
        const MovieEntity actor = Doc().CreateEntity(ENTITY_OBJECT);
        Doc().ApplyProperty(actor, PROPERTY_SKIN, "Spearman1.skin", GetStartFolder() + "\\Data\\char\\Soldier\\Spearman1.skin");
        Doc().SelectEntity(actor);
        Doc().MoveSelected({4000, 0, 5000});
        // The actor is deselected, so the drag has to find it by what is under the mouse and not
        // by the old selection.
        Doc().SelectEntity({ENTITY_SETTINGS});
        CMovieScene& scene = Doc().m_Scene;
        // The view stands 500 units in front of the actor and looks straight along z. Drawing once
        // brings the camera up to date, which the projections after it depend on.
        scene.m_View.SetAngles(0, 0, 0);
        scene.m_View.Frame.SetPosition(4000, 120, 4500);
        scene.Draw(0);
        std::pair<POINT, POINT> points;
        // Both points are 165 units high and at the actor's depth, 100 units apart in x. At that
        // height the ground behind the mouse is far beyond the actor, so a move reckoned on the
        // ground would miss the expected x 4100 and change z.
        ProjectToView(*scene.GetCamera(), {4000, 165, 5000}, scene.GetViewSize(), points.first);
        ProjectToView(*scene.GetCamera(), {4100, 165, 5000}, scene.GetViewSize(), points.second);
        return points;
    });
    program.Command(ID_MODE_OBJECT);
    program.Drag(hGame, {head, Middle({head.x, head.y, side.x, side.y}), side});
    const D3DXVECTOR3 place = program.Run([] { return Movie().FindObject("NewObject000")->Frame.GetPosition(); });
    EXPECT_NEAR(place.x, 4100, 10);
    EXPECT_NEAR(place.z, 5000, 20);
}

TEST_F(MovieTool, WhatAnActorHoldsTakesThePlaceOfWhatHeHeld)
{
    m_pProgram->Run([] {
        const CString strFolder = GetStartFolder() + "\\Data\\char\\Soldier\\";
        const auto create = [&](const char* szSkin) {
            const MovieEntity actor = Doc().CreateEntity(ENTITY_OBJECT);
            Doc().ApplyProperty(actor, PROPERTY_SKIN, szSkin, strFolder + szSkin);
            return actor;
        };
        const MovieEntity guard = create("Spearman1.skin"), spear = create("Spear.skin"), axe = create("Axe.skin");
        // The bone of the hand comes with the animation, so this has to be loaded before something
        // is linked to it.
        Doc().ApplyProperty(guard, PROPERTY_ANIMATION, "Soldier.ta", strFolder + "Soldier.ta");
        // Links wait as commands in the engine. They are carried out here before the parent is
        // read, or the answer would be that of the step before.
        const auto getCarrier = [](const MovieEntity& held) {
            Kernel().ProcessPreCommands();
            return Kernel().GetObject(Movie().FindObject(held.strName.c_str())->GetHandle())->GetParent();
        };
        const int nGuard = Movie().FindObject(guard.strName.c_str())->GetHandle();

        Doc().ApplyProperty(guard, PROPERTY_LINK_BONE, "Bip01 R Hand");
        Doc().ApplyProperty(guard, PROPERTY_LINKED_OBJECT, spear.strName);
        EXPECT_EQ(getCarrier(spear), nGuard);
        // The axe goes into the same slot as the spear. The spear must be let go, with -1 as its
        // parent, and must not stay in the hand beside the axe.
        Doc().ApplyProperty(guard, PROPERTY_LINKED_OBJECT, axe.strName);
        EXPECT_EQ(getCarrier(spear), -1);
        EXPECT_EQ(getCarrier(axe), nGuard);
        Doc().ApplyProperty(spear, PROPERTY_SKIN, "Spear.skin", strFolder + "Spear.skin");   // makes all anew
        // The models were made anew and may have other handles, so the guard's is asked for again
        // instead of using nGuard.
        EXPECT_EQ(getCarrier(axe), Movie().FindObject(guard.strName.c_str())->GetHandle());
        Doc().ApplyProperty(guard, PROPERTY_LINK_BONE, "");
        EXPECT_EQ(getCarrier(axe), -1);
    });
}

TEST_F(MovieTool, PackagesStartWhatTheyName)
{
    m_pProgram->Run([] {
        const MovieEntity wave = Doc().CreateEntity(ENTITY_WAVE), package = Doc().CreateEntity(ENTITY_PACKAGE);
        // All three properties with 2 added belong to the third item of the package, which names a
        // wave and is switched on.
        Doc().ApplyProperty(package, PROPERTY_ITEM_TYPE + 2, "Wave");
        Doc().ApplyProperty(package, PROPERTY_ITEM_NAME + 2, wave.strName);
        Doc().ApplyProperty(package, PROPERTY_ITEM_USE + 2, "1");
        // Placing the package at frame 90 must give the same start to the wave it names, although
        // the wave has no signal of its own.
        EXPECT_TRUE(Doc().PlaceEntity(package, 90, 0));
        EXPECT_EQ(Movie().FindWave(wave.strName.c_str())->nStartFrame, 90);
        // An item without a type names nothing, so the wave loses its start. The name and the use
        // are set again below together with the type, and the wave starts at 90 once more.
        Doc().ApplyProperty(package, PROPERTY_ITEM_TYPE + 2, "Not");
        EXPECT_EQ(Movie().FindWave(wave.strName.c_str())->nStartFrame, -1);
        Doc().ApplyProperty(package, PROPERTY_ITEM_TYPE + 2, "Wave");
        Doc().ApplyProperty(package, PROPERTY_ITEM_NAME + 2, wave.strName);
        Doc().ApplyProperty(package, PROPERTY_ITEM_USE + 2, "1");
        EXPECT_EQ(Movie().FindWave(wave.strName.c_str())->nStartFrame, 90);
        EXPECT_TRUE(Doc().RemoveEntity(package));
        EXPECT_EQ(Doc().m_Pages.GetSignal(2, 10, 0), nullptr);
        EXPECT_EQ(Movie().FindWave(wave.strName.c_str())->nStartFrame, -1) << "nothing would show when it starts";
    });
}

TEST_F(MovieTool, DialogsFit) { ExpectDialogsFit(*m_pProgram); }

TEST_F(MovieTool, ActorsPropsAndEffectsShowAsTheyAreNow)
{
    for (const char* szFolder : {"data/char", "data/FX", "data/prop"}) {
        // The folders are links, and remove takes the link away without touching its target. The
        // copies in their place can be overwritten by the test while the data that other tests
        // share stays as it is.
        std::filesystem::remove(Linux(szFolder));
        std::filesystem::copy(std::filesystem::path(RUN_DIR) / szFolder, Linux(szFolder), std::filesystem::copy_options::recursive);
    }
    // Puts other content under the old file names: a picture, two meshes and a particle effect. In
    // the list of props number 3 gets another name of the same length, so the rest of the list is
    // unchanged.
    const auto change = [this] {
        const std::tuple<const char*, const char*> files[] = {{"char\\Warden\\Warden.dds", "char\\Warden\\Duelist.dds"},
                                                              {"char\\Soldier\\Captain.tm", "char\\Soldier\\Spearman.tm"},
                                                              {"prop\\OakA.tm", "prop\\RockB.tm"},
                                                              {"FX\\smoke.tpf", "FX\\blaze.tpf"}};
        for (const auto& [szOld, szNew] : files)
            WriteBytes(GetPath("data\\") + szOld, ReadBytes(GetPath("data\\") + szNew));
        std::string kinds = ReadBytes(GetPath("data\\prop\\SkinList.txt"));
        kinds.replace(kinds.find("3,OakA"), 6, "3,Tent");
        WriteBytes(GetPath("data\\prop\\SkinList.txt"), kinds);
    };
    // Opens the movie and returns what can be seen of it: the colours of the view at frame 100,
    // filmed by the movie's camera, and the number of particles in the smoke. The camera command
    // is given twice, so that the next call starts with the camera switched off again.
    const auto open = [this] {
        m_pProgram->ChooseFile(GetPath("data\\RealMovie\\Parley.twrtm").c_str());
        m_pProgram->Command(ID_FILE_OPEN);
        EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
        m_pProgram->Command(ID_ANI_CAMERA);
        m_pProgram->Run([] { CMainFrame::Get()->GetWork()->SeekToCursor(100); });
        const HWND hGame = m_pProgram->Run(
            [] { return static_cast<CTWRealtimeMovieToolView*>(CMainFrame::Get()->GetActiveView())->GetGameView().m_hWnd; });
        const std::string seen = GetColors(hGame);
        m_pProgram->Command(ID_ANI_CAMERA);
        return seen + m_pProgram->Run([] {
            const CTwKernel& kernel = Kernel();
            return std::to_string(kernel.GetParticleGroup(Kernel().FindParticleGroup("smoke.tpf"))->GetTotal());
        });
    };
    ExpectFilesAreReadAnew(
        [this] {
            Stop();
            Start();
        },
        change, open);
    // The oak was replaced in the list, so its skin must be gone from the engine too and not
    // merely be out of sight.
    EXPECT_EQ(m_pProgram->Run([] { return Kernel().FindSkin("OakA.skin"); }), -1) << "the list gave its number to another prop";
}

TEST_F(MovieTool, ASecondFileOfANameIsRefused)
{
    std::filesystem::remove(Linux("data/char"));
    std::filesystem::copy(RUN_DIR "/data/char", Linux("data/char"), std::filesystem::copy_options::recursive);
    std::filesystem::create_directory(Linux("data/char/Other"));
    // The second folder gets files of the same names. Just the picture is then exchanged for the
    // spearman's, so the skin and the mesh are equal and the difference lies in a file that the
    // skin merely leads to.
    for (const char* szFile : {"Captain1.skin", "Captain.tm", "Captain.dds", "CaptainSteel.dds", "MetalShine.dds", "MetalSky.dds"})
        std::filesystem::copy(Linux("data/char/Soldier/") + szFile, Linux("data/char/Other/") + szFile);
    std::filesystem::copy_file(Linux("data/char/Soldier/Spearman.dds"), Linux("data/char/Other/Captain.dds"),
                               std::filesystem::copy_options::overwrite_existing);
    // The program ran while the folder was exchanged, so it is started again to see the copies.
    Stop();
    Start();
    const auto choose = [this](const char* szActor, const char* szFile) {
        const CString strPath = GetPath("data\\char\\") + szFile;
        return m_pProgram->Run([=] {
            const MovieEntity actor = Doc().CreateEntity(ENTITY_OBJECT, "");
            Doc().RenameEntity(actor, szActor);
            // The entity returned by CreateEntity still has the old name after the renaming, so a
            // copy with the new name is used to reach the actor.
            MovieEntity named = actor;
            named.strName = szActor;
            return Doc().ApplyProperty(named, PROPERTY_SKIN, TwGetFileName(strPath.c_str()), strPath);
        });
    };
    EXPECT_TRUE(choose("First", "Soldier\\Captain1.skin"));
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_FALSE(choose("Second", "Other\\Captain1.skin"));   // the same skin and mesh, but another picture
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
}

TEST_F(MovieTool, AMapTellsWhichOfItsFilesTheActorsKeepAway)
{
    const std::filesystem::path data = ToLinuxPath(GetPath("data").c_str()), mine = data / "mine";
    std::filesystem::create_directory(mine);
    // The skin and mesh of a rock are copied next to the props, and its picture is exchanged for
    // that of another rock. An actor with this skin then holds other content under the names that
    // the map needs.
    for (const char* szFile : {"RockA.skin", "RockA.tm"})
        std::filesystem::copy(data / "prop" / szFile, mine / szFile);
    std::filesystem::copy(data / "prop/RockB.dds", mine / "RockA.dds");
    // The map is accepted in both calls, since a prop that cannot show its own files is no reason
    // to refuse the whole map. The difference lies in the messages.
    const auto chooseMap = [] { EXPECT_TRUE(Doc().ApplyProperty({}, PROPERTY_MAP_FILE, "Greyford.twmap")); };
    const MovieEntity actor = m_pProgram->Run([&] {
        const MovieEntity created = Doc().CreateEntity(ENTITY_OBJECT);
        EXPECT_TRUE(Doc().ApplyProperty(created, PROPERTY_SKIN, "RockA.skin", GetPath("data\\mine\\RockA.skin")));
        chooseMap();
        return created;
    });
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    m_pProgram->Run([&] {
        // Once the actor is gone its files no longer stand in the way, so choosing the same map
        // again has to load the right ones without a message.
        Doc().RemoveEntity(actor);
        chooseMap();
    });
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(MovieTool, AFileThatIsChosenAgainShowsAsItIsNowOnAllActors)
{
    std::filesystem::remove(Linux("data/char"));
    std::filesystem::copy(RUN_DIR "/data/char", Linux("data/char"), std::filesystem::copy_options::recursive);
    Stop();
    Start();
    const CString strModels = GetPath("data\\char\\");
    const auto choose = [&](const char* szActor, UINT nID, const char* szFile) {
        const CString strPath = strModels + szFile;
        return m_pProgram->Run([&] { return Doc().ApplyProperty({ENTITY_OBJECT, szActor}, nID, TwGetFileName(szFile), strPath); });
    };
    const auto replace = [&](const char* szOld, const char* szNew) { WriteBytes(strModels + szOld, ReadBytes(strModels + szNew)); };
    // Sums an actor up in three numbers: the triangles of the body, the count of animations and
    // the triangles of the first part. An object that does not exist counts as 0, so a lost model
    // shows as a difference.
    const auto getLook = [&](const char* szActor) {
        return m_pProgram->Run([&] {
            const auto countTriangles = [](int nObject) {
                const CTwObject* pObject = Kernel().GetObject(nObject);
                return pObject ? pObject->GetMesh()->GetPrimitiveCount() : 0;
            };
            const CRMObject& actor = *Movie().FindObject(szActor);
            return std::array{countTriangles(actor.GetHandle()), actor.GetAniCount(), countTriangles(actor.Parts[0].nObject)};
        });
    };
    const char *szFirst = "NewObject000", *szSecond = "NewObject001";
    // Both actors get the same animation and part but different skins, and these lead to the same
    // mesh, which is why a new Spearman.tm has to change both.
    for (const char* szActor : {szFirst, szSecond}) {
        m_pProgram->Run([] { Doc().CreateEntity(ENTITY_OBJECT); });
        EXPECT_TRUE(choose(szActor, PROPERTY_SKIN, szActor == szFirst ? "Soldier\\Spearman1.skin" : "Soldier\\Spearman2.skin"));
        EXPECT_TRUE(choose(szActor, PROPERTY_ANIMATION, "Soldier\\Soldier.ta"));
        EXPECT_TRUE(choose(szActor, PROPERTY_PART, "Warden\\Cape.skin"));
    }
    const std::array old = getLook(szSecond);
    // A part without triangles would make the later comparisons meaningless, so it is checked to
    // be there first.
    EXPECT_GT(old[2], 0);

    // From here on a file is overwritten and chosen again on the first actor, and the second one
    // is looked at. It has to change too, although nothing was chosen for it.
    replace("Soldier\\Spearman.tm", "Soldier\\Archer.tm");
    EXPECT_TRUE(choose(szFirst, PROPERTY_SKIN, "Soldier\\Spearman1.skin"));
    EXPECT_NE(getLook(szSecond)[0], old[0]);
    replace("Soldier\\Soldier.ta", "Warden\\Warden.ta");
    EXPECT_TRUE(choose(szFirst, PROPERTY_ANIMATION, "Soldier\\Soldier.ta"));
    EXPECT_NE(getLook(szSecond)[1], old[1]);
    // The new animation must leave the part in place, so its triangles are still those from the
    // beginning.
    EXPECT_EQ(getLook(szSecond)[2], old[2]);
    replace("Warden\\Cape.tm", "Soldier\\Spearman.tm");
    EXPECT_TRUE(choose(szFirst, PROPERTY_PART, "Warden\\Cape.skin"));
    EXPECT_NE(getLook(szSecond)[2], old[2]);
    EXPECT_EQ(getLook(szFirst), getLook(szSecond));
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());

    // The state after the three replacements is kept. A damaged animation is then refused with a
    // message, and both actors must keep what they had, not lose their animations to a failed
    // reading.
    const std::array now = getLook(szFirst);
    WriteBytes(strModels + "Soldier\\Soldier.ta", "damaged");
    EXPECT_FALSE(choose(szFirst, PROPERTY_ANIMATION, "Soldier\\Soldier.ta"));
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(getLook(szFirst), now);
    EXPECT_EQ(getLook(szSecond), now);
}

TEST_F(MovieTool, NamesThatTheMovieWouldCutAreRefused)
{
    m_pProgram->Run([] {
        const MovieEntity actor = Doc().CreateEntity(ENTITY_OBJECT);
        // Each entry gives the entity, the property that names it and the longest name allowed.
        // The actor stands last because the act and the lip are looked up by its old name, which
        // its own renaming ends.
        const std::tuple<MovieEntity, UINT, size_t> names[] = {
            {Doc().CreateEntity(ENTITY_ACT, actor.strName), PROPERTY_ACT_NAME, 63},
            {Doc().CreateEntity(ENTITY_LIP, actor.strName), PROPERTY_LIP_NAME, 62},
            {Doc().CreateEntity(ENTITY_WAVE), PROPERTY_WAVE_NAME, 63},
            {Doc().CreateEntity(ENTITY_CAMERA), PROPERTY_CAMERA_NAME, 63},
            {Doc().CreateEntity(ENTITY_EFFECT), PROPERTY_EFFECT_NAME, 63},
            {Doc().CreateEntity(ENTITY_PACKAGE), PROPERTY_PACKAGE_NAME, 63},
            {Doc().CreateEntity(ENTITY_LIGHT), PROPERTY_LIGHT_NAME, 31},
            {Doc().CreateEntity(ENTITY_POINT_LIGHT), PROPERTY_LIGHT_NAME, 31},
            {actor, PROPERTY_OBJECT_NAME, 63},
        };
        for (const auto& [entity, nID, nLongest] : names) {
            // One letter too many is refused with a message and the name of full length is
            // accepted after it. The list of names then shows that it was stored whole and not
            // cut.
            EXPECT_FALSE(Doc().ApplyProperty(entity, nID, CString(nLongest + 1, 'n'))) << nID;
            EXPECT_TRUE(Doc().ApplyProperty(entity, nID, CString(nLongest, 'n'))) << nID;
            EXPECT_EQ(Doc().GetNames(entity.nKind, entity.strOwner), std::vector<CString>{CString(nLongest, 'n')});
        }
    });
    EXPECT_EQ(m_pProgram->Boxes().size(), 9u);

    // a file whose name is typed
    EXPECT_FALSE(m_pProgram->Run([] {
        // The wave has just been given its name of 63 letters and is found by it. The file name of
        // 64 letters comes without a path, as if typed into the grid.
        return Doc().ApplyProperty({ENTITY_WAVE, CString(63, 'n')}, PROPERTY_WAVE_FILE, CString(64, 'n'));
    }));
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
}
