/*
 * Formats printf-style text into a string, and turns program texts into UTF-8 in which paths on
 * drive C read as Linux paths.
 */
#include "printtotext.h"
#include "wintext.h"

#include <algorithm>
#include <cctype>
#include <cstdio>

std::string PrintToTextV(const char* szFormat, va_list pArguments)
{
    va_list again;
    // Measuring uses up an argument list, so the first pass gets a copy and the second the
    // original.
    va_copy(again, pArguments);
    std::string text(size_t(vsnprintf(nullptr, 0, szFormat, again)), 0);
    va_end(again);
    // The closing zero byte falls on the string's own terminator, hence the size plus one.
    vsnprintf(text.data(), text.size() + 1, szFormat, pArguments);
    return text;
}

std::string PrintToText(const char* szFormat, ...)
{
    va_list arguments;
    va_start(arguments, szFormat);
    std::string text = PrintToTextV(szFormat, arguments);
    va_end(arguments);
    return text;
}

std::string ToShownUtf8(std::string_view text)
{
    std::string shown = ToUtf8(text);
    for (size_t n = 0; (n = shown.find(":\\", n)) != std::string::npos; ++n) {
        if (n == 0 || (shown[n - 1] | 0x20) != 'c' || (n > 1 && isalnum(static_cast<unsigned char>(shown[n - 2]))))
            continue;
        // In "C:\a" n goes back from the colon to the letter; without these two characters "\a"
        // remains, which then becomes "/a".
        shown.erase(--n, 2);
        const size_t nEnd = std::min(shown.find_first_of("\"\n", n), shown.size());
        std::replace(shown.begin() + ptrdiff_t(n), shown.begin() + ptrdiff_t(nEnd), '\\', '/');
    }
    return shown;
}
