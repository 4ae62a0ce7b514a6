#include "land.h"

#include <algorithm>
#include <cmath>

#include "paint.h"
#include "script.h"

namespace {

/// Hills are not equally high and wide everywhere.
float GetRoughness(float x, float z) { return 0.7f + 0.6f * TilingNoise(x / 900, z / 900, 64, 9); }

/// Nor do they follow straight lines: how far they stray, from -1 to 1.
float GetStray(float x, float z, int nSeed)
{
    return (2 * TilingNoise(x / 3400, z / 3400, 64, nSeed) - 1) * 0.75f + (2 * TilingNoise(x / 1100, z / 1100, 64, nSeed + 1) - 1) * 0.25f;
}

float Smooth(float fFrom, float to, float fValue)
{
    const float t = std::clamp((fValue - fFrom) / (to - fFrom), 0.0f, 1.0f);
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
    float fNearest = std::hypot(x - Points[0].x, z - Points[0].y);
    for (size_t i = 1; i < Points.size(); ++i) {
        const D3DXVECTOR2 &from = Points[i - 1], way = Points[i] - from;
        const float fAlong = ((x - from.x) * way.x + (z - from.y) * way.y) / (way.x * way.x + way.y * way.y),
                    t = std::clamp(fAlong, 0.0f, 1.0f);
        fNearest = std::min(fNearest, std::hypot(x - from.x - way.x * t, z - from.y - way.y * t));
    }
    return fNearest;
}

float Way::GetShare(float x, float z) const { return 1 - Smooth(fWidth / 2, fWidth / 2 + fFade, GetDistance(x, z)); }

Land::Land(int nCells)
    : m_fSize(float(nCells) * MAP_CELL_SIZE), m_Heights{nCells, nCells, std::vector<short>(size_t(nCells + 1) * (nCells + 1))}
{}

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
    } else if (const bool bWaves = script.Accept("waves"); bWaves || script.Accept("border")) {
        Form& form = m_Forms.emplace_back(Form{bWaves ? WAVES : BORDER});
        form.fHeight = script.GetNumber();
        form.fSize = script.GetNumber();
    } else if (const bool bRaise = script.Accept("raise"); bRaise || script.Accept("level")) {
        Form& form = m_Forms.emplace_back(Form{bRaise ? RAISE : LEVEL});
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
    short* pHeight = m_Heights.vecHeight.data();
    for (int z = 0; z <= m_Heights.nCellsZ; ++z)
        for (int x = 0; x <= m_Heights.nCellsX; ++x)
            *pHeight++ = short(std::lround(GetShape(float(x) * MAP_CELL_SIZE, float(z) * MAP_CELL_SIZE)));
}

float Land::GetShape(float x, float z) const
{
    float fHeight = 0;
    for (const Form& form : m_Forms) {
        switch (form.What) {
        case PROFILE:
            for (size_t i = 1; i < form.Profile.size(); ++i) {
                const D3DXVECTOR2 &a = form.Profile[i - 1], &b = form.Profile[i];
                if (z >= a.x && (z < b.x || i + 1 == form.Profile.size()))
                    fHeight += a.y + (b.y - a.y) * std::min((z - a.x) / (b.x - a.x), 1.0f);
            }
            break;
        case WAVES:
            fHeight += form.fHeight * (2 * TilingClouds(x / m_fSize, z / m_fSize, int(m_fSize / form.fSize), 7) - 1);
            break;
        case RAISE:
            fHeight +=
                form.fHeight * GetRoughness(x, z) *
                form.Ways[0].GetShare(x + form.Ways[0].fFade * GetStray(x, z, 21) / 2, z + form.Ways[0].fFade * GetStray(x, z, 23) / 2);
            break;
        case LEVEL:
            fHeight += (form.fHeight - fHeight) * form.Ways[0].GetShare(x, z);
            break;
        case BORDER: {
            const float fRough = GetRoughness(x, z), fStray = form.fSize * 0.6f * GetStray(x, z, 25);
            const auto getFlat = [&](float fPlace) { return Smooth(0, form.fSize * fRough, std::min(fPlace, m_fSize - fPlace) + fStray); };
            fHeight += form.fHeight * fRough * (1 - getFlat(x) * getFlat(z));
            break;
        }
        }
    }
    return fHeight;
}

float Land::GetSlope(float x, float z) const
{
    constexpr float fStep = 100;
    const float dx = GetHeight(x + fStep, z) - GetHeight(x - fStep, z), dz = GetHeight(x, z + fStep) - GetHeight(x, z - fStep);
    return std::atan(std::hypot(dx, dz) / (2 * fStep)) * 57.29578f;
}

float Land::GetCover(int nLayer, float x, float z) const
{
    float fWhole = 0;
    for (const Cover& cover : m_Covers) {
        if (cover.nLayer != nLayer)
            continue;
        // Edges are frayed.
        const float fFray = TilingClouds(x / m_fSize, z / m_fSize, 60, 3 + nLayer) - 0.5f;
        float fShare = 0;
        if (cover.What == ON_WAY)
            fShare = std::clamp(cover.Ways[0].GetShare(x, z) * (1 + fFray) + fFray * 0.3f, 0.0f, 1.0f);
        else if (cover.What == ON_SLOPE)
            fShare = Smooth(cover.fFrom, cover.fTo, GetSlope(x, z) + fFray * 14);
        else
            fShare = 1 - Smooth(cover.fTo, cover.fFrom, GetHeight(x, z) + fFray * 60);
        fWhole = std::max(fWhole, fShare);
    }
    return fWhole;
}

bool Land::IsBlocked(float x, float z) const { return GetHeight(x, z) < m_fDeep || GetSlope(x, z) > m_fSteep; }

float Land::GetWayDistance(float x, float z) const
{
    float fNearest = m_fSize;
    for (const Cover& cover : m_Covers)
        for (const Way& way : cover.Ways)
            fNearest = std::min(fNearest, way.GetDistance(x, z));
    return fNearest;
}
