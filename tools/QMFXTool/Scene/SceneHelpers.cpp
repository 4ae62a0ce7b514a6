/*
 * Builds the grid, axes, selection rectangle, gizmos and arrow as coloured vertices on each draw.
 * Sizes and facing come from m_View, which the scene fills for the viewport being drawn. The
 * gizmos also turn pointer movement into edits: Pick or ReadAxisKeys settles the axis first, and
 * Drag then changes the keys along or about it. Without a target or table they neither draw nor
 * drag.
 */
#include "SceneHelpers.h"
#include "3ddevice.h"
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "KeyPathHelper.h"
#include "PaneLink.h"
#include "intbox3frustum.h"
#include "messages.h"
#include "resource.h"
#include "winkeys.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr D3DCOLOR AXIS_COLORS[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
constexpr D3DCOLOR PICKED_COLOR = 0xFFFFFF20;
constexpr float TURN = 2 * D3DX_PI;
const D3DXVECTOR3 AXES[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

using Vertices = std::vector<CSceneHelper::Vertex>;

void AddLine(Vertices& lines, const D3DXVECTOR3& from, const D3DXVECTOR3& to, D3DCOLOR nColor)
{
    lines.push_back({from, nColor});
    lines.push_back({to, nColor});
}

void AddRing(Vertices& lines, const D3DXVECTOR3& centre, const D3DXVECTOR3& a, const D3DXVECTOR3& b, float fRadius, D3DCOLOR nColor)
{
    constexpr int nSegments = 30;
    const auto pointAt = [&](int i) {
        const float fAngle = TURN * float(i) / nSegments;
        return centre + a * (fRadius * std::cos(fAngle)) + b * (fRadius * std::sin(fAngle));
    };
    for (int i = 0; i < nSegments; ++i)
        AddLine(lines, pointAt(i), pointAt(i + 1), nColor);
}

void AddCone(Vertices& triangles, const D3DXVECTOR3& base, int nAxis, float fRadius, float fLength, D3DCOLOR nColor)
{
    constexpr int nSides = 12;
    // The two axes that follow nAxis in the cycle span the base; for z these are x and y.
    const D3DXVECTOR3 &a = AXES[(nAxis + 1) % 3], &b = AXES[(nAxis + 2) % 3];
    const D3DXVECTOR3 tip = base + AXES[nAxis] * fLength;
    const auto pointAt = [&](int i) {
        const float fAngle = TURN * float(i) / nSides;
        return base + a * (fRadius * std::cos(fAngle)) + b * (fRadius * std::sin(fAngle));
    };
    for (int i = 0; i < nSides; ++i) {
        // Each side gives two triangles, one up to the tip and one to the middle of the base,
        // which closes the cone from below.
        for (const D3DXVECTOR3& end : {tip, base}) {
            triangles.push_back({pointAt(i), nColor});
            triangles.push_back({pointAt(i + 1), nColor});
            triangles.push_back({end, nColor});
        }
    }
}

}

void CGridHelper::Draw(C3DDevice& device)
{
    constexpr int nHalf = 50, nMajor = 5;
    constexpr float fSpacing = 10;
    constexpr D3DCOLOR nCentre = 0xFFFFFF00, nFifth = 0xC8C8C8C8, nPlain = 0x963F3F3F;
    if (!Manager().GetShowGrid())
        return;
    const bool bSide = m_View.nKind == FXVIEW_LEFT || m_View.nKind == FXVIEW_RIGHT;
    const bool bFront = m_View.nKind == FXVIEW_FRONT || m_View.nKind == FXVIEW_BACK;
    // The grid lies in the plane that the view faces: y and z from the left or right, x and y from
    // the front or back, and the ground plane of x and z otherwise.
    const D3DXVECTOR3& across = AXES[bSide ? 1 : 0];
    const D3DXVECTOR3& along = AXES[bFront ? 1 : 2];
    Vertices lines;
    for (const int nPass : {0, 1, 2}) {   // the brighter ones lie above
        for (int i = -nHalf; i <= nHalf; ++i) {
            // The middle line belongs to pass 2, each fifth line to pass 1 and the rest to pass 0,
            // so brighter lines are drawn later.
            if ((i == 0 ? 2 : i % nMajor == 0 ? 1 : 0) != nPass)
                continue;
            const D3DCOLOR nColor = nPass == 2 ? nCentre : nPass == 1 ? nFifth : nPlain;
            const float fAt = float(i) * fSpacing, fEnd = nHalf * fSpacing;
            AddLine(lines, across * fAt - along * fEnd, across * fAt + along * fEnd, nColor);
            AddLine(lines, along * fAt - across * fEnd, along * fAt + across * fEnd, nColor);
        }
    }
    // Unlike the other helpers, the grid is tested against the frame's depth. Depth writing stays
    // off, so its lines do not hide one another.
    device.SetRenderState(D3DRS_ZENABLE, TRUE);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    DrawLines(device, lines);
}

void CTripodHelper::Draw(C3DDevice& device)
{
    // Strokes of X, Y and Z: pairs of corners, -1 to 1
    static const std::vector<std::pair<D3DXVECTOR2, D3DXVECTOR2>> letters[] = {
        {{{-1, -1}, {1, 1}}, {{-1, 1}, {1, -1}}},
        {{{-1, 1}, {0, 0}}, {{1, 1}, {0, 0}}, {{0, 0}, {0, -1}}},
        {{{-1, 1}, {1, 1}}, {{1, 1}, {-1, -1}}, {{-1, -1}, {1, -1}}},
    };
    // Growing with the distance keeps the apparent size the same: at 700 an axis reaches 28 units
    // each way and its letter stands at 33.6. The letters use the camera's axes and so face the
    // viewer.
    const float fSize = 0.04f * m_View.fDistance;
    const D3DXVECTOR3 right = Row(m_View.Camera.m_XVector) * (0.1f * fSize), up = Row(m_View.Camera.m_YVector) * (0.1f * fSize);
    Vertices lines;
    for (int i = 0; i < 3; ++i) {
        AddLine(lines, m_View.vPivot - AXES[i] * fSize, m_View.vPivot + AXES[i] * fSize, AXIS_COLORS[i]);
        const D3DXVECTOR3 centre = m_View.vPivot + AXES[i] * (1.2f * fSize);
        for (const auto& [from, to] : letters[i])
            AddLine(lines, centre + right * from.x + up * from.y, centre + right * to.x + up * to.y, AXIS_COLORS[i]);
    }
    DrawLines(device, lines);
}

void CSelectionRect::GetRectInViewport(SIZE viewport, float& x0, float& y0, float& x1, float& y1) const
{
    const auto toX = [&](LONG x) { return 2 * float(x) / float(viewport.cx) - 1; };
    const auto toY = [&](LONG y) { return 1 - 2 * float(y) / float(viewport.cy); };
    // The drag may have gone in any direction, hence min and max. As y turns over, the larger
    // pixel value gives the smaller y0. In 400 x 300, a drag from (300, 75) to (100, 225) gives
    // -0.5 to 0.5 both ways.
    x0 = toX(std::min(m_Start.x, m_End.x));
    x1 = toX(std::max(m_Start.x, m_End.x));
    y0 = toY(std::max(m_Start.y, m_End.y));
    y1 = toY(std::min(m_Start.y, m_End.y));
}

void CSelectionRect::Draw(C3DDevice& device)
{
    constexpr D3DCOLOR nTint = 0x441010DD;
    struct ScreenVertex
    {
        float x, y, z, rhw;
        D3DCOLOR nColor;
    };
    if (!m_bShow || !m_View.bActive)
        return;
    const auto cornerAt = [](LONG x, LONG y) { return ScreenVertex{float(x), float(y), 0, 1, nTint}; };
    // Corners in strip order, already in pixels, so no matrix applies to them. Their winding
    // changes with the direction of the drag, which is harmless because OnRender switches culling
    // off.
    const ScreenVertex corners[] = {cornerAt(m_Start.x, m_Start.y), cornerAt(m_End.x, m_Start.y), cornerAt(m_Start.x, m_End.y),
                                    cornerAt(m_End.x, m_End.y)};
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    device.SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE);
    device.DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, sizeof(ScreenVertex));
}

// Move gizmo

void CMoveGizmo::Release()
{
    m_pTarget = nullptr;
    m_nAxis = -1;
}

int CMoveGizmo::Pick(const D3DXVECTOR3& origin, const D3DXVECTOR3& direction, float fScale)
{
    m_nAxis = -1;
    for (int i = 0; m_pTarget && i < 3; ++i) {
        TwOBB box;
        // The box reaches from the gizmo's centre to 35 times the scale along the axis and 2 times
        // the scale to either side. The boxes overlap at the centre, where the last axis hit wins,
        // z before y before x.
        box.vCenter = m_pTarget->GetGizmoPosition() + AXES[i] * (17.5f * fScale);
        for (int n = 0; n < 3; ++n) {
            box.vAxis[n] = AXES[n];
            box.fExtent[n] = (n == i ? 17.5f : 2) * fScale;
        }
        box.ComputeCorners();
        if (TestRayOBB(origin, direction, box))
            m_nAxis = i;
    }
    return m_nAxis;
}

void CMoveGizmo::Drag(const CTwCross& camera, int dx, int dy, bool bRotate)
{
    if (!m_pTarget || m_nAxis == -1)
        return;
    const D3DXVECTOR3& axis = AXES[m_nAxis];
    if (bRotate)
        return m_pTarget->RotateSelected(axis, float(-dy) * 0.02f);
    const D3DXVECTOR3 right = Row(camera.m_XVector), up = Row(camera.m_YVector);
    constexpr float fSeen = 0.05f;   // an axis that runs along the pointer's way
    const auto sign = [](float f) { return f > fSeen ? 1.0f : f < -fSeen ? -1.0f : 0.0f; };
    // Each pixel moves the keys by one unit, at any distance. Seen from the front, dragging 5 to
    // the right moves x by 5 and dragging 3 upwards moves y by 3, while z points away from the
    // viewer and does not move. dy is subtracted because pixels count downwards.
    const float fMove = sign(D3DXVec3Dot(&axis, &right)) * float(dx) - sign(D3DXVec3Dot(&axis, &up)) * float(dy);
    m_pTarget->MoveSelected(axis * fMove);
}

void CMoveGizmo::Draw(C3DDevice& device)
{
    if (!m_pTarget)
        return;
    const float fScale = m_View.GetGizmoScale();
    const D3DXVECTOR3& centre = m_pTarget->GetGizmoPosition();
    Vertices lines, heads;
    for (int i = 0; i < 3; ++i) {
        const D3DCOLOR nColor = i == m_nAxis ? PICKED_COLOR : AXIS_COLORS[i];
        const D3DXVECTOR3 end = centre + AXES[i] * (20 * fScale);
        AddLine(lines, centre, end, nColor);
        AddCone(heads, end, i, 2 * fScale, 8 * fScale, nColor);
    }
    DrawLines(device, lines);
    DrawTriangles(device, heads);
}

// Rotate gizmo

void CRotateGizmo::Attach(CTwFXTable* pTable, const D3DXVECTOR3& position)
{
    m_pTable = pTable;
    m_vPosition = position;
    m_nAxis = -1;
}

int CRotateGizmo::ReadAxisKeys()
{
    m_nAxis = -1;
    for (int i = 2; m_pTable && i >= 0; --i)
        if (GetAsyncKeyState('X' + i) < 0)
            m_nAxis = i;
    return m_nAxis;
}

void CRotateGizmo::Drag(int dx, int dy)
{
    // The pane writes the key's number through this pointer, so it must do so before SendToPane
    // returns. If it writes nothing, -1 remains and no key is changed.
    int nKey = -1;
    if (!m_pTable || m_nAxis == -1 || SendToPane(ID_PANE_KEY_CONTROL, WM_FX_GET_SELECTED_KEY, reinterpret_cast<WPARAM>(&nKey)) != 0)
        return;
    CTwFXTableValue* pKey = nKey < 0 ? nullptr : m_pTable->GetKey(nKey);
    if (!pKey)
        return;
    constexpr int angles[] = {1, 0, 2};   // of a key: about the y, x and z axis
    // Right and up both increase the angle: dx 4 and dy -6 add 10.
    pKey->GetData()[angles[m_nAxis]] += float(dx - dy);
    SendToPane(ID_PANE_KEY_CONTROL, WM_FX_KEY_MOVED);
}

void CRotateGizmo::Draw(C3DDevice& device)
{
    if (!m_pTable)
        return;
    const float fScale = m_View.GetGizmoScale();
    Vertices lines;
    // Each ring lies in the plane of the two other axes and so encircles its own.
    for (int i = 0; i < 3; ++i)
        AddRing(lines, m_vPosition, AXES[(i + 1) % 3], AXES[(i + 2) % 3], 40 * fScale, i == m_nAxis ? PICKED_COLOR : AXIS_COLORS[i]);
    AddRing(lines, m_vPosition, Row(m_View.Camera.m_XVector), Row(m_View.Camera.m_YVector), 48 * fScale, 0xFFFFFFFF);
    DrawLines(device, lines);
}

void CDirectionArrow::Draw(C3DDevice& device)
{
    constexpr D3DCOLOR nColor = 0xFFFFFF00;
    if (!m_bShow)
        return;
    // The arrow points along its own z axis, so the matrix given to Place aims it. With a size of
    // 1 the shaft runs from -5 to 5 and the head from there to 8.
    const D3DXVECTOR3 tip(0, 0, 8 * m_fSize), head(0, 0, 5 * m_fSize);
    const float h = 2 * m_fSize;
    const D3DXVECTOR3 corners[] = {head + D3DXVECTOR3(-h, -h, 0), head + D3DXVECTOR3(h, -h, 0), head + D3DXVECTOR3(h, h, 0),
                                   head + D3DXVECTOR3(-h, h, 0)};
    Vertices lines;
    AddLine(lines, -head, head, nColor);
    for (int i = 0; i < 4; ++i) {
        AddLine(lines, corners[i], corners[(i + 1) % 4], nColor);
        AddLine(lines, corners[i], tip, nColor);
    }
    DrawLines(device, lines);
}
