#include "battlefield.h"

#include "3ddevice.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmGameState.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "d3d9window.h"
#include "testing/linkfiles.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twkernel.h"

#include <bit>

namespace {

std::string g_Console;

}

Battlefield::Battlefield()
{
    char szDirectory[MAX_PATH];
    GetCurrentDirectoryA(MAX_PATH, szDirectory);
    m_OldDirectory = szDirectory;
    std::filesystem::create_directories(Linux("data/map"));
    std::filesystem::create_directories(Linux("data/input"));
    for (const auto& entry : std::filesystem::directory_iterator(RUN_DIR "/data"))
        if (entry.path().filename() == "AI")
            std::filesystem::copy(entry.path(), Linux("data/AI"), std::filesystem::copy_options::recursive);
        else if (entry.path().filename() != "map" && entry.path().filename() != "input")
            LinkFiles(entry.path(), Linux("data/" + entry.path().filename().string()));
    for (const auto& entry : std::filesystem::directory_iterator(RUN_DIR "/data/map"))
        if (entry.path().extension() == ".dds")
            std::filesystem::create_symlink(entry.path(), Linux("data/map/" + entry.path().filename().string()));
    SetCurrentDirectoryA(ToDrivePath(m_Folder).c_str());
    TwResetAsserts();
    m_pGame = std::make_unique<CQmGame>(Window(), false);
    g_pfnConsoleLine = [](const char* szText) { g_Console += std::string(szText) + "\n"; };
    g_QMGameData.nGameState = GAME_STATE_MENU;

    m_Map.LoadMap(ToDrivePath(RUN_DIR "/data/map/Greyford.twmap").c_str());
    m_Map.RecreateHeightMap();
    m_Map.m_vecAttrCell.assign(m_Map.m_vecAttrCell.size(), 0);
    m_Map.m_vecProp.clear();
    m_Map.m_vecTroop.clear();
    m_Map.m_vecArea.clear();
    m_Map.m_vecPath.clear();
    m_Map.m_vecAreaList.clear();
    m_Map.SetTroopAIScript("Test.vxs");
    AddTroop("Player", -1, FRIENDS, 500, 500).nType = TROOPTYPE_PLAYER_1;
    m_Map.m_vecTroop[0].nLeader = 0;
}

Battlefield::~Battlefield()
{
    m_pGame.reset();
    D3DReleaseWindow(Window());
    SetCurrentDirectoryA(m_OldDirectory.c_str());
}

TWMapTroop& Battlefield::AddTroop(const char* szName, int nUnit, int nSide, float x, float z)
{
    TWMapTroop troop;
    troop.nID = int(m_Map.m_vecTroop.size()) + 1;
    troop.x0 = troop.x1 = x;
    troop.z0 = troop.z1 = z;
    troop.nType = nUnit == ARCHER || nUnit == SLINGER ? TROOPTYPE_RANGE : nUnit == KITE ? TROOPTYPE_FLYING : TROOPTYPE_MELEE;
    troop.nUnit[0] = nUnit;
    troop.nColumns = troop.nRows = 2;
    troop.nSpacing = 2;
    troop.nSpeed = 10;
    troop.nTeam = troop.nSide = nSide;
    troop.nDirection = nSide == FRIENDS ? 4 : 0;
    snprintf(troop.szName, sizeof troop.szName, "%s", szName);
    m_Map.m_vecTroop.push_back(troop);
    return m_Map.m_vecTroop.back();
}

TWMapTroop& Battlefield::AddMan(const char* szName, int nUnit, int nSide, float x, float z)
{
    TWMapTroop& troop = AddTroop(szName, nUnit, nSide, x, z);
    troop.nColumns = troop.nRows = 1;
    return troop;
}

CTwTrigger& Battlefield::AddTrigger()
{
    m_Triggers.AddTrigger("");
    return *m_Triggers.m_Triggers.back();
}

TWTriggerDefaultData Battlefield::Param(int n)
{
    TWTriggerDefaultData value;
    value.SetType(TWTriggerDefaultData::TW_TG_TYPE_INT);
    value.SetInt(n);
    return value;
}

TWTriggerDefaultData Battlefield::Param(float f)
{
    TWTriggerDefaultData value;
    value.SetType(TWTriggerDefaultData::TW_TG_TYPE_FLOAT);
    value.SetFloat(f);
    return value;
}

TWTriggerDefaultData Battlefield::Param(const char* szText)
{
    TWTriggerDefaultData value;
    value.SetType(TWTriggerDefaultData::TW_TG_TYPE_STRING);
    value.SetString(szText);
    return value;
}

void Battlefield::MakeNavigation()
{
    constexpr int nSquares = 24;
    constexpr float fWidth = 1000;
    std::vector<float> vertices;
    std::vector<int> indices;
    std::vector<std::vector<int>> passages;
    for (int z = 0; z <= nSquares; ++z)
        for (int x = 0; x <= nSquares; ++x)
            vertices.insert(vertices.end(), {x * fWidth, 0, z * fWidth});
    for (int z = 0; z < nSquares; ++z)
        for (int x = 0; x < nSquares; ++x) {
            const int a = z * (nSquares + 1) + x, b = a + nSquares + 1;
            std::vector<int>& list = m_Passages.contains({x, z}) ? passages.emplace_back() : indices;
            if (!m_Walls.contains({x, z}))
                list.insert(list.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    m_Map.SetPathFindData(int(vertices.size() / 3), int(indices.size()), vertices.data(), indices.data());
    m_Map.AllocAreaLists(int(passages.size()));
    for (size_t i = 0; i < passages.size(); ++i)
        m_Map.SetAreaList(int(i), passages[i].data(), int(passages[i].size()));
    m_Map.AllocCollisionLists(0);
}

void Battlefield::Start()
{
    MakeNavigation();
    Write("data/AI/Troop/Test.vxs", "#include \"TroopAIDef.h\"\n" + m_TroopAI);
    StartMap(m_Map);
}

void Battlefield::StartMap(TWFileManager& map)
{
    constexpr int nSeed = 1;
    {
        CTwFileStream file("data\\map\\Test.twmap", CTwFileStream::WRITE);
        ASSERT_TRUE(map.WriteMap(file));
    }
    ASSERT_TRUE(m_Triggers.SaveBinary("data\\map\\Test.twtrg"));
    SetRandomSeed(nSeed);
    StartStage("Test.twmap");
}

void Battlefield::StartGreyford()
{
    for (const char* szFile : {"Greyford.twmap", "Greyford.twtrg"})
        std::filesystem::copy(std::string(RUN_DIR "/data/map/") + szFile, Linux(std::string("data/map/") + szFile));
    StartStage("Greyford.twmap");
}

void Battlefield::StartStage(const char* szMap)
{
    SetGameState(GAME_STATE_STAGE_START, intptr_t(szMap));
    UpdateGame();
    ASSERT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
}

void Battlefield::Run(int nUpdates)
{
    for (int i = 0; i < nUpdates; ++i)
        UpdateGame();
}

CQmTroopObject& Battlefield::Troop(const char* szName) { return *ToTroop(CQmWorld::GetInstance()->GetTroopByName(szName)); }

std::string Battlefield::GetBattle()
{
    std::string battle;
    char szLine[80];
    CQmBaseObject::s_ObjectMng.ForEach<CQmBaseObject>([&](CQmBaseObject& object) {
        const auto* pUnit = dynamic_cast<CQmGameObject*>(&object);
        if (!pUnit)
            return;
        const D3DXVECTOR4& place = pUnit->m_Cross.m_Position;
        snprintf(szLine, sizeof szLine, "%5d: %08X %08X %08X %d\n", pUnit->GetHandle().nHandle & 0xFFFF, std::bit_cast<unsigned>(place.x),
                 std::bit_cast<unsigned>(place.y), std::bit_cast<unsigned>(place.z), pUnit->m_nHP);
        battle += szLine;
    });
    snprintf(szLine, sizeof szLine, "random %08X\n", GetRandomSeed());
    return battle + szLine;
}

std::vector<DWORD> Battlefield::GetPicture()
{
    const int nColumns = Kernel().GetDevice()->GetBackBufferWidth(), nRows = Kernel().GetDevice()->GetBackBufferHeight();
    std::vector<DWORD> picture(size_t(nColumns) * nRows);
    D3DLOCKED_RECT locked;
    IDirect3DSurface9* pSurface = Kernel().GetDevice()->GetBackBufferSurface();
    pSurface->LockRect(&locked, nullptr, D3DLOCK_READONLY);
    for (int nRow = 0; nRow < nRows; ++nRow)
        memcpy(&picture[size_t(nRow) * nColumns], static_cast<const BYTE*>(locked.pBits) + nRow * locked.Pitch, nColumns * 4);
    pSurface->UnlockRect();
    return picture;
}

std::vector<int> Battlefield::CountUsedSlots()
{
    const CTwKernel& kernel = Kernel();
    const auto count = [&](auto pfnGet) {
        constexpr int nMostSlots = 3000;
        int nCount = 0;
        for (int i = 0; i < nMostSlots; ++i)
            nCount += (kernel.*pfnGet)(i) != nullptr;
        return nCount;
    };
    return {count(&CTwKernel::GetObject),       count(&CTwKernel::GetTexture), count(&CTwKernel::GetMaterial),
            count(&CTwKernel::GetMesh),         count(&CTwKernel::GetAni),     count(&CTwKernel::GetVertexDeclaration),
            count(&CTwKernel::GetParticleGroup)};
}

std::string Battlefield::TakeConsole() { return std::exchange(g_Console, {}); }
