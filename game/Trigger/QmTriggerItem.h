#pragma once

#include "SmartPtr.h"
#include "TWTriggerDefaultData.h"

#include <vector>

class CQmProp;
struct TWMapArea;

/// A condition or an action of a trigger while the mission is played.
class CQmTriggerItem
{
public:
    virtual ~CQmTriggerItem() = default;

    virtual void Reset() {}
    virtual bool Check() { return false; }    // of conditions
    virtual bool Execute() { return true; }   // of actions; false: to be tried again in the next run

    // A missing parameter is reported, and is 0 or an empty text.
    int GetParamInt(int n) const { return Param(n).GetInt(); }
    float GetParamFloat(int n) const { return Param(n).GetFloat(); }
    const char* GetParamString(int n) const;
    // What a parameter names. Null when the map doesn't have it, which is reported, and for the troop of a player who isn't in this game.
    CSmartPtr GetParamTroop(int n) const;
    const TWMapArea* GetParamArea(int n) const;
    CQmProp* GetParamProp(int n) const;
    CQmProp* GetParamBreakable(int n) const;   // a prop that breaks; another one is reported, too
    /// What has a number below nCount: a variable, a player ... -1 for another number, which is reported.
    int GetParamNumber(int n, const char* szKind, int nCount) const;

    std::vector<TWTriggerDefaultData> m_ParamList;
    bool m_bPending = true;   // the action has still to run
    int m_nOrGroup = -1;      // conditions with the same one are alternatives; -1: none

private:
    const TWTriggerDefaultData& Param(int n) const;
};
