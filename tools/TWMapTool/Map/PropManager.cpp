#include "PropManager.h"
#include "MapOverlay.h"
#include "TWMapTypes.h"
#include "filesave.h"
#include "intbox3frustum.h"
#include "toolkit.h"
#include "twcamera.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twobject.h"
#include "twobjectmessages.h"
#include "winfile.h"
#include "winsystem.h"
#include <algorithm>
#include <cmath>
#include <string_view>
#include <unordered_set>

namespace {

constexpr float ZONE_SIZE = 2000;
constexpr int ROTATE_STEP = 8;
constexpr int RANDOM_END = 32768;   // beyond Rand's numbers

/// Whether both lie in the same or in neighbouring zones.
bool IsNearZone(const TWMapProp& prop, const D3DXVECTOR3& point)
{
    const auto zone = [](float f) { return int(f / ZONE_SIZE); };
    return std::abs(zone(prop.x) - zone(point.x)) <= 1 && std::abs(zone(prop.z) - zone(point.z)) <= 1;
}

int StepYaw(int nWheelDelta) { return nWheelDelta < 0 ? ROTATE_STEP : -ROTATE_STEP; }

}

void TWPropManager::Clear()
{
    m_Selection.clear();
    DropPreview();
    for (const auto& pProp : m_Props)
        Kernel().DeleteObject(pProp->nObject);
    m_Props.clear();
    m_Billboards.clear();
    m_nLastBillboardID = -1;
}

// Kinds

void TWPropManager::ReleaseKinds()
{
    for (CTwPropSkinEntry& kind : m_Kinds)
        if (std::exchange(kind.bLoaded, false) && kind.Line.nPropType != PROP_TYPE_BILLBOARD)
            Kernel().ReleaseSkin(kind.Line.nBufferIndex);
    m_MeshBoxes.clear();
    m_Triangles.clear();
}

void TWPropManager::ReadKinds(const std::string& folder)
{
    ReleaseKinds();
    TWSkinList list;
    if (!list.ReadText((folder + "\\Prop\\SkinList.txt").c_str()) && !m_Kinds.empty())
        return;
    m_SkinList = std::move(list);
    m_Pages = ReadBillboardPages(folder + "\\");
    AddBillboardKinds();
    m_Kinds.clear();
    for (const TWSkinListLine& line : m_SkinList.m_vecLine)
        if (!line.bGroup)
            m_Kinds.push_back({line, {}});
    ReadFootprints(folder + "\\Prop\\PropAttr.twattr");
}

void TWPropManager::ReadFootprints(const std::string& path)
{
    TWPropAttrFile file;
    if (_access(path.c_str(), 0) != 0 || !file.Read(path.c_str()))
        return;
    for (TWPropAttrRecord& record : file.m_vecRecord)
        for (CTwPropSkinEntry& kind : m_Kinds)
            if (strcmp(kind.Line.szName, record.szName) == 0) {
                kind.Footprint = std::move(record);
                break;
            }
}

/// The pages stand behind the skins in the list of kinds.
void TWPropManager::AddBillboardKinds()
{
    for (const TWBillboardPage& page : m_Pages) {
        TWSkinListLine& group = m_SkinList.m_vecLine.emplace_back();
        group.bGroup = true;
        snprintf(group.szName, sizeof group.szName, "%s", page.strTexture.c_str());
        for (const TW_BILLBOARD_ITEM& item : page.Items) {
            TWSkinListLine& line = m_SkinList.m_vecLine.emplace_back();
            line.nDepth = 1;
            line.nBufferIndex = item.nId;
            line.nPropType = PROP_TYPE_BILLBOARD;
            snprintf(line.szName, sizeof line.szName, "Billboard %d", item.nId);
        }
    }
}

int TWPropManager::FindFreeType() const
{
    int nType = SKY_TYPE - 1;
    while (nType > 0 && (IsReservedType(nType) || FindListed(nType)))
        --nType;
    return nType;
}

const CTwPropSkinEntry* TWPropManager::FindListed(int nTypeID) const
{
    const auto found =
        std::find_if(m_Kinds.begin(), m_Kinds.end(), [=](const CTwPropSkinEntry& kind) { return kind.Line.nBufferIndex == nTypeID; });
    return found == m_Kinds.end() ? nullptr : &*found;
}

CTwPropSkinEntry* TWPropManager::FindKind(int nTypeID)
{
    auto* pKind = const_cast<CTwPropSkinEntry*>(FindListed(nTypeID));
    if (!pKind || pKind->bLoaded)
        return pKind;
    if (pKind->Line.nPropType == PROP_TYPE_BILLBOARD) {
        pKind->bLoaded = true;   // drawn from its page
    } else {
        const CTwFolder folder("data", "Prop");
        pKind->bLoaded = Kernel().LoadSkin(nTypeID, pKind->Line.szName) == nTypeID;
    }
    return pKind->bLoaded ? pKind : nullptr;
}

TWPropAttrRecord TWPropManager::GetReach(const CTwPropSkinEntry& kind) const
{
    const auto count = [](float fEdge) {   // cells beyond the middle one
        return std::max(int(std::ceil((std::abs(fEdge) - ATTRIBUTE_CELL_SIZE / 2) / ATTRIBUTE_CELL_SIZE)), 0);
    };
    const AABB& box = GetMeshBox(kind.Line.nBufferIndex);
    TWPropAttrRecord reach = kind.Footprint;
    reach.nLeft = std::max(reach.nLeft, count(box.vMin.x));
    reach.nTop = std::max(reach.nTop, count(box.vMax.z));
    reach.nWidth = reach.nLeft + 1 + std::max(reach.nRight, count(box.vMax.x));
    reach.nHeight = reach.nTop + 1 + std::max(reach.nBottom, count(box.vMin.z));
    reach.vecCell.assign(size_t(reach.nWidth) * reach.nHeight, BYTE(1));
    return reach;
}

CTwPropSkinEntry* TWPropManager::GetCurrentKind() { return m_nCurrentKind == -1 ? nullptr : FindKind(m_nCurrentKind); }

bool TWPropManager::SelectKind(int nTypeID)
{
    DropPreview();
    if (nTypeID == -1)
        return true;
    if (!FindKind(nTypeID)) {
        char szText[64];
        snprintf(szText, sizeof szText, "Can't find [%d] skin.", nTypeID);
        AfxMessageBox(szText);
        return false;
    }
    m_nCurrentKind = nTypeID;
    auto pPreview = std::make_unique<CTwMapProp>();
    pPreview->nTypeID = nTypeID;
    if (!pPreview->IsBillboard())
        pPreview->nObject = Kernel().CreateStaticObjectFromSkin(nTypeID);
    m_pPreview = std::move(pPreview);
    ApplyPreviewSettings();
    return true;
}

// Preview

void TWPropManager::DropPreview()
{
    if (m_pPreview && m_pPreview->nObject != -1)
        Kernel().DeleteObject(m_pPreview->nObject);
    m_pPreview.reset();
    m_nCurrentKind = -1;
}

void TWPropManager::MovePreview(const D3DXVECTOR3& point)
{
    if (m_pPreview)
        m_pPreview->SetPosition(point.x, point.y, point.z);
}

void TWPropManager::RotatePreview(int nWheelDelta)
{
    m_Placement.nYaw = (m_Placement.nYaw + StepYaw(nWheelDelta)) & 0xFF;
    ApplyPreviewSettings();
}

void TWPropManager::ApplyPreviewSettings()
{
    if (!m_pPreview)
        return;
    m_pPreview->SetScale(m_Placement.nScale);
    m_pPreview->SetYaw(m_Placement.nYaw);
}

// Placing

bool TWPropManager::IsInside(float x, float z) const
{
    return x >= 0 && z >= 0 && x < float(m_Map.nCellsX) * MAP_CELL_SIZE && z < float(m_Map.nCellsZ) * MAP_CELL_SIZE;
}

bool TWPropManager::IsNear(const D3DXVECTOR3& point, bool bBillboard) const
{
    constexpr float fBillboardDistance = 25;
    const CTwPropSkinEntry* pKind = FindListed(m_nCurrentKind);
    float fDistance = pKind ? pKind->Line.fSearchDistance : 0;
    if (bBillboard && fDistance <= 1)
        fDistance = fBillboardDistance;
    const List& list = bBillboard ? m_Billboards : m_Props;
    return std::any_of(list.begin(), list.end(),
                       [&](const auto& pProp) { return std::hypot(pProp->x - point.x, pProp->z - point.z) < fDistance; });
}

CTwMapProp TWPropManager::MakeProp(float x, float z, bool bRandom) const
{
    CTwMapProp prop;
    prop.nTypeID = m_nCurrentKind;
    prop.SetScale(m_Placement.nScale);
    prop.SetYaw(m_Placement.nYaw);
    prop.SetPosition(x, TerrainHeightAt(x, z, m_Map), z);
    if (bRandom && m_Placement.bRandomScale) {
        const int nScale = m_Placement.nLeastScale + Rand() * (m_Placement.nMostScale - m_Placement.nLeastScale) / RANDOM_END;
        prop.SetScale((nScale & 0xFF) * 0x010101);
    }
    if (bRandom && m_Placement.bRandomYaw)
        prop.SetYaw(prop.GetYaw() + Rand() * 255 / RANDOM_END);
    return prop;
}

/// As many places around the point as m_Placement asks for.
std::vector<D3DXVECTOR3> TWPropManager::Scatter(const D3DXVECTOR3& point) const
{
    const auto offset = [] { return float(Rand() * 10000 / RANDOM_END - 5000) * 0.1f; };
    std::vector<D3DXVECTOR3> places;
    for (int i = m_Placement.nCount; i < 0; ++i) {
        const float x = point.x + offset();
        places.emplace_back(x, 0.0f, point.z + offset());
    }
    return places;
}

std::vector<CTwMapProp*> TWPropManager::Place(const D3DXVECTOR3& point)
{
    std::vector<CTwMapProp*> placed;
    if (m_nCurrentKind == -1 || m_Placement.nCount == 0)
        return placed;
    const auto add = [&](const CTwMapProp& prop) {
        if (CTwMapProp* pProp = AddProp(prop))
            placed.push_back(pProp);
    };
    if (m_Placement.nCount < 0) {
        for (const D3DXVECTOR3& place : Scatter(point))
            if (!IsNear(place, false))
                add(MakeProp(place.x, place.z, true));
        return placed;
    }
    CTwMapProp prop = MakeProp(point.x, point.z, m_Placement.nCount == 1);
    add(prop);
    // The others of a row stand side by side with it, at its height.
    const AABB& box = GetMeshBox(m_nCurrentKind);
    const CTwCross frame = GetPropFrame(prop);
    const float fWidth = box.vMax.x - box.vMin.x, fHeight = prop.y;
    for (int i = 1; i < m_Placement.nCount && !placed.empty(); ++i) {
        const float x = prop.x + frame.m_XVector.x * fWidth, z = prop.z + frame.m_XVector.z * fWidth;
        const float fGround = TerrainHeightAt(x, z, m_Map);
        prop.fHeightOffset = fHeight - fGround;
        prop.SetPosition(x, fGround, z);
        add(prop);
    }
    return placed;
}

int TWPropManager::PlaceBillboards(const D3DXVECTOR3& point)
{
    std::vector<D3DXVECTOR3> places = Scatter(point);
    if (m_Placement.nCount > 0)
        places = {point};
    int nPlaced = 0;
    for (const D3DXVECTOR3& place : places)
        if (!IsNear(place, true) && AddBillboard(place.x, place.z))
            ++nPlaced;
    if (nPlaced > 0)
        PlantBillboards(GetBillboardRecords());
    return nPlaced;
}

CTwMapProp* TWPropManager::AddProp(const CTwMapProp& prop)
{
    if (!IsInside(prop.x, prop.z) || prop.IsBillboard() || !FindKind(prop.nTypeID))
        return nullptr;
    const int nObject = Kernel().CreateStaticObjectFromSkin(prop.nTypeID);
    if (nObject == -1)
        return nullptr;
    if (const auto* pBox = reinterpret_cast<const AABB*>(Kernel().SendObjectMessage(nObject, OBJMSG_GET_MESH_BOX)))
        m_MeshBoxes[prop.nTypeID] = *pBox;
    auto pProp = std::make_unique<CTwMapProp>(prop);
    pProp->nObject = nObject;
    return m_Props.emplace_back(std::move(pProp)).get();
}

CTwMapProp* TWPropManager::AddBillboard(float x, float z)
{
    auto pBillboard = std::make_unique<CTwMapProp>(MakeProp(x, z, false));
    if (!IsInside(x, z) || !pBillboard->IsBillboard())
        return nullptr;
    pBillboard->nID = ++m_nLastBillboardID;
    return m_Billboards.emplace_back(std::move(pBillboard)).get();
}

const AABB& TWPropManager::GetMeshBox(int nTypeID) const
{
    static const AABB none{{0, 0, 0}, {0, 0, 0}};
    const auto found = m_MeshBoxes.find(nTypeID);
    return found == m_MeshBoxes.end() ? none : found->second;
}

// Selection

void TWPropManager::Highlight(const CTwMapProp& prop, bool bOn) const
{
    constexpr DWORD nFree = 0xFFFFFFFF, nKept = 0xFFFFFF00;
    if (prop.nObject != -1)
        Kernel().SendObjectMessage(prop.nObject, OBJMSG_SHOW_BOX, bOn, prop.bKeepHeight ? nKept : nFree);
}

void TWPropManager::ClearSelection()
{
    for (const CTwMapProp* pProp : m_Selection)
        Highlight(*pProp, false);
    m_Selection.clear();
}

bool TWPropManager::IsSelected(const CTwMapProp* pProp) const
{
    return std::find(m_Selection.begin(), m_Selection.end(), pProp) != m_Selection.end();
}

void TWPropManager::Select(CTwMapProp* pProp, bool bSelect)
{
    if (IsSelected(pProp) == bSelect)
        return;
    Highlight(*pProp, bSelect);
    if (bSelect)
        m_Selection.push_back(pProp);
    else
        std::erase(m_Selection, pProp);
}

void TWPropManager::SelectInRect(float x0, float z0, float x1, float z1, bool bBillboards)
{
    ClearSelection();
    for (const auto& pProp : bBillboards ? m_Billboards : m_Props)
        if (pProp->x >= x0 && pProp->x <= x1 && pProp->z >= z0 && pProp->z <= z1)
            Select(pProp.get());
}

const std::vector<D3DXVECTOR3>& TWPropManager::GetTriangles(const CTwMapProp& prop)
{
    static const std::vector<D3DXVECTOR3> none;
    const CTwObject* pObject = Kernel().GetObject(prop.nObject);
    if (!pObject || !pObject->GetMesh())
        return none;
    const auto [kind, bNew] = m_Triangles.try_emplace(prop.nTypeID);
    std::vector<D3DXVECTOR3>& corners = kind->second;
    for (int i = 0; bNew && i < pObject->GetMesh()->GetSubMeshCount(); ++i) {
        D3DXVECTOR3* pPositions = nullptr;
        WORD* pFaces = nullptr;
        int nPositions = 0, nFaces = 0;
        pObject->GetMesh()->GetStreamBuffer(i, &pPositions, &pFaces, &nPositions, &nFaces);
        const std::unique_ptr<D3DXVECTOR3[]> positions(pPositions);
        const std::unique_ptr<WORD[]> faces(pFaces);
        for (int n = 0; n < nFaces * 3; ++n)
            corners.push_back(positions[faces[n]]);
    }
    return corners;
}

/// To where the ray meets the triangles, in lengths of its direction; FLT_MAX: it doesn't.
static float GetDistance(const TwPickRay& ray, const std::vector<D3DXVECTOR3>& corners)
{
    float fNearest = FLT_MAX;
    for (size_t i = 0; i < corners.size(); i += 3) {
        float fDistance = 0;
        if (D3DXIntersectTri(&corners[i], &corners[i + 1], &corners[i + 2], &ray.vOrigin, &ray.vDirection, nullptr, nullptr, &fDistance))
            fNearest = std::min(fNearest, fDistance);
    }
    return fNearest;
}

/// Whether the ray comes as close as the prop can reach: a quick answer for most of them.
static bool PassesBy(const TwPickRay& ray, const CTwMapProp& prop, const AABB& box)
{
    constexpr float fLargest = 3.05f;   // scale
    const D3DXVECTOR3 toProp = prop.GetPosition() - ray.vOrigin;
    D3DXVECTOR3 aside;
    D3DXVec3Cross(&aside, &toProp, &ray.vDirection);
    const float fReach = fLargest * (D3DXVec3Length(&box.vMin) + D3DXVec3Length(&box.vMax));
    return D3DXVec3Length(&aside) <= fReach * D3DXVec3Length(&ray.vDirection);
}

CTwMapProp* TWPropManager::PickByRay(const TwPickRay& ray, const TwTerrainHit& ground)
{
    constexpr float fOnGround = 1.0001f;   // what lies flat on it is seen
    const D3DXVECTOR3 toGround = ground.vPoint - ray.vOrigin;
    float fNearest = ground ? D3DXVec3Length(&toGround) / D3DXVec3Length(&ray.vDirection) * fOnGround : FLT_MAX;
    CTwMapProp* pPicked = nullptr;
    for (const auto& pProp : m_Props) {
        const AABB& box = GetMeshBox(pProp->nTypeID);
        if (!PassesBy(ray, *pProp, box))
            continue;
        D3DXMATRIX toMesh;
        D3DXMatrixInverse(&toMesh, nullptr, &GetPropFrame(*pProp).GetMatrix());
        TwPickRay inMesh;
        D3DXVec3TransformCoord(&inMesh.vOrigin, &ray.vOrigin, &toMesh);
        D3DXVec3TransformNormal(&inMesh.vDirection, &ray.vDirection, &toMesh);
        if (!TestRayAABB(inMesh.vOrigin, inMesh.vDirection, box))
            continue;
        const D3DXVECTOR3 toMiddle = box.GetCenter() - inMesh.vOrigin;
        const float fDistance = pProp->nObject == -1 ? D3DXVec3Length(&toMiddle) / D3DXVec3Length(&inMesh.vDirection)   // a sign
                                                     : GetDistance(inMesh, GetTriangles(*pProp));
        if (fDistance < fNearest) {
            fNearest = fDistance;
            pPicked = pProp.get();
        }
    }
    return pPicked;
}

CTwMapProp* TWPropManager::PickOnScreen(const CTwCamera& camera, POINT mouse, SIZE view, const TwTerrainHit& ground) const
{
    CTwMapProp* pPicked = nullptr;
    int nNearest = 50;
    for (const auto& pProp : m_Props) {
        POINT base, top;
        const D3DXVECTOR3 vTop(pProp->x, pProp->y + GetMeshBox(pProp->nTypeID).vMax.y, pProp->z);
        if ((ground && !IsNearZone(*pProp, ground.vPoint)) || !ProjectToView(camera, pProp->GetPosition(), view, base) ||
            !ProjectToView(camera, vTop, view, top) || mouse.y > base.y || mouse.y < top.y)
            continue;
        const int nDistance = std::abs(int(mouse.x - base.x));
        if (nDistance < nNearest) {
            nNearest = nDistance;
            pPicked = pProp.get();
        }
    }
    return pPicked;
}

// Edits of the selection

void TWPropManager::SeatOnTerrain(CTwMapProp& prop) const { prop.SetPosition(prop.x, TerrainHeightAt(prop.x, prop.z, m_Map), prop.z); }

void TWPropManager::Move(const std::vector<CTwMapProp*>& props, float dx, float dz) const
{
    const auto fits = [&](float fX, float fZ) {
        return std::all_of(props.begin(), props.end(), [&](const CTwMapProp* pProp) { return IsInside(pProp->x + fX, pProp->z + fZ); });
    };
    if (!fits(dx, 0))
        dx = 0;
    if (!fits(dx, dz))
        dz = 0;
    for (CTwMapProp* pProp : props) {
        pProp->x += dx;
        pProp->z += dz;
        SeatOnTerrain(*pProp);
    }
}

void TWPropManager::RaiseSelection(float dy)
{
    for (CTwMapProp* pProp : m_Selection) {
        pProp->fHeightOffset += dy;
        pProp->y += dy;
    }
}

void TWPropManager::RotateSelection(int nWheelDelta)
{
    for (CTwMapProp* pProp : m_Selection)
        pProp->SetYaw(pProp->GetYaw() + StepYaw(nWheelDelta));
}

void TWPropManager::ResetSelectionY()
{
    for (CTwMapProp* pProp : m_Selection) {
        pProp->fHeightOffset = 0;
        SeatOnTerrain(*pProp);
    }
    PlantBillboards(GetBillboardRecords());
}

void TWPropManager::SetSelectionAlpha(bool bOn)
{
    constexpr float fTranslucent = 0.25f;
    for (const CTwMapProp* pProp : m_Selection)
        if (CTwObject* pObject = Kernel().GetObject(pProp->nObject)) {
            pObject->SetAlphaBlend(bOn);
            pObject->SetAlpha(bOn ? fTranslucent : 1);
        }
}

void TWPropManager::SetSelectionKeepHeight(bool bKeep)
{
    for (CTwMapProp* pProp : m_Selection) {
        pProp->bKeepHeight = bKeep;
        Highlight(*pProp, true);
    }
}

int TWPropManager::DeleteSelection()
{
    const auto isSelected = [this](const auto& pProp) { return IsSelected(pProp.get()); };
    for (const CTwMapProp* pProp : m_Selection)
        if (pProp->nObject != -1)
            Kernel().DeleteObject(pProp->nObject);
    size_t nDeleted = std::erase_if(m_Props, isSelected);
    if (const size_t nBillboards = std::erase_if(m_Billboards, isSelected)) {
        nDeleted += nBillboards;
        PlantBillboards(GetBillboardRecords());
    }
    m_Selection.clear();
    return int(nDeleted);
}

void TWPropManager::ReplacePair(int nTypeID)
{
    if (m_Selection.size() != 2 || !FindKind(nTypeID))
        return;
    const CTwMapProp first = *m_Selection[0], second = *m_Selection[1];
    DeleteSelection();
    CTwMapProp prop = MakeProp((first.x + second.x) / 2, (first.z + second.z) / 2, true);
    prop.nTypeID = nTypeID;
    prop.fHeightOffset = first.y - prop.y;
    SeatOnTerrain(prop);
    if (CTwMapProp* pNew = AddProp(prop))
        Select(pNew);
}

// Terrain

void TWPropManager::Reseat(int x0, int z0, int x1, int z1)
{
    const auto isChanged = [&](const CTwMapProp& prop) {
        const int x = int(prop.x / MAP_CELL_SIZE), z = int(prop.z / MAP_CELL_SIZE);
        return x >= x0 - 1 && x <= x1 && z >= z0 - 1 && z <= z1;
    };
    for (const auto& pProp : m_Props) {
        if (!isChanged(*pProp))
            continue;
        if (pProp->bKeepHeight)
            pProp->fHeightOffset = pProp->y - TerrainHeightAt(pProp->x, pProp->z, m_Map);
        else
            SeatOnTerrain(*pProp);
    }
    bool bBillboards = false;
    for (const auto& pBillboard : m_Billboards)
        if (isChanged(*pBillboard)) {
            SeatOnTerrain(*pBillboard);
            bBillboards = true;
        }
    if (bBillboards)
        PlantBillboards(GetBillboardRecords());
}

void TWPropManager::ReseatAll() { Reseat(0, 0, m_Map.nCellsX, m_Map.nCellsZ); }

void TWPropManager::ResetBillboardsY()
{
    constexpr float fIntoGround = -10;
    for (const auto& pBillboard : m_Billboards) {
        pBillboard->fHeightOffset = fIntoGround;
        SeatOnTerrain(*pBillboard);
    }
    PlantBillboards(GetBillboardRecords());
}

// Records

void TWPropManager::AssignFromMap(const std::vector<TWMapProp>& props, const std::vector<TWMapProp>& billboards)
{
    Clear();
    const auto place = [this](const TWMapProp& record) {
        CTwMapProp prop(record);
        prop.SetPosition(record.x, record.y, record.z);   // some files lack its cell
        prop.fHeightOffset = record.y - TerrainHeightAt(record.x, record.z, m_Map);
        return prop;
    };
    for (const TWMapProp& record : props)
        RestoreProp(place(record));
    for (const TWMapProp& record : billboards) {
        m_Billboards.push_back(std::make_unique<CTwMapProp>(place(record)));
        m_nLastBillboardID = std::max(m_nLastBillboardID, record.nID);
    }
}

void TWPropManager::AssignProps(const std::vector<CTwMapProp>& props)
{
    std::vector<size_t> selected;   // they stay so when none came or went
    for (size_t i = 0; i < m_Props.size() && m_Props.size() == props.size(); ++i)
        if (IsSelected(m_Props[i].get()))
            selected.push_back(i);
    ClearSelection();
    for (const auto& pProp : m_Props)
        Kernel().DeleteObject(pProp->nObject);
    m_Props.clear();
    for (const CTwMapProp& prop : props)
        RestoreProp(prop);
    for (const size_t i : selected)
        Select(m_Props[i].get());
}

/// What the map has stays in it, also when it cannot be drawn here.
void TWPropManager::RestoreProp(const CTwMapProp& prop)
{
    static constexpr AABB unknown{{-50, 0, -50}, {50, 200, 50}};
    if (AddProp(prop))
        return;
    m_MeshBoxes.try_emplace(prop.nTypeID, unknown);
    m_Props.emplace_back(std::make_unique<CTwMapProp>(prop))->nObject = -1;
}

std::vector<std::string> TWPropManager::ListMissingKinds() const
{
    std::map<int, int> counts;
    for (const auto& pProp : m_Props)
        counts[pProp->nTypeID] += pProp->nObject == -1;
    std::vector<std::string> lines;
    for (const auto& [nType, nCount] : counts) {
        if (nCount == 0)
            continue;
        const CTwPropSkinEntry* pKind = FindListed(nType);
        const std::string name = pKind ? pKind->Line.szName : "no such kind in SkinList.txt";
        lines.push_back("Can't find [" + std::to_string(nType) + "] skin. (" + name + "; " + std::to_string(nCount) +
                        " props stay in the map without a picture)");
    }
    return lines;
}

std::vector<CTwMapProp> TWPropManager::CopyProps() const
{
    std::vector<CTwMapProp> props;
    for (const auto& pProp : m_Props)
        props.push_back(*pProp);
    return props;
}

static std::vector<TWMapProp> GetRecords(const std::vector<std::unique_ptr<CTwMapProp>>& list)
{
    std::vector<TWMapProp> records;
    for (const auto& pProp : list)
        records.emplace_back(*pProp).nObject = -1;   // means nothing outside of this run
    return records;
}

std::vector<TWMapProp> TWPropManager::GetPropRecords() const { return GetRecords(m_Props); }
std::vector<TWMapProp> TWPropManager::GetBillboardRecords() const { return GetRecords(m_Billboards); }

template <class Test>
static bool AnyOf(const std::vector<std::unique_ptr<CTwMapProp>>& props, const std::vector<std::unique_ptr<CTwMapProp>>& billboards,
                  Test test)
{
    const auto check = [&](const auto& pProp) { return test(*pProp); };
    return std::any_of(props.begin(), props.end(), check) || std::any_of(billboards.begin(), billboards.end(), check);
}

bool TWPropManager::IsIDUsed(int nID) const
{
    return AnyOf(m_Props, m_Billboards, [=](const CTwMapProp& prop) { return prop.nID == nID; });
}

bool TWPropManager::IsNameUsed(const char* szName) const
{
    return AnyOf(m_Props, m_Billboards, [=](const CTwMapProp& prop) { return strcmp(prop.szName, szName) == 0; });
}

const CTwMapProp* TWPropManager::FindByName(const char* szName) const
{
    const auto found = std::find_if(m_Props.begin(), m_Props.end(), [=](const auto& pProp) { return strcmp(pProp->szName, szName) == 0; });
    return found == m_Props.end() ? nullptr : found->get();
}

std::vector<std::string> TWPropManager::GetSelectedNames() const
{
    std::vector<std::string> names;
    for (const CTwMapProp* pProp : m_Selection)
        if (*pProp->szName)
            names.emplace_back(pProp->szName);
    return names;
}

static bool HasSettings(const CTwMapProp& prop)
{
    return *prop.szText || std::any_of(std::begin(prop.nParam), std::end(prop.nParam), [](int n) { return n != 0; });
}

void TWPropManager::NameSettings(const std::vector<CTwMapProp*>& props) const
{
    std::unordered_set<std::string_view> taken;
    for (const List* pList : {&m_Props, &m_Billboards})
        for (const auto& pProp : *pList)
            taken.insert(pProp->szName);
    int nNext = 0;
    for (CTwMapProp* pProp : props) {
        if (!HasSettings(*pProp) || *pProp->szName)
            continue;
        std::string name;
        do
            name = "Prop" + std::to_string(nNext++);
        while (taken.contains(name) || m_IsNameKept(name.c_str()));
        strcpy(pProp->szName, name.c_str());
    }
}

std::vector<std::pair<int, int>> TWPropManager::CountSkinUse() const
{
    std::map<int, int> counts;
    for (const List* pList : {&m_Props, &m_Billboards})
        for (const auto& pProp : *pList)
            ++counts[pProp->nTypeID];
    return {counts.begin(), counts.end()};
}

void TWPropManager::GetPropBox(const TWMapProp& record, float* pMin, float* pMax) const
{
    const AABB& box = GetMeshBox(record.nTypeID);
    const CTwCross frame = GetPropFrame(record);
    AABB world;
    world.Reset();
    for (int i = 0; i < 8; ++i) {
        D3DXVECTOR3 corner(i & 1 ? box.vMin.x : box.vMax.x, i & 2 ? box.vMin.y : box.vMax.y, i & 4 ? box.vMin.z : box.vMax.z);
        D3DXVec3TransformCoord(&corner, &corner, &frame.GetMatrix());
        world.AddPoint(corner.x, corner.y, corner.z);
    }
    for (int i = 0; i < 3; ++i) {
        pMin[i] = (&world.vMin.x)[i];
        pMax[i] = (&world.vMax.x)[i];
    }
}

bool TWPropManager::IsFlat(const CTwMapProp& prop) const
{
    const AABB& box = GetMeshBox(prop.nTypeID);
    return box.vMax.y - box.vMin.y < 1;
}

SIZE TWPropManager::GetSizeOnScreen(const CTwMapProp& prop, const CTwCamera& camera, SIZE view) const
{
    float low[3], high[3];
    GetPropBox(prop, low, high);
    AABB picture;
    picture.Reset();
    for (int i = 0; i < 8; ++i) {
        POINT at;
        if (!ProjectToView(camera, {i & 1 ? low[0] : high[0], i & 2 ? low[1] : high[1], i & 4 ? low[2] : high[2]}, view, at))
            return view;   // it reaches behind the camera
        picture.AddPoint(float(at.x), float(at.y), 0);
    }
    return {LONG(picture.vMax.x - picture.vMin.x), LONG(picture.vMax.y - picture.vMin.y)};
}

bool TWPropManager::WriteModelList(const char* szPath) const
{
    constexpr size_t nExtension = 5;   // ".skin"
    std::string lines;
    int nLines = 0;
    for (const auto& pProp : m_Props) {
        const CTwPropSkinEntry* pKind = FindListed(pProp->nTypeID);
        if (!pKind || !pKind->Line.nExport)
            continue;
        const std::string name = pKind->Line.szName;
        const auto scale = [&](int nShift) { return BYTE(pProp->dwTransform >> nShift) * 0.01f + 0.5f; };
        char szLine[256];
        snprintf(szLine, sizeof szLine, "%s.MAX %f %f %f %f %f %f %f\n", name.substr(0, name.size() - nExtension).c_str(), pProp->x,
                 pProp->y, pProp->z, float(pProp->GetYaw()) / 256 * 360, scale(16), scale(8), scale(0));
        lines += szLine;
        ++nLines;
    }
    return SaveTextFile(szPath, std::to_string(nLines) + "\n" + lines);
}

// Drawing

static void UpdateObject(const CTwMapProp& prop)
{
    if (prop.nObject != -1)
        Kernel().UpdateObject(prop.nObject, &GetPropFrame(prop).GetMatrix());
}

void TWPropManager::UpdateObjects() const
{
    for (const auto& pProp : m_Props)
        UpdateObject(*pProp);
}

void TWPropManager::UpdatePreview() const
{
    if (m_pPreview)
        UpdateObject(*m_pPreview);
}

void TWPropManager::DrawMarkers(C3DDevice* pDevice) const
{
    constexpr float fHeight = 50;
    constexpr DWORD nGreen = 0xFF00FF00, nRed = 0xFFFF0000, nYellow = 0xFFFFFF00;
    std::vector<TwOverlayVertex> lines;
    const auto add = [&](const CTwMapProp& billboard, DWORD nColor) {
        lines.push_back({billboard.x, billboard.y, billboard.z, nColor});
        lines.push_back({billboard.x, billboard.y + fHeight, billboard.z, nColor});
    };
    for (const auto& pBillboard : m_Billboards)
        add(*pBillboard, IsSelected(pBillboard.get()) ? nRed : nGreen);
    if (m_pPreview && m_pPreview->IsBillboard())
        add(*m_pPreview, nYellow);
    for (const auto& pProp : m_Props) {
        if (pProp->nObject != -1)
            continue;
        const DWORD nColor = IsSelected(pProp.get()) ? nRed : nYellow;
        const AABB& box = GetMeshBox(pProp->nTypeID);
        for (const float fSide : {box.vMin.x, box.vMax.x}) {   // a cross
            lines.push_back({pProp->x + fSide, pProp->y, pProp->z, nColor});
            lines.push_back({pProp->x - fSide, pProp->y + box.vMax.y, pProp->z, nColor});
        }
    }
    if (!lines.empty())
        CTwOverlayPass(pDevice, OVERLAY_DEPTH).Draw(D3DPT_LINELIST, lines);
}

void TWPropManager::ClearBillboards()
{
    if (std::any_of(m_Selection.begin(), m_Selection.end(), [](const CTwMapProp* pProp) { return pProp->nObject == -1; }))
        m_Selection.clear();
    m_Billboards.clear();
    PlantBillboards(GetBillboardRecords());
}

const char* TWPropManager::GetPageOfCurrentKind() const
{
    for (const TWBillboardPage& page : m_Pages)
        for (const TW_BILLBOARD_ITEM& item : page.Items)
            if (item.nId == m_nCurrentKind)
                return page.strTexture.c_str();
    return nullptr;
}

void TWPropManager::LoadBillboards(const char* szTexture)
{
    const TWBillboardPage* pPage = FindBillboardPage(m_Pages, szTexture);
    TwAssert(!szTexture || pPage, "등록되지 않은 Billboard Texture입니다.");
    const CTwFolder folder("data");
    UseBillboardPage(m_Map, pPage);
    PlantBillboards(GetBillboardRecords());
}
