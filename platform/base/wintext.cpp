/*
 * Converts text between UTF-8 and code pages of one or two bytes a character, and searches,
 * copies, compares and changes the case of such text. ToUtf8 and FromUtf8 look characters up in
 * CodePage tables, which GetCodePage builds with iconv on a page's first use and then keeps.
 * Whatever a table lacks takes a detour: unmapped bytes through the private area, and characters
 * outside the Korean page through an escape, which DecodeEscape recognises for both ToUtf8 and
 * CopyText.
 */
#include "wintext.h"

#include <array>
#include <cstdio>
#include <iconv.h>
#include <memory>

namespace {

// What the Korean page lacks is written as these two bytes, which are no character there, and six hexadecimal digits.
constexpr char ESCAPE_LEAD[] = "\xC9\xA1";
// Two lead bytes and six digits: U+1F600 becomes C9 A1 followed by "01F600".
constexpr size_t ESCAPE_BYTES = 8;
// One past the last Unicode character, 0x10FFFF, so these codes can't be mistaken for real ones.
// They still fit the six digits of an escape: byte FF is 1100FF.
constexpr char32_t RAW_BYTE_CODE = 0x110000;   // + byte: a byte that was no UTF-8

// A byte that the page does not map stands in the private area.
constexpr char32_t UNMAPPED_CODE = 0xF700;

bool IsLeadByte(unsigned char c, int nCodePage)
{
    if (nCodePage == CP_KOREAN)
        return c >= 0x81 && c <= 0xFE;
    if (nCodePage == CP_JAPANESE)
        return (c >= 0x81 && c <= 0x9F) || (c >= 0xE0 && c <= 0xFC);
    return false;
}

/// One code page in both directions. Characters outside are 0.
class CodePage
{
public:
    // Fills both tables by converting each candidate once. Bytes below 0x80 are left out because
    // the callers pass them through as they are, and a lead byte standing alone stays 0.
    explicit CodePage(int nCodePage)
    {
        const std::string name = "CP" + std::to_string(nCodePage);
        const iconv_t pDecoder = iconv_open("UTF-16LE", name.c_str());
        const iconv_t pEncoder = iconv_open(name.c_str(), "UTF-16LE");
        for (unsigned nFirst = 0x80; nFirst < 0x100; ++nFirst) {
            if (!IsLeadByte(nFirst, nCodePage)) {
                Add(pDecoder, pEncoder, nFirst, 1);
                continue;
            }
            for (unsigned nSecond = 0x40; nSecond < 0xFF; ++nSecond)
                Add(pDecoder, pEncoder, nFirst << 8 | nSecond, 2);
        }
        iconv_close(pDecoder);
        iconv_close(pEncoder);
    }

    char16_t ToUnicode(unsigned nCharacter) const { return m_ToUnicode[nCharacter]; }
    unsigned FromUnicode(char32_t nCode) const { return nCode < 0x10000 ? m_FromUnicode[nCode] : 0; }

private:
    void Add(iconv_t pDecoder, iconv_t pEncoder, unsigned nCharacter, size_t nBytes)
    {
        char in[2] = {char(nBytes == 2 ? nCharacter >> 8 : nCharacter), char(nCharacter)};
        char16_t code[2] = {};
        // Accepts only a character that gives exactly one UTF-16 unit, since a table entry has
        // room for no more.
        if (!Convert(pDecoder, in, nBytes, code, sizeof code) || code[0] == 0 || code[1] != 0)
            return;
        m_ToUnicode[nCharacter] = code[0];
        // The first character found for a code takes the entry; a later one with the same code
        // leads to the question below.
        if (m_FromUnicode[code[0]] == 0) {
            m_FromUnicode[code[0]] = uint16_t(nCharacter);
            return;
        }
        unsigned char out[2] = {};   // two characters for one code: the converter knows the usual one
        // If the converter gives no answer, the first one stays. Second bytes start at 0x40, so a
        // zero in out[1] means a single byte.
        if (Convert(pEncoder, code, sizeof code[0], out, sizeof out))
            m_FromUnicode[code[0]] = uint16_t(out[1] ? out[0] << 8 | out[1] : out[0]);
    }

    static bool Convert(iconv_t pConverter, void* pFrom, size_t nFromBytes, void* to, size_t nToBytes)
    {
        char* in = static_cast<char*>(pFrom);
        char* szOut = static_cast<char*>(to);
        // Puts the converter back to its initial state, so that a failed conversion can't affect
        // the next.
        iconv(pConverter, nullptr, nullptr, nullptr, nullptr);
        // A positive result counts characters that were replaced irreversibly, so only 0 with all
        // input used up is a true match.
        return iconv(pConverter, &in, &nFromBytes, &szOut, &nToBytes) == 0 && nFromBytes == 0;
    }

    std::array<char16_t, 0x10000> m_ToUnicode = {};
    std::array<uint16_t, 0x10000> m_FromUnicode = {};
};

// Any number other than the Japanese and the Western one gets the Korean page. The two tables take
// 256 KB together, hence the heap; static locals are built once even if several threads ask at the
// same time.
const CodePage& GetCodePage(int nCodePage)
{
    if (nCodePage == CP_JAPANESE) {
        static const auto japanese = std::make_unique<CodePage>(CP_JAPANESE);
        return *japanese;
    }
    if (nCodePage == CP_WESTERN) {
        static const auto western = std::make_unique<CodePage>(CP_WESTERN);
        return *western;
    }
    static const auto korean = std::make_unique<CodePage>(CP_KOREAN);
    return *korean;
}

void AppendUtf8(std::string& out, char32_t nCode)
{
    if (nCode < 0x80) {
        out += char(nCode);
    } else if (nCode < 0x800) {
        out += {char(0xC0 | nCode >> 6), char(0x80 | (nCode & 0x3F))};
    } else if (nCode < 0x10000) {
        out += {char(0xE0 | nCode >> 12), char(0x80 | (nCode >> 6 & 0x3F)), char(0x80 | (nCode & 0x3F))};
    } else {
        out += {char(0xF0 | nCode >> 18), char(0x80 | (nCode >> 12 & 0x3F)), char(0x80 | (nCode >> 6 & 0x3F)), char(0x80 | (nCode & 0x3F))};
    }
}

/// The character at the start of text and its bytes. A byte that is no UTF-8 gives RAW_BYTE_CODE + byte.
char32_t DecodeUtf8(std::string_view text, size_t& nBytes)
{
    const unsigned char nFirst = text[0];
    const char32_t nInvalid = RAW_BYTE_CODE + nFirst;
    nBytes = 1;
    if (nFirst < 0x80)
        return nFirst;
    const size_t nLength = nFirst >= 0xF0 ? 4 : nFirst >= 0xE0 ? 3 : 2;
    // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only begin overlong forms, and
    // above 0xF4 lies nothing in Unicode.
    if (nFirst < 0xC2 || nFirst > 0xF4 || text.size() < nLength)
        return nInvalid;
    // Masks the length bits off the first byte: 0x1F for two bytes, 0x0F for three, 0x07 for four.
    char32_t nCode = nFirst & (0x7F >> nLength);
    for (size_t i = 1; i < nLength; ++i) {
        const unsigned char nNext = text[i];
        if ((nNext & 0xC0) != 0x80)
            return nInvalid;
        nCode = nCode << 6 | (nNext & 0x3F);
    }
    const char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    // Refuses overlong forms, such as E0 80 80 for 0, and surrogates. nBytes is still 1 then, so
    // the caller goes on with the very next byte.
    if (nCode < smallest[nLength] || nCode > 0x10FFFF || (nCode >= 0xD800 && nCode < 0xE000))
        return nInvalid;
    nBytes = nLength;
    return nCode;
}

/// The character of an escape at the start of text; 0: there is none.
char32_t DecodeEscape(std::string_view text)
{
    if (text.size() < ESCAPE_BYTES || !text.starts_with(ESCAPE_LEAD))
        return 0;
    char32_t nCode = 0;
    for (const char c : text.substr(2, 6)) {
        // Setting this bit turns "A" to "F" into small letters; digits are read from c itself.
        const char nLower = char(c | 0x20);
        const bool bDigit = c >= '0' && c <= '9';
        if (!bDigit && (nLower < 'a' || nLower > 'f'))
            return 0;
        nCode = nCode << 4 | char32_t(bDigit ? c - '0' : nLower - 'a' + 10);
    }
    // Surrogates are refused, but the 256 codes for raw bytes are let through.
    const bool bValid = nCode < 0xD800 || (nCode >= 0xE000 && nCode < RAW_BYTE_CODE + 0x100);
    return bValid ? nCode : 0;
}

unsigned char Lower(unsigned char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; }

template <class Change>
char* ChangeCase(char* szText, Change change)
{
    for (char* p = szText; *p; p += CharBytes(p)) {
        // The second byte of a pair may have the value of a letter, as in 81 41, and changing it
        // would make another character.
        if (CharBytes(p) == 1)
            *p = change(*p);
    }
    return szText;
}

}

std::string ToUtf8(std::string_view text, int nCodePage)
{
    std::string out;
    out.reserve(text.size() * 3 / 2);
    while (!text.empty()) {
        const unsigned char nFirst = text[0];
        if (nFirst < 0x80) {
            out += char(nFirst);
            text.remove_prefix(1);
            continue;
        }
        const char32_t nEscaped = nCodePage == CP_KOREAN ? DecodeEscape(text) : 0;
        if (nEscaped) {
            if (nEscaped >= RAW_BYTE_CODE)
                out += char(nEscaped - RAW_BYTE_CODE);
            else
                AppendUtf8(out, nEscaped);
            text.remove_prefix(ESCAPE_BYTES);
            continue;
        }
        const bool bPair = IsLeadByte(nFirst, nCodePage) && text.size() > 1;
        const unsigned nCharacter = bPair ? nFirst << 8 | static_cast<unsigned char>(text[1]) : nFirst;
        const char32_t nCode = GetCodePage(nCodePage).ToUnicode(nCharacter);
        AppendUtf8(out, nCode ? nCode : UNMAPPED_CODE + nFirst);
        // For an unmapped pair only the first byte is replaced, and the second is read anew as the
        // start of a character. A lone B0 at the end becomes U+F7B0, which FromUtf8 turns into B0
        // again if the page has no character for it.
        text.remove_prefix(bPair && nCode ? 2 : 1);
    }
    return out;
}

std::string FromUtf8(std::string_view utf8, int nCodePage)
{
    std::string out;
    out.reserve(utf8.size());
    while (!utf8.empty()) {
        size_t nBytes;
        const char32_t nCode = DecodeUtf8(utf8, nBytes);
        utf8.remove_prefix(nBytes);
        if (nCode < 0x80) {
            out += char(nCode);
            continue;
        }
        // The page is asked first; the private area, the escape and "?" are for codes it lacks.
        const unsigned nCharacter = GetCodePage(nCodePage).FromUnicode(nCode);
        if (nCharacter >= 0x100) {
            out += {char(nCharacter >> 8), char(nCharacter)};
        } else if (nCharacter) {
            out += char(nCharacter);
        } else if (nCode >= UNMAPPED_CODE + 0x80 && nCode <= UNMAPPED_CODE + 0xFF) {
            out += char(nCode - UNMAPPED_CODE);
        } else if (nCodePage == CP_KOREAN) {
            char szDigits[16];
            snprintf(szDigits, sizeof szDigits, "%06X", unsigned(nCode));
            out += ESCAPE_LEAD;
            out += szDigits;
        } else {
            out += '?';
        }
    }
    return out;
}

int CharBytes(const char* p, int nCodePage) { return IsLeadByte(*p, nCodePage) && p[1] ? 2 : 1; }

char* FindChar(const char* szText, char c, int nCodePage)
{
    // Steps over whole characters, because a second byte can equal c: 83 5C is one Japanese
    // character whose second byte is a backslash.
    for (; *szText; szText += CharBytes(szText, nCodePage)) {
        if (*szText == c)
            return const_cast<char*>(szText);
    }
    return nullptr;
}

char* FindLastChar(const char* szText, char c, int nCodePage)
{
    const char* szLast = nullptr;
    // Runs forward from the start, as a byte looked at from behind doesn't tell whether it is the
    // second of a pair.
    for (; *szText; szText += CharBytes(szText, nCodePage)) {
        if (*szText == c)
            szLast = szText;
    }
    return const_cast<char*>(szLast);
}

void CopyText(char* to, size_t nSize, const char* szFrom, int nCodePage)
{
    if (nSize == 0)
        return;
    size_t nLength = 0;
    while (szFrom[nLength]) {
        const char* p = szFrom + nLength;
        const bool bEscape = nCodePage == CP_KOREAN && strncmp(p, ESCAPE_LEAD, 2) == 0 && DecodeEscape({p, strnlen(p, ESCAPE_BYTES)});
        const size_t nBytes = bEscape ? ESCAPE_BYTES : CharBytes(p, nCodePage);
        // Leaves a byte for the closing zero and never cuts an escape: one of 8 bytes needs a size
        // of 9, and with 8 it is dropped whole.
        if (nLength + nBytes >= nSize)
            break;
        nLength += nBytes;
    }
    // memmove allows source and target to overlap.
    memmove(to, szFrom, nLength);
    to[nLength] = 0;
}

int _stricmp(const char* a, const char* b) { return _strnicmp(a, b, SIZE_MAX); }

int _strnicmp(const char* a, const char* b, size_t nBytes)
{
    bool bSecond = false;   // byte of a two-byte character
    for (size_t i = 0; i < nBytes; ++i) {
        const unsigned char x = bSecond ? a[i] : Lower(a[i]);
        const unsigned char y = bSecond ? b[i] : Lower(b[i]);
        if (x != y || x == 0)
            return int(x) - int(y);
        // Up to here both texts are equal, so the state of one holds for both.
        bSecond = !bSecond && IsLeadByte(x, CP_KOREAN);
    }
    return 0;
}

char* _strlwr(char* szText)
{
    return ChangeCase(szText, [](char c) { return char(Lower(c)); });
}

char* _strupr(char* szText)
{
    return ChangeCase(szText, [](char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; });
}

char* _gcvt(double fValue, int nDigits, char* szOut)
{
    sprintf(szOut, "%.*g", nDigits, fValue);
    if (strchr(szOut, '.') || strpbrk(szOut, "in"))   // infinite and not a number have none
        return szOut;
    // The point goes before an exponent or at the end: "1e+20" becomes "1.e+20". The tail moves
    // with its closing zero, so szOut needs one byte more than the printed text.
    char* szEnd = szOut + strcspn(szOut, "e");
    memmove(szEnd + 1, szEnd, strlen(szEnd) + 1);
    *szEnd = '.';
    return szOut;
}
