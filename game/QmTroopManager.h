#pragma once

#include "SmartPtr.h"
#include "d3dx9math.h"
#include "mtxlib.h"

#include <vector>

class CQmProp;
class CQmWorld;
struct TWMapTroop;

/// Makes the stage's troops and runs them.
class CQmTroopManager
{
public:
    virtual ~CQmTroopManager();
    virtual void Process();   // once an update

    bool LoadResources();
    void DrawTroopRoutes();

    void CreateTroop(CQmWorld* pWorld, const TWMapTroop& record);
    void CreatePropTroop(CQmWorld* pWorld, CQmProp* pProp);
    void CreatePlayerTroop(int nID, CQmWorld* pWorld, const CSmartPtr& hHero, int nType, const char* szName, int nPlayer);
    void SetPlayerHero(const CSmartPtr& hHero, int nPlayer);

    int GetTroopCount() const { return int(m_TroopList.size()); }
    CSmartPtr GetTroop(int n) const { return m_TroopList[n]; }
    CSmartPtr GetTroopByName(const char* szName) const;
    void GetTroopsInRange(const vector2& vPoint, float fRadius, std::vector<CSmartPtr>& found) const;
    void GetOtherTeamTroopsInRange(const vector2& vPoint, float fRadius, int nTeam, std::vector<CSmartPtr>& found) const;

    void EnableTroopsInArea(float x1, float z1, float x2, float z2);
    void EnableEnemyTroopsInArea(float x1, float z1, float x2, float z2);
    void DisableEnemyTroopsInArea(float x1, float z1, float x2, float z2);
    void EnableFriendTroopsInArea(float x1, float z1, float x2, float z2);
    void DisableFriendTroopsInArea(float x1, float z1, float x2, float z2);
    void SetGuardian(int nPlayer, const CSmartPtr& hTroop, int nValue, int nAIID);

private:
    std::vector<CSmartPtr> m_TroopList;
};
