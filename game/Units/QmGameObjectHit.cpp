// How units strike, are struck and die.
#include "QmGameObject.h"
#include "ASSignals.h"
#include "QmKeptList.h"
#include "QmOrb.h"
#include "QmProjectile.h"
#include "QmTroopObject.h"
#include "QmUnitAI.h"
#include "QmUtility.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "intbox3frustum.h"
#include "twani.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MAX_ORB = 499, ORBS_OF_LEVEL = 500, MAX_ORB_LEVEL = 5;

float Radians(int nDegrees) { return nDegrees * D3DX_PI / 180; }

}

bool CQmGameObject::CanBeHitBy(const CSmartPtr& hAttacker)
{
    if (!m_bEnable || m_nHP < 1 || m_pUnitSOX->nUnitType == UNIT_TYPE_HORSE || (m_Hit.nHold >= 1 && m_Hit.hAttacker == hAttacker))
        return false;
    return std::none_of(m_Strikers.begin(), m_Strikers.end(), [&](const STRIKER& s) { return s.hAttacker == hAttacker; });
}

void CQmGameObject::ForgetStrikers()
{
    --m_Hit.nHold;
    for (STRIKER& striker : m_Strikers)
        --striker.nHold;
    std::erase_if(m_Strikers, [](const STRIKER& s) { return s.nHold < 1; });
}

void CQmGameObject::OnHit(const HIT_RECORD& hit)
{
    if (!hit.pSignal)
        return;
    m_Hit = hit;
    m_HitSignal = *hit.pSignal;
    m_Hit.pSignal = &m_HitSignal;
}

// Striking

/// A horse tramples the enemies of its rider, who may have taken it from them, and goes only where he may.
const CQmGameObject& CQmGameObject::GetFighter() const
{
    const CQmGameObject* pRider = ToUnit(m_Rider);
    return pRider ? *pRider : *this;
}

/// Two dummies of the weapon, where they are at a frame of the blow.
bool CQmGameObject::GetWeaponPoints(WeaponPoints which, int nMatrix, D3DXVECTOR3* pBase, D3DXVECTOR3* pTip)
{
    const bool bCollision = which == BLADE_POINTS;
    const int nWeapon = m_Parts.GetWeapon();
    const int nCount =
        int(Kernel().SendObjectMessage(nWeapon, bCollision ? OBJMSG_GET_COLLISION_DUMMY_COUNT : OBJMSG_GET_BOOKING_DUMMY_COUNT));
    if (!TwAssert(nCount >= 2, bCollision ? "nCollisionCount>=2" : "nBookingCount >= 2") || nMatrix < 0 ||
        nMatrix >= int(m_pSignalData->m_Matrices.size()))
        return false;
    const D3DXMATRIX toWorld = m_pSignalData->m_Matrices[nMatrix] * m_Cross.GetMatrix();
    D3DXVECTOR3* const points[2] = {pBase, pTip};
    for (int i = 0; i < 2; ++i) {
        const auto* pDummy = reinterpret_cast<const D3DXVECTOR3*>(
            Kernel().SendObjectMessage(nWeapon, bCollision ? OBJMSG_GET_COLLISION_DUMMY : OBJMSG_GET_BOOKING_DUMMY, i));
        if (!pDummy)
            return false;
        D3DXVec3TransformCoord(points[i], pDummy, &toWorld);
    }
    return true;
}

float CQmGameObject::GetBodyReach()
{
    const CTwAni* pAni = GetAni();
    if (!pAni)
        return 0;
    const float fRoot = m_nUnitKind == UNIT_FLYING ? pAni->GetRootReach() : pAni->GetRootReachAside();   // others stay upright
    return fRoot + D3DXVec3Length(&m_vBoxSize) / 2;
}

/// Whether a blade, longer by the extension, meets the unit's body.
bool CQmGameObject::IsTouched(const D3DXVECTOR3& start, const D3DXVECTOR3& end, float fExtension)
{
    const CTwAni* pAni = GetAni();
    if (!pAni)
        return false;
    D3DXVECTOR3 direction;
    const D3DXVECTOR3 blade = end - start;
    D3DXVec3Normalize(&direction, &blade);
    const D3DXVECTOR3 along = blade + direction * fExtension, way = start + along * 0.5f - GetPosition();
    const float fNear = D3DXVec3Length(&along) / 2 + GetBodyReach() + 1;
    if (way.x * way.x + way.z * way.z > fNear * fNear)
        return false;   // most are: where the body is now takes longer to find out
    D3DXMATRIX body;
    pAni->GetRootMatrix(m_nAniIndex, m_fFrame, &body, m_nRootFlags);
    body = body * m_Cross.GetMatrix();
    TwOBB box;
    box.vCenter = D3DXVECTOR3(body.m[3]);
    for (int nAxis = 0; nAxis < 3; ++nAxis) {
        box.vAxis[nAxis] = D3DXVECTOR3(body.m[nAxis]);
        box.fExtent[nAxis] = m_vBoxSize[nAxis] * 0.5f;
    }
    return TestSegmentOBB(start, along, box);
}

int CQmGameObject::GetAttack() const
{
    TwAssert(m_pUnitSOX->nAttack <= 100, "0");
    return m_pUnitSOX->nAttack;
}

/// Enemies that a blade may meet on its way. blades: its base and tip at the start, and at the end of the way.
void CQmGameObject::FindTouchable(const D3DXVECTOR3 (&pBlades)[4], float fExtension, std::vector<CSmartPtr>& found) const
{
    constexpr float fReach = 1000;
    const auto [fLeft, fRight] = std::minmax({pBlades[0].x, pBlades[1].x, pBlades[2].x, pBlades[3].x});
    const auto [fFront, fBack] = std::minmax({pBlades[0].z, pBlades[1].z, pBlades[2].z, pBlades[3].z});
    const D3DXVECTOR3 middle((fLeft + fRight) / 2, 0, (fFront + fBack) / 2), position = GetPosition();
    const float fHalfSize = std::max(fRight - fLeft, fBack - fFront) / 2 + std::abs(fExtension) + World().m_fBodyReach + 1;
    const float fAside = std::max(std::abs(middle.x - position.x), std::abs(middle.z - position.z));
    if (fAside + fHalfSize < fReach)
        World().GetEnemyUnitsInRange(GetFighter().m_nTeam, middle, fHalfSize, found);
    else
        World().GetEnemyUnitsInRange(GetFighter().m_nTeam, position, fReach, found);
}

void CQmGameObject::SweepWeapon(const ASSignal& signal)
{
    constexpr float fStepsPerUnit = 0.005f;
    const int nFrame = int(m_fFrame - signal.m_nFrame);
    D3DXVECTOR3 base, tip;
    if (!GetWeaponPoints(BLADE_POINTS, nFrame + signal.GetInt(HIT_MATRIX), &base, &tip))
        return;
    if (IsSignalFrame(signal)) {
        m_vWeaponPoint[0] = base;
        m_vWeaponPoint[1] = tip;
    }
    const D3DXVECTOR3 oldBase = m_vWeaponPoint[0], oldTip = m_vWeaponPoint[1], travel = tip - oldTip;
    const int nSteps = 1 + int(fStepsPerUnit * D3DXVec3Length(&travel));
    const D3DXVECTOR3 baseStep = (base - oldBase) / float(nSteps), tipStep = travel / float(nSteps);

    CQmKeptList<CSmartPtr> targets;
    FindTouchable({oldBase, oldTip, base, tip}, float(signal.GetInt(HIT_REACH)), targets);
    for (const CSmartPtr& hTarget : targets) {
        CQmGameObject* pTarget = ToUnit(hTarget);
        if (!pTarget || !pTarget->CanBeHitBy(m_Handle))
            continue;
        for (int nStep = 1; nStep <= nSteps; ++nStep)
            if (pTarget->IsTouched(oldBase + baseStep * float(nStep), oldTip + tipStep * float(nStep), float(signal.GetInt(HIT_REACH)))) {
                Strike(pTarget, signal, signal.GetInt(SIGNAL_FRAMES) - nFrame, signal.GetInt(HIT_NOTIFIES) != 0);
                break;
            }
    }
    m_vWeaponPoint[0] = base;
    m_vWeaponPoint[1] = tip;
}

void CQmGameObject::Strike(CQmGameObject* pTarget, const ASSignal& signal, int nHold, bool bNotify)
{
    if (m_nUnitKind != UNIT_FLYING && World().IsWallBetween(GetPositionXZ(), pTarget->GetPositionXZ()))
        return;
    pTarget->OnHit({m_Handle, &signal, nHold, GetAttack()});
    if (bNotify)
        OnHitTarget(pTarget->GetHandle());
}

void CQmGameObject::HitArea(const ASSignal& signal)
{
    const float fInnerRing = float(signal.GetInt(HIT_INNER_RING)), fReach = float(signal.GetInt(HIT_RADIUS));
    const float fTurn = Radians(signal.GetInt(HIT_TURN)), fHalfAngle = Radians(signal.GetInt(HIT_HALF_ANGLE));
    const D3DXVECTOR3 position = GetPosition(), front = GetFront();
    const D3DXVECTOR3 aim(front.x * std::cos(fTurn) - front.z * std::sin(fTurn), 0, front.x * std::sin(fTurn) + front.z * std::cos(fTurn));

    CQmKeptList<CSmartPtr> targets;
    World().GetEnemyUnitsInRange(GetFighter().m_nTeam, position, fReach, targets);
    for (const CSmartPtr& hTarget : targets) {
        CQmGameObject* pTarget = ToUnit(hTarget);
        if (!pTarget || hTarget == m_Rider || !pTarget->CanBeHitBy(m_Handle))
            continue;
        const D3DXVECTOR3 place = pTarget->GetPosition();
        D3DXVECTOR3 way(place.x - position.x, 0, place.z - position.z);
        if (D3DXVec3Length(&way) >= fInnerRing && signal.GetInt(HIT_HALF_ANGLE) != 0) {
            D3DXVec3Normalize(&way, &way);
            if (std::cos(fHalfAngle) >= D3DXVec3Dot(&way, &aim))
                continue;
        }
        const D3DXVECTOR3 from(place.x, position.y + signal.GetInt(HIT_LOW), place.z),
            to(place.x, position.y + signal.GetInt(HIT_HIGH), place.z);
        if (pTarget->IsTouched(from, to, 0))
            Strike(pTarget, signal, 1, signal.GetInt(HIT_AREA_NOTIFIES) != 0);
    }
}

CSmartPtr CQmGameObject::FindNearestEnemy(float fRange) const
{
    CQmKeptList<CSmartPtr> found;
    World().GetUnitsInRange(GetPosition(), fRange, found);
    CSmartPtr hNearest;
    float fNearest = fRange;
    for (const CSmartPtr& hUnit : found) {
        CQmGameObject& unit = *ToUnit(hUnit);
        const float fDistance = GetGroundDistance(unit.GetPosition(), GetPosition());
        if (unit.m_nForce == m_nForce || !unit.CanBeHitBy(m_Handle) || fDistance >= fNearest)
            continue;
        hNearest = hUnit;
        fNearest = fDistance;
    }
    return hNearest;
}

/// Somebody of the troop that his own one attacks. The crew of a tower has no orders: it takes who is nearest.
CSmartPtr CQmGameObject::ChooseMissileTarget() const
{
    constexpr float fCrewRange = 2000;
    const CQmTroopObject* pTroop = ToTroop(m_Troop);
    if (pTroop && pTroop->IsCrew())
        return FindNearestEnemy(fCrewRange);
    const CQmTroopObject* pTargets = pTroop ? ToTroop(pTroop->GetTarget()) : nullptr;
    const int nLive = pTargets ? pTargets->GetLiveUnitCount() : 0;
    if (nLive == 0)
        return {};
    int nDraw = int(RandomInt(nLive));
    for (const CSmartPtr& hUnit : pTargets->m_UnitList) {
        const CQmGameObject* pUnit = ToUnit(hUnit);
        if (pUnit && pUnit->m_nHP > 0 && pUnit->m_nUnitKind != UNIT_HORSE && nDraw-- == 0)
            return hUnit;
    }
    return {};
}

void CQmGameObject::FireMissile(const ASSignal& signal)
{
    const CSmartPtr hTarget = ChooseMissileTarget();
    const ASData::PartList* pMissiles = m_Parts.GetList(signal.GetInt(PART_NUMBER));
    if (!hTarget || !pMissiles)
        return;
    const CTwCross frame = GetFrameAt(signal, MISSILE_PLACE);
    const int nSkin = Kernel().ShareSkin(pMissiles->partNames[0].c_str());
    static_cast<CQmProjectile*>(ToObject(CreateGameObject<CQmProjectile>(&frame)))->Launch(nSkin, m_Handle, hTarget);
    Kernel().ReleaseSkin(nSkin);
}

// Being struck

void CQmGameObject::ResolveHit()
{
    if (!m_Hit.pSignal || m_nAniType == ANI_DODGE)   // a blow of the moment before misses him, too
        return;
    const ASSignal& signal = m_HitSignal;
    CQmGameObject* pAttacker = ToUnit(m_Hit.hAttacker);
    const int nAttribute = pAttacker ? FaceAttacker(*pAttacker) : 0;
    if (ApplyDamage(signal.GetInt(HIT_DAMAGE) + m_Hit.nAttack)) {
        if (CQmTroopObject* pTroop = pAttacker ? ToTroop(pAttacker->GetFighter().m_Troop) : nullptr)
            pTroop->NotifyAttacked(m_Hit.bShot, m_Handle);
        if (pAttacker && m_pCorrelation) {
            const HIT_INFO hit{m_Hit.hAttacker, signal.GetInt(HIT_DAMAGE)};
            m_pCorrelation->Apply(CORRELATION_HIT, &hit);
        }
    } else if (m_pCorrelation) {
        m_pCorrelation->Clear(CORRELATION_ALL);
    }
    m_nFollowCountdown = -1;   // who is struck on the way to his place isn't stuck
    React(signal, pAttacker, nAttribute);
    PlaySpark(signal, pAttacker);
    m_Hit.pSignal = nullptr;
    if (m_Hit.nHold > 0)   // a hit that another one replaced doesn't count: that swing may still hit
        m_Strikers.push_back({m_Hit.hAttacker, m_Hit.nHold});
}

/// Turns towards the attacker, or away from one who stands behind, and returns the attribute of the reaction.
int CQmGameObject::FaceAttacker(const CQmGameObject& attacker)
{
    constexpr float fBehind = 0.707106f, fFarAhead = 10000;
    const D3DXVECTOR3 front = GetFront(), blow = attacker.GetFront();
    D3DXVECTOR3 aim = attacker.GetPosition();
    const bool bFromBehind = D3DXVec3Dot(&blow, &front) > fBehind && !IsMounted();
    if (bFromBehind)
        aim += blow * fFarAhead;
    aim.y = m_Cross.m_Position.y;
    m_Cross.LookAt(aim, nullptr);
    m_vDesiredDir = {0, 0, 0};
    constexpr float fFullTurn = 1024;
    const D3DXVECTOR3 turned = GetFront();
    const float fTurn = std::acos(std::clamp(D3DXVec3Dot(&turned, &front), -1.0f, 1.0f)) * fFullTurn / (2 * D3DX_PI);
    m_nTurnLeft = int(std::remainder(float(m_nTurnLeft) + float(GetTurnSide(front, turned)) * fTurn, fFullTurn));
    return bFromBehind ? ANI_ATTR_BEHIND : 0;
}

void CQmGameObject::React(const ASSignal& signal, CQmGameObject* pAttacker, int nAttr)
{
    const auto throws = [](int nType) { return nType == ANI_THROWN_UP || nType == ANI_KNOCKED_DOWN; };
    const bool bKilled = m_nHP < 1, bDown = IsDown() && !IsMounted();
    int nType = signal.GetInt(HIT_REACTION), nIndex = signal.GetInt(HIT_REACTION_INDEX);
    float fVertSpeed = float(signal.GetInt(HIT_LIFT));
    if (throws(m_nAniType) || (bKilled && bDown)) {
        nType = ANI_THROWN_UP;
        nIndex = 0;
    } else if (bKilled && !throws(nType)) {
        nType = ANI_DEATH;
        nIndex = nAttr = 0;
    }
    if (bKilled && pAttacker)
        ++pAttacker->m_nKillCount;

    if (IsMounted()) {
        nAttr |= ANI_ATTR_RIDING;
        nIndex = 0;
        if (bKilled || throws(nType)) {
            FallFromSaddle();
            nType = ANI_THROWN_UP;
            fVertSpeed = 20;
        } else if (GetUnitInfoCount(ANI_ATTR_RIDING, nType) == 0) {
            return;   // it cannot do that in the saddle
        }
    }
    if (bKilled && !m_bLootDone) {
        if (pAttacker && pAttacker->m_nUnitKind == UNIT_HERO)
            DropOrb(pAttacker->GetHandle());
        else
            m_bLootDone = true;
    }
    EndLift();
    const bool bSameSide = bDown && throws(nType);   // on his back or on his face
    ChangeAnimation(nType, nIndex, bSameSide ? GetCurAniAttr() & ANI_ATTR_BEHIND : nAttr, true);
    if (throws(nType)) {
        m_fVertSpeed = fVertSpeed;
        m_bGravity = true;   // also of who stands on a wall
    }
    const int nPush = m_bGravity ? signal.GetInt(HIT_PUSH) : 0;   // on a wall he keeps his place
    m_fPushSpeed = float(nAttr & ANI_ATTR_BEHIND ? -nPush : nPush);
}

void CQmGameObject::PlaySpark(const ASSignal& signal, const CQmGameObject* pAttacker)
{
    constexpr int nSparks = 3;
    if (signal.GetInt(HIT_SPARK) < 0 || !pAttacker)
        return;
    const int nGroup = signal.GetInt(HIT_SPARK) + int(SeenRandomInt(nSparks));
    CTwCross frame = m_Cross;
    frame.m_Position +=
        m_Cross.m_XVector * float(signal.GetInt(HIT_SPARK_PLACE)) + m_Cross.m_ZVector * float(signal.GetInt(HIT_SPARK_PLACE + 2));
    const float fHeight = float(signal.GetInt(HIT_SPARK_PLACE + 1)), fFeet = m_Cross.m_Position.y;
    frame.m_Position.y = std::clamp(pAttacker->m_Cross.m_Position.y + fHeight, fFeet, fFeet + std::max(fHeight, 0.0f));   // on his body
    frame.m_Position.w = 1;
    Kernel().CreateParticleObject(nGroup, false, false, &frame.GetMatrix(), 1, nullptr, true);
}

bool CQmGameObject::ApplyDamage(int nAttack)
{
    constexpr int nLeastDamage = 5;
    if (nAttack == DEADLY_ATTACK) {
        m_nHP = std::min(0, m_nMaxHP);
    } else {
        const int nDamage = nAttack - m_pUnitSOX->nDefense;
        AddHP(-(nDamage > 0 ? nDamage : nLeastDamage));
    }
    return nAttack > 0;
}

void CQmGameObject::AddHP(int n) { m_nHP = int(std::clamp<LONGLONG>(LONGLONG(m_nHP) + n, 0, std::max(m_nMaxHP, 0))); }

void CQmGameObject::AddOrb(int n)
{
    m_nOrb += n;
    while (m_nOrb > MAX_ORB) {
        if (m_nOrbLevel == MAX_ORB_LEVEL) {
            m_nOrb = MAX_ORB;
            return;
        }
        ++m_nOrbLevel;
        m_nOrb -= ORBS_OF_LEVEL;
    }
    if (m_nOrb >= 0)
        return;
    if (m_nOrbLevel > 0) {
        --m_nOrbLevel;
        m_nOrb += ORBS_OF_LEVEL;
    } else {
        m_nOrb = 0;
    }
}

void CQmGameObject::DropOrb(const CSmartPtr& hKiller)
{
    constexpr int nOrbParticle = 43;
    static_cast<CQmOrb*>(ToObject(CreateGameObject<CQmOrb>(&m_Cross)))->Launch(nOrbParticle, GetPosition(), m_pUnitSOX->nOrbSpark, hKiller);
}

// Riding

bool CQmGameObject::Mount(const CSmartPtr& hHorse)
{
    CQmGameObject* pHorse = ToUnit(hHorse);
    if (!pHorse || !pHorse->AcceptRider(m_Handle, -1))
        return false;
    m_Horse = hHorse;
    ChangeAnimation(ANI_STAND, 0, ANI_ATTR_RIDING, false);
    SwitchAI(false, pHorse);
    return true;
}

bool CQmGameObject::Dismount()
{
    CQmGameObject* pHorse = ToUnit(m_Horse);
    if (!pHorse || !pHorse->ReleaseRider())
        return false;
    SwitchAI(true, pHorse);
    m_Horse = {};
    return true;
}

/// To one side, since the horse stands below him: to the one where the blow drives him.
void CQmGameObject::FallFromSaddle()
{
    constexpr float fAside = 3;
    const CQmGameObject* pHorse = ToUnit(m_Horse);
    if (!pHorse || !Dismount())
        return;
    const D3DXVECTOR3 front = GetFront(), right(m_Cross.m_XVector), across(pHorse->m_Cross.m_XVector);
    m_fSideSpeed = D3DXVec3Dot(&right, &across) * D3DXVec3Dot(&front, &across) > 0 ? -fAside : fAside;
}

void CQmGameObject::HangInSaddle(const CQmGameObject& rider, bool bMounted) const
{
    if (bMounted)
        Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_LINK_OBJECT_TO_BONE_NAME, intptr_t(SADDLE_BONE), rider.m_nObjectIndex);
    else
        Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_UNLINK_OBJECT, rider.m_nObjectIndex);
}

/// Either the rider's AI steers, or the horse's.
void CQmGameObject::SwitchAI(bool bRider, const CQmGameObject* pHorse)
{
    if (CQmUnitAI* pAI = ToUnitAI(m_AIObject))
        pAI->SetEnabled(bRider);
    if (CQmUnitAI* pAI = ToUnitAI(pHorse->m_AIObject))
        pAI->SetEnabled(!bRider);
}
