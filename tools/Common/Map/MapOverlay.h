#pragma once
#include "d3d9types.h"
#include "wintypes.h"
#include <vector>

class C3DDevice;

/// A vertex of what editors draw over the map.
struct TwOverlayVertex
{
    float x, y, z;
    DWORD nColor;   // 0xAARRGGBB
};

enum OVERLAY_LOOK
{
    OVERLAY_DEPTH = 1,   // hidden by what stands before it
    OVERLAY_BLEND = 2,
    OVERLAY_WIREFRAME = 4,
    OVERLAY_FADED = 8,       // a third of its colour, whatever the vertices say
    OVERLAY_ON_WATER = 16,   // lies on level water: bridges stay above it also from afar
};

/// While it lives, the device draws overlay vertices in their own colours; then its old states return.
class CTwOverlayPass
{
public:
    CTwOverlayPass(C3DDevice* pDevice, int nLook);
    ~CTwOverlayPass();
    CTwOverlayPass(const CTwOverlayPass&) = delete;
    CTwOverlayPass& operator=(const CTwOverlayPass&) = delete;

    void Draw(D3DPRIMITIVETYPE type, const TwOverlayVertex* pVertices, size_t nVertices) const;
    void Draw(D3DPRIMITIVETYPE type, const std::vector<TwOverlayVertex>& vertices) const { Draw(type, vertices.data(), vertices.size()); }
    void DrawTriangles(const std::vector<TwOverlayVertex>& vertices, const std::vector<DWORD>& indices) const;

private:
    C3DDevice* m_pDevice;
};
