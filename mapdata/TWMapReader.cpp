#include "TWMapSections.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <bit>

struct MapReader::Section
{
    int nBit;
    bool (MapReader::*pfnRead)();
};

const MapReader::Section MapReader::SECTIONS[] = {
    {0, &MapReader::ReadLayers},         {1, &MapReader::ReadHeights},         {2, &MapReader::ReadColors},
    {3, &MapReader::ReadAttributes},     {4, &MapReader::ReadLight},           {5, &MapReader::ReadProps},
    {6, &MapReader::ReadAttributeCells}, {7, &MapReader::ReadAreas},           {8, &MapReader::ReadTroops},
    {9, &MapReader::ReadEnvironment},    {10, &MapReader::ReadWater},          {11, &MapReader::ReadPaths},
    {12, &MapReader::ReadNavigation},    {13, &MapReader::ReadAreaLists},      {14, &MapReader::ReadCollision},
    {15, &MapReader::ReadUsedTypes},     {16, &MapReader::ReadDominantLayers}, {17, &MapReader::ReadBillboards},
    {19, &MapReader::ReadPropCells},
};

bool MapReader::Read(const MapFileKind& kind)
{
    char szMagic[4] = {};
    DWORD dwMask = 0, nCount = 0;
    if (!GetBytes(szMagic, sizeof szMagic) || memcmp(szMagic, kind.szMagic, sizeof szMagic) || !Get(m_nVersion, dwMask, nCount) ||
        DWORD(std::popcount(dwMask)) != nCount)
        return false;
    if (&kind == &TERRAIN_FILE)
        m_nVersion = NEWEST_MAP_VERSION;   // its props never had another layout
    for (int nBit = 0; nBit < SECTION_BITS; ++nBit)
        if (dwMask >> nBit & 1 && !Get(m_nOffset[nBit]))
            return false;
    for (const Section& section : SECTIONS) {
        if (!(dwMask >> section.nBit & 1))
            continue;
        m_nBit = section.nBit;
        const DWORD nOffset = m_nOffset[m_nBit];
        if (nOffset > m_Stream.GetSize() || m_Stream.Seek(int(nOffset), 0) != nOffset || !(this->*section.pfnRead)()) {
            TwDebugPrint("Map file: section %d is damaged\n", m_nBit);
            return false;
        }
    }
    m_Map.CreateVertexMaps();
    return IsConsistent();
}

bool MapReader::HasMore() const { return m_Stream.GetLeft() > 0 && m_Stream.Tell() != m_nOffset[m_nBit + 1]; }

bool MapReader::GetCount(int& n, size_t nSize) { return Get(n) && n >= 0 && size_t(n) * nSize <= m_Stream.GetLeft(); }

bool MapReader::GetBytes(void* pData, DWORD nBytes)
{
    return nBytes <= m_Stream.GetLeft() && (nBytes == 0 || m_Stream.Read(pData, nBytes, 0) == nBytes);
}

bool MapReader::GetWords(void* pWords, int nWords)
{
    const DWORD nBytes = DWORD(nWords) * 4;
    return nBytes <= m_Stream.GetLeft() && (nBytes == 0 || m_Stream.Read(pWords, nBytes, 4) == nBytes);
}

bool MapReader::Skip(DWORD nBytes)
{
    if (nBytes > m_Stream.GetLeft())
        return false;
    if (nBytes > 0)
        m_Stream.Seek(int(nBytes), 1);
    return true;
}

bool MapReader::GetField(void* pField, DWORD nFieldSize, DWORD nStored, int nElementSize)
{
    const DWORD nKept = std::min(nFieldSize, nStored);
    if (nStored > m_Stream.GetLeft())
        return false;
    return (nKept == 0 || m_Stream.Read(pField, nKept, nElementSize) == nKept) && Skip(nStored - nKept);
}

bool MapReader::ReadLayers()
{
    for (auto& szLayer : m_Map.m_szLayer) {
        DWORD nLength = 0;
        if (!Get(nLength) || !GetText(szLayer, nLength))
            return false;
    }
    memset(m_Map.m_nLayerTail, 0, sizeof m_Map.m_nLayerTail);
    DWORD nLength = 0;
    return !HasMore() || (Get(nLength) && GetField(m_Map.m_nLayerTail, sizeof m_Map.m_nLayerTail, nLength, 0));
}

bool MapReader::ReadHeights()
{
    TWHeightMap map;
    DWORD nBytes = 0;
    if (!Get(map.nCellsX, map.nCellsZ, nBytes) || map.nCellsX < 0 || map.nCellsZ < 0 || nBytes > m_Stream.GetLeft())
        return false;
    const bool bNoGround = nBytes == 0 && map.nCellsX == 0 && map.nCellsZ == 0;
    if (!bNoGround && nBytes != (ULONGLONG(map.nCellsX) + 1) * (ULONGLONG(map.nCellsZ) + 1) * sizeof(short))
        return false;
    map.vecHeight.resize(nBytes / sizeof(short));
    if (nBytes > 0 && m_Stream.Read(map.vecHeight.data(), nBytes, sizeof(short)) != nBytes)
        return false;
    if (map.vecHeight.size() != m_Map.m_Height.vecHeight.size()) {
        m_Map.m_vecColor.clear();
        m_Map.m_vecAttr.clear();
    }
    m_Map.m_Height = std::move(map);
    return true;
}

bool MapReader::ReadCornerValues(std::vector<DWORD>& values)
{
    int nCellsX = 0, nCellsZ = 0;
    DWORD nBytes = 0;
    if (!Get(nCellsX, nCellsZ, nBytes) || nCellsX < 0 || nCellsZ < 0 || nBytes > m_Stream.GetLeft())
        return false;
    if (nBytes > 0 && nBytes != (ULONGLONG(nCellsX) + 1) * (ULONGLONG(nCellsZ) + 1) * sizeof(DWORD))
        return false;
    values.resize(nBytes / sizeof(DWORD));
    return GetWords(values.data(), int(values.size()));
}

bool MapReader::ReadColors() { return ReadCornerValues(m_Map.m_vecColor); }

bool MapReader::ReadAttributes() { return ReadCornerValues(m_Map.m_vecAttr); }

bool MapReader::ReadLight()
{
    for (D3DXVECTOR4* pRow : {&m_Map.m_Light.m_XVector, &m_Map.m_Light.m_YVector, &m_Map.m_Light.m_ZVector, &m_Map.m_Light.m_Position})
        if (!Get(pRow->x, pRow->y, pRow->z))
            return false;
    struct
    {
        DWORD a, r, g, b, zero;
    } color;
    int nColors = 0;
    if (!GetCount(nColors, sizeof color))
        return false;
    for (int i = 0; i < nColors; ++i) {
        if (!GetWords(&color, 5))
            return false;
        if (i < int(std::size(m_Map.m_dwLightColor)))
            m_Map.m_dwLightColor[i] = RGB(std::min(color.r, 255u), std::min(color.g, 255u), std::min(color.b, 255u));
    }
    return true;
}

bool MapReader::ReadProp(TWMapProp& prop, bool bWholeUnits)
{
    if (!Get(prop.nID, prop.nObject, prop.nTypeID))
        return false;
    prop.nObject = -1;
    for (float* pValue : {&prop.x, &prop.y, &prop.z}) {
        DWORD nWhole = 0;
        if (bWholeUnits ? !Get(nWhole) : !Get(*pValue))
            return false;
        if (bWholeUnits)
            *pValue = float(nWhole);
    }
    return Get(prop.dwTransform, prop.nHalfX, prop.nHalfZ);
}

bool MapReader::IsInside(const TWMapProp& prop) const
{
    return prop.x >= 0 && prop.x <= m_Map.m_Height.nCellsX * MAP_CELL_SIZE && prop.z >= 0 &&
           prop.z <= m_Map.m_Height.nCellsZ * MAP_CELL_SIZE;
}

bool MapReader::ReadProps()
{
    const bool bWholeUnits = m_nVersion != NEWEST_MAP_VERSION;
    int nProps = 0;
    if (!GetCount(nProps, 32))
        return false;
    std::vector<TWMapProp> props(nProps);
    for (TWMapProp& prop : props)
        if (!ReadProp(prop, bWholeUnits))
            return false;
    if (HasMore() && !ReadPropNames(props))
        return false;
    m_Map.m_vecProp.clear();
    m_Map.m_vecBillboard.clear();
    for (const TWMapProp& prop : props)
        if (bWholeUnits || IsInside(prop))
            (prop.IsBillboard() ? m_Map.m_vecBillboard : m_Map.m_vecProp).push_back(prop);
    return true;
}

bool MapReader::ReadPropNames(std::vector<TWMapProp>& props)
{
    int nNames = 0;
    DWORD nSize = 0;   // of a record behind the prop's index
    if (!Get(nNames, nSize) || nNames < 0 || nSize < MAP_NAME_SIZE || nNames * (4 + ULONGLONG(nSize)) > m_Stream.GetLeft())
        return false;
    const bool bHasText = nSize == PROP_NAME_RECORD_SIZE;
    for (int i = 0; i < nNames; ++i) {
        DWORD nProp = 0;
        TWMapProp named;
        const DWORD nTextSize = bHasText ? sizeof named.szText : 0;
        const DWORD nParamSize = nSize - MAP_NAME_SIZE - nTextSize;
        if (!Get(nProp) || !GetText(named.szName, MAP_NAME_SIZE) || !GetText(named.szText, nTextSize) ||
            !GetField(named.nParam, sizeof named.nParam, nParamSize, 4))
            return false;
        if (nProp >= props.size())
            continue;
        memcpy(props[nProp].szName, named.szName, sizeof named.szName);
        memcpy(props[nProp].szText, named.szText, sizeof named.szText);
        memcpy(props[nProp].nParam, named.nParam, sizeof named.nParam);
    }
    return Skip(sizeof END_MARKER);
}

bool MapReader::ReadAttributeCells()
{
    if (!HasMore())
        return true;
    constexpr DWORD nSmallestOldWidth = 80;
    DWORD nWidth = 0, nHeight = 0;
    if (!Get(nWidth) || (nWidth < nSmallestOldWidth && !Get(nWidth)) || !Get(nHeight) || ULONGLONG(nWidth) * nHeight > m_Stream.GetLeft())
        return false;
    m_Map.m_nAttrWidth = int(nWidth);
    m_Map.m_nAttrHeight = int(nHeight);
    m_Map.m_vecAttrCell.resize(size_t(nWidth) * nHeight);
    if (!GetBytes(m_Map.m_vecAttrCell.data(), DWORD(m_Map.m_vecAttrCell.size())))
        return false;
    AddCornerCodes();
    return true;
}

void MapReader::AddCornerCodes()
{
    // An open cell in the corner of two blocked ones is crossed diagonally. Marked regions do not block.
    const int nWidth = m_Map.m_nAttrWidth, nHeight = m_Map.m_nAttrHeight;
    std::vector<BYTE>& cells = m_Map.m_vecAttrCell;
    const auto isBlocked = [&](int x, int z) {
        const BYTE nCell = x >= 0 && x < nWidth && z >= 0 && z < nHeight ? cells[size_t(z) * nWidth + x] : BYTE(GROUND_OPEN);
        return nCell <= GROUND_KIND && !IsWalkable(nCell);
    };
    enum
    {
        NORTH = 1,
        EAST = 2,
        SOUTH = 4,
        WEST = 8
    };
    for (int z = 0; z < nHeight; ++z)
        for (int x = 0; x < nWidth; ++x) {
            BYTE& nCell = cells[size_t(z) * nWidth + x];
            if (nCell != GROUND_OPEN)
                continue;
            switch (isBlocked(x, z - 1) * NORTH + isBlocked(x + 1, z) * EAST + isBlocked(x, z + 1) * SOUTH + isBlocked(x - 1, z) * WEST) {
            case SOUTH + EAST:
                nCell = 1 * GROUND_CORNER;
                break;
            case NORTH + EAST:
                nCell = 2 * GROUND_CORNER;
                break;
            case NORTH + WEST:
                nCell = 3 * GROUND_CORNER;
                break;
            case SOUTH + WEST:
                nCell = 4 * GROUND_CORNER;
                break;
            }
        }
}

bool MapReader::ReadAreas()
{
    int nAreas = 0;
    if (!GetCount(nAreas, 32))
        return false;
    std::vector<TWMapArea> areas(nAreas);
    for (TWMapArea& area : areas)
        if (!Get(area.nID, area.nKind, area.x0, area.z0, area.x1, area.z1) || !Skip(8))
            return false;
    if (HasMore()) {
        int nNames = 0;
        DWORD nSize = 0, nWordSize = 0, nNameSize = 0;
        if (!Get(nNames, nSize, nWordSize, nNameSize) || nNames < 0 ||
            ULONGLONG(nNames) * (ULONGLONG(nWordSize) + nNameSize) > m_Stream.GetLeft())
            return false;
        TWMapArea unknown;
        for (int i = 0; i < nNames && nWordSize + nNameSize > 0; ++i)
            if (!Skip(nWordSize) || !GetText(i < nAreas ? areas[i].szName : unknown.szName, nNameSize))
                return false;
    }
    m_Map.m_vecArea = std::move(areas);
    return true;
}

/// Words that an older file lacks are -1.
template <class... Members>
bool MapReader::GetMembers(std::tuple<Members&...> members, DWORD nStored)
{
    int nWords[(sizeof(Members) + ...) / 4];
    std::fill(std::begin(nWords), std::end(nWords), -1);
    if (!GetField(nWords, sizeof nWords, nStored, 4))
        return false;
    const int* pWord = nWords;
    const auto take = [&](auto& member) {
        memcpy(&member, pWord, sizeof member);
        pWord += sizeof member / 4;
    };
    std::apply([&](auto&... member) { (take(member), ...); }, members);
    return true;
}

bool MapReader::ReadTroop(TWMapTroop& troop, int nLayout)
{
    DWORD nSize = 0;
    if (!Get(nSize) || !GetMembers(GetTroopPlace(troop), nSize))
        return false;
    if (nLayout >= 2) {
        if (!Get(nSize) || nSize < MAP_NAME_SIZE || !GetMembers(GetTroopMakeUp(troop), nSize - MAP_NAME_SIZE) ||
            !GetText(troop.szName, MAP_NAME_SIZE))
            return false;
        if (nSize < DWORD(TROOP_PART_SIZE[1])) {
            troop.nSpare26 = troop.nSpare27 = 0;
            troop.bSpare28 = 1;
        }
    } else {
        GetMembers(GetTroopMakeUp(troop), 0);
    }
    if (nLayout >= 3) {
        char szFiles[6][MAP_NAME_SIZE] = {};
        if (!Get(nSize) || !GetField(szFiles, sizeof szFiles, nSize, 0))
            return false;
        for (int i = 0; i < 6; ++i) {
            szFiles[i][MAP_NAME_SIZE - 1] = 0;
            if (BYTE(szFiles[i][0]) != 0xFF)
                memcpy(i < 5 ? troop.szUnitAI[i] : troop.szLeaderAI, szFiles[i], MAP_NAME_SIZE);
        }
    }
    WidenSide(troop.x0, troop.x1);
    WidenSide(troop.z0, troop.z1);
    return true;
}

bool MapReader::ReadTroops()
{
    int nLayout = 0, nTroops = 0;
    if (!Get(nLayout) || !GetCount(nTroops, 4))
        return false;
    std::vector<TWMapTroop> troops;
    for (int i = 0; i < nTroops; ++i)
        if (!ReadTroop(troops.emplace_back(), nLayout))
            return false;
    m_Map.m_vecTroop = std::move(troops);
    return true;
}

bool MapReader::ReadEnvironment()
{
    int nItems = 0;   // one more than there are
    DWORD nSize = 0;
    if (!Get(nItems))
        return false;
    if (nItems > 1 && (!Get(nSize) || nSize > m_Stream.GetLeft() || !m_Map.m_Env.ReadBlock(m_Stream, nSize)))
        return false;
    std::string texts[TWFileManager::STRINGS];
    for (int i = 0; i < TWFileManager::STRINGS && i + 2 < nItems; ++i) {
        if (!Get(nSize) || (nSize > 4 && nSize - 4 > m_Stream.GetLeft()))
            return false;
        texts[i].resize(nSize > 4 ? nSize - 4 : 0);
        if (!GetBytes(texts[i].data(), DWORD(texts[i].size())))
            return false;
        texts[i].resize(strlen(texts[i].c_str()));
    }
    std::move(std::begin(texts), std::end(texts), m_Map.m_String);
    if (!m_Map.GetSkySkin())
        m_Map.SetSkySkin("sky.skin");
    m_Map.SetBillboardTexture(m_Map.GetBillboardTexture());
    return true;
}

bool MapReader::ReadPoints(std::vector<TWMapPoint>& points, int nElementSize, DWORD dwColor)
{
    int nPoints = 0;
    if (m_Stream.GetLeft() < sizeof nPoints || !m_Stream.Read(&nPoints, sizeof nPoints, nElementSize) || nPoints < 0 ||
        ULONGLONG(nPoints) * sizeof(TWMapPoint) > m_Stream.GetLeft())
        return false;
    points.resize(nPoints);
    for (TWMapPoint& point : points) {
        for (float* pValue : {&point.x, &point.y, &point.z})
            m_Stream.Read(pValue, sizeof *pValue, nElementSize);
        m_Stream.Read(&point.dwColor, sizeof point.dwColor, nElementSize);
        point.dwColor = dwColor;
    }
    return true;
}

bool MapReader::ReadWater()
{
    // Behind its length this section has the lowest byte first.
    DWORD nKind = 0, nLength = 0;
    int nMeshes = 0;
    if (!Get(nKind, nLength) || !GetBytes(&nMeshes, sizeof nMeshes) || nMeshes < 0 || ULONGLONG(nMeshes) * 4 > m_Stream.GetLeft())
        return false;
    m_Map.m_vecWater.assign(nMeshes, {});
    for (std::vector<TWMapPoint>& mesh : m_Map.m_vecWater)
        if (!ReadPoints(mesh, 0, WATER_COLOR))
            return false;

    // The map has one water level, that of the last mesh.
    const auto last = std::find_if(m_Map.m_vecWater.rbegin(), m_Map.m_vecWater.rend(), [](const auto& mesh) { return !mesh.empty(); });
    if (last != m_Map.m_vecWater.rend())
        for (const float fLevel = last->front().y; std::vector<TWMapPoint> & mesh : m_Map.m_vecWater)
            for (TWMapPoint& point : mesh)
                point.y = fLevel;
    return true;
}

bool MapReader::ReadPaths()
{
    DWORD nKind = 0, nPointOffset = 0, nSize = 0;
    int nPaths = 0;
    if (!Get(nKind, nPointOffset, nSize) || nSize < MAP_NAME_SIZE || !GetCount(nPaths, nSize))
        return false;
    std::vector<TWMapPath> paths(nPaths);
    for (TWMapPath& path : paths) {
        int nWords[6] = {};
        if (!GetField(nWords, sizeof nWords, nSize - MAP_NAME_SIZE, 4) || !GetText(path.szName, MAP_NAME_SIZE))
            return false;
        path.nID = nWords[0];
        std::copy(nWords + 1, std::end(nWords), path.nValue);
    }
    if (nPointOffset > m_Stream.GetSize())
        return false;
    m_Stream.Seek(int(nPointOffset), 0);
    for (TWMapPath& path : paths)
        if (!ReadPoints(path.vecPoint, 4, PATH_COLOR))
            return false;
    m_Map.m_vecPath = std::move(paths);
    return true;
}

bool MapReader::ReadMesh(std::vector<float>& vertices, std::vector<int>& indices)
{
    int nVertices = 0, nIndices = 0;
    if (!GetCount(nVertices, 12))
        return false;
    vertices.resize(size_t(nVertices) * 3);
    if (!GetWords(vertices.data(), nVertices * 3) || !GetCount(nIndices, 4))
        return false;
    indices.resize(nIndices);
    return GetWords(indices.data(), nIndices);
}

bool MapReader::ReadLists(std::vector<std::vector<int>>& lists)
{
    int nLists = 0;
    if (!GetCount(nLists, 4))
        return false;
    lists.assign(nLists, {});
    for (std::vector<int>& list : lists) {
        int nLength = 0;
        if (!GetCount(nLength, 4))
            return false;
        list.resize(nLength);
        if (!GetWords(list.data(), nLength))
            return false;
    }
    return true;
}

bool MapReader::ReadNavigation()
{
    m_Map.m_vecAreaList.clear();
    return ReadMesh(m_Map.m_vecNavVertex, m_Map.m_vecNavIndex);
}

bool MapReader::ReadAreaLists() { return ReadLists(m_Map.m_vecAreaList); }

bool MapReader::ReadCollision() { return ReadMesh(m_Map.m_vecColVertex, m_Map.m_vecColIndex) && ReadLists(m_Map.m_vecCollisionList); }

bool MapReader::ReadUsedTypes()
{
    int nTypes = 0;
    if (!GetCount(nTypes, 4))
        return false;
    m_Map.m_vecUsedType.resize(nTypes);
    return GetWords(m_Map.m_vecUsedType.data(), nTypes);
}

bool MapReader::ReadDominantLayers()
{
    DWORD nItems = 0, nWidth = 0, nHeight = 0;
    if (!Get(nItems, nWidth, nHeight) || ULONGLONG(nWidth) * nHeight > m_Stream.GetLeft())
        return false;
    m_Map.m_nDominantWidth = int(nWidth);
    m_Map.m_nDominantHeight = int(nHeight);
    m_Map.m_vecDominant.resize(size_t(nWidth) * nHeight);
    return GetBytes(m_Map.m_vecDominant.data(), DWORD(m_Map.m_vecDominant.size())) &&
           GetWords(m_Map.m_nLayerID, int(std::size(m_Map.m_nLayerID)));
}

bool MapReader::ReadBillboards()
{
    if (m_Map.m_nBillboardBase == 0) {
        m_Map.m_vecBillboard.clear();
        return true;
    }
    int nBillboards = 0;
    if (!GetCount(nBillboards, 32))
        return false;
    for (int i = 0; i < nBillboards; ++i) {
        TWMapProp& billboard = m_Map.m_vecBillboard.emplace_back();
        if (!ReadProp(billboard, false))
            return false;
        billboard.nTypeID = int(DWORD(billboard.nTypeID) + DWORD(m_Map.m_nBillboardBase));
        if (!IsInside(billboard))
            m_Map.m_vecBillboard.pop_back();
    }
    return true;
}

bool MapReader::ReadPropCells()
{
    constexpr int nBoxFloats = 39;   // centre, axes, half extents, corners
    DWORD nCellSize = 0, nColumns = 0, nRows = 0;
    if (!Get(nCellSize, nColumns, nRows) || ULONGLONG(nColumns) * nRows > m_Stream.GetLeft())
        return false;
    m_Map.m_nPropCellsX = int(nColumns);
    m_Map.m_nPropCellsZ = int(nRows);
    m_Map.m_vecPropCell.assign(size_t(nColumns) * nRows, {});
    for (TWMapPropCell& cell : m_Map.m_vecPropCell) {
        BYTE nUsed = 0;
        float fBox[nBoxFloats];
        if (!Get(nUsed) || !GetWords(fBox, nBoxFloats))
            return false;
        cell.bUsed = nUsed != 0;
        for (int nAxis = 0; nAxis < 3; ++nAxis) {
            cell.fMin[nAxis] = fBox[15 + nAxis];           // corner 0: minus along every axis
            cell.fMax[nAxis] = fBox[15 + 7 * 3 + nAxis];   // corner 7: plus
        }
    }
    return true;
}

bool MapReader::IsConsistent() const
{
    const auto fits = [](const std::vector<int>& indices, const std::vector<float>& vertices) {
        return std::all_of(indices.begin(), indices.end(), [n = vertices.size() / 3](int i) { return i >= 0 && size_t(i) < n; });
    };
    const auto allFit = [&](const std::vector<std::vector<int>>& lists, const std::vector<float>& vertices) {
        return std::all_of(lists.begin(), lists.end(), [&](const std::vector<int>& list) { return fits(list, vertices); });
    };
    const auto hasAllCorners = [&](const std::vector<DWORD>& values) {
        return values.empty() || m_Map.m_Height.vecHeight.empty() || values.size() == m_Map.m_Height.vecHeight.size();
    };
    return hasAllCorners(m_Map.m_vecColor) && hasAllCorners(m_Map.m_vecAttr) && fits(m_Map.m_vecNavIndex, m_Map.m_vecNavVertex) &&
           allFit(m_Map.m_vecAreaList, m_Map.m_vecNavVertex) && fits(m_Map.m_vecColIndex, m_Map.m_vecColVertex) &&
           allFit(m_Map.m_vecCollisionList, m_Map.m_vecColVertex);
}
