#include "MapScene.h"
#include "3ddevice.h"
#include "ColorTools.h"
#include "MapPicture.h"
#include "MapContent.h"
#include "dialog.h"
#include "twcamera.h"
#include "twcomptr.h"
#include "twfolder.h"
#include "twlodworld.h"
#include "twobjectmessages.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr float NEAR_PLANE = 100;
constexpr int QUARTER_TURN = 256, HALF_TURN = 512;
constexpr int BLEND_SIZE = 512;
constexpr const char* FIRST_BLEND = "Blend.dds";

CString GetLayerFolder() { return CString(Kernel().GetCurrentDirectory()) + "data\\Map\\"; }

}

bool CTwMapScene::SetWindow(HWND hWnd, int nWidth, int nHeight)
{
    if (!SetEngineWindow(hWnd, nWidth, nHeight))
        return false;
    m_hWnd = hWnd;
    m_ViewSize = {nWidth, nHeight};
    ApplyFarPlane();   // takes the window's proportions
    return true;
}

const CTwCamera* CTwMapScene::GetCamera() const { return Kernel().GetCamera(m_nCamera); }

TwPickRay CTwMapScene::GetRay(POINT point) const
{
    const CTwCamera* pCamera = GetCamera();
    return pCamera ? GetPickRay(*pCamera, point, m_ViewSize) : TwPickRay{{0, 0, 0}, {0, 1, 0}};
}

// Building

void CTwMapScene::Redraw() const { ::InvalidateRect(m_hWnd, nullptr, false); }

bool CTwMapScene::Build(const char* szFolder)
{
    TWFileManager& map = m_Content.m_Map;
    m_Content.m_Grid.Create(&map.m_Height);
    const bool bBlendRead = LoadBlendTexture(szFolder);
    m_Content.m_Grid.CreateWorld(map, m_Content.m_Blend.GetSlot());

    if (m_Content.m_Cells.IsEmpty())
        m_Content.m_Cells.Create(map.m_Height.nCellsX, map.m_Height.nCellsZ);
    Kernel().GetWorld()->SetAttributeTexture(m_Content.m_Cells.CreateTexture());
    ApplyTerrainLook();

    CreateUnitMarker();
    ApplyEnvironment();
    ApplyIntensities();
    LoadSky();
    LoadBillboards();
    return bBlendRead;
}

void CTwMapScene::Release()
{
    if (!Kernel().IsInitialized())
        return;
    m_Content.m_Grid.Destroy();
    m_Content.m_Blend.ReleaseTexture();
    m_Content.m_Blend.GetMap() = {};
    m_Content.m_Cells.ReleaseTexture();
    Kernel().DeleteAllObjects();
    m_nCamera = m_nLight = m_nSky = m_nUnitMarker = -1;
    CreateSky(nullptr);
    if (m_nMarkerSkin != -1)
        Kernel().DestroySkin(std::exchange(m_nMarkerSkin, -1));
}

bool CTwMapScene::LoadBlendTexture(const char* szFolder)
{
    char* szName = m_Content.m_Map.m_szLayer[5];
    CTwBlendTexture& blend = m_Content.m_Blend;
    const bool bFromFile = *szFolder && *szName;
    if (!*szName)
        strcpy(szName, FIRST_BLEND);
    const CString strPath = CString(szFolder) + szName;
    const bool bRead = bFromFile && blend.Load(strPath.c_str());
    if (!bFromFile)
        blend.GetMap().Create(BLEND_SIZE, BLEND_SIZE);
    else if (!bRead && !blend.Load((GetLayerFolder() + FIRST_BLEND).c_str()))
        AfxMessageBox((strPath + "\nBlendTexture could not be loaded.\r\n Please restart the program.").c_str(), MB_ICONWARNING);
    if (blend.GetMap().m_Texels.empty())
        blend.GetMap().Create(BLEND_SIZE, BLEND_SIZE);
    blend.CreateTexture();
    return bRead || !bFromFile;
}

CString CTwMapScene::ReloadLightMap(CString strFolder)
{
    CTwLODWorld* pWorld = Kernel().GetWorld();
    const char* szName = m_Content.m_Map.GetLightMapTexture();
    if (!pWorld)
        return "";
    if (strFolder.empty())
        strFolder = GetLayerFolder();
    const auto folder = CTwFolder::At(strFolder);
    if (pWorld->SetLightmap(szName) != -1 || !szName)
        return "";
    const CString strError = "'" + strFolder + szName + "' 파일을 읽지 못하였습니다. 패스 및 파일 명을 확인해 주시기 바랍니다.";
    m_Content.m_Map.ClearLightMapTexture();
    return strError;
}

void CTwMapScene::ReloadLayerTexture(int nLayer)
{
    if (!Kernel().GetWorld())
        return;
    const auto folder = CTwFolder::At(GetLayerFolder());
    const int nSlot = Kernel().LoadTexture(m_Content.m_Map.m_szLayer[nLayer], 0);
    Kernel().GetWorld()->SetTextureSlot(nLayer, nSlot);
    if (nSlot != -1)
        Kernel().ReleaseTexture(nSlot);   // the terrain holds it
}

void CTwMapScene::CreateCameraAndLight()
{
    if (m_nCamera == -1) {
        m_nCamera = Kernel().CreateCameraObject(-1, 0, 0, 1, 1, false);
        Kernel().GetObject(m_nCamera)->SetObjectMatrix(&m_Camera.GetMatrix());
    }
    if (m_nLight == -1)
        m_nLight = Kernel().CreateLightObject(0);
    ApplyFarPlane();
}

void CTwMapScene::CreateUnitMarker()
{
    const CTwFolder folder("data", "char", "C_LS_SL1");
    if (m_nMarkerSkin == -1)
        m_nMarkerSkin = m_Content.m_Props.FindFreeType();
    Kernel().DestroySkin(m_nMarkerSkin);
    Kernel().LoadOwnSkin(m_nMarkerSkin, "C_LS_SL11_A.skin");
    m_nUnitMarker = Kernel().CreateStaticObjectFromSkin(m_nMarkerSkin);
    m_UnitMarker.Reset();
    m_UnitMarker.RotateYaw(HALF_TURN);
}

void CTwMapScene::LoadSky()
{
    if (m_nSky != -1)
        Kernel().DeleteObject(std::exchange(m_nSky, -1));
    m_nSky = CreateSky(m_Content.m_Map.GetSkySkin());
}

void CTwMapScene::LoadBillboards() { m_Content.m_Props.LoadBillboards(m_Content.m_Map.GetBillboardTexture()); }

// Light, fog and planes

void CTwMapScene::ApplyEnvironment()
{
    if (m_Content.m_Map.m_Env.nVersion == 0)
        return;
    ApplyLightColors();
    ApplyFog();
    ApplyFarPlane();
}

void CTwMapScene::ApplyLightColors()
{
    TWEnvironment& environment = m_Content.m_Map.m_Env;
    const struct
    {
        int nMessage;
        float* pColor;
        DWORD& nPacked;
    } colors[] = {{LIGHTMSG_SET_DIFFUSE, environment.Diffuse, m_Content.m_Map.m_dwLightColor[0]},
                  {LIGHTMSG_SET_SPECULAR, environment.Specular, m_Content.m_Map.m_dwLightColor[1]},
                  {LIGHTMSG_SET_AMBIENT, environment.Ambient, m_Content.m_Map.m_dwLightColor[2]}};
    for (const auto& color : colors) {
        color.nPacked = Float4ToColor(color.pColor[0], color.pColor[1], color.pColor[2]);
        if (m_nLight != -1)
            Kernel().SendObjectMessage(m_nLight, color.nMessage, reinterpret_cast<intptr_t>(color.pColor));
    }
    Redraw();
}

void CTwMapScene::ApplyFog()
{
    const TWEnvironment& environment = m_Content.m_Map.m_Env;
    if (CTwCamera* pCamera = Kernel().GetCamera(m_nCamera)) {
        pCamera->SetFogColor(D3DXVECTOR4(environment.Fog));
        pCamera->SetViewRange(m_bFogRange ? environment.fFogStart : NO_FOG, m_bFogRange ? environment.fFogEnd : NO_FOG);
    }
    Redraw();
}

void CTwMapScene::ApplyFarPlane()
{
    if (CTwCamera* pCamera = Kernel().GetCamera(m_nCamera))
        pCamera->SetNearFar(NEAR_PLANE, m_bFogRange ? std::max(m_Content.m_Map.m_Env.fFarClip, NEAR_PLANE * 2) : FARTHEST_PLANE);
    Redraw();
}

void CTwMapScene::ApplyIntensities()
{
    if (!Kernel().IsInitialized())
        return;
    SetIntensities(m_Content.m_Map.m_Env);
    Redraw();
}

void CTwMapScene::ApplyTerrainLook()
{
    constexpr int nTerrain = 2, nAttributes = 4;
    if (CTwLODWorld* pWorld = Kernel().GetWorld()) {
        pWorld->SetTechnique(m_bAttributeView && !m_bWireframe ? nAttributes : nTerrain);
        pWorld->SetFillMode(m_bWireframe ? D3DFILL_WIREFRAME : D3DFILL_SOLID);
    }
}

// Cameras

void CTwMapScene::ResetCamera()
{
    constexpr float fHighest = 25000;
    constexpr int nDown = 96;
    const TWHeightMap& map = m_Content.m_Map.m_Height;
    const float x = float(map.nCellsX) * MAP_CELL_SIZE / 2, fDepth = float(map.nCellsZ) * MAP_CELL_SIZE;
    const D3DXVECTOR3 up(0, 1, 0);
    m_Camera.Reset();
    m_Camera.SetPosition(x, std::min(fHighest, fDepth / 2), 0);
    m_Camera.LookAt({x, 0, fDepth}, &up);
    m_Camera.RotatePitch(nDown);
}

void CTwMapScene::FocusCamera(float x, float y, float z)
{
    const D3DXVECTOR3 up(0, 1, 0);
    m_Camera.Reset();
    m_Camera.SetPosition(x, y + 8000, z - 12000);
    m_Camera.LookAt({x, y, z}, &up);
    Redraw();
}

void CTwMapScene::TopDownCamera()
{
    const TWHeightMap& map = m_Content.m_Map.m_Height;
    const float fWidth = float(map.nCellsX) * MAP_CELL_SIZE, fDepth = float(map.nCellsZ) * MAP_CELL_SIZE;
    const CTwCamera* pCamera = GetCamera();
    const float fHeight = pCamera ? std::max(fWidth, fDepth) / 2 / std::tan(pCamera->GetFOVLogic() / 2) : fWidth / 2;
    m_Camera.Reset();
    m_Camera.SetPosition(fWidth / 2, fHeight, fDepth / 2);
    m_Camera.RotatePitch(QUARTER_TURN);
}

void CTwMapScene::SetUnitMarkerPosition(const D3DXVECTOR3& point) { m_UnitMarker.SetPosition(point.x, point.y, point.z); }

// Drawing

void CTwMapScene::PlaceObjects() const
{
    Kernel().GetObject(m_nCamera)->SetObjectMatrix(&m_Camera.GetMatrix());
    Kernel().GetObject(m_nLight)->SetObjectMatrix(&m_Content.m_Map.m_Light.GetMatrix());
    Kernel().SendObjectMessage(m_nCamera, OBJMSG_APPLY_CAMERA);
    m_Content.m_Props.UpdateObjects();
}

void CTwMapScene::Render()
{
    if (m_nCamera == -1 || m_Content.m_Grid.IsEmpty())
        return;
    const float* pFog = m_Content.m_Map.m_Env.Fog;
    PlaceObjects();
    m_Content.m_Props.UpdatePreview();
    if (m_nUnitMarker != -1)
        Kernel().UpdateObject(m_nUnitMarker, &m_UnitMarker.GetMatrix());
    Kernel().GetDevice()->Clear(Float4ToArgb(pFog[0], pFog[1], pFog[2], 1), 1, 0);
    Kernel().RenderFrame();
    FinishPicture(m_nCamera, [this] { DrawOverlays(); });
}

void CTwMapScene::DrawOverlays() const
{
    C3DDevice* pDevice = Kernel().GetDevice();
    const CTwCamera& camera = *GetCamera();
    if (m_bGrid)
        m_Content.m_Grid.DrawGrid(pDevice, m_nCamera);
    if (m_bNormals)
        DrawNormals();
    DrawRects(m_Content.m_Areas, m_nEdited == PART_AREA);
    DrawRects(m_Content.m_Troops, m_nEdited == PART_TROOP);
    m_Content.m_SelectionBox.Draw(pDevice);
    m_Content.m_Water.Draw(pDevice, m_nEdited == PART_RIVER);
    if (m_nEdited == PART_RIVER)
        m_Content.m_Water.DrawMarkers(pDevice);
    m_Content.m_Paths.Draw(pDevice, camera, m_ViewSize, m_nEdited == PART_PATH);
    if (m_bNavMesh)
        m_Content.m_NavMesh.Draw(pDevice);
    if (m_bColMesh)
        m_Content.m_ColMesh.Draw(pDevice);
    m_Content.m_Props.DrawMarkers(pDevice);
    DrawCursors();
    if (m_bLightCone)
        DrawLightCone();
}

/// Draws the areas or troops: those that are being edited in full and with their names, the others faded.
template <class Rects>
void CTwMapScene::DrawRects(const Rects& rects, bool bFull) const
{
    C3DDevice* pDevice = Kernel().GetDevice();
    const CTwOverlayPass pass(pDevice, OVERLAY_DEPTH | OVERLAY_BLEND | (bFull ? 0 : OVERLAY_FADED));
    for (const auto& pRect : rects.GetItems()) {
        pRect->GetGrid().Draw(pass);
        POINT at;
        const auto& vertices = pRect->GetGrid().GetVertices();
        if (bFull && !vertices.empty() && ProjectToView(*GetCamera(), {vertices[0].x, vertices[0].y, vertices[0].z}, m_ViewSize, at))
            Kernel().AddDebugText(at.x, at.y, pRect->szName, 0xFFFFFFFF);
    }
}

void CTwMapScene::DrawCursors() const
{
    C3DDevice* pDevice = Kernel().GetDevice();
    if (m_Brush.fPlace > 0) {
        constexpr DWORD nReach = 0x80FFFFFF;
        const auto square = [this](float fHalf, DWORD nColor) {
            std::vector<TwOverlayVertex> corners;
            for (const auto& [x, z] : {std::pair{-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {-1, -1}})
                corners.push_back({m_vCursor.x + float(x) * fHalf, m_vCursor.y, m_vCursor.z + float(z) * fHalf, nColor});
            return corners;
        };
        const CTwOverlayPass pass(pDevice, OVERLAY_BLEND);
        pass.Draw(D3DPT_TRIANGLEFAN, square(m_Brush.fPlace / 2, m_Brush.nColor));
        pass.Draw(D3DPT_LINESTRIP, square(m_Brush.fReach, nReach));
    }
    const auto& selection = m_Content.m_Props.GetSelection();
    if (selection.empty() || selection[0]->IsBillboard())
        return;
    const CTwCross frame = GetPropFrame(*selection[0]);
    const struct
    {
        const D3DXVECTOR4& vAxis;
        DWORD nColor;
        float fEnd;
    } axes[] = {{frame.m_XVector, 0xFFFF0000, 1000}, {frame.m_ZVector, 0xFF0000FF, 1000}, {frame.m_YVector, 0xFF00FF00, 2000}};
    std::vector<TwOverlayVertex> lines;
    for (const auto& axis : axes)
        for (const float f : {-1000.0f, axis.fEnd}) {
            const D3DXVECTOR4 v = frame.m_Position + axis.vAxis * (f / D3DXVec4Length(&axis.vAxis));
            lines.push_back({v.x, v.y, v.z, axis.nColor});
        }
    CTwOverlayPass(pDevice, OVERLAY_DEPTH).Draw(D3DPT_LINELIST, lines);
}

void CTwMapScene::DrawNormals() const
{
    constexpr int nAround = 20;   // cells around the camera's place on the ground
    constexpr float fLength = 150;
    const TWHeightMap& map = m_Content.m_Map.m_Height;
    const TwTerrainHit middle = m_Content.m_Grid.PickVertex(GetRay({m_ViewSize.cx / 2, m_ViewSize.cy / 2}));
    std::vector<TwOverlayVertex> lines;
    for (int nRow = std::max(middle.z - nAround, 0); middle && nRow <= std::min(middle.z + nAround, map.nCellsZ); ++nRow)
        for (int nColumn = std::max(middle.x - nAround, 0); nColumn <= std::min(middle.x + nAround, map.nCellsX); ++nColumn) {
            const float x = float(nColumn) * MAP_CELL_SIZE, z = float(nRow) * MAP_CELL_SIZE;
            D3DXVECTOR3 normal(0, 1, 0);
            const float y = Kernel().GetWorldHeight(x, z, &normal);
            lines.push_back({x, y, z, 0xFFFFFF00});
            lines.push_back({x + normal.x * fLength, y + normal.y * fLength, z + normal.z * fLength, 0xFFFFFF00});
        }
    CTwOverlayPass(Kernel().GetDevice(), OVERLAY_DEPTH).Draw(D3DPT_LINELIST, lines);
}

/// Shows where the light comes from, before the camera.
void CTwMapScene::DrawLightCone() const
{
    constexpr float fRadius = 2000, fLength = 5000, fDistance = 18000;
    constexpr int nSlices = 10;
    CTwCross frame;
    frame.CopyAxes(&m_Content.m_Map.m_Light);
    const D3DXVECTOR3 middle =
        m_Camera.GetPosition() + D3DXVECTOR3(m_Camera.m_ZVector.x, m_Camera.m_ZVector.y, m_Camera.m_ZVector.z) * fDistance;
    frame.SetPosition(middle.x, middle.y, middle.z);
    const auto place = [&](float x, float y, float z) {
        D3DXVECTOR3 v(x, y, z);
        D3DXVec3TransformCoord(&v, &v, &frame.GetMatrix());
        return TwOverlayVertex{v.x, v.y, v.z, 0xFFFFFF80};
    };
    std::vector<TwOverlayVertex> cone;   // wide where the light comes from
    for (int i = 0; i < nSlices; ++i) {
        const auto edge = [&](int n) {
            const float fAngle = D3DX_PI * 2 * float(n) / nSlices;
            return place(std::cos(fAngle) * fRadius, std::sin(fAngle) * fRadius, -fLength / 2);
        };
        cone.insert(cone.end(), {edge(i), edge(i + 1), place(0, 0, fLength / 2)});
    }
    CTwOverlayPass(Kernel().GetDevice(), OVERLAY_WIREFRAME).Draw(D3DPT_TRIANGLELIST, cone);
}

bool CTwMapScene::CaptureMiniMap(int nWidth, int nHeight, const char* szPath)
{
    CTwCamera* pCamera = Kernel().GetCamera(m_nCamera);
    if (!pCamera) {
        AfxMessageBox("Error : Cam Index does not exist!!", MB_ICONWARNING);
        return false;
    }
    // The picture may be larger than the window, so the device gets its size meanwhile.
    constexpr float fNear = 10000, fTallestProp = 3000;
    constexpr int nFinest = 2048;
    const TWHeightMap& map = m_Content.m_Map.m_Height;
    const SIZE view = m_ViewSize;
    const CTwCross camera = m_Camera;
    int nFiner = 1;   // at the size of the picture trees would lose their leaves, and fences their posts
    while (std::max(nWidth, nHeight) * nFiner < nFinest)
        nFiner *= 2;
    Kernel().ResetDevice(m_hWnd, nWidth * nFiner, nHeight * nFiner, true, false);
    TopDownCamera();
    // Above every mountain, yet no higher than needed: distant ground is drawn coarsely.
    for (const short nHeight : map.vecHeight)
        m_Camera.m_Position.y = std::max(m_Camera.m_Position.y, nHeight + fTallestProp + fNear);
    pCamera->SetOrtho(float(map.nCellsX) * MAP_CELL_SIZE, float(map.nCellsZ) * MAP_CELL_SIZE, fNear, FARTHEST_PLANE);
    pCamera->SetViewRange(NO_FOG, NO_FOG);
    const std::vector<CTwMapProp*> selection = m_Content.m_Props.GetSelection();
    m_Content.m_Props.ClearSelection();   // without its boxes
    PlaceObjects();
    Kernel().GetDevice()->Clear(0xFF000000, 1, 0);
    Kernel().RenderFrame();
    Kernel().SendObjectMessage(m_nCamera, OBJMSG_APPLY_CAMERA);
    Kernel().GetDevice()->BeginScene();
    m_Content.m_Water.Draw(Kernel().GetDevice(), false);
    Kernel().GetDevice()->EndScene();

    C3DDevice& device = *Kernel().GetDevice();
    TwComPtr<IDirect3DSurface9> pPicture;
    device.GetD3DDevice()->GetRenderTarget(0, TwReceive(pPicture));
    while (nFiner > 1) {   // each step takes the average of four pixels
        nFiner /= 2;
        TwComPtr<IDirect3DSurface9> pHalf;
        device.GetD3DDevice()->CreateOffscreenPlainSurface(UINT(nWidth * nFiner), UINT(nHeight * nFiner), D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT,
                                                           TwReceive(pHalf), nullptr);
        device.StretchRect(pPicture.get(), nullptr, pHalf.get(), nullptr, D3DTEXF_LINEAR);
        pPicture = std::move(pHalf);
    }

    const char* szPoint = strrchr(szPath, '.');
    const auto is = [=](const char* szExtension) { return szPoint && _stricmp(szPoint + 1, szExtension) == 0; };
    const D3DXIMAGE_FILEFORMAT format = is("jpg") ? D3DXIFF_JPG : is("dds") ? D3DXIFF_DDS : is("tif") ? D3DXIFF_TGA : D3DXIFF_BMP;
    const bool bSaved = SUCCEEDED(D3DXSaveSurfaceToFileA(szPath, format, pPicture.get(), nullptr, nullptr));
    if (!bSaved)
        AfxMessageBox((CString(szPath) + "\nThe picture cannot be saved.").c_str(), MB_ICONWARNING);
    Kernel().ResetDeviceStates();

    for (CTwMapProp* pProp : selection)
        m_Content.m_Props.Select(pProp);
    m_Camera = camera;
    SetWindow(m_hWnd, view.cx, view.cy);
    ApplyFog();
    return bSaved;
}
