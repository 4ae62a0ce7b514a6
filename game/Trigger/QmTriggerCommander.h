#pragma once

#include "QmTriggerItem.h"

#include <algorithm>
#include <memory>
#include <set>
#include <string>
#include <vector>

class CTwTrigger;

/// A trigger of the mission while it is played: once its conditions have held, its actions run one after the other.
class CQmTrigger
{
public:
    explicit CQmTrigger(const CTwTrigger& trigger);

    /// As after loading. If one of its own actions asks, the others have their turn first.
    void Reset();
    /// true: they hold, or did once since the last reset.
    bool CheckConditions();
    void RunActions();
    void Loop(bool bLoop);   // all actions begin again
    bool IsRunning() const { return m_bRunning; }

    bool m_bActive = true;
    bool m_bLoop = false;   // the actions run again and again, whatever the conditions say
    std::vector<std::unique_ptr<CQmTriggerItem>> m_ConditionList, m_ActionList;
    const std::string m_Name;

private:
    void Finish();

    bool m_bConditionLatched = false;
    bool m_bRunning = false;      // at this moment
    bool m_bStartsOver = false;   // after its last action
};

/// Runs the stage's triggers.
class CQmTriggerCommander
{
public:
    explicit CQmTriggerCommander(int nPeriod);   // updates between two runs
    ~CQmTriggerCommander();
    CQmTriggerCommander(const CQmTriggerCommander&) = delete;
    CQmTriggerCommander& operator=(const CQmTriggerCommander&) = delete;

    bool Load(const char* szPath);   // false: the file cannot be read, and gives no triggers
    void Process();                  // once per update

    // For actions. The running trigger is the one whose action asks.
    void ResetTrigger(int iTriggerIndex);
    void ResetThisTrigger();
    void LoopThisTrigger(bool bLoop);
    void ResetAllTriggers();   // but not the running one, which would never end

    // These tell the player, once, what the running trigger names and the map doesn't have, or asks and the game doesn't know.
    void ReportMissing(const char* szKind, const std::string& name);
    void ReportUnknown(const char* szCondition);

    /// Buttons pressed since the slots were cleared, while the input is hooked. -1: not pressed.
    int GetInputSlot(int n) const { return m_InputSlot[n]; }
    void ClearInputSlots() { std::fill_n(m_InputSlot, BUTTONS, -1); }

    std::vector<std::unique_ptr<CQmTrigger>> m_TriggerList;
    std::vector<int> m_VariableList;   // texts count as 0

private:
    static constexpr int BUTTONS = 18;

    void RecordInput();
    void Report(const std::string& what);

    int m_nPeriod;
    int m_nCurrentTrigger = -1;
    std::set<std::string> m_Reported;
    int m_InputSlot[BUTTONS];
};
