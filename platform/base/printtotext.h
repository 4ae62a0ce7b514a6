#pragma once
#include <cstdarg>
#include <string>
#include <string_view>

/// What printf would write.
std::string PrintToText(const char* szFormat, ...) __attribute__((format(printf, 1, 2)));
std::string PrintToTextV(const char* szFormat, va_list pArguments);

/// A text of the programs for people, as UTF-8: "C:\home\ann\a.txt" reads "/home/ann/a.txt", up to a quote or the line's end.
std::string ToShownUtf8(std::string_view text);
