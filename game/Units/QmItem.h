#pragma once

#include "QmBaseObject.h"

/// Something that gives hit points to the hero who walks over it.
class CQmHPItem : public CQmBaseObject
{
public:
    explicit CQmHPItem(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}

    static void LoadItemSkins();    // once, at the game's start
    void SetItemIndex(int nItem);   // 0 or 1

    void Process() override;
    void Render() override;

private:
    void LookForHero();

    int m_nItemIndex = -1;
    CSmartPtr m_hPicker;
    int m_nCount = 0;   // updates since it was picked up
};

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

/// Orb points that fly from a killed unit to the hero who killed it.
class CQmOrb : public CQmBaseObject
{
public:
    explicit CQmOrb(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}
    ~CQmOrb() override;

    void Launch(int nParticleGroup, const D3DXVECTOR3& vStart, int nAmount, const CSmartPtr& hHero);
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
    float m_fSpeed = 0;   // distance per update; while it hovers, the updates so far
    float m_fTurn = 0;    // radians per update
};
