/*
 * Holds the open movie with its map, timeline pages, sounds and effects, and turns menu commands
 * into calls on these parts. Opening tests the file, empties the document, loads movie, map,
 * sounds and pages in this order, and ends in ShowMovie, which builds the scene. The engine may
 * start after the document has its movie, so StartEngine calls ShowMovie again for the first
 * window. Areas live in m_Areas while the movie is open and go back into it on saving. View
 * commands flip flags in m_Bridge and m_Scene, which GetToggle finds by command.
 */
#include "TWRealtimeMovieToolDoc.h"
#include "EventDialogs.h"
#include "EngineReport.h"
#include "MainFrm.h"
#include "QmPhysicsLoader.h"
#include "filereport.h"
#include "resource.h"
#include "savefiles.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twfolder.h"
#include "twmemorystream.h"
#include "winsystem.h"
#include <algorithm>
#include <stdexcept>

namespace {

CTWRealtimeMovieToolDoc* s_pDoc = nullptr;

/// Asks what the view commands turn on and off.
constexpr UINT TOGGLES[] = {ID_CAMERA,       ID_ANI_CAMERA,  ID_LIGHT,    ID_AXIS_LINES, ID_PLAYED_EVENT, ID_MAP_GRID,
                            ID_BOUNDING_BOX, ID_OBJECT_CULL, ID_VIEW_FOG, ID_PHYSICS,    ID_VIEW_PROPS};

// "a\b.old" with "twpd" gives "a\b.twpd". The path needs a dot, or nothing but the extension is
// left.
CString WithExtension(const CString& strPath, const char* szExtension) { return strPath.substr(0, strPath.rfind('.') + 1) + szExtension; }

constexpr char UNREADABLE_WAVE[] = "Failed to read Wave File. It must be uncompressed, with 8 or 16 bits and one or two channels.";

void ShowFileError(const CString& strPath, const CString& strReason)
{
    AfxMessageBox((strPath + '\n' + strReason).c_str(), MB_ICONWARNING);
}

}

static CString s_strStartFolder;   // as long as there is a document

// Keeps the current folder as it was at the first call, since paths to the data are built on it
// even after the current folder has changed.
const CString& GetStartFolder()
{
    if (s_strStartFolder.empty())
        s_strStartFolder = GetCurrentFolder();
    return s_strStartFolder;
}

// With C:\Tool as start folder, C:\Tool\Data\Sound\a.wav gives "Sound\", with the backslash at its
// end. The comparison ignores case, and a path outside Data gives an empty string.
CString GetRelativeFolder(const CString& strPath)
{
    const CString strData = GetStartFolder() + "\\Data\\";
    const CString strFolder = strPath.substr(0, strPath.rfind('\\') + 1);
    return _strnicmp(strFolder.c_str(), strData.c_str(), strData.size()) == 0 ? strFolder.substr(strData.size()) : CString();
}

const MsgMap& CTWRealtimeMovieToolDoc::Map()
{
    using Doc = CTWRealtimeMovieToolDoc;
    static const MsgMap map = [] {
        std::vector<MsgRow> rows = {
            Command<&Doc::OnPlay>(ID_PLAY),
            Update<&Doc::OnUpdatePlay>(ID_PLAY),
            Command<&Doc::OnStop>(ID_STOP),
            Update<&Doc::OnUpdateStop>(ID_STOP),
            Command<&Doc::OnRewind>(ID_REWIND),
            Update<&Doc::OnUpdatePlay>(ID_REWIND),
            Command<&Doc::OnUpdateScene>(ID_UPDATE_SCENE),
            Command<&Doc::OnControlHelp>(ID_CONTROL_HELP),
            Command<&Doc::OnBuildEvents>(ID_BUILD_EVENTS),
            Command<&Doc::OnRebuildPanel>(ID_REBUILD_PANEL),
            Command<&Doc::OnEffectReport>(ID_EFFECT_REPORT),
            Command<&Doc::OnTroopReport>(ID_TROOP_REPORT),
            Command<&Doc::OnExportTerrain>(ID_EXPORT_TERRAIN),
            Command<&Doc::OnSaveLights>(ID_SAVE_LIGHTS),
            Command<&Doc::OnLoadLights>(ID_LOAD_LIGHTS),
            Command<&Doc::OnRemakeSignals>(ID_REMAKE_SIGNALS),
        };
        // Every toggle gets the same two handlers, which tell them apart by the command's number.
        // A new one needs an entry in TOGGLES and one in GetToggle.
        for (const UINT nID : TOGGLES) {
            rows.push_back(Command<&Doc::OnToggle>(nID));
            rows.push_back(Update<&Doc::OnUpdateToggle>(nID));
        }
        return MsgMap(CDocument::Map, std::move(rows));
    }();
    return map;
}

CTWRealtimeMovieToolDoc::CTWRealtimeMovieToolDoc() : m_pKernel(std::make_unique<CTwKernel>())
{
    GetStartFolder();   // before anything changes the current folder
    s_pDoc = this;
}

CTWRealtimeMovieToolDoc::~CTWRealtimeMovieToolDoc()
{
    // Runs while s_pDoc and the start folder are still set, so that whatever is taken down can
    // still ask for them.
    DeleteContents();
    m_pKernel->ReleaseMovie();
    s_strStartFolder.clear();
    s_pDoc = nullptr;
}

CTWRealtimeMovieToolDoc* CTWRealtimeMovieToolDoc::Get() { return s_pDoc; }

// New, open, save

void CTWRealtimeMovieToolDoc::DeleteContents()
{
    // Playing ends before anything that it uses goes away. The pages are cleared before the movie,
    // because timeline signals point to its records.
    m_Player.Stop();
    m_Player.StopEffects();
    m_Group.clear();
    m_Selection = {};
    m_Pages.Clear();
    m_TrackSounds.Clear();
    m_EffectSounds.Clear();
    m_Areas.Clear();
    m_SelectionBox.Clear();
    m_Bridge.Release();
    m_Scene.Release();
    m_Map.Clear();
    ReleaseEffects();
    m_pKernel->FlushResources();
    m_strMapPath.clear();
    m_Scene.m_bPhysics = true;
    m_Scene.m_bProps = false;
    CDocument::DeleteContents();
}

void CTWRealtimeMovieToolDoc::OnCloseDocument()
{
    m_Player.Stop();
    CDocument::OnCloseDocument();
}

bool CTWRealtimeMovieToolDoc::OnNewDocument()
{
    if (!CDocument::OnNewDocument())
        return false;
    m_Bridge.ResetMovie();
    m_Map.CreateEmpty();
    ShowMovie();
    return true;
}

bool CTWRealtimeMovieToolDoc::OnOpenDocument(const char* szPath)
{
    void* pData = nullptr;
    DWORD nSize = 0;
    if (FAILED(LoadFile(szPath, &pData, &nSize)))
        return ReportFile(szPath, "The file cannot be opened.");
    const std::unique_ptr<void, void (*)(void*)> owner(pData, TwFreeFileData);
    CTwMemoryStream stream(pData, nSize);
    m_Player.Stop();
    // A trial load into a movie that is thrown away at once. When it fails, the open document has
    // lost nothing yet, which is why DeleteContents comes after it.
    if (!CTwRealMovie().Load(&stream)) {
        ShowFileError(szPath, "The file is damaged, or it is no movie.");
        return false;
    }
    DeleteContents();
    SetPathName(szPath);
    // The trial load has moved the stream. The version is read at byte 4, and the stream then goes
    // back to the start for the real load.
    stream.Seek(4, 0);
    int nVersion = 0;
    stream.ReadValue(nVersion);
    stream.Seek(0, 0);
    m_Bridge.LoadMovie(stream);
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    const bool bOld = nVersion != 101 && nVersion != 102;   // with 60 frames a second
    const bool bConvert = bOld && AfxMessageBox("Twrtm 1.0 버전입니다. 1.1버전으로 변경하시겠습니까?", MB_YESNO) == IDYES;
    // Old movies count 60 frames a second. If the user declines, the movie keeps its times, and
    // the pages below are not rescaled either.
    if (bConvert)
        movie.ConvertTo40Fps();

    const CString& strMap = movie.GetInfo().MapFile;
    // Flat land comes first, so there is a map even if the movie names none, or its file is
    // missing or unreadable.
    m_Map.CreateEmpty();
    if (!strMap.empty()) {
        // Takes just the file name from the movie and looks for it in this installation's
        // Data\Map.
        const CString strPath = GetStartFolder() + "\\Data\\Map\\" + TwGetFileName(strMap.c_str());
        if (_access(strPath.c_str(), 0) != 0)
            AfxMessageBox((strPath + " Map File 이 없습니다.").c_str(), MB_ICONWARNING);
        else
            LoadMap(strPath);
    }
    LoadMovieSounds();

    const CString strPages = WithExtension(szPath, "twpd");
    if (CTwFileStream pages(strPages.c_str()); _access(strPages.c_str(), 0) == 0) {
        constexpr int nOldColumns = 60;
        // Pages about to be converted are read at their old width of 60 columns and rescaled
        // afterwards.
        const int nColumns = bConvert ? nOldColumns : CTimelinePage::COLUMNS;
        // A damaged page file does not stop the opening: the movie is shown with an empty
        // timeline, and the user is told how to fill it.
        const bool bRead = pages.IsValid() && m_Pages.Load(pages, CTWRTMEngineBridge::FindRecord, nColumns);
        NoteFile(strPages.c_str(), bRead);
        if (!bRead)
            ShowFileError(strPages,
                          "The file is damaged, and the timeline is empty. \"Remake twdp\" adds all that has a time but acts and bones: "
                          "put those there with \"Insert existing event\".");
        if (bConvert)
            m_Pages.RescaleAll(2, 3, [](int nPage) {
                const CString strText = '\'' + std::to_string(nPage) + "' Page에 데이터가 누락되었습니다. 이는 직접 수작업이 필요합니다.";
                AfxMessageBox(strText.c_str());
            });
        // GetRecordName gives bone signals an empty name, so FindRecord cannot find their records
        // by name, and they are linked in a step of their own.
        LinkBoneSignals();
    } else {
        NoteFile(strPages.c_str(), false);   // it may come while the movie is open
    }
    ShowMovie();
    // A converted movie differs from its file until it is saved.
    SetModifiedFlag(bConvert);
    return true;
}

bool CTWRealtimeMovieToolDoc::OnSaveDocument(const char* szPath)
{
    // Edited areas reach the file just through this call, so it has to come before SaveMovie.
    SyncAreasToMovie();
    CRMInfo& info = m_Bridge.GetMovie()->GetInfo();
    info.MapPath = info.MapFile.empty() ? CString() : CString("Data\\Map\\") + TwGetFileName(info.MapFile.c_str());   // on any machine
    const CString strPages = WithExtension(szPath, "twpd");
    const bool bSaved = SaveFiles(szPath, [&] {
        if (!TwSaveStream(szPath, [this](CTwDataStream& stream) { m_pKernel->SaveMovie(&stream); }))
            return false;
        // A failure here is thrown instead of returned, so that it carries its own message about
        // the pages; the movie itself has been written by then.
        if (!TwSaveStream(strPages.c_str(), [this](CTwDataStream& stream) { m_Pages.Save(stream, CTWRTMEngineBridge::GetRecordName); }))
            throw std::runtime_error("An error occurred while saving Page Data.\n" + GetErrorText(GetLastError()));
        return true;
    });
    if (!bSaved)
        return false;
    // Reached after both files are written. After a failure the document keeps its modified flag.
    m_Bridge.GetMovie()->SetDataPath(GetStartFolder().c_str(), szPath);
    SetModifiedFlag(false);
    return true;
}

void CTWRealtimeMovieToolDoc::SyncAreasToMovie()
{
    std::vector<CRMArea>& areas = m_Bridge.GetMovie()->GetAreas();
    // Rebuilt whole from m_Areas, so removed areas vanish from the movie as well. ShowMovie does
    // the reverse after loading.
    areas.clear();
    for (const auto& pArea : m_Areas.GetItems())
        areas.push_back(WriteArea(*pArea));
}

void CTWRealtimeMovieToolDoc::ShowMovie()
{
    std::vector<MovieArea> areas;
    for (const CRMArea& record : m_Bridge.GetMovie()->GetAreas())
        areas.push_back(ReadArea(record));
    m_Areas.Assign(areas, m_Map.m_File.m_Height);
    // Without an engine just the areas, panes and frame are set; StartEngine calls this method
    // again once there is one.
    if (m_pKernel->IsInitialized()) {
        m_Scene.Release();
        m_Scene.Build();
        LoadEffects();
        ApplyObjectView();
        if (const CString strOthers = ReportOtherFiles(); !strOthers.empty())
            AfxMessageBox(strOthers.c_str(), MB_ICONWARNING);
    }
    if (CMainFrame* pFrame = CMainFrame::Get())
        pFrame->RefreshPanes();
    m_Player.Seek(0);
    Redraw();
}

bool CTWRealtimeMovieToolDoc::StartEngine(HWND hGameView, int nWidth, int nHeight)
{
    // Has to be read before SetWindow, which can start the kernel. Later calls then just set the
    // window and do not load the movie's scene again.
    const bool bFirst = !m_pKernel->IsInitialized();
    m_hGameView = hGameView;
    if (!m_Scene.SetWindow(hGameView, nWidth, nHeight))
        return false;
    if (bFirst) {
        QmPhysicsLoader::LoadPhysicsSetting("data\\PhysicsSetting.txt");
        ShowMovie();
    }
    return true;
}

// Ends with a backslash. With no map loaded the path is empty, and so is the result.
CString CTWRealtimeMovieToolDoc::GetMapFolder() const { return m_strMapPath.substr(0, m_strMapPath.rfind('\\') + 1); }

bool CTWRealtimeMovieToolDoc::LoadMap(const CString& strPath)
{
    // Read into a local first, so that a file that fails leaves the present map and its path as
    // they are.
    TWFileManager file;
    if (!file.LoadMap(strPath.c_str()))
        return false;
    m_Scene.Release();   // it still draws the old map
    m_Map.Assign(std::move(file));
    m_strMapPath = strPath;
    return true;
}

void CTWRealtimeMovieToolDoc::ReleaseEffects()
{
    // The exchange empties the list before the loop, so no slot is released twice, however often
    // this is called.
    for (const int nSlot : std::exchange(m_ParticleSlots, {}))
        m_pKernel->ReleaseParticleGroup(nSlot);
    for (const int nSlot : std::exchange(m_FXSlots, {}))
        m_pKernel->ReleaseFXTemplate(nSlot);
}

/// Particle groups and effects by name, for the events that start them.
void CTWRealtimeMovieToolDoc::LoadEffects()
{
    ReleaseEffects();
    const struct
    {
        const char *szFolder, *szPattern, *szFailed;
        // References to the members, so the loop below fills m_ParticleNames, m_FXNames and their
        // slot lists directly.
        std::vector<CString>& names;
        std::vector<int>& loaded;
        int (*pfnLoad)(const char* szFile);
    } kinds[] = {
        {"Particle", "*.tpf", "파티클을 로드할 수 가 없습니다. 파일을 확인해 주시기 바랍니다.", m_ParticleNames, m_ParticleSlots,
         [](const char* szFile) { return Kernel().LoadParticleGroup(-1, szFile); }},
        {"FX", "*.tfx", "FX를 로드할 수 가 없습니다. 파일을 확인해 주시기 바랍니다.", m_FXNames, m_FXSlots, [](const char* szFile) {
             const CString strPath = CString(Kernel().GetCurrentDirectory()) + szFile;   // the path under which it is looked up
             return Kernel().LoadFXTemplate(-1, strPath.c_str());
         }}};
    for (const auto& kind : kinds) {
        const CTwFolder data("data"), folder(kind.szFolder);
        const CString strPattern = CString(m_pKernel->GetCurrentDirectory()) + kind.szPattern;
        // The first call just counts and the second fills in the names. The extra entry keeps the
        // array from being empty when there are no files.
        const int nCount = ListFiles(strPattern.c_str(), nullptr);
        const auto pFiles = std::make_unique<char[][256]>(size_t(nCount) + 1);
        ListFiles(strPattern.c_str(), pFiles.get());
        kind.names.assign(&pFiles[0], &pFiles[size_t(nCount)]);
        std::sort(kind.names.begin(), kind.names.end());
        for (const CString& strName : kind.names) {
            const int nSlot = kind.pfnLoad(strName.c_str());
            if (nSlot == -1) {
                ShowFileError(strName, kind.szFailed);
                // Stops at the first failure, so that loaded[i] still belongs to names[i]. If the
                // second of three files fails, there are three names and one slot.
                break;
            }
            kind.loaded.push_back(nSlot);
        }
    }
}

// Sounds

bool CTWRealtimeMovieToolDoc::InitSound()
{
    if (SUCCEEDED(m_SoundManager.Initialize()))
        return true;
    AfxMessageBox("Error initializing DirectSound. program will now exit.", MB_ICONERROR);
    return false;
}

/// Replaces the sound of that name.
bool CTWRealtimeMovieToolDoc::LoadSound(const CString& strName, const CString& strPath)
{
    // Load refuses a name that is taken, so the old sound has to go first. If the new file fails,
    // the name is left without a sound.
    m_TrackSounds.Remove(strName);
    const CRTMSoundMap::Result result = m_TrackSounds.Load(m_SoundManager, strName, strPath);
    if (result == CRTMSoundMap::MISSING)
        AfxMessageBox(('\'' + strPath + "' File 이 존재하지 않습니다.").c_str(), MB_ICONERROR);
    else if (result == CRTMSoundMap::UNREADABLE)
        ShowFileError(strPath, UNREADABLE_WAVE);
    return result == CRTMSoundMap::LOADED;
}

void CTWRealtimeMovieToolDoc::LoadMovieSounds()
{
    std::vector<CString> missing;
    // Missing files are collected for one report at the end, while unreadable ones are shown at
    // once. An empty file name counts as loaded, and a name that is taken is passed over.
    const auto load = [&](const CString& strName, const CRMName& folder, const CRMName& file) {
        const CString strPath = GetStartFolder() + "\\Data\\" + folder.c_str() + file.c_str();
        const CRTMSoundMap::Result result = file.IsEmpty() ? CRTMSoundMap::LOADED : m_TrackSounds.Load(m_SoundManager, strName, strPath);
        if (result == CRTMSoundMap::MISSING)
            missing.push_back(strPath);
        else if (result == CRTMSoundMap::UNREADABLE)
            ShowFileError(strPath, UNREADABLE_WAVE);
    };
    for (const auto& [object, pObject] : m_Bridge.GetMovie()->GetObjects())
        for (const auto& [lip, pLip] : pObject->Lips)
            load(pLip->GetDisplayName(), pLip->Folder, pLip->WaveName);
    for (const auto& [name, pWave] : m_Bridge.GetMovie()->GetWaves()) {
        load(name, pWave->Folder, pWave->WaveFile);
        // Null when the file could not be loaded, and then there is nothing to adjust.
        if (CRTMSound* pSound = m_TrackSounds.Find(name))
            pSound->Adjust(pWave->fVolume, pWave->nLoop != 0);
    }
    if (!missing.empty())
        ReportMissingWaves(missing);
}

void CTWRealtimeMovieToolDoc::LoadEffectSounds(const std::vector<RM_SOUND_EVENT>& sounds)
{
    for (const RM_SOUND_EVENT& sound : sounds) {
        const CString strPath = GetStartFolder() + "\\Data\\" + sound.pWave->Folder.c_str() + sound.pWave->WaveFile.c_str();
        // Several events may use the same wave. From the second on, Load finds the name taken and
        // keeps the sound, and the adjustment below is simply made again.
        m_EffectSounds.Load(m_SoundManager, sound.pWave->Name.c_str(), strPath);
        if (CRTMSound* pSound = m_EffectSounds.Find(sound.pWave->Name.c_str()))
            pSound->Adjust(sound.pWave->fVolume, sound.pWave->nLoop != 0);
    }
}

void CTWRealtimeMovieToolDoc::StopSounds()
{
    m_TrackSounds.StopAll();
    m_EffectSounds.StopAll();
}

// Playing

int CTWRealtimeMovieToolDoc::GetCursorFrame() const
{
    const CMainFrame* pFrame = CMainFrame::Get();
    // Frame 0 stands in while the main window or its work pane does not exist yet.
    return pFrame && pFrame->GetWork() ? pFrame->GetWork()->GetFrame() : 0;
}

void CTWRealtimeMovieToolDoc::SeekToCursor() { m_Player.Seek(GetCursorFrame()); }

void CTWRealtimeMovieToolDoc::Redraw()
{
    // During play no extra repaint is asked for; the view is marked for redrawing just when the
    // movie stands still.
    if (!IsPlaying())
        ::InvalidateRect(m_hGameView, nullptr, false);
}

void CTWRealtimeMovieToolDoc::OnPlay() { m_Player.Play(m_hGameView, GetCursorFrame()); }

void CTWRealtimeMovieToolDoc::OnStop()
{
    m_Player.Stop();
    OnPlayEnded();
}

void CTWRealtimeMovieToolDoc::OnPlayEnded()
{
    m_Player.Seek(m_Player.GetFrame());      // with axes and marks again
    AfxGetMainWnd()->PostMessage(WM_NULL);   // updates the toolbar, where Play is enabled again
}

void CTWRealtimeMovieToolDoc::OnRewind()
{
    // Also sets the sounds back to their starts, so they do not go on from where they were.
    StopSounds();
    m_Bridge.GetMovie()->ResetPlayback();
    m_Scene.SetFieldOfView(m_Scene.GetDefaultFieldOfView());
    m_Player.Seek(0);
}

void CTWRealtimeMovieToolDoc::OnUpdateScene()
{
    // Unlike OnRewind, this resets the light too and returns to the cursor's frame instead of
    // frame 0.
    m_Bridge.GetMovie()->ResetPlayback();
    m_Scene.ResetLight();
    m_Scene.SetFieldOfView(m_Scene.GetDefaultFieldOfView());
    SeekToCursor();
}

// View commands

bool* CTWRealtimeMovieToolDoc::GetToggle(UINT nID)
{
    const std::pair<UINT, bool*> toggles[] = {
        {ID_CAMERA, &m_Bridge.m_bCameraView},    {ID_ANI_CAMERA, &m_Bridge.m_bCameraView},    {ID_LIGHT, &m_Bridge.m_bLight},
        {ID_AXIS_LINES, &m_Bridge.m_bAxisLines}, {ID_PLAYED_EVENT, &m_Bridge.m_bPlayedEvent}, {ID_MAP_GRID, &m_Scene.m_bMapGrid},
        {ID_BOUNDING_BOX, &m_Scene.m_bBoxes},    {ID_OBJECT_CULL, &m_Scene.m_bCull},          {ID_VIEW_FOG, &m_Scene.m_bFog},
        {ID_PHYSICS, &m_Scene.m_bPhysics},       {ID_VIEW_PROPS, &m_Scene.m_bProps}};
    // The result is used without a test for the end, so nID must have an entry above. The two
    // camera commands share one flag and switch together.
    return std::find_if(std::begin(toggles), std::end(toggles), [=](const auto& toggle) { return toggle.first == nID; })->second;
}

void CTWRealtimeMovieToolDoc::OnToggle(UINT nID)
{
    bool& bOn = *GetToggle(nID);
    bOn = !bOn;
    // Flags are compared by address, not by command, so the camera test below holds for both
    // camera commands.
    if (&bOn == &m_Scene.m_bBoxes && !bOn)
        m_bTaken = false;
    if (&bOn == &m_Bridge.m_bCameraView && !bOn)
        m_Scene.SetFieldOfView(m_Scene.GetDefaultFieldOfView());
    ApplyObjectView();
    m_Scene.ApplyView();
    // While playing, the cursor is no guide to the frame shown, so the movie is not moved to it.
    if (IsPlaying())
        return;
    SeekToCursor();
}

void CTWRealtimeMovieToolDoc::ApplyObjectView()
{
    m_Bridge.GetMovie()->SetObjectsBoxCull(m_Scene.m_bCull);
    RM_COMMAND_PARAM param{};
    param.nProperty = 1;
    // The document is no record here: its address just makes pRecord non-null while the camera
    // view is on.
    param.pRecord = m_Bridge.m_bCameraView ? this : nullptr;   // the film shows no cameras
    m_Bridge.SendMovieCommand(RM_CMD_KEEP_CAMERAS, param);
}

// Reads the flag itself, so both camera commands show the same check mark whichever of them was
// used.
void CTWRealtimeMovieToolDoc::OnUpdateToggle(CCmdUI* pUI) { pUI->SetCheck(*GetToggle(pUI->m_nID)); }
void CTWRealtimeMovieToolDoc::OnControlHelp() { CRealHelpDlg(AfxGetMainWnd()).DoModal(); }

void CTWRealtimeMovieToolDoc::OnBuildEvents() { m_Player.BuildEvents(); }

void CTWRealtimeMovieToolDoc::OnRebuildPanel() { CMainFrame::Get()->m_Objects.Rebuild(); }
