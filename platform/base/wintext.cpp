#include "wintext.h"

#include <array>
#include <cstdio>
#include <iconv.h>
#include <memory>

namespace {

// What the Korean page lacks is written as these two bytes, which are no character there, and six hexadecimal digits.
constexpr char escapeLead[] = "\xC9\xA1";
constexpr size_t escapeBytes = 8;
constexpr char32_t rawByteCode = 0x110000;   // + byte: a byte that was no UTF-8

// A byte that the page does not map stands in the private area.
constexpr char32_t unmappedCode = 0xF700;

bool IsLeadByte(unsigned char c, int codePage)
{
    if (codePage == CP_KOREAN)
        return c >= 0x81 && c <= 0xFE;
    if (codePage == CP_JAPANESE)
        return (c >= 0x81 && c <= 0x9F) || (c >= 0xE0 && c <= 0xFC);
    return false;
}

/// One code page in both directions. Characters outside are 0.
class CodePage
{
public:
    explicit CodePage(int codePage)
    {
        const std::string name = "CP" + std::to_string(codePage);
        const iconv_t decoder = iconv_open("UTF-16LE", name.c_str());
        const iconv_t encoder = iconv_open(name.c_str(), "UTF-16LE");
        for (unsigned first = 0x80; first < 0x100; ++first) {
            if (!IsLeadByte(first, codePage)) {
                Add(decoder, encoder, first, 1);
                continue;
            }
            for (unsigned second = 0x40; second < 0xFF; ++second)
                Add(decoder, encoder, first << 8 | second, 2);
        }
        iconv_close(decoder);
        iconv_close(encoder);
    }

    char16_t ToUnicode(unsigned character) const { return m_ToUnicode[character]; }
    unsigned FromUnicode(char32_t code) const { return code < 0x10000 ? m_FromUnicode[code] : 0; }

private:
    void Add(iconv_t decoder, iconv_t encoder, unsigned character, size_t bytes)
    {
        char in[2] = {char(bytes == 2 ? character >> 8 : character), char(character)};
        char16_t code[2] = {};
        if (!Convert(decoder, in, bytes, code, sizeof code) || code[0] == 0 || code[1] != 0)
            return;
        m_ToUnicode[character] = code[0];
        if (m_FromUnicode[code[0]] == 0) {
            m_FromUnicode[code[0]] = uint16_t(character);
            return;
        }
        unsigned char out[2] = {};   // two characters for one code: the converter knows the usual one
        if (Convert(encoder, code, sizeof code[0], out, sizeof out))
            m_FromUnicode[code[0]] = uint16_t(out[1] ? out[0] << 8 | out[1] : out[0]);
    }

    static bool Convert(iconv_t converter, void* from, size_t fromBytes, void* to, size_t toBytes)
    {
        char* in = static_cast<char*>(from);
        char* out = static_cast<char*>(to);
        iconv(converter, nullptr, nullptr, nullptr, nullptr);
        return iconv(converter, &in, &fromBytes, &out, &toBytes) == 0 && fromBytes == 0;
    }

    std::array<char16_t, 0x10000> m_ToUnicode = {};
    std::array<uint16_t, 0x10000> m_FromUnicode = {};
};

const CodePage& GetCodePage(int codePage)
{
    if (codePage == CP_JAPANESE) {
        static const auto japanese = std::make_unique<CodePage>(CP_JAPANESE);
        return *japanese;
    }
    if (codePage == CP_WESTERN) {
        static const auto western = std::make_unique<CodePage>(CP_WESTERN);
        return *western;
    }
    static const auto korean = std::make_unique<CodePage>(CP_KOREAN);
    return *korean;
}

void AppendUtf8(std::string& out, char32_t code)
{
    if (code < 0x80) {
        out += char(code);
    } else if (code < 0x800) {
        out += {char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
    } else if (code < 0x10000) {
        out += {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
    } else {
        out += {char(0xF0 | code >> 18), char(0x80 | (code >> 12 & 0x3F)), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
    }
}

/// The character at the start of text and its bytes. A byte that is no UTF-8 gives rawByteCode + byte.
char32_t DecodeUtf8(std::string_view text, size_t& bytes)
{
    const unsigned char first = text[0];
    const char32_t invalid = rawByteCode + first;
    bytes = 1;
    if (first < 0x80)
        return first;
    const size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    if (first < 0xC2 || first > 0xF4 || text.size() < length)
        return invalid;
    char32_t code = first & (0x7F >> length);
    for (size_t i = 1; i < length; ++i) {
        const unsigned char next = text[i];
        if ((next & 0xC0) != 0x80)
            return invalid;
        code = code << 6 | (next & 0x3F);
    }
    const char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    if (code < smallest[length] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000))
        return invalid;
    bytes = length;
    return code;
}

/// The character of an escape at the start of text; 0: there is none.
char32_t DecodeEscape(std::string_view text)
{
    if (text.size() < escapeBytes || !text.starts_with(escapeLead))
        return 0;
    char32_t code = 0;
    for (const char c : text.substr(2, 6)) {
        const char lower = char(c | 0x20);
        const bool digit = c >= '0' && c <= '9';
        if (!digit && (lower < 'a' || lower > 'f'))
            return 0;
        code = code << 4 | char32_t(digit ? c - '0' : lower - 'a' + 10);
    }
    const bool valid = code < 0xD800 || (code >= 0xE000 && code < rawByteCode + 0x100);
    return valid ? code : 0;
}

unsigned char Lower(unsigned char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; }

template <class Change>
char* ChangeCase(char* text, Change change)
{
    for (char* p = text; *p; p += CharBytes(p)) {
        if (CharBytes(p) == 1)
            *p = change(*p);
    }
    return text;
}

}

std::string ToUtf8(std::string_view text, int codePage)
{
    std::string out;
    out.reserve(text.size() * 3 / 2);
    while (!text.empty()) {
        const unsigned char first = text[0];
        if (first < 0x80) {
            out += char(first);
            text.remove_prefix(1);
            continue;
        }
        const char32_t escaped = codePage == CP_KOREAN ? DecodeEscape(text) : 0;
        if (escaped) {
            if (escaped >= rawByteCode)
                out += char(escaped - rawByteCode);
            else
                AppendUtf8(out, escaped);
            text.remove_prefix(escapeBytes);
            continue;
        }
        const bool pair = IsLeadByte(first, codePage) && text.size() > 1;
        const unsigned character = pair ? first << 8 | static_cast<unsigned char>(text[1]) : first;
        const char32_t code = GetCodePage(codePage).ToUnicode(character);
        AppendUtf8(out, code ? code : unmappedCode + first);
        text.remove_prefix(pair && code ? 2 : 1);
    }
    return out;
}

std::string FromUtf8(std::string_view utf8, int codePage)
{
    std::string out;
    out.reserve(utf8.size());
    while (!utf8.empty()) {
        size_t bytes;
        const char32_t code = DecodeUtf8(utf8, bytes);
        utf8.remove_prefix(bytes);
        if (code < 0x80) {
            out += char(code);
            continue;
        }
        const unsigned character = GetCodePage(codePage).FromUnicode(code);
        if (character >= 0x100) {
            out += {char(character >> 8), char(character)};
        } else if (character) {
            out += char(character);
        } else if (code >= unmappedCode + 0x80 && code <= unmappedCode + 0xFF) {
            out += char(code - unmappedCode);
        } else if (codePage == CP_KOREAN) {
            char digits[16];
            snprintf(digits, sizeof digits, "%06X", unsigned(code));
            out += escapeLead;
            out += digits;
        } else {
            out += '?';
        }
    }
    return out;
}

int CharBytes(const char* p, int codePage) { return IsLeadByte(*p, codePage) && p[1] ? 2 : 1; }

char* FindChar(const char* text, char c, int codePage)
{
    for (; *text; text += CharBytes(text, codePage)) {
        if (*text == c)
            return const_cast<char*>(text);
    }
    return nullptr;
}

char* FindLastChar(const char* text, char c, int codePage)
{
    const char* last = nullptr;
    for (; *text; text += CharBytes(text, codePage)) {
        if (*text == c)
            last = text;
    }
    return const_cast<char*>(last);
}

void CopyText(char* to, size_t size, const char* from, int codePage)
{
    if (size == 0)
        return;
    size_t length = 0;
    while (from[length]) {
        const char* p = from + length;
        const bool escape = codePage == CP_KOREAN && strncmp(p, escapeLead, 2) == 0 && DecodeEscape({p, strnlen(p, escapeBytes)});
        const size_t bytes = escape ? escapeBytes : CharBytes(p, codePage);
        if (length + bytes >= size)
            break;
        length += bytes;
    }
    memmove(to, from, length);
    to[length] = 0;
}

int _stricmp(const char* a, const char* b) { return _strnicmp(a, b, SIZE_MAX); }

int _strnicmp(const char* a, const char* b, size_t bytes)
{
    bool second = false;   // byte of a two-byte character
    for (size_t i = 0; i < bytes; ++i) {
        const unsigned char x = second ? a[i] : Lower(a[i]);
        const unsigned char y = second ? b[i] : Lower(b[i]);
        if (x != y || x == 0)
            return int(x) - int(y);
        second = !second && IsLeadByte(x, CP_KOREAN);
    }
    return 0;
}

char* _strlwr(char* text)
{
    return ChangeCase(text, [](char c) { return char(Lower(c)); });
}

char* _strupr(char* text)
{
    return ChangeCase(text, [](char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; });
}

char* _gcvt(double value, int digits, char* out)
{
    sprintf(out, "%.*g", digits, value);
    if (strchr(out, '.') || strpbrk(out, "in"))   // infinite and not a number have none
        return out;
    char* end = out + strcspn(out, "e");
    memmove(end + 1, end, strlen(end) + 1);
    *end = '.';
    return out;
}
