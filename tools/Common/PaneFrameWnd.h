#pragma once
#include "toolkit.h"

/// A pane's window with the toolkit's font and a thin frame of its own.
template <class Window>
class CPaneFrameWnd : public Window
{
public:
    using Window::Window;

    LRESULT WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        constexpr int nFrameColor = 52;
        if (nMessage == WM_CREATE) {
            ::SetWindowFrame(this->m_hWnd, ToolkitColor(nFrameColor));
            this->SetFont(&ToolkitFont());
        }
        return Window::WindowProc(nMessage, wParam, lParam);
    }
};
