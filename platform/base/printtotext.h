#pragma once
#include <cstdarg>
#include <string>

/// What printf would write.
std::string PrintToText(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string PrintToTextV(const char* format, va_list arguments);
