#pragma once

#include "TextTable.h"
#include "TwLanguage.h"

#include <optional>

/// The default text tables of all languages that the tool works on. Ids are below 2000. In English changes go to every language,
/// though a new text only to those that have not translated the old one; in another one only texts can be changed, and only its own.
class CTextTableSet
{
public:
    bool Load(int nNumber = 0);   // false: one of the languages cannot be read
    bool Save(int nNumber = 0);
    /// What the other has of these files, a language each.
    void Take(const CTextTableSet& other, const TwUiFileChoice& isChosen);
    /// See TwUiMergeTable.
    std::map<int, int> Merge(const CTextTableSet& base, const CTextTableSet& now, const TwUiMergeChoice& choice);
    void Destroy();
    int GetCount();

    bool GetText(int nID, int nMax, char* szOut, char* szDefineOut);
    bool GetByIndex(int i, int nMax, int* pID, char* szOut, char* szDefineOut);
    bool HasID(int nID);
    int FindFreeID();   // in all languages; -1: none

    bool Add(int nID, const char* szText, const char* szDefine);
    bool Remove(int nID);
    bool ChangeID(int nOld, int nNew);
    /// Two texts have one number: the first or the second of them gets a free one. A language that has only one of them gets the
    /// other in English.
    bool PartTwins(int nID, int nTwin);
    bool SetText(int nID, const char* szText);
    bool SetDefine(int nID, const char* szDefine);

    /// Whether the text, changed or new, fits with its define into each table that gets it.
    bool CanHold(int nID, const char* szText, const char* szDefine) const;
    bool operator==(const CTextTableSet&) const = default;

private:
    static constexpr int ID_LIMIT = 2000;

    TextTable* GetTable() { return m_Tables[g_Language.GetIndex()] ? &*m_Tables[g_Language.GetIndex()] : nullptr; }   // the current one
    template <class Change>
    bool ChangeAll(Change change);

    std::optional<TextTable> m_Tables[MAX_LANGAUGES];
};

extern CTextTableSet g_TextTableSet;
