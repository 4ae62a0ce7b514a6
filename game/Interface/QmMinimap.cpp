#include "QmMinimap.h"

#include "QmGameObject.h"
#include "QmGameState.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmTroopObject.h"
#include "QmWorld.h"
#include "twfolder.h"
#include "twkernel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MAP_TEXELS = 256;
constexpr int FRAME_BORDER = 13;

/// A side of the part of the map that is shown; 0 to 1 is all of it.
struct Range
{
    float fMin = 0, fMax = 1;

    float GetExtent() const { return fMax - fMin; }

    void SetCentered(float fExtent)
    {
        const float fCenter = (fMin + fMax) / 2;
        fMin = fCenter - fExtent / 2;
        fMax = fCenter + fExtent / 2;
        Limit();
    }

    void Move(float fDistance)
    {
        fMin += fDistance;
        fMax += fDistance;
        Limit();
    }

private:
    void Limit()
    {
        const float fExtent = std::min(GetExtent(), 1.0f);
        fMin = std::clamp(fMin, 0.0f, 1 - fExtent);
        fMax = fMin + fExtent;
    }
};

Range g_MapU, g_MapV;   // of every minimap

/// One side of a picture on the map, and what is left of it inside the map's frame.
struct Side
{
    int nStart, nSize;        // pixels
    int nTexStart, nTexEnd;   // texels

    /// Cuts the side at the frame. fExtent: texels of the picture per pixel.
    void Cut(int nFrameStart, int nFrameSize, float fExtent)
    {
        const int nBefore = std::max(nFrameStart - nStart, 0);
        const int nBehind = std::max(nStart + nSize - nFrameStart - nFrameSize, 0);
        nStart += nBefore;
        nSize -= nBefore + nBehind;
        nTexStart += int(float(nBefore) * fExtent);
        nTexEnd -= int(float(nBehind) * fExtent);
    }
};

Side PlaceSide(float fPlace, const Range& range, int nFrameStart, int nFrameSize, int nSize, int nTexStart, int nTexEnd)
{
    const float fExtent = range.GetExtent();
    Side side = {nFrameStart + int(float(nFrameSize) * fPlace / fExtent) - int(float(nFrameSize) * range.fMin / fExtent) - nSize / 2,
                 int(float(nSize) / fExtent), nTexStart, nTexEnd};
    side.Cut(nFrameStart, nFrameSize, fExtent);
    return side;
}

}

QM_MAP_POINT GetMapPoint(float x, float z)
{
    float fWidth = 0, fDepth = 0;
    CQmWorld::GetInstance()->GetMapSize(&fWidth, &fDepth);
    return fWidth > 0 && fDepth > 0 ? QM_MAP_POINT{x / fWidth, 1 - z / fDepth} : QM_MAP_POINT{0, 0};
}

bool IsOnMap(const CQmTroopObject& troop) { return !troop.IsCrew() && (troop.m_nSide == 0 || (troop.m_bEnable && !troop.IsEliminated())); }

CQmMinimapBackground::~CQmMinimapBackground()
{
    if (m_Map.nTexID != -1 && CTwKernel::HasInstance())
        Kernel().ReleaseTexture(m_Map.nTexID);
}

void CQmMinimapBackground::Setup(int nLayout)
{
    CQmInterfaceSprite frame;
    CQmInterfaceManager::GetInstance()->GetInterfaceTable()->SetSprite(0, &frame, nLayout);
    const CTwFolder folder("interface");
    const int nTexID = Kernel().LoadTexture("TestMinimap.dds", 0);
    m_Map = {0,
             0,
             0,
             MAP_TEXELS,
             MAP_TEXELS,
             frame.x + FRAME_BORDER,
             frame.y + FRAME_BORDER,
             frame.nWidth - 2 * FRAME_BORDER,
             frame.nHeight - 2 * FRAME_BORDER,
             nTexID};
}

void CQmMinimapBackground::Render()
{
    CQmInterfaceSprite map = m_Map;
    map.nLeft = int(MAP_TEXELS * g_MapU.fMin + 1);
    map.nTop = int(MAP_TEXELS * g_MapV.fMin + 1);
    map.nRight = int(MAP_TEXELS * g_MapU.fMax - 1);
    map.nBottom = int(MAP_TEXELS * g_MapV.fMax - 1);
    map.Draw();
}

void CQmMinimapMarker::Blink()
{
    if (nStep == (bDown ? 0 : 3))
        bDown = !bDown;
    else
        nStep += bDown ? -1 : 1;
}

void CQmMinimapUnitLayer::Setup(int nLayout)
{
    const struct
    {
        int nRow;
        CQmInterfaceSprite* pSprite;
    } rows[] = {{1, &m_Friend},   {2, &m_Enemy},    {7, &m_Unit[0]},  {8, &m_Unit[1]}, {3, &m_Point[0]},
                {4, &m_Point[1]}, {5, &m_Point[2]}, {6, &m_Point[3]}, {0, &m_Frame}};
    for (const auto& [nRow, pSprite] : rows)
        CQmInterfaceManager::GetInstance()->GetInterfaceTable()->SetSprite(nRow, pSprite, nLayout);
}

void CQmMinimapUnitLayer::Render()
{
    RenderTroops();
    RenderOwnTroop();
    RenderMarkers();
    m_Frame.Draw();
}

void CQmMinimapUnitLayer::RenderTroops() const
{
    const CQmWorld& world = *CQmWorld::GetInstance();
    for (int i = 0; i < world.GetTroopCount(); ++i) {
        const CQmTroopObject* pTroop = ToTroop(world.GetTroop(i));
        if (!pTroop || !IsOnMap(*pTroop))
            continue;
        const QM_MAP_POINT point = GetMapPoint(pTroop->m_Pos.x, pTroop->m_Pos.z);
        DrawAt(pTroop->m_nSide == 0 ? m_Friend : m_Enemy, point.u, point.v);
    }
}

/// The hero and his troop blink, so that the player finds himself.
void CQmMinimapUnitLayer::RenderOwnTroop()
{
    constexpr int nBlinkUpdates = 30;
    if (IsInterfaceTick(nBlinkUpdates))
        m_bBlink = !m_bBlink;
    const CQmGameObject* pHero = ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(m_Minimap.m_nPlayer));
    const CQmTroopObject* pTroop = pHero ? ToTroop(pHero->GetTroopHandle()) : nullptr;
    if (!pTroop || !pTroop->m_bEnable || pTroop->IsEliminated())
        return;
    const auto draw = [&](const CQmGameObject& unit) {
        const D3DXVECTOR4& vUnit = unit.m_Cross.m_Position;
        const QM_MAP_POINT point = GetMapPoint((pTroop->m_Pos.x + vUnit.x) / 2, (pTroop->m_Pos.z + vUnit.z) / 2);
        DrawAt(m_Unit[m_bBlink], point.u, point.v);
    };
    for (int i = 0; i < pTroop->GetUnitCount(); ++i)
        if (const CQmGameObject* pUnit = ToUnit(pTroop->GetUnit(i)))
            draw(*pUnit);
    draw(*pHero);
}

void CQmMinimapUnitLayer::RenderMarkers()
{
    constexpr int nStepUpdates = 5;
    std::erase_if(m_Markers, [](const CQmMinimapMarker& marker) {
        const CQmTroopObject* pTroop = ToTroop(marker.hTroop);
        return marker.nLeft < 1 || (pTroop && pTroop->m_bAnnihilated);
    });
    for (CQmMinimapMarker& marker : m_Markers) {
        if (!IsStageStill() && --marker.nLeft % nStepUpdates == 0)
            marker.Blink();
        if (const CQmTroopObject* pTroop = ToTroop(marker.hTroop)) {
            const QM_MAP_POINT point = GetMapPoint(pTroop->m_Pos.x, pTroop->m_Pos.z);
            marker.u = point.u;
            marker.v = point.v;
        }
        DrawAt(m_Point[marker.nStep], marker.u, marker.v);
    }
}

void CQmMinimapUnitLayer::DrawAt(const CQmInterfaceSprite& sprite, float u, float v) const
{
    const CQmInterfaceSprite& map = m_Background.GetMap();
    const Side across = PlaceSide(u, g_MapU, map.x, map.nWidth, sprite.nWidth, sprite.nLeft, sprite.nRight);
    const Side down = PlaceSide(v, g_MapV, map.y, map.nHeight, sprite.nHeight, sprite.nTop, sprite.nBottom);
    const CQmInterfaceSprite part = {sprite.ID,     across.nTexStart, down.nTexStart, across.nTexEnd, down.nTexEnd,
                                     across.nStart, down.nStart,      across.nSize,   down.nSize,     sprite.nTexID};
    part.DrawPart(1);
}

void CQmMinimapUnitLayer::SetPoint(int nMode, const CSmartPtr& hTroop, float u, float v, int nUpdates)
{
    if (nMode == 1) {
        m_Markers.push_back({0, false, nUpdates, u, v, hTroop});
    } else if (!hTroop) {
        m_Markers.clear();
    } else {
        const auto found = std::find_if(m_Markers.begin(), m_Markers.end(), [&](const CQmMinimapMarker& m) { return m.hTroop == hTroop; });
        if (found != m_Markers.end())
            m_Markers.erase(found);
    }
}

void CQmMinimap::Setup()
{
    g_MapU = g_MapV = Range();
    auto pBackground = std::make_unique<CQmMinimapBackground>();
    auto pUnits = std::make_unique<CQmMinimapUnitLayer>(*this, *pBackground);
    m_pUnits = pUnits.get();
    m_Layers.push_back(std::move(pBackground));
    m_Layers.push_back(std::move(pUnits));
    for (const auto& pLayer : m_Layers)
        pLayer->Setup(GetLayout());
}

void CQmMinimap::OnInput(int, int nButton, int nValue)
{
    constexpr float fStep = 0.01f;
    if (nValue <= 0 || IsStageStill())   // then it chooses in a menu
        return;
    if (nButton == BUTTON_UP || nButton == BUTTON_DOWN)
        g_MapV.Move(nButton == BUTTON_UP ? -fStep : fStep);
    else if (nButton == BUTTON_LEFT || nButton == BUTTON_RIGHT)
        g_MapU.Move(nButton == BUTTON_LEFT ? -fStep : fStep);
}

void CQmMinimap::Zoom()
{
    constexpr float fSpeed = 0.05f, fNear = 0.1f;
    m_fZoom += (m_fTargetZoom - m_fZoom) * fSpeed;
    if (std::abs(m_fTargetZoom - m_fZoom) < fNear)
        m_fZoom = m_fTargetZoom;
    g_MapU.SetCentered(1 / m_fZoom);
    g_MapV.SetCentered(1 / m_fZoom);
}

void CQmMinimap::Render()
{
    if (!m_bShow)
        return;
    Zoom();
    SelectLayer();
    for (const auto& pLayer : m_Layers)
        pLayer->Render();
}
