/*
 * Checks drawing pixel by pixel, first on a small bitmap whose content is compared as text, then
 * on a window that two contexts draw on in turn. A failed picture can be read straight from the
 * test's output.
 */
#include "program.h"

namespace {
constexpr COLORREF RED = RGB(255, 0, 0), BLUE = RGB(0, 0, 255), WHITE = RGB(255, 255, 255);

/// The pixels as text: r, b, m (both), a dot for the white ground, ? for others.
std::string Show(CDC& dc, int w, int h)
{
    std::string text;
    for (int y = 0; y < h; ++y) {
        for (int x = 0; x < w; ++x) {
            const COLORREF n = dc.GetPixel(x, y);
            // RED | BLUE is what a merging pen leaves on the other colour, hence its own letter.
            text += n == RED ? 'r' : n == BLUE ? 'b' : n == (RED | BLUE) ? 'm' : n == WHITE ? '.' : '?';
        }
        text += '\n';
    }
    return text;
}
}

TEST(Drawing, LeavesOutLastPixelsAndFarEdges)
{
    CBitmap bitmap(8, 6);
    const struct
    {
        void (*draw)(CDC&);
        const char* szPicture;
    } cases[] = {
        {[](CDC& dc) {
             // LineTo leaves out its end point. The corner (5, 1) is drawn only because the second
             // line starts there, and (5, 4) stays white.
             dc.MoveTo(1, 1);
             dc.LineTo(5, 1);
             dc.LineTo(5, 4);
         },
         "........\n.rrrrr..\n.....r..\n.....r..\n........\n........\n"},
        {[](CDC& dc) {
             dc.MoveTo(4, 4);
             dc.LineTo(0, 0);
         },
         "........\n.r......\n..r.....\n...r....\n....r...\n........\n"},
        {[](CDC& dc) {
             dc.SetBrush(CBrush(BLUE));
             // Right and bottom are outside the shape: 6 and 5 put the border on column 5 and row
             // 4.
             dc.Rectangle({1, 1, 6, 5});
         },
         "........\n.rrrrr..\n.rbbbr..\n.rbbbr..\n.rrrrr..\n........\n"},
        {[](CDC& dc) {
             dc.FillSolidRect({0, 0, 8, 2}, BLUE);
             dc.SetROP2(R2_MERGEPEN);
             dc.MoveTo(0, 1);
             dc.LineTo(3, 1);
         },
         "bbbbbbbb\nmmmbbbbb\n........\n........\n........\n........\n"},
        {[](CDC& dc) {
             const int nState = dc.SaveDC();
             dc.IntersectClipRect({2, 0, 4, 3});
             dc.FillSolidRect({0, 0, 8, 6}, RED);
             // Brings back the clip from before SaveDC; otherwise the pixel at (7, 5) would be cut
             // off.
             dc.RestoreDC(nState);
             dc.SetPixel(7, 5, BLUE);
         },
         "..rr....\n..rr....\n..rr....\n........\n........\n.......b\n"},
        {[](CDC& dc) {
             // Blue wins the two corners that the edges share, top right and bottom left.
             dc.Draw3dRect({0, 0, 4, 3}, RED, BLUE);
         },
         "rrrb....\nr..b....\nbbbb....\n........\n........\n........\n"},
    };
    for (const auto& c : cases) {
        // A new context and a white ground for each case, since all share one bitmap and must not
        // inherit pen, clip or pixels.
        CDC dc(bitmap);
        dc.FillSolidRect({0, 0, 8, 6}, WHITE);
        dc.SetPen(CPen(PS_SOLID, 1, RED));
        c.draw(dc);
        EXPECT_EQ(Show(dc, 8, 6), c.szPicture);
    }
}

TEST(Drawing, SeveralContextsTakeTurnsOnOneWindow)
{
    GuiProgram program;
    program.Main();
    const HWND hChild = program.Run([] { return MakeChild("Logged", "", 0, {0, 0, 100, 40}); });
    program.Run([=] {
        // Colours belong to each context, the pixels to the window. Each must see what the other
        // has just drawn.
        CDC first(hChild), second(hChild);
        first.SetTextColor(RED);
        second.FillSolidRect({0, 0, 100, 40}, WHITE);
        first.SetBkColor(BLUE);
        first.TextOut(2, 2, "한글 Text");
        second.SetPixel(99, 39, RED);
        EXPECT_EQ(second.GetPixel(2, 2), BLUE) << "ground of the text";
        const SIZE size = first.GetTextExtent("한글 Text");
        EXPECT_GT(size.cx, 30);
        int nRed = 0;
        for (int x = 2; x < 2 + size.cx; ++x) {
            for (int y = 2; y < 2 + size.cy; ++y)
                nRed += GetRValue(first.GetPixel(x, y)) > 128;
        }
        EXPECT_GT(nRed, 40) << "letters";
        EXPECT_EQ(first.GetPixel(2 + size.cx, 2), WHITE);
    });
    // Read after both contexts are gone, so the drawing must have reached the window itself.
    EXPECT_EQ(program.Pixel(hChild, 99, 39), RED);
}
