// The pictures of the menus, painted into the places that the list of pictures gives them.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "ddsfile.h"
#include "drawing.h"
#include "fordpicture.h"
#include "maker.h"
#include "script.h"

namespace {

const Color PARCHMENT = FromHex(0xE8DAB8), OCHRE = FromHex(0xB98A45), RUST = FromHex(0x9A4F2C), SLATE = FromHex(0x1B2329),
            WATER = FromHex(0x557488);

Color With(Color color, float fAlpha)
{
    color.a = fAlpha;
    return color;
}

/// Distance into a plate whose corners are cut; negative outside.
float IntoPlate(const Paint& p, float x, float y, float fCut)
{
    // The distances to the nearer side in each direction, so one formula serves all four corners.
    const float dx = std::min(x, float(p.GetWidth()) - x), dy = std::min(y, float(p.GetHeight()) - y);
    // The last term is the distance to the slanting cut; 0.7071 is 1 / sqrt(2). With a cut of 9, a
    // point 2 pixels from both sides gives -3.5 and lies outside, one 9 pixels from both gives
    // 6.4.
    return std::min({dx, dy, (dx + dy - fCut) * 0.7071f});
}

void Plate(Paint& p, const Color& top, const Color& bottom, const Color& edge)
{
    Drawing(p).Each([&](float x, float y) {
        const float fInside = IntoPlate(p, x, y, 9);
        Color color = Mix(top, bottom, y / float(p.GetHeight()));
        // The line runs 2 to 3.2 pixels inside the outline and so follows the cut corners as well.
        if (fInside > 2 && fInside < 3.2f)
            Drawing::Over(color, edge);
        // Comes after the line is laid over, so that it scales the finished colour. The outline
        // softens over one pixel, and the corners, where the distance is negative, become clear.
        color.a *= std::clamp(fInside, 0.0f, 1.0f);
        return color;
    });
}

void Diamond(Drawing& drawing, float x, float y, float fSize, const Color& color)
{
    drawing.Polygon({{x, y - fSize}, {x + fSize, y}, {x, y + fSize}, {x - fSize, y}}, color);
}

void ButtonFocus(Paint& p)
{
    Plate(p, With(FromHex(0xA9592F), 0.97f), With(FromHex(0x74391F), 0.97f), With(FromHex(0xF0C98A), 0.8f));
    Drawing drawing(p);
    const float fMiddle = float(p.GetHeight()) / 2;
    // Placed from the two ends and the middle of the height, because the same painter serves the
    // small button too.
    Diamond(drawing, 18, fMiddle, 5, With(PARCHMENT, 0.95f));
    Diamond(drawing, float(p.GetWidth()) - 18, fMiddle, 5, With(PARCHMENT, 0.95f));
}

void Button(Paint& p) { Plate(p, With(FromHex(0x35434D), 0.82f), With(FromHex(0x232E36), 0.82f), With(PARCHMENT, 0.22f)); }

void ButtonDisabled(Paint& p) { Plate(p, With(FromHex(0x2A3238), 0.5f), With(FromHex(0x22292E), 0.5f), With(PARCHMENT, 0.08f)); }

/// Stretched to any size, so that it has neither edges nor corners.
void Panel(Paint& p) { p.Gradient({}, With(FromHex(0x26323A), 0.84f), With(FromHex(0x161D22), 0.9f)); }

/// Above and below a panel.
void Edge(Paint& p)
{
    Drawing(p).Each([&](float x, float) {
        // 0 in the middle and 1 at both ends, where alpha is down from 0.85 to 0.25.
        const float fOut = std::fabs(2 * x / float(p.GetWidth()) - 1);
        return With(OCHRE, 0.85f - 0.6f * fOut * fOut);
    });
}

/// A veil across the screen that runs out above and below.
void Band(Paint& p)
{
    Drawing(p).Each([&](float, float y) {
        // A share of the height, 0.5 at most. The veil has its full strength from about 0.22 on,
        // so more than half of it is even.
        const float in = std::min(y, float(p.GetHeight()) - y) / float(p.GetHeight());
        return With(FromHex(0x10171C), 0.74f * std::clamp(in * 4.5f, 0.0f, 1.0f));
    });
}

void Selection(Paint& p)
{
    Drawing(p).Each([&](float x, float y) {
        const float fEdge = std::min(y, float(p.GetHeight()) - y), fAlong = x / float(p.GetWidth());
        Color color = Mix(FromHex(0xA9592F), FromHex(0x6F371F), y / float(p.GetHeight()));
        if (fEdge < 1.5f)
            color = FromHex(0xE0B070);
        // Even over the left 55 percent, then it runs out to nothing at the right. Alpha is set
        // last and therefore takes the two bright lines along with it.
        color.a = 0.95f * std::clamp((1 - fAlong) * 2.2f, 0.0f, 1.0f);
        return color;
    });
}

void SliderBase(Paint& p)
{
    Drawing drawing(p);
    const float w = float(p.GetWidth()), h = float(p.GetHeight());
    drawing.Box(1, h / 2 - 4, w - 1, h / 2 + 4, 4, With(FromHex(0x0F1519), 0.9f));
    drawing.Box(2, h / 2 - 3, w - 2, h / 2 + 3, 3, With(WATER, 0.75f));
    // Eleven marks, one pixel wide, with their middles from 8 to w - 8, so the first and last keep
    // off the rounded ends.
    for (int i = 0; i <= 10; ++i)
        drawing.Box(7.5f + (w - 16) * float(i) / 10, h / 2 - 1.5f, 8.5f + (w - 16) * float(i) / 10, h / 2 + 1.5f, 0, With(PARCHMENT, 0.5f));
}

void SliderBar(Paint& p)
{
    Drawing drawing(p);
    drawing.Box(1, 1, float(p.GetWidth()) - 1, float(p.GetHeight()) - 1, 3, FromHex(0x2A1B12));
    // The lighter box is 1.5 pixels smaller on each side and leaves the dark one as a rim.
    drawing.Box(2.5f, 2.5f, float(p.GetWidth()) - 2.5f, float(p.GetHeight()) - 2.5f, 2, FromHex(0xD9A45C));
    drawing.Box(float(p.GetWidth()) / 2 - 0.5f, 7, float(p.GetWidth()) / 2 + 0.5f, float(p.GetHeight()) - 7, 0, FromHex(0x7A4A22));
}

void Arrow(Paint& p, bool bToRight, const Color& color)
{
    // To the left, tip and base change sides, so the two arrows are mirror images with the same
    // margins.
    const float w = float(p.GetWidth()), h = float(p.GetHeight()), fTip = bToRight ? w - 7 : 7, fBase = bToRight ? 8 : w - 8;
    Drawing(p).Polygon({{fBase, 5}, {fTip, h / 2}, {fBase, h - 5}}, color);
}

void Value(Paint& p) { Drawing(p).Box(0, 0, float(p.GetWidth()), float(p.GetHeight()), 3, With(FromHex(0x0F1519), 0.55f)); }

void Veil(Paint& p) { p.Fill({}, With(FromHex(0x10171C), 0.62f)); }

void Dark(Paint& p) { p.Fill({}, FromHex(0x141B20)); }

/// A thin line that runs out to both sides of a diamond.
void Rule(Paint& p)
{
    const float w = float(p.GetWidth()), fMiddle = float(p.GetHeight()) / 2;
    Drawing drawing(p);
    drawing.Each([&](float x, float y) {
        const float fOut = 1 - std::fabs(2 * x / w - 1);
        // Two pixels thick, with a gap of 12 to either side of the middle. The diamond reaches 5,
        // so 7 pixels stay free between it and the line.
        return With(OCHRE, std::fabs(y - fMiddle) < 1 && std::fabs(x - w / 2) > 12 ? std::min(fOut * 1.6f, 1.0f) * 0.9f : 0);
    });
    Diamond(drawing, w / 2, fMiddle, 5, OCHRE);
}

void Frame(Paint& p)
{
    const float w = float(p.GetWidth()), h = float(p.GetHeight());
    Drawing(p).Each([&](float x, float y) {
        const float fInside = std::min({x, y, w - x, h - y});
        // From the outside in: one dark pixel, two of ochre, then the ground.
        return fInside < 1 ? With(SLATE, 0.9f) : fInside < 3 ? OCHRE : With(SLATE, 0.8f);
    });
}

// The four pages at the start: the river, a hammer and a quill, a letter, a closed book.

void Medal(Drawing& drawing)
{
    // Fixed coordinates around (80, 80): the four emblems are drawn for a piece of 160 by 160
    // pixels and do not scale.
    drawing.Ring(80, 80, 74, 2, With(OCHRE, 0.9f));
    drawing.Ring(80, 80, 69, 1, With(OCHRE, 0.5f));
}

std::vector<Drawing::Point> Wave(float y, float fHeight)
{
    std::vector<Drawing::Point> points;
    // 12.566 is 4 pi, so the 92 pixels hold two whole waves, which start and end at the height y.
    for (float x = 34; x <= 126; x += 2)
        points.push_back({x, y + fHeight * std::sin((x - 34) / 92 * 12.566f)});
    return points;
}

void LogoRiver(Paint& p)
{
    Drawing drawing(p);
    Medal(drawing);
    drawing.Path(Wave(86, 5), 4, WATER);
    drawing.Path(Wave(100, 5), 4, With(WATER, 0.8f));
    drawing.Path(Wave(114, 4), 4, With(WATER, 0.55f));
    for (const float x : {56.0f, 68.0f, 80.0f, 94.0f}) {   // reeds
        // The tips lean right and come lower with growing x: at 41 for the first reed, at 45.75
        // for the last. The cob in the next stroke ends at the same point, so both formulas must
        // change together.
        drawing.Path({{x, 82}, {x + 2, 60}, {x + 6 + x / 20, 34 + x / 8}}, 2.4f, PARCHMENT);
        drawing.Stroke({x + 4, 46 + x / 8}, {x + 6 + x / 20, 34 + x / 8}, 7, 5, RUST);
    }
}

void LogoHands(Paint& p)
{
    Drawing drawing(p);
    Medal(drawing);
    // The hammer comes first, so the quill crosses over it.
    drawing.Stroke({52, 116}, {98, 56}, 6, 6, FromHex(0x8A6238));                     // handle
    drawing.Polygon({{82, 38}, {120, 66}, {110, 80}, {72, 52}}, FromHex(0xB9BDBE));   // head
    drawing.Path({{112, 118}, {84, 86}, {58, 44}}, 2.4f, PARCHMENT);                  // quill
    drawing.Polygon({{56, 36}, {72, 46}, {92, 92}, {76, 84}, {60, 62}}, With(PARCHMENT, 0.92f));
    drawing.Path({{60, 44}, {84, 88}}, 1.4f, FromHex(0x8B7C5E));
}

void LogoLetter(Paint& p)
{
    Drawing drawing(p);
    Medal(drawing);
    // A thick right leg, a thin left one, a bar and two feet make up a capital A.
    drawing.Polygon({{76, 38}, {88, 38}, {118, 116}, {104, 116}}, PARCHMENT);
    drawing.Polygon({{76, 38}, {82, 52}, {56, 116}, {48, 116}}, PARCHMENT);
    drawing.Box(62, 86, 102, 91, 0, PARCHMENT);
    drawing.Box(40, 114, 64, 118, 0, PARCHMENT);
    drawing.Box(96, 114, 126, 118, 0, PARCHMENT);
    drawing.Stroke({40, 128}, {120, 128}, 2, 2, RUST);
}

void LogoBook(Paint& p)
{
    Drawing drawing(p);
    Medal(drawing);
    // The two halves mirror each other about x = 80: 44 and 116, 78 and 82. The spine is drawn
    // after them and covers the gap between.
    drawing.Polygon({{44, 50}, {78, 58}, {78, 116}, {44, 106}}, RUST);
    drawing.Polygon({{116, 50}, {82, 58}, {82, 116}, {116, 106}}, FromHex(0x7E3F24));
    drawing.Polygon({{48, 46}, {79, 54}, {79, 60}, {48, 52}}, PARCHMENT);
    drawing.Polygon({{112, 46}, {81, 54}, {81, 60}, {112, 52}}, PARCHMENT);
    drawing.Box(78, 56, 82, 118, 1, FromHex(0x5A2B18));
    for (float y = 70; y < 104; y += 10)
        drawing.Stroke({52, y - 2}, {70, y + 3}, 1.6f, 1.6f, With(PARCHMENT, 0.6f));
}

/// The pad, without words: they stand in the layout.
void Controls(Paint& p)
{
    // Fixed coordinates again, for a piece about 400 wide with its middle at 200.
    Drawing drawing(p);
    const Color body = FromHex(0x3A4852), dark = FromHex(0x1C252B), edge = With(PARCHMENT, 0.35f);
    // First the whole shape grown by 2 pixels in the edge colour, then the body over it. Drawing
    // part by part would leave edge lines where grips and middle overlap. A stroke takes its full
    // width, hence 2 * fGrow.
    for (const auto& [fGrow, color] : {std::pair{2.0f, edge}, std::pair{0.0f, body}}) {
        drawing.Stroke({112, 108}, {84, 178}, 108 + 2 * fGrow, 66 + 2 * fGrow, color);
        drawing.Stroke({288, 108}, {316, 178}, 108 + 2 * fGrow, 66 + 2 * fGrow, color);
        drawing.Box(86 - fGrow, 50 - fGrow, 314 + fGrow, 162 + fGrow, 44, color);
    }
    drawing.Box(88, 36, 148, 47, 5, FromHex(0x55646E));   // shoulder buttons
    drawing.Box(252, 36, 312, 47, 5, FromHex(0x55646E));
    for (const auto& [x, y] : {std::pair{104.0f, 92.0f}, std::pair{244.0f, 142.0f}}) {   // sticks
        // Each disc is smaller and a pixel higher than the one below, which makes the stick seem
        // to stand out.
        drawing.Disc(x, y, 25, dark);
        drawing.Disc(x, y - 1, 19, FromHex(0x55646E));
        drawing.Disc(x, y - 2, 14, FromHex(0x46545E));
    }
    drawing.Box(148, 122, 160, 162, 3, dark);   // cross
    drawing.Box(134, 136, 174, 148, 3, dark);
    // Lower, right, left, upper: the colours of btn_a, btn_b, btn_x and btn_y in MakeSpecial. Keep
    // them alike, or the pad and the signs in the text no longer match.
    constexpr struct
    {
        float x, y;
        DWORD color;
    } buttons[] = {{298, 114, 0x6E8F5A}, {322, 92, 0xA5532B}, {274, 92, 0x4F7391}, {298, 70, 0xC2913D}};
    for (const auto& button : buttons) {
        drawing.Disc(button.x, button.y, 12.5f, dark);
        drawing.Disc(button.x, button.y, 10.5f, FromHex(button.color));
        drawing.Oval(button.x - 2, button.y - 4, 5, 3, With(PARCHMENT, 0.35f));
    }
    drawing.Box(184, 84, 200, 92, 4, dark);
    drawing.Box(208, 84, 224, 92, 4, dark);
}

// Found by name, so unlike the pieces of the battle page the order is free, and a painter may
// serve several names. A painter learns its size from the picture it gets.
constexpr struct
{
    const char* name;
    void (*paint)(Paint& picture);
} PIECES[] = {
    {"UV_BUTTON_FOCUS", ButtonFocus},
    {"UV_BUTTON", Button},
    {"UV_BUTTON_DISABLED", ButtonDisabled},
    {"UV_PANEL", Panel},
    {"UV_SELECTION", Selection},
    {"UV_SLIDER_BASE", SliderBase},
    {"UV_SLIDER_BAR", SliderBar},
    {"UV_LOGO_PUBLISHER", LogoRiver},
    {"UV_LOGO_DEVELOPER", LogoHands},
    {"UV_LOGO_COOPERATION", LogoLetter},
    {"UV_LOGO_CAUTION", LogoBook},
    {"UV_TITLE", PaintFord},
    {"UV_CONTROLS", Controls},
    {"UV_VEIL", Veil},
    {"UV_RULE", Rule},
    {"UV_ARROW_LEFT_FOCUS", [](Paint& p) { Arrow(p, false, FromHex(0xF0C98A)); }},
    {"UV_ARROW_LEFT", [](Paint& p) { Arrow(p, false, With(PARCHMENT, 0.35f)); }},
    {"UV_ARROW_RIGHT_FOCUS", [](Paint& p) { Arrow(p, true, FromHex(0xF0C98A)); }},
    {"UV_ARROW_RIGHT", [](Paint& p) { Arrow(p, true, With(PARCHMENT, 0.35f)); }},
    {"UV_VALUE", Value},
    {"UV_DARK", Dark},
    {"UV_FRAME", Frame},
    {"UV_SMALL_BUTTON_FOCUS", ButtonFocus},
    {"UV_SMALL_BUTTON", Button},
    {"UV_SMALL_BUTTON_DISABLED", ButtonDisabled},
    {"UV_EDGE", Edge},
    {"UV_BAND", Band},
};

/// Draws one piece and repeats its border once around it, so that stretching takes in nothing of the neighbours.
void PlacePiece(Paint& page, const std::string& name, int nLeft, int nTop, int nRight, int nBottom, const Script& script)
{
    const auto pPiece = std::find_if(std::begin(PIECES), std::end(PIECES), [&](const auto& p) { return name == p.name; });
    // A new name for this page in the list therefore needs a line in PIECES as well.
    if (pPiece == std::end(PIECES))
        script.Fail("nobody paints the picture " + name);
    if (nLeft < 0 || nTop < 0 || nRight > page.GetWidth() || nBottom > page.GetHeight() || nLeft >= nRight || nTop >= nBottom)
        script.Fail("the picture " + name + " lies outside the page");
    Paint picture(nRight - nLeft, nBottom - nTop, {0, 0, 0, 0});
    pPiece->paint(picture);
    // Goes one pixel beyond the piece where the page allows it, and the clamped position takes the
    // nearest pixel of the picture: for nLeft = 10, x = 9 reads column 0. Pieces that touch would
    // overwrite each other's rims, so neighbours in the list need two free pixels between them.
    for (int y = std::max(nTop - 1, 0); y < std::min(nBottom + 1, page.GetHeight()); ++y)
        for (int x = std::max(nLeft - 1, 0); x < std::min(nRight + 1, page.GetWidth()); ++x)
            page.At(x, y) = picture.At(std::clamp(x - nLeft, 0, nRight - nLeft - 1), std::clamp(y - nTop, 0, nBottom - nTop - 1));
}

void MakeMenuPage(const std::filesystem::path& source, Output& output)
{
    constexpr int nSize = 1024;
    const std::filesystem::path list = source / "Menu" / "TwUiUVList.txt";
    // Without a list there is no page, and that is no error.
    if (!std::filesystem::exists(list))
        return;
    Paint page(nSize, nSize, {0, 0, 0, 0});
    Script script(list);
    // Reads the word and its equals sign; the value itself is left for the caller.
    const auto getValue = [&](const char* szWord) {
        if (!script.Accept(szWord) || !script.Accept("="))
            script.Fail(std::string(szWord) + " is missing");
    };
    // The comma is optional, so the same call serves the first number, which has none before it.
    const auto getNumber = [&] {
        script.Accept(",");
        return script.GetInt();
    };
    std::string file;   // of the page whose pieces follow
    while (!script.IsEnd()) {
        if (script.Accept("Set_TexFileName")) {
            script.Accept("=");
            file = script.GetText();
            continue;
        }
        if (!script.Accept("ID")) {
            // Whatever is neither a file name nor an ID is passed over one token at a time. Every
            // branch has to read something, or the loop would not end.
            if (script.IsNumber())
                script.GetInt();
            else if (script.IsText())
                script.GetText();
            else
                script.GetWord();
            continue;
        }
        script.Accept("=");
        // The number of the ID is read and dropped, as pieces are found by name.
        script.GetInt();
        script.Accept(",");
        getValue("Name");
        const std::string name = script.GetText();
        getValue("UV");
        // Read even for entries of other pages, so that the script stands at the next entry
        // afterwards.
        const int nLeft = getNumber(), nTop = getNumber(), nRight = getNumber(), nBottom = getNumber();
        if (file.ends_with("MenuPage.dds"))   // others are drawn by hand
            PlacePiece(page, name, nLeft, nTop, nRight, nBottom, script);
    }
    // Written once after the whole list, so pieces may come from several sections that name this
    // page.
    output.Put("data/Interface/MenuPage.dds", MakeDds(page, Format::Argb, false));
}

const Maker MENU_PAGE("menupage", MakeMenuPage);

}
