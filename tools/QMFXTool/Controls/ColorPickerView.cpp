/*
 * Draws and runs a colour picker: a square for saturation and brightness, a strip of hues, six
 * number fields and a swatch. m_Hsv and m_nColor hold the same colour in two forms; SetColor,
 * OnTyped and Pick set one, derive the other, refresh the fields and call Changed, which tells the
 * parent and repaints. Conversions truncate to whole steps, so the form that was set is kept as it
 * is. GetSquareRect and GetHueRect give the scrolled positions that mouse handling and drawing
 * share.
 */
#include "ColorPickerView.h"
#include "RectTest.h"
#include "messages.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int LEFT = 20, TOP = 5;
constexpr int SQUARE = CColorPickerView::HEIGHT - 2 * TOP;   // also the height of the hues
constexpr int HUES_WIDTH = 20;
constexpr UINT IDC_FIRST_FIELD = 1000;
constexpr COLORREF BLACK = RGB(0, 0, 0), WHITE = RGB(255, 255, 255);

// COLORREF keeps red in the lowest byte, the bitmap rows keep blue there, so the two change places
// and the top byte is set to opaque: RGB(255, 128, 0) becomes 0xFFFF8000.
DWORD ToPixel(COLORREF nColor) { return 0xFF000000 | GetRValue(nColor) << 16 | GetGValue(nColor) << 8 | GetBValue(nColor); }

}

// Splits the circle of hues into six sectors, f being the position inside one. Hue 90 with full
// saturation and brightness gives fSector 1.5, so sector 1 with f 0.5: q is 0.5, p is 0, and the
// row {q, v, p} yields RGB(127, 255, 0).
COLORREF HsvToRgb(const HSV_COLOR& color)
{
    const float fSaturation = float(color.nSaturation) * 0.01f, v = float(color.nBrightness) * 0.01f;
    const float fSector = float(color.nHue) * (1 / 360.0f) * 6;
    const int nSector = int(fSector);
    const float f = fSector - float(nSector);
    const float p = v * (1 - fSaturation), q = v * (1 - fSaturation * f), t = v * (1 - fSaturation * (1 - f));
    const float sectors[6][3] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
    // The clamp keeps the index inside the table for a hue outside 0 to 359.
    const float* pRgb = sectors[std::clamp(nSector, 0, 5)];
    const auto toByte = [](float fPart) { return int(fPart * 255); };
    return color.nSaturation == 0 ? RGB(toByte(v), toByte(v), toByte(v)) : RGB(toByte(pRgb[0]), toByte(pRgb[1]), toByte(pRgb[2]));
}

HSV_COLOR RgbToHsv(COLORREF nColor)
{
    const float r = float(GetRValue(nColor)) / 255, g = float(GetGValue(nColor)) / 255, b = float(GetBValue(nColor)) / 255;
    const float fMost = std::max({r, g, b}), fLeast = std::min({r, g, b}), fSpan = fMost - fLeast;
    HSV_COLOR color;
    color.nBrightness = int(fMost * 100);
    // Grey has no hue, so hue and saturation keep their defaults. Returning here also avoids
    // dividing by a zero fSpan, or by a zero fMost for black.
    if (fSpan == 0)
        return color;
    const auto delta = [=](float fPart) { return ((fMost - fPart) / 6 + fSpan / 2) / fSpan; };
    // With red greatest this comes to (g - b) / (6 * fSpan); green and blue are shifted by one and
    // two thirds. RGB(255, 128, 0) gives 0.0837 and hue 30, while RGB(255, 0, 128) gives -0.0837,
    // wrapped to 0.9163 and hue 329.
    float fHue = r == fMost ? delta(b) - delta(g) : g == fMost ? 1 / 3.0f + delta(r) - delta(b) : 2 / 3.0f + delta(g) - delta(r);
    fHue += fHue < 0 ? 1.0f : fHue >= 1 ? -1.0f : 0.0f;
    color.nHue = int(fHue * 360);
    color.nSaturation = int(fSpan / fMost * 100);
    return color;
}

const MsgMap& CColorPickerView::Map()
{
    using View = CColorPickerView;
    static const MsgMap map = [] {
        // A quick second press arrives as WM_LBUTTONDBLCLK, so it shares the handler and starts a
        // drag as well.
        std::vector<MsgRow> rows = {Wm<WM_CREATE, &View::OnCreate>(),
                                    Wm<WM_PAINT, &View::OnPaint>(),
                                    Wm<WM_SIZE, &View::OnSize>(),
                                    Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(),
                                    Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(),
                                    Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDown>(),
                                    Wm<WM_MOUSEMOVE, &View::OnMouseMove>(),
                                    Wm<WM_LBUTTONUP, &View::OnLButtonUp>(),
                                    Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>()};
        for (UINT i = 0; i < FIELD_COUNT; ++i)
            rows.push_back(::Control<&View::OnTyped>(IDC_FIRST_FIELD + i, EN_UPDATE));
        return MsgMap(CScrollView::Map, rows);
    }();
    return map;
}

// m_Hsv must be declared before m_nColor in the class, as members are initialised in that order.
CColorPickerView::CColorPickerView() : m_nColor(HsvToRgb(m_Hsv)) {}

bool CColorPickerView::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    return CWnd::Create("", "", WS_CHILD | WS_VISIBLE, rect, pParent, nID);
}

int CColorPickerView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CScrollView::OnCreate(pCreate) == -1)
        return -1;
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP | ES_NUMBER | ES_AUTOHSCROLL | ES_RIGHT;
    constexpr int nFieldWidth = 30, nFieldHeight = 18, nLine = 25;
    for (int i = 0; i < FIELD_COUNT; ++i) {
        // HSV fields in the left column, RGB in the right, three rows each: field 4 lands 100
        // pixels right of the hues at y 26.
        const int x = GetHueRect().right + (i < RED ? 25 : 100), y = TOP - 4 + i % 3 * nLine;
        m_Fields[i].Create(nStyle, {x, y, x + nFieldWidth, y + nFieldHeight}, this, IDC_FIRST_FIELD + i);
    }
    ShowFields(HUE, FIELD_COUNT);
    SetScrollSizes(MM_TEXT, {SQUARE + 2 * LEFT + 150, HEIGHT});
    return 0;
}

RECT CColorPickerView::GetSquareRect() const
{
    const POINT scroll = GetScrollPosition();
    return {LEFT - scroll.x, TOP - scroll.y, LEFT - scroll.x + SQUARE, TOP - scroll.y + SQUARE};
}

RECT CColorPickerView::GetHueRect() const
{
    const RECT square = GetSquareRect();
    return {square.right + 10, square.top, square.right + 10 + HUES_WIDTH, square.bottom};
}

// Colour

void CColorPickerView::SetColor(COLORREF nColor)
{
    // The given colour is kept, not one recomputed from m_Hsv: grey 127 has brightness 49, which
    // would come back as 124.
    m_nColor = nColor & 0xFFFFFF;
    m_Hsv = RgbToHsv(m_nColor);
    ShowFields(HUE, FIELD_COUNT);
    Changed();
}

int CColorPickerView::GetFieldValue(int nField) const
{
    const int values[FIELD_COUNT] = {m_Hsv.nHue,          m_Hsv.nSaturation,   m_Hsv.nBrightness,
                                     GetRValue(m_nColor), GetGValue(m_nColor), GetBValue(m_nColor)};
    return values[nField];
}

void CColorPickerView::ShowFields(int nFirst, int nEnd)
{
    // Setting a field's text raises EN_UPDATE, and OnTyped would take the truncated value for user
    // input; the flag makes it return at once.
    m_bWriting = true;
    for (int i = nFirst; i < nEnd; ++i)
        m_Fields[i].SetWindowText(std::to_string(GetFieldValue(i)));
    m_bWriting = false;
}

void CColorPickerView::Changed()
{
    GetParent()->SendMessage(WM_FX_PICKER_COLOR, m_nColor);
    Invalidate();
}

void CColorPickerView::OnTyped(UINT nID)
{
    constexpr int most[FIELD_COUNT] = {359, 100, 100, 255, 255, 255};
    if (m_bWriting)
        return;
    const int nField = int(nID - IDC_FIRST_FIELD);
    const int nTyped = atoi(m_Fields[nField].GetWindowText().c_str()), nValue = std::clamp(nTyped, 0, most[nField]);
    int values[FIELD_COUNT];
    for (int i = 0; i < FIELD_COUNT; ++i)
        values[i] = i == nField ? nValue : GetFieldValue(i);
    if (nField < RED) {
        m_Hsv = {values[HUE], values[SATURATION], values[BRIGHTNESS]};
        m_nColor = HsvToRgb(m_Hsv);
        ShowFields(RED, FIELD_COUNT);
    } else {
        m_nColor = RGB(values[RED], values[GREEN], values[BLUE]);
        m_Hsv = RgbToHsv(m_nColor);
        ShowFields(HUE, RED);
    }
    // Written back only when the clamp changed it, as 400 to 359 for the hue. An emptied field
    // reads as 0 and stays empty, so typing can go on.
    if (nValue != nTyped)
        ShowFields(nField, nField + 1);
    Changed();
}

// Mouse

void CColorPickerView::OnLButtonDown(UINT nFlags, POINT point)
{
    SetFocus();
    SetCapture();
    // The part is fixed at the press. With the mouse captured, a drag that leaves the square goes
    // on in it, clamped, and does not jump to the hues.
    m_nDragged = Contains(GetSquareRect(), point) ? PART_SQUARE : Contains(GetHueRect(), point) ? PART_HUES : PART_NONE;
    Pick(point);
    CScrollView::OnLButtonDown(nFlags, point);
}

void CColorPickerView::OnMouseMove(UINT nFlags, POINT point)
{
    Pick(point);
    CScrollView::OnMouseMove(nFlags, point);
}

// Releasing the capture makes Windows send WM_CAPTURECHANGED, which the map passes to
// OnCaptureChanged, just as when another window takes the capture.
void CColorPickerView::OnLButtonUp(UINT nFlags, POINT point)
{
    ::ReleaseCapture();
    CScrollView::OnLButtonUp(nFlags, point);
}

void CColorPickerView::Pick(POINT point)
{
    const RECT square = GetSquareRect();
    const int x = point.x - square.left, y = point.y - square.top;
    HSV_COLOR color = m_Hsv;
    if (m_nDragged == PART_HUES) {
        color.nHue = std::clamp(y * 360 / SQUARE, 0, 359);
    } else if (m_nDragged == PART_SQUARE) {
        color.nSaturation = std::clamp(x * 100 / SQUARE, 0, 100);
        color.nBrightness = std::clamp(y * 100 / SQUARE, 0, 100);
    } else {
        return;
    }
    // Keeping m_Hsv itself preserves the hue while dragging through grey or black, from which
    // RgbToHsv could not recover it.
    m_Hsv = color;
    m_nColor = HsvToRgb(color);
    ShowFields(HUE, FIELD_COUNT);
    Changed();
}

// Drawing

void CColorPickerView::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    Invalidate();
}

void CColorPickerView::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, ::GetSysColor(COLOR_ACTIVEBORDER));
    DrawSquare(dc);
    DrawHues(dc);

    const RECT hues = GetHueRect();
    const RECT swatch = {hues.right + 10, hues.bottom - 30, hues.right + 60, hues.bottom};
    dc.FillSolidRect(swatch, m_nColor);
    dc.Draw3dRect({swatch.left - 1, swatch.top - 1, swatch.right + 1, swatch.bottom + 1}, BLACK, WHITE);
    static const struct
    {
        const char* szText;
        int x, y;
    } labels[] = {{"H:", 10, 0}, {"'", 58, 0},  {"S:", 10, 25}, {"%", 58, 25}, {"B:", 10, 50},
                  {"%", 58, 50}, {"R:", 83, 0}, {"G:", 83, 25}, {"B:", 83, 50}};
    dc.SetFont(DefaultGuiFont());
    dc.SetBkMode(TRANSPARENT);
    for (const auto& label : labels)
        dc.TextOut(hues.right + label.x, hues.top + label.y, label.szText);
}

/// Saturation grows to the right, brightness downwards.
void CColorPickerView::DrawSquare(CDC& dc) const
{
    const RECT square = GetSquareRect();
    // One pixel more than SQUARE each way, so that the last column and row reach exactly 100.
    CBitmap picture(SQUARE + 1, SQUARE + 1);
    for (int y = 0; y <= SQUARE; ++y) {
        DWORD* pRow = picture.GetRow(y);
        for (int x = 0; x <= SQUARE; ++x)
            pRow[x] = ToPixel(HsvToRgb({m_Hsv.nHue, x * 100 / SQUARE, y * 100 / SQUARE}));
    }
    dc.DrawImage(square.left, square.top, picture);
    dc.Draw3dRect({square.left - 1, square.top - 1, square.right + 2, square.bottom + 2}, BLACK, WHITE);

    // The clip and pen are meant for the cross alone; without RestoreDC the hues drawn next would
    // be cut off.
    const int nState = dc.SaveDC();
    dc.IntersectClipRect({square.left, square.top, square.right + 1, square.bottom + 1});
    const POINT centre = {square.left + SQUARE * m_Hsv.nSaturation / 100, square.top + SQUARE * m_Hsv.nBrightness / 100};
    dc.SetPen(CPen(PS_SOLID, 2, m_Hsv.nBrightness > 40 ? BLACK : WHITE));
    for (const POINT way : {POINT{1, 0}, POINT{-1, 0}, POINT{0, 1}, POINT{0, -1}}) {
        dc.MoveTo(centre.x + 2 * way.x, centre.y + 2 * way.y);
        dc.LineTo(centre.x + 6 * way.x, centre.y + 6 * way.y);
    }
    dc.RestoreDC(nState);
}

void CColorPickerView::DrawHues(CDC& dc) const
{
    const RECT hues = GetHueRect();
    for (int y = 0; y <= SQUARE; ++y)
        dc.FillSolidRect({hues.left, hues.top + y, hues.right, hues.top + y + 1}, HsvToRgb({std::min(y * 360 / SQUARE, 359), 100, 100}));
    dc.Draw3dRect({hues.left - 1, hues.top - 1, hues.right + 1, hues.bottom + 2}, BLACK, WHITE);
    const int nMark = hues.top + SQUARE * m_Hsv.nHue / 360;
    // Columns one pixel wide and 1, 3, 5 and 7 high, widening to the right from the tip at nMark.
    for (int i = 0; i < 4; ++i)   // an arrow to the left
        dc.FillSolidRect({hues.right + 2 + i, nMark - i, hues.right + 3 + i, nMark + i + 1}, BLACK);
}
