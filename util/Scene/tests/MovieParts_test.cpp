/*
 * Plays the same sixty frames of one actor twice, first without and then with a cape skin in its
 * first part, and compares one pixel of the two final pictures. The data folders are copied below
 * the current directory before the movie asks for them, and two callbacks connect the movie to the
 * physics loader.
 */
#include "QmPhysicsLoader.h"

#include "../../../engine/tests/enginescene.h"
#include "twrealmovie.h"

#include <filesystem>
#include <gtest/gtest.h>

/// From behind, the cape hides the armour.
TEST(MovieParts, AnActorWearsItsCape)
{
    EngineScene scene(200, 200);
    std::filesystem::create_directory("data/char");
    for (const char* szFolder : {"RealMovie", "char/Warden"})
        std::filesystem::copy(std::string(RUN_DIR "/data/") + szFolder, std::string("data/") + szFolder,
                              std::filesystem::copy_options::recursive);
    scene.Kernel().NewMovie();
    CTwRealMovie& movie = *scene.Kernel().GetRealMovie();
    movie.m_pfnLoadPhysics = [](const char* szFile) {
        return QmPhysicsLoader::GetPhysicsData((std::string(Kernel().GetCurrentDirectory()) + szFile).c_str());
    };
    movie.m_pfnClearPhysics = [](PHYSICS_DATA_CONTAINER* pData) { QmPhysicsLoader::ReleasePhysicsData(pData); };
    CRMObject& warden = *movie.InsertObject("Warden");
    warden.SkinFolder = warden.AniFolder = warden.Parts[0].Folder = "char\\Warden\\";
    warden.SkinName = "Warden1.skin";
    warden.AniName = "WardenScene.ta";
    warden.Frame.SetPosition(0, -90, -600);

    std::vector<DWORD> pictures[2];
    for (std::vector<DWORD>& picture : pictures) {
        movie.AllocateData();
        for (int nFrame = 0; nFrame < 60; ++nFrame) {
            movie.UpdateObjects(float(nFrame), nFrame);
            movie.SeekToTime(nFrame / 40.0f);
            scene.Frame({});
        }
        picture = scene.Picture();
        // Set after the first picture is taken; the second pass picks it up because it starts with
        // AllocateData again.
        warden.Parts[0].SkinName = "Cape.skin";
    }
    const auto blueness = [&](int nPicture) {   // of his back
        // Blue minus red of a 0xAARRGGBB pixel: a grey gives 0, and 0xFF203050 gives 80 - 32 = 48.
        const DWORD nPixel = pictures[nPicture][80 * scene.Width() + 100];
        return int(nPixel & 0xFF) - int(nPixel >> 16 & 0xFF);
    };
    EXPECT_GT(blueness(1), blueness(0) + 15);
}
