#include "PropPreview.h"
#include "3ddevice.h"
#include "twbox.h"
#include "twcamera.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twlightobject.h"
#include "twobject.h"
#include "twobjectmessages.h"
#include <bit>
#include <cmath>

namespace {

constexpr float CELL = PropAttrGrid::CELL_SIZE;

struct Vertex
{
    float x, y, z;
    D3DCOLOR nColor;
};

D3DCOLOR GetCellColor(int nType, BYTE nCell)
{
    constexpr D3DCOLOR nWhite = 0x80ffffff, nYellow = 0x80ffff00, nGreen = 0x8000ff00, nRed = 0x80ff0000;
    if (nCell == 0)
        return nWhite;
    if (nType == PROP_TYPE_NORMAL)
        return nCell == 1 ? nYellow : nGreen;
    return nCell == 1 ? nGreen : nRed;
}

void DrawLines(C3DDevice& device, const std::vector<Vertex>& ends)
{
    device.DrawPrimitiveUP(D3DPT_LINELIST, UINT(ends.size() / 2), ends.data(), sizeof(Vertex));
}

}

CPropPreview::CPropPreview(std::string startFolder) : m_strStartFolder(std::move(startFolder)), m_pKernel(std::make_unique<CTwKernel>()) {}

CPropPreview::~CPropPreview()
{
    if (m_pKernel->IsInitialized())
        DeleteObjects();
}

void CPropPreview::CreateEngineDevice(HWND hWnd, int nWidth, int nHeight)
{
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    const bool bFirst = !m_pKernel->IsInitialized();
    if (bFirst)
        m_pKernel->Initialize(hWnd, nWidth, nHeight, true, false);
    else
        m_pKernel->ResetDevice(hWnd, nWidth, nHeight, true, false);
    m_pKernel->SetDebugInfo(false, -1, -1);
    m_pKernel->SetImageProcessEnable(0);
    SetupCameraAndLight();
    if (bFirst)
        ResetCamera();
    ReleasePreview();
    LoadPreview();
}

void CPropPreview::SetupCameraAndLight()
{
    if (m_nCamera == -1) {
        m_nCamera = m_pKernel->CreateCameraObject(-1, 0, 0, 1, 1, false);
        m_pKernel->GetCamera(m_nCamera)->SetFogColor({0.5f, 0.5f, 0.5f, 1});
        m_pKernel->GetCamera(m_nCamera)->SetViewRange(30000, 40000);
    }
    m_pKernel->GetCamera(m_nCamera)->SetNearFar(10, 50000);
    if (m_nLight != -1)
        return;
    m_nLight = m_pKernel->CreateLightObject(CTwLightObject::LIGHT_DIRECTIONAL);
    auto* pLight = static_cast<CTwLightObject*>(m_pKernel->GetObject(m_nLight));
    pLight->SetAmbient(0.35f, 0.35f, 0.35f, 1);
    pLight->SetDiffuse(0.65f, 0.65f, 0.65f, 1);
}

void CPropPreview::ResetCamera()
{
    const D3DXVECTOR3 up(0, 1, 0);
    m_Camera.Reset();
    m_Camera.SetPosition(0, 500, -500);
    m_Camera.LookAt({0, 0, 0}, &up);
}

void CPropPreview::SetCameraInsight()
{
    constexpr int nQuarterTurn = 256;
    const D3DXVECTOR3 up(0, 1, 0);
    m_Camera.Reset();
    m_Camera.SetPosition(0, 1000, 0);
    m_Camera.LookAt({0, 1000, 100}, &up);
    m_Camera.RotatePitch(nQuarterTurn);
}

void CPropPreview::ToggleAlpha()
{
    m_bAlpha = !m_bAlpha;
    ApplyAlpha();
}

/// What its skin makes translucent, as water, stays so.
void CPropPreview::ApplyAlpha()
{
    constexpr float fThin = 0.25f;
    if (CTwObject* pObject = m_pKernel->GetObject(m_nObject)) {
        pObject->SetAlphaBlend(m_bAlpha);
        pObject->SetAlpha(m_bAlpha ? fThin : 1);
    }
}

void CPropPreview::ShowProp(PropSkinInfo* pProp)
{
    ReleasePreview();
    m_pProp = pProp;
    if (m_pKernel->IsInitialized())
        LoadPreview();
}

void CPropPreview::ReleasePreview()
{
    if (m_nObject != -1)
        m_pKernel->DeleteObject(std::exchange(m_nObject, -1));
    if (m_nSkin != -1)
        m_pKernel->ReleaseSkin(std::exchange(m_nSkin, -1));
    m_pKernel->FlushResources();
}

void CPropPreview::LoadPreview()
{
    if (!m_pProp)
        return;
    m_pKernel->SetCurrentDirectory(m_strStartFolder.c_str());
    const CTwFolder folder("data", "Prop");
    m_nSkin = m_pKernel->LoadSkin(-1, m_pProp->strSkinName.c_str());
    m_nObject = m_nSkin == -1 ? -1 : m_pKernel->CreateStaticObjectFromSkin(m_nSkin);
    if (m_nObject == -1)
        return;
    if (const auto* pBox = reinterpret_cast<const AABB*>(m_pKernel->SendObjectMessage(m_nObject, OBJMSG_GET_MESH_BOX)))
        m_pProp->SetFootprint(pBox->vMin.x, pBox->vMax.x, pBox->vMin.z, pBox->vMax.z);
    ApplyAlpha();
}

void CPropPreview::DeleteObjects()
{
    if (!m_pKernel->IsInitialized())
        return;
    ReleasePreview();
    m_pKernel->DeleteAllObjects();
    m_nCamera = m_nLight = -1;
}

void CPropPreview::RenderScene()
{
    if (!m_pKernel->IsInitialized())
        return;
    SetupCameraAndLight();
    C3DDevice& device = *m_pKernel->GetDevice();
    m_pKernel->UpdateObject(m_nCamera, &m_Camera.GetMatrix());
    m_pKernel->UpdateObject(m_nLight, &m_Light.GetMatrix());
    if (m_nObject != -1) {
        const CTwCross origin;
        m_pKernel->UpdateObject(m_nObject, &origin.GetMatrix());
    }
    device.Clear(0xff7f7f7f, 1, 0);
    m_pKernel->SendObjectMessage(m_nCamera, OBJMSG_APPLY_CAMERA);
    device.BeginScene();
    DrawGround(device);
    device.EndScene();
    m_pKernel->ShowFrame();
}

D3DXVECTOR2 CPropPreview::GetCorner() const { return {-(float(m_pProp->nLeft) * CELL + CELL / 2), float(m_pProp->nTop) * CELL + CELL / 2}; }

void CPropPreview::DrawGround(C3DDevice& device) const
{
    constexpr D3DCOLOR nRed = 0xffff0000, nGreen = 0xff00ff00, nBlue = 0xff0000ff, nBlack = 0xff000000;
    constexpr float fNearer = -4e-5f;   // in depth, so that the axes are seen whole on the cells
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    device.PushState();
    device.SetTransform(D3DTS_WORLD, &identity);
    device.SetVertexShader(nullptr);
    device.SetPixelShader(nullptr);
    device.SetTexture(0, nullptr);
    device.SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE);
    for (const auto state : {D3DRS_LIGHTING, D3DRS_FOGENABLE, D3DRS_ALPHABLENDENABLE, D3DRS_ALPHATESTENABLE})
        device.SetRenderState(state, FALSE);
    device.SetRenderState(D3DRS_ZENABLE, TRUE);
    device.SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    device.SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    device.SetRenderState(D3DRS_FILLMODE, D3DFILL_SOLID);
    device.SetRenderState(D3DRS_DEPTHBIAS, std::bit_cast<DWORD>(fNearer));
    DrawLines(
        device,
        {{0, 0, 5000, nGreen}, {0, 0, -5000, nGreen}, {-5000, 0, 0, nRed}, {5000, 0, 0, nRed}, {0, -500, 0, nBlue}, {0, 5000, 0, nBlue}});
    device.SetRenderState(D3DRS_DEPTHBIAS, 0);
    if (m_pProp && m_pProp->grid.nWidth > 0) {
        PropAttrGrid& grid = m_pProp->grid;
        const D3DXVECTOR2 corner = GetCorner();
        constexpr float fBelow = -1;   // what lies on the ground covers them
        const auto x = [&](int nColumn) { return corner.x + float(nColumn) * CELL; };
        const auto z = [&](int nRow) { return corner.y - float(nRow) * CELL; };
        for (int nRow = 0; nRow < grid.nHeight; ++nRow) {
            for (int nColumn = 0; nColumn < grid.nWidth; ++nColumn) {
                const D3DCOLOR nColor = GetCellColor(grid.nType, grid.At(nColumn, nRow));
                const Vertex quad[] = {{x(nColumn), fBelow, z(nRow), nColor},
                                       {x(nColumn), fBelow, z(nRow + 1), nColor},
                                       {x(nColumn + 1), fBelow, z(nRow), nColor},
                                       {x(nColumn + 1), fBelow, z(nRow + 1), nColor}};
                device.DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, quad, sizeof(Vertex));
            }
        }
        std::vector<Vertex> lines;
        for (int i = 0; i <= grid.nHeight; ++i)
            lines.insert(lines.end(), {{x(0), fBelow, z(i), nBlack}, {x(grid.nWidth), fBelow, z(i), nBlack}});
        for (int i = 0; i <= grid.nWidth; ++i)
            lines.insert(lines.end(), {{x(i), fBelow, z(0), nBlack}, {x(i), fBelow, z(grid.nHeight), nBlack}});
        device.SetRenderState(D3DRS_ZENABLE, FALSE);
        DrawLines(device, lines);
    }
    device.PopState();
}

/// Where the ray through the point meets the ground.
bool CPropPreview::PickCell(int x, int y, int* pColumn, int* pRow) const
{
    if (!m_pProp || m_nCamera == -1 || m_nWidth == 0 || m_nHeight == 0)
        return false;
    const D3DXMATRIX& projection = *m_pKernel->GetCamera(m_nCamera)->GetProjectionMatrix();
    const float fX = (2.0f * float(x) / float(m_nWidth) - 1) / projection._11;
    const float fY = -(2.0f * float(y) / float(m_nHeight) - 1) / projection._22;
    const auto mix = [&](float fRight, float up, float fFront) { return fX * fRight + fY * up + fFront; };
    const float fDownwards = mix(m_Camera.m_XVector.y, m_Camera.m_YVector.y, m_Camera.m_ZVector.y);
    const float fDistance = fDownwards == 0 ? -1 : -m_Camera.m_Position.y / fDownwards;
    if (fDistance <= 0)
        return false;
    const float fHitX = m_Camera.m_Position.x + fDistance * mix(m_Camera.m_XVector.x, m_Camera.m_YVector.x, m_Camera.m_ZVector.x);
    const float fHitZ = m_Camera.m_Position.z + fDistance * mix(m_Camera.m_XVector.z, m_Camera.m_YVector.z, m_Camera.m_ZVector.z);
    const D3DXVECTOR2 corner = GetCorner();
    *pColumn = int(std::floor((fHitX - corner.x) / CELL));
    *pRow = int(std::floor((corner.y - fHitZ) / CELL));
    return m_pProp->grid.HasCell(*pColumn, *pRow);
}
