#pragma once

#include <memory>
#include <vector>

class TWTriggerDefaultData;

/// A trigger of the mission while it is played.
class CQmTrigger
{
public:
    bool m_bActive = true;
};

/// Runs the stage's triggers.
class CQmTriggerCommander
{
public:
    explicit CQmTriggerCommander(int nPeriod);   // updates between two runs
    ~CQmTriggerCommander();

    void Load(const char* szPath);   // an unreadable file gives no triggers
    void Process();                  // once an update

    std::vector<CQmTrigger*> m_TriggerList;              // owned
    std::vector<TWTriggerDefaultData*> m_VariableList;   // owned

private:
    int m_nPeriod;
};
