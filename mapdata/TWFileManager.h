#pragma once

#include "TWEnvironment.h"
#include "TWMapRecords.h"

#include <functional>
#include <string>

class CTwDataStream;
class NavigationMesh;

/// The cells of the navigation mesh that one marked region, such as a gate's passage, covers; -1 and 0: none.
struct NAV_EVENT_INFO
{
    int nStartNavIndex = -1, nNumNavIndex = 0;
};

/// All data of one map, with the readers and writers of map, terrain and navigation files. Programs use the records in place,
/// or copy their own objects into them before a write.
class TWFileManager
{
public:
    /// false: damaged, reported; then everything stays as it was. All else is replaced, except that a part which the file
    /// lacks stays.
    bool ReadMap(CTwDataStream& stream);
    bool ReadTerrain(CTwDataStream& stream);

    /// false: not all was written.
    bool WriteMap(CTwDataStream& stream);
    bool WriteTerrain(CTwDataStream& stream);

    /// The same on a file; a failure is reported with its name.
    bool LoadMap(const char* szPath);

    void FreeAll();

    // Arrays of one value for each corner of the cells. Existing ones stay, except in RecreateHeightMap, which makes flat land
    // of the same size.
    void CreateHeightMap(int nCellsX, int nCellsZ);
    void RecreateHeightMap();
    void FreeHeightMap();
    void CreateColorMap(int nCellsX, int nCellsZ);
    void CreateAttributeMap(int nCellsX, int nCellsZ);
    void CreateVertexMaps();   // both, in the size of the height map

    /// Weights of the layers 1 to 4 in red, green, blue and alpha, row by row as in the texture.
    void SetBlendMap(int nWidth, int nHeight, const DWORD* pTexels);

    // Meshes are three floats per vertex; their heights are taken from the terrain. false: nothing to keep.
    bool SetPathFindData(int nVertices, int nIndices, const float* pVertices, const int* pIndices);
    bool SetCollisionData(int nVertices, const float* pVertices);
    bool AllocAreaLists(int n);   // navigation triangles of the marked regions: gates, bridges
    bool SetAreaList(int i, const int* pIndices, int n);
    bool AllocCollisionLists(int n);   // triangles of the blocked groups
    bool SetCollisionList(int i, const int* pIndices, int n);

    // Names of the stage's files; null: none. A null or empty name changes nothing, but clears the last two.
    const char* GetSkySkin() const { return GetString(0); }
    const char* GetEnvString2() const { return GetString(1); }
    const char* GetTroopAIScript() const { return GetString(2); }
    const char* GetTextTableName() const { return GetString(3); }
    const char* GetEnvString5() const { return GetString(4); }
    const char* GetLightMapTexture() const { return GetString(5); }
    const char* GetBillboardTexture() const { return GetString(6); }
    void SetSkySkin(const char* szName) { SetString(0, szName); }
    void SetEnvString2(const char* szName) { SetString(1, szName); }
    void SetTroopAIScript(const char* szName) { SetString(2, szName); }
    void SetTextTableName(const char* szName) { SetString(3, szName); }
    void SetEnvString5(const char* szName) { SetString(4, szName); }
    void SetLightMapTexture(const char* szName) { m_String[5] = szName ? szName : ""; }
    void SetBillboardTexture(const char* szName);   // also sets m_nBillboardBase
    /// 0: a map with this page, or without one, keeps no billboards.
    static int GetBillboardBase(const char* szPage);
    void ClearEnvString2() { m_String[1].clear(); }
    void ClearLightMapTexture() { m_String[5].clear(); }

    void BuildNavigation(NavigationMesh& mesh, std::vector<NAV_EVENT_INFO>& regions) const;

    /// Writes the navigation file beside the map, which must be closed: its write time is the stamp.
    bool ExportNavigation(const char* szMapPath);

    /// false: missing, damaged or made for another state of the map. Then build the mesh and export it.
    bool ImportNavigation(const char* szMapPath, NavigationMesh& mesh, std::vector<NAV_EVENT_INFO>& regions);

    TWHeightMap m_Height;
    std::vector<DWORD> m_vecColor, m_vecAttr;   // one per corner; the engine's terrain draws from them
    char m_szLayer[6][64] = {};                 // textures of layers 0 to 4, then the blend texture
    int m_nLayerTail[3] = {};
    int m_nLayerID[5] = {0, 1, 2, 3, 4};
    CTwCross m_Light;
    DWORD m_dwLightColor[3] = {0xFFFFFF, 0xFFFFFF, 0xFFFFFF};   // 0x00BBGGRR: diffuse, specular, ambient
    TWEnvironment m_Env;

    int m_nAttrWidth = 0, m_nAttrHeight = 0;   // cells of 100 units
    std::vector<BYTE> m_vecAttrCell;           // GROUND_CELL, row by row

    std::vector<TWMapProp> m_vecProp, m_vecBillboard;
    std::vector<TWMapArea> m_vecArea;
    std::vector<TWMapTroop> m_vecTroop;
    std::vector<TWMapPath> m_vecPath;
    std::vector<std::vector<TWMapPoint>> m_vecWater;

    std::vector<float> m_vecNavVertex, m_vecColVertex;
    std::vector<int> m_vecNavIndex, m_vecColIndex;
    std::vector<std::vector<int>> m_vecAreaList, m_vecCollisionList;
    std::vector<int> m_vecUsedType;   // prop types of the map read, ascending

    /// World box of a prop, for the coarse prop grid that is saved; without this function the grid stays as it was read.
    std::function<void(const TWMapProp&, float* pMin, float* pMax)> m_GetPropBox;
    int m_nPropCellsX = 0, m_nPropCellsZ = 0;
    std::vector<TWMapPropCell> m_vecPropCell;   // cells of 2000 units

    int m_nBillboardBase = 0;   // type of the billboard page's first picture; 0: the map has no billboards
    SYSTEMTIME m_Stamp{};       // the map file's last write, in local time

private:
    friend class MapReader;
    friend class MapWriter;

    static constexpr int STRINGS = 7;

    const char* GetString(int i) const { return m_String[i].empty() ? nullptr : m_String[i].c_str(); }
    void SetString(int i, const char* szName);
    void SeatOnTerrain(std::vector<float>& vertices) const;

    std::string m_String[STRINGS];
    int m_nDominantWidth = 0, m_nDominantHeight = 0;
    std::vector<BYTE> m_vecDominant;   // the strongest layer of each texel of the blend texture
};
