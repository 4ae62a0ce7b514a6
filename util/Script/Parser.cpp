/*
 * Cuts text into tokens and appends them to a CTokenList. ParseFile and ParseStream read the whole
 * input and hand it to ParseText, which converts it to the code page and passes it line by line to
 * TokenizeLine; words are classified in AddWord, and every token goes through AddToken, which
 * drops it inside a comment or stamps it with line and file. Initialize has to fill the operator
 * table first, since TokenizeLine recognises only the operators found there. Line, file, comment
 * state and target list are members that ParseText sets up anew for each text.
 */
#include "Parser.h"
#include "TwLanguage.h"
#include "printtotext.h"
#include "twdiagnostics.h"
#include "twfileio.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <iterator>

namespace {

constexpr const char* BASE_OPERATORS[] = {".", "/*", "*/", "//", "\"", "/n", "-", "#", "/", "*", "(", ")", "\\", ",", ";", "{", "}", "%"};
constexpr const char* EXTENDED_OPERATORS[] = {"=",  "==", "!",  "!=", "+", "++", "--", "+=", "-=", "*=", "/=", "<", ">",
                                              "<=", ">=", "<<", ">>", "&", "&&", "^",  "[",  "]",  ":",  "::", "?"};
constexpr const char* KEYWORDS[] = {"include", "define", "DEFINE_GUID", "true", "false", "enum"};

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// The word must not be empty. A lone minus is empty once its sign is taken off, and so is no
// integer.
bool IsInteger(std::string_view word)
{
    word.remove_prefix(word[0] == '-');
    return !word.empty() && std::all_of(word.begin(), word.end(), IsDigit);
}

/// Digits, points, a leading minus, and exponents with their sign.
bool IsReal(std::string_view word)
{
    // Judges each character by its neighbours: in "1.5e-3" the e needs a digit before and a sign
    // after it, and the sign needs the e before and a digit after it. "1e5" therefore fails and
    // ends up as a variable.
    for (size_t i = 0; i < word.size(); ++i) {
        const char c = word[i];
        const char nBefore = i > 0 ? word[i - 1] : 0;
        const char nAfter = i + 1 < word.size() ? word[i + 1] : 0;
        const bool bSign = c == '+' || c == '-';
        const bool bGood = IsDigit(c) || c == '.' || (c == '-' && i == 0) ||
                           (c == 'e' && IsDigit(nBefore) && (nAfter == '+' || nAfter == '-')) ||
                           (bSign && nBefore == 'e' && IsDigit(nAfter));
        if (!bGood)
            return false;
    }
    return true;
}

bool IsHex(std::string_view word)
{
    const auto isHexDigit = [](char c) { return IsDigit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'f'); };
    // Setting bit 0x20 turns capital letters into small ones, so "0X1F" passes like "0x1f". "0x"
    // without digits fails.
    return word.size() > 2 && word[0] == '0' && (word[1] | 0x20) == 'x' && std::all_of(word.begin() + 2, word.end(), isHexDigit);
}

/// The low 32 bits of a number of any length.
int ToInteger(std::string_view digits, unsigned nBase)
{
    // The text must hold digits that were checked before, as any other character would be counted
    // as a letter digit. Unsigned arithmetic lets long numbers wrap without undefined behaviour:
    // 4294967295 and FFFFFFFF in base 16 both give -1.
    const bool bNegative = digits[0] == '-';
    unsigned nValue = 0;
    for (const char c : digits.substr(bNegative))
        nValue = nValue * nBase + unsigned(IsDigit(c) ? c - '0' : (c | 0x20) - 'a' + 10);
    return int(bNegative ? 0 - nValue : nValue);
}

float ToReal(std::string_view word)
{
    double fValue = 0;
    // Independent of the locale, so the point is the decimal sign everywhere. It stops where the
    // number ends, so "1.2.3" gives 1.2, and a value out of range leaves the 0.
    std::from_chars(word.data(), word.data() + word.size(), fValue);
    return float(fValue);
}

}

std::string FromEditor(std::string_view text, int nCodePage)
{
    constexpr std::string_view mark = "\xEF\xBB\xBF";   // by which some editors tell that UTF-8 follows
    if (text.starts_with(mark))
        return FromUtf8(text.substr(mark.size()), nCodePage);
    // Korean letters take three bytes. Those of the code pages hardly ever look like that, while two bytes can mean either.
    const bool bLong = std::any_of(text.begin(), text.end(), [](char c) { return BYTE(c) >= 0xE0; });
    // Valid UTF-8 with nothing but two-byte letters is left as it is: C3 A9 alone could just as
    // well be code page text.
    return bLong && IsUtf8(text) ? FromUtf8(text, nCodePage) : std::string(text);
}

bool CParser::Initialize(bool bExtendedOperators)
{
    for (const char* szText : BASE_OPERATORS)
        AddOperator(szText);
    if (bExtendedOperators) {
        for (const char* szText : EXTENDED_OPERATORS)
            AddOperator(szText);
    }
    m_Keywords.insert(std::begin(KEYWORDS), std::end(KEYWORDS));
    return true;
}

// The cast keeps bytes from 0x80 up from becoming negative indices where char is signed.
void CParser::AddOperator(const char* szText) { m_Operators[BYTE(*szText)].push_back(szText); }

// Only the macros survive. The operators and keywords that Initialize added are gone, so it must
// be called again before the next text.
void CParser::Reset()
{
    auto macros = std::move(m_Macros);
    *this = CParser();
    m_Macros = std::move(macros);
}

void CParser::Shutdown() { *this = CParser(); }

void CParser::KeepError(const char* szFormat, va_list pArguments)
{
    m_LastError = PrintToTextV(szFormat, pArguments);
    // Adds a line end only to messages that bring none.
    TwDebugPrint(m_LastError.find('\n') == std::string::npos ? "%s\n" : "%s", m_LastError.c_str());
}

// Returns false throughout, so that a caller can report and fail in one statement.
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
    // Keeps the file of the first error; later ones don't replace it.
    if (m_ErrorFile.empty())
        m_ErrorFile = list.GetFileName(place.GetFile());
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
    // A zero byte means that this is no text. Such a file is told as damaged and then refused like
    // one that can't be opened.
    const bool bText = file && !memchr(file.GetData(), 0, file.GetSize());
    if (file && !bText)
        TwTellFile("%s is damaged", path.c_str());
    if (!bText) {   // which has been told
        m_LastError = PrintToText("ERROR: file %s can't be opened for parsing.\n", szFile);
        return false;
    }
    m_FileName = szFile;
    m_bTextBroken = false;
    ParseText({static_cast<const char*>(file.GetData()), file.GetSize()}, list);
    // The name is set only while this file is parsed; left in place, it would be given to the
    // tokens of a later stream.
    m_FileName.clear();
    const bool bEmpty = list.GetCount() == 0;
    // An empty or broken file is told but still counts as parsed: the tokens found so far stay in
    // the list and the result is true. The count covers the whole list, including what it held
    // before.
    if (bEmpty || m_bTextBroken)
        TwTellFile(bEmpty ? "%s is empty" : "%s is damaged", path.c_str());
    // With line markers a file of blank lines still yields tokens, so the count alone wouldn't
    // show that it says nothing.
    const bool bSaysNothing = std::all_of(list.begin(), list.end(), [](const CToken& token) { return token.IsLineEnd(); });
    if (m_bLineMarkers && (bSaysNothing || m_bTextBroken) && m_ErrorFile.empty())
        m_ErrorFile = szFile;   // an include: perhaps what it lacks will be missed
    return true;
}

bool CParser::ParseStream(std::istream& stream, CTokenList& list)
{
    if (!stream)
        return SetError("ERROR: file can't be opened for parsing.");
    std::string text;
    char szBlock[16384];
    // The last read usually fails because it comes up short, but gcount still tells how much
    // arrived; the loop ends only when a read brings nothing.
    while (stream.read(szBlock, sizeof szBlock), stream.gcount() > 0)
        text.append(szBlock, size_t(stream.gcount()));
    ParseText(text, list);
    return true;
}

void CParser::ParseText(std::string_view written, CTokenList& list)
{
    // Owns the converted bytes; the view below points into it and is shortened as lines are
    // consumed.
    const std::string known = FromEditor(written, m_nCodePage);
    std::string_view text = known;
    m_pList = &list;
    m_bInComment = false;
    m_nLine = 0;
    // -1 puts off adding the file's name until its first token, so a file without tokens leaves no
    // name in the list.
    m_nFile = m_FileName.empty() ? 0 : -1;
    while (!text.empty()) {
        const auto isLineEnd = [](char c) { return c == '\n' || c == '\r'; };
        // A line longer than LONGEST_LINE is taken in pieces, each of which counts as a line of
        // its own.
        const size_t nLength = std::find_if(text.begin(), text.begin() + std::min(text.size(), LONGEST_LINE), isLineEnd) - text.begin();
        ++m_nLine;
        TokenizeLine(text.substr(0, nLength));
        if (m_bLineMarkers)
            AddOperatorToken(CToken::LINE_END);
        text.remove_prefix(nLength);
        // The pair has to be tested first, or it would count as two line ends and shift the line
        // numbers.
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
    size_t nLength = 0;
    // For "<<=" with the extended operators, "<" and "<<" match but "<<=" doesn't, so the length
    // is 2 and "=" is left for the next match.
    while (nLength < text.size() && std::find(operators.begin(), operators.end(), text.substr(0, nLength + 1)) != operators.end())
        ++nLength;
    return nLength;
}

/// Bytes of the character at the position.
size_t CParser::GetCharBytes(std::string_view line, size_t nPosition) const
{
    // Stepping over a pair as a whole keeps its second byte, which can equal a backslash, from
    // being read as a sign. A first half at the end of the line counts as one byte, so the
    // position can't run past the end.
    const bool bPair = BYTE(line[nPosition]) >= 0x80 && nPosition + 1 < line.size() && CharBytes(&line[nPosition], m_nCodePage) == 2;
    return bPair ? 2 : 1;
}

/// Place of the quote that ends the string whose text starts at the position; npos: the line ends before it.
size_t CParser::FindStringEnd(std::string_view line, size_t nPosition) const
{
    for (bool bAfterBackslash = false; nPosition < line.size(); nPosition += GetCharBytes(line, nPosition)) {
        // A quote right after a backslash belongs to the string, so in "a\"b" the second quote
        // doesn't end it.
        if (line[nPosition] == '"' && !bAfterBackslash)
            return nPosition;
        bAfterBackslash = line[nPosition] == '\\';
    }
    return std::string_view::npos;
}

void CParser::TokenizeLine(std::string_view line)
{
    size_t nStart = 0;   // of the current word
    size_t nPosition = 0;
    // Does nothing when no word is open, so several blanks in a row make no empty words. It must
    // run before nPosition moves on, because the word ends there.
    const auto endWord = [&] {
        if (nStart < nPosition)
            AddWord(line.substr(nStart, nPosition - nStart));
    };

    while (nPosition < line.size()) {
        const char c = line[nPosition];
        if (c == ' ' || c == '\t') {
            endWord();
            nStart = ++nPosition;
            continue;
        }
        // Inside a comment a quote means nothing; a single one there would otherwise mark the text
        // as broken.
        if (c == '"' && !m_bInComment) {
            endWord();
            const size_t nEnd = FindStringEnd(line, nPosition + 1);
            if (nEnd == std::string_view::npos) {
                // The rest of the line is dropped, and ParseFile tells the damage once the whole
                // text is read.
                m_bTextBroken = true;
                return;
            }
            CToken token;
            // The string is passed on without its quotes but with its backslashes still in it.
            token.SetString(line.substr(nPosition + 1, nEnd - nPosition - 1));
            AddToken(std::move(token));
            nStart = nPosition = nEnd + 1;
            continue;
        }
        const size_t nLength = m_Operators[BYTE(c)].empty() ? 0 : MatchOperator(line.substr(nPosition));
        const bool bBeforeDigit = nPosition + 1 < line.size() && IsDigit(line[nPosition + 1]);
        // A point or minus right before a digit stays in the word, so "-5", "1.5" and "2e-3"
        // arrive whole, while the minus in "a - b" becomes an operator.
        if (nLength == 0 || (nLength == 1 && (c == '.' || c == '-') && bBeforeDigit)) {
            nPosition += GetCharBytes(line, nPosition);
            continue;
        }
        const std::string_view match = line.substr(nPosition, nLength);
        endWord();
        if (match == "//") {
            if (m_bLineMarkers)
                AddOperatorToken(CToken::LINE_END);
            return;
        }
        // The flag is set before the opening sign is added and cleared only after the closing one,
        // so AddToken drops both along with what lies between. With block comments off, both signs
        // reach the list as operators.
        if (match == "/*" && m_bBlockComments)
            m_bInComment = true;
        AddOperatorToken(match);
        if (match == "*/")
            m_bInComment = false;
        nStart = nPosition += nLength;
    }
    endWord();
}

// The order of the tests matters: IsReal would also accept "12", so integers come first, and
// "true" and "false" are keywords too, so they have to become booleans before the keywords are
// looked up.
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
    // Line markers are dropped here too, so a comment over several lines leaves none for the lines
    // that end inside it.
    if (m_bInComment)
        return;
    if (m_nFile < 0)
        m_nFile = m_pList->AddFileName(m_FileName);
    token.SetLine(m_nLine);
    token.SetFile(m_nFile);
    m_pList->Append(std::move(token));
}
