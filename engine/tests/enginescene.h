#pragma once
#include <memory>
#include <string>
#include <vector>
#include "d3dx9math.h"
#include "twkernel.h"

/// A kernel without a screen, in a folder of its own with the starter data's effects and one more ("Plain.fx": material colour,
/// lit from the front), and with boxes to look at. The glow is off, so that colours are seen as they are.
class EngineScene
{
public:
    EngineScene(int nWidth = 200, int nHeight = 150);
    ~EngineScene();

    CTwKernel& Kernel() { return *m_pKernel; }
    int Camera() const { return m_Camera; }

    /// Skin slot of a box with this half size, in one colour.
    int BoxSkin(float fHalfSize, const D3DXVECTOR4& color);
    /// The same for a column from y 0 to 2 x fHalfSize whose upper half hangs on a bone of its own, and which leans in its
    /// animation: at frame 10 the upper half lies towards +x.
    int ColumnSkin(float fHalfSize, const D3DXVECTOR4& color);
    int ColumnAnimation();

    struct Placed
    {
        int object;
        D3DXVECTOR3 position;
    };
    /// One frame, in the order that programs keep; the background is blue.
    void Frame(const std::vector<Placed>& objects);

    /// 0xRRGGBB of the window.
    DWORD Pixel(int x, int y) const;
    std::vector<DWORD> Picture() const;
    int Width() const;
    int Height() const;

    static HWND Window() { return reinterpret_cast<HWND>(1); }

private:
    std::string m_OldDirectory;
    std::string m_Folder;
    std::unique_ptr<CTwKernel> m_pKernel;
    int m_Camera;
    int m_Skins = 0;
};
