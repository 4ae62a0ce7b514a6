/*
 * Pads a name to build a header line; std::min stops the unsigned difference from wrapping for
 * longer names.
 */
#include "TwUiDefineLine.h"

#include <algorithm>

std::string TwUiDefineLine(const std::string& name, const std::string& value)
{
    constexpr size_t NAME_WIDTH = 56;
    return "#define " + name + std::string(NAME_WIDTH - std::min(name.size(), NAME_WIDTH), ' ') + value + '\n';
}
