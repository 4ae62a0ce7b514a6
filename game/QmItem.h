#pragma once

#include "QmBaseObject.h"

/// Something that gives hit points to the hero who walks over it.
class CQmHPItem : public CQmBaseObject
{
public:
    explicit CQmHPItem(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}

    static void LoadItemSkins();    // once, at the game's start
    void SetItemIndex(int nItem);   // 0 or 1
};

/// An arrow or stone on its way.
class CQmProjectile : public CQmBaseObject
{
public:
    explicit CQmProjectile(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}

    void Launch(int nSkin, const CSmartPtr& hShooter, const CSmartPtr& hTarget);
};

/// Orb points that fly from a killed unit to the hero who killed it.
class CQmOrb : public CQmBaseObject
{
public:
    explicit CQmOrb(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}

    void Launch(int nParticleGroup, const D3DXVECTOR3& vStart, int nAmount, const CSmartPtr& hHero);
};
