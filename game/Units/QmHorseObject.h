#pragma once

#include "QmFootSoldier.h"

/// A horse. While ridden it carries its rider, and goes where its own AI or the rider's player sends it.
class CQmHorseObject : public CQmFootSoldier
{
public:
    explicit CQmHorseObject(const CTwCross* pFrame = nullptr);

    void Process() override;
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void PushNeighbours() override;
    void TurnToDirection() override;
    bool FindPropTop(float x, float z, float* pTop) override;
    void ActOnTarget(const CSmartPtr& hUnit) override;
    void MoveForward(float fSpeed) override;
    bool AcceptRider(const CSmartPtr& hRider, int nPlayer) override;
    bool ReleaseRider() override;

    /// Runs past the unit and on beyond it.
    void RidePast(const CSmartPtr& hUnit);

private:
    bool IsSteered() const { return m_nRidingPlayer != -1 && m_Rider; }   // by a player
    void DropRider();                                                     // when one of both has died, or is gone
    void SyncRider();
    void AimAnew();
    void PushAside();
    void KeepOutOfMelee();

    int m_nRidingPlayer = -1;   // whose hero rides; -1: another rider
    int m_nRunCount = 0;        // updates at a run
    CSmartPtr m_hPassed;        // whom it is about to ride past
};
