#include "twkernel.h"
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <tuple>
#include "3ddevice.h"
#include "intbox3frustum.h"
#include "twanicache.h"
#include "twassertscreen.h"
#include "twbillboardmgr.h"
#include "twcamera.h"
#include "twclothobject.h"
#include "twdebugconsole.h"
#include "twdecal.h"
#include "twfilepath.h"
#include "twfpscounter.h"
#include "twfxloadobject.h"
#include "twfxobject.h"
#include "twimageprocess.h"
#include "twinstancingmgr.h"
#include "twlightobject.h"
#include "twlodworld.h"
#include "twmaterial.h"
#include "twparticlepool.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"
#include "twrealmovie.h"
#include "twsavematrix.h"
#include "twshadowmgr.h"
#include "twshadowvolumemgr.h"
#include "twstringpool.h"
#include "twtexture.h"
#include "twuibase.h"
#include "twuiclick.h"
#include "twuserphysicsmgr.h"
#include "twwater.h"
#include "winfile.h"

namespace {

constexpr DWORD INFO_COLOR = 0xFFFFFF00;
constexpr DWORD STATISTICS_COLOR = 0xFF000000;

// Objects up to these radii are drawn only inside the near and the middle frustum.
constexpr float NEAR_RADIUS = 50;
constexpr float MIDDLE_RADIUS = 500;

constexpr size_t PREFETCH = 3;   // objects ahead

float DistanceTo(const TwOBB& box, const TwFrustum& frustum)
{
    const D3DXVECTOR3 toBox = box.vCenter - frustum.vPosition;
    return D3DXVec3Length(&toBox);
}

/// Each ring around a camera begins a fifth farther away than the one before.
int GetRing(float fDistance) { return int(4 * std::log2(1 + fDistance)); }

}

DWORD CTwKernel::ms_nFXFrame = 0;
int CTwKernel::ms_nVisibleCount = 0;
int CTwKernel::ms_nAnimatedCount = 0;

bool IsPhysicsOn() { return true; }
bool IsRenderThread() { return false; }
int GetProcessBufferIndex() { return 0; }
int GetRenderBufferIndex() { return 0; }

CTwKernel::CTwKernel()
    : m_pFpsCounter(std::make_unique<CTwFpsCounter>()), m_pFilePath(std::make_unique<CTwFilePath>()),
      m_pDebugConsole(std::make_unique<CTwDebugConsole>()), m_ObjectPool(DEFAULT_TW_OBJECT_COUNT),
      m_pParticles(std::make_unique<CTwParticlePool>()), m_pUserPhysicsMgr(std::make_unique<CTwUserPhysicsMgr>()),
      m_pWater(std::make_unique<CTwWater>())
{
    m_UpdateList.reserve(1000);
    m_PreCommands.reserve(5000);
    m_PostCommands.reserve(5000);
}

CTwKernel::~CTwKernel()
{
    ReleaseTexture(m_nBlankTexture);
    m_pUiBase.reset();
    m_pUiClick.reset();
    m_pUserPhysicsMgr.reset();
    m_pMovie.reset();

    // Objects and particles first: they hold resources, and bodies that the physics manager must release.
    DeleteAllObjects();
    m_pParticles->Clear();
    m_pWorld.reset();
    m_pTerrainActor.reset();
    ReleaseFont();
    m_pShadowMgr.reset();
    m_pShadowVolumeMgr.reset();
    m_pImageProcess.reset();
    m_pPhysicsMgr.reset();
    m_pDecalMgr.reset();
    m_pWater.reset();
    m_pInstancingMgr.reset();
    m_pBillboardMgr.reset();

    DestroyAllFXTemplates();
    DestroyAllSkins();
    DestroyAllMeshes();
    DestroyAllAnis();
    ReleaseParticleShader();
    DestroyAllParticleGroups();
    DestroyAllMaterials();
    CTwMaterial::ReleaseSharedData();
    DestroyAllTextures();
    for (CTwVertexDeclaration*& pDeclaration : m_pVertexDeclList) {
        delete pDeclaration;
        pDeclaration = nullptr;
    }
}

HRESULT CTwKernel::Initialize(HWND hWnd, int nWidth, int nHeight, bool bWindowed, bool bMultithreaded)
{
    if (!TwAssert(!m_pDevice, "Duplicated Device Allocation!!"))
        return E_FAIL;
    m_pDevice = std::make_unique<C3DDevice>();
    const HRESULT nResult = m_pDevice->CreateDevice(hWnd, nWidth, nHeight, bWindowed, bMultithreaded);
    if (FAILED(nResult)) {
        m_pDevice.reset();   // it may be tried again
        return nResult;
    }
    m_bInitialized = true;
    CTwMaterial::CreateEffectPool();
    CreateFont();

    const std::string folder = GetCurrentFolder();
    SetRootPath(folder.c_str());
    if (m_DataPath.empty())
        SetDataPath((folder + "\\data\\Material\\").c_str());

    InitParticleShader();
    m_nBlankTexture = LoadTexture("data\\blank.dds", 0);
    m_pImageProcess = std::make_unique<CTwImageProcess>();
    m_pImageProcess->Create();
    CreateShadowManagers();
    m_pPhysicsMgr.reset(CreatePhysicsMgr());
    if (m_pPhysicsMgr)
        m_pPhysicsMgr->Initialize();
    m_pDecalMgr = std::make_unique<CTwDecalMgr>();
    m_pInstancingMgr = std::make_unique<CTwInstancingMgr>();
    m_pBillboardMgr = std::make_unique<CTwBillboardMgr>();
    return S_OK;
}

HRESULT CTwKernel::ResetDevice(HWND hWnd, int nWidth, int nHeight, bool bWindowed, bool bMultithreaded)
{
    if (!m_bInitialized)
        return E_FAIL;
    ReleaseFont();
    m_pShadowMgr.reset();
    m_pShadowVolumeMgr.reset();
    m_pDevice.reset();
    m_pDevice = std::make_unique<C3DDevice>();
    const HRESULT nResult = m_pDevice->CreateDevice(hWnd, nWidth, nHeight, bWindowed, bMultithreaded);
    if (FAILED(nResult))
        return nResult;
    m_pImageProcess->Reset();
    CreateShadowManagers();
    CreateFont();
    RestoreDeviceObjects();
    return S_OK;
}

void CTwKernel::CreateShadowManagers()
{
    m_pShadowMgr = std::make_unique<CTwShadowMgr>();
    m_pShadowMgr->Create();
    m_pShadowMgr->SetEnable(m_bShadowEnable);
    m_pShadowVolumeMgr = std::make_unique<CTwShadowVolumeMgr>();
    m_pShadowVolumeMgr->Create();
}

void CTwKernel::ReleaseFont()
{
    if (m_pFont)
        m_pFont->Release();
    m_pFont = nullptr;
}

void CTwKernel::CreateFont()
{
    constexpr int nHeight = 15, nBold = 700, nLevels = 1, nAnyCharset = 1;
    D3DXCreateFont(m_pDevice->GetD3DDevice(), nHeight, 0, nBold, nLevels, FALSE, nAnyCharset, 0, 0, 0, "Arial", &m_pFont);
}

// Textures, buffers, effects and declarations outlive their device; only what depends on its size is recreated.
void CTwKernel::RestoreDeviceObjects()
{
    for (const auto& pObject : m_ObjectPool)
        if (pObject)
            pObject->ProcessMessage(OBJMSG_REBUILD_VERTEX_DECLARATIONS, 0, 0, 0);
    if (m_pWorld)
        m_pWorld->RestoreDeviceObjects();
    m_pUserPhysicsMgr->ReleaseRenderTargets();
    if (m_pUiBase)
        m_pUiBase->Reset();
    if (m_pUiClick)
        m_pUiClick->Reset();
}

void CTwKernel::RenderFrame(float fPhysicsSeconds)
{
    ProcessObjects();
    if (fPhysicsSeconds > 0 && m_pPhysicsMgr) {
        m_pPhysicsMgr->Simulate(fPhysicsSeconds);
        m_pPhysicsMgr->FetchResults();
    }
    UpdateFrame();
    PhysicsStep();
    Render();
}

void CTwKernel::ShowFrame(float fPhysicsSeconds)
{
    RenderFrame(fPhysicsSeconds);
    Present();
    ResetDeviceStates();
}

void CTwKernel::UpdateObject(int nObject, const D3DXMATRIX* pMatrix)
{
    if (!TwAssert(nObject >= 0 && nObject < GetPoolSize(), "nObjectIndex >= 0 && nObjectIndex < m_nPoolSize"))
        return;
    CTwObject* pObject = m_ObjectPool[nObject].get();
    if (!pObject)
        return;
    if (pMatrix)
        pObject->SetObjectMatrix(pMatrix);
    if (nObject >= FIXED_OBJECT_COUNT && pObject->m_nListedFrame != m_nUpdateFrame)
        m_UpdateList.push_back(nObject);
    pObject->m_nListedFrame = m_nUpdateFrame;
    pObject->SetShow(true);
}

void CTwKernel::ClearUpdateList()
{
    m_UpdateList.clear();
    ++m_nUpdateFrame;
}

bool CTwKernel::PlaceObject(CTwObject& object, float fDistance)
{
    object.m_nPlacedFrame = m_nUpdateFrame;
    return object.UpdateLinks(fDistance);
}

bool CTwKernel::IsObjectPlaced(const CTwObject& object) const { return object.m_nPlacedFrame == m_nUpdateFrame; }

void CTwKernel::ShowObject(int nObject, bool bShow)
{
    if (!TwAssert(nObject >= 0, "nObjectIndex >= 0"))
        return;
    if (CTwObject* pObject = GetObject(nObject))
        pObject->SetShow(bShow);
}

void CTwKernel::SetObjectProcess(int nObject, bool bOn)
{
    const auto found = std::find(m_ProcessList.begin(), m_ProcessList.end(), nObject);
    if (found == m_ProcessList.end()) {
        if (bOn)
            m_ProcessList.push_back(nObject);
    } else if (!bOn) {
        m_ProcessList.erase(found);
    }
}

void CTwKernel::AdvanceFXFrame()
{
    ++ms_nFXFrame;
    AdvanceParticleFrames();
}

void CTwKernel::ProcessObjects()
{
    CountFrame();
    MoveLinkedObjects();
}

void CTwKernel::MoveLinkedObjects()
{
    for (size_t i = 0; i < m_ProcessList.size(); ++i)
        if (CTwObject* pObject = GetObject(m_ProcessList[i]))
            pObject->ApplyLinkMatrices();
}

void CTwKernel::PrefetchObject(int nObject) const
{
    const char* pObject = reinterpret_cast<const char*>(m_ObjectPool[nObject].get());
    for (size_t nLine = 0; nLine < sizeof(CTwObject); nLine += 64)
        __builtin_prefetch(pObject + nLine, 1);
}

/// For a loop over the list: brings what it reaches soon from memory, objects before what they carry.
void CTwKernel::PrefetchObjects(const std::vector<int>& list, size_t nPlace) const
{
    if (nPlace + 2 * PREFETCH < list.size())
        PrefetchObject(list[nPlace + 2 * PREFETCH]);
    if (nPlace + PREFETCH < list.size())
        if (const CTwObject* pObject = m_ObjectPool[list[nPlace + PREFETCH]].get())
            pObject->PrefetchParts();
}

void CTwKernel::UpdateFrame()
{
    ms_nVisibleCount = 0;
    ms_nAnimatedCount = 0;
    m_nCameraCount = m_CameraList.size();
    for (size_t i = 0; i < m_nCameraCount; ++i) {
        CTwCamera* pCamera = GetCamera(m_CameraList[i]);
        if (!TwAssert(pCamera, "Invalid Camera!!"))
            continue;
        pCamera->UpdateFrustum();
        BuildPointLightLists();
        static std::vector<std::tuple<int, int, float>> visible;   // ring, object, distance; kept, so that frames allocate nothing
        visible.clear();
        const CTwShadowReach shadows(*pCamera, m_pShadowMgr.get());
        for (size_t n = 0; n < m_UpdateList.size(); ++n) {
            const int nObject = m_UpdateList[n];
            PrefetchObjects(m_UpdateList, n);
            CTwObject* pObject = m_ObjectPool[nObject].get();
            if (!pObject || !pObject->IsEnable())
                continue;
            float fDistance = 0;
            if (!CullObject(m_CameraList[i], nObject, &fDistance)) {
                if (shadows.Includes(*pObject, &fDistance) && PlaceObject(*pObject, fDistance))
                    pCamera->AddUnseenShadowObject(nObject, fDistance);
                else
                    pObject->OnCulled();
                continue;
            }
            ++ms_nVisibleCount;
            if (PlaceObject(*pObject, fDistance)) {
                visible.emplace_back(GetRing(fDistance), nObject, fDistance);
                pCamera->AddShadowObject(nObject);
            }
        }
        // The nearest first: what they hide costs no pixels. Those of a ring stay in the order in which they lie in memory.
        std::sort(visible.begin(), visible.end());
        for (const auto& [nRing, nObject, fDistance] : visible)
            pCamera->AddRenderObject(nObject, fDistance);
    }
    m_pUserPhysicsMgr->Update();
    DrawPointLightSpots();
    if (m_pDecalMgr)
        m_pDecalMgr->Update();
}

void CTwKernel::PhysicsStep() { FlushPendingPhysicsObjects(); }

template <class Pass>
void CTwKernel::ForEachCamera(Pass pass)
{
    for (size_t i = 0; i < m_nCameraCount && i < m_CameraList.size(); ++i) {
        SetActiveCamera(m_CameraList[i]);
        if (m_pActiveCamera) {
            m_pActiveCamera->ApplyRenderDistances();   // the objects have those from the camera that saw them last
            pass();
        }
        EndActiveCamera();
    }
}

template <class Draw>
void CTwKernel::DrawScene(bool bForCamera, Draw draw)
{
    D3DVIEWPORT9 viewport;
    m_pDevice->GetViewportRecord(viewport);
    if (bForCamera)
        m_pDevice->SetViewport(m_pActiveCamera->GetViewport());
    m_pDevice->BeginScene();
    draw();
    m_pDevice->EndScene();
    m_pDevice->SetViewport(viewport);
}

void CTwKernel::Render()
{
    ProcessPreCommands();
    if (m_bDebugInfo) {
        char szText[100];
        AddDebugText(m_nDebugInfoX, m_nDebugInfoY, m_pFpsCounter->GetText(), INFO_COLOR);
        std::snprintf(szText, sizeof(szText), "Draw : %d(%d) / UpdateObject Count : %d", ms_nVisibleCount, ms_nAnimatedCount,
                      int(m_UpdateList.size()));
        AddDebugText(m_nDebugInfoX, m_nDebugInfoY + 20, szText, INFO_COLOR);
    }
    RenderToTexture();
    if (m_pUiBase)
        m_pUiBase->ClearExceptionElements();
    m_pParticles->ForEachUsed([](CTwParticleObject& particle) { particle.m_bShow &= !particle.m_bShowOnce; });
    ForEachCamera([this] {
        RenderCameraTextures();
        ClearView();
        RenderScene();
        if (m_pImageProcess)
            m_pImageProcess->CaptureBackBuffer(m_pDevice.get());
        RenderAlphaScene(true);
        RenderShadowVolumes();
    });
    if (m_pImageProcess)
        m_pImageProcess->CaptureBackBuffer(m_pDevice.get());
    for (const int nObject : m_AlphaResets)
        if (CTwObject* pObject = GetObject(nObject))
            pObject->ResetAlpha();
    m_AlphaResets.clear();
    if (m_pImageProcess) {
        m_pImageProcess->CopyBackBuffer(m_pDevice.get());
        m_pImageProcess->Render(m_pDevice.get());
    }
    RenderUI();
    for (const int nCamera : m_CameraList)
        if (CTwCamera* pCamera = GetCamera(nCamera))
            pCamera->ClearRenderLists();
    if (m_bDebugInfo) {
        char szText[100];
        std::snprintf(szText, sizeof(szText), "DrawCall : %d, Primitive : %d", m_pDevice->GetDrawCallCount(),
                      m_pDevice->GetPrimitiveCount());
        AddDebugText(m_nDebugInfoX, m_nDebugInfoY + 60, szText, STATISTICS_COLOR);
        m_pDevice->ClearCounters();
        int nUsed = 0, nCapacity = 0;
        GetParticleObjectCount(&nUsed, &nCapacity);
        std::snprintf(szText, sizeof(szText), "Particle : %03d / %03d", nUsed, nCapacity);
        AddDebugText(m_nDebugInfoX, m_nDebugInfoY + 80, szText, STATISTICS_COLOR);
    }
    DrawDebugTexts();
    TwAssertReport();
    m_pFpsCounter->Update(1);
}

void CTwKernel::RenderToTexture() { m_pUserPhysicsMgr->Render(m_pDevice.get()); }

/// Shadow map and water reflection, as the active camera sees them. They draw with views and into targets of their own.
void CTwKernel::RenderCameraTextures()
{
    if (!m_pWorld)
        return;
    if (m_pShadowMgr)
        m_pShadowMgr->Render(m_pDevice.get());
    m_pWater->Render(m_pDevice.get(), m_UpdateList);
    SetActiveCamera(m_pActiveCamera->GetKernelPoolIndex());
}

/// The program has cleared the window, but no texture. What lies around an inset must not hide what is seen in it.
void CTwKernel::ClearView()
{
    DrawScene(true, [this] {
        if (GetCameraTarget())
            m_pDevice->Clear(0, 1, 0);
        else if (m_pActiveCamera->GetKernelPoolIndex() != m_CameraList[0])
            m_pDevice->ClearDepthStencil(1, 0);
    });
}

void CTwKernel::RenderScene()
{
    DrawScene(true, [this] {
        if (!m_pWorld || !m_pWorld->FillsView())
            RenderFixedObjects();
        RenderObjectList();
        if (m_pBillboardMgr)
            m_pBillboardMgr->Render(m_pDevice.get());
        if (m_pWorld)
            m_pWorld->Render(m_pDevice.get());
        if (m_pDecalMgr)
            m_pDecalMgr->Render(m_pDevice.get());
        if (m_pPhysicsMgr)
            m_pPhysicsMgr->RenderDebug();
    });
}

void CTwKernel::RenderAlphaScene(bool bParticles)
{
    DrawScene(true, [this, bParticles] {
        RenderAlphaObjectList();
        if (!bParticles)
            return;
        if (m_pImageProcess && (m_pWater->ResetChanged() || !m_pActiveCamera->GetAlphaList().empty()))
            m_pImageProcess->CaptureBackBuffer(m_pDevice.get());   // for effects that bend the picture
        if (m_pRenderCallback)
            m_pRenderCallback->Draw(m_pDevice.get());
        RenderParticleObjectList();
    });
}

void CTwKernel::RenderShadowVolumes()
{
    DrawScene(true, [this] {
        if (m_pShadowVolumeMgr)
            m_pShadowVolumeMgr->Render(m_pDevice.get());
    });
}

void CTwKernel::RenderUI()
{
    DrawScene(false, [this] {
        if (m_pUiBase) {
            m_pUiBase->RenderOverlay(m_pDevice.get());
            m_pUiBase->Render(m_pDevice.get());
        }
        if (m_pUiClick)
            m_pUiClick->Render(m_pDevice.get());
    });
}

void CTwKernel::RenderFixedObjects()
{
    for (int i = 0; i < FIXED_OBJECT_COUNT; ++i) {
        CTwObject* pObject = m_ObjectPool[i].get();
        if (!pObject || !pObject->IsEnable())
            continue;
        pObject->PreRender(m_pDevice.get());
        pObject->Render(m_pDevice.get());
        pObject->RenderSubMeshes(m_pDevice.get());
        pObject->PostRender(m_pDevice.get());
    }
}

void CTwKernel::RenderObjectList()
{
    const CTwMaterial::Scene scene;
    const std::vector<int>& list = m_pActiveCamera->GetRenderList();
    for (size_t i = 0; i < list.size(); ++i) {
        const int nObject = list[i];
        PrefetchObjects(list, i);
        CTwObject* pObject = m_ObjectPool[nObject].get();
        if (!pObject)
            continue;
        pObject->PreRender(m_pDevice.get());
        pObject->Render(m_pDevice.get());
        if (pObject->HasAlphaParts())
            m_pActiveCamera->AddAlphaObject(nObject);
        pObject->PostRender(m_pDevice.get());
        pObject->OnRendered();
        pObject->OnRenderedLate();
    }
    m_pActiveCamera->SortAlphaObjects();
    if (m_pInstancingMgr)
        m_pInstancingMgr->Render(m_pDevice.get());
}

/// Draws the translucent objects from the farthest to the nearest, as they lie over each other.
void CTwKernel::RenderAlphaObjectList()
{
    const std::vector<int>& list = m_pActiveCamera->GetAlphaList();
    for (auto object = list.rbegin(); object != list.rend(); ++object) {
        CTwObject* pObject = m_ObjectPool[*object].get();
        if (!pObject)
            continue;
        pObject->PreRenderAlpha(m_pDevice.get());
        pObject->RenderSubMeshes(m_pDevice.get());
        pObject->PostRender(m_pDevice.get());
    }
}

void CTwKernel::DrawDebugTexts()
{
    if (m_nDebugTextCount == 0)
        return;
    m_pDevice->BeginScene();
    for (int i = 0; i < m_nDebugTextCount; ++i) {
        const DebugText& text = m_DebugTexts[i];
        DrawUIText(text.x, text.y, text.Text.c_str(), 0xFFFFFFFF);
    }
    m_pDevice->EndScene();
    m_nDebugTextCount = 0;
}

void CTwKernel::CollectCameraObjects(CTwLinkedCamera* pCamera)
{
    pCamera->UpdateFrustum();
    for (const int nObject : pCamera->GetLinkedObjects()) {
        CTwObject* pObject = GetObject(nObject);
        if (!pObject)
            continue;
        pObject->UpdateLinks(0);
        pCamera->AddRenderObject(nObject);
    }
}

void CTwKernel::RenderCameraObjectList(CTwLinkedCamera* pCamera, C3DDevice* pDevice)
{
    pCamera->Render(pDevice);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
    RenderObjectList();
    RenderAlphaScene(false);
    pCamera->ClearRenderLists();
}

void CTwKernel::Present() { m_pDevice->Present(); }

void CTwKernel::ResetDeviceStates()
{
    D3DCAPS9 caps;
    IDirect3DDevice9* pD3D = m_pDevice->GetD3DDevice();
    pD3D->GetDeviceCaps(&caps);
    for (DWORD nStage = 0; nStage < caps.MaxSimultaneousTextures; ++nStage)
        m_pDevice->SetTexture(nStage, nullptr);
    for (DWORD nStream = 0; nStream < caps.MaxStreams; ++nStream)
        m_pDevice->SetStreamSource(nStream, nullptr, 0, 0);
    m_pDevice->SetIndices(nullptr);
    m_pDevice->SetVertexShader(nullptr);
    m_pDevice->SetPixelShader(nullptr);
    ClearUpdateList();
    ProcessPostCommands();
    g_SaveMatrix.Reset();
}

void CTwKernel::ResetFrameBuffers()
{
    g_SmallAniCache.Clear();
    g_LargeAniCache.Clear();
    ClearUpdateList();
    ProcessCommands();
    ProcessCommands();
}

CTwObject* CTwKernel::GetObject(int nObject) const
{
    return nObject >= 0 && nObject < GetPoolSize() ? m_ObjectPool[nObject].get() : nullptr;
}

int CTwKernel::GetCameraIndex(int n) const { return n >= 0 && n < int(m_CameraList.size()) ? m_CameraList[n] : -1; }

CTwCamera* CTwKernel::GetCamera(int nObject) const { return ToKind<CTwCamera>(GetObject(nObject)); }

void CTwKernel::SetActiveCamera(int nObject)
{
    m_pActiveCamera = GetCamera(nObject);
    if (!TwAssert(m_pActiveCamera, "false"))
        return;
    m_pActiveCamera->Render(m_pDevice.get());
    if (IDirect3DSurface9* pTarget = GetCameraTarget()) {
        m_pDevice->SetRenderTarget(0, pTarget);
        m_pDevice->SetDepthStencilSurface(m_pDevice->GetDepthStencilSurface(pTarget));
    }
}

/// The texture's surface that the active camera fills; null: it draws into the window.
IDirect3DSurface9* CTwKernel::GetCameraTarget() const
{
    const int nTarget = m_pActiveCamera->GetRenderTargetTexture();
    return nTarget >= 0 && m_pTextureList[nTarget] ? m_pTextureList[nTarget]->GetRenderTarget() : nullptr;
}

void CTwKernel::EndActiveCamera()
{
    if (m_pActiveCamera && m_pActiveCamera->GetRenderTargetTexture() >= 0) {
        m_pDevice->SetRenderTarget(0, m_pDevice->GetBackBufferSurface());
        m_pDevice->SetDepthStencilSurface(m_pDevice->GetBackDepthSurface());
    }
    m_pActiveCamera = nullptr;
}

const D3DXMATRIX* CTwKernel::GetActiveCameraMatrix() const
{
    return TwAssert(m_pActiveCamera, "m_pActiveCamera") ? m_pActiveCamera->GetObjectMatrix() : nullptr;
}

const D3DXMATRIX* CTwKernel::GetViewMatrix() const { return m_pActiveCamera ? m_pActiveCamera->GetViewMatrix() : nullptr; }
const D3DXMATRIX* CTwKernel::GetProjectionMatrix() const { return m_pActiveCamera ? m_pActiveCamera->GetProjectionMatrix() : nullptr; }
const D3DXMATRIX* CTwKernel::GetViewProjectionMatrix() const
{
    return m_pActiveCamera ? m_pActiveCamera->GetViewProjectionMatrix() : nullptr;
}
const D3DXVECTOR4* CTwKernel::GetFogFactor() const { return m_pActiveCamera ? m_pActiveCamera->GetFogFactor() : nullptr; }
const D3DXVECTOR4* CTwKernel::GetFogColor() const { return m_pActiveCamera ? m_pActiveCamera->GetFogColor() : nullptr; }

bool CTwKernel::CullObject(int nCamera, int nObject, float* pDistance)
{
    const CTwCamera* pCamera = static_cast<CTwCamera*>(m_ObjectPool[nCamera].get());
    CTwObject* pObject = m_ObjectPool[nObject].get();
    TwOBB box;
    if (!pObject->IsBoundingBoxValid()) {
        if (pObject->GetMesh() && pObject->GetBox(&box))
            *pDistance = DistanceTo(box, pCamera->GetFrustumNear());
        return true;
    }
    if (!pObject->GetBox(&box))
        return pObject->IsAlwaysVisible();
    const float fRadius = pObject->GetBoundingRadius();
    const TwFrustum& frustum = fRadius < NEAR_RADIUS     ? pCamera->GetFrustumNear()
                               : fRadius < MIDDLE_RADIUS ? pCamera->GetFrustumMiddle()
                                                         : pCamera->GetFrustumFar();
    if (!TestBoxFrustum(box, frustum))
        return false;
    *pDistance = DistanceTo(box, frustum);
    return true;
}

bool CTwKernel::CullObjectForCamera(CTwCamera* pCamera, int nObject, float* pDistance)
{
    CTwObject* pObject = m_ObjectPool[nObject].get();
    if (!pObject->IsBoundingBoxValid())
        return true;
    TwOBB box;
    if (!pObject->GetBox(&box))
        return pObject->IsAlwaysVisible();
    const TwFrustum& frustum = pObject->GetBoundingRadius() < NEAR_RADIUS ? pCamera->GetFrustumNear() : pCamera->GetFrustumMiddle();
    if (!TestBoxFrustum(box, frustum))
        return false;
    *pDistance = DistanceTo(box, frustum);
    return true;
}

bool CTwKernel::IsBoxInCamera(int nCamera, const TwOBB& box)
{
    const CTwCamera* pCamera = GetCamera(nCamera);
    return pCamera && IntersectBoxFrustum(box, pCamera->GetFrustumNear(), 0);
}

bool CTwKernel::IsBoxInActiveCamera(const TwOBB& box)
{
    return m_pActiveCamera && IntersectBoxFrustum(box, m_pActiveCamera->GetFrustumNear(), 0);
}

bool CTwKernel::IsBoxInActiveCameraFar(const TwOBB& box)
{
    return m_pActiveCamera && IntersectBoxFrustum(box, m_pActiveCamera->GetFrustumFar(), 0);
}

bool CTwKernel::IsBoxInActiveCameraFarUpdate(const TwOBB& box) { return IsBoxInActiveCameraFar(box); }

const float* CTwKernel::GetLightRow(int nRow)
{
    CTwObject* pLight = GetObject(m_nDirectionalLight);
    return pLight ? pLight->GetObjectMatrix()->m[nRow] : nullptr;
}

const float* CTwKernel::GetLightDirection() { return GetLightRow(2); }
const float* CTwKernel::GetLightPosition() { return GetLightRow(3); }

const float* CTwKernel::GetLightDiffuse()
{
    auto* pLight = static_cast<CTwLightObject*>(GetObject(m_nDirectionalLight));
    return pLight ? &pLight->GetDiffuse()->x : nullptr;
}

const float* CTwKernel::GetLightSpecular()
{
    auto* pLight = static_cast<CTwLightObject*>(GetObject(m_nDirectionalLight));
    return pLight ? &pLight->GetSpecular()->x : nullptr;
}

const float* CTwKernel::GetLightAmbient()
{
    auto* pLight = static_cast<CTwLightObject*>(GetObject(m_nDirectionalLight));
    return pLight ? &pLight->GetAmbient()->x : nullptr;
}

void CTwKernel::DrawPointLightSpots()
{
    if (m_pWorld)
        m_PointLights.DrawSpots();
}

void CTwKernel::SetImageProcessEnable(int nValue)
{
    if (m_pImageProcess)
        m_pImageProcess->SetEnable(nValue);
}

int CTwKernel::GetImageProcessEnable() { return m_pImageProcess ? m_pImageProcess->GetEnable() : 0; }

void CTwKernel::SetUIGroup(int nGroup)
{
    if (m_pUiBase)
        m_pUiBase->SetGroup(nGroup);
}

void CTwKernel::RenderUIGroup(int nGroup)
{
    if (m_pUiBase)
        m_pUiBase->RenderExceptionElements(m_pDevice.get(), nGroup);
}

void CTwKernel::StartFPSCounter() { m_pFpsCounter->Start(); }
void CTwKernel::SaveScreenShot(const char*) { TwAssert(false, "No Support!!"); }
char* CTwKernel::ReadPoolString(CTwDataStream* pStream) { return CTwStringPool().ReadString(pStream); }
void CTwKernel::FreePoolString(char* szText) { CTwStringPool().FreeString(szText); }
