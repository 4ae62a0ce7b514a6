#pragma once
#include "TWMapRecords.h"

/// A prop or billboard of the map. Billboards have no engine object: the engine draws them all at once.
struct CTwMapProp : TWMapProp
{
    CTwMapProp() = default;
    explicit CTwMapProp(const TWMapProp& record) : TWMapProp(record) {}
    bool operator==(const CTwMapProp&) const = default;

    D3DXVECTOR3 GetPosition() const { return {x, y, z}; }
    void SetPosition(float fX, float fGround, float fZ)
    {
        x = fX, y = fGround + fHeightOffset, z = fZ;
        nHalfX = short(x / ATTRIBUTE_CELL_SIZE);
        nHalfZ = short(z / ATTRIBUTE_CELL_SIZE);
    }

    int GetYaw() const { return int(dwTransform >> 24); }   // 256 steps per turn
    void SetYaw(int nYaw) { dwTransform = (dwTransform & 0xFFFFFF) | DWORD(nYaw & 0xFF) << 24; }
    int GetScale() const { return int(dwTransform & 0xFFFFFF); }   // x, y, z as bytes, 50 = full size
    void SetScale(int nPacked) { dwTransform = (dwTransform & 0xFF000000) | DWORD(nPacked & 0xFFFFFF); }

    float fHeightOffset = 0;    // above the terrain
    bool bKeepHeight = false;   // stays where it is when the terrain changes
};
