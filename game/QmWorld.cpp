// The stage while it is played.
#include "QmWorld.h"

#include "QmAbilityManager.h"
#include "QmCameraObject.h"
#include "QmCellWalk.h"
#include "QmDebugDraw.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmInterfaceManager.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmNavOutlines.h"
#include "QmTriggerCommander.h"
#include "QmTroopAIObject.h"
#include "QmTroopManager.h"
#include "QmTroopObject.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>

namespace {

/// A length in cells of 100 units. 0.01f is a little less than a hundredth, so 300 still lies in cell 2.
int CellsOf(float f) { return int(double(f) * double(0.01f)); }

BYTE GetCell(float x, float z) { return World().GetAttribute(x, z); }

}

void CQmWorld::Process()
{
    if (!m_bLoaded)
        return;
    m_pPropManager->Update();
    m_pTroopManager->Process();
    m_pTriggerCommander->Process();
    m_pAbilityManager->ProcessAbilities();
    FadeFog();
}

const CTwCross* CQmWorld::GetPlayerView(int nPlayer) const
{
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(nPlayer);
    return pCamera ? &pCamera->m_Cross : nullptr;
}

void CQmWorld::PreRender()
{
    if (!m_bLoaded)
        return;
    m_pPropManager->UpdateCameras();
    CQmTroopObject::s_TroopMng.ForEach<CQmTroopObject>([](CQmTroopObject& troop) { troop.DebugRender(); });
}

void CQmWorld::DebugRender()
{
    if (!m_bLoaded)
        return;
    if (g_QMGameData.bShowCollisionMesh)
        m_pNavOutlines->DebugRender();
    if (!g_QMGameData.bShowNavigationMesh)
        return;
    if (m_pNavigationMesh)
        for (const NavigationCell* pCell : m_pNavigationMesh->m_CellArray) {
            constexpr float fHeight = 100;
            D3DXVECTOR3 corners[4];
            for (int i = 0; i < 4; ++i)
                corners[i] = {pCell->m_Vertex[i % 3].x, fHeight, pCell->m_Vertex[i % 3].z};
            DrawDebugStrip(corners, 4, 0xFFFFFFFF);
        }
    m_pPropManager->DebugRenderCollisionMeshes();
    m_pTroopManager->DrawTroopRoutes();
}

void CQmWorld::GetMapSize(float* pWidth, float* pDepth) const
{
    *pWidth = m_fWidth;
    *pDepth = m_fDepth;
}

vector2 CQmWorld::GetPlayerViewDirection(int nPlayer) const
{
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(nPlayer);
    if (!TwAssert(pCamera, "CamHandle"))
        return {};
    vector2 direction(pCamera->m_Cross.m_ZVector.x, pCamera->m_Cross.m_ZVector.z);
    direction.normalize();
    return direction;
}

// Missions

int CQmWorld::GetVariable(int n) const
{
    const auto& variables = m_pTriggerCommander->m_VariableList;
    return n >= 0 && n < int(variables.size()) ? variables[n] : 0;
}

void CQmWorld::SetVariable(int n, int nValue)
{
    auto& variables = m_pTriggerCommander->m_VariableList;
    if (n >= 0 && n < int(variables.size()))
        variables[n] = nValue;
}

void CQmWorld::EnableTrigger(int n, bool bEnable)
{
    const auto& triggers = m_pTriggerCommander->m_TriggerList;
    if (n >= 0 && n < int(triggers.size()))
        triggers[n]->m_bActive = bEnable;
}

void CQmWorld::SetTimeMark(int nID)
{
    if (nID < 0 || nID >= TIME_MARKS)
        return;
    TwTrace("SetTimeMark %d, %d\n", nID, m_TimeMark[nID]);
    m_TimeMark[nID] = GetFrameCount() / UPDATES_PER_SECOND;
}

int CQmWorld::GetTimeMark(int nID) const { return nID >= 0 && nID < TIME_MARKS ? m_TimeMark[nID] : INVALID_TIME_MARK; }

bool CQmWorld::SetFog(int nLightSet, int nUpdates)
{
    const auto set = std::find_if(m_vecLightSet.begin(), m_vecLightSet.end(), [=](const TWLightSet& s) { return s.nID == nLightSet; });
    if (set == m_vecLightSet.end())
        return false;
    const CTwCamera* pCamera = Kernel().GetCamera(m_nCamera[0]);
    if (!pCamera)
        return true;
    const float fShare = nUpdates > 0 ? 1 / float(nUpdates) : 1;
    m_vFogDelta = (D3DXVECTOR4(set->Environment.Fog) - *pCamera->GetFogColor()) * fShare;
    const float* const colors[] = {set->Environment.Ambient, set->Environment.Diffuse, set->Environment.Specular};
    for (size_t i = 0; i < std::size(colors); ++i)
        m_vLightDelta[i] = (D3DXVECTOR4(colors[i]) - m_vLight[i]) * fShare;
    m_nFogFadeCount = nUpdates;
    return true;
}

void CQmWorld::FadeFog()
{
    if (m_nFogFadeCount <= 0)
        return;
    --m_nFogFadeCount;
    for (const int nCamera : m_nCamera)
        if (CTwCamera* pCamera = Kernel().GetCamera(nCamera))
            pCamera->SetFogColor(*pCamera->GetFogColor() + m_vFogDelta);
    for (size_t i = 0; i < std::size(m_vLight); ++i)
        m_vLight[i] += m_vLightDelta[i];
    ShineLight();
}

void CQmWorld::ShineLight()
{
    constexpr int messages[] = {LIGHTMSG_SET_AMBIENT, LIGHTMSG_SET_DIFFUSE, LIGHTMSG_SET_SPECULAR};
    for (size_t i = 0; i < std::size(messages); ++i)
        Kernel().SendObjectMessage(m_nLight, messages[i], intptr_t(&m_vLight[i]));
}

bool CQmWorld::IsUnderWater(const D3DXVECTOR3& place) const
{
    const auto& water = m_pMap->m_vecWater;
    return !water.empty() && !water[0].empty() && place.y < water[0][0].y;
}

// Ground cells

BYTE CQmWorld::GetAttribute(float x, float z) const
{
    return x >= 0 && z >= 0 ? GetAttributeAt(CellsOf(x), CellsOf(z)) : BYTE(GROUND_ROUGH);
}

BYTE CQmWorld::GetAttributeAt(int nColumn, int nRow) const
{
    if (nColumn < 0 || nRow < 0 || nColumn >= m_pMap->m_nAttrWidth || nRow >= m_pMap->m_nAttrHeight)
        return GROUND_ROUGH;
    return m_pMap->m_vecAttrCell[size_t(nRow) * m_pMap->m_nAttrWidth + nColumn];
}

BYTE CQmWorld::GetAttributesAround(int nColumn, int nRow, int nCells) const
{
    const int nLeft = nColumn - nCells, nRight = nColumn + nCells, nTop = nRow - nCells, nBottom = nRow + nCells;
    if (nLeft < 0 || nTop < 0 || nRight >= m_pMap->m_nAttrWidth || nBottom >= m_pMap->m_nAttrHeight)
        return GROUND_ROUGH;
    BYTE nBits = 0;
    for (int nRow = nTop; nRow <= nBottom; ++nRow) {
        const BYTE* pRow = m_pMap->m_vecAttrCell.data() + size_t(nRow) * m_pMap->m_nAttrWidth;
        for (int nColumn = nLeft; nColumn <= nRight; ++nColumn)
            nBits |= pRow[nColumn];
    }
    return nBits;
}

bool CQmWorld::IsWayFree(const vector2& from, const vector2& to) const { return ::IsWayFree(GetCell, from, to); }
bool CQmWorld::HasShortWay(const vector2& from, const vector2& to) const { return ::HasShortWay(GetCell, from, to); }

bool CQmWorld::HasWay(const vector2& from, const vector2& to) const
{
    if (!m_pNavigationMesh || HasShortWay(from, to))
        return true;
    NavigationCell *pStart, *pGoal;
    const vector3 start = m_pNavigationMesh->SnapToMesh({from.x, 0, from.y}, &pStart),
                  goal = m_pNavigationMesh->SnapToMesh({to.x, 0, to.y}, &pGoal);
    NavigationPath path;
    return m_pNavigationMesh->FindPath(&path, pStart, start, pGoal, goal);
}

vector2 CQmWorld::GetNextPlace(const vector2& from, const vector2& to) const { return ::GetNextPlace(GetCell, from, to); }
vector2 CQmWorld::GetLastOpenPlace(const vector2& from, const vector2& to) const { return ::GetLastOpenPlace(GetCell, from, to); }

bool CQmWorld::IsWallBetween(const vector2& from, const vector2& to) const
{
    constexpr BYTE nHigh = GROUND_BLOCKED | GROUND_WALL;
    return !::IsWayFree([](float x, float z) { return BYTE(GetCell(x, z) & nHigh); }, from, to);
}

vector2 CQmWorld::GetPlaceOnMap(float x, float z, float fRoomX, float fRoomZ) const
{
    const auto keep = [](float f, float fRoom, float fSize) {
        fRoom = std::min(fRoom, fSize / 2);
        return std::clamp(f, fRoom, fSize - fRoom);
    };
    return {keep(x, fRoomX, m_fWidth), keep(z, fRoomZ, m_fDepth)};
}

vector2 CQmWorld::GetOpenPlace(const vector2& place) const
{
    constexpr int nFarthest = 20;   // cells
    if (IsWalkable(GetAttribute(place.x, place.y)))
        return place;
    const auto middle = [](float f, int nCells) {
        return (std::floor(f / ATTRIBUTE_CELL_SIZE) + float(nCells) + 0.5f) * ATTRIBUTE_CELL_SIZE;
    };
    vector2 nearest = place;
    float fNearest = FLT_MAX;
    for (int nRow = -nFarthest; nRow <= nFarthest; ++nRow)
        for (int nColumn = -nFarthest; nColumn <= nFarthest; ++nColumn) {
            const vector2 open(middle(place.x, nColumn), middle(place.y, nRow)), way = open - place;
            const float fDistance = DotProduct(way, way);
            if (fDistance >= fNearest || !IsWalkable(GetAttribute(open.x, open.y)))
                continue;
            nearest = open;
            fNearest = fDistance;
        }
    return nearest;
}

bool CQmWorld::SetAreaAttribute(const TWMapArea* pArea, bool bMark)
{
    if (!pArea)
        return true;
    const int nLeft = CellsOf(pArea->x0), nTop = CellsOf(pArea->z0);
    const int nRight = std::min(nLeft + CellsOf(pArea->x1 - pArea->x0), m_pMap->m_nAttrWidth - 1);
    const int nBottom = std::min(nTop + CellsOf(pArea->z1 - pArea->z0), m_pMap->m_nAttrHeight - 1);
    for (int nRow = std::max(nTop, 0); nRow <= nBottom; ++nRow)
        for (int nColumn = std::max(nLeft, 0); nColumn <= nRight; ++nColumn) {
            BYTE& nCell = m_pMap->m_vecAttrCell[size_t(nRow) * m_pMap->m_nAttrWidth + nColumn];
            nCell = BYTE(bMark ? nCell | GROUND_MARKED : nCell & ~GROUND_MARKED);
        }
    return true;
}

void CQmWorld::StampPropAttribute(CQmProp& prop, bool bSet)
{
    m_pPropManager->StampGround(prop, bSet, m_pMap->m_nAttrWidth, m_pMap->m_nAttrHeight, m_pMap->m_vecAttrCell.data());
}

// Places of the map

/// null: there is none. What has no name isn't found by it.
template <class Record>
static const Record* FindNamed(const std::vector<Record>& records, const char* szName)
{
    const auto found = std::find_if(records.begin(), records.end(), [=](const Record& r) { return *szName && !strcmp(r.szName, szName); });
    return found == records.end() ? nullptr : &*found;
}

const TWMapArea* CQmWorld::FindArea(const char* szName) const { return FindNamed(m_pMap->m_vecArea, szName); }

int CQmWorld::GetPathCount() const { return int(m_pMap->m_vecPath.size()); }
const TWMapPath* CQmWorld::GetPath(int n) const { return n >= 0 && n < GetPathCount() ? &m_pMap->m_vecPath[n] : nullptr; }

bool CQmWorld::SetTroopAIPath(const char* szPath, int nAIPath)
{
    const TWMapPath* pPath = FindNamed(m_pMap->m_vecPath, szPath);
    if (pPath)
        CQmTroopAIObject::SetAIPath(nAIPath, pPath->nID);
    return pPath;
}

// Troops

int CQmWorld::GetTroopCount() const { return m_pTroopManager ? m_pTroopManager->GetTroopCount() : 0; }
CSmartPtr CQmWorld::GetTroop(int n) const { return m_pTroopManager->GetTroop(n); }
CSmartPtr CQmWorld::GetTroopByName(const char* szName) const { return *szName ? m_pTroopManager->GetTroopByName(szName) : CSmartPtr(); }

void CQmWorld::GetTroopsInRange(const vector2& point, float fRadius, std::vector<CSmartPtr>& found) const
{
    m_pTroopManager->GetTroopsInRange(point, fRadius, found);
}

void CQmWorld::GetOtherTeamTroopsInRange(const vector2& point, float fRadius, int nTeam, std::vector<CSmartPtr>& found) const
{
    m_pTroopManager->GetOtherTeamTroopsInRange(point, fRadius, nTeam, found);
}

void CQmWorld::EnableTroopsInArea(const TWMapArea* p)
{
    if (p)
        m_pTroopManager->EnableTroopsInArea(p->x0, p->z0, p->x1, p->z1);
}

void CQmWorld::EnableEnemyTroopsInArea(const TWMapArea* p)
{
    if (p)
        m_pTroopManager->EnableEnemyTroopsInArea(p->x0, p->z0, p->x1, p->z1);
}

void CQmWorld::DisableEnemyTroopsInArea(const TWMapArea* p)
{
    if (p)
        m_pTroopManager->DisableEnemyTroopsInArea(p->x0, p->z0, p->x1, p->z1);
}

void CQmWorld::EnableFriendTroopsInArea(const TWMapArea* p)
{
    if (p)
        m_pTroopManager->EnableFriendTroopsInArea(p->x0, p->z0, p->x1, p->z1);
}

void CQmWorld::DisableFriendTroopsInArea(const TWMapArea* p)
{
    if (p)
        m_pTroopManager->DisableFriendTroopsInArea(p->x0, p->z0, p->x1, p->z1);
}

bool CQmWorld::SendTroopAIMessage(const CSmartPtr& hTroop, int nAIID) { return CQmTroopAIObject::SwitchDefinition(hTroop, nAIID); }
void CQmWorld::EnableTroopAI(const CSmartPtr& hTroop, bool bEnable) { CQmTroopAIObject::EnableAI(hTroop, bEnable); }

bool CQmWorld::SetGuardian(int nPlayer, const CSmartPtr& hTroop, int nValue, int nAIID)
{
    m_pTroopManager->SetGuardian(nPlayer, hTroop, nValue, nAIID);
    return SendTroopAIMessage(hTroop, nAIID);
}

bool CQmWorld::IsGuardian(const CSmartPtr& hTroop) const { return m_pTroopManager->IsGuardian(hTroop); }

void CQmWorld::SignalGuardians(int)
{
    constexpr int nCharge = 10010;   // the AI of guardians who are sent ahead
    for (const char* szTroop : {"GuardianMelee", "GuardianRange"})
        if (const CSmartPtr hTroop = GetTroopByName(szTroop); hTroop && !SendTroopAIMessage(hTroop, nCharge))
            CQmInterfaceManager::GetInstance()->ShowNotice("The guardians stay: this map's troop AI has no number 10010.");
}

// Props

CQmProp* CQmWorld::FindProp(const char* szName) const { return *szName ? m_pPropManager->FindProp(szName) : nullptr; }

const PROP_TYPE_DATA* CQmWorld::GetPropTypeData(int nType) const { return m_pPropManager->GetTypeData(nType); }

void CQmWorld::GetPropsInRange(const D3DXVECTOR3& point, float fHalfSize, std::vector<CQmProp*>& found) const
{
    m_pPropManager->GetPropsInRange(point, fHalfSize, found);
}

// Units by place

void CQmWorld::AddUnitToGrid(const CSmartPtr& hUnit)
{
    if (CQmGameObject* pUnit = ToUnit(hUnit))
        MoveUnitInGrid(pUnit);
}

void CQmWorld::MoveUnitInGrid(CQmGameObject* pUnit)
{
    const vector2 here(pUnit->m_Cross.m_Position.x, pUnit->m_Cross.m_Position.z), old = pUnit->m_vGridPos;
    if (!pUnit->m_bInGrid)
        m_UnitGrid.Insert(pUnit->m_Handle, here.x, here.y);
    else if (here.x != old.x || here.y != old.y)
        m_UnitGrid.Move(pUnit->m_Handle, old.x, old.y, here.x, here.y);
    pUnit->m_bInGrid = true;
    pUnit->m_vGridPos = here;
}

void CQmWorld::RemoveUnitFromGrid(CQmGameObject* pUnit)
{
    if (pUnit->m_bInGrid)
        m_UnitGrid.Remove(pUnit->m_Handle, pUnit->m_vGridPos.x, pUnit->m_vGridPos.y);
    pUnit->m_bInGrid = false;
}

int CQmWorld::GetUnitsInRange(const D3DXVECTOR3& point, float fHalfSize, std::vector<CSmartPtr>& found) const
{
    return m_UnitGrid.Query(point.x, point.z, fHalfSize, found);
}

void CQmWorld::GetEnemyUnitsInRange(int nTeam, const D3DXVECTOR3& point, float fHalfSize, std::vector<CSmartPtr>& found) const
{
    const size_t nBefore = found.size();
    GetUnitsInRange(point, fHalfSize, found);
    const auto isFriend = [=](const CSmartPtr& hUnit) { return ToUnit(hUnit)->m_nTeam == nTeam; };
    found.erase(std::remove_if(found.begin() + ptrdiff_t(nBefore), found.end(), isFriend), found.end());
}

// Effects

void CQmWorld::PlaySimpleFX(int nEntry, const CTwCross& frame)
{
    if (TwAssert(m_nFxSimplePlay != -1 && g_pFXManager, "m_nFxSimplePlay != -1 && \"Fx wasn't loaded\""))
        g_pFXManager->SendFXMessage(m_nFxSimplePlay, FXMSG_PLAY, nEntry, intptr_t(&frame));
}

void CQmWorld::PlaySimpleFXOnObject(const FX_ATTACH_INFO& info)
{
    if (TwAssert(m_nFxSimplePlay != -1 && g_pFXManager, "m_nFxSimplePlay != -1 && \"Fx wasn't loaded\""))
        g_pFXManager->SendFXMessage(m_nFxSimplePlay, FXMSG_PLAY_ATTACHED, intptr_t(&info));
}

void CQmWorld::StartAbility(int nKind, const CSmartPtr& hCaster)
{
    constexpr int nFirstSequence = 100;   // camera moves of the abilities
    m_pAbilityManager->StartAbility(nKind, hCaster);
    for (int nPlayer = 0; nPlayer < 2; ++nPlayer)
        if (CQmCameraObject* pCamera = hCaster == m_hPlayer[nPlayer] ? CQmCameraObject::GetCamera(nPlayer) : nullptr) {
            pCamera->PlayEventSequence(nKind + nFirstSequence);
            return;
        }
}
