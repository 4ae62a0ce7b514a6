#pragma once
#include "ToolFXObject.h"
#include "twdiagnostics.h"
#include <functional>

class CFXToolScene;
class CWnd;
struct FXProject;

enum NAVIGATION_MODE
{
    NAVIGATE_SELECT,
    NAVIGATE_ZOOM,
    NAVIGATE_ZOOM_ALL,
    NAVIGATE_FIELD_OF_VIEW,
    NAVIGATE_PAN,
    NAVIGATE_ARC_ROTATE
};
enum GIZMO_HOVER
{
    HOVER_NOTHING,
    HOVER_MOVE_AXIS,
    HOVER_ROTATE_AXIS
};

/// The workspace: the particle list, the effect objects made from it, and the settings that a project keeps.
class CFXToolManager
{
public:
    static CFXToolManager* GetInstance();   // made at the first call
    static void DestroyInstance();
    static bool HasInstance() { return ms_pInstance != nullptr; }

    /// Empties the workspace. With notify the panes show a new one.
    void Reset(bool bNotify);

    // Settings
    void SetShowGrid(bool bShow) { m_bShowGrid = bShow; }
    bool GetShowGrid() const { return m_bShowGrid; }
    void SetBackgroundColour(COLORREF nColor) { m_nBackgroundColour = nColor; }
    COLORREF GetBackgroundColour() const { return m_nBackgroundColour; }
    void SetBackgroundMesh(const CString& strPath);
    const CString& GetBackgroundMesh() const { return m_strBackgroundMesh; }
    int GetBackgroundObject() const { return m_nBackgroundObject; }   // -1: none
    void SetLoop(bool bLoop);
    bool GetLoop() const { return m_bLoop; }
    void SetNavigationMode(int nMode) { m_nNavigationMode = nMode; }
    int GetNavigationMode() const { return m_nNavigationMode; }
    void SetGizmoHover(int nHover) { m_nGizmoHover = nHover; }
    int GetGizmoHover() const { return m_nGizmoHover; }
    void SetPreviewOption(int nGrey) { m_nPreviewOption = nGrey; }
    int GetPreviewOption() const { return m_nPreviewOption; }
    /// Where files are looked for that lie no longer at their place; ends in a backslash.
    void SetDataFolder(const CString& strFolder) { m_strDataFolder = strFolder; }
    void SetDataFolderOfFile(const CString& strPath);
    const CString& GetDataFolder() const { return m_strDataFolder; }
    /// Of the open project; empty: it was not saved yet.
    const CString& GetProjectFolder() const { return m_strProjectFolder; }
    /// Runs a loader on the path, or on the file of that name in the data folder, and keeps the full path of what it found.
    /// -1: neither is there, or it did not load.
    int LoadFile(CString& strPath, const std::function<int(const char*)>& load) const;

    // Windows that are told of changes; null: none
    void SetScene(CFXToolScene* pScene) { m_pScene = pScene; }
    CFXToolScene* GetScene() const { return m_pScene; }
    void RedrawScene();
    /// The engine's device was made anew: the other pictures need new surfaces.
    void DeviceReset() const;
    void SetGenerator(CWnd* pGenerator) { m_pGenerator = pGenerator; }
    LRESULT SendToGenerator(UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0) const;

    // Particle list
    int GetListCount() const { return int(m_ListEntries.size()); }
    CToolFXElement* GetListEntry(int n) const { return n >= 0 && n < GetListCount() ? m_ListEntries[n].get() : nullptr; }
    CToolFXElement* FindListEntry(const CString& strName) const;
    /// The name is new, and so is the file's without its folder: by that the engine knows it.
    bool CanAddListEntry(const CString& strName, const CString& strPath, const CToolFXElement* pExcept = nullptr) const;
    /// Has the entry and its elements show that file as it is now. false: GetError tells why not, and the old file stays.
    bool ChangeFile(CToolFXElement& entry, const CString& strPath);
    CToolFXElement* AddListEntry(std::unique_ptr<CToolFXElement> pEntry);
    std::unique_ptr<CToolFXElement> RemoveListEntry(const CToolFXElement* pEntry);
    bool IsListEntry(const CToolFXElement* pEntry) const;

    // Effect objects and their elements
    int GetObjectCount() const { return int(m_Objects.size()); }
    CToolFXObject* GetEffectObject(int n) const { return n >= 0 && n < GetObjectCount() ? m_Objects[n].get() : nullptr; }
    CToolFXObject* GetFirstEffectObject() const { return GetEffectObject(0); }   // takes the new elements
    CToolFXObject* GetLongestEffect() const;                                     // whose frames the rulers count; null: none
    CToolFXObject* FindEffectOf(const CToolFXElement& element) const;
    CToolFXObject* AddEffectObject(std::unique_ptr<CToolFXObject> pObject);
    void RemoveEffectObject(const CToolFXObject* pObject);
    bool NameExists(const CString& strName) const { return FindHost(strName) != nullptr; }
    CString MakeUniqueName(const CString& strBase) const;
    CFXPropertyHost* FindHost(const CString& strName) const;
    CToolFXElement* FindElement(const CString& strName) const;
    /// Lets go of whatever shows it, then destroys it.
    bool RemoveElement(CToolFXElement* pElement);
    CFXPropertyPage* FindPropertyPage(HTREEITEM hTreeItem) const;
    /// One place up or down. false: it stands at that end.
    bool MoveElement(const CToolFXElement* pElement, bool bUp);
    /// false: an element of the effect ends later, whose name is given, or the number is none that an effect can have.
    bool CanSetTotalFrames(const CToolFXObject& effect, int nFrames, CString& strElement) const;
    bool MouseInput(float x0, float y0, float x1, float y1, int nMode);
    void DeleteSelectedKeys();
    void ForEachElement(const std::function<void(CToolFXElement&)>& visit) const;
    void ForEachElementDelete();
    void ForEachElementRecreate();
    /// At the same place the one that was made last lies in front, as in the game: so all are made anew, in their order.
    void RecreateElements();

    // Playing
    bool Start();
    bool AnyPlaying() const;
    void PauseAll();
    void TogglePlay();
    void GoToFrame(int nFrame);
    void PaintStep();
    void TurnModelsToCamera();   // those that face it, in each view
    void HideAll();

    // Files. false: GetError tells why, or is empty when the user has been told already
    bool SaveProject(const CString& strPath);
    bool LoadProject(const CString& strPath);
    bool Export(const CString& strPath);
    bool SavePackage(const CString& strPath);
    bool LoadPackage(const CString& strPath);
    const CString& GetError() const { return m_strError; }
    /// After files were loaded, for one entry of the list or for all: which pictures of particles and models are not there, and
    /// which files others of their names keep away.
    void TellFilesNotShown(const CToolFXElement* pOnly = nullptr) const;
    /// Since the project was made, opened or saved.
    bool IsModified() const { return GetWork() != m_SavedWork; }
    /// Nothing was added since New.
    bool IsEmpty() const { return GetObjectCount() == 1 && GetFirstEffectObject()->GetElementCount() == 0 && GetListCount() <= 1; }

private:
    CFXToolManager() = default;
    ~CFXToolManager() { Reset(false); }
    void UnbindPanes() const;
    void WriteWork(CTwDataStream& stream) const;
    std::vector<BYTE> GetWork() const;
    bool Save(const CString& strPath, const std::function<void(CTwDataStream&)>& write);
    bool Fail(const CString& strReason);
    bool ReadProject(CTwDataStream& stream, float fVersion, FXProject& project) const;

    static CFXToolManager* ms_pInstance;

    bool m_bLoop = false;
    CToolFXElementList m_ListEntries;
    std::vector<std::unique_ptr<CToolFXObject>> m_Objects;
    int m_nNavigationMode = NAVIGATE_SELECT;
    int m_nGizmoHover = HOVER_NOTHING;
    bool m_bShowGrid = true;
    int m_nPreviewOption = 0;
    COLORREF m_nBackgroundColour = 0xFF000000;
    CString m_strBackgroundMesh;
    int m_nBackgroundSkin = -1;
    int m_nBackgroundObject = -1;
    CFXToolScene* m_pScene = nullptr;
    CWnd* m_pGenerator = nullptr;
    CString m_strDataFolder;
    CString m_strProjectFolder;
    CString m_strError;
    std::vector<BYTE> m_SavedWork;
};

/// With its backslash at the end.
inline CString GetFolder(const CString& strPath) { return strPath.substr(0, TwGetFileName(strPath.c_str()) - strPath.c_str()); }

inline CFXToolManager& Manager() { return *CFXToolManager::GetInstance(); }
