#include "TWPropAttrFile.h"
#include "TWMapReport.h"
#include "twfilestream.h"

#include <algorithm>

static constexpr int FILE_VERSION = 100;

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
    if (!bGood) {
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
