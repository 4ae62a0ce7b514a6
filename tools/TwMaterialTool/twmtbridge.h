#pragma once
#include "singleton.h"
#include "twcross.h"
#include "twmeshinfomgr.h"
#include "twphysicsdata.h"
#include <memory>

class CTwAniObject;
class CTwKernel;
class CTwLightObject;
class CTwPhysicsActorBase;
class CTwUiFont;

enum MT_ERROR
{
    MT_ERROR_LOAD = -1,
    MT_ERROR_GIZMO = -4,     // the tool's own models are missing
    MT_ERROR_FX = -5,        // an effect is missing or does not compile
    MT_ERROR_NO_MESH = -6,   // of an animation
    MT_ERROR_OLD_SKIN = -7,
    MT_ERROR_BAD_SKIN = -8,
    MT_ERROR_NEW_SKIN = -9,
    MT_ERROR_SKIN_PARTS = -10,   // the model is shown, but not all of its skin fits
    MT_ERROR_SAVE = -11,
};

/// An effect file of the effect folder.
struct FxFileEntry
{
    std::string strPath;
    bool bCompileFailed = false;
    bool bModified = false;   // in the editor
    bool bSaved = false;      // it exists on disk
};

/// Files to be merged, in order, and the name of the last result or list file.
class CTwMergeList
{
public:
    void Add(const std::string& path) { m_Paths.push_back(path); }
    void Remove(int nIndex) { m_Paths.erase(m_Paths.begin() + nIndex); }
    /// Moves a file up (nDirection up to 0) or down by one place; gives its new place, which is the old one at the ends.
    int Move(int nIndex, int nDirection);
    void Clear() { m_Paths.clear(); }
    int GetCount() const { return int(m_Paths.size()); }
    const std::string& GetItem(int nIndex) const { return m_Paths[nIndex]; }

    std::string m_strLastName;

private:
    std::vector<std::string> m_Paths;
};

/// The tool's way to the engine: it owns the scene around the edited model, the playback of its animations and the list of
/// effect files. It lives as long as the program.
class CTwMTBridge : public CSingleton<CTwMTBridge>
{
public:
    static void CreateInstance() { new CTwMTBridge; }
    static void DestroyInstance() { delete GetInstance(); }
    ~CTwMTBridge() override;

    /// Starts the engine on the 3D view's window; false: see GetLastError.
    bool Initialize(HWND hWnd, const RECT& rect);
    void OnResize(HWND hWnd, const RECT& rect);

    /// Keeps the error for who started the operation.
    void SetLastError(int nError, const std::string& reason = "");
    int GetLastError() const { return m_nLastError; }
    const std::string& GetErrorReason() const { return m_strErrorReason; }
    /// What went wrong, for the user.
    std::string GetErrorMessage() const;

    void SetFxFolder(const char* szPath);
    const std::string& GetFxFolder() const { return m_strFxFolder; }   // ends in a backslash
    const std::string& GetWorkDir() const { return m_strWorkDir; }     // ends in a backslash

    // Models. false: see GetLastError.
    bool LoadSkin(const char* szPath);
    bool LoadMesh(const char* szPath);
    bool LoadAnimation(const char* szPath);
    bool SaveSkin(const char* szPath) { return m_MeshInfo.SaveSkin(szPath) == 0; }   // the user is told why not
    /// A text beside a skin of the same name: with a first line that begins with "10" it makes the skin a physical object, worn
    /// by an animated model or pushed with that power; else it gives the animated model its collision shapes.
    bool AttachSimul(const char* szPath, float fPower);
    void DetachSimuls();
    /// Around the model, until it goes.
    bool OpenSky(const char* szPath);
    void NewModel();
    int GetModelObject() const { return m_MeshInfo.GetObjectHandle(); }
    bool IsModelLoaded() const { return m_MeshInfo.GetMeshSlot() != -1; }
    /// false also while a physical object stands in the model's place.
    bool IsModelShown() const { return m_MeshInfo.IsMeshShown(); }
    CTwAniObject* GetAniObject() const { return m_pAniObject; }   // null: the model is not animated

    // Animation
    void AdvanceAnimation();
    void NextFrame() { StepFrame(1); }
    void PrevFrame() { StepFrame(-1); }
    void SetFrame(int nFrame);
    void NextAnimation() { StepAnimation(1); }
    void PrevAnimation() { StepAnimation(-1); }
    int GetCurrentFrame() const { return int(m_fFrame); }
    int GetCurrentAnimation() const { return m_nCurrentAni; }
    int GetAnimationCount() const;
    int GetAnimationLength() const;   // frames
    void TogglePlay() { m_bPlay = !m_bPlay; }
    void ToggleLoop() { m_bLoop = !m_bLoop; }
    bool IsPlaying() const { return m_bPlay; }
    bool IsLooping() const { return m_bLoop; }

    // View; movements in pixels of the mouse
    void ResetCamera();
    void PanCamera(int dx, int dy);
    void DollyCamera(float fAmount);
    void RotateModel(float fYaw, float fPitch);   // degrees
    void RotateLight(int dx, int dy);
    void UpdateBounds();
    void UpdateModelTransform();
    void Render();
    void ToggleWireframe();
    void ToggleLightGizmos() { m_bShowLightGizmos = !m_bShowLightGizmos; }
    void ToggleBox();
    void ToggleGrid();
    bool IsWireframe() const { return m_bWireframe; }
    bool AreLightGizmosShown() const { return m_bShowLightGizmos; }
    bool IsBoxShown() const { return m_bShowBox; }
    bool IsGridShown() const { return m_bShowGrid; }
    /// Gives box and grid to a new object.
    void ApplyToggles();

    void SetUnitScale(float fScale) { m_fUnitScale = fScale; }   // 1: a modelling unit is a metre
    float GetUnitScale() const { return m_fUnitScale; }
    void SetBackgroundColor(COLORREF nColor) { m_nBackground = nColor; }
    COLORREF GetBackgroundColor() const { return m_nBackground; }
    void SetCameraLocked(bool bLocked) { m_bCameraLocked = bLocked; }
    bool IsCameraLocked() const { return m_bCameraLocked; }
    void SetImageProcess(bool bOn);
    bool IsImageProcessOn() const { return m_bImageProcess; }
    void SetGroundHeight(float fHeight);
    CTwLightObject* GetDirectionalLight() const;
    const std::vector<int>& GetPointLights() const { return m_PointLights; }

    // Effect files
    int GetFxCount() const { return int(m_FxFiles.size()); }
    const FxFileEntry* GetFxEntry(int nIndex) const;   // null: no such entry
    const FxFileEntry* FindFx(const char* szFileName) const;
    int AddFx(const char* szFileName);   // its place in the list
    void SelectFx(int nIndex);
    void MarkFxSaved(int nIndex);
    void MarkCurrentFxModified();
    int GetCurrentFx() const { return m_nCurrentFx; }   // open in the editor; -1: none
    const char* GetCurrentFxPath() const;               // null: none
    void SetCurrentFxCompiled(bool bSuccess);
    bool IsCurrentFxCompiled() const;

    CTwMergeList& GetAniMergeList() { return m_AniMergeList; }
    CTwMergeList& GetLodMergeList() { return m_LodMergeList; }

private:
    struct SimulEntry
    {
        int nObject;   // -1: none of its own
        int nSkin;     // slot, or -1
        std::string strPath;
        std::unique_ptr<PHYSICS_DATA_CONTAINER> pPhysics;
        std::unique_ptr<std::vector<CollisionMeshInfo>> pShapes;
    };

    CTwMTBridge();
    void ResetLight();
    void SetDepthRange();
    void ReadFxFolder();
    bool CreateGizmos();
    void PlaceLights();
    void DrawStatus();
    void StepFrame(int nStep);
    void StepAnimation(int nStep);
    void ShowFrame();
    void ReleaseSimul(const SimulEntry& simul);
    bool AttachShapes(const char* szText);
    bool AttachBody(const char* szText, float fPower);
    int LoadOtherSkin(const char* szPath);
    void CloseSky();
    void OnModelLoaded();

    std::unique_ptr<CTwKernel> m_pKernel;
    CTwMeshInfoMgr m_MeshInfo;
    std::unique_ptr<CTwUiFont> m_pFont;
    int m_nLastError = 0;
    std::string m_strErrorReason;
    std::string m_strFxFolder;
    std::string m_strWorkDir;

    std::vector<std::unique_ptr<FxFileEntry>> m_FxFiles;
    int m_nCurrentFx = -1;
    CTwMergeList m_AniMergeList;
    CTwMergeList m_LodMergeList;

    COLORREF m_nBackground = RGB(100, 100, 100);
    float m_fUnitScale = 1;
    bool m_bImageProcess = false;
    bool m_bCameraLocked = false;
    bool m_bWireframe = false;
    bool m_bShowLightGizmos = false;
    bool m_bShowBox = false;
    bool m_bShowGrid = false;

    int m_nCamera = -1;
    CTwCross m_CameraFrame;
    int m_nDirLight = -1;
    CTwCross m_LightFrame;
    std::vector<int> m_PointLights;
    int m_nArrowGizmo = -1;
    std::vector<int> m_LightGizmos;
    std::unique_ptr<CTwPhysicsActorBase> m_pGroundPlane;

    D3DXMATRIX m_matWorld;
    float m_fYaw = 0, m_fPitch = 0;   // of the model, degrees
    float m_fViewScale = 0.87f;       // distance of the camera, by the model's size
    D3DXVECTOR3 m_vCenter{0, 0, 0};   // of the model's box
    float m_fFrontZ = 0;              // of the side that faces the camera
    bool m_bFlat = false;             // nothing of the model is seen from the side

    CTwAniObject* m_pAniObject = nullptr;
    float m_fFrame = 0;
    int m_nCurrentAni = 0;
    bool m_bPlay = false;
    bool m_bLoop = false;
    std::vector<SimulEntry> m_SimulList;
};

// Paths, cut at the last backslash or slash
const char* GetFileNameFromPath(const char* szPath);
/// The extension comes without its dot; a name without one stays as it is.
std::string ReplaceExtension(const char* szPath, const char* szExtension);
