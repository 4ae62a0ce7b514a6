#pragma once

#include "twdiagnostics.h"
#include "wintext.h"

#include <map>
#include <string>
#include <vector>

class CToken;

/// Reads text files line pattern by line pattern. Patterns are written like printf formats, "SIZE=%d,%d"; blanks, line ends and
/// letter case do not matter. The tokens of a file are kept beside it, under its name with a "b" at the end.
class tpGrammer
{
public:
    /// %c a word, %d an integer, %f a real, %s a quoted text. nPattern is not 0.
    bool AddPattern(int nPattern, const char* szPattern);

    /// false: the file cannot be read.
    bool LoadFile(const char* szPath, const char* szHeaderPath);

    /// The pattern at the cursor, the smallest id first; -1: none fits, one token is skipped; 0: the end.
    int NextPattern();
    const char* GetParam(int nIndex) const;   // of the last pattern
    int GetInt(int nIndex) const;
    int GetLine() const { return m_nLine; }
    /// Right behind a "{": goes on behind its "}".
    void SkipBlock();

    void Clear();

    /// For tables that are written again: the last pattern could not be read. What stands there would be lost.
    void SetDamaged() const { SetDamaged(m_strPath, m_nLine); }
    static void SetDamaged(const std::string& path, int nLine)
    {
        s_damaged.emplace(path, nLine);
        TwTellFile("%s is damaged", path.c_str());
    }
    /// Such files with their first damaged line.
    static inline std::map<std::string, int> s_damaged;

    /// Writes a text file that is read here, and drops the tokens kept of the old one. false: the old file stays.
    static bool SaveText(const char* szPath, const std::string& text);
    /// While set, SaveText puts the texts there, by their paths, and writes nothing.
    static inline std::map<std::string, std::string>* s_pCollected = nullptr;
    /// A text as it can stand between quotes and be read back.
    static std::string Quote(const char* szText, int nCodePage = CP_KOREAN);

private:
    struct Element
    {
        int nType;
        std::string Text;   // empty: any
    };
    struct Token
    {
        int nType;
        std::string Text;
        int nLine;
    };
    using Pattern = std::vector<Element>;

    bool Matches(const Pattern& pattern) const;

    std::vector<Token> m_Tokens;
    std::map<int, Pattern> m_Patterns;
    std::vector<const char*> m_params;
    std::string m_strPath;
    size_t m_nCursor = 0;
    int m_nLine = 0;
};
