/*
 * Turns the motion of the wave effect into strikes. In every tenth frame Process asks the effect
 * for some of its points and their speeds, and CatchAround throws enemies and props near the fast
 * ones. m_Caught lasts as long as the ability, so later points don't catch the same ones again.
 */
#include "QmAbilityTidalWave.h"

#include "QmFXManager.h"
#include "QmGame.h"
#include "QmWorld.h"

#include <algorithm>

void CQmAbilityTidalWave::Start()
{
    // A second Start without Stop keeps the effect and only initialises it again.
    if (m_nFX == -1)
        m_nFX = g_pFXManager->Create(FX_TIDAL_WAVE);
    g_pFXManager->SendFXMessage(m_nFX, FXMSG_INIT);
}

/// The faster a point moves, the harder it strikes.
void CQmAbilityTidalWave::Process()
{
    constexpr int nInterval = 10, nPointStep = 100;
    constexpr float fFullSpeed = 100, fWeakest = 0.05f;
    if (GetFrameCount() % nInterval != 0)
        return;
    int nPoints = 0;
    g_pFXManager->SendFXMessage(m_nFX, FXMSG_GET_COUNT, intptr_t(&nPoints));
    for (int i = 0; i < nPoints; i += nPointStep) {
        D3DXVECTOR3 place(0, 0, 0), speed(0, 0, 0);
        g_pFXManager->SendFXMessage(m_nFX, FXMSG_GET_POINT, i, intptr_t(&place));
        g_pFXManager->SendFXMessage(m_nFX, FXMSG_GET_POINT_VELOCITY, i, intptr_t(&speed));
        // A speed of 50 gives 0.5, and 100 or more gives 1; 5 or less is too weak to catch
        // anything.
        const float fStrength = std::min(D3DXVec3Length(&speed), fFullSpeed) / fFullSpeed;
        if (fStrength > fWeakest)
            CatchAround(place, fStrength);
    }
}

void CQmAbilityTidalWave::CatchAround(const D3DXVECTOR3& point, float fStrength)
{
    constexpr float fReach = 800;
    std::vector<CQmProp*> props;
    World().GetPropsInRange(point, fReach, props);
    m_Caught.CollectEnemies(point, fReach, fStrength);
    m_Caught.CollectProps(props);
    m_Caught.UpdateCaught();
}
