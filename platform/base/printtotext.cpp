#include "printtotext.h"

#include <cstdio>

std::string PrintToTextV(const char* szFormat, va_list pArguments)
{
    va_list again;
    va_copy(again, pArguments);
    std::string text(size_t(vsnprintf(nullptr, 0, szFormat, again)), 0);
    va_end(again);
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
