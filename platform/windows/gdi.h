// Drawing: pens, brushes, fonts and bitmaps are values; a CDC draws into a window's picture, at any time, or into a bitmap.
#pragma once

#include "window.h"
#include "textformat.h"

#include <memory>

enum
{
    PS_SOLID,
    PS_DOT,
    PS_DASH,
    PS_NULL,
};
enum
{
    TRANSPARENT = 1,
    OPAQUE = 2,
};
enum
{
    R2_COPYPEN,
    R2_MERGEPEN,   // bits or-ed
    R2_XORPEN,
    R2_NOT,
};

class CPen
{
public:
    CPen(int nStyle = PS_SOLID, int nWidth = 1, COLORREF nColor = 0) : m_nStyle(nStyle), m_nWidth(nWidth), m_nColor(nColor) {}

    int m_nStyle;
    int m_nWidth;
    COLORREF m_nColor;
};

class CBrush
{
public:
    CBrush(COLORREF nColor = RGB(255, 255, 255)) : m_nColor(nColor) {}

    COLORREF m_nColor;
};

/// Every face is shown in one that has Latin and Korean.
class CFont
{
public:
    explicit CFont(const char* szFace = "", int nPixels = 11, bool bBold = false) : m_strFace(szFace), m_nPixels(nPixels), m_bBold(bBold) {}

    CString m_strFace;
    int m_nPixels;
    bool m_bBold;
};
const CFont& DefaultGuiFont();   // 11 pixels

/// Copies share the pixels until one is drawn on.
class CBitmap
{
public:
    CBitmap();
    CBitmap(int w, int h);
    CBitmap(const CBitmap&);
    CBitmap& operator=(const CBitmap&);
    ~CBitmap();

    bool Load(UINT nImageRes);
    bool LoadFile(const char* szPath);   // any usual picture format
    SIZE GetSize() const;
    bool IsEmpty() const;
    /// Rows from top to bottom, 0xAARRGGBB; valid until the bitmap is drawn on or changed.
    DWORD* GetRow(int y);
    const DWORD* GetRow(int y) const;

    struct Pixels;
    Pixels* GetPixels() const { return m_pPixels.get(); }

private:
    std::unique_ptr<Pixels> m_pPixels;
};

/// Draws on a window or a bitmap. Rectangles leave out their right and bottom edge, lines their last pixel.
class CDC
{
public:
    explicit CDC(WindowArg window);
    explicit CDC(CBitmap& bitmap);   // must outlive it
    ~CDC();
    CDC(const CDC&) = delete;
    CDC& operator=(const CDC&) = delete;

    int SaveDC();
    void RestoreDC(int nState);   // -1: the last saved

    void SetPen(const CPen& pen);
    void SetBrush(const CBrush& brush);
    void SetFont(const CFont& font);
    const CFont& GetFont() const;
    COLORREF SetTextColor(COLORREF nColor);   // the colour before
    COLORREF GetTextColor() const;
    COLORREF SetBkColor(COLORREF nColor);
    int SetBkMode(int nMode);
    int SetROP2(int nMode);

    void MoveTo(int x, int y);
    void MoveTo(POINT point) { MoveTo(point.x, point.y); }
    void LineTo(int x, int y);
    void LineTo(POINT point) { LineTo(point.x, point.y); }
    void Polyline(const POINT* pPoints, int nCount);
    void Polygon(const POINT* pPoints, int nCount);
    void Rectangle(const RECT& rect);
    void Ellipse(const RECT& rect);
    void SetPixel(int x, int y, COLORREF nColor);
    COLORREF GetPixel(int x, int y) const;   // -1 outside

    void FillSolidRect(const RECT& rect, COLORREF nColor);
    void FrameRect(const RECT& rect, COLORREF nColor);
    void Draw3dRect(const RECT& rect, COLORREF nTopLeft, COLORREF nBottomRight);
    void DrawFocusRect(const RECT& rect);
    void DrawButtonFrame(const RECT& rect, bool bFlat, bool bPressed = false);

    void TextOut(int x, int y, const char* szText);   // y is the top of the text
    /// Gives the height; DT_CALCRECT draws nothing and sets the rectangle to what the text needs.
    int DrawText(const char* szText, const RECT& rect, UINT nFormat);
    int DrawText(const char* szText, RECT* pRect, UINT nFormat);
    SIZE GetTextExtent(const char* szText) const;

    void BitBlt(int x, int y, int w, int h, CDC& source, int sx, int sy);
    void StretchBlt(int x, int y, int w, int h, CDC& source, int sx, int sy, int sw, int sh);
    void DrawImage(int x, int y, const CBitmap& bitmap);
    void DrawImage(const RECT& rect, const CBitmap& bitmap, const RECT& part, int nOpacity = 255);

    void IntersectClipRect(const RECT& rect);
    void ExcludeClipRect(const RECT& rect);
    RECT GetClipBox() const;
    /// Where the point (0, 0) lies in the window or bitmap.
    POINT SetWindowOrigin(int x, int y);
    HWND GetWindow() const;

private:
    struct State;
    std::unique_ptr<State> m_pState;
};

/// The device context of a WM_PAINT handler, clipped to what has to be drawn.
class CPaintDC : public CDC
{
public:
    explicit CPaintDC(WindowArg window);
    ~CPaintDC();

    PAINTSTRUCT m_ps;
};

constexpr UINT ILD_NORMAL = 0;
constexpr UINT ILD_SELECTED = 4;   // half blended with the highlight

/// Pictures of one size; copies share them.
class CImageList
{
public:
    CImageList();
    ~CImageList();
    CImageList(const CImageList&);
    CImageList& operator=(const CImageList&);

    bool Create(UINT nImageRes);
    bool Create(int w, int h, int nCount = 0);   // empty pictures
    /// Cuts the bitmap into pictures; the mask colour is transparent. -1 as mask: the bitmap's own. Gives the index of the first.
    int Add(const CBitmap& bitmap, COLORREF nMask = COLORREF(-1));
    bool Replace(int i, const CBitmap& bitmap, COLORREF nMask = COLORREF(-1));
    void Remove(int i);   // -1: all
    int GetImageCount() const;
    SIZE GetImageSize() const;
    CBitmap GetImage(int i) const;
    void Draw(CDC& dc, int i, int x, int y, UINT nStyle = ILD_NORMAL) const;

    // One drag picture at a time follows the pointer in a small window that takes no input. Points lie in the window of DragEnter.
    bool BeginDrag(int i, int nHotX, int nHotY) const;
    static bool DragEnter(WindowArg window, POINT point);
    static bool DragMove(POINT point);
    static bool DragShow(bool bShow);
    static void EndDrag();

private:
    struct Images;
    std::shared_ptr<Images> m_pImages;
};
