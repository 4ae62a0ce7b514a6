#pragma once

#include <string>

/// "#define NAME   5": the name filled up to 56 characters, then the value.
std::string TwUiDefineLine(const std::string& name, const std::string& value);
