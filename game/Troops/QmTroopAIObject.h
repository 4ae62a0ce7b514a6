#pragma once

#include "QmTroopAIScript.h"
#include "SmartPtr.h"

#include <vector>

class CQmTroopObject;
struct TWMapPath;
struct vector2;

/// Commands a troop by a definition of the stage's script, once a second.
class CQmTroopAIObject
{
public:
    CQmTroopAIObject();
    virtual ~CQmTroopAIObject();
    CQmTroopAIObject(const CQmTroopAIObject&) = delete;
    CQmTroopAIObject& operator=(const CQmTroopAIObject&) = delete;

    virtual bool Init(int nAIID, const CSmartPtr& hTroop);   // -1: the troop gets no orders
    virtual void Process();

    static bool LoadScript(const char* szFile);   // from AI\Troop; added to those loaded before
    static void ProcessAll();                     // once per update
    static void ReleaseAll();
    static bool SwitchDefinition(const CSmartPtr& hTroop, int nAIID);   // false: it keeps its own, as the script lacks that one
    static void EnableAI(const CSmartPtr& hTroop, bool bEnable);
    /// Scripts name the map's paths by slots, which missions fill.
    static void SetAIPath(int nSlot, int nPathID);

    static CSmartPtrList s_ObjectMng;

private:
    class Arguments;

    /// Returns the label to go on from when the condition holds, else null.
    const char* CheckCondition(const TROOP_AI_COMMAND& command);
    bool RunAction(const TROOP_AI_COMMAND& command);   // true: the troop has its orders

    // Actions
    bool Attack(Arguments& arguments);
    bool CloseIn(Arguments& arguments);
    bool Avoid(Arguments& arguments);
    bool Retreat(Arguments& arguments);
    bool KeepRange(Arguments& arguments);
    bool WalkNearestPath(Arguments& arguments, bool bLoop);
    bool WalkRandomPath(Arguments& arguments);
    bool WalkFullPath(Arguments& arguments);
    bool Follow(Arguments& arguments);

    bool Passes(const CQmTroopObject& candidate, const TROOP_AI_FILTERS& filters) const;
    void FindOthers(float fRange);
    CSmartPtr FindNearestTroop(float fRange, const TROOP_AI_FILTERS& filters);   // but itself
    CSmartPtr GetNearestFound() const;                                           // of m_FoundTroops
    bool IsBeforePathEnd(const TWMapPath& path, bool bForward) const;
    bool HasPath(const TWMapPath* pPath);   // the player is told once, when there is none

    CSmartPtr m_hSelf, m_hTroop;
    CQmTroopObject* m_pTroop = nullptr;   // while it is processed
    const TROOP_AI_DEFINITION* m_pGroupData = nullptr;
    int m_nAIId = -1;
    bool m_bEnable = true;
    bool m_bMissedPath = false;
    std::vector<CSmartPtr> m_FoundTroops;
};
