#pragma once

#include "QmGameObject.h"
#include "QmSpeedRamp.h"

/// A unit that cruises high above the stage, banks into its turns and swoops down to strike.
class CQmFlyingObject : public CQmGameObject
{
public:
    explicit CQmFlyingObject(const CTwCross* pFrame = nullptr);

    void Process() override;
    void PostProcess() override;
    void TurnToDirection() override;
    void MoveTo(float x, float z, float fSpeed, int nTypeAttr, int nIndex) override;
    void PlayIdleAnimation(int nTypeAttr, int nIndex) override;
    void ActOnTarget(const CSmartPtr&) override { StartDive(); }
    void TurnTo(float x, float z) override;
    void MoveForward(float fSpeed) override;

    void StartDive();

private:
    void ProcessDeath();
    void ChooseHeight();
    void Fly();
    void Go();
    void Coast();
    void ApplyRoll(int nRoll);
    bool IsMapAhead() const;
    bool IsWithinTurn() const;

    float m_fCruiseHeight = 3000, m_fLowHeight = 800;
    int m_nYawStep = 3, m_nRollStep = 2, m_nMaxRoll = 100;   // 1024 make a full turn
    bool m_bBanking = false;
    bool m_bDiving = false;
    int m_nRoll = 0, m_nAppliedRoll = 0;
    float m_fTargetHeight = 3000, m_fHeight = 3000, m_fClimbSpeed = 0;
    int m_nDeathState = 0;
    CQmSpeedRamp m_SpeedRamp{2, 40, 0, 1.04f, 0.97f};
    CQmSpeedRamp m_ClimbRamp{1, 25, 1, 1.02f, 0.97f};
};
