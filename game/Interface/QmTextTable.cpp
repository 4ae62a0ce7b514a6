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
    return CTwKernel::GetInstance()->GetFullName((std::string("text\\") + g_Language.GetCode() + '\\' + file).c_str());
}

}

bool CQmTextTable::Table::Load(const std::string& path)
{
    if (path == Path)
        return true;
    Path = Texts.Load(path.c_str()) ? path : "";
    return !Path.empty();
}

bool CQmTextTable::LoadDefault(int nNumber)
{
    char szFile[64];
    m_nDefault = nNumber;
    std::snprintf(szFile, sizeof szFile, "DefaultTextTable%04d_%s.txt", nNumber, g_Language.GetCode());
    return m_Default.Load(GetTextPath(szFile));
}

bool CQmTextTable::LoadStage(const char* szName)
{
    const std::string name = szName;
    const std::string stem = name.substr(0, name.find('.'));
    if (!TwAssert(stem.size() > 3, "strlen( szName ) > 3"))
        return false;
    m_StageName = name;
    return m_Stage.Load(GetTextPath(stem.substr(0, stem.size() - 3) + g_Language.GetCode() + ".txt"));
}

bool CQmTextTable::UpdateLanguage() { return LoadDefault(m_nDefault) && (m_StageName.empty() || LoadStage(m_StageName.c_str())); }

bool CQmTextTable::GetText(int nID, int nMax, char* szOut)
{
    return (nID < FIRST_STAGE_ID ? m_Default : m_Stage).Texts.GetText(nID, nMax, szOut, nullptr);
}
