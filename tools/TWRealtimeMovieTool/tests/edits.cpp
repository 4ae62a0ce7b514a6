#include "fixture.h"
#include "twfilestream.h"
#include "twobject.h"
#include "twobjectmessages.h"
#include <algorithm>

/// What the user edits, and what the playing movie leaves alone.
class MovieEdits : public MovieTool
{
protected:
    static HWND GetView() { return static_cast<CTWRealtimeMovieToolView*>(CMainFrame::Get()->GetActiveView())->GetGameView().m_hWnd; }
    static CGridProgressWnd& Frames() { return CMainFrame::Get()->GetWork()->GetFrames(); }

    /// Where a place of the world is seen.
    POINT At(float x, float z)
    {
        return m_pProgram->Run([=] {
            POINT point{};
            ProjectToView(*Doc().m_Scene.GetCamera(), {x, 0, z}, Doc().m_Scene.GetViewSize(), point);
            return point;
        });
    }
    POINT Cell(int nColumn, int nRow)
    {
        return Middle(m_pProgram->Run([=] { return Frames().GetCellRect({nColumn, nRow}); }));
    }
    void PlayTo(int nFrame)
    {
        if (!m_pProgram->Run([] { return Doc().IsPlaying(); }))
            m_pProgram->Command(ID_PLAY);
        EXPECT_TRUE(m_pProgram->WaitFor([=] { return Doc().GetCursorFrame() >= nFrame; }));
    }
    /// Presses, moves, and gives up before the button comes up.
    void DragAndCancel(HWND hWnd, POINT start, POINT end, bool bEscape)
    {
        m_pProgram->Press(hWnd, start.x, start.y);
        m_pProgram->Move(hWnd, (start.x + end.x) / 2, (start.y + end.y) / 2, MK_LBUTTON);
        m_pProgram->Move(hWnd, end.x, end.y, MK_LBUTTON);
        if (bEscape)
            m_pProgram->Key(VK_ESCAPE);
        else
            m_pProgram->Press(hWnd, end.x, end.y, MK_RBUTTON);
        if (!bEscape)
            m_pProgram->Release(hWnd, end.x, end.y, MK_RBUTTON);
        m_pProgram->Release(hWnd, end.x, end.y);
    }
    static MovieEntity AddEvent(int nType, int nFrame, const char* szArea = "")
    {
        const MovieEntity event = Doc().CreateEntity(ENTITY_EFFECT);
        Doc().SetEventType(event.strName, nType);
        Movie().FindEffect(event.strName.c_str())->SecondName = szArea;
        EXPECT_TRUE(Doc().PlaceEntity(event, nFrame, 0));
        return event;
    }
    static MovieEntity AddSoldier(const char* szSkin = "Spearman1.skin")
    {
        const MovieEntity actor = Doc().CreateEntity(ENTITY_OBJECT);
        const CString strFolder = GetStartFolder() + "\\Data\\char\\Soldier\\";
        Doc().ApplyProperty(actor, PROPERTY_SKIN, szSkin, strFolder + szSkin);
        Doc().ApplyProperty(actor, PROPERTY_ANIMATION, "Soldier.ta", strFolder + "Soldier.ta");
        return actor;
    }
};

TEST_F(MovieEdits, WhileItPlaysTheUsersChoiceCounts)
{
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run(GetView), hFrames = program.Run([] { return Frames().m_hWnd; });
    program.Run([] {
        Doc().CreateArea(1000, 3000, 2000, 4000);
        Doc().CreateArea(5000, 3000, 6000, 4000);
        AddEvent(RM_EVENT_SET_TROOP, 25, "Area01");
        AddEvent(RM_EVENT_NONE, 30);    // NewEffect001
        AddEvent(RM_EVENT_NONE, 70);    // in the same column, a page later
        AddEvent(RM_EVENT_NONE, 110);   // and once more
        Doc().SelectEntity({ENTITY_AREA, "Area00"});
    });
    const auto getFrame = [&](const char* szEffect) { return program.Run([=] { return Movie().FindEffect(szEffect)->nStartFrame; }); };

    // the movie shows the other area while he drags his
    program.Command(ID_MODE_AREA);
    const POINT start = At(1500, 3500), end = At(2500, 3500);
    program.Press(hView, start.x, start.y);
    program.Move(hView, start.x + 20, start.y, MK_LBUTTON);
    program.Run([=] { Doc().m_Player.Play(hView, 0); });
    PlayTo(26);
    program.Move(hView, end.x, end.y, MK_LBUTTON);
    program.Release(hView, end.x, end.y);
    EXPECT_NEAR(program.Run([] { return Doc().m_Areas.FindByName("Area00")->x0; }), 2000, 60);
    EXPECT_EQ(program.Run([] { return Doc().m_Areas.FindByName("Area01")->x0; }), 5000);
    EXPECT_EQ(program.Run([] { return Doc().m_Areas.GetSelected()->szName; }), std::string("Area00"));

    // the page turns between the click and the key
    program.Command(ID_STOP);
    program.Command(ID_REWIND);
    program.Click(hFrames, Cell(30, 0).x, Cell(30, 0).y);
    PlayTo(41);
    program.Key(VK_DELETE);
    program.Command(ID_STOP);
    EXPECT_EQ(getFrame("NewEffect001"), -1);
    EXPECT_EQ(getFrame("NewEffect002"), 70);
    EXPECT_EQ(getFrame("NewEffect003"), 110);
    program.Command(ID_REWIND);
    program.Click(hFrames, Cell(5, 3).x, Cell(5, 3).y);
    PlayTo(41);
    program.Key('E');
    program.Command(ID_STOP);
    EXPECT_EQ(getFrame("NewEffect004"), 5);

    // and while the mouse holds an event
    program.Command(ID_REWIND);
    program.Click(hFrames, Cell(5, 3).x, Cell(5, 3).y);
    program.Press(hFrames, Cell(5, 3).x, Cell(5, 3).y);
    program.Run([=] { Doc().m_Player.Play(hView, 0); });
    program.Move(hFrames, Cell(12, 3).x, Cell(12, 3).y, MK_LBUTTON);
    PlayTo(41);
    program.Move(hFrames, Cell(15, 3).x, Cell(15, 3).y, MK_LBUTTON);
    program.Release(hFrames, Cell(15, 3).x, Cell(15, 3).y);
    program.Command(ID_STOP);
    EXPECT_EQ(getFrame("NewEffect004"), 15);
}

TEST_F(MovieEdits, WhatIsAskedWhileItPlaysIsAboutThatMoment)
{
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run(GetView);
    program.Click(hView, 300, 200);
    PlayTo(10);
    int nAsked = 0, nAnswered = 0;
    program.Run([&] {
        const CMoviePlayer::Pause pause(Doc().m_Player);
        nAsked = Doc().GetCursorFrame();
        MSG msg;
        for (const DWORD nEnd = GetTickCount() + 200; GetTickCount() < nEnd;)
            if (PeekMessage(&msg, 0, 0, 0, PM_REMOVE))
                DispatchMessage(&msg);
        nAnswered = Doc().GetCursorFrame();
    });
    EXPECT_EQ(nAsked, nAnswered);
    PlayTo(nAsked + 2);
    program.Command(ID_STOP);
}

TEST_F(MovieEdits, CancelledDragsChangeNothing)
{
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run(GetView);
    program.Run([] {
        for (const float x : {5000.0f, 5400.0f}) {
            Doc().SelectEntity(Doc().CreateEntity(ENTITY_OBJECT));
            Doc().MoveSelected({x, 0, 5000});
        }
        Doc().CreateTrackAt({ENTITY_ACT, "", AddSoldier().strName}, 80, 1);
        Doc().m_Scene.m_View.Frame.SetPosition(2000, 15000, 0);
        const MovieEntity camera = Doc().CreateCameraHere();
        Movie().FindCamera(camera.strName.c_str())->SetKeyPosition(0, 2000, 50, 5000);
        Doc().m_Scene.ResetCamera();
        Doc().m_Scene.Draw(0);
    });
    const auto getState = [&] {
        return program.Run([] {
            std::string state;
            for (const auto& [name, pObject] : Movie().GetObjects())
                state += std::to_string(pObject->Frame.GetPosition().x) + ' ';
            const CRMCamera& camera = *Movie().GetCameras().begin()->second;
            state += std::to_string(camera.Frame.m_Position.x) + ' ' + std::to_string(camera.GetKey(0)->Frame.m_Position.x) + ' ';
            return state + std::to_string(Movie().FindObject("NewObject002")->FindAct("NewAct000")->nStartFrame);
        });
    };
    CPanelItemWnd& items = *program.Run([] { return &CMainFrame::Get()->m_Objects.GetItems(); });
    program.Run([&] { ::MoveWindow(items.GetParent()->m_hWnd, 0, 0, 900, 200, true); });
    const RECT bar =
        program.Run([&] { return items.GetBarRect(2, 0, CPanelItemWnd::GetBars(*Movie().FindObject("NewObject002"), 0).at(0)); });
    const auto expectNoChange = [&](HWND hWnd, POINT start, POINT end, const char* szWhat) {
        const std::string before = getState();
        for (const bool bEscape : {true, false}) {
            program.Run([] { Doc().SetModifiedFlag(false); });
            DragAndCancel(hWnd, start, end, bEscape);
            EXPECT_EQ(getState(), before) << szWhat << bEscape;
            EXPECT_FALSE(program.Run([] { return Doc().IsModified(); })) << szWhat << bEscape;
        }
        program.Drag(hWnd, {start, Middle({start.x, start.y, end.x, end.y}), end});
        EXPECT_NE(getState(), before) << szWhat << " that is not cancelled";
        EXPECT_TRUE(program.Run([] { return Doc().IsModified(); })) << szWhat;
    };
    expectNoChange(hView, At(2000, 5000), At(3000, 5500), "camera point");
    program.Command(ID_MODE_OBJECT);
    expectNoChange(hView, At(5000, 5000), At(4000, 6000), "actor");
    program.Command(ID_MODE_SELECT);
    program.Drag(hView, {At(3500, 4500), At(5000, 5000), At(6000, 6500)});
    expectNoChange(hView, At(4000, 6000), At(4500, 6500), "group");
    program.Boxes();
    expectNoChange(program.Run([&] { return items.m_hWnd; }), {bar.left + 5, Middle(bar).y}, {bar.left + 60, Middle(bar).y}, "bar");
}

TEST_F(MovieEdits, DeleteRemovesWhatIsSelectedWhereItIsEdited)
{
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run(GetView);
    const auto press = [&](const MovieEntity& entity) {
        program.Run([&] { Doc().SelectEntity(entity); });
        program.Click(hView, 200, 100, MK_RBUTTON);
        program.Key(VK_DELETE);
    };
    const auto count = [&](int nKind, const char* szOwner = "") {
        return program.Run([=] { return Doc().GetNames(nKind, szOwner).size(); });
    };
    const struct
    {
        int nKind;
        UINT nMode;
    } cases[] = {{ENTITY_OBJECT, ID_MODE_OBJECT}, {ENTITY_EFFECT, ID_MODE_EFFECT}, {ENTITY_AREA, ID_MODE_AREA}};
    for (const auto& c : cases) {
        const MovieEntity entity = program.Run([&] {
            if (c.nKind != ENTITY_AREA)
                return Doc().CreateEntity(c.nKind);
            Doc().CreateArea(2000, 3000, 3000, 4000);
            return Doc().GetSelection();
        });
        press(entity);
        EXPECT_EQ(count(c.nKind), 1u) << c.nKind << ": points of cameras are edited";
        program.Command(c.nMode);
        press(entity);
        EXPECT_EQ(count(c.nKind), 0u) << c.nKind;
        program.Command(c.nMode);
    }
    const MovieEntity camera = program.Run([] { return Doc().CreateCameraHere(); });
    program.Run([&] { Doc().AddCameraKey(camera); });
    press({ENTITY_CAMERA_KEY, camera.strName, "", 1});
    EXPECT_EQ(count(ENTITY_CAMERA_KEY, camera.strName.c_str()), 1u);

    CTWRTMEffectList& list = CMainFrame::Get()->m_Effects;
    program.Run([] {
        for (int i = 0; i < 4; ++i)
            Doc().CreateEntity(ENTITY_EFFECT);
        CMainFrame::Get()->GetPaneManager()->ShowPane(ID_PANE_EFFECTS);
    });
    for (const int nRow : {1, 2}) {
        const RECT row = program.Run([&] { return list.GetItemRect(nRow); });
        program.Click(list.m_hWnd, row.left + 5, Middle(row).y, nRow == 1 ? MK_LBUTTON : MK_LBUTTON | MK_CONTROL);
    }
    program.Answer(IDYES);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_EFFECT); }), (std::vector<CString>{"NewEffect000", "NewEffect003"}));
    EXPECT_EQ(program.Run([] { return Doc().GetSelection().strName; }), "NewEffect003");
    program.Boxes();
}

TEST_F(MovieEdits, LettersWithControlChangeNothing)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        Doc().SelectEntity(Doc().CreateEntity(ENTITY_OBJECT));
        Doc().SetModifiedFlag(false);
    });
    const HWND hView = program.Run(GetView), hFrames = program.Run([] { return Frames().m_hWnd; });
    program.Click(hView, 300, 200);
    for (const char key : {'C', 'D', 'L', 'V', 'X'})
        program.Key(UINT(key), MK_CONTROL);
    program.Click(hFrames, Cell(4, 2).x, Cell(4, 2).y);
    for (const char key : {'E', 'R', 'T'})
        program.Key(UINT(key), MK_CONTROL);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    EXPECT_FALSE(program.Run([] { return Doc().IsModified(); }));
}

TEST_F(MovieEdits, AnotherMovieBeginsWithNoCellSelected)
{
    GuiProgram& program = *m_pProgram;
    const HWND hFrames = program.Run([] { return Frames().m_hWnd; });
    program.Click(hFrames, Cell(0, 6).x, Cell(0, 6).y);
    program.ChooseFile(GetPath("data\\RealMovie\\Parley.twrtm").c_str());
    program.Command(ID_FILE_OPEN);
    program.Key(VK_DELETE);
    EXPECT_FALSE(program.Run([] { return Doc().IsModified(); })) << "an event that nobody chose was removed";
}

TEST_F(MovieEdits, EachBarIsSeenAndTaken)
{
    GuiProgram& program = *m_pProgram;
    CPanelItemWnd& items = *program.Run([] { return &CMainFrame::Get()->m_Objects.GetItems(); });
    program.Run([&] {
        const CString strActor = AddSoldier().strName;
        ::MoveWindow(items.GetParent()->m_hWnd, 0, 0, 900, 200, true);
        for (const int nRepeat : {1, 1, 5, 1, 1})   // the long one is the third by name
            Doc().CreateTrackAt({ENTITY_ACT, "", strActor}, nRepeat > 1 ? 60 : 80, 1);
        Doc().ApplyProperty({ENTITY_ACT, "NewAct002", strActor}, PROPERTY_ACT_REPEAT, "5");
    });
    const HWND hItems = program.Run([&] { return items.m_hWnd; });
    for (int i = 0; i < 5; ++i) {
        const auto [rect, strName] = program.Run([&] {
            const CPanelItemWnd::Bar bar = CPanelItemWnd::GetBars(*Movie().FindObject("NewObject000"), 0).at(size_t(i));
            return std::pair(items.GetBarRect(0, 0, bar), bar.entity.strName);
        });
        program.Click(hItems, rect.left + 12, rect.top + 1);   // which no other bar covers
        EXPECT_EQ(program.Run([] { return Doc().GetSelection().strName; }), strName) << i;
    }
    program.Key(VK_DELETE);   // as on the timeline
    EXPECT_EQ(program.Run([] { return CPanelItemWnd::GetBars(*Movie().FindObject("NewObject000"), 0).size(); }), 4u);
    EXPECT_EQ(program.Run([] { return Doc().GetInsertable(ENTITY_ACT).size(); }), 1u);
}

TEST_F(MovieEdits, AGroupKeepsTheHeightThatItHasNow)
{
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run(GetView);
    program.Run([] {
        Doc().SelectEntity(Doc().CreateEntity(ENTITY_OBJECT));
        Doc().MoveSelected({5000, 300, 5000});
    });
    program.Command(ID_MODE_SELECT);
    program.Drag(hView, {At(4500, 4500), At(5000, 5000), At(6000, 5500)});
    EXPECT_EQ(program.Boxes().size(), 1u);
    program.Key(VK_HOME);
    program.Drag(hView, {At(5000, 5000), At(5000, 5500), At(5000, 6000)});
    const D3DXVECTOR3 place = program.Run([] { return Movie().FindObject("NewObject000")->Frame.GetPosition(); });
    EXPECT_NEAR(place.z, 6000, 60);
    EXPECT_EQ(place.y, 0) << "it stood on the ground before";
}

TEST_F(MovieEdits, KeysMeanTheSelectedCellWhicheverStripHasTheFocus)
{
    GuiProgram& program = *m_pProgram;
    const HWND hFrames = program.Run([] { return Frames().m_hWnd; });
    const HWND hSeconds = program.Child(program.Run([] { return CMainFrame::Get()->GetWork()->m_hWnd; }), 2);
    program.Click(hFrames, Cell(4, 2).x, Cell(4, 2).y);
    program.Click(hSeconds, 20, 10);
    for (const UINT nKey : {UINT(VK_RIGHT), UINT('E')})
        program.Key(nKey);
    program.Run([] { Doc().SelectEntity({}); });
    program.Click(hFrames, Cell(4, 2).x, Cell(4, 2).y, MK_RBUTTON);
    program.Key(VK_ESCAPE);
    EXPECT_EQ(program.Run([] { return Doc().GetSelection().strName; }), "NewEffect000");
    const auto getStart = [] {
        const CRMEffect* pEvent = Movie().FindEffect("NewEffect000");
        return pEvent ? pEvent->nStartFrame : 0;
    };
    EXPECT_EQ(program.Run(getStart), 44);
    program.Run([] { Doc().SelectEntity(Doc().CreateEntity(ENTITY_WAVE)); });
    program.Click(hSeconds, 20, 10);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(getStart), 44) << "the panes show the wave";
    program.Click(hFrames, Cell(4, 2).x, Cell(4, 2).y);
    program.Click(hSeconds, 20, 10);
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run(getStart), -1);
}

TEST_F(MovieEdits, ANamesakeOfWhatWasRemovedIsNew)
{
    m_pProgram->Run([] {
        const MovieEntity guard = AddSoldier(), spear = Doc().CreateEntity(ENTITY_OBJECT);
        Doc().ApplyProperty(guard, PROPERTY_LINK_BONE, "Bip01 R Hand");
        Doc().ApplyProperty(guard, PROPERTY_LINKED_OBJECT, spear.strName);
        const MovieEntity camera = Doc().CreateCameraHere(), cut = AddEvent(RM_EVENT_USE_CAMERA, 0);
        Doc().ApplyProperty(cut, PROPERTY_EFFECT_TARGET, camera.strName);
        const auto getCarrier = [](const MovieEntity& held) {
            Doc().m_Scene.Draw(0);
            return Kernel().GetObject(Movie().FindObject(held.strName.c_str())->GetHandle())->GetParent();
        };
        EXPECT_NE(getCarrier(spear), -1);

        Doc().RemoveEntity(spear);
        Doc().RemoveEntity(camera);
        const MovieEntity newSpear = Doc().CreateEntity(ENTITY_OBJECT), newCamera = Doc().CreateCameraHere();
        ASSERT_EQ(newSpear.strName, spear.strName);
        ASSERT_EQ(newCamera.strName, camera.strName);
        Movie().SyncData();   // as when the movie is played or opened
        EXPECT_EQ(getCarrier(newSpear), -1);
        EXPECT_TRUE(Movie().FindEffect(cut.strName.c_str())->Target.IsEmpty());
        Doc().ApplyProperty(cut, PROPERTY_EFFECT_TARGET, newCamera.strName);
        EXPECT_TRUE(Movie().GetCameraEventAt(0));

        // one spear for two
        const MovieEntity other = AddSoldier();
        for (const MovieEntity& actor : {guard, other}) {
            Doc().ApplyProperty(actor, PROPERTY_LINK_BONE, "Bip01 R Hand");
            Doc().ApplyProperty(actor, PROPERTY_LINKED_OBJECT, newSpear.strName);
            EXPECT_EQ(getCarrier(newSpear), Movie().FindObject(actor.strName.c_str())->GetHandle());
        }
        EXPECT_TRUE(Movie().FindObject(guard.strName.c_str())->LinkedObjects[0].IsEmpty());
    });
}

TEST_F(MovieEdits, WhatLeavesAPackageDoesNotStartUnseen)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        const MovieEntity wave = Doc().CreateEntity(ENTITY_WAVE), event = Doc().CreateEntity(ENTITY_EFFECT);
        const MovieEntity package = Doc().CreateEntity(ENTITY_PACKAGE);
        const auto getStart = [](const MovieEntity& entity) { return CTWRTMEngineBridge::GetRecord(entity)->nStartFrame; };
        const auto add = [&](const MovieEntity& entity, const char* szType) {
            Doc().ApplyProperty(package, PROPERTY_ITEM_TYPE, szType);
            Doc().ApplyProperty(package, PROPERTY_ITEM_NAME, entity.strName);
            Doc().ApplyProperty(package, PROPERTY_ITEM_USE, "1");
            EXPECT_EQ(getStart(entity), 90);
        };
        EXPECT_TRUE(Doc().PlaceEntity(package, 90, 0));
        add(wave, "Wave");
        Doc().ApplyProperty(package, PROPERTY_ITEM_USE, "0");
        EXPECT_EQ(getStart(wave), -1);
        Doc().ApplyProperty(package, PROPERTY_ITEM_USE, "1");
        EXPECT_EQ(getStart(wave), 90);
        add(event, "Effect");
        EXPECT_EQ(getStart(wave), -1);

        EXPECT_TRUE(Doc().PlaceEntity(event, 20, 1));   // by itself
        EXPECT_EQ(Movie().FindPackage(package.strName.c_str())->CountItems(), 0);
        EXPECT_TRUE(Doc().PlaceEntity(package, 95, 0));
        EXPECT_EQ(getStart(event), 20);

        // as other tools may have saved it
        CRMPackageItem& item = Movie().FindPackage(package.strName.c_str())->Items[3];
        item.nUsed = 1;
        item.nType = RM_ITEM_EFFECT;
        item.Name = event.strName.c_str();
    });
    program.ChooseFile(GetPath("a.twrtm").c_str());
    program.Command(ID_FILE_SAVE_AS);
    const std::string saved = ReadBytes(GetPath("a.twrtm"));
    program.ChooseFile(GetPath("a.twrtm").c_str());
    program.Command(ID_FILE_OPEN);
    PlayTo(30);
    program.Command(ID_STOP);
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(ReadBytes(GetPath("a.twrtm")), saved) << "it was only opened and played";
}

TEST_F(MovieEdits, PackagesStartTheirEventsOnceAndLeaveNamesakesAlone)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        const MovieEntity package = Doc().CreateEntity(ENTITY_PACKAGE), dust = Doc().CreateEntity(ENTITY_EFFECT);
        Doc().SetEventType(dust.strName, RM_EVENT_CMD_FX);
        Doc().ApplyProperty(dust, PROPERTY_EFFECT_TARGET, "meteor_dust.tpf");
        Doc().RenameEntity(Doc().CreateEntity(ENTITY_WAVE), "Horn");
        Doc().RenameEntity(AddEvent(RM_EVENT_NONE, 70), "Horn");
        EXPECT_TRUE(Doc().PlaceEntity(package, 1, 0));
        const std::pair<const char*, CString> items[] = {{"Effect", dust.strName}, {"Wave", "Horn"}};
        for (UINT i = 0; i < std::size(items); ++i) {
            Doc().ApplyProperty(package, PROPERTY_ITEM_TYPE + i, items[i].first);
            Doc().ApplyProperty(package, PROPERTY_ITEM_NAME + i, items[i].second);
            Doc().ApplyProperty(package, PROPERTY_ITEM_USE + i, "1");
        }
    });
    PlayTo(3);
    int nParticles = 0, nCapacity = 0;
    program.Run([&] { Kernel().GetParticleObjectCount(&nParticles, &nCapacity); });
    EXPECT_EQ(nParticles, 1);
    program.Command(ID_STOP);

    program.Run([] { Doc().m_Pages.Clear(); });
    program.Answer(IDYES);
    program.Command(ID_REMAKE_SIGNALS);
    program.Boxes();
    const TIMELINE_SIGNAL* pSignal = program.Run([] { return Doc().m_Pages.GetSignal(1, 30, 0); });
    ASSERT_TRUE(pSignal);
    EXPECT_EQ(pSignal->nKind, RM_KIND_EFFECT);
}

TEST_F(MovieEdits, WhatHangsOnAnActorGrowsPaleWithHim)
{
    m_pProgram->Run([] {
        const MovieEntity warden = AddSoldier();
        const CString strCape = GetStartFolder() + "\\Data\\char\\Warden\\Cape.skin";
        const auto isPale = [&] {
            const int nCape = Movie().FindObject(warden.strName.c_str())->Parts[0].nObject;
            EXPECT_NE(nCape, -1);
            return Kernel().SendObjectMessage(nCape, OBJMSG_GET_SUBMESH_ALPHA_BLEND, 0) != 0;
        };
        Doc().ApplyProperty(warden, PROPERTY_PART, "Cape.skin", strCape);
        for (const bool bPale : {true, false}) {
            Doc().ToggleTranslucent(warden);
            EXPECT_EQ(isPale(), bPale);
        }
        Doc().ToggleTranslucent(warden);
        Doc().ApplyProperty(warden, PROPERTY_PART, "Cape.skin", strCape);   // another one
        EXPECT_TRUE(isPale());
        Doc().ToggleTranslucent(warden);
        EXPECT_FALSE(isPale());
    });
}

TEST_F(MovieEdits, ACameraIsTakenWhereItIsSeen)
{
    GuiProgram& program = *m_pProgram;
    const auto getPlace = [] { return Movie().GetCameras().begin()->second->GetKey(0)->Frame.GetPosition(); };
    const POINT point = program.Run([=] {
        const MovieEntity camera = Doc().CreateCameraHere();
        Movie().FindCamera(camera.strName.c_str())->SetKeyPosition(0, 1000, 2000, 5000);
        Doc().m_Scene.ResetCamera();
        Doc().SelectEntity({});
        POINT at{};
        ProjectToView(*Doc().m_Scene.GetCamera(), getPlace(), Doc().m_Scene.GetViewSize(), at);
        return at;
    });
    program.Click(program.Run(GetView), point.x - 20, point.y);
    EXPECT_EQ(program.Run([] { return Doc().GetSelection(); }), MovieEntity()) << "a click beside it is only for the keys";
    const POINT foot = At(1000, 5000), target = At(2000, 5000);
    program.Drag(program.Run(GetView), {point, {point.x + 20, point.y}, {point.x + target.x - foot.x, point.y}});
    EXPECT_EQ(program.Run([] { return Doc().GetSelection().nKind; }), ENTITY_CAMERA_KEY);
    const D3DXVECTOR3 place = program.Run(getPlace);
    EXPECT_NEAR(place.x, 2000, 60);
    EXPECT_NEAR(place.y, 2000, 1);
    EXPECT_NEAR(place.z, 5000, 60);

    program.Run([] {
        Movie().GetCameras().begin()->second->SetKeyPosition(0, 1000, 200, 5000);
        Doc().m_Scene.m_View.Frame.SetPosition(1000, 200, 5000);
        Doc().SelectEntity({});
    });
    const POINT below = At(1000, 5040);
    program.Click(program.Run(GetView), below.x, below.y);
    EXPECT_EQ(program.Run([] { return Doc().GetSelection(); }), MovieEntity()) << "nobody sees the camera through which he looks";
}

TEST_F(MovieEdits, APointsTimeIsItsOwn)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        CWorkDummyView& work = *CMainFrame::Get()->GetWork();
        const MovieEntity camera{ENTITY_CAMERA, "Along the river at dawn"};
        Doc().RenameEntity(Doc().CreateCameraHere(), camera.strName);
        for (const int nFrame : {40, 100, 160}) {
            work.SetFrame(nFrame);
            Doc().AddCameraKey(camera);
        }
        const auto getWays = [&] {
            std::vector<int> ways;
            for (int i = 0; i < 3; ++i)
                ways.push_back(Movie().FindCamera(camera.strName.c_str())->GetKey(i)->nDurationFrames);
            return ways;
        };
        const auto key = [&](int i) { return MovieEntity{ENTITY_CAMERA_KEY, camera.strName, "", i}; };
        EXPECT_EQ(getWays(), (std::vector<int>{40, 60, 60}));
        work.SetFrame(70);
        EXPECT_TRUE(Doc().SetKeyTime(key(1)));
        EXPECT_EQ(getWays(), (std::vector<int>{70, 30, 60}));
        work.SetFrame(10);
        EXPECT_TRUE(Doc().SetKeyTime(key(0)));
        EXPECT_EQ(getWays(), (std::vector<int>{60, 30, 60})) << "it sets off later, and arrives when it did";
        for (const int nFrame : {10, 100, 130}) {
            work.SetFrame(nFrame);
            EXPECT_FALSE(Doc().SetKeyTime(key(1))) << nFrame << " isn't between its neighbours";
            Doc().UpdateCameraKey(key(1));   // is framed anew
            EXPECT_EQ(getWays(), (std::vector<int>{60, 30, 60}));
        }
        Doc().InsertCameraKey(key(1));
        Doc().RemoveEntity(key(1));
        EXPECT_EQ(getWays(), (std::vector<int>{60, 30, 60})) << "a point that goes leaves the others their times";
    });
}

TEST_F(MovieEdits, ANewPointStandsAtTheCursorsTime)
{
    m_pProgram->Run([] {
        MovieEntity camera;
        const auto add = [&](int nFrame) {
            CMainFrame::Get()->GetWork()->SetFrame(nFrame);
            Doc().m_Scene.m_View.Frame.SetPosition(float(nFrame), 3000, 0);
            if (camera.strName.empty())
                camera = Doc().CreateCameraHere();
            else
                Doc().AddCameraKey(camera);
        };
        add(40);
        add(160);
        Doc().SelectEntity({ENTITY_CAMERA_KEY, camera.strName, "", 1});
        add(80);
        EXPECT_EQ(Doc().GetSelection().nKey, 2) << "another point is selected";
        add(0);
        const CRMCamera& record = *Movie().FindCamera(camera.strName.c_str());
        ASSERT_EQ(record.GetKeyCount(), 4);
        EXPECT_EQ(record.fStartTime, 0);
        int nTime = 0;
        for (int i = 0; i < 4; nTime += record.GetKey(i++)->nDurationFrames)
            EXPECT_EQ(record.GetKey(i)->Frame.m_Position.x, float(nTime)) << i;
        EXPECT_EQ(record.Frame.m_Position.x, 0);
    });
}

TEST_F(MovieEdits, TheViewFromAPointIsAsWideAsTheFilm)
{
    m_pProgram->Run([] {
        const MovieEntity camera = Doc().CreateCameraHere();
        Doc().AddCameraKey(camera);
        const auto showPoint = [&](int nKey) {
            Doc().ShowCamera({ENTITY_CAMERA_KEY, camera.strName, "", nKey});
            return Doc().m_Scene.GetFieldOfView();
        };
        Doc().ApplyProperty({ENTITY_CAMERA_KEY, camera.strName, "", 1}, PROPERTY_KEY_FOV, "0.4");
        EXPECT_FLOAT_EQ(showPoint(1), 0.4f);
        EXPECT_FLOAT_EQ(showPoint(0), 0.8f) << "it has no width of its own";
    });
}

TEST_F(MovieEdits, TheFilmReachesEachPointAsItStands)
{
    constexpr int nWay = 20;
    const MovieEntity camera = m_pProgram->Run([] {
        Doc().m_Scene.m_View.Frame.SetPosition(5000, 300, 5000);
        const MovieEntity created = Doc().CreateCameraHere();
        const MovieEntity cut = AddEvent(RM_EVENT_USE_CAMERA, 0);
        Movie().FindEffect(cut.strName.c_str())->pCamera = Movie().FindCamera(created.strName.c_str());
        Doc().m_Bridge.m_bCameraView = true;
        return created;
    });
    m_pProgram->Run([&] {
        CRMCamera& way = *Movie().FindCamera(camera.strName.c_str());
        D3DXMATRIX end = way.GetKey(0)->Frame.GetMatrix();
        end._41 += 1000;
        way.AddKey(end);
        way.GetKey(0)->nDurationFrames = nWay;
        for (const int nMove : {0, 1, 2}) {
            const MovieEntity first = {ENTITY_CAMERA_KEY, camera.strName, "", 0}, last = {ENTITY_CAMERA_KEY, camera.strName, "", 1};
            way.GetKey(0)->nMoveType = nMove;
            Doc().ApplyProperty(last, PROPERTY_KEY_ROLL, "100");
            Doc().ApplyProperty(last, PROPERTY_KEY_PITCH, "30");
            Doc().ShowCamera(last);
            const CTwCross wanted = Doc().m_Scene.m_View.Frame;
            for (const int nFrame : {nWay, nWay + 100}) {
                Doc().m_Player.Seek(nFrame);
                for (int i = 0; i < 16; ++i)
                    EXPECT_NEAR(Doc().m_Scene.m_View.Frame.GetMatrix().m[i / 4][i % 4], wanted.GetMatrix().m[i / 4][i % 4], 0.01f)
                        << nMove << ", " << nFrame << ", " << i;
            }
        }
        Doc().RemoveEntity({ENTITY_CAMERA_KEY, camera.strName, "", 1});
        way.GetKey(0)->nSwayType = 3;
    });
    m_pProgram->Command(ID_REWIND);
    const auto getPlace = [] { return Doc().m_Scene.m_View.Frame.GetPosition().x; };
    PlayTo(10);
    const float fShaken = m_pProgram->Run(getPlace);
    PlayTo(20);
    EXPECT_NE(m_pProgram->Run(getPlace), fShaken);
    m_pProgram->Run([] { Doc().m_Player.Stop(); });
}

/// In a new light, in one that an event shows, and after each of them is gone.
TEST_F(MovieEdits, TheMapsLightComesBackWhenTheMoviesAreGone)
{
    const auto isLitBy = [](const CTwCross& light) { return memcmp(&Doc().m_Scene.m_Light, &light, sizeof light) == 0; };
    m_pProgram->Run([&] {
        const CTwCross map = Doc().m_Map.m_File.m_Light;
        CTwCross& shown = Doc().m_Scene.m_Light;
        const MovieEntity unturned = Doc().CreateEntity(ENTITY_LIGHT);
        Doc().SelectEntity(unturned);
        EXPECT_TRUE(isLitBy(map));
        shown.RotateYaw(300);
        const CTwCross turned = shown;
        const MovieEntity light = Doc().CreateEntity(ENTITY_LIGHT), other = Doc().CreateEntity(ENTITY_LIGHT);
        Doc().SelectEntity(light);
        EXPECT_TRUE(isLitBy(turned));
        Doc().RemoveEntity(light);
        EXPECT_TRUE(isLitBy(map));

        Doc().ApplyProperty(AddEvent(RM_EVENT_USE_LIGHT, 0), PROPERTY_EFFECT_TARGET, other.strName);
        EXPECT_TRUE(isLitBy(turned));
        Doc().RemoveEntity(unturned);
        EXPECT_TRUE(isLitBy(turned)) << "the movie still shows it";
        Doc().RemoveEntity(other);
        EXPECT_TRUE(isLitBy(map));
        shown.RotateYaw(300);
    });
    m_pProgram->Command(ID_UPDATE_SCENE);
    EXPECT_TRUE(m_pProgram->Run([&] { return isLitBy(Doc().m_Map.m_File.m_Light); }));
}

TEST_F(MovieEdits, SoundsThatEventsStartAreRepeatedStartAnewAndWaitWithTheMovie)
{
    const auto isPlaying = [] { return Doc().m_EffectSounds.Find("NewWave000")->IsPlaying(); };
    const MovieEntity wave = m_pProgram->Run([] {
        const MovieEntity created = Doc().CreateEntity(ENTITY_WAVE);
        Doc().ApplyProperty(created, PROPERTY_WAVE_FILE, "clash.wav", GetStartFolder() + "\\Data\\Sound\\clash.wav");   // of 1.2 seconds
        Doc().ApplyProperty(created, PROPERTY_WAVE_LOOP, "True");
        Doc().ApplyProperty(AddEvent(RM_EVENT_USE_SOUND, 0), PROPERTY_EFFECT_TARGET, created.strName);
        return created;
    });
    PlayTo(60);
    EXPECT_TRUE(m_pProgram->Run(isPlaying));
    m_pProgram->Run([&] {
        const CMoviePlayer::Pause pause(Doc().m_Player);
        EXPECT_FALSE(isPlaying());
    });
    EXPECT_TRUE(m_pProgram->Run(isPlaying));

    m_pProgram->Command(ID_STOP);
    m_pProgram->Command(ID_REWIND);
    m_pProgram->Run([&] {
        Doc().ApplyProperty(wave, PROPERTY_WAVE_LOOP, "False");
        Doc().ApplyProperty(AddEvent(RM_EVENT_USE_SOUND, 30), PROPERTY_EFFECT_TARGET, wave.strName);
    });
    PlayTo(60);
    EXPECT_TRUE(m_pProgram->Run(isPlaying)) << "the second began while the first had not ended";
    PlayTo(90);
    EXPECT_FALSE(m_pProgram->Run(isPlaying));
}

TEST_F(MovieEdits, WhatBeganBeforeTheCursorPlaysOn)
{
    m_pProgram->Run([] {
        for (const char* szFile : {"fire.tfx", "burst.tfx"})   // only the fire lasts so long
            Doc().ApplyProperty(AddEvent(RM_EVENT_FX, 10), PROPERTY_EFFECT_TARGET, szFile);
        for (const int nFrame : {10, 180}) {
            const MovieEntity wave = Doc().CreateEntity(ENTITY_WAVE);
            Doc().ApplyProperty(wave, PROPERTY_WAVE_FILE, "clash.wav", GetStartFolder() + "\\Data\\Sound\\clash.wav");   // of 48 frames
            EXPECT_TRUE(Doc().PlaceEntity(wave, nFrame, 1));
        }
        CMainFrame::Get()->GetWork()->SetFrame(200);
    });
    const auto expect = [this](int nEffects, bool bSound) {
        m_pProgram->Run([=] {
            int nParticles = 0, nCapacity = 0;
            Kernel().GetParticleObjectCount(&nParticles, &nCapacity);
            EXPECT_EQ(nParticles, nEffects);
            EXPECT_FALSE(Doc().m_TrackSounds.Find("NewWave000")->IsPlaying());
            EXPECT_EQ(Doc().m_TrackSounds.Find("NewWave001")->IsPlaying(), bSound);
        });
    };
    PlayTo(202);
    expect(1, true);
    for (const int nFrame : {0, 200}) {   // the cursor jumps while it plays
        m_pProgram->Run([=] { CMainFrame::Get()->GetWork()->SeekToCursor(nFrame); });
        expect(nFrame ? 1 : 0, nFrame > 0);
    }
    m_pProgram->Command(ID_STOP);
}

TEST_F(MovieEdits, AnEventThatIsDroppedOnAnotherStaysSelected)
{
    GuiProgram& program = *m_pProgram;
    const HWND hFrames = program.Run([] { return Frames().m_hWnd; });
    program.Run([] {
        AddEvent(RM_EVENT_NONE, 5);
        AddEvent(RM_EVENT_NONE, 12);
    });
    const POINT from = Cell(5, 0), to = Cell(12, 0);
    program.Click(hFrames, from.x, from.y);
    program.Press(hFrames, from.x, from.y);
    program.Move(hFrames, to.x, to.y, MK_LBUTTON);
    program.Release(hFrames, to.x, to.y);
    const auto getFrame = [&](const char* szEffect) { return program.Run([=] { return Movie().FindEffect(szEffect)->nStartFrame; }); };
    EXPECT_EQ(getFrame("NewEffect000"), 12);
    program.Key(VK_DELETE);
    EXPECT_EQ(getFrame("NewEffect000"), -1);
    EXPECT_EQ(getFrame("NewEffect001"), 12);

    // and one that is made there
    program.Click(hFrames, to.x, to.y);
    program.Key('E');
    program.Key(VK_DELETE);
    EXPECT_EQ(getFrame("NewEffect002"), -1);
    EXPECT_EQ(getFrame("NewEffect001"), 12);

    // and one that "Event Move.." sends there
    program.Click(hFrames, from.x, from.y);
    program.Key('E');
    program.Click(hFrames, from.x, from.y, MK_RBUTTON);
    for (const UINT nKey : {VK_UP, VK_RETURN})
        program.Key(nKey);
    program.Top("Move event ( Frames )");
    program.Type("12");
    program.Key(VK_RETURN);
    EXPECT_EQ(getFrame("NewEffect003"), 12);
    program.Key(VK_DELETE);
    EXPECT_EQ(getFrame("NewEffect003"), -1);
    EXPECT_EQ(getFrame("NewEffect001"), 12);
}

TEST_F(MovieEdits, FacesAreAsStrongAsTheNewAnimationsAllow)
{
    m_pProgram->Run([] {
        const MovieEntity actor = AddSoldier();
        const MovieEntity face = Doc().CreateEntity(ENTITY_FACE, actor.strName);
        const CRMObject& object = *Movie().FindObject(actor.strName.c_str());
        Doc().ApplyProperty(face, PROPERTY_FACE_ANIMATION, "1");
        const int nBefore = object.GetAniFrameCount(1);
        const CString strHorse = GetStartFolder() + "\\Data\\char\\Horse\\Horse.ta";
        EXPECT_TRUE(Doc().ApplyProperty(actor, PROPERTY_ANIMATION, "Horse.ta", strHorse));
        EXPECT_NE(object.GetAniFrameCount(1), nBefore);
        EXPECT_EQ(object.FindFace(face.strName.c_str())->fMaxWeight, float(object.GetAniFrameCount(1) - 1));
    });
}

TEST_F(MovieEdits, AnActorWithTooManyFacesIsToldOfAndSeen)
{
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run(GetView);
    const MovieEntity actor = program.Run([] { return AddSoldier(); });
    program.Run([] { Doc().m_Player.Seek(10); });
    const std::string before = GetColors(hView);
    EXPECT_EQ(program.Boxes().size(), 0u);
    program.Run([&] {
        for (int i = 0; i < 6; ++i)
            Doc().CreateTrackAt({ENTITY_FACE, "", actor.strName}, 10, 1);
        Doc().SelectEntity(actor);
    });
    program.Run([] { Doc().m_Player.Seek(10); });
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(GetColors(hView), before);
}

TEST_F(MovieEdits, FilesThatCannotBeLoadedAreRefused)
{
    GuiProgram& program = *m_pProgram;
    const std::string folder = ToLinuxPath(GetPath("data").c_str());
    std::filesystem::create_directory(folder + "/mine");
    std::ofstream(folder + "/mine/Broken.skin") << "no model";
    std::ofstream(folder + "/mine/Broken.ta") << "no animation";
    std::ofstream(folder + "/mine/Broken.bc") << "no movement of a camera";
    TwSaveStream(GetPath("data\\mine\\Ride.bc").c_str(), [](CTwDataStream& stream) {
        const D3DXMATRIX matrices[2] = {};
        const TwBonePose pose;
        CTwBoneKeyTrack way;
        way.AddPositionKey({40, {400, 10, 0}});
        stream.Write(matrices, sizeof matrices, 4);
        stream.Write(&pose, sizeof pose, 4);
        stream.WriteValue(0);
        return way.Write(&stream);
    });
    program.Run([] {
        const MovieEntity actor = AddSoldier();
        const CRMObject& object = *Movie().FindObject(actor.strName.c_str());
        const CString strMine = GetStartFolder() + "\\Data\\mine\\";
        const int nHandle = object.GetHandle();
        EXPECT_FALSE(Doc().ApplyProperty(actor, PROPERTY_SKIN, "Broken.skin", strMine + "Broken.skin"));
        EXPECT_FALSE(Doc().ApplyProperty(actor, PROPERTY_ANIMATION, "Broken.ta", strMine + "Broken.ta"));
        EXPECT_FALSE(Doc().ApplyProperty(actor, PROPERTY_SKIN, "Nobody.skin"));
        EXPECT_EQ(object.GetHandle(), nHandle);
        EXPECT_STREQ(object.SkinName, "Spearman1.skin");
        EXPECT_STREQ(object.AniFolder, "char\\Soldier\\");
        EXPECT_GT(object.GetAniCount(), 5);

        const MovieEntity camera = Doc().CreateEntity(ENTITY_CAMERA);
        EXPECT_TRUE(Doc().ApplyProperty(camera, PROPERTY_CAMERA_FILE, "Ride.bc", strMine + "Ride.bc"));
        EXPECT_FALSE(Doc().ApplyProperty(camera, PROPERTY_CAMERA_FILE, "Broken.bc", strMine + "Broken.bc"));
        EXPECT_STREQ(Movie().FindCamera(camera.strName.c_str())->BoneFile, "Ride.bc");
        EXPECT_TRUE(Movie().FindCamera(camera.strName.c_str())->HasBoneCamera());
        Doc().ShowCamera(camera);
        EXPECT_EQ(Doc().m_Scene.m_View.Frame.m_Position.x, 400) << "the user looks from where its film begins";

        const CString strMap = GetStartFolder() + "\\Data\\Map\\Old\\Greyford.twmap";
        EXPECT_FALSE(Doc().ApplyProperty({}, PROPERTY_MAP_FILE, "Greyford.twmap", strMap));
    });
    EXPECT_EQ(program.Boxes().size(), 5u);

    // whose sound is missing, is told once
    program.Run([] { Movie().FindWave(Doc().CreateEntity(ENTITY_WAVE).strName.c_str())->WaveFile = "gone.wav"; });
    program.ChooseFile(GetPath("a.twrtm").c_str());
    program.Command(ID_FILE_SAVE_AS);
    program.ChooseFile(GetPath("a.twrtm").c_str());
    program.Command(ID_FILE_OPEN);
    const std::string report = ToLinuxPath(GetPath("ErrorReport.txt").c_str());
    EXPECT_TRUE(std::filesystem::remove(report));
    program.Run([] { Doc().RenameEntity({ENTITY_OBJECT, "NewObject000"}, "Guard"); });
    EXPECT_FALSE(std::filesystem::exists(report));
}

TEST_F(MovieEdits, BoxesMarkerAndCameraAreSeen)
{
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run(GetView);
    program.Run([] {
        Doc().SelectEntity(AddSoldier());
        Doc().MoveSelected({4000, 0, 5000});
        Doc().m_Scene.m_View.SetAngles(0, 0, 0);
        Doc().m_Scene.m_View.Frame.SetPosition(4000, 120, 4500);
        Doc().m_Scene.Draw(0);
    });
    const POINT foot = At(4000, 5000);
    program.Command(ID_BOUNDING_BOX);
    program.Command(ID_MODE_OBJECT);
    const auto countWhite = [&] {   // the lines of his box
        int nWhite = 0;
        for (int x = foot.x - 60; x < foot.x + 60; ++x)
            nWhite += program.Pixel(hView, x, foot.y - 100) == 0xFFFFFF;
        return nWhite;
    };
    const int nLines = countWhite();
    EXPECT_GT(nLines, 0);
    program.Click(hView, foot.x, foot.y - 40);
    EXPECT_GT(countWhite(), 0);
    program.Click(hView, foot.x + 250, foot.y);   // beside him
    EXPECT_GT(countWhite(), 0);

    program.Run([] {
        CPanelItemWnd& items = CMainFrame::Get()->m_Objects.GetItems();
        for (int i = 0; i < 3; ++i)
            items.Zoom(true);
        items.SetMarker(9000);
        EXPECT_EQ(items.GetMarker(), 9000);
        items.ScrollTo(items.ToPixels(9000), 0);
        EXPECT_EQ(items.GetFrameAt(CPanelItemWnd::LABEL_WIDTH), 9000);

        // the film's camera goes its way while one looks from elsewhere
        CWorkDummyView& work = *CMainFrame::Get()->GetWork();
        const MovieEntity camera = Doc().CreateCameraHere();
        work.SetFrame(80);
        Doc().m_Scene.m_View.Frame.SetPosition(5000, 120, 4500);
        Doc().AddCameraKey(camera);
        Doc().m_Scene.m_View.Frame.SetPosition(4000, 3000, 0);
        Doc().ApplyProperty(AddEvent(RM_EVENT_USE_CAMERA, 0), PROPERTY_EFFECT_TARGET, camera.strName);
        const CRMCamera& record = *Movie().FindCamera(camera.strName.c_str());
        work.SeekToCursor(40);
        EXPECT_NEAR(Kernel().GetObject(record.GetHandle())->GetObjectMatrix()->_41, 4500, 15);
        EXPECT_EQ(record.Frame.m_Position.x, 4000) << "which is saved";
        EXPECT_EQ(Doc().m_Scene.m_View.Frame.m_Position.z, 0);
        Doc().ApplyProperty({ENTITY_CAMERA_KEY, camera.strName}, PROPERTY_KEY_FOV, "60");   // which are no radians
        Doc().m_Bridge.m_bCameraView = true;
        work.SeekToCursor(0);
        EXPECT_FLOAT_EQ(Doc().m_Scene.GetFieldOfView(), 0.8f);
    });
}

/// A thing that a soldier holds has a place of its own, which may lie at his feet.
TEST_F(MovieEdits, WhoHoldsSomethingIsTakenByHisFeet)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        const MovieEntity spear = Doc().CreateEntity(ENTITY_OBJECT), guard = AddSoldier();
        for (const MovieEntity& entity : {spear, guard}) {
            Doc().SelectEntity(entity);
            Doc().MoveSelected({4000, 0, 5000});
        }
        Doc().ApplyProperty(guard, PROPERTY_LINK_BONE, "Bip01 R Hand");
        Doc().ApplyProperty(guard, PROPERTY_LINKED_OBJECT, spear.strName);
        Doc().m_Scene.Draw(0);
    });
    program.Command(ID_MODE_OBJECT);
    program.Click(program.Run(GetView), At(4000, 5000).x, At(4000, 5000).y);
    EXPECT_EQ(program.Run([] { return Doc().GetSelection().strName; }), "NewObject001");
}

/// The picture of a frame, after playing up to it, and when one jumps there from before and from behind.
TEST_F(MovieEdits, AFrameLooksTheSameHoweverItIsReached)
{
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        const MovieEntity guard = AddSoldier(), spear = Doc().CreateEntity(ENTITY_OBJECT);
        Doc().ApplyProperty(spear, PROPERTY_SKIN, "Spear.skin", GetStartFolder() + "\\Data\\char\\Soldier\\Spear.skin");
        Doc().ApplyProperty(guard, PROPERTY_LINK_BONE, "Bip01 R Hand");
        Doc().ApplyProperty(guard, PROPERTY_LINKED_OBJECT, spear.strName);
        Doc().SelectEntity(guard);
        Doc().MoveSelected({4000, 0, 5000});
        Doc().CreateTrackAt({ENTITY_ACT, "", guard.strName}, 0, 4);
        Doc().m_Scene.m_View.SetAngles(0, 0, 0);
        Doc().m_Scene.m_View.Frame.SetPosition(4000, 120, 4500);
        const MovieEntity camera = Doc().CreateCameraHere();
        Doc().ApplyProperty(AddEvent(RM_EVENT_USE_CAMERA, 0), PROPERTY_EFFECT_TARGET, camera.strName);
        Doc().m_Scene.m_Light.RotateYaw(300);
        const MovieEntity light = Doc().CreateEntity(ENTITY_LIGHT);
        Doc().m_Scene.m_Light.RotateYaw(-300);
        const auto add = [&](int nType, int nFrame, const CString& strTarget, std::initializer_list<int> params) {
            const MovieEntity event = AddEvent(nType, nFrame);
            Doc().ApplyProperty(event, PROPERTY_EFFECT_OBJECT, guard.strName);
            Doc().ApplyProperty(event, PROPERTY_EFFECT_TARGET, strTarget);
            Doc().ApplyProperty(event, PROPERTY_EFFECT_USE_TIME, "1");   // shorter than a slow picture
            Doc().ApplyProperty(event, PROPERTY_EFFECT_FLOATS, "0.4");
            std::copy(params.begin(), params.end(), Movie().FindEffect(event.strName.c_str())->nParams);
        };
        add(RM_EVENT_ALPHA_BLEND, 8, "ON", {1, 5, 6});
        add(RM_EVENT_DROP_WEAPON, 9, spear.strName, {});
        add(RM_EVENT_USE_LIGHT, 10, light.strName, {});
        add(RM_EVENT_SET_FOG, 11, "", {100, 3000});
        const MovieEntity smoke = AddEvent(RM_EVENT_CMD_FX, 1);   // is seen only while it plays
        Doc().ApplyProperty(smoke, PROPERTY_EFFECT_TARGET, "meteor_dust.tpf");
        Doc().SelectEntity(smoke);
        Doc().MoveSelected({4000, 0, 4900});
        Doc().SelectEntity({});
    });
    program.Command(ID_ANI_CAMERA);
    const HWND hView = program.Run(GetView);
    const auto take = [&] {
        std::vector<COLORREF> picture;
        for (int y = 10; y < 300; y += 12)
            for (int x = 10; x < 500; x += 12)
                picture.push_back(program.Pixel(hView, x, y));
        return picture;
    };
    const auto jump = [&](int nFrame) {
        program.Run([=] { CMainFrame::Get()->GetWork()->SeekToCursor(nFrame); });
        return take();
    };
    const std::vector<COLORREF> start = jump(0);
    PlayTo(14);
    program.Command(ID_STOP);
    // having ended, it shows the next frame
    EXPECT_TRUE(program.WaitFor([] { return !Doc().IsPlaying() && Doc().m_Player.GetFrame() == Doc().GetCursorFrame(); }));
    const int nFrame = program.Run([] { return Doc().GetCursorFrame(); });
    const std::vector<COLORREF> played = take();
    EXPECT_NE(played, start);
    EXPECT_EQ(jump(0), start);
    EXPECT_EQ(jump(nFrame), played);
    jump(nFrame + 100);
    EXPECT_EQ(jump(nFrame), played);
    program.Command(ID_REWIND);
    EXPECT_EQ(take(), start);
}
