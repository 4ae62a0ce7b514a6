#pragma once
#include "MoviePlayer.h"
#include "MovieScene.h"
#include "RTMSound.h"
#include "TWRTMEngineBridge.h"
#include "TWRTMMapData.h"
#include "TerrainPatchGrid.h"
#include "TerrainRectOutline.h"
#include "TroopArea.h"
#include "toolkit.h"
#include "twkernel.h"

/// The movie that is edited, with its map, timeline and sounds. Panes and 3D view change all of it through these functions, which
/// keep the panes up to date.
class CTWRealtimeMovieToolDoc : public CDocument
{
public:
    MESSAGE_MAP;
    CTWRealtimeMovieToolDoc();
    ~CTWRealtimeMovieToolDoc() override;
    static CTWRealtimeMovieToolDoc* Get();   // null before the first

    bool OnNewDocument() override;
    bool OnOpenDocument(const char* szPath) override;   // a file that cannot be read leaves the movie as it is
    bool OnSaveDocument(const char* szPath) override;
    void OnCloseDocument() override;
    void DeleteContents() override;

    /// For the game view: the engine draws there from now on, in this size. false: there is no graphics device.
    bool StartEngine(HWND hGameView, int nWidth, int nHeight);
    bool InitSound();               // false: the user was told
    CString GetMapFolder() const;   // with its backslash; empty: the movie has no map

    // Records of the movie, and lights and areas of its map
    /// Under the next free name. Tracks need their object. An empty name: refused.
    MovieEntity CreateEntity(int nKind, const CString& strObject = {});
    bool RemoveEntity(const MovieEntity& entity);
    /// Names what goes with it and who refers to it, since nothing can be undone. false: it stays.
    bool AskToRemove(const MovieEntity& entity) const;
    /// To a name that its record holds (PropertyRow::nLongest). false: the user was told. Empty: it keeps its name.
    bool RenameEntity(const MovieEntity& entity, const CString& strName);
    std::vector<CString> GetNames(int nKind, const CString& strOwner = {}) const;   // of tracks and keys: their owner's
    std::vector<MovieEntity> GetInsertable(int nKind) const;                        // those without a time yet; of waves, all
    /// In all panes. What the mouse takes in the 3D view gets a box there.
    void SelectEntity(const MovieEntity& entity, bool bTaken = false);
    const MovieEntity& GetSelection() const { return m_Selection; }
    CRMObject* GetSelectedObject() const;   // null: none is selected
    CRMEffect* GetSelectedEffect() const;
    int GetTakenHandle() const;   // in the engine, of the actor or camera that the mouse has taken; -1: none
    /// Takes over what the user entered for a property (PropertyPage.h). A file that was picked comes with its full path.
    bool ApplyProperty(const MovieEntity& entity, UINT nID, const CString& strValue, const CString& strPath = {});
    int GetEventType(const CString& strEffect) const;
    void SetEventType(const CString& strEffect, int nType);
    void ToggleTranslucent(const MovieEntity& object);

    // Timeline. Frames count from the start of the movie.
    // What finds no free row at the new frame stays where it was, and the user is told.
    bool PlaceEntity(const MovieEntity& entity, int nFrame, int nRow);
    bool MoveSignal(int nFrame, int nRow, int nNewFrame, int nNewRow);
    bool RemoveSignal(int nFrame, int nRow);
    void SelectSignal(const TIMELINE_SIGNAL& signal);
    int GetSignalImage(const TIMELINE_SIGNAL& signal) const;
    bool SetTrackStart(const MovieEntity& track, int nFrame);                   // -1: it has no place any more
    void CreateTrackAt(const MovieEntity& track, int nFrame, int nAnimation);   // an act or a face
    void SeekToCursor();
    int GetCursorFrame() const;

    // 3D view
    void Redraw();        // does nothing while the movie plays, which draws each frame
    void OnPlayEnded();   // shows the scene as it is edited again
    bool IsPlaying() const { return m_Player.IsPlaying(); }
    bool MoveSelected(const D3DXVECTOR3& point);     // the object or effect; false: neither is selected
    bool ShowSelectedAt(const D3DXVECTOR3& point);   // the same while it is dragged, which is no change yet
    void MoveSelectedToView();                       // to the ground in the middle of the picture, if there is any
    bool TurnSelected(int nSteps);
    MovieEntity CreateCameraHere();                 // with a first key at the work camera's place
    bool AddCameraKey(const MovieEntity& camera);   // the present view, at the time of the cursor
    bool UpdateCameraKey(const MovieEntity& key);   // moves it there
    void InsertCameraKey(const MovieEntity& key);   // halfway from the key before
    /// The camera reaches the key at the cursor's time, and all others when it did. false: another key lies between.
    bool SetKeyTime(const MovieEntity& key);
    void ShowCamera(const MovieEntity& camera);   // or key: the work camera goes there
    bool CreateArea(float x0, float z0, float x1, float z1);
    void SetSelectedAreaRect(float x0, float z0, float x1, float z1);
    void SelectArea(const CTroopArea* pArea);   // null: none
    void ReleaseGroup();                        // before its records are deleted or another group is selected

    // Sounds
    void LoadEffectSounds(const std::vector<RM_SOUND_EVENT>& sounds);
    void StopSounds();

private:
    std::unique_ptr<CTwKernel> m_pKernel;   // goes last

public:
    CTWRTMEngineBridge m_Bridge;
    CTWRTMMapData m_Map;
    CTwTerrainPatchGrid m_Grid;
    CTimelinePageData m_Pages;
    CRTMSoundManager m_SoundManager;
    CRTMSoundMap m_TrackSounds, m_EffectSounds;
    CTwMapRects<CTroopArea> m_Areas;
    CTwTerrainRectOutline m_SelectionBox;
    CMovieScene m_Scene{*this};
    CMoviePlayer m_Player{*this};
    std::vector<RM_SELECTION> m_Group;                 // actors and camera keys that the 3D view moves together
    std::vector<CString> m_ParticleNames, m_FXNames;   // that events can start
    std::vector<int> m_ParticleSlots, m_FXSlots;       // of those that are loaded

private:
    void ShowMovie();   // after it was loaded or made new
    void LoadEffects();
    void ReleaseEffects();
    bool LoadMap(const CString& strPath);   // false: the user was told why, and the old map stays; else the scene must be built
    void SyncAreasToMovie();
    void LoadMovieSounds();
    bool LoadSound(const CString& strName, const CString& strPath);   // false: the user was told
    void SetStart(const TIMELINE_SIGNAL& signal, int nFrame);         // -1: has no place
    bool PlaceSignal(const TIMELINE_SIGNAL& signal, CTimelinePageData pages, int nFrame, int nRow);
    void SetKeyWay(const CString& strCamera, int nKey, int nFrames);   // to the next one
    void LinkBoneSignals();
    void PlaceItem(const CRMPackage& package, int nItem);
    void ClearItemTime(const CRMPackage& package, int nItem);
    void TakeOutOfPackages(const MovieEntity& entity);
    void OnMovieChanged();
    void OnFilmChanged(int nKind);   // the same, of records of that kind
    void ForgetRecord(const MovieEntity& entity);
    void ApplyObjectView();   // culling and cameras, as the user wants them
    bool SetRecordName(const MovieEntity& entity, const CString& strName);

    // Properties
    struct FieldRow;
    static const FieldRow* FindField(UINT nID);
    bool ApplySetting(UINT nID, const CString& strValue, const CString& strPath);
    bool ApplyAreaValue(const MovieEntity& area, UINT nID, const CString& strValue);
    bool ApplyPackageItem(const MovieEntity& package, UINT nID, const CString& strValue);
    bool ApplyObjectPart(CRMObject& object, UINT nID, const CString& strValue, const CString& strPath);
    bool ApplyModelFile(CRMObject& object, UINT nID, const CString& strValue, const CString& strPath);
    void ReloadActors(const CRMObject& changed);
    // false: the user was told
    static bool CheckFolder(const CString& strPath, UINT nID);
    static bool CheckLength(const CString& strName, int nLongest);   // in bytes; 0: any
    void SetFolder(const MovieEntity& entity, UINT nID, const CString& strPath);
    void OnFieldApplied(const MovieEntity& entity, UINT nID, const CString& strValue, RM_COMMAND_PARAM& param);

    // Commands
    void OnPlay();
    void OnStop();
    void OnRewind();
    void OnUpdatePlay(CCmdUI* pUI) { pUI->Enable(!IsPlaying()); }
    void OnUpdateStop(CCmdUI* pUI) { pUI->Enable(IsPlaying()); }
    void OnToggle(UINT nID);
    void OnUpdateToggle(CCmdUI* pUI);
    bool* GetToggle(UINT nID);
    void OnUpdateScene();
    void OnControlHelp();
    void OnBuildEvents();
    void OnRebuildPanel();

    // Reports
    void OnEffectReport();
    void OnTroopReport();
    void OnExportTerrain();
    void OnSaveLights();
    void OnLoadLights();
    void OnRemakeSignals();
    void ReportMissingWaves(const std::vector<CString>& paths) const;

    MovieEntity m_Selection;
    bool m_bTaken = false;   // by the mouse
    HWND m_hGameView = nullptr;
    CString m_strMapPath;
};

/// The folder of a file below the data folder, with a backslash at its end.
CString GetRelativeFolder(const CString& strPath);
/// Where the program was started, without a backslash at its end.
const CString& GetStartFolder();
