#include "QmTextTable.h"

#include "TwLanguage.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <cstdio>

CQmTextTable* g_TextTable = nullptr;

namespace {

constexpr int FIRST_STAGE_ID = 2000;

std::string GetTextPath(const std::string& file)
{
    return Kernel().GetFullName((std::string("text\\") + g_Language.GetCode() + '\\' + file).c_str());
}

}

bool CQmTextTable::Table::Load(const std::string& path)
{
    if (path == Path)
        return true;
    Path = Texts.Load(path.c_str()) ? path : "";
    return !Path.empty();
}

std::string CQmTextTable::GetDefaultPath() const
{
    char szFile[64];
    std::snprintf(szFile, sizeof szFile, "DefaultTextTable%04d_%s.txt", m_nDefault, g_Language.GetCode());
    return GetTextPath(szFile);
}

/// The stage may name its table in another language.
std::string CQmTextTable::GetStagePath() const
{
    const std::string stem = m_StageName.substr(0, m_StageName.find('.'));
    return GetTextPath(stem.substr(0, stem.size() - 3) + g_Language.GetCode() + ".txt");
}

bool CQmTextTable::LoadDefault(int nNumber)
{
    m_nDefault = nNumber;
    return m_Default.Load(GetDefaultPath());
}

bool CQmTextTable::LoadStage(const char* szName)
{
    const std::string name = szName;
    if (!TwAssert(name.substr(0, name.find('.')).size() > 3, "strlen( szName ) > 3"))
        return false;
    m_StageName = name;
    return m_Stage.Load(GetStagePath());
}

void CQmTextTable::EndStage()
{
    m_Stage = {};
    m_StageName.clear();
}

bool CQmTextTable::UpdateLanguage()
{
    const bool bHasStage = !m_StageName.empty();
    if (!TwFileExists(GetTextPath("").c_str()) || (bHasStage && !TwFileExists(GetStagePath().c_str())))
        return false;
    return m_Default.Load(GetDefaultPath()) && m_Default.Texts.GetCount() > 0 && (!bHasStage || m_Stage.Load(GetStagePath()));
}

bool CQmTextTable::GetText(int nID, int nMax, char* szOut)
{
    return (nID < FIRST_STAGE_ID ? m_Default : m_Stage).Texts.GetText(nID, nMax, szOut, nullptr);
}

std::string GetTableText(int nID)
{
    char szText[1024] = "";   // lines of the tables are no longer
    return g_TextTable && g_TextTable->GetText(nID, sizeof szText, szText) ? szText : "";
}
