/*
 * Drives units by scripts and leads them round obstacles on their way. ProcessAll runs once per
 * update and lets those AI objects think whose turn it is: such an object picks its interval by
 * the distance to the cameras, then runs its elements in the script's order. An element waits out
 * its delay, finds targets, checks conditions and runs actions and function calls; a STOP from an
 * action ends the run. A function is a runner of its own that shares the caller's memory of units
 * and reads its arguments through the caller.
 */
#include "QmUnitAI.h"

#include "QmAIAction.h"
#include "QmAIBuiltinFunction.h"
#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmTroopObject.h"
#include "QmUnitAIFunctionTable.h"
#include "QmUtility.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "TWGroundCell.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

CSmartPtrList CQmUnitAI::s_UnitAIMng(40);

namespace {

// The intervals in ChooseInterval are multiples of this, so that m_nAIStep divides without a
// remainder.
constexpr int SHORTEST_INTERVAL = 15;   // updates between two thoughts of who is near a camera

/// When the n-th unit has its turn, without any order: if one troop's turns always came just before those of another, it would win.
int GetTurn(unsigned n)
{
    // The steps before the modulo map different n to different numbers, so they only scatter
    // neighbours. The turn lies between 0 and 120.
    constexpr unsigned nTurns = 121;
    n = (n ^ 61) * 0x9E3779B1;
    n = (n ^ n >> 15) * 0x85EBCA6B;
    return int((n ^ n >> 13) % nTurns);
}

}

// The cast holds only as long as nothing but CQmUnitAI objects is registered in this list.
CQmUnitAI* ToUnitAI(const CSmartPtr& ptr) { return static_cast<CQmUnitAI*>(CQmUnitAI::s_UnitAIMng.Find(ptr)); }

vector2 GetStandingPlace(const CQmGameObject& unit)
{
    const CQmTroopObject* pTroop = ToTroop(unit.GetTroopHandle());
    return pTroop ? pTroop->GetStandingPlace(unit, unit) : vector2(unit.m_vAnchorPos.x, unit.m_vAnchorPos.z);
}

/// Where the navigation mesh leads next, or the corner that the unit keeps to.
static vector2 GetNextCorner(const CQmGameObject& unit, const vector2& from, const vector2& place)
{
    constexpr float fNear = 200;   // he would be there before he thinks again, and stop
    const auto isNear = [](const vector2& a, const vector2& b) { return std::hypot(a.x - b.x, a.y - b.y) <= fNear; };
    const WAY_CORNER& kept = unit.m_Corner;
    // The kept corner serves until its time is up, the goal has moved by more than 200 or the unit
    // has come within 200 of it. Until then the mesh is not asked.
    if (GetFrameCount() < kept.nLastUpdate && isNear(kept.Goal, place) && !isNear(kept.Place, from))
        return kept.Place;
    NavigationMesh* pMesh = World().m_pNavigationMesh.get();
    if (!pMesh)
        return place;
    // The mesh gets this test for its points: walkable ground, and not so near that the unit would
    // arrive before its next thought.
    const auto suits = [&](const vector3& v) { return IsWalkable(World().GetAttribute(v.x, v.z)) && !isNear({v.x, v.z}, from); };
    // Places are flat here, so the goal borrows the unit's own height.
    const float fHeight = unit.m_Cross.m_Position.y;
    const vector3 point = pMesh->GetNextPoint({from.x, fHeight, from.y}, {place.x, fHeight, place.y}, suits);
    return {point.x, point.z};
}

/// Towards the corner round what lies before it; straight there, if no way is found.
static vector2 GetWayRound(const vector2& from, const vector2& corner)
{
    constexpr float fSight = 2500;   // no way round anything farther is looked for
    const vector2 way = corner - from;
    // A corner 10000 away gives a share of 0.25, so an open place near a quarter of the way is
    // aimed at. From a share of 1 on the corner itself is the aim.
    const float fShare = fSight / way.length();
    const vector2 round = World().GetNextPlace(from, fShare < 1 ? World().GetOpenPlace(from + way * fShare) : corner);
    // Getting back the starting point means that no way was found; returned as it is, it would
    // leave the unit standing.
    return round.x == from.x && round.y == from.y ? corner : round;
}

/// The navigation mesh leads there from afar, also over narrow ground that its cells leave closed: those lead round it.
vector2 GetWayTo(CQmGameObject& unit, const vector2& place)
{
    constexpr int nPatience = 90;   // updates for which a corner is kept
    const CQmWorld& world = World();
    const vector2 from = unit.GetPositionXZ(), next = GetNextCorner(unit, from, place);
    if (!world.IsWayFree(from, next)) {
        WAY_CORNER& kept = unit.m_Corner;
        // An unchanged corner does not get a later deadline with each thought. Kept at update
        // 1000, it is asked for anew from 1090 on, even if the unit is still on its way.
        if (next.x != kept.Place.x || next.y != kept.Place.y || GetFrameCount() >= kept.nLastUpdate)
            kept = {next, place, GetFrameCount() + nPatience};
        return GetWayRound(from, next);
    }
    // Lanes are for corners only; the goal itself is to be reached exactly.
    if (next.x == place.x && next.y == place.y)
        return place;
    // Many have the same way: they go side by side as far as there is room.
    constexpr int nLanes = 5;
    constexpr float fLane = 70;
    vector2 way = next - from;
    way.normalize();
    // The handle chooses the lane, so a unit stays in the same one from thought to thought. Handle
    // 9 gives 9 % 5 - 2 = 2, which is 140 to the side; handle 7 gives 0, the middle.
    const vector2 beside = next + vector2(-way.y, way.x) * (fLane * float(unit.GetHandle().nHandle % nLanes - nLanes / 2));
    return IsWalkable(world.GetAttribute(beside.x, beside.y)) && world.IsWayFree(from, beside) ? beside : next;
}

// Memory

CQmUnitAIMemory::Entry* CQmUnitAIMemory::Find(int nKey)
{
    // The pointer holds until Set adds an entry, which may move the others.
    const auto found = std::find_if(m_Entries.begin(), m_Entries.end(), [=](const Entry& entry) { return entry.nKey == nKey; });
    return found == m_Entries.end() ? nullptr : &*found;
}

CSmartPtr CQmUnitAIMemory::Get(int nKey) const
{
    const Entry* pEntry = const_cast<CQmUnitAIMemory*>(this)->Find(nKey);
    // A unit that is gone reads as none, though its handle stays in the entry until the next Set.
    return pEntry && ToUnit(pEntry->hUnit) ? pEntry->hUnit : CSmartPtr();
}

void CQmUnitAIMemory::Set(int nKey, const CSmartPtr& hUnit)
{
    Entry* pEntry = Find(nKey);
    if (!pEntry)
        pEntry = &m_Entries.emplace_back(Entry{nKey, {}, false});
    pEntry->hUnit = hUnit;
    // An empty handle ends the watch, and a later unit under this number is not watched until
    // SetWatch is called again. Replacing one unit by another keeps it.
    pEntry->bWatch &= bool(hUnit);
    CountWatched();
}

void CQmUnitAIMemory::SetWatch(int nKey, bool bWatch)
{
    // A number that was never set has no entry and is passed over, so Set has to come before
    // SetWatch.
    if (Entry* pEntry = Find(nKey))
        pEntry->bWatch = bWatch;
    CountWatched();
}

void CQmUnitAIMemory::CountWatched()
{
    // Counted on each change, so that Process can ask in every update without going through the
    // entries. Only the handle is tested here; FaceWatched looks up whether the unit still exists.
    m_nWatched = int(std::count_if(m_Entries.begin(), m_Entries.end(), [](const Entry& entry) { return entry.bWatch && entry.hUnit; }));
}

void CQmUnitAIMemory::FaceWatched(CQmGameObject& unit) const
{
    for (const Entry& entry : m_Entries)
        if (entry.bWatch && ToUnit(entry.hUnit))
            unit.FaceUnit(entry.hUnit);
}

// Elements

CQmUnitAIElement::CQmUnitAIElement(CQmAIRunner& owner, const AI_ELEMENT& element)
    : m_pOwner(&owner), m_pElement(&element), m_pSearch(element.search ? std::make_unique<CQmAISearch>(owner, *element.search) : nullptr)
{}

/// Who thinks seldom, since nobody sees him, comes late to the end of a wait. The next one is as much shorter.
void CQmUnitAIElement::SetDelay(int nUpdates)
{
    const int nLate = std::max(GetFrameCount() - m_nDelayStart - m_nDelayLength, 0);   // it may wait for each unit that it found
    // Only a delay that ended since the last thought is made up for. If the element could have run
    // earlier but did not, the time in between is no lateness.
    const bool bCameAtOnce = m_nDelayLength > 0 && nLate < m_pOwner->GetInterval();
    // A delay of 100 set at update 1000 ends at 1100. With thoughts every 60 updates the element
    // comes at 1120, 20 late, of which 20 / 15 * 15 = 15 count: the next delay starts at 1105.
    m_nDelayStart = GetFrameCount() - (bCameAtOnce ? nLate / SHORTEST_INTERVAL * SHORTEST_INTERVAL : 0);
    m_nDelayLength = nUpdates;
}

int CQmUnitAIElement::Run(int nTick)
{
    if (nTick - m_nDelayStart < m_nDelayLength)
        return FAILED;
    // Between two searches the body runs once, with the target that the last run left in
    // m_hTarget.
    if (!m_pSearch || !m_pSearch->Tick(nTick))
        return RunBody();
    // If the new search finds nobody, the old target must not linger.
    m_hTarget = {};
    for (const CSmartPtr& hUnit : m_pSearch->GetFound()) {
        // The subject is never its own target, although a search may well find it.
        if (hUnit && ToUnit(hUnit) == &m_pOwner->GetSubject())
            continue;
        m_hTarget = hUnit;
        // STOP and DONE are both nonzero, so the first target that meets the conditions ends the
        // loop. Only FAILED leads on to the next one.
        if (const int nResult = RunBody())
            return nResult;
    }
    return FAILED;
}

int CQmUnitAIElement::RunBody()
{
    // Checking ends at the first condition that fails. An element without conditions always holds.
    const bool bHolds = std::all_of(m_pElement->conditions.begin(), m_pElement->conditions.end(), [this](const CQmAICondition& condition) {
        return condition.pType->pfnCheck(CQmAIArguments(*m_pOwner, *this, condition.params));
    });
    // Even when the else actions have run, the result is FAILED, so with a search they run for
    // each target that is turned down until one fits.
    if (!bHolds)
        return RunActions(m_pElement->elseActions) == STOP ? STOP : FAILED;
    if (RunActions(m_pElement->actions) == STOP)
        return STOP;
    // A STOP inside a function ends that function's run only; the calls after it are still made.
    for (const AI_CALL& call : m_pElement->calls)
        m_pOwner->Call(call);
    return DONE;
}

int CQmUnitAIElement::RunActions(const std::vector<CQmAIAction>& actions)
{
    for (const CQmAIAction& action : actions)
        if (action.pType->pfnExecute(CQmAIArguments(*m_pOwner, *this, action.params)) == STOP)
            return STOP;
    return DONE;
}

// Running a script

CQmAIRunner::~CQmAIRunner() = default;

void CQmAIRunner::SetScript(std::shared_ptr<const CQmUnitAIScript> pScript, const CSmartPtr& hUnit)
{
    // Elements and functions point into the old script, so they go before m_pScript, whose release
    // may delete it.
    m_Elements.clear();
    m_Functions.clear();
    m_Globals.clear();
    m_Results.clear();
    m_hUnit = hUnit;
    m_pScript = std::move(pScript);
    if (!m_pScript)
        return;
    // Each runner has its own copy of the globals, starting from the script's values.
    for (const CQmParamVariable& global : m_pScript->globals)
        m_Globals.push_back({global, {}});
    // Calculate returns references into this vector, so it gets its full size here and keeps it.
    m_Results.resize(m_pScript->expressions.size());
    // The order is that of the script, since a call names its function by index.
    for (const AI_INCLUDED_FUNCTION& function : m_pScript->functions)
        m_Functions.push_back(std::make_unique<CQmUnitAIFunction>(*this, function, hUnit));
    for (const AI_ELEMENT& element : m_pScript->elements)
        m_Elements.emplace_back(*this, element);
}

void CQmAIRunner::RunElements()
{
    constexpr int nHorse = 2;
    const int nTick = GetFrameCount();
    // The unit must exist here; Process and Execute make sure of it.
    CQmGameObject* pUnit = ToUnit(m_hUnit);
    m_pSubject = pUnit;
    for (CQmUnitAIElement& element : m_Elements) {
        // Any mode but 0 and 1 keeps the subject of the element before. A horse without a rider
        // gives no subject in mode 1, and such elements are left out.
        if (element.GetParentMode() == 0)
            m_pSubject = pUnit;
        else if (element.GetParentMode() == 1)
            m_pSubject = pUnit->GetUnitType() == nHorse ? ToUnit(pUnit->m_Rider) : pUnit;
        if (m_pSubject && element.Run(nTick) == CQmUnitAIElement::STOP)
            return;
    }
}

void CQmAIRunner::Call(const AI_CALL& call) { m_Functions[call.nFunction]->Execute(call.arguments); }

const CQmParamVariable& CQmAIRunner::GetValue(const AI_PARAM& param)
{
    const auto resolve = [&]() -> const CQmParamVariable& {
        switch (param.nKind) {
        case AI_PARAM::GLOBAL:
            return m_Globals[param.nIndex].value;
        case AI_PARAM::PARAMETER:
            // In a function this asks the caller, which resolves the argument with its own globals
            // and its own subject.
            return GetArgument(param.nIndex);
        case AI_PARAM::EXPRESSION:
            return Calculate(param.nIndex);
        }
        return param.value;
    };
    const CQmParamVariable& value = resolve();
    if (value.m_nType != ScriptType::CUSTOM)
        return value;
    // Such a value holds a word of the function table, which is counted anew for the present
    // subject each time it is asked for.
    const int nCount = CQmUnitAIFunctionTable::Evaluate(value.GetString(), *m_pSubject);
    m_Scratch = CQmParamVariable(ScriptType::INT);
    m_Scratch.SetInt(nCount);
    return m_Scratch;
}

int CQmAIRunner::GetInt(const AI_PARAM& param)
{
    const CQmParamVariable& value = GetValue(param);
    if (value.m_nType != ScriptType::PAIR)
        return value.GetInt();
    // A range of 30 to 50 adds RandomInt(20) to 30, drawn anew at each call. If the upper end is
    // below the lower one, the width is taken as 0.
    return value.GetLow() + int(RandomInt(DWORD(std::max(value.GetHigh() - value.GetLow(), 0))));
}

/// One number of a range.
CQmParamVariable CQmAIRunner::GetOperand(const AI_PARAM& param)
{
    const CQmParamVariable& value = GetValue(param);
    if (value.m_nType != ScriptType::PAIR)
        return value;
    CQmParamVariable number(ScriptType::INT);
    number.SetInt(GetInt(param));
    return number;
}

float CQmAIRunner::GetFloat(const AI_PARAM& param) { return GetValue(param).GetFloat(); }

const char* CQmAIRunner::GetText(const AI_PARAM& param)
{
    // A parameter yields the text that the caller passed; otherwise it is the script's own word,
    // so a global gives its name and not its value.
    return (param.nKind == AI_PARAM::PARAMETER ? GetValue(param) : param.value).GetString();
}

/// Finds the global variable that a parameter names, also one whose name a function was given as a parameter.
AI_VARIABLE* CQmAIRunner::GetGlobal(const AI_PARAM& param)
{
    if (param.nKind == AI_PARAM::GLOBAL)
        return &m_Globals[param.nIndex];
    // The name is looked up among the globals of this runner's script, not among those of the
    // caller.
    const int nGlobal = m_pScript->FindGlobal(GetText(param));
    return nGlobal >= 0 ? &m_Globals[nGlobal] : nullptr;
}

const CQmParamVariable& CQmAIRunner::Calculate(int nExpression)
{
    const CQmAIExpression& expression = m_pScript->expressions[nExpression];
    CQmParamVariable sum = GetOperand(expression.operands[0]);
    // Strictly from left to right, with no precedence: 2 + 3 * 4 comes to 20. The loop ends when
    // either operands or operators run out. The first operand exists, since the reader refuses an
    // empty expression.
    for (size_t i = 1; i < expression.operands.size() && i <= expression.operators.size(); ++i) {
        const CQmParamVariable operand = GetOperand(expression.operands[i]);
        switch (expression.operators[i - 1]) {
        case '+':
            sum += operand;
            break;
        case '-':
            sum -= operand;
            break;
        case '*':
            sum *= operand;
            break;
        case '/':
            sum /= operand;
            break;
        }
    }
    // The slot only keeps the result alive for the returned reference; the expression is
    // calculated again each time.
    return m_Results[nExpression] = sum;
}

// Included functions

CQmUnitAIFunction::CQmUnitAIFunction(CQmAIRunner& parent, const AI_INCLUDED_FUNCTION& function, const CSmartPtr& hUnit)
    : m_Parent(parent), m_pBuiltin(function.pBuiltin ? function.pBuiltin->pfnCreate() : nullptr)
{
    // A built-in function has no script, so this then merely stores the unit.
    SetScript(function.pScript, hUnit);
}

CQmUnitAIFunction::~CQmUnitAIFunction() = default;

void CQmUnitAIFunction::Execute(const std::vector<AI_PARAM>& arguments)
{
    // The arguments belong to the calling script, which outlives the call.
    m_pArguments = &arguments;
    // A function starts with the unit itself, whatever subject the calling element had.
    m_pSubject = ToUnit(m_hUnit);
    if (!m_pSubject)
        return;
    if (m_pBuiltin)
        m_pBuiltin->Execute(*this, GetFrameCount());
    else
        RunElements();
}

// The units' AI objects

CQmUnitAI::CQmUnitAI() : m_hSelf(s_UnitAIMng.Register(this)) {}

CQmUnitAI::~CQmUnitAI() { s_UnitAIMng.Unregister(m_hSelf.nHandle); }

void CQmUnitAI::Initialize() { ReleaseAll(true); }

void CQmUnitAI::ReleaseAll(bool)
{
    // Each deletion unregisters the object in the midst of the loop, which ForEach has to bear.
    s_UnitAIMng.ForEach<CQmUnitAI>([](CQmUnitAI& ai) { delete &ai; });
}

void CQmUnitAI::ResetAll()
{
    // Two passes are needed: CQmUnitAIScript::Load hands out a loaded script as long as anyone
    // holds it, so all must let go before the first one loads again.
    s_UnitAIMng.ForEach<CQmUnitAI>([](CQmUnitAI& ai) { ai.SetScript(nullptr, ai.m_hUnit); });   // the last one drops the script itself
    // The name is copied because Load assigns to m_Name. An AI whose script can no longer be read
    // stays, but without elements.
    s_UnitAIMng.ForEach<CQmUnitAI>([](CQmUnitAI& ai) { ai.Load(std::string(ai.m_Name).c_str(), ai.m_hUnit); });
}

bool CQmUnitAI::Load(const char* szFile, const CSmartPtr& hUnit)
{
    constexpr int nFirstInterval = 10;
    if (!szFile)
        return false;
    m_Name = szFile;
    m_nInterval = nFirstInterval;
    m_nStagger = GetTurn(World().m_nUnitAIs++);
    auto pScript = CQmUnitAIScript::Load(m_Name);
    // Noted before the move, which leaves pScript empty.
    const bool bLoaded = pScript != nullptr;
    SetScript(std::move(pScript), hUnit);
    return bLoaded;
}

void CQmUnitAI::ProcessAll()
{
    if (!g_QMGameData.bUnitAI)
        return;
    const int nTick = GetFrameCount();
    s_UnitAIMng.ForEach<CQmUnitAI>([=](CQmUnitAI& ai) { ai.Process(nTick); });
}

void CQmUnitAI::Process(int nTick)
{
    // With a stagger of 100 and an interval of 60 the turns fall on updates 20, 80, 140 and so on.
    const bool bDue = (m_nStagger + nTick) % m_nInterval == 0;
    // A unit that watches another goes on between its turns, but only as far as turning towards
    // it.
    if (!m_bEnabled || (!bDue && !m_Memory.IsWatching()))
        return;
    CQmGameObject* pUnit = ToUnit(m_hUnit);
    if (!pUnit) {
        // The unit is gone, and its AI with it; nothing of this object may be touched afterwards.
        delete this;
        return;
    }
    if (!pUnit->m_bEnable || pUnit->m_nRagdollState != RAGDOLL_OFF)
        return;
    m_Memory.FaceWatched(*pUnit);
    if (!bDue)
        return;
    // This comes before the elements, since SetDelay judges lateness by the interval.
    ChooseInterval(*pUnit);
    RunElements();
}

void CQmUnitAI::ChooseInterval(CQmGameObject& unit)
{
    // The first row that the distance exceeds counts: 7000 passes the first two and gets 60. The
    // last row takes whatever is left, 0 included.
    static const struct
    {
        float fDistance;
        int nInterval;
    } intervals[] = {{20000, 600}, {10000, 120}, {5000, 60}, {2500, 30}, {-1, SHORTEST_INTERVAL}};
    // Without a first camera the distance is 0, so units think at the fastest pace. Otherwise the
    // nearer of the two cameras decides.
    float fDistance = CQmCameraObject::GetCamera(0) ? FLT_MAX : 0;
    for (int i = 0; i < 2; ++i)
        if (const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(i))
            fDistance = std::min(fDistance, GetGroundDistance(pCamera->GetSteadyPlace(), unit.m_Cross.GetPosition()));
    m_nInterval =
        std::find_if(std::begin(intervals), std::end(intervals), [=](const auto& row) { return fDistance > row.fDistance; })->nInterval;
    const CQmGameObject* pEnemy = ToUnit(m_Memory.Get(CQmUnitAIMemory::ENEMY));
    const bool bRidesPast = unit.m_Rider || (pEnemy && pEnemy->IsMounted());
    if (bRidesPast || unit.m_nUnitKind == UNIT_FLYING)   // between two thoughts they would pass each other, and strike the air
        m_nInterval = SHORTEST_INTERVAL;
    // The number of shortest intervals from one thought to the next: 120 / 15 = 8.
    unit.m_nAIStep = m_nInterval / SHORTEST_INTERVAL;
}
