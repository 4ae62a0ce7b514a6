#include "QmHeroObject.h"

#include "ASSignals.h"
#include "QmAbilityManager.h"
#include "QmCameraObject.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twani.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int ANY_BUTTON = 16;
constexpr int ORB_LEVELS_OF_ABILITY = 3;

// Animations that only heroes have
enum
{
    ANI_HOLD = 12,   // index 19
    ANI_AIR_ATTACK_1 = 13,
    ANI_ORB = 15,   // index 0 a burst begins, 1 it ends, 2 the ability
    ANI_JUMP = 16,
    ANI_AIR_ATTACK_2 = 17
};

bool IsAirAttack(int nType) { return nType == ANI_AIR_ATTACK_1 || nType == ANI_AIR_ATTACK_2; }
bool IsJump(int nType) { return nType == ANI_JUMP || IsAirAttack(nType); }

void SendEffect(int nEffect, int nMsg)
{
    if (g_pFXManager)
        g_pFXManager->SendFXMessage(nEffect, nMsg);
}

}

int CQmHeroObject::s_nOrbBursts = 0;

CQmHeroObject::CQmHeroObject(const CTwCross* pFrame) : CQmGameObject(pFrame), m_nAbilityKind(ABILITY_METEOR_SHOWER)
{
    m_nUnitKind = UNIT_HERO;
}

CQmHeroObject::~CQmHeroObject()
{
    if (m_nOrbBurst > 0)
        --s_nOrbBursts;
    SendEffect(m_nOrbEffect, FXMSG_FINISH);
    SendEffect(m_nTrailFX, FXMSG_FINISH);
}

void CQmHeroObject::Initialize(int nUnitIndex, int nTeam, int nForce, const CSmartPtr& hTroop, float fMinScale, float fMaxScale)
{
    CQmGameObject::Initialize(nUnitIndex, nTeam, nForce, hTroop, fMinScale, fMaxScale);
    if (!g_pFXManager)
        return;
    m_nOrbEffect = g_pFXManager->Create(FX_SCREEN_MOTION_BLUR);
    m_nTrailFX = g_pFXManager->Create(FX_SIMPLE_TRAIL);
    SendEffect(m_nOrbEffect, FXMSG_INIT);
    SendEffect(m_nTrailFX, FXMSG_INIT);
}

float CQmHeroObject::GetSpeed() { return m_nOrbBurst > 0 && m_nAniType == ANI_RUN ? 1.5f : m_fSpeed; }

void CQmHeroObject::PushNeighbours()
{
    constexpr float fStrength = 5;
    constexpr int nHorse = 130;   // from its middle to its head
    if (IsClimbing())
        return;   // the horse waits until he is down
    FindNeighbours(nHorse);
    PushNeighboursBy(fStrength, nHorse);
}

bool CQmHeroObject::CanBeHitBy(const CSmartPtr& hAttacker)
{
    return !g_QMGameData.bGod && m_nOrbBurst <= 0 && m_nAniType != ANI_DODGE && CQmGameObject::CanBeHitBy(hAttacker);
}

void CQmHeroObject::OnAnimationEnd()
{
    if (m_nAniType == ANI_FLINCH && !IsMounted() && IsInAir()) {
        m_fFrame = m_fPrevFrame;   // who was struck in a jump doesn't run before he lands
        return;
    }
    if (m_Press && GetFrameCount() >= m_Press->nKeptUntil)
        m_Press.reset();
    m_nLoopCount = 0;
    m_nButtonCount = {};
    CQmGameObject::OnAnimationEnd();
}

// Input

intptr_t CQmHeroObject::ProcessMessage(int nMsg, intptr_t p1, intptr_t, intptr_t)
{
    if (IsDead())
        return 0;
    const bool bReleased = nMsg & INPUT_RELEASED;
    const int nButton = nMsg & ~INPUT_RELEASED;
    if (nButton == INPUT_STICK_LEFT)
        OnStick(bReleased ? nullptr : reinterpret_cast<const int*>(p1));
    else if (!bReleased && nButton < PAD_BUTTONS)   // the other stick is no button: he strikes while his player looks around
        OnButton(nButton);
    return 1;
}

/// He needn't rise from a jump before he runs on, but a diving cut strikes first.
bool CQmHeroObject::HasLanded()
{
    if (!IsJump(m_nAniType) || IsInAir())
        return false;
    const auto& signals = m_pSignalData->GetSignals(m_nAniIndex).m_pSignal;
    return std::none_of(signals.begin(), signals.end(), [&](const ASSignal& signal) {
        const int nBlow = signal.m_nType == SIGNAL_WEAPON_HIT ? signal.GetInt(SIGNAL_FRAMES) : 0;
        return (nBlow > 0 || signal.m_nType == SIGNAL_JUMP) && m_fFrame < signal.m_nFrame + nBlow;
    });
}

void CQmHeroObject::OnStick(const int* pStick)
{
    if (HasAniFlag(0) || (pStick && HasLanded())) {
        if (!pStick) {
            ChangeAnimation(ANI_STAND, 0, 0, false);
            return;
        }
        const int nRun = m_pUnitInfo->FindAni(ANI_RUN, 0, 0);
        ChangeAnimation(IsHeldUp(GetMoveSpeed(nRun)) ? ANI_STAND : ANI_RUN, 0, 0, false);
        MoveByDirection(pStick, m_nPlayer);
        MoveForward(GetSpeed() * GetMoveSpeed(nRun));
    } else {
        constexpr float fAhead = 0.6f;   // cosine: in the air he steers only forwards
        const bool bInAir = IsJump(m_nAniType) && IsInAir();
        D3DXVECTOR3 direction;
        const D3DXVECTOR3 front = GetFront();
        if (!bInAir || !pStick || !GetStickDirection(pStick, m_nPlayer, &direction) || D3DXVec3Dot(&direction, &front) <= fAhead)
            return;
        MoveForward(GetSpeed() * GetMoveSpeed(m_nAniIndex));
    }
}

/// What is pressed in the last half second of an animation is for the next one; who wants to dismount waits until his horse stands.
void CQmHeroObject::OnButton(int nButton)
{
    constexpr int nHalfSecond = 30, nUntilItStands = 60;
    if (nButton == BUTTON_CONFIRM && (IsClimbing() || (IsMounted() ? ClimbDown() : ClimbUp())))
        return;
    if (nButton == BUTTON_BACK && m_nOrbLevel > 0 && m_nOrbBurst <= 0)
        UseOrb();
    ++m_nButtonCount[nButton];
    m_Press = {nButton, GetFrameCount() + (nButton == BUTTON_CONFIRM && IsMounted() ? nUntilItStands : nHalfSecond)};
}

// Riding

bool CQmHeroObject::ClimbUp()
{
    constexpr float fReach = 150;
    std::vector<CSmartPtr> units;
    World().GetUnitsInRange(GetPosition(), fReach, units);
    for (const CSmartPtr& hUnit : units) {
        CQmGameObject* pUnit = ToUnit(hUnit);
        if (!pUnit || !pUnit->AcceptRider(m_Handle, m_nPlayer))
            continue;
        m_Horse = hUnit;
        m_Press.reset();   // a jump just before; else he would get off again
        StepToStirrup(*pUnit);
        return true;
    }
    return false;
}

bool CQmHeroObject::ClimbDown()
{
    const CQmGameObject* pHorse = ToUnit(m_Horse);
    if (m_nAniType != ANI_STAND || !pHorse || pHorse->GetCurAniType() == ANI_HALT)
        return false;
    m_Cross.m_Position.y = GroundHeightAt(m_Cross.m_Position.x, m_Cross.m_Position.z);   // from now on the camera looks there
    if (!Dismount())
        return false;
    m_Press.reset();
    ChangeAnimation(ANI_MOUNT, 2, ANI_ATTR_RIDING, false);
    DropBlend();
    return true;
}

/// The horse carries him at once. Until he stands beside its saddle, he is seen on the way there, also if a blow throws him off.
void CQmHeroObject::StepToStirrup(const CQmGameObject& horse)
{
    constexpr float fFullTurn = 1024;
    const D3DXVECTOR3 front = GetFront(), ahead(horse.m_Cross.m_ZVector), right(horse.m_Cross.m_XVector);
    const D3DXVECTOR3 way = GetPosition() - horse.m_Cross.GetPosition();
    m_vBodyBefore = GetPosition() + D3DXVECTOR3(0, GetBody().y, 0);
    m_fTurnBefore = -std::atan2(D3DXVec3Dot(&front, &right), D3DXVec3Dot(&front, &ahead)) * fFullTurn / (2 * D3DX_PI);
    m_nStepsToStirrup = STEPS_TO_STIRRUP;
    ChangeAnimation(ANI_MOUNT, D3DXVec3Dot(&way, &right) > 0 ? 1 : 0, ANI_ATTR_RIDING, false);
}

/// Where the present animation has his body.
D3DXVECTOR3 CQmHeroObject::GetBody()
{
    D3DXVECTOR3 body(0, 0, 0);
    if (const CTwAni* pAni = GetAni())
        pAni->GetRootPosition(m_nAniIndex, m_fFrame, &body);
    return body;
}

void CQmHeroObject::UpdateMatrix()
{
    const CTwCross saddle = m_Cross;
    if (m_nStepsToStirrup > 0) {
        const float fShare = float(m_nStepsToStirrup) / STEPS_TO_STIRRUP;
        m_Cross.RotateYaw(int(m_fTurnBefore * fShare));
        const D3DXVECTOR3 body = GetBody(), seen = GetPosition() + Axis(m_Cross.m_XVector) * body.x + Axis(m_Cross.m_YVector) * body.y +
                                                   Axis(m_Cross.m_ZVector) * body.z;
        const D3DXVECTOR3 place = GetPosition() + (m_vBodyBefore - seen) * fShare;
        m_Cross.SetPosition(place.x, place.y, place.z);
    }
    CQmGameObject::UpdateMatrix();
    m_Cross = saddle;
}

// Orbs

void CQmHeroObject::UseOrb()
{
    if (m_nOrbLevel >= ORB_LEVELS_OF_ABILITY) {
        ChangeAnimation(ANI_ORB, 2, 0, false);
        return;
    }
    ++s_nOrbBursts;
    m_nOrbBurst = ORB_BURST_LENGTH;
    SendEffect(m_nOrbEffect, FXMSG_PLAY);
    ChangeAnimation(ANI_ORB, 0, 0, false);
}

void CQmHeroObject::PostProcess()
{
    if (m_nOrbBurst > 0) {
        AddOrb(-1);
        if (--m_nOrbBurst == 0) {
            if (m_nAniType == ANI_STAND)   // it breaks off nothing that his player wants
                ChangeAnimation(ANI_ORB, 1, 0, false);
            SendEffect(m_nOrbEffect, FXMSG_STOP);
            --s_nOrbBursts;
        }
    }
    if (IsMounted() && IsPressed(BUTTON_CONFIRM))
        ClimbDown();
    CQmGameObject::PostProcess();
    if (m_nStepsToStirrup == 0 || --m_nStepsToStirrup > 0)
        return;
    if (const CQmGameObject* pHorse = ToUnit(m_Horse))
        pHorse->HangInSaddle(*this, true);
}

// Signals

void CQmHeroObject::HandleSignal(const ASSignal& signal)
{
    switch (signal.m_nType) {
    case SIGNAL_LINK:
    case SIGNAL_BURST_LINK:
        if (IsSignalHeld(signal) && (signal.m_nType == SIGNAL_BURST_LINK) == (s_nOrbBursts > 0))
            LinkCombo(signal);
        break;
    case SIGNAL_LOOP:
        if (IsSignalFrame(signal))
            LoopCombo(signal);
        break;
    case SIGNAL_HOLD_LOOP:
        if (IsSignalHeld(signal))
            HoldLoop(signal);
        break;
    case SIGNAL_PUSH_PROPS:
        if (IsSignalFrame(signal))
            PushProps(signal);
        break;
    case SIGNAL_ABILITY:
        if (IsSignalFrame(signal) && m_nOrbLevel >= ORB_LEVELS_OF_ABILITY) {
            World().StartAbility(m_nAbilityKind, m_Handle);
            m_nOrbLevel -= ORB_LEVELS_OF_ABILITY;
        }
        break;
    default:
        CQmGameObject::HandleSignal(signal);
    }
}

/// Goes on to the next blow when its button was pressed in time, or is held long enough. In the air only the blows of a jump begin.
void CQmHeroObject::LinkCombo(const ASSignal& signal)
{
    const int nButton = signal.GetInt(LINK_BUTTON) - 1, nHoldTime = signal.GetInt(LINK_HOLD_TIME);
    if (m_Press && !IsPressed(nButton) && nButton != ANY_BUTTON)
        return;
    const int nHeld = CQmInput::GetInstance()->GetButton(m_nPlayer, nButton);
    if (nHoldTime > 0 ? nHeld <= nHoldTime : nButton == ANY_BUTTON ? nHeld > m_fFrame + 1 : !m_Press)
        return;
    const int nAni = signal.GetInt(LINK_ANIMATION) - 1, nType = nAni >= 0 ? m_pUnitInfo->GetAniType(nAni) : signal.GetInt(LINK_TYPE);
    if (!IsAirAttack(nType) && !IsMounted() && IsInAir())
        return;
    m_nButtonCount = {};
    m_Press.reset();
    if (nAni >= 0)
        SetAnimationIndex(nAni, true);
    else
        ChangeAnimation(nType, signal.GetInt(LINK_INDEX), IsMounted() ? ANI_ATTR_RIDING : 0, true);
    Aim();
}

/// Turns to the enemy who stands best where the stick points; a dodge leads just there.
void CQmHeroObject::Aim()
{
    constexpr float fReach = 300, fWidest = 0.5f;   // cosine
    const POINT stick = CQmInput::GetInstance()->GetStick(m_nPlayer, 0);
    const int direction[2] = {int(stick.x), int(stick.y)};
    D3DXVECTOR3 wanted = GetFront();
    const bool bSteered = GetStickDirection(direction, m_nPlayer, &wanted);
    if (!CQmCameraObject::GetCamera(m_nPlayer)) {
        m_vDesiredDir = bSteered ? D3DXVECTOR3(float(stick.x), 0, float(stick.y)) : D3DXVECTOR3(0, 0, 0);
        D3DXVec3Normalize(&m_vDesiredDir, &m_vDesiredDir);
        return;
    }
    std::vector<CSmartPtr> units;
    if (m_nAniType != ANI_DODGE)
        World().GetEnemyUnitsInRange(m_nTeam, GetPosition(), fReach, units);
    float fBest = fWidest;
    D3DXVECTOR3 target = wanted;
    for (const CSmartPtr& hUnit : units) {
        CQmGameObject* pUnit = ToUnit(hUnit);
        if (!pUnit || pUnit->IsOutOfBattle() || pUnit->GetUnitType() == UNIT_TYPE_HORSE)
            continue;
        D3DXVECTOR3 way = pUnit->m_Cross.GetPosition() - GetPosition();
        D3DXVec3Normalize(&way, &way);
        const float fFit = D3DXVec3Dot(&way, &wanted);
        if (fFit >= fBest) {
            fBest = fFit;
            target = D3DXVECTOR3(way.x, 0, way.z);
        }
    }
    D3DXVec3Normalize(&m_vDesiredDir, &target);
}

void CQmHeroObject::LoopCombo(const ASSignal& signal)
{
    const int nButton = signal.GetInt(LOOP_BUTTON) - 1;
    if (nButton < 0 || nButton >= PAD_BUTTONS ||
        m_nButtonCount[nButton] < signal.GetInt(LOOP_PRESSES) + signal.GetInt(LOOP_MORE_PRESSES) * m_nLoopCount)
        return;
    m_fFrame = float(signal.GetInt(LOOP_TO));
    m_nButtonCount[nButton] = 0;
    ++m_nLoopCount;
}

void CQmHeroObject::HoldLoop(const ASSignal& signal)
{
    if (CQmInput::GetInstance()->GetButton(m_nPlayer, signal.GetInt(HOLD_LOOP_BUTTON) - 1) != 0) {
        if (signal.GetInt(HOLD_LOOP_WHILE_HELD) != 0)
            m_fFrame = m_fPrevFrame = float(signal.GetInt(HOLD_LOOP_TO));
    } else if (signal.GetInt(HOLD_LOOP_WHILE_HELD) == 0) {
        CQmGameObject::HandleSignal(signal);
    }
}

void CQmHeroObject::PushProps(const ASSignal& signal)
{
    enum Which
    {
        BREAKABLE,
        DYNAMIC
    };
    constexpr float fLargestProp = 1000;
    constexpr int nHeavyBlow = 9;
    const float fReach = float(signal.GetInt(PUSH_REACH)), fWidest = std::cos(float(signal.GetInt(PUSH_HALF_ANGLE)));
    const int nWhich = signal.GetInt(PUSH_WHICH);
    const D3DXVECTOR3 front = GetFront();
    std::vector<CQmProp*> props;
    World().GetPropsInRange(GetPosition(), fReach + fLargestProp, props);
    for (CQmProp* pProp : props) {
        if ((nWhich == BREAKABLE && !pProp->IsBreakable()) || (nWhich == DYNAMIC && !pProp->IsDynamic()))
            continue;
        float fTop;
        if (signal.GetInt(PUSH_SPEED) < nHeavyBlow && pProp->GetHeightAt(GetPosition().x, GetPosition().z, &fTop))
            continue;   // lighter blows don't break the bridge that he stands on
        const D3DXVECTOR3 way = pProp->m_vPos - GetPosition();
        D3DXVECTOR3 direction;
        D3DXVec3Normalize(&direction, &way);
        if (D3DXVec3Length(&way) - pProp->m_fRadius >= fReach || D3DXVec3Dot(&direction, &front) <= fWidest)
            continue;
        if (signal.GetInt(PUSH_PARTICLE) != 0) {
            const D3DXVECTOR3 edge = pProp->m_vPos - direction * pProp->m_fRadius;
            D3DXMATRIX place;
            D3DXMatrixTranslation(&place, edge.x, edge.y + signal.GetInt(PUSH_PARTICLE_HEIGHT), edge.z);
            Kernel().CreateParticleObject(signal.GetInt(PUSH_PARTICLE), false, false, &place, 1, nullptr, true);
        }
        pProp->AddForce(direction * float(signal.GetInt(PUSH_SPEED)));
    }
}

// Grabbing

/// An orb, a horse or the mission may end the hold before the throw.
void CQmGrabHeroObject::PostProcess()
{
    CQmHeroObject::PostProcess();
    if (m_nAniIndex != m_nHoldAni)
        Release();
}

void CQmGrabHeroObject::HandleSignal(const ASSignal& signal)
{
    if (signal.m_nType != SIGNAL_THROW)
        CQmHeroObject::HandleSignal(signal);
    else if (IsSignalFrame(signal))
        Release();
}

void CQmGrabHeroObject::OnHitTarget(const CSmartPtr& hTarget)
{
    constexpr char szHeldBone[] = "Bip01 Spine1";
    const int nWeapon = m_Parts.GetWeapon();
    CQmGameObject* pTarget = ToUnit(hTarget);
    if (ToUnit(m_hHeld) || !pTarget || nWeapon == -1 || Kernel().SendObjectMessage(nWeapon, OBJMSG_GET_LINK_DUMMY_COUNT) == 0)
        return;
    m_hHeld = hTarget;
    m_nHeldBy = nWeapon;
    if (pTarget->IsMounted())
        pTarget->Dismount();
    pTarget->StartRagdoll();
    SetPhysicsPose(USED_BY_RAGDOLL, true);   // his weapon carries it
    const int nObject = pTarget->m_nObjectIndex;
    Kernel().SendObjectMessage(nObject, ANIMSG_SET_SIMULATION_MODE, 1);
    const intptr_t nBone = Kernel().SendObjectMessage(nObject, ANIMSG_FIND_BONE, intptr_t(szHeldBone));
    Kernel().SendObjectMessage(nObject, ANIMSG_SET_RAGDOLL_LINK_ACTOR, nBone);
    Kernel().SendObjectMessage(nWeapon, OBJMSG_LINK_OBJECT, 0, nObject);
    ChangeAnimation(ANI_HOLD, 19, 0, false);
    m_nHoldAni = m_nAniIndex;
    pTarget->ApplyDamage(DEADLY_ATTACK);   // else its troop would wait for it for ever
    pTarget->m_nDeathCount = 1;
    pTarget->DropOrb(m_Handle);
    ++m_nKillCount;
}

void CQmGrabHeroObject::OnHit(const HIT_RECORD& hit)
{
    Release();
    CQmHeroObject::OnHit(hit);
}

void CQmGrabHeroObject::Release()
{
    CQmGameObject* pHeld = ToUnit(m_hHeld);
    m_hHeld = {};
    if (!pHeld)
        return;
    pHeld->m_nRagdollState = RAGDOLL_LET_GO;
    Kernel().SendObjectMessage(m_nHeldBy, OBJMSG_UNLINK_OBJECT, pHeld->m_nObjectIndex, 0);
}
