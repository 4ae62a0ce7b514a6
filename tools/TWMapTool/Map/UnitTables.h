#pragma once
#include <map>
#include <string>
#include <vector>

/// The game's units, and the AI scripts that each can have, for the lists of the troop pane.
class CTwUnitTables
{
public:
    void Load(const std::string& startFolder);

    /// Row number to name, with "-1" for -1. Horses have a table of their own.
    const std::map<int, std::string>& GetUnits() const { return m_Units; }
    const std::map<int, std::string>& GetHorses() const { return m_Horses; }
    static int FindRow(const std::map<int, std::string>& table, const std::string& name);   // 0: not there
    std::vector<std::string> GetAIFiles(int nRow) const;                                    // that are there now; empty for -1

private:
    std::map<int, std::string> m_Units, m_Horses;
    std::string m_ScriptFolder;
};
