#include "printtotext.h"

#include <cstdio>

std::string PrintToTextV(const char* format, va_list arguments)
{
    va_list again;
    va_copy(again, arguments);
    std::string text(size_t(vsnprintf(nullptr, 0, format, again)), 0);
    va_end(again);
    vsnprintf(text.data(), text.size() + 1, format, arguments);
    return text;
}

std::string PrintToText(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::string text = PrintToTextV(format, arguments);
    va_end(arguments);
    return text;
}
