/*
 * Builds an actor's engine objects from its skin, animation and cloth parts, and works out for a
 * movie frame which act, faces and lips they show. CreateNewObject makes the body and LoadPart
 * hangs cloth on it, so the body must come first; RemoveEngineObject takes both down in the
 * reverse order. Skins and the animation outlive the engine object and are given back by
 * RemoveSkinNObj or when another replaces them. UpdateActs only stores its result in m_CurrentAct,
 * which ApplyCurrentAct then pushes, while UpdateFaces and UpdateLips push their blends directly.
 * Handles and indices are -1 when there is nothing behind them.
 */
#include "twrealmovieobject.h"
#include <algorithm>
#include <utility>
#include "printtotext.h"
#include "twani.h"
#include "twaniobject.h"
#include "twdiagnostics.h"
#include "twimplmaterial.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twrealmovie.h"
#include "winsystem.h"

namespace {

/// Parts are made high above the scene, so that they touch nothing before they hang on the actor.
constexpr float PART_START_HEIGHT = 50000;
constexpr int ALL_ROOT_AXES = 7;

void ShowError(const char* szFormat, const char* szName) { MessageBoxA(nullptr, PrintToText(szFormat, szName).c_str(), "Error", MB_OK); }

}

CRMObject::~CRMObject()
{
    // The movie has to drop its reference while the lip still exists, because the records are
    // destroyed only after this body has run.
    for (const auto& [name, pLip] : Lips)
        m_Movie.ForgetRecord(pLip.get());
    RemoveSkinNObj();
}

// Tracks

template <class T>
T* CRMObject::Insert(CRMRecords<T>& records, const char* szName, const char* szKind)
{
    auto pNew = std::make_unique<T>();
    pNew->Name = szName;
    pNew->pObject = this;
    T* const pTrack = records.Insert(std::move(pNew));
    // A null track means that the records refused the name; szKind only completes the text of the
    // message.
    if (!pTrack)
        TwAssert(false, (std::string("Failure to insert an act within CRMObject::Insert") + szKind + "()").c_str());
    return pTrack;
}
// The inline wrappers in the header call these templates from other translation units, while the
// bodies are visible only here. A new kind of track needs its own line here and below, or linking
// fails.
template CRMAct* CRMObject::Insert(CRMRecords<CRMAct>&, const char*, const char*);
template CRMLip* CRMObject::Insert(CRMRecords<CRMLip>&, const char*, const char*);
template CRMFace* CRMObject::Insert(CRMRecords<CRMFace>&, const char*, const char*);
template CRMBone* CRMObject::Insert(CRMRecords<CRMBone>&, const char*, const char*);

// The movie forgets the track before the records free it, since the pointer is of no use
// afterwards. An unknown name skips that step and leaves the answer to the records.
template <class T>
bool CRMObject::Delete(CRMRecords<T>& records, const char* szName)
{
    if (const T* pTrack = records.Find(szName))
        m_Movie.ForgetRecord(pTrack);
    return records.Delete(szName);
}
template bool CRMObject::Delete(CRMRecords<CRMAct>&, const char*);
template bool CRMObject::Delete(CRMRecords<CRMLip>&, const char*);
template bool CRMObject::Delete(CRMRecords<CRMFace>&, const char*);
template bool CRMObject::Delete(CRMRecords<CRMBone>&, const char*);

// Engine objects

int CRMObject::CreateNewObject()
{
    TwTrace("-- Realtime CreateNewObject : [%s] [%s]\n", SkinName.c_str(), AniName.c_str());
    const std::string skinPath = std::string(SkinFolder.c_str()) + SkinName.c_str();
    const int nSkin = SkinName.IsEmpty() ? -1 : Kernel().ShareSkin(skinPath.c_str());
    // Leaving here, before anything is removed, keeps the old engine object and skin when the new
    // skin is not to be had.
    if (nSkin < 0)
        return -1;
    // The object goes before the skin that it was made from. This also removes the parts and
    // resets the blending, so a caller who wants them back has to go through Recreate.
    RemoveEngineObject();
    if (m_nSkin != -1)
        Kernel().ReleaseSkin(m_nSkin);
    m_nSkin = nSkin;

    const std::string aniPath = std::string(AniFolder.c_str()) + AniName.c_str();
    // An actor whose animation is unnamed or missing on disk still appears, as a static object,
    // and that counts as success. GetAniObject then returns null, which turns the acts, faces,
    // lips and parts off.
    if (AniName.IsEmpty() || !RMFileExists(aniPath)) {
        m_nObject = Kernel().CreateStaticObjectFromSkin(m_nSkin);
        return 0;
    }
    if (m_nAni != -1)
        Kernel().ReleaseAni(m_nAni);
    m_nAni = Kernel().LoadAni(-1, aniPath.c_str(), false);
    if (m_nAni < 0) {
        // The negative result is normalised to -1, the value that the release code tests for. The
        // actor is left with its skin but without an engine object.
        m_nAni = -1;
        return -2;
    }
    m_nObject = Kernel().CreateAniObjectFromSkin(m_nSkin, m_nAni);
    Kernel().SendObjectMessage(m_nObject, ANIMSG_SET_ROOT_AXIS_MASK, ALL_ROOT_AXES);
    // The new object takes up the pose that the last UpdateActs found, without waiting for the
    // next update.
    ApplyCurrentAct();
    return 0;
}

// The index must lie within 0 to PART_COUNT - 1; it is not checked. The part's old skin and object
// are replaced only after the new files have been found and loaded, so an earlier return leaves
// them in place. A result of 1 does not promise an object: it is also returned when the skin or
// the cloth object could not be made.
int CRMObject::LoadPart(int nPart)
{
    CRMObjectPart& part = Parts[nPart];
    if (part.SkinName.IsEmpty())
        return 0;
    if (m_nObject == -1) {
        ShowError("오브젝트 생성 이전엔 %s skin을 등록할 수 없습니다.", part.SkinName);
        return 0;
    }
    if (!GetAniObject() && !AniName.IsEmpty()) {   // its file may come back, and the part with it
        ShowError("%s 파일을 찾을 수 가 없습니다.", AniName);
        return 0;
    }
    if (!GetAniObject()) {
        ShowError("%s Object가 Static Object이므로 Parts를 붙일 수 었습니다.\r\nParts 이름은 지워집니다.", SkinName);
        // Without the name, later calls return at the first test, so the user is told only once.
        part.SkinName = "";
        return 0;
    }
    const std::string skinName = part.SkinName.c_str(), folder = part.Folder.c_str();
    // The physics description shares the skin's name up to the last dot: "cape.v2.skin" gives
    // "cape.v2.txt". A name without a dot is kept whole, as substr accepts npos as a length.
    const std::string description = skinName.substr(0, skinName.rfind('.')) + ".txt";
    TwTrace("-- Realtime Movie Parts[%d] : Skin[%s] Path[%s]\n", nPart, skinName.c_str(), folder.c_str());
    if (!RMFileExists(folder + description)) {
        ShowError("%s 파일을 찾을 수 가 없습니다.", description.c_str());
        return 0;
    }
    if (!RMFileExists(folder + skinName)) {
        ShowError("%s 파일을 찾을 수 가 없습니다.", skinName.c_str());
        return 0;
    }
    // The data is now listed in m_PhysicsData and stays there until RemoveEngineObject, even if a
    // later step of this method fails.
    PHYSICS_DATA_CONTAINER* const pPhysics = LoadPhysicsData((folder + description).c_str());
    if (!pPhysics) {
        MessageBoxA(nullptr, "(PHYSICS_DATA_CONTAINER*) LoadPhysicsData Error", "Error", MB_OK);
        return 0;
    }
    const int nSkin = Kernel().ShareSkin((folder + skinName).c_str());
    if (nSkin < 0) {
        TwDebugPrint("-- Realtime Movie LoadSkin Error!! (-1) [%s]\n", (folder + skinName).c_str());
        return 1;
    }
    // A copy is raised, so Frame keeps the actor's real place. The actor is moved up as well and
    // the cloth is made with the same matrix, so the two are together when they are attached. The
    // engine object stays up there until its next update, such as the one in SubmitFrame.
    CTwCross start = Frame;
    start.SetPosition(start.m_Position.x, start.m_Position.y + PART_START_HEIGHT, start.m_Position.z);
    Kernel().UpdateObject(m_nObject, &start.GetMatrix());
    const int nObject = Kernel().CreateClothObjectFromSkin(nSkin, pPhysics, &start.GetMatrix());
    if (part.nSkin != -1)
        Kernel().ReleaseSkin(part.nSkin);
    if (part.nObject != -1)
        Kernel().DeleteObject(part.nObject);
    part.nSkin = nSkin;
    part.nObject = nObject;
    if (nObject == -1)
        return 1;
    Kernel().ShowObject(nObject, true);
    Kernel().SetObjectProcess(m_nObject, true);
    Kernel().SendObjectMessage(nObject, OBJMSG_CLOTH_ATTACH, m_nObject);
    // The blending was applied to the objects that existed at the time, so a part that comes later
    // has to catch up.
    if (m_bTranslucent || m_EventBlending)
        ApplyBlending(nObject);
    return 1;
}

int CRMObject::LoadParts()
{
    const double fStart = TwGetTime();
    for (int i = 0; i < PART_COUNT; ++i)
        LoadPart(i);
    TwTrace("-- Realtime Move [%s] Object LoadParts time (%f ms)\n", Name.c_str(), TwGetTime() - fStart);
    return 0;
}

// Taken by value because RemoveEngineObject resets both the translucency and the nInUse of the
// parts. Recreate() therefore calls this before the rebuilding starts.
CRMObject::Look CRMObject::GetLook() const
{
    Look look{m_bTranslucent, {}};
    std::transform(std::begin(Parts), std::end(Parts), look.nPartsInUse, [](const CRMObjectPart& part) { return part.nInUse; });
    return look;
}

int CRMObject::Recreate(const Look& look)
{
    // Removing first means that the old object is gone even if CreateNewObject then fails for want
    // of a skin.
    RemoveEngineObject();
    const int nResult = CreateNewObject();
    LoadParts();
    // A part that did not come back must not be marked as in use, whatever the old look says.
    for (int i = 0; i < PART_COUNT; ++i)
        Parts[i].nInUse = Parts[i].nObject != -1 ? look.nPartsInUse[i] : 0;
    // LoadPart saw the translucency already reset, so it is set here for the body and the parts
    // together. An event's blending was dropped with the old engine object and does not return by
    // itself.
    ShowBlending(look.bTranslucent, m_EventBlending);
    return nResult;
}

// An empty name needs no file and passes, so an actor without animation or parts can still be
// complete. A part that has a skin also needs the description that LoadPart derives from its name.
bool CRMObject::HasAllFiles() const
{
    const auto exists = [](const CRMName& folder, const std::string& name) { return name.empty() || RMFileExists(folder.c_str() + name); };
    return exists(SkinFolder, SkinName.c_str()) && exists(AniFolder, AniName.c_str()) &&
           std::all_of(std::begin(Parts), std::end(Parts), [&](const CRMObjectPart& part) {
               const std::string skin = part.SkinName.c_str();
               return exists(part.Folder, skin) && (skin.empty() || exists(part.Folder, skin.substr(0, skin.rfind('.')) + ".txt"));
           });
}

// The order matters: the actor lets go of the part, the cloth is released, posted commands are
// processed, and only then is the object deleted. Names and skin stay, so LoadPart can make the
// part again. The result is 1 even for an empty slot.
int CRMObject::DeleteParts(int nPart)
{
    CRMObjectPart& part = Parts[nPart];
    if (part.nObject != -1) {
        TwTrace("-- before Delete Parts ObjName:[%s] PartsName:[%s]\r\n", Name.c_str(), part.SkinName.c_str());
        Kernel().SendObjectMessage(m_nObject, OBJMSG_UNLINK_OBJECT, part.nObject);
        Kernel().SendObjectMessage(part.nObject, OBJMSG_CLOTH_RELEASE);
        Kernel().ProcessPostCommands();
        Kernel().DeleteObject(part.nObject);
        // The stored looks are keyed by handle. If they stayed, a later object with the same
        // handle would be given the materials of this one.
        std::erase_if(m_SkinBlending, [&](const auto& subMesh) { return subMesh.first.first == part.nObject; });
    }
    part.nObject = -1;
    part.nInUse = 0;
    return 1;
}

// Parts go first, because DeleteParts sends its unlink message to the actor's object. The physics
// data follows once the cloth made from it is gone. Without an actor object the method stops there
// and leaves the blending state alone.
void CRMObject::RemoveEngineObject()
{
    for (int i = 0; i < PART_COUNT; ++i)
        if (Parts[i].nObject != -1)
            DeleteParts(i);
    for (PHYSICS_DATA_CONTAINER* pData : m_PhysicsData) {
        if (m_Movie.m_pfnClearPhysics)
            m_Movie.m_pfnClearPhysics(pData);
        else
            TwDebugPrint("m_pfnClearPhysics 값이 NULL 위험함.\r\n");
    }
    m_PhysicsData.clear();
    if (m_nObject == -1)
        return;
    Kernel().SetObjectProcess(m_nObject, false);
    Kernel().DeleteObject(m_nObject);
    m_nObject = -1;
    m_SkinBlending.clear();
    m_EventBlending.reset();
    m_bTranslucent = false;
}

// Objects are deleted before the skins and the animation that they use. Each index is set to -1 as
// it is given back, so a second call, such as the destructor's, releases nothing twice.
void CRMObject::RemoveSkinNObj()
{
    RemoveEngineObject();
    TwTrace("-- Realmovie RemoveSkinNObj [%s]\n", Name.c_str());
    const auto release = [](int& nSkin) {
        if (nSkin != -1)
            Kernel().ReleaseSkin(nSkin);
        nSkin = -1;
    };
    release(m_nSkin);
    for (CRMObjectPart& part : Parts)
        release(part.nSkin);
    if (m_nAni != -1)
        Kernel().ReleaseAni(std::exchange(m_nAni, -1));
}

// The new skin is requested before the old one is released, and -1 only releases. The engine
// object is not rebuilt here.
void CRMObject::SetSkinIndex(int nSkin)
{
    if (nSkin == m_nSkin)
        return;
    if (nSkin != -1)
        Kernel().GetSkin(nSkin);
    if (m_nSkin != -1)
        Kernel().ReleaseSkin(m_nSkin);
    m_nSkin = nSkin;
}

// Both a movie without a loader function and a loader that fails give null, and only real data is
// noted for the later clean-up.
PHYSICS_DATA_CONTAINER* CRMObject::LoadPhysicsData(const char* szPath)
{
    PHYSICS_DATA_CONTAINER* const pData = m_Movie.m_pfnLoadPhysics ? m_Movie.m_pfnLoadPhysics(szPath) : nullptr;
    if (pData)
        m_PhysicsData.push_back(pData);
    return pData;
}

int CRMObject::LoadLipData()
{
    int nLoaded = 0;
    for (const auto& [name, pLip] : Lips)
        nLoaded += pLip->LoadKeys();
    return nLoaded;
}

// Place

void CRMObject::SubmitFrame()
{
    if (m_nObject == -1)
        return;
    // Being hidden wins over being dropped, and being dropped wins over Frame. Frame is never
    // overwritten by a drop, so the actor returns to it as soon as the drop is cancelled.
    if (m_bHidden)
        Kernel().ShowObject(m_nObject, false);
    else
        Kernel().UpdateObject(m_nObject, m_bDropped ? &m_DropPlace : &Frame.GetMatrix());
}

// The matrix is copied, so the caller's may change or vanish afterwards. After a null the old copy
// stays but is not read.
void CRMObject::Drop(const D3DXMATRIX* pPlace)
{
    m_bDropped = pPlace != nullptr;
    if (pPlace)
        m_DropPlace = *pPlace;
}

// An actor without an engine object counts as standing by itself unless it is dropped.
bool CRMObject::StandsByItself() const
{
    const CTwObject* pObject = m_nObject == -1 ? nullptr : Kernel().GetObject(m_nObject);
    return !m_bDropped && (!pObject || pObject->GetParent() == -1);
}

void CRMObject::RotateYaw(int nSteps)
{
    // The mask wraps in both directions: 1000 + 100 gives 76, and 10 - 20 gives 1014. Frame is
    // turned by the step itself, not by the wrapped sum, so both must change together.
    nYaw = (nYaw + nSteps) & 1023;
    Frame.RotateYaw(nSteps);
}

// The rotation is built anew from a reset frame, so the position is saved across the reset. nYaw
// must be 0 before RotateYaw, which adds to it.
void CRMObject::SetYaw(int nSteps)
{
    const D3DXVECTOR3 position = Frame.GetPosition();
    Frame.Reset();
    Frame.SetPosition(position.x, position.y, position.z);
    nYaw = 0;
    RotateYaw(nSteps);
}

// The borders belong to the rectangle and the height is ignored. A minimum above its maximum
// matches nothing.
bool CRMObject::IsInRect(float fMinX, float fMaxX, float fMinZ, float fMaxZ) const
{
    const D3DXVECTOR4& position = Frame.m_Position;
    return position.x >= fMinX && position.x <= fMaxX && position.z >= fMinZ && position.z <= fMaxZ;
}

D3DXVECTOR3 CRMObject::GetRootPosition() const
{
    if (m_nObject == -1)
        return {0, 0, 0};
    if (const CTwAniObject* pObject = GetAniObject()) {
        D3DXVECTOR3 root(0, 0, 0);
        pObject->GetAni()->GetRootPosition(m_CurrentAct.nAnimation, m_CurrentAct.fFrame, &root);
        // The animation's root offset is subtracted in x and z but added in y. With Frame at (100,
        // 0, 50) and a root of (10, 5, -20) the result is (90, 5, 70).
        return {Frame.m_Position.x - root.x, Frame.m_Position.y + root.y, Frame.m_Position.z - root.z};
    }
    // A static object has no root track, so the translation row of its matrix is the answer.
    const D3DXMATRIX* pMatrix = Kernel().GetObject(m_nObject)->GetObjectMatrix();
    return {pMatrix->_41, pMatrix->_42, pMatrix->_43};
}

void CRMObject::LinkObject(const CRMObject& other, const char* szBone)
{
    if (m_nObject != -1 && other.m_nObject != -1)
        Kernel().SendObjectMessage(m_nObject, ANIMSG_LINK_OBJECT_TO_BONE_NAME, reinterpret_cast<intptr_t>(szBone), other.m_nObject);
}

void CRMObject::UnlinkObject(int nHandle)
{
    if (m_nObject != -1 && nHandle != -1)
        Kernel().SendObjectMessage(m_nObject, OBJMSG_UNLINK_OBJECT, nHandle);
}

// Look

void CRMObject::ShowBlending(bool bTranslucent, const std::optional<Blending>& event)
{
    // Nothing is touched when neither wish has changed, so repeating the same event costs no pass
    // over the materials.
    if (bTranslucent == m_bTranslucent && event == m_EventBlending)
        return;
    m_bTranslucent = bTranslucent;
    m_EventBlending = event;
    ApplyBlending(m_nObject);
    for (const CRMObjectPart& part : Parts)
        ApplyBlending(part.nObject);
    // The calls above have just written the skin's own values back, so they can be forgotten.
    // Clearing the map earlier would lose them and leave the blended look in place.
    if (!bTranslucent && !event)
        m_SkinBlending.clear();
}

/// What the author wants lies over what an event wants, and both over the skin's own.
void CRMObject::ApplyBlending(int nObject)
{
    constexpr float fTranslucent = 0.25f;
    const CTwObject* pObject = nObject == -1 ? nullptr : Kernel().GetObject(nObject);
    const int nCount = pObject ? int(Kernel().SendObjectMessage(nObject, OBJMSG_GET_SUBMESH_COUNT)) : 0;
    for (int i = 0; i < nCount; ++i) {
        CTwImplMaterial* const pMaterial = pObject->GetSubMeshMaterial(i);
        if (!pMaterial)
            continue;
        CTwImplMaterial& m = *pMaterial;
        const Blending own = {m.m_bAlphaBlend, m.m_fAlpha, m.m_nBlendOp, m.m_nSrcBlend, m.m_nDestBlend};
        // try_emplace stores the material's values only at the first visit. Later visits find a
        // material that is already changed, and must still get the original values from the map.
        const Blending& skin = m_SkinBlending.try_emplace({nObject, i}, own).first->second;
        const Blending& shown = m_EventBlending ? *m_EventBlending : skin;
        // Translucency replaces only the switch and the alpha; the operation and factors still
        // come from the event or the skin. With an event alpha of 0.6 a translucent actor is drawn
        // at 0.25, and at 0.6 again once it is toggled back.
        m.m_bAlphaBlend = shown.bOn || m_bTranslucent;
        m.m_fAlpha = m_bTranslucent ? fTranslucent : shown.fAlpha;
        m.m_nBlendOp = shown.nOperation;
        m.m_nSrcBlend = shown.nSource;
        m.m_nDestBlend = shown.nDest;
    }
}

void CRMObject::ToggleTranslucent() { ShowBlending(!m_bTranslucent, m_EventBlending); }

void CRMObject::SetAlphaBlend(float fAlpha, int nOperation, int nSource, int nDest)
{
    ShowBlending(m_bTranslucent, Blending{true, fAlpha, nOperation, nSource, nDest});
}

void CRMObject::ResetAlphaBlend() { ShowBlending(m_bTranslucent, std::nullopt); }

void CRMObject::ClearBoneOffsets()
{
    if (GetAniObject())
        Kernel().SendObjectMessage(m_nObject, ANIMSG_CLEAR_BONE_OVERRIDES);
}

// Play

CTwAniObject* CRMObject::GetAniObject() const
{
    auto* const pObject = m_nObject == -1 ? nullptr : ToKind<CTwAniObject>(Kernel().GetObject(m_nObject));
    // An object of another kind and one without animation data both give null, so callers may use
    // GetAni() on the result without a test.
    return pObject && pObject->GetAni() ? pObject : nullptr;
}

int CRMObject::GetAniCount() const
{
    const CTwAniObject* pObject = GetAniObject();
    return pObject ? pObject->GetAniCount() : 0;
}

int CRMObject::GetAniFrameCount(int nAnimation) const
{
    const CTwAniObject* pObject = GetAniObject();
    return pObject && nAnimation >= 0 && nAnimation < pObject->GetAniCount() ? pObject->GetAniLength(nAnimation) : -1;
}

// The -1 of an unknown animation is raised to 0, so it lasts no time instead of a negative one.
float CRMObject::GetAniSeconds(int nAnimation) const { return float(std::max(GetAniFrameCount(nAnimation), 0)) / g_fRMFrameRate; }

int CRMObject::UpdateActs(int nFrame)
{
    int nApplied = 0;
    long long nLastEnd = 0;
    ActState ended;   // by the act that ended last
    for (const auto& [name, pAct] : Acts) {
        const int nPlayed = pAct->GetPlayFrames();
        // The product is formed in 64 bits, so that many loops of a long act do not overflow.
        const long long nLength = static_cast<long long>(nPlayed) * pAct->nLoopCount;
        // Animation 0 is not played as an act. The test for a positive length also keeps nPlayed
        // from being 0 in the remainder below.
        if (!pAct->HasStarted(nFrame) || pAct->nAnimation <= 0 || pAct->nAnimation >= GetAniCount() || nLength <= 0)
            continue;
        const long long nOffset = nFrame - pAct->nStartFrame, nEnd = pAct->nStartFrame + nLength;
        // An act of 30 frames with 2 loops that starts at 100 has a length of 60. At frame 145 the
        // offset 45 shows frame 15; at frame 200 the offset is held at 59 and shows frame 29, the
        // last one. nBeginFrame is then added.
        const auto nShown = int(std::min(nOffset, nLength - 1) % nPlayed);
        const ActState state = {pAct->nAnimation, float(nShown) + float(pAct->nBeginFrame)};
        if (nOffset < nLength) {
            // Of several acts that run at once, the last one in record order is shown, though all
            // of them are counted.
            m_CurrentAct = state;
            ++nApplied;
        } else if (nEnd >= nLastEnd) {
            nLastEnd = nEnd;
            ended = state;
        }
    }
    // If no act has ended either, this is the default state: animation 0 at frame 0.
    if (nApplied == 0)
        m_CurrentAct = ended;
    return nApplied;
}

int CRMObject::UpdateFaces(int nFrame)
{
    CTwAniObject* const pObject = GetAniObject();
    const int nBone = pObject ? pObject->FindBoneByName(CTwAni::FACE) : -1;
    if (nBone == -1)
        return 0;
    constexpr float fPose = 1;   // the frame that shows the expression
    const CRMFace* pLast = nullptr;
    int nApplied = 0;
    for (const auto& [name, pFace] : Faces) {
        // The last frame is included: a face that starts at 100 and lasts 20 still shows at 120.
        if (!pFace->HasStarted(nFrame) || pFace->nAnimation < 0 || pFace->nAnimation >= pObject->GetAniCount() ||
            nFrame - pFace->nStartFrame > pFace->nDurationFrames)
            continue;
        // The later of two faces is blended over the earlier one, which is held.
        const CRMFace* pOver = pFace.get();
        // Faces that start at the same frame have no earlier one to hold, so the second is simply
        // blended on top.
        if (pLast && pLast->nStartFrame != pFace->nStartFrame) {
            const CRMFace* pUnder = pLast;
            if (pUnder->nStartFrame > pOver->nStartFrame)
                std::swap(pUnder, pOver);
            // The blend pushed in the previous pass is taken back, because its face may now become
            // the one held underneath. If a face from 10 was pushed and one from 30 follows, 10
            // becomes the current pose and 30 is blended over it.
            pObject->PopBlendAni();
            pObject->PushCurrentAni(pUnder->nAnimation, fPose, nBone);
        }
        pObject->PushBlendAni(pOver->nAnimation, fPose, pOver->GetWeight(nFrame), nBone);
        pLast = pOver;
        ++nApplied;
    }
    return nApplied;
}

int CRMObject::UpdateLips(int nFrame)
{
    constexpr int nSilence = 40;
    CTwAniObject* const pObject = GetAniObject();
    if (!pObject)
        return 0;
    const int nBone = pObject->FindBoneByName("B_M_Root");
    int nApplied = 0;
    for (const auto& [name, pLip] : Lips) {
        const std::vector<RMLipKey>& keys = pLip->Keys.GetKeys();
        if (!pLip->HasStarted(nFrame) || keys.empty())
            continue;
        const float fTime = float(nFrame - pLip->nStartFrame) / RM_FRAME_RATE;
        // Past the end of the last key the lip no longer applies and is not counted.
        if (fTime > keys.back().fEnd)
            continue;
        pLip->bStarted = true;
        int nPreviousShape = 0, nShape = 0;
        float fWeight = 0;
        // Both ends of a key are included, so at a shared border the earlier key wins. In a gap
        // between keys none is found, and shape 0 is pushed for both layers.
        const auto key =
            std::find_if(keys.begin(), keys.end(), [&](const RMLipKey& key) { return key.fStart <= fTime && fTime <= key.fEnd; });
        if (key != keys.end()) {
            nShape = g_LipTable.GetShape(key->nPhoneme);
            // The first key has no predecessor, so the mouth starts from shape 0.
            nPreviousShape = key == keys.begin() ? 0 : g_LipTable.GetShape(key[-1].nPhoneme);
            float fLength = key->fEnd - key->fStart;
            const bool bLongSilence = key->nPhoneme == nSilence && fLength > 0.7f;   // the mouth closes soon and stays so
            if (bLongSilence)
                fLength = 0.3f;
            // A key without length would divide by zero; with 0.001 the weight is 0 at its only
            // instant.
            const float u = (fTime - key->fStart) / (fLength > 0 ? fLength : 0.001f);
            // An ordinary key eases in and out: 0.05 s into one of 0.2 s, u is 0.25 and the weight
            // about 0.156. A long silence follows a square instead: after 0.15 s u is 0.5 and the
            // weight 0.25. Its u passes 1 after 0.3 s, which is why the next line caps the weight.
            fWeight = bLongSilence ? u * u : u >= 1 ? 1 : 3 * u * u - 2 * u * u * u;
            fWeight = fWeight < 0.0001f ? 0 : std::min(fWeight, 1.0f);
        }
        if (nBone != -1) {
            // The previous shape goes in at full weight and the new one over it, so the mouth
            // moves from one to the other as fWeight grows. The shape number serves as the frame
            // within animation 0.
            pObject->PushBlendAni(0, float(nPreviousShape), 1, nBone);
            pObject->PushBlendAni(0, float(nShape), fWeight, nBone);
        }
        ++nApplied;
    }
    return nApplied;
}

void CRMObject::ApplyCurrentAct()
{
    if (CTwAniObject* pObject = GetAniObject())
        pObject->PushCurrentAni(m_CurrentAct.nAnimation, m_CurrentAct.fFrame);
}

// Conversion

void CRMObject::ConvertTo40Fps()
{
    // The four record types differ, so a generic lambda stands in for four equal loops.
    const auto convert = [](auto& records) {
        for (const auto& [name, pTrack] : records)
            pTrack->ConvertTo40Fps();
    };
    convert(Acts);
    convert(Lips);
    convert(Faces);
    convert(Bones);
}

void CRMObject::AddDataFolderPrefix()
{
    if (!m_bFoldersPrefixed) {
        RMAddDataFolder(SkinFolder);
        RMAddDataFolder(AniFolder);
        m_bFoldersPrefixed = 1;
    }
    for (const auto& [name, pLip] : Lips)
        RMAddDataFolder(pLip->Folder);
    // A slot with neither skin nor folder is left empty, so that it does not gain a folder without
    // having a part.
    for (CRMObjectPart& part : Parts)
        if (!part.SkinName.IsEmpty() || !part.Folder.IsEmpty())
            RMAddDataFolder(part.Folder);
}
