#include "UnitTables.h"
#include "QmSOXFile.h"
#include "filenames.h"

void CTwUnitTables::Load(const std::string& startFolder)
{
    constexpr int nHorse = 2;   // unit type
    const CQmSOXFile table((startFolder + "\\Data\\Sox\\chardata.sox").c_str());
    m_Units = m_Horses = {{-1, "-1"}};
    m_AIFiles.assign(size_t(table.GetRowCount()), {});
    for (int nRow = 0; nRow < table.GetRowCount(); ++nRow) {
        const SOX_CELL *pName = table.FindCell(nRow + 1, "name"), *pType = table.FindCell(nRow + 1, "unit type");
        if (!pName || !pType)
            continue;
        const std::string name = pName->GetText();
        if (name != "noname")
            (pType->GetInt() == nHorse ? m_Horses : m_Units).emplace(nRow, name);
        m_AIFiles[size_t(nRow)] = FindFileNames(startFolder + "\\Data\\AI\\Unit\\" + name + "_*.ai");
    }
}

int CTwUnitTables::FindRow(const std::map<int, std::string>& table, const std::string& name)
{
    for (const auto& [nRow, row] : table)
        if (row == name)
            return nRow;
    return 0;
}

const std::vector<std::string>& CTwUnitTables::GetAIFiles(int nRow) const
{
    static const std::vector<std::string> none;
    return nRow >= 0 && size_t(nRow) < m_AIFiles.size() ? m_AIFiles[size_t(nRow)] : none;
}
