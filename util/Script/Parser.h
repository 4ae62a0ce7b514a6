#pragma once

#include "TokenList.h"
#include "wintext.h"

#include <cstdarg>
#include <iosfwd>
#include <map>
#include <string>
#include <unordered_set>
#include <vector>

/// A script that a text editor wrote in UTF-8, in the code page of the programs; any other as it is.
std::string FromEditor(std::string_view text, int nCodePage = CP_KOREAN);

/// Turns text files into tokens, in the manner of a small C preprocessor. One parser serves one file with its includes:
/// ParseFile, then ProcessHeaders, then ProcessMacros, on the same list; ParseScript takes all three steps.
class CParser
{
public:
    static constexpr size_t LONGEST_LINE = 1023;   // bytes; a longer one goes on as the next line

    CParser() = default;
    virtual ~CParser() = default;

    /// Fills the tables of operators and keywords; bExtendedOperators is true everywhere.
    bool Initialize(bool bExtendedOperators);
    void EnableBlockComments(bool bOn) { m_bBlockComments = bOn; }
    void AddKeyword(const char* szText) { m_Keywords.insert(szText); }
    template <class Words>
    void AddKeywords(const Words& words)
    {
        m_Keywords.insert(std::begin(words), std::end(words));
    }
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

    /// The file with its includes, which lie in a folder of their own.
    bool ParseScript(const char* szFolder, const char* szFile, const char* szIncludeFolder, CTokenList& list);

    const char* GetLastError() const { return m_LastError.c_str(); }
    /// Where the first error lies: the file's own name, or that of an include. Empty: unknown.
    const std::string& GetErrorFile() const { return m_ErrorFile; }

private:
    struct CMacro
    {
        std::vector<std::string> parameters;
        std::vector<CToken> body;
    };
    class CMacroPass;

    bool IncludeFile(CTokenList& list, CTokenList::iterator& position);
    void ParseText(std::string_view written, CTokenList& list);
    void TokenizeLine(std::string_view line);
    size_t MatchOperator(std::string_view text) const;
    size_t GetCharBytes(std::string_view line, size_t nPosition) const;
    size_t FindStringEnd(std::string_view line, size_t nPosition) const;
    void AddWord(std::string_view word);
    void AddOperatorToken(std::string_view text);
    void AddToken(CToken&& token);
    void KeepError(const char* szFormat, va_list pArguments);
    bool SetError(const char* szFormat, ...) __attribute__((format(printf, 2, 3)));

    /// The same, traced with the place of the token.
    bool SetError(const CToken& place, const CTokenList& list, const char* szFormat, ...) __attribute__((format(printf, 4, 5)));

    struct Hash
    {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };

    bool m_bLineMarkers = false;   // a marker at each line end; on in included files
    bool m_bBlockComments = true;
    bool m_bInComment = false;    // goes on from line to line
    bool m_bTextBroken = false;   // a line ended within quotes; what stood there is lost
    int m_nCodePage = CP_KOREAN;
    int m_nLine = 0;
    int m_nFile = -1;   // -1: the list does not know the file yet
    CTokenList* m_pList = nullptr;
    std::string m_FileName;                      // of the text being read
    std::vector<std::string> m_Including;        // included files whose own includes are being read
    int m_nIncluded = 0;                         // files of the present script, counted each time that one is included
    std::vector<std::string> m_Operators[256];   // by first byte
    std::unordered_set<std::string, Hash, std::equal_to<>> m_Keywords;
    std::map<std::string, CMacro, std::less<>> m_Macros;
    std::string m_IncludeDirectory;
    std::string m_LastError, m_ErrorFile;
};
