/*
 * Loads and saves the grids of ground marks that belong to prop types, and lays such a grid onto
 * the map's attribute cells where a prop stands. Reading fills a separate list that replaces the
 * held records only when the whole file was good. Writing leaves out records without a mark, so a
 * file that is saved and read again may hold fewer.
 */
#include "TWPropAttrFile.h"
#include "TWMapRecords.h"
#include "TWMapReport.h"
#include "TWMapTypes.h"
#include "twfilestream.h"

#include <algorithm>

static constexpr int FILE_VERSION = 100;

std::vector<TWPropAttrRecord::MapCell> TWPropAttrRecord::GetGround(const CTwCross& place, int nColumns, int nRows) const
{
    // The row depends on whether the prop can have a way through, the column is the cell's value:
    // 2 blocks the ground under an ordinary prop but is a passage on a bridge.
    constexpr GROUND_CELL kinds[2][5] = {{GROUND_OPEN, GROUND_ROUGH, GROUND_BLOCKED, GROUND_PASSAGE, GROUND_WALL},
                                         {GROUND_OPEN, GROUND_BLOCKED, GROUND_PASSAGE, GROUND_PASSAGE, GROUND_WALL}};
    constexpr float fEdge = 35;
    // A turned cell may lie across several ground cells, so its centre and four points near its
    // corners are tested. Unturned, they fall 15 to 85 into the same cell and mark just that one.
    constexpr float samples[][2] = {{0, 0}, {fEdge, fEdge}, {fEdge, -fEdge}, {-fEdge, fEdge}, {-fEdge, -fEdge}};
    const bool bHasWay = nType == PROP_TYPE_BRIDGE || nType == PROP_TYPE_GATE || nType == PROP_TYPE_CRUMBLE || nType == PROP_TYPE_WALL;
    D3DXMATRIX pose = place.GetMatrix();
    // The grid turns with the prop but its cells stay 100 wide, however large the model is.
    RemoveScale(pose);
    const CTwCross frame = pose;
    const float px = frame.m_Position.x, pz = frame.m_Position.z;
    // The grid's first cell is at the left and far end, and its rows run towards smaller z. A prop
    // at x = 1250 with nLeft = 2 starts at column 12 - 2 = 10.
    const int nFirstColumn = int(px / ATTRIBUTE_CELL_SIZE) - nLeft, nFirstRow = int(pz / ATTRIBUTE_CELL_SIZE) + nTop;
    std::vector<MapCell> ground;
    for (int i = 0; i < int(vecCell.size()); ++i) {
        const GROUND_CELL nGround = vecCell[i] < std::size(kinds[0]) ? kinds[bHasWay][vecCell[i]] : GROUND_OPEN;
        if (nGround == GROUND_OPEN)
            continue;
        const float dx = (float(nFirstColumn + i % nWidth) + 0.5f) * ATTRIBUTE_CELL_SIZE - px;
        const float dz = (float(nFirstRow - i / nWidth) + 0.5f) * ATTRIBUTE_CELL_SIZE - pz;
        const float x = px + dx * frame.m_XVector.x + dz * frame.m_ZVector.x, z = pz + dx * frame.m_XVector.z + dz * frame.m_ZVector.z;
        for (const auto& sample : samples) {
            const float fColumn = (x + sample[0]) / ATTRIBUTE_CELL_SIZE, fRow = (z + sample[1]) / ATTRIBUTE_CELL_SIZE;
            // Tested before the conversion, which would cut -0.5 to 0 and mark the map's edge.
            if (fColumn >= 0 && fRow >= 0 && fColumn < float(nColumns) && fRow < float(nRows))
                ground.push_back({int(fColumn), int(fRow), nGround});
        }
    }
    // Several samples often hit the same cell; unique removes only neighbours, so the sort must
    // come first.
    std::sort(ground.begin(), ground.end());
    ground.erase(std::unique(ground.begin(), ground.end()), ground.end());
    return ground;
}

static bool ReadRecord(CTwDataStream& stream, TWPropAttrRecord& record)
{
    DWORD nLength = 0;
    if (!stream.ReadValue(nLength) || nLength >= sizeof record.szName || nLength > stream.GetLeft())
        return false;
    if (nLength > 0)
        stream.Read(record.szName, nLength, 0);
    for (int* pNumber : {&record.nLeft, &record.nTop, &record.nRight, &record.nBottom, &record.nType, &record.nWidth, &record.nHeight})
        if (!stream.ReadValue(*pNumber))
            return false;
    // Multiplied in 64 bits, since 65536 x 65536 does not fit an int. The limit by the bytes left
    // keeps damaged sizes from causing a huge allocation.
    const LONGLONG nCells = LONGLONG(record.nWidth) * record.nHeight;
    if (record.nWidth < 0 || record.nHeight < 0 || nCells > stream.GetLeft())
        return false;
    record.vecCell.resize(nCells);
    return nCells == 0 || stream.Read(record.vecCell.data(), DWORD(nCells), 0) == nCells;
}

bool TWPropAttrFile::Read(const char* szPath)
{
    CTwFileStream stream(szPath);
    if (!stream.IsValid()) {
        MapReport("The prop attribute file %s cannot be opened.", szPath);
        return false;
    }
    int nVersion = 0, nRecords = 0;
    bool bGood = stream.ReadValue(nVersion) && stream.ReadValue(nRecords);
    std::vector<TWPropAttrRecord> records;
    for (int i = 0; i < nRecords && bGood; ++i)
        bGood = ReadRecord(stream, records.emplace_back());
    // Bytes left over after the last record also count as damage.
    if (!bGood || stream.GetLeft() > 0) {
        MapReport("The prop attribute file %s is damaged.", szPath);
        return false;
    }
    m_vecRecord = std::move(records);
    return true;
}

bool TWPropAttrFile::Write(const char* szPath) const
{
    std::vector<const TWPropAttrRecord*> marked;
    for (const TWPropAttrRecord& record : m_vecRecord)
        if (std::any_of(record.vecCell.begin(), record.vecCell.end(), [](BYTE nCell) { return nCell != 0; }))
            marked.push_back(&record);
    return TwSaveStream(szPath, [&](CTwDataStream& stream) {
        stream.WriteValue(FILE_VERSION);
        stream.WriteValue(int(marked.size()));
        for (const TWPropAttrRecord* pRecord : marked) {
            const DWORD nLength = DWORD(strlen(pRecord->szName));
            stream.WriteValue(nLength);
            stream.Write(pRecord->szName, nLength, 0);
            for (const int nNumber :
                 {pRecord->nLeft, pRecord->nTop, pRecord->nRight, pRecord->nBottom, pRecord->nType, pRecord->nWidth, pRecord->nHeight})
                stream.WriteValue(nNumber);
            stream.Write(pRecord->vecCell.data(), DWORD(pRecord->vecCell.size()), 0);
        }
    });
}
