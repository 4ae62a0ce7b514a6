#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>
#include "wintypes.h"
#include "d3d9types.h"
#include "d3dx9math.h"
#include "singleton.h"
#include "twbox.h"
#include "twpointlights.h"

class C3DDevice;
class CTwAni;
class CTwBillboardMgr;
class CTwCamera;
class CTwDataStream;
class CTwDebugConsole;
class CTwDecalMgr;
class CTwFilePath;
class CTwFpsCounter;
class CTwFXTemplate;
class CTwImageProcess;
class CTwInstancingMgr;
class CTwLinkedCamera;
class CTwLODWorld;
class CTwMaterial;
class CTwMesh;
class CTwObject;
class CTwParticleGroup;
class CTwParticleObject;
class CTwParticlePool;
class CTwPhysicsActorBase;
class CTwPhysicsMgrBase;
class CTwRealMovie;
class CTwShadowMgr;
class CTwShadowVolumeMgr;
class CTwSkin;
class CTwTexture;
class CTwUiBase;
class CTwUiClick;
class CTwUserPhysicsMgr;
class CTwVertexDeclaration;
class CTwWater;
struct ID3DXEffect;
struct ID3DXEffectPool;
struct ID3DXFont;
struct IDirect3DBaseTexture9;
struct IDirect3DIndexBuffer9;
struct IDirect3DSurface9;
struct IDirect3DTexture9;
struct IDirect3DVertexBuffer9;
struct PHYSICS_DATA_CONTAINER;
struct TwAniBlendInfo;
struct TwNodeMaterial;

/// A change to the object graph that waits for its place in the frame.
struct KERNEL_COMMAND
{
    int nCommand;
    int nBuffer[4];   // object, first, second and third argument; a float keeps its bits
};

enum KERNEL_COMMAND_ID
{
    KERNEL_CMD_DELETE_OBJECT = 1,      // object
    KERNEL_CMD_MATERIAL_LOST = 5,      //
    KERNEL_CMD_LINK_OBJECT = 16,       // parent, link dummy or bone, child
    KERNEL_CMD_UNLINK_OBJECT = 17,     // parent, child
    KERNEL_CMD_UNLINK_BONE = 18,       // animated object, bone
    KERNEL_CMD_PROPAGATE_FLAG = 256,   // object, flag
    KERNEL_CMD_SET_ALPHA = 257,        // object, -, -, alpha
    KERNEL_CMD_PROPAGATE_MARK = 258,   // object
    KERNEL_CMD_DEVICE_STATE = 259,     // -, -, -, value
};

/// Messages that the kernel itself answers, under handle KERNEL_HANDLE.
enum KERNEL_QUERY_ID
{
    KERNEL_QUERY_SKIN_INFO = 54,
    KERNEL_QUERY_TEXTURE_INFO = 1010,
    KERNEL_QUERY_LIST_FILES = 1011,
};
constexpr int KERNEL_HANDLE = 0x10000000;

constexpr int DEFAULT_TW_OBJECT_COUNT = 30000;

struct TwTextureInfo
{
    int nWidth;
    int nHeight;
};

struct TwUiCorner
{
    int x, y;
    float r, g, b, a;
};

/// The program's own drawing inside the scene, once per camera.
class CTwRenderCallback
{
public:
    virtual ~CTwRenderCallback() = default;
    virtual void Draw(C3DDevice* pDevice) = 0;
};

/// The engine's centre: the scene objects, the resources they share, and the order in which a frame is updated and drawn.
/// Objects are named by their pool index, resources by their slot; -1 is none.
class CTwKernel : public CSingleton<CTwKernel>
{
public:
    // Life
    CTwKernel();
    virtual ~CTwKernel();
    HRESULT Initialize(HWND hWnd, int nWidth, int nHeight, bool bWindowed, bool bMultithreaded);
    /// Recreates the device, for example for another window size; objects and slots stay.
    HRESULT ResetDevice(HWND hWnd, int nWidth, int nHeight, bool bWindowed, bool bMultithreaded);
    bool IsInitialized() const { return m_bInitialized; }
    C3DDevice* GetDevice() const { return m_pDevice.get(); }
    CTwFilePath* GetFilePath() const { return m_pFilePath.get(); }

    // Frame
    /// Draws all that UpdateObject named: ProcessObjects, physics for that time (0: none), UpdateFrame, PhysicsStep and Render.
    void RenderFrame(float fPhysicsSeconds = 0);
    /// The whole frame, for programs that draw nothing over the picture: RenderFrame, Present and ResetDeviceStates.
    void ShowFrame(float fPhysicsSeconds = 0);

    // Its steps, in order
    /// Has the object drawn in this frame; a null matrix leaves it where it is.
    void UpdateObject(int nObject, const D3DXMATRIX* pMatrix);
    void ShowObject(int nObject, bool bShow);
    /// Objects on the process list drive their links, cloth and ragdolls in ProcessObjects.
    void SetObjectProcess(int nObject, bool bOn);
    void AdvanceFXFrame();
    static DWORD GetFXFrame() { return ms_nFXFrame; }
    void ProcessObjects();   // the next two
    void CountFrame() { m_nTick++; }
    void MoveLinkedObjects();
    void UpdateFrame();
    void PhysicsStep();
    void Render();
    void Present();
    void ResetDeviceStates();
    void DrawDebugTexts();
    DWORD GetBufferTick() const { return m_nTick; }
    float GetTime() const { return m_nTick / 40.0f; }
    /// Poses the object and what it carries for this frame; false: it is not to be drawn. Reflections call it for what no camera sees.
    bool PlaceObject(CTwObject& object, float fDistance);
    bool IsObjectPlaced(const CTwObject& object) const;
    /// The object is opaque again once all cameras have drawn it.
    void ResetAlphaAfterFrame(int nObject) { m_AlphaResets.push_back(nObject); }
    /// The animated objects report each pose they compute, for the statistics.
    static void CountAnimatedObject() { ms_nAnimatedCount++; }

    // Cameras and culling
    CTwObject* GetObject(int nObject) const;
    int GetCameraIndex(int n) const;
    CTwCamera* GetCamera(int nObject) const;
    CTwCamera* GetActiveCamera() const { return m_pActiveCamera; }
    void SetActiveCamera(int nObject);
    void EndActiveCamera();
    const D3DXMATRIX* GetActiveCameraMatrix() const;
    void SetActiveCameraPointer(CTwCamera* pCamera) { m_pActiveCamera = pCamera; }
    const D3DXMATRIX* GetViewMatrix() const;
    const D3DXMATRIX* GetProjectionMatrix() const;
    const D3DXMATRIX* GetViewProjectionMatrix() const;
    const D3DXVECTOR4* GetFogFactor() const;
    const D3DXVECTOR4* GetFogColor() const;
    /// pDistance receives the distance from the camera where the object has a box, and keeps its value where not.
    bool CullObject(int nCamera, int nObject, float* pDistance);
    bool IsBoxInCamera(int nCamera, const TwOBB& box);
    bool IsBoxInActiveCamera(const TwOBB& box);
    bool IsBoxInActiveCameraFar(const TwOBB& box);

    // Lights; the getters return null without a directional light
    void SetDirectionalLight(int nObject) { m_nDirectionalLight = nObject; }
    const float* GetLightDirection();
    const float* GetLightDiffuse();
    const float* GetLightSpecular();
    const float* GetLightAmbient();
    void BuildPointLightLists() { m_PointLights.Update(); }
    /// Selects up to five point lights that reach the sphere, and returns their number.
    int SelectPointLights(float x, float y, float z, float fRadius) { return m_PointLights.Select({x, y, z}, fRadius); }
    void DrawPointLightSpots();

    // Passes of Render
    void RenderToTexture();
    void RenderScene();
    void RenderAlphaScene(bool bParticles);
    void RenderShadowVolumes();
    void RenderUI();
    void RenderFixedObjects();
    void RenderObjectList();
    void RenderAlphaObjectList();
    void RestoreDeviceObjects();
    void PrefetchObjects(const std::vector<int>& list, size_t nPlace) const;
    void SetImageProcessEnable(int nValue);
    void StartFPSCounter();
    void SaveScreenShot(const char* szPath);

    // Managers; null before Initialize
    CTwPhysicsMgrBase* GetPhysicsMgr() const { return m_pPhysicsMgr.get(); }
    CTwShadowMgr* GetShadowMgr() const { return m_pShadowMgr.get(); }
    CTwImageProcess* GetImageProcess() const { return m_pImageProcess.get(); }
    CTwInstancingMgr* GetInstancingMgr() const { return m_pInstancingMgr.get(); }
    CTwShadowVolumeMgr* GetShadowVolumeMgr() const { return m_pShadowVolumeMgr.get(); }
    CTwBillboardMgr* GetBillboardMgr() const { return m_pBillboardMgr.get(); }

    // Object pool
    int CreateStaticObject(int nMesh, bool bEmpty);
    int CreateStaticObjectFromSkin(int nSkin);
    int CreateSkyBoxObjectFromSkin(int nSkin);
    int CreateAniObject(int nMesh, int nAni);
    int CreateAniObjectFromSkin(int nSkin, int nAni);
    /// The viewport is given in fractions of the target texture, or of the back buffer for -1.
    /// A linked camera is not drawn by itself, see CollectCameraObjects.
    int CreateCameraObject(int nTargetTexture, float fLeft, float fTop, float fWidth, float fHeight, bool bLinked);
    int CreateLightObject(int nType);   // 0 directional, 1 point
    int CreateFXObject(int nTemplate);
    int CreateClothObjectFromSkin(int nSkin, PHYSICS_DATA_CONTAINER* pPhysics, const D3DXMATRIX* pMatrix);
    void DeleteObject(int nObject);
    void DeleteAllObjects();
    void RemovePointLight(int nObject) { m_PointLights.Remove(nObject); }
    void RemoveCamera(int nObject);
    int FindEmptyObjectSlot(bool bFromZero);
    /// Fetches an object that is needed soon: thousands lie far apart in memory.
    void PrefetchObject(int nObject) const;
    int GetPoolSize() const { return int(m_ObjectPool.size()); }
    intptr_t SendObjectMessage(int nHandle, int nMessage, intptr_t p1 = 0, intptr_t p2 = 0, intptr_t p3 = 0);

    // Effect templates
    int LoadFXTemplate(int nSlot, const char* szFile);
    int FindFXTemplate(const char* szFile);
    int FindEmptyFXTemplateSlot();
    CTwFXTemplate* GetFXTemplate(int nSlot);
    int ReleaseFXTemplate(int nSlot);
    void DestroyFXTemplate(int nSlot);
    void DestroyAllFXTemplates();
    void FlushFXTemplates();
    bool IsFXTemplateInUse(const CTwFXTemplate* pTemplate);

    // World
    /// Width and height count cells. The arrays stay the caller's and must outlive the world.
    int CreateWorld(int nWidth, int nHeight, const short* pHeights, const char* const szTextures[6], const char* szLightMap,
                    const DWORD* pColors, const DWORD* pAttributes);
    CTwPhysicsActorBase* CreateTerrainActor(int nWidth, int nHeight, const short* pHeights);
    void DeleteWorld();
    CTwLODWorld* GetWorld() const { return m_pWorld.get(); }
    float GetWorldHeight(float x, float z, D3DXVECTOR3* pNormal = nullptr);
    float GetWorldHeightAt(float x, float z);
    bool IsInWater(float x, float y, float z);
    void AddDecal(float x, float z, int nTexture, float fRadius, int nLife, float fRotation, DWORD nColor, int nBlend);
    void ClearDecals();
    /// One callback is set at a time; it stays the caller's.
    void SetRenderCallback(CTwRenderCallback* pCallback);
    void ClearRenderCallback();
    HRESULT CreateEffectFromFile(const char* szPath, ID3DXEffectPool* pPool, ID3DXEffect** ppEffect);

    // Resources of all kinds
    /// Where a document or a preview ends: frees what nobody uses any more, so that files are read as they are when they are next
    /// loaded.
    void FlushResources();
    /// Files that were asked for while another one of their name was loaded, and that one, which was given in their place. Empties
    /// the list.
    std::map<std::string, std::string> TakeOtherFiles() { return std::exchange(m_OtherFiles, {}); }

    // Meshes
    int LoadMesh(int nSlot, const char* szFile);
    /// For a file that may be called like others and is not shared with them.
    int LoadOwnMesh(const char* szFile);
    int FindEmptyMeshSlot();
    CTwMesh* GetMesh(int nSlot) const;
    void DeleteMesh(int nSlot);    // drops one reference
    void DestroyMesh(int nSlot);   // whatever its references
    void DestroyAllMeshes();

    // Animation sets
    int LoadAni(int nSlot, const char* szFile, bool bRoot);
    int FindAni(const char* szFile);
    CTwAni* GetAni(int nSlot) const;
    void ReleaseAni(int nSlot);
    void FlushAnis();
    void DestroyAni(int nSlot);
    void DestroyAllAnis();
    int GetAniCount(int nSlot);

    // Effect materials
    int LoadMaterial(const char* szFile, bool bBind);
    int FindMaterial(const char* szFile);
    int FindEmptyMaterialSlot();
    CTwMaterial* GetMaterial(int nSlot) const;
    void ReleaseMaterial(int nSlot);
    void DestroyAllMaterials();
    /// Compiles the effect anew, for all objects that are drawn with it; returns the result of the compile.
    int ReloadMaterial(int nSlot);
    void LinkMaterials();   // all that are loaded, so that no frame waits for their programs
    void OnLostMaterials();

    // Vertex declarations
    int CreateVertexDeclaration(const D3DVERTEXELEMENT9* pElements);
    int FindVertexDeclaration(const D3DVERTEXELEMENT9* pElements);
    int FindEmptyVertexDeclSlot();
    CTwVertexDeclaration* GetVertexDeclaration(int nSlot) const;
    void SetVertexDeclaration(int nSlot);
    void ReleaseVertexDeclaration(int nSlot);
    void FlushVertexDeclarations();

    // Textures
    int LoadTexture(const char* szFile, DWORD nUsage, bool bInFolder = true);
    /// For a file that may be called like others and is not shared with them, as a map's painted ground.
    int LoadOwnTexture(const char* szFile, DWORD nUsage);
    int LoadCubeTexture(const char* szFile);
    int LoadVolumeTexture(const char* szFile);
    int CreateTexture(int nWidth, int nHeight, int nLevels, DWORD nUsage, D3DFORMAT format);
    int FindTexture(const char* szFile);
    int FindEmptyTextureSlot();
    IDirect3DBaseTexture9* GetTexture(int nSlot) const;
    int GetBlankTexture() const { return m_nBlankTexture; }
    HRESULT SetTexture(int nStage, int nSlot);
    TwTextureInfo GetTextureInfo(int nSlot);
    void GetTextureSize(int nSlot, int* pWidth, int* pHeight);
    const char* GetTextureName(int nSlot);
    void SetTextureName(int nSlot, const char* szName);
    void AddTextureRef(int nSlot);
    void ReleaseTexture(int nSlot);
    void DestroyTexture(int nSlot);
    void DestroyAllTextures();
    void ReloadTextures();
    void ReloadTexture(int nSlot);   // for all who use it

    // Skins
    /// Always loads into a slot of its own; see ShareSkin.
    int LoadSkin(int nSlot, const char* szFile);
    /// For a program's own model, whose files may be called like those that are shown: its skin, mesh and textures are not shared.
    int LoadOwnSkin(int nSlot, const char* szFile);
    /// Adds a reference to the slot that holds the file, or loads it.
    int ShareSkin(const char* szFile);
    int FindSkin(const char* szFile);
    int FindEmptySkinSlot();
    void GetSkin(int nSlot);   // adds a reference
    void ReleaseSkin(int nSlot);
    void FlushSkins();
    void DestroySkin(int nSlot);
    void DestroyAllSkins();
    void ApplySkinToObject(int nObject, int nSkin);

    // Particle groups
    int LoadParticleGroup(int nSlot, const char* szFile);
    int FindParticleGroup(const char* szFile);
    CTwParticleGroup* GetParticleGroup(int nSlot) const;
    void AddParticleGroupRef(int nSlot);
    void ReleaseParticleGroup(int nSlot);
    void FlushParticleGroups();
    void DestroyParticleGroup(int nSlot);
    void DestroyAllParticleGroups();

    // Folders and texts
    void SetRootPath(const char* szPath);
    void SetCurrentDirectory(const char* szFullPath);
    int ChangeDirectory(const char* szName);   // ".." goes up
    const char* GetCurrentDirectory();
    const char* GetFullName(const char* szName);
    void SetDataPath(const char* szPath);
    /// The effect files' folder, with a backslash at its end.
    const char* GetDataPath() const { return m_DataPath.c_str(); }
    void PushDirectoryOfFile(const char* szFullName);
    void PopDirectory();
    void AddDebugText(int x, int y, const char* szText, DWORD nColor);
    void SetDebugInfo(bool bOn, int x, int y);

    // Particle objects; handles carry a generation, a stale one does nothing
    int CreateParticleObject(int nGroup, bool bLoop, bool bIterate, const D3DXMATRIX* pMatrix, float fScale, const float* pColor,
                             bool bEndWithEmitters);
    bool IsParticleObjectAlive(int nHandle);
    bool IsGroupPlayed(const CTwParticleGroup* pGroup) const;
    CTwParticleObject* GetParticleObject(int nHandle);
    int GetParticleObjectCount(int* pUsed, int* pCapacity);
    void SetParticleStopFrame(int nHandle, int nFrame);
    void ShowParticle(int nHandle, bool bShow);
    void SetParticleKeepAlive(int nHandle, bool bKeep);
    void DeleteParticleObject(int nHandle);
    void DeleteAllParticleObjects();
    void DeleteFinishedParticleObjects();
    void UpdateParticle(int nHandle, const D3DXMATRIX* pMatrix, bool bScaleFromMatrix, const float* pColor);
    void SetParticlePosition(int nHandle, const D3DXVECTOR3& position);
    void SetParticleFrame(int nHandle, int nFrame);
    int GetParticleFrame(int nHandle);
    void AdvanceParticleFrames();
    int AllocParticleIterate(int nCount);
    void FreeParticleIterate(int nStart, int nCount);
    void* SetParticleIterate(int nIndex, const void* p24);
    void* GetParticleIterate(int nIndex);
    void RenderParticleObjectList();

    // Values of the managers
    void SetSceneIntensity(float f);
    float GetSceneIntensity();
    void SetGlowIntensity(float f);
    float GetGlowIntensity();
    void SetHighlightIntensity(float f);
    float GetHighlightIntensity();
    void SetHighlightThreshold(float f);
    float GetHighlightThreshold();
    void SetAddColor(const D3DXVECTOR4& color);
    D3DXVECTOR4 GetAddColor();
    // Kept for the program; the image process does not use them.
    void SetProcessParamInt(int n);
    void SetProcessParam0(float f);
    void SetProcessParam1(float f);
    void SetProcessParam2(float f);
    void SetProcessParam3(float f);
    void SetProcessParam4(float f);
    /// Off: the shadow map is only cleared.
    void SetShadowEnable(bool bOn);
    int GetWorldLightMap();
    float GetWorldSizeX();   // 1 / units
    float GetWorldSizeZ();
    IDirect3DTexture9* GetWaterReflectionTexture();
    void SetInstancingEnable(bool bOn);
    int AddBillboard(int n0, int n1, int n2, int n3, int n4);
    int SetBillboardData(int nRecord, int nEntry, float f, int n0, int n1);

    // Commands and queries
    std::vector<KERNEL_COMMAND>& GetPreCommandList() { return m_PreCommands; }
    void ProcessPreCommands();
    void ProcessPostCommands();
    void ProcessCommands();
    void ProcessDelete(const KERNEL_COMMAND* pCommand);
    intptr_t QueryKernel(int nQuery, intptr_t nIndex, intptr_t pOut);
    void DestroyObject(int nObject);
    void SimulatePhysics(float fSeconds);
    TwNodeMaterial* GetSubMeshRecord(int nObject, int nSubMesh);
    void SetFXObjectState(int nObject, int nState, int nLoops);
    int GetFXObjectState(int nObject);
    std::vector<int>& GetUpdateList() { return m_UpdateList; }
    void SaveAssertScreenshot();
    void SetCurrentAni(int nObject, int nAni, float fFrame);
    int GetAniLength(int nObject, int nAni);

    // 2D; requests last until ClearUI. Element modes: 1 flat colour, 2 texture, 3 glyphs, 7 flat colour that starts a new batch
    void CreateUI();
    void CreateUIBase();
    void SetUILayer(int nViewport);   // -1 whole, 0 left, 1 right
    void ClearUI();
    bool DrawUIRect(int nMode, int x, int y, int nWidth, int nHeight, float z, float r, float g, float b, float a, float fRotation = 0,
                    int nTexture = -1, int nTexLeft = 0, int nTexTop = 0, int nTexRight = 0, int nTexBottom = 0, int nTexture2 = -1,
                    bool bNoRef = false);
    bool DrawUIRectCorners(int nMode, int nLeft, int nTop, int nRight, int nBottom, float z, float r, float g, float b, float a,
                           float fRotation = 0, int nTexture = -1, int nTexLeft = 0, int nTexTop = 0, int nTexRight = 0, int nTexBottom = 0,
                           int nTexture2 = -1, bool bNoRef = false);
    /// Corners: top-left, top-right, bottom-left, bottom-right.
    bool DrawUIQuad(int nMode, int x0, int y0, int x1, int y1, int x2, int y2, int x3, int y3, float z, float r, float g, float b, float a,
                    int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom, int nTexture2, bool bNoRef);
    bool DrawUIString(int x, int y, const char* szText, float r, float g, float b, float a);
    /// Draws at once; only inside an open scene.
    void DrawUIText(int x, int y, const char* szText, DWORD nColor);
    const char* GetFPSText();

    // Movie
    CTwRealMovie* GetRealMovie() const { return m_pMovie.get(); }
    void SaveMovie(CTwDataStream* pStream);
    int LoadMovie(CTwDataStream* pStream);
    void UpdateMovie(float fFrame, int nFrame);
    void ReleaseMovie();
    void NewMovie();

    // Buffers
    HRESULT CreateVertexBuffer(UINT nBytes, DWORD nUsage, DWORD nFVF, D3DPOOL pool, IDirect3DVertexBuffer9** ppBuffer);
    HRESULT CreateIndexBuffer(UINT nBytes, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** ppBuffer);

    // No program of this project calls what follows.
    void ResetFrameBuffers();
    bool CullObjectForCamera(CTwCamera* pCamera, int nObject, float* pDistance);
    bool IsBoxInActiveCameraFarUpdate(const TwOBB& box);
    const float* GetLightPosition();
    int GetSelectedPointLightCount() { return m_PointLights.GetSelectedCount(); }
    /// The n-th selected light's index for GetPointLightPosition and GetPointLightColor; -1 after the last.
    int GetSelectedPointLight(int n) const { return m_PointLights.GetSelected(n); }
    const D3DXVECTOR4* GetPointLightPosition(int n) { return &m_PointLights.GetPosition(n); }
    const D3DXVECTOR4* GetPointLightColor(int n) { return &m_PointLights.GetColor(n); }
    void CollectCameraObjects(CTwLinkedCamera* pCamera);
    void RenderCameraObjectList(CTwLinkedCamera* pCamera, C3DDevice* pDevice);
    int GetImageProcessEnable();
    void SetUIGroup(int nGroup);
    void RenderUIGroup(int nGroup);
    char* ReadPoolString(CTwDataStream* pStream);
    void FreePoolString(char* szText);
    CTwUserPhysicsMgr* GetUserPhysicsMgr() const { return m_pUserPhysicsMgr.get(); }
    int CreateWaterObjectFromSkin(int nSkin);
    CTwFXTemplate* AddFXTemplateRef(int nSlot);
    float GetWorldGridHeight(int nColumn, int nRow);
    void ClearWater();
    float GetWaterHeight();
    int FindMesh(const char* szFile);
    void ReloadMeshes();
    int FindEmptyAniSlot();
    void RemoveAniBone(int nAni, int nBone);
    int DestroyMaterial(int nSlot);
    void OnResetVertexDeclarations();
    int DestroyTextureByName(const char* szFile);
    void ReleaseTextureResources();
    void DestroySkinByName(const char* szFile);
    int FindEmptyParticleGroupSlot();
    int ReloadParticleGroup(int nSlot);
    void ReloadParticleGroups();
    int CopyCurrentDirectory(int nSize, char* szBuffer);
    char* AddPoolString(const char* szText);
    bool IsParticleShow(int nHandle);
    bool GetParticleKeepAlive(int nHandle);
    int GetProcessParamInt();
    float GetProcessParam0();
    float GetProcessParam1();
    float GetProcessParam2();
    float GetProcessParam3();
    float GetProcessParam4();
    void ResetProcessParam3();
    void ResetProcessParam4();
    void SetProcessParams12(float f);
    void SetWorldLightMap(const char* szFile);
    void SetInstancingParameter(int n);
    void SetBillboardRange(float fDistance);
    void PostSetRenderState(int nValue);
    int GetMeshPrimitiveType(int nMesh);
    void SetObjectShow(int nObject, bool bShow);
    bool IsObjectShow(int nObject);
    void AssertCameraIndex(int nObject);
    std::vector<int>& GetRenderUpdateList() { return m_UpdateList; }
    void SetBlendAni(int nObject, int nAni, float fFrame, float fWeight);
    void SetAniBoneFlags(int nObject, int nMask);
    void BlendAni(int nObject, TwAniBlendInfo* pInfo);
    void SetCameraViewRange(int nCamera, float fStart, float fEnd);
    bool DrawUIQuadColors(int nMode, const TwUiCorner pCorners[4], float z, int nTexture, int nTexLeft, int nTexTop, int nTexRight,
                          int nTexBottom, int nTexture2, bool bNoRef);
    bool DrawUIMesh(int nMode, int nMesh, int x, int y, float r, float g, float b, float a, int nTexture, float f0, float f1, float f2,
                    float f3);

private:
    static constexpr int FIXED_OBJECT_COUNT = 10;   // drawn before all others, in every frame
    static constexpr int MAX_DEBUG_TEXTS = 300;

    struct DebugText
    {
        int x, y;
        DWORD nColor;
        std::string Text;
    };

    void CreateShadowManagers();
    void CreateFont();
    void ReleaseFont();
    template <class Pass>
    void ForEachCamera(Pass pass);
    template <class Draw>
    void DrawScene(bool bForCamera, Draw draw);
    void RenderCameraTextures();
    void ClearView();
    IDirect3DSurface9* GetCameraTarget() const;
    const float* GetLightRow(int nRow);
    int AddObject(std::unique_ptr<CTwObject> pObject, int nSlot, const char* szTrace);
    bool HasSkin(int nSkin) const { return nSkin >= 0 && nSkin < int(m_pSkinList.size()) && m_pSkinList[nSkin]; }
    CTwMesh* GetSkinMesh(int nSkin) const;
    void DressObject(int nObject, int nSkin);
    void ProcessUnlink(const KERNEL_COMMAND& command);
    void ClearUpdateList();
    void SetProcessParam(int nParam, float f);
    float GetProcessParam(int nParam);
    void FreeUnusedFXTemplates();
    void FreeUnusedParticleGroups();
    void NoteOtherFile(const std::string& path, const char* szLoaded);
    int LoadMeshFile(int nSlot, const char* szFile);
    int LoadTextureOfType(const char* szFile, int nType, DWORD nUsage, bool bInFolder);
    int LoadTextureFile(const char* szFile, const std::string& fullName, int nType, DWORD nUsage);

    bool m_bInitialized = false;
    std::unique_ptr<C3DDevice> m_pDevice;
    std::unique_ptr<CTwFpsCounter> m_pFpsCounter;
    std::unique_ptr<CTwFilePath> m_pFilePath;
    std::unique_ptr<CTwDebugConsole> m_pDebugConsole;
    ID3DXFont* m_pFont = nullptr;
    int m_nBlankTexture = -1;
    std::string m_DataPath;
    std::vector<CTwFilePath> m_SavedFolders;

    std::vector<std::unique_ptr<CTwObject>> m_ObjectPool;
    int m_nFirstFreeObject = FIXED_OBJECT_COUNT;   // the slots before it are taken, apart from the fixed ones
    std::vector<int> m_CameraList;
    size_t m_nCameraCount = 0;   // cameras of this frame
    CTwCamera* m_pActiveCamera = nullptr;
    std::vector<int> m_UpdateList;   // each object once
    DWORD m_nUpdateFrame = 1;        // numbers the update lists
    std::vector<int> m_ProcessList;
    std::vector<int> m_AlphaResets;
    std::vector<KERNEL_COMMAND> m_PreCommands;
    std::vector<KERNEL_COMMAND> m_PostCommands;
    DWORD m_nTick = 0;

    int m_nDirectionalLight = -1;
    CTwPointLights m_PointLights;

    std::array<CTwMesh*, 1000> m_pMeshList{};
    std::array<CTwAni*, 1000> m_pAniList{};
    std::array<CTwMaterial*, 1000> m_pMaterialList{};
    std::array<CTwVertexDeclaration*, 400> m_pVertexDeclList{};
    std::array<CTwTexture*, 1000> m_pTextureList{};
    std::array<CTwSkin*, 3000> m_pSkinList{};
    std::array<CTwFXTemplate*, 600> m_pFXTemplateList{};
    std::array<CTwParticleGroup*, 600> m_ParticleGroupList{};
    std::map<std::string, std::string> m_OtherFiles;
    bool m_bLoadOwn = false;   // during LoadOwnSkin

    std::unique_ptr<CTwParticlePool> m_pParticles;

    std::unique_ptr<CTwLODWorld> m_pWorld;
    std::unique_ptr<CTwPhysicsActorBase> m_pTerrainActor;
    std::unique_ptr<CTwPhysicsMgrBase> m_pPhysicsMgr;
    std::unique_ptr<CTwUserPhysicsMgr> m_pUserPhysicsMgr;
    std::unique_ptr<CTwWater> m_pWater;
    std::unique_ptr<CTwShadowMgr> m_pShadowMgr;
    bool m_bShadowEnable = true;
    std::unique_ptr<CTwShadowVolumeMgr> m_pShadowVolumeMgr;
    std::unique_ptr<CTwImageProcess> m_pImageProcess;
    std::unique_ptr<CTwDecalMgr> m_pDecalMgr;
    std::unique_ptr<CTwInstancingMgr> m_pInstancingMgr;
    std::unique_ptr<CTwBillboardMgr> m_pBillboardMgr;
    std::unique_ptr<CTwUiBase> m_pUiBase;
    std::unique_ptr<CTwUiClick> m_pUiClick;
    std::unique_ptr<CTwRealMovie> m_pMovie;
    CTwRenderCallback* m_pRenderCallback = nullptr;

    std::vector<DebugText> m_DebugTexts{MAX_DEBUG_TEXTS};   // their buffers are kept from frame to frame
    int m_nDebugTextCount = 0;
    bool m_bDebugInfo = false;
    int m_nDebugInfoX = 450;
    int m_nDebugInfoY = 50;

    static DWORD ms_nFXFrame;
    static int ms_nVisibleCount;
    static int ms_nAnimatedCount;
};

/// The next texture load takes a slot of its own, even when the file is loaded already, and shares it with nobody.
extern bool g_bForceLoadTexture;

bool IsPhysicsOn();
bool IsRenderThread();
int GetProcessBufferIndex();
int GetRenderBufferIndex();

/// Writes the names that match the pattern, 256 bytes each, and an empty one after the last. Null names only count.
int ListFiles(const char* szPattern, char (*pNames)[256]);

/// Whether a live particle object draws with the group.
bool IsParticleGroupInUse(const CTwParticleGroup* pGroup);

inline CTwKernel& Kernel() { return *CTwKernel::GetInstance(); }
