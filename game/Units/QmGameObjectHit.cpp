// How units strike, are struck and die.
#include "QmGameObject.h"
#include "ASSignals.h"
#include "QmOrb.h"
#include "QmProjectile.h"
#include "QmTroopObject.h"
#include "QmUnitAI.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "intbox3frustum.h"
#include "twani.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int maxOrb = 499, orbsOfLevel = 500, maxOrbLevel = 5;

float Radians(int nDegrees) { return nDegrees * D3DX_PI / 180; }

}

float CQmGameObject::s_fBodyReach = 0;

bool CQmGameObject::CanBeHitBy(const CSmartPtr& hAttacker)
{
    const bool held = m_Hit.nHold >= 1 && m_Hit.hAttacker == hAttacker;
    return m_nHP > 0 && m_pUnitSOX->nUnitType != UNIT_TYPE_HORSE && !held;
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

/// Two dummies of the weapon, where they are at a frame of the blow.
bool CQmGameObject::GetWeaponPoints(WeaponPoints nPoints, int nMatrix, D3DXVECTOR3* pBase, D3DXVECTOR3* pTip)
{
    const bool collision = nPoints == BLADE_POINTS;
    const int weapon = m_Parts.GetWeapon();
    const int count =
        int(Kernel().SendObjectMessage(weapon, collision ? OBJMSG_GET_COLLISION_DUMMY_COUNT : OBJMSG_GET_BOOKING_DUMMY_COUNT));
    if (!TwAssert(count >= 2, collision ? "nCollisionCount>=2" : "nBookingCount >= 2") || nMatrix < 0 ||
        nMatrix >= int(m_pSignalData->m_Matrices.size()))
        return false;
    const D3DXMATRIX toWorld = m_pSignalData->m_Matrices[nMatrix] * m_Cross.GetMatrix();
    D3DXVECTOR3* const points[2] = {pBase, pTip};
    for (int i = 0; i < 2; i++) {
        const auto* pDummy = reinterpret_cast<const D3DXVECTOR3*>(
            Kernel().SendObjectMessage(weapon, collision ? OBJMSG_GET_COLLISION_DUMMY : OBJMSG_GET_BOOKING_DUMMY, i));
        if (!pDummy)
            return false;
        D3DXVec3TransformCoord(points[i], pDummy, &toWorld);
    }
    return true;
}

/// Whether a blade, longer by the extension, meets the unit's body.
bool CQmGameObject::IsTouched(const D3DXVECTOR3& vStart, const D3DXVECTOR3& vEnd, float fExtension)
{
    const CTwAni* pAni = GetAni();
    if (!pAni)
        return false;
    D3DXMATRIX body;
    pAni->GetRootMatrix(m_nAniIndex, m_fFrame, &body, m_nRootFlags);
    body = body * m_Cross.GetMatrix();
    TwOBB box;
    box.vCenter = D3DXVECTOR3(body.m[3]);
    for (int axis = 0; axis < 3; axis++) {
        box.vAxis[axis] = D3DXVECTOR3(body.m[axis]);
        box.fExtent[axis] = m_vBoxSize[axis] * 0.5f;
    }
    D3DXVECTOR3 direction;
    const D3DXVECTOR3 blade = vEnd - vStart;
    D3DXVec3Normalize(&direction, &blade);
    return TestSegmentOBB(vStart, blade + direction * fExtension, box);
}

int CQmGameObject::GetAttack() const
{
    TwAssert(m_pUnitSOX->nAttack <= 100, "0");
    return m_pUnitSOX->nAttack;
}

/// Enemies that a blade may meet on its way. blades: its base and tip at the start, and at the end of the way.
void CQmGameObject::FindTouchable(const D3DXVECTOR3 (&blades)[4], float fExtension, std::vector<CSmartPtr>& found) const
{
    constexpr float reach = 1000;
    const auto [left, right] = std::minmax({blades[0].x, blades[1].x, blades[2].x, blades[3].x});
    const auto [front, back] = std::minmax({blades[0].z, blades[1].z, blades[2].z, blades[3].z});
    const D3DXVECTOR3 middle((left + right) / 2, 0, (front + back) / 2), position = GetPosition();
    const float halfSize = std::max(right - left, back - front) / 2 + std::abs(fExtension) + s_fBodyReach + 1;
    const float aside = std::max(std::abs(middle.x - position.x), std::abs(middle.z - position.z));
    if (aside + halfSize < reach)
        World().GetEnemyUnitsInRange(m_nTeam, middle, halfSize, found);
    else
        World().GetEnemyUnitsInRange(m_nTeam, position, reach, found);
}

void CQmGameObject::SweepWeapon(const ASSignal& signal)
{
    constexpr float stepsPerUnit = 0.005f;
    const int frame = int(m_fFrame - signal.m_nFrame);
    D3DXVECTOR3 base, tip;
    if (!GetWeaponPoints(BLADE_POINTS, frame + signal.GetInt(HIT_MATRIX), &base, &tip))
        return;
    if (IsSignalFrame(signal)) {
        m_vWeaponPoint[0] = base;
        m_vWeaponPoint[1] = tip;
    }
    const D3DXVECTOR3 oldBase = m_vWeaponPoint[0], oldTip = m_vWeaponPoint[1], travel = tip - oldTip;
    const int steps = 1 + int(stepsPerUnit * D3DXVec3Length(&travel));
    const D3DXVECTOR3 baseStep = (base - oldBase) / float(steps), tipStep = travel / float(steps);

    std::vector<CSmartPtr> targets;
    FindTouchable({oldBase, oldTip, base, tip}, float(signal.GetInt(HIT_REACH)), targets);
    for (const CSmartPtr& hTarget : targets) {
        CQmGameObject* pTarget = ToUnit(hTarget);
        if (!pTarget || !pTarget->CanBeHitBy(m_Handle))
            continue;
        for (int step = 1; step <= steps; step++)
            if (pTarget->IsTouched(oldBase + baseStep * float(step), oldTip + tipStep * float(step), float(signal.GetInt(HIT_REACH)))) {
                Strike(pTarget, signal, signal.GetInt(SIGNAL_FRAMES) - frame, signal.GetInt(HIT_NOTIFIES) != 0);
                break;
            }
    }
    m_vWeaponPoint[0] = base;
    m_vWeaponPoint[1] = tip;
}

void CQmGameObject::Strike(CQmGameObject* pTarget, const ASSignal& signal, int nHold, bool bNotify)
{
    pTarget->OnHit({m_Handle, &signal, nHold, GetAttack()});
    if (bNotify)
        OnHitTarget(pTarget->GetHandle());
}

void CQmGameObject::HitArea(const ASSignal& signal)
{
    const float innerRing = float(signal.GetInt(HIT_INNER_RING)), reach = float(signal.GetInt(HIT_RADIUS));
    const float turn = Radians(signal.GetInt(HIT_TURN)), halfAngle = Radians(signal.GetInt(HIT_HALF_ANGLE));
    const D3DXVECTOR3 position = GetPosition(), front = GetFront();
    const D3DXVECTOR3 aim(front.x * std::cos(turn) - front.z * std::sin(turn), 0, front.x * std::sin(turn) + front.z * std::cos(turn));

    std::vector<CSmartPtr> targets;
    World().GetEnemyUnitsInRange(m_nTeam, position, reach, targets);
    for (const CSmartPtr& hTarget : targets) {
        CQmGameObject* pTarget = ToUnit(hTarget);
        if (!pTarget || hTarget == m_Rider || !pTarget->CanBeHitBy(m_Handle))
            continue;
        const D3DXVECTOR3 place = pTarget->GetPosition();
        D3DXVECTOR3 way(place.x - position.x, 0, place.z - position.z);
        if (D3DXVec3Length(&way) >= innerRing && signal.GetInt(HIT_HALF_ANGLE) != 0) {
            D3DXVec3Normalize(&way, &way);
            if (std::cos(halfAngle) >= D3DXVec3Dot(&way, &aim))
                continue;
        }
        const D3DXVECTOR3 from(place.x, position.y + signal.GetInt(HIT_LOW), place.z),
            to(place.x, position.y + signal.GetInt(HIT_HIGH), place.z);
        if (pTarget->IsTouched(from, to, 0))
            Strike(pTarget, signal, 1, signal.GetInt(HIT_AREA_NOTIFIES) != 0);
    }
}

void CQmGameObject::FireMissile(const ASSignal& signal)
{
    const CQmTroopObject* pTroop = ToTroop(m_Troop);
    const CQmTroopObject* pTargets = pTroop ? ToTroop(pTroop->GetTarget()) : nullptr;
    const int live = pTargets ? pTargets->GetLiveUnitCount() : 0;
    if (live == 0)
        return;
    int draw = int(RandomInt(live));
    CSmartPtr hTarget;
    for (int i = 0; i < pTargets->GetUnitCount() && !hTarget; i++) {
        const CQmGameObject* pUnit = ToUnit(pTargets->GetUnit(i));
        if (pUnit && pUnit->m_nHP > 0 && draw-- == 0)
            hTarget = pUnit->GetHandle();
    }
    const ASData::PartList* pMissiles = m_Parts.GetList(signal.GetInt(PART_NUMBER));
    if (!hTarget || !pMissiles)
        return;
    const CTwCross frame = GetFrameAt(signal, MISSILE_PLACE);
    const int skin = Kernel().ShareSkin(pMissiles->partNames[0].c_str());
    static_cast<CQmProjectile*>(ToObject(CreateGameObject<CQmProjectile>(&frame)))->Launch(skin, m_Handle, hTarget);
    Kernel().ReleaseSkin(skin);
}

// Being struck

void CQmGameObject::ResolveHit()
{
    constexpr int deaf = 20;   // animation type in which hits wait
    if (!m_Hit.pSignal || m_nAniType == deaf)
        return;
    const ASSignal& signal = m_HitSignal;
    CQmGameObject* pAttacker = ToUnit(m_Hit.hAttacker);
    const int attribute = pAttacker ? FaceAttacker(*pAttacker) : 0;
    if (ApplyDamage(signal.GetInt(HIT_DAMAGE) + m_Hit.nAttack)) {
        if (CQmTroopObject* pTroop = pAttacker ? ToTroop(pAttacker->m_Troop) : nullptr)
            pTroop->NotifyAttacked(0, m_Handle);
        if (pAttacker && m_pCorrelation) {
            const HIT_INFO hit{m_Hit.hAttacker, signal.GetInt(HIT_DAMAGE)};
            m_pCorrelation->Apply(CORRELATION_HIT, &hit);
        }
    } else if (m_pCorrelation) {
        m_pCorrelation->Clear(CORRELATION_ALL);
    }
    React(signal, pAttacker, attribute);
    PlaySpark(signal, pAttacker);
    m_Hit.pSignal = nullptr;
}

/// Turns towards the attacker, or away from one who stands behind, and returns the attribute of the reaction.
int CQmGameObject::FaceAttacker(const CQmGameObject& attacker)
{
    constexpr float behind = 0.707106f, farAhead = 10000;
    const D3DXVECTOR3 front = GetFront(), blow = attacker.GetFront();
    D3DXVECTOR3 aim = attacker.GetPosition();
    const bool fromBehind = D3DXVec3Dot(&blow, &front) > behind && !IsMounted();
    if (fromBehind)
        aim += blow * farAhead;
    aim.y = m_Cross.m_Position.y;
    m_Cross.LookAt(aim, nullptr);
    return fromBehind ? ANI_ATTR_BEHIND : 0;
}

void CQmGameObject::React(const ASSignal& signal, CQmGameObject* pAttacker, int nAttr)
{
    const auto throws = [](int type) { return type == ANI_THROWN_UP || type == ANI_KNOCKED_DOWN; };
    const bool killed = m_nHP < 1;
    int type = signal.GetInt(HIT_REACTION), index = signal.GetInt(HIT_REACTION_INDEX);
    float vertSpeed = float(signal.GetInt(HIT_LIFT));
    if (killed && !throws(type)) {
        type = ANI_DEATH;
        index = nAttr = 0;
    } else if (throws(m_nAniType)) {
        type = ANI_THROWN_UP;
        index = 0;
    }
    if (killed && pAttacker)
        pAttacker->m_nKillCount++;

    if (IsMounted()) {
        nAttr |= ANI_ATTR_RIDING;
        index = 0;
        if (killed || type == ANI_KNOCKED_DOWN)
            Dismount();
        if (killed) {
            type = ANI_THROWN_UP;
            vertSpeed = 20;
        } else if (IsMounted() && GetUnitInfoCount(ANI_ATTR_RIDING, type) == 0) {
            return;   // it cannot do that in the saddle
        }
    }
    if (killed && !m_bLootDone) {
        if (pAttacker && pAttacker->m_nUnitKind == UNIT_HERO)
            DropOrb(pAttacker->GetHandle());
        else
            m_bLootDone = true;
    }
    ChangeAnimation(type, index, nAttr, true);
    if (throws(type))
        m_fVertSpeed = vertSpeed;
    m_fPushSpeed = float(nAttr & ANI_ATTR_BEHIND ? -signal.GetInt(HIT_PUSH) : signal.GetInt(HIT_PUSH));
}

void CQmGameObject::PlaySpark(const ASSignal& signal, const CQmGameObject* pAttacker)
{
    constexpr int sparks = 3;
    if (signal.GetInt(HIT_SPARK) < 0 || !pAttacker)
        return;
    const int group = signal.GetInt(HIT_SPARK) + int(SeenRandomInt(sparks));
    CTwCross frame = m_Cross;
    frame.m_Position +=
        m_Cross.m_XVector * float(signal.GetInt(HIT_SPARK_PLACE)) + m_Cross.m_ZVector * float(signal.GetInt(HIT_SPARK_PLACE + 2));
    frame.m_Position.y = pAttacker->m_Cross.m_Position.y + signal.GetInt(HIT_SPARK_PLACE + 1);
    frame.m_Position.w = 1;
    Kernel().CreateParticleObject(group, false, false, &frame.GetMatrix(), 1, nullptr, true);
}

bool CQmGameObject::ApplyDamage(int nAttack)
{
    constexpr int leastDamage = 5;
    if (nAttack == deadlyAttack) {
        m_nHP = std::min(0, m_nMaxHP);
    } else {
        const int damage = nAttack - m_pUnitSOX->nDefense;
        AddHP(-(damage > 0 ? damage : leastDamage));
    }
    return nAttack > 0;
}

void CQmGameObject::AddHP(int n) { m_nHP = std::clamp(m_nHP + n, 0, std::max(m_nMaxHP, 0)); }

void CQmGameObject::AddOrb(int n)
{
    m_nOrb += n;
    while (m_nOrb > maxOrb) {
        if (m_nOrbLevel == maxOrbLevel) {
            m_nOrb = maxOrb;
            return;
        }
        m_nOrbLevel++;
        m_nOrb -= orbsOfLevel;
    }
    if (m_nOrb >= 0)
        return;
    if (m_nOrbLevel > 0) {
        m_nOrbLevel--;
        m_nOrb += orbsOfLevel;
    } else {
        m_nOrb = 0;
    }
}

void CQmGameObject::DropOrb(const CSmartPtr& hKiller)
{
    constexpr int orbParticle = 43;
    static_cast<CQmOrb*>(ToObject(CreateGameObject<CQmOrb>(&m_Cross)))->Launch(orbParticle, GetPosition(), m_pUnitSOX->nOrbSpark, hKiller);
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

/// Either the rider's AI steers, or the horse's.
void CQmGameObject::SwitchAI(bool bRider, const CQmGameObject* pHorse)
{
    if (CQmUnitAI* pAI = ToUnitAI(m_AIObject))
        pAI->SetEnabled(bRider);
    if (CQmUnitAI* pAI = ToUnitAI(pHorse->m_AIObject))
        pAI->SetEnabled(!bRider);
}
