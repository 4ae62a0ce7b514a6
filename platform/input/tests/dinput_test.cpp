/*
 * Checks both pads through their public calls, with simulated keys and virtual controllers. The
 * pads and the key states outlive a single test, so what one test leaves pressed or plugged in
 * would reach the next.
 */
#include "dinput.h"
#include "testing/testcontroller.h"
#include "winkeys.h"

#include <gtest/gtest.h>

namespace {

DIJOYSTATE2 Read(IDirectInputDevice8* pPad)
{
    DIJOYSTATE2 state;
    EXPECT_EQ(pPad->Poll(), S_OK);
    // Passing the full size fills every field, so state needs no start value.
    EXPECT_EQ(pPad->GetDeviceState(sizeof state, &state), S_OK);
    return state;
}

}

TEST(GamePad, IsTheKeyboardWithoutAController)
{
    IDirectInputDevice8* pPad = OpenGamePad(0);
    ASSERT_TRUE(pPad);
    EXPECT_EQ(OpenGamePad(1), nullptr);
    // Enter is the second key of button 0 and H the key of button 15, the last in the table.
    for (const int nKey : {int('D'), int('W'), int(VK_DOWN), int(VK_RETURN), int('H')})
        SetKeyDown(nKey, true);
    DIJOYSTATE2 state = Read(pPad);
    EXPECT_EQ(state.lX, 32767);
    EXPECT_EQ(state.lY, -32767);
    EXPECT_EQ(state.lZ, 0);
    EXPECT_EQ(state.lRz, 32767);
    EXPECT_EQ(state.rgbButtons[0], 0x80);
    EXPECT_EQ(state.rgbButtons[1], 0);
    EXPECT_EQ(state.rgbButtons[15], 0x80);
    // D is still down, so the two directions cancel.
    SetKeyDown('A', true);
    EXPECT_EQ(Read(pPad).lX, 0);
    SetInputActive(false);
    EXPECT_EQ(Read(pPad).rgbButtons[0], 0);
    // W from above must be let go by now, or it would cancel the S that follows.
    SetInputActive(true);

    for (const int nKey : {'J', 'S'}) {   // a press that is over before the pad is read still counts once
        SetKeyDown(nKey, true);
        SetKeyDown(nKey, false);
    }
    state = Read(pPad);
    EXPECT_EQ(state.rgbButtons[2], 0x80);
    EXPECT_EQ(state.lY, 32767);
    // The read before used up both presses, so this one finds the pad at rest.
    state = Read(pPad);
    EXPECT_EQ(state.rgbButtons[2], 0);
    EXPECT_EQ(state.lY, 0);
}

TEST(GamePad, FollowsControllersAsTheyComeAndGo)
{
    // Comes before the virtual controller because it starts SDL.
    IDirectInputDevice8* pPad = OpenGamePad(0);
    TestController first;
    // Its poll lets pad 0 take the controller before anything moves.
    Read(pPad);
    // One beyond the pad's range, so -32767 is expected.
    first.Move(SDL_CONTROLLER_AXIS_LEFTX, -32768);
    first.Move(SDL_CONTROLLER_AXIS_RIGHTY, 1000);
    first.Move(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 20000);
    first.Move(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, -10000);   // less than halfway; the axis starts at its lower end
    first.Press(SDL_CONTROLLER_BUTTON_DPAD_LEFT, true);
    // Stays down to the end: ignored while pad 0 has a controller, button 0 once it is unplugged.
    SetKeyDown('K', true);
    DIJOYSTATE2 state = Read(pPad);
    EXPECT_EQ(state.lX, -32767);
    EXPECT_EQ(state.lRz, 1000);
    EXPECT_EQ(state.rgbButtons[4], 0x80);
    EXPECT_EQ(state.rgbButtons[5], 0);
    EXPECT_EQ(state.rgbButtons[13], 0x80);
    EXPECT_EQ(state.rgbButtons[0], 0);   // the keyboard is no pad now
    EXPECT_EQ(OpenGamePad(1), nullptr);

    TestController second;
    IDirectInputDevice8* pOther = OpenGamePad(1);
    ASSERT_TRUE(pOther);
    second.Press(SDL_CONTROLLER_BUTTON_A, true);
    EXPECT_EQ(Read(pOther).rgbButtons[0], 0x80);
    EXPECT_EQ(Read(pPad).rgbButtons[0], 0);

    // The pointer to pad 1 stays usable; with no keyboard to fall back on, the pad rests.
    second.Unplug();
    EXPECT_EQ(Read(pOther).rgbButtons[0], 0);
    first.Unplug();
    state = Read(pPad);
    EXPECT_EQ(state.lX, 0);
    EXPECT_EQ(state.rgbButtons[0], 0x80);   // the keyboard again
    SetKeyDown('K', false);
}
