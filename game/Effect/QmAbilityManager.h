#pragma once

#include "SmartPtr.h"

#include <memory>
#include <vector>

enum ABILITY_KIND
{
    ABILITY_TIDAL_WAVE,
    ABILITY_METEOR_SHOWER
};

/// A special attack that goes on for a while after a hero has started it.
class CQmAbility
{
public:
    explicit CQmAbility(const CSmartPtr& hCaster) : m_hCaster(hCaster) {}
    virtual ~CQmAbility() = default;
    virtual void Start() {}
    virtual void Stop() {}
    virtual void Process() {}

    CSmartPtr m_hCaster;
    bool m_bFinished = false;
};

class CQmAbilityManager
{
public:
    CQmAbilityManager();
    ~CQmAbilityManager();
    CQmAbilityManager(const CQmAbilityManager&) = delete;
    CQmAbilityManager& operator=(const CQmAbilityManager&) = delete;

    void StartAbility(int nKind, const CSmartPtr& hCaster);
    void ProcessAbilities();   // once per update

private:
    std::vector<std::unique_ptr<CQmAbility>> m_Abilities;
    std::vector<int> m_Materials;   // that abilities draw with: to translate them at their first use would halt the battle
};
