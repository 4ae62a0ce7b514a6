// Moves of the event camera: those that were made in the game, where its file was copied to the sources, and those of the text.
#include "cameras.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <stdexcept>

#include "QmEventCamera.h"
#include "maker.h"
#include "script.h"
#include "winpath.h"

void MakeCameras(const std::filesystem::path& source, Output& output)
{
    CQmEventCamera camera;
    const std::filesystem::path saved = source / "default.cam";
    if (std::filesystem::exists(saved) && !camera.Load(ToDrivePath(saved.string()).c_str()))
        throw std::runtime_error(saved.string() + " cannot be read");
    Script script(source / "cameras.txt");
    std::set<int> written;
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
        const auto isSame = [](const EventCamStatus& a, const EventCamStatus& b) {
            return a.vEye == b.vEye && a.vView == b.vView && a.nDuration == b.nDuration;
        };
        const CQmEventCamera::Sequence& other = camera.GetSequence(nNumber);
        if (other.empty()) {
            camera.SetSequence(nNumber, stations);
            written.insert(nNumber);
        } else if (!std::equal(other.begin(), other.end(), stations.begin(), stations.end(), isSame)) {
            std::printf("cameras.txt: a sequence %d is unused, since ", nNumber);
            if (written.count(nNumber))
                std::printf("the text has an earlier one; give it another number\n");
            else
                std::printf("%s has another one; change that in the game, or delete the file with all its flights\n", saved.c_str());
        }
    }
    output.PutSaved("data/default.cam", [&](const char* szPath) { return camera.Save(szPath); });
}

static const Maker CAMERAS("cameras", MakeCameras);
