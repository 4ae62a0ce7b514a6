/*
 * Starts the engine and keeps the scene around the edited model: camera, lights, gizmos, sky,
 * attached physics and the list of effects. Loading is left to m_MeshInfo; OnModelLoaded then
 * drops what hung on the old object, measures the new one and places the camera by it. Render
 * turns yaw, pitch and unit scale into the matrix that the model and its attached bodies share.
 * The effect folder has to be set before Initialize, which lists its files and loads the gizmos'
 * effect from it.
 */
#include "twmtbridge.h"
#include "3ddevice.h"
#include "EngineReport.h"
#include "QmPhysicsLoader.h"
#include "TwUiFont.h"
#include "twaniobject.h"
#include "twcamera.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twlightobject.h"
#include "twmesh.h"
#include "twobjectmessages.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"
#include "twskyboxobject.h"
#include "winfile.h"
#include "wintext.h"
#include <algorithm>

namespace {

constexpr float NEAR_Z = 5, FAR_Z = 100000000;
constexpr float PAN_FACTOR = 0.000888f;   // of the camera's distance, for a pixel
constexpr float CAMERA_DISTANCE = 1000;   // by the view's scale
constexpr float LIGHT_DISTANCE = 135;
constexpr float LIGHT_DROP = 30;
constexpr int POINT_LIGHT_COUNT = 5;
constexpr float LIGHT_GREY = 180 / 255.0f;

bool IsSeparator(char c) { return c == '\\' || c == '/'; }

std::string AsFolder(std::string path)
{
    if (path.empty() || !IsSeparator(path.back()))
        path += '\\';
    return path;
}

// Asks the object for its number of sub-meshes and gives them all the same material.
void BindMaterial(int nObject, int nMaterial)
{
    CTwKernel& kernel = Kernel();
    const auto nSubMeshes = kernel.SendObjectMessage(nObject, OBJMSG_GET_SUBMESH_COUNT);
    for (intptr_t i = 0; i < nSubMeshes; ++i)
        kernel.SendObjectMessage(nObject, OBJMSG_SET_SUBMESH_MATERIAL, i, nMaterial);
}

// With physics off a null actor is returned, so the caller gets an object in both cases and needs
// no test.
std::unique_ptr<CTwPhysicsActorBase> CreateGroundPlane(float a, float b, float c, float d)
{
    if (IsPhysicsOn())
        return std::make_unique<CTwPlaneActor>(a, b, c, d);
    return std::make_unique<CTwNullPhysicsActor>();
}

D3DXVECTOR3 GetRandomDirection()
{
    // A remainder of 0 gives -50 and one of 99 gives 49. Only the direction is left after
    // normalising; AttachBody multiplies in the strength.
    const auto part = [] { return float(Rand() % 100 - 50); };
    D3DXVECTOR3 direction;
    direction.x = part();
    direction.y = part();
    direction.z = part();
    D3DXVec3Normalize(&direction, &direction);
    return direction;
}

}

const char* GetFileNameFromPath(const char* szPath)
{
    const char* szName = szPath;
    // Steps by whole characters, because the second byte of a double-byte character can have the
    // value of a backslash. The result points into szPath and lives no longer than it; a path that
    // ends in a separator gives an empty name.
    for (const char* p = szPath; *p; p += CharBytes(p))
        if (IsSeparator(*p))
            szName = p + 1;
    return szName;
}

std::string ReplaceExtension(const char* szPath, const char* szExtension)
{
    // The dot is looked for in the file name alone, so "v1.2\model" has no extension and comes
    // back unchanged. With "tm", "walk.ta" becomes "walk.tm"; the dot itself is kept from the old
    // path.
    const char* szDot = FindLastChar(GetFileNameFromPath(szPath), '.');
    return szDot ? std::string(szPath, szDot + 1) + szExtension : szPath;
}

int CTwMergeList::Move(int nIndex, int nDirection)
{
    // Only the sign of nDirection counts. At either end the old index is returned, so the caller
    // can use the answer as the new selection. nIndex must be an existing entry.
    const int nTo = nIndex + (nDirection > 0 ? 1 : -1);
    if (nTo < 0 || nTo >= GetCount())
        return nIndex;
    std::swap(m_Paths[nIndex], m_Paths[nTo]);
    return nTo;
}

CTwMTBridge::CTwMTBridge() : m_pKernel(std::make_unique<CTwKernel>())
{
    D3DXMatrixIdentity(&m_matWorld);
    // Runs before the device exists, which is why SetDepthRange tests the camera pointer.
    ResetCamera();
}

CTwMTBridge::~CTwMTBridge()
{
    // The model, the attached bodies and the sky are released through the kernel, and plane and
    // font are reset here, all while the kernel still exists.
    if (m_pKernel->IsInitialized())
        NewModel();
    m_pGroundPlane.reset();
    m_pFont.reset();
}

bool CTwMTBridge::Initialize(HWND hWnd, const RECT& rect)
{
    if (FAILED(m_pKernel->Initialize(hWnd, rect.right - rect.left, rect.bottom - rect.top, true, false)))
        return false;
    m_pKernel->SetDebugInfo(false, -1, -1);
    m_nCamera = m_pKernel->CreateCameraObject(-1, 0, 0, 1, 1, false);
    m_pKernel->GetCamera(m_nCamera)->SetNearFar(NEAR_Z, FAR_Z);
    m_pKernel->GetCamera(m_nCamera)->SetViewRange(NEAR_Z, FAR_Z);
    m_nDirLight = m_pKernel->CreateLightObject(CTwLightObject::LIGHT_DIRECTIONAL);
    for (int i = 0; i < POINT_LIGHT_COUNT; ++i)
        m_PointLights.push_back(m_pKernel->CreateLightObject(CTwLightObject::LIGHT_POINT));
    GetDirectionalLight()->SetAmbient(LIGHT_GREY, LIGHT_GREY, LIGHT_GREY, 1);
    GetDirectionalLight()->SetDiffuse(LIGHT_GREY, LIGHT_GREY, LIGHT_GREY, 1);
    // CreateGizmos and the font take their files from this folder, so it must be known before
    // them.
    m_strWorkDir = AsFolder(m_pKernel->GetCurrentDirectory());
    ReadFxFolder();
    // On failure the font is never made, and Render takes its absence as the sign to draw nothing.
    if (!CreateGizmos())
        return false;

    SetImageProcess(m_bImageProcess);
    ResetCamera();
    ResetLight();
    QmPhysicsLoader::LoadPhysicsSetting("data\\PhysicsSetting.txt");
    m_pKernel->CreateUI();
    {
        // The block ends the folder's hold as soon as the font has been made.
        const auto folder = CTwFolder::At(m_strWorkDir + "data");
        m_pFont = std::make_unique<CTwUiFont>();
    }
    SetGroundHeight(0);
    return true;
}

void CTwMTBridge::ReadFxFolder()
{
    const std::string pattern = m_strFxFolder + "*.fx";
    // The first call only counts. The extra entry keeps the array from being empty, and since all
    // entries start out as zeros, unused ones are skipped below. Names are appended to m_FxFiles,
    // so a second run would list them twice.
    std::vector<char[256]> names(ListFiles(pattern.c_str(), nullptr) + 1);
    ListFiles(pattern.c_str(), names.data());
    for (const char* szName : names)
        if (*szName)
            m_FxFiles.push_back(std::make_unique<FxFileEntry>(FxFileEntry{m_strFxFolder + szName, false, false, true}));
}

bool CTwMTBridge::CreateGizmos()
{
    const auto load = [this](const char* szFile) {
        const int nMesh = m_pKernel->LoadOwnMesh((m_strWorkDir + szFile).c_str());
        if (nMesh == -1)
            SetLastError(MT_ERROR_GIZMO, m_strWorkDir + szFile);
        return nMesh;
    };
    // The light is not tried when the arrow is missing, so the recorded error names the first file
    // that failed.
    const int nArrow = load("Data\\arrow.tm"), nLight = nArrow == -1 ? -1 : load("Data\\light.tm");
    if (nLight == -1)
        return false;
    m_nArrowGizmo = m_pKernel->CreateStaticObject(nArrow, false);
    // The light objects all show the one mesh loaded above.
    for (int i = 0; i < POINT_LIGHT_COUNT; ++i)
        m_LightGizmos.push_back(m_pKernel->CreateStaticObject(nLight, false));
    const std::string fx = m_strFxFolder + "default.fx";
    const int nMaterial = m_pKernel->LoadMaterial(fx.c_str(), true);
    if (nMaterial == -1)
        SetLastError(MT_ERROR_FX, fx);
    BindMaterial(m_nArrowGizmo, nMaterial);
    for (const int nGizmo : m_LightGizmos)
        BindMaterial(nGizmo, nMaterial);
    return true;
}

void CTwMTBridge::OnResize(HWND hWnd, const RECT& rect)
{
    // A window can be sized before the engine has started.
    if (!m_pKernel->IsInitialized())
        return;
    m_pKernel->ResetDevice(hWnd, rect.right - rect.left, rect.bottom - rect.top, true, false);
    SetDepthRange();   // takes the window's proportions
    // Resetting a Direct3D 9 device returns its render states to their defaults, so wireframe has
    // to be set again.
    m_pKernel->GetDevice()->SetRenderState(D3DRS_FILLMODE, m_bWireframe ? D3DFILL_WIREFRAME : D3DFILL_SOLID);
}

void CTwMTBridge::SetLastError(int nError, const std::string& reason)
{
    m_nLastError = nError;
    m_strErrorReason = reason;
}

std::string CTwMTBridge::GetErrorMessage() const
{
    static const std::pair<int, const char*> texts[] = {
        {MT_ERROR_GIZMO, "툴용 기본 메쉬가 없습니다."},
        {MT_ERROR_FX, "fx 리스트에 있어야 할 fx 파일이 없습니다."},
        {MT_ERROR_NO_MESH, "불러들이려는 *.ta에 대응하는 매쉬가 없습니다."},
        {MT_ERROR_OLD_SKIN, "죄송합니다. 해당 버젼의 스킨은 더 이상 사용되지 않습니다."},
        {MT_ERROR_BAD_SKIN, "스킨 파일이 손상되었습니다."},
        {MT_ERROR_NEW_SKIN, "툴을 업그레이드 하시기 바랍니다. 데이터 파일버젼이 상위 툴용입니다."},
        {MT_ERROR_SKIN_PARTS, "다음 서브메쉬에는 스킨을 적용할 수 없습니다."},
    };
    std::string text;
    // Codes that are not in the table, such as MT_ERROR_LOAD, show their reason alone. The line
    // break is added only if there is text on both sides of it.
    for (const auto& [nError, szText] : texts)
        if (nError == m_nLastError)
            text = szText;
    if (!text.empty() && !m_strErrorReason.empty())
        text += '\n';
    return text + m_strErrorReason;
}

void CTwMTBridge::SetFxFolder(const char* szPath)
{
    // File names are appended directly to this folder, so it must end in a separator.
    m_strFxFolder = AsFolder(szPath);
    m_pKernel->SetDataPath(m_strFxFolder.c_str());
}

// Models

void CTwMTBridge::OnModelLoaded()
{
    // The attached bodies and the animation pointer belong to the object that has just been
    // replaced, so they go first. The bounds come before the camera, whose place is computed from
    // them; a locked camera stays, but the bounds are still renewed.
    DetachSimuls();
    UpdateBounds();
    if (!m_bCameraLocked)
        ResetCamera();
    // The new object does not know which helpers were switched on.
    ApplyToggles();
}

bool CTwMTBridge::LoadSkin(const char* szPath)
{
    const int nResult = m_MeshInfo.LoadSkin(szPath);
    // With MT_ERROR_SKIN_PARTS the model is loaded, only not wholly dressed. The view must be set
    // up for it although the answer is false.
    if (nResult == 0 || nResult == MT_ERROR_SKIN_PARTS) {
        OnModelLoaded();
        CloseSky();
    }
    return nResult == 0;
}

bool CTwMTBridge::LoadMesh(const char* szPath)
{
    if (m_MeshInfo.LoadMesh(szPath) != 0)
        return false;
    OnModelLoaded();
    CloseSky();
    return true;
}

bool CTwMTBridge::LoadAnimation(const char* szPath)
{
    if (m_MeshInfo.LoadAnimation(szPath) != 0)
        return false;
    OnModelLoaded();
    // Must follow OnModelLoaded, since DetachSimuls sets this pointer to null.
    m_pAniObject = ToKind<CTwAniObject>(m_pKernel->GetObject(GetModelObject()));
    m_nCurrentAni = 0;
    m_fFrame = 0;
    ShowFrame();
    return true;
}

void CTwMTBridge::NewModel()
{
    m_MeshInfo.Clear();
    DetachSimuls();
    CloseSky();
}

/// For what is shown beside the model. -1: see GetLastError.
int CTwMTBridge::LoadOtherSkin(const char* szPath)
{
    m_pKernel->FlushResources();
    // The caller owns the returned slot and has to give it back.
    const int nSkin = m_pKernel->LoadOwnSkin(-1, szPath);   // from its files, whatever is in use already
    if (nSkin == -1)
        SetLastError(MT_ERROR_LOAD, CString("skin 파일이 없습니다\n") + szPath);
    return nSkin;
}

bool CTwMTBridge::OpenSky(const char* szPath)
{
    const int nSkin = LoadOtherSkin(szPath);
    if (nSkin == -1)
        return false;
    m_pKernel->CreateSkyBoxObjectFromSkin(nSkin);
    m_pKernel->ReleaseSkin(nSkin);   // the object holds it from now on
    return true;
}

void CTwMTBridge::CloseSky()
{
    m_pKernel->DeleteObject(CTwSkyBoxObject::GetCurrentIndex());
    m_pKernel->FlushResources();
}

void CTwMTBridge::ReleaseSimul(const SimulEntry& simul)
{
    // The object goes before the skin that it was made from. A body that stands in the model's
    // place has no handle in its entry, because m_MeshInfo owns that object.
    m_pKernel->DeleteObject(simul.nObject);
    m_pKernel->DestroySkin(simul.nSkin);
}

void CTwMTBridge::DetachSimuls()
{
    // The callers have replaced or cleared the model object already, so this pointer is no longer
    // valid, and a body that stood in the model's place is gone before its skin is released below.
    m_pAniObject = nullptr;
    for (const SimulEntry& simul : m_SimulList)
        ReleaseSimul(simul);
    m_SimulList.clear();
}

bool CTwMTBridge::AttachSimul(const char* szPath, float fPower)
{
    FILE* pFile = OpenTextFile(szPath, "rt");
    if (!pFile) {
        SetLastError(MT_ERROR_LOAD, GetErrorText(::GetLastError()));
        return false;
    }
    char szKind[3] = "";
    // Reads at most two characters. A file that starts with "10" describes a body; everything
    // else, an empty file included, goes to AttachShapes, which reports it if no shapes are found.
    const bool bRead = fgets(szKind, sizeof(szKind), pFile);
    fclose(pFile);
    if (m_pAniObject)
        m_pKernel->SetObjectProcess(GetModelObject(), true);
    return bRead && strcmp(szKind, "10") == 0 ? AttachBody(szPath, fPower) : AttachShapes(szPath);
}

bool CTwMTBridge::AttachShapes(const char* szText)
{
    if (!m_pAniObject) {
        SetLastError(MT_ERROR_LOAD, "애니메이션을 먼저 로드해 주십시오...");
        return false;
    }
    // The object is given the bare address of this list. Being on the heap, the list keeps that
    // address when its owner moves into m_SimulList and when m_SimulList grows.
    auto pShapes = std::make_unique<std::vector<CollisionMeshInfo>>();
    QmPhysicsLoader::LoadCollisionMeshInfo(szText, pShapes.get());
    if (pShapes->empty()) {
        SetLastError(MT_ERROR_LOAD, "simul 파일이 아닙니다.");
        return false;
    }
    m_pKernel->SendObjectMessage(GetModelObject(), ANIMSG_SET_COLLISION_OBJECTS, reinterpret_cast<intptr_t>(pShapes.get()));
    m_SimulList.push_back({-1, -1, szText, nullptr, std::move(pShapes)});
    return true;
}

bool CTwMTBridge::AttachBody(const char* szText, float fPower)
{
    // Attaching the same file again replaces the earlier body instead of adding a second one.
    const auto old = std::find_if(m_SimulList.begin(), m_SimulList.end(), [=](const SimulEntry& simul) { return simul.strPath == szText; });
    if (old != m_SimulList.end()) {
        // The body is then the model object itself. It has to be deleted through m_MeshInfo before
        // ReleaseSimul takes its skin away.
        if (!m_pAniObject)
            m_MeshInfo.SetObjectHandle(-1);   // it stands in the model's place
        ReleaseSimul(*old);
        m_SimulList.erase(old);
    }
    // For "flag.txt" the skin is "flag.skin". The object handle starts at -1 and is set only if
    // the body joins an animated model.
    SimulEntry simul = {-1, LoadOtherSkin(ReplaceExtension(szText, "skin").c_str()), szText, std::make_unique<PHYSICS_DATA_CONTAINER>(),
                        nullptr};
    QmPhysicsLoader::LoadPhysicsObjectInfo(szText, simul.pPhysics.get());
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    const int nBody = m_pKernel->CreateClothObjectFromSkin(simul.nSkin, simul.pPhysics.get(), &identity);
    if (nBody == -1) {
        // If the skin itself was missing, LoadOtherSkin has recorded the reason, which must not be
        // overwritten.
        if (simul.nSkin != -1)
            SetLastError(MT_ERROR_LOAD, "simul 파일이 없습니다");
        ReleaseSimul(simul);
        // The earlier body was taken away above, so the still mesh is put back and the view is not
        // left empty.
        if (GetModelObject() == -1)
            m_MeshInfo.ShowMesh();
        return false;
    }
    // Beside an animation the entry owns the body and deletes it later. The message ties it to the
    // model object.
    if (m_pAniObject) {
        simul.nObject = nBody;
        m_pKernel->SendObjectMessage(nBody, OBJMSG_CLOTH_ATTACH, GetModelObject());
    } else {
        const D3DXVECTOR3 push = GetRandomDirection() * fPower;
        m_pKernel->SendObjectMessage(nBody, OBJMSG_CLOTH_SCATTER, reinterpret_cast<intptr_t>(&push));
        // The body takes the model's place and belongs to m_MeshInfo from now on. The entry keeps
        // -1 as its object, otherwise ReleaseSimul would delete it a second time.
        m_MeshInfo.SetObjectHandle(nBody, true);
        m_pKernel->SetObjectProcess(nBody, true);
        ApplyToggles();
    }
    m_SimulList.push_back(std::move(simul));
    return true;
}

// Animation

int CTwMTBridge::GetAnimationCount() const { return m_pAniObject ? m_pAniObject->GetAniCount() : 0; }
int CTwMTBridge::GetAnimationLength() const { return m_pAniObject ? m_pAniObject->GetAniLength(m_nCurrentAni) : 0; }

void CTwMTBridge::ShowFrame()
{
    if (m_pAniObject)
        m_pAniObject->PushCurrentAni(m_nCurrentAni, m_fFrame);
}

void CTwMTBridge::AdvanceAnimation()
{
    // The frame is shown before it is counted on, so frame 0 gets its turn; a paused animation
    // goes on being shown too.
    ShowFrame();
    if (!m_pAniObject || !m_bPlay)
        return;
    m_fFrame += 1;
    // With a length of 30, frame 29 is followed by 0. Without looping, playing stops there, at the
    // first frame.
    if (GetCurrentFrame() >= GetAnimationLength()) {
        m_fFrame = 0;
        m_bPlay = m_bLoop;
    }
}

void CTwMTBridge::StepFrame(int nStep)
{
    const int nLength = GetAnimationLength();
    // Adding one length keeps the remainder from turning negative: at frame 0 of 30, a step of -1
    // gives 29. This holds for steps back of up to one length.
    if (nLength > 0)
        m_fFrame = float((GetCurrentFrame() + nStep + nLength) % nLength);
}

void CTwMTBridge::SetFrame(int nFrame)
{
    // The inner maximum keeps the range valid without an animation, where the length is 0. Of 30
    // frames, 40 becomes 29.
    m_fFrame = float(std::clamp(nFrame, 0, std::max(GetAnimationLength() - 1, 0)));
    ShowFrame();
}

void CTwMTBridge::StepAnimation(int nStep)
{
    // Stops at both ends and does not wrap around as StepFrame does.
    const int nAni = m_nCurrentAni + nStep;
    if (nAni < 0 || nAni >= GetAnimationCount())
        return;
    m_nCurrentAni = nAni;
    m_fFrame = 0;
    ShowFrame();
}

// View

void CTwMTBridge::UpdateBounds()
{
    const auto* pBox =
        reinterpret_cast<const AABB*>(GetModelObject() == -1 ? 0 : m_pKernel->SendObjectMessage(GetModelObject(), OBJMSG_GET_MESH_BOX));
    // Without a model or a box the last measures stay in force.
    if (!pBox)
        return;
    constexpr float fSmallest = 0.001f;
    const D3DXVECTOR3 extent = pBox->GetExtent();
    // With a unit scale of 0.01, an extent of 300 gives a view scale of 1 and one of 600 gives 2.
    // The camera's distance grows in step with it, so models of different size fill the view
    // alike. The lower limit keeps the scale above 0.
    m_fViewScale = std::max({extent.x, extent.y, fSmallest}) / (300 / (m_fUnitScale * 100));
    m_vCenter = pBox->GetCenter();
    m_fFrontZ = m_vCenter.z - extent.z * m_fUnitScale * 100;
    // With a depth of 100, a model counts as flat when it is less than 5 high. ResetCamera then
    // tilts it.
    m_bFlat = extent.y < extent.z / 20;
}

/// A small model that is seen from near does not fall out at the front.
void CTwMTBridge::SetDepthRange()
{
    if (CTwCamera* pCamera = m_pKernel->GetCamera(m_nCamera))
        pCamera->SetNearFar(std::min(NEAR_Z, m_fViewScale * CAMERA_DISTANCE / 20), FAR_Z);
}

void CTwMTBridge::ResetCamera()
{
    m_CameraFrame.Reset();
    m_CameraFrame.SetPosition(m_vCenter.x, m_vCenter.y, m_fFrontZ - m_fViewScale * CAMERA_DISTANCE);
    SetDepthRange();
    m_fYaw = 180;
    m_fPitch = m_bFlat ? -30.0f : 0;   // water would be a line
}

void CTwMTBridge::ResetLight()
{
    m_LightFrame.Reset();
    m_LightFrame.LookAt({0, 0, 1}, nullptr);
    m_LightFrame.RotatePitch(128);   // downwards
}

void CTwMTBridge::PanCamera(int dx, int dy)
{
    D3DXVECTOR3 position = m_CameraFrame.GetPosition();
    // A pixel moves further the further the camera is from the world's origin: at a distance of
    // 1000 it is 0.888. The camera goes against the mouse, so the picture seems to follow it.
    const float fStep = D3DXVec3Length(&position) * PAN_FACTOR;
    const D3DXVECTOR4 &right = m_CameraFrame.m_XVector, &up = m_CameraFrame.m_YVector;
    position += D3DXVECTOR3(right.x, right.y, right.z) * (float(-dx) * fStep);
    position += D3DXVECTOR3(up.x, up.y, up.z) * (float(dy) * fStep);
    m_CameraFrame.SetPosition(position.x, position.y, position.z);
}

void CTwMTBridge::DollyCamera(float fAmount)
{
    const D3DXVECTOR4& front = m_CameraFrame.m_ZVector;
    // Scaled by the model's size, so that the same amount covers a like share of a small and of a
    // large model.
    const D3DXVECTOR3 position = m_CameraFrame.GetPosition() + D3DXVECTOR3(front.x, front.y, front.z) * (fAmount * m_fViewScale);
    m_CameraFrame.SetPosition(position.x, position.y, position.z);
}

void CTwMTBridge::RotateModel(float fYaw, float fPitch)
{
    m_fYaw -= fYaw;
    m_fPitch -= fPitch;
}

void CTwMTBridge::RotateLight(int dx, int dy)
{
    m_LightFrame.RotateYawMatrix(dx);
    m_LightFrame.RotatePitch(-dy);
}

void CTwMTBridge::UpdateModelTransform()
{
    if (GetModelObject() == -1)
        return;
    constexpr float fRadian = 3.14159f / 180;
    D3DXMATRIX part;
    // The order matters: the centre goes to the origin, then come yaw, pitch and scale, and then
    // the way back. Without the first step the model would swing around the origin and not turn on
    // the spot.
    D3DXMatrixTranslation(&m_matWorld, -m_vCenter.x, -m_vCenter.y, -m_vCenter.z);
    m_matWorld *= *D3DXMatrixRotationY(&part, m_fYaw * fRadian);
    m_matWorld *= *D3DXMatrixRotationX(&part, m_fPitch * fRadian);
    const float fScale = m_fUnitScale * 100;
    m_matWorld *= *D3DXMatrixScaling(&part, fScale, fScale, fScale);
    m_matWorld *= *D3DXMatrixTranslation(&part, m_vCenter.x, m_vCenter.y, m_vCenter.z);
    m_pKernel->UpdateObject(GetModelObject(), &m_matWorld);
    for (const SimulEntry& simul : m_SimulList)
        if (simul.nObject != -1)
            m_pKernel->UpdateObject(simul.nObject, &m_matWorld);
    m_pKernel->UpdateObject(m_nCamera, &m_CameraFrame.GetMatrix());
}

void CTwMTBridge::PlaceLights()
{
    const float fDistance = m_fViewScale * LIGHT_DISTANCE;
    const D3DXVECTOR4& front = m_LightFrame.m_ZVector;
    // The light stands against its own direction, so it shines towards the origin.
    const D3DXVECTOR3 place = D3DXVECTOR3(front.x, front.y, front.z) * -fDistance;
    if (m_bShowLightGizmos) {
        // The arrow borrows the light's frame from a raised place, 105 higher at a view scale of
        // 1. The true place is set again below, and the directional light must be updated after
        // that.
        m_LightFrame.SetPosition(place.x, place.y + fDistance - LIGHT_DROP, place.z);
        m_pKernel->UpdateObject(m_nArrowGizmo, &m_LightFrame.GetMatrix());
        for (size_t i = 0; i < m_PointLights.size(); ++i) {
            CTwObject* pLight = m_pKernel->GetObject(m_PointLights[i]);
            if (static_cast<CTwLightObject*>(pLight)->GetPosition()->w != 0)   // it has a range
                m_pKernel->UpdateObject(m_LightGizmos[i], pLight->GetObjectMatrix());
        }
    }
    m_LightFrame.SetPosition(place.x, place.y, place.z);
    m_pKernel->UpdateObject(m_nDirLight, &m_LightFrame.GetMatrix());
}

void CTwMTBridge::DrawStatus()
{
    const CTwObject* pModel = m_pKernel->GetObject(GetModelObject());
    char szText[256];
    // Levels count from 0 and are shown from 1. Without a model only the frame rate is written.
    if (CTwMesh* pMesh = pModel ? pModel->GetMesh() : nullptr)
        snprintf(szText, sizeof(szText), "@(reset)@(scale=0.6,0.6)LOD : %d/%d %d,  %s", pMesh->SelectLOD(0) + 1, pMesh->GetLODCount(),
                 pMesh->GetPrimitiveCount(), m_pKernel->GetFPSText());
    else
        snprintf(szText, sizeof(szText), "@(reset)@(scale=0.6,0.6)%s", m_pKernel->GetFPSText());
    m_pFont->DrawText(3, 1, -1, -1, szText, 1);
}

void CTwMTBridge::Render()
{
    if (!m_pFont)   // the engine did not start
        return;
    m_pKernel->SetUILayer(-1);
    DrawStatus();
    UpdateModelTransform();
    // Repeated for each frame, so an effect that was reloaded or newly bound gets the value as
    // well.
    m_MeshInfo.ShowWholeFoliage();
    PlaceLights();
    // A COLORREF has red in its lowest byte, while Direct3D expects it above green and blue. Red,
    // 0x0000FF, becomes 0xFFFF0000 with full alpha.
    const DWORD nBackground = 0xFF000000 | DWORD(GetRValue(m_nBackground) << 16 | GetGValue(m_nBackground) << 8 | GetBValue(m_nBackground));
    m_pKernel->GetDevice()->Clear(nBackground, 1, 0);
    // Passes the same step each time, however long the last picture took.
    m_pKernel->ShowFrame(1 / 60.0f);
}

void CTwMTBridge::ToggleWireframe()
{
    if (!m_pKernel->IsInitialized())
        return;
    m_bWireframe = !m_bWireframe;
    m_pKernel->GetDevice()->SetRenderState(D3DRS_FILLMODE, m_bWireframe ? D3DFILL_WIREFRAME : D3DFILL_SOLID);
    m_pKernel->GetPhysicsMgr()->SetDebugRender(m_bWireframe);
}

void CTwMTBridge::ToggleBox()
{
    // Without a model the flag stays as it is, so the switch cannot change unseen.
    if (GetModelObject() == -1)
        return;
    m_bShowBox = !m_bShowBox;
    ApplyToggles();
}

void CTwMTBridge::ToggleGrid()
{
    if (GetModelObject() == -1)
        return;
    m_bShowGrid = !m_bShowGrid;
    ApplyToggles();
}

void CTwMTBridge::ApplyToggles()
{
    // The flags live here and not in the object, so they have to be sent again whenever another
    // object takes the model's place.
    m_pKernel->SendObjectMessage(GetModelObject(), OBJMSG_SHOW_BOX, m_bShowBox);
    m_pKernel->SendObjectMessage(GetModelObject(), OBJMSG_SHOW_GRID, m_bShowGrid);
}

void CTwMTBridge::SetImageProcess(bool bOn)
{
    m_bImageProcess = bOn;
    m_pKernel->SetImageProcessEnable(bOn);
}

void CTwMTBridge::SetGroundHeight(float fHeight)
{
    // The old plane is removed first; assignment alone would build the new one while the old one
    // still stands.
    m_pGroundPlane.reset();
    m_pGroundPlane = CreateGroundPlane(0, 1, 0, fHeight);
}

// The cast is unchecked: it relies on the handle of the light that Initialize created.
CTwLightObject* CTwMTBridge::GetDirectionalLight() const { return static_cast<CTwLightObject*>(m_pKernel->GetObject(m_nDirLight)); }

// Effect files

const FxFileEntry* CTwMTBridge::GetFxEntry(int nIndex) const
{
    // An index of -1, for no selection, gives null like any other outside the list.
    return nIndex >= 0 && nIndex < GetFxCount() ? m_FxFiles[nIndex].get() : nullptr;
}

const FxFileEntry* CTwMTBridge::FindFx(const char* szFileName) const
{
    // Compares without folder and in any letter case, and answers the first match. The entries are
    // allocated one by one, so a pointer handed out stays valid when the list grows.
    for (const auto& pEntry : m_FxFiles)
        if (_stricmp(GetFileNameFromPath(pEntry->strPath.c_str()), szFileName) == 0)
            return pEntry.get();
    return nullptr;
}

int CTwMTBridge::AddFx(const char* szFileName)
{
    m_FxFiles.push_back(std::make_unique<FxFileEntry>(FxFileEntry{m_strFxFolder + szFileName}));
    // The new entry is the last, so this is its index. Names are not compared with those already
    // listed.
    return GetFxCount() - 1;
}

void CTwMTBridge::SelectFx(int nIndex)
{
    // Must be an existing entry, since its marks are written at once: a newly selected effect
    // counts as saved and unmodified.
    m_nCurrentFx = nIndex;
    MarkFxSaved(nIndex);
}

void CTwMTBridge::MarkFxSaved(int nIndex)
{
    m_FxFiles[nIndex]->bModified = false;
    m_FxFiles[nIndex]->bSaved = true;
}

void CTwMTBridge::MarkCurrentFxModified()
{
    if (m_nCurrentFx != -1)
        m_FxFiles[m_nCurrentFx]->bModified = true;
}

const char* CTwMTBridge::GetCurrentFxPath() const { return m_nCurrentFx == -1 ? nullptr : m_FxFiles[m_nCurrentFx]->strPath.c_str(); }

void CTwMTBridge::SetCurrentFxCompiled(bool bSuccess)
{
    if (m_nCurrentFx != -1)
        m_FxFiles[m_nCurrentFx]->bCompileFailed = !bSuccess;
}

// Without a selected effect the answer is false.
bool CTwMTBridge::IsCurrentFxCompiled() const { return m_nCurrentFx != -1 && !m_FxFiles[m_nCurrentFx]->bCompileFailed; }
