#include "MainFrm.h"
#include "TWRealtimeMovieToolDoc.h"
#include <algorithm>
#include <cstring>
#include <set>

namespace {

constexpr int NAME_SIZE = 64;

/// "Light00" and so on, the first that is free.
CString MakeLightName(CTwRealMovie& movie)
{
    char szName[CRMLight::NAME_SIZE];
    int nNumber = 0;
    do
        snprintf(szName, sizeof szName, "Light%02d", nNumber++);
    while (movie.FindLight(szName));
    return szName;
}

template <class Records>
std::vector<CString> CollectNames(const Records& records)
{
    std::vector<CString> names;
    for (const auto& [strName, pRecord] : records)
        names.push_back(strName);
    return names;
}
template <class Records>
std::vector<CString> ListNames(const Records& records)
{
    std::vector<CString> names;
    for (const auto& record : records)
        names.push_back(record.Name.c_str());
    return names;
}

/// What an event's target names; 0: no record.
int GetTargetKind(int nEvent)
{
    constexpr std::pair<int, int> kinds[] = {{RM_EVENT_USE_CAMERA, ENTITY_CAMERA},
                                             {RM_EVENT_USE_BONE, ENTITY_BONE},
                                             {RM_EVENT_USE_LIGHT, ENTITY_LIGHT},
                                             {RM_EVENT_USE_SOUND, ENTITY_WAVE},
                                             {RM_EVENT_DROP_WEAPON, ENTITY_OBJECT}};
    for (const auto& [nType, nKind] : kinds)
        if (nType == nEvent)
            return nKind;
    return 0;
}

/// Of what a package's item names; 0: of nothing.
int GetItemKind(const CRMPackageItem& item)
{
    constexpr int kinds[RM_ITEM_TYPE_COUNT] = {0, ENTITY_EFFECT, ENTITY_WAVE, ENTITY_LIP};
    return kinds[std::clamp<int>(item.nType, 0, RM_ITEM_TYPE_COUNT - 1)];
}

/// Records find one another by name. Calls onName for each name that means the entity: the name, whether it comes with that of the
/// object ("Lip::Actor"), and whose it is.
template <class Function>
void ForEachReference(CTwRealMovie& movie, const MovieEntity& entity, Function onName)
{
    const auto check = [&](auto& name, const CString& strUser, bool bFull = false) {
        if ((bFull ? GetFullName(entity) : entity.strName) == name.c_str())
            onName(name, bFull, strUser);
    };
    const bool bObject = entity.nKind == ENTITY_OBJECT;
    for (const auto& [name, pEffect] : movie.GetEffects()) {
        const CString strUser = "Effect " + name;
        if (GetTargetKind(pEffect->nType) == entity.nKind &&
            (entity.nKind != ENTITY_BONE || entity.strOwner == pEffect->ObjectName.c_str()))
            check(pEffect->Target, strUser);
        if (bObject)
            check(pEffect->ObjectName, strUser);
        if (entity.nKind == ENTITY_AREA && (pEffect->nType == RM_EVENT_SET_TROOP || pEffect->nType == RM_EVENT_MOVE_TROOP))
            check(pEffect->SecondName, strUser);
    }
    for (CRMPackage& package : movie.GetPackages())
        for (CRMPackageItem& item : package.Items)
            if (GetItemKind(item) == entity.nKind)
                check(item.Name, CString("Package ") + package.Name.c_str(), true);
    if (!bObject)
        return;
    for (const auto& [name, pWave] : movie.GetWaves())
        check(pWave->ObjectName, "Wave " + name);
    for (const auto& [name, pObject] : movie.GetObjects())
        for (CRMName& linked : pObject->LinkedObjects)
            check(linked, "Object " + name);
}

/// Those that named the old one name the new one.
void FollowName(CTwRealMovie& movie, const MovieEntity& old, const MovieEntity& renamed)
{
    ForEachReference(movie, old,
                     [&](auto& name, bool bFull, const CString&) { name = (bFull ? GetFullName(renamed) : renamed.strName).c_str(); });
    if (old.nKind != ENTITY_OBJECT)
        return;
    for (const auto& [lip, pLip] : movie.FindObject(renamed.strName.c_str())->Lips)
        FollowName(movie, {ENTITY_LIP, lip, old.strName}, {ENTITY_LIP, lip, renamed.strName});
}

CMainFrame& Frame() { return *CMainFrame::Get(); }

}

// Records

void CTWRealtimeMovieToolDoc::OnMovieChanged()
{
    SetModifiedFlag();
    if (IsPlaying())
        m_Player.BuildEvents();
    Frame().m_Property.Refresh();
    Frame().m_Objects.Rebuild();
    if (CWorkDummyView* pWork = Frame().GetWork())
        pWork->GetFrames().Invalidate(false);
    Redraw();
}

/// Events and cameras decide from where, and in which light, the present frame is seen.
void CTWRealtimeMovieToolDoc::OnFilmChanged(int nKind)
{
    OnMovieChanged();
    if (!IsPlaying() && (nKind == ENTITY_EFFECT || nKind == ENTITY_CAMERA || nKind == ENTITY_CAMERA_KEY || nKind == ENTITY_LIGHT))
        SeekToCursor();
}

MovieEntity CTWRealtimeMovieToolDoc::CreateEntity(int nKind, const CString& strObject)
{
    char szName[NAME_SIZE] = "";
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    if (nKind == ENTITY_LIGHT) {
        strcpy(szName, MakeLightName(movie).c_str());
        CRMLight& light = movie.GetLights().emplace_back();
        light.Name = szName;
        light.Frame = m_Scene.m_Light;
    } else if (nKind == ENTITY_POINT_LIGHT) {
        movie.CreatePointLight(szName, NAME_SIZE);
    } else if (nKind == ENTITY_PACKAGE) {
        movie.CreatePackage(szName, NAME_SIZE);
    } else if (const EntityCommands* pCommands = FindCommands(nKind)) {
        RM_COMMAND_PARAM param{};
        param.szName = strObject.empty() ? nullptr : strObject.c_str();
        m_Bridge.SendMovieCommand(pCommands->nCreate, param, reinterpret_cast<intptr_t>(szName));
    }
    if (!*szName)
        return {nKind};
    const MovieEntity entity = {nKind, szName, strObject};
    if (nKind == ENTITY_EFFECT)
        Frame().m_Effects.Fill();
    else
        Frame().m_Tree.AddNode(entity);
    if (nKind == ENTITY_OBJECT)
        ApplyObjectView();
    OnMovieChanged();
    return entity;
}

/// Before it is deleted: nothing of the tool points to it any more.
void CTWRealtimeMovieToolDoc::ForgetRecord(const MovieEntity& entity)
{
    m_Player.Stop();
    m_Player.StopEffects();
    ReleaseGroup();
    SelectEntity({});
    if (const CRMRecord* pRecord = m_Bridge.GetRecord(entity))
        m_Pages.RemoveTarget(pRecord);
    TakeOutOfPackages(entity);
    ForEachReference(*m_Bridge.GetMovie(), entity, [](auto& name, bool, const CString&) { name = ""; });   // a later namesake is another
    if (const CRMPackage* pPackage = entity.nKind == ENTITY_PACKAGE ? m_Bridge.GetMovie()->FindPackage(entity.strName.c_str()) : nullptr)
        for (int i = 0; i < CRMPackage::ITEM_COUNT; ++i)
            if (pPackage->Items[i].nUsed)
                ClearItemTime(*pPackage, i);
    if (entity.nKind == ENTITY_OBJECT)
        for (const int nTrack : {ENTITY_ACT, ENTITY_LIP, ENTITY_FACE, ENTITY_BONE})
            for (const CString& strTrack : GetNames(nTrack, entity.strName))
                ForgetRecord({nTrack, strTrack, entity.strName});
    if (entity.nKind == ENTITY_WAVE || entity.nKind == ENTITY_LIP)
        m_TrackSounds.Remove(GetFullName(entity));
}

bool CTWRealtimeMovieToolDoc::RemoveEntity(const MovieEntity& entity)
{
    ForgetRecord(entity);
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    bool bRemoved = false;
    if (entity.nKind == ENTITY_AREA) {
        m_Areas.Select(m_Areas.FindByName(entity.strName.c_str()));
        bRemoved = m_Areas.RemoveSelected();
    } else if (entity.nKind == ENTITY_LIGHT) {
        bRemoved = std::erase_if(movie.GetLights(), [&](const CRMLight& light) { return entity.strName == light.Name.c_str(); }) > 0;
        m_Scene.ResetLight();   // the one that went may have shone
    } else if (entity.nKind == ENTITY_POINT_LIGHT) {
        bRemoved = movie.DeletePointLight(entity.strName.c_str());
    } else if (entity.nKind == ENTITY_PACKAGE) {
        bRemoved = movie.DeletePackage(entity.strName.c_str());
    } else if (entity.nKind == ENTITY_CAMERA_KEY) {
        RM_COMMAND_PARAM param = MakeParam(entity, -1);
        bRemoved = m_Bridge.SendMovieCommand(RM_CMD_DELETE_CAMERA_KEY, param, entity.nKey) != -1;
    } else if (const EntityCommands* pCommands = FindCommands(entity.nKind)) {
        RM_COMMAND_PARAM param = MakeParam(entity, -1);
        bRemoved = m_Bridge.SendMovieCommand(pCommands->nRemove, param) != 0;
    }
    if (!bRemoved)
        return false;
    if (entity.nKind == ENTITY_EFFECT)
        Frame().m_Effects.Fill();
    else if (entity.nKind == ENTITY_CAMERA_KEY)
        Frame().m_Tree.ShowKeys(entity.strName);
    else
        Frame().m_Tree.RemoveNode(entity);
    OnFilmChanged(entity.nKind);
    return true;
}

bool CTWRealtimeMovieToolDoc::AskToRemove(const MovieEntity& entity) const
{
    constexpr std::pair<int, const char*> tracks[] = {
        {ENTITY_ACT, "Act "}, {ENTITY_LIP, "Lip "}, {ENTITY_FACE, "Face "}, {ENTITY_BONE, "Bone "}};
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    CString strLost;
    std::set<CString> users;
    const auto collectUsers = [&](const MovieEntity& record) {
        ForEachReference(movie, record, [&](auto&, bool, const CString& strUser) { users.insert(strUser); });
    };
    collectUsers(entity);
    for (const auto& [nKind, szKind] : tracks)
        for (const CString& strTrack : entity.nKind == ENTITY_OBJECT ? GetNames(nKind, entity.strName) : std::vector<CString>()) {
            strLost += '\n' + (szKind + strTrack);
            collectUsers({nKind, strTrack, entity.strName});
        }
    if (entity.nKind == ENTITY_CAMERA)
        if (const size_t nKeys = GetNames(ENTITY_CAMERA_KEY, entity.strName).size(); nKeys > 1)
            strLost += '\n' + std::to_string(nKeys) + " points of its path";
    CString strText = "Remove " + entity.strName + "? It cannot be undone.";
    if (!strLost.empty())
        strText += "\n\nWith it go:" + strLost;
    if (!users.empty())
        strText += "\n\nThese name it:";
    for (const CString& strUser : users)
        strText += '\n' + strUser;
    const bool bAsk = entity.nKind == ENTITY_OBJECT || !strLost.empty() || !users.empty();
    return !bAsk || AfxMessageBox(strText.c_str(), MB_YESNO | MB_ICONWARNING) == IDYES;
}

bool CTWRealtimeMovieToolDoc::SetRecordName(const MovieEntity& entity, const CString& strName)
{
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    const std::vector<CString> taken = GetNames(entity.nKind, entity.strOwner);
    if (std::find(taken.begin(), taken.end(), strName) != taken.end())
        return false;
    if (entity.nKind == ENTITY_AREA) {
        CTroopArea* pArea = m_Areas.FindByName(entity.strName.c_str());
        if (pArea)
            snprintf(pArea->szName, sizeof pArea->szName, "%s", strName.c_str());
        return pArea != nullptr;
    }
    const auto rename = [&](auto* pRecord) {
        if (pRecord)
            pRecord->Name = strName.c_str();
        return pRecord != nullptr;
    };
    if (entity.nKind == ENTITY_LIGHT)
        return rename(movie.FindLight(entity.strName.c_str()));
    if (entity.nKind == ENTITY_POINT_LIGHT)
        return rename(movie.FindPointLight(entity.strName.c_str()));
    if (entity.nKind == ENTITY_PACKAGE)
        return rename(movie.FindPackage(entity.strName.c_str()));
    const EntityCommands* pCommands = FindCommands(entity.nKind);
    RM_COMMAND_PARAM param = MakeParam(entity, pCommands->nRename);
    return m_Bridge.SendMovieCommand(pCommands->nSet, param, reinterpret_cast<intptr_t>(strName.c_str())) != 0;
}

bool CTWRealtimeMovieToolDoc::RenameEntity(const MovieEntity& entity, const CString& strName)
{
    if (entity.nKind == ENTITY_CAMERA_KEY) {   // it is called like its camera, and stays selected
        const bool bRenamed = RenameEntity({ENTITY_CAMERA, entity.strName}, strName);
        SelectEntity({ENTITY_CAMERA_KEY, m_Selection.strName, "", entity.nKey});
        return bRenamed;
    }
    MovieEntity renamed = entity;
    renamed.strName = strName;
    if (renamed.strName.empty() || renamed.strName == entity.strName)
        return true;
    const bool bDivider = (renamed.strName + ':').find("::") != CString::npos;   // also with what follows the name
    if (bDivider || !SetRecordName(entity, renamed.strName)) {
        AfxMessageBox(bDivider ? "Failed to change name.\n\"::\" stands between a track and its object." : "Failed to change name.",
                      MB_ICONWARNING);
        Frame().m_Property.Refresh();
        return false;
    }
    FollowName(*m_Bridge.GetMovie(), entity, renamed);
    if (entity.nKind == ENTITY_EFFECT)
        Frame().m_Effects.SetEffectName(entity.strName, renamed.strName.c_str());
    else
        Frame().m_Tree.RenameNode(entity, renamed.strName.c_str());
    if (entity.nKind == ENTITY_LIP || entity.nKind == ENTITY_WAVE)   // their sounds are found by name
        m_TrackSounds.Rename(GetFullName(entity), GetFullName(renamed));
    for (const CString& strLip : GetNames(ENTITY_LIP, entity.nKind == ENTITY_OBJECT ? renamed.strName : CString()))
        m_TrackSounds.Rename(GetFullName({ENTITY_LIP, strLip, entity.strName}), GetFullName({ENTITY_LIP, strLip, renamed.strName}));
    SelectEntity(renamed);
    OnMovieChanged();
    return true;
}

std::vector<CString> CTWRealtimeMovieToolDoc::GetNames(int nKind, const CString& strOwner) const
{
    CTwRealMovie* pMovie = m_Bridge.GetMovie();
    if (!pMovie)
        return {};
    const CRMObject* pObject = pMovie->FindObject(strOwner.c_str());
    switch (nKind) {
    case ENTITY_OBJECT:
        return CollectNames(pMovie->GetObjects());
    case ENTITY_ACT:
        return pObject ? CollectNames(pObject->Acts) : std::vector<CString>();
    case ENTITY_LIP:
        return pObject ? CollectNames(pObject->Lips) : std::vector<CString>();
    case ENTITY_FACE:
        return pObject ? CollectNames(pObject->Faces) : std::vector<CString>();
    case ENTITY_BONE:
        return pObject ? CollectNames(pObject->Bones) : std::vector<CString>();
    case ENTITY_WAVE:
        return CollectNames(pMovie->GetWaves());
    case ENTITY_CAMERA:
        return CollectNames(pMovie->GetCameras());
    case ENTITY_CAMERA_KEY: {
        const CRMCamera* pCamera = pMovie->FindCamera(strOwner.c_str());
        return std::vector<CString>(size_t(pCamera ? pCamera->GetKeyCount() : 0));
    }
    case ENTITY_EFFECT:
        return CollectNames(pMovie->GetEffects());
    case ENTITY_LIGHT:
        return ListNames(pMovie->GetLights());
    case ENTITY_POINT_LIGHT:
        return ListNames(pMovie->GetPointLights());
    case ENTITY_PACKAGE:
        return ListNames(pMovie->GetPackages());
    case ENTITY_AREA: {
        std::vector<CString> names;
        for (const auto& pArea : m_Areas.GetItems())
            names.push_back(pArea->szName);
        return names;
    }
    default:
        return {};
    }
}

std::vector<MovieEntity> CTWRealtimeMovieToolDoc::GetInsertable(int nKind) const
{
    std::vector<MovieEntity> entities;
    const auto collect = [&](const CString& strOwner) {
        for (const CString& strName : GetNames(nKind, strOwner)) {
            const MovieEntity entity = {nKind, strName, strOwner};
            const CRMRecord* pRecord = m_Bridge.GetRecord(entity);
            const bool bLost = (nKind == ENTITY_ACT || nKind == ENTITY_BONE) && !m_Pages.HasTarget(pRecord);   // with a damaged timeline
            if (pRecord && (nKind == ENTITY_WAVE || pRecord->fStartTime < 0 || bLost))
                entities.push_back(entity);
        }
    };
    if (!MovieEntity{nKind}.IsTrack())
        collect("");
    else
        for (const CString& strObject : GetNames(ENTITY_OBJECT))
            collect(strObject);
    return entities;
}

// Selection

void CTWRealtimeMovieToolDoc::SelectEntity(const MovieEntity& entity, bool bTaken)
{
    m_bTaken = bTaken || (m_bTaken && entity == m_Selection);
    m_Selection = entity;
    m_Areas.Select(entity.nKind == ENTITY_AREA ? m_Areas.FindByName(entity.strName.c_str()) : nullptr);
    if (const CRMEffect* pEffect = GetSelectedEffect();
        pEffect && (pEffect->nType == RM_EVENT_SET_TROOP || pEffect->nType == RM_EVENT_MOVE_TROOP))
        m_Areas.Select(m_Areas.FindByName(pEffect->SecondName));
    if (const CRMLight* pLight = entity.nKind == ENTITY_LIGHT ? m_Bridge.GetMovie()->FindLight(entity.strName.c_str()) : nullptr)
        m_Scene.m_Light = pLight->Frame;
    Frame().m_Property.ShowEntity(entity);
    Frame().m_Effects.SelectEffect(entity.nKind == ENTITY_EFFECT ? entity.strName : CString());
    Frame().m_Tree.ShowSelection(entity);
    Frame().m_Objects.GetItems().Invalidate(false);
    Redraw();
}

CRMObject* CTWRealtimeMovieToolDoc::GetSelectedObject() const
{
    return m_Selection.nKind == ENTITY_OBJECT ? m_Bridge.GetMovie()->FindObject(m_Selection.strName.c_str()) : nullptr;
}

CRMEffect* CTWRealtimeMovieToolDoc::GetSelectedEffect() const
{
    return m_Selection.nKind == ENTITY_EFFECT ? m_Bridge.GetMovie()->FindEffect(m_Selection.strName.c_str()) : nullptr;
}

int CTWRealtimeMovieToolDoc::GetTakenHandle() const
{
    if (!m_bTaken)
        return -1;
    const bool bCamera = m_Selection.nKind == ENTITY_CAMERA || m_Selection.nKind == ENTITY_CAMERA_KEY;
    const CRMCamera* pCamera = bCamera ? m_Bridge.GetMovie()->FindCamera(m_Selection.strName.c_str()) : nullptr;
    const CRMObject* pObject = GetSelectedObject();
    return pObject ? pObject->GetHandle() : pCamera ? pCamera->GetHandle() : -1;
}

void CTWRealtimeMovieToolDoc::ReleaseGroup()
{
    m_Bridge.GetMovie()->ClearSelectionMarks(m_Group);
    m_Group.clear();
}

int CTWRealtimeMovieToolDoc::GetEventType(const CString& strEffect) const
{
    const CRMEffect* pEffect = m_Bridge.GetMovie()->FindEffect(strEffect.c_str());
    return pEffect ? std::clamp(pEffect->nType, 0, RM_EVENT_TYPE_COUNT - 1) : 0;
}

void CTWRealtimeMovieToolDoc::ToggleTranslucent(const MovieEntity& object)
{
    if (CRMObject* pObject = m_Bridge.GetMovie()->FindObject(object.strName.c_str()))
        pObject->ToggleTranslucent();
    Redraw();
}

// Timeline

void CTWRealtimeMovieToolDoc::SetStart(const TIMELINE_SIGNAL& signal, int nFrame)
{
    RM_COMMAND_PARAM param{};
    param.nProperty = signal.nKind;
    param.pRecord = signal.pTarget;
    param.fTime = nFrame < 0 ? -1 : GetSeconds(nFrame);
    param.nValue = nFrame;
    if (signal.nKind == RM_KIND_BONE && signal.pTarget)   // the movie's command leaves them out
        signal.pTarget->SetStart(param.fTime, nFrame);
    else if (signal.pTarget)
        m_Bridge.SendMovieCommand(RM_CMD_SET_START, param);
    const auto* pPackage = signal.nKind == RM_KIND_PACKAGE ? static_cast<const CRMPackage*>(signal.pTarget) : nullptr;
    for (int i = 0; pPackage && i < CRMPackage::ITEM_COUNT; ++i)
        PlaceItem(*pPackage, i);
}

/// What a package starts has no signal of its own.
void CTWRealtimeMovieToolDoc::PlaceItem(const CRMPackage& package, int nItem)
{
    if (const CRMRecord* pRecord = m_Bridge.GetMovie()->ApplyPackageSlot(package, nItem))
        m_Pages.RemoveTarget(pRecord);
}

/// Puts the signal on these pages, which become the movie's. A record has one place.
bool CTWRealtimeMovieToolDoc::PlaceSignal(const TIMELINE_SIGNAL& signal, CTimelinePageData pages, int nFrame, int nRow)
{
    if (signal.pTarget)
        pages.RemoveTarget(signal.pTarget);
    if (!pages.AddSignal(nFrame / FRAMES_PER_SECOND, nFrame % FRAMES_PER_SECOND, nRow, signal)) {
        const bool bBeyond = nFrame < 0 || nFrame >= CTimelinePageData::PAGES * FRAMES_PER_SECOND;
        AfxMessageBox(bBeyond ? "The timeline ends after one hour." : "There is no free row at this frame.", MB_ICONWARNING);
        OnMovieChanged();   // what was typed or dragged returns
        return false;
    }
    m_Pages = std::move(pages);
    TakeOutOfPackages(m_Bridge.GetEntity(signal));   // it starts by itself now
    SetStart(signal, nFrame);
    OnFilmChanged(GetSignalEntity(signal.nKind));
    return true;
}

/// The timeline's file does not name bones: their signals find them by their time.
void CTWRealtimeMovieToolDoc::LinkBoneSignals()
{
    for (const auto& [object, pObject] : m_Bridge.GetMovie()->GetObjects())
        for (const auto& [bone, pBone] : pObject->Bones)
            for (int nRow = 0; pBone->nStartFrame >= 0 && nRow < CTimelinePage::ROWS; ++nRow) {
                const int nPage = pBone->nStartFrame / FRAMES_PER_SECOND, nColumn = pBone->nStartFrame % FRAMES_PER_SECOND;
                const TIMELINE_SIGNAL* pSignal = m_Pages.GetSignal(nPage, nColumn, nRow);
                if (!pSignal || pSignal->nKind != RM_KIND_BONE || pSignal->pTarget)
                    continue;
                m_Pages.RemoveSignal(nPage, nColumn, nRow);
                m_Pages.AddSignal(nPage, nColumn, nRow, {RM_KIND_BONE, pBone.get()});
                break;
            }
}

/// The package no longer starts the item.
void CTWRealtimeMovieToolDoc::ClearItemTime(const CRMPackage& package, int nItem)
{
    if (const CRMRecord* pRecord = m_Bridge.GetMovie()->ResetPackageSlot(package, nItem))
        m_Pages.RemoveTarget(pRecord);
}

void CTWRealtimeMovieToolDoc::TakeOutOfPackages(const MovieEntity& entity)
{
    for (CRMPackage& package : m_Bridge.GetMovie()->GetPackages())
        for (CRMPackageItem& item : package.Items)
            if (GetItemKind(item) == entity.nKind && GetFullName(entity) == item.Name.c_str())
                item = {};
}

bool CTWRealtimeMovieToolDoc::PlaceEntity(const MovieEntity& entity, int nFrame, int nRow)
{
    const EntityCommands* pCommands = FindCommands(entity.nKind);
    const TIMELINE_SIGNAL signal = {pCommands ? pCommands->nSignal : 0, m_Bridge.GetRecord(entity)};
    return signal.pTarget && PlaceSignal(signal, m_Pages, nFrame, nRow);
}

bool CTWRealtimeMovieToolDoc::MoveSignal(int nFrame, int nRow, int nNewFrame, int nNewRow)
{
    const TIMELINE_SIGNAL* pSignal = m_Pages.GetSignal(nFrame / FRAMES_PER_SECOND, nFrame % FRAMES_PER_SECOND, nRow);
    if (!pSignal)
        return false;
    const TIMELINE_SIGNAL signal = *pSignal;
    CTimelinePageData pages = m_Pages;
    pages.RemoveSignal(nFrame / FRAMES_PER_SECOND, nFrame % FRAMES_PER_SECOND, nRow);
    return PlaceSignal(signal, std::move(pages), nNewFrame, nNewRow);
}

bool CTWRealtimeMovieToolDoc::RemoveSignal(int nFrame, int nRow)
{
    const TIMELINE_SIGNAL* pSignal = m_Pages.GetSignal(nFrame / FRAMES_PER_SECOND, nFrame % FRAMES_PER_SECOND, nRow);
    if (!pSignal)
        return false;
    const TIMELINE_SIGNAL signal = *pSignal;
    m_Pages.RemoveSignal(nFrame / FRAMES_PER_SECOND, nFrame % FRAMES_PER_SECOND, nRow);
    if (!m_Pages.HasTarget(signal.pTarget))   // else it was shown twice, and stays where it is still seen
        SetStart(signal, -1);
    OnFilmChanged(GetSignalEntity(signal.nKind));
    return true;
}

void CTWRealtimeMovieToolDoc::SelectSignal(const TIMELINE_SIGNAL& signal) { SelectEntity(m_Bridge.GetEntity(signal)); }

int CTWRealtimeMovieToolDoc::GetSignalImage(const TIMELINE_SIGNAL& signal) const
{
    constexpr int nFirstEvent = 11;
    return signal.nKind == RM_KIND_EFFECT && signal.pTarget ? nFirstEvent + static_cast<const CRMEffect*>(signal.pTarget)->nType
                                                            : signal.nKind;
}

bool CTWRealtimeMovieToolDoc::SetTrackStart(const MovieEntity& track, int nFrame)
{
    if (nFrame >= 0)
        return PlaceEntity(track, nFrame, 0);
    CRMRecord* pTrack = m_Bridge.GetRecord(track);
    if (!pTrack)
        return false;
    m_Pages.RemoveTarget(pTrack);
    pTrack->SetStart(-1, -1);
    OnMovieChanged();
    return true;
}

void CTWRealtimeMovieToolDoc::CreateTrackAt(const MovieEntity& track, int nFrame, int nAnimation)
{
    constexpr float fFaceSeconds = 1.5f;
    const MovieEntity created = CreateEntity(track.nKind, track.strOwner);
    CRMObject* pObject = m_Bridge.GetMovie()->FindObject(track.strOwner.c_str());
    if (created.strName.empty() || !pObject)
        return;
    if (CRMAct* pAct = track.nKind == ENTITY_ACT ? pObject->FindAct(created.strName.c_str()) : nullptr)
        pAct->nAnimation = nAnimation;
    if (CRMFace* pFace = track.nKind == ENTITY_FACE ? pObject->FindFace(created.strName.c_str()) : nullptr) {
        pFace->nAnimation = nAnimation;
        pFace->fDuration = fFaceSeconds;
        pFace->nDurationFrames = RMTimeToFrame(fFaceSeconds);
        pFace->UpdateBlendStep();
    }
    SetTrackStart(created, nFrame);
    SelectEntity(created);
}

// What the 3D view moves

bool CTWRealtimeMovieToolDoc::ShowSelectedAt(const D3DXVECTOR3& point)
{
    if (CRMObject* pObject = GetSelectedObject())
        pObject->Frame.SetPosition(point.x, point.y, point.z);
    else if (CRMEffect* pEffect = GetSelectedEffect())
        pEffect->SetPosition(point.x, point.y, point.z);
    else
        return false;
    Frame().m_Property.Refresh();
    Redraw();
    return true;
}

bool CTWRealtimeMovieToolDoc::MoveSelected(const D3DXVECTOR3& point)
{
    const bool bMoved = ShowSelectedAt(point);
    if (bMoved)
        OnMovieChanged();
    return bMoved;
}

void CTWRealtimeMovieToolDoc::MoveSelectedToView()
{
    const SIZE view = m_Scene.GetViewSize();
    D3DXVECTOR3 point;
    if (m_Scene.PickTerrain({view.cx / 2, view.cy / 2}, point))
        MoveSelected(point);
}

bool CTWRealtimeMovieToolDoc::TurnSelected(int nSteps)
{
    if (CRMObject* pObject = GetSelectedObject())
        pObject->RotateYaw(nSteps);
    else
        return false;
    OnMovieChanged();
    return true;
}

static void StampKey(CRMCameraKey& key, const WorkView& view)
{
    key.nYaw = view.nYaw;
    key.nPitch = view.nPitch;
    key.nRoll = view.nRoll;
}

MovieEntity CTWRealtimeMovieToolDoc::CreateCameraHere()
{
    const MovieEntity camera = CreateEntity(ENTITY_CAMERA);
    AddCameraKey(camera);
    SelectEntity(camera);
    return camera;
}

void CTWRealtimeMovieToolDoc::SetKeyWay(const CString& strCamera, int nKey, int nFrames)
{
    const MovieEntity key{ENTITY_CAMERA_KEY, strCamera, "", nKey};
    RM_COMMAND_PARAM param = MakeParam(key, RMT_KEY_DURATION);
    m_Bridge.SendMovieCommand(FindCommands(ENTITY_CAMERA_KEY)->nSet, param, nFrames);
}

bool CTWRealtimeMovieToolDoc::AddCameraKey(const MovieEntity& camera)
{
    CRMCamera* pCamera = m_Bridge.GetMovie()->FindCamera(camera.strName.c_str());
    if (!pCamera)
        return false;
    const int nCount = pCamera->GetKeyCount(), nNow = GetCursorFrame();
    int nNew = 0, nBefore = 0, nAfter = CMoviePlayer::GetShotStart(*pCamera, nNow);   // the times of its neighbours
    for (; nNew < nCount && nAfter <= nNow; ++nNew) {
        nBefore = nAfter;
        nAfter += std::max(pCamera->GetKey(nNew)->nDurationFrames, 0);
    }
    StampKey(*pCamera->AddKey(m_Scene.m_View.Frame.GetMatrix(), nNew), m_Scene.m_View);
    if (nNew < nCount)
        SetKeyWay(camera.strName, nNew, nAfter - nNow);
    if (nNew > 0)
        SetKeyWay(camera.strName, nNew - 1, nNow - nBefore);
    else if (!m_Bridge.GetMovie()->GetCameraEventAt(nNow, pCamera))
        pCamera->fStartTime = GetSeconds(nNow);
    pCamera->UpdateCumulativeFrames();
    Frame().m_Tree.ShowKeys(camera.strName);
    if (m_Selection.nKind == ENTITY_CAMERA_KEY && m_Selection.strName == camera.strName && m_Selection.nKey >= nNew)
        SelectEntity({ENTITY_CAMERA_KEY, camera.strName, "", m_Selection.nKey + 1}, m_bTaken);   // the same point as before
    OnMovieChanged();
    return true;
}

bool CTWRealtimeMovieToolDoc::UpdateCameraKey(const MovieEntity& key)
{
    CRMCamera* pCamera = key.nKind == ENTITY_CAMERA_KEY ? m_Bridge.GetMovie()->FindCamera(key.strName.c_str()) : nullptr;
    CRMCameraKey* pKey = pCamera ? pCamera->GetKey(key.nKey) : nullptr;
    if (!pKey)
        return false;
    pCamera->SetKeyFrame(key.nKey, m_Scene.m_View.Frame.GetMatrix());
    StampKey(*pKey, m_Scene.m_View);
    SetKeyTime(key);   // else it keeps its time
    OnMovieChanged();
    return true;
}

void CTWRealtimeMovieToolDoc::InsertCameraKey(const MovieEntity& key)
{
    CRMCamera* pCamera = m_Bridge.GetMovie()->FindCamera(key.strName.c_str());
    if (!pCamera || !pCamera->InsertKey(key.nKey))
        return;
    Frame().m_Tree.ShowKeys(key.strName);
    OnMovieChanged();
}

/// Each key holds the time that the camera takes to the next one.
bool CTWRealtimeMovieToolDoc::SetKeyTime(const MovieEntity& key)
{
    CRMCamera* pCamera = m_Bridge.GetMovie()->FindCamera(key.strName.c_str());
    if (!pCamera || !pCamera->GetKey(key.nKey))
        return false;
    const auto getWay = [=](int nKey) { return std::max(pCamera->GetKey(nKey)->nDurationFrames, 0); };
    const bool bFirst = key.nKey == 0, bLast = key.nKey + 1 == pCamera->GetKeyCount();
    const int nNow = GetCursorFrame();
    int nTime = CMoviePlayer::GetShotStart(*pCamera, nNow), nBefore = 0;
    for (int i = 0; i < key.nKey; ++i)
        nTime = (nBefore = nTime) + getWay(i);
    const bool bEventStartsIt = bFirst && m_Bridge.GetMovie()->GetCameraEventAt(nNow, pCamera);
    if ((!bFirst && nNow <= nBefore) || (!bLast && nNow >= nTime + getWay(key.nKey)) || bEventStartsIt)
        return false;
    if (!bLast)
        SetKeyWay(key.strName, key.nKey, nTime + getWay(key.nKey) - nNow);
    if (bFirst)
        pCamera->fStartTime = GetSeconds(nNow);
    else
        SetKeyWay(key.strName, key.nKey - 1, nNow - nBefore);
    OnMovieChanged();
    return true;
}

void CTWRealtimeMovieToolDoc::ShowCamera(const MovieEntity& camera)
{
    const CRMCamera* pCamera = m_Bridge.GetMovie()->FindCamera(camera.strName.c_str());
    const CRMCameraKey* pKey = pCamera ? pCamera->GetKey(camera.nKey) : nullptr;
    if (!pCamera)
        return;
    m_Scene.m_View.Frame = pKey ? pKey->Frame : pCamera->Frame;
    if (pCamera->HasBoneCamera()) {
        pCamera->GetBoneCameraMatrix(&m_Scene.m_View.Frame.GetMatrix(), 0);
    } else if (pKey) {
        m_Scene.m_View.nYaw = pKey->nYaw;
        m_Scene.m_View.nPitch = pKey->nPitch;
        m_Scene.m_View.nRoll = pKey->nRoll;
    }
    m_Scene.SetFieldOfView(m_Player.GetFieldOfView(*pCamera, camera.nKey));
    m_Scene.ShowStatus();
    Redraw();
}

// Areas

bool CTWRealtimeMovieToolDoc::CreateArea(float x0, float z0, float x1, float z1)
{
    MovieArea area;
    area.x0 = x0, area.z0 = z0, area.x1 = x1, area.z1 = z1;
    const CTroopArea* pArea = m_Areas.Add(area, "Area%02d", m_Map.m_File.m_Height);
    if (!pArea)
        return false;
    Frame().m_Tree.AddNode({ENTITY_AREA, pArea->szName});
    SelectArea(pArea);
    OnMovieChanged();
    return true;
}

void CTWRealtimeMovieToolDoc::SetSelectedAreaRect(float x0, float z0, float x1, float z1)
{
    CTroopArea* pArea = m_Areas.GetSelected();
    if (!pArea)
        return;
    pArea->SetRect(x0, z0, x1, z1, m_Map.m_File.m_Height);
    OnMovieChanged();
}

void CTWRealtimeMovieToolDoc::SelectArea(const CTroopArea* pArea)
{
    SelectEntity(pArea ? MovieEntity{ENTITY_AREA, pArea->szName} : MovieEntity());
}
