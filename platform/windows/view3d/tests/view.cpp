/*
 * Checks that a Direct3D picture in a child window is what the user sees, whatever happens to the
 * window around it. WinMain runs a plain main window; the tests put a View into it, present one
 * colour and then hide, cover, resize or move the window without drawing again. Colours are read
 * from the screen itself and waited for, because the display server draws in its own time. A View
 * is made, used and destroyed inside Run, and before its program ends.
 */
#include "core.h"
#include "d3d9.h"
#include "d3d9window.h"
#include "guitest.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTabWidget>

namespace {

// Parent of each View, so WinMain has to set it before one is made.
HWND g_hMain = nullptr;
// WM_SIZE messages that windows of the class "View" have got, since a test last set it to 0.
int g_nSizes = 0;

/// A device that shows one colour in a child window.
struct View
{
    explicit View(RECT place, DWORD nStyle = 0)
    {
        hWnd = CreateWindowEx(0, "View", "", WS_CHILD | WS_VISIBLE | nStyle, place.left, place.top, place.right - place.left,
                              place.bottom - place.top, g_hMain, 1, nullptr, nullptr);
        D3DPRESENT_PARAMETERS parameters = {};
        RECT client;
        // The picture gets the size of the client area, not of the window: 400 by 300 with a
        // border of one pixel leaves 398 by 298.
        GetClientRect(hWnd, &client);
        parameters.BackBufferWidth = UINT(client.right);
        parameters.BackBufferHeight = UINT(client.bottom);
        parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
        parameters.hDeviceWindow = hWnd;
        parameters.Windowed = TRUE;
        parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
        pD3D = Direct3DCreate9(D3D_SDK_VERSION);
        pD3D->CreateDevice(0, D3DDEVTYPE_HAL, hWnd, 0, &parameters, &pDevice);
    }
    ~View()
    {
        // The device goes before the object that created it. The window itself stays, as a child
        // of the main window.
        pDevice->Release();
        pD3D->Release();
    }
    void Show(D3DCOLOR nColor) const
    {
        // Fills the whole target; neither depth nor stencil is cleared.
        pDevice->Clear(0, nullptr, D3DCLEAR_TARGET, nColor, 1, 0);
        pDevice->Present(nullptr, nullptr, nullptr, nullptr);
    }

    HWND hWnd;
    IDirect3D9* pD3D;
    IDirect3DDevice9* pDevice = nullptr;
};

LRESULT MainProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    if (nMessage == WM_DESTROY)
        PostQuitMessage(0);
    return DefWindowProc(hWnd, nMessage, wParam, lParam);
}

LRESULT ViewProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // Adds 1 for a WM_SIZE and 0 for other messages.
    g_nSizes += nMessage == WM_SIZE;
    return DefWindowProc(hWnd, nMessage, wParam, lParam);
}

// Takes one pixel from the screen and not from the window, so it sees what covers the window too.
// The point is in client coordinates and may be negative, to reach the frame.
COLORREF ScreenPixel(HWND hWnd, int x, int y)
{
    POINT point = {x, y};
    ClientToScreen(hWnd, &point);
    return FromColor(QGuiApplication::primaryScreen()->grabWindow(0, point.x, point.y, 1, 1).toImage().pixelColor(0, 0));
}

/// Does the user see that colour there, as soon as the display server has drawn?
bool Shows(GuiProgram& program, HWND hWnd, int x, int y, COLORREF nColor)
{
    return program.WaitFor([=] { return ScreenPixel(hWnd, x, y) == nColor; });
}
}

int WinMain(HINSTANCE, HINSTANCE, const char*, int nShow)
{
    WNDCLASSEX wc;
    wc.lpfnWndProc = MainProc;
    wc.hbrBackground = COLOR_BTNFACE + 1;
    wc.lpszClassName = "Main";
    RegisterClassEx(&wc);
    wc.lpfnWndProc = ViewProc;
    // No background brush, so that the default erasing does not paint over the picture.
    wc.hbrBackground = 0;
    wc.lpszClassName = "View";
    RegisterClassEx(&wc);
    g_hMain = CreateWindowEx(0, "Main", "3D", WS_OVERLAPPEDWINDOW, 0, 0, 800, 600, nullptr, 0, nullptr, nullptr);
    ShowWindow(g_hMain, nShow);
    MSG msg;
    while (GetMessage(&msg, nullptr, 0, 0))
        DispatchMessage(&msg);
    return int(msg.wParam);
}

const ProgramResources g_Resources = {};

// One picture is shown once and has to remain through drawing over it, hiding and a menu on top.
TEST(View3D, ShowsItsPictureWhateverHappensToTheWindow)
{
    constexpr COLORREF nRed = RGB(200, 16, 32), nLine = RGB(0, 255, 0);
    GuiProgram program;
    program.Main();
    std::unique_ptr<View> pView;
    program.Run([&] {
        pView = std::make_unique<View>(RECT{10, 10, 410, 310}, WS_BORDER);
        // The same colour as nRed in the other notation: C8, 10 and 20 are 200, 16 and 32.
        pView->Show(0xFFC81020);
    });
    const HWND hView = pView->hWnd;
    EXPECT_TRUE(Shows(program, hView, 200, 150, nRed));

    EXPECT_TRUE(Shows(program, hView, 0, 0, nRed));
    // The last pixel of the 398 by 298 client area; together with 0, 0 it shows that the picture
    // fills the window exactly.
    EXPECT_TRUE(Shows(program, hView, 397, 297, nRed));
    EXPECT_TRUE(Shows(program, hView, -1, -1, RGB(160, 160, 160))) << "frame";

    // lines drawn over it become part of the picture
    program.Run([=] { CDC(hView).FillSolidRect({100, 50, 200, 52}, nLine); });
    // The line covers the rows 50 and 51, since the lower edge 52 is excluded; row 53 is still the
    // picture.
    EXPECT_TRUE(Shows(program, hView, 150, 51, nLine));
    EXPECT_TRUE(Shows(program, hView, 150, 53, nRed));
    // The library's own view of the window must agree with the screen.
    EXPECT_EQ(program.Pixel(hView, 150, 51), nLine);

    // hidden, and shown again without a new frame
    program.Run([=] { ShowWindow(hView, SW_HIDE); });
    // With the view hidden, the main window's background shows in its place.
    EXPECT_TRUE(Shows(program, hView, 200, 150, GetSysColor(COLOR_BTNFACE)));
    program.Run([=] { ShowWindow(hView, SW_SHOW); });
    EXPECT_TRUE(Shows(program, hView, 200, 150, nRed));

    // covered by a menu
    bool bMenu = false;
    program.Run([&] {
        static CMenu menu;
        menu.AppendMenu(MF_STRING, 5, "Something long enough to cover");
        menu.AppendMenu(MF_STRING, 6, "the middle");
        // TrackPopupMenu returns only when the menu closes. Started later, it lets Run return, and
        // the test can look at the screen meanwhile.
        RunLater([&] {
            bMenu = true;
            menu.TrackPopupMenu(0, 100, 100, g_hMain);
            bMenu = false;
        });
    });
    // bMenu is set just before the menu opens, so the modal loop has to be there as well.
    EXPECT_TRUE(program.WaitFor([&] { return bMenu && IsModalLoop(); }));
    program.Run([] {});
    EXPECT_TRUE(Shows(program, hView, 101, 150, nRed)) << "below the menu";
    EXPECT_TRUE(program.WaitFor([=] { return ScreenPixel(hView, 102, 104) != nRed; })) << "menu";
    program.Key(VK_ESCAPE);
    EXPECT_TRUE(program.WaitFor([&] { return !bMenu; }));
    program.Run([] {});
    // The part that the menu covered is back without a new Present.
    EXPECT_TRUE(Shows(program, hView, 102, 104, nRed));
    // Releases the device within the program while its window still exists.
    program.Run([&] { pView.reset(); });
}

// Three sizes follow one another before the program gets to its messages; the view hears of them
// once, with the last.
TEST(View3D, LearnsOnlyItsLastSize)
{
    GuiProgram program;
    program.Main();
    std::unique_ptr<View> pView;
    program.Run([&] {
        pView = std::make_unique<View>(RECT{0, 0, 200, 100});
        pView->Show(0xFF0000FF);
        // Making the window may have counted as a size too.
        g_nSizes = 0;
    });
    // from outside, as a splitter does it
    for (const int nWidth : {250, 300, 350})
        RunOnWindowThread([](void* p) { GetWidget(GetWindow(g_hMain, GW_CHILD))->resize(*static_cast<const int*>(p), 100); },
                          const_cast<int*>(&nWidth));
    // The resizing itself sends nothing; the message waits until the program serves its events.
    EXPECT_EQ(g_nSizes, 0);
    program.Run([] {});   // returns when nothing waits any longer
    EXPECT_EQ(g_nSizes, 1);
    const HWND hView = pView->hWnd;
    EXPECT_TRUE(Shows(program, hView, 100, 50, RGB(0, 0, 255)));
    // The picture is still 200 wide in a window of 350: x = 100 lies in it and x = 300 beside it.
    // Software drawing leaves the parent's background there, otherwise it is black.
    const COLORREF nRest = D3DIsSoftware() ? GetSysColor(COLOR_BTNFACE) : RGB(0, 0, 0);
    EXPECT_TRUE(Shows(program, hView, 300, 50, nRest)) << "beside the picture, until there is one of the new size";
    program.Run([&] { pView.reset(); });
}

// The view goes into a tab, is hidden by another one, and moves to a floating window. The picture
// has to come along, and the native window beneath it has to stay the same.
TEST(View3D, KeepsItsPictureThroughTabsAndAnotherParent)
{
    constexpr COLORREF nBlue = RGB(16, 32, 200);
    GuiProgram program;
    program.Main();
    std::unique_ptr<View> pView;
    QTabWidget* pTabs = nullptr;
    unsigned long xWindow = 0, xAfter = 0;
    program.Run([&] {
        pView = std::make_unique<View>(RECT{0, 0, 300, 200});
        pTabs = new QTabWidget(GetWidget(g_hMain));
        pTabs->setGeometry(0, 0, 400, 300);
        pTabs->addTab(GetWidget(pView->hWnd), "View");
        pTabs->addTab(new QWidget, "Other");
        pTabs->show();
        // Notes the number of the native window, to be compared after the move.
        MakeNative(pView->hWnd, xWindow);
    });
    program.Run([&] { pView->Show(0xFF1020C8); });
    const HWND hView = pView->hWnd;
    EXPECT_TRUE(Shows(program, hView, 100, 100, nBlue));
    program.Run([=] { pTabs->setCurrentIndex(1); });
    // The other tab has to cover the picture, or its return below would prove nothing.
    EXPECT_TRUE(program.WaitFor([=] { return ScreenPixel(hView, 100, 100) != nBlue; }));
    program.Run([=] { pTabs->setCurrentIndex(0); });
    EXPECT_TRUE(Shows(program, hView, 100, 100, nBlue));

    // as a pane that is torn off
    QWidget* pFloating = nullptr;
    program.Run([&] {
        pFloating = new QWidget(GetWidget(g_hMain), Qt::Tool);
        pFloating->setGeometry(900, 100, 300, 200);
        PlaceWidget(hView, pFloating);
        GetWidget(hView)->move(0, 0);
        pFloating->show();
    });
    EXPECT_TRUE(Shows(program, hView, 100, 100, nBlue));
    program.Run([&] {
        // Asked while the view still exists, as the next line destroys it.
        MakeNative(hView, xAfter);
        pView.reset();
    });
    // Had the move made a new native window, the device would have been left presenting to one
    // that is gone.
    EXPECT_EQ(xAfter, xWindow);
}
