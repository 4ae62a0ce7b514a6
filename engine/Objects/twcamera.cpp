#include "twcamera.h"
#include <algorithm>
#include <cmath>
#include <limits>
#include "3ddevice.h"
#include "intbox3frustum.h"
#include "twdiagnostics.h"
#include "twkernel.h"

namespace {

constexpr float DEFAULT_FOV = 0.7853982f;
constexpr float DEFAULT_NEAR = 10;
constexpr float DEFAULT_FAR = 5000;
constexpr float DEFAULT_RANGE_START = 10000;
constexpr float DEFAULT_RANGE_END = 20000;

D3DXMATRIX Inverse(const D3DXMATRIX& matrix)
{
    D3DXMATRIX out = matrix;
    D3DXMatrixInverse(&out, nullptr, &matrix);
    return out;
}

}

CTwCamera::CTwCamera(int nTargetTexture, float fLeft, float fTop, float fWidth, float fHeight)
    : m_nTargetTexture(nTargetTexture), m_fLeft(fLeft), m_fTop(fTop), m_fWidth(fWidth), m_fHeight(fHeight), m_fFov(DEFAULT_FOV)
{
    m_nObjectType = TW_CAMERA_OBJECT;
    UpdateViewport();
    D3DXMatrixIdentity(&m_View);
    SetPerspective(DEFAULT_NEAR, DEFAULT_FAR, DEFAULT_FOV);
    SetViewRange(DEFAULT_RANGE_START, DEFAULT_RANGE_END);
    UpdateViewProjection();
}

void CTwCamera::Release() { Kernel().RemoveCamera(GetKernelPoolIndex()); }

void CTwCamera::Render(C3DDevice* pDevice)
{
    m_View = Inverse(*GetObjectMatrix());
    pDevice->SetTransform(D3DTS_VIEW, &m_View);
    if (m_bOrtho)
        SetOrtho(m_fOrthoWidth, m_fOrthoHeight, m_fNear, m_fFar);
    else
        BuildPerspective(m_fNear, m_fFar, m_fFov);
    pDevice->SetTransform(D3DTS_PROJECTION, &m_Projection);
    SetViewRange(m_fViewRangeStart, m_fViewRangeEnd);
    UpdateViewProjection();
}

intptr_t CTwCamera::ProcessMessage(int nMessage, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMessage) {
    case OBJMSG_REBUILD_VERTEX_DECLARATIONS:
        UpdateViewport();
        return 1;
    case OBJMSG_APPLY_CAMERA:
        Render(Kernel().GetDevice());
        return 1;
    default:
        return CTwObject::ProcessMessage(nMessage, p1, p2, p3);
    }
}

void CTwCamera::BuildPerspective(float fNear, float fFar, float fFov)
{
    m_bOrtho = false;
    m_fAspect = m_Viewport.Height ? float(m_Viewport.Width) / m_Viewport.Height : 1.0f;
    m_fNear = fNear;
    m_fFar = fFar;
    m_fClipDistance[2] = fFar;
    m_fFov = fFov;
    D3DXMatrixPerspectiveFovLH(&m_Projection, fFov, m_fAspect, fNear, fFar);
}

void CTwCamera::SetNearFar(float fNear, float fFar) { BuildPerspective(fNear, fFar, m_fFov); }
void CTwCamera::SetPerspective(float fNear, float fFar, float fFov) { BuildPerspective(fNear, fFar, fFov); }
void CTwCamera::SetProjection(float fNear, float fFar) { SetPerspectiveRender(fNear, fFar, m_fFov); }

void CTwCamera::SetPerspectiveRender(float fNear, float fFar, float fFov)
{
    BuildPerspective(fNear, fFar, fFov);
    Kernel().GetDevice()->SetTransform(D3DTS_PROJECTION, &m_Projection);
}

void CTwCamera::SetOrtho(float fWidth, float fHeight, float fNear, float fFar)
{
    m_bOrtho = true;
    m_fOrthoWidth = fWidth;
    m_fOrthoHeight = fHeight;
    m_fNear = fNear;
    m_fFar = fFar;
    m_fClipDistance[2] = fFar;
    D3DXMatrixOrthoLH(&m_Projection, fWidth, fHeight, fNear, fFar);
    Kernel().GetDevice()->SetTransform(D3DTS_PROJECTION, &m_Projection);
}

void CTwCamera::SetViewRange(float fStart, float fEnd)
{
    m_fViewRangeStart = fStart;
    m_fViewRangeEnd = fEnd;
    m_vFogFactor.x = fEnd;
    m_vFogFactor.y = fStart == fEnd ? 1.0f : 1 / (fEnd - fStart);
    m_fClipDistance[0] = fEnd * 0.5f;
    m_fClipDistance[1] = fEnd;
}

void CTwCamera::SetClipDistance(int nType, float fDistance)
{
    if (TwAssert(nType >= 0 && nType < 3, "Invalid Clipping Type"))
        m_fClipDistance[nType] = fDistance;
}

float CTwCamera::GetClipDistance(int nType) const
{
    return TwAssert(nType >= 0 && nType < 3, "Invalid Clipping Type") ? m_fClipDistance[nType] : 0;
}

void CTwCamera::UpdateViewport()
{
    TwTextureInfo target;
    if (m_nTargetTexture < 0)
        target = {Kernel().GetDevice()->GetBackBufferWidth(), Kernel().GetDevice()->GetBackBufferHeight()};
    else
        target = Kernel().GetTextureInfo(m_nTargetTexture);
    m_Viewport.X = DWORD(target.nWidth * m_fLeft);
    m_Viewport.Y = DWORD(target.nHeight * m_fTop);
    m_Viewport.Width = DWORD(target.nWidth * m_fWidth);
    m_Viewport.Height = DWORD(target.nHeight * m_fHeight);
    m_Viewport.MinZ = 0;
    m_Viewport.MaxZ = 1;
}

void CTwCamera::UpdateFrustum()
{
    const D3DXMATRIX& m = *GetObjectMatrix();
    // A parallel view lies within the pyramid whose near side is its picture.
    const float fHalfHeight = m_bOrtho ? m_fOrthoHeight / 2 : std::tan(m_fFov / 2) * m_fNear;
    const float fHalfWidth = m_bOrtho ? m_fOrthoWidth / 2 : fHalfHeight * m_fAspect;
    for (int i = 0; i < 3; ++i) {
        TwFrustum& frustum = m_Frustum[i];
        frustum.vRight = D3DXVECTOR3(m._11, m._12, m._13);
        frustum.vUp = D3DXVECTOR3(m._21, m._22, m._23);
        frustum.vFront = D3DXVECTOR3(m._31, m._32, m._33);
        frustum.vPosition = D3DXVECTOR3(m._41, m._42, m._43);
        frustum.fNear = m_fNear;
        frustum.fFar = m_fClipDistance[i];
        frustum.fHalfHeight = fHalfHeight;
        frustum.fHalfWidth = fHalfWidth;
        frustum.fRatio = frustum.fFar / frustum.fNear;
        frustum.ComputeCorners();
        frustum.ComputePlanes();
    }
}

void CTwCamera::UpdateViewProjection() { m_ViewProjection = m_View * m_Projection; }

void CTwCamera::Project(const D3DXVECTOR3& world, D3DXVECTOR3& out) const
{
    D3DXVec3Project(&out, &world, &m_Viewport, &m_ViewProjection, nullptr, nullptr);
}

void CTwCamera::ProjectNoViewport(const D3DXVECTOR3& world, D3DXVECTOR3& out) const
{
    D3DXVec3Project(&out, &world, nullptr, &m_ViewProjection, nullptr, nullptr);
}

bool CTwCamera::IsObjectVisible(CTwObject* pObject) const
{
    TwOBB box;
    if (!pObject->GetBox(&box))
        return true;
    box.ComputeCorners();
    if (!TestBoxFrustum(box, m_Frustum[0]))
        return false;
    const D3DXVECTOR3 toBox = box.vCenter - m_Frustum[0].vPosition;
    pObject->SetCameraDistance(D3DXVec3Length(&toBox));
    return true;
}

void CTwCamera::SetupReflection(const D3DXPLANE& plane)
{
    C3DDevice* pDevice = Kernel().GetDevice();
    const D3DXMATRIX oldView = Inverse(*GetObjectMatrix());
    D3DXMATRIX reflection;
    D3DXMatrixReflect(&reflection, &plane);
    const D3DXMATRIX mirrored = *GetObjectMatrix() * reflection;
    SetObjectMatrix(&mirrored);
    m_View = Inverse(mirrored);
    pDevice->SetTransform(D3DTS_VIEW, &m_View);
    SetPerspectiveRender(m_fNear, m_fFar, m_fFov);
    SetViewRange(m_fViewRangeStart, m_fViewRangeEnd);

    // Points on the mirror stay where they are, so the old view gives the same plane in clip space.
    const D3DXMATRIX oldViewProjection = oldView * m_Projection;
    D3DXVECTOR3 points[3] = {{0, 0, 0}, {10000, 0, 0}, {0, 0, 10000}};
    for (D3DXVECTOR3& point : points) {
        point.y = -(plane.a * point.x + plane.c * point.z + plane.d) / plane.b;
        D3DXVec3TransformCoord(&point, &point, &oldViewProjection);
    }
    D3DXPLANE clipPlane;
    D3DXPlaneFromPoints(&clipPlane, &points[0], &points[1], &points[2]);
    const float fSign = clipPlane.c < 0 ? -1.0f : 1.0f;
    const float coefficients[4] = {clipPlane.a * fSign, clipPlane.b * fSign, clipPlane.c * fSign, clipPlane.d * fSign};
    pDevice->GetD3DDevice()->SetClipPlane(0, coefficients);

    UpdateViewProjection();
    UpdateFrustum();
}

void CTwCamera::ApplyRenderDistances() const
{
    for (const auto& [nObject, fDistance] : m_Distances) {
        CTwObject* pObject = Kernel().GetObject(nObject);
        if (pObject && pObject->GetCameraDistance() != fDistance)
            pObject->SetCameraDistance(fDistance);
    }
}

void CTwCamera::SortAlphaObjects()
{
    const auto getDistance = [](int nObject) {
        const CTwObject& object = *Kernel().GetObject(nObject);
        return object.LiesUnderAll() ? std::numeric_limits<float>::max() : object.GetCameraDistance();
    };
    std::stable_sort(m_AlphaList.begin(), m_AlphaList.end(), [=](int a, int b) { return getDistance(a) < getDistance(b); });
}

void CTwCamera::ClearRenderLists()
{
    m_RenderList.clear();
    m_Distances.clear();
    m_AlphaList.clear();
    m_ShadowList.clear();
}

CTwLinkedCamera::~CTwLinkedCamera()
{
    if (m_nTargetTexture != -1)
        Kernel().ReleaseTexture(m_nTargetTexture);
}

void CTwLinkedCamera::RemoveLinkedObject(int nObject)
{
    const auto found = std::find(m_LinkedObjects.begin(), m_LinkedObjects.end(), nObject);
    if (found != m_LinkedObjects.end())
        m_LinkedObjects.erase(found);
}
