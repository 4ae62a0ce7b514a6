#pragma once

#include "3ddevice.h"
#include "d3d9window.h"
#include "testing/testfolder.h"
#include "twkernel.h"
#include <algorithm>

/// A folder of its own with the starter data of the interface, entered as the programs do, and the pixels of their window.
class StarterFolder : public TestFolder
{
protected:
    static HWND Window() { return reinterpret_cast<HWND>(1); }

    StarterFolder()
    {
        char szDirectory[MAX_PATH];
        GetCurrentDirectoryA(MAX_PATH, szDirectory);
        m_OldDirectory = szDirectory;
        for (const char* szName : {"Material", "Interface", "Menu", "text", "particle", "blank.dds"}) {
            std::filesystem::create_directory(Linux("data"));
            std::filesystem::copy(std::string(RUN_DIR "/data/") + szName, Linux(std::string("data/") + szName),
                                  std::filesystem::copy_options::recursive);
        }
        SetCurrentDirectoryA(ToDrivePath(m_Folder).c_str());
        TwResetAsserts();
        D3DSetWindowHost(nullptr);   // the window is a picture only, also in programs that have others
    }
    ~StarterFolder() override
    {
        D3DReleaseWindow(Window());
        SetCurrentDirectoryA(m_OldDirectory.c_str());
    }

    /// Shows what was added to the 2D layer, on black.
    static void ShowFrame()
    {
        CTwKernel& kernel = Kernel();
        kernel.GetDevice()->Clear(0xFF000000, 1, 0);
        kernel.ShowFrame();
    }
    /// 0xRRGGBB
    static DWORD Pixel(int x, int y)
    {
        DWORD nPixel = 0;
        D3DReadWindow(Window(), {x, y, x + 1, y + 1}, &nPixel, 4);
        return nPixel & 0xFFFFFF;
    }
    /// Smallest rectangle around all pixels that are not black, as "left top right bottom".
    static RECT GetInk(const RECT& area)
    {
        const int nWidth = area.right - area.left, nHeight = area.bottom - area.top;
        std::vector<DWORD> pixels(size_t(nWidth) * nHeight);
        D3DReadWindow(Window(), area, pixels.data(), nWidth * 4);
        RECT ink = {area.right, area.bottom, area.left, area.top};
        for (int i = 0; i < nWidth * nHeight; ++i)
            if (pixels[i] & 0xC0C0C0) {
                const LONG x = area.left + i % nWidth, y = area.top + i / nWidth;
                ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1), std::max(ink.bottom, y + 1)};
            }
        return ink;
    }

private:
    std::string m_OldDirectory;
};
