#include "QmGame.h"

#include "3ddevice.h"
#include "Parser.h"
#include "QmCameraObject.h"
#include "QmDebugConsole.h"
#include "QmDebugDraw.h"
#include "QmFXManager.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmItem.h"
#include "QmLiquidObject.h"
#include "QmMenuManager.h"
#include "QmPhysicsLoader.h"
#include "QmTroopAIObject.h"
#include "QmTroopObject.h"
#include "QmUnitAI.h"
#include "QmWorld.h"
#include "TWMapReport.h"
#include "TokenList.h"
#include "TwUiGDISkin.h"
#include "TwUiGameView.h"
#include "TwUiLoader.h"
#include "TwUiStore.h"
#include "TwUiSystem.h"
#include "gui.h"
#include "twdebugconsole.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twphysicsmgr.h"

#include <algorithm>
#include <cmath>

bool g_bFrameSkip = true;
CQmFrameTimer g_FrameTimer(UPDATES_PER_SECOND);
std::unique_ptr<CQmFXManager> g_pFXManager;

namespace {

constexpr int WIDTH = 1280, HEIGHT = 720;
constexpr int BACKQUOTE = 96;

/// Particle groups by the numbers that animations and effects use.
bool ReadParticleList()
{
    CParser parser;
    CTokenList list;
    parser.Initialize(true);
    const std::string folder = Kernel().GetCurrentDirectory();
    parser.SetIncludeDirectory(folder.c_str());
    if (!TwAssert(parser.ParseFile(folder.c_str(), "ParticleList.txt", list), "0 && \"Unable to read Particle List script\"") ||
        !TwAssert(parser.ProcessHeaders(list), "0 && \"Error processing script header\""))
        return false;
    parser.ProcessMacros(list);
    const CTwFolder particles("Particle");
    for (auto token = list.begin(); token != list.end();) {
        const CToken& slot = *token++;
        if (!TwAssert(slot.IsInteger(), "itr->IsInteger()") || !TwAssert(token != list.end() && token->IsString(), "itr->IsString()")) {
            TwTellFile("%s is damaged.", (folder + "ParticleList.txt").c_str());
            break;
        }
        Kernel().LoadParticleGroup(slot.GetInteger(), (token++)->GetString());
    }
    return true;
}

void CreateUISystem(TwUiSystem& ui)
{
    ui.SetMode(TwUiMODE_GAME);
    auto* pStore = new TwUiStore;   // the system owns the four
    auto* pLoader = new TwUiLoader;
    auto* pView = new TwUiGameView;
    auto* pSkin = new TwUiGDISkin(GetFrameCount);
    ui.InitializeWithStore(pSkin, pView, pLoader, pStore, 0, 0);
}

}

/// The game's services, in the order in which they are made; they are deleted in reverse.
struct CQmGame::Services
{
    CTwKernel Kernel;
    CQmWorld World;
    TwUiSystem UI;
    CQmInput Input;
    CQmUnitTable Units;
    CQmInterfaceManager Interface;
};

CQmGame::CQmGame(HWND hWnd, bool bFrameSkip) : m_pServices(std::make_unique<Services>())
{
    g_bFrameSkip = bFrameSkip;
    g_pfnMapReport = [](const char* szText) { CQmInterfaceManager::GetInstance()->ShowNotice(szText); };
    Kernel().Initialize(hWnd, WIDTH, HEIGHT, true, false);
    Kernel().SetInstancingEnable(true);
    CTwDebugConsole::GetInstance()->Init(Kernel().GetDevice());
    Kernel().StartFPSCounter();
    Kernel().ChangeDirectory("data");   // all names are relative to it from now on
    {
        CTwFileStream stream(Kernel().GetFullName("sox\\chardata.sox"));
        m_pServices->Units.Load(stream);
        if (m_pServices->Units.GetCount() == 0)
            TwTellFile("The unit table %s cannot be read.", Kernel().GetFullName("sox\\chardata.sox"));
    }
    ReadParticleList();
    Kernel().CreateUI();
    CreateUISystem(m_pServices->UI);
    CQmUnitAI::Initialize();
    m_pServices->Input.Init(hWnd);
    m_pServices->Interface.Initialize();
    if (TwHasToldFiles("Font_0_ENG") || TwHasToldFiles("uibase.fx")) {   // the pages lack words then, but the console names the file
        TwConsolePrint("F2 closes the console, which has the keys until then.");
        ConsoleChar(BACKQUOTE);
    }
    CQmHPItem::LoadItemSkins();
    QmPhysicsLoader::LoadPhysicsSetting("PhysicsSetting.txt");
    if (g_bFrameSkip)
        g_FrameTimer.Start();
}

CQmGame::~CQmGame()
{
    ReleaseStage();
    CQmUnitAI::ReleaseAll(true);
}

int GetFrameCount() { return World().m_nFrameCount; }

void TellFailure(const std::string& text)
{
    TwClearAssertText();   // the reason, which would stop the picture
    CQmInterfaceManager::GetInstance()->ShowNotice(text);
    if (!World().m_bLoaded)
        g_QMGameData.Failure = text;
}

// The update

/// A figure of drops ahead of the hero: made first, then formed and released in turn.
static void ToggleDebugLiquid()
{
    constexpr float fAhead = 220;
    const CQmGameObject* pHero = ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0));
    if (!pHero)
        return;
    CTwCross frame = pHero->m_Cross;
    frame.m_Position += frame.m_ZVector * fAhead;
    frame.m_Position.w = 1;
    CSmartPtr& hLiquid = World().m_hDebugLiquid;
    auto* pLiquid = static_cast<CQmLiquidObject*>(ToUnit(hLiquid));
    if (!pLiquid) {
        hLiquid = CreateGameObject<CQmLiquidObject>(&frame);
        static_cast<CQmLiquidObject*>(ToUnit(hLiquid))->Initialize(1, 0, 0, {}, 0.8f, 1.2f);
        return;
    }
    if (!pLiquid->m_bFormed)
        pLiquid->PlaceOnWorld(frame.m_Position.x, frame.m_Position.z);
    pLiquid->SetFormed(!pLiquid->m_bFormed);
}

static void ProcessDebugInput()
{
    constexpr int nBothPads = -1, nLiquidButton = 4;
    CQmInput& input = *CQmInput::GetInstance();
    if (input.GetMenuButton(nBothPads, BUTTON_CONSOLE) == 1)
        ConsoleChar(BACKQUOTE);
    if (input.GetMenuButton(0, BUTTON_DEBUG_MENU) == 1 && !input.IsReplaying())
        CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_DEBUG_MENU);
    if (g_QMGameData.nGameState == GAME_STATE_PLAY && input.GetMenuButton(nBothPads, BUTTON_PAUSE) == 1 && !input.IsReplaying())
        SetPause(true);
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    if (pCamera && !IsStageStill() && !pCamera->GetEditMode() && input.GetButton(nBothPads, nLiquidButton) == 1)
        ToggleDebugLiquid();
    input.Update();
}

/// Runs in every update, whether or not a frame is drawn, because bodies that push others change the battle.
static void StepPhysics()
{
    Kernel().ProcessPreCommands();   // a rider who has dismounted no longer moves with his horse, nor does his cape
    Kernel().MoveLinkedObjects();
    Kernel().SimulatePhysics(1.0f / UPDATES_PER_SECOND);
    if (CTwPhysicsMgrBase* pPhysics = Kernel().GetPhysicsMgr())
        pPhysics->FetchResults();
}

static void UpdateStage()
{
    CQmWorld::GetInstance()->Process();
    CQmBaseObject::ProcessAll();
    CQmUnitAI::ProcessAll();
    CQmTroopAIObject::ProcessAll();
    CQmBaseObject::PostProcessAll();
    CQmGameObject::UpdateBodies();
    Kernel().DeleteFinishedParticleObjects();
    Kernel().AdvanceFXFrame();
    StepPhysics();
}

void UpdateGame()
{
    StepGameState();
    ProcessDebugInput();
    CQmInterfaceManager::GetInstance()->Update();
    if (IsPaused())
        return;
    if (CQmInput::GetInstance()->IsGameInput()) {
        UpdateStage();
        ++World().m_nFrameCount;   // the stage's time stands still with it, or its recording would not replay
    } else if (CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0)) {
        pCamera->Process();
        pCamera->PostProcess();
        pCamera->ShowWhileStill();
    }
}

// The frame

static void DrawDebugPasses()
{
    const CQmGameData& data = g_QMGameData;
    const bool bAsked = data.bShowCollisionMesh || data.bShowNavigationMesh || data.bDebugRenderBaseObject || data.bDebugRenderTroopObject;
    if (!bAsked || !CQmWorld::GetInstance()->m_bLoaded)
        return;
    const CQmDebugDrawing drawing;
    CQmWorld::GetInstance()->DebugRender();
    if (data.bDebugRenderBaseObject)
        CQmBaseObject::DebugRenderAll();
    if (data.bDebugRenderTroopObject)
        CQmTroopObject::DebugRenderAll();
}

/// In a window of another shape the picture keeps its own.
static RECT GetPicturePlace()
{
    RECT client;
    if (!GetClientRect(Kernel().GetDevice()->GetPresentParameters().hDeviceWindow, &client))
        return {0, 0, WIDTH, HEIGHT};   // there is no screen
    const float fScale = std::min(float(client.right) / WIDTH, float(client.bottom) / HEIGHT);
    const LONG nWidth = std::lround(WIDTH * fScale), nHeight = std::lround(HEIGHT * fScale);
    const LONG nLeft = (client.right - nWidth) / 2, nTop = (client.bottom - nHeight) / 2;
    return {nLeft, nTop, nLeft + nWidth, nTop + nHeight};
}

static void DrawFrame()
{
    const bool bInStage = CQmWorld::GetInstance()->m_bLoaded;
    C3DDevice& device = *Kernel().GetDevice();
    device.Clear(0xFF000000, 1, 0);
    CQmInterfaceManager::GetInstance()->PreRender();
    if (bInStage && !CQmWorld::GetInstance()->m_bLoaded)
        return;   // a menu ended the stage: its last picture stays, or the gauges would stand on black
    CTwDebugConsole::GetInstance()->Render();
    CQmWorld::GetInstance()->PreRender();
    CQmBaseObject::RenderAll();
    Kernel().CountFrame();   // not RenderFrame: links and physics go on in the updates
    Kernel().UpdateFrame();
    Kernel().PhysicsStep();
    Kernel().Render();
    DrawDebugPasses();
    const RECT place = GetPicturePlace();
    device.Present(&place);
}

void RenderGame()
{
    const bool bLate = g_FrameTimer.IsLate(), bLoadsNext = g_QMGameData.nGameState == GAME_STATE_STAGE_START;
    RenderGame(bLate && !bLoadsNext);   // the picture before a stage loads stands for long
    g_FrameTimer.WaitForNextFrame();
}

void RenderGame(bool bLate)
{
    if (Kernel().IsInitialized()) {
        if (g_pFXManager) {
            g_pFXManager->Update();
            g_pFXManager->Render();
        }
        if (!bLate)
            DrawFrame();
        Kernel().ClearUI();
    }
    Kernel().ResetDeviceStates();
}
