#include "UnitTables.h"
#include "QmSOXFile.h"
#include "filenames.h"

void CTwUnitTables::Load(const std::string& startFolder)
{
    constexpr int nHorse = 2;   // unit type
    const CQmSOXFile table((startFolder + "\\Data\\Sox\\chardata.sox").c_str());
    m_Units = m_Horses = {{-1, "-1"}};
    m_ScriptFolder = startFolder + "\\Data\\AI\\Unit\\";
    for (int nRow = 0; nRow < table.GetRowCount(); ++nRow) {
        const SOX_CELL *pName = table.FindCell(nRow + 1, "name"), *pType = table.FindCell(nRow + 1, "unit type");
        if (!pName || !pType)
            continue;
        const std::string name = pName->GetText();
        if (name != "noname")
            (pType->GetInt() == nHorse ? m_Horses : m_Units).emplace(nRow, name);
    }
}

int CTwUnitTables::FindRow(const std::map<int, std::string>& table, const std::string& name)
{
    for (const auto& [nRow, row] : table)
        if (row == name)
            return nRow;
    return 0;
}

std::vector<std::string> CTwUnitTables::GetAIFiles(int nRow) const
{
    for (const auto* pTable : {&m_Units, &m_Horses})
        if (const auto unit = pTable->find(nRow); nRow >= 0 && unit != pTable->end())
            return FindFileNames(m_ScriptFolder + unit->second + "_*.ai");
    return {};
}
