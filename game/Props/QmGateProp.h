#pragma once

#include "QmProp.h"
#include "SmartPtr.h"

/// A prop that moves between two states. Its type has an animation for each of them and for the two ways between.
class CQmMovingProp : public CQmProp
{
public:
    CQmMovingProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record);
    void Process() override;
    void Render() override;

protected:
    enum State
    {
        AT_START,
        LEAVING,
        AT_END,
        RETURNING
    };

    virtual void OnArrival() {}   // at the start or the end

    int m_nState = AT_START;   // also the animation shown
    float m_fAniFrame = 0;
    int m_nAniLength[4] = {};
};

/// Blocks a passage until a mission opens it.
class CQmGateProp : public CQmMovingProp
{
public:
    CQmGateProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record);
    void Render() override;

    void Open() { Move(LEAVING, AT_END); }
    void Close() { Move(RETURNING, AT_START); }
    bool IsOpen() const { return m_nState == AT_END; }

private:
    void OnArrival() override;
    void Move(int nWay, int nGoal);
};

/// Springs once at the first enemies who come near.
class CQmTrapProp : public CQmMovingProp
{
public:
    CQmTrapProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record);
    void Process() override;

private:
    void LookForEnemies();
    void Strike();
    void OnArrival() override;

    static constexpr int LOOK_PERIOD = 60;   // updates

    const int m_nTeam;
    const int m_nLookPhase;   // so that not all look in the same update
    bool m_bArmed = true;
    std::vector<CSmartPtr> m_Victims;
};
