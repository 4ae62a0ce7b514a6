// A unit's life: how it is made, and what one update and one frame do to it.
#include "QmGameObject.h"

#include "3ddevice.h"
#include "QmCameraObject.h"
#include "QmGameData.h"
#include "QmSecondJob.h"
#include "QmTroopObject.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobject.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <string>

namespace {

const UNIT_RECORD NO_RECORD{};
const ASData NO_INFO;
const ASSignalData NO_SIGNALS;

}

CQmGameObject::CQmGameObject(const CTwCross* pFrame)
    : CQmAniObject(pFrame), m_nSearchOffset(World().m_nUnits++ % SEARCH_PERIOD), m_pUnitSOX(&NO_RECORD), m_pSignalData(&NO_SIGNALS),
      m_pUnitInfo(&NO_INFO), m_nPushCounter(m_nSearchOffset)
{
    m_vAnchorPos = m_vPrevPos = m_vMoveTarget = GetPosition();
}

CQmGameObject::~CQmGameObject()
{
    World().RemoveUnitFromGrid(this);
    ForgetBodies();
    Kernel().ReleaseAni(m_nAniSet);
    ReleaseData(m_pSignalData, m_pUnitInfo);
}

const ASSignalData* CQmGameObject::LoadSignalData(const UNIT_RECORD& record)
{
    return AcquireSignalData(Kernel().GetFullName((std::string("as\\") + record.szSignalFile).c_str()));
}

const ASData* CQmGameObject::LoadUnitInfo(const UNIT_RECORD& record)
{
    const ASData* pInfo = AcquireUnitInfo(Kernel().GetFullName((std::string("as\\") + record.szInfoFile).c_str()));
    return pInfo ? pInfo : &NO_INFO;
}

void CQmGameObject::ReleaseData(const ASSignalData* pSignals, const ASData* pInfo)
{
    ReleaseSignalData(pSignals);
    ReleaseUnitInfo(pInfo);
}

std::string CQmGameObject::GetSkinFile(const UNIT_RECORD& record, int nVariation)
{
    return std::string(record.szFolder) + record.szSkin + std::to_string(nVariation + 1) + ".skin";
}

void CQmGameObject::Initialize(int nUnitIndex, int nTeam, int nForce, const CSmartPtr& hTroop, float fMinScale, float fMaxScale)
{
    const UNIT_RECORD* pRecord = CQmUnitTable::GetInstance()->GetUnit(nUnitIndex);
    if (!TwAssert(nUnitIndex != -1, "nUnitIndex != -1") ||
        !TwAssert(pRecord && pRecord->nSkinVariation > 0, "m_pUnitSOX->cSkinVariationNum > 0 && \"Invalid unit type\""))
        return;
    m_nUnitIndex = nUnitIndex;
    m_pUnitSOX = pRecord;

    const int nSkin = Kernel().ShareSkin(GetSkinFile(*pRecord, int(RandomChoice(pRecord->nSkinVariation))).c_str());
    m_nAniSet = Kernel().LoadAni(-1, pRecord->szAni, true);
    m_nObjectIndex = Kernel().CreateAniObjectFromSkin(nSkin, m_nAniSet);
    Kernel().ReleaseSkin(nSkin);   // the object holds it from now on
    if (CTwObject* pObject = Kernel().GetObject(m_nObjectIndex))
        pObject->SetObjectMatrix(&m_Cross.GetMatrix());   // physics slows down when many bodies start at one place
    SetRootFlags(ROOT_Y);

    m_pSignalData = LoadSignalData(*pRecord);
    m_pUnitInfo = LoadUnitInfo(*pRecord);
    LoadParts();

    m_nTeam = nTeam;
    m_nForce = nForce;
    m_Troop = hTroop;
    if (const CQmTroopObject* pTroop = ToTroop(hTroop))
        m_vTroopOffset = GetPositionXZ() - pTroop->GetPositionXZ();
    m_vTroopOffsetBase = m_vTroopOffset;

    const float fScale = fMinScale == fMaxScale ? fMinScale : RandomFloat(fMinScale, fMaxScale);
    D3DXMatrixScaling(&m_matBase, fScale, fScale, fScale);

    ChangeAnimation(ANI_STAND, 0, 0, true);
    DropBlend();
    m_vAnchorPos = GetPosition();
    m_nHP = m_nMaxHP = pRecord->nMaxHP;
    m_bLootDone = false;
    m_pCorrelation = std::make_unique<CQmCorrelation>();
    if (pRecord->nSecondJob != -1)
        m_pSecondJob = std::make_unique<CQmSecondJob>(this, pRecord->nSecondJob);
    if (const auto* pBox = reinterpret_cast<const AABB*>(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_MESH_BOX)))
        m_vBoxSize = pBox->vMax - pBox->vMin;
    World().m_fBodyReach = std::max(World().m_fBodyReach, GetBodyReach());
}

// Parts

void CQmGameObject::LoadParts()
{
    std::vector<int> groupChoice;   // one draw for all parts of a group
    for (const ASData::PartList& part : m_pUnitInfo->m_PartLists) {
        if (part.partNames.empty() || part.nSelection < PART_WORN || part.nSelection > PART_BY_SIGNAL_2 || part.nGroup < 0)
            continue;
        int nChoice = -1;
        if (part.nSelection == PART_WORN) {
            if (part.nGroup >= int(groupChoice.size()))
                groupChoice.resize(part.nGroup + 1, -1);
            nChoice = groupChoice[part.nGroup];
        }
        if (nChoice < 0)
            nChoice = int(RandomChoice(DWORD(part.partNames.size())));
        if (part.nSelection == PART_WORN)
            groupChoice[part.nGroup] = nChoice;
        nChoice = std::min(nChoice, int(part.partNames.size()) - 1);

        if (part.nKind == PART_CLOTH) {
            AddCape(part);
        } else if (part.nKind == PART_COLLISION_MESH) {
            SetCollisionMesh(part.partNames[0].c_str());
        } else if (part.nKind == PART_RAGDOLL) {
            SetRagdollSetting(part.partNames[0].c_str());
        } else {
            m_Parts.AddRigid(part, nChoice, m_nObjectIndex);
        }
    }
    m_Parts.ShowAll();
}

// Update and frame

void CQmGameObject::Process()
{
    if (m_nDeathCount) {
        ++m_nDeathCount;
        return;
    }
    constexpr float fNewest = 0.02f;   // share of the last update: some men run and wait in turn, as their troop is slower
    m_vPace += (GetPosition() - m_vPrevPos - m_vPace) * fNewest;
    m_vPrevPos = GetPosition();
    CQmAniObject::Process();
    ProcessSignals();
    FollowTroop();
}

void CQmGameObject::PostProcess()
{
    if (m_nDeathCount) {
        ++m_nDeathCount;
        return;
    }
    TurnToDirection();
    MoveAndCollide();
    ResolveHit();
    CQmWorld::GetInstance()->MoveUnitInGrid(this);
    ForgetStrikers();
    CQmAniObject::PostProcess();
}

void CQmGameObject::UpdateMatrix()
{
    constexpr float fUpdatesOfFall = 30;
    m_fLying = std::clamp(m_fLying + (IsFallenType(m_nAniType) && !IsMounted() ? 1 : -1) / fUpdatesOfFall, 0.0f, 1.0f);
    const int nUpdates = m_fLying > 0 ? 15 : 5;   // who falls or lies doesn't spin round
    m_nTurnLeft = IsMounted() ? 0 : m_nTurnLeft * (nUpdates - 1) / nUpdates;
    const float fRise = m_nRootFlags == ROOT_Y ? GetBlendRise() * m_matBase.m[1][1] : 0;
    if (m_fLying == 0 && m_nTurnLeft == 0 && fRise == 0) {
        CQmAniObject::UpdateMatrix();
        return;
    }
    const CTwCross frame = m_Cross;
    if (m_fLying != 0)
        m_Cross = GetFallenFrame();
    m_Cross.RotateYaw(m_nTurnLeft);
    m_Cross.m_Position += m_Cross.m_YVector * fRise;
    CQmAniObject::UpdateMatrix();
    m_Cross = frame;
}

void CQmGameObject::Render()
{
    const int nPlayers = g_QMGameData.nPlayerCount;
    float distanceSq[2] = {-1, -1};
    bool bSeen = nPlayers < 2;
    for (int nPlayer = 0; nPlayer < nPlayers; ++nPlayer)
        bSeen |= IsSeenBy(nPlayer, &distanceSq[nPlayer]);
    if (!bSeen)
        return;
    if (m_nForce == 0 ? g_QMGameData.bShowFriendlyGauge : g_QMGameData.bShowEnemyGauge)
        for (int nPlayer = 0; nPlayer < nPlayers; ++nPlayer)
            DrawGauge(nPlayer, distanceSq[nPlayer]);
    CQmAniObject::Render();
}

bool CQmGameObject::IsSeenBy(int nPlayer, float* pDistanceSq) const
{
    constexpr float fSight = 20000, fAlwaysSeen = 300;   // the second also behind the camera
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(nPlayer);
    if (!pCamera)
        return false;
    const D3DXVECTOR3 way = GetPosition() - pCamera->m_Cross.GetPosition();
    const D3DXVECTOR3 front(pCamera->m_Cross.m_ZVector);
    *pDistanceSq = D3DXVec3LengthSq(&way);
    return *pDistanceSq < fSight * fSight && (D3DXVec3Dot(&way, &front) >= 0 || *pDistanceSq < fAlwaysSeen * fAlwaysSeen);
}

void CQmGameObject::DrawGauge(int nPlayer, float fDistanceSq) const
{
    const float fReach = float(g_QMGameData.nGaugeDistance), fReachSq = fReach * fReach;
    if ((m_nUnitKind != UNIT_FOOT_SOLDIER && m_nUnitKind != UNIT_FOOT_SOLDIER_4) || m_nHP == 0 || fDistanceSq > 0.75f * fReachSq ||
        fDistanceSq < 100 * 100)
        return;
    const CTwCamera* pCamera = Kernel().GetCamera(CQmWorld::GetInstance()->GetPlayerCamera(nPlayer));
    if (!pCamera)
        return;
    D3DXVECTOR3 point;
    const_cast<CTwCamera*>(pCamera)->ProjectNoViewport(GetPosition() + D3DXVECTOR3(0, m_vBoxSize.y + 20, 0), point);
    if (point.x < -1 || point.x > 1 || point.y < -1 || point.y > 1 || point.z < 0)
        return;

    const float fNearness = 1 - fDistanceSq / fReachSq, fAlpha = std::min(fNearness, 1.0f);
    const int nWidth = int(fNearness * 100), nHeight = int(fNearness * 6);
    const int nFilled = int(float(m_nHP) / float(std::max(m_nMaxHP, 1)) * nWidth);
    const int nLeft = int((point.x + 1) * Kernel().GetDevice()->GetBackBufferWidth() * 0.5f) - nWidth / 2;
    const int nTop = int(Kernel().GetDevice()->GetBackBufferHeight() * (point.y - 1) * -0.5f) - nHeight / 2;
    const bool bFriendly = m_nForce == 0;
    Kernel().SetUILayer(g_QMGameData.nPlayerCount == 1 ? -1 : nPlayer);
    Kernel().DrawUIRect(1, nLeft - 1, nTop - 1, nWidth + 2, nHeight + 2, point.z, 0, 0, 0, fAlpha);
    Kernel().DrawUIRect(1, nLeft, nTop, nFilled, nHeight, point.z, bFriendly ? 0 : 1, bFriendly ? 1 : 0, 0, fAlpha);
    Kernel().SetUILayer(-1);
}
