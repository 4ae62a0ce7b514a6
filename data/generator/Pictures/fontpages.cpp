// The bitmap fonts of the interface: white, with the glyphs in alpha.
#include <cmath>

#include "ddsfile.h"
#include "font.h"
#include "maker.h"
#include "wintext.h"

namespace {

constexpr int CELL = 36;   // also the height of a row
constexpr int SIZE = 32;
constexpr int BASELINE = 28;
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
    const BYTE first = BYTE(text[0]);
    const int more = first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
    unsigned code = first & (more == 2 ? 0x0F : more == 1 ? 0x1F : 0x7F);
    for (int i = 1; i <= more; i++)
        code = code << 6 | (BYTE(text[i]) & 0x3F);
    return code;
}

/// Characters 33 to the last one of the Western page, each as wide as it is, in rows that a table describes.
void MakeProportional(Output& output, const std::string& picture, const std::string& table, int last)
{
    constexpr int WIDTH = 512, GAP = 2;
    const Font font("Liberation Sans", true, SIZE);
    const int rows = last < 128 ? 5 : 11;
    Paint page(WIDTH, (rows * (CELL + GAP) + 3) / 4 * 4, CLEAR);
    std::string text = "; Each row: top and bottom, then left and right of its glyphs.\n";
    int x = WIDTH, y = -CELL - GAP;
    for (int code = 33; code <= last; code++) {
        const std::string character = ToUtf8(std::string(1, char(code)), CP_WESTERN);
        const unsigned point = character == "?" && code != '?' ? ' ' : ToCodePoint(character);
        const int width = int(std::lround(font.GetAdvance(point))) + 2;
        if (x + width > WIDTH) {
            x = 0;
            y += CELL + GAP;
            text += "\nv:" + std::to_string(y) + ' ' + std::to_string(y + CELL) + " \n";
        }
        font.Draw(page, point, float(x + 1), y + BASELINE);
        text += std::to_string(x) + ' ' + std::to_string(x + width) + ' ';
        x += width + GAP;
    }
    PutPage(output, picture, page);
    PutText(output, table, text + '\n');
}

void DrawInCell(Paint& page, const Font& font, const std::string& character, int codePage, int left, int top)
{
    const std::string text = ToUtf8(character, codePage);
    const unsigned point = ToCodePoint(text);
    if (text != "?" && font.Has(point))
        font.Draw(page, point, float(left) + (CELL - font.GetAdvance(point)) / 2, top + BASELINE);
}

void MakeKorean(Output& output)
{
    constexpr int COLUMNS = 56, SYLLABLES = 2350, TRAILS = 94;
    const Font font("NanumGothic", true, SIZE);
    Paint page(COLUMNS * CELL, (SYLLABLES + COLUMNS - 1) / COLUMNS * CELL, CLEAR);
    for (int i = 0; i < SYLLABLES; i++)
        DrawInCell(page, font, {char(0xB0 + i / TRAILS), char(0xA1 + i % TRAILS)}, CP_KOREAN, i % COLUMNS * CELL, i / COLUMNS * CELL);
    PutPage(output, "Font_0_KOR", page);
}

void MakeJapanese(Output& output)
{
    constexpr int COLUMNS = 16, BLOCK = 1488, CELLS = 3936, LEAD_CELLS = 192;
    const Font font("IPAGothic", false, SIZE, 0.8f);
    Paint page(3 * COLUMNS * CELL, BLOCK / COLUMNS * CELL, CLEAR);
    for (int lead = 0x81; lead <= 0x9F; lead++) {
        if (lead > 0x84 && lead < 0x88)
            continue;
        const int first = lead < 0x88 ? (lead - 0x81) * LEAD_CELLS : (lead - 0x88) * LEAD_CELLS + 768;
        for (int trail = 0x40; trail <= 0xFC; trail++) {
            const int cell = first + trail - (trail < 0x7F ? 63 : trail < 0x9F ? 64 : 62);
            if (trail != 0x7F && cell < CELLS)
                DrawInCell(page, font, {char(lead), char(trail)}, CP_JAPANESE, (cell / BLOCK * COLUMNS + cell % COLUMNS) * CELL,
                           cell % BLOCK / COLUMNS * CELL);
        }
    }
    PutPage(output, "Font_0_JPN", page);
}

void Letter(Paint& page, const Font& font, unsigned letter, int left, const Color& color)
{
    font.Draw(page, letter, float(left) + (CELL - font.GetAdvance(letter)) / 2, 26, color);
}

/// Pictures within a text: buttons of the pad, and an orb that glimmers.
void MakeSpecial(Output& output)
{
    constexpr int WIDTH = 512, ORB_FRAMES = 4;
    Paint page(WIDTH, 64, CLEAR);
    const auto disc = [&](int cell, float radius, const Color& color) {
        page.Ellipse((float(cell * CELL) + 18) / WIDTH, 18.0f / 64, radius / WIDTH, radius / 64, color, 1.5f / radius);
    };
    const auto cellText = [](int cell) {
        return std::to_string(cell * CELL) + " 0 " + std::to_string(cell * CELL + CELL) + ' ' + std::to_string(CELL) + '\n';
    };
    for (int y = 6; y < 30; y++)   // a hollow box for what no font has
        for (int x = 8; x < 28; x++)
            if (y < 8 || y >= 28 || x < 10 || x >= 26)
                page.At(x, y).a = 1;
    std::string text = "// The first picture stands for characters that are missing.\n\"box\" " + cellText(0);

    constexpr struct
    {
        const char* name;
        unsigned letter;
        DWORD color;
    } buttons[] = {{"btn_a", 'A', 0x6E8F5A}, {"btn_b", 'B', 0xA5532B}, {"btn_x", 'X', 0x4F7391}, {"btn_y", 'Y', 0xC2913D}};
    const Font font("Liberation Sans", true, 22);
    int cell = 1;
    for (const auto& button : buttons) {
        disc(cell, 16, FromHex(0x1E2226));
        disc(cell, 14, FromHex(button.color));
        Letter(page, font, button.letter, cell * CELL, FromHex(0xF6EEDA));
        text += '"' + std::string(button.name) + "\" " + cellText(cell++);
    }
    text += "SET_ANI_SPECIALCHAR \"orb\"\nSET_ANI_SPEED 8\nSET_ANI_FRAME_COUNT " + std::to_string(ORB_FRAMES) + '\n';
    for (int frame = 0; frame < ORB_FRAMES; frame++) {
        const float light = 0.5f - 0.5f * std::cos(6.2832f * float(frame) / ORB_FRAMES);
        disc(cell, 13 + 2 * light, FromHex(0x2F4C63));
        disc(cell, 11, Mix(FromHex(0x5C8FB4), FromHex(0x9FD0EA), light));
        page.Ellipse((float(cell * CELL) + 15) / WIDTH, 14.0f / 64, 5.0f / WIDTH, 5.0f / 64, FromHex(0xF4FBFF), 0.9f);
        text += "SET_ANI_FRAME " + cellText(cell++);
    }
    PutPage(output, "Font_Special", page);
    PutText(output, "Font_Special", text);
}

void MakeFonts(const std::filesystem::path&, Output& output)
{
    MakeProportional(output, "Font_0_ENG", "Font_0_ENG", 126);
    MakeProportional(output, "Font_0_EURO", "Font0_EURO", 255);
    MakeKorean(output);
    MakeJapanese(output);
    MakeSpecial(output);
}

const Maker Fonts("fonts", MakeFonts);

}
