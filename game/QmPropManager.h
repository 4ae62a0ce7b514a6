#pragma once

#include "QmProp.h"
#include "twcross.h"

class NavigationMesh;
class TWFileManager;
struct NAV_EVENT_INFO;
struct TWMapProp;

/// All props of a stage and their types.
class CQmPropManager
{
public:
    bool Init(float fWorldWidth, float fWorldDepth);

    // From the kernel's current folder
    bool LoadSkinList(const char* szFile, const TWFileManager* pMap);
    bool LoadPropAttr(const char* szFile);

    void AddProp(const TWMapProp& record);
    void BindNavEvents(NavigationMesh* pMesh, const std::vector<NAV_EVENT_INFO>& events);

    void Update();          // once an update
    void UpdateCameras();   // once a frame
    void DebugRenderCollisionMeshes();

    const PROP_TYPE_DATA* GetTypeData(int nIndex) const;
    /// Props that take part in play; the others are scenery.
    const std::vector<std::unique_ptr<CQmProp>>& GetActiveProps() const { return m_vecActiveProps; }
    CQmProp* FindProp(const char* szName) const;   // whatever its letter case
    void GetPropsInRange(const D3DXVECTOR3& vPoint, float fHalfSize, std::vector<CQmProp*>& found) const;

    /// Sets or clears the cells of a prop type on the ground, turned as the frame is.
    static void StampAttribute(const PROP_TYPE_DATA* pType, const CTwCross& frame, bool bSet, int nColumns, int nRows, BYTE* pCells);

private:
    std::vector<std::unique_ptr<CQmProp>> m_vecActiveProps;
};
