#pragma once

#include "QmInterfaceDataDefine.h"
#include "SmartPtr.h"

#include <memory>

class CQmTroopObject;

/// A place of the stage as its share of the map's picture, from the upper left corner.
struct QM_MAP_POINT
{
    float u, v;
};
QM_MAP_POINT GetMapPoint(float x, float z);

bool IsOnMap(const CQmTroopObject& troop);   // of the enemies those who fight: neither the fallen nor a reserve

/// One of the pictures that make up the minimap.
class CQmMinimapLayer
{
public:
    virtual ~CQmMinimapLayer() = default;
    virtual void Setup(int nLayout) = 0;
    virtual void Render() = 0;
};

/// The picture of the stage's ground, under all the others.
class CQmMinimapBackground : public CQmMinimapLayer
{
public:
    ~CQmMinimapBackground() override;
    void Setup(int nLayout) override;
    void Render() override;

    const CQmInterfaceSprite& GetMap() const { return m_Map; }

private:
    CQmInterfaceSprite m_Map;
};

/// Shows a place or a troop by a pulsing sign for some time.
struct CQmMinimapMarker
{
    void Blink();

    int nStep = 0;   // 0 to 3 and back
    bool bDown = false;
    int nLeft = 0;           // updates
    float u = 0, v = 0;      // share of the map
    CSmartPtr hTroop = {};   // the marker follows it
};

/// Troops, the player's hero with his own troop, and markers.
class CQmMinimapUnitLayer : public CQmMinimapLayer
{
public:
    CQmMinimapUnitLayer(const CQmInterfaceObject& minimap, const CQmMinimapBackground& background)
        : m_Minimap(minimap), m_Background(background)
    {}

    void Setup(int nLayout) override;
    void Render() override;
    /// nMode 1 adds a marker; 0 removes the troop's first one, or without a troop all.
    void SetPoint(int nMode, const CSmartPtr& hTroop, float u, float v, int nUpdates);

private:
    void RenderTroops() const;
    void RenderOwnTroop();
    void RenderMarkers();
    void DrawAt(const CQmInterfaceSprite& sprite, float u, float v) const;

    const CQmInterfaceObject& m_Minimap;
    const CQmMinimapBackground& m_Background;
    CQmInterfaceSprite m_Frame, m_Friend, m_Enemy, m_Unit[2], m_Point[4];
    bool m_bBlink = false;
    std::vector<CQmMinimapMarker> m_Markers;
};

/// A part of the stage seen from above. Both players see the same part.
class CQmMinimap : public CQmInterfaceObject
{
public:
    void Setup() override;
    void Render() override;
    void OnInput(int nPlayer, int nButton, int nValue) override;

    CQmMinimapUnitLayer* GetUnitLayer() { return m_pUnits; }

    bool m_bShow = true;
    float m_fTargetZoom = 1;

private:
    void Zoom();

    std::vector<std::unique_ptr<CQmMinimapLayer>> m_Layers;
    CQmMinimapUnitLayer* m_pUnits = nullptr;   // one of them
    float m_fZoom = 1;
};
