#include "QmTroopManager.h"

#include "QmFlyingObject.h"
#include "QmFootSoldier.h"
#include "QmGame.h"
#include "QmHorseObject.h"
#include "QmInterfaceManager.h"
#include "QmProp.h"
#include "QmTroopAIObject.h"
#include "QmTroopObject.h"
#include "QmUnitAI.h"
#include "QmUnitTable.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "TWMapRecords.h"
#include "TWMapTypes.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

namespace {

constexpr float ATTACK_RANGE = 6000;   // of troops that shoot or fly
constexpr float SMALLEST_UNIT = 0.9f, LARGEST_UNIT = 1.1f;

/// Makes a unit of a UNIT_TYPE; an empty pair: there is no such type.
CSmartPtr CreateUnit(int nUnitType, const CTwCross& frame)
{
    switch (nUnitType) {
    case UNIT_TYPE_FOOT_SOLDIER:
        return CreateGameObject<CQmFootSoldier>(&frame);
    case UNIT_TYPE_FLYING:
        return CreateGameObject<CQmFlyingObject>(&frame);
    case UNIT_TYPE_HORSE:
        return CreateGameObject<CQmHorseObject>(&frame);
    case UNIT_TYPE_FOOT_SOLDIER_4:
        return CreateGameObject<CQmFootSoldier4>(&frame);
    }
    return {};
}

std::string ScriptName(int nUnit, const char* szVariant)
{
    return CQmUnitTable::GetInstance()->GetUnit(nUnit)->szName + std::string(szVariant);
}

/// A kind of rider may have a script of his own for his horse, as cavalry does.
std::string HorseScript(int nRider, int nHorse)
{
    const std::string own = ScriptName(nRider, "_horse.ai"), path = Kernel().GetCurrentDirectory() + ("AI\\Unit\\" + own);
    return TwFileExists(path.c_str()) ? own : ScriptName(nHorse, "_Default.ai");
}

std::string UnitScript(const char* szFromMap, int nUnit)
{
    const bool bNamed = szFromMap[0] != 0 && BYTE(szFromMap[0]) != 0xFF && atoi(szFromMap) != -1;
    return bNamed ? szFromMap : ScriptName(nUnit, "_Default.ai");
}

/// The row's entries before the first -1.
template <size_t N>
int CountUnits(const int (&pRow)[N])
{
    return int(std::find(pRow, pRow + N, -1) - pRow);
}

/// The places of a troop's units, in rows around the middle of its rectangle. At the edge of the map they stand farther inside:
/// who begins beside it can neither come in nor be reached. The same holds within a tent or a rock.
class Formation
{
public:
    Formation(const CQmWorld& world, const TWMapTroop& record)
        : m_World(world), m_Record(record), m_nSpacing(record.nSpacing == -1 ? 500 : record.nSpacing * 100),
          m_fCos(std::cos(record.nDirection * STEP)), m_fSin(std::sin(record.nDirection * STEP))
    {
        const float fWide = float(record.nColumns * m_nSpacing) / 2 + JITTER, fDeep = JITTER - GetLeaderOffset();
        m_vCenter =
            world.GetPlaceOnMap(std::trunc((record.x0 + record.x1) / 2), std::trunc((record.z0 + record.z1) / 2),
                                std::abs(m_fCos) * fWide + std::abs(m_fSin) * fDeep, std::abs(m_fSin) * fWide + std::abs(m_fCos) * fDeep);
    }

    vector2 GetCenter() const { return GetOpenPlace(m_vCenter); }

    float GetRadius() const
    {
        constexpr int nMargin = 500;
        return float(int(std::hypot(float(m_Record.nColumns * m_nSpacing), float(m_Record.nRows * m_nSpacing))) / 2 + nMargin);
    }

    CTwCross GetPlace(int i) const
    {
        const float fLeft = -m_Record.nColumns * m_nSpacing * 0.5f, fFront = -m_Record.nRows * m_nSpacing * 0.5f;
        const float x = fLeft + i % m_Record.nColumns * m_nSpacing, z = fFront + i / m_Record.nColumns * m_nSpacing;
        const float dx = RandomFloat(x - JITTER, x + JITTER);
        const float dz = RandomFloat(z - JITTER, z + JITTER);
        return Turn(dx, dz);
    }

    CTwCross GetLeaderPlace() const { return Turn(0, GetLeaderOffset()); }

private:
    static constexpr float STEP = 0.785398f, JITTER = 50;

    float GetLeaderOffset() const { return float(-(m_Record.nRows * m_nSpacing / 2 + m_nSpacing)); }

    CTwCross Turn(float dx, float dz) const
    {
        constexpr unsigned nYawStep = 128, nHalfTurn = 512, nFullTurn = 1024;
        const auto [x, z] = GetOpenPlace({m_vCenter.x + m_fCos * dx - m_fSin * dz, m_vCenter.y + m_fSin * dx + m_fCos * dz});
        CTwCross frame;
        frame.RotateYaw(int((unsigned(m_Record.nDirection) * nYawStep + nHalfTurn) % nFullTurn));
        frame.SetPosition(x, Kernel().GetWorldHeight(x, z), z);
        return frame;
    }

    vector2 GetOpenPlace(const vector2& place) const { return m_Record.nType == TROOPTYPE_FLYING ? place : m_World.GetOpenPlace(place); }

    const CQmWorld& m_World;
    const TWMapTroop& m_Record;
    int m_nSpacing;
    float m_fCos, m_fSin;
    vector2 m_vCenter;
};

/// The troops that others may meet, each a circle on the ground.
class TroopCircles
{
public:
    struct Circle
    {
        explicit Circle(CQmTroopObject& troop)
            : x(troop.m_Pos.x), z(troop.m_Pos.z), fRadius(troop.m_fRadius), nSide(troop.m_nSide), pTroop(&troop)
        {}
        bool Overlaps(const Circle& other) const
        {
            const float dx = x - other.x, dz = z - other.z, fReach = fRadius + other.fRadius;
            return dx * dx + dz * dz < fReach * fReach;
        }

        float x, z, fRadius;
        int nSide;
        CQmTroopObject* pTroop;
    };

    void Collect(const std::vector<CSmartPtr>& troops)
    {
        m_Circles.clear();
        m_Order.clear();
        m_fWidest = 0;
        for (const CSmartPtr& hTroop : troops) {
            CQmTroopObject& troop = *ToTroop(hTroop);
            if (troop.IsEliminated() || !troop.m_bEnable || troop.IsCrew() || troop.IsHerd())
                continue;
            m_Order.push_back(int(m_Circles.size()));
            m_Circles.emplace_back(troop);
            m_fWidest = std::max(m_fWidest, troop.m_fRadius);
        }
        std::sort(m_Order.begin(), m_Order.end(), [this](int a, int b) { return m_Circles[a].x < m_Circles[b].x; });
    }

    const std::vector<Circle>& GetAll() const { return m_Circles; }

    /// Enemies on the ground whose circles overlap this one, in the order in which they were collected. Valid until the next call.
    const std::vector<CQmTroopObject*>& FindEnemies(const Circle& circle)
    {
        return Find(circle, [&](const Circle& other) { return circle.nSide != other.nSide && other.pTroop->m_nType != TROOPTYPE_FLYING; });
    }

    const std::vector<CQmTroopObject*>& FindFriendsWithRoom(const Circle& circle)
    {
        return Find(circle, [&](const Circle& other) {
            return circle.nSide == other.nSide && circle.pTroop != other.pTroop && other.pTroop->ClaimsRoom();
        });
    }

private:
    template <class Test>
    const std::vector<CQmTroopObject*>& Find(const Circle& circle, Test test)
    {
        const float fReach = circle.fRadius + m_fWidest;
        m_Met.clear();
        auto next =
            std::lower_bound(m_Order.begin(), m_Order.end(), circle.x - fReach, [this](int i, float x) { return m_Circles[i].x < x; });
        for (; next != m_Order.end() && m_Circles[*next].x <= circle.x + fReach; ++next) {
            const Circle& other = m_Circles[*next];
            if (test(other) && circle.Overlaps(other))
                m_Met.push_back(*next);
        }
        std::sort(m_Met.begin(), m_Met.end());
        m_Found.clear();
        for (const int i : m_Met)
            m_Found.push_back(m_Circles[i].pTroop);
        return m_Found;
    }

    std::vector<Circle> m_Circles;
    std::vector<int> m_Order, m_Met;   // indices of circles: from left to right, and those that one meets
    std::vector<CQmTroopObject*> m_Found;
    float m_fWidest = 0;
};

}

CQmTroopManager::~CQmTroopManager()
{
    for (const int nSkin : m_nMarkerSkin)
        if (nSkin != -1)
            Kernel().ReleaseSkin(nSkin);
    CQmTroopObject::DeleteAll();
}

bool CQmTroopManager::LoadResources()
{
    const CTwFolder folder("misc");
    m_nMarkerSkin[0] = Kernel().LoadSkin(-1, "ha.skin");
    m_nMarkerSkin[1] = Kernel().LoadSkin(-1, "ha_pink.skin");
    return true;
}

// Making troops

void CQmTroopManager::GiveAI(CQmGameObject& unit, const std::string& script)
{
    if (m_BrokenFiles.count(script))
        return;
    auto* pAI = new CQmUnitAI;
    if (pAI->Load(script.c_str(), unit.GetHandle())) {
        unit.SetAIObject(pAI->m_hSelf);
        return;
    }
    delete pAI;
    m_BrokenFiles.insert(script);
}

CSmartPtr CQmTroopManager::Register(CQmTroopObject* pTroop)
{
    pTroop->m_hSelf = CQmTroopObject::s_TroopMng.Register(pTroop);
    m_TroopList.push_back(pTroop->m_hSelf);
    return pTroop->m_hSelf;
}

/// What is in a unit's hand from the start.
static bool IsWeapon(const ASData::PartList& part)
{
    const bool bBySignal = part.nSelection == PART_BY_SIGNAL || part.nSelection == PART_BY_SIGNAL_2;
    return bBySignal && part.nGroup == PARTS_SHOWN && part.nKind == PART_RIGID;
}

const std::vector<std::string>& CQmTroopManager::GetMissingFiles(int nUnit)
{
    const auto [known, bIsNew] = m_MissingFiles.try_emplace(nUnit);
    if (!bIsNew)
        return known->second;
    const auto need = [&missing = known->second](const std::string& file, bool bLoaded) {
        if (bLoaded)
            return;
        if (std::find(missing.begin(), missing.end(), file) == missing.end())
            missing.push_back(file);
    };
    const auto needSkin = [&](const std::string& file) {
        const int nSkin = Kernel().ShareSkin(file.c_str());
        Kernel().ReleaseSkin(nSkin);
        need(nSkin != -1 ? file : FindBrokenFile(file), nSkin != -1);
    };
    const UNIT_RECORD* pRecord = CQmUnitTable::GetInstance()->GetUnit(nUnit);
    need("sox\\chardata.sox", pRecord != nullptr);
    if (!pRecord)
        return known->second;
    const UNIT_RECORD& record = *pRecord;
    for (int i = 0; i < record.nSkinVariation; ++i)
        needSkin(CQmGameObject::GetSkinFile(record, i));
    const int nAniSet = Kernel().LoadAni(-1, record.szAni, true);
    Kernel().ReleaseAni(nAniSet);
    need(record.szAni, nAniSet != -1);
    const ASSignalData* pSignals = CQmGameObject::LoadSignalData(record);
    need(std::string("as\\") + record.szSignalFile, !pSignals->m_SignalLists.empty());   // or his blows hit nobody
    ReleaseSignalData(pSignals);
    const ASData* pInfo = CQmGameObject::LoadUnitInfo(record);
    need(std::string("as\\") + record.szInfoFile, !pInfo->m_AniList.empty());
    for (const ASData::PartList& part : pInfo->m_PartLists)
        if (IsWeapon(part))
            std::for_each(part.partNames.begin(), part.partNames.end(), needSkin);
    ReleaseUnitInfo(pInfo);
    return known->second;
}

/// Whether soldiers of that kind can come. It names each file that is missing once.
bool CQmTroopManager::HasFiles(int nUnit)
{
    const std::vector<std::string>& missing = GetMissingFiles(nUnit);
    for (const std::string& file : missing)
        if (m_BrokenFiles.insert(file).second)
            CQmInterfaceManager::GetInstance()->ShowNotice(file + " cannot be loaded,\nso its units are missing.");
    return missing.empty();
}

/// Makes a unit of the troop on the stage; null: the game has no such kind, or lacks its files.
CQmGameObject* CQmTroopManager::AddUnit(CQmWorld* pWorld, CQmTroopObject& troop, int nUnit, int nTeam, int nSide, const CTwCross& frame,
                                        float fMinScale, float fMaxScale)
{
    const UNIT_RECORD* pRecord = CQmUnitTable::GetInstance()->GetUnit(nUnit);
    const CSmartPtr hUnit = pRecord && HasFiles(nUnit) ? CreateUnit(pRecord->nUnitType, frame) : CSmartPtr();
    CQmGameObject* pUnit = ToUnit(hUnit);
    if (!pUnit)
        return nullptr;
    pUnit->Initialize(nUnit, nTeam, nSide, troop.m_hSelf, fMinScale, fMaxScale);
    pWorld->AddUnitToGrid(hUnit);
    troop.AddUnit(hUnit);
    return pUnit;
}

CSmartPtr CQmTroopManager::CreateTroopObject(const TWMapTroop& record, const vector2& place, float fRadius, int nUnits)
{
    CQmTroopObject* pTroop = nullptr;
    switch (record.nType) {
    case -1:
        DebugPrint("Troop %s type is not setting\n", record.szName);
        [[fallthrough]];
    case TROOPTYPE_MELEE:
    case TROOPTYPE_SIEGE:
        pTroop = new CQmTroopObject;
        break;
    case TROOPTYPE_RANGE:
        pTroop = new CQmRangeTroopObject(ATTACK_RANGE);
        break;
    case TROOPTYPE_FLYING:
        pTroop = new CQmFlyingTroopObject(ATTACK_RANGE);
        break;
    default:
        TwAssert(false, "0&&\"Unknown Troop Type\"");
        return {};
    }
    pTroop->Init(place.x, place.y, fRadius, record.nTeam, record.nSide, record.nID, record.szName, record.nType, nUnits, m_nMarkerSkin);
    if (record.nSpeed > 0)
        pTroop->m_fSpeed = float(std::min(record.nSpeed, TWMapTroop::FASTEST));
    return Register(pTroop);
}

void CQmTroopManager::CreateTroop(CQmWorld* pWorld, const TWMapTroop& record)
{
    constexpr int nDefaultHP = 777;
    if (!TwAssert(std::max(record.nColumns, record.nRows) <= TWMapTroop::MOST_IN_LINE && record.nSpacing <= TWMapTroop::WIDEST_SPACING,
                  "the troop's record is damaged"))
        return;
    const Formation formation(*pWorld, record);
    const bool bHasLeader = record.nLeader != -1;
    const int nKinds = CountUnits(record.nUnit), nHorseKinds = CountUnits(record.nHorse);
    const int nPlaces = std::max(record.nColumns, 0) * std::max(record.nRows, 0);
    const int nSoldiers = nKinds > 0 || nHorseKinds > 0 ? nPlaces : 0, nUnits = nSoldiers + bHasLeader;   // a leader may be alone
    CQmTroopObject* pTroop = ToTroop(CreateTroopObject(record, formation.GetCenter(), formation.GetRadius(), nUnits));
    if (!pTroop)
        return;

    (new CQmTroopAIObject)->Init(record.nTroopAI, pTroop->m_hSelf);

    const int nUnitHP = record.nTotalHP > 0 && nUnits > 0 ? std::max(record.nTotalHP / nUnits, 1) : nDefaultHP;
    for (int i = 0; i < nUnits; ++i) {
        if (Kernel().GetObject(std::max(Kernel().GetPoolSize() - m_nReservedObjects, 0))) {   // the pool is filled from its start
            m_nLeftOut += nUnits - i;
            break;
        }
        const bool bLeads = i == nSoldiers;
        const CTwCross frame = bLeads ? formation.GetLeaderPlace() : formation.GetPlace(i);
        CQmGameObject* pRider = nullptr;
        int nRider = -1;
        const int nPick = nKinds > 0 ? int(RandomChoice(nKinds)) : -1;
        if (nPick != -1 || bLeads) {
            nRider = bLeads ? record.nLeader : record.nUnit[nPick];
            pRider = AddUnit(pWorld, *pTroop, nRider, record.nTeam, record.nSide, frame, SMALLEST_UNIT, LARGEST_UNIT);
            if (pRider) {
                if (bLeads)
                    pTroop->SetLeader(pRider->GetHandle());
                pRider->m_nHP = pRider->m_nMaxHP = nUnitHP;
                GiveAI(*pRider, UnitScript(bLeads ? record.szLeaderAI : record.szUnitAI[nPick], nRider));
            }
        }
        if (nHorseKinds > 0) {
            const int nHorse = record.nHorse[RandomChoice(nHorseKinds)];
            CQmGameObject* pHorse = AddUnit(pWorld, *pTroop, nHorse, record.nTeam, record.nSide, frame, 1, 1);
            if (pHorse && pRider) {
                GiveAI(*pHorse, HorseScript(nRider, nHorse));
                pRider->Mount(pHorse->GetHandle());
            }
        }
    }
    pTroop->SetEnable(record.bEnable != 0);
}

void CQmTroopManager::CreatePlayerTroop(int nID, CQmWorld*, const CSmartPtr& hHero, int nType, const char* szName, int nPlayer)
{
    constexpr float fRadius = 500;
    CQmGameObject* pHero = ToUnit(hHero);
    if (!TwAssert(nPlayer == 0 || nPlayer == 1, "nPlayer == 0 || nPlayer == 1") || !pHero)
        return;
    TwAssert(!m_hPlayerTroop[nPlayer], "m_hPlayerTroop[nPlayer] == NULL");
    auto* pTroop = new CQmPlayerTroopObject;
    pTroop->SetLeader(hHero);
    const D3DXVECTOR3 place = pHero->m_Cross.GetPosition();
    pTroop->Init(place.x, place.z, fRadius, pHero->m_nTeam, pHero->m_nForce, nID, szName, nType, 0, m_nMarkerSkin);
    m_hPlayerTroop[nPlayer] = pHero->m_Troop = Register(pTroop);
}

void CQmTroopManager::SetPlayerHero(const CSmartPtr& hHero, int nPlayer)
{
    if (!TwAssert(nPlayer == 0 || nPlayer == 1, "nPlayer == 0 || nPlayer == 1"))
        return;
    const bool bReplaces = bool(m_hPlayerHero[nPlayer]);
    m_hPlayerHero[nPlayer] = hHero;
    CQmTroopObject* pTroop = ToTroop(m_hPlayerTroop[nPlayer]);
    if (!bReplaces || !pTroop)
        return;
    pTroop->SetLeader(hHero);
    if (CQmGameObject* pHero = ToUnit(hHero))
        pHero->m_Troop = m_hPlayerTroop[nPlayer];
}

void CQmTroopManager::CreatePropTroop(CQmWorld* pWorld, CQmProp* pProp)
{
    constexpr int nCrewHP = 500, nCrewTeam = 1, nCrewSide = 1;
    const int nCrew = pProp->m_pNamedData ? pProp->m_pNamedData->nParam1 : 0;
    if (nCrew == 0 || !CQmUnitTable::GetInstance()->GetUnit(nCrew))   // 0: the map sets none
        return;
    if (pProp->GetBookingCount() == 0)
        CQmInterfaceManager::GetInstance()->ShowNotice(std::string("The model ") + pProp->GetTypeData()->szName +
                                                       " has no places for a crew.");
    auto* pTroop = new CQmPropTroopObject;
    pProp->m_hCrew = Register(pTroop);
    for (int i = 0; i < pProp->GetBookingCount(); ++i) {
        const D3DXVECTOR3 booking(pProp->GetBooking(i));
        D3DXVECTOR3 place;
        D3DXVec3TransformCoord(&place, &booking, pProp->GetEngineMatrix());
        CTwCross frame(*pProp->GetEngineMatrix());   // they look where it faces
        frame.Orthonormalize();
        frame.SetPosition(place.x, place.y, place.z);
        CQmGameObject* pUnit = AddUnit(pWorld, *pTroop, nCrew, nCrewTeam, nCrewSide, frame, SMALLEST_UNIT, LARGEST_UNIT);
        if (!pUnit)
            continue;
        pUnit->m_nHP = pUnit->m_nMaxHP = nCrewHP;
        pUnit->m_bGravity = false;   // it stays up there
        GiveAI(*pUnit, ScriptName(nCrew, "_Prop.ai"));
    }
    pTroop->SetEnable(true);
}

void CQmTroopManager::SetGuardian(int nPlayer, const CSmartPtr& hTroop, int nValue, int nAIID)
{
    if (!TwAssert(nPlayer == 0 || nPlayer == 1, "nPlayer == 0 || nPlayer == 1"))
        return;
    // One that is named again gets its new orders, and others take the place of the fallen.
    const auto hasFallen = [](const GUARDIAN_INFO& guardian) {
        const CQmTroopObject* pTroop = ToTroop(guardian.hGuardian);
        return !pTroop || pTroop->m_bAnnihilated;
    };
    auto& guardians = m_GuardianInfo[nPlayer];
    auto slot =
        std::find_if(std::begin(guardians), std::end(guardians), [&](const auto& guardian) { return guardian.hGuardian == hTroop; });
    if (slot == std::end(guardians))
        slot = std::find_if(std::begin(guardians), std::end(guardians), hasFallen);
    if (slot != std::end(guardians))
        *slot = {hTroop, nValue, nAIID};
}

bool CQmTroopManager::IsGuardian(const CSmartPtr& hTroop) const
{
    return std::any_of(&m_GuardianInfo[0][0], &m_GuardianInfo[0][0] + PLAYERS * GUARDIANS,
                       [&](const GUARDIAN_INFO& guardian) { return guardian.hGuardian == hTroop; });
}

// Finding troops

CSmartPtr CQmTroopManager::GetTroopByName(const char* szName) const
{
    for (const CSmartPtr& hTroop : m_TroopList)
        if (strcmp(ToTroop(hTroop)->m_szName, szName) == 0)
            return hTroop;
    return {};
}

template <class Test>
void CQmTroopManager::FindTroops(const vector2& point, float fRadius, std::vector<CSmartPtr>& found, Test test) const
{
    found.clear();
    for (const CSmartPtr& hTroop : m_TroopList) {
        const CQmTroopObject& troop = *ToTroop(hTroop);
        const float dx = troop.m_Pos.x - point.x, dz = troop.m_Pos.z - point.y;
        if (dx * dx + dz * dz < fRadius * fRadius && !troop.IsEliminated() && !troop.IsCrew() && test(troop))
            found.push_back(hTroop);
    }
}

void CQmTroopManager::GetTroopsInRange(const vector2& point, float fRadius, std::vector<CSmartPtr>& found) const
{
    FindTroops(point, fRadius, found, [](const CQmTroopObject&) { return true; });
}

void CQmTroopManager::GetOtherTeamTroopsInRange(const vector2& point, float fRadius, int nTeam, std::vector<CSmartPtr>& found) const
{
    FindTroops(point, fRadius, found, [=](const CQmTroopObject& troop) { return troop.m_nTeam != nTeam; });
}

template <class Test>
void CQmTroopManager::SwitchInArea(float x1, float z1, float x2, float z2, bool bEnable, Test test)
{
    for (const CSmartPtr& hTroop : m_TroopList) {
        CQmTroopObject& troop = *ToTroop(hTroop);
        if (x1 < troop.m_Pos.x && troop.m_Pos.x < x2 && z1 < troop.m_Pos.z && troop.m_Pos.z < z2 && test(troop.m_nSide))
            troop.SetEnable(bEnable);
    }
}

void CQmTroopManager::EnableTroopsInArea(float x1, float z1, float x2, float z2)
{
    SwitchInArea(x1, z1, x2, z2, true, [](int) { return true; });
}

void CQmTroopManager::EnableEnemyTroopsInArea(float x1, float z1, float x2, float z2)
{
    SwitchInArea(x1, z1, x2, z2, true, [](int nSide) { return nSide != 0; });
}

void CQmTroopManager::DisableEnemyTroopsInArea(float x1, float z1, float x2, float z2)
{
    SwitchInArea(x1, z1, x2, z2, false, [](int nSide) { return nSide != 0; });
}

void CQmTroopManager::EnableFriendTroopsInArea(float x1, float z1, float x2, float z2)
{
    SwitchInArea(x1, z1, x2, z2, true, [](int nSide) { return nSide == 0; });
}

void CQmTroopManager::DisableFriendTroopsInArea(float x1, float z1, float x2, float z2)
{
    SwitchInArea(x1, z1, x2, z2, false, [](int nSide) { return nSide == 0; });
}

// Update

void CQmTroopManager::Process()
{
    CQmTroopObject::ProcessAll();
    MarkAnnihilatedTroops();
    UpdateEngagements();
}

void CQmTroopManager::MarkAnnihilatedTroops()
{
    for (const CSmartPtr& hTroop : m_TroopList) {
        CQmTroopObject& troop = *ToTroop(hTroop);
        if (!troop.m_bAnnihilated && !troop.IsEliminated() && !troop.HasLiveUnits())
            troop.m_bAnnihilated = true;
    }
}

/// Drops the opponents that have moved away, and takes on those that the troop has met.
static void UpdateOpponents(const TroopCircles::Circle& circle, TroopCircles& circles)
{
    CQmTroopObject& troop = *circle.pTroop;
    for (int i = troop.GetMeleeCount() - 1; i >= 0; --i) {
        CQmTroopObject& enemy = *ToTroop(troop.GetMeleeOpponent(i));
        if (!circle.Overlaps(TroopCircles::Circle(enemy)))
            troop.RemoveMeleeTarget(enemy.m_hSelf);
    }
    if (troop.m_nType == TROOPTYPE_FLYING)
        return;
    constexpr int nPeriod = 16;   // updates between two looks for a way round, and for friends
    const bool bLooksRound = (GetFrameCount() + std::abs(troop.m_nId)) % nPeriod == 0;
    for (const CQmTroopObject* pEnemy : circles.FindEnemies(circle))
        if (!troop.IsMeleeTarget(pEnemy->m_hSelf) && (troop.CanWalkStraightTo(*pEnemy) || (bLooksRound && troop.CanSoonReach(*pEnemy))))
            troop.AddMeleeTarget(pEnemy->m_hSelf);
    if (bLooksRound && troop.ClaimsRoom()) {
        troop.MeasureRoom();
        troop.SetNearFriends(circles.FindFriendsWithRoom(circle));
    }
}

void CQmTroopManager::UpdateEngagements()
{
    static TroopCircles circles;   // keeps its memory
    circles.Collect(m_TroopList);
    for (const TroopCircles::Circle& circle : circles.GetAll())
        if (circle.pTroop->AcceptsMelee())
            UpdateOpponents(circle, circles);
    for (const CSmartPtr& hTroop : m_TroopList)
        ToTroop(hTroop)->PurgeMeleeList();
}

void CQmTroopManager::DrawTroopRoutes()
{
    for (const CSmartPtr& hTroop : m_TroopList)
        ToTroop(hTroop)->DrawRoute();
}
