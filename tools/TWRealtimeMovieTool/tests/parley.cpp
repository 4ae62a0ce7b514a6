/*
 * Builds a short movie through the document's own editing calls, then checks it after a save and a
 * reopening. The helpers create an entity, set its properties and place it on the timeline, and
 * report failures as they go without stopping. They share the document's selection, view and
 * cursor frame, so their order matters: the map comes first because heights are read from it,
 * actors precede what they own, and cameras precede the events that cut to them. The test runs its
 * calls on the document through the program and reads back names, pixels and the view.
 */
#include "fixture.h"
#include <cmath>

namespace {

// The fixture's getter is protected, so these free functions need one of their own.
CTWRealtimeMovieToolDoc& Doc() { return *CTWRealtimeMovieToolDoc::Get(); }

/// Enters a property; a file is picked in its folder below "Data".
void Set(const MovieEntity& entity, UINT nID, const CString& strValue, const char* szFolder = nullptr)
{
    // Without a folder the path stays empty and the value alone is entered.
    const CString strPath = szFolder ? GetStartFolder() + "\\Data\\" + szFolder + '\\' + strValue : CString();
    EXPECT_TRUE(Doc().ApplyProperty(entity, nID, strValue, strPath)) << nID << ' ' << strValue;
}

MovieEntity Create(int nKind, const char* szName, const char* szOwner = "")
{
    MovieEntity entity = Doc().CreateEntity(nKind, szOwner);
    EXPECT_TRUE(Doc().RenameEntity(entity, szName));
    // The handle still bears the name given at creation. Callers go on using it, so it has to
    // follow the renaming.
    entity.strName = szName;
    return entity;
}

// Needs a loaded map, as the height is taken from its height field.
float GetGround(float x, float z) { return TerrainHeightAt(x, z, Doc().m_Map.m_File.m_Height); }

void AddActor(const char* szName, const char* szFolder, const char* szSkin, float x, float z, const char* szYaw)
{
    const MovieEntity actor = Create(ENTITY_OBJECT, szName);
    Set(actor, PROPERTY_SKIN, szSkin, szFolder);
    Set(actor, PROPERTY_ANIMATION, "WardenScene.ta", "char\\Warden");
    // MoveSelected takes no entity, so the actor has to be the selection first.
    Doc().SelectEntity(actor);
    Doc().MoveSelected({x, GetGround(x, z), z});
    Set(actor, PROPERTY_OBJECT_YAW, szYaw);
}

/// Acts are laid over those before them in the order of their names.
void AddAct(const char* szActor, const char* szName, const char* szAnimation, const char* szLoops, int nFrame, int nRow)
{
    const MovieEntity act = Create(ENTITY_ACT, szName, szActor);
    Set(act, PROPERTY_ACT_ANIMATION, szAnimation);
    Set(act, PROPERTY_ACT_REPEAT, szLoops);
    EXPECT_TRUE(Doc().PlaceEntity(act, nFrame, nRow));
}

void AddLine(const char* szActor, const char* szFile, int nFrame)
{
    // Both actors' lines are called "Line"; the owner tells them apart.
    const MovieEntity lip = Create(ENTITY_LIP, "Line", szActor);
    Set(lip, PROPERTY_LIP_FILE, szFile, "RealMovie");
    EXPECT_TRUE(Doc().PlaceEntity(lip, nFrame, 2));
}

void AddSound(const char* szName, const char* szFile, const char* szVolume, bool bLoop, int nFrame)
{
    const MovieEntity wave = Create(ENTITY_WAVE, szName);
    Set(wave, PROPERTY_WAVE_FILE, szFile, "Sound");
    Set(wave, PROPERTY_WAVE_VOLUME, szVolume);
    Set(wave, PROPERTY_WAVE_LOOP, bLoop ? "True" : "False");
    EXPECT_TRUE(Doc().PlaceEntity(wave, nFrame, 4));
}

MovieEntity AddEvent(const char* szName, int nType, int nFrame, const char* szTarget = nullptr)
{
    const MovieEntity event = Create(ENTITY_EFFECT, szName);
    // The type goes first, for the target depends on it: a cut takes the name of a camera, an
    // effect takes a file.
    Doc().SetEventType(event.strName, nType);
    if (szTarget)
        Set(event, PROPERTY_EFFECT_TARGET, szTarget);
    EXPECT_TRUE(Doc().PlaceEntity(event, nFrame, 6));
    return event;
}

struct Station
{
    float x, fAbove, z;   // above the ground
    float fToX, fToAbove, fToZ;
    int nFrame;
};
/// A camera that goes from one station to the next.
void AddShot(const char* szName, std::initializer_list<Station> stations)
{
    MovieEntity camera;
    for (const Station& station : stations) {
        const D3DXVECTOR3 eye(station.x, GetGround(station.x, station.z) + station.fAbove, station.z);
        const D3DXVECTOR3 way = D3DXVECTOR3(station.fToX, GetGround(station.fToX, station.fToZ) + station.fToAbove, station.fToZ) - eye;
        // A full turn has 1024 steps, so half a turn, pi, gives 512. The second station of "Near"
        // looks along x -270, z 150: atan2 gives about -61 degrees, and the negated yaw becomes
        // 173 steps.
        const auto steps = [](float fRadians) { return int(std::lround(fRadians * 512 / D3DX_PI)); };
        WorkView& view = Doc().m_Scene.m_View;
        view.SetAngles(steps(-std::atan2(way.x, way.z)), steps(std::atan2(-way.y, std::hypot(way.x, way.z))), 0);
        view.Frame.SetPosition(eye.x, eye.y, eye.z);
        // The view's forward vector, stretched to the distance of the target, must reach the
        // target's x. This catches a wrong sign of the yaw; the 5 units leave room for rounding to
        // whole steps.
        EXPECT_NEAR(view.Frame.m_ZVector.x * D3DXVec3Length(&way), way.x, 5);
        // The cursor is set before the key is made, so that the key falls on the station's frame.
        CMainFrame::Get()->GetWork()->SetFrame(station.nFrame);
        if (camera.strName.empty())
            camera = Doc().CreateCameraHere();
        else
            EXPECT_TRUE(Doc().AddCameraKey(camera));
    }
    // Renaming waits for the last key, because the handle here keeps the name the camera was
    // created with.
    EXPECT_TRUE(Doc().RenameEntity(camera, szName));
}

/// The Warden and the Captain meet at the ford of Greyford: 12 seconds, two shots.
void BuildParley()
{
    Set({}, PROPERTY_MAP_FILE, "Greyford.twmap", "Map");
    AddActor("Warden", "char\\Warden", "Warden1.skin", 12380, 10000, "768");
    AddActor("Captain", "char\\Soldier", "Captain1.skin", 12620, 10000, "256");
    AddAct("Warden", "1 Stand", "1", "4", 0, 0);
    AddAct("Warden", "2 Speak", "2", "1", 60, 0);
    AddAct("Warden", "3 Point", "3", "1", 390, 0);
    AddAct("Captain", "1 Stand", "1", "4", 0, 1);
    AddAct("Captain", "2 Speak", "2", "1", 260, 0);
    AddLine("Warden", "Warden.ltf", 70);
    AddLine("Captain", "Captain.ltf", 265);
    AddSound("Horn", "horn.wav", "0.9", false, 5);
    AddSound("River", "river.wav", "0.9", true, 0);
    // "Near" ends at frame 240, where "Across" begins and the cut to it lies.
    AddShot("Near", {{12500, 200, 9540, 12500, 130, 10000, 0}, {12660, 190, 9850, 12390, 150, 10000, 240}});
    AddShot("Across", {{12335, 195, 9840, 12620, 150, 10000, 240}, {12260, 380, 9400, 12520, 110, 10100, 480}});
    AddEvent("Cut to Near", RM_EVENT_USE_CAMERA, 0, "Near");
    AddEvent("Cut to Across", RM_EVENT_USE_CAMERA, 240, "Across");
    Set(AddEvent("Fade", RM_EVENT_FADE_IN, 0), PROPERTY_EFFECT_USE_TIME, "30");
    Doc().SelectEntity(AddEvent("Smoke", RM_EVENT_FX, 20, "smoke.tfx"));
    Doc().MoveSelected({11900, GetGround(11900, 13300), 13300});
    AddEvent("End", RM_EVENT_END_OF_MOVIE, 479);
    // The shots left the cursor at frame 480 and the smoke was selected; the movie is saved with
    // neither.
    CMainFrame::Get()->GetWork()->SetFrame(0);
    Doc().SelectEntity({});
}

}

/// To renew the movie of the starter data, keep the result: PARLEY_FOLDER=data/RealMovie.
TEST_F(MovieTool, TheParleyIsMadeSavedAndPlayed)
{
    GuiProgram& program = *m_pProgram;
    program.Run(BuildParley);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    const CString strPath = GetPath("Parley.twrtm");
    ASSERT_TRUE(program.Run([&] { return Doc().OnSaveDocument(strPath.c_str()); }));

    // The file is chosen beforehand, ready for the dialog that the command opens.
    program.ChooseFile(strPath.c_str());
    program.Command(ID_FILE_OPEN);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_OBJECT); }), (std::vector<CString>{"Captain", "Warden"}));
    EXPECT_EQ(program.Run([] { return Doc().GetNames(ENTITY_CAMERA_KEY, "Across").size(); }), 2u);
    // The first key lasts until the second: from frame 0 to 240.
    EXPECT_EQ(program.Run([] { return Movie().FindCamera("Near")->GetKey(0)->nDurationFrames; }), 240);
    EXPECT_TRUE(program.Run([] { return Doc().GetInsertable(ENTITY_ACT).empty() && Doc().m_Pages.GetSignal(1, 30, 2); }));

    // it fades in, but what is edited stays visible
    const HWND hGame =
        program.Run([] { return static_cast<CTWRealtimeMovieToolView*>(CMainFrame::Get()->GetActiveView())->GetGameView().m_hWnd; });
    EXPECT_NE(program.Pixel(hGame, 200, 100), 0u);
    program.Command(ID_ANI_CAMERA);
    // Seen through the movie's camera, the start of the fade is black.
    EXPECT_EQ(program.Pixel(hGame, 200, 100), 0u);
    program.Run([] { CMainFrame::Get()->GetWork()->SeekToCursor(100); });
    const auto getEye = [] { return Doc().m_Scene.m_View.Frame.GetPosition().x; };
    // The eye moves evenly from x 12500 to 12660 in 240 frames. At frame 100 it has gone 66 units
    // in whole numbers, so 12566 is expected.
    EXPECT_NEAR(program.Run(getEye), 12500 + 160 * 100 / 240, 5);
    const auto expectCounted = [&] {   // the author's angles are those of the camera
        program.Run([] {
            // Works on a copy, so that setting the angles anew leaves the shown view alone. If the
            // stored angles lagged behind the camera, the forward vectors would differ.
            WorkView view = Doc().m_Scene.m_View;
            view.SetAngles(view.nYaw, view.nPitch, view.nRoll);
            const D3DXVECTOR4 &counted = view.Frame.m_ZVector, &shown = Doc().m_Scene.m_View.Frame.m_ZVector;
            EXPECT_NEAR(counted.x, shown.x, 0.01f);
            EXPECT_NEAR(counted.y, shown.y, 0.01f);
        });
    };
    expectCounted();

    // the film shows no cameras, nor does the one that is opened next
    program.Run([] { Doc().SetModifiedFlag(false); });
    // With the modified flag cleared, opening does not stop to ask about saving.
    program.ChooseFile(strPath.c_str());
    program.Command(ID_FILE_OPEN);
    program.Run([] { CMainFrame::Get()->GetWork()->SeekToCursor(100); });
    const POINT middle = program.Run([=] {
        RECT client;
        ::GetClientRect(hGame, &client);
        return Middle(client);
    });
    const DWORD nScene = program.Pixel(hGame, middle.x, middle.y);
    program.Run([] {
        // Puts the other camera 200 units straight ahead of the eye, in the middle of the picture.
        // Were cameras drawn, the pixel there would change. "Near" is the one in use at frame 100,
        // so the shot itself stays as it was.
        const CTwCross& eye = Doc().m_Scene.m_View.Frame;
        const D3DXVECTOR4 place = eye.m_Position + eye.m_ZVector * 200;
        Movie().FindCamera("Across")->Frame.SetPosition(place.x, place.y, place.z);
        Doc().Redraw();
    });
    EXPECT_EQ(program.Pixel(hGame, middle.x, middle.y), nScene);

    // Copies the files saved earlier, so the camera moved just now does not get into them.
    if (const char* szFolder = getenv("PARLEY_FOLDER"))
        for (const char* szFile : {"Parley.twrtm", "Parley.twpd"})
            std::filesystem::copy_file(ToLinuxPath(GetPath(szFile).c_str()), std::filesystem::path(szFolder) / szFile,
                                       std::filesystem::copy_options::overwrite_existing);

    // Only 19 frames remain before the end event at 479, which has to stop the playing by itself.
    program.Run([] { CMainFrame::Get()->GetWork()->SeekToCursor(460); });
    program.Command(ID_PLAY);
    EXPECT_TRUE(program.WaitFor([] { return !Doc().IsPlaying(); }));   // at its end
    EXPECT_EQ(program.Run([] { return Doc().GetCursorFrame(); }), 479);
    expectCounted();

    // Playing again from the start shows that reaching the end leaves the tool able to play.
    program.Command(ID_REWIND);
    program.Command(ID_PLAY);
    EXPECT_TRUE(program.WaitFor([] { return Doc().GetCursorFrame() > 2; }));   // and the program ends while it plays
}
