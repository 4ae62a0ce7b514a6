/*
 * Checks recorded movies from end to end: their records, files, commands, frame signals and the
 * pictures they draw. The fixture copies starter data into the working folder and gives each test
 * a fresh kernel scene with an empty movie. Tests fill that movie through the fixture's helpers,
 * call AllocateData where models, lines and animations have to be loaded, and then play frames or
 * ask the records directly. Time is kept twice, in frames and in seconds, at 40 frames a second,
 * and many expected values follow from that rate. File tests go through bytes in memory or on disk
 * and compare what a second movie makes of them.
 */
#include "../../Streams/tests/damagedfile.h"
#include "../../tests/enginescene.h"
#include <gtest/gtest.h>
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <utility>
#include "3ddevice.h"
#include "testing/savedfile.h"
#include "twaniobject.h"
#include "twcamera.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twfolder.h"
#include "twmemorystream.h"
#include "twrealmovie.h"
#include "twrealmoviecommands.h"
#include "winsystem.h"

namespace {

// Command values are plain integers, so text goes in as its address. The same cast serves for a
// buffer that the command fills, and the text or buffer has to outlive the call.
intptr_t ToValue(const char* szText) { return reinterpret_cast<intptr_t>(szText); }

/// The starter data's actors, and a movie to put them into.
class RealMovie : public testing::Test
{
protected:
    RealMovie() : scene(320, 240)
    {
        // A recursive copy creates just the last folder of its destination, so data/char has to be
        // there before the Warden and Soldier folders are copied into it.
        std::filesystem::create_directory("data/char");
        for (const char* szFolder : {"RealMovie", "char/Warden", "char/Soldier", "FX", "particle"})
            std::filesystem::copy(std::string(RUN_DIR "/data/") + szFolder, std::string("data/") + szFolder,
                                  std::filesystem::copy_options::recursive);
        scene.Kernel().CreateUIBase();   // fades are drawn with it
        scene.Kernel().NewMovie();
    }

    // Looked up at each call. The pointer can be followed because the constructor has already
    // called NewMovie.
    CTwRealMovie& Movie() { return *scene.Kernel().GetRealMovie(); }

    // Makes the record and fills in names alone; the model appears once the test calls
    // AllocateData. The returned reference lets a test go on changing the record inside the movie.
    CRMObject& AddActor(const char* szName, const char* szFolder, const char* szSkin, const char* szAnimation, float x)
    {
        CRMObject& actor = *Movie().InsertObject(szName);
        actor.SkinFolder = actor.AniFolder = szFolder;
        actor.SkinName = szSkin;
        actor.AniName = szAnimation;
        actor.Frame.SetPosition(x, 0, 0);
        actor.SetYaw(512);   // looks at the camera
        return actor;
    }

    // Gives the length in both units, since some code goes by frames and some by seconds: 60
    // frames become 60 / 40 = 1.5 seconds. The start goes through SetStartFrame, which keeps its
    // seconds in step with the frame.
    CRMEffect& AddEvent(const char* szName, int nType, int nStart, int nFrames)
    {
        CRMEffect& event = *Movie().InsertEffect(szName);
        event.nType = nType;
        event.SetStartFrame(nStart);
        event.nDurationFrames = nFrames;
        event.fDuration = nFrames / 40.0f;
        return event;
    }

    // The object's name and the bone's name have to stand in the same slot, here 0, to belong
    // together. The link is by name, so the carried object needs its final name before this call.
    static void Carry(CRMObject& actor, const CRMObject& thing)
    {
        actor.LinkedObjects[0] = thing.Name;
        actor.LinkBones[0] = "Bip01 R Hand";
    }

    /// Two actors who speak, a camera that moves and one event of most kinds.
    void FillMovie()
    {
        CRMObject& warden = AddActor("Warden", "char\\Warden\\", "Warden1.skin", "WardenScene.ta", -60);
        // The type matters to the validation report: TheReportTellsWhatIsMissing sets it back to 0
        // to get the line about the weapon object.
        AddActor("Captain", "char\\Soldier\\", "Captain1.skin", "Soldier.ta", 60).nObjectType = CRMObject::PLAYER_WEAPON;
        CRMAct& act = *warden.InsertAct("Point");
        act.nAnimation = 1;
        act.SetStartFrame(10);
        CRMLip& lip = *warden.InsertLip("Line");
        lip.LipFile = "Warden.ltf";
        lip.Folder = "RealMovie\\";
        lip.WaveName = "horn.wav";
        lip.SetStartFrame(20);
        warden.InsertFace("Smile")->nDurationFrames = 80;
        CRMBone& bone = *warden.InsertBone("Head");
        bone.BoneNames[2] = "Bip01 Head";
        bone.nUsed[2] = 1;
        // Slot 3 for the object and slot 4 for the bone: the two arrays differ in their used
        // index, so a file that mixed them up would not pass FilesKeepEverything.
        warden.LinkedObjects[3] = "Captain";
        warden.LinkBones[4] = "Bip01 Spine";
        warden.Parts[1].Folder = "char\\Warden\\";

        CRMCamera& camera = *Movie().InsertCamera("Front");
        D3DXMATRIX place;
        D3DXMatrixTranslation(&place, 0, 90, -500);
        // Only the seconds are set and the frame count is left as it is.
        // OldFilesCountSixtyFramesAndLackTheirFolder relies on this: 1.5 seconds become 90 or 60
        // frames according to the file's version.
        camera.AddKey(place)->fDuration = 1.5f;
        camera.AddKey(place)->nYaw = 7;
        camera.BoneFolder = "RealMovie\\";
        CRMWave& wave = *Movie().InsertWave("Horn");
        wave.WaveFile = "horn.wav";
        wave.SetStartFrame(30);
        AddEvent("Cut", RM_EVENT_USE_CAMERA, 0, 200).Target = "Front";
        AddEvent("Fade", RM_EVENT_FADE_OUT, 60, 40);
        CRMEffect& smoke = AddEvent("Smoke", RM_EVENT_FX, 40, 60);
        smoke.Target = "smoke.tfx";
        // The middle between the actors at x -60 and 60, where the picture test looks for smoke in
        // the centre column.
        smoke.SetPosition(0, 0, 0);

        Movie().GetAreas().emplace_back().Name = "Ford";
        Movie().GetLights().emplace_back().Name = "Light00";
        char szName[64];
        Movie().CreatePointLight(szName, sizeof(szName));
        // Overwrites the light's name in the same buffer, so the lookup below finds the new
        // package and not the light.
        Movie().CreatePackage(szName, sizeof(szName));
        CRMPackageItem& item = Movie().FindPackage(szName)->Items[2];
        item.nUsed = 1;
        item.nType = RM_ITEM_EFFECT;
        item.Name = "Smoke";
        // Two different bytes that are not zero, so losing or swapping one of them changes the
        // value.
        item.nExtra = 0x0102;
        Movie().GetInfo().MapFile = "Greyford.twmap";
        Movie().GetInfo().WaveBank = "Scene";
    }

    // Saves through a real file and returns its bytes. The string is built with an explicit size,
    // so zero bytes inside the file do not cut it short.
    static std::string SaveToText(CTwRealMovie& movie)
    {
        EXPECT_TRUE(TwSaveStream("movie.twrtm", [&](CTwDataStream& stream) { movie.Save(&stream); }));
        const CTwFileData file("movie.twrtm");
        return {static_cast<const char*>(file.GetData()), file.GetSize()};
    }

    // Takes the text by value because the memory stream wants a writable buffer; the copy lives
    // until Load has returned. The result is Load's own, zero for a refused file.
    static int LoadFromText(CTwRealMovie& movie, std::string text)
    {
        CTwMemoryStream stream(text.data(), DWORD(text.size()));
        return movie.Load(&stream);
    }

    /// One frame of the movie, as programs play it.
    void Play(int nFrame)
    {
        // Actors are posed first, then the movie is moved to the same moment in seconds, and only
        // then is the current camera read, since seeking may change it. Without a current camera
        // the scene's camera stays where the test put it, which MouthsOpenInLinesAndFaces uses.
        Movie().UpdateObjects(float(nFrame), nFrame);
        Movie().SeekToTime(nFrame / 40.0f);
        if (const CRMCamera* pCamera = Movie().GetCurrentCamera())
            scene.Kernel().GetObject(scene.Camera())->SetObjectMatrix(&pCamera->Frame.GetMatrix());
        scene.Frame({});
    }

    EngineScene scene;
};

// Command parameters that can be written inside the call. A temporary lives until the whole call
// expression ends, which is long enough for the command; a test that reads nResult afterwards
// needs a named one.
struct Param : RM_COMMAND_PARAM
{
    Param(int nID, const char* szText, const char* szTrack = nullptr, int nNumber = 0, intptr_t nSlot = 0)
    {
        nProperty = nID;
        szName = szText;
        szName2 = szTrack;
        nValue = nNumber;
        nResult = nSlot;
    }
    // Converts to the base first, because the receiver reads the address as an RM_COMMAND_PARAM.
    operator intptr_t() { return reinterpret_cast<intptr_t>(static_cast<RM_COMMAND_PARAM*>(this)); }
};

/// Pixels of a part of the picture that differ.
int CountChanged(const std::vector<DWORD>& a, const std::vector<DWORD>& b)
{
    // Runs over the size of the first picture, so both have to come from scenes of the same size.
    int nCount = 0;
    for (size_t i = 0; i < a.size(); ++i)
        nCount += a[i] != b[i];
    return nCount;
}

}

// Plays frames 0 to 100 in the way a program would: take the frame's signals, start the effect
// they ask for, advance it, then draw. Single frames are compared afterwards, chosen by the start
// times in FillMovie.
TEST_F(RealMovie, ActorsEffectAndFadeAreSeen)
{
    FillMovie();
    Movie().AllocateData();
    std::vector<RM_SOUND_EVENT> sounds;
    // The command gets the address of the list and fills it. It runs before the loop because
    // GetFrameSignals hands out what has been built here.
    Movie().ExecuteCommand(RM_CMD_BUILD_EVENTS, reinterpret_cast<intptr_t>(&sounds), 0);
    Param keepCameras(1, "on");   // the picture is taken where the camera's model stands
    Movie().ExecuteCommand(RM_CMD_KEEP_CAMERAS, keepCameras, 0);

    CTwKernel& kernel = scene.Kernel();
    // -1 stands for no effect yet. The smoke starts at frame 40, so until then there is nothing to
    // update.
    int nEffect = -1;
    std::vector<std::vector<DWORD>> pictures;
    for (int nFrame = 0; nFrame <= 100; ++nFrame) {
        std::vector<RM_SIGNAL> signals;
        Movie().GetFrameSignals(nFrame, signals);
        for (const RM_SIGNAL& signal : signals)
            if (signal.nCode == RM_SIGNAL_FX) {
                // Both folder objects stay alive to the end of this block, so the directory is
                // read and the template loaded while they are in force.
                const CTwFolder data("Data"), folder("FX");
                const std::string file = std::string(kernel.GetCurrentDirectory()) + signal.szText;
                nEffect = kernel.CreateFXObject(kernel.LoadFXTemplate(-1, file.c_str()));
                kernel.SetFXObjectState(nEffect, 0, -1);
            }
        if (nEffect != -1)
            kernel.UpdateObject(nEffect, nullptr);
        Play(nFrame);
        // The picture of this frame is already drawn, fade included. Clearing now keeps its fade
        // from being drawn again over the next frame.
        kernel.ClearUI();
        pictures.push_back(scene.Picture());
    }
    constexpr DWORD nBackground = 0x0000FF;
    const auto nActors = std::count_if(pictures[5].begin(), pictures[5].end(), [](DWORD nPixel) { return nPixel != nBackground; });
    EXPECT_GT(nActors, 3000);
    // Frame 5 lies before the act at 10 and the line at 20, frame 35 lies within both.
    EXPECT_GT(CountChanged(pictures[5], pictures[35]), 50) << "an actor speaks and breathes";
    // Frame 59 is 19 frames into the smoke and one before the fade, so what differs from the
    // background in the centre column is not darkening.
    int nSmoke = 0;   // between the actors
    for (int y = 0; y < scene.Height(); ++y)
        nSmoke += pictures[59][y * scene.Width() + scene.Width() / 2] != nBackground;
    EXPECT_GT(nSmoke, 20);
    // Pixel 0 is a corner that shows background, whose blue is 255. The fade runs from frame 60
    // for 40 frames: at 80 half is left, 255 * 20 / 40 = 127.5, and at 100 next to nothing.
    const auto blue = [&](int nFrame) { return int(pictures[nFrame][0] & 0xFF); };
    EXPECT_EQ(blue(59), 255);
    EXPECT_NEAR(blue(80), 128, 2);
    EXPECT_LE(blue(100), 2);
}

TEST_F(RealMovie, MissingLinesAreNamed)
{
    // Static because the message function is a plain pointer, and a lambda that captures cannot
    // become one.
    static std::string s_Text;
    const auto pfnOld = std::exchange(g_pfnMessageBox, [](HWND, const char* szText, const char*, UINT) -> int {
        s_Text = szText;
        return IDOK;
    });
    CRMLip lip;
    lip.LipFile = "gone.ltf";
    lip.Folder = "RealMovie\\";
    EXPECT_EQ(lip.LoadKeys(), 0);
    // Put back before the check, so that the tests that follow in the same process do not write
    // into this one's text.
    g_pfnMessageBox = pfnOld;
    EXPECT_TRUE(s_Text.starts_with("RealMovie\\gone.ltf\n")) << s_Text;
}

// Tries two skins, each with a spoken line and with a face track. A frame before the track gives
// the shut mouth, one within it has to differ, and one after it has to match the first to the
// pixel.
TEST_F(RealMovie, MouthsOpenInLinesAndFaces)
{
    for (const bool bWarden : {true, false})
        for (const bool bLine : {true, false}) {
            Movie().Clear();
            CRMObject& actor = AddActor("Speaker", "char\\Warden\\", "Warden1.skin", "WardenScene.ta", 0);
            // Only the skin changes. The animation folder stays the Warden's, so the soldier's
            // model plays the same animation.
            if (!bWarden) {
                actor.SkinFolder = "char\\Soldier\\";
                actor.SkinName = "Spearman1.skin";
            }
            if (bLine) {
                CRMLip& lip = *actor.InsertLip("Line");
                lip.LipFile = "Warden.ltf";
                lip.Folder = "RealMovie\\";
                lip.SetStartFrame(10);
            } else {
                CRMFace& face = *actor.InsertFace("Open");
                face.SetStartFrame(10);
                face.nDurationFrames = 40;
            }
            Movie().AllocateData();
            // Close to the head, at height 158. The movie has no camera of its own here, so Play
            // leaves this matrix alone.
            D3DXMATRIX near;
            D3DXMatrixTranslation(&near, 0, 158, -60);
            scene.Kernel().GetObject(scene.Camera())->SetObjectMatrix(&near);
            const auto getPicture = [&](int nFrame) {
                Play(nFrame);
                return scene.Picture();
            };
            // The two are taken from left to right: frame 5 before the track starts at 10, then
            // frame 22, twelve frames into it.
            const std::vector<DWORD> shut = getPicture(5), open = getPicture(22);
            EXPECT_GT(CountChanged(shut, open), 100) << bWarden << bLine;
            EXPECT_EQ(CountChanged(shut, getPicture(200)), 0) << bWarden << bLine;
        }
}

// Saves, loads into a second movie and saves again: equal bytes show that nothing is lost between
// the two saves. The single values below guard against fields that neither save writes.
TEST_F(RealMovie, FilesKeepEverything)
{
    FillMovie();
    const std::string file = SaveToText(Movie());
    CTwRealMovie copy;
    ASSERT_TRUE(LoadFromText(copy, file));
    EXPECT_TRUE(SaveToText(copy) == file);
    // Each from another section
    EXPECT_STREQ(copy.FindObject("Warden")->LinkedObjects[3], "Captain");
    EXPECT_STREQ(copy.FindObject("Warden")->LinkBones[4], "Bip01 Spine");
    EXPECT_STREQ(copy.FindObject("Warden")->FindBone("Head")->BoneNames[2], "Bip01 Head");
    // Tracks are found movie-wide by their own name and their actor's, joined by two colons.
    EXPECT_EQ(copy.FindLip("Line::Warden")->nStartFrame, 20);
    EXPECT_EQ(copy.FindCamera("Front")->GetKey(1)->nYaw, 7);
    // The file holds names, and loading has to turn them into pointers to the copy's own records,
    // not to those of the movie that was saved.
    EXPECT_EQ(copy.FindEffect("Cut")->pCamera, copy.FindCamera("Front"));
    // The link runs the other way round in the file: the package has an item of the effect type
    // that names Smoke, and the effect gets its pointer from that.
    EXPECT_EQ(copy.FindEffect("Smoke")->pPackage, copy.FindPackage("Package00"));
    EXPECT_EQ(copy.FindPackage("Package00")->Items[2].nExtra, 0x0102);
    EXPECT_TRUE(copy.FindArea("Ford") && copy.FindLight("Light00") && copy.FindPointLight("PLight00"));
    EXPECT_EQ(copy.GetInfo().MapFile, "Greyford.twmap");

    std::vector<BYTE> old = Written([&](CTwDataStream* pStream) {
        copy.SaveOld(pStream);
        return true;
    });
    CTwMemoryStream stream(old.data(), DWORD(old.size()));
    CTwRealMovie oldCopy;
    ASSERT_TRUE(oldCopy.LoadOld(&stream));
    EXPECT_EQ(oldCopy.FindLip("Line::Warden")->nStartFrame, 20);
    EXPECT_EQ(oldCopy.FindEffect("Fade")->nDurationFrames, 40);
    // The old layout carries no packages, so the count is 0 although the saved movie had one.
    EXPECT_EQ(oldCopy.GetPackages().size(), 0u);

    // Other first four bytes make Load refuse the file. The movie was full before, so the sum of 0
    // also shows that a refused load leaves it empty rather than with its former records.
    EXPECT_FALSE(LoadFromText(copy, "RIFF" + file.substr(4)));
    EXPECT_EQ(copy.GetObjects().GetCount() + copy.GetEffects().GetCount() + int(copy.GetLights().size()), 0);
}

// Gives nearly every stored field a value of its own, so that two exchanged fields show in the
// saved text. The result is held against files kept beside the test.
TEST_F(RealMovie, FilesSavedBeforeOpen)
{
    CTwRealMovie movie;
    int nNumber = 0;
    // Hands out 1, 2, 3 and so on from left to right, converted to each field's type. A value
    // added in the middle shifts the later ones and thereby the text, so the order of these calls
    // belongs to the expected file.
    const auto number = [&](auto&... values) { ((values = std::remove_cvref_t<decltype(values)>(++nNumber)), ...); };
    // A quarter turn about the vertical axis instead of no turn, so that exchanged axes or signs
    // change the result. The position takes the next three numbers.
    const auto place = [&](CTwCross& frame) {
        frame.m_XVector = {0, 0, -1, 0};
        frame.m_ZVector = {1, 0, 0, 0};
        number(frame.m_Position.x, frame.m_Position.y, frame.m_Position.z);
    };
    // Goes through SetStartFrame and not the field, so the start in seconds is set along with the
    // frame.
    const auto start = [&](CRMRecord& record) { record.SetStartFrame(++nNumber); };

    movie.InsertObjectNamed("Captain");
    // Names outside ASCII have to come back byte for byte, here and in the line, event, area and
    // package item below.
    CRMObject& warden = *movie.InsertObjectNamed("파수꾼");
    warden.SkinName = "Warden1.skin";
    warden.AniName = "WardenScene.ta";
    warden.SkinFolder = "char\\Warden\\";
    warden.AniFolder = "RealMovie\\";
    warden.LinkedObjects[3] = "Captain";
    warden.LinkBones[4] = "Bip01 Spine";
    warden.Parts[1].SkinName = "Cape.skin";
    warden.Parts[1].Folder = "char\\Cape\\";
    place(warden.Frame);
    number(warden.nYaw, warden.nReserved[0], warden.nReserved[1], warden.nReserved[2], warden.nObjectType, warden.Parts[1].nInUse);
    CRMAct& act = *warden.InsertAct("Point");
    start(act);
    number(act.nAnimation, act.nLoopCount, act.nReserved, act.nBeginFrame, act.nEndFrame);
    CRMLip& lip = *warden.InsertLip("대사");
    start(lip);
    number(lip.nTextId);
    lip.LipFile = "Warden.ltf";
    lip.WaveName = "line.wav";
    lip.Folder = "Lip\\";
    CRMFace& face = *warden.InsertFace("Smile");
    start(face);
    number(face.nAnimation, face.fDuration, face.nDurationFrames, face.fBlendFrames, face.fMaxWeight, face.fWeightStep, face.fWeight);
    CRMBone& bone = *warden.InsertBone("Head");
    start(bone);
    number(bone.nValue, bone.fValues[0], bone.fValues[1], bone.fValues[2], bone.fValue, bone.nUsed[2]);
    bone.BoneNames[2] = "Bip01 Head";

    CRMCamera& camera = *movie.InsertCamera("Front");
    camera.fStartTime = 2.5f;
    number(camera.nValues[0], camera.nValues[1], camera.nValues[2], camera.nRelative, camera.fFieldOfView);
    camera.BoneFile = "way.ta";
    camera.BoneFolder = "Camera\\";
    for (int i = 0; i < 2; ++i) {
        // The matrix given here does not last: place puts a turned frame with numbers of its own
        // over it.
        CRMCameraKey& key = *camera.AddKey(CTwCross().GetMatrix());
        place(key.Frame);
        number(key.fFieldOfView, key.fDuration, key.nDurationFrames, key.nYaw, key.nRoll, key.nPitch, key.vTarget.x, key.vTarget.y,
               key.vTarget.z, key.nSwayType, key.fRollType, key.nMoveType);
    }
    CRMWave& wave = *movie.InsertWave("Horn");
    start(wave);
    number(wave.vPosition.x, wave.vPosition.y, wave.vPosition.z, wave.nLoop, wave.fVolume, wave.nEndFrame, wave.nTextId, wave.nVoice);
    wave.WaveFile = "horn.wav";
    wave.Folder = "Sound\\";
    wave.ObjectName = "Captain";
    CRMEffect& event = *movie.InsertEffect("연기");
    start(event);
    place(event.Frame);
    number(event.nType, event.nValue, event.nParams[0], event.nParams[1], event.nParams[2], event.fParams[0], event.fParams[1],
           event.fParams[2], event.fParams[3], event.fDuration, event.nDurationFrames, event.nSoundCategory, event.nYaw, event.nRoll,
           event.nPitch);
    // Replaces the number given to the type just above. That number stays used up, so the values
    // after it do not move.
    event.nType = RM_EVENT_FX;
    event.Target = "smoke.tfx";
    event.ObjectName = "Warden";
    event.SecondName = "second";

    CRMArea& area = movie.GetAreas().emplace_back();
    area.Name = "여울";
    number(area.nValues[0], area.nValues[5], area.nValues2[0], area.nValues2[3]);
    CRMLight& light = movie.GetLights().emplace_back();
    light.Name = "Light00";
    place(light.Frame);
    CRMPointLight& lamp = movie.GetPointLights().emplace_back();
    lamp.Name = "PLight00";
    number(lamp.nValues[0], lamp.nValues[5], lamp.nValues[9]);
    CRMPackage& package = movie.GetPackages().emplace_back();
    package.Name = "Package00";
    start(package);
    CRMPackageItem& item = package.Items[2];
    number(item.nUsed, item.nValue, item.nExtra);
    item.nType = RM_ITEM_EFFECT;
    // The same name as the event's, together with the effect type, so the item refers to a record
    // that exists.
    item.Name = "연기";
    CRMInfo& info = movie.GetInfo();
    number(info.nSettings[0], info.nSettings[1], info.nPointLightCounter, info.nPackageCounter);
    info.MapFile = "Greyford.twmap";
    info.MapPath = "Data\\Map\\Greyford.twmap";
    info.TextTable = "Greyford_KOR.txt";
    info.WaveBank = "Scene";

    // The callback returns what the loaded movie saves, so a value dropped while loading is absent
    // from its result too.
    ExpectSavedFileOpens("engine/Movie/tests/saved/all.twrtm", SaveToText(movie), [](const std::string& saved) {
        CTwRealMovie loaded;
        EXPECT_TRUE(LoadFromText(loaded, saved));
        return SaveToText(loaded);
    });
    // Lights and areas follow each other in one stream without a way to seek between them here, so
    // the loading side has to read them in this same order.
    const auto saveLights = [](CTwRealMovie& from) {   // the file that carries them to another movie
        return Written([&](CTwDataStream* pStream) {
            from.SaveLights(pStream);
            from.SaveAreas(pStream);
            return true;
        });
    };
    ExpectSavedFileOpens("engine/Movie/tests/saved/LightTmp.txt", saveLights(movie), [&](std::vector<BYTE> saved) {
        CTwRealMovie loaded;
        CTwMemoryStream stream(saved.data(), DWORD(saved.size()));
        EXPECT_TRUE(loaded.LoadLights(&stream) && loaded.LoadAreas(&stream));
        return saveLights(loaded);
    });
}

// Patches the version in a saved file and checks what loading makes of it. Versions below 102 get
// the RealMovie folder put before their paths and frame counts for their camera keys; version 100
// also counts 60 frames a second.
TEST_F(RealMovie, OldFilesCountSixtyFramesAndLackTheirFolder)
{
    FillMovie();
    AddEvent("Late", RM_EVENT_BLACK, 120, 10);
    // The start is 2 seconds with -1 for the frame, so the conversion has to work the frame out
    // from the seconds.
    Movie().FindObject("Warden")->FindAct("Point")->SetStart(2, -1);   // seconds alone
    std::string file = SaveToText(Movie());
    // The late event stands at frame 120: 120 / 60 = 2 seconds in version 100, 120 / 40 = 3 in the
    // others. The key of 1.5 seconds gives 90 frames at 60 and 60 frames at 40, while version 102
    // keeps the -1 that was saved.
    const struct
    {
        int version;
        float time;
        int keyFrames;   // of 1.5 seconds
        const char* folder;
    } cases[] = {{100, 2, 90, "RealMovie\\char\\Warden\\"}, {101, 3, 60, "RealMovie\\char\\Warden\\"}, {102, 3, -1, "char\\Warden\\"}};
    for (const auto& c : cases) {
        // The version is the single byte at offset 7; the rest of the file stays as it was
        // written.
        file[7] = char(c.version);
        CTwRealMovie movie;
        ASSERT_TRUE(LoadFromText(movie, file)) << c.version;
        EXPECT_FLOAT_EQ(movie.FindEffect("Late")->fStartTime, c.time) << c.version;
        EXPECT_EQ(movie.FindCamera("Front")->GetKey(0)->nDurationFrames, c.keyFrames) << c.version;
        EXPECT_STREQ(movie.FindObject("Warden")->SkinFolder, c.folder) << c.version;
        // Loading a file of the old rate must not leave that rate in the global, or later movies
        // would turn frames into seconds wrongly.
        EXPECT_EQ(g_fRMFrameRate, 40);
        EXPECT_EQ(movie.FindCamera("Front")->GetKey(1)->nDurationFrames, -1) << "the last key";
        if (c.version == 100) {
            // Seconds are kept and frames recounted: the late event goes from 120 to 120 * 40 / 60
            // = 80, still at 2 seconds. The act that had seconds alone gets 2 * 40 = 80.
            movie.ConvertTo40Fps();
            EXPECT_EQ(movie.FindEffect("Late")->nStartFrame, 80);
            EXPECT_EQ(movie.FindObject("Warden")->FindAct("Point")->nStartFrame, 80);
            EXPECT_FLOAT_EQ(movie.FindEffect("Late")->fStartTime, 2);
        }
    }
}

// Feeds 3000 damaged variants to the loaders. A refused file ends there; one that loads is then
// built, played, converted and reported on, as its values may be out of range although its form
// was accepted.
TEST_F(RealMovie, DamagedFilesAreReadWithinTheirBounds)
{
    FillMovie();
    const std::string file = SaveToText(Movie());
    int nLoaded = 0;
    ReadDamaged({file.begin(), file.end()}, 3000, [&](CTwDataStream* pStream) {
        if (!Movie().Load(pStream))
            return;
        // Allocates for the first movie that loads and for each twentieth after it. The others go
        // through the same steps without loaded data, which has to work as well.
        if (nLoaded++ % 20 == 0)
            Movie().AllocateData();
        std::vector<RM_SOUND_EVENT> sounds;
        Movie().ExecuteCommand(RM_CMD_BUILD_EVENTS, reinterpret_cast<intptr_t>(&sounds), 0);
        std::vector<RM_SIGNAL> signals;
        for (const int nFrame : {0, 20, 40, 60}) {
            Movie().GetFrameSignals(nFrame, signals);
            Movie().UpdateObjects(float(nFrame), nFrame);
            Movie().SeekToTime(nFrame / 40.0f);
        }
        Movie().ConvertTo40Fps();
        std::vector<std::string> report;
        Movie().BuildValidationReport(report, nullptr);
        scene.Kernel().ClearUI();
    });
    // Makes sure that the steps after loading really ran: if nearly all variants were refused, the
    // test would pass without having tried them.
    EXPECT_GT(nLoaded, 500);
    const CTwFileData lips("data\\RealMovie\\Warden.ltf");
    const BYTE* pText = static_cast<const BYTE*>(lips.GetData());
    // Both readers of both classes get the same bytes, so the stream goes back to its start before
    // each of the last three. Their results do not count, only that they come back.
    ReadDamaged({pText, pText + lips.GetSize()}, 3000, [](CTwDataStream* pStream) {
        CTwRMKeyArray keys;
        keys.LoadText(pStream);
        pStream->Seek(0, 0);
        keys.Load(pStream);
        CTwLipTable table;
        pStream->Seek(0, 0);
        table.LoadText(pStream);
        pStream->Seek(0, 0);
        table.Load(pStream);
    });
}

// The position moves on from the whole number to the real one. A number starts at a digit, so
// signs and leading points are passed over: "-3 .5 " gives 3 and 5. "3.75a" stops the whole number
// at the point and leaves 75. A digit with nothing behind it gives 0, too large a number gives
// INT32_MAX, and exponents are not read.
TEST(RealMovieText, NumbersAreFoundBetweenComments)
{
    const struct
    {
        const char* text;
        int whole;
        float real;
    } cases[] = {{"12 //99\n0.5\n", 12, 0.5f}, {"-3 .5 ", 3, 5}, {"3.75a 2 ", 3, 75}, {"7", 0, 0}, {"99999999999 1e9 ", INT32_MAX, 1}};
    for (const auto& c : cases) {
        int nPosition = 0;
        EXPECT_EQ(RMReadInt(c.text, nPosition, int(strlen(c.text))), c.whole) << c.text;
        EXPECT_EQ(RMReadReal(c.text, nPosition, int(strlen(c.text))), c.real) << c.text;
    }
}

TEST_F(RealMovie, TracksApplyInTheirTime)
{
    FillMovie();
    Movie().AllocateData();
    CRMObject& warden = *Movie().FindObject("Warden");
    CRMAct& act = *warden.FindAct("Point");   // 120 frames from frame 10 on
    // The act has 120 frames, so starting at 20 leaves 100, and two loops make 200: it runs from
    // frame 10 to 209 and is over at 210.
    act.nBeginFrame = 20;
    act.nLoopCount = 2;
    CRMFace& face = *warden.FindFace("Smile");
    face.nAnimation = 1;
    face.SetStartFrame(10);
    face.nDurationFrames = 5;
    face.SetBlendFrames(4);
    // The face of 5 frames from 10 still counts at 15 and is over at 16, so its end frame belongs
    // to it. The line from 20 on lasts through 119.
    const struct
    {
        int frame, acts, faces, lips;
    } cases[] = {{9, 0, 0, 0},   {10, 1, 1, 0},  {15, 1, 1, 0},  {16, 1, 0, 0}, {20, 1, 0, 1},
                 {119, 1, 0, 1}, {120, 1, 0, 0}, {209, 1, 0, 0}, {210, 0, 0, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(warden.UpdateActs(c.frame), c.acts) << c.frame;
        // Comes after the act is chosen and before the faces, which are laid over the pose that it
        // sets.
        warden.ApplyCurrentAct();
        EXPECT_EQ(warden.UpdateFaces(c.frame), c.faces) << c.frame;
        EXPECT_EQ(warden.UpdateLips(c.frame), c.lips) << c.frame;
    }
    // Two frames after the start with a blend of four: 2 / 4 = 0.5. At frame 60 the same sum would
    // give 12.5 and is held at 1.
    EXPECT_FLOAT_EQ(face.GetWeight(12), 0.5f);
    EXPECT_FLOAT_EQ(face.GetWeight(60), 1) << "and no more, however long the animation is";

    const auto getRoot = [&](int nFrame) {   // the step that the animation has taken there
        warden.UpdateActs(nFrame);
        return warden.GetRootPosition();
    };
    // Frame 209 is the act's last. The check further down goes to 0 and then to 300, where no act
    // runs, and still has to find this position.
    const D3DXVECTOR3 end = getRoot(209);
    EXPECT_NE(getRoot(0), end);
    EXPECT_EQ(getRoot(300), end) << "the last act stays, wherever the movie was before";
}

// Faces overlap at frame 40 and the one that started last has to win. Names follow the order of
// insertion, so shuffling the starts separates the order of names from the order of time.
TEST_F(RealMovie, TheLatestFaceShowsWhateverItsName)
{
    FillMovie();
    Movie().AllocateData();
    CRMObject& warden = *Movie().FindObject("Warden");
    const auto getMouth = [&](std::initializer_list<int> starts) {   // of the faces by name; the latest has a mouth of its own
        warden.Faces.Clear();
        for (const int nStart : starts) {
            CRMFace& face = *warden.InsertFace(("Face" + std::to_string(warden.Faces.GetCount())).c_str());
            // The face that starts at 30 is the one with animation 0; the others share animation
            // 1, so the mouth tells which face won.
            face.nAnimation = nStart == 30 ? 0 : 1;
            face.SetStartFrame(nStart);
            face.nDurationFrames = 80;
            face.SetBlendFrames(1);
        }
        warden.ApplyCurrentAct();
        warden.UpdateFaces(40);
        // The message returns the address of a matrix. It is copied here, before the next call
        // poses the same actor again.
        return *reinterpret_cast<const D3DXMATRIX*>(
            scene.Kernel().SendObjectMessage(warden.GetHandle(), ANIMSG_GET_BONE_MATRIX_BY_NAME, reinterpret_cast<intptr_t>("B_M_Root")));
    };
    const D3DXMATRIX inOrder = getMouth({10, 20, 30});
    // Without the face at 30 the mouth has to look different, or the two equalities below would
    // prove nothing.
    EXPECT_NE(getMouth({10, 20}), inOrder);
    EXPECT_EQ(getMouth({30, 10, 20}), inOrder);
    EXPECT_EQ(getMouth({20, 30, 10}), inOrder);
}

// Blending is changed for the whole actor and has to go back to what each sub-mesh had, not simply
// to off. The flags are compared as a string of one digit for each sub-mesh.
TEST_F(RealMovie, SubMeshesGetTheirBlendingBack)
{
    FillMovie();
    Movie().AllocateData();
    CRMObject& warden = *Movie().FindObject("Warden");
    CTwKernel& kernel = scene.Kernel();
    const int nCount = int(kernel.SendObjectMessage(warden.GetHandle(), OBJMSG_GET_SUBMESH_COUNT));
    ASSERT_GT(nCount, 1);
    kernel.SendObjectMessage(warden.GetHandle(), OBJMSG_SET_SUBMESH_ALPHA_BLEND, 1, true);   // as belts have it
    const auto getBlending = [&] {
        std::string blending;
        for (int i = 0; i < nCount; ++i)
            blending += kernel.SendObjectMessage(warden.GetHandle(), OBJMSG_GET_SUBMESH_ALPHA_BLEND, i) ? '1' : '0';
        return blending;
    };
    const std::string before = getBlending(), all(size_t(nCount), '1');
    // At least one sub-mesh has to be unblended at first, otherwise switching all of them on would
    // not be seen.
    ASSERT_NE(before, all);
    // With two events, the second finds the sub-meshes already blended. It must not remember that
    // as their own state, or the reset would bring back the wrong one.
    for (int nEvents : {1, 2}) {   // the movie ends during them
        for (; nEvents > 0; --nEvents)
            warden.SetAlphaBlend(0.5f, 1, 5, 6);
        EXPECT_EQ(getBlending(), all);
        Movie().ResetPlayback();
        EXPECT_EQ(getBlending(), before);
    }
    warden.ToggleTranslucent();
    EXPECT_EQ(getBlending(), all);
    warden.ToggleTranslucent();
    EXPECT_EQ(getBlending(), before);
}

// The sword's own place is 1000 units from the actor, so its position tells at once whether it
// hangs on the hand, lies where it was dropped or has fallen back to its own frame.
TEST_F(RealMovie, DroppedWeaponsStayWhereTheyWere)
{
    CRMObject& warden = AddActor("Warden", "char\\Warden\\", "Warden1.skin", "WardenScene.ta", 500);
    CRMObject& sword = AddActor("Sword", "char\\Warden\\", "WardenSword.skin", "", -500);
    Carry(warden, sword);
    CRMEffect& drop = AddEvent("Drop", RM_EVENT_DROP_WEAPON, 3, 0);
    drop.ObjectName = "Warden";
    drop.Target = "Sword";
    Movie().AllocateData();
    const auto getPlace = [&](int nFrame) {
        Play(nFrame);
        return sword.GetRootPosition();
    };
    // Frame 3 is the drop itself and frame 8 comes later. Equal positions show that the sword no
    // longer follows the moving hand.
    const D3DXVECTOR3 hand = getPlace(3), place = getPlace(8);
    EXPECT_EQ(hand, place);
    EXPECT_NEAR(place.x, 500, 60);
    EXPECT_GT(place.y, 40) << "the height of a hand";
    EXPECT_EQ(sword.Frame.GetPosition().x, -500) << "its own place, which is saved";
    // Moving the actor afterwards moves the dropped sword too: the place is worked out from where
    // the hand is at the drop frame and not kept from the first time.
    warden.Frame.SetPosition(0, 0, 0);
    EXPECT_NEAR(getPlace(2).x, 0, 60) << "he has it still";
    EXPECT_NEAR(getPlace(8).x, 0, 60) << "he stood there when he dropped it";
}

// The latest start wins. Blends count through their end frame: B runs from 20 to 30, so A, which
// lasts to 50, is back at 31. Camera cuts go on after their end, so X still counts at 90. Z starts
// later but names a camera that does not exist and is passed over, and a duration of -1 leaves C
// out.
TEST_F(RealMovie, TheEventThatActedLastCounts)
{
    AddEvent("A", RM_EVENT_ALPHA_BLEND, 10, 40);
    AddEvent("B", RM_EVENT_ALPHA_BLEND, 20, 10);
    AddEvent("C never lasts", RM_EVENT_ALPHA_BLEND, 5, -1);
    Movie().InsertCamera("Near");
    AddEvent("Y", RM_EVENT_USE_CAMERA, 10, 40).Target = "Near";
    AddEvent("X", RM_EVENT_USE_CAMERA, 20, 10).Target = "Near";   // a cut, whatever its name
    AddEvent("Z", RM_EVENT_USE_CAMERA, 25, 10).Target = "Nobody";
    const struct
    {
        int nFrame;
        const char *szBlend, *szCut;
    } cases[] = {{9, "", ""}, {10, "A", "Y"}, {20, "B", "X"}, {30, "B", "X"}, {31, "A", "X"}, {90, "A", "X"}};
    for (const auto& c : cases) {
        const auto isBlend = [](const CRMEffect& event) { return event.nType == RM_EVENT_ALPHA_BLEND; };
        const CRMEffect *pBlend = Movie().GetLastEvent(c.nFrame, isBlend), *pCut = Movie().GetCameraEventAt(c.nFrame);
        EXPECT_STREQ(pBlend ? pBlend->Name.c_str() : "", c.szBlend) << c.nFrame;
        EXPECT_STREQ(pCut ? pCut->Name.c_str() : "", c.szCut) << c.nFrame;
    }
}

/// A frame shows the same when the movie was played up to it, however slowly, and when it was reached from before or from behind.
TEST_F(RealMovie, AFrameShowsWhatBelongsToIt)
{
    FillMovie();
    CRMObject& warden = *Movie().FindObject("Warden");
    CRMObject& sword = AddActor("Sword", "char\\Warden\\", "WardenSword.skin", "", 0);
    Carry(warden, sword);
    warden.FindBone("Head")->BoneNames[2] = "Bip01 R UpperArm";
    Movie().InsertCamera("Side")->Frame.SetPosition(100, 90, -500);
    Movie().AllocateData();
    // Takes the ready-made events out again, so that the pictures of the quiet movie hold nothing
    // but the actors seen through the front camera.
    for (const char* szEvent : {"Cut", "Fade", "Smoke"})
        Movie().DeleteEffect(szEvent);
    Param keepCameras(1, "on");
    Movie().ExecuteCommand(RM_CMD_KEEP_CAMERAS, keepCameras, 0);
    Movie().FindCamera("Front")->Frame.SetPosition(0, 90, -500);
    AddEvent("A cut", RM_EVENT_USE_CAMERA, 0, 0).Target = "Front";

    // The tried event runs from 30 to 36: frame 33 is inside it, 60 after it, and 80 is a point to
    // come back from.
    constexpr int nEnd = 80, nStart = 30, nDuring = 33, nAfter = 60;
    const auto show = [&](int nFrame) {
        scene.Kernel().ClearUI();
        Play(nFrame);
        return scene.Picture();
    };
    // Starts at the remainder so that the steps land exactly on the wanted frame: 33 in steps of 7
    // is reached by 5, 12, 19, 26, 33. The reset makes each run start from an untouched state.
    const auto playTo = [&](int nFrame, int nStep) {
        Movie().ResetPlayback();
        for (int i = nFrame % nStep; i < nFrame; i += nStep)
            show(i);
        return show(nFrame);
    };
    // Index 0 is the frame during the event and 1 the frame after it, matched below by the
    // comparison with nAfter.
    const std::vector<DWORD> quiet[] = {show(nDuring), show(nAfter)};
    const struct
    {
        int nType;
        const char* szTarget;
        bool bHolds;   // after its end
    } cases[] = {{RM_EVENT_FADE_IN, "", false},       {RM_EVENT_FADE_OUT, "", false},     {RM_EVENT_BLACK, "", false},
                 {RM_EVENT_USE_CAMERA, "Side", true}, {RM_EVENT_SHOW_OBJECT, "", true},   {RM_EVENT_USE_BONE, "Head", false},
                 {RM_EVENT_SET_FOG, "", true},        {RM_EVENT_ALPHA_BLEND, "ON", true}, {RM_EVENT_DROP_WEAPON, "Sword", true},
                 {RM_EVENT_NONE, "a face", false}};
    for (const auto& c : cases) {
        CRMEffect& event = AddEvent("B event", c.nType, nStart, 6);
        event.ObjectName = "Warden";
        event.Target = c.szTarget;
        if (c.nType == RM_EVENT_SET_FOG)
            std::tie(event.nParams[0], event.nParams[1]) = std::make_tuple(100, 700);
        if (c.nType == RM_EVENT_ALPHA_BLEND) {
            std::tie(event.nParams[0], event.nParams[1], event.nParams[2]) = std::make_tuple(1, 5, 6);
            event.fParams[0] = 0.3f;
        }
        // Set for each kind; the bone event takes its turn from it, as BoneEventsEaseInAndOut
        // shows.
        event.nRoll = 60;
        if (c.nType == RM_EVENT_NONE) {
            CRMFace& face = *warden.FindFace("Smile");
            face.nAnimation = 2;
            face.SetStartFrame(nStart);
            face.nDurationFrames = 6;
            // A blend far longer than the face: three frames in, the weight is 3 / 60 = 0.05. A
            // weight built up from frame to frame would depend on the way there, and the
            // comparisons below would catch it.
            face.SetBlendFrames(60);
        }
        for (const int nFrame : {nDuring, nAfter}) {
            const std::vector<DWORD> played = playTo(nFrame, 1);
            const std::string name = std::string(RM_EVENT_NAMES[c.nType]) + ' ' + c.szTarget + ' ' + std::to_string(nFrame);
            // During the event the picture has to differ from the quiet one. Afterwards it may
            // differ only for kinds that hold.
            EXPECT_EQ(CountChanged(played, quiet[nFrame == nAfter]) > 0, nFrame == nDuring || c.bHolds) << name;
            EXPECT_EQ(CountChanged(played, playTo(nFrame, 7)), 0) << name << " with frames left out";
            show(0);
            EXPECT_EQ(CountChanged(played, show(nFrame)), 0) << name << " from the start";
            show(nEnd);
            EXPECT_EQ(CountChanged(played, show(nFrame)), 0) << name << " from behind";
            // Showing the frame twice running must change nothing, so no step may add to what the
            // last one left.
            EXPECT_EQ(CountChanged(played, show(nFrame)), 0) << name << " once more";
        }
        Movie().DeleteEffect("B event");
        // A start of -1 takes the face off the timeline, as deleting does for the event, so the
        // next case begins with a quiet movie.
        warden.FindFace("Smile")->nStartFrame = -1;
        EXPECT_EQ(CountChanged(show(nAfter), quiet[1]), 0) << c.nType << " is gone";
    }
}

// One second from frame 100 is 40 frames, with 10 to ease in and 10 to ease out. At 105 the offset
// is 40 * 5 / 10 = 20, from 110 to 130 it is full, and at 135 five of the last ten frames are
// left, which gives 20 again.
TEST_F(RealMovie, BoneEventsEaseInAndOut)
{
    CRMEffect event;
    event.nType = RM_EVENT_USE_BONE;
    event.nRoll = 40;
    event.nParams[0] = event.nParams[1] = 10;
    event.fDuration = 1;
    event.nStartFrame = 100;
    const float offsets[][2] = {{100, 0}, {105, 20}, {110, 40}, {130, 40}, {135, 20}, {140, 0}};
    for (const auto& [fFrame, fOffset] : offsets)
        EXPECT_FLOAT_EQ(event.GetBoneOffset(int(fFrame)).y, fOffset) << fFrame;
}

// Two events turn two bones of one actor over the same frames. Both bones have to differ between
// frame 20, within the events, and frame 60, after them, so neither event may undo the other.
TEST_F(RealMovie, BoneEventsOfOneActorActTogether)
{
    CRMObject& warden = AddActor("Warden", "char\\Warden\\", "Warden1.skin", "WardenScene.ta", 0);
    const char* const bones[] = {"Bip01 Head", "Bip01 R UpperArm"};
    for (const char* szBone : bones) {
        CRMBone& track = *warden.InsertBone(szBone);
        track.BoneNames[0] = szBone;
        track.nUsed[0] = 1;
        CRMEffect& event = AddEvent(szBone, RM_EVENT_USE_BONE, 0, 40);
        event.ObjectName = "Warden";
        event.Target = szBone;
        event.nRoll = 200;
    }
    Movie().AllocateData();
    const auto getAxes = [&](int nFrame) {
        Play(nFrame);
        std::vector<float> axes;
        for (const char* szBone : bones) {
            CTwAniObject& object = *warden.GetAniObject();
            axes.push_back(object.GetBoneMatrix(object.FindBoneByName(szBone))->_11);
        }
        return axes;
    };
    const std::vector<float> turned = getAxes(20), straight = getAxes(60);
    EXPECT_GT(std::abs(turned[0] - straight[0]), 0.01f);
    EXPECT_GT(std::abs(turned[1] - straight[1]), 0.01f);
}

TEST_F(RealMovie, CamerasKeepTheirKeysTogether)
{
    CRMCamera& camera = *Movie().InsertCamera("Way");
    D3DXMATRIX place;
    for (int i = 0; i < 4; ++i) {
        D3DXMatrixTranslation(&place, i * 100.0f, 0, 0);
        camera.AddKey(place);
    }
    camera.fStartTime = 2;
    camera.GetKey(0)->fDuration = 3;
    camera.GetKey(1)->fDuration = 2;
    camera.GetKey(0)->nYaw = -3;
    // The last section gets what remains: 10 - 2 for the start - 3 - 2 = 3 seconds, or 120 frames.
    camera.SetEndTime(10);
    EXPECT_EQ(camera.GetKey(2)->nDurationFrames, 120);
    // The new key lies halfway between its neighbours: x is 50, and the yaw between -3 and 0 is
    // -1.5, stored as -2. The section is split in two, so the whole way still takes 8 seconds.
    ASSERT_TRUE(camera.InsertKey(1));
    EXPECT_EQ(camera.GetKey(1)->nYaw, -2);
    EXPECT_EQ(camera.GetKey(1)->Frame.m_Position.x, 50);
    EXPECT_FLOAT_EQ(camera.GetTotalDuration(), 8);
    camera.GetKey(3)->fFieldOfView = 0.4f;
    ASSERT_TRUE(camera.InsertKey(4));   // halfway through the last section
    EXPECT_FLOAT_EQ(camera.GetKey(4)->fFieldOfView, 0.4f);
    camera.GetKey(5)->fFieldOfView = 0.3f;
    EXPECT_FLOAT_EQ(camera.AddKey(place)->fFieldOfView, 0.3f);
    // Removes the key that was just added at the end, which leaves the six keys that the next
    // checks count on.
    camera.DeleteKey(6);
    EXPECT_EQ(camera.GetKey(3)->nDurationFrames, 60);
    EXPECT_EQ(camera.GetKey(4)->nDurationFrames, 60);
    EXPECT_EQ(camera.GetKey(5)->nCumulativeFrames, 120);
    // Returns the number of keys left. The section before the deleted key takes over its time, 60
    // + 60 = 120 frames, so later keys are reached when they were before.
    EXPECT_EQ(camera.DeleteKey(4), 5);
    EXPECT_EQ(camera.GetKey(3)->nDurationFrames, 120) << "the last point is reached when it was before";
    EXPECT_FLOAT_EQ(camera.GetTotalDuration(), 8);
    EXPECT_EQ(camera.DeleteKey(0), 4);
    // The camera's own frame follows its first key, which is now the one inserted at x 50.
    EXPECT_EQ(camera.Frame.m_Position.x, 50);
    EXPECT_EQ(camera.DeleteKey(9), -1);
    // A full turn is 1024, so 500 and -500 are 24 apart across the back. The middle has to be 512,
    // looking back, whereas the plain mean 0 would look forward.
    camera.GetKey(0)->nYaw = 500;
    camera.GetKey(1)->nYaw = -500;
    ASSERT_TRUE(camera.InsertKey(1));
    EXPECT_NEAR(camera.GetKey(1)->Frame.m_ZVector.z, -1, 0.001f) << "both look back";
    camera.DeleteKey(1);

    CRMEffect& cut = AddEvent("Cut", RM_EVENT_USE_CAMERA, 0, 5);
    Movie().ExecuteCommand(RM_CMD_SET_EFFECT, Param(RMT_EFFECT_TARGET, "Cut"), ToValue("Way"));
    // Changing a key through the command also adjusts the event that uses this camera: its 5
    // frames become 140.
    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_SET_CAMERA, Param(RMT_KEY_DURATION, "Way", nullptr, 0), 20), 1);
    EXPECT_EQ(cut.nDurationFrames, 140) << "the event lasts as long as the way";
}

/// Files end, are shorter than expected, or go.
TEST_F(RealMovie, WhatFilesDoNotHoldStandsStill)
{
    // A straight way from x 0 at frame 0 to x 400 at frame 40, so frame 20 has to give 200, and
    // frame 100, past the last key, 400.
    CTwBoneKeyTrack way;
    way.AddPositionKey({0, {0, 10, 0}});
    way.AddPositionKey({40, {400, 10, 0}});
    // Writes the file in the order in which it is read: two matrices, the pose, a number and then
    // the track.
    TwSaveStream("data/RealMovie/Ride.bc", [&](CTwDataStream& stream) {
        const D3DXMATRIX matrices[2] = {};
        const TwBonePose pose;
        stream.Write(matrices, sizeof matrices, 4);
        stream.Write(&pose, sizeof pose, 4);
        stream.WriteValue(0);
        return way.Write(&stream);
    });
    CRMCamera& camera = *Movie().InsertCamera("Ride");
    camera.Frame.SetPosition(7, 0, 0);
    camera.BoneFolder = "RealMovie\\";
    const auto getPlace = [&](const char* szFile, int nFrame) {
        // The first command sets the file name and the second loads it, so both are needed before
        // the place is asked for.
        Movie().ExecuteCommand(RM_CMD_SET_CAMERA, Param(RMT_CAMERA_FILE, "Ride"), ToValue(szFile));
        Movie().ExecuteCommand(RM_CMD_SET_CAMERA, Param(RMT_RELOAD, "Ride"), 0);
        D3DXMATRIX place;
        camera.GetBoneCameraMatrix(&place, nFrame);
        return place._41;
    };
    EXPECT_FLOAT_EQ(getPlace("Ride.bc", 100), 400) << "at its end, also when no other frame was seen before";
    EXPECT_FLOAT_EQ(getPlace("Ride.bc", 20), 200);
    // When the file cannot be read, the camera's own frame counts, which stands at x 7. The keys
    // of the file before must be gone by then.
    EXPECT_FLOAT_EQ(getPlace("Gone.bc", 20), 7);

    FillMovie();
    Movie().AllocateData();
    CRMObject& warden = *Movie().FindObject("Warden");
    EXPECT_EQ(warden.UpdateLips(30), 1);
    Movie().ExecuteCommand(RM_CMD_SET_LIP, Param(RMT_LIP_FILE, "Warden", "Line"), ToValue("Gone.ltf"));
    EXPECT_EQ(warden.UpdateLips(30), 0);

    CRMAct& act = *warden.FindAct("Point");
    const int nWhole = act.GetPlayFrames();
    // Written straight into the record, the end is left as it is and GetPlayFrames limits what is
    // played. The command further down corrects the stored end itself, to a frame below the count.
    act.nEndFrame = nWhole + 200;   // as a file may hold it
    EXPECT_EQ(act.GetPlayFrames(), nWhole);
    Movie().ExecuteCommand(RM_CMD_SET_ACT, Param(RMT_ACT_END, "Warden", "Point"), nWhole + 200);
    EXPECT_LT(act.nEndFrame, nWhole);
}

// Commands answer 1 for done and 0 for refused. New names get a number when needed: objects start
// with the bare name, acts with 000.
TEST_F(RealMovie, CommandsNameAndChangeRecords)
{
    char szName[64];
    for (const char* szExpected : {"Soldier", "Soldier001", "Soldier002"}) {
        EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_NEW_OBJECT, Param(0, "Soldier"), ToValue(szName)), 1);
        EXPECT_STREQ(szName, szExpected);
    }
    for (const char* szExpected : {"NewAct000", "NewAct001"}) {
        EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_NEW_ACT, Param(0, "Soldier"), ToValue(szName)), 1);
        EXPECT_STREQ(szName, szExpected);
    }
    // Frees NewAct001 and takes NewAct002. The next new act becomes NewAct003, so the freed number
    // is not used again.
    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_SET_ACT, Param(RMT_ACT_NAME, "Soldier", "NewAct001"), ToValue("NewAct002")), 1);
    Movie().ExecuteCommand(RM_CMD_NEW_ACT, Param(0, "Soldier"), ToValue(szName));
    EXPECT_STREQ(szName, "NewAct003") << "the next free number";

    // Named, because the command leaves the handle of the changed record in nResult, which is
    // compared with the result of a search by name below.
    Param place(RMT_STARTFRAME, "Soldier", "NewAct000");
    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_SET_ACT, place, 80), 1);
    float fTime = 0;
    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_GET_ACT, Param(RMT_STARTTIME, "Soldier", "NewAct000"), reinterpret_cast<intptr_t>(&fTime)), 1);
    EXPECT_FLOAT_EQ(fTime, 2);
    EXPECT_EQ(place.nResult, Movie().ExecuteCommand(RM_CMD_FIND_BY_KIND, RM_KIND_ACT, ToValue("NewAct000::Soldier")));
    std::vector<void*> acts;
    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_LIST, Param(RM_LIST_ACTS, "Soldier"), reinterpret_cast<intptr_t>(&acts)), 3);

    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_SET_OBJECT, Param(RMT_OBJECT_NAME, "Soldier"), ToValue("Soldier001")), 0) << "taken";
    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_SET_OBJECT, Param(RMT_LINKED_OBJECT, "Soldier", nullptr, 0, 10), ToValue("x")), 0)
        << "no such slot";
    EXPECT_EQ(Movie().ExecuteCommand(RM_CMD_SET_ACT, Param(RMT_STARTFRAME, "Nobody", "x"), 1), 0);
    EXPECT_EQ(Movie().ExecuteCommand(999, place, 1), 0);
}

TEST_F(RealMovie, EventsOfAFrameAndWhatIsDeleted)
{
    FillMovie();
    AddEvent("End", RM_EVENT_END_OF_MOVIE, 100, 0);
    AddEvent("Troop", RM_EVENT_SET_TROOP, 99, 0).Target = "Archers";
    AddEvent("Horn", RM_EVENT_USE_SOUND, 99, 0).Target = "Horn";
    // All of them share the empty name and the same start, so neither the name nor the number of
    // events in one frame may drop a signal.
    for (int i = 0; i < 150; ++i)
        AddEvent("", RM_EVENT_FADE_IN, 50, 60);
    std::vector<RM_SOUND_EVENT> sounds;
    // Sorts the records into their frames and has to run before signals are asked for. One sound
    // comes out, for the event that names the wave Horn.
    Movie().BuildFrameEvents(&sounds);
    ASSERT_EQ(sounds.size(), 1u);
    EXPECT_EQ(sounds[0].pWave, Movie().FindWave("Horn"));

    std::vector<RM_SIGNAL> signals;
    EXPECT_EQ(Movie().GetFrameSignals(50, signals), 150);
    EXPECT_EQ(signals[149].nCode, RM_SIGNAL_FADE_IN);
    // The value is a whole number, so 60 frames, 1.5 seconds, are cut to 1.
    EXPECT_EQ(signals[149].nValue0, 1) << "1.5 seconds";
    // The list still holds 150 fades from the call before. Finding the line at index 0 shows that
    // it is emptied first.
    ASSERT_EQ(Movie().GetFrameSignals(20, signals), 1);
    EXPECT_STREQ(signals[0].szText, "Line::Warden");
    ASSERT_EQ(Movie().GetTroopSignalsAtEnd(signals), 1);
    // For this signal the number carries the address of the troop's name.
    EXPECT_STREQ(reinterpret_cast<const char*>(signals[0].nValue0), "Archers");
    // The end at frame 100 is 2.5 seconds. It is reported for that frame alone, so a program that
    // jumps past it does not see it afterwards.
    EXPECT_FALSE(Movie().CheckEndOfMovie(2.4f));
    EXPECT_TRUE(Movie().CheckEndOfMovie(2.5f));
    EXPECT_FALSE(Movie().CheckEndOfMovie(2.6f));

    Movie().DeleteObject("Warden");
    EXPECT_EQ(Movie().GetFrameSignals(20, signals), 0);
    // Effects point at cameras and packages directly, so deleting one has to clear the pointers
    // that led to it.
    Movie().DeleteCamera("Front");
    EXPECT_FALSE(Movie().FindEffect("Cut")->pCamera);
    Movie().DeletePackage("Package00");
    EXPECT_FALSE(Movie().FindEffect("Smoke")->pPackage);
}

TEST_F(RealMovie, GroupsStayOnTheGround)
{
    FillMovie();
    Movie().FindObject("Warden")->Frame.SetPosition(-60, 110, 0);
    // The ground rises with x: its height is x + 160. At -60 it is 100, so the Warden at 110
    // stands 10 above it.
    const auto slope = [](float x, float) { return x + 160; };
    std::vector<RM_SELECTION> selection;
    EXPECT_EQ(Movie().SelectInRect(-60, 0, -500, 0, selection, slope), 3) << "the Warden and both keys";
    // Keeps the height above the ground: at x -20 the ground is 140, so he ends at 150. Dropping
    // then takes the 10 away. It reports 1 although three things are selected, because the camera
    // keys are not put on the ground.
    Movie().MoveSelection(selection, 40, 0, slope);
    EXPECT_EQ(Movie().FindObject("Warden")->Frame.m_Position.y, 150);
    EXPECT_EQ(Movie().DropObjectsOnTerrain(selection, slope), 1);
    EXPECT_EQ(Movie().FindObject("Warden")->Frame.m_Position.y, 140);

    // Without perspective the Warden at (-20, 140) comes to -0.02 and 0.14, which is pixel (490,
    // 430) of 1000 by 1000. The click at (495, 440) is a little off and still has to find him.
    D3DXMATRIX straight;
    D3DXMatrixScaling(&straight, 0.001f, 0.001f, 0.5f);
    straight._43 = 0.5f;
    EXPECT_EQ(Movie().PickObjectAtScreen(1000, 1000, 495, 440, straight), Movie().FindObject("Warden"));
    EXPECT_EQ(Movie().PickObjectAtScreen(1000, 1000, 100, 100, straight), nullptr);

    D3DXMATRIX view;
    D3DXMatrixPerspectiveFovLH(&view, 1, 1, 10, 10000);
    // Both places fall on the middle of the screen once divided by depth, so the one behind the
    // viewer has to be ruled out by its sign.
    for (const float z : {200.0f, -200.0f}) {
        Movie().FindObject("Warden")->Frame.SetPosition(0, 0, z);
        EXPECT_EQ(Movie().PickObjectAtScreen(1000, 1000, 500, 500, view) == Movie().FindObject("Warden"), z > 0) << z;
    }
}

TEST_F(RealMovie, TheReportTellsWhatIsMissing)
{
    FillMovie();
    Movie().FindObject("Captain")->nObjectType = 0;
    AddEvent("Troop", RM_EVENT_SET_TROOP, 99, 0).Target = "Archers";
    AddEvent("Sound", RM_EVENT_USE_SOUND, -1, 0);
    std::vector<std::string> report;
    const std::set<std::string> troops = {"Spearmen"};
    Movie().BuildValidationReport(report, &troops);
    // Adds to the same report, so the lines of both checks can be looked for together below.
    Movie().CheckSoundEffects(report);
    // Lines have to match to the last tab and line end, but their order in the report does not
    // matter.
    for (const char* szLine :
         {"WaveBank Name : [Scene]\r\n", "Warring : There is not Weapon object of player 1.\r\n",
          "FadeOut Type :\tFrame [60] duration [40]\r\n", "There is no troop [Archers] in the map.\tArea [] \tParam1 [0]\tFrame [99]\r\n",
          "Use Sound : WaveName []\t\tFrame [-1]\tExist[ X ]\tObName[  ] <-- Critical error!!. Does not have name.\r\n"})
        EXPECT_TRUE(std::find(report.begin(), report.end(), szLine) != report.end()) << szLine;
}
