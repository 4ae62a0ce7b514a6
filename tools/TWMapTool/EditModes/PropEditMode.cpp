#include "EditClipboard.h"
#include "EditMode.h"
#include "MainFrm.h"
#include "MapDialogs.h"
#include "TWMapEditView.h"
#include "resource.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

constexpr int THRESHOLD = 10;   // pixels before a press moves a prop

bool Ask(const char* szQuestion) { return AfxMessageBox(szQuestion, MB_YESNO | MB_ICONQUESTION) == IDYES; }

/// What placing props and placing billboards have in common.
class CTwPlaceMode : public CTwEditMode
{
public:
    CTwPlaceMode(CTWMapToolDoc& doc, CTWMapEditView& view, bool bBillboards)
        : CTwEditMode(doc, view), m_bBillboards(bBillboards), m_nPart(bBillboards ? PART_BILLBOARD : PART_PROP)
    {}

    bool OnLButtonDown(UINT nFlags, POINT point) override
    {
        if (nFlags & MK_RBUTTON)
            return true;
        if (!m_Doc.m_Props.HasPreview())
            return SelectAt(nFlags, point);
        const TwTerrainHit hit = Pick(point);
        if (hit)
            Place(hit);
        return bool(hit);
    }

    bool Paints() const override { return m_Doc.m_Props.HasPreview(); }
    void OnLButtonUp() override { CheckPointIfDirty(m_nPart); }

    bool OnMouseMove(UINT nFlags, POINT point, POINT delta) override
    {
        if (MoveCamera(nFlags, delta))
            return true;
        if (!m_Doc.m_Props.HasPreview())
            return false;
        const TwTerrainHit hit = Pick(point);
        if (!hit)
            return false;
        m_Doc.m_Props.MovePreview(hit.vPoint);
        if (const CTwPropSkinEntry* pKind = m_Doc.m_Props.GetCurrentKind(); nFlags & MK_LBUTTON && pKind && pKind->Line.bAroundStamp)
            PlaceAlong({point.x - delta.x, point.y - delta.y}, delta);
        return true;
    }

    void OnLButtonTrack(POINT point) override
    {
        const TwTerrainHit start = Pick(point);
        if (!start || m_Doc.m_Props.HasPreview())
            return;
        const bool bReleased = Drag([&](UINT, POINT mouse) {
            if (const TwTerrainHit hit = Pick(mouse))
                m_Doc.m_SelectionBox.SetWorld(start.vPoint.x, start.vPoint.z, hit.vPoint.x, hit.vPoint.z, m_Doc.m_Map.m_Height);
        });
        const CTwTerrainRectOutline box = std::exchange(m_Doc.m_SelectionBox, {});
        if (!bReleased)
            return;
        m_Doc.m_Props.SelectInRect(box.m_fX0, box.m_fZ0, box.m_fX1, box.m_fZ1, m_bBillboards);
        m_Doc.OnPropSelectionChanged();
    }

protected:
    virtual bool SelectAt(UINT, POINT) { return false; }   // false: a rectangle follows
    /// Props may be selected while billboards are edited, and the other way round.
    bool HasSelection() const
    {
        const auto& selection = m_Doc.m_Props.GetSelection();
        return !selection.empty() && selection[0]->IsBillboard() == m_bBillboards;
    }
    TwTerrainHit Pick(POINT point) const { return m_Doc.m_Grid.PickHalfCell(GetRay(point), m_Doc.m_Props.m_Placement.bSnap); }

    /// Along the whole way of the mouse, as close together as the kind allows.
    void PlaceAlong(POINT start, POINT delta)
    {
        constexpr LONG nStep = 4;   // pixels
        const LONG nSteps = std::max(std::abs(delta.x), std::abs(delta.y)) / nStep + 1;
        for (LONG i = 1; i <= nSteps; ++i)
            if (const TwTerrainHit hit = Pick({start.x + delta.x * i / nSteps, start.y + delta.y * i / nSteps}))
                Place(hit);
    }

    void Place(const TwTerrainHit& hit)
    {
        if (m_Doc.m_Props.IsNear(hit.vPoint, m_bBillboards))
            return;
        m_bDirty |= m_bBillboards ? m_Doc.PlaceBillboards(hit.vPoint) : m_Doc.PlaceProps(hit.vPoint);
        m_View.Invalidate(false);
    }

    void ResetHeights()
    {
        m_Doc.m_Props.ResetSelectionY();
        m_Doc.CheckPoint(m_nPart);
        m_Doc.OnPropSelectionChanged();
    }

private:
    bool m_bBillboards;
    MAP_PART m_nPart;
};

class CTwPropEditMode : public CTwPlaceMode
{
public:
    CTwPropEditMode(CTWMapToolDoc& doc, CTWMapEditView& view) : CTwPlaceMode(doc, view, false) {}

    bool OnMouseWheel(UINT nFlags, int nDelta) override
    {
        TWPropManager& props = m_Doc.m_Props;
        if (!(nFlags & MK_CONTROL) || (!props.HasPreview() && !HasSelection()))
            return CTwPlaceMode::OnMouseWheel(nFlags, nDelta);
        if (props.HasPreview()) {
            props.RotatePreview(nDelta);
        } else if (m_bDragging) {
            Lift();
            props.RotateSelection(nDelta);
        } else {
            m_Doc.EraseFootprints();
            props.RotateSelection(nDelta);
            m_Doc.StampFootprints();
            const CTwEditHistory& history = m_Doc.m_History;
            m_Doc.CheckPoint(PART_PROP, m_Turned == std::pair(history.GetEditCount(), props.GetSelection()));
            m_Turned = {history.GetEditCount(), props.GetSelection()};
        }
        CMainFrame::Get()->RefreshPropertyItem(ITEM_PROP_TURN);
        return true;
    }

    bool OnKeyDown(UINT nKey, POINT) override
    {
        TWPropManager& props = m_Doc.m_Props;
        const bool bSelected = HasSelection();
        switch (nKey) {
        case VK_HOME:
            if (bSelected && Ask("Wish to initialize Y coordinate values of selected objects?"))
                ResetHeights();
            return true;
        case VK_DELETE:
            if (!props.HasPreview() && bSelected)
                m_Doc.DeleteSelectedProps();
            return true;
        case 'K':
            m_Doc.ReplaceSkin();
            return true;
        case 'L':
            if (bSelected) {
                const int nAnswer = AfxMessageBox("Turn on/off Alpha channel of selected objects.", MB_YESNOCANCEL | MB_ICONQUESTION);
                if (nAnswer != IDCANCEL)
                    props.SetSelectionAlpha(nAnswer == IDYES);
                m_View.Invalidate(false);
            }
            return true;
        case 'N':
            if (bSelected && Ask("Would you like to update the selected parameter of this prop?")) {
                m_Doc.RenewFootprints();
                m_Doc.CheckPoint(PART_PROP);
                m_View.Invalidate(false);
            }
            return true;
        default:
            return false;
        }
    }

    bool CanCopy() const override { return true; }
    bool CanPaste() const override { return HasClipboardBlock(m_nFormat); }

    void Copy() override
    {
        if (HasSelection())
            SetClipboardBlock(m_nFormat, PutSelection());
    }
    void Cut() override
    {
        if (m_Doc.m_Props.HasPreview() || !HasSelection())
            return;
        const std::vector<BYTE> payload = PutSelection();
        if (m_Doc.DeleteSelectedProps())
            SetClipboardBlock(m_nFormat, payload);
    }

    void Paste(POINT mouse) override
    {
        const std::vector<BYTE> payload = GetClipboardBlock(m_nFormat);
        const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(mouse));
        CTwBlockReader reader(payload);
        D3DXVECTOR3 first;
        std::vector<CTwMapProp*> pasted;
        for (DWORD n = 0, nCount = reader.Get<DWORD>(); hit && n < nCount; ++n) {
            CTwMapProp prop = GetProp(reader);
            if (!reader)
                break;
            if (n == 0)
                first = prop.GetPosition();
            // Arranged as they were, in height too
            const D3DXVECTOR3 place = hit.vPoint + prop.GetPosition() - first;
            const float fGround = TerrainHeightAt(place.x, place.z, m_Doc.m_Map.m_Height);
            prop.fHeightOffset = place.y - fGround;
            prop.SetPosition(place.x, fGround, place.z);
            if (m_Doc.m_Props.IsNameUsed(prop.szName))
                prop.szName[0] = 0;   // triggers know props by their names
            if (m_Doc.m_Props.IsIDUsed(prop.nID))
                prop.nID = -1;
            if (CTwMapProp* pNew = m_Doc.m_Props.AddProp(prop))
                pasted.push_back(pNew);
        }
        m_Doc.m_Props.NameSettings(pasted);
        m_Doc.StampFootprints(pasted);
        if (!pasted.empty())
            m_Doc.CheckPoint(PART_PROP);
        m_View.Invalidate(false);
    }

protected:
    bool SelectAt(UINT nFlags, POINT point) override
    {
        TWPropManager& props = m_Doc.m_Props;
        const bool bControl = nFlags & MK_CONTROL, bShift = nFlags & MK_SHIFT, bSelected = HasSelection();
        if (bControl != bShift && bSelected) {
            bControl ? DragUp(point) : DragAlong(point, PickProp(point), props.GetSelection());
            return true;
        }
        CTwMapProp* pPicked = PickProp(point);
        const bool bToggle = bControl && bShift && bSelected;
        if (!bToggle)
            props.ClearSelection();
        const bool bRemove = pPicked && props.IsSelected(pPicked);
        if (pPicked)
            props.Select(pPicked, !bRemove);
        m_Doc.OnPropSelectionChanged();
        if (pPicked && !bRemove)
            DragAlong(point, pPicked, {pPicked});
        return pPicked;
    }

private:
    std::vector<BYTE> PutSelection() const
    {
        const std::vector<CTwMapProp*>& selection = m_Doc.m_Props.GetSelection();
        std::vector<BYTE> payload;
        PutValue(payload, DWORD(selection.size()));
        for (const CTwMapProp* pProp : selection)
            PutProp(payload, *pProp);
        return payload;
    }

    /// What is drawn there. On the ground, on water and before the sky the mouse may miss small props by some pixels.
    CTwMapProp* PickProp(POINT mouse) const
    {
        constexpr LONG nReach = 4, nSmall = 20;
        constexpr POINT ways[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}};
        TWPropManager& props = m_Doc.m_Props;
        const CTwCamera& camera = *m_Doc.m_Scene.GetCamera();
        const SIZE view = m_Doc.m_Scene.GetViewSize();
        const auto pick = [&](POINT point) { return props.PickByRay(GetRay(point), m_Doc.m_Grid.PickCell(GetRay(point))); };
        if (m_Doc.m_bLockProp)
            return props.PickOnScreen(camera, mouse, view, m_Doc.m_Grid.PickCell(GetRay(mouse)));
        CTwMapProp* const pDrawn = pick(mouse);
        if (pDrawn && !props.IsFlat(*pDrawn))
            return pDrawn;
        for (LONG n = 1; n <= nReach; ++n)
            for (const POINT& way : ways) {
                CTwMapProp* const pNear = pick({mouse.x + way.x * n, mouse.y + way.y * n});
                if (!pNear || props.IsFlat(*pNear))
                    continue;
                if (const SIZE size = props.GetSizeOnScreen(*pNear, camera, view); std::min(size.cx, size.cy) < nSmall)
                    return pNear;
            }
        return pDrawn;
    }

    /// Props as they are, to put back when the drag is broken off.
    static std::vector<std::pair<CTwMapProp*, CTwMapProp>> Keep(const std::vector<CTwMapProp*>& props)
    {
        std::vector<std::pair<CTwMapProp*, CTwMapProp>> kept;
        for (CTwMapProp* pProp : props)
            kept.emplace_back(pProp, *pProp);
        return kept;
    }

    /// The selection leaves the ground until the drag ends.
    void Lift()
    {
        if (!std::exchange(m_bLifted, true))
            m_Doc.EraseFootprints();
    }

    void DragSelection(const std::function<void(UINT nFlags, POINT point)>& onMove)
    {
        const auto kept = Keep(m_Doc.m_Props.GetSelection());
        m_bDragging = true;
        const bool bReleased = Drag(onMove);
        m_bDragging = false;
        if (!std::exchange(m_bLifted, false))
            return;
        if (bReleased) {
            m_Doc.StampFootprints();
            m_Doc.CheckPoint(PART_PROP);
        } else {
            for (const auto& [pProp, old] : kept)
                *pProp = old;
            m_Doc.RestoreFootprints();
        }
        m_Doc.OnPropSelectionChanged();
    }

    void DragUp(POINT last)
    {
        DragSelection([&](UINT nFlags, POINT mouse) {
            const LONG nUp = std::exchange(last, mouse).y - mouse.y;
            if (nUp == 0 || !(nFlags & MK_CONTROL))
                return;
            Lift();
            m_Doc.m_Props.RaiseSelection(float(nUp));
        });
    }

    /// Moves props as far as the mouse on the ground, the first one to the middle of a cell when they snap. Behind the top of what is
    /// held there may be a far hill, or the sky: its foot counts.
    void DragAlong(POINT start, const CTwMapProp* pHeld, const std::vector<CTwMapProp*>& moved)
    {
        POINT foot = start;
        if (pHeld)
            ProjectToView(*m_Doc.m_Scene.GetCamera(), {pHeld->x, pHeld->y - pHeld->fHeightOffset, pHeld->z}, m_Doc.m_Scene.GetViewSize(),
                          foot);
        const TwTerrainHit below = Pick(foot);
        if (!below && !pHeld)
            return;
        const D3DXVECTOR3 ground = below ? below.vPoint : pHeld->GetPosition();   // at the land's edge the mouse may miss it
        const auto toCells = [this](float f) {
            return m_Doc.m_Props.m_Placement.bSnap ? std::round(f / ATTRIBUTE_CELL_SIZE) * ATTRIBUTE_CELL_SIZE : f;
        };
        const CTwMapProp& first = *moved[0];
        const D3DXVECTOR3 held(toCells(first.x - ground.x), 0, toCells(first.z - ground.z));
        bool bMoved = false;
        DragSelection([&](UINT, POINT mouse) {
            const TwTerrainHit hit = Pick({mouse.x + foot.x - start.x, mouse.y + foot.y - start.y});
            if (!bMoved && std::abs(mouse.x - start.x) <= THRESHOLD && std::abs(mouse.y - start.y) <= THRESHOLD)
                return;
            bMoved = true;
            Lift();
            if (hit)
                m_Doc.m_Props.Move(moved, hit.vPoint.x + held.x - first.x, hit.vPoint.z + held.z - first.z);
        });
    }

    const UINT m_nFormat = RegisterClipboardFormatA("TW_PROP_DATA");
    bool m_bDragging = false;
    bool m_bLifted = false;
    std::pair<int, std::vector<CTwMapProp*>> m_Turned;   // by the wheel, with the count of edits after that
};

class CTwBillboardEditMode : public CTwPlaceMode
{
public:
    CTwBillboardEditMode(CTWMapToolDoc& doc, CTWMapEditView& view) : CTwPlaceMode(doc, view, true) {}

    bool OnKeyDown(UINT nKey, POINT) override
    {
        TWPropManager& props = m_Doc.m_Props;
        if (nKey == VK_HOME && HasSelection()) {
            if (Ask("Wish to initialize Y coordinate values of selected objects?"))
                ResetHeights();
        } else if (nKey == VK_HOME) {
            if (Ask("Wish to initialize Y coordinate values of all objects?")) {
                props.ResetBillboardsY();
                m_Doc.CheckPoint(PART_BILLBOARD);
                m_View.Invalidate(false);
            }
        } else if (nKey == VK_DELETE) {
            if (!props.HasPreview() && HasSelection() && ConfirmDeletion(CountThings(props.GetSelection().size(), "billboard"))) {
                props.DeleteSelection();
                m_Doc.CheckPoint(PART_BILLBOARD);
            }
            m_View.Invalidate(false);
        } else {
            return false;
        }
        return true;
    }
};

}

std::unique_ptr<CTwEditMode> MakePropMode(CTWMapToolDoc& doc, CTWMapEditView& view) { return std::make_unique<CTwPropEditMode>(doc, view); }
std::unique_ptr<CTwEditMode> MakeBillboardMode(CTWMapToolDoc& doc, CTWMapEditView& view)
{
    return std::make_unique<CTwBillboardEditMode>(doc, view);
}
