#pragma once
#include <utility>
#include <vector>
#include "d3d9types.h"
#include "d3dx9math.h"
#include "twcross.h"
#include "twobject.h"

/// The scene object through which the kernel draws: projection, viewport, culling frusta, fog, and the objects seen this frame.
class CTwCamera : public CTwObject
{
public:
    static bool IsKind(int nType) { return nType == TW_CAMERA_OBJECT; }
    /// nTargetTexture -1 is the back buffer; the viewport is given in fractions of the target.
    CTwCamera(int nTargetTexture, float fLeft, float fTop, float fWidth, float fHeight);

    void Release() override;
    /// Puts view, projection and fog on the device.
    void Render(C3DDevice* pDevice) override;
    intptr_t ProcessMessage(int nMessage, intptr_t p1, intptr_t p2, intptr_t p3) override;

    /// Perspective with the current field of view.
    void SetNearFar(float fNear, float fFar);
    void SetPerspective(float fNear, float fFar, float fFov);
    void SetOrtho(float fWidth, float fHeight, float fNear, float fFar);
    bool IsOrtho() const { return m_bOrtho; }
    // The same, and sets it on the device at once.
    void SetProjection(float fNear, float fFar);
    void SetPerspectiveRender(float fNear, float fFar, float fFov);

    // Vertical field of view in radians.
    void SetFOVLogic(float fFov) { m_fFov = fFov; }
    float GetFOVLogic() const { return m_fFov; }
    void SetFOVRender(float fFov) { m_fFov = fFov; }
    float GetFOVRender() const { return m_fFov; }

    /// Fog grows from start to end; equal ends mean no fog.
    void SetViewRange(float fStart, float fEnd);
    void SetFogColor(const D3DXVECTOR4& color) { m_vFogColor = color; }
    /// Far distance of the near (0), middle (1) and far (2) culling frustum.
    void SetClipDistance(int nType, float fDistance);
    float GetClipDistance(int nType) const;

    float GetNearZ() const { return m_fNear; }
    float GetFarZ() const { return m_fFar; }
    float GetViewRangeStart() const { return m_fViewRangeStart; }
    float GetViewRangeEnd() const { return m_fViewRangeEnd; }
    const D3DXMATRIX* GetViewMatrix() const { return &m_View; }
    const D3DXMATRIX* GetProjectionMatrix() const { return &m_Projection; }
    const D3DXMATRIX* GetViewProjectionMatrix() const { return &m_ViewProjection; }
    const D3DXVECTOR4* GetFogFactor() const { return &m_vFogFactor; }
    const D3DXVECTOR4* GetFogColor() const { return &m_vFogColor; }

    /// In pixels of the target. A viewport that was set lasts until the device changes.
    const D3DVIEWPORT9& GetViewport() const { return m_Viewport; }
    void SetViewport(const D3DVIEWPORT9& viewport) { m_Viewport = viewport; }
    void UpdateViewport();

    void UpdateFrustum();
    void UpdateFrustumRender() { UpdateFrustum(); }
    void UpdateViewProjection();
    const TwFrustum& GetFrustumNear() const { return m_Frustum[0]; }
    const TwFrustum& GetFrustumMiddle() const { return m_Frustum[1]; }
    const TwFrustum& GetFrustumFar() const { return m_Frustum[2]; }
    const TwFrustum& GetFrustumFarRender() const { return m_Frustum[2]; }

    /// World position to window pixels.
    void Project(const D3DXVECTOR3& world, D3DXVECTOR3& out) const;
    /// World position to -1..1 in x and y.
    void ProjectNoViewport(const D3DXVECTOR3& world, D3DXVECTOR3& out) const;
    bool IsObjectVisible(CTwObject* pObject) const;

    /// Turns this camera into its mirror image and sets user clip plane 0 to the mirror. The plane must not be vertical.
    void SetupReflection(const D3DXPLANE& plane);
    int GetRenderTargetTexture() const { return m_nTargetTexture; }

    void AddRenderObject(int nObject, float fDistance = 0)
    {
        m_RenderList.push_back(nObject);
        m_Distances.emplace_back(nObject, fDistance);
    }
    void AddAlphaObject(int nObject) { m_AlphaList.push_back(nObject); }
    void SortAlphaObjects();   // from the nearest to the farthest
    void AddShadowObject(int nObject) { m_ShadowList.push_back(nObject); }
    /// One beside the picture, which isn't on the render list.
    void AddUnseenShadowObject(int nObject, float fDistance)
    {
        m_ShadowList.push_back(nObject);
        m_Distances.emplace_back(nObject, fDistance);
    }
    void ClearRenderLists();
    /// Tells the objects of these lists how far they are from this camera.
    void ApplyRenderDistances() const;
    const std::vector<int>& GetRenderList() const { return m_RenderList; }
    /// What the alpha pass draws of the render list; known after the opaque pass.
    const std::vector<int>& GetAlphaList() const { return m_AlphaList; }
    const std::vector<int>& GetShadowList() const { return m_ShadowList; }

protected:
    int m_nTargetTexture;

private:
    void BuildPerspective(float fNear, float fFar, float fFov);

    bool m_bOrtho = false;
    float m_fLeft, m_fTop, m_fWidth, m_fHeight;   // fractions of the target
    D3DVIEWPORT9 m_Viewport{};
    float m_fAspect = 1;
    float m_fNear = 10;
    float m_fFar = 5000;
    float m_fFov;
    float m_fOrthoWidth = 0;
    float m_fOrthoHeight = 0;
    D3DXMATRIX m_View;
    D3DXMATRIX m_Projection;
    D3DXMATRIX m_ViewProjection;
    float m_fClipDistance[3]{};
    float m_fViewRangeStart = 0;
    float m_fViewRangeEnd = 0;
    D3DXVECTOR4 m_vFogFactor{0, 1, 0, 0};   // end, 1 / (end - start)
    D3DXVECTOR4 m_vFogColor{1, 1, 1, 1};
    std::vector<int> m_RenderList;
    std::vector<int> m_AlphaList;
    std::vector<int> m_ShadowList;
    std::vector<std::pair<int, float>> m_Distances;   // of the objects on both lists
    TwFrustum m_Frustum[3];                           // near, middle, far
};

/// Draws only the objects that it was given, into a texture of its own.
class CTwLinkedCamera : public CTwCamera
{
public:
    using CTwCamera::CTwCamera;
    ~CTwLinkedCamera() override;

    void AddLinkedObject(int nObject) { m_LinkedObjects.push_back(nObject); }
    void RemoveLinkedObject(int nObject);
    const std::vector<int>& GetLinkedObjects() const { return m_LinkedObjects; }

private:
    std::vector<int> m_LinkedObjects;
};
