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
void Copy(char (&field)[SIZE], const std::string& text)
{
    CopyText(field, SIZE, text.c_str());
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
    void BlockUnder(float x, float z, float cosine, float sine);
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
    const int cells = m_Map.m_Height.nCellsX;
    m_Map.CreateVertexMaps();
    m_Map.m_nAttrWidth = m_Map.m_nAttrHeight = 2 * cells;
    for (int z = 0; z < 2 * cells; z++)
        for (int x = 0; x < 2 * cells; x++)
            m_Map.m_vecAttrCell.push_back(m_Land.IsBlocked((float(x) + 0.5f) * attributeCellSize, (float(z) + 0.5f) * attributeCellSize)
                                              ? GROUND_BLOCKED
                                              : GROUND_OPEN);
    while (!script.IsEnd())
        ReadStage(script);
}

void Stage::ReadStage(Script& script)
{
    if (script.Accept("layers")) {
        for (int i = 0; i < 5; i++)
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
        for (float* value : {&area.x0, &area.z0, &area.x1, &area.z1})
            *value = script.GetNumber();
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
        const float height = script.GetNumber();
        while (script.IsNumber()) {
            const float x = script.GetNumber();
            points.push_back({x, height, script.GetNumber(), 0});
        }
    } else {
        script.Fail("unknown word");
    }
}

void Stage::ReadLight(Script& script)
{
    auto& [name, light] = m_Lights.emplace_back(script.GetText(), TWEnvironment());
    const auto readColor = [&](float(&color)[4]) {
        for (int i = 0; i < 3; i++)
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

DWORD GetTransform(float degrees, float size)
{
    const DWORD turn = DWORD(std::lround(degrees / 360 * 256)) & 0xFF, scale = DWORD(std::lround((size - 0.5f) * 100));
    return turn << 24 | scale << 16 | scale << 8 | scale;
}

/// Name, place, and what differs from the defaults: turn, size, height, name, settings.
void Stage::ReadProp(Script& script)
{
    const PropKind& kind = GetKind(script);
    TWMapProp prop;
    prop.x = script.GetNumber();
    prop.z = script.GetNumber();
    float turn = 0, size = 1, up = 0;
    for (int setting = 0;;) {
        if (script.Accept("turn"))
            turn = script.GetNumber();
        else if (script.Accept("size"))
            size = script.GetNumber();
        else if (script.Accept("up"))
            up = script.GetNumber();
        else if (script.Accept("height"))
            up = script.GetNumber() - m_Land.GetHeight(prop.x, prop.z);
        else if (script.Accept("name"))
            Copy(prop.szName, script.GetText());
        else if (script.Accept("setting"))
            prop.nParam[setting++] = script.GetInt();
        else
            break;
    }
    prop.dwTransform = GetTransform(turn, size);
    Place(kind, prop, up);
}

void Stage::Place(const PropKind& kind, TWMapProp prop, float up)
{
    prop.nID = int(m_Map.m_vecProp.size()) + 1;
    prop.nTypeID = kind.nID;
    prop.y = m_Land.GetHeight(prop.x, prop.z) + up;
    prop.nHalfX = short(prop.x / attributeCellSize);
    prop.nHalfZ = short(prop.z / attributeCellSize);
    Stamp(kind, prop);
    m_Map.m_vecProp.push_back(prop);
}

/// Blocks the cells whose middles lie under a turned square, or so close to it that a man there would stand in it.
void Stage::BlockUnder(float x, float z, float cosine, float sine)
{
    constexpr float reach = attributeCellSize / 2 + 20;
    const int cellX = int(x / attributeCellSize), cellZ = int(z / attributeCellSize);
    for (int row = std::max(cellZ - 1, 0); row <= std::min(cellZ + 1, m_Map.m_nAttrHeight - 1); row++)
        for (int column = std::max(cellX - 1, 0); column <= std::min(cellX + 1, m_Map.m_nAttrWidth - 1); column++) {
            const float dx = (float(column) + 0.5f) * attributeCellSize - x, dz = (float(row) + 0.5f) * attributeCellSize - z;
            if (std::fabs(dx * cosine + dz * sine) < reach && std::fabs(dz * cosine - dx * sine) < reach)
                GetCell(column, row) = std::max(GetCell(column, row), BYTE(GROUND_BLOCKED));
        }
}

/// Marks the cells that the prop stands on.
void Stage::Stamp(const PropKind& kind, const TWMapProp& prop)
{
    const float angle = float(prop.dwTransform >> 24) / 256 * 6.2831853f, cosine = std::cos(angle), sine = std::sin(angle);
    const bool passage = kind.nType == PROP_TYPE_BRIDGE || kind.nType == PROP_TYPE_GATE;
    const int width = kind.GetWidth(), height = int(kind.Cells.size());
    std::vector<D3DXVECTOR2> squares;
    for (int row = 0; row < height; row++)
        for (int column = 0; column < width; column++) {
            const BYTE value = BYTE(kind.Cells[row][column] - '0');
            const float dx = (float(column) - float(width - 1) / 2) * attributeCellSize,
                        dz = (float(height - 1) / 2 - float(row)) * attributeCellSize;
            const float x = prop.x + dx * cosine - dz * sine, z = prop.z + dx * sine + dz * cosine;
            const int cellX = int(x / attributeCellSize), cellZ = int(z / attributeCellSize);
            if (value == 0 || cellX < 0 || cellZ < 0 || cellX >= m_Map.m_nAttrWidth || cellZ >= m_Map.m_nAttrHeight)
                continue;
            if (passage)
                GetCell(cellX, cellZ) = value == 1 ? GROUND_BLOCKED : GROUND_PASSAGE;   // whatever lies below
            else if (value == 1)
                GetCell(cellX, cellZ) = std::max(GetCell(cellX, cellZ), BYTE(GROUND_ROUGH));
            else
                BlockUnder(x, z, cosine, sine);
            const D3DXVECTOR2 square(std::floor(x / NAV_SQUARE), std::floor(z / NAV_SQUARE));
            const bool counts = !passage || value != 1;   // no way leads over a bridge's railing
            if (counts && std::find(squares.begin(), squares.end(), square) == squares.end())
                squares.push_back(square);
        }
    if (passage)
        m_Regions.push_back(squares);
    else if (kind.bWall)
        m_Walls.insert(m_Walls.end(), squares.begin(), squares.end());
}

/// Many of a kind on open ground: their number, how far apart, between which heights, and how far from the ways.
void Stage::ReadScatter(Script& script)
{
    const bool billboard = script.Accept("billboard");
    const PropKind* kind = billboard ? nullptr : &GetKind(script);
    const int count = script.GetInt();
    const float apart = script.GetNumber(), low = script.GetNumber(), high = script.GetNumber(), away = script.GetNumber();
    const int seed = kind ? kind->nID : 0;
    std::vector<D3DXVECTOR2> placed;
    for (int attempt = 0; int(placed.size()) < count; attempt++) {
        if (attempt > 100 * count)
            script.Fail("there is no room for so many");
        const float border = 600, room = m_Land.GetSize() - 2 * border;
        const float x = border + room * Random(attempt, 0, seed), z = border + room * Random(attempt, 1, seed);
        const float height = m_Land.GetHeight(x, z);
        const auto isNear = [&](float px, float pz, float distance) { return std::hypot(px - x, pz - z) < distance; };
        // Never on ways, and seldom beside them.
        const float way = m_Land.GetCover(Land::WAYS, x, z);
        const auto stands = [=](const TWMapTroop& troop) {
            constexpr float room = 200;
            return x > troop.x0 - room && x < troop.x1 + room && z > troop.z0 - room && z < troop.z1 + room;
        };
        if (height < low || height > high || GetCell(int(x / attributeCellSize), int(z / attributeCellSize)) != GROUND_OPEN ||
            way > 0.05f || m_Land.GetWayDistance(x, z) < away * Random(attempt, 2, seed) ||
            std::any_of(m_Map.m_vecTroop.begin(), m_Map.m_vecTroop.end(), stands) ||
            std::any_of(placed.begin(), placed.end(), [&](const D3DXVECTOR2& p) { return isNear(p.x, p.y, apart); }) ||
            std::any_of(m_Map.m_vecProp.begin(), m_Map.m_vecProp.end(), [&](const TWMapProp& p) { return isNear(p.x, p.z, 150); }))
            continue;
        placed.emplace_back(x, z);
        TWMapProp prop;
        prop.x = std::round(x);
        prop.z = std::round(z);
        prop.dwTransform = GetTransform(360 * Random(attempt, 3, seed), 0.8f + 0.45f * Random(attempt, 4, seed));
        if (kind) {
            Place(*kind, prop, -4);
        } else {
            prop.nID = int(m_Map.m_vecBillboard.size());
            prop.nTypeID = m_Map.m_nBillboardBase + attempt % 4;
            prop.y = height;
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
            for (int i = 0; script.IsNumber(); i++)
                troop.nUnit[i] = script.GetInt();
        } else if (script.Accept("horses")) {
            troop.nHorse[0] = script.GetInt();
        } else if (script.Accept("leader")) {
            troop.nLeader = script.GetInt();
        } else if (script.Accept("grid")) {
            troop.nColumns = script.GetInt();
            troop.nRows = script.GetInt();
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
    const float spacing = 100 * float(troop.nSpacing), halfX = spacing * float(std::max(troop.nColumns, 2)) / 2,
                halfZ = spacing * float(std::max(troop.nRows, 2)) / 2;
    troop.x0 = x - halfX;
    troop.x1 = x + halfX;
    troop.z0 = z - halfZ;
    troop.z1 = z + halfZ;
}

/// Open enough to walk through, and not walled off.
bool Stage::IsSquareOpen(int x, int z) const
{
    if (std::find(m_Walls.begin(), m_Walls.end(), D3DXVECTOR2(float(x), float(z))) != m_Walls.end())
        return false;
    const int cells = int(NAV_SQUARE / attributeCellSize);
    int blocked = 0;
    for (int row = 0; row < cells; row++)
        for (int column = 0; column < cells; column++)
            blocked += m_Map.m_vecAttrCell[size_t(z * cells + row) * m_Map.m_nAttrWidth + x * cells + column] == GROUND_BLOCKED;
    return blocked < cells * cells / 5;
}

/// Troops walk as far as the first of them can go.
void Stage::MakeNavigation()
{
    const int side = int(m_Land.GetSize() / NAV_SQUARE);
    NavSquares squares(side);
    for (int z = 0; z < side; z++)
        for (int x = 0; x < side; x++)
            squares.Set(x, z, IsSquareOpen(x, z) ? NavSquares::OPEN_GROUND : NavSquares::CLOSED);

    m_Map.AllocAreaLists(int(m_Regions.size()));
    for (size_t i = 0; i < m_Regions.size(); i++) {
        std::vector<int> passage;
        for (const D3DXVECTOR2& square : m_Regions[i]) {
            squares.Set(int(square.x), int(square.y), NavSquares::PASSAGE);
            squares.AddTriangles(passage, squares.Find(square.x, square.y));
        }
        m_Map.SetAreaList(int(i), passage.data(), int(passage.size()));
    }

    const std::vector<float> corners = squares.GetCorners();
    const int cornerCount = int(corners.size() / 3);
    const TWMapTroop& troop = m_Map.m_vecTroop.at(0);
    const std::vector<int> ground =
        squares.TakeGround(squares.Find((troop.x0 + troop.x1) / 2 / NAV_SQUARE, (troop.z0 + troop.z1) / 2 / NAV_SQUARE));
    m_Map.SetPathFindData(cornerCount, int(ground.size()), corners.data(), ground.data());

    const std::vector<std::vector<int>> obstacles = squares.TakeObstacles();
    m_Map.SetCollisionData(cornerCount, corners.data());
    m_Map.AllocCollisionLists(int(obstacles.size()));
    for (size_t i = 0; i < obstacles.size(); i++)
        m_Map.SetCollisionList(int(i), obstacles[i].data(), int(obstacles[i].size()));
}

/// The texture that mixes the layers, and the shade of hollows at the corners.
void Stage::PaintGround(Output& output)
{
    const float size = m_Land.GetSize();
    Paint picture(512, 512);
    picture.Each({}, [&](Color& pixel, float u, float v) {
        const float x = u * size, z = (1 - v) * size;
        const float nearWay =
            std::clamp((500 - m_Land.GetWayDistance(x, z)) / 200, 0.0f, 1.0f);   // farther off, dust costs more than it shows
        pixel = {m_Land.GetCover(1, x, z), m_Land.GetCover(2, x, z), m_Land.GetCover(3, x, z), m_Land.GetCover(Land::WAYS, x, z) * nearWay};
    });
    const std::string blend = m_Name + ".dds";
    output.Put("data/map/" + blend, MakeDds(picture, Format::Argb));
    Copy(m_Map.m_szLayer[5], blend);
    std::vector<DWORD> texels;
    const auto toByte = [](float value) { return DWORD(std::lround(std::clamp(value, 0.0f, 1.0f) * 255)); };
    for (int y = 0; y < picture.GetHeight(); y++)
        for (int x = 0; x < picture.GetWidth(); x++) {
            const Color& pixel = picture.At(x, y);
            texels.push_back(toByte(pixel.a) << 24 | toByte(pixel.r) << 16 | toByte(pixel.g) << 8 | toByte(pixel.b));
        }
    m_Map.SetBlendMap(picture.GetWidth(), picture.GetHeight(), texels.data());

    DWORD* color = m_Map.m_vecColor.data();
    for (int z = 0; z <= m_Map.m_Height.nCellsZ; z++)
        for (int x = 0; x <= m_Map.m_Height.nCellsX; x++) {
            const float px = float(x) * mapCellSize, pz = float(z) * mapCellSize, away = 600;
            const float around = (m_Land.GetHeight(px - away, pz) + m_Land.GetHeight(px + away, pz) + m_Land.GetHeight(px, pz - away) +
                                  m_Land.GetHeight(px, pz + away)) /
                                 4;
            // Meadows are greener here and drier there.
            const float dry = TilingClouds(px / size, pz / size, 12, 17),
                        light = 0.84f + 0.16f * TilingClouds(px / size, pz / size, 20, 18);
            const float wet = std::clamp((-30 - m_Land.GetHeight(px, pz)) / 50, 0.0f, 1.0f) * 0.22f;   // the banks and the river's bed
            const float shade = (1 - wet) * std::clamp(light + (m_Land.GetHeight(px, pz) - around) * 0.0009f, 0.62f, 1.0f);
            *color++ = 0xFF000000 | toByte(shade * (0.94f + 0.06f * dry)) << 16 | toByte(shade * 0.98f) << 8 |
                       toByte(shade * (0.94f - 0.14f * dry));
        }
}

/// From above: the ground's layers in plain colours with light from the upper left, and the works upon it.
void Stage::PaintMinimap(Output& output) const
{
    const float size = m_Land.GetSize();
    Paint picture(256, 256);
    picture.Each({}, [&](Color& pixel, float u, float v) {
        const float x = u * size, z = (1 - v) * size, height = m_Land.GetHeight(x, z);
        pixel = Mix(FromHex(0x77804F), FromHex(0x9A8A5A), TilingClouds(u, v, 12, 4));
        const DWORD covers[] = {0x8A7650, 0x847C70, 0xC2AE7E, 0xD9C28F};
        for (int layer = 1; layer <= 4; layer++)
            pixel = Mix(pixel, FromHex(covers[layer - 1]), m_Land.GetCover(layer, x, z));
        pixel = pixel * std::clamp(1 + (height - m_Land.GetHeight(x - 150, z + 150)) * 0.002f, 0.5f, 1.4f);
        for (const auto& water : m_Map.m_vecWater)
            if (height < water[0].y)
                pixel = Mix(FromHex(0x8FA7A6), FromHex(0x3D6079), std::min((water[0].y - height) / 60, 1.0f));
    });
    for (const TWMapProp& prop : m_Map.m_vecProp) {
        const PropKind& kind = m_Kinds[prop.nTypeID - 1];
        const bool tree = kind.bFades, works = kind.bWall || kind.bSolid || kind.nType != PROP_TYPE_NORMAL || kind.Name == "Tent";
        if (!tree && !works)
            continue;
        const bool across = (prop.dwTransform >> 24) % 128 == 64;
        const float pixels = 100 / size, width = float(std::max(kind.GetWidth(), 2)) * pixels / 2,
                    depth = float(std::max<size_t>(kind.Cells.size(), 2)) * pixels / 2;
        const float x = prop.x / size, y = 1 - prop.z / size, dx = across ? depth : width, dy = across ? width : depth;
        if (tree)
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
        const float reach = std::max({-box.vMin.x, box.vMax.x, -box.vMin.z, box.vMax.z});   // however it is turned
        const D3DXVECTOR3 low = {prop.x - reach, prop.y + box.vMin.y, prop.z - reach},
                          high = {prop.x + reach, prop.y + box.vMax.y, prop.z + reach};
        std::copy_n(&low.x, 3, pMin);
        std::copy_n(&high.x, 3, pMax);
    };
    if (!m_Lights.empty()) {
        m_Map.m_Env = m_Lights[0].second;
        m_Map.m_Light = m_Map.m_Env.Light;
    }
    output.Put("data/map/" + m_Name + ".twmap", [this](CTwDataStream* stream) { return m_Map.WriteMap(*stream); });

    std::string list = std::to_string(m_Lights.size());
    for (size_t i = 0; i < m_Lights.size(); i++) {
        const auto& [name, light] = m_Lights[i];
        list += " " + std::to_string(i + 1) + " " + name + ".light";
        output.Put("data/set/" + name + ".light", [&](CTwDataStream* stream) { return light.WriteSet(*stream, nullptr); });
    }
    output.PutText("data/set/LightSet.txt", list + "\r\n");
}

void MakeStages(const std::filesystem::path& source, Output& output)
{
    for (const auto& path : ListSources(source, ".map"))
        Stage(path, source).Write(output);
}

const Maker Stages("stages", MakeStages);

}
