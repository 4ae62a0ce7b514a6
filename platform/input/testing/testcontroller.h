/*
 * Makes a virtual SDL joystick that passes for a game controller, for tests without hardware. SDL
 * must be running before one is made, and new values show at its next update.
 */
#pragma once

#include <SDL.h>

/// A controller that the test plugs in and moves.
class TestController
{
public:
    TestController()
        : m_nDevice(SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX, SDL_CONTROLLER_BUTTON_MAX, 0)),
          m_pJoystick(SDL_JoystickOpen(m_nDevice)), m_nInstance(SDL_JoystickInstanceID(m_pJoystick))
    {}

    void Unplug()
    {
        // Device indices shift as others come and go, so the current one is looked up by the
        // instance ID, which stays.
        for (int i = 0; i < SDL_NumJoysticks(); ++i) {
            if (SDL_JoystickGetDeviceInstanceID(i) == m_nInstance)
                SDL_JoystickDetachVirtual(i);
        }
        SDL_JoystickClose(m_pJoystick);
    }

    void Move(int nAxis, int nValue) { SDL_JoystickSetVirtualAxis(m_pJoystick, nAxis, Sint16(nValue)); }
    void Press(int nButton, bool bDown) { SDL_JoystickSetVirtualButton(m_pJoystick, nButton, bDown); }

private:
    int m_nDevice;
    SDL_Joystick* m_pJoystick;
    SDL_JoystickID m_nInstance;
};
