#pragma once

#include "TextTable.h"

#include <string>

/// The game's texts in the current language: the default table up to id 1999, above it that of the stage.
class CQmTextTable
{
public:
    bool LoadDefault(int nNumber);
    /// A table's file name in any language, as a map gives it: "UserTextTable0000_KOR.txt".
    bool LoadStage(const char* szName);
    void EndStage();                    // menus do without its texts, also in languages that it lacks
    std::string GetStagePath() const;   // in the current language
    /// Reads both tables again, in the language that has been chosen. false: a file is missing, and nothing was read, or one is damaged.
    bool UpdateLanguage();

    bool GetText(int nID, int nMax, char* szOut);

private:
    struct Table
    {
        TextTable Texts;
        std::string Path;   // as loaded; the same path is not loaded again
        bool Load(const std::string& path);
    };

    std::string GetDefaultPath() const;

    Table m_Default;
    Table m_Stage;
    int m_nDefault = 0;
    std::string m_StageName;
};

extern CQmTextTable* g_TextTable;

/// Empty when the language has no such text.
std::string GetTableText(int nID);
