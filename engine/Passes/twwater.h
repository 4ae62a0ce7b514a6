#pragma once

#include <vector>
#include "d3d9.h"
#include "twbox.h"
#include "twcomptr.h"

class C3DDevice;
class CTwObject;

/// The regions under water, and the mirrored scene that water surfaces show.
class CTwWater
{
public:
    CTwWater() = default;
    virtual ~CTwWater() = default;
    CTwWater(const CTwWater&) = delete;
    CTwWater& operator=(const CTwWater&) = delete;

    void AddWaterBox(const AABB& box);
    bool IsInWater(float x, float y, float z) const;
    float GetHeight() const { return m_fHeight; }
    void Clear();
    /// Whether the active camera sees water; if so, the mirror takes that water's height.
    bool IsWaterVisible();
    void CreateReflectionTarget();
    /// False: no water in view, nothing was drawn.
    bool Render(C3DDevice* pDevice, const std::vector<int>& objects);
    /// Whether a reflection was drawn since the last call.
    bool ResetChanged();
    IDirect3DTexture9* GetReflectionTexture() const { return m_pTexture.get(); }

private:
    void DrawScene(C3DDevice* pDevice, const std::vector<int>& objects);
    void CollectMirrored(const std::vector<int>& objects);

    TwComPtr<IDirect3DSurface9> m_pSurface;
    TwComPtr<IDirect3DTexture9> m_pTexture;
    D3DVIEWPORT9 m_Viewport = {0, 0, 512, 512, 0, 1};
    bool m_bCreated = false;
    float m_fHeight = 0;
    std::vector<TwOBB> m_Boxes;
    bool m_bRendered = false;
    std::vector<CTwObject*> m_Mirrored;   // in this reflection
};
