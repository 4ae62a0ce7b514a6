/*
 * Gives out two game pads that read SDL controllers, with the keyboard standing in on the first.
 * OpenGamePad starts SDL and must come before other uses; Poll then refreshes SDL and settles
 * which controller a pad holds, and GetDeviceState turns controller or keys into axes and buttons
 * by two tables. The pads are static and shared by all callers.
 */
#include "dinput.h"
#include "winkeys.h"

#include <SDL.h>
#include <algorithm>
#include <iterator>

namespace {

// SDL's axes reach from -32768 to 32767; the lower end is cut so that both directions are equally
// long.
constexpr LONG AXIS_END = 32767;

/// What presses a button: on a controller a button, or a trigger pulled more than halfway; on the keyboard either of two keys.
struct ButtonSource
{
    // One of button and trigger is the INVALID value, and the trigger decides which is read. An
    // otherKey of 0 stands for no second key.
    SDL_GameControllerButton button;
    SDL_GameControllerAxis trigger;
    int key, otherKey;
};

constexpr ButtonSource Button(SDL_GameControllerButton button, int nKey, int nOtherKey = 0)
{
    return {button, SDL_CONTROLLER_AXIS_INVALID, nKey, nOtherKey};
}

constexpr ButtonSource Trigger(SDL_GameControllerAxis trigger, int nKey) { return {SDL_CONTROLLER_BUTTON_INVALID, trigger, nKey, 0}; }

// The place in this table is the index in rgbButtons: A is 0, the left trigger 4, the right of the
// D-pad 15. Another order would renumber the buttons for the callers.
constexpr ButtonSource BUTTONS[] = {
    Button(SDL_CONTROLLER_BUTTON_A, 'K', VK_RETURN),
    Button(SDL_CONTROLLER_BUTTON_B, 'L', VK_BACK),
    Button(SDL_CONTROLLER_BUTTON_X, 'J'),
    Button(SDL_CONTROLLER_BUTTON_Y, 'I'),
    Trigger(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 'U'),
    Trigger(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 'O'),
    Button(SDL_CONTROLLER_BUTTON_BACK, VK_F1),
    Button(SDL_CONTROLLER_BUTTON_START, VK_F2),
    Button(SDL_CONTROLLER_BUTTON_LEFTSTICK, 'Z'),
    Button(SDL_CONTROLLER_BUTTON_RIGHTSTICK, 'C'),
    Button(SDL_CONTROLLER_BUTTON_LEFTSHOULDER, 'R'),
    Button(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, 'E'),
    Button(SDL_CONTROLLER_BUTTON_DPAD_UP, 'T'),
    Button(SDL_CONTROLLER_BUTTON_DPAD_LEFT, 'F'),
    Button(SDL_CONTROLLER_BUTTON_DPAD_DOWN, 'G'),
    Button(SDL_CONTROLLER_BUTTON_DPAD_RIGHT, 'H'),
};

struct AxisSource
{
    // A pointer to member, so that one loop can fill fields that do not lie side by side.
    LONG DIJOYSTATE2::*axis;
    SDL_GameControllerAxis controllerAxis;
    int negativeKey, positiveKey;
};

constexpr AxisSource AXES[] = {
    {&DIJOYSTATE2::lX, SDL_CONTROLLER_AXIS_LEFTX, 'A', 'D'},
    {&DIJOYSTATE2::lY, SDL_CONTROLLER_AXIS_LEFTY, 'W', 'S'},
    {&DIJOYSTATE2::lZ, SDL_CONTROLLER_AXIS_RIGHTX, VK_LEFT, VK_RIGHT},
    {&DIJOYSTATE2::lRz, SDL_CONTROLLER_AXIS_RIGHTY, VK_UP, VK_DOWN},
};

/// Both keys are asked: each remembers a press until then.
bool IsEitherPressed(int nKey, int nOtherKey)
{
    // With both calls in one || expression, a press of the first key would skip the second, whose
    // own press would then turn up at a later read.
    const bool bPressed = WasKeyDown(nKey);
    return WasKeyDown(nOtherKey) || bPressed;
}

class GamePad : public IDirectInputDevice8
{
public:
    explicit GamePad(bool bKeyboard) : m_bKeyboard(bKeyboard) {}

    HRESULT Acquire() override { return S_OK; }

    HRESULT Poll() override
    {
        // Controller events are switched off, so this call is what brings in new values. It comes
        // first so that FindController sees who was plugged in or out.
        SDL_GameControllerUpdate();
        FindController();
        return S_OK;
    }

    HRESULT GetDeviceState(DWORD nBytes, DIJOYSTATE2* pState) override
    {
        // Starts at rest and stays so when input is inactive, or when pad 1 has no controller. A
        // controller goes before the keyboard.
        DIJOYSTATE2 current = {};
        if (IsInputActive() && m_pController)
            ReadController(current);
        else if (IsInputActive() && m_bKeyboard)
            ReadKeyboard(current);
        // A smaller buffer gets the front part; of a larger one the rest stays untouched.
        memcpy(pState, &current, std::min<size_t>(nBytes, sizeof current));
        return S_OK;
    }

    /// Keeps the pad's controller while it is attached, else takes the first that no other pad has.
    void FindController();

    bool HasController() const { return m_pController != nullptr; }

private:
    void ReadController(DIJOYSTATE2& state) const
    {
        for (const AxisSource& source : AXES)
            state.*source.axis = std::max<LONG>(SDL_GameControllerGetAxis(m_pController, source.controllerAxis), -AXIS_END);
        for (size_t i = 0; i < std::size(BUTTONS); ++i) {
            // The limit is 32767 / 2 = 16383, so a trigger at 20000 is down and one at 10000 is
            // not.
            const bool bDown = BUTTONS[i].trigger == SDL_CONTROLLER_AXIS_INVALID
                                   ? SDL_GameControllerGetButton(m_pController, BUTTONS[i].button)
                                   : SDL_GameControllerGetAxis(m_pController, BUTTONS[i].trigger) > AXIS_END / 2;
            state.rgbButtons[i] = bDown ? 0x80 : 0;
        }
    }

    static void ReadKeyboard(DIJOYSTATE2& state)
    {
        // D alone gives 1 - 0, thus 32767; A and D together cancel to 0.
        for (const AxisSource& source : AXES)
            state.*source.axis = (WasKeyDown(source.positiveKey) - WasKeyDown(source.negativeKey)) * AXIS_END;
        for (size_t i = 0; i < std::size(BUTTONS); ++i)
            state.rgbButtons[i] = IsEitherPressed(BUTTONS[i].key, BUTTONS[i].otherKey) ? 0x80 : 0;
    }

    bool m_bKeyboard;   // stands in while no controller is attached
    // Opened and closed in FindController alone; null while the pad has none.
    SDL_GameController* m_pController = nullptr;
};

GamePad* GetPad(int nIndex)
{
    // Made at the first call and kept to the end, so pointers to them stay valid when controllers
    // go. The index must be 0 or 1.
    static GamePad pads[] = {GamePad(true), GamePad(false)};
    return &pads[nIndex];
}

void GamePad::FindController()
{
    // A lost controller is closed first, so the same call can already take another. A controller
    // held by the other pad stays there: when pad 0 loses its own, it does not inherit pad 1's.
    if (m_pController && !SDL_GameControllerGetAttached(m_pController)) {
        SDL_GameControllerClose(m_pController);
        m_pController = nullptr;
    }
    for (int i = 0; !m_pController && i < SDL_NumJoysticks(); ++i) {
        // SDL finds a controller by instance only once it is opened, which here means that a pad
        // holds it.
        const bool bTaken = SDL_GameControllerFromInstanceID(SDL_JoystickGetDeviceInstanceID(i)) != nullptr;
        if (!bTaken && SDL_IsGameController(i))   // the second question takes long
            m_pController = SDL_GameControllerOpen(i);
    }
}

/// Starts the library once. It handles nothing but controllers: no signals, no events.
bool StartControllers()
{
    // This and the hint must come before SDL_Init, which reads them. SDL has to be told that the
    // program brings its own main.
    SDL_SetMainReady();
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    const bool bStarted = SDL_Init(SDL_INIT_GAMECONTROLLER) == 0;
    SDL_JoystickEventState(SDL_IGNORE);
    SDL_GameControllerEventState(SDL_IGNORE);
    return bStarted;
}

}

IDirectInputDevice8* OpenGamePad(int nIndex)
{
    // Runs at the first call, whichever pad is asked for, and its result is kept. Pad 0 is given
    // even after a failure, since the keyboard can serve it.
    static const bool bStarted = StartControllers();
    if (nIndex < 0 || nIndex > 1 || (nIndex == 1 && !bStarted))
        return nullptr;
    for (int i = 0; i <= nIndex; ++i)   // the first controller is pad 0's
        GetPad(i)->Poll();
    return nIndex == 0 || GetPad(1)->HasController() ? GetPad(nIndex) : nullptr;
}

bool HasController(int nIndex) { return GetPad(nIndex)->HasController(); }
