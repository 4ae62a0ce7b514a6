#include "QmTroopAIObject.h"

#include "QmGame.h"
#include "QmInterfaceManager.h"
#include "QmKeptList.h"
#include "QmTroopObject.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "TWMapRecords.h"
#include "TWMapTypes.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <utility>

CSmartPtrList CQmTroopAIObject::s_ObjectMng(40);

namespace {

constexpr int UPDATES_OF_PASS = 60;
constexpr int FILTER_BITS = 64;
constexpr float PATH_END = 200;   // a troop nearer than this has walked the path

enum Direction
{
    Forward = 2,
    Backward = 3
};

bool Compare(int nLeft, const char* szOperator, int nRight)
{
    const char nFirst = szOperator[0], nSecond = nFirst ? szOperator[1] : 0;
    const bool bOrEqual = nSecond == '=';
    switch (nFirst) {
    case '=':
        TwAssert(nSecond == 0, "pOperStr[1] == NULL");
        return nLeft == nRight;
    case '!':
        TwAssert(bOrEqual, "pOperStr[1] == '='");
        return nLeft != nRight;
    case '<':
        TwAssert(nSecond == 0 || bOrEqual, "pOperStr[1] == NULL");
        return bOrEqual ? nLeft <= nRight : nLeft < nRight;
    case '>':
        TwAssert(nSecond == 0 || bOrEqual, "pOperStr[1] == NULL");
        return bOrEqual ? nLeft >= nRight : nLeft > nRight;
    }
    return TwAssert(false, "0");
}

/// Calls the function with each path of the map that a slot from first to last names.
template <class Function>
void ForEachAIPath(int nFirst, int nLast, Function function)
{
    for (int i = 0; i < World().GetPathCount(); ++i) {
        const TWMapPath& path = *World().GetPath(i);
        for (int nSlot = std::max(nFirst, 0); nSlot <= std::min(nLast, CQmStageData::AI_PATHS - 1); ++nSlot)
            if (World().m_AIPathID[nSlot] == path.nID) {
                function(path);
                break;
            }
    }
}

float DistanceSq(const D3DXVECTOR3& v, const TWMapPoint& point)
{
    const D3DXVECTOR3 way = v - D3DXVECTOR3(point.x, point.y, point.z);
    return D3DXVec3LengthSq(&way);
}

int NearestPoint(const TWMapPath& path, const D3DXVECTOR3& v)
{
    const auto nearer = [&](const TWMapPoint& a, const TWMapPoint& b) { return DistanceSq(v, a) < DistanceSq(v, b); };
    return int(std::min_element(path.vecPoint.begin(), path.vecPoint.end(), nearer) - path.vecPoint.begin());
}

/// Where a troop begins that has this point of the path nearest: who is on his way to the next one goes on, also after a fight.
int GetFirstPoint(const TWMapPath& path, int nNearest, bool bForward, const D3DXVECTOR3& here)
{
    constexpr float fBeside = 1000;
    const int nNext = nNearest + (bForward ? 1 : -1);
    if (nNext < 0 || nNext >= int(path.vecPoint.size()))
        return nNearest;
    const TWMapPoint &from = path.vecPoint[nNearest], &to = path.vecPoint[nNext];
    const vector2 way(to.x - from.x, to.z - from.z), walked(here.x - from.x, here.z - from.z);
    const float fBesideWay = std::abs(way.x * walked.y - way.y * walked.x) / std::max(std::hypot(way.x, way.y), 1.0f);
    return DotProduct(way, walked) > 0 && fBesideWay < fBeside ? nNext : nNearest;
}

}

/// Hands out a command's parameters one after the other; after the last one come zeros and empty texts.
class CQmTroopAIObject::Arguments
{
public:
    explicit Arguments(const TROOP_AI_COMMAND& command) : m_Params(command.params) {}

    int Int() { return m_nNext < m_Params.size() ? m_Params[m_nNext++].GetInt() : 0; }
    float Distance() { return float(Int()); }
    const char* Text() { return m_nNext < m_Params.size() ? m_Params[m_nNext++].GetString() : ""; }
    void Skip() { m_nNext++; }

    TROOP_AI_FILTERS Filters()
    {
        TROOP_AI_FILTERS filters;
        while (m_nNext < m_Params.size() && (*m_Params[m_nNext].GetString() == '+' || *m_Params[m_nNext].GetString() == '-')) {
            const bool bWanted = *Text() == '+';
            const int nType = Int();
            (bWanted ? filters.nWanted : filters.nUnwanted) |= uint64_t(1) << (nType > 0 && nType < FILTER_BITS ? nType : 0);
        }
        return filters;
    }

    /// false: neither forward nor backward, which is reported; then there is no way to go.
    bool Direction(bool* pForward)
    {
        const int nDirection = Int();
        *pForward = nDirection == Forward;
        return TwAssert(nDirection == Forward || nDirection == Backward, "nMoveDirType == Forward || nMoveDirType == Backward");
    }

private:
    const std::vector<CQmParamVariable>& m_Params;
    size_t m_nNext = 0;
};

/// null: the stage's script has none of that number.
static const TROOP_AI_DEFINITION* FindDefinition(int nAIID)
{
    const TROOP_AI_DEFINITIONS& definitions = World().m_TroopAI;
    const auto found = std::find_if(definitions.begin(), definitions.end(), [=](const auto& p) { return p->nId == nAIID; });
    return found == definitions.end() ? nullptr : found->get();
}

CQmTroopAIObject::CQmTroopAIObject() { m_hSelf = s_ObjectMng.Register(this); }

CQmTroopAIObject::~CQmTroopAIObject() { s_ObjectMng.Unregister(m_hSelf.nHandle); }

bool CQmTroopAIObject::Init(int nAIID, const CSmartPtr& hTroop)
{
    m_nAIId = nAIID;
    m_hTroop = hTroop;
    m_pGroupData = FindDefinition(nAIID);
    const CQmTroopObject* pTroop = ToTroop(hTroop);
    if (nAIID != -1 && !m_pGroupData && pTroop && !World().m_bTroopAIDamaged) {
        const std::string troop = pTroop->m_szName, number = std::to_string(nAIID);
        const std::string text = "\"" + troop + "\" shall have the troop AI " + number + ",\nwhich this map's script doesn't have.";
        CQmInterfaceManager::GetInstance()->ShowNotice(text);
    }
    return true;
}

// All objects

bool CQmTroopAIObject::LoadScript(const char* szFile) { return LoadTroopAIScript(szFile, World().m_TroopAI); }

void CQmTroopAIObject::ProcessAll()
{
    if (GetFrameCount() % UPDATES_OF_PASS == 0)
        s_ObjectMng.ForEach<CQmTroopAIObject>([](CQmTroopAIObject& ai) { ai.Process(); });
}

void CQmTroopAIObject::ReleaseAll()
{
    s_ObjectMng.ForEach<CQmTroopAIObject>([](CQmTroopAIObject& ai) { delete &ai; });
}

bool CQmTroopAIObject::SwitchDefinition(const CSmartPtr& hTroop, int nAIID)
{
    if (nAIID != -1 && !FindDefinition(nAIID))
        return false;
    s_ObjectMng.ForEach<CQmTroopAIObject>([&](CQmTroopAIObject& ai) {
        if (ai.m_hTroop == hTroop && ai.m_nAIId != nAIID)
            ai.Init(nAIID, hTroop);
    });
    return true;
}

void CQmTroopAIObject::EnableAI(const CSmartPtr& hTroop, bool bEnable)
{
    s_ObjectMng.ForEach<CQmTroopAIObject>([&](CQmTroopAIObject& ai) {
        if (ai.m_hTroop == hTroop)
            ai.m_bEnable = bEnable;
    });
}

void CQmTroopAIObject::SetAIPath(int nSlot, int nPathID)
{
    if (TwAssert(nSlot >= 0 && nSlot < CQmStageData::AI_PATHS, "nAIPathID >= 0 && nAIPathID < MAX_AI_PATH_ID"))
        World().m_AIPathID[nSlot] = nPathID;
}

// One pass

void CQmTroopAIObject::Process()
{
    m_pTroop = ToTroop(m_hTroop);
    if (!TwAssert(m_pTroop != nullptr, "CQmTroopAIObject::s_ObjectMng[i]->IsParentTroop()") ||
        m_pTroop->IsEliminated())   // it would also keep its place behind a leader
        return;
    if (!m_bEnable || !m_pGroupData)
        return;
    const char* szJumpLabel = nullptr;
    for (const TROOP_AI_COMMAND& command : m_pGroupData->commands) {
        if (szJumpLabel) {
            if (command.nKind == TROOP_AI_COMMAND::LABEL && strcmp(command.params[0].GetString(), szJumpLabel) == 0)
                szJumpLabel = nullptr;
        } else if (command.nKind == TROOP_AI_COMMAND::CONDITION) {
            szJumpLabel = CheckCondition(command);
        } else if (command.nKind == TROOP_AI_COMMAND::ACTION && RunAction(command)) {
            return;
        }
    }
    m_pTroop->Stop();
    TwAssert(!szJumpLabel, "bJumpLabel == false && \"Cannat found Label\"");
}

const char* CQmTroopAIObject::CheckCondition(const TROOP_AI_COMMAND& command)
{
    Arguments arguments(command);
    const auto isNear = [&](const TROOP_AI_FILTERS& filters) {   // the troop itself counts
        World().GetTroopsInRange(m_pTroop->GetPositionXZ(), arguments.Distance(), m_FoundTroops);
        return std::any_of(m_FoundTroops.begin(), m_FoundTroops.end(), [&](const CSmartPtr& h) { return Passes(*ToTroop(h), filters); });
    };
    bool bHolds = false;
    switch (command.nCode) {
    case TAI_IF_HP: {
        const char* szOperator = arguments.Text();
        bHolds = Compare(m_pTroop->GetHPPercent(), szOperator, arguments.Int());
        break;
    }
    case TAI_IF_MELEE:
        bHolds = (arguments.Int() != 0) == m_pTroop->HasMeleeTargets();
        break;
    case TAI_IF_FRIEND:
    case TAI_IF_ENEMY:
        arguments.Skip();
        arguments.Skip();
        bHolds = isNear({uint64_t(1) << (command.nCode == TAI_IF_FRIEND ? FILTER_SAME_SIDE : FILTER_OTHER_SIDE), 0});
        break;
    case TAI_IF_TROOP:
        bHolds = isNear(arguments.Filters());
        break;
    case TAI_IF_TYPE: {
        constexpr int nFirstSelector = 7;   // 7 melee, 8 range, 9 siege, 10 flying
        const int nType = arguments.Int() - nFirstSelector + TROOPTYPE_MELEE;
        bHolds = nType >= TROOPTYPE_MELEE && nType <= TROOPTYPE_FLYING && m_pTroop->m_nType == nType;
        break;
    }
    default:
        TwAssert(false, "0");
    }
    return bHolds ? arguments.Text() : nullptr;
}

bool CQmTroopAIObject::RunAction(const TROOP_AI_COMMAND& command)
{
    Arguments arguments(command);
    switch (command.nCode) {
    case TAI_ATTACK:
        return Attack(arguments);
    case TAI_CLOSE_IN:
        return CloseIn(arguments);
    case TAI_AVOID:
        return Avoid(arguments);
    case TAI_RETREAT:
        return Retreat(arguments);
    case TAI_KEEP_RANGE:
        return KeepRange(arguments);
    case TAI_PATH:
        return WalkNearestPath(arguments, false);
    case TAI_PATH_LOOP:
        return WalkNearestPath(arguments, true);
    case TAI_PATH_RANDOM:
        return WalkRandomPath(arguments);
    case TAI_PATH_FULL:
        return WalkFullPath(arguments);
    case TAI_IDLE_1:
    case TAI_IDLE_2:
    case TAI_IDLE_3:
        return false;
    case TAI_KEEP:
        return true;   // it keeps what it is doing
    case TAI_FOLLOW:
        return Follow(arguments);
    }
    return TwAssert(false, "0");
}

// Choosing troops

bool CQmTroopAIObject::Passes(const CQmTroopObject& candidate, const TROOP_AI_FILTERS& filters) const
{
    if ((!candidate.m_bEnable || candidate.IsHerd()) && candidate.m_nSide != m_pTroop->m_nSide)
        return false;   // a reserve that nobody sees yet, or no enemy at all
    const auto holds = [&](int nFilter) {
        switch (nFilter) {
        case FILTER_SAME_SIDE:
            return candidate.m_nSide == m_pTroop->m_nSide;
        case FILTER_OTHER_SIDE:
            return candidate.m_nSide != m_pTroop->m_nSide;
        case FILTER_MELEE:
        case FILTER_RANGE:
        case FILTER_SIEGE:
        case FILTER_FLYING:
            return candidate.m_nType == nFilter - FILTER_MELEE + TROOPTYPE_MELEE;
        case FILTER_PLAYER:
            return candidate.m_nType == TROOPTYPE_PLAYER_1 || candidate.m_nType == TROOPTYPE_PLAYER_2;
        case FILTER_GUARDIAN:
            return World().IsGuardian(candidate.m_hSelf);
        case FILTER_HP_75:
            return candidate.GetHPPercent() <= 75;
        case FILTER_HP_50:
            return candidate.GetHPPercent() <= 50;
        case FILTER_HP_25:
            return candidate.GetHPPercent() <= 25;
        case FILTER_ENGAGED:
            return bool(m_pTroop->GetEngagedTroop());
        case FILTER_GROUND:
            return candidate.m_nType != TROOPTYPE_FLYING;
        }
        return TwAssert(false, "0");
    };
    for (int nFilter = 0; nFilter < FILTER_BITS; ++nFilter) {
        const uint64_t nBit = uint64_t(1) << nFilter;
        if ((filters.nWanted & nBit && !holds(nFilter)) || (filters.nUnwanted & nBit && holds(nFilter)))
            return false;
    }
    return true;
}

void CQmTroopAIObject::FindOthers(float fRange)
{
    World().GetTroopsInRange(m_pTroop->GetPositionXZ(), fRange, m_FoundTroops);
    std::erase(m_FoundTroops, m_hTroop);
}

CSmartPtr CQmTroopAIObject::FindNearestTroop(float fRange, const TROOP_AI_FILTERS& filters)
{
    FindOthers(fRange);
    std::erase_if(m_FoundTroops, [&](const CSmartPtr& hTroop) { return !Passes(*ToTroop(hTroop), filters); });
    return GetNearestFound();
}

CSmartPtr CQmTroopAIObject::GetNearestFound() const
{
    const auto nearer = [&](const CSmartPtr& a, const CSmartPtr& b) {
        return m_pTroop->GetDistance(ToTroop(a)->GetPositionXZ()) < m_pTroop->GetDistance(ToTroop(b)->GetPositionXZ());
    };
    const auto nearest = std::min_element(m_FoundTroops.begin(), m_FoundTroops.end(), nearer);
    return nearest == m_FoundTroops.end() ? CSmartPtr() : *nearest;
}

// Actions against and with other troops

bool CQmTroopAIObject::Attack(Arguments& arguments)
{
    const auto filters = arguments.Filters();
    CSmartPtr hTroop = FindNearestTroop(arguments.Distance(), filters);
    if (hTroop && m_pTroop->HasMissed(hTroop)) {
        std::erase_if(m_FoundTroops, [this](const CSmartPtr& h) { return m_pTroop->HasMissed(h); });
        if (!m_FoundTroops.empty())
            hTroop = GetNearestFound();
    }
    if (hTroop)
        m_pTroop->AttackTroop(hTroop);
    return bool(hTroop);
}

/// Goes for a troop that few others fight, past its friends.
bool CQmTroopAIObject::CloseIn(Arguments& arguments)
{
    constexpr float fAtTarget = 1000;
    const auto filters = arguments.Filters();
    const int nLimit = arguments.Int();
    FindOthers(arguments.Distance());
    const auto target = std::find_if(m_FoundTroops.begin(), m_FoundTroops.end(), [&](const CSmartPtr& hTroop) {
        const CQmTroopObject& troop = *ToTroop(hTroop);
        return troop.m_bEnable && troop.GetMeleeCount() < nLimit && Passes(troop, filters);
    });
    if (target == m_FoundTroops.end())
        return false;
    CQmKeptList<CSmartPtr> avoid;
    for (const CSmartPtr& hTroop : m_FoundTroops) {
        const CQmTroopObject& troop = *ToTroop(hTroop);
        if (troop.m_bEnable && troop.m_nSide != m_pTroop->m_nSide && troop.GetDistance(ToTroop(*target)->GetPositionXZ()) > fAtTarget)
            avoid.push_back(hTroop);
    }
    m_pTroop->MoveMercifully(*target, avoid);
    return true;
}

bool CQmTroopAIObject::Avoid(Arguments& arguments)
{
    const auto wanted = arguments.Filters();
    const float fRange = arguments.Distance();
    const auto feared = arguments.Filters();
    FindOthers(fRange);
    const auto target =
        std::find_if(m_FoundTroops.begin(), m_FoundTroops.end(), [&](const CSmartPtr& h) { return Passes(*ToTroop(h), wanted); });
    if (target == m_FoundTroops.end())
        return false;
    CQmKeptList<CSmartPtr> avoid;
    std::copy_if(m_FoundTroops.begin(), m_FoundTroops.end(), std::back_inserter(avoid),
                 [&](const CSmartPtr& h) { return h != *target && Passes(*ToTroop(h), feared); });
    m_pTroop->MoveMercifully(*target, avoid);
    return true;
}

bool CQmTroopAIObject::Retreat(Arguments& arguments)
{
    const auto filters = arguments.Filters();
    const float fDistance = arguments.Distance();
    const CQmTroopObject* pTroop = ToTroop(FindNearestTroop(fDistance, filters));
    if (!pTroop)
        return false;
    vector2 away = m_pTroop->GetPositionXZ() - pTroop->GetPositionXZ();
    away.normalize();
    const vector2 point = pTroop->GetPositionXZ() + away * fDistance;
    m_pTroop->RetreatToPoint(point.x, point.y);
    return true;
}

/// Stays between two distances from a troop and attacks from there.
bool CQmTroopAIObject::KeepRange(Arguments& arguments)
{
    const auto filters = arguments.Filters();
    const int nNearest = arguments.Int(), nFarthest = arguments.Int();
    const auto targetFilters = arguments.Filters();
    const float fRange = arguments.Distance();
    const CQmTroopObject* pReference = ToTroop(FindNearestTroop(1e9f, filters));
    if (!pReference)
        return false;
    const int nDistance = int(m_pTroop->GetDistance(pReference->GetPositionXZ()));
    if (nDistance >= nNearest && nDistance <= nFarthest) {
        const CSmartPtr hTarget = FindNearestTroop(fRange, targetFilters);
        if (hTarget)
            m_pTroop->AttackTroop(hTarget);
        else if (m_pTroop->m_State.nState == TROOP_MOVE || m_pTroop->m_State.nState == TROOP_RETREAT)
            m_pTroop->Stop();   // its way leads beyond
        return bool(hTarget);
    }
    vector2 way = pReference->GetPositionXZ() - m_pTroop->GetPositionXZ();
    way.normalize();
    const vector2 here = m_pTroop->GetPositionXZ(), step = way * float(nNearest);
    if (nDistance > nFarthest)
        m_pTroop->MoveToPoint(here.x + step.x, here.y + step.y);
    else
        m_pTroop->RetreatToPoint(here.x - step.x, here.y - step.y);   // until somebody runs it down
    return false;
}

/// Keeps its place in the formation of the nearest troop that passes.
bool CQmTroopAIObject::Follow(Arguments& arguments)
{
    constexpr int nSmallestSpacing = 800, nPlaces = 10;
    enum FormationType
    {
        Front = 4,
        Tail = 6
    };
    // Across and along the leader's facing, in spacings
    static const vector2 offsets[][nPlaces] = {
        {{-0.75f, 4}, {0.75f, 4}, {-1.5f, 4}, {1.5f, 4}, {-0.75f, 2}, {0.75f, 2}, {-1.5f, 3}, {1.5f, 3}, {-1.5f, 2}, {1.5f, 2}},
        {{-1, 1}, {1, 1}, {-1, 2}, {1, 2}, {-1, 0}, {1, 0}, {-2, -1}, {2, -1}, {-2, 0}, {2, 0}},
        {{-1, -1}, {1, -1}, {-1, -2}, {1, -2}, {-1, -3}, {1, -3}, {-2, -2}, {2, -2}, {-2, -3}, {2, -3}}};

    const auto filters = arguments.Filters();
    const int nType = arguments.Int();
    const float fRange = arguments.Distance();
    const int nSpacing = std::max(arguments.Int(), nSmallestSpacing);
    CQmTroopObject* pLeader = ToTroop(FindNearestTroop(fRange, filters));
    if (!TwAssert(nType >= Front && nType <= Tail, "nType >= Front && nType <= Tail") || !pLeader)
        return false;
    const int nSlot = pLeader->RegisterFollower(m_pTroop->m_nId);
    if (nSlot < 0)
        return false;
    const vector2 offset = offsets[nType - Front][nSlot], front = pLeader->m_vDir, across(-front.y, front.x);
    const vector2 leader = pLeader->GetPositionXZ(), place = leader + (front * offset.y + across * offset.x) * float(nSpacing);
    const vector2 point = World().GetLastOpenPlace(leader, place);   // on the leader's side of a wall
    if (m_pTroop->m_State.nState == TROOP_IDLE && m_pTroop->GetDistance(point) < float(nSpacing / 2))
        return false;
    m_pTroop->MoveToPoint(point.x, point.y);
    return true;
}

// Actions along paths

bool CQmTroopAIObject::IsBeforePathEnd(const TWMapPath& path, bool bForward) const
{
    const TWMapPoint& end = bForward ? path.vecPoint.back() : path.vecPoint.front();
    return m_pTroop->GetDistance({end.x, end.z}) >= PATH_END;
}

bool CQmTroopAIObject::HasPath(const TWMapPath* pPath)
{
    if (!pPath && !std::exchange(m_bMissedPath, true)) {
        const std::string troop = m_pTroop->m_szName;
        CQmInterfaceManager::GetInstance()->ShowNotice("\"" + troop + "\" shall walk along a path,\nbut no trigger has chosen one.");
    }
    return pPath;
}

bool CQmTroopAIObject::WalkNearestPath(Arguments& arguments, bool bLoop)
{
    arguments.Skip();
    bool bForward;
    if (!arguments.Direction(&bForward))
        return false;
    const int nFirst = arguments.Int(), nLast = arguments.Int();
    const TWMapPath* pNearest = nullptr;
    int nNearestPoint = 0;
    ForEachAIPath(nFirst, nLast, [&](const TWMapPath& path) {
        if (path.vecPoint.empty())
            return;
        const int nPoint = NearestPoint(path, m_pTroop->m_Pos);
        if (pNearest &&
            DistanceSq(m_pTroop->m_Pos, path.vecPoint[nPoint]) >= DistanceSq(m_pTroop->m_Pos, pNearest->vecPoint[nNearestPoint]))
            return;
        pNearest = &path;
        nNearestPoint = nPoint;
    });
    if (!HasPath(pNearest) || (!bLoop && !IsBeforePathEnd(*pNearest, bForward)))
        return false;
    m_pTroop->MovePath(pNearest, GetFirstPoint(*pNearest, nNearestPoint, bForward, m_pTroop->m_Pos), bForward, bLoop);
    return true;
}

bool CQmTroopAIObject::WalkRandomPath(Arguments& arguments)
{
    arguments.Skip();
    bool bForward;
    if (!arguments.Direction(&bForward))
        return false;
    const int nFirst = arguments.Int(), nLast = arguments.Int();
    const TROOP_STATE& state = m_pTroop->m_State;
    bool bWalks = false;   // one of them already
    ForEachAIPath(nFirst, nLast, [&](const TWMapPath& path) { bWalks |= state.nState == TROOP_MOVE_PATH && state.pPath == &path; });
    if (bWalks)
        return true;
    const int nSlot = nFirst + int(RandomChoice(DWORD(std::max(nLast - nFirst + 1, 0))));
    const TWMapPath* pPath = nullptr;
    ForEachAIPath(nSlot, nSlot, [&](const TWMapPath& path) { pPath = &path; });
    if (!pPath || pPath->vecPoint.empty() || !IsBeforePathEnd(*pPath, bForward))
        return false;
    m_pTroop->MovePath(pPath, GetFirstPoint(*pPath, NearestPoint(*pPath, m_pTroop->m_Pos), bForward, m_pTroop->m_Pos), bForward, false);
    return true;
}

/// The path whose beginning was nearest at first, from end to end whatever comes between.
bool CQmTroopAIObject::WalkFullPath(Arguments& arguments)
{
    arguments.Skip();
    bool bForward;
    if (!arguments.Direction(&bForward))
        return false;
    const int nFirst = arguments.Int(), nLast = arguments.Int();
    const auto beginning = [=](const TWMapPath& path) { return bForward ? path.vecPoint.front() : path.vecPoint.back(); };
    const TWMapPath*& pFull = m_pTroop->m_pFullPath;
    const TWMapPath* pNearest = nullptr;
    bool bIsNamed = false;   // else a mission has sent it on to another path
    ForEachAIPath(nFirst, nLast, [&](const TWMapPath& path) {
        if (path.vecPoint.empty())
            return;
        bIsNamed |= &path == pFull;
        if (!pNearest || DistanceSq(m_pTroop->m_Pos, beginning(path)) < DistanceSq(m_pTroop->m_Pos, beginning(*pNearest)))
            pNearest = &path;
    });
    if (pNearest && !bIsNamed) {
        pFull = pNearest;
        m_pTroop->m_nFullPathIndex = bForward ? 0 : int(pFull->vecPoint.size()) - 1;
    }
    if (!HasPath(pFull) || !IsBeforePathEnd(*pFull, bForward))
        return false;
    m_pTroop->MoveFullPath(pFull, bForward);
    return true;
}
