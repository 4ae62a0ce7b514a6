#include "QmInput.h"

#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmGameState.h"
#include "QmInterfaceManager.h"
#include "QmMenuManager.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "dinput.h"
#include "twdebugconsole.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twkernel.h"
#include "winkeys.h"
#include "wintime.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

namespace {

constexpr LONG STICK_END = 32767, DEAD_ZONE = 12800;
constexpr int DEVICE_BUTTON[] = {0, 1, 2, 3, 8, 9, 12, 14, 13, 15, 6, 7, 10, 11, 4, 5};   // of each game button

// A recording: a header of 32-bit numbers, whose texts are stored as numbers too, then the events.
constexpr int RECORDING_MARK = 10, TEXT_SIZE = 256;
constexpr char VERSION_TEXT[] = "Input Save File Version 0.1";
constexpr int PLACE_OF_COUNT = 4;
constexpr DWORD EVENT_SIZE = 5 * sizeof(int);

CQmStageInput& Stage() { return World().m_Input; }

std::string GetRecordingPath(const char* szFile) { return Kernel().GetFullName((std::string("input\\") + szFile).c_str()); }

/// The minute, and a number if another battle began in it.
std::string NameRecording()
{
    SYSTEMTIME now;
    GetSystemTime(&now);
    char szMinute[32];
    snprintf(szMinute, sizeof szMinute, "%02d_%02d_%02d_%02d", now.wMonth, now.wDay, now.wHour, now.wMinute);
    std::string file = std::string(szMinute) + ".inp";
    for (int i = 2; CTwFileStream(GetRecordingPath(file.c_str()).c_str()).IsValid(); ++i)
        file = szMinute + ("_" + std::to_string(i)) + ".inp";
    return file;
}

/// The keys that stand in for a missing second pad. With them any player can pause, whatever became of the controllers.
DIJOYSTATE2 ReadKeyboard()
{
    const auto axis = [](int nNegative, int nPositive) { return (WasKeyDown(nPositive) - WasKeyDown(nNegative)) * STICK_END; };
    DIJOYSTATE2 state{};
    state.lX = axis('A', 'D');
    state.lY = axis('W', 'S');
    state.lZ = axis(VK_LEFT, VK_RIGHT);
    state.lRz = axis(VK_UP, VK_DOWN);
    constexpr int keys[] = {VK_END, VK_NEXT, VK_HOME, VK_PRIOR};
    for (size_t i = 0; i < std::size(keys); ++i)
        state.rgbButtons[i] = WasKeyDown(keys[i]) ? 0x80 : 0;
    state.rgbButtons[DEVICE_BUTTON[BUTTON_PAUSE]] = WasKeyDown('R') ? 0x80 : 0;
    return state;
}

}

CQmInput::CQmInput() = default;
CQmInput::~CQmInput() = default;

void CQmInput::Init(HWND)
{
    for (int nPad = 0; nPad < PADS; ++nPad)
        m_Pad[nPad].pDevice = OpenGamePad(nPad);
    if (!m_Pad[1].pDevice)
        TwTrace("Joystick not found.\n");
}

void CQmInput::Update()
{
    if (m_bReplay && IsListAsked()) {
        m_bReplay = false;
        PressAsStage();
    }
    if (m_bReplay && !IsStageStill())
        Replay();
    else
        Poll();
    StopInFilm();
    ForgetKeyPresses();   // also those that were for nobody
}

/// The first list opens at any time. It ends a replay, whose buttons would choose in it.
bool CQmInput::IsListAsked() const
{
    DIJOYSTATE2 state{};
    if (IDirectInputDevice8* pDevice = m_Pad[0].pDevice) {
        pDevice->Poll();
        pDevice->GetDeviceState(sizeof state, &state);
    }
    return state.rgbButtons[DEVICE_BUTTON[BUTTON_DEBUG_MENU]] != 0 && !CTwDebugConsole::GetInstance()->IsVisible();
}

void CQmInput::Poll()
{
    if (!m_Pad[0].pDevice)
        return;
    m_Pad[1].pDevice = OpenGamePad(1);   // it may have come or gone
    Stage().bKeysAreSecond = ToObject(Stage().Pad[1].hOwner) && (Stage().bKeysAreSecond || HasController(0));
    CountStageUpdate();
    const bool bTyping = CTwDebugConsole::GetInstance()->IsVisible();   // then keys are text, except the one that closes the console
    for (int nPad = 0; nPad < PADS; ++nPad) {
        DIJOYSTATE2 state{};
        if (IDirectInputDevice8* pDevice = m_Pad[nPad].pDevice) {
            pDevice->Poll();
            if (HasController(nPad) || MayUseKeys(nPad))
                pDevice->GetDeviceState(sizeof state, &state);
        } else if (MayUseKeys(nPad)) {
            state = ReadKeyboard();
        }
        const bool bConsole = state.rgbButtons[DEVICE_BUTTON[BUTTON_CONSOLE]] != 0;
        if (bTyping)
            state = {};
        for (int nButton = 0; nButton < PAD_BUTTONS; ++nButton)
            SetButton(nPad, nButton, nButton == BUTTON_CONSOLE ? bConsole : state.rgbButtons[DEVICE_BUTTON[nButton]] != 0);
        SetStick(nPad, 0, {state.lX, -state.lY});
        SetStick(nPad, 1, {state.lZ, -state.lRz});
    }
}

bool CQmInput::IsPlaying(int nPad) const
{
    CQmGameObject* pHero = ToUnit(World().GetPlayerHandle(nPad));
    return ToObject(Stage().Pad[nPad].hOwner) && !(pHero && pHero->IsDead());
}

/// Who of two has the keys. They are of no use to the fallen.
int CQmInput::GetKeyPlayer() const
{
    const int nPlayer = Stage().bKeysAreSecond && !HasController(1) ? 1 : 0, nOther = 1 - nPlayer;
    return !IsPlaying(nPlayer) && IsPlaying(nOther) && !HasController(nOther) ? nOther : nPlayer;
}

/// Menus, the free camera and the console take the keys from both.
bool CQmInput::MayUseKeys(int nPad) const
{
    return !ToObject(Stage().Pad[1].hOwner) || IsForMenus() || CTwDebugConsole::GetInstance()->IsVisible() || nPad == GetKeyPlayer();
}

/// The first player opens pages also when he has fallen. They name the keys by which the second one plays then.
PAD_KIND CQmInput::GetPadKind(int nPad) const
{
    if (HasController(nPad))
        return PAD_CONTROLLER;
    const bool bBesideController = nPad == 1 && (Stage().bKeysAreSecond || HasController(0));
    return bBesideController || GetKeyPlayer() == 1 ? PAD_SECOND_KEYBOARD : PAD_KEYBOARD;
}

void CQmInput::SetButton(int nPad, int nButton, bool bDown)
{
    int& nHeld = m_Pad[nPad].Now.nHeld[nButton];
    const bool bWasDown = nHeld != 0;
    nHeld = bDown ? nHeld + 1 : 0;
    if (bDown != bWasDown)
        OnEvent(nPad, bDown ? nButton : nButton | INPUT_RELEASED, {});
}

void CQmInput::SetStick(int nPad, int nStick, POINT position)
{
    PAD_STATE& now = m_Pad[nPad].Now;
    int& nHeld = now.nHeld[PAD_BUTTONS + nStick];
    const bool bOut = std::abs(position.x) > DEAD_ZONE || std::abs(position.y) > DEAD_ZONE, bWasOut = nHeld != 0;
    nHeld = bOut ? nHeld + 1 : 0;
    now.Stick[nStick] = bOut ? position : POINT{};
    if (bOut || bWasOut)
        OnEvent(nPad, bOut ? INPUT_STICK_LEFT + nStick : (INPUT_STICK_LEFT + nStick) | INPUT_RELEASED, now.Stick[nStick]);
}

void CQmInput::SetGameInput(bool bOn) { Stage().bOn = bOn; }
bool CQmInput::IsGameInput() const { return Stage().bOn; }
void CQmInput::SetLock(int nLock, bool bOn) { Stage().bLock[nLock] = bOn; }
bool CQmInput::IsLocked(int nLock) const { return Stage().bLock[nLock]; }

bool CQmInput::IsForMenus() const
{
    return IsStageStill() || CQmInterfaceManager::GetInstance()->GetMenuManager()->HasScreen(SCREEN_DEBUG);
}

const PAD_STATE& CQmInput::GetState(int nPad, bool bForMenus) const { return bForMenus ? m_Pad[nPad].Now : Stage().Pad[nPad].State; }

int CQmInput::GetHeld(int nPad, int nButton, bool bForMenus) const
{
    if (nButton < 0 || nButton >= PAD_BUTTONS + PAD_STICKS || nPad >= PADS)
        return 0;
    const auto held = [=, this](int n) { return GetState(n, bForMenus).nHeld[nButton]; };
    return nPad >= 0 ? held(nPad) : std::max(held(0), held(1));
}

int CQmInput::GetButton(int nPad, int nButton) const { return GetHeld(nPad, nButton, IsStageStill()); }

bool CQmInput::IsButtonDown(int nPad, int nButton) const { return GetButton(nPad, nButton) > 0; }

POINT CQmInput::GetStick(int nPad, int nStick) const { return GetState(std::clamp(nPad, 0, PADS - 1), IsStageStill()).Stick[nStick]; }

int CQmInput::GetMenuButton(int nPad, int nButton) const { return GetHeld(nPad, nButton, true); }

POINT CQmInput::GetMenuStick(int nPad, int nStick) const { return m_Pad[std::clamp(nPad, 0, PADS - 1)].Now.Stick[nStick]; }

void CQmInput::SetPadOwner(int nPad, const CSmartPtr& hObject)
{
    if (nPad >= 0 && nPad < PADS)
        Stage().Pad[nPad].hOwner = hObject;
}

/// Counts the updates of the stage, by which recordings tell time: once each, however often the pads are read while it pauses.
void CQmInput::CountStageUpdate()
{
    if (Stage().nUpdate == GetFrameCount())
        return;
    Stage().nUpdate = GetFrameCount();
    for (auto& pad : Stage().Pad)
        for (int& nHeld : pad.State.nHeld)
            nHeld += nHeld != 0;
}

/// What is pressed for a menu or the free camera is not meant for the stage, and neither is its release: a recording holds neither,
/// nor does its replay open menus. A stick that is held when the first list opens goes back to rest for the stage, which plays on.
void CQmInput::OnEvent(int nPad, int nID, POINT data)
{
    if (m_bReplay)   // whose stage waits while its viewer flies the camera
        return;
    const bool bReleased = (nID & INPUT_RELEASED) != 0, bTold = Stage().Pad[nPad].State.nHeld[nID & ~INPUT_RELEASED] != 0;
    if (!bTold && (bReleased || IsForMenus()))
        return;
    if (!bReleased && IsForMenus()) {
        if (IsStageStill())
            return;
        nID |= INPUT_RELEASED;
        data = {};
    }
    const INPUT_EVENT event{GetFrameCount(), nPad, nID, {int(data.x), int(data.y)}};
    if (m_pRecording)
        Record(event);
    Deliver(event);
}

void CQmInput::Deliver(const INPUT_EVENT& event)
{
    if (event.nID == INPUT_EDITOR) {
        Stage().bEditsReplayed = true;
        EditCamera(event.nData[0] != 0);
        return;
    }
    auto& pad = Stage().Pad[event.nPad];
    const int nNumber = event.nID & ~INPUT_RELEASED;
    int& nHeld = pad.State.nHeld[nNumber];
    nHeld = event.nID & INPUT_RELEASED ? 0 : std::max(nHeld, 1);
    if (nNumber >= PAD_BUTTONS)
        pad.State.Stick[nNumber - PAD_BUTTONS] = {event.nData[0], event.nData[1]};
    if ((IsGameInput() && !IsFilm()) || (pad.bOwnerMoves && event.nID == (INPUT_STICK_LEFT | INPUT_RELEASED)))
        Tell(event.nPad, event.nID, event.nData);
}

bool CQmInput::IsFilm() const
{
    const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    return IsLocked(INPUT_LOCK_LETTER_BOX) || IsLocked(INPUT_LOCK_HOOK) || (pCamera && pCamera->IsEventControlled());
}

/// Who runs when a film begins stands still in it, even if his player doesn't let go.
void CQmInput::StopInFilm()
{
    constexpr int rest[2] = {};
    for (int nPad = 0; nPad < PADS; ++nPad)
        if (Stage().Pad[nPad].bOwnerMoves && IsFilm())
            Tell(nPad, INPUT_STICK_LEFT | INPUT_RELEASED, rest);
}

void CQmInput::Tell(int nPad, int nID, const int* pData)
{
    auto& pad = Stage().Pad[nPad];
    if ((nID & ~INPUT_RELEASED) == INPUT_STICK_LEFT)
        pad.bOwnerMoves = !(nID & INPUT_RELEASED);
    if (CQmBaseObject* pOwner = ToObject(pad.hOwner))
        pOwner->ProcessMessage(nID, intptr_t(pData), 0, 0);
}

// Recordings

void CQmInput::StartStage()
{
    m_bReplay = std::exchange(m_bReplayAsked, false);
    if (!m_bReplay)
        m_Texts.clear();
    if (g_QMGameData.bRecordInput)
        StartRecording();
}

/// Writes all events of the stage that starts into a new file.
void CQmInput::StartRecording()
{
    const std::string file = NameRecording();
    auto pStream = std::make_unique<CTwFileStream>(GetRecordingPath(file.c_str()).c_str(), CTwFileStream::WRITE);
    if (!pStream->IsValid()) {
        TwConsolePrint("The input cannot be recorded in input\\%s.", file.c_str());
        return;
    }
    char szTexts[2][TEXT_SIZE] = {};
    strcpy(szTexts[0], g_QMGameData.szMapName);
    strcpy(szTexts[1], VERSION_TEXT);
    for (const int nValue : {RECORDING_MARK, 0, g_QMGameData.nPlayerCount, int(GetRandomSeed())})
        pStream->WriteValue(nValue);
    pStream->Write(szTexts, sizeof szTexts, sizeof(int));
    m_pRecording = std::move(pStream);
    m_nRecorded = 0;
}

/// Writes the event before the count, so that the file is whole however the program ends.
void CQmInput::Record(const INPUT_EVENT& event)
{
    m_pRecording->Seek(0, 2);
    m_pRecording->Write(&event, EVENT_SIZE, sizeof(int));
    m_pRecording->Seek(PLACE_OF_COUNT, 0);
    if (!m_pRecording->HasFailed())
        m_pRecording->WriteValue(++m_nRecorded);
    if (!m_pRecording->HasFailed())
        m_pRecording->Seek(0, 2);
    if (!m_pRecording->HasFailed())
        return;
    TwConsolePrint("The recording of the input ends here: %s", GetErrorText(GetLastError()).c_str());
    Release();
    g_QMGameData.bRecordInput = false;
}

void CQmInput::Release()
{
    m_pRecording.reset();
    m_bReplay = false;
}

bool CQmInput::StartReplay(const char* szFile)
{
    CTwFileStream stream(GetRecordingPath(szFile).c_str());
    if (!stream.IsValid())
        return false;
    int nMark = 0, nCount = 0, nPlayers = 0, nSeed = 0;
    char szTexts[2][TEXT_SIZE];
    const bool bComplete = stream.GetLeft() >= 4 * sizeof(int) + sizeof szTexts && stream.ReadValue(nMark) && stream.ReadValue(nCount) &&
                           stream.ReadValue(nPlayers) && stream.ReadValue(nSeed) &&
                           stream.Read(szTexts, sizeof szTexts, sizeof(int)) == sizeof szTexts;
    if (!bComplete || nPlayers < 1 || nPlayers > PADS || nCount < 0 || DWORD(nCount) > stream.GetLeft() / EVENT_SIZE ||
        strnlen(szTexts[0], TEXT_SIZE) >= sizeof g_QMGameData.szMapName) {
        TwConsolePrint("input\\%s is no recording, or a damaged one.", szFile);
        return false;
    }
    std::vector<INPUT_EVENT> events(nCount);
    stream.Read(events.data(), DWORD(nCount) * EVENT_SIZE, sizeof(int));
    m_Texts.clear();
    std::copy_if(events.begin(), events.end(), std::back_inserter(m_Texts),
                 [](const INPUT_EVENT& event) { return event.nID == INPUT_TEXT; });
    std::erase_if(events, [](const INPUT_EVENT& event) {
        const int id = event.nID & ~INPUT_RELEASED;
        return event.nPad < 0 || event.nPad >= PADS || (id >= PAD_BUTTONS + PAD_STICKS && event.nID != INPUT_EDITOR);
    });
    m_Events = std::move(events);
    m_nCursor = 0;
    m_bReplayAsked = true;
    g_QMGameData.bRecordInput = false;
    g_QMGameData.nPlayerCount = nPlayers;
    g_QMGameData.nReplaySeed = nSeed;
    SetGameState(GAME_STATE_STAGE_START, intptr_t(szTexts[0]));
    return true;
}

int CQmInput::GetTextLength(int nText, int nLength)
{
    if (m_pRecording)
        Record({GetFrameCount(), 0, INPUT_TEXT, {nText, nLength}});
    const auto text = std::find_if(m_Texts.begin(), m_Texts.end(),
                                   [=](const INPUT_EVENT& event) { return event.nUpdate == GetFrameCount() && event.nData[0] == nText; });
    return text != m_Texts.end() ? text->nData[1] : nLength;
}

void CQmInput::EditCamera(bool bOpen)
{
    CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    if (!pCamera || pCamera->GetEditMode() == bOpen)
        return;
    if (m_pRecording)
        Record({GetFrameCount(), 0, INPUT_EDITOR, {bOpen}});
    pCamera->SetEditMode(bOpen);
}

void CQmInput::Replay()
{
    CountStageUpdate();
    for (; m_nCursor < m_Events.size() && m_Events[m_nCursor].nUpdate <= GetFrameCount(); ++m_nCursor)
        if (m_Events[m_nCursor].nUpdate == GetFrameCount())
            Deliver(m_Events[m_nCursor]);
    m_bReplay = m_nCursor < m_Events.size();
    PressAsStage();
}

/// Buttons that a recording held are released when the pads take over.
void CQmInput::PressAsStage()
{
    for (int nPad = 0; nPad < PADS; ++nPad)
        m_Pad[nPad].Now = Stage().Pad[nPad].State;
}
