/*
 * Helpers for the text tables and the header of #define lines made from them. They build a path in
 * the menu folder, write a finished text there, lay out a single define and test whether a name
 * may stand in it.
 */
#include "TwUiTableFile.h"

#include "tpGrammer.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>

std::string TwUiGetMenuPath(const char* szFile) { return Kernel().GetFullName((std::string("Menu\\") + szFile).c_str()); }

bool TwUiSaveTable(const std::string& path, const std::string& text)
{
    if (tpGrammer::SaveText(path.c_str(), text))
        return true;
    TwConsolePrint("%s File Not Found", path.c_str());
    return false;
}

std::string TwUiDefineLine(const std::string& name, const std::string& value)
{
    constexpr size_t nNameWidth = 56;
    // The minimum leaves a blank in any case: a name of 10 characters gets 46 blanks, one of 55 or
    // of 80 gets 1. Without it the unsigned subtraction would wrap round for names above 56.
    return "#define " + name + std::string(nNameWidth - std::min(name.size(), nNameWidth - 1), ' ') + value + '\n';
}

bool TwUiIsDefineName(const std::string& name)
{
    constexpr size_t nLongest = 199;
    static const std::string words =
        " alignas alignof and and_eq asm auto bitand bitor bool break case catch char char16_t char32_t char8_t class"
        " co_await co_return co_yield compl concept const const_cast consteval constexpr constinit continue decltype"
        " default defined delete do double dynamic_cast else enum explicit export extern false float for friend goto"
        " if inline int long mutable namespace new noexcept not not_eq nullptr operator or or_eq private protected"
        " public register reinterpret_cast requires return short signed sizeof static static_assert static_cast"
        " struct switch template this thread_local throw true try typedef typeid typename union unsigned using"
        " virtual void volatile wchar_t while xor xor_eq ";
    // Plain ASCII ranges, so the locale and characters with a negative value play no part.
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; };
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    // The emptiness test has to come before name[0]. The blanks around the name make it match
    // whole words: "int" is refused, "in" is not.
    return !name.empty() && name.size() <= nLongest && isLetter(name[0]) && words.find(' ' + name + ' ') == std::string::npos &&
           std::all_of(name.begin(), name.end(), [&](char c) { return isLetter(c) || isDigit(c); });
}
