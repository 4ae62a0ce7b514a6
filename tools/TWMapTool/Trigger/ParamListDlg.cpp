/*
 * Lets the user pick a named place from a list or from a plan drawn beside it. CollectPlaces turns
 * the records of one kind into names and points, stored as shares of the map's size, so that
 * drawing needs only the plan's size and the zoom. List rows and m_Places share one index, which
 * the drawing, the clicks and OnOK rely on. Selecting and zooming just invalidate the plan, and
 * its paint handler calls back into DrawPlan.
 */
#include "ParamListDlg.h"
#include "TWMapToolDoc.h"
#include "resource.h"
#include <algorithm>
#include <cmath>

constexpr int MOST_ZOOM = 30;   // tenths above 1

const MsgMap& ParamListDlg::Map()
{
    using Dialog = ParamListDlg;
    static const MsgMap map{CDialog::Map,
                            {Control<&Dialog::OnOK>(IDC_PLACE_SELECT, BN_CLICKED), Control<&Dialog::OnCancel>(IDC_PLACE_CANCEL, BN_CLICKED),
                             Control<&Dialog::OnOK>(IDC_PLACE_LIST, LBN_DBLCLK), Control<&Dialog::Redraw>(IDC_PLACE_LIST, LBN_SELCHANGE),
                             Control<&Dialog::Redraw>(IDC_PLACE_NAMES, BN_CLICKED), Wm<WM_VSCROLL, &Dialog::OnVScroll>()}};
    return map;
}

// The kind is settled once from the parameter's key and steers the title, the places collected,
// the controls and the drawing.
ParamListDlg::ParamListDlg(const CString& strKey, const char* szName, CWnd* pParent)
    : CDialog(IDD_PLACE_LIST, pParent), m_nKind(FindNameReference(strKey.c_str())), m_strName(szName)
{}

void ParamListDlg::CollectPlaces()
{
    const CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    // At least one cell, so that an empty map does not lead to a division by zero.
    const float fWidth = float(std::max(doc.m_Map.m_Height.nCellsX, 1)) * MAP_CELL_SIZE;
    const float fDepth = float(std::max(doc.m_Map.m_Height.nCellsZ, 1)) * MAP_CELL_SIZE;
    const auto addRect = [&](const auto& record) {
        m_Places.push_back({record.szName, {{record.x0 / fWidth, record.z0 / fDepth}, {record.x1 / fWidth, record.z1 / fDepth}}});
    };
    if (m_nKind == REFERENCE_AREA)
        for (const auto& pArea : doc.m_Areas.GetItems())
            addRect(*pArea);
    else if (m_nKind == REFERENCE_TROOP)
        for (const auto& pTroop : doc.m_Troops.GetItems())
            addRect(*pTroop);
    else if (m_nKind == REFERENCE_PATH)
        for (const TWMapPath& path : doc.m_Paths.GetLines()) {
            // The reference holds only until the next place is added, which is why the points are
            // filled in at once.
            Place& place = m_Places.emplace_back(Place{path.szName, {}});
            for (const TWMapPoint& point : path.vecPoint)
                place.Points.emplace_back(point.x / fWidth, point.z / fDepth);
        }
    else
        for (const auto& pProp : doc.m_Props.GetProps())
            if (*pProp->szName)
                m_Places.push_back({pProp->szName, {}});
}

bool ParamListDlg::OnInitDialog()
{
    SetWindowText(m_nKind == REFERENCE_AREA    ? "Select Area"
                  : m_nKind == REFERENCE_TROOP ? "Select Troop"
                  : m_nKind == REFERENCE_PATH  ? "Select Path"
                                               : "Select Prop");
    m_List.SubclassDlgItem(IDC_PLACE_LIST, this);
    m_Plan.SubclassDlgItem(IDC_PLACE_PLAN, this);
    m_ZoomBar.SubclassDlgItem(IDC_PLACE_ZOOM, this);
    m_ZoomBar.SetScrollRange(0, MOST_ZOOM);
    CollectPlaces();
    int nNow = 0;
    // Rows have to come out in the order of m_Places, so the list box must not sort. A name that
    // matches nothing leaves the first row selected.
    for (const Place& place : m_Places)
        if (const int nRow = m_List.AddString(place.strName.c_str()); place.strName == m_strName)
            nNow = nRow;
    m_List.SetCurSel(nNow);
    ::EnableWindow(::GetDlgItem(m_hWnd, IDC_PLACE_NAMES), m_nKind == REFERENCE_AREA || m_nKind == REFERENCE_TROOP);
    // Zoom and names work through GetRect, which needs two corners; paths can have any number of
    // points, and props have none.
    m_ZoomBar.EnableWindow(m_nKind == REFERENCE_AREA || m_nKind == REFERENCE_TROOP);
    return CDialog::OnInitDialog();
}

void ParamListDlg::OnOK()
{
    // Without a selection the name given to the constructor stays.
    if (const int nRow = m_List.GetCurSel(); nRow >= 0)
        m_strName = m_Places[size_t(nRow)].strName;
    CDialog::OnOK();
}

// The plan

const MsgMap& ParamListDlg::Plan::Map()
{
    static const MsgMap map{CStatic::Map, {Wm<WM_PAINT, &Plan::OnPaint>(), Wm<WM_LBUTTONDOWN, &Plan::OnLButtonDown>()}};
    return map;
}

void ParamListDlg::Plan::OnPaint()
{
    CPaintDC dc(this);
    m_Dialog.DrawPlan(dc);
}

SIZE ParamListDlg::GetPlanSize() const
{
    RECT client;
    m_Plan.GetClientRect(&client);
    // A client rectangle starts at 0, 0, so its right and bottom are the size.
    return {client.right, client.bottom};
}

// Turns shares into pixels and flips z, as the map's z grows upward on the plan. On a 200 by 200
// plan at zoom 1, x from 0.1 to 0.5 and z from 0.25 to 0.5 give left 20, top 100, right 100,
// bottom 150. Zoom 2 doubles all four, so the plan's upper left corner stays put and the rest
// moves out of view.
RECT ParamListDlg::GetRect(const Place& place, SIZE plan) const
{
    const auto [x0, z0] = place.Points[0];
    const auto [x1, z1] = place.Points[1];
    const float fWidth = float(plan.cx) * m_fZoom, fHeight = float(plan.cy) * m_fZoom;
    const auto pixel = [](float f) { return int(std::lround(f)); };
    return {pixel(fWidth * x0), pixel(fHeight * (1 - z1)), pixel(fWidth * x1), pixel(fHeight * (1 - z0))};
}

void ParamListDlg::DrawPlan(CDC& dc) const
{
    constexpr int nNameHeight = 15;
    const SIZE plan = GetPlanSize();
    dc.FillSolidRect({0, 0, plan.cx, plan.cy}, RGB(224, 224, 224));
    dc.SetBkMode(TRANSPARENT);
    // No selection is -1, which becomes the largest size_t: it equals no index and fails the
    // bounds check below.
    const auto nSelected = size_t(m_List.GetCurSel());
    const auto draw = [&](size_t i) {
        // Props are collected without points, so their plan stays blank.
        if (m_Places[i].Points.empty())
            return;
        if (m_nKind == REFERENCE_PATH)
            DrawPath(dc, m_Places[i], plan, i == nSelected);
        else
            DrawRect(dc, m_Places[i], plan, i == nSelected);
    };
    for (size_t i = 0; i < m_Places.size(); ++i)
        if (i != nSelected)
            draw(i);
    if (nSelected < m_Places.size())   // over the others
        draw(nSelected);
    if (!::GetButtonCheck(::GetDlgItem(m_hWnd, IDC_PLACE_NAMES)))
        return;
    for (const Place& place : m_Places) {
        const RECT rect = GetRect(place, plan);
        // The name sits in a strip 15 pixels high above its rectangle and may run on to the plan's
        // right edge.
        dc.DrawText(place.strName.c_str(), {rect.left, rect.top - nNameHeight, plan.cx, rect.top}, DT_SINGLELINE | DT_VCENTER);
    }
}

void ParamListDlg::DrawRect(CDC& dc, const Place& place, SIZE plan, bool bSelected) const
{
    dc.FillSolidRect(GetRect(place, plan), bSelected                   ? RGB(132, 199, 61)
                                           : m_nKind == REFERENCE_AREA ? RGB(63, 115, 201)
                                                                       : RGB(239, 77, 77));
}

// Leaves out the zoom, whose bar is disabled for paths. The points are joined by a line, and each
// gets a square of 6 pixels.
void ParamListDlg::DrawPath(CDC& dc, const Place& place, SIZE plan, bool bSelected) const
{
    constexpr int nHalf = 3;
    std::vector<POINT> points;
    for (const auto& [x, z] : place.Points)
        points.push_back({LONG(float(plan.cx) * x), LONG(float(plan.cy) * (1 - z))});
    dc.SetPen(CPen(PS_SOLID, 1, bSelected ? RGB(200, 90, 90) : RGB(50, 50, 50)));
    dc.Polyline(points.data(), int(points.size()));
    for (const POINT point : points)
        dc.FillSolidRect({point.x - nHalf, point.y - nHalf, point.x + nHalf, point.y + nHalf}, RGB(132, 199, 61));
}

// The loop does not stop at the first hit, so where rectangles overlap the last one in the list
// wins. Points on an edge do not count, and a click beside them all keeps the selection.
void ParamListDlg::SelectAt(POINT point)
{
    if (m_nKind != REFERENCE_AREA && m_nKind != REFERENCE_TROOP)
        return;
    for (size_t i = 0; i < m_Places.size(); ++i) {
        const RECT rect = GetRect(m_Places[i], GetPlanSize());
        if (point.x > rect.left && point.x < rect.right && point.y > rect.top && point.y < rect.bottom)
            m_List.SetCurSel(int(i));
    }
    Redraw();
}

void ParamListDlg::OnVScroll(UINT nCode, int nPosition, CWnd*)
{
    // The position passed in counts only for the two thumb codes; the others step from where the
    // bar stands.
    const int nNow = m_ZoomBar.GetScrollPos();
    const int nNew = nCode == SB_THUMBTRACK || nCode == SB_THUMBPOSITION ? nPosition
                     : nCode == SB_LINEUP                                ? nNow - 1
                     : nCode == SB_LINEDOWN                              ? nNow + 1
                     : nCode == SB_PAGEUP                                ? nNow - 5
                     : nCode == SB_PAGEDOWN                              ? nNow + 5
                                                                         : nNow;
    // From 28 a page down asks for 33 and gets 30, which is zoom 4.0; position 5 is zoom 1.5.
    m_ZoomBar.SetScrollPos(std::clamp(nNew, 0, MOST_ZOOM));
    m_fZoom = 1 + 0.1f * float(m_ZoomBar.GetScrollPos());
    char szText[32];
    snprintf(szText, sizeof szText, "Zoom in: X %.1f", m_fZoom);
    SetDlgItemText(IDC_PLACE_ZOOM_TEXT, szText);
    Redraw();
}
