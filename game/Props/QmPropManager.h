#pragma once

#include "QmPassage.h"
#include "QmProp.h"
#include "QmQuadGrid.h"

#include <map>
#include <set>

class CQmCameraObject;
class NavigationMesh;
class TWFileManager;
struct NAV_EVENT_INFO;

/// All props of a stage and their types.
class CQmPropManager
{
public:
    CQmPropManager();
    ~CQmPropManager();
    CQmPropManager(const CQmPropManager&) = delete;
    CQmPropManager& operator=(const CQmPropManager&) = delete;

    bool Init(float fWorldWidth, float fWorldDepth);

    // From the kernel's current folder. The types that the map uses are loaded with all their files.
    bool LoadSkinList(const char* szFile, const TWFileManager* pMap);
    bool LoadPropAttr(const char* szFile);

    void AddProp(const TWMapProp& record);
    /// Gives each gate and wall the region of the navigation mesh that it closes.
    void BindNavEvents(NavigationMesh* pMesh, const std::vector<NAV_EVENT_INFO>& events);
    /// The map marks the ground under walls as if it were the way of a gate.
    void CloseWalls(int nColumns, int nRows, BYTE* pCells) const;

    void Update();          // once per update
    void UpdateCameras();   // once a frame
    void DebugRenderCollisionMeshes();

    const PROP_TYPE_DATA* GetTypeData(int nIndex) const;
    /// Props that take part in play; the others are scenery.
    const std::vector<std::unique_ptr<CQmProp>>& GetActiveProps() const { return m_vecActiveProps; }
    CQmProp* FindProp(const char* szName) const;   // whatever its letter case
    /// Appends the active props in the square around the point.
    void GetPropsInRange(const D3DXVECTOR3& point, float fHalfSize, std::vector<CQmProp*>& found) const;

    /// Sets or clears the cells of a prop on the ground. Where others stand, too, it leaves them blocked, unless it is a passage.
    void StampGround(CQmProp& prop, bool bSet, int nColumns, int nRows, BYTE* pCells) const;
    /// The same for a prop type, turned as the frame is, but for the cells that are kept.
    static void StampAttribute(const PROP_TYPE_DATA* pType, const CTwCross& frame, bool bSet, int nColumns, int nRows, BYTE* pCells,
                               const std::vector<size_t>& kept = {});

private:
    int FindType(int nTypeID) const;   // -1: unknown
    std::unique_ptr<CQmProp> CreateProp(int nType, const TWMapProp& record) const;
    template <class Visit>
    void ForEachProp(Visit visit) const;
    template <class Find>
    std::map<int, std::set<CQmProp*>> FindWalled(int nColumns, int nRows, Find find) const;
    void FadeBefore(const CQmCameraObject& camera);

    // Of the navigation mesh
    std::vector<CQmPassage> m_Passages;        // one for each marked region
    std::map<int, CQmPassage> m_WalledCells;   // by cell, those under walls
    std::vector<std::unique_ptr<CQmProp>> m_vecPassiveProps, m_vecActiveProps;
    std::vector<PROP_TYPE_DATA> m_vecTypeData;
    CQmQuadGrid<CQmProp*> m_PropGrid, m_ActiveGrid;   // all props, and the active ones
    float m_fWorldWidth = 0, m_fWorldDepth = 0;
};
