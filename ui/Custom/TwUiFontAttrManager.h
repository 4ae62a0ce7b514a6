#pragma once

#include "TwLanguage.h"
#include "TwUiFontAttr.h"
#include "TwUiMerge.h"

#include <map>
#include <set>
#include <string>
#include <vector>

struct TwUiFontAttrInfo
{
    int nID;
    std::string Name;
    std::string Attr;      // tags: "@(reset)@(scale=1.6,1.6)"
    bool bEdit;            // the layout tool may change it
    TwUiFontAttr Values;   // of Attr

    bool operator==(const TwUiFontAttrInfo& other) const
    {
        return nID == other.nID && Name == other.Name && Attr == other.Attr && bEdit == other.bEdit;
    }
};

/// Named looks of text. Each language has its own for the same ids, in text\L\TwUiFontAttr_L.txt; lookups use the current
/// language's. Id -1 and the name "FA_DEFAULT" stand for none.
class TwUiFontAttrManager
{
public:
    bool Load();
    bool Save();   // in English with the header TwUiFontAttrID.h
    /// What the other has of these files, a language each.
    void Take(const TwUiFontAttrManager& other, const TwUiFileChoice& isChosen);
    /// See TwUiMergeTable and TwUiPartTwins.
    std::map<int, int> Merge(const TwUiFontAttrManager& base, const TwUiFontAttrManager& now, const TwUiMergeChoice& choice);

    /// Adds a look to every language and gives its id. -1: a look with the same tags has a name already.
    int AddAttr(const char* szName, const char* szAttr);
    /// Changes a look: in English for all languages, in another language for that one alone.
    void SetAttr(int nID, const TwUiFontAttr& attr);
    void SetName(int nID, const char* szName);
    void SetEdit(int nID, bool bEdit);   // of the current language
    bool Remove(int nID);

    int GetAttrID(const char* szName) const;
    const char* GetAttrName(int nID) const;
    const char* GetAttrString(int nID) const;
    const TwUiFontAttrInfo* GetAttrInfo(int nID) const;   // null: none
    int GetInfoCount() const { return int(GetList().size()); }
    const char* GetNameByIndex(int i) const;   // null: no such entry
    bool HasName(const char* szName) const;
    bool HasAttrString(const char* szAttr) const;
    bool HasID(int nID) const { return GetAttrInfo(nID) != nullptr; }

private:
    using List = std::vector<TwUiFontAttrInfo>;

    const List& GetList() const { return m_Lists[g_Language.GetIndex()]; }
    static TwUiFontAttrInfo* Find(List& list, int nID);
    static bool LoadList(const std::string& path, List& list);
    static bool SaveList(const std::string& path, List& list);

    List m_Lists[MAX_LANGAUGES];
    std::set<int> m_Removed;   // windows may still have these ids, and must not take the next look for theirs
};

extern TwUiFontAttrManager g_UiFontAttr;
