#include "Parser.h"
#include "printtotext.h"
#include "twdiagnostics.h"
#include "twfileio.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <iterator>
#include <memory>

namespace {

constexpr size_t longestLine = 1023;   // a longer one goes on as the next line
constexpr size_t longestPath = 259;

constexpr const char* baseOperators[] = {".", "/*", "*/", "//", "\"", "/n", "-", "#", "/", "*", "(", ")", "\\", ",", ";", "{", "}", "%"};
constexpr const char* extendedOperators[] = {"=",  "==", "!",  "!=", "+", "++", "--", "+=", "-=", "*=", "/=", "<", ">",
                                             "<=", ">=", "<<", ">>", "&", "&&", "^",  "[",  "]",  ":",  "::", "?"};
constexpr const char* keywords[] = {"include", "define", "DEFINE_GUID", "true", "false", "enum"};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

bool IsInteger(std::string_view word)
{
    word.remove_prefix(word[0] == '-');
    return !word.empty() && std::all_of(word.begin(), word.end(), IsDigit);
}

/// Digits, points, a leading minus, and exponents with their sign.
bool IsReal(std::string_view word)
{
    for (size_t i = 0; i < word.size(); ++i) {
        const char c = word[i];
        const char before = i > 0 ? word[i - 1] : 0;
        const char after = i + 1 < word.size() ? word[i + 1] : 0;
        const bool sign = c == '+' || c == '-';
        const bool good = IsDigit(c) || c == '.' || (c == '-' && i == 0) ||
                          (c == 'e' && IsDigit(before) && (after == '+' || after == '-')) || (sign && before == 'e' && IsDigit(after));
        if (!good)
            return false;
    }
    return true;
}

bool IsHex(std::string_view word)
{
    const auto isHexDigit = [](char c) { return IsDigit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'f'); };
    return word.size() > 2 && word[0] == '0' && (word[1] | 0x20) == 'x' && std::all_of(word.begin() + 2, word.end(), isHexDigit);
}

/// The low 32 bits of a number of any length.
int ToInteger(std::string_view digits, unsigned base)
{
    const bool negative = digits[0] == '-';
    unsigned value = 0;
    for (const char c : digits.substr(negative))
        value = value * base + unsigned(IsDigit(c) ? c - '0' : (c | 0x20) - 'a' + 10);
    return int(negative ? 0 - value : value);
}

float ToReal(std::string_view word)
{
    double value = 0;
    std::from_chars(word.data(), word.data() + word.size(), value);
    return float(value);
}

}

bool CParser::Initialize(bool bExtendedOperators)
{
    for (const char* text : baseOperators)
        AddOperator(text);
    if (bExtendedOperators) {
        for (const char* text : extendedOperators)
            AddOperator(text);
    }
    m_Keywords.insert(std::begin(keywords), std::end(keywords));
    return true;
}

void CParser::AddOperator(const char* szText) { m_Operators[BYTE(*szText)].push_back(szText); }

void CParser::Reset()
{
    auto macros = std::move(m_Macros);
    *this = CParser();
    m_Macros = std::move(macros);
}

void CParser::Shutdown() { *this = CParser(); }

void CParser::KeepError(const char* szFormat, va_list arguments)
{
    m_LastError = PrintToTextV(szFormat, arguments);
    TwDebugPrint(m_LastError.find('\n') == std::string::npos ? "%s\n" : "%s", m_LastError.c_str());
}

bool CParser::SetError(const char* szFormat, ...)
{
    va_list arguments;
    va_start(arguments, szFormat);
    KeepError(szFormat, arguments);
    va_end(arguments);
    return false;
}

bool CParser::SetError(const CToken& place, const CTokenList& list, const char* szFormat, ...)
{
    if (place.GetLine())
        TwDebugPrint("%s(%d): ", list.GetFileName(place.GetFile()), place.GetLine());
    va_list arguments;
    va_start(arguments, szFormat);
    KeepError(szFormat, arguments);
    va_end(arguments);
    return false;
}

bool CParser::ParseFile(const char* szFolder, const char* szFile, CTokenList& list)
{
    const std::string folder = szFolder;
    m_IncludeDirectory = folder;
    const std::string path = folder + szFile;
    const CTwFileData file(path.c_str());
    if (path.size() > longestPath || !file) {
        SetError("%s   D2\n", folder.c_str());
        return SetError("ERROR: file %s can't be opened for parsing.\n", szFile);
    }
    m_FileName = szFile;
    ParseText({static_cast<const char*>(file.GetData()), file.GetSize()}, list);
    m_FileName.clear();
    return true;
}

bool CParser::ParseStream(std::istream& stream, CTokenList& list)
{
    if (!stream)
        return SetError("ERROR: file can't be opened for parsing.");
    std::string text;
    char block[16384];
    while (stream.read(block, sizeof block), stream.gcount() > 0)
        text.append(block, size_t(stream.gcount()));
    ParseText(text, list);
    return true;
}

void CParser::ParseText(std::string_view text, CTokenList& list)
{
    m_pList = &list;
    m_nLine = 0;
    m_nFile = m_FileName.empty() ? 0 : -1;
    while (!text.empty()) {
        const auto isLineEnd = [](char c) { return c == '\n' || c == '\r'; };
        const size_t length = std::find_if(text.begin(), text.begin() + std::min(text.size(), longestLine), isLineEnd) - text.begin();
        ++m_nLine;
        TokenizeLine(text.substr(0, length));
        if (m_bLineMarkers)
            AddOperatorToken(CToken::lineEnd);
        text.remove_prefix(length);
        if (text.starts_with("\r\n"))
            text.remove_prefix(2);
        else if (text.starts_with('\r') || text.starts_with('\n'))
            text.remove_prefix(1);
    }
    m_pList = nullptr;
}

/// Length of the longest operator at the start of text; 0: none. Each shorter start of an operator is one itself.
size_t CParser::MatchOperator(std::string_view text) const
{
    const auto& operators = m_Operators[BYTE(text[0])];
    size_t length = 0;
    while (length < text.size() && std::find(operators.begin(), operators.end(), text.substr(0, length + 1)) != operators.end())
        ++length;
    return length;
}

/// Bytes of the character at the position.
size_t CParser::GetCharBytes(std::string_view line, size_t position) const
{
    const bool pair = BYTE(line[position]) >= 0x80 && position + 1 < line.size() && CharBytes(&line[position], m_nCodePage) == 2;
    return pair ? 2 : 1;
}

/// Place of the quote that ends the string whose text starts at the position; npos: the line ends before it.
size_t CParser::FindStringEnd(std::string_view line, size_t position) const
{
    for (bool afterBackslash = false; position < line.size(); position += GetCharBytes(line, position)) {
        if (line[position] == '"' && !afterBackslash)
            return position;
        afterBackslash = line[position] == '\\';
    }
    return std::string_view::npos;
}

void CParser::TokenizeLine(std::string_view line)
{
    size_t start = 0;   // of the current word
    size_t position = 0;
    const auto endWord = [&] {
        if (start < position)
            AddWord(line.substr(start, position - start));
    };

    while (position < line.size()) {
        const char c = line[position];
        if (c == ' ' || c == '\t') {
            endWord();
            start = ++position;
            continue;
        }
        if (c == '"' && !m_bInComment) {
            endWord();
            const size_t end = FindStringEnd(line, position + 1);
            if (end == std::string_view::npos)
                return;
            CToken token;
            token.SetString(line.substr(position + 1, end - position - 1));
            AddToken(std::move(token));
            start = position = end + 1;
            continue;
        }
        const size_t length = m_Operators[BYTE(c)].empty() ? 0 : MatchOperator(line.substr(position));
        const bool beforeDigit = position + 1 < line.size() && IsDigit(line[position + 1]);
        if (length == 0 || (length == 1 && (c == '.' || c == '-') && beforeDigit)) {
            position += GetCharBytes(line, position);
            continue;
        }
        const std::string_view match = line.substr(position, length);
        endWord();
        if (match == "//") {
            if (m_bLineMarkers)
                AddOperatorToken(CToken::lineEnd);
            return;
        }
        if (match == "/*" && m_bBlockComments)
            m_bInComment = true;
        AddOperatorToken(match);
        if (match == "*/")
            m_bInComment = false;
        start = position += length;
    }
    endWord();
}

void CParser::AddWord(std::string_view word)
{
    const auto& operators = m_Operators[BYTE(word[0])];
    CToken token;
    if (std::find(operators.begin(), operators.end(), word) != operators.end())
        token.SetOperator(word);
    else if (IsInteger(word))
        token.SetInteger(ToInteger(word, 10));
    else if (IsReal(word))
        token.SetReal(ToReal(word));
    else if (word == "true" || word == "false")
        token.SetBoolean(word == "true");
    else if (IsHex(word))
        token.SetInteger(ToInteger(word.substr(2), 16));
    else if (m_Keywords.contains(word))
        token.SetKeyword(word);
    else
        token.SetVariable(word);
    AddToken(std::move(token));
}

void CParser::AddOperatorToken(std::string_view text)
{
    CToken token;
    token.SetOperator(text);
    AddToken(std::move(token));
}

void CParser::AddToken(CToken&& token)
{
    if (m_bInComment)
        return;
    if (m_nFile < 0)
        m_nFile = m_pList->AddFileName(m_FileName);
    token.SetLine(m_nLine);
    token.SetFile(m_nFile);
    m_pList->Append(std::move(token));
}
