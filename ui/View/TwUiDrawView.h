#pragma once

#include "TwUiView.h"
#include "wintypes.h"

class CTwUiFont;
class TwUiImageCtrl;
class TwUiListBox;
class TwUiListCtrl;
class TwUiSlider;

/// Draws windows through the kernel's 2D layer. Game and layout tool derive from it what they show differently.
class TwUiDrawView : public TwUiView
{
public:
    void RenderWindow(TwUiWindow* pWindow) override;

    int m_nZoom = 1;
    POINT m_ptScroll{};   // a point p is drawn at zoom x p - scroll

protected:
    struct Color
    {
        float r, g, b, a;
    };
    static constexpr Color FILL = {0.7f, 0.7f, 0.7f, 1}, WHITE = {1, 1, 1, 1}, BLACK = {0, 0, 0, 1};

    virtual void DrawTextControl(TwUiWindow* pWindow) = 0;
    virtual void DrawListBoxRows(TwUiListBox* pList) = 0;
    virtual void DrawListCtrlRows(TwUiListCtrl* pList) = 0;
    /// The text to show for the one that a window has, which may be null. Null: none.
    virtual const char* ChooseText(const TwUiWindow* pWindow, const char* szText) const = 0;

    // In coordinates of the interface
    void DrawWindowFrame(const TwUiWindow* pWindow);
    void DrawFrame(const TwUiWindow* pWindow, const RECT& rect, int nUV);   // of a part, in the window's manner
    void DrawTexture(const RECT& rect, int nTexture, const RECT& texels, const Color& color);
    void DrawWindowText(TwUiWindow* pWindow);
    void DrawItemText(const TwUiWindow* pWindow, const RECT& rect, int nFontAttr, const char* szText);
    void DrawTextAt(int x, int y, int nWidth, int nFontAttr, const char* szText, float fAlpha);
    RECT ToScreen(const RECT& rect) const;

    // In pixels of the screen
    virtual void DrawPlainFrame(int nType, const RECT& rect);   // of a window without pictures
    void Fill(const RECT& rect, const Color& color, int nMode = 1);
    void DrawEdges(const RECT& rect, int nThickness, const Color& lit, const Color& dark);
    void Bevel(const RECT& rect, int nThickness);
    void Outline(const RECT& rect) { DrawEdges(rect, 1, WHITE, WHITE); }

    static Color GetWindowColor(const TwUiWindow* pWindow);   // half seen through with its parent

private:
    void DrawImage(const TwUiImageCtrl* pImage);
    void DrawSlider(TwUiSlider* pSlider);
    void DrawGauge(TwUiSlider* pSlider);
};

/// The interface's font; made and deleted by whoever owns the view's kernel.
extern CTwUiFont* g_pUiFont;
