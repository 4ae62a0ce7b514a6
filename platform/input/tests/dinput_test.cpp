#include "dinput.h"
#include "testing/testcontroller.h"
#include "winkeys.h"

#include <gtest/gtest.h>

namespace {

DIJOYSTATE2 Read(IDirectInputDevice8* pad)
{
    DIJOYSTATE2 state;
    EXPECT_EQ(pad->Poll(), S_OK);
    EXPECT_EQ(pad->GetDeviceState(sizeof state, &state), S_OK);
    return state;
}

}

TEST(GamePad, IsTheKeyboardWithoutAController)
{
    IDirectInputDevice8* pad = OpenGamePad(0);
    ASSERT_TRUE(pad);
    EXPECT_EQ(OpenGamePad(1), nullptr);
    for (const int key : {int('D'), int('W'), int(VK_DOWN), int(VK_RETURN), int('H')})
        SetKeyDown(key, true);
    DIJOYSTATE2 state = Read(pad);
    EXPECT_EQ(state.lX, 32767);
    EXPECT_EQ(state.lY, -32767);
    EXPECT_EQ(state.lZ, 0);
    EXPECT_EQ(state.lRz, 32767);
    EXPECT_EQ(state.rgbButtons[0], 0x80);
    EXPECT_EQ(state.rgbButtons[1], 0);
    EXPECT_EQ(state.rgbButtons[15], 0x80);
    SetKeyDown('A', true);
    EXPECT_EQ(Read(pad).lX, 0);
    SetInputActive(false);
    EXPECT_EQ(Read(pad).rgbButtons[0], 0);
    SetInputActive(true);

    for (const int key : {'J', 'S'}) {   // a press that is over before the pad is read still counts once
        SetKeyDown(key, true);
        SetKeyDown(key, false);
    }
    state = Read(pad);
    EXPECT_EQ(state.rgbButtons[2], 0x80);
    EXPECT_EQ(state.lY, 32767);
    state = Read(pad);
    EXPECT_EQ(state.rgbButtons[2], 0);
    EXPECT_EQ(state.lY, 0);
}

TEST(GamePad, FollowsControllersAsTheyComeAndGo)
{
    IDirectInputDevice8* pad = OpenGamePad(0);
    TestController first;
    Read(pad);
    first.Move(SDL_CONTROLLER_AXIS_LEFTX, -32768);
    first.Move(SDL_CONTROLLER_AXIS_RIGHTY, 1000);
    first.Move(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 20000);
    first.Move(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, -10000);   // less than halfway; the axis starts at its lower end
    first.Press(SDL_CONTROLLER_BUTTON_DPAD_LEFT, true);
    SetKeyDown('K', true);
    DIJOYSTATE2 state = Read(pad);
    EXPECT_EQ(state.lX, -32767);
    EXPECT_EQ(state.lRz, 1000);
    EXPECT_EQ(state.rgbButtons[4], 0x80);
    EXPECT_EQ(state.rgbButtons[5], 0);
    EXPECT_EQ(state.rgbButtons[13], 0x80);
    EXPECT_EQ(state.rgbButtons[0], 0);   // the keyboard is no pad now
    EXPECT_EQ(OpenGamePad(1), nullptr);

    TestController second;
    IDirectInputDevice8* other = OpenGamePad(1);
    ASSERT_TRUE(other);
    second.Press(SDL_CONTROLLER_BUTTON_A, true);
    EXPECT_EQ(Read(other).rgbButtons[0], 0x80);
    EXPECT_EQ(Read(pad).rgbButtons[0], 0);

    second.Unplug();
    EXPECT_EQ(Read(other).rgbButtons[0], 0);
    first.Unplug();
    state = Read(pad);
    EXPECT_EQ(state.lX, 0);
    EXPECT_EQ(state.rgbButtons[0], 0x80);   // the keyboard again
    SetKeyDown('K', false);
}
