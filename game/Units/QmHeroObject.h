#pragma once

#include "QmGameObject.h"
#include "QmInput.h"

#include <array>
#include <optional>

/// A player's hero: the pad moves it and links its blows.
class CQmHeroObject : public CQmGameObject
{
public:
    explicit CQmHeroObject(const CTwCross* pFrame = nullptr);

    ~CQmHeroObject() override;
    void PostProcess() override;
    void UpdateMatrix() override;
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void OnAnimationEnd() override;
    float GetSpeed() override;
    void PushNeighbours() override;
    void Initialize(int nUnitIndex, int nTeam, int nForce, const CSmartPtr& hTroop, float fMinScale, float fMaxScale) override;
    bool CanBeHitBy(const CSmartPtr& hAttacker) override;
    void HandleSignal(const ASSignal& signal) override;

    int m_nPlayer = 0;    // the pad too
    int m_nAbilityKind;   // ABILITY_KIND: what three orb levels buy

private:
    static constexpr int ORB_BURST_LENGTH = 500, STEPS_TO_STIRRUP = 15;   // updates

    struct PRESS
    {
        int nButton;
        int nKeptUntil;   // from that update on it ends with the animation
    };

    void OnStick(const int* pStick);   // null: back at rest
    bool HasLanded();
    void OnButton(int nButton);
    bool IsPressed(int nButton) const { return m_Press && m_Press->nButton == nButton; }
    bool ClimbUp();
    bool ClimbDown();
    void StepToStirrup(const CQmGameObject& horse);
    D3DXVECTOR3 GetBody();
    void UseOrb();
    void LinkCombo(const ASSignal& signal);
    void LoopCombo(const ASSignal& signal);
    void HoldLoop(const ASSignal& signal);
    void PushProps(const ASSignal& signal);
    void Aim();

    int m_nStepsToStirrup = 0;            // updates left
    D3DXVECTOR3 m_vBodyBefore{0, 0, 0};   // and how he was turned from the horse; 1024 make a full turn
    float m_fTurnBefore = 0;
    std::optional<PRESS> m_Press;   // the last one, until something uses it
    int m_nLoopCount = 0;
    std::array<int, PAD_BUTTONS> m_nButtonCount{};   // presses since the last link or the animation's end
    int m_nOrbBurst = 0;                             // updates left
    int m_nOrbEffect = -1;

    static int s_nOrbBursts;   // running, of both heroes
};

/// The hero who can grab a unit, hold it aloft and throw it off.
class CQmGrabHeroObject : public CQmHeroObject
{
public:
    explicit CQmGrabHeroObject(const CTwCross* pFrame = nullptr) : CQmHeroObject(pFrame) {}

    ~CQmGrabHeroObject() override { Release(); }
    void PostProcess() override;
    void HandleSignal(const ASSignal& signal) override;
    void OnHitTarget(const CSmartPtr& hTarget) override;
    void OnHit(const HIT_RECORD& hit) override;

private:
    void Release();

    CSmartPtr m_hHeld;
    int m_nHeldBy = -1;   // the weapon's object
    int m_nHoldAni = -1;
};
