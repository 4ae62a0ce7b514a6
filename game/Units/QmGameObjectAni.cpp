// A unit's animations, and what their signals do.
#include "QmCameraObject.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameObject.h"
#include "ASSignals.h"
#include "QmItem.h"
#include "QmSecondJob.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int ANIMATION_TYPES = 21;

constexpr unsigned Bits(std::initializer_list<int> bits)
{
    unsigned nWord = 0;
    for (const int nBit : bits)
        nWord |= 1u << nBit;
    return nWord;
}

// 0 the unit may be pushed, follows its troop and takes orders to move; 1 a flying unit may dive; 16 stands; 17 moves;
// 18, 19, 20 and 22 are busy in ways that orders tell apart.
constexpr unsigned TYPE_FLAGS[ANIMATION_TYPES] = {
    Bits({}),       Bits({0, 1, 2, 16}), Bits({0, 1, 2, 17}), Bits({0, 1, 2, 17}), Bits({}),   Bits({18, 22}), Bits({18}), Bits({18}),
    Bits({18, 20}), Bits({18}),          Bits({18, 22}),      Bits({21}),          Bits({19}), Bits({19, 20}), Bits({19}), Bits({19}),
    Bits({1, 20}),  Bits({20}),          Bits({0, 1, 2, 16}), Bits({0, 1, 2, 17}), Bits({16})};

}

bool CQmGameObject::TypeHasFlag(int nType, int nBit) { return nType >= 0 && nType < ANIMATION_TYPES && TYPE_FLAGS[nType] >> nBit & 1; }

void CQmGameObject::SetRootFlags(int nFlags)
{
    m_nRootFlags = nFlags;
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_SET_ROOT_AXIS_MASK, nFlags);
}

float CQmGameObject::GetMoveSpeed(int nAni) const
{
    return nAni >= 0 && nAni < int(m_pUnitInfo->m_AniList.size()) ? float(m_pUnitInfo->GetForwardStep(nAni)) : 0;
}

/// He falls out of an animation that lifted him.
void CQmGameObject::EndLift()
{
    if (m_nRootFlags & ROOT_Y)
        return;
    SetRootFlags(ROOT_Y);
    m_fGravity = DEFAULT_GRAVITY;
}

bool CQmGameObject::ChangeAnimation(int nType, int nIndex, int nAttr, bool bForce)
{
    if (m_nDeathCount || (m_nHP < 1 && IsFallenType(m_nAniType) && !IsFallenType(nType)))
        return false;   // the fallen stay down, whatever still reaches them
    if (IsClimbing() && !bForce && !IsFallenType(nType))
        return false;   // only a blow interrupts him
    if (IsMounted())
        nAttr |= ANI_ATTR_RIDING;
    int nAni = m_pUnitInfo->FindAni(nType, nIndex, nAttr);
    const auto floats = [&] { return nAni != -1 && !(nAttr & ANI_ATTR_RIDING) && m_pUnitInfo->GetAniAttr(nAni) & ANI_ATTR_RIDING; };
    if (floats())   // the nearest is a rider's, but he is on foot
        nAni = m_pUnitInfo->FindAni(nType, 0, nAttr);
    if (nAni == -1 || floats()) {
        static constexpr char szFormat[] = "에니메이션이 없어요~ UnitID : %d, AniAttr : %d, AniType : %d, AniIndex : %d\n";
        TwConsolePrint(szFormat, m_nUnitIndex, nAttr, nType, nIndex);
        return false;
    }
    constexpr int nMostAtOnce = 4;   // animations may lead to each other in a ring
    const bool bStarts = bForce || nAni != m_nAniIndex;
    if (bStarts && IsFallenType(nType))
        EndLift();
    PlayAnimation(nAni, nType, bForce);
    if (bStarts && m_nStarting < nMostAtOnce) {
        ++m_nStarting;
        ProcessSignals();
        --m_nStarting;
    }
    return true;
}

void CQmGameObject::SetAnimationIndex(int nAni, bool bForce)
{
    if (TwAssert(nAni != -1, "nAniIndex!=-1") && nAni >= 0 && nAni < int(m_pUnitInfo->m_AniList.size()))
        PlayAnimation(nAni, m_pUnitInfo->GetAniType(nAni), bForce);
}

void CQmGameObject::PlayAnimation(int nAni, int nType, bool bForce)
{
    constexpr int nFromGround = 40;   // frames
    const bool bStarts = bForce || nAni != m_nAniIndex, bFalls = IsFallenType(nType), bLay = IsDown();
    const int nBlendFrames = bLay && (bFalls || nType == ANI_FLINCH) ? nFromGround
                             : HasAnimations()                       ? m_pUnitInfo->GetAniBlendFrame(m_nAniIndex)
                                                                     : 0;
    if (bForce && nAni == m_nAniIndex)
        StartBlend(nBlendFrames);
    m_vRootMotion = {0, 0, 0};
    m_nAniType = nType;
    SetAnimation(nAni, nBlendFrames, bForce);
    if (bStarts)
        m_nFirstSeen = bLay && bFalls ? GetAniLength(nAni) / 2 : 0;
}

/// Horses and kites set off together; each is seen at another point of its round, so that they don't move in step.
float CQmGameObject::GetSeenFrame(float fFrame) const
{
    const bool bAnimal = (m_nUnitKind == UNIT_HORSE || m_nUnitKind == UNIT_FLYING) && HasAnimations();
    const int nType = bAnimal ? m_pUnitInfo->GetAniType(m_nAniIndex) : -1;
    const int nLength = nType == ANI_STAND || nType == ANI_WALK || nType == ANI_RUN ? GetAniLength(m_nAniIndex) : 0;
    if (nLength < 1)
        return std::max(fFrame, float(m_nFirstSeen));
    constexpr int nApart = 618, nRound = 1000;   // neighbours are far from each other
    const int nAhead = (m_Handle.nHandle & 0xffff) * nApart % nRound * nLength / nRound;
    return std::fmod(fFrame + float(nAhead), float(nLength));
}

/// He lies, or has only begun to get up.
bool CQmGameObject::IsDown() const
{
    return IsFallenType(m_nAniType) || (m_nAniType == ANI_GETS_UP && m_fFrame < float(GetAniLength(m_nAniIndex)) / 2);
}

bool CQmGameObject::IsFallenType(int nType) { return nType == ANI_THROWN_UP || nType == ANI_KNOCKED_DOWN || nType == ANI_DEATH; }

bool CQmGameObject::IsInAir()
{
    const D3DXVECTOR3 place = GetPosition();
    return place.y > GroundHeightAt(place.x, place.z);
}

void CQmGameObject::OnAnimationEnd()
{
    const int nNext = HasAnimations() ? m_pUnitInfo->GetNextAni(m_nAniIndex) : 0;
    if (nNext != 0 && IsFallenType(m_nAniType) && m_nHP < 1) {
        m_fFrame = m_fPrevFrame;   // the last pose holds
        if (m_bGravity && m_nRagdollState == RAGDOLL_OFF && IsInAir())
            return;   // he still falls
        m_nDeathCount = 1;
        if (!m_bLootDone)
            DropItem();
        return;
    }
    const int nAni = nNext != 0 ? nNext - 1 : m_pUnitInfo->FindAni(ANI_STAND, 0, IsMounted() ? ANI_ATTR_RIDING : 0);
    if (nAni >= 0)
        SetAnimationIndex(nAni, false);
    m_fFrame = m_fPrevFrame = 0;
    m_Hit = {};
    m_fGravity = DEFAULT_GRAVITY;
    if (!IsMounted())
        SetRootFlags(ROOT_Y);
}

// Signals

void CQmGameObject::ProcessSignals()
{
    const ASSignalData* pData = m_pSignalData;
    const int nAni = m_nAniIndex;
    for (const ASSignal& signal : pData->GetSignals(nAni).m_pSignal) {
        HandleSignal(signal);
        if (m_nAniIndex != nAni || m_pSignalData != pData)
            return;   // the new animation has run its own signals
    }
}

bool CQmGameObject::IsSignalFrame(const ASSignal& signal) { return signal.m_nFrame <= m_fFrame && m_fFrame < signal.m_nFrame + GetSpeed(); }

bool CQmGameObject::IsSignalHeld(const ASSignal& signal) const
{
    return signal.m_nFrame <= m_fFrame && m_fFrame < signal.m_nFrame + signal.GetInt(SIGNAL_FRAMES);
}

void CQmGameObject::HandleSignal(const ASSignal& signal)
{
    const bool bHeld = IsSignalHeld(signal);
    switch (signal.m_nType) {
    case SIGNAL_WEAPON_HIT:
        if (bHeld)
            SweepWeapon(signal);
        return;
    case SIGNAL_TRAIL:
        if (bHeld)
            AddTrail(signal);
        else
            m_bTrail = false;
        return;
    case SIGNAL_FRAME_JUMP:
        if (bHeld && (signal.GetInt(FRAME_JUMP_IN_AIR) == 0 || IsInAir()))
            m_fFrame = float(signal.GetInt(FRAME_JUMP_TO));
        return;
    }
    if (!IsSignalFrame(signal))
        return;
    switch (signal.m_nType) {
    case SIGNAL_PARTICLE:
        PlayParticle(signal);
        break;
    case SIGNAL_JUMP:
        if (signal.GetInt(JUMP_SETS_SPEED) != 0)
            m_fVertSpeed = float(signal.GetInt(JUMP_SPEED));
        if (signal.GetInt(JUMP_SETS_GRAVITY) != 0)
            m_fGravity = signal.GetInt(JUMP_GRAVITY) * 0.01f;
        break;
    case SIGNAL_EFFECT:
        CQmWorld::GetInstance()->PlaySimpleFX(signal.GetInt(EFFECT_NUMBER), GetFrameAt(signal, EFFECT_PLACE));
        break;
    case SIGNAL_BONE_PARTICLE:
        PlayBoneParticle(signal);
        break;
    case SIGNAL_ROOT_FLAGS:
        if (signal.GetInt(0) == 1) {
            SetRootFlags(0);
            m_fGravity = 0;
        } else {
            SetRootFlags(m_nRootFlags | ROOT_Y);
        }
        break;
    case SIGNAL_BOOKING:
        m_Parts.Show(signal.GetInt(PART_NUMBER), signal.GetInt(PART_SHOWN) != 0);
        break;
    case SIGNAL_SHAKE:
        if (CQmCameraObject* pCamera = CQmCameraObject::GetCamera(m_Handle == World().GetPlayerHandle(1) ? 1 : 0))
            pCamera->Shake(signal.GetInt(SHAKE_UPDATES), float(signal.GetInt(SHAKE_AMPLITUDE)),
                           (signal.GetInt(SHAKE_UP) != 0) * 2 + (signal.GetInt(SHAKE_SIDEWAYS) != 0));
        break;
    case SIGNAL_MISSILE:
        FireMissile(signal);
        break;
    case SIGNAL_ATTACHED_EFFECT: {
        const D3DXVECTOR3 offset(float(signal.GetInt(EFFECT_PLACE)), float(signal.GetInt(EFFECT_PLACE + 1)),
                                 float(signal.GetInt(EFFECT_PLACE + 2)));
        const FX_ATTACH_INFO info{signal.GetInt(EFFECT_NUMBER),
                                  signal.GetInt(EFFECT_LOOPS) != 0,
                                  signal.GetInt(EFFECT_OPTION) != 0,
                                  signal.GetInt(EFFECT_SCALE) * 0.01f,
                                  m_Handle,
                                  &offset};
        CQmWorld::GetInstance()->PlaySimpleFXOnObject(info);
        break;
    }
    case SIGNAL_AREA_HIT:
        HitArea(signal);
        break;
    case SIGNAL_SECOND_JOB:
        SwitchJob(signal.GetInt(0) == 1);
        break;
    }
}

/// The unit's frame moved along its axes by three parameters of the signal.
CTwCross CQmGameObject::GetFrameAt(const ASSignal& signal, int nFirstParam) const
{
    CTwCross frame = m_Cross;
    frame.m_Position += m_Cross.m_XVector * float(signal.GetInt(nFirstParam)) + m_Cross.m_YVector * float(signal.GetInt(nFirstParam + 1)) +
                        m_Cross.m_ZVector * float(signal.GetInt(nFirstParam + 2));
    frame.m_Position.w = 1;
    return frame;
}

void CQmGameObject::PlayParticle(const ASSignal& signal)
{
    const CTwCross frame = GetFrameAt(signal, PARTICLE_PLACE);
    if (World().IsUnderWater(frame.GetPosition()))
        return;   // steps throw no dust there
    const int nGroup = signal.GetInt(PARTICLE_GROUP) + int(SeenRandomInt(std::max(signal.GetInt(PARTICLE_KINDS), 1)));
    Kernel().CreateParticleObject(nGroup, signal.GetInt(PARTICLE_LOOPS) != 0, signal.GetInt(PARTICLE_ITERATES) != 0, &frame.GetMatrix(),
                                  signal.GetInt(PARTICLE_SCALE) * 0.01f, nullptr, true);
}

void CQmGameObject::PlayBoneParticle(const ASSignal& signal)
{
    const int nPercent = signal.GetInt(BONE_PARTICLE_SCALE);
    const float fScale = nPercent > 0 ? nPercent * 0.01f : 1;
    const int nParticle =
        Kernel().CreateParticleObject(signal.GetInt(BONE_PARTICLE_GROUP), signal.GetInt(BONE_PARTICLE_LOOPS) != 0,
                                      signal.GetInt(BONE_PARTICLE_ITERATES) != 0, &m_Cross.GetMatrix(), fScale, nullptr, true);
    if (nParticle == -1)
        return;
    D3DXMATRIX offset;   // gives the particles their size, too
    D3DXMatrixScaling(&offset, fScale, fScale, fScale);
    for (int i = 0; i < 3; ++i)
        offset.m[3][i] = float(signal.GetInt(BONE_PARTICLE_PLACE + i));
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_LINK_PARTICLE, signal.GetInt(BONE_PARTICLE_BONE), nParticle, intptr_t(&offset));
}

void CQmGameObject::SwitchJob(bool bSecond)
{
    const int nNext = HasAnimations() ? m_pUnitInfo->GetNextAni(m_nAniIndex) : 0;
    if (m_pSecondJob)
        m_pSecondJob->Switch(bSecond);
    SetRootFlags(m_nRootFlags);   // of the other job's object
    if (nNext > 0)
        SetAnimationIndex(nNext - 1, false);
    DropBlend();
}

void CQmGameObject::AddTrail(const ASSignal& signal)
{
    if (m_nTrailFX == -1 || !g_pFXManager)
        return;
    if (!m_bTrail) {
        const float fLife = float(signal.GetInt(TRAIL_LIFE));
        const float color[3] = {signal.GetInt(TRAIL_COLOR) / 255.0f, signal.GetInt(TRAIL_COLOR + 1) / 255.0f,
                                signal.GetInt(TRAIL_COLOR + 2) / 255.0f};
        g_pFXManager->SendFXMessage(m_nTrailFX, FXMSG_SET_VALUE, intptr_t(&fLife));
        g_pFXManager->SendFXMessage(m_nTrailFX, FXMSG_SET_COLOR, intptr_t(color));
    }
    D3DXVECTOR3 points[2];
    if (!GetWeaponPoints(TRAIL_POINTS, signal.GetInt(TRAIL_MATRIX) + int(m_fFrame - signal.m_nFrame), &points[0], &points[1]))
        return;
    D3DXVECTOR3 blade = points[1] - points[0];
    D3DXVec3Normalize(&blade, &blade);
    points[1] += blade * float(signal.GetInt(TRAIL_BEYOND_TIP));
    g_pFXManager->SendFXMessage(m_nTrailFX, FXMSG_ADD_SEGMENT, intptr_t(points));
    m_bTrail = true;
}

void CQmGameObject::DropItem()
{
    m_bLootDone = true;
    constexpr int nItemChance = 10;   // percent
    if (int(RandomInt(100)) >= nItemChance)
        return;
    CTwCross frame = m_Cross;
    frame.m_Position.y = GroundHeightAt(frame.m_Position.x, frame.m_Position.z) + 50;   // also what flew high
    const int nItem = int(RandomInt(2));
    static_cast<CQmHPItem*>(ToObject(CreateGameObject<CQmHPItem>(&frame)))->SetItemIndex(nItem);
}
