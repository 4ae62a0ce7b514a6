#pragma once

#include "TwUiMerge.h"

#include <string>
#include <vector>

/// The texts of one language by number, in the order of their numbers; what is added is kept as the file will give it back. A second text
/// can name the number in a header. The file is text in the language's code page; its name ends in the language:
/// "DefaultTextTable0000_KOR.txt".
class TextTable
{
public:
    bool Load(const char* szPath);
    bool Save(const char* szPath);   // false: the old file stays
    bool SaveDefine(const char* szPath);
    void Destroy();
    int GetCount() const { return int(m_Entries.size()); }

    // At most nMax bytes with the closing zero. szDefineOut may be null.
    /// false: no such text; szOut says so.
    bool GetText(int nID, int nMax, char* szOut, char* szDefineOut);
    bool GetByIndex(int i, int nMax, int* pID, char* szOut, char* szDefineOut);
    const std::string* FindText(int nID) const;   // null: no such text
    bool HasID(int nID);
    int FindFreeID(int nLimit);   // below the limit; -1: none

    // false: the number is taken, or there is none
    bool Add(int nID, const char* szText, const char* szDefine);
    bool Remove(int nID);
    bool ChangeID(int nOld, int nNew, int nTwin = 0);   // of several texts with this number the one at that place
    bool SetText(int nID, const char* szText);
    bool SetDefine(int nID, const char* szDefine);
    /// Whether the reader takes the text's line, with its number and define, as one.
    bool Fits(int nID) const;
    bool operator==(const TextTable&) const = default;

    struct Entry
    {
        int nID;
        std::string Text;
        std::string Define;
        bool operator==(const Entry&) const = default;
    };
    TwUiSides<Entry> GetSides(const TextTable& base, const TextTable& now) { return {m_Entries, base.m_Entries, now.m_Entries}; }

private:
    std::string GetLine(const Entry& entry) const;   // of the file
    const Entry* Find(int nID) const;
    Entry* Find(int nID) { return const_cast<Entry*>(static_cast<const TextTable*>(this)->Find(nID)); }
    void Sort();

    std::vector<Entry> m_Entries;   // sorted by id
    int m_nCodePage = 949;
};
