#include "wholesaves.h"

TEST(GameProgram, ThePictureKeepsItsShapeInAnyWindow)
{
    constexpr int nWidth = 600, nHeight = 760, nPicture = nWidth * 9 / 16;
    GuiProgram program("", RUN_DIR);
    const HWND hWnd = program.Main();
    const auto isBright = [&](int y) {
        const COLORREF color = CDC(hWnd).GetPixel(nWidth / 2, y);
        return GetRValue(color) + GetGValue(color) + GetBValue(color) > 30;
    };
    const auto isSeen = [&](int nTop, int nBottom) { return isBright(nTop + 3) && isBright(nBottom - 3); };
    EXPECT_TRUE(program.WaitFor([&] { return isSeen(0, 720); }));
    program.Run([&] { SetWindowPos(hWnd, 0, 0, 0, nWidth, nHeight, SWP_NOZORDER); });
    const int nTop = (nHeight - nPicture) / 2, nBottom = nTop + nPicture;
    const auto isInShape = [&] { return isSeen(nTop, nBottom) && !isBright(nTop - 3) && !isBright(nBottom + 3); };
    EXPECT_TRUE(program.WaitFor(isInShape));
    program.Run([&] {
        InvalidateRect(hWnd, nullptr, true);   // as another window does that lay over it
        UpdateWindow(hWnd);
    });
    EXPECT_TRUE(program.WaitFor(isInShape));
}

TEST(GameProgram, OpeningAndClosingWritesNothing)
{
    GuiProgram program("", RUN_DIR);
    ExpectNothingWritten(program, RUN_DIR);
}
