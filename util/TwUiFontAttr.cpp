/*
 * Turns the tags at the start of a text into font settings and writes settings back as tags. Both
 * directions share the table TAGS: reading finds an entry by its name, parses the numbers behind
 * it and hands them to the entry's function, while writing takes the name by its index. Tags are
 * copied out in lower case first, so that their case in the text does not matter. Settings add up
 * from tag to tag until a reset.
 */
#include "TwUiFontAttr.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {

constexpr size_t MAX_TAG = 29;   // characters behind the "@"

// The values index TAGS, so a new tag must stand at the same place in both.
enum Field
{
    TYPE,
    COLOR,
    SCALE,
    STYLE,
    ALIGN,
    SPACE,
    LINESPACE,
    WRAP,
    TRUNCATE,
    IGNORE_TAGS,
    RESET,
    FIELD_COUNT
};

using Attr = TwUiFontAttr;

/// The tags and their numbers, in the order of the fields of TwUiFontAttr.
constexpr struct
{
    const char* szName;
    int nArguments;
    bool bDecimals;
    void (*pfnApply)(Attr& attr, const double* pValues);
} TAGS[FIELD_COUNT] = {
    {"(type=", 1, false, [](Attr& attr, const double* p) { attr.nType = int(*p) != 0; }},
    {"(color=", 4, true,
     [](Attr& attr, const double* p) { std::transform(p, p + 4, attr.fColor, [](double fPart) { return float(fPart / 255); }); }},
    {"(scale=", 2, true, [](Attr& attr, const double* p) { attr.fScaleX = float(p[0]), attr.fScaleY = float(p[1]); }},
    {"(style=", 1, false, [](Attr& attr, const double* p) { attr.nStyle = int(*p) != 0; }},
    {"(align=", 1, false, [](Attr& attr, const double* p) { attr.nAlign = int(*p); }},
    {"(space=", 1, false, [](Attr& attr, const double* p) { attr.nSpace = int(*p); }},
    {"(linespace=", 1, false, [](Attr& attr, const double* p) { attr.nLineSpace = int(*p); }},
    {"(wrap=", 1, false, [](Attr& attr, const double* p) { attr.bWrap = int(*p) != 0; }},
    {"(truncate=", 1, false, [](Attr& attr, const double* p) { attr.bTruncate = int(*p) != 0; }},
    {"(ignore)", 0, false, [](Attr& attr, const double*) { attr.bIgnore = true; }},
    {"(reset)", 0, false,
     [](Attr& attr, const double*) {
         attr = Attr();
         attr.bReset = true;
     }},
};

/// From the opening to the closing bracket, in lower case; "" for what is too long to be a tag or has no end.
std::string ReadTag(const char* szText)
{
    std::string tag;
    for (; *szText && tag.size() < MAX_TAG; ++szText) {
        tag += *szText >= 'A' && *szText <= 'Z' ? char(*szText + 'a' - 'A') : *szText;
        if (*szText == ')')
            return tag;
    }
    return "";
}

/// Reads as many numbers as expected, up to the closing bracket.
bool ParseArguments(const char* szText, int nCount, bool bDecimals, double* pValues)
{
    // Characters that are no digit, sign or separator are skipped, and a number without digits
    // counts as 0. With two numbers expected, "0.6,0.6)" stores one at the comma and one at the
    // bracket; in "1,2,3)" the second comma already announces a third, and the tag is refused.
    std::string number;
    int nRead = 0;
    bool bNegative = false;
    for (; *szText; ++szText) {
        const char c = *szText;
        if (c == '(')
            return false;
        if (c == '-')
            bNegative = true;
        if ((c >= '0' && c <= '9') || (c == '.' && bDecimals))
            number += c;
        if (c != ',' && c != ')')
            continue;
        if (nRead == nCount || (c == ',' && nRead == nCount - 1))
            return false;
        // The limit keeps the value within the range of an int, which many functions in TAGS
        // convert it to.
        const double fValue = std::min(std::atof(number.c_str()), 1e9);
        pValues[nRead++] = bNegative ? -fValue : fValue;
        if (c == ')')
            return nRead == nCount;
        number.clear();
        bNegative = false;
    }
    return false;
}

/// "0.6", "2.0"
std::string TwFormatTrimmedFloat(float fValue)
{
    std::string text(std::snprintf(nullptr, 0, "%f", fValue), '\0');
    std::snprintf(text.data(), text.size() + 1, "%f", fValue);
    // "0.600000" becomes "0.6"; "2.000000" keeps the zero behind the point.
    while (text.ends_with('0') && text[text.size() - 2] != '.')
        text.pop_back();
    return text;
}

}

bool TwUiFontAttr::ParseTag(const char** ppText)
{
    // Empty if no complete tag follows the "@". That matches no entry, and the pointer stays where
    // it is.
    const std::string tag = ReadTag(*ppText + 1);
    const auto* pKnown = std::find_if(std::begin(TAGS), std::end(TAGS), [&](const auto& known) { return tag.starts_with(known.szName); });
    if (pKnown == std::end(TAGS))
        return false;
    *ppText += 1 + tag.size();
    // The text has already moved on here, so a known tag vanishes from it even when its numbers
    // are wrong or an ignore tag came before.
    double values[4] = {};
    if (bIgnore ||
        (pKnown->nArguments && !ParseArguments(&tag[std::strlen(pKnown->szName)], pKnown->nArguments, pKnown->bDecimals, values)))
        return false;
    pKnown->pfnApply(*this, values);
    return true;
}

void TwUiFontAttr::Parse(const char** ppText)
{
    *this = TwUiFontAttr();
    while (**ppText == '@' && ParseTag(ppText))
        ;
}

void TwUiFontAttr::Format(char* szOut, bool bClear) const
{
    const TwUiFontAttr normal;
    std::string text;
    const auto add = [&](int nField, const std::string& arguments) { text += '@' + std::string(TAGS[nField].szName) + arguments; };
    const auto addNumber = [&](int nField, int nValue, int nNormal) {
        if (nValue != nNormal)
            add(nField, std::to_string(nValue) + ')');
    };
    // Applying a reset wipes what was set before, so it has to come first.
    if (bReset)
        add(RESET, "");
    addNumber(TYPE, nType, normal.nType);
    if (!std::equal(fColor, fColor + 4, normal.fColor)) {
        std::string arguments;
        // Undoes the division by 255. The small addition keeps a product such as 127.99999 from
        // being cut to 127.
        for (const float fPart : fColor)   // what a colour tag set comes out as it was
            arguments += (arguments.empty() ? "" : ",") + std::to_string(int(std::clamp(fPart, 0.0f, 1000.0f) * 255 + 0.001f));
        add(COLOR, arguments + ')');
    }
    if (fScaleX != normal.fScaleX || fScaleY != normal.fScaleY)
        add(SCALE, TwFormatTrimmedFloat(fScaleX) + ',' + TwFormatTrimmedFloat(fScaleY) + ')');
    addNumber(STYLE, nStyle, normal.nStyle);
    addNumber(ALIGN, nAlign, normal.nAlign);
    addNumber(SPACE, nSpace, normal.nSpace);
    addNumber(LINESPACE, nLineSpace, normal.nLineSpace);
    addNumber(WRAP, bWrap, normal.bWrap);
    addNumber(TRUNCATE, bTruncate, normal.bTruncate);
    // Last, since tags behind it would have no effect when read.
    if (bIgnore)
        add(IGNORE_TAGS, "");
    // Without bClear, szOut must already hold a terminated string.
    std::strcpy(bClear ? szOut : szOut + std::strlen(szOut), text.c_str());
}
