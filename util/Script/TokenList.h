#pragma once

#include "Token.h"

#include <list>
#include <string>
#include <vector>

/// The tokens of a script and the names of the files that they come from. Positions stay valid while other tokens are
/// inserted and removed.
class CTokenList
{
public:
    using iterator = std::list<CToken>::iterator;
    using const_iterator = std::list<CToken>::const_iterator;

    iterator begin() { return m_Tokens.begin(); }
    iterator end() { return m_Tokens.end(); }
    const_iterator begin() const { return m_Tokens.begin(); }
    const_iterator end() const { return m_Tokens.end(); }
    int GetCount() const { return int(m_Tokens.size()); }

    void Append(CToken token) { m_Tokens.push_back(std::move(token)); }
    iterator Insert(iterator before, CToken token) { return m_Tokens.insert(before, std::move(token)); }
    iterator Remove(iterator position) { return m_Tokens.erase(position); }
    iterator Remove(iterator first, iterator last) { return m_Tokens.erase(first, last); }

    /// Moves all tokens of the other list to here; its file names stay there.
    void Splice(iterator before, CTokenList& other) { m_Tokens.splice(before, other.m_Tokens); }
    void Clear();

    int AddFileName(const std::string& name);    // index of the name, which is added only once
    const char* GetFileName(int nIndex) const;   // "" for an unknown index
    int GetFileCount() const { return int(m_FileNames.size()); }

    /// "Integer: 5 at line 3 in file a.txt"
    std::string GetTokenText(const_iterator position) const;

private:
    std::list<CToken> m_Tokens;
    std::vector<std::string> m_FileNames;
};

/// The text of a token with its place, for messages.
std::string DescribeToken(const CToken& token, const char* szFileName);
