#pragma once

#include "QmEventCamera.h"
#include "QmStageData.h"
#include "singleton.h"

class CQmGameObject;
struct FX_ATTACH_INFO;

/// The stage being played: loads it, owns everything in it, and tells the objects of the game what is around them.
class CQmWorld : public CSingleton<CQmWorld>, public CQmStageData
{
public:
    /// Returns 1, or 0 when the stage cannot be played; then nothing of it stays loaded. szMap is a file name in the map folder.
    int LoadStage(const char* szMap, int nPlayers);
    void Release();

    void Process();       // once per update
    void PreRender();     // once a frame, before it is drawn
    void DebugRender();   // over the drawn scene

    void GetMapSize(float* pWidth, float* pDepth) const;
    /// Below the water of the map, which has one level.
    bool IsUnderWater(const D3DXVECTOR3& place) const;
    bool IsOnMap(float x, float z) const { return x >= 0 && z >= 0 && x < m_fWidth && z < m_fDepth; }
    /// The nearest place that has so much room to each side of the map, or its middle.
    vector2 GetPlaceOnMap(float x, float z, float fRoomX, float fRoomZ) const;

    // Players, 0 and 1
    CSmartPtr CreatePlayer(int nPlayer, int nUnitType, float x, float z, int nSlot);
    CSmartPtr GetPlayerHandle(int nPlayer) const { return m_hPlayer[nPlayer]; }
    int GetPlayerCamera(int nPlayer) const { return m_nCamera[nPlayer]; }   // the engine's object
    const CTwCross* GetPlayerView(int nPlayer) const;                       // null: the player has no camera
    vector2 GetPlayerViewDirection(int nPlayer) const;

    // Missions
    int GetVariable(int n) const;
    void SetVariable(int n, int nValue);
    void EnableTrigger(int n, bool bEnable);
    void SetTimeMark(int nID);        // 0 to 14; again for the next wave
    int GetTimeMark(int nID) const;   // stage time in seconds; INVALID_TIME_MARK: not set yet
    /// Fades the fog, and with it the light and the sky, to the colours of a light set.
    bool SetFog(int nLightSet, int nUpdates);   // false: there is no such set
    bool LacksLightSets() const { return m_bLightSetMissing; }

    // Ground cells (GROUND_CELL) of 100 units; outside the map GROUND_ROUGH
    BYTE GetAttribute(float x, float z) const;
    BYTE GetAttributeAt(int nColumn, int nRow) const;
    /// All bits that are set in a square of cells, which reaches nCells to each side of its middle.
    BYTE GetAttributesAround(int nColumn, int nRow, int nCells) const;
    // Over open cells, whatever the navigation mesh leaves out: straight ahead, or on a little way round
    bool IsWayFree(const vector2& from, const vector2& to) const;
    bool HasShortWay(const vector2& from, const vector2& to) const;
    bool HasWay(const vector2& from, const vector2& to) const;                // however long, also over the navigation mesh
    bool IsWallBetween(const vector2& from, const vector2& to) const;         // or a rock: no blow passes it, as it does a fence
    vector2 GetNextPlace(const vector2& from, const vector2& to) const;       // of such a way
    vector2 GetLastOpenPlace(const vector2& from, const vector2& to) const;   // straight ahead
    vector2 GetOpenPlace(const vector2& place) const;                         // the nearest; itself, if none is near
    bool SetAreaAttribute(const TWMapArea* pArea, bool bMark);
    void StampPropAttribute(CQmProp& prop, bool bSet);

    // Places on the map; null: there is none of that name
    const TWMapArea* FindArea(const char* szName) const;
    int GetPathCount() const;
    const TWMapPath* GetPath(int n) const;
    bool SetTroopAIPath(const char* szPath, int nAIPath);   // false: there is no such path

    // Troops
    int GetTroopCount() const;
    CSmartPtr GetTroop(int n) const;
    CSmartPtr GetTroopByName(const char* szName) const;
    void GetTroopsInRange(const vector2& point, float fRadius, std::vector<CSmartPtr>& found) const;
    void GetOtherTeamTroopsInRange(const vector2& point, float fRadius, int nTeam, std::vector<CSmartPtr>& found) const;
    void EnableTroopsInArea(const TWMapArea* pArea);
    void EnableEnemyTroopsInArea(const TWMapArea* pArea);
    void DisableEnemyTroopsInArea(const TWMapArea* pArea);
    void EnableFriendTroopsInArea(const TWMapArea* pArea);
    void DisableFriendTroopsInArea(const TWMapArea* pArea);
    bool SendTroopAIMessage(const CSmartPtr& hTroop, int nAIID);   // false: it keeps its AI, as the map has none of that number
    void EnableTroopAI(const CSmartPtr& hTroop, bool bEnable);
    bool SetGuardian(int nPlayer, const CSmartPtr& hTroop, int nValue, int nAIID);   // false: the same
    bool IsGuardian(const CSmartPtr& hTroop) const;
    void SignalGuardians(int nPlayer);

    // Props
    CQmProp* FindProp(const char* szName) const;
    const PROP_TYPE_DATA* GetPropTypeData(int nType) const;
    void GetPropsInRange(const D3DXVECTOR3& point, float fHalfSize, std::vector<CQmProp*>& found) const;

    // Units by place
    void AddUnitToGrid(const CSmartPtr& hUnit);
    void MoveUnitInGrid(CQmGameObject* pUnit);
    void RemoveUnitFromGrid(CQmGameObject* pUnit);
    /// Appends the units in the square around the point and returns their number.
    int GetUnitsInRange(const D3DXVECTOR3& point, float fHalfSize, std::vector<CSmartPtr>& found) const;
    void GetEnemyUnitsInRange(int nTeam, const D3DXVECTOR3& point, float fHalfSize, std::vector<CSmartPtr>& found) const;

    // Effects
    void PlaySimpleFX(int nEntry, const CTwCross& frame);
    void PlaySimpleFXOnObject(const FX_ATTACH_INFO& info);
    void StartAbility(int nKind, const CSmartPtr& hCaster);

    static constexpr int INVALID_TIME_MARK = -1;

    std::vector<CQmEventCamera::Sequence> m_UnsavedFlights;   // the cameras' editor made them: they go on into the next battle

private:
    bool LoadMap(const char* szMap);
    void CreateProps();
    void CreateTerrain();
    void CreateBillboards();
    void LoadNavigationMesh(const char* szMap);
    void CreateCameras(int nPlayers);
    void CreateSkyBox();
    bool CreatePlayers(int nPlayers);
    void SetupEnvironment();
    bool LoadLightSets(const char* szFile);
    void LoadSimpleFX();
    void LoadTriggers(const char* szMap);
    void FadeFog();
    void ShineLight();
};

inline CQmWorld& World() { return *CQmWorld::GetInstance(); }
