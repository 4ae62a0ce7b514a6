/*
 * Keeps one list of text looks for each active language, where an id is meant to name the same
 * look in all of them. Adding, renaming and removing go through every list, while lookups read the
 * current language's through GetList. Values is parsed from Attr wherever Attr is set, so the two
 * agree. AddAttr appends without sorting; LoadList and SaveList sort by id, and Find therefore
 * searches from the front.
 */
#include "TwUiFontAttrManager.h"

#include "TwUiTableFile.h"
#include "tpGrammer.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>

TwUiFontAttrManager g_UiFontAttr;

namespace {

constexpr const char* NO_NAME = "FA_DEFAULT";
constexpr const char* NO_ATTR = "@(reset)";
constexpr int ACTIVE_LANGUAGES[] = {TwLANGUAGE_ENG, TwLANGUAGE_KOR, TwLANGUAGE_JPN};

std::string GetTextPath(const std::string& file) { return Kernel().GetFullName(("text\\" + file).c_str()); }

std::string GetListPath(int nLanguage)
{
    const std::string code = CTwLanguage::GetCode(nLanguage);
    return GetTextPath(code + "\\TwUiFontAttr_" + code + ".txt");
}

// Parse moves p, and what it leaves unread is dropped here; LoadList calls Parse itself to see
// that rest.
TwUiFontAttr ParseAttr(const std::string& attr)
{
    TwUiFontAttr values;
    const char* p = attr.c_str();
    values.Parse(&p);
    return values;
}

bool IsLess(const TwUiFontAttrInfo& a, const TwUiFontAttrInfo& b) { return a.nID < b.nID; }

}

bool TwUiFontAttrManager::Load()
{
    bool bLoaded = true;
    for (List& list : m_Lists)
        list.clear();
    // Removed ids may be given again after this.
    m_Removed.clear();
    // The &= still loads the other languages after one has failed.
    for (const int nLanguage : ACTIVE_LANGUAGES)
        bLoaded &= LoadList(GetListPath(nLanguage), m_Lists[nLanguage]);
    return bLoaded;
}

bool TwUiFontAttrManager::LoadList(const std::string& path, List& list)
{
    constexpr int nLineEdit = 990, nLine = 991;
    tpGrammer grammar;
    grammar.AddPattern(nLineEdit, "ID=%d,NAME=%s,EDIT=%d\nATTR=%s");
    grammar.AddPattern(nLine, "ID=%d,NAME=%s\nATTR=%s");
    grammar.LoadFile(path.c_str(), ".");
    while (const int nPattern = grammar.NextPattern()) {
        if (nPattern == -1) {
            grammar.SetDamaged();
            return false;
        }
        const bool bHasEdit = nPattern == nLineEdit;
        // EDIT takes parameter 2 when it is there and pushes the tags to 3. Without it the look
        // may be edited.
        const char* szAttr = grammar.GetParam(bHasEdit ? 3 : 2);
        const char* szRest = szAttr;
        TwUiFontAttr values;
        values.Parse(&szRest);
        // The look is kept all the same, and the file is not entered in s_damaged.
        if (*szRest)   // it would be read before each text
            TwTellFile("%s is damaged", path.c_str());
        list.push_back({grammar.GetInt(0), grammar.GetParam(1), szAttr, !bHasEdit || grammar.GetInt(2) != 0, values});
    }
    std::stable_sort(list.begin(), list.end(), IsLess);
    return true;
}

bool TwUiFontAttrManager::Save()
{
    bool bEnglish = g_Language.GetIndex() == TwLANGUAGE_ENG;
    for (const int nLanguage : ACTIVE_LANGUAGES)
        if (!SaveList(GetListPath(nLanguage), m_Lists[nLanguage]) && nLanguage == TwLANGUAGE_ENG)
            bEnglish = false;
    // The header is written only while English is current and its list was saved; SaveList has
    // sorted that list, so the defines come in id order.
    if (!bEnglish)
        return true;
    std::string header;
    for (const TwUiFontAttrInfo& info : m_Lists[TwLANGUAGE_ENG])
        header += TwUiDefineLine(info.Name, std::to_string(info.nID));
    TwUiSaveTable(GetTextPath("TwUiFontAttrID.h"), header);
    return true;
}

bool TwUiFontAttrManager::SaveList(const std::string& path, List& list)
{
    std::stable_sort(list.begin(), list.end(), IsLess);
    std::string text;
    for (const TwUiFontAttrInfo& info : list)
        text += "ID = " + std::to_string(info.nID) + ", Name = \"" + tpGrammer::Quote(info.Name.c_str()) +
                "\", EDIT = " + std::to_string(info.bEdit) + "\nAttr = \"" + tpGrammer::Quote(info.Attr.c_str()) + "\"\n\n";
    return TwUiSaveTable(path, text);
}

void TwUiFontAttrManager::Take(const TwUiFontAttrManager& other, const TwUiFileChoice& isChosen)
{
    for (const int nLanguage : ACTIVE_LANGUAGES)
        if (isChosen(GetListPath(nLanguage)))
            m_Lists[nLanguage] = other.m_Lists[nLanguage];
}

std::map<int, int> TwUiFontAttrManager::Merge(const TwUiFontAttrManager& base, const TwUiFontAttrManager& now,
                                              const TwUiMergeChoice& choice)
{
    // With this range ids from 0 up are searched from 0: if 0 to 4 are taken and both sides made a
    // different new 4, the own one becomes 5.
    constexpr int nAnyNumber = 1 << 30;
    std::vector<TwUiSides<TwUiFontAttrInfo>> languages;
    // All languages go in together, because a moved id must change in each list. The sides refer
    // to m_Lists, so the merge works in place.
    for (const int n : ACTIVE_LANGUAGES)
        languages.push_back({m_Lists[n], base.m_Lists[n], now.m_Lists[n]});
    const std::map<int, int> moved = TwUiMergeTable(languages, nAnyNumber, &TwUiFontAttrInfo::Name, choice);
    for (const auto& sides : languages)
        TwUiPartTwins(sides, &TwUiFontAttrInfo::Name);
    return moved;
}

TwUiFontAttrInfo* TwUiFontAttrManager::Find(List& list, int nID)
{
    const auto found = std::find_if(list.begin(), list.end(), [=](const TwUiFontAttrInfo& info) { return info.nID == nID; });
    return found == list.end() ? nullptr : &*found;
}

int TwUiFontAttrManager::AddAttr(const char* szName, const char* szAttr)
{
    // Tags are compared as text and in the current language alone.
    if (HasAttrString(szAttr))
        return -1;
    int nID = 0;
    // The lowest id that is neither in the current language's list nor removed: with 0, 1 and 3
    // listed and 2 removed it is 4.
    while (HasID(nID) || m_Removed.contains(nID))
        ++nID;
    // push_back may move the entries, so pointers from GetAttrInfo do not outlast this.
    for (const int nLanguage : ACTIVE_LANGUAGES)
        m_Lists[nLanguage].push_back({nID, szName, szAttr, true, ParseAttr(szAttr)});
    return nID;
}

void TwUiFontAttrManager::SetAttr(int nID, const TwUiFontAttr& attr)
{
    char szAttr[256];
    attr.Format(szAttr, true);
    for (const int nLanguage : ACTIVE_LANGUAGES) {
        TwUiFontAttrInfo* pInfo = Find(m_Lists[nLanguage], nID);
        // With Korean current only the Korean list changes; with English each list whose own bEdit
        // allows it.
        const bool bMeant = g_Language.GetIndex() == TwLANGUAGE_ENG || g_Language.GetIndex() == nLanguage;
        if (!pInfo || !bMeant || !pInfo->bEdit)
            continue;
        pInfo->Attr = szAttr;
        // Parsed from the text rather than copied from attr, so that Values matches what Save
        // writes.
        pInfo->Values = ParseAttr(szAttr);
    }
}

void TwUiFontAttrManager::SetName(int nID, const char* szName)
{
    for (const int nLanguage : ACTIVE_LANGUAGES)
        if (TwUiFontAttrInfo* pInfo = Find(m_Lists[nLanguage], nID))
            pInfo->Name = szName;
}

void TwUiFontAttrManager::SetEdit(int nID, bool bEdit)
{
    if (TwUiFontAttrInfo* pInfo = Find(m_Lists[g_Language.GetIndex()], nID))
        pInfo->bEdit = bEdit;
}

bool TwUiFontAttrManager::Remove(int nID)
{
    size_t nRemoved = 0;
    // Kept even when no list has the id; AddAttr passes over it until the next Load.
    m_Removed.insert(nID);
    for (const int nLanguage : ACTIVE_LANGUAGES)
        nRemoved += std::erase_if(m_Lists[nLanguage], [=](const TwUiFontAttrInfo& info) { return info.nID == nID; });
    return nRemoved > 0;
}

const TwUiFontAttrInfo* TwUiFontAttrManager::GetAttrInfo(int nID) const
{
    // Find wants a list it may change, but the result goes out as const.
    return nID == -1 ? nullptr : Find(const_cast<List&>(GetList()), nID);
}

int TwUiFontAttrManager::GetAttrID(const char* szName) const
{
    for (const TwUiFontAttrInfo& info : GetList())
        if (info.Name == szName)
            return info.nID;
    return -1;
}

const char* TwUiFontAttrManager::GetAttrName(int nID) const
{
    // Gives a fixed text for -1 and unknown ids, so callers need no null check.
    const TwUiFontAttrInfo* pInfo = GetAttrInfo(nID);
    return pInfo ? pInfo->Name.c_str() : NO_NAME;
}

const char* TwUiFontAttrManager::GetAttrString(int nID) const
{
    const TwUiFontAttrInfo* pInfo = GetAttrInfo(nID);
    return pInfo ? pInfo->Attr.c_str() : NO_ATTR;
}

const char* TwUiFontAttrManager::GetNameByIndex(int i) const { return i >= 0 && i < GetInfoCount() ? GetList()[i].Name.c_str() : nullptr; }

bool TwUiFontAttrManager::HasName(const char* szName) const
{
    return std::any_of(GetList().begin(), GetList().end(), [=](const TwUiFontAttrInfo& info) { return info.Name == szName; });
}

bool TwUiFontAttrManager::HasAttrString(const char* szAttr) const
{
    return std::any_of(GetList().begin(), GetList().end(), [=](const TwUiFontAttrInfo& info) { return info.Attr == szAttr; });
}
