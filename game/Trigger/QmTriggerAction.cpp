#include "QmTriggerAction.h"

#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmGameObject.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmGateProp.h"
#include "QmMinimap.h"
#include "QmPhysicsProp.h"
#include "QmTriggerCommander.h"
#include "QmTroopObject.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "TWMapRecords.h"
#include "TWTriggerTypes.h"
#include "TwLanguage.h"
#include "twkernel.h"

#include <algorithm>
#include <span>
#include <string>

namespace {

using Item = const CQmTriggerItem&;

CQmInterfaceManager& Interface() { return *CQmInterfaceManager::GetInstance(); }
CQmTriggerCommander& Commander() { return *World().m_pTriggerCommander; }

int Trigger(Item item) { return item.GetParamNumber(0, "trigger", int(Commander().m_TriggerList.size())); }
int Variable(Item item) { return item.GetParamNumber(0, "variable", int(Commander().m_VariableList.size())); }
CQmTroopObject* Troop(Item item, int n) { return ToTroop(item.GetParamTroop(n)); }

vector2 CenterOf(const TWMapArea& area) { return {(area.x0 + area.x1) / 2, (area.z0 + area.z1) / 2}; }

vector2 RandomPointIn(const TWMapArea& area)
{
    const float x = area.x0 + float(RandomInt(DWORD(std::max(area.x1 - area.x0, 0.0f))));
    const float z = area.z0 + float(RandomInt(DWORD(std::max(area.z1 - area.z0, 0.0f))));
    return {x, z};
}

D3DXVECTOR3 OnGround(const vector2& v) { return {v.x, Kernel().GetWorldHeight(v.x, v.y), v.y}; }

// Troops

template <void (CQmWorld::*pfnSwitch)(const TWMapArea*)>
void SwitchTroops(Item item)
{
    (World().*pfnSwitch)(item.GetParamArea(0));
}

void SendTroop(Item item)
{
    CQmTroopObject* pTroop = Troop(item, 0);
    const TWMapArea* pArea = item.GetParamArea(1);
    if (!pTroop || !pArea)
        return;
    const vector2 center = CenterOf(*pArea);
    pTroop->MoveToArea(center.x, center.y);
}

void PlaceTroop(Item item)
{
    CQmTroopObject* pTroop = Troop(item, 0);
    const TWMapArea* pArea = item.GetParamArea(1);
    if (!pTroop || !pArea)
        return;
    const vector2 center = CenterOf(*pArea);
    pTroop->TargetCommand(center.x, center.y, item.GetParamInt(2));
}

void RenewTroop(Item item)
{
    CQmTroopObject* pTroop = Troop(item, 0);
    const TWMapArea* pArea = item.GetParamArea(1);
    if (!pTroop || !pArea)
        return;
    const vector2 point = RandomPointIn(*pArea);
    pTroop->PointCommand(point.x, point.y);
}

template <bool bFlag>
void FlagTroop(Item item)
{
    if (CQmTroopObject* pTroop = Troop(item, 0))
        pTroop->FlagCommand(bFlag);
}

void ReportMissingAI(int nAI)
{
    if (!World().m_bTroopAIDamaged)
        Commander().ReportMissing("troop AI", std::to_string(nAI));
}

void ChangeTroopAI(Item item)
{
    const int nAI = item.GetParamInt(1);
    if (!World().SendTroopAIMessage(item.GetParamTroop(0), nAI))
        ReportMissingAI(nAI);
}

void SetAIPath(Item item)
{
    const int nSlot = item.GetParamNumber(1, "AI path", CQmStageData::AI_PATHS);
    if (nSlot != -1 && !World().SetTroopAIPath(item.GetParamString(0), nSlot))
        Commander().ReportMissing("path", item.GetParamString(0));
}

void SetGuardian(Item item)
{
    const CSmartPtr hTroop = item.GetParamTroop(0);
    const int nPlayer = item.GetParamNumber(1, "player", BATTLE_PLAYERS), nAI = item.GetParamInt(3);
    if (hTroop && nPlayer != -1 && !World().SetGuardian(nPlayer, hTroop, item.GetParamInt(2), nAI))
        ReportMissingAI(nAI);
}

// Camera, input and interface

template <class Function>
void WithCamera(Function function)
{
    if (CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0))
        function(*pCamera);
}

void PlayFlight(Item item)
{
    const int nFlight = item.GetParamInt(0);
    WithCamera([=](CQmCameraObject& camera) {
        if (!camera.PlayEventCamera(nFlight))
            Commander().ReportMissing("camera flight", std::to_string(nFlight));
    });
}

/// The first player's hero waits.
void StandAtEase()
{
    CQmGameObject* pHero = ToUnit(World().GetPlayerHandle(0));
    if (pHero && !pHero->IsDead() && !pHero->IsMounted())
        pHero->ChangeAnimation(ANI_AT_EASE, 0, 0, false);
}

void OpenLetterBox(Item)
{
    StandAtEase();
    Interface().SetLetterBox(true);
    CQmInput::GetInstance()->SetLock(INPUT_LOCK_LETTER_BOX, true);
    Interface().SetShow(false);
}

void HookInput(Item)
{
    StandAtEase();
    CQmInput& input = *CQmInput::GetInstance();
    if (!input.IsLocked(INPUT_LOCK_HOOK))
        Commander().ClearInputSlots();   // of what was pressed when the mission asked before
    input.SetLock(INPUT_LOCK_HOOK, true);
}

/// Each language has a table of its own.
void ReportMissingText(int nText) { Commander().ReportMissing("text", std::to_string(nText) + " in " + g_Language.GetCode()); }

enum PointMode
{
    POINT_REMOVE,
    POINT_ADD
};

void PointAtArea(Item item)
{
    const TWMapArea* pArea = item.GetParamArea(0);
    if (!pArea)
        return;
    const vector2 center = CenterOf(*pArea);
    const QM_MAP_POINT point = GetMapPoint(center.x, center.y);
    Interface().SetMinimapPoint(POINT_ADD, {}, point.u, point.v, ToUpdates(item.GetParamInt(1)));
}

void PointAtTroop(const CSmartPtr& hTroop, int nSeconds) { Interface().SetMinimapPoint(POINT_ADD, hTroop, 0, 0, ToUpdates(nSeconds)); }

template <bool bFriends>
void PointAtTroopsInArea(Item item)
{
    const TWMapArea* pArea = item.GetParamArea(0);
    for (int i = 0; pArea && i < World().GetTroopCount(); ++i) {
        const CQmTroopObject& troop = *ToTroop(World().GetTroop(i));
        const bool bInside =
            pArea->x0 <= troop.m_Pos.x && troop.m_Pos.x <= pArea->x1 && pArea->z0 <= troop.m_Pos.z && troop.m_Pos.z <= pArea->z1;
        if (bInside && IsOnMap(troop) && (troop.m_nSide == 0) == bFriends)
            PointAtTroop(troop.m_hSelf, item.GetParamInt(1));
    }
}

// The stage

void ChangeFog(Item item)
{
    constexpr int nAtOnce = 1;
    const int nSet = item.GetParamInt(0);
    if (!World().SetFog(nSet, std::max(ToUpdates(item.GetParamInt(1)), nAtOnce)) && !World().LacksLightSets())
        Commander().ReportMissing("light set", std::to_string(nSet));
}

void PlayEffect(int nEffect, const vector2& point, int nTurn)
{
    constexpr int nYawOfTurn = 85;
    CTwCross frame;
    frame.m_ZVector = {0, 0, -1, 0};
    frame.Orthonormalize();
    const D3DXVECTOR3 place = OnGround(point);
    frame.SetPosition(place.x, place.y, place.z);
    frame.RotateYaw(nTurn * nYawOfTurn);
    World().PlaySimpleFX(nEffect, frame);
}

void PlayEffectInArea(Item item)
{
    if (const TWMapArea* pArea = item.GetParamArea(1))
        PlayEffect(item.GetParamInt(0), CenterOf(*pArea), item.GetParamInt(2));
}

void PlayEffectsInArea(Item item)
{
    const TWMapArea* pArea = item.GetParamArea(1);
    const int nCount = std::min(item.GetParamInt(2), DEFAULT_TW_OBJECT_COUNT);   // the engine has no room for more
    for (int i = 0; pArea && i < nCount; ++i)
        PlayEffect(item.GetParamInt(0), RandomPointIn(*pArea), item.GetParamInt(3));
}

template <void (CQmGateProp::*pfnMove)()>
void MoveGate(Item item)
{
    CQmProp* pProp = item.GetParamProp(0);
    auto* pGate = dynamic_cast<CQmGateProp*>(pProp);
    if (pGate)
        (pGate->*pfnMove)();
    else if (pProp)
        Commander().ReportMissing("gate", item.GetParamString(0));
}

void PushProp(Item item)
{
    CQmProp* pProp = item.GetParamProp(0);
    if (pProp && !dynamic_cast<CQmDynamicProp*>(pProp) && !dynamic_cast<CQmBreakableProp*>(pProp))
        Commander().ReportMissing("movable prop", item.GetParamString(0));
    const TWMapArea* pArea = item.GetParamArea(1);
    if (!pProp || !pArea)
        return;
    D3DXVECTOR3 way = OnGround(CenterOf(*pArea)) - pProp->m_vPos;
    D3DXVec3Normalize(&way, &way);
    pProp->AddForce(way * float(item.GetParamInt(2)));
}

void BreakProp(Item item)
{
    if (CQmProp* pProp = item.GetParamBreakable(0))
        pProp->Break();
}

/// An action that is done at once.
class CQmTriggerAction : public CQmTriggerItem
{
public:
    explicit CQmTriggerAction(void (*pfnExecute)(Item)) : m_pfnExecute(pfnExecute) {}

    bool Execute() override
    {
        m_pfnExecute(*this);
        return true;
    }

private:
    void (*m_pfnExecute)(Item);
};

/// Waits for its turn, starts something, and is done when that has ended.
class CQmWaitingAction : public CQmTriggerItem
{
public:
    CQmWaitingAction(void (*pfnStart)(Item), bool (*pfnIsBusy)()) : m_pfnStart(pfnStart), m_pfnIsBusy(pfnIsBusy) {}
    void Reset() override { m_bStarted = false; }

    bool Execute() override
    {
        if (m_pfnIsBusy())
            return false;
        if (m_bStarted)
            return true;
        m_pfnStart(*this);
        m_bStarted = true;
        return false;
    }

private:
    void (*m_pfnStart)(Item);
    bool (*m_pfnIsBusy)();
    bool m_bStarted = false;
};

/// Takes the place of a caption that is shown.
class CQmShowCaption : public CQmTriggerItem
{
public:
    void Reset() override { m_bStarted = false; }

    bool Execute() override
    {
        if (m_bStarted)
            return Interface().IsCaptionDone();
        if (!Interface().ShowCaption(GetParamInt(0)))
            ReportMissingText(GetParamInt(0));
        m_bStarted = true;
        return false;
    }

private:
    bool m_bStarted = false;
};

class CQmDelay : public CQmTriggerItem
{
public:
    void Reset() override { m_nStart = NOT_STARTED; }

    bool Execute() override
    {
        if (m_nStart == NOT_STARTED)
            m_nStart = GetFrameCount();
        return (GetFrameCount() - m_nStart) / UPDATES_PER_SECOND >= GetParamInt(0);
    }

private:
    static constexpr int NOT_STARTED = -1;
    int m_nStart = NOT_STARTED;
};

class CQmCloseLetterBox : public CQmTriggerItem
{
public:
    bool Execute() override
    {
        constexpr float fClosed = 0.1f;
        Interface().SetLetterBox(false);
        WithCamera([](CQmCameraObject& camera) { camera.ResetEventCamera(); });
        if (Interface().GetLetterBoxState() >= fClosed)
            return false;
        CQmInput::GetInstance()->SetLock(INPUT_LOCK_LETTER_BOX, false);
        Interface().SetShow(true);
        return true;
    }
};

/// Starts the trigger over in the next run.
class CQmLoopTrigger : public CQmTriggerItem
{
public:
    bool Execute() override
    {
        Commander().LoopThisTrigger(true);
        return false;
    }
};

template <bool bIn>
void FadeInColor(Item item)
{
    const float color[] = {item.GetParamInt(1) / 255.0f, item.GetParamInt(2) / 255.0f, item.GetParamInt(3) / 255.0f};
    Interface().Fade(bIn, item.GetParamInt(0), color);
}

bool IsFading() { return Interface().IsFading() != -1; }
bool IsSpeaking() { return Interface().IsSpeechPlaying(); }
void Say(Item item)
{
    const int nPortrait = item.GetParamNumber(0, "portrait", Interface().GetPortraitTable()->GetCount());
    if (!Interface().Say(nPortrait, item.GetParamInt(1)))
        ReportMissingText(item.GetParamInt(1));
}

struct ActionRow
{
    int nType;
    void (*pfnExecute)(Item);
};

constexpr ActionRow ACTIONS[] = {
    // Troop AI
    {ACT_AI_DISABLE, [](Item item) { World().EnableTroopAI(item.GetParamTroop(0), false); }},
    {ACT_AI_ENABLE, [](Item item) { World().EnableTroopAI(item.GetParamTroop(0), true); }},
    {ACT_AISET, ChangeTroopAI},
    {ACT_AISETPATH, SetAIPath},
    {ACT_SET_GUARDIAN_TROOP, SetGuardian},
    // Troops
    {ACT_TROOP_ANNIHILATE,
     [](Item item) {
         if (CQmTroopObject* pTroop = Troop(item, 0))
             pTroop->KillAllUnits();
     }},
    {ACT_TROOP_ATTACK,
     [](Item item) {
         if (CQmTroopObject* pTroop = Troop(item, 0))
             pTroop->Pursue(item.GetParamTroop(1));
     }},
    {ACT_TROOP_ENABLE,
     [](Item item) {
         if (CQmTroopObject* pTroop = Troop(item, 0))
             pTroop->SetEnable(true);
     }},
    {ACT_TROOP_STOP,
     [](Item item) {
         if (CQmTroopObject* pTroop = Troop(item, 0))
             pTroop->Stop();
     }},
    {ACT_TROOP_RUN, SendTroop},
    {ACT_TROOP_WALK, SendTroop},
    {ACT_TROOP_ENABLE_IN_AREA, SwitchTroops<&CQmWorld::EnableTroopsInArea>},
    {ACT_TROOP_ENEMY_DISABLE_IN_AREA, SwitchTroops<&CQmWorld::DisableEnemyTroopsInArea>},
    {ACT_TROOP_ENEMY_ENABLEINAREA, SwitchTroops<&CQmWorld::EnableEnemyTroopsInArea>},
    {ACT_TROOP_FRIEND_DISABLE_IN_AREA, SwitchTroops<&CQmWorld::DisableFriendTroopsInArea>},
    {ACT_TROOP_FRIEND_ENABLE_IN_AREA, SwitchTroops<&CQmWorld::EnableFriendTroopsInArea>},
    // Camera and input
    {ACT_CAM_RESET, [](Item) { WithCamera([](CQmCameraObject& camera) { camera.ResetEventCamera(); }); }},
    {ACT_CAM_SET, PlayFlight},
    {ACT_HOOK_INPUT_OFF, [](Item) { CQmInput::GetInstance()->SetLock(INPUT_LOCK_HOOK, false); }},
    {ACT_HOOK_INPUT_ON, HookInput},
    // Interface
    {ACT_LETTER_BOX_ON, OpenLetterBox},
    {ACT_INTERFACE_OFF, [](Item) { Interface().SetShow(false); }},
    {ACT_INTERFACE_ON, [](Item) { Interface().SetShow(true); }},
    {ACT_MAP_OFF, [](Item) { Interface().ShowMinimap(false); }},
    {ACT_MAP_ON, [](Item) { Interface().ShowMinimap(true); }},
    {ACT_MAP_SCALE, [](Item item) { Interface().SetMinimapScale(item.GetParamFloat(0)); }},
    {ACT_POINT_AREA_OFF, [](Item) { Interface().SetMinimapPoint(POINT_REMOVE, {}, 0, 0, 0); }},
    {ACT_POINT_AREA_ON, PointAtArea},
    {ACT_POINT_FRIEND_IN_AREA, PointAtTroopsInArea<true>},
    {ACT_POINT_HOSTILE_IN_AREA, PointAtTroopsInArea<false>},
    {ACT_POINT_TROOP_OFF,
     [](Item item) {
         if (const CSmartPtr hTroop = item.GetParamTroop(0))
             Interface().SetMinimapPoint(POINT_REMOVE, hTroop, 0, 0, 0);
     }},
    {ACT_POINT_TROOP_ON,
     [](Item item) {
         if (const CSmartPtr hTroop = item.GetParamTroop(0))
             PointAtTroop(hTroop, item.GetParamInt(1));
     }},
    // The stage
    {ACT_EFFECT_FOG, ChangeFog},
    {ACT_EFFECTFX_RANDOM_SET, PlayEffectsInArea},
    {ACT_EFFECTFX_SET, PlayEffectInArea},
    {ACT_GATE_CLOSE, MoveGate<&CQmGateProp::Close>},
    {ACT_GATE_OPEN, MoveGate<&CQmGateProp::Open>},
    {ACT_PROP_PUSH, PushProp},
    {ACT_DESTROY_BRIDGE, BreakProp},
    {ACT_SET_ENEMY_ATTR, [](Item item) { World().SetAreaAttribute(item.GetParamArea(0), true); }},
    {ACT_RESET_ENEMY_ATTR, [](Item item) { World().SetAreaAttribute(item.GetParamArea(0), false); }},
    // The mission
    {ACT_MISSION_COMPLETED, [](Item) { World().m_nMissionResult = MISSION_WON; }},
    {ACT_MISSION_FAILED, [](Item) { World().m_nMissionResult = MISSION_LOST; }},
    {ACT_TIME_MARK, [](Item item) { World().SetTimeMark(item.GetParamNumber(0, "time mark", CQmStageData::TIME_MARKS)); }},
    {ACT_TRIGGER_ACTIVATE, [](Item item) { World().EnableTrigger(Trigger(item), true); }},
    {ACT_TRIGGER_DEACTIVATE, [](Item item) { World().EnableTrigger(Trigger(item), false); }},
    {ACT_TRIGGER_RESET, [](Item item) { Commander().ResetTrigger(Trigger(item)); }},
    {ACT_TRIGGER_RESETALL, [](Item) { Commander().ResetAllTriggers(); }},
    {ACT_TRIGGER_RESETTHIS, [](Item) { Commander().ResetThisTrigger(); }},
    {ACT_VAR_INCREASE, [](Item item) { World().SetVariable(Variable(item), World().GetVariable(Variable(item)) + item.GetParamInt(1)); }},
    {ACT_VAR_SET, [](Item item) { World().SetVariable(Variable(item), item.GetParamInt(1)); }},
};

/// Orders that change nothing: troops take them, and go on as before.
constexpr ActionRow IDLE_ACTIONS[] = {
    {ACT_TROOP_FOLLOW,
     [](Item item) {
         if (CQmTroopObject* pTroop = Troop(item, 0))
             pTroop->TargetCommand(item.GetParamTroop(1), item.GetParamFloat(2));
     }},
    {ACT_TROOP_INVULNERABLE, FlagTroop<true>},
    {ACT_TROOP_LEADER_INVULNERABLE, FlagTroop<true>},
    {ACT_TROOP_LEADER_VULNERABLE, FlagTroop<false>},
    {ACT_TROOP_VULNERABLE, FlagTroop<false>},
    {ACT_TROOP_PLACE, PlaceTroop},
    {ACT_TROOP_RE_NEW, RenewTroop},
    {ACT_TROOP_RE_NEW_OUTOFSIGHT, RenewTroop},
    {ACT_SOUND_SET, [](Item) {}},
};

constexpr bool HasEffect(const ActionRow& row) { return IsKnownInBattle(TRIGGER_ACTION(row.nType)); }
static_assert(std::all_of(std::begin(ACTIONS), std::end(ACTIONS), HasEffect) &&
                  std::none_of(std::begin(IDLE_ACTIONS), std::end(IDLE_ACTIONS), HasEffect),
              "ACTIONS_WITHOUT_EFFECT has the idle ones, but none of the others");

const struct
{
    int nType;
    void (*pfnStart)(Item);
    bool (*pfnIsBusy)();
} WAITING_ACTIONS[] = {
    {ACT_EFFECT_FADEIN, [](Item item) { Interface().Fade(true, item.GetParamInt(0), nullptr); }, IsFading},
    {ACT_EFFECT_FADEINCOLOR, FadeInColor<true>, IsFading},
    {ACT_EFFECT_FADEOUT, [](Item item) { Interface().Fade(false, item.GetParamInt(0), nullptr); }, IsFading},
    {ACT_EFFECT_FADEOUT_COLOR, FadeInColor<false>, IsFading},
    {ACT_MESSAGE_REPORT, Say, IsSpeaking},
    {ACT_MESSAGE_SAY, Say, IsSpeaking},
};

}

std::unique_ptr<CQmTriggerItem> CreateTriggerAction(int nType)
{
    switch (nType) {
    case ACT_DELAY:
        return std::make_unique<CQmDelay>();
    case ACT_LETTER_BOX_OFF:
        return std::make_unique<CQmCloseLetterBox>();
    case ACT_MESSAGE_SHOW:
        return std::make_unique<CQmShowCaption>();
    case ACT_TRIGGER_LOOP:
        return std::make_unique<CQmLoopTrigger>();
    }
    for (const auto& row : WAITING_ACTIONS)
        if (row.nType == nType)
            return std::make_unique<CQmWaitingAction>(row.pfnStart, row.pfnIsBusy);
    for (const std::span<const ActionRow> rows : {std::span<const ActionRow>(ACTIONS), std::span<const ActionRow>(IDLE_ACTIONS)})
        for (const ActionRow& row : rows)
            if (row.nType == nType)
                return std::make_unique<CQmTriggerAction>(row.pfnExecute);
    return nullptr;
}
