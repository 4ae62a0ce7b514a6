/*
 * Holds a table of typed cells in memory and converts it to and from a binary stream. Loading and
 * building go through the same AddColumn and AddRow, which also fill the indexes that FindCell
 * uses. Cells lie row by row in one vector, so the number of columns has to be final before the
 * first row. The type is stored with the column and not with the cells, and it decides how their
 * bytes are read.
 */
#include "QmSOXFile.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "wintext.h"

namespace {

constexpr int COLUMN_SLOTS = 128;   // always stored, whatever is in use
constexpr int NAME_SIZE = 64;
constexpr int LARGEST_TEXT = 4095;
constexpr int LARGEST_TYPE = 5;

}

SOX_CELL::SOX_CELL(int nValue) : nType(NUMBER), m_nValue(nValue) {}

SOX_CELL::SOX_CELL(float fValue) : nType(NUMBER) { memcpy(&m_nValue, &fValue, sizeof fValue); }

SOX_CELL::SOX_CELL(const char* szText) : nType(TEXT), m_Text(szText) {}

float SOX_CELL::GetFloat() const
{
    float fValue;
    memcpy(&fValue, &m_nValue, sizeof fValue);
    return fValue;
}

// nType has to be set first. An empty cell still takes four bytes in the file, whose value is
// dropped.
bool SOX_CELL::Read(CTwDataStream& stream)
{
    if (nType != TEXT) {
        const bool bGood = stream.ReadValue(m_nValue);
        m_nValue = nType == EMPTY ? 0 : m_nValue;
        return bGood;
    }
    SHORT nLength = 0;
    if (!stream.ReadValue(nLength) || !TwAssert(nLength >= 0 && nLength <= LARGEST_TEXT, "tmpShort >= 0 && tmpShort < 4096") ||
        DWORD(nLength) > stream.GetLeft())
        return false;
    m_Text.resize(nLength);
    stream.Read(m_Text.data(), nLength, 0);
    // Cuts at the first zero byte, so that the size Write stores agrees with GetText.
    m_Text.resize(strlen(m_Text.c_str()));
    return true;
}

void SOX_CELL::Write(CTwDataStream& stream) const
{
    if (nType != TEXT) {
        stream.WriteValue(m_nValue);
        return;
    }
    stream.WriteValue(SHORT(m_Text.size()));
    stream.Write(m_Text.data(), DWORD(m_Text.size()), 0);
}

CQmSOXFile::CQmSOXFile(const char* szPath)
{
    CTwFileStream stream(szPath);
    if (stream.IsValid() && !Load(stream))
        TwTellFile("%s is damaged", szPath);
}

CQmSOXFile::CQmSOXFile(CTwDataStream& stream) { Load(stream); }

void CQmSOXFile::Clear() { *this = CQmSOXFile(); }

bool CQmSOXFile::Load(CTwDataStream& stream)
{
    // Read adds to the object it is called on, so it needs a fresh one.
    CQmSOXFile loaded;
    if (!stream.IsValid() || !loaded.Read(stream))
        return false;
    *this = std::move(loaded);
    return true;
}

bool CQmSOXFile::Read(CTwDataStream& stream)
{
    int nColumns = 0, nRows = 0;
    if (!stream.ReadValue(m_nTableWord) || !stream.ReadValue(nColumns) || !stream.ReadValue(nRows) || nColumns < 0 ||
        nColumns > COLUMN_SLOTS || nRows < 0)
        return false;
    for (int i = 0; i < COLUMN_SLOTS; ++i) {
        char szName[NAME_SIZE + 1] = {};
        int nType = 0;
        if (stream.GetLeft() < NAME_SIZE || !stream.Read(szName, NAME_SIZE, 0) || !stream.ReadValue(nType))
            return false;
        // Unused slots are read too, to bring the stream to the rows; the head takes 12 + 128 * 68
        // = 8716 bytes in any case.
        if (i >= nColumns)
            continue;
        if (!TwAssert(nType >= 0 && nType <= LARGEST_TYPE, "0"))
            return false;
        AddColumn(szName, nType);
    }
    for (int nRow = 0; nRow < nRows; ++nRow) {
        int nKey = 0;
        if (!stream.ReadValue(nKey))
            return false;
        std::vector<SOX_CELL> cells(nColumns);
        for (int i = 0; i < nColumns; ++i) {
            cells[i].nType = m_Columns[i].nType;
            if (!cells[i].Read(stream))
                return false;
        }
        AddRow(nKey, std::move(cells));
    }
    // Bytes after the last row make the table invalid.
    return stream.GetLeft() == 0;
}

bool CQmSOXFile::Save(CTwDataStream& stream) const
{
    stream.WriteValue(m_nTableWord);
    stream.WriteValue(int(m_Columns.size()));
    // Counts repeated keys as well, unlike GetRowCount, because all their rows are written.
    stream.WriteValue(int(m_Keys.size()));
    for (size_t i = 0; i < COLUMN_SLOTS; ++i) {
        const Column column = i < m_Columns.size() ? m_Columns[i] : Column{"", 0};
        char szPadded[NAME_SIZE] = {};
        CopyText(szPadded, sizeof szPadded, column.name.c_str());
        stream.Write(szPadded, sizeof szPadded, 0);
        stream.WriteValue(column.nType);
    }
    for (size_t nRow = 0; nRow < m_Keys.size(); ++nRow) {
        stream.WriteValue(m_Keys[nRow]);
        for (size_t i = 0; i < m_Columns.size(); ++i)
            m_Cells[nRow * m_Columns.size() + i].Write(stream);
    }
    return stream.IsValid();
}

void CQmSOXFile::AddColumn(const char* szName, int nType)
{
    TwAssert(m_Keys.empty() && m_Columns.size() < COLUMN_SLOTS, "a column after the rows, or too many");
    m_ColumnIndex[szName] = int(m_Columns.size());
    m_Columns.push_back({szName, nType});
}

// Missing cells become empty or 0 and surplus ones are dropped. The column's type replaces that of
// the cell, so a text given to a column of numbers is saved as 0.
void CQmSOXFile::AddRow(int nKey, std::vector<SOX_CELL> cells)
{
    cells.resize(m_Columns.size());
    m_RowIndex.try_emplace(nKey, int(m_Keys.size()));
    m_Keys.push_back(nKey);
    for (size_t i = 0; i < cells.size(); ++i) {
        cells[i].nType = m_Columns[i].nType;
        m_Cells.push_back(std::move(cells[i]));
    }
}

const SOX_CELL* CQmSOXFile::FindCell(int nKey, const char* szColumn) const
{
    const auto row = m_RowIndex.find(nKey);
    const auto column = m_ColumnIndex.find(szColumn);
    if (row == m_RowIndex.end() || column == m_ColumnIndex.end())
        return nullptr;
    // With 5 columns, row 2 and column 3 are at 2 * 5 + 3 = 13, all counted from 0. The pointer
    // holds until rows are added or the table is replaced.
    return &m_Cells[row->second * m_Columns.size() + column->second];
}
