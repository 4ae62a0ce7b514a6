#include "QmCameraObject.h"

#include "QmGameObject.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmKeptList.h"
#include "QmMenuManager.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "filesave.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "winfile.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

constexpr char CAMERA_FILE[] = "default.cam";
constexpr float NEAREST = 300, FARTHEST = 2000;
constexpr int LOWEST_PITCH = -220, HIGHEST_PITCH = 250;
const D3DXVECTOR3 UPWARDS(0, 1, 0);

CQmInput& Input() { return *CQmInput::GetInstance(); }

void Place(CTwCross& frame, const D3DXVECTOR3& position) { frame.SetPosition(position.x, position.y, position.z); }

/// Tells the event camera where the players' heroes are, and sets the field of view of the player's camera.
class Heroes : public CQmEventCamera::Target
{
public:
    explicit Heroes(int nCameraObject) : m_nCameraObject(nCameraObject) {}

    bool GetPosition(int nAttach, D3DXVECTOR3* pPosition) override
    {
        const CQmBaseObject* pHero =
            nAttach == 1 || nAttach == 2 ? ToObject(CQmWorld::GetInstance()->GetPlayerHandle(nAttach - 1)) : nullptr;
        if (pHero)
            *pPosition = pHero->m_Cross.GetPosition();
        return pHero != nullptr;
    }
    void SetFieldOfView(float fFOV) override
    {
        if (CTwCamera* pCamera = Kernel().GetCamera(m_nCameraObject))
            pCamera->SetFOVLogic(fFOV);
    }

private:
    const int m_nCameraObject;
};

}

CQmCameraObject::CQmCameraObject(const CTwCross* pFrame)
    : CQmBaseObject(pFrame), m_vEye(m_Cross.GetPosition()), m_vSmoothEye(m_vEye), m_vSteadyPlace(m_vEye)
{}

CQmCameraObject::~CQmCameraObject()
{
    KeepView();
    if (!m_bFlightsChanged || World().m_Input.bEditsReplayed)
        return;
    World().m_UnsavedFlights.clear();
    for (int i = 0; i < CQmEventCamera::EVENT_CAM_MAX; ++i)
        World().m_UnsavedFlights.push_back(std::move(m_pEventCamera->GetSequence(i)));
}

CSmartPtr CQmCameraObject::GetCameraHandle(int n) { return World().m_hCamera[n]; }
CQmCameraObject* CQmCameraObject::GetCamera(int n) { return static_cast<CQmCameraObject*>(ToObject(World().m_hCamera[n])); }

int CQmCameraObject::Create(int nCamera, bool bSplit, int nPad)
{
    m_nObjectIndex = Kernel().CreateCameraObject(-1, bSplit ? nCamera * 0.505f : 0, 0, bSplit ? 0.495f : 1, 1, false);
    m_nPad = nPad;
    m_pTargetProvider = std::make_unique<Heroes>(m_nObjectIndex);
    m_pEventCamera = std::make_unique<CQmEventCamera>(m_pTargetProvider.get());
    LoadFlights();
    return m_nObjectIndex;
}

void CQmCameraObject::LoadFlights()
{
    if (const auto& flights = World().m_UnsavedFlights; !flights.empty()) {
        for (size_t i = 0; i < flights.size(); ++i)
            m_pEventCamera->SetSequence(int(i), flights[i]);
        return;
    }
    const std::string file = Kernel().GetFullName(CAMERA_FILE);
    const bool bLoaded = m_pEventCamera->Load(file.c_str());
    NoteFile(file.c_str(), bLoaded);
    if (!bLoaded && !TwFileExists(file.c_str()))   // a damaged one may still be mended
        TwAssert(m_pEventCamera->Save(file.c_str()), "0");
}

CTwCamera* CQmCameraObject::GetEngineCamera() const { return Kernel().GetCamera(m_nObjectIndex); }

/// It goes behind the new target: at once when it has followed nothing so far, else it glides there.
void CQmCameraObject::SetTarget(const CSmartPtr& hTarget)
{
    constexpr float fBehind = 100, fNear = 300;
    const CQmBaseObject* pOld = ToObject(m_hTarget);
    const CQmBaseObject* pTarget = ToObject(hTarget);
    m_bGlides = pOld != nullptr;
    m_hTarget = hTarget;
    if (!pTarget)
        return;
    const D3DXVECTOR3 back = pOld ? pOld->m_Cross.GetPosition() - pTarget->m_Cross.GetPosition() : D3DXVECTOR3(0, 0, 0);
    m_vAimBack = D3DXVec3Length(&back) < fNear ? m_vAimBack + back : D3DXVECTOR3(0, 0, 0);
    m_vEye = pTarget->m_Cross.GetPosition() + m_vAimBack - Axis(pTarget->m_Cross.m_ZVector) * fBehind;
}

void CQmCameraObject::Process()
{
    if (!IsFlown() && !m_bEventShot)
        Follow();
    if (IsFlown() && CQmInterfaceManager::GetInstance()->GetMenuManager()->GetTopScreenID() == -1) {   // in a menu the pads choose
        Fly();
        if (GetEditMode())
            Edit();
    }
    const bool bWaits = m_bFreeCam && !GetEditMode();   // an event shot, with the stage
    if (!bWaits)
        m_pEventCamera->Process();
    m_Cross = bWaits ? m_pEventCamera->GetWorkFrame() : m_pEventCamera->GetOutput();
    if (!IsFlown())
        m_vSteadyPlace = m_pEventCamera->GetWorkFrame().GetPosition();
}

void CQmCameraObject::Render()
{
    CQmBaseObject::Render();
    if (GetEditMode())
        DrawEditor();
}

template <class Function>
void CQmCameraObject::ChangeFlight(Function change)
{
    CTwCross& frame = m_pEventCamera->GetWorkFrame();
    if (!IsFlown())
        m_BeforeFlight = frame;
    change();
    if (!IsFlown())
        m_Cross = frame = m_BeforeFlight;   // heroes run by what it shows, from the next update on
}

void CQmCameraObject::SetFreeCam(bool bFree)
{
    ChangeFlight([&] { m_bFreeCam = bFree; });
}

/// The sticks move and turn the view, and two buttons lift and lower it.
void CQmCameraObject::Fly()
{
    constexpr float fAhead = 0.0015f, fAside = 0.0005f, fTurn = 0.0001f, fClimb = 10;
    CTwCross& frame = m_pEventCamera->GetWorkFrame();
    const POINT left = Input().GetStick(m_nPad, 0), right = Input().GetStick(m_nPad, 1);
    D3DXVECTOR3 position = frame.GetPosition() + Axis(frame.m_ZVector) * (left.y * fAhead) + Axis(frame.m_XVector) * (left.x * fAside);
    frame.RotateYaw(int(right.x * -fTurn));
    frame.RotatePitch(int(right.y * fTurn));
    if (!GetEditMode()) {                                    // there a camera may lie wherever its author wants it
        constexpr float fAboveGround = 120, fAround = 100;   // else steep ground reaches the edge of the picture and is cut away
        position +=
            Axis(frame.m_YVector) * (fClimb * (Input().IsButtonDown(m_nPad, BUTTON_BACK) - Input().IsButtonDown(m_nPad, BUTTON_CONFIRM)));
        for (const float x : {-fAround, 0.0f, fAround})
            for (const float z : {-fAround, 0.0f, fAround})
                position.y = std::max(position.y, Kernel().GetWorldHeight(position.x + x, position.z + z) + fAboveGround);
    }
    Place(frame, position);
    frame.m_YVector = {0, 1, 0, 0};
    frame.Orthonormalize();
    m_bViewMoved |= left.x != 0 || left.y != 0 || right.x != 0 || right.y != 0;
}

void CQmCameraObject::Turn(int* pYaw, bool* pMoved)
{
    constexpr float fPitchSpeed = 0.0001f, fYawSpeed = 0.0003f;
    *pMoved = Input().IsButtonDown(m_nPad, INPUT_STICK_RIGHT) && !Input().IsButtonDown(m_nPad, BUTTON_COMMAND);
    if (!*pMoved)
        return;
    const POINT stick = Input().GetStick(m_nPad, 1);
    if (stick.y > 0 && m_fRise > 0) {   // it lies on the ground, and rises from there at once
        constexpr float fPitchPerRadian = 512 / 3.14159265f;
        m_nPitch += int(m_fRise * fPitchPerRadian);
        m_fRise = 0;
    }
    m_nPitch = std::clamp(m_nPitch + int(stick.y * fPitchSpeed), LOWEST_PITCH, HIGHEST_PITCH);
    *pYaw = int(stick.x * -fYawSpeed);
}

void CQmCameraObject::Zoom()
{
    constexpr int nLongPress = 30;
    constexpr float fStep = 10;
    if (Input().GetButton(m_nPad, BUTTON_ZOOM_IN) > nLongPress)
        m_fDistance -= fStep;
    if (Input().GetButton(m_nPad, BUTTON_ZOOM_OUT) > nLongPress)
        m_fDistance += fStep;
    m_fDistance = std::clamp(m_fDistance, NEAREST, FARTHEST);
}

void CQmCameraObject::LookAhead(const D3DXVECTOR3& vPlace)
{
    constexpr int nPitch = 20;   // shows the horizon, over the heads of those who stand around him
    if (m_nAheadUpdates <= 0) {
        m_nWantedLift = std::max(m_nPitch - nPitch, 0);
        m_bTurnsAhead = true;
    }
    m_vAhead = vPlace;
    m_nAheadUpdates = 2;
}

/// The next step of the turn.
int CQmCameraObject::TurnAhead(const CTwCross& view)
{
    constexpr int nStep = 3;
    constexpr float fNearEnough = 0.05f;
    const D3DXVECTOR3 way = m_vAhead - view.GetPosition();
    const D3DXVECTOR4 &front = view.m_ZVector, &right = view.m_XVector;
    const float fAngle = std::atan2(way.x * right.x + way.z * right.z, way.x * front.x + way.z * front.z);
    m_bTurnsAhead = std::abs(fAngle) > fNearEnough;
    return !m_bTurnsAhead ? 0 : fAngle > 0 ? -nStep : nStep;
}

/// Where to glide next on the way from one place beside the aim to another: round it, an eighth of a turn at most, since the
/// shortest way to the opposite side leads over its head.
static D3DXVECTOR3 GetNextPlace(const D3DXVECTOR3& vFrom, const D3DXVECTOR3& vTo, const D3DXVECTOR3& vAim)
{
    const float fEighth = std::sqrt(0.5f);   // its sine and cosine
    const D3DXVECTOR3 from = vFrom - vAim, to = vTo - vAim;
    if (from.x * to.x + from.z * to.z >= fEighth * std::hypot(from.x, from.z) * std::hypot(to.x, to.z))
        return vTo;
    const float fSide = from.z * to.x < from.x * to.z ? -1.0f : 1.0f;
    return vAim + D3DXVECTOR3((from.x + from.z * fSide) * fEighth, to.y, (from.z - from.x * fSide) * fEighth);
}

namespace {

/// An eye that looks at an aim from a distance and a side. It rises round the aim, so it comes no nearer.
struct Sight
{
    D3DXVECTOR3 vAim, vSide;   // the second is level and of length 1
    float fDistance;
    const CQmTroopObject* pTroop = nullptr;   // knows the bridges near the aim

    /// A bridge below the aim hides it like the ground.
    float GetGround(const D3DXVECTOR3& v) const
    {
        const float fTerrain = Kernel().GetWorldHeight(v.x, v.z);
        float fTop;
        return pTroop && pTroop->IsInAnyArea(v.x, v.z, &fTop) && fTop < vAim.y ? std::max(fTerrain, fTop) : fTerrain;
    }

    D3DXVECTOR3 GetEye(float fAngle) const
    {
        return vAim + vSide * (std::cos(fAngle) * fDistance) + D3DXVECTOR3(0, std::sin(fAngle) * fDistance, 0);
    }

    /// Whether the ground stays below the way from the eye to a place this far from the aim. There the knees of who stands at the aim
    /// are to be seen, and the ground must not reach the edge of the picture next to the eye, where it would be cut away.
    bool IsClear(float fAngle, float fNearest) const
    {
        constexpr float fBelowAim = 90, fBelowEye = 50, fHalfWidth = 40, fStep = 25;
        const D3DXVECTOR3 eye = GetEye(fAngle), way = (vAim - eye) / fDistance;
        for (float fAway = 0; fAway < fDistance - fNearest; fAway += fStep) {
            const float fShare = fAway / fDistance, fWidth = fHalfWidth * (1 - fShare);
            const D3DXVECTOR3 place = eye + way * fAway, across(vSide.z * fWidth, 0, -vSide.x * fWidth);
            const float fLowest = place.y - fBelowEye - (fBelowAim - fBelowEye) * fShare;
            for (const D3DXVECTOR3& v : {place, place - across, place + across})
                if (GetGround(v) > fLowest)
                    return false;
        }
        return true;
    }

    /// The lowest angle from this one upwards under which the way is clear.
    float Rise(float fAngle, float fNearest) const
    {
        constexpr float fSteepest = 1.4f;
        constexpr int nHalvings = 12;
        if (IsClear(fAngle, fNearest))
            return fAngle;
        float fHigh = std::max(fAngle, fSteepest);
        for (int i = 0; i < nHalvings; ++i) {
            const float fMiddle = (fAngle + fHigh) / 2;
            (IsClear(fMiddle, fNearest) ? fHigh : fAngle) = fMiddle;
        }
        return fHigh;
    }

    /// The angles under which a unit hides the head of who stands at the aim; empty when it stands aside.
    std::pair<float, float> GetHidden(const CQmGameObject& unit) const
    {
        constexpr float fHead = 15, fNearest = 30, fHalfWidth = 40;
        const D3DXVECTOR3 place = unit.m_Cross.GetPosition() - vAim;
        const float fBefore = place.x * vSide.x + place.z * vSide.z, fBeside = std::abs(place.x * vSide.z - place.z * vSide.x);
        if (fBefore <= fNearest || fBeside >= fHalfWidth)
            return {};
        return {std::atan2(place.y, fBefore), std::atan2(place.y + unit.m_vBoxSize.y - fHead, fBefore)};
    }
};

/// The angle, or the next higher one under which nobody hides the target. Who stands on a tower is above the way that he would hide.
float LookOverMen(const Sight& sight, float fAngle, const CSmartPtr& hTarget)
{
    CQmKeptList<CSmartPtr> near;
    CQmKeptList<std::pair<float, float>> hidden;
    CQmWorld::GetInstance()->GetUnitsInRange(sight.vAim, sight.fDistance, near);
    for (const CSmartPtr& hUnit : near) {
        CQmGameObject& unit = *ToUnit(hUnit);
        const bool bTarget = hUnit == hTarget || unit.m_Horse == hTarget;
        if (!bTarget && !unit.IsOutOfBattle() && unit.m_nUnitKind != UNIT_FLYING)
            hidden.push_back(sight.GetHidden(unit));
    }
    std::sort(hidden.begin(), hidden.end());
    for (const auto& [fLow, fHigh] : hidden)
        if (fLow <= fAngle && fLow < fHigh)
            fAngle = std::max(fAngle, fHigh);
    return fAngle;
}

}

/// Over a hill between them it rises softly until it sees the aim; out of the ground at once. Over men it rises more slowly than they
/// pass by, so that it stays calm in a throng.
D3DXVECTOR3 CQmCameraObject::RiseIntoView(const D3DXVECTOR3& vPlace, const D3DXVECTOR3& vAim)
{
    constexpr float fShare = 0.1f, fShareOverMen = 0.05f, fFastestOverMen = 0.01f, fBeforeEye = 150;
    const float fHighestOverMen = m_nLift > 0 ? 0.35f : 0.8f;   // what strikes far ahead stays in the picture
    const D3DXVECTOR3 way = vPlace - vAim;
    const float fAside = std::max(std::hypot(way.x, way.z), 1.0f);
    const CQmGameObject* pUnit = ToUnit(m_hTarget);
    const CQmTroopObject* pTroop = pUnit ? ToTroop(pUnit->GetFighter().m_Troop) : nullptr;
    const Sight sight{vAim, {way.x / fAside, 0, way.z / fAside}, D3DXVec3Length(&way), pTroop};
    const float fChosen = std::atan2(way.y, fAside);
    const float fOverGround = sight.Rise(fChosen, 0);   // men stand on it: below it nobody would hide him
    const float fOverMen = std::min(LookOverMen(sight, fOverGround, m_hTarget), fHighestOverMen);
    m_fRise += (fOverGround - fChosen - m_fRise) * (m_bGlides ? fShare : 1);
    m_fRiseOverMen +=
        std::clamp((std::max(fOverMen - fOverGround, 0.0f) - m_fRiseOverMen) * fShareOverMen, -fFastestOverMen, fFastestOverMen);
    return sight.GetEye(sight.Rise(fChosen + m_fRise + m_fRiseOverMen, sight.fDistance - fBeforeEye));
}

/// Stays behind the target, on the side from which it saw it last, and in view of it.
void CQmCameraObject::Follow()
{
    constexpr float fShoulders = 140, fSmoothStep = 20, fFieldOfView = 0.4f, fUsualDistance = 1000, fSlide = 0.1f;
    constexpr float fLevel = 0.17f, fTiltPerLift = 0.006f, fMostTilt = 0.12f;   // while it looks ahead, he stands lower in the picture
    int nYaw = 0;
    bool bMoved = false;
    Turn(&nYaw, &bMoved);
    Zoom();
    GetEngineCamera()->SetFOVLogic(fFieldOfView);
    if (!m_pEventCamera->IsPlaying() && m_pEventCamera->GetSway() != 0)
        m_pEventCamera->SetSway(0);   // of an ability's shot
    const CQmBaseObject* pTarget = ToObject(m_hTarget);
    if (!pTarget)
        return;

    const D3DXVECTOR3 slide = m_vAimBack * fSlide;
    m_vAimBack -= slide;
    m_vEye -= slide;
    const D3DXVECTOR3 aim = pTarget->m_Cross.GetPosition() + m_vAimBack + D3DXVECTOR3(0, fShoulders, 0);
    CTwCross view;
    view.SetPosition(m_vEye.x, aim.y, m_vEye.z);
    view.LookAt(aim, &UPWARDS);
    if (--m_nAheadUpdates <= 0)
        m_nWantedLift = 0;
    m_bTurnsAhead = m_bTurnsAhead && m_nAheadUpdates > 0 && !bMoved;
    view.RotateYawMatrix(m_bTurnsAhead ? TurnAhead(view) : nYaw);
    // However near or steeply above him it is: who runs sideways would circle round it.
    m_vEye = aim - Axis(view.m_ZVector) * std::max(m_fDistance, fUsualDistance);
    m_nLift += std::clamp(m_nWantedLift - m_nLift, -1, 1);
    view.RotatePitch(m_nPitch - m_nLift);
    const D3DXVECTOR3 eye = aim - Axis(view.m_ZVector) * m_fDistance;

    const D3DXVECTOR3 lag = GetNextPlace(m_vSmoothEye, eye, aim) - m_vSmoothEye;
    const float fDistance = D3DXVec3Length(&lag);
    if (bMoved || !m_bGlides || fDistance <= fSmoothStep) {
        m_vSmoothEye = eye;
    } else {
        D3DXVECTOR3 side = m_vSmoothEye + lag * (fSmoothStep / fDistance) - aim;
        D3DXVec3Normalize(&side, &side);
        m_vSmoothEye = aim + side * m_fDistance;
    }
    CTwCross& frame = m_pEventCamera->GetWorkFrame();
    Place(frame, RiseIntoView(m_vSmoothEye, aim));
    m_bGlides = true;
    const float fHigh = (frame.GetPosition().y - aim.y) / m_fDistance;
    const float fTilt = std::clamp(fHigh - fLevel, 0.0f, std::min(m_nLift * fTiltPerLift, fMostTilt));
    frame.LookAt(aim + D3DXVECTOR3(0, m_fDistance * fTilt, 0), &UPWARDS);
}

// Event cameras

bool CQmCameraObject::IsEventControlled() const { return GetEditMode() || m_bEventShot; }
bool CQmCameraObject::GetEditMode() const { return m_pEventCamera->GetEditMode(); }
void CQmCameraObject::Shake(int nUpdates, float fAmplitude, int nAxes) { m_pEventCamera->StartQuake(nUpdates, fAmplitude, nAxes); }

/// A failure is told where it is seen. The file holds the flights of all maps, so it is not replaced by what was made without them.
void CQmCameraObject::SaveEventCamera()
{
    KeepView();
    const std::string file = Kernel().GetFullName(CAMERA_FILE);
    std::string failure;
    SaveSet set(file.c_str());
    const bool bWritten = m_pEventCamera->Save(file.c_str());
    if (bWritten && !set.GetUnseenFiles().empty())
        failure = " is damaged, or was changed meanwhile.\nMove it away, then save again.";
    else if (!bWritten || !set.Commit())
        failure = " cannot be written:\n" + GetErrorText(GetLastError());
    if (!failure.empty()) {
        CQmInterfaceManager::GetInstance()->ShowNotice(CAMERA_FILE + failure);
        return;
    }
    m_bFlightsChanged = false;
    World().m_UnsavedFlights.clear();
}

void CQmCameraObject::SetEditMode(bool bEdit)
{
    KeepView();
    m_pEventCamera->Stop();   // the stage's flight before, the tested one after
    ChangeFlight([&] { m_pEventCamera->SetEditMode(bEdit); });
    m_nEditStatus = m_pEventCamera->GetStatusCount();   // a selected one would take the view from which the editor is opened
}

// While a flight is edited, the stage plays none: it would take the place of that one.

/// Nor does it take the place of the mission's shot, which goes on. Not every ability has one.
void CQmCameraObject::PlayEventSequence(int nSequence)
{
    if (!IsEventControlled() && m_pEventCamera->HasStatus(nSequence))
        m_pEventCamera->Play(nSequence);
}

bool CQmCameraObject::PlayEventCamera(int nSequence)
{
    if (!m_pEventCamera->HasStatus(nSequence))
        return false;
    if (GetEditMode())
        return true;
    if (!m_bSaved) {
        m_SavedCross = m_pEventCamera->GetWorkFrame();
        m_fSavedFOV = GetEngineCamera()->GetFOVLogic();
        m_fSavedSway = m_pEventCamera->GetSway();
        m_bSaved = true;
    }
    m_pEventCamera->Play(nSequence);
    m_bEventShot = true;
    return true;
}

void CQmCameraObject::ResetEventCamera()
{
    if (m_bSaved && !GetEditMode()) {
        m_pEventCamera->Stop();
        m_pEventCamera->GetWorkFrame() = m_SavedCross;
        GetEngineCamera()->SetFOVLogic(m_fSavedFOV);
        m_pEventCamera->SetSway(m_fSavedSway);
    }
    m_bSaved = m_bEventShot = false;
}
