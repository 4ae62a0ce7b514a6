// What shining things mirror; a copy lies beside the models of each folder.
#include <algorithm>
#include <cmath>
#include <string>

#include "ddsfile.h"
#include "maker.h"

namespace {

constexpr const char* FOLDERS[] = {"char/Soldier", "char/Warden", "prop"};

Paint MakeShine()
{
    Paint picture(64, 64, {0.34f, 0.34f, 0.33f, 0.8f});
    picture.Cloud({}, 0.4f, 8, 3);
    return picture;
}

/// A plain sky over dull ground, seen in the direction of each texel.
std::vector<Paint> MakeSky(const Color& top, const Color& horizon, const Color& ground)
{
    constexpr int nSize = 32;
    std::vector<Paint> faces;
    for (int nFace = 0; nFace < 6; ++nFace) {
        Paint& picture = faces.emplace_back(nSize, nSize);
        picture.Each({}, [&](Color& pixel, float u, float v) {
            const float a = 2 * u - 1, b = 1 - 2 * v;
            const float fHeight = (nFace == 2 ? 1 : nFace == 3 ? -1 : b) / std::sqrt(1 + a * a + b * b);
            pixel = fHeight > 0 ? Mix(horizon, top, std::sqrt(fHeight)) : Mix(horizon, ground, std::min(-fHeight * 4, 1.0f));
        });
    }
    return faces;
}

void MakeMetal(const std::filesystem::path&, Output& output)
{
    const std::vector<BYTE> shine = MakeDds(MakeShine(), Format::Dxt5);
    const std::vector<BYTE> sky = MakeCubeDds(MakeSky(FromHex(0x5E7FA6), FromHex(0xD8DCD8), FromHex(0x4B4638)), Format::Dxt1);
    for (const std::string folder : FOLDERS) {
        output.Put("data/" + folder + "/MetalShine.dds", shine);
        output.Put("data/" + folder + "/MetalSky.dds", sky);
    }
}

const Maker METAL("metal", MakeMetal);

}
