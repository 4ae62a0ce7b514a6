// The movie at a moment: what its actors show and which events run or start.
#include <algorithm>
#include <cstring>
#include "twaniobject.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twrealmovie.h"

// Actors with at most one animation are passed over before UpdateActs is even called. For the
// others the current act is applied only when UpdateActs returns 0.
void CTwRealMovie::UpdateObjects(float /*fFrame*/, int nFrame)
{
    for (const auto& [name, pObject] : m_Objects)
        if (pObject->GetAniCount() > 1 && pObject->UpdateActs(nFrame) == 0)
            pObject->ApplyCurrentAct();
}

// Events come first because they pose the actors and choose what is visible; only then do cameras
// and actors submit their frame. With m_bKeepCameras set, the cameras are left alone.
void CTwRealMovie::SeekToTime(float fSeconds)
{
    const int nFrame = RMTimeToFrame(fSeconds);
    ShowEvents(nFrame);
    StartWaves(nFrame);
    if (!m_bKeepCameras)
        for (const auto& [name, pCamera] : m_Cameras)
            pCamera->SubmitFrame();
    for (const auto& [name, pObject] : m_Objects)
        pObject->SubmitFrame();
}

// Finds the accepted event that was active most recently up to nFrame. As nLast starts at 0, a
// negative GetLastActive rules an event out. With events last active at 10 and 25, the one at 25
// wins; on a tie the later one in map order does. Null means that none qualified.
CRMEffect* CTwRealMovie::GetLastEvent(int nFrame, const std::function<bool(const CRMEffect& event)>& accept) const
{
    CRMEffect* pLast = nullptr;
    int nLast = 0;
    for (const auto& [name, pEffect] : m_Effects)
        if (const int nActive = pEffect->GetLastActive(nFrame); nActive >= nLast && accept(*pEffect)) {
            pLast = pEffect.get();
            nLast = nActive;
        }
    return pLast;
}

// An event whose camera can't be found is refused inside the filter, so it does not hide an
// earlier event with a usable camera. A null pCamera accepts whichever camera is filming.
CRMEffect* CTwRealMovie::GetCameraEventAt(int nFrame, const CRMCamera* pCamera) const
{
    return GetLastEvent(nFrame, [=, this](const CRMEffect& event) {
        const CRMCamera* const pFilming = event.nType == RM_EVENT_USE_CAMERA ? GetEventCamera(event) : nullptr;
        return pFilming && (!pCamera || pFilming == pCamera);
    });
}

/// The one function that works out what events make of the scene at a frame.
void CTwRealMovie::ShowEvents(int nFrame)
{
    const auto find = [=, this](int nType, const char* szObject) {
        return GetLastEvent(
            nFrame, [=](const CRMEffect& event) { return event.nType == nType && (!szObject || strcmp(event.ObjectName, szObject) == 0); });
    };
    // This has to precede the loop below, which poses every actor for nFrame again. The other way
    // round, a carrier would be left in the pose of the moment of the drop.
    ShowDrops(nFrame);   // poses who drops something as he was then
    for (const auto& [name, pObject] : m_Objects) {
        PoseObject(*pObject, nFrame);
        const CRMEffect* const pShow = find(RM_EVENT_SHOW_OBJECT, name.c_str());
        // Without a show event so far the actor is visible; only a latest event with 0 as its
        // first parameter hides it.
        pObject->Hide(pShow && pShow->nParams[0] == 0);
        // The latest blend event decides alone: any Target other than exactly "ON" ends the
        // blending, as does seeking to before the first such event.
        const CRMEffect* const pBlend = find(RM_EVENT_ALPHA_BLEND, name.c_str());
        if (pBlend && strcmp(pBlend->Target, "ON") == 0)
            pObject->SetAlphaBlend(pBlend->fParams[0], pBlend->nParams[0], pBlend->nParams[1], pBlend->nParams[2]);
        else
            pObject->ResetAlphaBlend();
    }
    ShowFog(find(RM_EVENT_SET_FOG, nullptr));
    const CRMEffect* const pCut = GetCameraEventAt(nFrame);
    m_pEventCamera = pCut ? GetEventCamera(*pCut) : nullptr;
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->IsActive(nFrame))
            pEffect->DrawFade(nFrame);
}

// Brings one actor into its pose at nFrame. GetPlaceAt also uses it for earlier frames, so the
// actor keeps the pose of the last call. The bone offsets are cleared before the active events
// apply theirs, or those of the previous pose would remain.
void CTwRealMovie::PoseObject(CRMObject& object, int nFrame) const
{
    object.UpdateActs(nFrame);
    object.ApplyCurrentAct();
    object.UpdateFaces(nFrame);
    object.UpdateLips(nFrame);
    object.ClearBoneOffsets();
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->nType == RM_EVENT_USE_BONE && pEffect->IsActive(nFrame) && strcmp(pEffect->ObjectName, object.Name) == 0)
            pEffect->ApplyBoneOffset(*this, nFrame);
}

// Lets a fog event borrow the view range of the camera and gives the program's range back
// afterwards. Say the camera shows 100 to 5000 and an event asks for 50 to 800: m_OwnRange becomes
// 100 to 5000 and m_EventRange 50 to 800. While the event holds, the camera matches m_EventRange
// and m_OwnRange is kept. Once there is no event, 100 to 5000 is set again and m_EventRange is
// empty, so further calls without an event return early.
void CTwRealMovie::ShowFog(const CRMEffect* pFog)
{
    CTwCamera* const pCamera = Kernel().GetCamera(Kernel().GetCameraIndex(0));
    if (!pCamera || (!pFog && !m_EventRange))
        return;
    const ViewRange range = {pCamera->GetViewRangeStart(), pCamera->GetViewRangeEnd()};
    // An empty m_EventRange is unequal to every range, so the first event also passes here and
    // saves the program's range.
    if (m_EventRange != range)   // the program has set its own since
        m_OwnRange = range;
    m_EventRange.reset();
    if (pFog)
        m_EventRange = {float(pFog->nParams[0]), float(pFog->nParams[1])};
    const ViewRange& shown = m_EventRange ? *m_EventRange : m_OwnRange;
    pCamera->SetViewRange(shown.fStart, shown.fEnd);
}

// What is dropped

CRMObject* CTwRealMovie::FindCarrier(const CRMObject& object, const char** pszBone) const
{
    // A link counts only if the carrier has a model and the model has the bone. If several links
    // qualify, the last one found wins. Without a carrier *pszBone is not written, which is why
    // callers start with null.
    CRMObject* pCarrier = nullptr;
    for (const auto& [name, pObject] : m_Objects)
        for (int i = 0; i < CRMObject::LINK_COUNT; ++i) {
            const CTwAniObject* const pModel = strcmp(pObject->LinkedObjects[i], object.Name) == 0 ? pObject->GetAniObject() : nullptr;
            if (!pModel || pModel->FindBoneByName(pObject->LinkBones[i]) == -1)
                continue;
            pCarrier = pObject.get();
            if (pszBone)
                *pszBone = pObject->LinkBones[i];
        }
    return pCarrier;
}

// Takes the earliest drop of this object that has begun by nFrame, then requires that the actor
// named in it is the carrier. With drops at 40 and 90, only the one at 40 is compared with the
// carrier. A result therefore guarantees that its ObjectName belongs to an actor in m_Objects.
const CRMEffect* CTwRealMovie::FindDrop(const CRMObject& object, int nFrame) const
{
    const CRMEffect* pFirst = nullptr;
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->nType == RM_EVENT_DROP_WEAPON && pEffect->GetLastActive(nFrame) >= 0 && strcmp(pEffect->Target, object.Name) == 0 &&
            (!pFirst || pEffect->nStartFrame < pFirst->nStartFrame))
            pFirst = pEffect.get();
    const CRMObject* const pHolder = pFirst ? FindCarrier(object) : nullptr;
    return pHolder && strcmp(pFirst->ObjectName, pHolder->Name) == 0 ? pFirst : nullptr;
}

// Climbs from the object through its carriers, multiplying by the bone matrix of each, and ends
// with the Frame of the outermost one. A drop sets the clock back for the rest of the climb: for a
// sword dropped at 40 and asked about at 100, its carrier and those above are posed at 40. The
// carriers are left in these poses.
D3DXMATRIX CTwRealMovie::GetPlaceAt(const CRMObject& object, int nFrame) const
{
    D3DXMATRIX place;
    D3DXMatrixIdentity(&place);
    const CRMObject* pObject = &object;
    for (int i = 0; i < m_Objects.GetCount(); ++i) {   // more carriers only in a circle, which a damaged file may hold
        if (const CRMEffect* const pDrop = FindDrop(*pObject, nFrame))
            nFrame = pDrop->nStartFrame;   // since then it lies there
        const char* szBone = nullptr;
        CRMObject* const pCarrier = FindCarrier(*pObject, &szBone);
        if (!pCarrier)
            break;
        PoseObject(*pCarrier, nFrame);
        // The pose must be applied before this message, since the bone matrix depends on it.
        // FindCarrier has already found szBone in this model.
        place *= *reinterpret_cast<const D3DXMATRIX*>(
            Kernel().SendObjectMessage(pCarrier->GetHandle(), ANIMSG_GET_BONE_MATRIX_BY_NAME, reinterpret_cast<intptr_t>(szBone)));
        pObject = pCarrier;
    }
    return place * pObject->Frame.GetMatrix();
}

// Makes drops match nFrame in both directions. With a drop at 40, seeking to 60 places the object
// and unlinks it from its carrier; seeking back to 20 finds no drop but IsDropped still set, so
// the drop is cancelled and the link restored.
void CTwRealMovie::ShowDrops(int nFrame)
{
    bool bChanged = false;
    for (const auto& [name, pObject] : m_Objects) {
        const CRMEffect* const pDrop = FindDrop(*pObject, nFrame);
        if (!pDrop && !pObject->IsDropped())
            continue;
        bChanged = true;
        if (pDrop) {
            const D3DXMATRIX place = GetPlaceAt(*pObject, nFrame);
            pObject->Drop(&place);
            // FindObject needs no null check, because FindDrop returns only events that name the
            // present carrier.
            FindObject(pDrop->ObjectName)->UnlinkObject(pObject->GetHandle());
            continue;
        }
        pObject->Drop(nullptr);
        const char* szBone = nullptr;
        if (CRMObject* const pCarrier = FindCarrier(*pObject, &szBone))
            pCarrier->LinkObject(*pObject, szBone);
    }
    if (bChanged)
        Kernel().ProcessPreCommands();   // in this picture already
}

// Flags are only set here, so seeking backwards does not clear them.
void CTwRealMovie::StartWaves(int nFrame)
{
    for (const auto& [name, pWave] : m_Waves)
        if (pWave->HasStarted(nFrame))
            pWave->bStarted = true;
}

// Compares floats exactly, so fTime must be a camera's own start time and not a computed
// neighbour. Without a match the current camera stays and is returned, which is null after
// ResetPlayback.
CRMCamera* CTwRealMovie::SelectCameraByTime(float fTime)
{
    for (CRMCamera* pCamera : m_CameraList)
        if (pCamera->fStartTime == fTime)
            return m_pCurrentCamera = pCamera;
    return m_pCurrentCamera;
}

// Reports the end once: with an end at 12.5, a call with 12.4 gives false, the first with 12.5 or
// more gives true, and setting -1 makes later calls false until BuildFrameEvents finds an end
// again.
bool CTwRealMovie::CheckEndOfMovie(float fSeconds)
{
    if (m_fEndTime <= 0 || fSeconds <= 0 || fSeconds < m_fEndTime)
        return false;
    m_fEndTime = -1;
    return true;
}

int CTwRealMovie::GetEndOfMovieFrame() const
{
    int nEnd = -1;
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->nType == RM_EVENT_END_OF_MOVIE)
            nEnd = std::max(nEnd, pEffect->nStartFrame);
    return nEnd;
}

// Goes through the same pass as a seek, for a frame before 0, so that visibility, blending, drops,
// fog and the event camera are worked out anew.
void CTwRealMovie::ResetPlayback()
{
    m_pCurrentCamera = nullptr;
    ShowEvents(-1);
}

void CTwRealMovie::ClearObjectsAnimation()
{
    for (const auto& [name, pObject] : m_Objects)
        if (CTwAniObject* pAniObject = pObject->GetAniObject())
            pAniObject->ClearAniStacks();
}

void CTwRealMovie::ApplyObjectsAct()
{
    for (const auto& [name, pObject] : m_Objects)
        pObject->ApplyCurrentAct();
}

// What starts at a frame

void CTwRealMovie::BuildFrameEvents(std::vector<RM_SOUND_EVENT>* pEventPool)
{
    if (!TwAssert(pEventPool != nullptr, "EventPool is Null.. "))
        return;
    for (const auto& [name, pObject] : m_Objects) {
        for (const auto& [lipName, pLip] : pObject->Lips)
            if (pLip->nStartFrame >= 0)
                AddFrameEvent(pLip->nStartFrame, RM_KIND_LIP, pLip.get());
    }
    for (const auto& [name, pWave] : m_Waves)
        if (pWave->nStartFrame >= 0)
            AddFrameEvent(pWave->nStartFrame, RM_KIND_WAVE, pWave.get());
    // Must be reset before the effects are added, because AddEffectEvent sets it. Packages follow,
    // so an end of movie inside a package replaces one found here.
    m_fEndTime = -1;
    for (const auto& [name, pEffect] : m_Effects)
        AddEffectEvent(*pEffect, *pEventPool, false);

    for (const CRMPackage& package : m_Packages) {
        if (package.nStartFrame < 0)
            continue;
        for (const CRMPackageItem& item : package.Items) {
            CRMRecord* const pRecord = item.nUsed ? FindItem(item) : nullptr;
            if (!pRecord)
                continue;
            // A record without a start of its own takes that of its package, and the change is
            // written into the record itself.
            if (pRecord->nStartFrame < 0)   // else it is where the author sees it
                pRecord->SetStart(package.fStartTime, package.nStartFrame);
            if (item.nType == RM_ITEM_EFFECT)
                AddEffectEvent(static_cast<CRMEffect&>(*pRecord), *pEventPool, true);
            else
                AddFrameEvent(pRecord->nStartFrame, item.nType == RM_ITEM_WAVE ? RM_KIND_WAVE : RM_KIND_LIP, pRecord);
        }
    }
    SortCameras();
}

void CTwRealMovie::AddEffectEvent(CRMEffect& effect, std::vector<RM_SOUND_EVENT>& eventPool, bool bInPackage)
{
    constexpr float fShortestMovie = 0.5f;
    if (effect.nStartFrame >= 0)
        AddFrameEvent(effect.nStartFrame, RM_KIND_EFFECT, &effect);
    // Outside a package an end at 0.5 seconds or earlier is ignored, while a package may end the
    // movie at any time. Each accepted end overwrites the one before.
    if (effect.nType == RM_EVENT_END_OF_MOVIE && effect.nStartFrame != -1 && (bInPackage || effect.fStartTime > fShortestMovie)) {
        m_nEndFrame = effect.nStartFrame;
        m_fEndTime = float(m_nEndFrame) / RM_FRAME_RATE;
    }
    // The sound is paired with its wave whatever its start frame, so the pool also holds sounds
    // that are in no frame list. A sound whose wave is not found is left out.
    if (effect.nType == RM_EVENT_USE_SOUND)
        if (CRMWave* pWave = FindWave(effect.Target))
            eventPool.push_back({&effect, pWave});
}

// Removes only the first entry of that kind. The result tells whether the frame had a list, not
// whether an entry was removed. An emptied list is erased along with its frame.
bool CTwRealMovie::RemoveFrameEvent(int nFrame, int nKind)
{
    const auto found = m_FrameEvents.find(nFrame);
    if (found == m_FrameEvents.end())
        return false;
    std::vector<RM_FRAME_EVENT>& events = found->second;
    const auto event = std::find_if(events.begin(), events.end(), [nKind](const RM_FRAME_EVENT& entry) { return entry.nKind == nKind; });
    if (event != events.end())
        events.erase(event);
    if (events.empty())
        m_FrameEvents.erase(found);
    return true;
}

const std::vector<RM_FRAME_EVENT>& CTwRealMovie::GetFrameEvents(int nFrame) const
{
    // Lets the function return a reference for frames without events too.
    static const std::vector<RM_FRAME_EVENT> none;
    const auto found = m_FrameEvents.find(nFrame);
    return found == m_FrameEvents.end() ? none : found->second;
}

int CTwRealMovie::GetFrameSignals(int nFrame, std::vector<RM_SIGNAL>& signals) const
{
    signals.clear();
    for (const RM_FRAME_EVENT& event : GetFrameEvents(nFrame))
        signals.push_back(MakeSignal(event));
    return int(signals.size());
}

int CTwRealMovie::GetTroopSignalsAtEnd(std::vector<RM_SIGNAL>& signals) const
{
    // Looks one frame before the end: with m_nEndFrame at 480, the signals of 479 are used.
    GetFrameSignals(m_nEndFrame - 1, signals);
    std::erase_if(signals, [](const RM_SIGNAL& signal) { return signal.nCode != RM_SIGNAL_SET_TROOP; });
    return int(signals.size());
}

RM_SIGNAL CTwRealMovie::MakeSignal(const RM_FRAME_EVENT& event) const
{
    // Indexed by the event type, so the position of each entry matters and a new type needs its
    // code at the matching place.
    static constexpr int codes[RM_EVENT_TYPE_COUNT] = {RM_SIGNAL_OTHER,     RM_SIGNAL_FADE_IN,     RM_SIGNAL_FADE_OUT, RM_SIGNAL_BLACK,
                                                       RM_SIGNAL_COMMAND,   RM_SIGNAL_OTHER,       RM_SIGNAL_OTHER,    RM_SIGNAL_CAMERA,
                                                       RM_SIGNAL_FX,        RM_SIGNAL_SHOW_OBJECT, RM_SIGNAL_OTHER,    RM_SIGNAL_OTHER,
                                                       RM_SIGNAL_SET_TROOP, RM_SIGNAL_MOVE_TROOP,  RM_SIGNAL_LIGHT,    RM_SIGNAL_DOF,
                                                       RM_SIGNAL_SOUND,     RM_SIGNAL_OTHER,       RM_SIGNAL_OTHER,    RM_SIGNAL_OTHER};
    RM_SIGNAL signal = {};
    const auto setText = [&signal](const char* szText) { CopyText(signal.szText, sizeof(signal.szText), szText); };
    // The address of the record is the default. Lips replace it with their text id, waves with -1,
    // and effects that map to RM_SIGNAL_OTHER with 0.
    signal.nRecord = reinterpret_cast<intptr_t>(event.pRecord);
    if (event.nKind == RM_KIND_LIP) {
        const auto* pLip = static_cast<const CRMLip*>(event.pRecord);
        signal.nCode = RM_SIGNAL_VOICE;
        setText(pLip->GetDisplayName().c_str());
        signal.nRecord = pLip->nTextId;
    } else if (event.nKind == RM_KIND_WAVE) {
        const auto* pWave = static_cast<const CRMWave*>(event.pRecord);
        // A wave can also be reported as a voice; its -1 in nRecord then stands where a lip would
        // give its text id.
        signal.nCode = pWave->nVoice == 1 ? RM_SIGNAL_VOICE : RM_SIGNAL_WAVE;
        setText(pWave->Name);
        signal.nRecord = -1;
    } else if (event.nKind == RM_KIND_PACKAGE) {
        signal.nCode = RM_SIGNAL_PACKAGE;
    }
    if (event.nKind != RM_KIND_EFFECT)
        return signal;

    const auto& effect = *static_cast<const CRMEffect*>(event.pRecord);
    signal.nCode = effect.nType >= 0 && effect.nType < RM_EVENT_TYPE_COUNT ? codes[effect.nType] : int(RM_SIGNAL_OTHER);
    switch (signal.nCode) {
    case RM_SIGNAL_FADE_IN:
    case RM_SIGNAL_FADE_OUT:
    case RM_SIGNAL_BLACK:
        // Whole seconds, rounded down: at 40 frames a second, 100 frames give 2.
        signal.nValue0 = effect.nDurationFrames / int(RM_FRAME_RATE);
        break;
    case RM_SIGNAL_COMMAND:
        setText(effect.SecondName);
        signal.nValue0 = effect.nParams[0];
        break;
    case RM_SIGNAL_FX:
        setText(effect.Target);
        signal.nValue0 = 1;
        break;
    case RM_SIGNAL_CAMERA:
        signal.nValue0 = effect.nParams[0] == 1;
        signal.nValue1 = effect.nStartFrame;
        break;
    case RM_SIGNAL_SHOW_OBJECT:
        signal.nValue0 = effect.nParams[0];
        break;
    case RM_SIGNAL_SET_TROOP:
    case RM_SIGNAL_MOVE_TROOP:
        // These are addresses of the effect's own texts, unlike szText, which is a copy. They hold
        // only while the effect exists and its names stay unchanged.
        signal.nValue0 = reinterpret_cast<intptr_t>(effect.Target.c_str());
        signal.nValue1 = reinterpret_cast<intptr_t>(effect.SecondName.c_str());
        signal.nValue2 = effect.nParams[0];
        signal.nValue3 = effect.nParams[1];
        break;
    case RM_SIGNAL_OTHER:
        signal.nRecord = 0;
        break;
    }
    return signal;
}
