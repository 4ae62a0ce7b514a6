/*
 * Splits text files into tokens and recognises statements in them by numbered patterns; it also
 * writes such texts. The caller adds patterns, loads a file and calls NextPattern until it returns
 * 0, reading the parameters of each match before the next call. LoadFile keeps the tokens in a
 * second file beside the text to spare parsing next time, and SaveText removes that file when the
 * text changes. The cursor into the token list is shared by matching and by SkipBlock.
 */
#include "tpGrammer.h"

#include "Parser.h"
#include "TokenArray.h"
#include "TwLanguage.h"
#include "filesave.h"
#include "twdiagnostics.h"
#include "winfile.h"

#include <cstdlib>
#include <sstream>

bool tpGrammer::AddPattern(int nPattern, const char* szPattern)
{
    static constexpr struct
    {
        char cLetter;
        int nType;
    } placeholders[] = {{'c', CToken::VARIABLE}, {'d', CToken::INTEGER}, {'f', CToken::REAL}, {'s', CToken::STRING}};

    CParser parser;
    parser.Initialize(true);
    parser.EnableBlockComments(false);
    CTokenList list;
    std::istringstream stream(szPattern);
    parser.ParseStream(stream, list);
    // A number used again replaces its old pattern.
    Pattern& pattern = m_Patterns[nPattern];
    pattern.clear();
    for (auto itr = list.begin(); itr != list.end(); ++itr) {
        if (!itr->IsOperator("%")) {
            pattern.push_back({itr->GetType(), itr->GetText()});
            continue;
        }
        const auto letter = std::next(itr);
        // A "%" without a letter behind it adds nothing, and the token that follows is then read
        // as an ordinary one.
        if (!TwAssert(letter != list.end() && letter->IsVariable(), "0"))
            continue;
        itr = letter;
        TwAssert(strlen(letter->GetVariable()) == 1, "strlen(token.GetVariable()) == 1");
        bool bKnown = false;
        for (const auto& placeholder : placeholders)
            if (placeholder.cLetter == letter->GetVariable()[0]) {
                // The empty text marks a placeholder: "%d" takes any token of type INTEGER.
                // Elements with text ask for that very word.
                pattern.push_back({placeholder.nType, ""});
                bKnown = true;
            }
        TwAssert(bKnown, "0");
    }
    return true;
}

bool tpGrammer::LoadFile(const char* szPath, const char* szHeaderPath)
{
    // Patterns stay, so one set can serve several files. If loading fails, the list is empty and
    // NextPattern returns 0 at once.
    m_Tokens.clear();
    m_params.clear();
    m_nCursor = 0;
    m_nLine = 0;
    m_strPath = szPath;
    s_damaged.erase(m_strPath);
    const int nStamp = TwGetFileTimeStamp(szPath);
    // For "a.txt" this is "a.txtb". It counts only if it was saved with the text's present time
    // stamp.
    const std::string kept = std::string(szPath) + 'b';
    CTokenArray tokens;
    if (!TwFileExists(kept.c_str()) || !tokens.LoadBinary(kept.c_str(), nStamp)) {
        CParser parser;
        parser.Initialize(true);
        parser.SetCodePage(CTwLanguage::GetFileCodePage(szPath));
        CTokenList list;
        if (!parser.ParseFile("", szPath, list))
            return false;
        parser.SetIncludeDirectory(szHeaderPath);
        TwAssert(parser.ProcessHeaders(list), "parser.ProcessHeaders(list)");
        parser.ProcessMacros(list);
        // A failed LoadBinary may have left tokens behind.
        tokens.Clear();
        tokens.Build(list);
        if (!tokens.IsEnd())   // an empty text is told of at each start
            tokens.SaveBinary(kept.c_str(), nStamp);
    }
    m_Tokens.reserve(tokens.GetCount());
    while (!tokens.IsEnd()) {
        const CToken& token = tokens.GetToken();
        m_Tokens.push_back({token.GetType(), token.GetText(), token.GetLine()});
        tokens.Next();
    }
    return true;
}

bool tpGrammer::Matches(const Pattern& pattern) const
{
    // m_nCursor never exceeds the size, so the subtraction cannot wrap. An empty pattern must not
    // match, or NextPattern would stay in place for ever.
    if (pattern.empty() || pattern.size() > m_Tokens.size() - m_nCursor)
        return false;
    for (size_t i = 0; i < pattern.size(); ++i) {
        const Token& token = m_Tokens[m_nCursor + i];
        // The type has to agree in any case; words are compared without regard to case.
        if (token.nType != pattern[i].nType || (!pattern[i].Text.empty() && _stricmp(token.Text.c_str(), pattern[i].Text.c_str()) != 0))
            return false;
    }
    return true;
}

int tpGrammer::NextPattern()
{
    // 0 is the end of the text and -1 an unknown token, so neither can serve as a pattern number.
    if (m_nCursor == m_Tokens.size())
        return 0;
    m_params.clear();
    m_nLine = m_Tokens[m_nCursor].nLine;
    for (const auto& [nPattern, pattern] : m_Patterns) {
        if (!Matches(pattern))
            continue;
        for (const Element& element : pattern) {
            // The parameters point into m_Tokens and hold until the next LoadFile or Clear. A
            // pattern "%d %d" on the tokens 5 7 gives "5" and "7".
            if (element.Text.empty())
                m_params.push_back(m_Tokens[m_nCursor].Text.c_str());
            ++m_nCursor;
        }
        return nPattern;
    }
    // Passing over a single token lets the search find the next statement after unknown text.
    ++m_nCursor;
    return -1;
}

void tpGrammer::SkipBlock()
{
    const auto is = [](const Token& token, const char* szText) { return token.nType == CToken::OPERATOR && token.Text == szText; };
    // Works only right behind a "{", as after a pattern that ends with one; elsewhere nothing is
    // skipped. In "{ a { b } } c" the count goes 1, 2, 1, 0 and the cursor ends on c. Without a
    // closing brace it runs to the end.
    int nOpen = m_nCursor > 0 && is(m_Tokens[m_nCursor - 1], "{") ? 1 : 0;
    for (; nOpen > 0 && m_nCursor < m_Tokens.size(); ++m_nCursor)
        nOpen += int(is(m_Tokens[m_nCursor], "{")) - int(is(m_Tokens[m_nCursor], "}"));
}

const char* tpGrammer::GetParam(int nIndex) const
{
    // An index out of range gives an empty text, which GetInt turns into 0.
    return TwAssert(nIndex >= 0 && int(m_params.size()) > nIndex, "(int)m_params.size() > index") ? m_params[nIndex] : "";
}

int tpGrammer::GetInt(int nIndex) const { return std::atoi(GetParam(nIndex)); }

void tpGrammer::Clear()
{
    m_Tokens.clear();
    // Unlike LoadFile this drops the patterns too.
    m_Patterns.clear();
    m_params.clear();
    m_nCursor = 0;
}

bool tpGrammer::SaveText(const char* szPath, const std::string& text)
{
    // While texts are being collected, nothing is written to disk; a later text for the same path
    // replaces the earlier one.
    if (s_pCollected) {
        (*s_pCollected)[szPath] = text;
        return true;
    }
    if (!SaveBinaryFile(szPath, text.data(), text.size()))
        return false;
    // The kept tokens belong to the old text; without them the next LoadFile parses the new one.
    DeleteFileA((std::string(szPath) + 'b').c_str());
    return true;
}

std::string tpGrammer::Quote(const char* szText, int nCodePage)
{
    std::string text;
    // Null counts as empty. A line break becomes the two characters \n, a carriage return is
    // dropped and a double quote becomes a single one, which cannot end the text early. The outer
    // quotes are left to the caller.
    for (const char* p = szText ? szText : ""; *p; ++p) {
        if (*p == '\n')
            text += "\\n";
        else if (*p != '\r')
            text += *p == '"' ? '\'' : *p;
    }
    // The search needs the code page, because in some double-byte ones the second byte of a
    // character can equal a backslash.
    const char* szLast = FindLastChar(text.c_str(), '\\', nCodePage);
    if (szLast && !szLast[1])
        text += ' ';   // or the quote behind it would belong to the text
    return text;
}
