#include "QmAbilityManager.h"

void CQmAbilityManager::StartAbility(int, const CSmartPtr&) {}

void CQmAbilityManager::ProcessAbilities()
{
    std::erase_if(m_Abilities, [](const auto& ability) { return ability->m_bFinished; });
    for (const auto& ability : m_Abilities)
        ability->Process();
}
