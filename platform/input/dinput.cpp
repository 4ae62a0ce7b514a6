#include "dinput.h"
#include "winkeys.h"

#include <SDL.h>
#include <algorithm>
#include <iterator>

namespace {

constexpr LONG axisEnd = 32767;

/// What presses a button: on a controller a button, or a trigger pulled more than halfway; on the keyboard either of two keys.
struct ButtonSource
{
    SDL_GameControllerButton button;
    SDL_GameControllerAxis trigger;
    int key, otherKey;
};

constexpr ButtonSource Button(SDL_GameControllerButton button, int key, int otherKey = 0)
{
    return {button, SDL_CONTROLLER_AXIS_INVALID, key, otherKey};
}

constexpr ButtonSource Trigger(SDL_GameControllerAxis trigger, int key) { return {SDL_CONTROLLER_BUTTON_INVALID, trigger, key, 0}; }

constexpr ButtonSource buttons[] = {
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
    LONG DIJOYSTATE2::*axis;
    SDL_GameControllerAxis controllerAxis;
    int negativeKey, positiveKey;
};

constexpr AxisSource axes[] = {
    {&DIJOYSTATE2::lX, SDL_CONTROLLER_AXIS_LEFTX, 'A', 'D'},
    {&DIJOYSTATE2::lY, SDL_CONTROLLER_AXIS_LEFTY, 'W', 'S'},
    {&DIJOYSTATE2::lZ, SDL_CONTROLLER_AXIS_RIGHTX, VK_LEFT, VK_RIGHT},
    {&DIJOYSTATE2::lRz, SDL_CONTROLLER_AXIS_RIGHTY, VK_UP, VK_DOWN},
};

/// Both keys are asked: each remembers a press until then.
bool IsEitherPressed(int key, int otherKey)
{
    const bool pressed = WasKeyDown(key);
    return WasKeyDown(otherKey) || pressed;
}

class GamePad : public IDirectInputDevice8
{
public:
    explicit GamePad(bool keyboard) : m_bKeyboard(keyboard) {}

    HRESULT Acquire() override { return S_OK; }

    HRESULT Poll() override
    {
        SDL_GameControllerUpdate();
        FindController();
        return S_OK;
    }

    HRESULT GetDeviceState(DWORD bytes, DIJOYSTATE2* state) override
    {
        DIJOYSTATE2 current = {};
        if (IsInputActive() && m_pController)
            ReadController(current);
        else if (IsInputActive() && m_bKeyboard)
            ReadKeyboard(current);
        memcpy(state, &current, std::min<size_t>(bytes, sizeof current));
        return S_OK;
    }

    /// Keeps the pad's controller while it is attached, else takes the first that no other pad has.
    void FindController();

    bool HasController() const { return m_pController != nullptr; }

private:
    void ReadController(DIJOYSTATE2& state) const
    {
        for (const AxisSource& source : axes)
            state.*source.axis = std::max<LONG>(SDL_GameControllerGetAxis(m_pController, source.controllerAxis), -axisEnd);
        for (size_t i = 0; i < std::size(buttons); ++i) {
            const bool down = buttons[i].trigger == SDL_CONTROLLER_AXIS_INVALID
                                  ? SDL_GameControllerGetButton(m_pController, buttons[i].button)
                                  : SDL_GameControllerGetAxis(m_pController, buttons[i].trigger) > axisEnd / 2;
            state.rgbButtons[i] = down ? 0x80 : 0;
        }
    }

    static void ReadKeyboard(DIJOYSTATE2& state)
    {
        for (const AxisSource& source : axes)
            state.*source.axis = (WasKeyDown(source.positiveKey) - WasKeyDown(source.negativeKey)) * axisEnd;
        for (size_t i = 0; i < std::size(buttons); ++i)
            state.rgbButtons[i] = IsEitherPressed(buttons[i].key, buttons[i].otherKey) ? 0x80 : 0;
    }

    bool m_bKeyboard;   // stands in while no controller is attached
    SDL_GameController* m_pController = nullptr;
};

GamePad* GetPad(int index)
{
    static GamePad pads[] = {GamePad(true), GamePad(false)};
    return &pads[index];
}

void GamePad::FindController()
{
    if (m_pController && !SDL_GameControllerGetAttached(m_pController)) {
        SDL_GameControllerClose(m_pController);
        m_pController = nullptr;
    }
    for (int i = 0; !m_pController && i < SDL_NumJoysticks(); ++i) {
        const bool taken = SDL_GameControllerFromInstanceID(SDL_JoystickGetDeviceInstanceID(i)) != nullptr;
        if (SDL_IsGameController(i) && !taken)
            m_pController = SDL_GameControllerOpen(i);
    }
}

/// Starts the library once. It handles nothing but controllers: no signals, no events.
bool StartControllers()
{
    SDL_SetMainReady();
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    const bool started = SDL_Init(SDL_INIT_GAMECONTROLLER) == 0;
    SDL_JoystickEventState(SDL_IGNORE);
    SDL_GameControllerEventState(SDL_IGNORE);
    return started;
}

}

IDirectInputDevice8* OpenGamePad(int index)
{
    static const bool started = StartControllers();
    if (index < 0 || index > 1 || (index == 1 && !started))
        return nullptr;
    for (int i = 0; i <= index; ++i)   // the first controller is pad 0's
        GetPad(i)->Poll();
    return index == 0 || GetPad(1)->HasController() ? GetPad(index) : nullptr;
}

bool HasController(int index) { return GetPad(index)->HasController(); }
