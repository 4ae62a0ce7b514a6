// Joins the windows to the 3D device. Linked as an object, so that its one static object registers both ways.
#include "d3d9window.h"

#include "core.h"

#include <QScreen>

namespace {

class WindowHost : public D3DWindowHost
{
public:
    WindowHost()
    {
        D3DSetWindowHost(this);
        SetPictureHooks({D3DIsAvailable, D3DHasPicture, D3DPictureScale, D3DReadWindow, D3DDrawWindow, D3DShowWindow, D3DReleaseWindow});
    }

    void* NativeDisplay() override
    {
        const auto* pX11 = qApp ? qApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
        return pX11 ? pX11->display() : nullptr;
    }

    SIZE ScreenSize() override { return {GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)}; }

    float PixelScale(HWND hWindow) override
    {
        const Window* pWindow = Find(hWindow);
        return pWindow && pWindow->pWidget && !D3DIsSoftware() ? float(pWindow->pWidget->devicePixelRatioF()) : 1;
    }

    bool ClientArea(HWND hWindow, SIZE& size, unsigned long& xWindow) override
    {
        const Window* pWindow = Find(hWindow);
        if (!pWindow || !MakeNative(hWindow, xWindow))
            return false;
        size = pWindow->ClientSize();
        return true;
    }

    bool ShowPicture(HWND hWindow) override { return MarkPicture(hWindow); }

    bool ShowNow(HWND hWindow) override
    {
        ReadMarkedPictures();
        FlushTouched();
        ProcessQt(false);   // paints; what the user does meanwhile waits in the queue
        ProcessQt(false);   // sends it off
        return IsWindowVisible(hWindow);
    }
};

WindowHost g_Host;
}
