#pragma once

#include "d3dx9math.h"

class CQmFootSoldier;

/// Looks ahead of a walking soldier and leads it around blocked ground.
class CQmDirectionProbe
{
public:
    explicit CQmDirectionProbe(CQmFootSoldier* pOwner) : m_pOwner(pOwner) {}

    void Steer();   // once per update

private:
    void EndRunInVain();
    bool IsGoalBeforeNextCell() const;
    bool Probe(const D3DXVECTOR3& start, const D3DXVECTOR3& direction);   // true: blocked, and there is a detour
    bool Walk(D3DXVECTOR3 point);
    D3DXVECTOR3 GetDetour(int nDirection) const;
    bool IsOpenDetour(int nDirection) const;
    const int* ChooseOrder() const;

    enum Turn
    {
        NONE = -1,
        LEFT,
        RIGHT,
        BACK
    };

    CQmFootSoldier* m_pOwner;
    int m_nTurn = NONE;                 // kept until the way ahead is clear
    D3DXVECTOR3 m_vProgress{0, 0, 0};   // where it was when it last got ahead
    int m_nInVain = 0;                  // updates since then
    float m_fReach = 100;
    D3DXVECTOR3 m_vStart{0, 0, 0}, m_vDirection{0, 0, 0}, m_vDetour{0, 0, 0};
    int m_nSteps = 0;
    int m_nBlocking = 0;   // the blocking cell's kind
};
