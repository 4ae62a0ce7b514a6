/*
 * Builds the engine's scene for a map and draws each picture of it. SetWindow prepares the device,
 * Build creates camera, light, terrain, sky and props, and Release gives them back. Draw places
 * everything for a frame, lets the kernel render it and adds grid, axes, paths, areas and markers
 * on top. Camera and light are kept here as frames and handed to the kernel for each picture, so
 * whoever changes them needs no engine call. The work camera also counts its angles in steps of
 * 1024 to a turn, beside its matrix.
 */
#include "MovieScene.h"
#include "3ddevice.h"
#include "ColorTools.h"
#include "EngineReport.h"
#include "MainFrm.h"
#include "MapPicture.h"
#include "TWRealtimeMovieToolDoc.h"
#include "twcamera.h"
#include "twfolder.h"
#include "twlodworld.h"
#include "twobjectmessages.h"
#include "twphysicsmgr.h"
#include <cmath>

namespace {

constexpr float NEAR_PLANE = 10;
constexpr int BLEND_SIZE = 512;
constexpr DWORD DYNAMIC = 0x200;

int LoadTextureOf(const CString& strFolder, const char* szFile)
{
    // Named so that it lives through the load; a temporary would be destroyed at the end of its
    // own statement.
    const auto folder = CTwFolder::At(strFolder);
    return Kernel().LoadOwnTexture(szFile, DYNAMIC);
}

TwOverlayVertex MakeVertex(const D3DXVECTOR4& v, DWORD nColor) { return {v.x, v.y, v.z, nColor}; }

/// The tool's and the movie's vertices have the same form.
template <size_t N>
std::vector<TwOverlayVertex> Convert(const std::array<RMVertex, N>& vertices, DWORD nColor = 0)
{
    std::vector<TwOverlayVertex> converted;
    // A color of 0 means that the vertices keep their own.
    for (const RMVertex& v : vertices)
        converted.push_back({v.x, v.y, v.z, nColor ? nColor : v.nColor});
    return converted;
}

}

// The work camera

void WorkView::CountTurn(int nYawSteps, int nPitchSteps, int nRollSteps)
{
    constexpr int nTurn = 1024;
    // Takes off one turn when the count passes 1024: 1000 + 50 becomes 26. Exactly 1024 stays, and
    // so do negative angles.
    const auto add = [](int& nAngle, int nSteps) { nAngle += nSteps, nAngle -= nAngle > nTurn ? nTurn : 0; };
    add(nYaw, nYawSteps);
    add(nPitch, nPitchSteps);
    add(nRoll, nRollSteps);
}

void WorkView::Turn(int nYawSteps, int nPitchSteps, int nRollSteps)
{
    // Counts and matrix change together here; code that sets Frame directly has to rely on
    // UpdateAngles.
    CountTurn(nYawSteps, nPitchSteps, nRollSteps);
    Frame.RotateYawMatrix(nYawSteps);
    Frame.RotatePitch(nPitchSteps);
    Frame.RotateRoll(nRollSteps);
}

void WorkView::SetAngles(int nNewYaw, int nNewPitch, int nNewRoll)
{
    // Reset also clears the position, so it is kept aside and put back after the turns.
    const D3DXVECTOR3 place = Frame.GetPosition();
    Frame.Reset();
    nYaw = nPitch = nRoll = 0;
    Turn(nNewYaw, nNewPitch, nNewRoll);
    Frame.SetPosition(place.x, place.y, place.z);
}

void WorkView::UpdateAngles()
{
    constexpr float fNear = 0.01f, fTurn = 1024 / (2 * D3DX_PI);
    const auto axis = [](const D3DXVECTOR4& row) { return D3DXVECTOR3(row.x, row.y, row.z); };
    // Builds a frame from the counted angles and compares it with the real one. While they agree,
    // the counts stay as the user made them, since the same direction can be written with
    // different angles.
    WorkView counted;
    counted.Turn(nYaw, nPitch, nRoll);
    const D3DXVECTOR3 vFront = axis(counted.Frame.m_ZVector) - axis(Frame.m_ZVector);
    const D3DXVECTOR3 vUp = axis(counted.Frame.m_YVector) - axis(Frame.m_YVector);
    if (D3DXVec3Length(&vFront) < fNear && D3DXVec3Length(&vUp) < fNear)
        return;
    const D3DXVECTOR4 &front = Frame.m_ZVector, &right = Frame.m_XVector, &up = Frame.m_YVector;
    const float fLevel = std::hypot(front.x, front.z);
    // Turns a direction into steps: a quarter turn is 256.
    const auto steps = [=](float y, float x) { return int(std::lround(std::atan2(y, x) * fTurn)); };
    // Looking down counts as positive: a front that points 67.5 degrees down gives 192.
    nPitch = steps(-front.y, fLevel);
    nYaw = fLevel > fNear ? steps(-front.x, front.z) : steps(right.z, right.x);   // straight up or down it has no direction
    // A frame with the same yaw and pitch but no roll; the angle between its top and the real one
    // is the roll.
    WorkView level;
    level.Turn(nYaw, nPitch, 0);
    const D3DXVECTOR3 top = axis(up), levelRight = axis(level.Frame.m_XVector), levelUp = axis(level.Frame.m_YVector);
    nRoll = steps(D3DXVec3Dot(&top, &levelRight), D3DXVec3Dot(&top, &levelUp));
}

void CMovieScene::ResetCamera()
{
    constexpr float fHeight = 15000;
    constexpr int nDown = 192;
    m_View = {};
    m_View.Turn(0, nDown, 0);
    // Above the middle of the map's width, at its edge where z is 0.
    m_View.Frame.SetPosition(float(m_Doc.m_Map.m_File.m_Height.nCellsX) * MAP_CELL_SIZE / 2, fHeight, 0);
}

void CMovieScene::ShowStatus()
{
    char szText[160];
    // The frame may have been set as a whole, for example from the movie's camera, and then the
    // counts no longer fit it.
    m_View.UpdateAngles();
    const D3DXVECTOR3 v = m_View.Frame.GetPosition();
    snprintf(szText, sizeof szText, "X:%f Y:%f Z:%f Y:%d P:%d R:%d", v.x, v.y, v.z, m_View.nYaw, m_View.nPitch, m_View.nRoll);
    CMainFrame::Get()->SetStatusText(CMainFrame::STATUS_CAMERA, szText);
    if (!m_Doc.IsPlaying())
        CMainFrame::Get()->m_Property.Refresh();
}

CTwCamera* CMovieScene::GetCamera() const { return m_nCamera == -1 ? nullptr : Kernel().GetCamera(m_nCamera); }
float CMovieScene::GetFieldOfView() const { return GetCamera() ? GetCamera()->GetFOVLogic() : 0; }

void CMovieScene::SetFieldOfView(float fRadians)
{
    // An angle out of range is ignored, and the camera keeps the one it has.
    if (GetCamera() && IsFieldOfView(fRadians))
        GetCamera()->SetFOVLogic(fRadians);
}

float CMovieScene::GetCameraSpeed() const
{
    constexpr float fHigh = 10000, fFaster = 5;
    const int nCells = m_Doc.m_Map.m_File.m_Height.nCellsX;
    // A map 500 cells wide gives 2; above the height of 10000 that becomes 10.
    const float fSpeed = nCells <= 300 ? 1 : nCells <= 1000 ? 2 : 4;
    return m_View.Frame.m_Position.y > fHigh ? fSpeed * fFaster : fSpeed;
}

TwPickRay CMovieScene::GetRay(POINT point) const { return GetPickRay(*GetCamera(), point, m_ViewSize); }

bool CMovieScene::PickTerrain(POINT point, D3DXVECTOR3& vPoint) const
{
    // Without a camera or a hit the result is false and vPoint keeps its value.
    const TwTerrainHit hit = GetCamera() ? m_Doc.m_Grid.PickCell(GetRay(point)) : TwTerrainHit();
    if (hit)
        vPoint = hit.vPoint;
    return bool(hit);
}

// Building

bool CMovieScene::SetWindow(HWND hWnd, int nWidth, int nHeight)
{
    if (!SetEngineWindow(hWnd, nWidth, nHeight))
        return false;
    Kernel().CreateUIBase();   // fades are drawn with it
    m_ViewSize = {nWidth, nHeight};
    ApplyView();   // takes the window's proportions
    return true;
}

void CMovieScene::Build()
{
    m_nCamera = Kernel().CreateCameraObject(-1, 0, 0, 1, 1, false);
    m_nLight = Kernel().CreateLightObject(0);
    // Read from the new camera before anything sets another angle, as it is the fallback for the
    // movie's cameras.
    m_fDefaultFOV = GetFieldOfView();
    ResetLight();
    LoadTerrain();
    m_nSky = CreateSky(m_Doc.m_Map.m_File.GetSkySkin());
    m_Doc.m_Map.CreatePropObjects();
    ResetCamera();
    ApplyView();
    SetIntensities(m_Doc.m_Map.m_File.m_Env);
}

void CMovieScene::Release()
{
    if (!IsBuilt())
        return;
    m_Doc.m_Map.ReleasePropObjects();
    m_Doc.m_Grid.Destroy();
    // Has to return to -1, because LoadTerrain takes any other value for a texture that has been
    // loaded.
    Kernel().ReleaseTexture(std::exchange(m_nBlend, -1));
    for (int* pObject : {&m_nSky, &m_nCamera, &m_nLight})
        if (*pObject != -1)
            Kernel().DeleteObject(std::exchange(*pObject, -1));
}

void CMovieScene::LoadTerrain()
{
    TWFileManager& map = m_Doc.m_Map.m_File;
    const char* szBlend = map.m_szLayer[5];
    const CString strMaps = CString(Kernel().GetCurrentDirectory()) + "data\\Map\\";
    const CString strOwn = m_Doc.GetMapFolder();
    // Three steps, each tried while there is still no texture: the map's own file, the common one,
    // and finally a new one of 512 by 512.
    if (!strOwn.empty())
        m_nBlend = LoadTextureOf(strOwn, szBlend);
    if (m_nBlend == -1)
        m_nBlend = LoadTextureOf(strMaps, "Blend.dds");
    if (m_nBlend == -1)
        m_nBlend = Kernel().CreateTexture(BLEND_SIZE, BLEND_SIZE, 1, DYNAMIC, D3DFMT_A8R8G8B8);
    m_Doc.m_Grid.Create(&map.m_Height);
    m_Doc.m_Grid.CreateWorld(map, m_nBlend);

    const char* szLightMap = map.GetLightMapTexture();
    const auto folder = CTwFolder::At(strMaps);
    if (szLightMap && Kernel().GetWorld() && Kernel().GetWorld()->SetLightmap(szLightMap) == -1) {
        AfxMessageBox(("'" + strMaps + szLightMap + "' 파일을 읽지 못하였습니다. 패스 및 파일 명을 확인해 주시기 바랍니다.").c_str(),
                      MB_ICONWARNING);
        map.ClearLightMapTexture();
    }
}

void CMovieScene::ApplyView()
{
    CTwCamera* pCamera = GetCamera();
    if (!pCamera)
        return;
    if (CTwRealMovie* pMovie = CTWRTMEngineBridge::GetMovie())
        pMovie->ResetPlayback();   // takes its fog away first
    const TWEnvironment& environment = m_Doc.m_Map.m_File.m_Env;
    // Fog needs a range that is not empty. It shows when the user has switched it on, and in a
    // playing movie regardless of that; this is why Play and Stop call ApplyView after changing
    // their flag.
    const bool bFog = (m_bFog || m_Doc.IsPlaying()) && environment.fFogEnd > environment.fFogStart;
    pCamera->SetNearFar(NEAR_PLANE, FARTHEST_PLANE);
    pCamera->SetFogColor(D3DXVECTOR4(environment.Fog));
    pCamera->SetViewRange(bFog ? environment.fFogStart : NO_FOG, bFog ? environment.fFogEnd : NO_FOG);

    static const float none[4] = {0, 0, 0, 1};
    const bool bLight = m_Doc.m_Bridge.m_bLight;
    const auto send = [this](int nMessage, const float* pColor) {
        Kernel().SendObjectMessage(m_nLight, nMessage, reinterpret_cast<intptr_t>(pColor));
    };
    send(LIGHTMSG_SET_AMBIENT, environment.Ambient);
    // With the light off, diffuse and specular become black, while the ambient color stays and
    // keeps the scene visible.
    send(LIGHTMSG_SET_DIFFUSE, bLight ? environment.Diffuse : none);
    send(LIGHTMSG_SET_SPECULAR, bLight ? environment.Specular : none);
    if (CTwPhysicsMgrBase* pPhysics = Kernel().GetPhysicsMgr())
        pPhysics->SetSimulateScene0(m_bPhysics);
}

void CMovieScene::ResetLight()
{
    m_Light = m_Doc.m_Map.m_File.m_Light;
    // A light put aside earlier must go too, or the next ShowFilmLight would bring it back over
    // the map's.
    m_OwnLight.reset();
}

void CMovieScene::ShowFilmLight(const CTwCross* pLight)
{
    // The user's light comes back before the movie's is set. If the movie changes from one light
    // to another, the first would otherwise be saved as the user's own.
    if (m_OwnLight)
        m_Light = *std::exchange(m_OwnLight, std::nullopt);
    if (!pLight)
        return;
    m_OwnLight = m_Light;
    m_Light = *pLight;
}

// Drawing

void CMovieScene::PlaceObjects(int nFrame)
{
    // The kernel's camera gets its matrix first, because the frustum is computed from it.
    Kernel().GetObject(m_nCamera)->SetObjectMatrix(&m_View.Frame.GetMatrix());
    Kernel().GetObject(m_nLight)->SetObjectMatrix(&m_Light.GetMatrix());
    Kernel().SendObjectMessage(m_nCamera, OBJMSG_APPLY_CAMERA);
    GetCamera()->UpdateFrustum();
    if (m_bProps)
        for (int nRow = 0; nRow < m_Doc.m_Grid.GetRows(); ++nRow)
            for (int nColumn = 0; nColumn < m_Doc.m_Grid.GetColumns(); ++nColumn)
                m_Doc.m_Map.SubmitBlockProps(nColumn, nRow);
    m_Doc.m_Player.PlaceEffects();
    Kernel().UpdateMovie(float(nFrame), nFrame);
    CTWRTMEngineBridge::GetMovie()->SeekToTime(GetSeconds(nFrame));
    m_Doc.m_Player.ShowFilmCamera();
    // Follows the seek, so that fog which the movie sets at this frame does not stay in the
    // picture while editing.
    if (HidesFilmScreen() && !m_bFog)
        GetCamera()->SetViewRange(NO_FOG, NO_FOG);
    // The models must have their places for this frame before their distance is measured.
    HideNearCameras();
    ShowBoxes();
}

/// Around all actors when the author wants them, and around what the mouse has taken.
void CMovieScene::ShowBoxes() const
{
    CTwRealMovie& movie = *CTWRTMEngineBridge::GetMovie();
    const auto show = [](int nObject, bool bShow) {
        if (nObject != -1)
            Kernel().SendObjectMessage(nObject, OBJMSG_SHOW_BOX, bShow);
    };
    // The general setting goes out first and the single objects after it, so the selection keeps
    // its box when the others have none. This also clears the boxes of a former selection.
    movie.SetObjectsSelected(m_bBoxes);
    for (const auto& [name, pCamera] : movie.GetCameras())
        show(pCamera->GetHandle(), false);
    if (m_Doc.IsPlaying())
        return;
    // An entry without an object counts as -1, which show leaves out.
    for (const RM_SELECTION& selected : m_Doc.m_Group)
        show(selected.pObject ? selected.pObject->GetHandle() : -1, true);
    show(m_Doc.GetTakenHandle(), true);
}

/// Fades and fog of the movie would hide what is edited.
bool CMovieScene::HidesFilmScreen() const { return !m_Doc.IsPlaying() && !m_Doc.m_Bridge.m_bCameraView; }

bool CMovieScene::IsLookedThrough(const D3DXVECTOR3& vCamera) const
{
    constexpr float fNear = 150;
    const D3DXVECTOR3 way = vCamera - m_View.Frame.GetPosition();
    return D3DXVec3Length(&way) < fNear;
}

/// The model of a camera that the user looks through would hide the scene.
void CMovieScene::HideNearCameras() const
{
    for (const auto& [name, pCamera] : CTWRTMEngineBridge::GetMovie()->GetCameras()) {
        CTwObject* pModel = Kernel().GetObject(pCamera->GetHandle());
        // The fourth row of the matrix holds the model's position.
        if (pModel && IsLookedThrough(D3DXVECTOR3(pModel->GetObjectMatrix()->m[3])))
            std::erase(Kernel().GetUpdateList(), pCamera->GetHandle());
    }
}

void CMovieScene::Draw(int nFrame)
{
    if (!IsBuilt() || !CTWRTMEngineBridge::GetMovie())
        return;
    const CEngineReport report;
    const float* pFog = m_Doc.m_Map.m_File.m_Env.Fog;
    Kernel().GetDevice()->Clear(Float4ToArgb(pFog[0], pFog[1], pFog[2], 1), 1, 0);
    Kernel().ProcessPreCommands();   // what has just been hung on others hangs there in this picture
    PlaceObjects(nFrame);
    // Comes after the movie has been placed, since its fades are in the UI by then, and before the
    // frame is rendered.
    if (HidesFilmScreen())
        Kernel().ClearUI();
    // The step is one frame long, however much time has really passed.
    Kernel().RenderFrame(GetSeconds(1));
    FinishPicture(m_nCamera, [this] { DrawOverlays(); });
}

void CMovieScene::DrawOverlays() const
{
    C3DDevice* pDevice = Kernel().GetDevice();
    if (m_bMapGrid)
        m_Doc.m_Grid.DrawGrid(pDevice, m_nCamera);
    DrawAxes();
    if (!m_Doc.m_Bridge.m_bCameraView) {
        const CTwOverlayPass pass(pDevice, OVERLAY_DEPTH | OVERLAY_BLEND);
        CTWRTMEngineBridge::GetMovie()->DrawCameraPaths(pDevice);
        CTWRTMEngineBridge::GetMovie()->DrawCameraKeyAxes(pDevice);
    }
    DrawAreas();
    // Markers and selection box are for editing and stay out of a playing movie.
    if (m_Doc.IsPlaying())
        return;
    DrawEffects();
    m_Doc.m_SelectionBox.Draw(pDevice);
}

/// The playing movie marks where its troops are; which area is selected stays the author's choice.
void CMovieScene::DrawAreas() const
{
    const CTwOverlayPass pass(Kernel().GetDevice(), OVERLAY_DEPTH | OVERLAY_BLEND | OVERLAY_FADED);
    if (!m_Doc.IsPlaying()) {
        for (const auto& pArea : m_Doc.m_Areas.GetItems())
            pArea->GetGrid().Draw(pass);
    } else if (const CTroopArea* pArea = m_Doc.m_Player.GetTroopArea()) {
        // A copy is marked, so the area in the document keeps its own selection state.
        CTroopArea marked = *pArea;
        marked.SetSelected(true);
        marked.GetGrid().Draw(pass);
    }
}

/// The world's, and those of the selected object.
void CMovieScene::DrawAxes() const
{
    std::vector<TwOverlayVertex> lines;
    if (m_Doc.m_Bridge.m_bAxisLines)
        lines = {{0, 0, -5000, 0xFF00FF00}, {0, 0, 5000, 0xFF00FF00}, {-5000, 0, 0, 0xFFFF0000},
                 {5000, 0, 0, 0xFFFF0000},  {0, -500, 0, 0xFF0000FF}, {0, 5000, 0, 0xFF0000FF}};
    if (const CRMObject* pObject = m_Doc.IsPlaying() ? nullptr : m_Doc.GetSelectedObject()) {
        const CTwCross& frame = pObject->Frame;
        // The object's axes cross 5 units above its position.
        const D3DXVECTOR4 place = frame.m_Position + D3DXVECTOR4(0, 5, 0, 0);
        const struct
        {
            const D3DXVECTOR4& vAxis;
            float fStart, fEnd;
            DWORD nColor;
        } axes[] = {
            {frame.m_XVector, -500, 500, 0xFFFF0000}, {frame.m_ZVector, -500, 500, 0xFF0000FF}, {frame.m_YVector, -100, 1000, 0xFF00FF00}};
        // Each axis gives two points, the ends of one line. The lengths grow with the UI scale: at
        // 2 the X axis reaches 1000 units to either side.
        for (const auto& axis : axes)
            for (const float f : {axis.fStart, axis.fEnd})
                lines.push_back(MakeVertex(place + axis.vAxis * (f * m_fUIScale), axis.nColor));
    }
    CTwOverlayPass(Kernel().GetDevice(), OVERLAY_DEPTH).Draw(D3DPT_LINELIST, lines);
}

/// Marks the places of particles and effects.
void CMovieScene::DrawEffects() const
{
    constexpr DWORD nSelectedColor = 0xFFFFFF00;
    C3DDevice* pDevice = Kernel().GetDevice();
    for (const auto& [name, pEffect] : CTWRTMEngineBridge::GetMovie()->GetEffects()) {
        if (pEffect->nType != RM_EVENT_CMD_FX && pEffect->nType != RM_EVENT_FX)
            continue;
        CTwOverlayPass(pDevice, OVERLAY_DEPTH | OVERLAY_BLEND).Draw(D3DPT_TRIANGLELIST, Convert(pEffect->GetMarker()));
        // The selected marker is drawn a second time as a wireframe, in one color instead of its
        // own ones.
        if (pEffect.get() == m_Doc.GetSelectedEffect())
            CTwOverlayPass(pDevice, OVERLAY_WIREFRAME).Draw(D3DPT_TRIANGLELIST, Convert(pEffect->GetMarker(), nSelectedColor));
    }
}
