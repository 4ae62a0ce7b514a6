#include "QmInput.h"

#include "QmBaseObject.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmUtility.h"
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

namespace {

constexpr LONG stickEnd = 32767, deadZone = 12800;
constexpr int DeviceButton[] = {0, 1, 2, 3, 8, 9, 12, 14, 13, 15, 6, 7, 10, 11, 4, 5};   // of each game button

// A recording: a header of 32-bit numbers, whose texts are stored as numbers too, then the events.
constexpr int recordingMark = 10, textSize = 256;
constexpr char versionText[] = "Input Save File Version 0.1";
constexpr int placeOfCount = 4;
constexpr DWORD eventSize = 5 * sizeof(int);

std::string GetRecordingPath(const char* szFile)
{
    return CTwKernel::GetInstance()->GetFullName((std::string("input\\") + szFile).c_str());
}

/// The keys that stand in for a missing second pad.
DIJOYSTATE2 ReadKeyboard()
{
    const auto axis = [](int nNegative, int nPositive) { return (WasKeyDown(nPositive) - WasKeyDown(nNegative)) * stickEnd; };
    DIJOYSTATE2 state{};
    state.lX = axis('A', 'D');
    state.lY = axis('W', 'S');
    state.lZ = axis(VK_LEFT, VK_RIGHT);
    state.lRz = axis(VK_UP, VK_DOWN);
    constexpr int keys[] = {VK_END, VK_NEXT, VK_HOME, VK_PRIOR};
    for (size_t i = 0; i < std::size(keys); i++)
        state.rgbButtons[i] = WasKeyDown(keys[i]) ? 0x80 : 0;
    return state;
}

}

CQmInput::CQmInput() = default;
CQmInput::~CQmInput() = default;

void CQmInput::Init(HWND)
{
    for (int pad = 0; pad < pads; pad++)
        m_Pad[pad].pDevice = OpenGamePad(pad);
    if (!m_Pad[1].pDevice)
        TwDebugPrint("Joystick not found.\n");
}

void CQmInput::Update()
{
    if (m_bReplay)
        Replay();
    else
        Poll();
}

void CQmInput::Poll()
{
    if (!m_Pad[0].pDevice)
        return;
    m_Pad[1].pDevice = OpenGamePad(1);   // it may have come or gone
    const bool keysAreSecond = !m_Pad[1].pDevice && ToObject(m_Pad[1].hOwner) && !IsPaused();
    const bool typing = CTwDebugConsole::GetInstance()->IsVisible();   // then the keys are letters, but for the one that ends it
    for (int pad = 0; pad < pads; pad++) {
        DIJOYSTATE2 state{};
        if (IDirectInputDevice8* pDevice = m_Pad[pad].pDevice) {
            pDevice->Poll();
            if (pad != 0 || !keysAreSecond || HasController(0))   // a player whose controller went waits for it
                pDevice->GetDeviceState(sizeof state, &state);
        } else {
            state = ReadKeyboard();
        }
        const bool console = state.rgbButtons[DeviceButton[BUTTON_CONSOLE]] != 0;
        if (typing)
            state = {};
        for (int button = 0; button < buttons; button++)
            SetButton(pad, button, button == BUTTON_CONSOLE ? console : state.rgbButtons[DeviceButton[button]] != 0);
        SetStick(pad, 0, {state.lX, -state.lY});
        SetStick(pad, 1, {state.lZ, -state.lRz});
    }
}

void CQmInput::SetButton(int nPad, int nButton, bool bDown)
{
    int& held = m_Pad[nPad].nHeld[nButton];
    if (bDown) {
        if (++held == 1)
            OnEvent(nPad, nButton, {});
    } else if (held != 0) {
        OnEvent(nPad, nButton | INPUT_RELEASED, {});
        held = 0;
    }
}

void CQmInput::SetStick(int nPad, int nStick, POINT position)
{
    Pad& pad = m_Pad[nPad];
    int& held = pad.nHeld[buttons + nStick];
    const int event = INPUT_STICK_LEFT + nStick;
    if (std::abs(position.x) > deadZone || std::abs(position.y) > deadZone) {
        held++;
        pad.Stick[nStick] = position;
        OnEvent(nPad, event, position);
    } else if (held != 0) {
        OnEvent(nPad, event | INPUT_RELEASED, {});
        held = 0;
        pad.Stick[nStick] = {};
    }
}

/// What is held now counts as pressed anew.
void CQmInput::PutAtRest()
{
    for (Pad& pad : m_Pad) {
        std::fill(std::begin(pad.nHeld), std::end(pad.nHeld), 0);
        std::fill(std::begin(pad.Stick), std::end(pad.Stick), POINT{});
        std::fill(std::begin(pad.bTold), std::end(pad.bTold), false);
    }
}

int CQmInput::GetButton(int nPad, int nButton)
{
    if (nButton < 0 || nButton >= buttons + sticks || nPad >= pads)
        return 0;
    return nPad >= 0 ? m_Pad[nPad].nHeld[nButton] : std::max(m_Pad[0].nHeld[nButton], m_Pad[1].nHeld[nButton]);
}

bool CQmInput::IsButtonDown(int nPad, int nButton) { return GetButton(nPad, nButton) > 0; }

POINT CQmInput::GetStick(int nPad, int nStick) { return m_Pad[std::clamp(nPad, 0, pads - 1)].Stick[nStick]; }

void CQmInput::SetPadOwner(int nPad, const CSmartPtr& hObject)
{
    if (nPad >= 0 && nPad < pads)
        m_Pad[nPad].hOwner = hObject;
}

void CQmInput::ClearPadOwners()
{
    for (Pad& pad : m_Pad)
        pad.hOwner = {};
}

/// What is pressed in a pause is meant for the menu, and so is its release; a recording holds neither, nor does its replay pause.
void CQmInput::OnEvent(int nPad, int nID, POINT data)
{
    const bool released = (nID & INPUT_RELEASED) != 0;
    bool& told = m_Pad[nPad].bTold[nID & ~INPUT_RELEASED];
    if (released ? !told : IsPaused())
        return;
    told = !released;
    const INPUT_EVENT event{GetFrameCount(), nPad, nID, {int(data.x), int(data.y)}};
    if (m_pRecording)
        Record(event);
    if (!m_bGameInput || m_bLock[INPUT_LOCK_LETTER_BOX] || m_bLock[INPUT_LOCK_HOOK])
        return;
    if (CQmBaseObject* pOwner = ToObject(m_Pad[nPad].hOwner))
        pOwner->ProcessMessage(nID, intptr_t(event.nData), 0, 0);
}

// Recordings

void CQmInput::StartRecording()
{
    SYSTEMTIME now;
    GetSystemTime(&now);
    char szFile[32];
    snprintf(szFile, sizeof szFile, "%02d_%02d_%02d_%02d.inp", now.wMonth, now.wDay, now.wHour, now.wMinute);
    auto pStream = std::make_unique<CTwFileStream>(GetRecordingPath(szFile).c_str(), 4);
    if (!pStream->IsValid()) {
        TwConsolePrint("The input cannot be recorded in input\\%s.", szFile);
        return;
    }
    char texts[2][textSize] = {};
    strcpy(texts[0], g_QMGameData.szMapName);
    strcpy(texts[1], versionText);
    for (const int value : {recordingMark, 0, g_QMGameData.nPlayerCount, int(GetRandomSeed())})
        pStream->WriteValue(value);
    pStream->Write(texts, sizeof texts, sizeof(int));
    m_pRecording = std::move(pStream);
    m_nRecorded = 0;
    m_Events.clear();
    PutAtRest();
}

/// The event first: then the count is true at any time, whatever ends the program.
void CQmInput::Record(const INPUT_EVENT& event)
{
    m_pRecording->Seek(0, 2);
    m_pRecording->Write(&event, eventSize, sizeof(int));
    m_pRecording->Seek(placeOfCount, 0);
    m_pRecording->WriteValue(++m_nRecorded);
}

void CQmInput::Release() { m_pRecording.reset(); }

void CQmInput::StartReplay(const char* szFile)
{
    CTwFileStream stream(GetRecordingPath(szFile).c_str(), 1);
    if (!stream.IsValid())
        return;
    int mark = 0, count = 0, players = 0, seed = 0;
    char texts[2][textSize];
    const bool complete = stream.ReadValue(mark) && stream.ReadValue(count) && stream.ReadValue(players) && stream.ReadValue(seed) &&
                          stream.Read(texts, sizeof texts, sizeof(int)) == sizeof texts;
    if (!complete || players < 1 || players > pads || count < 0 || DWORD(count) > stream.GetLeft() / eventSize ||
        strnlen(texts[0], textSize) >= sizeof g_QMGameData.szMapName) {
        TwConsolePrint("input\\%s is no recording, or a damaged one.", szFile);
        return;
    }
    std::vector<INPUT_EVENT> events(count);
    stream.Read(events.data(), DWORD(count) * eventSize, sizeof(int));
    std::erase_if(events, [](const INPUT_EVENT& event) {
        const int id = event.nID & ~INPUT_RELEASED;
        return event.nPad < 0 || event.nPad >= pads || id >= buttons + sticks;
    });
    Release();
    PutAtRest();
    m_Events = std::move(events);
    m_nCursor = 0;
    m_bReplay = true;
    g_QMGameData.bRecordInput = false;
    g_QMGameData.nPlayerCount = players;
    g_QMGameData.nReplaySeed = seed;
    SetGameState(GAME_STATE_STAGE_START, intptr_t(texts[0]));
}

/// Held buttons go on by themselves; a stick that is out reports itself in each update.
void CQmInput::Replay()
{
    for (Pad& pad : m_Pad)
        for (int button = 0; button < buttons; button++)
            pad.nHeld[button] += pad.nHeld[button] != 0;
    for (; m_nCursor < m_Events.size() && m_Events[m_nCursor].nUpdate <= GetFrameCount(); m_nCursor++)
        if (m_Events[m_nCursor].nUpdate == GetFrameCount())
            Repeat(m_Events[m_nCursor]);
    m_bReplay = m_nCursor < m_Events.size();
}

void CQmInput::Repeat(const INPUT_EVENT& event)
{
    const int number = event.nID & ~INPUT_RELEASED;
    const bool released = number != event.nID;
    if (number < buttons)
        SetButton(event.nPad, number, !released);
    else
        SetStick(event.nPad, number - buttons, released ? POINT{} : POINT{event.nData[0], event.nData[1]});
}
