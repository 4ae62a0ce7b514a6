#pragma once

#include <string>
#include <unordered_map>
#include <vector>

class CTwDataStream;

/// One value of a table.
struct SOX_CELL
{
    enum Type
    {
        EMPTY = 0,
        TEXT = 1,
        NUMBER = 2
    };   // 2 to 5 are numbers, whole or real as the column means them

    SOX_CELL() = default;
    SOX_CELL(int nValue);
    SOX_CELL(float fValue);
    SOX_CELL(const char* szText);

    int GetInt() const { return m_nValue; }
    float GetFloat() const;
    const char* GetText() const { return m_Text.c_str(); }   // "" for a number

    int nType = EMPTY;

private:
    friend class CQmSOXFile;
    bool Read(CTwDataStream& stream);
    void Write(CTwDataStream& stream) const;

    int m_nValue = 0;
    std::string m_Text;
};

/// A table with named columns, whose rows are found by key. Keys usually run from 1.
class CQmSOXFile
{
public:
    CQmSOXFile() = default;
    explicit CQmSOXFile(const char* szPath);   // a missing or damaged file gives an empty table
    explicit CQmSOXFile(CTwDataStream& stream);

    /// false: not a whole table; the old one stays.
    bool Load(CTwDataStream& stream);
    bool Save(CTwDataStream& stream) const;
    void Clear();

    int GetRowCount() const { return int(m_RowIndex.size()); }
    const SOX_CELL* FindCell(int nKey, const char* szColumn) const;   // null: no such row or column

    // Building a table: first all columns, at most 128, then rows with one cell for each.
    void AddColumn(const char* szName, int nType);
    void AddRow(int nKey, std::vector<SOX_CELL> cells);

private:
    bool Read(CTwDataStream& stream);

    struct Column
    {
        std::string name;
        int nType;
    };

    int m_nTableWord = -1;
    std::vector<Column> m_Columns;
    std::vector<int> m_Keys;                              // row by row
    std::vector<SOX_CELL> m_Cells;                        // row by row
    std::unordered_map<int, int> m_RowIndex;              // of a repeated key the first row
    std::unordered_map<std::string, int> m_ColumnIndex;   // of a repeated name the last column
};
