#pragma once

#include <array>
#include <vector>

#include "d3dx9math.h"

/// The point lights of the scene, and those that reach the object being drawn.
class CTwPointLights
{
public:
    static constexpr int MAX_LIGHTS = 200;
    static constexpr int MAX_SELECTED = 5;

    void Add(int nObject);
    void Remove(int nObject);
    void Clear() { m_Objects.clear(); }

    /// Records where the lights are in this frame, for the functions below.
    void Update();
    /// Selects up to MAX_SELECTED lights that reach the sphere, and returns their number.
    int Select(const D3DXVECTOR3& center, float fRadius);
    int GetSelectedCount() const;
    /// The n-th of the lights that Select has chosen; -1 after the last.
    int GetSelected(int n) const { return m_nSelected[n]; }
    const D3DXVECTOR4& GetPosition(int n) const { return m_Positions[n]; }   // x, y, z, range
    const D3DXVECTOR4& GetColor(int n) const { return m_Colors[n]; }

    /// Brightens the ground below each light.
    void DrawSpots() const;

private:
    std::vector<int> m_Objects;
    std::vector<D3DXVECTOR4> m_Positions;
    std::vector<D3DXVECTOR4> m_Colors;
    std::array<int, MAX_SELECTED + 1> m_nSelected = {-1, -1, -1, -1, -1, -1};
};
