#pragma once

#include "QmBaseObject.h"

/// Orb points that fly from a killed unit to the hero who killed it.
class CQmOrb : public CQmBaseObject
{
public:
    explicit CQmOrb(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}
    ~CQmOrb() override;

    void Launch(int nParticleGroup, const D3DXVECTOR3& start, int nAmount, const CSmartPtr& hHero);
    void Process() override;
    void Render() override;

private:
    enum State
    {
        RISING,
        HOVERING,
        HOMING
    };

    void FlyHome();

    int m_nParticle = -1;
    int m_nAmount = 0;
    State m_nState = RISING;
    D3DXVECTOR3 m_vDir{0, 1, 0}, m_vPos{0, 0, 0};
    CSmartPtr m_hTarget;
    int m_nHovering = 0;   // updates so far
    float m_fSpeed = 0;    // distance per update
    float m_fTurn = 0;     // radians per update
};
