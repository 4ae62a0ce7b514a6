/*
 * Gives the toolkit one shared font and two colours: the frames' grey and, for other indexes, the
 * system's button face.
 */
#include "toolkit.h"

COLORREF ToolkitColor(int nIndex)
{
    constexpr int nFrameColor = 52;
    return nIndex == nFrameColor ? RGB(172, 168, 153) : ::GetSysColor(COLOR_BTNFACE);
}

const CFont& ToolkitFont()
{
    static const CFont font("", 12);
    return font;
}
