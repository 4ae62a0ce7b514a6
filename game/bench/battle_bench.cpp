// battle_bench [FOLDER [MOMENT ...]]: the battle at fixed moments, at 1280 x 720: what a frame of it costs, and a picture of each
// in the folder, unless its name is "-". The moments "2000" and "5000" are battles of that many. Started in run/.
#include "armies.h"
#include "../../engine/bench/withoutdriver.h"
#include "3ddevice.h"
#include "QmCameraObject.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmGameState.h"
#include "QmInterfaceManager.h"
#include "QmUtility.h"
#include "d3d9window.h"
#include "d3dx9.h"
#include "d3dx9image.h"
#include "twkernel.h"
#include "twobject.h"
#include "twphysicsmgr.h"
#include "winkeys.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <string>
#include <sys/resource.h>

namespace {

constexpr int WIDTH = 1280, HEIGHT = 720;
const HWND WINDOW = reinterpret_cast<HWND>(1);

struct Moment
{
    const char* szName;
    int nUpdate;                 // since the stage began
    const char* szTroop;         // whose first unit the two places are measured from; "": from the ground at x, z
    float fEye[3], fTarget[3];   // both 0: the player's own camera
    int nKey = 0;                // pressed a third of a second before
};
const Moment MOMENTS[] = {
    {"opening", 200, "", {}, {}},
    {"ford", 700, "", {13500, 500, 13000}, {12300, 60, 9000}},
    {"start", 1000, "", {}, {}},
    {"hero", 1010, "Player", {90, 170, 260}, {0, 110, 0}},
    {"face", 1012, "Player", {70, 175, 170}, {0, 160, 0}},
    {"company", 1020, "Company", {-500, 260, 900}, {300, 80, -100}},
    {"soldier", 1022, "Company", {60, 170, 220}, {0, 120, 0}},
    {"raider", 1024, "Vanguard", {60, 170, -220}, {0, 120, 0}},
    {"distant", 1026, "Company", {-1000, 900, -4900}, {300, 80, 0}},
    {"gate", 1030, "", {16300, 500, 12900}, {17000, 250, 15500}},
    {"river", 1040, "", {9300, 130, 10300}, {8200, -60, 12000}},
    {"meadow", 1042, "", {10000, 130, 6000}, {10600, 60, 7500}, 'K'},
    {"blow", 1100, "Player", {-260, 200, -330}, {0, 120, 0}, 'J'},   // the step before frees him from his pose at ease
    {"melee", 2700, "Company", {-350, 260, -700}, {100, 80, 200}},
    {"battle", 2720, "Company", {0, 700, -2200}, {0, 100, 0}},
    {"dusk", 2760, "Company", {-700, 300, -1000}, {300, 100, 600}},
};

D3DXVECTOR3 GetPlace(const Moment& moment, const float (&pPlace)[3])
{
    D3DXVECTOR3 base(0, 0, 0);
    if (*moment.szTroop) {
        const CQmTroopObject* pTroop = ToTroop(CQmWorld::GetInstance()->GetTroopByName(moment.szTroop));
        const CQmGameObject* pUnit =
            std::string(moment.szTroop) == "Player" ? ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0)) : ToUnit(pTroop->GetUnit(0));
        base = pUnit->m_Cross.GetPosition();
    } else {
        base.y = Kernel().GetWorldHeight(pPlace[0], pPlace[2]);
    }
    return base + D3DXVECTOR3(pPlace[0], pPlace[1], pPlace[2]);
}

void PlaceCamera(const Moment& moment)
{
    if (moment.fEye[1] == 0)
        return;
    const D3DXVECTOR3 eye = GetPlace(moment, moment.fEye), target = GetPlace(moment, moment.fTarget), up(0, 1, 0);
    D3DXMATRIX view, frame;
    D3DXMatrixLookAtLH(&view, &eye, &target, &up);
    D3DXMatrixInverse(&frame, nullptr, &view);
    Kernel().GetObject(CQmWorld::GetInstance()->GetPlayerCamera(0))->SetObjectMatrix(&frame);
}

/// As the game does with frames that come too late to be drawn.
void Update()
{
    UpdateGame();
    g_pFXManager->Update();
    g_pFXManager->Render();
}

void Draw(const Moment& moment)
{
    Kernel().GetDevice()->Clear(0xFF000000, 1, 0);
    CQmInterfaceManager::GetInstance()->PreRender();
    CQmWorld::GetInstance()->PreRender();
    CQmBaseObject::RenderAll();
    PlaceCamera(moment);
    Kernel().ShowFrame();
    Kernel().ClearUI();
}

/// Milliseconds of processor time: of this thread, or of all.
double GetTime(int nWho)
{
    rusage usage;
    getrusage(nWho, &usage);
    const auto toMs = [](const timeval& time) { return double(time.tv_sec) * 1000 + double(time.tv_usec) / 1000; };
    return toMs(usage.ru_utime) + toMs(usage.ru_stime);
}

void SavePicture(const std::string& name)
{
    D3DXImage image;
    image.format = D3DFMT_A8R8G8B8;
    image.kind = D3DRTYPE_TEXTURE;
    image.width = WIDTH;
    image.height = HEIGHT;
    image.depth = image.levels = 1;
    image.Allocate();
    auto* pPixels = reinterpret_cast<DWORD*>(image.data.data());
    D3DReadWindow(WINDOW, {0, 0, WIDTH, HEIGHT}, pPixels, WIDTH * 4);
    std::for_each(pPixels, pPixels + WIDTH * HEIGHT, [](DWORD& nPixel) { nPixel |= 0xFF000000; });
    std::vector<BYTE> bytes;
    D3DXWriteImage(image, D3DXIFF_PNG, bytes);
    std::ofstream(name, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

void StartStage()
{
    constexpr int nSeed = 1;
    SetRandomSeed(nSeed);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    UpdateGame();
}

struct Armies
{
    Moment moment;
    int nColumns, nRows;   // of troops
    float x, z;            // of the first one
    float fApart;
};
const Armies ARMIES[] = {
    {{"2000", 0, "", {9500, 1700, 1600}, {9500, 0, 6000}}, 10, 10, 7800, 4700, 450},
    {{"5000", 0, "", {9500, 4800, -1400}, {9500, 0, 5600}}, 18, 14, 6200, 3100, 380},
};

/// Troops of 20 on the meadow, each beside enemies.
void PlaceArmies(const Armies& armies)
{
    SwitchOffTroops();
    for (int nRow = 0; nRow < armies.nRows; ++nRow)
        for (int nColumn = 0; nColumn < armies.nColumns; ++nColumn)
            AddInfantry(armies.x + float(nColumn) * armies.fApart, armies.z + float(nRow) * armies.fApart, (nColumn + nRow) % 2, 1);
}

/// Eleven seconds into their fight.
void MeasureArmies(const Armies& armies, const std::string& picture)
{
    constexpr int nUpdates = 660, nFrames = 20;
    const Moment& moment = armies.moment;
    StartStage();
    PlaceArmies(armies);
    for (int i = 0; i < nUpdates; ++i) {
        Update();
        if (nUpdates - i < 200 && i % 8 == 0)
            Draw(moment);
    }
    Draw(moment);
    const UINT nBefore = D3DGetCounters().draws;
    Draw(moment);
    const UINT nDraws = D3DGetCounters().draws - nBefore;
    if (!picture.empty())
        SavePicture(picture);
    double fBest = 1e9;
    const WithoutDriver withoutDriver;
    for (int i = 0; i < nFrames; ++i) {
        Update();   // as in a battle, where each frame finds other poses, and its data pushed out of the cache
        const double fStart = GetOwnMilliseconds();
        Draw(moment);
        fBest = std::min(fBest, GetOwnMilliseconds() - fStart);
    }
    std::printf("battle_%s_frame %.1f ms without the driver (%u draws)\n", moment.szName, fBest, nDraws);
}

}

int main(int argc, char** argv)
{
    constexpr int nFrames = 5;
    const auto isNamed = [&](const std::string& name) { return argc < 3 || std::find(argv + 2, argv + argc, name) != argv + argc; };
    const auto isWanted = [&](const Moment& moment) { return isNamed(moment.szName); };
    const auto getPicture = [&](const std::string& name) {
        return argc > 1 && std::string(argv[1]) != "-" ? std::string(argv[1]) + "/" + name + ".png" : "";
    };
    D3DSetWindowHost(nullptr);   // the window is a picture only
    const CQmGame game(WINDOW, false);
    g_QMGameData.nGameState = GAME_STATE_MENU;
    SetInputActive(true);
    StartStage();
    for (const Moment& moment : MOMENTS) {
        if (std::none_of(&moment, std::end(MOMENTS), isWanted))
            break;
        while (GetFrameCount() < moment.nUpdate) {
            const int nRest = moment.nUpdate - GetFrameCount();
            if (moment.nKey)
                SetKeyDown(moment.nKey, nRest == 20);
            Update();
            if (isWanted(moment) && nRest < 200 && nRest % 8 == 0)   // particles live on drawn frames
                Draw(moment);
        }
        if (!isWanted(moment))
            continue;
        if (std::string(moment.szName) == "dusk") {
            CQmWorld::GetInstance()->SetFog(2, 1);
            Update();
        }
        Draw(moment);   // what is drawn for the first time is made ready
        Draw(moment);
        const double fAll = GetTime(RUSAGE_SELF), fOwn = GetTime(RUSAGE_THREAD);
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < nFrames; ++i)
            Draw(moment);
        const double fTime = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        std::printf("frame_%s %.1f ms (%.1f of all processors, %.1f of the drawing thread)\n", moment.szName, fTime / nFrames,
                    (GetTime(RUSAGE_SELF) - fAll) / nFrames, (GetTime(RUSAGE_THREAD) - fOwn) / nFrames);
        if (const std::string picture = getPicture(moment.szName); !picture.empty())
            SavePicture(picture);
    }
    for (const Armies& armies : ARMIES)
        if (isWanted(armies.moment))
            MeasureArmies(armies, getPicture(armies.moment.szName));
}
