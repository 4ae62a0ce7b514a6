#include "land.h"

#include <algorithm>
#include <cmath>

#include "paint.h"
#include "script.h"

namespace {

/// Hills are not equally high and wide everywhere.
float GetRoughness(float x, float z) { return 0.7f + 0.6f * TilingNoise(x / 900, z / 900, 64, 9); }

/// Nor do they follow straight lines: how far they stray, from -1 to 1.
float GetStray(float x, float z, int seed)
{
    return (2 * TilingNoise(x / 3400, z / 3400, 64, seed) - 1) * 0.75f + (2 * TilingNoise(x / 1100, z / 1100, 64, seed + 1) - 1) * 0.25f;
}

float Smooth(float from, float to, float value)
{
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

}

Way::Way(Script& script) : fWidth(script.GetNumber()), fFade(script.GetNumber())
{
    while (script.IsNumber()) {
        const float x = script.GetNumber();
        Points.emplace_back(x, script.GetNumber());
    }
    if (Points.empty())
        script.Fail("points are missing");
}

float Way::GetDistance(float x, float z) const
{
    float nearest = std::hypot(x - Points[0].x, z - Points[0].y);
    for (size_t i = 1; i < Points.size(); i++) {
        const D3DXVECTOR2 &from = Points[i - 1], way = Points[i] - from;
        const float along = ((x - from.x) * way.x + (z - from.y) * way.y) / (way.x * way.x + way.y * way.y),
                    t = std::clamp(along, 0.0f, 1.0f);
        nearest = std::min(nearest, std::hypot(x - from.x - way.x * t, z - from.y - way.y * t));
    }
    return nearest;
}

float Way::GetShare(float x, float z) const { return 1 - Smooth(fWidth / 2, fWidth / 2 + fFade, GetDistance(x, z)); }

Land::Land(int cells) : m_fSize(float(cells) * mapCellSize), m_Heights{cells, cells, std::vector<short>(size_t(cells + 1) * (cells + 1))} {}

Land Land::ReadMap(Script& script, std::string& name)
{
    if (!script.Accept("map"))
        script.Fail("map is missing");
    name = script.GetText();
    Land land(script.GetInt());
    while (land.Read(script)) {}
    land.Build();
    return land;
}

bool Land::Read(Script& script)
{
    if (script.Accept("profile")) {
        Form& form = m_Forms.emplace_back(Form{PROFILE});
        while (script.IsNumber()) {
            const float z = script.GetNumber();
            form.Profile.emplace_back(z, script.GetNumber());
        }
    } else if (const bool waves = script.Accept("waves"); waves || script.Accept("border")) {
        Form& form = m_Forms.emplace_back(Form{waves ? WAVES : BORDER});
        form.fHeight = script.GetNumber();
        form.fSize = script.GetNumber();
    } else if (const bool raise = script.Accept("raise"); raise || script.Accept("level")) {
        Form& form = m_Forms.emplace_back(Form{raise ? RAISE : LEVEL});
        form.fHeight = script.GetNumber();
        form.Ways.emplace_back(script);
    } else if (script.Accept("steep")) {
        m_fSteep = script.GetNumber();
    } else if (script.Accept("deep")) {
        m_fDeep = script.GetNumber();
    } else if (script.Accept("cover")) {
        Cover cover{script.GetInt(), ON_WAY};
        if (script.Accept("slope"))
            cover.What = ON_SLOPE;
        else if (script.Accept("height"))
            cover.What = AT_HEIGHT;
        if (cover.What == ON_WAY) {
            cover.Ways.emplace_back(script);
        } else {
            cover.fFrom = script.GetNumber();
            cover.fTo = script.GetNumber();
        }
        m_Covers.push_back(cover);
    } else {
        return false;
    }
    return true;
}

void Land::Build()
{
    short* height = m_Heights.vecHeight.data();
    for (int z = 0; z <= m_Heights.nCellsZ; z++)
        for (int x = 0; x <= m_Heights.nCellsX; x++)
            *height++ = short(std::lround(GetShape(float(x) * mapCellSize, float(z) * mapCellSize)));
}

float Land::GetShape(float x, float z) const
{
    float height = 0;
    for (const Form& form : m_Forms) {
        switch (form.What) {
        case PROFILE:
            for (size_t i = 1; i < form.Profile.size(); i++) {
                const D3DXVECTOR2 &a = form.Profile[i - 1], &b = form.Profile[i];
                if (z >= a.x && (z < b.x || i + 1 == form.Profile.size()))
                    height += a.y + (b.y - a.y) * std::min((z - a.x) / (b.x - a.x), 1.0f);
            }
            break;
        case WAVES:
            height += form.fHeight * (2 * TilingClouds(x / m_fSize, z / m_fSize, int(m_fSize / form.fSize), 7) - 1);
            break;
        case RAISE:
            height +=
                form.fHeight * GetRoughness(x, z) *
                form.Ways[0].GetShare(x + form.Ways[0].fFade * GetStray(x, z, 21) / 2, z + form.Ways[0].fFade * GetStray(x, z, 23) / 2);
            break;
        case LEVEL:
            height += (form.fHeight - height) * form.Ways[0].GetShare(x, z);
            break;
        case BORDER: {
            const float rough = GetRoughness(x, z), stray = form.fSize * 0.6f * GetStray(x, z, 25);
            const auto getFlat = [&](float place) { return Smooth(0, form.fSize * rough, std::min(place, m_fSize - place) + stray); };
            height += form.fHeight * rough * (1 - getFlat(x) * getFlat(z));
            break;
        }
        }
    }
    return height;
}

float Land::GetSlope(float x, float z) const
{
    constexpr float step = 100;
    const float dx = GetHeight(x + step, z) - GetHeight(x - step, z), dz = GetHeight(x, z + step) - GetHeight(x, z - step);
    return std::atan(std::hypot(dx, dz) / (2 * step)) * 57.29578f;
}

float Land::GetCover(int layer, float x, float z) const
{
    float whole = 0;
    for (const Cover& cover : m_Covers) {
        if (cover.nLayer != layer)
            continue;
        // Edges are frayed.
        const float fray = TilingClouds(x / m_fSize, z / m_fSize, 60, 3 + layer) - 0.5f;
        float share = 0;
        if (cover.What == ON_WAY)
            share = std::clamp(cover.Ways[0].GetShare(x, z) * (1 + fray) + fray * 0.3f, 0.0f, 1.0f);
        else if (cover.What == ON_SLOPE)
            share = Smooth(cover.fFrom, cover.fTo, GetSlope(x, z) + fray * 14);
        else
            share = 1 - Smooth(cover.fTo, cover.fFrom, GetHeight(x, z) + fray * 60);
        whole = std::max(whole, share);
    }
    return whole;
}

bool Land::IsBlocked(float x, float z) const { return GetHeight(x, z) < m_fDeep || GetSlope(x, z) > m_fSteep; }

float Land::GetWayDistance(float x, float z) const
{
    float nearest = m_fSize;
    for (const Cover& cover : m_Covers)
        for (const Way& way : cover.Ways)
            nearest = std::min(nearest, way.GetDistance(x, z));
    return nearest;
}
