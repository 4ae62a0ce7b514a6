#include "QmGateProp.h"

#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmPassage.h"
#include "QmWorld.h"
#include "twkernel.h"
#include "twobjectmessages.h"

CQmMovingProp::CQmMovingProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record) : CQmProp(nTypeIndex, type, record)
{
    for (int nState = AT_START; nState <= RETURNING; ++nState)
        m_nAniLength[nState] = int(Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_GET_ANI_LENGTH, nState));
}

void CQmMovingProp::Process()
{
    if (m_nState == LEAVING || m_nState == RETURNING) {
        if (++m_fAniFrame < m_nAniLength[m_nState])
            return;
        m_nState = m_nState == LEAVING ? AT_END : AT_START;
        OnArrival();
    }
    m_fAniFrame = 0;
}

void CQmMovingProp::Render()
{
    Kernel().SendObjectMessage(m_nObjectIndex, ANIMSG_PLAY_ANI, m_nState, intptr_t(&m_fAniFrame));
    CQmProp::Render();
}

// Gates

CQmGateProp::CQmGateProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record) : CQmMovingProp(nTypeIndex, type, record)
{
    World().StampPropAttribute(*this, true);
}

/// Without its motions an open gate would look closed.
void CQmGateProp::Render()
{
    if (!IsOpen() || GetTypeData()->nAniIndex != -1)
        CQmMovingProp::Render();
}

/// One that is there already stays as it is, and one that is turned round goes back from where it is.
void CQmGateProp::Move(int nWay, int nGoal)
{
    if (m_nState == nWay || m_nState == nGoal)
        return;
    if (m_fAniFrame > 0)
        m_fAniFrame = float(m_nAniLength[nWay]) * (1 - m_fAniFrame / float(m_nAniLength[m_nState]));
    m_nState = nWay;
}

/// The ground cells stay open when the gate closes again; troops find no way through all the same.
void CQmGateProp::OnArrival()
{
    if (IsOpen())
        World().StampPropAttribute(*this, false);
    for (CQmPassage* pPassage : m_Passages)
        IsOpen() ? pPassage->Open(this) : pPassage->Close(this);
}

// Traps

CQmTrapProp::CQmTrapProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record)
    : CQmMovingProp(nTypeIndex, type, record), m_nTeam(record.nParam[0]), m_nLookPhase(int(unsigned(record.nID) % LOOK_PERIOD))
{}

void CQmTrapProp::Process()
{
    constexpr float fStrikeTime = 0.8f;   // of the animation
    if (m_bArmed)
        LookForEnemies();
    const bool bSpringing = m_nState == LEAVING && m_nAniLength[LEAVING] > 0;
    const float fStrike = m_nAniLength[LEAVING] * fStrikeTime, fBefore = m_fAniFrame;
    CQmMovingProp::Process();
    if (bSpringing && fBefore <= fStrike && fBefore + 1 > fStrike)
        Strike();
}

void CQmTrapProp::LookForEnemies()
{
    constexpr float fReach = 500;
    if (GetFrameCount() % LOOK_PERIOD != m_nLookPhase)
        return;
    World().GetEnemyUnitsInRange(m_nTeam, m_vPos, fReach, m_Victims);
    std::erase_if(m_Victims, [this](const CSmartPtr& hUnit) {
        CQmGameObject* pUnit = ToUnit(hUnit);   // null: seen by the last look, and gone since
        return !pUnit || pUnit->IsOutOfBattle() || pUnit->m_Cross.m_Position.y - m_vPos.y > fReach;
    });
    if (!m_Victims.empty())
        m_nState = LEAVING;
}

void CQmTrapProp::Strike()
{
    constexpr int nDamage = 10, nAttack = 60;
    for (const CSmartPtr& hVictim : m_Victims)
        if (CQmGameObject* pVictim = ToUnit(hVictim); pVictim && pVictim->CanBeHitBy({}))
            pVictim->OnHit({{}, CQmGameData::GetParamList(nDamage), 0, nAttack});
}

void CQmTrapProp::OnArrival() { m_bArmed = false; }
