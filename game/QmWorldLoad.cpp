// Loading and releasing a stage.
#include "QmAbilityManager.h"
#include "QmCameraObject.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmHeroObject.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmNavOutlines.h"
#include "QmTriggerCommander.h"
#include "QmTroopAIObject.h"
#include "QmTroopManager.h"
#include "QmUnitAI.h"
#include "QmUnitTable.h"
#include "QmWorld.h"
#include "TWBillboards.h"
#include "TWMapReport.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"

#include <algorithm>
#include <string>
#include <utility>

namespace {

constexpr int TRIGGER_PERIOD = 60;   // updates
constexpr char DEFAULT_TEXTS[] = "UserTextTable0000_KOR.txt";

std::string FullName(const char* szFile) { return Kernel().GetFullName(szFile); }

}

CQmStageData::CQmStageData()
{
    std::fill(std::begin(m_TimeMark), std::end(m_TimeMark), CQmWorld::INVALID_TIME_MARK);
    std::fill(std::begin(m_AIPathID), std::end(m_AIPathID), -1);
}
CQmStageData::~CQmStageData() = default;
CQmStageData& CQmStageData::operator=(CQmStageData&&) = default;

int CQmWorld::LoadStage(const char* szMap, int nPlayers)
{
    Release();
    Kernel().FlushResources();   // files that have changed are read anew
    m_pTroopManager = std::make_unique<CQmTroopManager>();
    if (!TwAssert(m_pTroopManager->LoadResources(), "0 && \"Troop Init\"") || !LoadMap(szMap)) {
        Release();
        return 0;
    }
    m_pPropManager = std::make_unique<CQmPropManager>();
    TwAssert(m_pPropManager->Init(m_fWidth, m_fDepth), "0 && \"Prop Init\"");
    {
        const CTwFolder folder("prop");
        m_pPropManager->LoadSkinList("SkinList.dat", m_pMap.get());
        m_pPropManager->LoadPropAttr("PropAttr.twattr");
    }
    CreateTerrain();
    CreateBillboards();
    m_UnitGrid.Init(m_fWidth, m_fDepth, m_fWidth / 4, m_fDepth / 4, 300);
    if (const char* szScript = m_pMap->GetTroopAIScript())
        m_bTroopAIDamaged = !TwAssert(CQmTroopAIObject::LoadScript(szScript), "0 && \"Cannot load TROOP AI Script\"");
    LoadNavigationMesh(szMap);
    TwAssert(nPlayers > 0 && nPlayers <= BATTLE_PLAYERS, "nPlayerCount > 0 && nPlayerCount <= 2");
    nPlayers = std::clamp(nPlayers, 1, BATTLE_PLAYERS);
    CreateCameras(nPlayers);
    CreateSkyBox();
    SetupEnvironment();
    const char* szTexts = m_pMap->GetTextTableName();
    CQmInterfaceManager::GetInstance()->GetText(szTexts ? szTexts : DEFAULT_TEXTS);
    if (!CreatePlayers(nPlayers)) {
        Release();
        return 0;
    }
    CreateProps();
    {
        const CTwFolder folder("set");
        m_bLightSetMissing = !LoadLightSets("LightSet.txt");
    }
    LoadSimpleFX();
    {
        const CTwFolder folder("map");
        LoadTriggers(szMap);
    }
    m_pAbilityManager = std::make_unique<CQmAbilityManager>();
    Kernel().LinkMaterials();
    Kernel().FlushSkins();   // what only loading used, and in the next lines too
    Kernel().FlushVertexDeclarations();
    Kernel().FlushAnis();
    m_bLoaded = true;
    return 1;
}

bool CQmWorld::LoadMap(const char* szMap)
{
    const CTwFolder folder("map");
    m_pMap = std::make_unique<TWFileManager>();
    if (!m_pMap->LoadMap(FullName(szMap).c_str()) || m_pMap->m_Height.nCellsX < 1 || m_pMap->m_Height.nCellsZ < 1) {
        TellFailure(std::string("The map ") + szMap + " cannot be loaded.");
        return false;
    }
    m_fWidth = m_pMap->m_Height.nCellsX * MAP_CELL_SIZE;
    m_fDepth = m_pMap->m_Height.nCellsZ * MAP_CELL_SIZE;
    return true;
}

void CQmWorld::CreateTerrain()
{
    const CTwFolder folder("map");
    const int nWidth = m_pMap->m_Height.nCellsX, nDepth = m_pMap->m_Height.nCellsZ;
    const short* pHeights = m_pMap->m_Height.vecHeight.data();
    m_pMap->CreateVertexMaps();
    const char* layers[6];
    for (int i = 0; i < 6; ++i)
        layers[i] = m_pMap->m_szLayer[i];
    Kernel().CreateWorld(nWidth, nDepth, pHeights, layers, m_pMap->GetLightMapTexture(), m_pMap->m_vecColor.data(),
                         m_pMap->m_vecAttr.data());
    Kernel().CreateTerrainActor(nWidth, nDepth, pHeights);
    if (!IsPhysicsOn())
        return;
    {
        const CQmSeenBodies seen;
        m_GroundActors.emplace_back(CreateMeshActor(nWidth, nDepth, pHeights));   // for them, too
    }
    const float edges[4][4] = {{1, 0, 0, 0}, {0, 0, 1, 0}, {-1, 0, 0, -m_fWidth}, {0, 0, -1, -m_fDepth}};
    for (const auto& edge : edges)
        m_GroundActors.push_back(std::make_unique<CTwPlaneActor>(edge[0], edge[1], edge[2], edge[3]));
}

/// Grass and flowers that the map's author planted.
void CQmWorld::CreateBillboards()
{
    const char* szTexture = m_pMap->GetBillboardTexture();
    if (!szTexture || !*szTexture || m_pMap->m_vecBillboard.empty())
        return;
    const std::vector<TWBillboardPage> pages = ReadBillboardPages(Kernel().GetCurrentDirectory());
    UseBillboardPage(m_pMap->m_Height, FindBillboardPage(pages, szTexture));
    PlantBillboards(m_pMap->m_vecBillboard);
}

void CQmWorld::LoadNavigationMesh(const char* szMap)
{
    const CTwFolder folder("map");
    const std::string path = FullName(szMap);
    m_pNavigationMesh = std::make_unique<NavigationMesh>();
    if (!m_pMap->ImportNavigation(path.c_str(), *m_pNavigationMesh, m_vecNavEventInfo)) {
        m_pMap->BuildNavigation(*m_pNavigationMesh, m_vecNavEventInfo);
        // Only spares the next start some work: nothing to stop for where it cannot be written.
        const auto pfnReport = std::exchange(g_pfnMapReport, [](const char* szText) { TwConsolePrint("%s", szText); });
        m_pMap->ExportNavigation(path.c_str());
        g_pfnMapReport = pfnReport;
    }
    m_pNavigationMesh->m_IsWayFree = [this](const vector2& from, const vector2& to) { return IsWayFree(from, to); };
    if (m_pNavigationMesh->m_CellArray.empty())
        m_pNavigationMesh.reset();
    m_pNavOutlines = std::make_unique<CQmNavOutlines>(*m_pMap);
    m_pMap->m_vecNavVertex = m_pMap->m_vecColVertex = {};
    m_pMap->m_vecNavIndex = m_pMap->m_vecColIndex = {};
    m_pMap->m_vecAreaList = m_pMap->m_vecCollisionList = {};
}

void CQmWorld::CreateCameras(int nPlayers)
{
    for (int nPlayer = 0; nPlayer < nPlayers; ++nPlayer) {
        m_hCamera[nPlayer] = CreateGameObject<CQmCameraObject>(nullptr);
        m_nCamera[nPlayer] = CQmCameraObject::GetCamera(nPlayer)->Create(nPlayer, nPlayers == 2, nPlayer);
    }
}

void CQmWorld::CreateSkyBox()
{
    const CTwFolder folder("sky");
    const char* szSkin = m_pMap->GetSkySkin();
    const int nSkin = szSkin ? Kernel().ShareSkin(szSkin) : -1;
    if (!TwAssert(nSkin >= 0, "nSkySkin >= 0 && \"Cannot load Skybox\""))
        return;
    ToObject(CreateGameObject<CQmBaseObject>(nullptr))->CreateEngineObject(nSkin, true);
    Kernel().ReleaseSkin(nSkin);
}

static bool IsPlayer(const TWMapTroop& troop) { return troop.nType == TROOPTYPE_PLAYER_1 || troop.nType == TROOPTYPE_PLAYER_2; }

/// What the map says of each player. Without the second one the first has his own place, also when it stands behind the other's.
static std::vector<const TWMapTroop*> FindPlayers(const std::vector<TWMapTroop>& troops, int nPlayers)
{
    std::vector<const TWMapTroop*> players;
    for (const TWMapTroop& troop : troops)
        if (IsPlayer(troop))
            players.push_back(&troop);
    std::stable_sort(players.begin(), players.end(), [](const TWMapTroop* a, const TWMapTroop* b) { return a->nType < b->nType; });
    players.resize(std::min(players.size(), size_t(nPlayers)));
    return players;
}

/// Whether the troop has units of a kind that the table lacks. It comes without them.
static bool LacksUnits(const TWMapTroop& troop)
{
    const auto isGone = [](int nUnit) { return nUnit != -1 && !CQmUnitTable::GetInstance()->GetUnit(nUnit); };
    return isGone(troop.nLeader) || std::any_of(std::begin(troop.nUnit), std::end(troop.nUnit), isGone) ||
           std::any_of(std::begin(troop.nHorse), std::end(troop.nHorse), isGone);
}

/// What the map says of the troop and this game has no use for, as the map tool calls it. The troop comes without that.
static std::string DescribeOddValues(const TWMapTroop& troop)
{
    constexpr int nTeams = 4;
    const bool bIsEmpty = troop.nUnit[0] == -1 && troop.nHorse[0] == -1 && troop.nLeader == -1;
    const struct
    {
        bool bIsOdd;
        const char* szCaption;
        int nValue;
    } values[] = {{bIsEmpty, "Unit 1", -1},
                  {troop.nTeam >= nTeams, "Team", troop.nTeam},
                  {troop.nLeader != -1 && troop.nLeaderPlace != -1 && troop.nLeaderPlace != 0, "Place of the leader", troop.nLeaderPlace},
                  {troop.nFormation != -1, "Formation", troop.nFormation}};
    std::string text;
    for (const auto& value : values)
        if (value.bIsOdd)
            text += std::string("\n") + troop.szName + ": " + value.szCaption + " " + std::to_string(value.nValue);
    return text;
}

/// false: files of a hero are missing.
bool CQmWorld::CreatePlayers(int nPlayers)
{
    constexpr int nForMissilesAndEffects = 1000;
    m_pTroopManager->ReserveObjects(nForMissilesAndEffects + int(m_pMap->m_vecProp.size()));
    const std::vector<const TWMapTroop*> players = FindPlayers(m_pMap->m_vecTroop, nPlayers);
    int nMade = int(players.size());
    for (const TWMapTroop& troop : m_pMap->m_vecTroop) {
        const int nPlayer = int(std::find(players.begin(), players.end(), &troop) - players.begin());
        if (!IsPlayer(troop)) {
            m_pTroopManager->CreateTroop(this, troop);
        } else if (nPlayer < nMade) {
            constexpr float fRoom = 100;
            const vector2 place = GetPlaceOnMap((troop.x0 + troop.x1) / 2, (troop.z0 + troop.z1) / 2, fRoom, fRoom);
            const CSmartPtr hHero = CreatePlayer(nPlayer, troop.nLeader, place.x, place.y, nPlayer);
            m_pTroopManager->CreatePlayerTroop(troop.nID, this, hHero, troop.nType, troop.szName, nPlayer);
        }
    }
    if (!m_pNavigationMesh && GetTroopCount() > nMade)
        CQmInterfaceManager::GetInstance()->ShowNotice("This map has no navigation mesh,\nso its troops find no way around walls.");
    if (const int nLeftOut = m_pTroopManager->GetLeftOut()) {
        const std::string count = std::to_string(nLeftOut);
        CQmInterfaceManager::GetInstance()->ShowNotice("This battle is too large: there is no room for " + count + " of its soldiers.");
    }
    std::string incomplete, odd;
    for (const TWMapTroop& troop : m_pMap->m_vecTroop) {
        if (LacksUnits(troop))
            incomplete += std::string("\n") + troop.szName;
        if (!IsPlayer(troop))
            odd += DescribeOddValues(troop);
    }
    if (!odd.empty())
        CQmInterfaceManager::GetInstance()->ShowNotice("Values of troops that this game doesn't know:" + odd);
    if (!incomplete.empty() && !TwHasToldFiles("chardata.sox"))   // which holds all kinds
        CQmInterfaceManager::GetInstance()->ShowNotice("Troops with kinds of units that this game doesn't have:" + incomplete);
    constexpr float fSpacing = 1000;
    float x = 36181, z = 26826;
    if (!IsOnMap(x, z)) {
        x = m_fWidth / 2;
        z = m_fDepth / 2;
    }
    for (; nMade < nPlayers; ++nMade, x += fSpacing) {
        const CSmartPtr hHero = CreatePlayer(nMade, 0, x, z, nMade);
        m_pTroopManager->CreatePlayerTroop(-1, this, hHero, nMade, "Player", nMade);
    }
    return std::all_of(m_hPlayer, m_hPlayer + nPlayers, [](const CSmartPtr& hHero) { return bool(hHero); });
}

CSmartPtr CQmWorld::CreatePlayer(int nPlayer, int nUnitType, float x, float z, int nSlot)
{
    if (!CQmUnitTable::GetInstance()->GetUnit(nUnitType))   // the map sets none, or one that is gone
        nUnitType = 0;
    std::string missing;
    for (const std::string& file : m_pTroopManager->GetMissingFiles(nUnitType))
        missing += file + "\n";
    if (!missing.empty()) {
        TellFailure(missing + "cannot be loaded.");
        return {};
    }
    CTwCross frame;
    if (CQmBaseObject* pOld = ToObject(m_hPlayer[nPlayer])) {
        frame = pOld->m_Cross;
        pOld->m_bDelete = true;
    } else {
        const vector2 place = GetOpenPlace({x, z});   // within a rock he could never walk
        frame.SetPosition(place.x, Kernel().GetWorldHeight(place.x, place.y), place.y);
    }
    const CSmartPtr hHero = nUnitType == 0 ? CreateGameObject<CQmGrabHeroObject>(&frame) : CreateGameObject<CQmHeroObject>(&frame);
    m_hPlayer[nPlayer] = hHero;
    auto* pHero = static_cast<CQmHeroObject*>(ToUnit(hHero));
    pHero->Initialize(nUnitType, 0, 0, {}, 1, 1);
    pHero->m_nPlayer = nPlayer;
    CQmInput::GetInstance()->SetPadOwner(nPlayer, hHero);
    if (CQmCameraObject* pCamera = CQmCameraObject::GetCamera(nPlayer))
        pCamera->SetTarget(hHero);
    AddUnitToGrid(hHero);
    m_pTroopManager->SetPlayerHero(hHero, nSlot);
    return hHero;
}

void CQmWorld::CreateProps()
{
    for (const TWMapProp& prop : m_pMap->m_vecProp)
        m_pPropManager->AddProp(prop);
    m_pPropManager->CloseWalls(m_pMap->m_nAttrWidth, m_pMap->m_nAttrHeight, m_pMap->m_vecAttrCell.data());
    m_pPropManager->BindNavEvents(m_pNavigationMesh.get(), m_vecNavEventInfo);
    for (const auto& prop : m_pPropManager->GetActiveProps())
        if (prop->GetTypeData()->nPropType == PROP_TYPE_ENABLE_ATTACK_WALL)
            m_pTroopManager->CreatePropTroop(this, prop.get());
}

void CQmWorld::SetupEnvironment()
{
    const TWEnvironment& env = m_pMap->m_Env;
    m_nLight = Kernel().CreateLightObject(0);
    Kernel().UpdateObject(m_nLight, &env.Light.GetMatrix());
    m_vLight[0] = D3DXVECTOR4(env.Ambient);
    m_vLight[1] = D3DXVECTOR4(env.Diffuse);
    m_vLight[2] = D3DXVECTOR4(env.Specular);
    ShineLight();
    if (g_pFXManager)
        g_pFXManager->SendFXMessage(g_pFXManager->Create(FX_LENS_FLARE), FXMSG_SET_LIGHT, intptr_t(&env.Light.m_ZVector));
    for (const int nCamera : m_nCamera)
        if (CTwCamera* pCamera = Kernel().GetCamera(nCamera)) {
            constexpr float fNearest = 100;
            pCamera->SetNearFar(fNearest, env.fFarClip);
            pCamera->SetFogColor(D3DXVECTOR4(env.Fog));
            pCamera->SetViewRange(env.fFogStart, env.fFogEnd);
        }
    Kernel().SetGlowIntensity(env.fGlow);
    Kernel().SetSceneIntensity(1 - env.fGlow);
    Kernel().SetHighlightIntensity(env.fHighlight);
}

bool CQmWorld::LoadLightSets(const char* szFile)
{
    const std::string list = FullName(szFile), unread = ReadLightSets(list.c_str(), m_vecLightSet);
    if (unread.empty())
        return true;
    TwTellFile("The light set %s cannot be read.", unread.c_str());
    return false;
}

void CQmWorld::LoadSimpleFX()
{
    if (m_nFxSimplePlay != -1 || !g_pFXManager)
        return;
    m_nFxSimplePlay = g_pFXManager->Create(FX_SIMPLE_PLAY);
    g_pFXManager->SendFXMessage(m_nFxSimplePlay, FXMSG_INIT, intptr_t("FxList.txt"));
}

void CQmWorld::LoadTriggers(const char* szMap)
{
    std::string name = szMap;
    name = name.substr(0, name.rfind('.')) + ".twtrg";
    m_pTriggerCommander = std::make_unique<CQmTriggerCommander>(TRIGGER_PERIOD);
    const std::string path = FullName(name.c_str());
    const bool bDamaged = !m_pTriggerCommander->Load(path.c_str()) && TwFileExists(path.c_str());   // which has been told
    if (m_pTriggerCommander->m_TriggerList.empty() && !bDamaged)
        CQmInterfaceManager::GetInstance()->ShowNotice("There are no triggers in map\\" + name + ",\nso this battle has no end.");
}

void CQmWorld::Release()
{
    m_bLoaded = false;
    m_pTriggerCommander.reset();   // what acts goes first: until then it may look at all the rest
    m_pAbilityManager.reset();
    m_pTroopManager.reset();
    CQmBaseObject::ReleaseAll();
    CQmUnitAI::ReleaseAll(false);
    CQmTroopAIObject::ReleaseAll();
    m_pPropManager.reset();
    if (m_pMap) {
        Kernel().DeleteObject(m_nLight);
        Kernel().DeleteWorld();   // it draws from the map's arrays
        UseBillboardPage(m_pMap->m_Height, nullptr);
        m_GroundActors.clear();
        if (CTwPhysicsMgrBase* pPhysics = Kernel().GetPhysicsMgr())
            pPhysics->ClearAll();
        Kernel().FlushFXTemplates();   // with the particles that are still in the air
        Kernel().FlushParticleGroups();
    }
    static_cast<CQmStageData&>(*this) = CQmStageData();
}
