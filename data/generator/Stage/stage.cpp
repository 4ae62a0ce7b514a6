// A stage: its ground with all that stands and goes on it, as its map source describes it.
#include <algorithm>
#include <cmath>
#include <utility>

#include "TWFileManager.h"
#include "TWMapTypes.h"
#include "ddsfile.h"
#include "land.h"
#include "maker.h"
#include "model.h"
#include "navsquares.h"
#include "proptable.h"
#include "script.h"
#include "wintext.h"

namespace {

template <size_t SIZE>
void Copy(char (&pfnField)[SIZE], const std::string& text)
{
    CopyText(pfnField, SIZE, text.c_str());
}

class Stage
{
public:
    Stage(const std::filesystem::path& path, const std::filesystem::path& source);
    void Write(Output& output);

private:
    void ReadStage(Script& script);
    void ReadLight(Script& script);
    void ReadProp(Script& script);
    void ReadScatter(Script& script);
    void ReadTroop(Script& script);
    const PropKind& GetKind(Script& script) const;

    void Place(const PropKind& kind, TWMapProp prop, float up);
    void BlockCrags();
    bool IsOpenAround(float x, float z, int nCells);
    void Stamp(const PropKind& kind, const TWMapProp& prop);
    void PaintGround(Output& output);
    void PaintMinimap(Output& output) const;
    void MakeNavigation();
    bool IsSquareOpen(int x, int z) const;
    BYTE& GetCell(int x, int z) { return m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x]; }

    std::string m_Name;
    std::vector<PropKind> m_Kinds;
    Land m_Land;
    TWFileManager m_Map;
    std::vector<std::pair<std::string, TWEnvironment>> m_Lights;   // the first one is the stage's own
    std::vector<D3DXVECTOR2> m_Walls;                              // squares that troops cannot cross
    std::vector<std::vector<D3DXVECTOR2>> m_Regions;               // and those that open and close
};

Stage::Stage(const std::filesystem::path& path, const std::filesystem::path& source) : m_Kinds(GetPropKinds(source)), m_Land(0)
{
    Script script(path);
    m_Land = Land::ReadMap(script, m_Name);
    m_Map.m_Height = m_Land.GetHeights();
    const int nCells = m_Map.m_Height.nCellsX;
    m_Map.CreateVertexMaps();
    m_Map.m_nAttrWidth = m_Map.m_nAttrHeight = 2 * nCells;
    for (int z = 0; z < 2 * nCells; ++z)
        for (int x = 0; x < 2 * nCells; ++x)
            m_Map.m_vecAttrCell.push_back(m_Land.IsBlocked((float(x) + 0.5f) * ATTRIBUTE_CELL_SIZE, (float(z) + 0.5f) * ATTRIBUTE_CELL_SIZE)
                                              ? GROUND_BLOCKED
                                              : GROUND_OPEN);
    BlockCrags();
    while (!script.IsEnd())
        ReadStage(script);
}

/// Blocks what troops can't get to because it is narrow or small, such as ledges and the tops of crags: heroes would lose their way
/// there, or hide from everybody.
void Stage::BlockCrags()
{
    constexpr size_t nSmall = 500;   // cells
    const int nWidth = m_Map.m_nAttrWidth, nHeight = m_Map.m_nAttrHeight;
    const auto eachAround = [&](int nCell, auto enter) {
        for (int z = std::max(nCell / nWidth - 1, 0); z <= std::min(nCell / nWidth + 1, nHeight - 1); ++z)
            for (int x = std::max(nCell % nWidth - 1, 0); x <= std::min(nCell % nWidth + 1, nWidth - 1); ++x)
                enter(z * nWidth + x);
    };
    std::vector<BYTE> cells(m_Map.m_vecAttrCell.size(), GROUND_BLOCKED);
    std::vector<bool> wide(cells.size(), true);   // and not yet looked at
    for (int i = 0; i < int(cells.size()); ++i)
        if (m_Map.m_vecAttrCell[i] == GROUND_BLOCKED)
            eachAround(i, [&](int n) { wide[n] = false; });
    for (int i = 0; i < int(cells.size()); ++i) {
        std::vector<int> place;
        const auto enter = [&](int n) {
            if (wide[n])
                place.push_back(n);
            wide[n] = false;
        };
        enter(i);
        for (size_t n = 0; n < place.size(); ++n)
            eachAround(place[n], enter);
        if (place.size() > nSmall)
            for (const int nCell : place)
                eachAround(nCell, [&](int n) { cells[n] = GROUND_OPEN; });
    }
    m_Map.m_vecAttrCell = cells;
}

void Stage::ReadStage(Script& script)
{
    if (script.Accept("layers")) {
        for (int i = 0; i < 5; ++i)
            Copy(m_Map.m_szLayer[i], script.GetText());
    } else if (script.Accept("sky")) {
        m_Map.SetSkySkin(script.GetText().c_str());
    } else if (script.Accept("troopai")) {
        m_Map.SetTroopAIScript(script.GetText().c_str());
    } else if (script.Accept("texts")) {
        m_Map.SetTextTableName(script.GetText().c_str());
    } else if (script.Accept("billboards")) {
        m_Map.SetBillboardTexture(script.GetText().c_str());
    } else if (script.Accept("light")) {
        ReadLight(script);
    } else if (script.Accept("prop")) {
        ReadProp(script);
    } else if (script.Accept("scatter")) {
        ReadScatter(script);
    } else if (script.Accept("troop")) {
        ReadTroop(script);
    } else if (script.Accept("area")) {
        TWMapArea& area = m_Map.m_vecArea.emplace_back();
        area.nID = int(m_Map.m_vecArea.size()) - 1;
        Copy(area.szName, script.GetText());
        for (float* pValue : {&area.x0, &area.z0, &area.x1, &area.z1})
            *pValue = script.GetNumber();
    } else if (script.Accept("path")) {
        TWMapPath& path = m_Map.m_vecPath.emplace_back();
        path.nID = int(m_Map.m_vecPath.size()) - 1;
        std::fill(std::begin(path.nValue), std::end(path.nValue), -1);
        Copy(path.szName, script.GetText());
        while (script.IsNumber()) {
            const float x = script.GetNumber(), z = script.GetNumber();
            path.vecPoint.push_back({x, m_Land.GetHeight(x, z), z, 0});
        }
    } else if (script.Accept("water")) {
        std::vector<TWMapPoint>& points = m_Map.m_vecWater.emplace_back();
        const float fHeight = script.GetNumber();
        while (script.IsNumber()) {
            const float x = script.GetNumber();
            points.push_back({x, fHeight, script.GetNumber(), 0});
        }
    } else {
        script.Fail("unknown word");
    }
}

void Stage::ReadLight(Script& script)
{
    auto& [name, light] = m_Lights.emplace_back(script.GetText(), TWEnvironment());
    const auto readColor = [&](float(&color)[4]) {
        for (int i = 0; i < 3; ++i)
            color[i] = script.GetNumber();
    };
    for (;;) {
        if (script.Accept("along")) {
            const D3DXVECTOR3 way = script.GetVector();
            light.Light.LookAt(way, nullptr);
        } else if (script.Accept("ambient")) {
            readColor(light.Ambient);
        } else if (script.Accept("diffuse")) {
            readColor(light.Diffuse);
        } else if (script.Accept("fog")) {
            readColor(light.Fog);
            light.fFogStart = script.GetNumber();
            light.fFogEnd = script.GetNumber();
        } else {
            break;
        }
    }
    light.fGlow = light.fGlowIntensity = 0.35f;
    light.fHighlight = light.fHighlightIntensity = 0.15f;
    light.fSceneIntensity = 1 - light.fGlow;
    light.fFarClip = light.fFar2 = light.fFar3 = 24000;
}

const PropKind& Stage::GetKind(Script& script) const
{
    const std::string name = script.GetText();
    const auto kind = std::find_if(m_Kinds.begin(), m_Kinds.end(), [&](const PropKind& k) { return k.Name == name; });
    if (kind == m_Kinds.end())
        script.Fail("no prop " + name);
    return *kind;
}

DWORD GetTransform(float fDegrees, float fSize)
{
    const DWORD nTurn = DWORD(std::lround(fDegrees / 360 * 256)) & 0xFF, nScale = DWORD(std::lround((fSize - 0.5f) * 100));
    return nTurn << 24 | nScale << 16 | nScale << 8 | nScale;
}

template <size_t N>
void ReadInto(int (&numbers)[N], int i, Script& script)
{
    if (i >= int(N))
        script.Fail("there is room for " + std::to_string(N) + " of them");
    numbers[i] = script.GetInt();
}

/// Name, place, and what differs from the defaults: turn, size, height, name, settings.
void Stage::ReadProp(Script& script)
{
    const PropKind& kind = GetKind(script);
    TWMapProp prop;
    prop.x = script.GetNumber();
    prop.z = script.GetNumber();
    float fTurn = 0, fSize = 1, up = 0;
    for (int nSetting = 0;;) {
        if (script.Accept("turn"))
            fTurn = script.GetNumber();
        else if (script.Accept("size"))
            fSize = script.GetNumber();
        else if (script.Accept("up"))
            up = script.GetNumber();
        else if (script.Accept("height"))
            up = script.GetNumber() - m_Land.GetHeight(prop.x, prop.z);
        else if (script.Accept("name"))
            Copy(prop.szName, script.GetText());
        else if (script.Accept("setting"))
            ReadInto(prop.nParam, nSetting++, script);
        else
            break;
    }
    prop.dwTransform = GetTransform(fTurn, fSize);
    Place(kind, prop, up);
}

void Stage::Place(const PropKind& kind, TWMapProp prop, float up)
{
    prop.nID = int(m_Map.m_vecProp.size()) + 1;
    prop.nTypeID = kind.nID;
    prop.y = m_Land.GetHeight(prop.x, prop.z) + up;
    prop.nHalfX = short(prop.x / ATTRIBUTE_CELL_SIZE);
    prop.nHalfZ = short(prop.z / ATTRIBUTE_CELL_SIZE);
    Stamp(kind, prop);
    m_Map.m_vecProp.push_back(prop);
}

/// Whether all ground is open so many cells to each side.
bool Stage::IsOpenAround(float x, float z, int nCells)
{
    const int nCellX = int(x / ATTRIBUTE_CELL_SIZE), nCellZ = int(z / ATTRIBUTE_CELL_SIZE);
    for (int nRow = nCellZ - nCells; nRow <= nCellZ + nCells; ++nRow)
        for (int nColumn = nCellX - nCells; nColumn <= nCellX + nCells; ++nColumn)
            if (GetCell(nColumn, nRow) != GROUND_OPEN)
                return false;
    return true;
}

/// Marks the cells that the prop stands on. Gates and bridges lead over whatever lies below.
void Stage::Stamp(const PropKind& kind, const TWMapProp& prop)
{
    const bool bPassage = IsPassage(kind.nType);
    const auto ground = kind.Ground.GetGround(GetPropFrame(prop), m_Map.m_nAttrWidth, m_Map.m_nAttrHeight);
    if (bPassage)
        for (const auto& [nColumn, nRow, nGround] : ground)
            GetCell(nColumn, nRow) = GROUND_OPEN;
    constexpr int nCells = int(NAV_SQUARE / ATTRIBUTE_CELL_SIZE);
    std::vector<D3DXVECTOR2> squares;
    for (const auto& [nColumn, nRow, nGround] : ground) {
        GetCell(nColumn, nRow) = GetStronger(GetCell(nColumn, nRow), nGround);
        const D3DXVECTOR2 square(float(nColumn / nCells), float(nRow / nCells));
        const bool bCounts = !bPassage || nGround == GROUND_PASSAGE;   // no way leads over a bridge's railing
        if (bCounts && std::find(squares.begin(), squares.end(), square) == squares.end())
            squares.push_back(square);
    }
    if (bPassage)
        m_Regions.push_back(squares);
    else if (kind.bWall)
        m_Walls.insert(m_Walls.end(), squares.begin(), squares.end());
}

/// Many of a kind on open ground: their number, how far apart, between which heights, and how far from the ways.
void Stage::ReadScatter(Script& script)
{
    const bool bBillboard = script.Accept("billboard");
    const PropKind* pKind = bBillboard ? nullptr : &GetKind(script);
    const int nCount = script.GetInt();
    const float fApart = script.GetNumber(), fLow = script.GetNumber(), fHigh = script.GetNumber(), fAway = script.GetNumber();
    const int nSeed = pKind ? pKind->nID : 0;
    const int nRoom = pKind && pKind->Ground.nHeight > 1 ? 3 : 0;   // cells: men pass between a rock and a slope
    std::vector<D3DXVECTOR2> placed;
    for (int nAttempt = 0; int(placed.size()) < nCount; ++nAttempt) {
        if (nAttempt > 100 * nCount)
            script.Fail("there is no room for so many");
        const float fBorder = 600, fRoom = m_Land.GetSize() - 2 * fBorder;
        const float x = fBorder + fRoom * Random(nAttempt, 0, nSeed), z = fBorder + fRoom * Random(nAttempt, 1, nSeed);
        const float fHeight = m_Land.GetHeight(x, z);
        const auto isNear = [&](float px, float pz, float fDistance) { return std::hypot(px - x, pz - z) < fDistance; };
        // Never on ways, and seldom beside them.
        const float fWay = m_Land.GetCover(Land::WAYS, x, z);
        const auto stands = [=](const TWMapTroop& troop) {
            constexpr float fRoom = 200;
            return x > troop.x0 - fRoom && x < troop.x1 + fRoom && z > troop.z0 - fRoom && z < troop.z1 + fRoom;
        };
        if (fHeight < fLow || fHeight > fHigh || !IsOpenAround(x, z, nRoom) || fWay > 0.05f ||
            m_Land.GetWayDistance(x, z) < fAway * Random(nAttempt, 2, nSeed) ||
            std::any_of(m_Map.m_vecTroop.begin(), m_Map.m_vecTroop.end(), stands) ||
            std::any_of(placed.begin(), placed.end(), [&](const D3DXVECTOR2& p) { return isNear(p.x, p.y, fApart); }) ||
            std::any_of(m_Map.m_vecProp.begin(), m_Map.m_vecProp.end(), [&](const TWMapProp& p) { return isNear(p.x, p.z, 150); }))
            continue;
        placed.emplace_back(x, z);
        TWMapProp prop;
        // In the middle of a cell, as the map tool does: so it covers no other's ground.
        prop.x = (std::floor(x / ATTRIBUTE_CELL_SIZE) + 0.5f) * ATTRIBUTE_CELL_SIZE;
        prop.z = (std::floor(z / ATTRIBUTE_CELL_SIZE) + 0.5f) * ATTRIBUTE_CELL_SIZE;
        prop.dwTransform = GetTransform(360 * Random(nAttempt, 3, nSeed), 0.8f + 0.45f * Random(nAttempt, 4, nSeed));
        if (pKind) {
            Place(*pKind, prop, -4);
        } else {
            prop.nID = int(m_Map.m_vecBillboard.size());
            prop.nTypeID = m_Map.m_nBillboardBase + nAttempt % 4;
            prop.y = fHeight;
            m_Map.m_vecBillboard.push_back(prop);
        }
    }
}

void Stage::ReadTroop(Script& script)
{
    TWMapTroop& troop = m_Map.m_vecTroop.emplace_back();
    troop.nID = int(m_Map.m_vecTroop.size()) - 1;
    troop.nSpeed = 5;
    troop.nSpacing = 2;
    Copy(troop.szName, script.GetText());
    troop.nType = script.GetInt();
    float x = 0, z = 0;
    for (;;) {
        if (script.Accept("units")) {
            for (int i = 0; script.IsNumber(); ++i)
                ReadInto(troop.nUnit, i, script);
        } else if (script.Accept("horses")) {
            troop.nHorse[0] = script.GetInt();
        } else if (script.Accept("leader")) {
            troop.nLeader = script.GetInt();
        } else if (script.Accept("grid")) {
            troop.nColumns = script.GetInt();
            troop.nRows = script.GetInt();
        } else if (script.Accept("apart")) {
            troop.nSpacing = script.GetInt() / 100;
        } else if (script.Accept("side")) {
            troop.nTeam = troop.nSide = script.GetInt();
        } else if (script.Accept("at")) {
            x = script.GetNumber();
            z = script.GetNumber();
        } else if (script.Accept("facing")) {
            troop.nDirection = script.GetInt();
        } else if (script.Accept("ai")) {
            troop.nTroopAI = script.GetInt();
        } else if (script.Accept("health")) {
            troop.nTotalHP = script.GetInt();
        } else if (script.Accept("speed")) {
            troop.nSpeed = script.GetInt();
        } else if (script.Accept("waits")) {
            troop.bEnable = 0;
        } else {
            break;
        }
    }
    const float fSpacing = 100 * float(troop.nSpacing), fHalfX = fSpacing * float(std::max(troop.nColumns, 2)) / 2,
                fHalfZ = fSpacing * float(std::max(troop.nRows, 2)) / 2;
    troop.x0 = x - fHalfX;
    troop.x1 = x + fHalfX;
    troop.z0 = z - fHalfZ;
    troop.z1 = z + fHalfZ;
}

/// Open enough to walk through, and not walled off.
bool Stage::IsSquareOpen(int x, int z) const
{
    if (std::find(m_Walls.begin(), m_Walls.end(), D3DXVECTOR2(float(x), float(z))) != m_Walls.end())
        return false;
    const int nCells = int(NAV_SQUARE / ATTRIBUTE_CELL_SIZE);
    int nBlocked = 0;
    for (int nRow = 0; nRow < nCells; ++nRow)
        for (int nColumn = 0; nColumn < nCells; ++nColumn)
            nBlocked += m_Map.m_vecAttrCell[size_t(z * nCells + nRow) * m_Map.m_nAttrWidth + x * nCells + nColumn] == GROUND_BLOCKED;
    return nBlocked < nCells * nCells / 5;
}

/// Troops walk as far as the first of them can go.
void Stage::MakeNavigation()
{
    const int nSide = int(m_Land.GetSize() / NAV_SQUARE);
    NavSquares squares(nSide);
    for (int z = 0; z < nSide; ++z)
        for (int x = 0; x < nSide; ++x)
            squares.Set(x, z, IsSquareOpen(x, z) ? NavSquares::OPEN_GROUND : NavSquares::CLOSED);

    m_Map.AllocAreaLists(int(m_Regions.size()));
    for (size_t i = 0; i < m_Regions.size(); ++i) {
        std::vector<int> passage;
        for (const D3DXVECTOR2& square : m_Regions[i]) {
            squares.Set(int(square.x), int(square.y), NavSquares::PASSAGE);
            squares.AddTriangles(passage, squares.Find(square.x, square.y));
        }
        m_Map.SetAreaList(int(i), passage.data(), int(passage.size()));
    }

    const std::vector<float> corners = squares.GetCorners();
    const int nCornerCount = int(corners.size() / 3);
    const TWMapTroop& troop = m_Map.m_vecTroop.at(0);
    const std::vector<int> ground =
        squares.TakeGround(squares.Find((troop.x0 + troop.x1) / 2 / NAV_SQUARE, (troop.z0 + troop.z1) / 2 / NAV_SQUARE));
    m_Map.SetPathFindData(nCornerCount, int(ground.size()), corners.data(), ground.data());

    const std::vector<std::vector<int>> obstacles = squares.TakeObstacles();
    m_Map.SetCollisionData(nCornerCount, corners.data());
    m_Map.AllocCollisionLists(int(obstacles.size()));
    for (size_t i = 0; i < obstacles.size(); ++i)
        m_Map.SetCollisionList(int(i), obstacles[i].data(), int(obstacles[i].size()));
}

/// The texture that mixes the layers, and the shade of hollows at the corners.
void Stage::PaintGround(Output& output)
{
    const float fSize = m_Land.GetSize();
    Paint picture(512, 512);
    picture.Each({}, [&](Color& pixel, float u, float v) {
        const float x = u * fSize, z = (1 - v) * fSize;
        const float fNearWay =
            std::clamp((500 - m_Land.GetWayDistance(x, z)) / 200, 0.0f, 1.0f);   // farther off, dust costs more than it shows
        pixel = {m_Land.GetCover(1, x, z), m_Land.GetCover(2, x, z), m_Land.GetCover(3, x, z),
                 m_Land.GetCover(Land::WAYS, x, z) * fNearWay};
    });
    const std::string blend = m_Name + ".dds";
    output.Put("data/map/" + blend, MakeDds(picture, Format::Argb));
    Copy(m_Map.m_szLayer[5], blend);
    std::vector<DWORD> texels;
    const auto toByte = [](float fValue) { return DWORD(std::lround(std::clamp(fValue, 0.0f, 1.0f) * 255)); };
    for (int y = 0; y < picture.GetHeight(); ++y)
        for (int x = 0; x < picture.GetWidth(); ++x) {
            const Color& pixel = picture.At(x, y);
            texels.push_back(toByte(pixel.a) << 24 | toByte(pixel.r) << 16 | toByte(pixel.g) << 8 | toByte(pixel.b));
        }
    m_Map.SetBlendMap(picture.GetWidth(), picture.GetHeight(), texels.data());

    DWORD* pColor = m_Map.m_vecColor.data();
    for (int z = 0; z <= m_Map.m_Height.nCellsZ; ++z)
        for (int x = 0; x <= m_Map.m_Height.nCellsX; ++x) {
            const float px = float(x) * MAP_CELL_SIZE, pz = float(z) * MAP_CELL_SIZE, fAway = 600;
            const float fAround = (m_Land.GetHeight(px - fAway, pz) + m_Land.GetHeight(px + fAway, pz) + m_Land.GetHeight(px, pz - fAway) +
                                   m_Land.GetHeight(px, pz + fAway)) /
                                  4;
            // Meadows are greener here and drier there.
            const float fDry = TilingClouds(px / fSize, pz / fSize, 12, 17),
                        fLight = 0.84f + 0.16f * TilingClouds(px / fSize, pz / fSize, 20, 18);
            const float fWet = std::clamp((-30 - m_Land.GetHeight(px, pz)) / 50, 0.0f, 1.0f) * 0.22f;   // the banks and the river's bed
            const float fShade = (1 - fWet) * std::clamp(fLight + (m_Land.GetHeight(px, pz) - fAround) * 0.0009f, 0.62f, 1.0f);
            *pColor++ = 0xFF000000 | toByte(fShade * (0.94f + 0.06f * fDry)) << 16 | toByte(fShade * 0.98f) << 8 |
                        toByte(fShade * (0.94f - 0.14f * fDry));
        }
}

/// From above: the ground's layers in plain colours with light from the upper left, and the works upon it.
void Stage::PaintMinimap(Output& output) const
{
    const float fSize = m_Land.GetSize();
    Paint picture(256, 256);
    picture.Each({}, [&](Color& pixel, float u, float v) {
        const float x = u * fSize, z = (1 - v) * fSize, fHeight = m_Land.GetHeight(x, z);
        pixel = Mix(FromHex(0x77804F), FromHex(0x9A8A5A), TilingClouds(u, v, 12, 4));
        const DWORD covers[] = {0x8A7650, 0x847C70, 0xC2AE7E, 0xD9C28F};
        for (int nLayer = 1; nLayer <= 4; ++nLayer)
            pixel = Mix(pixel, FromHex(covers[nLayer - 1]), m_Land.GetCover(nLayer, x, z));
        pixel = pixel * std::clamp(1 + (fHeight - m_Land.GetHeight(x - 150, z + 150)) * 0.002f, 0.5f, 1.4f);
        for (const auto& water : m_Map.m_vecWater)
            if (fHeight < water[0].y)
                pixel = Mix(FromHex(0x8FA7A6), FromHex(0x3D6079), std::min((water[0].y - fHeight) / 60, 1.0f));
    });
    for (const TWMapProp& prop : m_Map.m_vecProp) {
        const PropKind& kind = m_Kinds[prop.nTypeID - 1];
        const bool bTree = kind.bFades, bWorks = kind.bWall || kind.bSolid || kind.nType != PROP_TYPE_NORMAL || kind.Name == "Tent";
        if (!bTree && !bWorks)
            continue;
        const bool bAcross = (prop.dwTransform >> 24) % 128 == 64;
        const float fPixels = 100 / fSize, fWidth = float(std::max(kind.Ground.nWidth, 2)) * fPixels / 2,
                    fDepth = float(std::max(kind.Ground.nHeight, 2)) * fPixels / 2;
        const float x = prop.x / fSize, y = 1 - prop.z / fSize, dx = bAcross ? fDepth : fWidth, dy = bAcross ? fWidth : fDepth;
        if (bTree)
            picture.Ellipse(x, y, 0.008f, 0.008f, FromHex(kind.Name == "OakA" ? 0xB06A26 : 0x7A7A30), 0.4f);
        else
            picture.Fill({x - dx, y - dy, x + dx, y + dy}, FromHex(kind.Name == "Tent" ? 0xE8DAB8 : 0x4A3626));
    }
    output.Put("data/Interface/TestMinimap.dds", MakeDds(picture, Format::Argb, false));
}

void Stage::Write(Output& output)
{
    PaintGround(output);
    PaintMinimap(output);
    MakeNavigation();
    m_Map.m_GetPropBox = [this](const TWMapProp& prop, float* pMin, float* pMax) {
        const ModelBox& box = GetModelBox(m_Kinds[prop.nTypeID - 1].Name);
        const float fReach = std::max({-box.vMin.x, box.vMax.x, -box.vMin.z, box.vMax.z});   // however it is turned
        const D3DXVECTOR3 low = {prop.x - fReach, prop.y + box.vMin.y, prop.z - fReach},
                          high = {prop.x + fReach, prop.y + box.vMax.y, prop.z + fReach};
        std::copy_n(&low.x, 3, pMin);
        std::copy_n(&high.x, 3, pMax);
    };
    if (!m_Lights.empty()) {
        m_Map.m_Env = m_Lights[0].second;
        m_Map.m_Light = m_Map.m_Env.Light;
    }
    output.Put("data/map/" + m_Name + ".twmap", [this](CTwDataStream* pStream) { return m_Map.WriteMap(*pStream); });

    std::string list = std::to_string(m_Lights.size());
    for (size_t i = 0; i < m_Lights.size(); ++i) {
        const auto& [name, light] = m_Lights[i];
        list += " " + std::to_string(i + 1) + " " + name + ".light";
        output.Put("data/set/" + name + ".light", [&](CTwDataStream* pStream) { return light.WriteSet(*pStream, nullptr); });
    }
    output.PutText("data/set/LightSet.txt", list + "\r\n");
}

void MakeStages(const std::filesystem::path& source, Output& output)
{
    for (const auto& path : ListSources(source, ".map"))
        Stage(path, source).Write(output);
}

const Maker STAGES("stages", MakeStages);

}
