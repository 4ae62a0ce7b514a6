/*
 * Measures and draws texts with the real font data and checks line breaks, the characters of
 * several languages, replaced signs, faulty width tables and alignment. The fixture starts a
 * kernel, enters the data folder, chooses Korean and only then creates the font. Measure and Draw
 * put "@(reset)" before the text, since tags would otherwise carry over from one check to the
 * next. A test that switches language calls UpdateLanguage before it measures again.
 */
#include "TwUiFont.h"

#include "3ddevice.h"
#include "TwLanguage.h"
#include "d3d9window.h"
#include "testing/linkfiles.h"
#include "testing/testfolder.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "winfile.h"
#include "winpath.h"

#include <algorithm>
#include <filesystem>
#include <memory>

/// The starter data's fonts on a window of 400 x 200.
class Font : public TestFolder
{
protected:
    Font()
    {
        char szDirectory[MAX_PATH];
        GetCurrentDirectoryA(MAX_PATH, szDirectory);
        m_OldDirectory = szDirectory;
        LinkFiles(RUN_DIR "/data", Linux("data"));
        SetCurrentDirectoryA(ToDrivePath(m_Folder).c_str());
        kernel.Initialize(Window(), 400, 200, true, false);
        kernel.SetImageProcessEnable(0);
        kernel.CreateUIBase();
        kernel.CreateCameraObject(-1, 0, 0, 1, 1, false);
        // Must come before the font is created, which looks for "Interface" in the kernel's
        // current directory.
        kernel.ChangeDirectory("data");
        g_Language.SetLanguage(TwLANGUAGE_KOR);
        pFont = std::make_unique<CTwUiFont>();
    }
    ~Font() override
    {
        // The font goes first, while the window and the kernel still exist; left to the member's
        // own destruction, it would go after the window's release.
        pFont.reset();
        D3DReleaseWindow(Window());
        // Leaves the test's folder before the base class's destructor runs.
        SetCurrentDirectoryA(m_OldDirectory.c_str());
    }
    // No window is opened; this made-up handle merely has to be the same for the kernel, the
    // reading of pixels and the release.
    static HWND Window() { return reinterpret_cast<HWND>(1); }

    /// Width, height and lines in a box from 0 to the right edge.
    std::vector<int> Measure(const std::string& text, int nRight = -1)
    {
        std::vector<int> size(3);
        pFont->MeasureText(&size[0], &size[1], &size[2], 0, 0, nRight, 0, ("@(reset)" + text).c_str());
        return size;
    }
    /// First and last column with ink.
    std::pair<int, int> Draw(const std::string& text, int x, int nRight)
    {
        pFont->DrawText(x, 50, nRight, 0, ("@(reset)" + text).c_str(), 1);
        // The text is still waiting to be drawn at this point, so clearing the target doesn't wipe
        // it out; ShowFrame brings it onto the picture.
        kernel.GetDevice()->Clear(0xFF000000, 1, 0);
        kernel.ShowFrame();
        std::vector<DWORD> pixels(400 * 200);
        D3DReadWindow(Window(), {0, 0, 400, 200}, pixels.data(), 400 * 4);
        // Starts beyond both ends, so the first pixel with ink sets both columns, and a picture
        // without ink leaves -1 as the last one. A pixel counts as ink when a colour channel
        // reaches 128.
        std::pair<int, int> columns = {400, -1};
        for (int i = 0; i < 400 * 200; ++i)
            if (pixels[i] & 0x808080)
                columns = {std::min(columns.first, i % 400), std::max(columns.second, i % 400)};
        return columns;
    }

    CTwKernel kernel;
    std::unique_ptr<CTwUiFont> pFont;

private:
    std::string m_OldDirectory;
};

TEST_F(Font, LinesBreakBetweenWords)
{
    const int nWord = Measure("word")[0];
    // The blank at the break still counts towards the width of the first line. Two lines of 19
    // give the height 38.
    EXPECT_EQ(Measure("word word", nWord + 20), (std::vector<int>{Measure("word ")[0], 38, 2}));
    EXPECT_EQ(Measure("@(wrap=0)word word", nWord + 20)[2], 1);
    // A word wider than the box is not split.
    EXPECT_EQ(Measure("wordword", 20)[2], 1);
    // Both the written-out backslash with n and a real line feed break the line.
    EXPECT_EQ(Measure("a\\nb\nc")[2], 3);
    // Half of the 38 that two lines take at full scale.
    EXPECT_EQ(Measure("@(scale=0.5,0.5)a\nb")[1], 19);
    EXPECT_EQ(Measure("a\\tb")[0], Measure("ab")[0] + 46);
    // After "@(ignore)" the scale tag has no effect, nor does it take up any width.
    EXPECT_EQ(Measure("@(ignore)@(scale=9,9)a")[0], Measure("a")[0]);
    EXPECT_EQ(Measure("")[2], 1);   // the tag alone
    for (const int nLanguage : {TwLANGUAGE_JPN, TwLANGUAGE_ENG}) {
        g_Language.SetLanguage(nLanguage);
        pFont->UpdateLanguage();
        // Japanese text is not broken at blanks, so the same words stay on one line there.
        EXPECT_EQ(Measure("word word", nWord + 20)[2], nLanguage == TwLANGUAGE_JPN ? 1 : 2);
    }
}

TEST_F(Font, CharactersOfTheLanguage)
{
    // In the Korean code page B0 A1 is the first syllable, while C9 A1 is a well-formed pair that
    // stands for none.
    const std::string syllable = "\xB0\xA1", noSyllable = "\xC9\xA1";
    EXPECT_EQ(Measure(syllable + "a")[0], 36 + Measure("a")[0]);
    EXPECT_EQ(Measure(noSyllable)[0], 36);   // the box
    EXPECT_EQ(Measure("@btn_a")[0], 36);
    // An unknown name is written out as ordinary letters, with its @.
    EXPECT_EQ(Measure("@nobody")[0], Measure("@")[0] + Measure("nobody")[0]);
    EXPECT_EQ(Measure("\xB0")[2], 1);   // half a character
    EXPECT_TRUE(pFont->CanWrite((syllable + " a").c_str()));
    EXPECT_FALSE(pFont->CanWrite(noSyllable.c_str()));
    g_Language.SetLanguage(TwLANGUAGE_JPN);
    pFont->UpdateLanguage();
    // Two characters of 36. Taken byte by byte, the trailing 5C would look like the start of an
    // escape.
    EXPECT_EQ(Measure("\x93\xFA\x95\x5C")[0], 72);   // the last byte is a backslash
    g_Language.SetLanguage(TwLANGUAGE_FRA);
    pFont->UpdateLanguage();
    EXPECT_LT(Measure("\xE9")[0], 30);
    EXPECT_TRUE(pFont->CanWrite("\xE9"));
    g_Language.SetLanguage(TwLANGUAGE_ENG);
    // The French glyphs are still loaded, but the answer must follow the current language at once.
    EXPECT_FALSE(pFont->CanWrite("\xE9"));
}

TEST_F(Font, SignsThatAFontLacksTakeNoLetterAlong)
{
    // Curly quotes and dashes, single bytes in English and pairs in Korean, must measure like the
    // plain signs shown.
    const struct
    {
        int nLanguage;
        std::string text, shown;
    } cases[] = {
        {TwLANGUAGE_ENG, "don\x92t \x93x\x94 \x96 \x97", "don't \"x\" - -"},
        {TwLANGUAGE_KOR, "don\xA1\xAFt \xA1\xB0x\xA1\xB1 \xA1\xAA", "don't \"x\" -"},
    };
    for (const auto& c : cases) {
        g_Language.SetLanguage(TwLANGUAGE_JPN);
        pFont->UpdateLanguage();   // its face stays when English follows
        g_Language.SetLanguage(c.nLanguage);
        pFont->UpdateLanguage();
        EXPECT_EQ(Measure(c.text), Measure(c.shown)) << c.nLanguage;
        // 80 must not swallow the z as the second half of a pair.
        EXPECT_EQ(Measure("\x80z")[0], 36 + Measure("z")[0]) << c.nLanguage;   // the box
    }
}

TEST_F(Font, OnlyTheLettersOfAllFontsMustHaveAWidth)
{
    const std::string file = "data/Interface/Font/Font_0_ENG.txt", good = Read(file);
    // The file may be a link, and writing through it would change the data it leads to.
    std::filesystem::remove(Linux(file));
    for (const bool bLetter : {false, true}) {
        // Two extra zero widths at the end are accepted; a zero in place of the first 13 robs a
        // letter of its width and must be told.
        Write(file, bLetter ? std::string(good).replace(good.find("13"), 2, "0") : good + " 0 0");
        pFont = std::make_unique<CTwUiFont>();
        EXPECT_EQ(TwHasToldFiles("font_0_eng.txt"), bLetter);
    }
}

TEST_F(Font, AlignsWithinItsBox)
{
    const auto left = Draw("HH", 100, 300), middle = Draw("@(align=1)HH", 100, 300), right = Draw("@(align=2)HH", 100, 300);
    const int nWidth = left.second - left.first;
    EXPECT_NEAR(left.first, 103, 3);
    // The box runs from 100 to 300, so its middle is 200.
    EXPECT_NEAR(middle.first + nWidth / 2, 200, 3);
    EXPECT_NEAR(right.second, 297, 3);
    EXPECT_EQ(right.second - right.first, nWidth);
    EXPECT_GT(Draw("@(style=1)HH", 100, 300).second, left.second + 5);
    // The fourth value of the colour is its opacity; at 0 no ink is found.
    EXPECT_EQ(Draw("@(color=255,255,255,0)HH", 100, 300).second, -1);
}
