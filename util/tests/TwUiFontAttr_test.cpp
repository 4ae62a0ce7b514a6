/*
 * Runs Parse and then Format on a TwUiFontAttr, so each row checks where the text pointer stops
 * and which tags come back in normal form.
 */
#include "TwUiFontAttr.h"

#include <gtest/gtest.h>

TEST(FontAttributes, TagsGoInAndOut)
{
    const struct
    {
        const char *szText, *szRest, *szFormatted;
    } cases[] = {
        {"@(color=255,0,0,128)@(SCALE=1.25,2)@(align=1)x", "x", "@(color=255,0,0,128)@(scale=1.25,2.0)@(align=1)"},
        {"@(scale=0.6,0.6)@(reset)", "", "@(reset)"},
        {"@(style=5)@(wrap=0)@(space=-3)@(linespace=4)", "", "@(style=1)@(space=-3)@(linespace=4)@(wrap=0)"},
        {"@(ignore)@(align=1)y", "y", "@(ignore)"},
        {"@(color=1,2,3)z", "z", ""},   // one number is missing
        {"@(scale=1,2,3)z", "z", ""},
        {"@btn_a", "@btn_a", ""},
        {"@(align=1", "@(align=1", ""},
        {"plain", "plain", ""},
    };
    for (const auto& c : cases) {
        // A fresh object per row keeps earlier tags out.
        TwUiFontAttr attr;
        const char* p = c.szText;
        // Parse moves p past closed tags, even malformed ones that set nothing; an unclosed tag
        // leaves p alone.
        attr.Parse(&p);
        EXPECT_STREQ(p, c.szRest) << c.szText;
        char szOut[256];
        attr.Format(szOut, true);
        EXPECT_STREQ(szOut, c.szFormatted) << c.szText;
    }
}
