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
    for (const char* folder : {"RealMovie", "char/Warden"})
        std::filesystem::copy(std::string(RUN_DIR "/data/") + folder, std::string("data/") + folder,
                              std::filesystem::copy_options::recursive);
    scene.Kernel().NewMovie();
    CTwRealMovie& movie = *scene.Kernel().GetRealMovie();
    movie.m_pfnLoadPhysics = [](const char* szFile) {
        return QmPhysicsLoader::GetPhysicsData((std::string(CTwKernel::GetInstance()->GetCurrentDirectory()) + szFile).c_str());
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
        for (int frame = 0; frame < 60; frame++) {
            movie.UpdateObjects(float(frame), frame);
            movie.SeekToTime(frame / 40.0f);
            scene.Frame({});
        }
        picture = scene.Picture();
        warden.Parts[0].SkinName = "Cape.skin";
    }
    const auto blueness = [&](int picture) {   // of his back
        const DWORD pixel = pictures[picture][80 * scene.Width() + 100];
        return int(pixel & 0xFF) - int(pixel >> 16 & 0xFF);
    };
    EXPECT_GT(blueness(1), blueness(0) + 15);
}
