// Moves of the event camera.
#include "QmEventCamera.h"
#include "maker.h"
#include "script.h"

namespace {

D3DXVECTOR3 ReadVector(Script& script)
{
    const float x = script.GetNumber(), y = script.GetNumber();
    return {x, y, script.GetNumber()};
}

void MakeCameras(const std::filesystem::path& source, Output& output)
{
    Script script(source / "cameras.txt");
    CQmEventCamera camera(nullptr, nullptr);
    while (!script.IsEnd()) {
        if (!script.Accept("sequence"))
            script.Fail("sequence is missing");
        const int number = script.GetInt();
        std::vector<EventCamStatus> stations;
        while (script.Accept("station")) {
            EventCamStatus& station = stations.emplace_back();
            station.vEye = ReadVector(script);
            station.vView = ReadVector(script);
            station.nDuration = script.GetInt();
        }
        camera.SetSequence(number, stations);
    }
    output.PutSaved("data/default.cam", [&](const char* szPath) { return camera.Save(szPath); });
}

const Maker Cameras("cameras", MakeCameras);

}
