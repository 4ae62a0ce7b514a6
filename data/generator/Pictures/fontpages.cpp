// The bitmap fonts of the interface: white, with the glyphs in alpha.
#include <cmath>

#include "ddsfile.h"
#include "font.h"
#include "maker.h"
#include "wintext.h"

namespace {

constexpr int CELL = 36;   // also the height of a row
constexpr int SIZE = 32;
// Counted from the top of a cell, which leaves 8 of its 36 pixel rows for what hangs below the
// line.
constexpr int BASELINE = 28;
// White even where alpha is 0, so that filtering at the rim of a glyph brings in no dark edge.
constexpr Color CLEAR = {1, 1, 1, 0};

void PutPage(Output& output, const std::string& name, const Paint& page)
{
    output.Put("data/Interface/Font/" + name + ".dds", MakeDds(page, Format::Dxt3, false));
}

void PutText(Output& output, const std::string& name, const std::string& text)
{
    output.Put("data/Interface/Font/" + name + ".txt", std::vector<BYTE>(text.begin(), text.end()));
}

/// The first character of a text in UTF-8.
unsigned ToCodePoint(const std::string& text)
{
    const BYTE nFirst = BYTE(text[0]);
    // The first byte tells how many follow, two at most, which reaches up to U+FFFF. For C3 A9 one
    // follows: 0xC3 & 0x1F is 3, and 3 << 6 | 0x29 gives 0xE9.
    const int nMore = nFirst >= 0xE0 ? 2 : nFirst >= 0xC0 ? 1 : 0;
    unsigned nCode = nFirst & (nMore == 2 ? 0x0F : nMore == 1 ? 0x1F : 0x7F);
    for (int i = 1; i <= nMore; ++i)
        nCode = nCode << 6 | (BYTE(text[i]) & 0x3F);
    return nCode;
}

/// Characters 33 to the last one of the Western page, each as wide as it is, in rows that a table describes.
void MakeProportional(Output& output, const std::string& picture, const std::string& table, int nLast)
{
    constexpr int nPageWidth = 512, nGap = 2;
    const Font font("Liberation Sans", true, SIZE);
    // Set by hand and not measured: another font, size or range of characters needs a new count.
    const int nRows = nLast < 128 ? 5 : 11;
    // DXT3 packs blocks of 4 by 4 pixels, so the height is rounded up to a multiple of 4: five
    // rows need 190 and get 192.
    Paint page(nPageWidth, (nRows * (CELL + nGap) + 3) / 4 * 4, CLEAR);
    std::string text = "; Each row: top and bottom, then left and right of its glyphs.\n";
    // Starts as if a row had just filled up, so the first glyph opens row 0 through the same
    // branch as the later ones.
    int x = nPageWidth, y = -CELL - nGap;
    for (int nCode = 33; nCode <= nLast; ++nCode) {
        const std::string character = ToUtf8(std::string(1, char(nCode)), CP_WESTERN);
        // A "?" that did not come from '?' itself marks a code without a character. It becomes a
        // space instead of being skipped, because the table names no codes and the entries after
        // it would move up.
        const unsigned nPoint = character == "?" && nCode != '?' ? ' ' : ToCodePoint(character);
        // One pixel of air on either side, hence the x + 1 when drawing. An advance of 10.6 gives
        // 13: the table says "0 13" and the next glyph starts at 15.
        const int nWidth = int(std::lround(font.GetAdvance(nPoint))) + 2;
        if (x + nWidth > nPageWidth) {
            x = 0;
            y += CELL + nGap;
            text += "\nv:" + std::to_string(y) + ' ' + std::to_string(y + CELL) + " \n";
        }
        font.Draw(page, nPoint, float(x + 1), y + BASELINE);
        text += std::to_string(x) + ' ' + std::to_string(x + nWidth) + ' ';
        x += nWidth + nGap;
    }
    PutPage(output, picture, page);
    PutText(output, table, text + '\n');
}

// Centres a glyph by its advance: one of 32 starts 2 pixels into the cell. Where the code page has
// no character or the font no glyph, the cell stays clear but keeps its place.
void DrawInCell(Paint& page, const Font& font, const std::string& character, int nCodePage, int nLeft, int nTop)
{
    const std::string text = ToUtf8(character, nCodePage);
    const unsigned nPoint = ToCodePoint(text);
    if (text != "?" && font.Has(nPoint))
        font.Draw(page, nPoint, float(nLeft) + (CELL - font.GetAdvance(nPoint)) / 2, nTop + BASELINE);
}

void MakeKorean(Output& output)
{
    // Lead bytes from 0xB0 and trail bytes from 0xA1 run through 25 * 94 syllables. Number 100 is
    // B1 A7 and stands in column 44 of row 1.
    constexpr int nColumns = 56, nSyllables = 2350, nTrails = 94;
    const Font font("NanumGothic", true, SIZE);
    Paint page(nColumns * CELL, (nSyllables + nColumns - 1) / nColumns * CELL, CLEAR);
    for (int i = 0; i < nSyllables; ++i)
        DrawInCell(page, font, {char(0xB0 + i / nTrails), char(0xA1 + i % nTrails)}, CP_KOREAN, i % nColumns * CELL, i / nColumns * CELL);
    PutPage(output, "Font_0_KOR", page);
}

void MakeJapanese(Output& output)
{
    // Three blocks of 16 columns and 93 rows stand side by side. Cell 1500 is in the second block,
    // thus in column 16 + 12 of row 0.
    constexpr int nColumns = 16, nBlock = 1488, nCells = 3936, nLeadCells = 192;
    const Font font("IPAGothic", false, SIZE, 0.8f);
    Paint page(3 * nColumns * CELL, nBlock / nColumns * CELL, CLEAR);
    for (int nLead = 0x81; nLead <= 0x9F; ++nLead) {
        if (nLead > 0x84 && nLead < 0x88)
            continue;
        // Leads 0x85 to 0x87 get no cells: 0x84 starts at 576 and 0x88 follows at 768.
        const int nFirst = nLead < 0x88 ? (nLead - 0x81) * nLeadCells : (nLead - 0x88) * nLeadCells + 768;
        for (int nTrail = 0x40; nTrail <= 0xFC; ++nTrail) {
            // A lead covers two runs of 94 characters, each within 96 cells whose first and last
            // stay empty: trails 0x40 to 0x9E go to 1 to 94, 0x9F to 0xFC to 97 to 190.
            const int nCell = nFirst + nTrail - (nTrail < 0x7F ? 63 : nTrail < 0x9F ? 64 : 62);
            // 0x7F is no trail byte and would land on the cell of 0x7E. The limit ends the page
            // within lead 0x98, so later leads draw nothing.
            if (nTrail != 0x7F && nCell < nCells)
                DrawInCell(page, font, {char(nLead), char(nTrail)}, CP_JAPANESE, (nCell / nBlock * nColumns + nCell % nColumns) * CELL,
                           nCell % nBlock / nColumns * CELL);
        }
    }
    PutPage(output, "Font_0_JPN", page);
}

/// One or two signs in the middle of a button.
void Label(Paint& page, const std::u32string& label, int nLeft, const Color& color)
{
    const Font font("Liberation Sans", true, label.size() == 1 ? 22 : 18);
    float fWidth = 0;
    for (const char32_t nSign : label)
        fWidth += font.GetAdvance(nSign);
    float x = float(nLeft) + (CELL - fWidth) / 2;
    for (const char32_t nSign : label) {
        font.Draw(page, nSign, x, label.size() == 1 ? 26 : 25, color);
        x += font.GetAdvance(nSign);
    }
}

/// Pictures within a text: buttons of the pad, and an orb that glimmers.
void MakeSpecial(Output& output)
{
    constexpr int nWidth = 1024, nOrbFrames = 4;
    Paint page(nWidth, 64, CLEAR);
    // Ellipse takes shares of the page, so pixels are divided by its width and height; 18 is the
    // middle of a cell.
    const auto disc = [&](int nCell, float fRadius, const Color& color) {
        page.Ellipse((float(nCell * CELL) + 18) / nWidth, 18.0f / 64, fRadius / nWidth, fRadius / 64, color, 1.5f / fRadius);
    };
    const auto cellText = [](int nCell) {
        return std::to_string(nCell * CELL) + " 0 " + std::to_string(nCell * CELL + CELL) + ' ' + std::to_string(CELL) + '\n';
    };
    for (int y = 6; y < 30; ++y)   // a hollow box for what no font has
        for (int x = 8; x < 28; ++x)
            if (y < 8 || y >= 28 || x < 10 || x >= 26)
                page.At(x, y).a = 1;
    std::string text = "// The first picture stands for characters that are missing.\n\"box\" " + cellText(0);

    // Sticks and shoulders are grey. The second name is what menus call the button.
    constexpr DWORD nGrey = 0x5B6B75;
    const struct
    {
        const char *szName, *szMenuName;
        std::u32string label;
        DWORD nColor;
    } buttons[] = {
        {"btn_a", "btn_ok", U"A", 0x6E8F5A}, {"btn_b", "btn_cancel", U"B", 0xA5532B}, {"btn_x", nullptr, U"X", 0x4F7391},
        {"btn_y", nullptr, U"Y", 0xC2913D},  {"btn_lb", nullptr, U"LB", nGrey},       {"btn_rb", nullptr, U"RB", nGrey},
        {"btn_lt", nullptr, U"LT", nGrey},   {"btn_rt", nullptr, U"RT", nGrey},       {"btn_ls", "btn_list", U"L", nGrey},
        {"btn_rs", nullptr, U"R", nGrey},    {"btn_rp", nullptr, U"R\u2193", nGrey},
    };
    // Cell 0 is the box. The count runs on through the buttons into the frames of the orb, which
    // keeps picture and table in step.
    int nCell = 1;
    for (const auto& button : buttons) {
        disc(nCell, 16, FromHex(0x1E2226));
        disc(nCell, 14, FromHex(button.nColor));
        Label(page, button.label, nCell * CELL, FromHex(0xF6EEDA));
        // A second name adds a line to the table for the same cell, not another picture.
        for (const char* szName : {button.szName, button.szMenuName})
            if (szName)
                text += '"' + std::string(szName) + "\" " + cellText(nCell);
        ++nCell;
    }
    text += "SET_ANI_SPECIALCHAR \"orb\"\nSET_ANI_SPEED 8\nSET_ANI_FRAME_COUNT " + std::to_string(nOrbFrames) + '\n';
    for (int nFrame = 0; nFrame < nOrbFrames; ++nFrame) {
        // One full turn of the cosine: 0, 0.5, 1, 0.5, so the last frame leads back to the first
        // without a jump.
        const float fLight = 0.5f - 0.5f * std::cos(6.2832f * float(nFrame) / nOrbFrames);
        disc(nCell, 13 + 2 * fLight, FromHex(0x2F4C63));
        disc(nCell, 11, Mix(FromHex(0x5C8FB4), FromHex(0x9FD0EA), fLight));
        page.Ellipse((float(nCell * CELL) + 15) / nWidth, 14.0f / 64, 5.0f / nWidth, 5.0f / 64, FromHex(0xF4FBFF), 0.9f);
        text += "SET_ANI_FRAME " + cellText(nCell++);
    }
    PutPage(output, "Font_Special", page);
    PutText(output, "Font_Special", text);
}

void MakeFonts(const std::filesystem::path&, Output& output)
{
    MakeProportional(output, "Font_0_ENG", "Font_0_ENG", 126);
    // Picture and table are named separately because these two names differ by an underscore.
    MakeProportional(output, "Font_0_EURO", "Font0_EURO", 255);
    MakeKorean(output);
    MakeJapanese(output);
    MakeSpecial(output);
}

const Maker FONTS("fonts", MakeFonts);

}
