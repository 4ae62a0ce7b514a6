// Cost of a frame's way to the screen, and of a program that idles.
#include "d3d9.h"
#include "d3d9window.h"
#include "gui.h"

#include <cstdio>
#include <ctime>

// Empty, as the bench opens neither menu nor dialog.
const ProgramResources g_Resources = {};

// Seconds of processor time that all threads of the process have used; time spent waiting does not
// count.
static double GetProcessorTime()
{
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) + time.tv_nsec * 1e-9;
}

// Empties the queue and returns at once when nothing is there, so that it never waits within a
// measurement.
static void Serve()
{
    MSG msg;
    while (PeekMessage(&msg, nullptr, 0, 0, PM_REMOVE))
        DispatchMessage(&msg);
}

int WinMain(HINSTANCE, HINSTANCE, const char*, int)
{
    constexpr int nWidth = 1022, nHeight = 772, nFrames = 200;
    WNDCLASSEX wc;
    wc.lpszClassName = "View";
    RegisterClassEx(&wc);
    const HWND hWnd = CreateWindowEx(0, "View", "", WS_POPUP | WS_VISIBLE, 0, 0, nWidth, nHeight, nullptr, 0, nullptr, nullptr);
    D3DPRESENT_PARAMETERS parameters = {};
    parameters.BackBufferWidth = nWidth;
    parameters.BackBufferHeight = nHeight;
    parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
    parameters.hDeviceWindow = hWnd;
    parameters.Windowed = TRUE;
    parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
    IDirect3DDevice9* pDevice = nullptr;
    Direct3DCreate9(D3D_SDK_VERSION)->CreateDevice(0, D3DDEVTYPE_HAL, hWnd, 0, &parameters, &pDevice);

    // One finished picture before the clock starts; the loop then times only its way to the
    // screen.
    pDevice->Present(nullptr, nullptr, nullptr, nullptr);
    LONGLONG nFrom, nTo, nFrequency;
    QueryPerformanceFrequency(&nFrequency);
    QueryPerformanceCounter(&nFrom);
    for (int i = 0; i < nFrames; ++i) {
        D3DShowWindow(hWnd);   // what Present does with a finished picture
        Serve();
    }
    QueryPerformanceCounter(&nTo);
    // Ticks become milliseconds per frame: one second for the 200 frames would print 5.00.
    printf("presentation %.2f ms (%d x %d)\n", double(nTo - nFrom) / double(nFrequency) * 1000 / nFrames, nWidth, nHeight);

    const double nBefore = GetProcessorTime();
    const DWORD nStart = GetTickCount();
    // The unsigned difference stays right even if the tick count wraps around meanwhile.
    while (GetTickCount() - nStart < 2000) {
        WaitForInput(25);   // as an endless idle loop between two frames
        Serve();
    }
    // Divided by the two seconds of the loop: 0.02 s of processor time print as 1.0 %.
    printf("idle %.1f %% of a processor\n", (GetProcessorTime() - nBefore) / 2 * 100);
    return 0;
}
