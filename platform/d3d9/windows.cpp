#include "context.h"
#include "device.h"
#include <algorithm>
#include <unordered_map>

namespace d3d9 {

namespace {

/// A window that was presented to, with the picture it keeps.
struct Window
{
    Ref<Surface> picture;
    unsigned long xWindow = 0;
    EGLSurface surface = EGL_NO_SURFACE;
};

std::unordered_map<HWND, Window>& GetWindows()
{
    static auto& windows = *new std::unordered_map<HWND, Window>;
    return windows;
}

Window* FindWindow(HWND hWindow)
{
    const auto found = GetWindows().find(hWindow);
    return found == GetWindows().end() ? nullptr : &found->second;
}

/// The window's picture in its present client size; what fits of the old one stays.
Surface& UpdatePicture(Window& window, SIZE size, float fScale)
{
    const UINT nWidth = std::max(size.cx, 1), nHeight = std::max(size.cy, 1);
    if (window.picture && window.picture->GetWidth() == nWidth && window.picture->GetHeight() == nHeight &&
        window.picture->GetData().GetScale() == fScale)
        return *window.picture;
    Ref<Surface> picture =
        Ref<Surface>::Own(new Surface(nWidth, nHeight, D3DUSAGE_RENDERTARGET, D3DPOOL_DEFAULT, *FindFormat(D3DFMT_X8R8G8B8), fScale));
    const float black[] = {0, 0, 0, 1};
    glClearTexImage(picture->GetData().GetName(), 0, GL_RGBA, GL_FLOAT, black);
    if (window.picture) {
        const RECT both = {0, 0, LONG(std::min(nWidth, window.picture->GetWidth())), LONG(std::min(nHeight, window.picture->GetHeight()))};
        CopySurface(*window.picture, &both, *picture, &both, false);
    }
    window.picture = picture;
    return *window.picture;
}

/// False: no such window.
bool GetClientArea(HWND hWindow, SIZE& size, unsigned long& xWindow)
{
    D3DWindowHost* pHost = GetWindowHost();
    return !pHost || pHost->ClientArea(hWindow, size, xWindow);
}

void ShowWindow(HWND hWindow, Window& window)
{
    D3DWindowHost* pHost = GetWindowHost();
    if (!pHost || (IsSoftwareRenderer() && pHost->ShowPicture(hWindow)) || !pHost->NativeDisplay())
        return;
    SIZE size{};
    unsigned long xWindow = 0;
    if (!pHost->ClientArea(hWindow, size, xWindow) || !xWindow)
        return;
    if (window.xWindow != xWindow) {
        DestroySurface(window.surface);
        window.surface = CreateWindowSurface(xWindow);
        window.xWindow = xWindow;
    }
    if (window.surface == EGL_NO_SURFACE)
        return;
    SelectSurface(window.surface);
    const GLint nWidth = window.picture->GetPixelWidth(), nHeight = window.picture->GetPixelHeight();
    const GLint nRight = GetSurfaceWidth(window.surface), nBottom = GetSurfaceHeight(window.surface);
    GetKnownStates().BindFramebuffer({});
    // A context that was born without a surface draws to none until it is told.
    glDrawBuffer(GL_BACK);
    if (nWidth < nRight || nHeight < nBottom)   // the window has just grown; what it holds there is undefined
        GetKnownStates().ClearColor();
    // Row 0 of a window is its lowest; the picture hangs from the upper edge.
    glBlitNamedFramebuffer(GetFramebuffer(window.picture.Get(), nullptr).name, 0, 0, 0, nWidth, nHeight, 0, nBottom, nWidth,
                           nBottom - nHeight, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    SwapSurface(window.surface);
}

}

SIZE GetClientSize(HWND hWindow, SIZE fallback)
{
    SIZE size = fallback;
    unsigned long xWindow = 0;
    return GetClientArea(hWindow, size, xWindow) && size.cx > 0 && size.cy > 0 ? size : fallback;
}

float GetPixelScale(HWND hWindow) { return GetWindowHost() && hWindow ? GetWindowHost()->PixelScale(hWindow) : 1; }

HRESULT PresentSurface(const Surface& source, const RECT* pSourceRect, const RECT* pDestRect, HWND hWindow)
{
    SIZE size = {LONG(source.GetWidth()), LONG(source.GetHeight())};
    unsigned long xWindow = 0;
    if (!hWindow || !GetClientArea(hWindow, size, xWindow))
        return D3DERR_INVALIDCALL;
    Window& window = GetWindows()[hWindow];
    Surface& picture = UpdatePicture(window, size, GetPixelScale(hWindow));
    CopySurface(source, pSourceRect, picture, pDestRect, true);
    ShowWindow(hWindow, window);
    return D3D_OK;
}

HRESULT CopyPicture(HWND hWindow, Surface& dest)
{
    const Window* pWindow = FindWindow(hWindow);
    if (!pWindow)
        return D3DERR_INVALIDCALL;
    const RECT both = {0, 0, LONG(std::min(dest.GetWidth(), pWindow->picture->GetWidth())),
                       LONG(std::min(dest.GetHeight(), pWindow->picture->GetHeight()))};
    CopySurface(*pWindow->picture, &both, dest, &both, false);
    return D3D_OK;
}

}

using namespace d3d9;

bool D3DHasPicture(HWND hWindow) { return FindWindow(hWindow) != nullptr; }

float D3DPictureScale(HWND hWindow)
{
    const Window* pWindow = FindWindow(hWindow);
    return pWindow ? pWindow->picture->GetData().GetScale() : 1;
}

void D3DReadWindow(HWND hWindow, const RECT& rect, DWORD* pPixels, int nPitch)
{
    const Window* pWindow = FindWindow(hWindow);
    if (!pWindow || !HasContext())
        return;
    const Surface& picture = *pWindow->picture;
    const LONG nLeft = std::max(rect.left, 0), nTop = std::max(rect.top, 0);
    const LONG nRight = std::min(rect.right, LONG(picture.GetPixelWidth())),
               nBottom = std::min(rect.bottom, LONG(picture.GetPixelHeight()));
    if (nLeft >= nRight || nTop >= nBottom)
        return;
    const size_t nRowPixels = nPitch / sizeof(DWORD);
    DWORD* pStart = pPixels + (nTop - rect.top) * nRowPixels + (nLeft - rect.left);
    glPixelStorei(GL_PACK_ROW_LENGTH, GLint(nRowPixels));
    glGetTextureSubImage(picture.GetData().GetName(), 0, nLeft, nTop, 0, nRight - nLeft, nBottom - nTop, 1, GL_BGRA,
                         GL_UNSIGNED_INT_8_8_8_8_REV, GLsizei(((nBottom - nTop - 1) * nRowPixels + nRight - nLeft) * sizeof(DWORD)),
                         pStart);
    glPixelStorei(GL_PACK_ROW_LENGTH, 0);
    for (LONG y = 0; y < nBottom - nTop; ++y)
        for (LONG x = 0; x < nRight - nLeft; ++x)
            pStart[y * nRowPixels + x] |= 0xFF000000;
}

void D3DDrawWindow(HWND hWindow, const RECT& rect, const DWORD* pPixels, int nPitch)
{
    Window* pWindow = FindWindow(hWindow);
    if (!pWindow || !HasContext())
        return;
    const Surface& picture = *pWindow->picture;
    const LONG nLeft = std::max(rect.left, 0), nTop = std::max(rect.top, 0);
    const LONG nRight = std::min(rect.right, LONG(picture.GetPixelWidth())),
               nBottom = std::min(rect.bottom, LONG(picture.GetPixelHeight()));
    if (nLeft < nRight && nTop < nBottom) {
        const size_t nRowPixels = nPitch / sizeof(DWORD);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(nRowPixels));
        glTextureSubImage2D(picture.GetData().GetName(), 0, nLeft, nTop, nRight - nLeft, nBottom - nTop, GL_BGRA,
                            GL_UNSIGNED_INT_8_8_8_8_REV, pPixels + (nTop - rect.top) * nRowPixels + (nLeft - rect.left));
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    }
    ShowWindow(hWindow, *pWindow);
}

void D3DShowWindow(HWND hWindow)
{
    if (Window* pWindow = FindWindow(hWindow); pWindow && HasContext())
        ShowWindow(hWindow, *pWindow);
}

bool D3DShowNow(HWND hWindow)
{
    D3DWindowHost* pHost = GetWindowHost();
    return !pHost || pHost->ShowNow(hWindow);
}

void D3DReleaseWindow(HWND hWindow)
{
    if (Window* pWindow = FindWindow(hWindow)) {
        if (HasContext())
            DestroySurface(pWindow->surface);
        GetWindows().erase(hWindow);
    }
}
