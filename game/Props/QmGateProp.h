#pragma once

#include "QmProp.h"
#include "SmartPtr.h"
#include "navigationcell.h"

class NavigationMesh;
struct NAV_EVENT_INFO;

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

    void Open() { m_nState = LEAVING; }
    void Close() { m_nState = RETURNING; }
    bool IsOpen() const { return m_nState == AT_END; }

    /// Takes over a marked region of the navigation mesh and closes it.
    void BindNavEvent(int nEvent, const NAV_EVENT_INFO& event, const NavigationMesh& mesh);

private:
    void OnArrival() override;

    std::vector<NavigationCell> m_NavCells;   // as they are while the gate is open
    int m_nNavEvent = -1;
    bool m_bOpened = false;   // the region is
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

    const int m_nTeam;
    bool m_bArmed = true;
    std::vector<CSmartPtr> m_Victims;
};
