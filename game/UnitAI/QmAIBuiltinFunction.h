#pragma once

#include "QmUnitAI.h"

#include <memory>
#include <string>
#include <vector>

/// A function of the unit AI that is written in code. Each script that includes it has one of its own.
class CQmAIBuiltinFunction
{
public:
    virtual ~CQmAIBuiltinFunction() = default;

    static const AI_BUILTIN_TYPE* FindType(const std::string& name);   // null: there is none

    void Execute(CQmUnitAIFunction& function, int nTick);

protected:
    virtual void Execute() = 0;

    int Argument(int i) const { return m_pFunction->GetArgumentInt(i); }
    CQmGameObject& Subject() const { return m_pFunction->GetSubject(); }
    int GetTick() const { return m_nLastTick; }

    // The enemy is who the memory holds under key 0.
    CQmGameObject* GetEnemy() const;   // null: none
    void TakeEnemy(const CSmartPtr& hUnit);
    void LeaveEnemy();
    void WatchEnemy(bool bWatch);

    bool IsTroopFighting() const;
    bool IsTroopClosingIn() const;   // on the next opponent, in the midst of a melee
    void GoToPlace(int nAnimation) const;

    // Pauses; timers that were never set don't run.
    bool IsRunning(int nTimer) const { return nTimer < int(m_Timers.size()) && m_Timers[nTimer] > 0; }
    void SetTimer(int nTimer, int nUpdates);

    /// True nChance times of 360; who thinks more seldom, far from the camera, draws as often as the others.
    bool Roll(int nChance) const;

private:
    CQmUnitAIFunction* m_pFunction = nullptr;
    std::vector<int> m_Timers = std::vector<int>(4);   // updates left
    int m_nLastTick = 0;
};

struct AI_BUILTIN_TYPE
{
    const char* szName;
    int nParams;
    std::unique_ptr<CQmAIBuiltinFunction> (*pfnCreate)();
};
