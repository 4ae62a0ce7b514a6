/*
 * Owns the records of a cut-scene by name, together with the plain pointers that run between them.
 * Deleting goes through a shared template, which first has ForgetRecord clear what still points to
 * the record. The Link methods turn names stored in events, sounds and packages into pointers, so
 * they must run again when those names change. AllocateData and ReloadObjects build the engine
 * objects and then call SyncData, because attachments and handles depend on objects that exist by
 * then.
 */
#include "twrealmovie.h"
#include <algorithm>
#include <set>
#include "3ddevice.h"
#include "printtotext.h"
#include "twboneanimation.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"

CTwRealMovie::CTwRealMovie()
{
    g_fRMFrameRate = RM_FRAME_RATE;
    const CTwFolder folder("Data");
    g_LipTable.LoadFile("RealMovie\\default43.talm");
}

CTwRealMovie::~CTwRealMovie() { Clear(); }

// Lights, point lights and packages stay, as do the two names copied over at the end; Reset drops
// these as well.
void CTwRealMovie::Clear()
{
    ClearFrameEvents();
    m_pPickedObject = nullptr;
    m_pPickedCamera = m_pCurrentCamera = m_pEventCamera = nullptr;
    m_pPickedEffect = nullptr;
    m_CameraList.clear();
    m_Effects.Clear();
    m_Waves.Clear();
    m_Cameras.Clear();
    m_Objects.Clear();
    m_Areas.clear();

    CRMInfo info;
    info.TextTable = m_Info.TextTable;
    info.WaveBank = m_Info.WaveBank;
    m_Info = info;
}

void CTwRealMovie::Reset()
{
    Clear();
    m_Lights.clear();
    m_PointLights.clear();
    m_Packages.clear();
    m_Info = CRMInfo();
    m_DataPath = "";
    m_fEndTime = -1;
    m_nEndFrame = -1;
    Kernel().ProcessCommands();
}

void CTwRealMovie::AllocateData()
{
    const double fStart = TwGetTime();
    {
        const CTwFolder folder("Data");
        std::set<std::string> missing;   // whole troops may share a file
        for (const auto& [name, pObject] : m_Objects) {
            // A result of -1 names the skin file as missing, any other negative one the animation
            // file; the object stays in the movie either way.
            const int nResult = pObject->CreateNewObject();
            if (nResult < 0)   // it keeps the name, since the file may come back
                missing.insert(nResult == -1 ? pObject->SkinName.c_str() : pObject->AniName.c_str());
            else
                pObject->LoadParts();
        }
        for (const std::string& file : missing)
            ShowNoFileMessage(file.c_str());
        for (const auto& [name, pObject] : m_Objects)
            pObject->LoadLipData();
        for (const auto& [name, pWave] : m_Waves)
            pWave->bStarted = false;
        for (const auto& [name, pCamera] : m_Cameras)
            pCamera->LoadBoneCamera();
    }
    SyncData();
    TwTrace("-- Realtime Move Data Allocation time (%f ms)\n", TwGetTime() - fStart);
}

void CTwRealMovie::ReloadObjects(const CRMObject& changed)
{
    // The passes must stay apart: all looks are saved, all these objects removed, and only after
    // the flush is one made again. An object recreated earlier could still share resources loaded
    // from the old files.
    std::vector<std::pair<CRMObject*, CRMObject::Look>> objects;
    const CTwFolder folder("Data");
    for (const auto& [name, pObject] : m_Objects)
        if (pObject.get() == &changed || pObject->HasAllFiles())
            objects.emplace_back(pObject.get(), pObject->GetLook());
    for (const auto& [pObject, look] : objects)
        pObject->RemoveSkinNObj();
    Kernel().FlushResources();   // what they shared is read anew
    for (const auto& [pObject, look] : objects)
        if (const int nResult = pObject->Recreate(look); nResult < 0)
            ShowNoFileMessage(nResult == -1 ? pObject->SkinName : pObject->AniName);
    SyncData();
}

void CTwRealMovie::SyncData()
{
    TwTrace("-- Realtime Move Data Sync \n");
    for (const auto& [name, pObject] : m_Objects)
        for (int i = 0; i < CRMObject::LINK_COUNT; ++i) {
            const CRMObject* pLinked = FindObject(pObject->LinkedObjects[i]);
            if (pLinked && !pObject->LinkBones[i].IsEmpty())
                pObject->LinkObject(*pLinked, pObject->LinkBones[i]);
        }
    // Events that follow an object hold its handle, which has changed.
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->nObjectHandle > 0) {
            // A handle above 0 marks an event that follows an object, and the name finds that
            // object again under its new handle. With no such object the event gets -1, and later
            // calls pass it over.
            const CRMObject* pObject = FindObject(pEffect->ObjectName);
            pEffect->nObjectHandle = pObject ? pObject->GetHandle() : -1;
        }
}

// Records

template <class T>
T* CTwRealMovie::Insert(CRMRecords<T>& records, const char* szName, const char* szPattern, const char* szFailure)
{
    auto pNew = std::make_unique<T>();
    pNew->Name = szName && *szName ? CRMName(szName) : records.MakeName(szPattern, records.GetCount());
    T* const pRecord = records.Insert(std::move(pNew));
    // Insert gives null for a taken name; the failure is reported and the null passed on, so
    // callers must check for it as InsertCamera does.
    TwAssert(pRecord != nullptr, szFailure);
    return pRecord;
}

CRMObject* CTwRealMovie::InsertObjectNamed(const char* szName)
{
    auto pNew = std::make_unique<CRMObject>(*this);
    pNew->Name = szName;
    return m_Objects.Insert(std::move(pNew));
}

CRMObject* CTwRealMovie::InsertObject(const char* szName)
{
    CRMName name(szName);
    if (name.IsEmpty())
        name = m_Objects.MakeName("NewObject%03d", m_Objects.GetCount());
    // Each try starts from the given name, so numbers do not pile up: with "Guard" and "Guard001"
    // taken, i = 2 makes "Guard002". The loop ends on a free name, which is why the result of the
    // insertion below is used without a check for null.
    for (int i = 1; FindObject(name); ++i) {
        const CRMText<50> base(szName);   // leaves room for the number
        name = PrintToText("%s%03d", base.c_str(), i).c_str();
    }
    CRMObject* const pObject = InsertObjectNamed(name);
    pObject->SkinName = "empty.skin";
    const CTwFolder data("Data"), folder("RealMovie");
    const int nResult = pObject->CreateNewObject();
    if (nResult < 0)
        ShowNoFileMessage(nResult == -1 ? pObject->SkinName : pObject->AniName);
    return pObject;
}

CRMWave* CTwRealMovie::InsertWave(const char* szName)
{
    return Insert(m_Waves, szName, "NewWave%03d", "Failed to insert a wave as one already exists.");
}

CRMEffect* CTwRealMovie::InsertEffect(const char* szName)
{
    return Insert(m_Effects, szName, "NewEffect%03d", "Failed to insert an effect as one already exists.");
}

CRMCamera* CTwRealMovie::InsertCamera(const char* szName)
{
    CRMCamera* const pCamera = Insert(m_Cameras, szName, "NewCamera%03d", "Failed to insert a camera as one already exists.");
    if (!pCamera)
        return nullptr;
    const CTwFolder folder("Data");
    pCamera->CreateCameraObject();
    m_CameraList.push_back(pCamera);
    return pCamera;
}

template <class T>
bool CTwRealMovie::Delete(CRMRecords<T>& records, const char* szName)
{
    // The links must be cleared while the record exists, as its address is found through the name
    // that Delete is about to remove.
    if (const T* pRecord = records.Find(szName))
        ForgetRecord(pRecord);
    return records.Delete(szName);
}

bool CTwRealMovie::DeleteObject(const char* szName) { return Delete(m_Objects, szName); }
bool CTwRealMovie::DeleteWave(const char* szName) { return Delete(m_Waves, szName); }
bool CTwRealMovie::DeleteCamera(const char* szName) { return Delete(m_Cameras, szName); }
bool CTwRealMovie::DeleteEffect(const char* szName) { return Delete(m_Effects, szName); }

// Only the address is compared and nothing is read through it, so one method serves all kinds of
// records. A new member that points to a record must be added here, or it dangles after a
// deletion.
void CTwRealMovie::ForgetRecord(const void* pRecord)
{
    const auto forget = [pRecord](auto*& pLink) {
        if (pLink == pRecord)
            pLink = nullptr;
    };
    forget(m_pPickedObject);
    forget(m_pPickedCamera);
    forget(m_pPickedEffect);
    forget(m_pCurrentCamera);
    forget(m_pEventCamera);
    std::erase(m_CameraList, pRecord);
    for (const auto& [name, pWave] : m_Waves)
        forget(pWave->pObject);
    for (const auto& [name, pEffect] : m_Effects) {
        forget(pEffect->pCamera);
        forget(pEffect->pWave);
        forget(pEffect->pPackage);
    }
    for (auto event = m_FrameEvents.begin(); event != m_FrameEvents.end();) {
        std::erase_if(event->second, [pRecord](const RM_FRAME_EVENT& entry) { return entry.pRecord == pRecord; });
        event = event->second.empty() ? m_FrameEvents.erase(event) : std::next(event);
    }
}

CRMObject* CTwRealMovie::FindObjectByHandle(int nHandle) const
{
    // -1 means no handle, so searching for it finds nothing instead of the first object without
    // one.
    for (const auto& [name, pObject] : m_Objects)
        if (nHandle != -1 && pObject->GetHandle() == nHandle)
            return pObject.get();
    return nullptr;
}

CRMLip* CTwRealMovie::FindLip(const char* szName) const
{
    const std::string name = szName ? szName : "";
    // For "hello::Guard" the cut is at 5: "hello" is the lip, and the text from 7 on, "Guard", the
    // object. A name without the separator finds nothing.
    const size_t nCut = name.find("::");
    const CRMObject* pObject = nCut == std::string::npos ? nullptr : FindObject(name.c_str() + nCut + 2);
    return pObject ? pObject->FindLip(name.substr(0, nCut).c_str()) : nullptr;
}

// Links between the records

void CTwRealMovie::LinkEffects()
{
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->nType == RM_EVENT_USE_CAMERA) {
            // The target is tried first, and the object's name only when that finds no camera; if
            // both fail, pCamera is null.
            pEffect->pCamera = FindCamera(pEffect->Target);
            if (!pEffect->pCamera)
                pEffect->pCamera = FindCamera(pEffect->ObjectName);
        }
}

void CTwRealMovie::SetMainCameraDefaults()
{
    constexpr int defaults[] = {40, 30, 390};
    if (CRMCamera* pCamera = FindCamera("MainCamera"))
        std::copy(std::begin(defaults), std::end(defaults), pCamera->nValues);
}

void CTwRealMovie::ConvertOldNames()
{
    for (const auto& [name, pObject] : m_Objects)
        pObject->AddDataFolderPrefix();
    for (const auto& [name, pCamera] : m_Cameras)
        if (!pCamera->BoneFile.IsEmpty())
            RMAddDataFolder(pCamera->BoneFolder);
    for (const auto& [name, pWave] : m_Waves)
        RMAddDataFolder(pWave->Folder);
}

// Storing these addresses works because m_Packages is a std::list, whose elements do not move when
// others are added. Links are only set here, so events that have left a package need
// ClearPackageLinks first. An event listed in two packages belongs to the later one.
void CTwRealMovie::LinkPackages()
{
    for (CRMPackage& package : m_Packages)
        for (const CRMPackageItem& item : package.Items)
            if (CRMEffect* pEffect = item.nType == RM_ITEM_EFFECT ? FindEffect(item.Name) : nullptr)   // a wave may have its name
                pEffect->pPackage = &package;
}

void CTwRealMovie::ClearPackageLinks()
{
    for (const auto& [name, pEffect] : m_Effects)
        pEffect->pPackage = nullptr;
}

void CTwRealMovie::LinkSounds()
{
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->nType == RM_EVENT_USE_SOUND)
            pEffect->pWave = FindWave(pEffect->Target);
    for (const auto& [name, pWave] : m_Waves)
        pWave->pObject = FindObject(pWave->ObjectName);
}

// Cameras

void CTwRealMovie::RefreshCameraKeys()
{
    for (const auto& [name, pCamera] : m_Cameras)
        for (int i = 0; i < pCamera->GetKeyCount(); ++i)
            pCamera->RefreshKey(i);
}

void CTwRealMovie::DrawCameraPaths(C3DDevice* pDevice) const
{
    for (const CRMCamera* pCamera : m_CameraList)
        pCamera->DrawPath(pDevice);
}

void CTwRealMovie::DrawCameraKeyAxes(C3DDevice* pDevice) const
{
    for (const CRMCamera* pCamera : m_CameraList)
        pCamera->DrawKeyAxes(pDevice);
}

// Starts of 2, 9 and 5 become 9, 5, 2, so the first camera from the front whose start has passed
// is the latest one. Cameras with equal starts keep their order.
void CTwRealMovie::SortCameras()
{
    std::stable_sort(m_CameraList.begin(), m_CameraList.end(),
                     [](const CRMCamera* a, const CRMCamera* b) { return a->fStartTime > b->fStartTime; });
}

void CTwRealMovie::SetCameraDuration(const CRMCamera& camera)
{
    const int nFrames = camera.GetKeyCount() ? camera.GetKey(camera.GetKeyCount() - 1)->nCumulativeFrames : 0;
    if (nFrames <= 0)
        return;
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->nType == RM_EVENT_USE_CAMERA && pEffect->pCamera == &camera) {
            // At 40 frames a second, 100 frames give 2.5 seconds. The frame count is derived from
            // the seconds, so that both fields agree. Only events whose pCamera is already set are
            // reached.
            pEffect->fDuration = float(nFrames) / g_fRMFrameRate;
            pEffect->nDurationFrames = RMTimeToFrame(pEffect->fDuration);
        }
}
