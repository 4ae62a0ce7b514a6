/*
 * Owns the running abilities and the materials loaded for them. StartAbility builds and starts
 * one; ProcessAbilities then advances it once per call until it reports itself finished.
 */
#include "QmAbilityManager.h"

#include "QmAbilityMeteorShower.h"
#include "QmAbilityTidalWave.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"

CQmAbilityManager::CQmAbilityManager()
{
    for (const char* szFile : {"FakeLiquid.fx", "WaterDrop.fx", "MeshMorph.fx"})
        m_Materials.push_back(CTwMaterial::LoadFromDataFolder(szFile, false));
}

CQmAbilityManager::~CQmAbilityManager()
{
    for (const int nMaterial : m_Materials)
        Kernel().ReleaseMaterial(nMaterial);
}

void CQmAbilityManager::StartAbility(int nKind, const CSmartPtr& hCaster)
{
    switch (nKind) {
    case ABILITY_TIDAL_WAVE:
        m_Abilities.push_back(std::make_unique<CQmAbilityTidalWave>(hCaster));
        break;
    case ABILITY_METEOR_SHOWER:
        m_Abilities.push_back(std::make_unique<CQmAbilityMeteorShower>(hCaster));
        break;
    default:
        TwAssert(false, "0");
        // Nothing was added, so going on would start the last ability anew or read the back of an
        // empty list.
        return;
    }
    m_Abilities.back()->Start();
}

void CQmAbilityManager::ProcessAbilities()
{
    // An ability that finishes in its Process is destroyed in the next call, not inside the loop
    // below.
    std::erase_if(m_Abilities, [](const auto& ability) { return ability->m_bFinished; });
    for (const auto& ability : m_Abilities)
        ability->Process();
}
