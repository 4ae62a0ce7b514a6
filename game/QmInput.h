#pragma once

#include "SmartPtr.h"
#include "singleton.h"
#include "wintypes.h"

#include <memory>
#include <vector>

class CTwFileStream;
struct IDirectInputDevice8;

/// An input event has the number of its button, or one of these. The top bit is set when it is released or back at rest.
enum INPUT_EVENT_ID
{
    INPUT_STICK_LEFT = 16,
    INPUT_STICK_RIGHT = 17,
    // Only in recordings:
    INPUT_TEXT = 18,    // number and length of a text for which missions wait
    INPUT_EDITOR = 19   // whether the cameras' editor opens or closes
};
constexpr int INPUT_RELEASED = int(0x80000000);

enum INPUT_BUTTON
{
    BUTTON_CONFIRM = 0,
    BUTTON_BACK = 1,
    BUTTON_UP = 6,
    BUTTON_DOWN = 7,
    BUTTON_LEFT = 8,
    BUTTON_RIGHT = 9,
    BUTTON_DEBUG_MENU = 10,
    BUTTON_CONSOLE = 11,
    BUTTON_PAUSE = 12,
    BUTTON_COMMAND = 13,
    BUTTON_ZOOM_IN = 14,
    BUTTON_ZOOM_OUT = 15
};

enum INPUT_LOCK
{
    INPUT_LOCK_LETTER_BOX,
    INPUT_LOCK_HOOK
};

/// What a player plays with.
enum PAD_KIND
{
    PAD_CONTROLLER,
    PAD_KEYBOARD,
    PAD_SECOND_KEYBOARD   // the few keys that stand in for a second pad beside a controller
};

constexpr int PADS = 2, PAD_BUTTONS = 16, PAD_STICKS = 2;

/// What is held down on a pad.
struct PAD_STATE
{
    int nHeld[PAD_BUTTONS + PAD_STICKS] = {};   // updates; of a stick, out of its dead zone
    POINT Stick[PAD_STICKS] = {};
};

/// What the pads are to the stage that is played.
struct CQmStageInput
{
    struct
    {
        PAD_STATE State;   // as the stage knows it, and as a recording holds it
        CSmartPtr hOwner;
        bool bOwnerMoves = false;   // where the left stick points
    } Pad[PADS];
    bool bKeysAreSecond = false;   // since the first player had a controller; if it goes, he waits for it or for the keys
    bool bOn = true;               // off while the camera is free
    bool bLock[2] = {};            // by INPUT_LOCK
    bool bEditsReplayed = false;   // a recording had the cameras' editor open: its flights are not to be kept
    int nUpdate = -1;              // the last one that was counted
};

struct INPUT_EVENT
{
    int nUpdate;   // of the stage
    int nPad;
    int nID;
    int nData[2];   // of a stick: x, y; of a text: its number and length; of the editor: whether it opens
};

/// The players' pads. Their events go to the object that owns the pad; they can be recorded and replayed.
class CQmInput : public CSingleton<CQmInput>
{
public:
    CQmInput();
    ~CQmInput() override;

    void Init(HWND hWnd);
    void Update();   // once per update

    // Pad -1: both. The stage is not told what is pressed while it stands still or the first menu lies over it; menus are.
    int GetButton(int nPad, int nButton) const;   // updates it has been held; 0: up
    bool IsButtonDown(int nPad, int nButton) const;
    POINT GetStick(int nPad, int nStick) const;   // -32767 to 32767, y up
    int GetMenuButton(int nPad, int nButton) const;
    POINT GetMenuStick(int nPad, int nStick) const;
    bool HasPad(int nPad) const { return m_Pad[nPad].pDevice != nullptr; }
    PAD_KIND GetPadKind(int nPad) const;

    void SetPadOwner(int nPad, const CSmartPtr& hObject);

    /// Starts the stage of a recording in the folder "input", which then takes the place of the pads until one of the two ends.
    /// false: it is damaged, and nothing changes.
    bool StartReplay(const char* szFile);
    bool IsReplaying() const { return m_bReplay; }
    /// How long a text of the stage counts that begins now: as in the recording that is played, which may speak another language.
    int GetTextLength(int nText, int nLength);
    /// Opens or closes the editor of the first player's camera, which has his pad then. A replay does the same.
    void EditCamera(bool bOpen);
    void StartStage();   // with the replay that was asked for, or a new recording if they are on
    void Release();      // ends both

    /// Off while the free camera is on; the stage stands still then.
    void SetGameInput(bool bOn);
    bool IsGameInput() const;

    /// The missions show something, or wait for a button: nobody plays.
    bool IsFilm() const;

    /// No event reaches the pad owners while one is set.
    void SetLock(int nLock, bool bOn);
    bool IsLocked(int nLock) const;

private:
    struct Pad
    {
        IDirectInputDevice8* pDevice = nullptr;   // null: the keyboard stands in
        PAD_STATE Now;                            // as it is
    };

    bool IsForMenus() const;
    const PAD_STATE& GetState(int nPad, bool bForMenus) const;
    int GetHeld(int nPad, int nButton, bool bForMenus) const;
    void Poll();
    bool IsPlaying(int nPad) const;
    int GetKeyPlayer() const;
    bool MayUseKeys(int nPad) const;
    void SetButton(int nPad, int nButton, bool bDown);
    void SetStick(int nPad, int nStick, POINT position);

    void StartRecording();
    void CountStageUpdate();
    void OnEvent(int nPad, int nID, POINT data);
    void Deliver(const INPUT_EVENT& event);
    void StopInFilm();
    void Tell(int nPad, int nID, const int* pData);
    void Record(const INPUT_EVENT& event);
    void Replay();
    bool IsListAsked() const;
    void PressAsStage();

    Pad m_Pad[PADS];

    std::unique_ptr<CTwFileStream> m_pRecording;
    int m_nRecorded = 0;
    std::vector<INPUT_EVENT> m_Events, m_Texts;   // of the replay
    size_t m_nCursor = 0;
    bool m_bReplay = false, m_bReplayAsked = false;
};
