#include "QmDebugConsole.h"

#include "3ddevice.h"
#include "QmAbilityManager.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmHeroObject.h"
#include "QmInterfaceManager.h"
#include "QmUnitAI.h"
#include "QmWorld.h"
#include "filesave.h"
#include "twdebugconsole.h"
#include "twfilestream.h"
#include "twkernel.h"
#include "twlodworld.h"
#include "twphysicsmgr.h"

#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>
#include <utility>

namespace {

constexpr size_t MAX_LINE = 1023;
constexpr int TABULATOR = 9, BACKSPACE = 8, ENTER = 13, BACKQUOTE = 96;

CTwDebugConsole& Console() { return *CTwDebugConsole::GetInstance(); }
CQmGameObject* Hero() { return ToUnit(World().GetPlayerHandle(0)); }

template <bool CQmGameData::*flag>
void SetFlag(const char* szArgument)
{
    g_QMGameData.*flag = atoi(szArgument) != 0;
}

void ChangeHero(const char* szArgument)
{
    const int nType = atoi(szArgument);
    if (World().m_bLoaded && CQmUnitTable::GetInstance()->GetUnit(nType))
        World().CreatePlayer(0, nType, 0, 0, 0);
}

void SetWireframe(const char* szArgument)
{
    const DWORD nMode = atoi(szArgument) ? D3DFILL_WIREFRAME : D3DFILL_SOLID;
    Kernel().GetDevice()->SetRenderState(D3DRS_FILLMODE, nMode);
    if (CTwLODWorld* pWorld = Kernel().GetWorld())
        pWorld->SetFillMode(nMode);
}

void PushProps(const char* szArgument)
{
    const CQmGameObject* pHero = Hero();
    if (!pHero)
        return;
    const D3DXVECTOR3 force = D3DXVECTOR3(pHero->m_Cross.m_ZVector) * float(atof(szArgument));
    for (const auto& prop : World().m_pPropManager->GetActiveProps())
        prop->AddForce(force);
}

void SetFrameSkip(const char* szArgument)
{
    if (atoi(szArgument))
        g_FrameTimer.Start();
    else
        g_FrameTimer.Stop();
}

struct Command
{
    const char* szName;
    void (*pfnRun)(const char* szArgument);
    bool bOffered = true;   // by the tabulator
};

const Command COMMANDS[] = {
    {"changehero", ChangeHero},
    {"wireframe", SetWireframe},
    {"minimap", [](const char*) { CQmInterfaceManager::GetInstance()->ToggleMinimap(); }},
    {"frameskip", SetFrameSkip},
    {"showfps", [](const char* s) { Kernel().SetDebugInfo(atoi(s) != 0, 100, 100); }},
    {"showarrow", SetFlag<&CQmGameData::bShowArrow>},
    {"shownavigationmesh", SetFlag<&CQmGameData::bShowNavigationMesh>},
    {"showcollisionmesh", SetFlag<&CQmGameData::bShowCollisionMesh>},
    {"unitai", SetFlag<&CQmGameData::bUnitAI>},
    {"changeani",
     [](const char* s) {
         if (CQmGameObject* pHero = Hero())
             pHero->ChangeAnimation(atoi(s), 0, 0, false);
     }},
    {"resetai", [](const char*) { CQmUnitAI::ResetAll(); }},
    {"showtroopstate", SetFlag<&CQmGameData::bShowTroopState>},
    {"showfriendlygauge", SetFlag<&CQmGameData::bShowFriendlyGauge>},
    {"showenemygauge", SetFlag<&CQmGameData::bShowEnemyGauge>},
    {"setgaugedistance", [](const char* s) { g_QMGameData.nGaugeDistance = atoi(s); }},
    {"showunitstate", SetFlag<&CQmGameData::bShowUnitState>},
    {"showphysics", [](const char* s) { Kernel().GetPhysicsMgr()->SetDebugRender(atoi(s) != 0); }},
    {"addforce", PushProps},
    {"physics on", [](const char*) { Kernel().GetPhysicsMgr()->SetSimulateScene0(true); }},
    {"physics off", [](const char*) { Kernel().GetPhysicsMgr()->SetSimulateScene0(false); }},
    {"gravity", [](const char* s) { Kernel().GetPhysicsMgr()->SetGravity(float(atof(s))); }},
    {"addorb",
     [](const char* s) {
         if (CQmGameObject* pHero = Hero())
             pHero->AddOrb(atoi(s));
     }},
    {"showshadow", [](const char* s) { Kernel().SetShadowEnable(atoi(s) != 0); }},
    {"missionsucces", [](const char*) { World().m_nMissionResult = MISSION_WON; }},
    {"missionfail", [](const char*) { World().m_nMissionResult = MISSION_LOST; }},
    {"god", SetFlag<&CQmGameData::bGod>, false},
    {"menushow", SetFlag<&CQmGameData::bMenuShow>},
    {"dofenable",
     [](const char* s) {
         Kernel().SetProcessParamInt(atoi(s));
         TwConsolePrint("The engine keeps these values, but draws no depth of field.");
     }},
    {"doffocus", [](const char* s) { Kernel().SetProcessParam0(float(atof(s))); }},
    {"dofrange", [](const char* s) { Kernel().SetProcessParam1(float(atof(s))); }},
    {"debugrenderbaseobject", SetFlag<&CQmGameData::bDebugRenderBaseObject>},
    {"debugrendertroopobject", SetFlag<&CQmGameData::bDebugRenderTroopObject>},
    {"saveset", [](const char* s) { SaveDebugSet(atoi(s)); }},
    {"loadset", [](const char* s) { LoadDebugSet(atoi(s)); }},
    {"OrbsparkFire",
     [](const char*) {
         if (Hero())
             World().StartAbility(ABILITY_METEOR_SHOWER, World().GetPlayerHandle(0));
     }},
};
constexpr int COMMAND_COUNT = int(std::size(COMMANDS));

std::string g_Line;                    // being typed
std::optional<std::string> g_Prefix;   // that the tabulator completes; none: no completion runs
int g_nCompleted = -1;

void EndCompletion()
{
    g_Prefix.reset();
    g_nCompleted = -1;
}

void ShowLine() { Console().SetLastLine((g_Line + "_").c_str()); }
void ShowNewLine() { Console().AddLine((g_Line + "_").c_str()); }

void Toggle()
{
    Console().SetVisible(!Console().IsVisible());
    if (Console().IsVisible()) {
        ShowNewLine();
    } else {
        if (g_Line.size() > 1)
            Console().SetLastLine(g_Line.c_str());
        else
            Console().RemoveLastLine();
        g_Line.clear();
    }
    EndCompletion();
}

void Complete()
{
    const std::string prefix = g_Prefix.value_or(g_Line);
    for (int i = 1; i <= COMMAND_COUNT; ++i) {
        const int nCandidate = (g_nCompleted + i) % COMMAND_COUNT;
        if (!COMMANDS[nCandidate].bOffered || strncmp(COMMANDS[nCandidate].szName, prefix.c_str(), prefix.size()) != 0)
            continue;
        g_Prefix = prefix;
        g_nCompleted = nCandidate;
        g_Line = COMMANDS[nCandidate].szName;
        ShowLine();
        return;
    }
}

void RunLine()
{
    const std::string line = std::exchange(g_Line, "");
    Console().SetLastLine(line.c_str());
    ShowNewLine();   // below what the command reports
    ExecuteConsoleCommand(line.c_str());
    EndCompletion();
}

}

void ConsoleChar(int nCharacter)
{
    if (nCharacter == BACKQUOTE) {
        Toggle();
    } else if (nCharacter == TABULATOR) {
        Complete();
    } else if (!Console().IsVisible()) {
        return;
    } else if (nCharacter == ENTER) {
        RunLine();
    } else {
        if (nCharacter != BACKSPACE && g_Line.size() < MAX_LINE)
            g_Line += char(nCharacter);
        else if (nCharacter == BACKSPACE && !g_Line.empty())
            g_Line.pop_back();
        ShowLine();
        g_Prefix.reset();
    }
}

void ExecuteConsoleCommand(const char* szLine)
{
    for (const Command& command : COMMANDS)
        if (const char* szFound = strstr(szLine, command.szName)) {
            const char* szArgument = szFound + strlen(command.szName);
            command.pfnRun(*szArgument ? szArgument + 1 : szArgument);
            return;
        }
    TwConsolePrint("Invalid Console String");
}

// Debug sets

namespace {

/// The settings that a flag file holds, a byte each, in its order.
constexpr bool CQmGameData::*SET_FLAGS[] = {&CQmGameData::bUnitAI,
                                            &CQmGameData::bShowCollisionMesh,
                                            &CQmGameData::bShowNavigationMesh,
                                            &CQmGameData::bShowArrow,
                                            &CQmGameData::bRecordInput,
                                            &CQmGameData::bGod,
                                            &CQmGameData::bShowUnitState,
                                            &CQmGameData::bShowTroopState,
                                            &CQmGameData::bShowFriendlyGauge,
                                            &CQmGameData::bDebugRenderTroopObject,
                                            &CQmGameData::bDebugRenderBaseObject,
                                            &CQmGameData::bMenuShow};
constexpr int ENEMY_GAUGE_OFFSET = 15, GAUGE_DISTANCE_OFFSET = 16, SET_SIZE = 4108;

std::string GetSetName(int n)
{
    std::string folder = Kernel().GetCurrentDirectory();   // the data folder lies in the start folder
    folder.pop_back();
    return folder.substr(0, folder.rfind('\\') + 1) + "DebugSet" + std::to_string(n) + ".set";
}

}

void SaveDebugSet(int n)
{
    BYTE image[SET_SIZE] = {};
    for (size_t i = 0; i < std::size(SET_FLAGS); ++i)
        image[i] = g_QMGameData.*SET_FLAGS[i];
    image[ENEMY_GAUGE_OFFSET] = g_QMGameData.bShowEnemyGauge;
    for (int i = 0; i < 4; ++i)
        image[GAUGE_DISTANCE_OFFSET + i] = BYTE(g_QMGameData.nGaugeDistance >> (24 - 8 * i));
    if (!SaveBinaryFile(GetSetName(n).c_str(), image, sizeof image))
        TwConsolePrint("%s cannot be written: %s\n", GetSetName(n).c_str(), GetErrorText(GetLastError()).c_str());
}

void LoadDebugSet(int n)
{
    BYTE image[SET_SIZE];
    CTwFileStream stream(GetSetName(n).c_str());
    if (!stream.IsValid() || stream.GetSize() < sizeof image || !stream.Read(image, sizeof image, 0))
        return;
    for (size_t i = 0; i < std::size(SET_FLAGS); ++i)
        g_QMGameData.*SET_FLAGS[i] = image[i] != 0;
    g_QMGameData.bShowEnemyGauge = image[ENEMY_GAUGE_OFFSET] != 0;
    g_QMGameData.nGaugeDistance = 0;
    for (int i = 0; i < 4; ++i)
        g_QMGameData.nGaugeDistance = g_QMGameData.nGaugeDistance << 8 | image[GAUGE_DISTANCE_OFFSET + i];
}
