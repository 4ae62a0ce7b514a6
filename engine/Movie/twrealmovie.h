#pragma once
#include <functional>
#include <list>
#include <optional>
#include <set>
#include "twrealmovieeffect.h"
#include "twrealmovieobject.h"

/// What a pointer to a record points to.
enum RM_RECORD_KIND
{
    RM_KIND_ACT = 1,
    RM_KIND_LIP,
    RM_KIND_FACE,
    RM_KIND_BONE,
    RM_KIND_WAVE,
    RM_KIND_CAMERA,
    RM_KIND_EFFECT,
    RM_KIND_PACKAGE
};

/// The first value of most commands.
struct RM_COMMAND_PARAM
{
    int nProperty;
    union
    {
        const char* szName;
        void* pRecord;
    };
    union
    {
        const char* szName2;   // of the track
        float fTime;
    };
    int nValue;         // the camera's key
    intptr_t nResult;   // the record that was changed, or the link slot
};

/// Tells the program what starts at a frame. What the values mean depends on the code.
struct RM_SIGNAL
{
    int nCode;   // RM_SIGNAL_CODE
    char szText[130];
    intptr_t nRecord, nValue0, nValue1;
    int nValue2, nValue3;
};

enum RM_SIGNAL_CODE
{
    RM_SIGNAL_VOICE = 2,      // name of the lip or wave; nRecord: the lip's text id
    RM_SIGNAL_WAVE = 5,       // its name
    RM_SIGNAL_PACKAGE = 8,    //
    RM_SIGNAL_FADE_IN = 10,   // whole seconds, as the next two
    RM_SIGNAL_FADE_OUT,
    RM_SIGNAL_BLACK,
    RM_SIGNAL_COMMAND,       // the particle group's name; first parameter
    RM_SIGNAL_FX,            // the effect's file; 1
    RM_SIGNAL_CAMERA,        // whether the first parameter is 1, start frame
    RM_SIGNAL_SHOW_OBJECT,   // on
    RM_SIGNAL_SET_TROOP,     // texts of the troop and of the area, two parameters
    RM_SIGNAL_MOVE_TROOP,    // the same
    RM_SIGNAL_LIGHT,
    RM_SIGNAL_DOF,
    RM_SIGNAL_SOUND,
    RM_SIGNAL_OTHER
};

/// A "Use Sound" event with the wave that it names.
struct RM_SOUND_EVENT
{
    CRMEffect* pEffect;
    CRMWave* pWave;
};

struct RM_FRAME_EVENT
{
    int nKind;   // RM_RECORD_KIND
    void* pRecord;
};

/// A named region of the map, for the orders to troops.
struct CRMArea
{
    static constexpr int VALUE_COUNT = 6;
    static constexpr int VALUE2_COUNT = 4;

    DWORD nValues[VALUE_COUNT] = {};   // the program's
    DWORD nValues2[VALUE2_COUNT] = {};
    CRMText<32> Name;
};

struct CRMInfo
{
    std::string MapFile;
    std::string MapPath;
    int nSettings[2] = {};   // only stored
    int nPointLightCounter = 0;
    int nPackageCounter = 0;
    CRMName TextTable;
    CRMName WaveBank;
};

/// Chosen on the ground: an actor, or the key of a camera.
struct RM_SELECTION
{
    CRMObject* pObject;
    CRMCameraKey* pKey;
    float fHeight;   // above the ground
};
using RMGroundHeight = std::function<float(float x, float z)>;

/// A cut-scene: its actors, cameras, sounds and events, and what they show at each moment.
/// The engine objects of a loaded movie are made by AllocateData.
class CTwRealMovie : public CTwRMData
{
public:
    CTwRealMovie();
    ~CTwRealMovie() override;
    CTwRealMovie(const CTwRealMovie&) = delete;
    CTwRealMovie& operator=(const CTwRealMovie&) = delete;

    /// Removes all records and the map's names.
    void Clear();
    /// Back to the state after construction.
    void Reset();
    void AllocateData();
    /// Makes the actors anew from their files as they are now. Others than the changed one stay as they are while a file is missing.
    void ReloadObjects(const CRMObject& changed);
    /// Attaches linked objects to their bones.
    void SyncData();

    // File. To append data of its own to a saved movie, a program must first Seek to the end.
    void Save(CTwDataStream* pStream) override;
    int Load(CTwDataStream* pStream) override;   // a damaged file leaves an empty movie
    // The old format without sections: only actors, sounds, cameras and events.
    void SaveOld(CTwDataStream* pStream);
    int LoadOld(CTwDataStream* pStream);
    void SaveAreas(CTwDataStream* pStream);
    bool LoadAreas(CTwDataStream* pStream, int nFileVersion = 0);
    void SaveLights(CTwDataStream* pStream);
    bool LoadLights(CTwDataStream* pStream, int nFileVersion = 0);

    /// Everything that the movie's author changes goes through here; an unknown command returns 0.
    intptr_t ExecuteCommand(int nCommand, intptr_t p1, intptr_t p2);

    // Records. Without a name, or for an object whose name is taken, a free one is made; for others a taken name returns null.
    CRMObject* InsertObject(const char* szName);
    CRMObject* InsertObjectNamed(const char* szName);   // without engine object
    CRMWave* InsertWave(const char* szName);
    CRMCamera* InsertCamera(const char* szName);
    CRMEffect* InsertEffect(const char* szName);
    bool RenameObject(const char* szOld, const char* szNew) { return m_Objects.Rename(szOld, szNew); }
    bool RenameWave(const char* szOld, const char* szNew) { return m_Waves.Rename(szOld, szNew); }
    bool RenameCamera(const char* szOld, const char* szNew) { return m_Cameras.Rename(szOld, szNew); }
    bool RenameEffect(const char* szOld, const char* szNew) { return m_Effects.Rename(szOld, szNew); }
    bool DeleteObject(const char* szName);
    bool DeleteWave(const char* szName);
    bool DeleteCamera(const char* szName);
    bool DeleteEffect(const char* szName);
    CRMObject* FindObject(const char* szName) const { return m_Objects.Find(szName); }
    CRMObject* FindObjectByHandle(int nHandle) const;
    CRMWave* FindWave(const char* szName) const { return m_Waves.Find(szName); }
    CRMCamera* FindCamera(const char* szName) const { return m_Cameras.Find(szName); }
    CRMEffect* FindEffect(const char* szName) const { return m_Effects.Find(szName); }
    CRMLip* FindLip(const char* szName) const;   // "lip::object"
    const CRMRecords<CRMObject>& GetObjects() const { return m_Objects; }
    const CRMRecords<CRMWave>& GetWaves() const { return m_Waves; }
    const CRMRecords<CRMCamera>& GetCameras() const { return m_Cameras; }
    const CRMRecords<CRMEffect>& GetEffects() const { return m_Effects; }
    CRMInfo& GetInfo() { return m_Info; }
    /// Nothing in the movie points to the record any more.
    void ForgetRecord(const void* pRecord);

    // Records that are kept in their own order
    std::vector<CRMArea>& GetAreas() { return m_Areas; }
    std::vector<CRMLight>& GetLights() { return m_Lights; }
    std::vector<CRMPointLight>& GetPointLights() { return m_PointLights; }
    std::list<CRMPackage>& GetPackages() { return m_Packages; }
    CRMArea* FindArea(const char* szName);
    CRMLight* FindLight(const char* szName);
    CRMPointLight* FindPointLight(const char* szName);
    CRMPackage* FindPackage(const char* szName);
    // The new name is copied out; 0 when five names in a row are taken.
    int CreatePointLight(char* szName, int nSize);
    int CreatePackage(char* szName, int nSize);
    bool DeletePointLight(const char* szName);
    bool DeletePackage(const char* szName);
    /// Gives the package's items its start time.
    void ApplyPackage(const CRMPackage& package);
    CRMRecord* ApplyPackageSlot(const CRMPackage& package, int nItem);   // null: names nothing
    CRMRecord* ResetPackageSlot(const CRMPackage& package, int nItem);
    void LinkPackages();
    void ClearPackageLinks();

    // Names of what is not on the time line yet: "track::object", or an event's. They are added to the list and counted.
    int CollectUntimedActs(std::vector<std::string>& names) const;
    int CollectUntimedLips(std::vector<std::string>& names) const;   // with both files
    int CollectUntimedFaces(std::vector<std::string>& names) const;
    int CollectUntimedBones(std::vector<std::string>& names) const;
    int CollectUntimedEffects(std::vector<std::string>& names) const;

    /// Sets the folder in which the movie's files are looked up: the document's, below the base directory.
    void SetDataPath(const char* szBase, const char* szDocument);
    const char* GetDataPath() const { return m_DataPath; }
    /// For a movie that was made with 60 frames a second, as files of version 100 are.
    void ConvertTo40Fps();

    // Play. For each frame: UpdateObjects, SeekToTime, GetFrameSignals.
    void UpdateObjects(float fFrame, int nFrame);
    /// Shows what belongs to that moment, whichever frames were shown before.
    void SeekToTime(float fSeconds);
    CRMCamera* GetCurrentCamera() const { return m_pEventCamera ? m_pEventCamera : m_pCurrentCamera; }
    CRMCamera* SelectCameraByTime(float fTime);
    /// What an event sets holds until another one acts: the event, among those accepted, that did so last up to the frame. In the
    /// same frame the later name counts. Null: none.
    CRMEffect* GetLastEvent(int nFrame, const std::function<bool(const CRMEffect& event)>& accept) const;
    CRMCamera* GetEventCamera(const CRMEffect& event) const { return event.pCamera ? event.pCamera : FindCamera(event.Target); }
    /// The "Use Camera" event that films at the frame, of any camera or of that one; null: none.
    CRMEffect* GetCameraEventAt(int nFrame, const CRMCamera* pCamera = nullptr) const;
    void SetEndOfMovieTime(float fSeconds) { m_fEndTime = fSeconds; }
    /// True once, when the end is reached.
    bool CheckEndOfMovie(float fSeconds);
    int GetEndOfMovieFrame() const;   // -1: none
    /// Shows the scene as it is without any event.
    void ResetPlayback();
    void ClearObjectsAnimation();
    void ApplyObjectsAct();

    // What starts at each frame, as it was when the events were built
    void BuildFrameEvents(std::vector<RM_SOUND_EVENT>* pEventPool);
    void AddFrameEvent(int nFrame, int nKind, void* pRecord) { m_FrameEvents[nFrame].push_back({nKind, pRecord}); }
    bool RemoveFrameEvent(int nFrame, int nKind);
    void ClearFrameEvents() { m_FrameEvents.clear(); }
    const std::vector<RM_FRAME_EVENT>& GetFrameEvents(int nFrame) const;
    int GetFrameSignals(int nFrame, std::vector<RM_SIGNAL>& signals) const;
    /// The troops that are set just before the end.
    int GetTroopSignalsAtEnd(std::vector<RM_SIGNAL>& signals) const;

    // Picks; null: nothing there. The matrix is view x projection.
    CRMObject* PickObjectByRay(const D3DXVECTOR3& direction, const D3DXVECTOR3& origin);
    CRMObject* PickObjectAtScreen(int nWidth, int nHeight, int x, int y, const D3DXMATRIX& matrix);
    CRMEffect* PickEffectAtScreen(int nWidth, int nHeight, int x, int y, const D3DXMATRIX& matrix);
    /// A key near the point, which moves to it.
    CRMCamera* PickCameraKey(D3DXVECTOR3& point, int& nKey);

    // Groups on the ground; each returns the number of records that it handled.
    int SelectInRect(float fMinX, float fMaxX, float fMinZ, float fMaxZ, std::vector<RM_SELECTION>& selection,
                     const RMGroundHeight& ground);
    int MoveSelection(std::vector<RM_SELECTION>& selection, float dx, float dz, const RMGroundHeight& ground);
    int KeepSelectionOnTerrain(std::vector<RM_SELECTION>& selection, const RMGroundHeight& ground);
    int DropObjectsOnTerrain(std::vector<RM_SELECTION>& selection, const RMGroundHeight& ground);
    int ClearSelectionMarks(std::vector<RM_SELECTION>& selection);
    void SetObjectsSelected(bool bOn);
    void SetObjectsBoxCull(bool bOn);

    // Cameras for the movie's author
    void RefreshCameraKeys();
    void DrawCameraPaths(C3DDevice* pDevice) const;
    void DrawCameraKeyAxes(C3DDevice* pDevice) const;

    // Reports of lines for the movie's author. Without the set of troops their orders are not checked.
    void BuildValidationReport(std::vector<std::string>& report, const std::set<std::string>* pTroops);
    void CheckSoundEffects(std::vector<std::string>& report) const;

    // The program's, for the actors' parts; set them before AllocateData.
    PHYSICS_DATA_CONTAINER* (*m_pfnLoadPhysics)(const char* szFile) = nullptr;
    void (*m_pfnClearPhysics)(PHYSICS_DATA_CONTAINER* pData) = nullptr;

private:
    struct Commands;
    struct Section;

    void ClearAll();
    bool LoadSections(CTwDataStream* pStream);
    void SaveInfo(CTwDataStream* pStream);
    bool LoadInfo(CTwDataStream* pStream, int nFileVersion);
    void SaveObjects(CTwDataStream* pStream);
    bool LoadObjects(CTwDataStream* pStream, int nFileVersion);
    void SaveWaves(CTwDataStream* pStream);
    bool LoadWaves(CTwDataStream* pStream, int nFileVersion);
    void SaveCameras(CTwDataStream* pStream);
    bool LoadCameras(CTwDataStream* pStream, int nFileVersion);
    void SaveEffects(CTwDataStream* pStream);
    bool LoadEffects(CTwDataStream* pStream, int nFileVersion);
    void SaveObjectsEx(CTwDataStream* pStream);
    bool LoadObjectsEx(CTwDataStream* pStream, int nFileVersion);
    void SaveObjectsEx2(CTwDataStream* pStream);
    bool LoadObjectsEx2(CTwDataStream* pStream, int nFileVersion);
    void SaveObjectsEx3(CTwDataStream* pStream);
    bool LoadObjectsEx3(CTwDataStream* pStream, int nFileVersion);
    void SaveEffectsEx(CTwDataStream* pStream);
    bool LoadEffectsEx(CTwDataStream* pStream, int nFileVersion);
    void SavePointLights(CTwDataStream* pStream);
    bool LoadPointLights(CTwDataStream* pStream, int nFileVersion);
    void SaveWavesEx(CTwDataStream* pStream);
    bool LoadWavesEx(CTwDataStream* pStream, int nFileVersion);
    void SavePackages(CTwDataStream* pStream);
    bool LoadPackages(CTwDataStream* pStream, int nFileVersion);
    void SaveCamerasEx(CTwDataStream* pStream);
    bool LoadCamerasEx(CTwDataStream* pStream, int nFileVersion);

    // After a file was read
    void LinkEffects();
    void SetMainCameraDefaults();
    void ConvertOldNames();
    void LinkSounds();

    template <class T>
    T* Insert(CRMRecords<T>& records, const char* szName, const char* szPattern, const char* szFailure);
    template <class T>
    bool Delete(CRMRecords<T>& records, const char* szName);
    CRMRecord* FindItem(const CRMPackageItem& item) const;
    void AddEffectEvent(CRMEffect& effect, std::vector<RM_SOUND_EVENT>& eventPool, bool bInPackage);
    RM_SIGNAL MakeSignal(const RM_FRAME_EVENT& event) const;
    struct ViewRange
    {
        float fStart, fEnd;
        bool operator==(const ViewRange&) const = default;
    };
    /// Who carries an object in the hand, and on which bone; null: nobody.
    CRMObject* FindCarrier(const CRMObject& object, const char** pszBone = nullptr) const;
    const CRMEffect* FindDrop(const CRMObject& object, int nFrame) const;   // null: it is where it belongs
    D3DXMATRIX GetPlaceAt(const CRMObject& object, int nFrame) const;
    void PoseObject(CRMObject& object, int nFrame) const;
    void ShowEvents(int nFrame);
    void ShowDrops(int nFrame);
    void ShowFog(const CRMEffect* pFog);
    void StartWaves(int nFrame);
    void SortCameras();
    void SetCameraDuration(const CRMCamera& camera);

    CRMText<128> m_DataPath;
    CRMInfo m_Info;
    CRMRecords<CRMObject> m_Objects;
    CRMRecords<CRMWave> m_Waves;
    CRMRecords<CRMCamera> m_Cameras;
    CRMRecords<CRMEffect> m_Effects;
    std::vector<CRMArea> m_Areas;
    std::vector<CRMLight> m_Lights;
    std::vector<CRMPointLight> m_PointLights;
    std::list<CRMPackage> m_Packages;   // events point to them

    std::vector<CRMCamera*> m_CameraList;   // the latest start first, once sorted
    CRMCamera* m_pCurrentCamera = nullptr;
    CRMCamera* m_pEventCamera = nullptr;   // films at the frame that is shown
    ViewRange m_OwnRange;                  // the program's, while an event sets the fog
    std::optional<ViewRange> m_EventRange;
    CRMObject* m_pPickedObject = nullptr;
    CRMCamera* m_pPickedCamera = nullptr;
    CRMEffect* m_pPickedEffect = nullptr;
    bool m_bKeepCameras = false;   // seeking leaves them alone
    std::map<int, std::vector<RM_FRAME_EVENT>> m_FrameEvents;
    float m_fEndTime = -1;   // seconds; -1: none
    int m_nEndFrame = -1;
};
