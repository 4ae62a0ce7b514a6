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
    bool bLoaded = true;
    for (const int nLanguage : LOADED_LANGUAGES)
        bLoaded &= m_Tables[nLanguage].emplace().Load(GetTablePath(nLanguage, nNumber).c_str());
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

void CTextTableSet::Take(const CTextTableSet& other, const TwUiFileChoice& isChosen)
{
    for (const int nLanguage : LOADED_LANGUAGES)
        if (isChosen(GetTablePath(nLanguage, 0)))
            m_Tables[nLanguage] = other.m_Tables[nLanguage];
}

std::map<int, int> CTextTableSet::Merge(const CTextTableSet& base, const CTextTableSet& now, const TwUiMergeChoice& choice)
{
    std::vector<TwUiSides<TextTable::Entry>> languages;
    for (const int n : LOADED_LANGUAGES)
        if (m_Tables[n] && base.m_Tables[n] && now.m_Tables[n])
            languages.push_back(m_Tables[n]->GetSides(*base.m_Tables[n], *now.m_Tables[n]));
    const std::map<int, int> moved = TwUiMergeTable(languages, ID_LIMIT, &TextTable::Entry::Text, choice);
    for (const auto& sides : languages)
        TwUiPartTwins(sides, &TextTable::Entry::Define);
    return moved;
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

int CTextTableSet::FindFreeID()
{
    const auto isTaken = [this](int nID) {
        return std::any_of(std::begin(m_Tables), std::end(m_Tables), [nID](auto& table) { return table && table->HasID(nID); });
    };
    int nID = 0;
    while (nID < ID_LIMIT && isTaken(nID))
        ++nID;
    return nID < ID_LIMIT ? nID : -1;
}

/// Gives the result in the current language.
template <class Change>
bool CTextTableSet::ChangeAll(Change change)
{
    bool bChanged = false;
    for (int nLanguage = 0; nLanguage < MAX_LANGAUGES; ++nLanguage) {
        const bool bResult = m_Tables[nLanguage] && change(*m_Tables[nLanguage], nLanguage);
        if (nLanguage == g_Language.GetIndex())
            bChanged = bResult;
    }
    return bChanged;
}

/// An English text in the code page of a language.
static std::string EncodeFor(int nLanguage, const std::string& text)
{
    return EncodeText(ToUtf8(text.c_str(), CTwLanguage::GetCodePage(TwLANGUAGE_ENG)), CTwLanguage::GetCodePage(nLanguage));
}

bool CTextTableSet::Add(int nID, const char* szText, const char* szDefine)
{
    return IsEnglish() && nID < ID_LIMIT &&
           ChangeAll([=](TextTable& table, int nLanguage) { return table.Add(nID, EncodeFor(nLanguage, szText).c_str(), szDefine); });
}

bool CTextTableSet::Remove(int nID)
{
    return IsEnglish() && nID < ID_LIMIT && ChangeAll([=](TextTable& table, int) { return table.Remove(nID); });
}

bool CTextTableSet::ChangeID(int nOld, int nNew)
{
    return IsEnglish() && nOld < ID_LIMIT && nNew < ID_LIMIT &&
           ChangeAll([=](TextTable& table, int) { return table.ChangeID(nOld, nNew); });
}

bool CTextTableSet::PartTwins(int nID, int nTwin)
{
    const int nNew = FindFreeID();
    if (!IsEnglish() || nNew == -1 || !ChangeAll([=](TextTable& table, int) { return table.ChangeID(nID, nNew, nTwin); }))
        return false;
    for (const int n : {nID, nNew}) {
        char szText[2000], szDefine[2000];
        GetText(n, sizeof szText, szText, szDefine);
        Add(n, szText, szDefine);
    }
    return true;
}

bool CTextTableSet::SetText(int nID, const char* szText)
{
    const std::string* pText = nID < ID_LIMIT && GetTable() ? GetTable()->FindText(nID) : nullptr;
    if (!pText)
        return false;
    if (!IsEnglish())
        return GetTable()->SetText(nID, szText);
    return ChangeAll([&, old = *pText](TextTable& table, int nLanguage) {
        const std::string* pThere = table.FindText(nID);
        return pThere && *pThere == EncodeFor(nLanguage, old) && table.SetText(nID, EncodeFor(nLanguage, szText).c_str());
    });
}

bool CTextTableSet::SetDefine(int nID, const char* szDefine)
{
    return IsEnglish() && nID < ID_LIMIT && ChangeAll([=](TextTable& table, int) { return table.SetDefine(nID, szDefine); });
}

bool CTextTableSet::CanHold(int nID, const char* szText, const char* szDefine) const
{
    CTextTableSet after = *this;
    if (!after.Add(nID, szText, szDefine)) {
        after.SetText(nID, szText);
        after.SetDefine(nID, szDefine);
    }
    return std::all_of(std::begin(after.m_Tables), std::end(after.m_Tables),
                       [nID](const auto& table) { return !table || table->Fits(nID); });
}
