#include "EditMode.h"
#include "MainFrm.h"
#include "TWMapEditView.h"
#include <cstdlib>

namespace {

/// A click only selects a point.
bool IsDragged(POINT start, POINT mouse)
{
    constexpr int nThreshold = 4;
    return std::abs(mouse.x - start.x) > nThreshold || std::abs(mouse.y - start.y) > nThreshold;
}

/// The lines that troops follow. What is drawn goes on with the selected one.
class CTwPathEditMode : public CTwEditMode
{
public:
    using CTwEditMode::CTwEditMode;

    bool OnLButtonDown(UINT nFlags, POINT point) override
    {
        if (nFlags & MK_RBUTTON || !m_Doc.m_Scene.GetCamera())
            return true;
        CTwLineList& paths = m_Doc.m_Paths;
        const CTwLineList kept = paths;
        bool bReleased = false;
        if (const TwLinePoint picked = paths.PickPoint(*m_Doc.m_Scene.GetCamera(), point, m_Doc.m_Scene.GetViewSize())) {
            m_Doc.SelectPathPoint(picked);
            bReleased = DragPoint(picked, point);
        } else if (paths.GetSelected()) {
            bReleased = ExtendLine(point);
        } else {
            bReleased = DrawNewLine(point);
        }
        if (!bReleased) {
            paths = kept;
            m_Doc.OnListsChanged();
        }
        return true;
    }

    bool OnKeyDown(UINT nKey, POINT) override
    {
        const TwLinePoint selected = m_Doc.m_Paths.GetSelected();
        if (nKey == VK_SPACE) {
            m_Doc.SelectPath(-1);   // the next one is new
        } else if (nKey == VK_DELETE) {
            if (selected.nPoint == -1)
                return true;
            if (m_Doc.m_Paths.GetSelectedLine()->vecPoint.size() <= 2) {   // a path is not one point
                EraseLine();
            } else {
                m_Doc.m_Paths.RemovePoint(selected);
                Finish();
            }
        } else {
            return false;
        }
        return true;
    }

    void EraseLine() override { m_Doc.DeleteSelectedPath(); }

private:
    void Finish()
    {
        m_Doc.CheckPoint(PART_PATH);
        m_Doc.OnListsChanged();
    }

    // false: the drag was broken off
    bool DragPoint(TwLinePoint picked, POINT start)
    {
        bool bMoved = false;
        const bool bReleased = Drag([&](UINT, POINT mouse) {
            bMoved = bMoved || IsDragged(start, mouse);
            const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(mouse));
            if (bMoved && hit)
                m_Doc.m_Paths.MovePoint(picked, hit.vPoint);
        });
        if (bReleased && bMoved)
            Finish();
        return bReleased;
    }

    bool DrawNewLine(POINT start)
    {
        const TwTerrainHit first = m_Doc.m_Grid.PickCell(GetRay(start));
        if (!first)
            return false;
        CTwLineList& paths = m_Doc.m_Paths;
        paths.BeginLine(first.vPoint);
        const int nLine = int(paths.GetLines().size()) - 1;
        if (!MoveLastPoint(nLine))
            return false;
        if (paths.FinishLine()) {
            paths.SelectLine(nLine);
            m_Doc.CheckPoint(PART_PATH);
        }
        m_Doc.OnListsChanged();
        return true;
    }

    bool ExtendLine(POINT start)
    {
        CTwLineList& paths = m_Doc.m_Paths;
        const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(start));
        if (!hit)
            return false;
        const int nLine = paths.GetSelected().nLine;
        paths.AddPoint(nLine, hit.vPoint);
        paths.SelectLine(nLine);
        if (!MoveLastPoint(nLine))
            return false;
        Finish();
        return true;
    }

    bool MoveLastPoint(int nLine)
    {
        return Drag([&](UINT, POINT mouse) {
            if (const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(mouse)))
                m_Doc.m_Paths.SetLastPoint(nLine, hit.vPoint);
        });
    }
};

/// The two strips of water.
class CTwRiverEditMode : public CTwEditMode
{
public:
    using CTwEditMode::CTwEditMode;

    bool OnLButtonDown(UINT nFlags, POINT point) override
    {
        if (nFlags & MK_RBUTTON || !m_Doc.m_Scene.GetCamera())
            return true;
        CTwWaterList& water = m_Doc.m_Water;
        const TwLinePoint picked = water.PickPoint(*m_Doc.m_Scene.GetCamera(), point, m_Doc.m_Scene.GetViewSize());
        const TwTerrainHit start = m_Doc.m_Grid.PickCell(GetRay(point));
        water.SelectPoint(picked);
        if (!start)
            return true;
        const CTwWaterList kept = water;
        if (!picked)
            water.AddPoint(start.vPoint);
        bool bChanged = !picked;
        const bool bReleased = Drag([&](UINT, POINT mouse) {
            bChanged = bChanged || IsDragged(point, mouse);
            const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(mouse));
            if (hit && !picked)
                water.UpdateLastPoint(hit.vPoint);
            else if (hit && bChanged)
                water.MovePoint(picked, hit.vPoint);
        });
        if (!bReleased)
            water = kept;
        else if (bChanged)
            m_Doc.CheckPoint(PART_RIVER);
        return true;
    }

    bool OnKeyDown(UINT nKey, POINT) override
    {
        CTwWaterList& water = m_Doc.m_Water;
        if (nKey == VK_SPACE) {
            water.m_nCurrent = 1 - water.m_nCurrent;
        } else if (nKey == VK_DELETE) {
            if (water.RemovePoint(water.GetSelected()))
                m_Doc.CheckPoint(PART_RIVER);
            m_View.Invalidate(false);
        } else {
            return false;
        }
        return true;
    }

    bool CanCopy() const override { return true; }   // for Cut
    void Cut() override
    {
        if (m_Doc.m_Water.GetStrips().empty() || AfxMessageBox("Wish to delete all lines in work?", MB_YESNO | MB_ICONQUESTION) != IDYES)
            return;
        m_Doc.m_Water.Clear();
        m_Doc.CheckPoint(PART_RIVER);
        m_View.Invalidate(false);
    }
};

}

std::unique_ptr<CTwEditMode> MakePathMode(CTWMapToolDoc& doc, CTWMapEditView& view) { return std::make_unique<CTwPathEditMode>(doc, view); }
std::unique_ptr<CTwEditMode> MakeRiverMode(CTWMapToolDoc& doc, CTWMapEditView& view)
{
    return std::make_unique<CTwRiverEditMode>(doc, view);
}
