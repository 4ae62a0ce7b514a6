#pragma once
#include <cstdarg>
#include <string>

/// What printf would write.
std::string PrintToText(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));
std::string PrintToTextV(const char* szFormat, va_list pArguments);
