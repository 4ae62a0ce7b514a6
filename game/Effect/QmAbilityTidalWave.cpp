#include "QmAbilityTidalWave.h"

#include "QmFXManager.h"
#include "QmGame.h"
#include "QmWorld.h"

#include <algorithm>

void CQmAbilityTidalWave::Start()
{
    if (m_nFX == -1)
        m_nFX = g_pFXManager->Create(FX_TIDAL_WAVE);
    g_pFXManager->SendFXMessage(m_nFX, FXMSG_INIT);
}

/// The faster a point moves, the harder it strikes.
void CQmAbilityTidalWave::Process()
{
    constexpr int interval = 10, pointStep = 100;
    constexpr float fullSpeed = 100, weakest = 0.05f;
    if (GetFrameCount() % interval != 0)
        return;
    int points = 0;
    g_pFXManager->SendFXMessage(m_nFX, FXMSG_GET_COUNT, intptr_t(&points));
    for (int i = 0; i < points; i += pointStep) {
        D3DXVECTOR3 place(0, 0, 0), speed(0, 0, 0);
        g_pFXManager->SendFXMessage(m_nFX, FXMSG_GET_POINT, i, intptr_t(&place));
        g_pFXManager->SendFXMessage(m_nFX, FXMSG_GET_POINT_VELOCITY, i, intptr_t(&speed));
        const float strength = std::min(D3DXVec3Length(&speed), fullSpeed) / fullSpeed;
        if (strength > weakest)
            CatchAround(place, strength);
    }
}

void CQmAbilityTidalWave::CatchAround(const D3DXVECTOR3& vPoint, float fStrength)
{
    constexpr float reach = 800;
    constexpr int friends = 0;
    std::vector<CSmartPtr> units;
    std::vector<CQmProp*> props;
    CQmWorld::GetInstance()->GetEnemyUnitsInRange(friends, vPoint, reach, units);
    CQmWorld::GetInstance()->GetPropsInRange(vPoint, reach, props);
    m_Caught.CollectUnits(units, vPoint, fStrength);
    m_Caught.CollectProps(props);
    m_Caught.UpdateCaught();
}
