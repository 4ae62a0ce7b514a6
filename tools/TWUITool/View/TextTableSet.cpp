#include "TextTableSet.h"

#include "twkernel.h"
#include "wintext.h"

#include <algorithm>
#include <cstdio>

CTextTableSet g_TextTableSet;

namespace {

constexpr int LOADED_LANGUAGES[] = {TwLANGUAGE_ENG, TwLANGUAGE_KOR, TwLANGUAGE_JPN};

std::string GetTablePath(int nLanguage, int nNumber)
{
    const char* szCode = CTwLanguage::GetCode(nLanguage);
    char szFile[64];
    std::snprintf(szFile, sizeof szFile, "text\\%s\\DefaultTextTable%04d_%s.txt", szCode, nNumber, szCode);
    return Kernel().GetFullName(szFile);
}

bool IsEnglish() { return g_Language.GetIndex() == TwLANGUAGE_ENG; }

}

bool CTextTableSet::Load(int nNumber)
{
    Destroy();
    bool bLoaded = false;
    for (const int nLanguage : LOADED_LANGUAGES) {
        bLoaded = m_Tables[nLanguage].emplace().Load(GetTablePath(nLanguage, nNumber).c_str());
    }
    return bLoaded;
}

bool CTextTableSet::Save(int nNumber)
{
    bool bSaved = false, bEnglish = false;
    for (const int nLanguage : LOADED_LANGUAGES) {
        if (m_Tables[nLanguage])
            bSaved = m_Tables[nLanguage]->Save(GetTablePath(nLanguage, nNumber).c_str());
        if (nLanguage == TwLANGUAGE_ENG)
            bEnglish = bSaved;
    }
    if (IsEnglish() && bEnglish)
        bSaved = GetTable()->SaveDefine(Kernel().GetFullName("text\\DefaultTextTableDefine.h"));
    return bSaved;
}

void CTextTableSet::Destroy()
{
    for (auto& table : m_Tables)
        table.reset();
}

int CTextTableSet::GetCount() { return GetTable() ? GetTable()->GetCount() : 0; }

bool CTextTableSet::GetText(int nID, int nMax, char* szOut, char* szDefineOut)
{
    return nID < ID_LIMIT && GetTable() && GetTable()->GetText(nID, nMax, szOut, szDefineOut);
}

bool CTextTableSet::GetByIndex(int i, int nMax, int* pID, char* szOut, char* szDefineOut)
{
    return GetTable() && GetTable()->GetByIndex(i, nMax, pID, szOut, szDefineOut);
}

bool CTextTableSet::HasID(int nID) { return nID < ID_LIMIT && GetTable() && GetTable()->HasID(nID); }

int CTextTableSet::FindFreeID() { return GetTable() ? GetTable()->FindFreeID(ID_LIMIT) : -1; }

/// Gives the result in the current language.
template <class Change>
bool CTextTableSet::ChangeAll(Change change)
{
    bool bChanged = false;
    for (auto& table : m_Tables) {
        const bool bResult = table && change(*table);
        if (&table == &m_Tables[g_Language.GetIndex()])
            bChanged = bResult;
    }
    return bChanged;
}

/// The same for a change that writes an English text, which each table gets in its own code page.
template <class Change>
bool CTextTableSet::ChangeAllTexts(const char* szText, Change change)
{
    const std::string utf8 = ToUtf8(szText, CTwLanguage::GetCodePage(TwLANGUAGE_ENG));
    return ChangeAll([&](TextTable& table) {
        const auto nLanguage =
            std::find_if(std::begin(m_Tables), std::end(m_Tables), [&](const auto& t) { return t && &*t == &table; }) - m_Tables;
        return change(table, EncodeText(utf8, CTwLanguage::GetCodePage(int(nLanguage))).c_str());
    });
}

bool CTextTableSet::Add(int nID, const char* szText, const char* szDefine)
{
    return IsEnglish() && nID < ID_LIMIT &&
           ChangeAllTexts(szText, [=](TextTable& table, const char* sz) { return table.Add(nID, sz, szDefine); });
}

bool CTextTableSet::Remove(int nID)
{
    return IsEnglish() && nID < ID_LIMIT && ChangeAll([=](TextTable& table) { return table.Remove(nID); });
}

bool CTextTableSet::ChangeID(int nOld, int nNew)
{
    return IsEnglish() && nOld < ID_LIMIT && nNew < ID_LIMIT && ChangeAll([=](TextTable& table) { return table.ChangeID(nOld, nNew); });
}

bool CTextTableSet::SetText(int nID, const char* szText)
{
    if (nID >= ID_LIMIT || !GetTable())
        return false;
    return IsEnglish() ? ChangeAllTexts(szText, [=](TextTable& table, const char* sz) { return table.SetText(nID, sz); })
                       : GetTable()->SetText(nID, szText);
}

bool CTextTableSet::SetDefine(int nID, const char* szDefine)
{
    return IsEnglish() && nID < ID_LIMIT && ChangeAll([=](TextTable& table) { return table.SetDefine(nID, szDefine); });
}
