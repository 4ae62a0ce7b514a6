#pragma once

#include "QmBaseObject.h"

/// An arrow or stone on its way.
class CQmProjectile : public CQmBaseObject
{
public:
    explicit CQmProjectile(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}

    void Launch(int nSkin, const CSmartPtr& hShooter, const CSmartPtr& hTarget);
    void Process() override;

private:
    void Fly();
    void HitTarget();

    D3DXVECTOR3 m_vVelocity{0, 0, 0};   // per update
    CSmartPtr m_hShooter, m_hTarget;
    bool m_bFlying = true;
    int m_nRestCount = 0;
};
