/*
 * Checks the conversion between code pages and UTF-8, and the string functions that must take a
 * two-byte character as one. What a code page lacks travels as an escape: the bytes C9 A1 and six
 * hexadecimal digits. Many samples have a second byte that looks like a letter or a backslash,
 * where a bytewise function would go wrong.
 */
#include "wintext.h"

#include <gtest/gtest.h>

TEST(Text, ConvertsBothWaysWithoutLoss)
{
    // u8 texts keep their bytes; the others are stored in the program's code page.
    const auto utf8 = [](const char8_t* pText) { return std::string(reinterpret_cast<const char*>(pText)); };
    // Each case is converted in both directions. The literals are split after \xA1 because the
    // compiler would read the digits that follow as part of that byte.
    const struct
    {
        std::string text, utf8;
        int codePage;
    } cases[] = {
        {"한글 ABC", utf8(u8"한글 ABC"), CP_KOREAN},
        {"a\xC9\xA1"
         "01F600b",
         utf8(u8"a\U0001F600b"), CP_KOREAN},   // an emoji, which the page lacks
        {"a\xC9\xA1"
         "1100FFb",
         "a\xFF"
         "b",
         CP_KOREAN},                             // a byte that is no UTF-8
        {"\xFF", utf8(u8"\uF7FF"), CP_KOREAN},   // a byte that the page does not map
        {"\x95\x5C", utf8(u8"表"), CP_JAPANESE},
        {"caf\xE9", utf8(u8"café"), CP_WESTERN},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ToUtf8(c.text, c.codePage), c.utf8);
        EXPECT_EQ(FromUtf8(c.utf8, c.codePage), c.text);
    }
    // Small hexadecimal digits are understood too. Escapes are written with capitals, so this text
    // would not come back the same and stands outside the table.
    EXPECT_EQ(ToUtf8("\xC9\xA1"
                     "01f600"),
              utf8(u8"\U0001F600"));
    // The Western page has no escape for a character it lacks, so a question mark takes its place.
    EXPECT_EQ(FromUtf8(utf8(u8"한"), CP_WESTERN), "?");
}

TEST(Text, EveryByteSequenceSurvives)
{
    for (const int nCodePage : {CP_KOREAN, CP_WESTERN}) {
        for (int nFirst = 0x80; nFirst < 0x100; ++nFirst) {
            // Depending on the first byte, these complete a character, are no valid second byte,
            // or stand alone.
            for (const char nSecond : {'A', '1', '\x80', '\xFF'}) {
                const std::string text = {char(nFirst), nSecond, 'x'};
                EXPECT_EQ(FromUtf8(ToUtf8(text, nCodePage), nCodePage), text) << nCodePage << " " << nFirst;
            }
        }
    }
}

TEST(Text, IsCutAtWholeCharacters)
{
    const char* szText = "가a나\xC9\xA1"
                         "01F600b";   // an escape counts as one character
    // The characters take 2, 1, 2, 8 and 1 bytes, and the closing zero one more. Sizes 6 to 13
    // thus hold 5 bytes, since the escape fits only from 14 on.
    const size_t lengths[] = {0, 0, 2, 3, 3, 5, 5, 5, 5, 5, 5, 5, 5, 13, 14};
    for (size_t nSize = 1; nSize <= std::size(lengths); ++nSize) {
        // The filling is no zero, so a copy without its closing zero would be seen as too long.
        char szCopy[32] = "????????????????????";
        CopyText(szCopy, nSize, szText);
        EXPECT_EQ(strlen(szCopy), lengths[nSize - 1]) << nSize;
        EXPECT_EQ(strncmp(szCopy, szText, strlen(szCopy)), 0);
    }
    // Counting two bytes here would carry a loop past the end of the text.
    EXPECT_EQ(CharBytes("\xB0"), 1);   // half a character before the closing zero
}

TEST(Text, LetterCaseLeavesTwoByteCharactersAlone)
{
    // The second bytes are "A" and "a", but they belong to two different characters, not to one in
    // two cases.
    EXPECT_NE(_stricmp("\x81\x41", "\x81\x61"), 0);
    EXPECT_EQ(_stricmp("가AbC", "가aBc"), 0);
    EXPECT_LT(_stricmp("abc", "ABD"), 0);
    EXPECT_EQ(_strnicmp("Skin1", "sKIN2", 4), 0);
    char szText[] = "\x81\x41"
                    "AbZ";
    EXPECT_STREQ(_strlwr(szText), "\x81\x41"
                                  "abz");
    char szLower[] = "\x81\x61"
                     "aBz";
    EXPECT_STREQ(_strupr(szLower), "\x81\x61"
                                   "ABZ");
}

TEST(Text, SearchesWholeCharacters)
{
    const char* szJapanese = "\x95\x5C\\\x95\x5C";   // both halves hold a backslash as second byte
    // The match is the real backslash at offset 2, not the second byte of the character before it.
    EXPECT_EQ(FindChar(szJapanese, '\\', CP_JAPANESE), szJapanese + 2);
    EXPECT_EQ(FindLastChar(szJapanese, '\\', CP_JAPANESE), szJapanese + 2);
    EXPECT_EQ(FindChar("abc", 'x'), nullptr);
}

TEST(Text, NumbersAlwaysHaveAPoint)
{
    const struct
    {
        double value;
        const char* text;
    } cases[] = {{1, "1."}, {0.5, "0.5"}, {-12.25, "-12.25"}, {1e20, "1.e+20"}, {0, "0."}};
    // The point is written even if no digit follows it. 1e20 needs more than the ten digits
    // allowed and so gets an exponent.
    for (const auto& c : cases) {
        char szText[32];
        EXPECT_STREQ(_gcvt(c.value, 10, szText), c.text);
    }
}
