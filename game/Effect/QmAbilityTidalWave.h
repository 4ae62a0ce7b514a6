#pragma once

#include "QmAbilityManager.h"
#include "QmCatchList.h"

/// A wave that rolls over the field and sweeps away everyone it reaches.
class CQmAbilityTidalWave : public CQmAbility
{
public:
    using CQmAbility::CQmAbility;
    void Start() override;
    void Stop() override { m_nFX = -1; }
    void Process() override;

private:
    void CatchAround(const D3DXVECTOR3& point, float fStrength);

    int m_nFX = -1;
    CQmCatchList m_Caught{m_hCaster};
};
