#pragma once
#include <string>
#include <vector>

#include "TWMapRecords.h"
#include "d3dx9math.h"

class Script;

/// A line on the ground with a width, beyond which its influence fades.
struct Way
{
    float fWidth = 0, fFade = 0;
    std::vector<D3DXVECTOR2> Points;

    /// Reads width, fade and the points.
    explicit Way(Script& script);
    float GetDistance(float x, float z) const;
    /// 1 within the width, 0 beyond the fade.
    float GetShare(float x, float z) const;
};

/// The shape of the ground and what covers it, as a map's source describes it.
class Land
{
public:
    static constexpr int WAYS = 4;   // the layer of trodden ways

    explicit Land(int nCells);
    /// The ground of a map, with the map's name; the script then stands behind it.
    static Land ReadMap(Script& script, std::string& name);

    /// Reads one description; false when the next word is none of the land's.
    bool Read(Script& script);
    /// Makes the ground once all is read.
    void Build();

    float GetSize() const { return m_fSize; }
    const TWHeightMap& GetHeights() const { return m_Heights; }
    float GetHeight(float x, float z) const { return TerrainHeightAt(x, z, m_Heights); }
    float GetSlope(float x, float z) const;   // degrees
    /// How much layer 1 to 4 covers those below it.
    float GetCover(int nLayer, float x, float z) const;
    float GetWayDistance(float x, float z) const;
    bool IsBlocked(float x, float z) const;   // too steep or too deep

private:
    enum Kind
    {
        PROFILE,   // heights from the near edge to the far one
        WAVES,
        RAISE,    // by a height
        LEVEL,    // to a height
        BORDER,   // hills along all edges
    };
    struct Form
    {
        Kind What;
        float fHeight = 0, fSize = 0;
        std::vector<Way> Ways{};
        std::vector<D3DXVECTOR2> Profile{};   // z, height
    };
    enum CoverKind
    {
        ON_SLOPE,
        AT_HEIGHT,
        ON_WAY
    };
    struct Cover
    {
        int nLayer;
        CoverKind What;
        float fFrom = 0, fTo = 0;   // where it begins and where it is whole
        std::vector<Way> Ways{};
    };

    float GetShape(float x, float z) const;

    float m_fSize;
    TWHeightMap m_Heights;
    float m_fSteep = 90, m_fDeep = -1e6f;
    std::vector<Form> m_Forms;
    std::vector<Cover> m_Covers;
};
