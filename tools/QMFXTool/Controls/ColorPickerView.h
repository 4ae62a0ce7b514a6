#pragma once
#include "toolkit.h"

/// Hue in degrees, the others in percent.
struct HSV_COLOR
{
    int nHue = 0, nSaturation = 0, nBrightness = 0;
};
COLORREF HsvToRgb(const HSV_COLOR& color);
HSV_COLOR RgbToHsv(COLORREF nColor);

/// Picks a colour by a square of saturation and brightness, a bar of hues and six numbers. The parent learns of every change by
/// WM_FX_PICKER_COLOR.
class CColorPickerView : public CScrollView
{
public:
    static constexpr int HEIGHT = 160;   // pixels that it takes
    MESSAGE_MAP;

    CColorPickerView();
    bool Create(const RECT& rect, CWnd* pParent, UINT nID);   // as a child window

    void SetColor(COLORREF nColor);
    COLORREF GetColor() const { return m_nColor; }

private:
    enum Field
    {
        HUE,
        SATURATION,
        BRIGHTNESS,
        RED,
        GREEN,
        BLUE,
        FIELD_COUNT
    };
    enum Part
    {
        PART_NONE,
        PART_SQUARE,
        PART_HUES
    };

    int OnCreate(CREATESTRUCT* pCreate);
    void OnPaint();
    void OnSize(UINT nType, int cx, int cy);
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnCaptureChanged(CWnd*) { m_nDragged = PART_NONE; }
    void OnTyped(UINT nID);

    RECT GetSquareRect() const;
    RECT GetHueRect() const;
    void Pick(POINT point);
    int GetFieldValue(int nField) const;
    void ShowFields(int nFirst, int nEnd);
    void Changed();
    void DrawSquare(CDC& dc) const;
    void DrawHues(CDC& dc) const;

    HSV_COLOR m_Hsv{180, 50, 50};
    COLORREF m_nColor;
    CEdit m_Fields[FIELD_COUNT];
    Part m_nDragged = PART_NONE;
    bool m_bWriting = false;   // the fields are being written, not typed into
};
