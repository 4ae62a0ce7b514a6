#include "QmPropManager.h"

#include "QmCameraObject.h"
#include "QmGateProp.h"
#include "QmInterfaceManager.h"
#include "QmPassage.h"
#include "QmPhysicsProp.h"
#include "QmVector.h"
#include "TWFileManager.h"
#include "intbox3frustum.h"
#include "navigationmesh.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twobject.h"
#include "wintext.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <set>

namespace {

constexpr float DRAW_RANGE = 50000;   // half a square's side

bool TakesPartInPlay(const CQmProp& prop, const PROP_TYPE_DATA& type)
{
    return prop.m_pNamedData || IsPassage(type.nPropType) || type.nPropType == PROP_TYPE_TRAP || type.nClimb ||
           type.nCollisionMeshIndex >= 0 || type.nBroken || type.nDynamic;
}

void LoadFiles(PROP_TYPE_DATA& type)
{
    const std::string stem(type.szName, strcspn(type.szName, "."));
    type.nSkinIndex = Kernel().ShareSkin(type.szName);
    if (type.nSkinIndex == -1 && FindBrokenFile(type.szName) == type.szName)   // else the file that it needs has been told
        CQmInterfaceManager::GetInstance()->ShowNotice(std::string(type.szName) + " cannot be loaded,\nso its props are missing.");
    if (type.nPropType == PROP_TYPE_GATE || type.nPropType == PROP_TYPE_TRAP)
        type.nAniIndex = Kernel().LoadAni(-1, (stem + ".ta").c_str(), true);
    if (type.nClimb)
        type.nCollisionMeshIndex = Kernel().LoadMesh(-1, (stem + "_cl.tm").c_str());
}

}

CQmPropManager::CQmPropManager() = default;

CQmPropManager::~CQmPropManager()
{
    m_vecActiveProps.clear();
    m_vecPassiveProps.clear();
    for (const PROP_TYPE_DATA& type : m_vecTypeData) {
        Kernel().ReleaseSkin(type.nSkinIndex);
        Kernel().ReleaseAni(type.nAniIndex);
        Kernel().DeleteMesh(type.nCollisionMeshIndex);
    }
}

bool CQmPropManager::Init(float fWorldWidth, float fWorldDepth)
{
    constexpr int nCells = 4;
    constexpr float fSmallestCell = 300;
    m_fWorldWidth = fWorldWidth;
    m_fWorldDepth = fWorldDepth;
    return m_PropGrid.Init(fWorldWidth, fWorldDepth, fWorldWidth / nCells, fWorldDepth / nCells, fSmallestCell) &&
           m_ActiveGrid.Init(fWorldWidth, fWorldDepth, fWorldWidth / nCells, fWorldDepth / nCells, fSmallestCell);
}

// Types

bool CQmPropManager::LoadSkinList(const char* szFile, const TWFileManager* pMap)
{
    TWSkinList list;
    if (!list.ReadBinary(Kernel().GetFullName(szFile)))
        return false;
    m_vecTypeData.resize(list.m_vecLine.size());
    for (size_t i = 0; i < m_vecTypeData.size(); ++i)
        static_cast<TWSkinListLine&>(m_vecTypeData[i]) = list.m_vecLine[i];

    std::vector<bool> used(m_vecTypeData.size());
    std::set<int> missing;
    const auto use = [&](int nTypeID) {
        const int nType = FindType(nTypeID);
        if (nType == -1)
            missing.insert(nTypeID);
        else
            used[nType] = true;
        return nType;
    };
    for (const TWMapProp& prop : pMap->m_vecProp)
        if (const int nType = use(prop.nTypeID); nType != -1 && m_vecTypeData[nType].nLinkID >= 0)
            use(m_vecTypeData[nType].nLinkID);
    std::string numbers;
    for (const int nTypeID : missing)
        numbers += " " + std::to_string(nTypeID);
    if (!missing.empty())
        CQmInterfaceManager::GetInstance()->ShowNotice("Kinds of props that this game doesn't have:" + numbers);
    for (size_t i = 0; i < m_vecTypeData.size(); ++i)
        if (used[i])
            LoadFiles(m_vecTypeData[i]);
    return true;
}

bool CQmPropManager::LoadPropAttr(const char* szFile)
{
    TWPropAttrFile file;
    if (!file.Read(Kernel().GetFullName(szFile)))
        return false;
    for (const TWPropAttrRecord& record : file.m_vecRecord) {
        const auto type =
            std::find_if(m_vecTypeData.begin(), m_vecTypeData.end(), [&](const auto& t) { return !strcmp(t.szName, record.szName); });
        if (type == m_vecTypeData.end())
            continue;
        type->Ground = record;
        type->Ground.nType = type->nPropType;
    }
    return true;
}

int CQmPropManager::FindType(int nTypeID) const
{
    const auto type = std::find_if(m_vecTypeData.begin(), m_vecTypeData.end(), [=](const auto& t) { return t.nBufferIndex == nTypeID; });
    return type == m_vecTypeData.end() ? -1 : int(type - m_vecTypeData.begin());
}

const PROP_TYPE_DATA* CQmPropManager::GetTypeData(int nIndex) const
{
    const bool bExists = TwAssert(nIndex >= 0 && nIndex < int(m_vecTypeData.size()), "index < (int)m_vecTypeData.capacity() && index >= 0");
    return bExists ? &m_vecTypeData[nIndex] : nullptr;
}

// Props

std::unique_ptr<CQmProp> CQmPropManager::CreateProp(int nType, const TWMapProp& record) const
{
    const PROP_TYPE_DATA& type = m_vecTypeData[nType];
    switch (type.nPropType) {
    case PROP_TYPE_GATE:
        return std::make_unique<CQmGateProp>(nType, type, record);
    case PROP_TYPE_TRAP:
        return std::make_unique<CQmTrapProp>(nType, type, record);
    }
    const bool bBridge = type.nPropType == PROP_TYPE_BRIDGE;
    if (bBridge || type.nBroken) {
        int nPieces = -1;
        if (type.nLinkID != -1)
            nPieces = FindType(type.nLinkID);
        else
            CQmInterfaceManager::GetInstance()->ShowNotice(std::string(type.szName) +
                                                           " has no pieces to break into:\nlink them in the prop manager.");
        if (bBridge && nPieces != -1)
            return std::make_unique<CQmBridgeProp>(nType, type, m_vecTypeData[nPieces], record);
        if (nPieces != -1)
            return std::make_unique<CQmBreakableProp>(nType, type, m_vecTypeData[nPieces], record);
    } else if (type.nDynamic) {
        return std::make_unique<CQmDynamicProp>(nType, type, record);
    }
    return std::make_unique<CQmProp>(nType, type, record);
}

void CQmPropManager::AddProp(const TWMapProp& record)
{
    const int nType = FindType(record.nTypeID);
    if (nType == -1 || m_vecTypeData[nType].nSkinIndex == -1)
        return;
    std::unique_ptr<CQmProp> pProp = CreateProp(nType, record);
    m_PropGrid.Insert(pProp.get(), record.x, record.z);
    if (TakesPartInPlay(*pProp, m_vecTypeData[nType])) {
        m_ActiveGrid.Insert(pProp.get(), record.x, record.z);
        m_vecActiveProps.push_back(std::move(pProp));
    } else {
        m_vecPassiveProps.push_back(std::move(pProp));
    }
}

template <class Visit>
void CQmPropManager::ForEachProp(Visit visit) const
{
    for (const auto* pProps : {&m_vecActiveProps, &m_vecPassiveProps})
        for (const auto& pProp : *pProps)
            visit(*pProp);
}

/// How far a cell's bounds are from a place; 0: the place lies within them.
static float GetDistance(const NavigationCell& cell, const D3DXVECTOR3& place)
{
    const vector3* v = cell.m_Vertex;
    const auto [fLeft, fRight] = std::minmax({v[0].x, v[1].x, v[2].x});
    const auto [fNear, fFar] = std::minmax({v[0].z, v[1].z, v[2].z});
    return std::max({fLeft - place.x, place.x - fRight, fNear - place.z, place.z - fFar, 0.0f});
}

/// The region in which a gate or bridge stands, or the nearest one in reach; -1: none.
static int FindNavEvent(const D3DXVECTOR3& place, const NavigationMesh& mesh, const std::vector<NAV_EVENT_INFO>& events)
{
    constexpr float fReach = 5000;   // of the region's middle
    int nBest = -1;
    float fBest = 0;
    for (size_t i = 0; i < events.size(); ++i) {
        const NAV_EVENT_INFO& event = events[i];
        const size_t nMiddle = size_t(event.nStartNavIndex + event.nNumNavIndex / 2);
        if (event.nNumNavIndex <= 0 || nMiddle >= mesh.m_CellArray.size())
            continue;
        const vector3& corner = mesh.m_CellArray[nMiddle]->m_Vertex[0];
        if (std::abs(corner.x - place.x) >= fReach || std::abs(corner.z - place.z) >= fReach)
            continue;
        for (int nCell = 0; nCell < event.nNumNavIndex; ++nCell) {
            const float fDistance = GetDistance(*mesh.m_CellArray[event.nStartNavIndex + nCell], place);
            if (nBest == -1 || fDistance < fBest) {
                nBest = int(i);
                fBest = fDistance;
            }
        }
    }
    return nBest;
}

/// The cells that walls close, each with its walls: of the ground, or of the navigation mesh. find gives those at a column and row of
/// the ground. The way of a gate or bridge stays.
template <class Find>
std::map<int, std::set<CQmProp*>> CQmPropManager::FindWalled(int nColumns, int nRows, Find find) const
{
    std::set<int> ways;
    std::map<int, std::set<CQmProp*>> walled;
    ForEachProp([&](CQmProp& prop) {
        const PROP_TYPE_DATA& type = *prop.GetTypeData();
        for (const auto& [nColumn, nRow, nGround] : type.Ground.GetGround(prop.GetFrame(), nColumns, nRows)) {
            if (nGround != GROUND_PASSAGE)
                continue;
            for (const int nFound : find(nColumn, nRow))
                if (IsPassage(type.nPropType))
                    ways.insert(nFound);
                else
                    walled[nFound].insert(&prop);
        }
    });
    std::erase_if(walled, [&](const auto& cell) { return ways.contains(cell.first); });
    return walled;
}

/// The cells of the mesh's marked regions that a ground cell touches.
static std::vector<int> FindMarkedCells(const NavigationMesh& mesh, int nColumn, int nRow)
{
    constexpr float fNearEdge = 0.05f, fFarEdge = 1 - fNearEdge;
    std::vector<int> cells;
    for (const float dx : {fNearEdge, fFarEdge})
        for (const float dz : {fNearEdge, fFarEdge}) {
            const vector3 place((float(nColumn) + dx) * ATTRIBUTE_CELL_SIZE, 0, (float(nRow) + dz) * ATTRIBUTE_CELL_SIZE);
            const NavigationCell* pCell = mesh.FindClosestCell(place);
            if (pCell && pCell->m_bArea && pCell->Contains({place.x, place.z}))
                cells.push_back(pCell->m_nIndex);
        }
    return cells;
}

/// What its author does about a gate or bridge that the navigation mesh leaves closed.
static std::string GetWayAdvice(const PROP_TYPE_DATA& type)
{
    const bool bPainted = std::ranges::count(type.Ground.vecCell, 2) > 0;
    return bPainted ? "select it in the map tool, press N, remake the mesh." : "paint its red cells in the prop manager.";
}

/// Tells a prop from others of its kind.
static std::string GetNameOrPlace(const CQmProp& prop)
{
    if (prop.m_pNamedData)
        return std::string("\"") + prop.m_pNamedData->szName + "\"";
    return std::string(prop.GetTypeData()->szName) + " at " + std::to_string(int(prop.m_vPos.x)) + ", " +
           std::to_string(int(prop.m_vPos.z));
}

void CQmPropManager::BindNavEvents(NavigationMesh* pMesh, const std::vector<NAV_EVENT_INFO>& events)
{
    if (!pMesh)
        return;
    const auto walls = FindWalled(int(m_fWorldWidth / ATTRIBUTE_CELL_SIZE), int(m_fWorldDepth / ATTRIBUTE_CELL_SIZE),
                                  [&](int nColumn, int nRow) { return FindMarkedCells(*pMesh, nColumn, nRow); });
    for (const NAV_EVENT_INFO& event : events) {
        std::vector<int> cells;
        for (int nCell = event.nStartNavIndex; nCell < event.nStartNavIndex + event.nNumNavIndex; ++nCell)
            if (!walls.contains(nCell))
                cells.push_back(nCell);
        m_Passages.emplace_back(*pMesh, cells);
    }
    for (const auto& wall : walls)
        m_WalledCells.try_emplace(wall.first, *pMesh, std::vector{wall.first});

    for (const auto& prop : m_vecActiveProps) {
        if (!IsPassage(prop->GetTypeData()->nPropType))
            continue;
        const int nEvent = FindNavEvent(prop->m_vPos, *pMesh, events);
        if (nEvent == -1)
            CQmInterfaceManager::GetInstance()->ShowNotice("The navigation mesh has no way through " + GetNameOrPlace(*prop) + ":\n" +
                                                           GetWayAdvice(*prop->GetTypeData()));
        else if (prop->GetTypeData()->nPropType == PROP_TYPE_GATE)
            prop->AddPassage(&m_Passages[nEvent]);
    }
    for (const auto& [nCell, props] : walls)
        for (CQmProp* pWall : props)
            pWall->AddPassage(&m_WalledCells.at(nCell));
}

/// In any letter case, but the one that is written so comes first: names may differ by that alone.
CQmProp* CQmPropManager::FindProp(const char* szName) const
{
    CQmProp* pFound = nullptr;
    for (const auto& prop : m_vecActiveProps) {
        const char* szOwn = prop->m_pNamedData ? prop->m_pNamedData->szName : nullptr;
        if (!szOwn || _stricmp(szOwn, szName) != 0)
            continue;
        if (strcmp(szOwn, szName) == 0)
            return prop.get();
        pFound = pFound ? pFound : prop.get();
    }
    return pFound;
}

void CQmPropManager::GetPropsInRange(const D3DXVECTOR3& point, float fHalfSize, std::vector<CQmProp*>& found) const
{
    m_ActiveGrid.Query(point.x, point.z, fHalfSize, found);
}

void CQmPropManager::Update()
{
    for (const auto& prop : m_vecActiveProps) {
        prop->Process();
        const D3DXVECTOR3 &now = prop->m_vPos, old = prop->m_vFiledPos;
        const bool bMoved = now.x != old.x || now.z != old.z;
        if (!bMoved || now.x < 0 || now.z < 0 || now.x >= m_fWorldWidth || now.z >= m_fWorldDepth)
            continue;
        m_PropGrid.Move(prop.get(), old.x, old.z, now.x, now.z);
        m_ActiveGrid.Move(prop.get(), old.x, old.z, now.x, now.z);
        prop->m_vFiledPos = now;
    }
}

// Cameras

/// A prop in range of both cameras is handed over once: the engine draws it in both views.
void CQmPropManager::UpdateCameras()
{
    std::vector<CQmProp*> seen;
    for (int n = 0; n < 2; ++n)
        if (const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(n)) {
            FadeBefore(*pCamera);
            const D3DXVECTOR3 eye = pCamera->m_Cross.GetPosition();
            m_PropGrid.Query(eye.x, eye.z, DRAW_RANGE, seen);
        }
    if (CQmCameraObject::GetCamera(1)) {
        std::sort(seen.begin(), seen.end());
        seen.erase(std::unique(seen.begin(), seen.end()), seen.end());
    }
    for (CQmProp* pProp : seen)
        pProp->Render();
}

/// Whether the prop hides a place from the eye. A gate's box also holds the ground before its leaves, between its side walls: who
/// stands there is hidden from an eye behind them.
static bool Hides(const CQmProp& prop, const TwOBB& box, const D3DXVECTOR3& place, const D3DXVECTOR3& eye)
{
    if (!TestSegmentOBB(place, eye - place, box))
        return false;
    if (prop.GetTypeData()->nPropType != PROP_TYPE_GATE || !TestPointOBB(place, box))
        return true;
    const D3DXVECTOR3 &across = box.vAxis[box.fExtent[0] > box.fExtent[2] ? 2 : 0], toPlace = place - prop.m_vPos,
                      toEye = eye - prop.m_vPos;
    return D3DXVec3Dot(&toPlace, &across) * D3DXVec3Dot(&toEye, &across) < 0;
}

/// What hides the camera's target is seen through, and what stands close to the line between them a little.
void CQmPropManager::FadeBefore(const CQmCameraObject& camera)
{
    constexpr float fFarthest = 5000, fFaintest = 0.1f, fLargestProp = 1000;
    const D3DXVECTOR3 chest(0, 100, 0);
    static const float fEdge = std::cos(0.62831855f);
    const CQmBaseObject* pTarget = ToObject(camera.GetTarget());
    if (!pTarget || camera.IsEventControlled() || camera.IsFreeCam())
        return;
    const D3DXVECTOR3 eye = camera.m_Cross.GetPosition(), target = pTarget->m_Cross.GetPosition() + chest;
    const float dx = eye.x - target.x, dz = eye.z - target.z, fDistance = std::hypot(dx, dz);
    if (fDistance >= fFarthest || fDistance == 0)
        return;
    std::vector<CQmProp*> props;
    m_PropGrid.Query(eye.x, eye.z, fDistance + fLargestProp, props);   // the middle of a wall may stand farther off than he does
    for (CQmProp* pProp : props) {
        CTwObject* pObject = Kernel().GetObject(pProp->m_nObjectIndex);
        if (!pObject || !pProp->GetTypeData()->nAlphaBlock)
            continue;
        const float x = pProp->m_vPos.x - target.x, z = pProp->m_vPos.z - target.z, fAway = std::hypot(x, z);
        const float fCloseness = fAway > 0 ? (x * dx + z * dz) / (fAway * fDistance) : 1;
        TwOBB box;
        if (pObject->GetBox(&box) && Hides(*pProp, box, target, eye))
            pProp->FadeTo(fFaintest);
        else if (fCloseness > fEdge && GetGroundDistance(pProp->m_vPos, eye) < fDistance)
            pProp->FadeTo(std::max(1 - (fCloseness - fEdge) / (1 - fEdge), fFaintest));
    }
}

void CQmPropManager::DebugRenderCollisionMeshes()
{
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    if (!pCamera)
        return;
    std::vector<CQmProp*> props;
    m_PropGrid.Query(pCamera->m_Cross.m_Position.x, pCamera->m_Cross.m_Position.z, DRAW_RANGE, props);
    for (const CQmProp* pProp : props)
        pProp->DebugRenderCollisionMesh();
}

// Ground cells

/// The neighbours of a cell that opens are no longer cut diagonally: that takes two blocked ones.
static void OpenCorners(int nColumn, int nRow, int nColumns, int nRows, BYTE* pCells)
{
    for (const auto [x, z] : {POINT{nColumn - 1, nRow}, {nColumn + 1, nRow}, {nColumn, nRow - 1}, {nColumn, nRow + 1}}) {
        if (x < 0 || z < 0 || x >= nColumns || z >= nRows)
            continue;
        if (BYTE& nCell = pCells[size_t(z) * nColumns + x]; IsGroundCorner(nCell))
            nCell = GROUND_OPEN;
    }
}

/// Whether nobody can walk on what the prop makes of its ground, as it stands now.
static bool IsClosed(CQmProp& prop, GROUND_CELL nGround)
{
    if (prop.IsBroken() || GetGroundDistance(prop.m_vPos, prop.GetFrame().GetPosition()) > prop.m_fRadius)
        return false;
    const int nKind = prop.GetTypeData()->nPropType;
    const bool bOpen = nKind == PROP_TYPE_BRIDGE || (nKind == PROP_TYPE_GATE && static_cast<CQmGateProp&>(prop).IsOpen());
    return !bOpen || nGround != GROUND_PASSAGE;
}

void CQmPropManager::StampGround(CQmProp& prop, bool bSet, int nColumns, int nRows, BYTE* pCells) const
{
    std::vector<size_t> kept;
    const PROP_TYPE_DATA& type = *prop.GetTypeData();
    if (!bSet && !IsPassage(type.nPropType))
        ForEachProp([&](CQmProp& other) {
            const TWPropAttrRecord &ground = type.Ground, &otherGround = other.GetTypeData()->Ground;
            const int nReach = ground.nWidth + ground.nHeight + otherGround.nWidth + otherGround.nHeight;
            const float fDistance = GetGroundDistance(other.GetFrame().GetPosition(), prop.GetFrame().GetPosition());
            if (&other == &prop || fDistance >= float(nReach) * ATTRIBUTE_CELL_SIZE)
                return;
            for (const auto& [nColumn, nRow, nGround] : otherGround.GetGround(other.GetFrame(), nColumns, nRows))
                if (IsClosed(other, nGround))
                    kept.push_back(size_t(nRow) * nColumns + nColumn);
        });
    StampAttribute(&type, prop.GetFrame(), bSet, nColumns, nRows, pCells, kept);
}

/// What the map's author has opened is no longer marked.
void CQmPropManager::CloseWalls(int nColumns, int nRows, BYTE* pCells) const
{
    for (const auto& wall : FindWalled(nColumns, nRows, [=](int nColumn, int nRow) { return std::vector{nRow * nColumns + nColumn}; }))
        if (BYTE& nCell = pCells[wall.first]; nCell == GROUND_PASSAGE)
            nCell = GROUND_BLOCKED;
}

void CQmPropManager::StampAttribute(const PROP_TYPE_DATA* pType, const CTwCross& frame, bool bSet, int nColumns, int nRows, BYTE* pCells,
                                    const std::vector<size_t>& kept)
{
    const bool bPassage = IsPassage(pType->nPropType);   // its sides stay
    const BYTE nOpened = GROUND_PASSAGE | GROUND_BLOCKED | (bPassage ? 0 : GROUND_ROUGH);
    for (const auto& [nColumn, nRow, nGround] : pType->Ground.GetGround(frame, nColumns, nRows)) {
        const size_t nPlace = size_t(nRow) * nColumns + nColumn;
        if ((bPassage && nGround != GROUND_PASSAGE) || std::find(kept.begin(), kept.end(), nPlace) != kept.end())
            continue;
        BYTE& nCell = pCells[nPlace];
        nCell = BYTE(bSet ? nCell | GROUND_BLOCKED : nCell & ~nOpened);
        if (!bSet)
            OpenCorners(nColumn, nRow, nColumns, nRows, pCells);
    }
}
