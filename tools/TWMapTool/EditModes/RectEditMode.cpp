#include "EditClipboard.h"
#include "EditMode.h"
#include "TWMapEditView.h"
#include "TWMapTool.h"
#include <cstdlib>

namespace {

constexpr int THRESHOLD = 8;   // pixels before a press becomes a drag

template <size_t N>
void Terminate(char (&szText)[N])
{
    szText[N - 1] = 0;
}

/// What the mode needs to know of areas; TroopKind says the same of troops.
struct AreaKind
{
    using Record = TWMapArea;
    static constexpr MAP_PART PART = PART_AREA;
    static constexpr const char* FORMAT = "TW_AREA_DATA";
    static auto& List(CTWMapToolDoc& doc) { return doc.m_Areas; }
    static void Select(CTWMapToolDoc& doc, CTwMapArea* pArea) { doc.SelectArea(pArea); }
    static void SetRect(CTWMapToolDoc& doc, float x0, float z0, float x1, float z1) { doc.SetSelectedAreaRect(x0, z0, x1, z1); }
    static bool Create(CTWMapToolDoc& doc, float x0, float z0, float x1, float z1) { return doc.CreateArea(x0, z0, x1, z1); }
    static void Duplicate(CTWMapToolDoc& doc, const Record& record, float x, float z) { doc.DuplicateArea(record, x, z); }
    static bool Delete(CTWMapToolDoc& doc) { return doc.DeleteSelectedArea(); }
    static void TerminateTexts(Record& record) { Terminate(record.szName); }
};

struct TroopKind
{
    using Record = TWMapTroop;
    static constexpr MAP_PART PART = PART_TROOP;
    static constexpr const char* FORMAT = "TW_TROOP_DATA";
    static auto& List(CTWMapToolDoc& doc) { return doc.m_Troops; }
    static void Select(CTWMapToolDoc& doc, CTwMapTroop* pTroop) { doc.SelectTroop(pTroop); }
    static void SetRect(CTWMapToolDoc& doc, float x0, float z0, float x1, float z1) { doc.SetSelectedTroopRect(x0, z0, x1, z1); }
    static bool Create(CTWMapToolDoc& doc, float x0, float z0, float x1, float z1) { return doc.CreateTroop(x0, z0, x1, z1); }
    static void Duplicate(CTWMapToolDoc& doc, const Record& record, float x, float z) { doc.DuplicateTroop(record, x, z); }
    static bool Delete(CTWMapToolDoc& doc) { return doc.DeleteSelectedTroop(); }
    static void TerminateTexts(Record& record)
    {
        Terminate(record.szName);
        Terminate(record.szLeaderAI);
        for (auto& szAI : record.szUnitAI)
            Terminate(szAI);
    }
};

// The clipboard holds them as they are.
static_assert(sizeof(TWMapArea) == 56 && std::is_trivially_copyable_v<TWMapArea>);
static_assert(sizeof(TWMapTroop) == 364 && std::is_trivially_copyable_v<TWMapTroop>);

/// Draws, moves and resizes the rectangles of one kind.
template <class Kind>
class CTwRectEditMode : public CTwEditMode
{
public:
    using CTwEditMode::CTwEditMode;

    bool OnLButtonDown(UINT nFlags, POINT point) override
    {
        if (nFlags & MK_RBUTTON)
            return true;
        const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(point));
        auto* pPicked = hit ? Kind::List(m_Doc).Pick(hit.vPoint.x, hit.vPoint.z) : nullptr;
        if (!pPicked)
            return false;
        if (pPicked != Kind::List(m_Doc).GetSelected())
            Kind::Select(m_Doc, pPicked);
        DragHandle(point, hit.vPoint);
        return true;
    }

    void OnLButtonTrack(POINT point) override
    {
        const TwTerrainHit start = m_Doc.m_Grid.PickCell(GetRay(point));
        Kind::Select(m_Doc, nullptr);
        if (!start)
            return;
        D3DXVECTOR3 end = start.vPoint;
        const bool bReleased = Drag([&](UINT, POINT mouse) {
            if (const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(mouse)))
                end = hit.vPoint;
            m_Doc.m_SelectionBox.SetWorld(start.vPoint.x, start.vPoint.z, end.x, end.z, m_Doc.m_Map.m_Height);
        });
        m_Doc.m_SelectionBox.Clear();
        if (bReleased)
            Kind::Create(m_Doc, start.vPoint.x, start.vPoint.z, end.x, end.z);
    }

    bool OnKeyDown(UINT nKey, POINT) override
    {
        if (nKey != VK_DELETE)
            return false;
        Kind::Delete(m_Doc);
        return true;
    }

    bool CanCopy() const override { return true; }
    bool CanPaste() const override { return HasClipboardBlock(m_nFormat); }

    void Copy() override
    {
        if (const auto* pSelected = Kind::List(m_Doc).GetSelected())
            Put(*pSelected);
    }
    void Cut() override
    {
        const auto* pSelected = Kind::List(m_Doc).GetSelected();
        if (!pSelected)
            return;
        const typename Kind::Record record = *pSelected;
        if (Kind::Delete(m_Doc))
            Put(record);
    }
    void Paste(POINT mouse) override
    {
        const std::vector<BYTE> payload = GetClipboardBlock(m_nFormat);
        const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(mouse));
        CTwBlockReader reader(payload);
        for (int nCount = reader.Get<int>(); hit && nCount > 0; --nCount) {
            auto record = reader.Get<typename Kind::Record>();
            if (!reader)
                return;
            Kind::TerminateTexts(record);
            Kind::Duplicate(m_Doc, record, hit.vPoint.x, hit.vPoint.z);
        }
    }

private:
    void Put(const typename Kind::Record& record) const
    {
        std::vector<BYTE> payload;
        PutValue(payload, 1);   // record
        PutValue(payload, record);
        SetClipboardBlock(m_nFormat, payload);
    }

    void DragHandle(POINT start, D3DXVECTOR3 last)
    {
        auto& selected = *Kind::List(m_Doc).GetSelected();
        const RECT_HANDLE handle = selected.HitHandle(last.x, last.z);
        ::SetCursor(GetHandleCursor(handle));
        TwGroundRect rect = {selected.x0, selected.z0, selected.x1, selected.z1};
        bool bMoved = false;
        const bool bReleased = Drag([&](UINT, POINT mouse) {
            bMoved = bMoved || std::abs(mouse.x - start.x) > THRESHOLD || std::abs(mouse.y - start.y) > THRESHOLD;
            const TwTerrainHit hit = m_Doc.m_Grid.PickCell(GetRay(mouse));
            if (!bMoved || !hit)
                return;
            MoveRectHandle(rect, handle, hit.vPoint.x - last.x, hit.vPoint.z - last.z);
            last = hit.vPoint;
            m_Doc.m_SelectionBox.SetWorld(rect.x0, rect.z0, rect.x1, rect.z1, m_Doc.m_Map.m_Height);
        });
        ::SetCursor(IDC_ARROW);
        if (bReleased && bMoved)
            Kind::SetRect(m_Doc, rect.x0, rect.z0, rect.x1, rect.z1);
        else
            Kind::Select(m_Doc, &selected);   // the outline goes back
    }

    const UINT m_nFormat = RegisterClipboardFormatA(Kind::FORMAT);
};

}

std::unique_ptr<CTwEditMode> MakeAreaMode(CTWMapToolDoc& doc, CTWMapEditView& view)
{
    return std::make_unique<CTwRectEditMode<AreaKind>>(doc, view);
}
std::unique_ptr<CTwEditMode> MakeTroopMode(CTWMapToolDoc& doc, CTWMapEditView& view)
{
    return std::make_unique<CTwRectEditMode<TroopKind>>(doc, view);
}
