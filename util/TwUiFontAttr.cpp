#include "TwUiFontAttr.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {

constexpr int MAX_TAG = 29;   // characters behind the "@"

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

constexpr struct
{
    const char* szName;
    int nArguments;
    bool bDecimals;
} Tags[FIELD_COUNT] = {
    {"(type=", 1, false},     {"(color=", 4, true},   {"(scale=", 2, true},      {"(style=", 1, false},
    {"(align=", 1, false},    {"(space=", 1, false},  {"(linespace=", 1, false}, {"(wrap=", 1, false},
    {"(truncate=", 1, false}, {"(ignore)", 0, false}, {"(reset)", 0, false},
};

/// Reads as many numbers as expected, up to the closing bracket.
bool ParseArguments(const char* szText, int nCount, bool bDecimals, double* pValues)
{
    std::string number;
    int nRead = 0;
    bool bNegative = false;
    for (; *szText; szText++) {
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
        const double value = std::min(std::atof(number.c_str()), 1e9);
        pValues[nRead++] = bNegative ? -value : value;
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
    while (text.ends_with('0') && text[text.size() - 2] != '.')
        text.pop_back();
    return text;
}

}

bool TwUiFontAttr::ParseTag(const char** ppText)
{
    char tag[MAX_TAG + 1] = "";
    int nLength = 0;
    for (const char* p = *ppText + 1; *p && nLength < MAX_TAG; p++) {
        tag[nLength++] = *p >= 'A' && *p <= 'Z' ? char(*p + 'a' - 'A') : *p;
        if (*p == ')')
            break;
    }
    if (nLength == 0 || tag[nLength - 1] != ')')
        return false;
    int nField = 0;
    while (nField < FIELD_COUNT && std::strncmp(tag, Tags[nField].szName, std::strlen(Tags[nField].szName)) != 0)
        nField++;
    if (nField == FIELD_COUNT)
        return false;
    *ppText += 1 + nLength;
    if (bIgnore)
        return false;

    double values[4] = {};
    const auto& known = Tags[nField];
    if (known.nArguments && !ParseArguments(tag + std::strlen(known.szName), known.nArguments, known.bDecimals, values))
        return false;
    const int nValue = int(values[0]);
    switch (nField) {
    case TYPE:
        nType = nValue != 0;
        break;
    case COLOR:
        for (int i = 0; i < 4; i++)
            fColor[i] = float(values[i] / 255);
        break;
    case SCALE:
        fScaleX = float(values[0]);
        fScaleY = float(values[1]);
        break;
    case STYLE:
        nStyle = nValue != 0;
        break;
    case ALIGN:
        nAlign = nValue;
        break;
    case SPACE:
        nSpace = nValue;
        break;
    case LINESPACE:
        nLineSpace = nValue;
        break;
    case WRAP:
        bWrap = nValue != 0;
        break;
    case TRUNCATE:
        bTruncate = nValue != 0;
        break;
    case IGNORE_TAGS:
        bIgnore = true;
        break;
    case RESET:
        *this = TwUiFontAttr();
        bReset = true;
        break;
    }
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
    const auto add = [&](int nField, const std::string& arguments) { text += '@' + std::string(Tags[nField].szName) + arguments; };
    const auto addNumber = [&](int nField, int nValue, int nNormal) {
        if (nValue != nNormal)
            add(nField, std::to_string(nValue) + ')');
    };
    if (bReset)
        add(RESET, "");
    addNumber(TYPE, nType, normal.nType);
    if (!std::equal(fColor, fColor + 4, normal.fColor)) {
        std::string arguments;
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
    if (bIgnore)
        add(IGNORE_TAGS, "");
    std::strcpy(bClear ? szOut : szOut + std::strlen(szOut), text.c_str());
}
