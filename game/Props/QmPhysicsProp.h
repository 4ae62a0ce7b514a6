#pragma once

#include "QmProp.h"
#include "QmPropCollisionMesh.h"
#include "twphysicstrigger.h"

class CTwPhysicsActorBase;
class CTwPhysicsSurface;
struct PHYSICS_DATA_CONTAINER;

/// A prop that rolls and falls.
class CQmDynamicProp : public CQmProp
{
public:
    CQmDynamicProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record);
    ~CQmDynamicProp() override;
    void Process() override;
    void Render() override;
    void AddForce(const D3DXVECTOR3& speed) override;

private:
    void RaiseDust();

    std::unique_ptr<CTwPhysicsActorBase> m_pActor;
    bool m_bLeftItsPlace = false;
};

/// A prop that breaks into the pieces of another type when it is pushed, or when something heavy hits it.
class CQmBreakableProp : public CQmProp, protected CTwPhysicsTrigger
{
public:
    CQmBreakableProp(int nTypeIndex, const PROP_TYPE_DATA& type, const PROP_TYPE_DATA& pieces, const TWMapProp& record);
    ~CQmBreakableProp() override;
    void Process() override;
    void AddForce(const D3DXVECTOR3& speed) override;
    bool IsBroken() override { return m_bBroken; }
    void Break() override;

private:
    void Shatter();
    void Collide(CTwPhysicsActorBase& other);
    void DropCrew();
    void SettlePieces();

    const int m_nPiecesSkin;
    PHYSICS_DATA_CONTAINER* m_pPieces;
    bool m_bBroken = false;
    int m_nLooseUpdates = 0;   // left until the pieces are put to rest
};

/// A breakable prop that carries units.
class CQmBridgeProp : public CQmBreakableProp
{
public:
    CQmBridgeProp(int nTypeIndex, const PROP_TYPE_DATA& type, const PROP_TYPE_DATA& pieces, const TWMapProp& record);
    ~CQmBridgeProp() override;
    const CQmPropCollisionMesh* GetCollisionMesh() const override { return m_pCollisionMesh.get(); }
    void Break() override;

private:
    std::unique_ptr<CQmPropCollisionMesh> m_pCollisionMesh;   // null: broken
    std::unique_ptr<CTwPhysicsSurface> m_pDeck;               // the same for what is thrown, or rolls
};
