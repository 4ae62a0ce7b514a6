#pragma once

#include "TwUiDrawView.h"

/// The layout tool's look of the interface: every window as an outline or with its pictures, and what editing needs over them.
class TwUiGDIView : public TwUiDrawView
{
public:
    ~TwUiGDIView() override;

    /// The first call makes the kernel on the window and loads fonts and tables; later ones give it the window's new size.
    void Initialize(HWND hWnd, int nWidth, int nHeight);
    bool GetText(int nID, char* szOut) override;

    void DrawBackground(int nWidth, int nHeight);
    bool DrawResizeHandles();   // of the pressed or the focus window; false: there is none
    void DrawSelection();
    void DrawFontAttrPreview();
    bool DrawUVPage();   // false: no page is chosen

    int m_nFontAttr = -1;   // shown by the preview

protected:
    void DrawTextControl(TwUiWindow* pWindow) override;
    const char* ChooseText(const TwUiWindow* pWindow, const char* szText) const override;
    void DrawListBoxRows(TwUiListBox* pList) override;
    void DrawListCtrlRows(TwUiListCtrl* pList) override;

private:
    void DrawBand(POINT start, POINT end);
    void DrawUVLabel(int x, int y, const char* szColor, int nID);
};
