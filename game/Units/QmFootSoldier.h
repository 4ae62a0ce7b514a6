#pragma once

#include "QmDirectionProbe.h"
#include "QmGameObject.h"

/// A unit that walks where its troop or its AI sends it.
class CQmFootSoldier : public CQmGameObject
{
public:
    explicit CQmFootSoldier(const CTwCross* pFrame = nullptr);

    void Process() override;
    void PostProcess() override;
    void DebugRender() override;
    void MoveTo(float x, float z, float fSpeed, int nTypeAttr, int nIndex) override;
    void PlayIdleAnimation(int nTypeAttr, int nIndex) override;
    void FaceUnit(const CSmartPtr& hUnit) override;
    void TurnTo(float x, float z) override;
    void Arrive();   // it stands where it is

protected:
    bool m_bUseDirectionProbe = true;

private:
    CQmDirectionProbe m_DirectionProbe;
    float m_fMoveSpeed = 5;   // distance per update
};

/// A second kind of foot soldier, which behaves the same.
class CQmFootSoldier4 : public CQmFootSoldier
{
public:
    explicit CQmFootSoldier4(const CTwCross* pFrame = nullptr) : CQmFootSoldier(pFrame) { m_nUnitKind = UNIT_FOOT_SOLDIER_4; }
};
