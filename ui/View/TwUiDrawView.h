#pragma once

#include "TwUiView.h"
#include "wintypes.h"

class CTwUiFont;
class TwUiListBox;
class TwUiListCtrl;
class TwUiSlider;
struct TwUiListItem;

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

    /// The frame of a window without a picture; the rectangle is one of the screen.
    virtual void DrawPlainFrame(int nType, const RECT& rect);
    virtual void DrawTextControl(TwUiWindow* pWindow) = 0;
    /// The text of a window or an item; may put another in place of a missing one. null: none.
    virtual const char* ChooseText(const TwUiWindow* pWindow, const char* szText) const = 0;
    virtual void DrawListBoxRows(TwUiListBox* pList) = 0;
    virtual void DrawListCtrlRows(TwUiListCtrl* pList) = 0;

    // In units of the interface
    void DrawWindowFrame(TwUiWindow* pWindow);
    void DrawWindowText(TwUiWindow* pWindow);
    void DrawFrame(TwUiWindow* pWindow, const RECT& rect, int nUV);
    void DrawTextAt(int x, int y, int nWidth, const char* szAttr, const char* szText, float fAlpha);

    // In pixels of the screen
    RECT ToScreen(const RECT& rect) const;
    void Fill(int nMode, int nLeft, int nTop, int nRight, int nBottom, const Color& color);
    void Edges(const RECT& rect, int nThickness, const Color& lit, const Color& dark);
    void Bevel(const RECT& rect, int nThickness);
    void Outline(const RECT& rect, int nThickness) { Edges(rect, nThickness, WHITE, WHITE); }

    static Color GetWindowColor(const TwUiWindow* pWindow);

private:
    void DrawSelBox(TwUiWindow* pWindow, const RECT& rect, int nUV);
    void DrawImage(TwUiWindow* pWindow);
    void DrawSlider(TwUiSlider* pSlider);
    void DrawGauge(TwUiSlider* pSlider);
    void DrawTexture(const RECT& rect, int nTexture, const RECT& texels, const Color& color);
};

/// The interface's font; made and deleted by whoever owns the view's kernel.
extern CTwUiFont* g_pUiFont;
