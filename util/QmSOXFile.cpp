#include "QmSOXFile.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "wintext.h"

namespace {

constexpr int columnSlots = 128;   // always stored, whatever is in use
constexpr int nameSize = 64;
constexpr int largestText = 4095;
constexpr int largestType = 5;

}

SOX_CELL::SOX_CELL(int value) : nType(NUMBER), m_nValue(value) {}

SOX_CELL::SOX_CELL(float value) : nType(NUMBER) { memcpy(&m_nValue, &value, sizeof value); }

SOX_CELL::SOX_CELL(const char* text) : nType(TEXT), m_Text(text) {}

float SOX_CELL::GetFloat() const
{
    float value;
    memcpy(&value, &m_nValue, sizeof value);
    return value;
}

bool SOX_CELL::Read(CTwDataStream& stream)
{
    if (nType != TEXT) {
        const bool good = stream.ReadValue(m_nValue);
        m_nValue = nType == EMPTY ? 0 : m_nValue;
        return good;
    }
    SHORT length = 0;
    if (!stream.ReadValue(length) || !TwAssert(length >= 0 && length <= largestText, "tmpShort >= 0 && tmpShort < 4096") ||
        DWORD(length) > stream.GetLeft())
        return false;
    m_Text.resize(length);
    stream.Read(m_Text.data(), length, 0);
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
    CTwFileStream stream(szPath, 1);
    if (stream.IsValid() && !Load(stream))
        TwDebugPrint("%s is damaged\n", szPath);
}

CQmSOXFile::CQmSOXFile(CTwDataStream& stream) { Load(stream); }

void CQmSOXFile::Clear() { *this = CQmSOXFile(); }

bool CQmSOXFile::Load(CTwDataStream& stream)
{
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
        nColumns > columnSlots || nRows < 0)
        return false;
    for (int i = 0; i < columnSlots; ++i) {
        char name[nameSize + 1] = {};
        int nType = 0;
        if (stream.GetLeft() < nameSize || !stream.Read(name, nameSize, 0) || !stream.ReadValue(nType))
            return false;
        if (i >= nColumns)
            continue;
        if (!TwAssert(nType >= 0 && nType <= largestType, "0"))
            return false;
        AddColumn(name, nType);
    }
    for (int row = 0; row < nRows; ++row) {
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
    return true;
}

bool CQmSOXFile::Save(CTwDataStream& stream) const
{
    stream.WriteValue(m_nTableWord);
    stream.WriteValue(int(m_Columns.size()));
    stream.WriteValue(int(m_Keys.size()));
    for (size_t i = 0; i < columnSlots; ++i) {
        const Column column = i < m_Columns.size() ? m_Columns[i] : Column{"", 0};
        char name[nameSize] = {};
        CopyText(name, sizeof name, column.name.c_str());
        stream.Write(name, sizeof name, 0);
        stream.WriteValue(column.nType);
    }
    for (size_t row = 0; row < m_Keys.size(); ++row) {
        stream.WriteValue(m_Keys[row]);
        for (size_t i = 0; i < m_Columns.size(); ++i)
            m_Cells[row * m_Columns.size() + i].Write(stream);
    }
    return stream.IsValid();
}

void CQmSOXFile::AddColumn(const char* szName, int nType)
{
    TwAssert(m_Keys.empty() && m_Columns.size() < columnSlots, "a column after the rows, or too many");
    m_ColumnIndex[szName] = int(m_Columns.size());
    m_Columns.push_back({szName, nType});
}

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
    return &m_Cells[row->second * m_Columns.size() + column->second];
}
