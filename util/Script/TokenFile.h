#pragma once

#include "TokenList.h"

#include <iosfwd>

/// The compact form of a token list: each text once in a table, no lines and no file names.
class CTokenFile
{
public:
    bool Save(const char* szPath, const CTokenList& list);   // texts that differ only in letter case become one
    bool Write(std::ostream& stream, const CTokenList& list, bool bCaseSensitive);

    /// Appends the tokens of the file. A damaged file leaves those before the damage.
    bool Load(const char* szPath, CTokenList& list);
    bool Read(std::istream& stream, CTokenList& list);

    void Clear();
    const char* GetLastError() const { return m_LastError.c_str(); }

private:
    using Table = std::vector<std::string>;

    bool SetError(const char* szFormat, ...) __attribute__((format(printf, 2, 3)));
    Table* GetTable(int nTokenType);
    bool PutToken(std::string& out, const CToken& token);
    int FindText(const Table& table, const std::string& text) const;   // -1: absent

    bool m_bCaseSensitive = false;
    Table m_vecKeyword;
    Table m_vecOperator;
    Table m_vecVariable;
    std::string m_LastError;
};
