#pragma once

#include "wintypes.h"

#include <string>
#include <string_view>

// Texts inside the programs are bytes of a code page, in which a character takes one or two bytes.
enum
{
    CP_KOREAN = 949,
    CP_JAPANESE = 932,
    CP_WESTERN = 1252
};

/// What the Korean page lacks becomes an escape of eight bytes that ToUtf8 turns back; the other pages write "?".
std::string ToUtf8(std::string_view text, int nCodePage = CP_KOREAN);
std::string FromUtf8(std::string_view utf8, int nCodePage = CP_KOREAN);

/// Bytes of the character at p: 1 or 2, never beyond the closing zero.
int CharBytes(const char* p, int nCodePage = CP_KOREAN);

/// First or last whole character equal to c; null: none.
char* FindChar(const char* szText, char c, int nCodePage = CP_KOREAN);
char* FindLastChar(const char* szText, char c, int nCodePage = CP_KOREAN);

/// Copies as many whole characters as fit into size bytes with the closing zero, which is always written.
void CopyText(char* to, size_t nSize, const char* szFrom, int nCodePage = CP_KOREAN);

// Letter case means A to Z only; two-byte characters of the Korean page stay as they are.
int _stricmp(const char* a, const char* b);
int _strnicmp(const char* a, const char* b, size_t nBytes);
char* _strlwr(char* szText);
char* _strupr(char* szText);

/// Writes value with that many digits and always with a point: 1 gives "1.".
char* _gcvt(double fValue, int nDigits, char* szOut);
