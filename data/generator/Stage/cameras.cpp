// Moves of the event camera.
#include "QmEventCamera.h"
#include "maker.h"
#include "script.h"

namespace {

void MakeCameras(const std::filesystem::path& source, Output& output)
{
    Script script(source / "cameras.txt");
    CQmEventCamera camera;
    while (!script.IsEnd()) {
        if (!script.Accept("sequence"))
            script.Fail("sequence is missing");
        const int nNumber = script.GetInt();
        std::vector<EventCamStatus> stations;
        while (script.Accept("station")) {
            EventCamStatus& station = stations.emplace_back();
            station.vEye = script.GetVector();
            station.vView = script.GetVector();
            station.nDuration = script.GetInt();
        }
        camera.SetSequence(nNumber, stations);
    }
    output.PutSaved("data/default.cam", [&](const char* szPath) { return camera.Save(szPath); });
}

const Maker CAMERAS("cameras", MakeCameras);

}
