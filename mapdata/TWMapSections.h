#pragma once

#include "TWFileManager.h"
#include "twdatastream.h"

#include <tuple>

// Map and terrain files: a magic, version, mask of sections, their count and offsets, then the sections.

struct MapFileKind
{
    char szMagic[4];
    DWORD dwSections;   // a bit for each section that is written
};
constexpr MapFileKind MAP_FILE = {{'Q', 'M', 'M', 0}, 0x000BFFFF};
constexpr MapFileKind TERRAIN_FILE = {{'T', 'W', 'T', 0}, 0x0002027F};

constexpr int NEWEST_MAP_VERSION = 101;   // before it, props stood on whole units
constexpr int SECTION_BITS = 32;
constexpr int PROP_NAME_RECORD_SIZE = 128;
constexpr int PATH_RECORD_SIZE = 56;
constexpr int MAP_NAME_SIZE = 32;
constexpr int TROOP_LAYOUT = 3;
constexpr int TROOP_PART_SIZE[3] = {24, 148, 192};
constexpr float PROP_CELL_SIZE = 2000;
constexpr DWORD END_MARKER = 0xFFFFFFFF;
constexpr DWORD PATH_COLOR = 0x7FFF0000;
constexpr DWORD WATER_COLOR = 0xFF0000FF;

/// The words of a troop's first two parts, in the order of the file. Its name follows them.
template <class Troop>
auto GetTroopPlace(Troop& t)
{
    return std::tie(t.nID, t.nSecond, t.x0, t.z0, t.x1, t.z1);
}

template <class Troop>
auto GetTroopMakeUp(Troop& t)
{
    return std::tie(t.nType, t.nUnit, t.nColumns, t.nRows, t.nTeam, t.nSide, t.nSpare10, t.nTotalHP, t.nSpeed, t.nTroopAI, t.bEnable,
                    t.nLeader, t.nDirection, t.nLeaderHorse, t.nHorse, t.nLeaderPlace, t.nSpacing, t.nSpare23, t.nSpare24, t.nFormation,
                    t.nSpare26, t.nSpare27, t.bSpare28);
}

/// Reads a file into a manager, which is of no use after a failure.
class MapReader
{
public:
    MapReader(TWFileManager& map, CTwDataStream& stream) : m_Map(map), m_Stream(stream) {}
    bool Read(const MapFileKind& kind);

private:
    bool ReadLayers();
    bool ReadHeights();
    bool ReadColors();
    bool ReadAttributes();
    bool ReadLight();
    bool ReadProps();
    bool ReadAttributeCells();
    bool ReadAreas();
    bool ReadTroops();
    bool ReadEnvironment();
    bool ReadWater();
    bool ReadPaths();
    bool ReadNavigation();
    bool ReadAreaLists();
    bool ReadCollision();
    bool ReadUsedTypes();
    bool ReadDominantLayers();
    bool ReadBillboards();
    bool ReadPropCells();

    bool ReadCornerValues(std::vector<DWORD>& values);
    bool ReadProp(TWMapProp& prop, bool bWholeUnits);
    bool ReadPropNames(std::vector<TWMapProp>& props);
    bool ReadTroop(TWMapTroop& troop, int nLayout);
    bool ReadMesh(std::vector<float>& vertices, std::vector<int>& indices);
    bool ReadLists(std::vector<std::vector<int>>& lists);
    bool ReadPoints(std::vector<TWMapPoint>& points, int nElementSize, DWORD dwColor);
    void AddCornerCodes();
    bool IsConsistent() const;
    bool IsInside(const TWMapProp& prop) const;

    /// Whether the section goes on: older files lack its second part.
    bool HasMore() const;

    template <class T>
    bool Get(T& value)
    {
        return m_Stream.ReadValue(value);
    }
    template <class T, class... More>
    bool Get(T& value, More&... more)
    {
        return Get(value) && Get(more...);
    }
    /// A count of things that take at least nSize bytes each, which must still lie in the file.
    bool GetCount(int& n, size_t nSize);
    bool GetWords(void* pWords, int nWords);
    bool GetBytes(void* pData, DWORD nBytes);
    /// The first bytes of a field, the rest is stepped over.
    bool GetField(void* pField, DWORD nFieldSize, DWORD nStored, int nElementSize);
    template <class... Members>
    bool GetMembers(std::tuple<Members&...> members, DWORD nStored);
    /// A text, cut to its field.
    template <DWORD SIZE>
    bool GetText(char (&szText)[SIZE], DWORD nStored)
    {
        memset(szText, 0, SIZE);
        const bool bRead = GetField(szText, SIZE, nStored, 0);
        szText[SIZE - 1] = 0;
        return bRead;
    }
    bool Skip(DWORD nBytes);

    struct Section;
    static const Section SECTIONS[];

    TWFileManager& m_Map;
    CTwDataStream& m_Stream;
    int m_nVersion = 0;
    int m_nBit = 0;   // of the section being read
    DWORD m_nOffset[SECTION_BITS + 1] = {};
};

/// Writes a manager's records as a file.
class MapWriter
{
public:
    MapWriter(TWFileManager& map, CTwDataStream& stream) : m_Map(map), m_Stream(stream) {}
    bool Write(const MapFileKind& kind);

private:
    void WriteLayers();
    void WriteHeights();
    void WriteColors();
    void WriteAttributes();
    void WriteLight();
    void WriteProps();
    void WriteAttributeCells();
    void WriteAreas();
    void WriteTroops();
    void WriteEnvironment();
    void WriteWater();
    void WritePaths();
    void WriteNavigation();
    void WriteAreaLists();
    void WriteCollision();
    void WriteUsedTypes();
    void WriteDominantLayers();
    void WriteBillboards();
    void WritePropCells();

    void WriteCornerValues(std::vector<DWORD> values, DWORD dwDefault);
    void WriteProp(const TWMapProp& prop, int nTypeID);
    void WriteMesh(const std::vector<float>& vertices, const std::vector<int>& indices);
    void WriteLists(const std::vector<std::vector<int>>& lists);
    void WriteBox(const TWMapPropCell& cell);
    void BuildPropCells();

    void PutBytes(const void* pData, size_t nBytes, int nElementSize = 0);
    void PutWords(const void* pWords, size_t nWords) { PutBytes(pWords, nWords * 4, 4); }
    template <class... T>
    void Put(const T&... values)
    {
        (PutBytes(&values, sizeof values, sizeof values), ...);
    }
    template <class T>
    void PutCounted(const std::vector<T>& values)
    {
        Put(int(values.size()));
        PutWords(values.data(), values.size());
    }

    struct Section;
    static const Section SECTIONS[];

    TWFileManager& m_Map;
    CTwDataStream& m_Stream;
    bool m_bGood = true;
};
