#pragma once
#include "MapProp.h"
#include "TWBillboards.h"
#include "TWPropAttrFile.h"
#include "TWSkinList.h"
#include "TerrainPatchGrid.h"
#include <functional>
#include <map>
#include <memory>

class C3DDevice;

/// A kind of prop that can be placed.
struct CTwPropSkinEntry
{
    TWSkinListLine Line;          // as the skin list has it; the type id is its nBufferIndex
    TWPropAttrRecord Footprint;   // without cells: none
    bool bLoaded = false;         // its skin is in the engine's slot of the type id
};

/// How new props are placed.
struct PropPlacement
{
    int nYaw = 0;            // 256 steps per turn
    int nScale = 0x323232;   // x, y, z as bytes, 50 = full size
    int nLeastScale = 0, nMostScale = 100;
    bool bSnap = true;   // to the middle of half-cells
    bool bRandomScale = false, bRandomYaw = false;
    int nCount = 1;   // 2 and more: a row; negative: so many scattered around
};

/// The map's props and billboards while they are edited: their kinds, placing, picking, the selection, and the preview that
/// follows the mouse.
class TWPropManager
{
public:
    /// For the map's terrain, which stays in place.
    explicit TWPropManager(const TWHeightMap& map) : m_Map(map) {}
    ~TWPropManager() { Clear(); }
    void Clear();   // all but the kinds

    // Kinds
    /// Of props and billboards, from the folder "Data". No prop may be there: skins are read anew when they are next needed.
    void ReadKinds(const std::string& folder);
    const TWSkinList& GetSkinList() const { return m_SkinList; }
    int FindFreeType() const;   // the highest that no kind of prop has
    /// Null: no such kind, or its skin cannot be loaded.
    CTwPropSkinEntry* FindKind(int nTypeID);
    /// The kind to place, shown at the mouse; -1: none. false: the user was told that there is no such kind.
    bool SelectKind(int nTypeID);
    CTwPropSkinEntry* GetCurrentKind();   // null: none
    /// All ground cells that the prop manager shows for a kind, also those that it doesn't block.
    TWPropAttrRecord GetReach(const CTwPropSkinEntry& kind) const;

    // The preview
    bool HasPreview() const { return m_pPreview != nullptr; }
    void DropPreview();
    void MovePreview(const D3DXVECTOR3& point);
    void RotatePreview(int nWheelDelta);
    void ApplyPreviewSettings();   // after a change of m_Placement

    // Placing. What stands too near to another, or outside the map, is refused.
    bool IsNear(const D3DXVECTOR3& point, bool bBillboard) const;
    std::vector<CTwMapProp*> Place(const D3DXVECTOR3& point);   // as m_Placement says
    int PlaceBillboards(const D3DXVECTOR3& point);              // how many

    // Selection. Props and billboards are never selected together.
    const std::vector<CTwMapProp*>& GetSelection() const { return m_Selection; }
    CTwMapProp* GetSingle() const { return m_Selection.size() == 1 ? m_Selection[0] : nullptr; }   // the one selected
    bool IsSelected(const CTwMapProp* pProp) const;
    void ClearSelection();
    void Select(CTwMapProp* pProp, bool bSelect = true);
    void SelectInRect(float x0, float z0, float x1, float z1, bool bBillboards);
    /// The first whose surface the ray meets before the ground.
    CTwMapProp* PickByRay(const TwPickRay& ray, const TwTerrainHit& ground);
    /// Near the ground that the ray hits, the one whose picture stands nearest to the mouse.
    CTwMapProp* PickOnScreen(const CTwCamera& camera, POINT mouse, SIZE view, const TwTerrainHit& ground) const;

    /// Moves props along the ground, not beyond the map's edge.
    void Move(const std::vector<CTwMapProp*>& props, float dx, float dz) const;

    // Edits of the selection
    void MoveSelection(float dx, float dz) { Move(m_Selection, dx, dz); }
    void RaiseSelection(float dy);
    void RotateSelection(int nWheelDelta);
    void ResetSelectionY();
    void SetSelectionAlpha(bool bOn);
    void SetSelectionKeepHeight(bool bKeep);
    int DeleteSelection();
    void ReplacePair(int nTypeID);   // two props by one between them, which is selected then; nothing without such a kind

    void Reseat(int x0, int z0, int x1, int z1);   // after a change of the terrain between these corners
    void ReseatAll();
    void ResetBillboardsY();   // 10 units into the ground
    void SeatOnTerrain(CTwMapProp& prop) const;

    // Records
    void AssignFromMap(const std::vector<TWMapProp>& props, const std::vector<TWMapProp>& billboards);
    void AssignProps(const std::vector<CTwMapProp>& props);   // the billboards, the kind and the preview stay
    CTwMapProp* AddProp(const CTwMapProp& prop);              // null: outside the map, or without a skin
    /// Of the map's props, the kinds that have no skin here, one line each. These props keep their records and show as a sign.
    std::vector<std::string> ListMissingKinds() const;
    std::vector<CTwMapProp> CopyProps() const;
    std::vector<TWMapProp> GetPropRecords() const;
    std::vector<TWMapProp> GetBillboardRecords() const;
    bool IsIDUsed(int nID) const;
    bool IsNameUsed(const char* szName) const;                // also by billboards
    const CTwMapProp* FindByName(const char* szName) const;   // null: none
    std::vector<std::string> GetSelectedNames() const;
    /// Gives those with a text or settings a name when they have none: the map file keeps them for named props only.
    void NameSettings(const std::vector<CTwMapProp*>& props) const;
    const std::vector<std::unique_ptr<CTwMapProp>>& GetProps() const { return m_Props; }
    const std::vector<std::unique_ptr<CTwMapProp>>& GetBillboards() const { return m_Billboards; }
    std::vector<std::pair<int, int>> CountSkinUse() const;   // type ids, ascending, and how many have them
    void ClearBillboards();

    /// Gives the engine all billboards. Without a texture, or with one that is not known, none are drawn.
    void LoadBillboards(const char* szTexture);
    bool HasBillboardPage(const char* szTexture) const { return FindBillboardPage(m_Pages, szTexture) != nullptr; }
    const char* GetPageOfCurrentKind() const;        // null: it is no billboard
    void UpdateObjects() const;                      // has the engine draw the props in this frame
    void UpdatePreview() const;                      // and what is placed next
    void DrawMarkers(C3DDevice* pDevice) const;      // of billboards and of props without a skin
    bool WriteModelList(const char* szPath) const;   // for the modelling package; false: GetLastError tells why
    /// World box of a prop, for the map's coarse prop grid.
    void GetPropBox(const TWMapProp& record, float* pMin, float* pMax) const;
    bool IsFlat(const CTwMapProp& prop) const;   // as water
    SIZE GetSizeOnScreen(const CTwMapProp& prop, const CTwCamera& camera, SIZE view) const;

    PropPlacement m_Placement;
    /// Names of deleted ones that something still refers to: new ones are not called so.
    std::function<bool(const char*)> m_IsNameKept = [](const char*) { return false; };

private:
    using List = std::vector<std::unique_ptr<CTwMapProp>>;

    void ReleaseKinds();
    void ReadFootprints(const std::string& path);
    void AddBillboardKinds();
    const CTwPropSkinEntry* FindListed(int nTypeID) const;   // whether or not its skin is there; null: no such kind
    bool IsInside(float x, float z) const;
    CTwMapProp MakeProp(float x, float z, bool bRandom) const;
    std::vector<D3DXVECTOR3> Scatter(const D3DXVECTOR3& point) const;
    CTwMapProp* AddBillboard(float x, float z);
    void RestoreProp(const CTwMapProp& prop);
    void Highlight(const CTwMapProp& prop, bool bOn) const;
    const AABB& GetMeshBox(int nTypeID) const;
    const std::vector<D3DXVECTOR3>& GetTriangles(const CTwMapProp& prop);   // three corners each, as its mesh has them

    const TWHeightMap& m_Map;
    TWSkinList m_SkinList;
    std::vector<TWBillboardPage> m_Pages;
    std::vector<CTwPropSkinEntry> m_Kinds;
    List m_Props, m_Billboards;
    std::vector<CTwMapProp*> m_Selection;
    int m_nCurrentKind = -1;   // type id
    std::unique_ptr<CTwMapProp> m_pPreview;
    std::map<int, AABB> m_MeshBoxes;                       // by type id, of all that were placed
    std::map<int, std::vector<D3DXVECTOR3>> m_Triangles;   // by type id, three corners each, of those that a ray came near
    int m_nLastBillboardID = -1;
};
