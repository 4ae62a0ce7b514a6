#pragma once

#include "SmartPtr.h"
#include "d3dx9math.h"
#include "mtxlib.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class CQmGameObject;
class CQmProp;
class CQmTroopObject;
class CQmWorld;
class CTwCross;
struct TWMapTroop;

/// Makes the stage's troops from the map's records, runs them, and finds out which of them touch.
class CQmTroopManager
{
public:
    CQmTroopManager() = default;
    virtual ~CQmTroopManager();
    CQmTroopManager(const CQmTroopManager&) = delete;
    CQmTroopManager& operator=(const CQmTroopManager&) = delete;

    virtual void Process();   // once per update

    bool LoadResources();
    void DrawTroopRoutes();

    /// Keeps so many of the engine's objects for others: units that come later find no place.
    void ReserveObjects(int nCount) { m_nReservedObjects = nCount; }
    int GetLeftOut() const { return m_nLeftOut; }   // units that found none
    /// Models, motions and weapons of a kind of unit that cannot be loaded.
    const std::vector<std::string>& GetMissingFiles(int nUnit);
    void CreateTroop(CQmWorld* pWorld, const TWMapTroop& record);
    void CreatePropTroop(CQmWorld* pWorld, CQmProp* pProp);   // its crew; a prop without crew gets none
    void CreatePlayerTroop(int nID, CQmWorld* pWorld, const CSmartPtr& hHero, int nType, const char* szName, int nPlayer);
    void SetPlayerHero(const CSmartPtr& hHero, int nPlayer);

    int GetTroopCount() const { return int(m_TroopList.size()); }
    CSmartPtr GetTroop(int n) const { return m_TroopList[n]; }
    CSmartPtr GetTroopByName(const char* szName) const;
    // Troops that are not eliminated, disabled ones too; what was in the list goes.
    void GetTroopsInRange(const vector2& point, float fRadius, std::vector<CSmartPtr>& found) const;
    void GetOtherTeamTroopsInRange(const vector2& point, float fRadius, int nTeam, std::vector<CSmartPtr>& found) const;

    void EnableTroopsInArea(float x1, float z1, float x2, float z2);
    void EnableEnemyTroopsInArea(float x1, float z1, float x2, float z2);
    void DisableEnemyTroopsInArea(float x1, float z1, float x2, float z2);
    void EnableFriendTroopsInArea(float x1, float z1, float x2, float z2);
    void DisableFriendTroopsInArea(float x1, float z1, float x2, float z2);
    void SetGuardian(int nPlayer, const CSmartPtr& hTroop, int nValue, int nAIID);   // it keeps two for each player
    bool IsGuardian(const CSmartPtr& hTroop) const;

private:
    static constexpr int PLAYERS = 2, GUARDIANS = 2;

    struct GUARDIAN_INFO
    {
        CSmartPtr hGuardian;
        int nValue = -1, nAIID = -1;
    };

    CSmartPtr Register(CQmTroopObject* pTroop);
    bool HasFiles(int nUnit);
    CQmGameObject* AddUnit(CQmWorld* pWorld, CQmTroopObject& troop, int nUnit, int nTeam, int nSide, const CTwCross& frame, float fMinScale,
                           float fMaxScale);
    CSmartPtr CreateTroopObject(const TWMapTroop& record, const vector2& place, float fRadius, int nUnits);
    void GiveAI(CQmGameObject& unit, const std::string& script);   // one that cannot be loaded leaves the unit without AI
    void MarkAnnihilatedTroops();
    void UpdateEngagements();
    template <class Test>
    void FindTroops(const vector2& point, float fRadius, std::vector<CSmartPtr>& found, Test test) const;
    template <class Test>
    void SwitchInArea(float x1, float z1, float x2, float z2, bool bEnable, Test test);

    std::vector<CSmartPtr> m_TroopList;   // in the order of their making; eliminated ones stay
    CSmartPtr m_hPlayerHero[PLAYERS], m_hPlayerTroop[PLAYERS];
    GUARDIAN_INFO m_GuardianInfo[PLAYERS][GUARDIANS];
    std::set<std::string> m_BrokenFiles;   // told of once, however many units need them
    int m_nReservedObjects = 0, m_nLeftOut = 0;
    std::map<int, std::vector<std::string>> m_MissingFiles;   // by row of the unit table, as far as they were asked for
    int m_nMarkerSkin[2] = {-1, -1};                          // of troops and of their units, for debug drawing
};
