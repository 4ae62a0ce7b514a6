#include "TWFileManager.h"
#include "TWMapReport.h"
#include "TWMapSections.h"
#include "filesave.h"
#include "navigationmesh.h"
#include "twfilestream.h"
#include "wintext.h"
#include "wintime.h"
#include <algorithm>

/// Reads into a copy, so that damage changes nothing.
static bool ReadInto(TWFileManager& map, CTwDataStream& stream, const MapFileKind& kind)
{
    TWFileManager loaded = map;
    if (!MapReader(loaded, stream).Read(kind))
        return false;
    map = std::move(loaded);
    return true;
}

bool TWFileManager::ReadMap(CTwDataStream& stream) { return ReadInto(*this, stream, MAP_FILE); }

bool TWFileManager::ReadTerrain(CTwDataStream& stream) { return ReadInto(*this, stream, TERRAIN_FILE); }

bool TWFileManager::WriteMap(CTwDataStream& stream) { return MapWriter(*this, stream).Write(MAP_FILE); }

bool TWFileManager::WriteTerrain(CTwDataStream& stream) { return MapWriter(*this, stream).Write(TERRAIN_FILE); }

bool TWFileManager::LoadMap(const char* szPath)
{
    CTwFileStream stream(szPath);
    if (!stream.IsValid()) {
        MapReport("The map %s cannot be opened.", szPath);
        return false;
    }
    TWFileManager loaded = *this;
    if (!loaded.ReadMap(stream) || loaded.m_Height.nCellsX < 1 || loaded.m_Height.nCellsZ < 1) {   // nothing can stand on no ground
        MapReport("The map %s is damaged.", szPath);
        return false;
    }
    *this = std::move(loaded);
    return true;
}

void TWFileManager::FreeAll()
{
    TWFileManager empty;
    empty.m_GetPropBox = m_GetPropBox;
    *this = std::move(empty);
}

static size_t CountCorners(int nCellsX, int nCellsZ) { return (size_t(nCellsX) + 1) * (size_t(nCellsZ) + 1); }

void TWFileManager::CreateHeightMap(int nCellsX, int nCellsZ)
{
    if (m_Height.vecHeight.empty())
        m_Height = {nCellsX, nCellsZ, std::vector<short>(CountCorners(nCellsX, nCellsZ))};
}

void TWFileManager::RecreateHeightMap() { m_Height.vecHeight.assign(CountCorners(m_Height.nCellsX, m_Height.nCellsZ), 0); }

void TWFileManager::FreeHeightMap() { m_Height = {}; }

void TWFileManager::CreateColorMap(int nCellsX, int nCellsZ)
{
    if (m_vecColor.empty())
        m_vecColor.assign(CountCorners(nCellsX, nCellsZ), 0xFFFFFFFF);
}

void TWFileManager::CreateAttributeMap(int nCellsX, int nCellsZ)
{
    if (m_vecAttr.empty())
        m_vecAttr.assign(CountCorners(nCellsX, nCellsZ), 0);
}

void TWFileManager::CreateVertexMaps()
{
    if (m_Height.vecHeight.empty())
        return;
    CreateColorMap(m_Height.nCellsX, m_Height.nCellsZ);
    CreateAttributeMap(m_Height.nCellsX, m_Height.nCellsZ);
}

void TWFileManager::SetBlendMap(int nWidth, int nHeight, const DWORD* pTexels)
{
    m_nDominantWidth = nWidth;
    m_nDominantHeight = nHeight;
    m_vecDominant.resize(size_t(nWidth) * nHeight);
    for (size_t i = 0; i < m_vecDominant.size(); ++i) {
        const DWORD a = pTexels[i] >> 24, r = pTexels[i] >> 16 & 0xFF, g = pTexels[i] >> 8 & 0xFF, b = pTexels[i] & 0xFF;
        const int nFirst = r >= g ? 1 : 2, nSecond = b >= a ? 3 : 4;
        const int nLayer = pTexels[i] == 0 ? 0 : std::max(r, g) >= std::max(b, a) ? nFirst : nSecond;
        m_vecDominant[i] = BYTE(m_nLayerID[nLayer]);
    }
}

void TWFileManager::SeatOnTerrain(std::vector<float>& vertices) const
{
    for (size_t i = 0; i + 2 < vertices.size(); i += 3)
        vertices[i + 1] = TerrainHeightAt(vertices[i], vertices[i + 2], m_Height);
}

bool TWFileManager::SetPathFindData(int nVertices, int nIndices, const float* pVertices, const int* pIndices)
{
    if (nVertices <= 0 || nIndices <= 0)
        return false;
    m_vecNavVertex.assign(pVertices, pVertices + size_t(nVertices) * 3);
    m_vecNavIndex.assign(pIndices, pIndices + nIndices);
    SeatOnTerrain(m_vecNavVertex);
    return true;
}

bool TWFileManager::SetCollisionData(int nVertices, const float* pVertices)
{
    if (nVertices <= 0)
        return false;
    m_vecColVertex.assign(pVertices, pVertices + size_t(nVertices) * 3);
    m_vecColIndex.clear();
    SeatOnTerrain(m_vecColVertex);
    return true;
}

static bool AllocLists(std::vector<std::vector<int>>& lists, int n)
{
    if (n < 1)
        return false;
    lists.assign(n, {});
    return true;
}

static bool SetList(std::vector<std::vector<int>>& lists, int i, const int* pIndices, int n)
{
    if (i < 0 || size_t(i) >= lists.size())
        return false;
    lists[i].clear();
    if (n <= 0)
        return false;
    lists[i].assign(pIndices, pIndices + n);
    return true;
}

bool TWFileManager::AllocAreaLists(int n) { return AllocLists(m_vecAreaList, n); }
bool TWFileManager::SetAreaList(int i, const int* pIndices, int n) { return SetList(m_vecAreaList, i, pIndices, n); }
bool TWFileManager::AllocCollisionLists(int n) { return AllocLists(m_vecCollisionList, n); }
bool TWFileManager::SetCollisionList(int i, const int* pIndices, int n) { return SetList(m_vecCollisionList, i, pIndices, n); }

void TWFileManager::SetString(int i, const char* szName)
{
    if (szName && *szName)
        m_String[i] = szName;
}

int TWFileManager::GetBillboardBase(const char* szPage)
{
    static constexpr struct
    {
        const char* szPage;
        int nFirstType;
    } pages[] = {{"tile_bb_fm.dds", 2900}, {"tile_bb_oc.dds", 2917}, {"tile_bb_gv.dds", 2921}, {"tile_bb_mp.dds", 2926}};
    const auto* pPage =
        std::find_if(std::begin(pages), std::end(pages), [=](const auto& page) { return szPage && _stricmp(szPage, page.szPage) == 0; });
    return pPage == std::end(pages) ? 0 : pPage->nFirstType;
}

void TWFileManager::SetBillboardTexture(const char* szName)
{
    m_String[6] = szName ? szName : "";
    m_nBillboardBase = GetBillboardBase(szName);
}

void TWFileManager::BuildNavigation(NavigationMesh& mesh, std::vector<NAV_EVENT_INFO>& regions) const
{
    size_t nIndices = m_vecNavIndex.size() / 3 * 3;
    for (const std::vector<int>& list : m_vecAreaList)
        nIndices += list.size() / 3 * 3;
    mesh.Clear();
    mesh.SetCellCount(int(nIndices / 3));
    int nCells = 0;
    const auto addCells = [&](const std::vector<int>& indices, bool bArea) {
        const auto vertex = [&](size_t i) {
            const float* p = &m_vecNavVertex[size_t(indices[i]) * 3];
            return vector3(p[0], p[1], p[2]);
        };
        for (size_t i = 0; i + 2 < indices.size(); i += 3) {
            NavigationCell* pCell = mesh.m_CellArray[nCells];
            pCell->Init(vertex(i), vertex(i + 1), vertex(i + 2));
            pCell->m_bArea = bArea;
            pCell->m_nIndex = nCells++;
        }
    };
    addCells(m_vecNavIndex, false);
    regions.clear();
    for (const std::vector<int>& list : m_vecAreaList) {
        const int nTriangles = int(list.size() / 3);
        regions.push_back({nTriangles > 0 ? nCells : -1, nTriangles});
        addCells(list, true);
    }
    mesh.LinkCells();
}

/// The map's name up to the first point of its file name, then "nav".
static std::string GetNavigationPath(const char* szMapPath)
{
    const char* szFile = TwGetFileName(szMapPath);
    const char* szPoint = FindChar(szFile, '.');
    return std::string(szMapPath, szPoint ? szPoint : szFile + strlen(szFile)) + ".nav";
}

static constexpr int STAMP_WORDS = 8;

static void GetStampWords(const SYSTEMTIME& time, WORD (&pWords)[STAMP_WORDS])
{
    const WORD list[] = {time.wYear, time.wMonth, time.wDayOfWeek, time.wDay, time.wHour, time.wMinute, time.wSecond, time.wMilliseconds};
    std::copy(std::begin(list), std::end(list), pWords);
}

bool TWFileManager::ExportNavigation(const char* szMapPath)
{
    NavigationMesh mesh;
    std::vector<NAV_EVENT_INFO> regions;
    BuildNavigation(mesh, regions);
    GetFileWriteTime(GetNewestContent(szMapPath).c_str(), true, &m_Stamp);
    WORD nStamp[STAMP_WORDS];
    GetStampWords(m_Stamp, nStamp);

    const std::string path = GetNavigationPath(szMapPath);
    NoteFile(path.c_str());   // made anew at any time: nobody is asked before it is replaced
    return TwSaveStream(path.c_str(), [&](CTwDataStream& stream) {
        stream.Write(nStamp, sizeof nStamp, sizeof(WORD));
        mesh.Write(stream);
        stream.WriteValue(int(regions.size()));
        for (const NAV_EVENT_INFO& region : regions) {
            stream.WriteValue(region.nStartNavIndex);
            stream.WriteValue(region.nNumNavIndex);
        }
    });
}

bool TWFileManager::ImportNavigation(const char* szMapPath, NavigationMesh& mesh, std::vector<NAV_EVENT_INFO>& regions)
{
    WORD nExpected[STAMP_WORDS], nStamp[STAMP_WORDS];
    CTwFileStream stream(GetNavigationPath(szMapPath).c_str());
    if (!GetFileWriteTime(szMapPath, true, &m_Stamp) || !stream.IsValid() || stream.GetLeft() < sizeof nStamp)
        return false;
    GetStampWords(m_Stamp, nExpected);
    stream.Read(nStamp, sizeof nStamp, sizeof(WORD));
    if (memcmp(nStamp, nExpected, sizeof nStamp) || !mesh.Read(stream))
        return false;
    int nRegions = 0;
    bool bGood = stream.ReadValue(nRegions) && nRegions >= 0 && size_t(nRegions) <= stream.GetLeft() / 8;
    std::vector<NAV_EVENT_INFO> loaded(bGood ? nRegions : 0);
    for (NAV_EVENT_INFO& region : loaded) {
        stream.ReadValue(region.nStartNavIndex);
        stream.ReadValue(region.nNumNavIndex);
        const bool bNone = region.nStartNavIndex == -1 && region.nNumNavIndex == 0;
        bGood &= bNone || (region.nStartNavIndex >= 0 && region.nNumNavIndex >= 0 &&
                           LONGLONG(region.nStartNavIndex) + region.nNumNavIndex <= mesh.GetCellCount());
    }
    if (!bGood || stream.GetLeft() > 0) {
        mesh.Clear();
        return false;
    }
    regions = std::move(loaded);
    return true;
}
