#pragma once

#include "TokenList.h"

#include <iosfwd>
#include <map>
#include <set>
#include <string>
#include <vector>

/// Turns text files into tokens, in the manner of a small C preprocessor. One parser serves one file with its includes:
/// ParseFile, then ProcessHeaders, then ProcessMacros, on the same list.
class CParser
{
public:
    CParser();
    virtual ~CParser() = default;

    /// Fills the tables of operators and keywords; bExtendedOperators is true everywhere.
    bool Initialize(bool bExtendedOperators);
    void EnableBlockComments(bool bOn) { m_bBlockComments = bOn; }
    void AddKeyword(const char* szText) { m_Keywords.insert(szText); }
    void AddOperator(const char* szText);

    /// In which texts are read; 949 at first.
    void SetCodePage(int nCodePage) { m_nCodePage = nCodePage; }

    void Reset();   // forgets all but the macros
    void ClearMacros() { m_Macros.clear(); }
    void Shutdown();

    /// The list must be empty. On failure callers discard it and find the reason in GetLastError, as after every call here.
    bool ParseFile(const char* szFolder, const char* szFile, CTokenList& list);
    bool ParseStream(std::istream& stream, CTokenList& list);

    /// Included files are looked up here; ParseFile sets its own folder.
    void SetIncludeDirectory(const char* szFolder) { m_IncludeDirectory = szFolder; }

    bool ProcessHeaders(CTokenList& list);
    bool ProcessMacros(CTokenList& list);

    const char* GetLastError() const { return m_LastError.c_str(); }

private:
    struct CMacro
    {
        std::vector<std::string> parameters;
        std::vector<CToken> body;
    };
    class MacroPass;

    void ParseText(std::string_view text, CTokenList& list);
    void TokenizeLine(std::string_view line);
    size_t MatchOperator(std::string_view line, size_t position) const;
    void AddWord(std::string_view word);
    void AddToken(CToken token);
    bool SetError(const char* szFormat, ...) __attribute__((format(printf, 2, 3)));

    bool m_bLineMarkers = false;
    bool m_bBlockComments = true;
    bool m_bInComment = false;
    int m_nCodePage;
    int m_nLine = 0;
    int m_nFile = 0;
    CTokenList* m_pList = nullptr;
    std::vector<std::string> m_IncludeStack;
    std::vector<std::string> m_Operators[256];   // by first byte
    std::set<std::string, std::less<>> m_Keywords;
    std::map<std::string, CMacro, std::less<>> m_Macros;
    std::string m_IncludeDirectory;
    std::string m_LastError;
};
