// What the window layer gives the device, and what it may do with the picture that a window keeps between presents.
#pragma once

#include "d3d9types.h"

struct D3DWindowHost
{
    virtual ~D3DWindowHost() = default;

    /// Display* of the X connection; null: no screen.
    virtual void* NativeDisplay() = 0;
    virtual SIZE ScreenSize() = 0;
    /// Pixels to draw for each that the program knows of, in both directions.
    virtual float PixelScale(HWND) { return 1; }
    /// Client size, and the X window of the (now native) widget; false: no such window.
    virtual bool ClientArea(HWND hWindow, SIZE& size, unsigned long& xWindow) = 0;
    /// The widget draws the picture itself; false: the buffers are swapped.
    virtual bool ShowPicture(HWND) { return false; }
    virtual bool ShowNow(HWND) { return true; }
};

/// Before the first device; the host stays the caller's and alive. Returns the former one. Without a host each window keeps its picture
/// where nobody sees it.
D3DWindowHost* D3DSetWindowHost(D3DWindowHost* pHost);

/// false: this machine offers no OpenGL that a device could use.
bool D3DIsAvailable();
/// The processor draws: each pixel counts.
bool D3DIsSoftware();

bool D3DHasPicture(HWND hWindow);
/// Pixels of the picture for each of the window's.
float D3DPictureScale(HWND hWindow);
/// Places are in pixels of the picture. Rows run from top to bottom; the pitch is in bytes.
void D3DReadWindow(HWND hWindow, const RECT& rect, DWORD* pPixels, int nPitch);
void D3DDrawWindow(HWND hWindow, const RECT& rect, const DWORD* pPixels, int nPitch);
/// On expose: shows the picture again.
void D3DShowWindow(HWND hWindow);
/// Brings what was presented to the screen, for a program that does not look at its messages for a while. false: nobody can see it.
bool D3DShowNow(HWND hWindow);
/// Before the X window goes.
void D3DReleaseWindow(HWND hWindow);
