#include "EditMode.h"
#include "DragLoop.h"
#include "GroundCamera.h"
#include "MainFrm.h"
#include "TWMapEditView.h"
#include "resource.h"
#include <algorithm>
#include <cstdlib>
#include <optional>

// The camera

/// How far the camera goes for a tenth of a pixel that the mouse moves: farther the higher it stands.
static float GetCameraSpeed(const CTwMapScene& scene)
{
    constexpr struct
    {
        float fAbove, fFactor;
    } steps[] = {{100000, 20}, {50000, 10}, {10000, 5}};
    for (const auto& step : steps)
        if (scene.m_Camera.m_Position.y > step.fAbove)
            return scene.m_fSpeed * step.fFactor;
    return scene.m_fSpeed;
}

constexpr float LOWEST_VIEW = 300;   // over the ground

bool CTwEditMode::MoveCamera(UINT nFlags, POINT delta)
{
    CGroundCamera moves(LOWEST_VIEW);
    moves.m_fSpeed = GetCameraSpeed(m_Doc.m_Scene);
    const CViewCamera::Changed changed = moves.OnMouseMove(m_Doc.m_Scene.m_Camera, m_Doc.m_Map.m_Light, nFlags, delta);
    if (changed == CViewCamera::LIGHT) {
        m_Doc.SetModifiedFlag();
        CMainFrame::Get()->RefreshPropertyItem(ITEMS_OF_LIGHT_DIRECTION);
    }
    return changed != CViewCamera::NOTHING;
}

bool CTwEditMode::OnMouseWheel(UINT nFlags, int nDelta)
{
    CGroundCamera moves(LOWEST_VIEW);
    moves.m_fSpeed = GetCameraSpeed(m_Doc.m_Scene);
    moves.OnMouseWheel(m_Doc.m_Scene.m_Camera, nFlags, nDelta);
    return true;
}

// What the modes share

CString CTwEditMode::GetStatus() const { return "Line Index : " + std::to_string(m_Doc.m_Water.m_nCurrent); }

bool CTwEditMode::MoveBrushCursor(const TwTerrainHit& hit)
{
    constexpr float fAbove = 20;
    if (hit)
        m_Doc.m_Scene.SetCursor(hit.vPoint + D3DXVECTOR3(0, fAbove, 0));
    return bool(hit);
}

bool CTwEditMode::SelectBrushByKey(UINT nKey)
{
    if (nKey < '1' || nKey > '6')
        return false;
    CMainFrame::Get()->SelectBrush(int(nKey - '1'));
    m_View.SetFocus();
    return true;
}

bool CTwEditMode::Drag(const std::function<void(UINT nFlags, POINT point)>& onMove)
{
    bool bReleased = false;
    RunDragLoop(&m_View, [&](const MSG& msg) {
        if (msg.wParam & MK_RBUTTON)
            return false;
        onMove(UINT(msg.wParam), msgmap::PointOf(msg.lParam));
        m_View.Invalidate(false);
        bReleased = msg.message == WM_LBUTTONUP;
        return true;
    });
    m_View.Invalidate(false);
    return bReleased;
}

void CTwEditMode::CheckPointIfDirty(MAP_PART part)
{
    if (std::exchange(m_bDirty, false))
        m_Doc.CheckPoint(part);
}

namespace {

/// Nothing is edited.
class CTwNoEditMode : public CTwEditMode
{
public:
    using CTwEditMode::CTwEditMode;

    bool OnLButtonDown(UINT, POINT) override { return true; }
    bool OnKeyDown(UINT nKey, POINT mouse) override
    {
        const TwTerrainHit hit = nKey == 'B' ? m_Doc.m_Grid.PickCell(GetRay(mouse)) : TwTerrainHit();
        if (hit)
            m_Doc.m_Scene.SetUnitMarkerPosition(hit.vPoint);
        m_View.Invalidate(false);
        return bool(hit);
    }
};

/// The brush's way on the ground while the mouse moves. Beside the land there is no place for it: it goes up to the edge.
class CTwBrushTrack
{
public:
    using Pick = std::function<std::optional<POINT>(POINT mouse)>;

    BrushWay GoOn(POINT mouse, const Pick& pick)
    {
        const Step now = {mouse, pick(mouse)}, before = m_Last.value_or(now);
        const bool bFirst = !std::exchange(m_Last, now);
        if (!now.Place && !before.Place)
            return {};
        const POINT from = before.Place ? *before.Place : FindEdge(now, before.Mouse, pick);
        const POINT to = now.Place ? *now.Place : FindEdge(before, mouse, pick);
        BrushWay way = MakeBrushWay(from, to);
        if (bFirst || !before.Place)
            way.insert(way.begin(), from);
        return way;
    }

private:
    struct Step
    {
        POINT Mouse;
        std::optional<POINT> Place;   // as it was then: the stroke may have moved the ground since
    };

    /// The last place on the mouse's way from the land to beside it.
    static POINT FindEdge(Step inside, POINT outside, const Pick& pick)
    {
        while (std::max(std::abs(outside.x - inside.Mouse.x), std::abs(outside.y - inside.Mouse.y)) > 1) {
            const POINT middle = {(inside.Mouse.x + outside.x) / 2, (inside.Mouse.y + outside.y) / 2};
            if (const std::optional<POINT> place = pick(middle))
                inside = {middle, place};
            else
                outside = middle;
        }
        return *inside.Place;
    }

    std::optional<Step> m_Last;
};

/// Paints while the left button is down; with Shift it erases.
class CTwPaintMode : public CTwEditMode
{
public:
    CTwPaintMode(CTWMapToolDoc& doc, CTWMapEditView& view, MAP_PART part) : CTwEditMode(doc, view), m_nPart(part) {}

    bool OnLButtonDown(UINT nFlags, POINT point) override
    {
        m_Track = {};
        if (!(nFlags & MK_RBUTTON))
            PaintTo(nFlags, point);
        return true;
    }
    bool Paints() const override { return true; }
    void OnLButtonUp() override { CheckPointIfDirty(m_nPart); }
    bool OnMouseMove(UINT nFlags, POINT point, POINT delta) override
    {
        if (MoveCamera(nFlags, delta))
            return true;
        if (!(nFlags & MK_LBUTTON))
            return false;
        PaintTo(nFlags, point);
        return true;
    }
    bool OnKeyDown(UINT nKey, POINT) override { return SelectBrushByKey(nKey); }

protected:
    /// The place under the mouse in the grid that is painted.
    virtual std::optional<POINT> Pick(const TwPickRay& ray) const
    {
        const TwTerrainHit hit = m_Doc.m_Grid.PickVertex(ray);
        return hit ? std::optional(POINT{hit.x, hit.z}) : std::nullopt;
    }
    virtual void Paint(UINT nFlags, const BrushWay& way, bool bPaint) = 0;

private:
    /// Paints all places on the way from where the mouse was before.
    void PaintTo(UINT nFlags, POINT point)
    {
        const BrushWay way = m_Track.GoOn(point, [this](POINT mouse) { return Pick(GetRay(mouse)); });
        if (way.empty())
            return;
        Paint(nFlags, way, !(nFlags & MK_SHIFT));
        m_bDirty = true;
        m_View.Invalidate(false);
    }

    MAP_PART m_nPart;
    CTwBrushTrack m_Track;
};

class CTwBlendDrawMode : public CTwPaintMode
{
public:
    CTwBlendDrawMode(CTWMapToolDoc& doc, CTWMapEditView& view) : CTwPaintMode(doc, view, PART_BLEND) {}

    bool OnKeyDown(UINT nKey, POINT mouse) override
    {
        constexpr int nLayers = 4;
        if (nKey != VK_SPACE)
            return CTwPaintMode::OnKeyDown(nKey, mouse);
        int& nLayer = m_Doc.m_Painter.m_nLayer;
        nLayer = (nLayer + (::GetKeyState(VK_SHIFT) < 0 ? nLayers - 1 : 1)) % nLayers;
        CMainFrame::Get()->SelectLayer(nLayer);
        m_View.SetFocus();
        return true;
    }

protected:
    std::optional<POINT> Pick(const TwPickRay& ray) const override
    {
        const TwTerrainHit hit = m_Doc.m_Grid.PickHalfCell(ray);
        return hit ? std::optional(m_Doc.m_Painter.GetTexel(hit.vPoint)) : std::nullopt;
    }
    void Paint(UINT nFlags, const BrushWay& way, bool bPaint) override { m_Doc.m_Painter.PaintLayer(way, bPaint, !(nFlags & MK_CONTROL)); }
};

class CTwVertexPaintMulMode : public CTwPaintMode
{
public:
    CTwVertexPaintMulMode(CTWMapToolDoc& doc, CTWMapEditView& view) : CTwPaintMode(doc, view, PART_COLOR) {}

protected:
    void Paint(UINT, const BrushWay& way, bool bPaint) override { m_Doc.m_Painter.PaintColor(way, bPaint); }
};

class CTwVertexPaintAddMode : public CTwPaintMode
{
public:
    CTwVertexPaintAddMode(CTWMapToolDoc& doc, CTWMapEditView& view) : CTwPaintMode(doc, view, PART_VERTEX_ATTRIBUTE) {}

protected:
    void Paint(UINT, const BrushWay& way, bool bPaint) override { m_Doc.m_Painter.PaintAttribute(way, bPaint); }
};

/// Raises the land, with Shift it lowers and with Control it smooths it.
class CTwHeightEditMode : public CTwPaintMode
{
public:
    CTwHeightEditMode(CTWMapToolDoc& doc, CTWMapEditView& view) : CTwPaintMode(doc, view, PART_HEIGHT) {}

    bool OnMouseMove(UINT nFlags, POINT point, POINT delta) override
    {
        if (nFlags & MK_MBUTTON)   // pans, since both other buttons have their use here
            return MoveCamera(MK_RBUTTON, delta);
        const bool bCursor = !(nFlags & MK_RBUTTON) && MoveBrushCursor(m_Doc.m_Grid.PickVertex(GetRay(point)));
        return CTwPaintMode::OnMouseMove(nFlags, point, delta) || bCursor;
    }

    bool OnKeyDown(UINT nKey, POINT mouse) override
    {
        constexpr int nMountains = 10000;
        CTwTerrainPainter& painter = m_Doc.m_Painter;
        const TwTerrainHit hit = m_Doc.m_Grid.PickVertex(GetRay(mouse));
        const TWHeightMap& map = m_Doc.m_Map.m_Height;
        const int nHere = hit ? map.vecHeight[size_t(hit.z) * (map.nCellsX + 1) + hit.x] : 0;
        if (nKey == 'B') {
            painter.m_nHighest = nMountains;
            painter.m_nLowest = 0;
        } else if (nKey == 'C' && hit) {
            painter.m_nHighest = nHere;
        } else if (nKey == 'V' && hit) {
            painter.m_nLowest = nHere;
        } else {
            return CTwPaintMode::OnKeyDown(nKey, mouse);
        }
        CMainFrame::Get()->RefreshPropertyItems({ITEM_HIGHEST, ITEM_LOWEST});
        m_View.SetFocus();
        return true;
    }

    BrushCursor GetBrushCursor() const override { return {MAP_CELL_SIZE, 0x80FF9999}; }

protected:
    void Paint(UINT nFlags, const BrushWay& way, bool bPaint) override
    {
        if (nFlags & MK_CONTROL)
            m_Doc.m_Painter.SmoothHeight(way);
        else
            m_Doc.m_Painter.RaiseLowerHeight(way, bPaint);
    }
};

/// Paints where units can walk; with Shift it unpaints, with Control it fills.
class CTwAttributeEditMode : public CTwEditMode
{
public:
    using CTwEditMode::CTwEditMode;

    bool OnLButtonDown(UINT nFlags, POINT point) override
    {
        if (nFlags & MK_RBUTTON || !(nFlags & MK_CONTROL))
            return false;
        if (const TwTerrainHit hit = Pick(point)) {
            m_Doc.m_Painter.FillCells({hit.x, hit.z}, GetValue(nFlags));
            m_Doc.CheckPoint(PART_CELL);
            m_View.Invalidate(false);
        }
        return true;   // the brush would reach over the borders of what was filled
    }

    bool OnMouseMove(UINT nFlags, POINT point, POINT delta) override { return MoveCamera(nFlags, delta) || MoveBrushCursor(Pick(point)); }

    void OnLButtonTrack(POINT point) override
    {
        CTwBrushTrack track;
        const auto pick = [this](POINT mouse) {
            const TwTerrainHit hit = Pick(mouse);
            return hit ? std::optional(POINT{hit.x, hit.z}) : std::nullopt;
        };
        BrushWay way = track.GoOn(point, pick);
        Drag([&](UINT nFlags, POINT mouse) {
            MoveBrushCursor(Pick(mouse));
            const BrushWay further = track.GoOn(mouse, pick);
            way.insert(way.end(), further.begin(), further.end());
            if (way.empty())
                return;
            m_Doc.m_Painter.PaintCells(way, GetValue(nFlags));
            m_bDirty = true;
            way.clear();
        });
        CheckPointIfDirty(PART_CELL);
    }

    bool OnKeyDown(UINT nKey, POINT) override
    {
        if (nKey != VK_SPACE && nKey != 'N')
            return SelectBrushByKey(nKey);
        m_nValue = (m_nValue + 1) % std::size(VALUES);
        return true;
    }

    BrushCursor GetBrushCursor() const override { return {ATTRIBUTE_CELL_SIZE, VALUES[m_nValue].nColor}; }
    CString GetStatus() const override { return CString("Ground : ") + VALUES[m_nValue].szName; }

private:
    static constexpr struct
    {
        BYTE nValue;
        DWORD nColor;   // as the attribute view shows it
        const char* szName;
    } VALUES[] = {{CELL_ROUGH, 0xC000FF00, "small obstacle"},
                  {CELL_BLOCKED, 0xC0FF0000, "blocked"},
                  {CELL_REGION, 0xC00000FF, "gate or bridge"},
                  {CELL_WALL, 0xC0660000, "wall"}};

    TwTerrainHit Pick(POINT mouse) const { return m_Doc.m_Grid.PickHalfCell(GetRay(mouse)); }
    BYTE GetValue(UINT nFlags) const { return nFlags & MK_SHIFT ? BYTE(CELL_UNPAINTED) : VALUES[m_nValue].nValue; }

    size_t m_nValue = 1;
};

}

std::unique_ptr<CTwEditMode> MakeEditMode(EDIT_MODE mode, CTWMapToolDoc& doc, CTWMapEditView& view)
{
    switch (mode) {
    case MODE_BLEND:
        return std::make_unique<CTwBlendDrawMode>(doc, view);
    case MODE_HEIGHT:
        return std::make_unique<CTwHeightEditMode>(doc, view);
    case MODE_PAINT_MUL:
        return std::make_unique<CTwVertexPaintMulMode>(doc, view);
    case MODE_PAINT_ADD:
        return std::make_unique<CTwVertexPaintAddMode>(doc, view);
    case MODE_PROP:
        return MakePropMode(doc, view);
    case MODE_AREA:
        return MakeAreaMode(doc, view);
    case MODE_TROOP:
        return MakeTroopMode(doc, view);
    case MODE_ATTRIBUTE:
        return std::make_unique<CTwAttributeEditMode>(doc, view);
    case MODE_RIVER:
        return MakeRiverMode(doc, view);
    case MODE_PATH:
        return MakePathMode(doc, view);
    case MODE_BILLBOARD:
        return MakeBillboardMode(doc, view);
    default:
        return std::make_unique<CTwNoEditMode>(doc, view);
    }
}
