/*
 * Turns a manager's records into a map or terrain file: a header, a table of offsets and then the
 * sections that the kind's mask asks for. Output goes through PutBytes or the environment's own
 * writer, and failures gather in m_bGood, so the section methods check nothing and Write returns
 * the verdict at the end. Writing is not free of side effects: the list of used types and the grid
 * of prop cells are brought up to date in the manager on the way.
 */
#include "TWMapSections.h"
#include "TWMapTypes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <set>

struct MapWriter::Section
{
    int nBit;
    void (MapWriter::*pfnWrite)();
};

// The order here is the order of the sections and of their offsets in the file. Bit 18 has no
// method, and both kinds leave it clear. A mask with a bit that is missing here would announce
// more offsets than Write collects, and the table would then be written from beyond the collected
// ones.
const MapWriter::Section MapWriter::SECTIONS[] = {
    {0, &MapWriter::WriteLayers},         {1, &MapWriter::WriteHeights},         {2, &MapWriter::WriteColors},
    {3, &MapWriter::WriteAttributes},     {4, &MapWriter::WriteLight},           {5, &MapWriter::WriteProps},
    {6, &MapWriter::WriteAttributeCells}, {7, &MapWriter::WriteAreas},           {8, &MapWriter::WriteTroops},
    {9, &MapWriter::WriteEnvironment},    {10, &MapWriter::WriteWater},          {11, &MapWriter::WritePaths},
    {12, &MapWriter::WriteNavigation},    {13, &MapWriter::WriteAreaLists},      {14, &MapWriter::WriteCollision},
    {15, &MapWriter::WriteUsedTypes},     {16, &MapWriter::WriteDominantLayers}, {17, &MapWriter::WriteBillboards},
    {19, &MapWriter::WritePropCells},
};

bool MapWriter::Write(const MapFileKind& kind)
{
    const DWORD nCount = DWORD(std::popcount(kind.dwSections));
    PutBytes(kind.szMagic, sizeof kind.szMagic);
    Put(NEWEST_MAP_VERSION, kind.dwSections, nCount);
    // The offsets are unknown until the sections are written, so zeros hold their place: 19
    // sections of a map take 76 bytes. The table is overwritten at the end and must keep this
    // size.
    const DWORD nTable = m_Stream.Tell();
    std::vector<DWORD> offsets(nCount);
    PutWords(offsets.data(), nCount);
    offsets.clear();
    for (const Section& section : SECTIONS)
        if (kind.dwSections >> section.nBit & 1) {
            offsets.push_back(m_Stream.Tell());
            (this->*section.pfnWrite)();
        }
    const DWORD nEnd = m_Stream.Tell();
    m_Stream.Seek(int(nTable), 0);
    PutWords(offsets.data(), nCount);
    // The stream is left behind the last section, not behind the table.
    m_Stream.Seek(int(nEnd), 0);
    return m_bGood;
}

void MapWriter::PutBytes(const void* pData, size_t nBytes, int nElementSize)
{
    // Empty lists are normal and their data pointer may be null, so they must not count as a
    // failed write.
    if (nBytes == 0)
        return;
    const DWORD nStart = m_Stream.Tell();
    // A short write is caught by the distance that the stream moved. One failure keeps m_bGood
    // false, though later writes still run.
    m_bGood &= m_Stream.Write(pData, DWORD(nBytes), nElementSize) != 0 && m_Stream.Tell() - nStart == nBytes;
}

void MapWriter::WriteLayers()
{
    for (const auto& szLayer : m_Map.m_szLayer) {
        // The length stops at the field's size if no terminator is found, and the terminator
        // itself is not stored.
        const DWORD nLength = DWORD(strnlen(szLayer, sizeof szLayer));
        Put(nLength);
        PutBytes(szLayer, nLength);
    }
    Put(DWORD(sizeof m_Map.m_nLayerTail));
    PutBytes(m_Map.m_nLayerTail, sizeof m_Map.m_nLayerTail);
}

void MapWriter::WriteHeights()
{
    const TWHeightMap& map = m_Map.m_Height;
    const size_t nBytes = map.vecHeight.size() * sizeof(short);
    Put(map.nCellsX, map.nCellsZ, DWORD(nBytes));
    PutBytes(map.vecHeight.data(), nBytes, sizeof(short));
}

void MapWriter::WriteCornerValues(std::vector<DWORD> values, DWORD dwDefault)
{
    // The file needs one value for each corner of the height map, so 2 x 2 cells need 9 values or
    // 36 bytes. Missing ones get the default and surplus ones are cut. The list is passed by
    // value, so the manager's own stays as it is.
    values.resize(m_Map.m_Height.vecHeight.size(), dwDefault);
    Put(m_Map.m_Height.nCellsX, m_Map.m_Height.nCellsZ, DWORD(values.size() * sizeof(DWORD)));
    PutWords(values.data(), values.size());
}

void MapWriter::WriteColors() { WriteCornerValues(m_Map.m_vecColor, 0xFFFFFFFF); }

void MapWriter::WriteAttributes() { WriteCornerValues(m_Map.m_vecAttr, 0); }

void MapWriter::WriteLight()
{
    for (const D3DXVECTOR4* pRow :
         {&m_Map.m_Light.m_XVector, &m_Map.m_Light.m_YVector, &m_Map.m_Light.m_ZVector, &m_Map.m_Light.m_Position})
        Put(pRow->x, pRow->y, pRow->z);
    Put(int(std::size(m_Map.m_dwLightColor)));
    // Each colour takes five words, with its channels spread out between 255 and 0; the top byte
    // of dwColor is not written.
    for (const DWORD dwColor : m_Map.m_dwLightColor)
        Put(DWORD(255), DWORD(GetRValue(dwColor)), DWORD(GetGValue(dwColor)), DWORD(GetBValue(dwColor)), DWORD(0));
}

// The type is passed separately because billboards are stored with a number relative to their
// base, while props keep their own.
void MapWriter::WriteProp(const TWMapProp& prop, int nTypeID)
{
    Put(prop.nID, prop.nObject, nTypeID, prop.x, prop.y, prop.z, prop.dwTransform, prop.nHalfX, prop.nHalfZ);
}

void MapWriter::WriteProps()
{
    const std::vector<TWMapProp>& props = m_Map.m_vecProp;
    Put(int(props.size()));
    for (const TWMapProp& prop : props)
        WriteProp(prop, prop.nTypeID);
    // The record size covers name, text and parameters, 32 + 64 + 32 bytes, but not the index in
    // front of them.
    Put(int(std::count_if(props.begin(), props.end(), [](const TWMapProp& prop) { return prop.szName[0] != 0; })), PROP_NAME_RECORD_SIZE);
    for (size_t i = 0; i < props.size(); ++i)
        if (props[i].szName[0]) {
            // The link to the prop is its position in the list just written, not its nID, so both
            // loops must run over the same order.
            Put(int(i));
            PutBytes(props[i].szName, sizeof props[i].szName);
            PutBytes(props[i].szText, sizeof props[i].szText);
            PutWords(props[i].nParam, std::size(props[i].nParam));
        }
    Put(END_MARKER);
}

void MapWriter::WriteAttributeCells()
{
    std::vector<BYTE> cells = m_Map.m_vecAttrCell;
    // Only the low four bits are stored: 0x35 becomes 5. This works on a copy, so the manager
    // keeps its corner codes.
    for (BYTE& nCell : cells)
        nCell &= 15;   // without the corner codes
    Put(1, m_Map.m_nAttrWidth, m_Map.m_nAttrHeight);
    PutBytes(cells.data(), cells.size());
}

void MapWriter::WriteAreas()
{
    const int nAreas = int(m_Map.m_vecArea.size());
    Put(nAreas);
    for (const TWMapArea& area : m_Map.m_vecArea)
        Put(area.nID, area.nKind, area.x0, area.z0, area.x1, area.z1, 0, 0);
    Put(nAreas, MAP_NAME_SIZE, 0, MAP_NAME_SIZE);
    // Names carry no ID and belong to the areas by position alone.
    for (const TWMapArea& area : m_Map.m_vecArea)
        PutBytes(area.szName, sizeof area.szName);
}

void MapWriter::WriteTroops()
{
    Put(TROOP_LAYOUT, int(m_Map.m_vecTroop.size()));
    for (const TWMapTroop& troop : m_Map.m_vecTroop) {
        // Writes each member whole, arrays included, as 4-byte elements. The sizes put before the
        // parts are constants, so a member added to a tuple must change them too: the second part
        // is 29 words and a name, 116 + 32 = 148 bytes.
        const auto putAll = [this](const auto&... member) { (PutBytes(&member, sizeof member, 4), ...); };
        Put(TROOP_PART_SIZE[0]);
        std::apply(putAll, GetTroopPlace(troop));
        Put(TROOP_PART_SIZE[1]);
        std::apply(putAll, GetTroopMakeUp(troop));
        PutBytes(troop.szName, sizeof troop.szName);
        Put(TROOP_PART_SIZE[2]);
        PutBytes(troop.szUnitAI, sizeof troop.szUnitAI);
        PutBytes(troop.szLeaderAI, sizeof troop.szLeaderAI);
    }
}

void MapWriter::WriteEnvironment()
{
    Put(TWFileManager::STRINGS + 2, TWEnvironment::BLOCK_SIZE);   // one more than the items that follow
    m_bGood &= m_Map.m_Env.WriteBlock(m_Stream);
    for (const std::string& text : m_Map.m_String) {
        // A text is stored with its terminator, and the number before it counts 4 more than the
        // bytes that follow: "abc" takes 4 bytes and is announced as 8, an empty text as 4 with no
        // bytes.
        const DWORD nBytes = text.empty() ? 0 : DWORD(text.size()) + 1;
        Put(nBytes + 4);
        PutBytes(text.c_str(), nBytes);
    }
}

void MapWriter::WriteWater()
{
    const auto putNative = [this](DWORD nValue) { PutBytes(&nValue, sizeof nValue); };
    // One mesh of three points gives 12 + 4 + 3 x 16 = 64. The sum must follow the layout written
    // below.
    DWORD nLength = 3 * sizeof(DWORD);   // itself, the count of meshes and the marker
    for (const std::vector<TWMapPoint>& mesh : m_Map.m_vecWater)
        nLength += DWORD(sizeof(DWORD) + mesh.size() * sizeof(TWMapPoint));
    Put(DWORD(2), nLength);
    putNative(DWORD(m_Map.m_vecWater.size()));
    for (const std::vector<TWMapPoint>& mesh : m_Map.m_vecWater) {
        putNative(DWORD(mesh.size()));
        for (const TWMapPoint& point : mesh) {
            for (const float fValue : {point.x, point.y, point.z})
                PutBytes(&fValue, sizeof fValue);
            putNative(WATER_COLOR);
        }
    }
    putNative(END_MARKER);
    putNative(0);
}

void MapWriter::WritePaths()
{
    const DWORD nPaths = DWORD(m_Map.m_vecPath.size());
    // Position of the first point list, reckoned before anything is written: the four words here
    // and then all path records. With two paths at position 1000 it is 1000 + 16 + 2 x 56 = 1128.
    const DWORD nPoints = m_Stream.Tell() + 4 * sizeof(DWORD) + nPaths * PATH_RECORD_SIZE;
    Put(DWORD(1), nPoints, PATH_RECORD_SIZE, nPaths);
    for (const TWMapPath& path : m_Map.m_vecPath) {
        Put(path.nID);
        PutWords(path.nValue, std::size(path.nValue));
        PutBytes(path.szName, sizeof path.szName);
    }
    for (const TWMapPath& path : m_Map.m_vecPath) {
        Put(int(path.vecPoint.size()));
        for (const TWMapPoint& point : path.vecPoint)
            Put(point.x, point.y, point.z, PATH_COLOR);
    }
}

void MapWriter::WriteMesh(const std::vector<float>& vertices, const std::vector<int>& indices)
{
    // Vertices are counted in threes of floats, but indices one by one.
    Put(int(vertices.size() / 3));
    PutWords(vertices.data(), vertices.size());
    PutCounted(indices);
}

void MapWriter::WriteLists(const std::vector<std::vector<int>>& lists)
{
    Put(int(lists.size()));
    for (const std::vector<int>& list : lists)
        PutCounted(list);
}

void MapWriter::WriteNavigation() { WriteMesh(m_Map.m_vecNavVertex, m_Map.m_vecNavIndex); }

void MapWriter::WriteAreaLists() { WriteLists(m_Map.m_vecAreaList); }

void MapWriter::WriteCollision()
{
    WriteMesh(m_Map.m_vecColVertex, m_Map.m_vecColIndex);
    WriteLists(m_Map.m_vecCollisionList);
}

void MapWriter::WriteUsedTypes()
{
    // The set sorts the types and drops repeats, so 5, 2, 5 becomes 2, 5. Billboards enter with
    // their full type, not the relative one that WriteBillboards stores.
    std::set<int> types;
    for (const auto* pList : {&m_Map.m_vecProp, &m_Map.m_vecBillboard})
        for (const TWMapProp& prop : *pList)
            types.insert(prop.nTypeID);
    m_Map.m_vecUsedType.assign(types.begin(), types.end());
    PutCounted(m_Map.m_vecUsedType);
}

void MapWriter::WriteDominantLayers()
{
    Put(2, m_Map.m_nDominantWidth, m_Map.m_nDominantHeight);
    PutBytes(m_Map.m_vecDominant.data(), m_Map.m_vecDominant.size());
    PutWords(m_Map.m_nLayerID, std::size(m_Map.m_nLayerID));
}

void MapWriter::WriteBillboards()
{
    // Billboards off the terrain are left out, and the count must be known before the first
    // record. The far edge is already outside: with 10 cells, x = 2000 is dropped.
    std::vector<const TWMapProp*> inside;
    for (const TWMapProp& billboard : m_Map.m_vecBillboard)
        if (billboard.x >= 0 && billboard.x < m_Map.m_Height.nCellsX * MAP_CELL_SIZE && billboard.z >= 0 &&
            billboard.z < m_Map.m_Height.nCellsZ * MAP_CELL_SIZE)
            inside.push_back(&billboard);
    Put(int(inside.size()));
    for (const TWMapProp* pBillboard : inside)
        WriteProp(*pBillboard, pBillboard->nTypeID - m_Map.m_nBillboardBase);
}

void MapWriter::BuildPropCells()
{
    // A prop cell spans ten map cells, and a started one counts: 25 map cells need 3.
    const auto countCells = [](int nMapCells) { return int(std::ceil(nMapCells * MAP_CELL_SIZE / PROP_CELL_SIZE)); };
    const int nColumns = countCells(m_Map.m_Height.nCellsX), nRows = countCells(m_Map.m_Height.nCellsZ);
    // Without a function for boxes, the present ones are better than any that could be made from
    // places alone, so they stay while the grid still fits.
    if (!m_Map.m_GetPropBox && m_Map.m_nPropCellsX == nColumns && m_Map.m_nPropCellsZ == nRows)
        return;
    m_Map.m_nPropCellsX = nColumns;
    m_Map.m_nPropCellsZ = nRows;
    m_Map.m_vecPropCell.assign(size_t(nColumns) * nRows, {});
    // Without cells the clamps below would have an upper limit of -1, and there would be no cell
    // to index.
    if (m_Map.m_vecPropCell.empty())
        return;
    for (const TWMapProp& prop : m_Map.m_vecProp) {
        float fMin[3] = {prop.x, prop.y, prop.z}, fMax[3] = {prop.x, prop.y, prop.z};
        if (m_Map.m_GetPropBox)
            m_Map.m_GetPropBox(prop, fMin, fMax);
        // A prop belongs to the one cell of its place, even if its box reaches further. Places off
        // the map go to the nearest edge cell: with two columns, x = 4100 gives 2.05, clamped to
        // 1.
        const int nColumn = int(std::clamp(prop.x / PROP_CELL_SIZE, 0.0f, nColumns - 1.0f));
        const int nRow = int(std::clamp(prop.z / PROP_CELL_SIZE, 0.0f, nRows - 1.0f));
        TWMapPropCell& cell = m_Map.m_vecPropCell[size_t(nRow) * nColumns + nColumn];
        for (int nAxis = 0; nAxis < 3; ++nAxis) {
            // The first prop sets the box outright, otherwise the zeros of a new cell would
            // stretch it to the origin.
            cell.fMin[nAxis] = cell.bUsed ? std::min(cell.fMin[nAxis], fMin[nAxis]) : fMin[nAxis];
            cell.fMax[nAxis] = cell.bUsed ? std::max(cell.fMax[nAxis], fMax[nAxis]) : fMax[nAxis];
        }
        cell.bUsed = true;
    }
}

// Writes 39 floats: the centre, three axes, half the extents and eight corners. An unused cell
// that was built here has zeros throughout, so every cell takes the same space.
void MapWriter::WriteBox(const TWMapPropCell& cell)
{
    const float *fMin = cell.fMin, *fMax = cell.fMax;
    for (int nAxis = 0; nAxis < 3; ++nAxis)
        Put((fMin[nAxis] + fMax[nAxis]) / 2);
    for (int i = 0; i < 9; ++i)
        Put(cell.bUsed && i % 4 == 0 ? 1.0f : 0.0f);   // the world's axes
    for (int nAxis = 0; nAxis < 3; ++nAxis)
        Put((fMax[nAxis] - fMin[nAxis]) / 2);
    // Each bit of the corner's number picks the high or low end of one axis: corner 5, binary 101,
    // has the highest x, the lowest y and the highest z.
    for (int nCorner = 0; nCorner < 8; ++nCorner)
        for (int nAxis = 0; nAxis < 3; ++nAxis)
            Put(nCorner >> nAxis & 1 ? fMax[nAxis] : fMin[nAxis]);
}

void MapWriter::WritePropCells()
{
    BuildPropCells();
    Put(DWORD(PROP_CELL_SIZE), m_Map.m_nPropCellsX, m_Map.m_nPropCellsZ);
    for (const TWMapPropCell& cell : m_Map.m_vecPropCell) {
        Put(BYTE(cell.bUsed));
        WriteBox(cell);
    }
}
