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
std::string ToUtf8(std::string_view text, int codePage = CP_KOREAN);
std::string FromUtf8(std::string_view utf8, int codePage = CP_KOREAN);

/// Bytes of the character at p: 1 or 2, never beyond the closing zero.
int CharBytes(const char* p, int codePage = CP_KOREAN);

/// First or last whole character equal to c; null: none.
char* FindChar(const char* text, char c, int codePage = CP_KOREAN);
char* FindLastChar(const char* text, char c, int codePage = CP_KOREAN);

/// Copies as many whole characters as fit into size bytes with the closing zero, which is always written.
void CopyText(char* to, size_t size, const char* from, int codePage = CP_KOREAN);

// Letter case means A to Z only; two-byte characters of the Korean page stay as they are.
int _stricmp(const char* a, const char* b);
int _strnicmp(const char* a, const char* b, size_t bytes);
char* _strlwr(char* text);
char* _strupr(char* text);

/// Writes value with that many digits and always with a point: 1 gives "1.".
char* _gcvt(double value, int digits, char* out);
