/*
 * Drives the controls with simulated pointer and key input and checks their state and the messages
 * that reach the layer around them. Listener gathers these messages; Take returns how many of one
 * kind came, and the next count starts afresh. Later steps in a test often build on the selection,
 * scroll position or mode left by earlier ones, so their order matters. The last two tests deal
 * with picture paths and texture references.
 */
#include "TwUiImageCtrl.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiPicture.h"
#include "TwUiSlider.h"
#include "uifixture.h"

namespace {

// The Windows virtual key codes of the arrow keys, 0x25 to 0x28.
enum ToolKey
{
    LEFT = 0x25,
    UP,
    RIGHT,
    DOWN
};
// Key codes for TwUiMODE_GAME; the unnumbered ones follow on as 7, 8 and 9.
enum GameKey
{
    CONFIRM = 0,
    GAME_UP = 6,
    GAME_DOWN,
    GAME_LEFT,
    GAME_RIGHT
};

}

using Controls = UiFixture;

TEST_F(Controls, ButtonsClickWherePressed)
{
    Listener* pLayer = AddLayer(0, 0, 300, 300);
    auto* pButton = AddControl<TwUiButton>(pLayer, 50, 50, 100, 30);
    Click(100, 65);
    EXPECT_EQ(pLayer->Take(TwUiMSG_CLICKED), 1);
    // A release without a press before it is no click.
    Release(100, 65);
    EXPECT_EQ(pLayer->Take(TwUiMSG_CLICKED), 0);
    Press(100, 65);
    Release(250, 250);   // the button holds the pointer
    EXPECT_EQ(pLayer->Take(TwUiMSG_CLICKED), 1);
    system.SetFocusWindow(pButton);
    // Outside game mode this code does not press the focused button; after the switch below it
    // does.
    Key(CONFIRM);
    EXPECT_EQ(pLayer->Take(TwUiMSG_CLICKED), 0);
    system.SetMode(TwUiMODE_GAME);
    Key(CONFIRM);
    EXPECT_EQ(pLayer->Take(TwUiMSG_CLICKED), 1);
    // A key that does not press the button reaches the layer, with the button as sender and the
    // key code in dwParam2.
    Key(GAME_DOWN);
    EXPECT_EQ(pLayer->Messages.back().hWnd, pButton->GetHWnd());
    EXPECT_EQ(pLayer->Messages.back().dwParam2, GAME_DOWN);
}

TEST_F(Controls, AWindowMayCloseItselfWhenClicked)
{
    struct Closing : TwUiLayer
    {
        using TwUiLayer::TwUiLayer;
        intptr_t ProcessMessage(const TwUiMessage* pMessage) override
        {
            // The button is closed while its own click message is still being handled, so it must
            // not depend on its window once the message returns.
            if (pMessage->nMsg == TwUiMSG_CLICKED)
                TwUiSystem::GetInstance()->CloseWindow(pMessage->hWnd);
            return TwUiLayer::ProcessMessage(pMessage);
        }
    };
    auto* pLayer = new Closing(0x900000, 0, 0, nullptr);
    system.RegisterWindow(pLayer);
    AddControl<TwUiButton>(pLayer, 0, 0, 100, 30);
    Click(50, 15);
    EXPECT_TRUE(pLayer->m_children.empty());
}

TEST_F(Controls, OneCheckButtonOfAGroupIsChecked)
{
    Listener* pLayer = AddLayer(0, 0, 300, 300);
    TwUiButton* buttons[3];
    for (int i = 0; i < 3; ++i) {
        const TwUiHandle hWnd = system.CreateWindowByType(TwUiTYPE_CHECKBUTTON, 77 + i, 0, 40 * i, pLayer);
        buttons[i] = static_cast<TwUiButton*>(TwUiGetWindow(hWnd));
        // The first two buttons share group 3 and the last is alone in group 4. Clicking the
        // second clears the first, while the third leaves the second checked.
        buttons[i]->m_nGroup = i < 2 ? 3 : 4;
        Click(50, 40 * i + 15);
    }
    EXPECT_EQ(pLayer->Take(TwUiMSG_CLICKED), 3);
    EXPECT_FALSE(buttons[0]->m_bChecked);
    EXPECT_TRUE(buttons[1]->m_bChecked);
    EXPECT_TRUE(buttons[2]->m_bChecked);
    // y 55 is the second button, which is checked already, so no message comes.
    Click(50, 55);
    EXPECT_EQ(pLayer->Take(TwUiMSG_CLICKED), 0);
}

TEST_F(Controls, ListBoxScrollsWithItsSelection)
{
    Listener* pLayer = AddLayer(0, 0, 300, 300);
    auto* pList = AddControl<TwUiListBox>(pLayer, 10, 10, 100, 100);
    EXPECT_EQ(pList->AddItem(500, 1), -1);   // there is no such text
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(pList->AddItem(i, 100 + i), i);
    EXPECT_STREQ(pList->GetItemText(3), "text 3");
    // Four lines in a height of 100 make rows of 25.
    EXPECT_EQ(pList->SetLine(4), 25);
    system.SetFocusWindow(pList);
    // Six steps lead to item 6. With four rows in view, it is the lowest when item 3 is on top.
    for (int i = 0; i < 6; ++i)
        Key(DOWN);
    EXPECT_EQ(pList->m_nCurSel, 6);
    EXPECT_EQ(pList->m_nTop, 3);
    // Item 1 lies above the view, which scrolls up just far enough to show it on top.
    pList->SetCurSel(1);
    EXPECT_EQ(pList->m_nTop, 1);
    pLayer->Take(0);
    system.SetMode(TwUiMODE_GAME);
    Key(GAME_UP);
    Key(GAME_UP);   // there is none above
    EXPECT_EQ(pList->m_nCurSel, 0);
    // Both keys are reported, even the one that could not move the selection.
    EXPECT_EQ(pLayer->Take(TwUiMSG_KEY), 2);
    // y 60 is 50 below the top of the list, the border between rows 1 and 2.
    Click(50, 60);
    EXPECT_EQ(pList->m_nCurSel, 1);   // between two rows the upper one counts
    // With two items left, the click 90 below the top meets an empty row and clears the selection.
    pList->m_vecItem.resize(2);
    Click(50, 100);
    EXPECT_EQ(pList->m_nCurSel, -1);
    EXPECT_EQ(pList->GetItemData(-1), 0);
    EXPECT_FALSE(pList->SetItemText(2, ""));
    // With the edge at y 105 a height of 95 remains, and 95 / 4 rounds down to 23.
    pList->ResizeEdge(3, 0, 105);
    EXPECT_EQ(pList->m_nItemHeight, 23);
}

TEST_F(Controls, ListControlArrangesThreeWays)
{
    Listener* pLayer = AddLayer(0, 0, 300, 300);
    const auto makeList = [&](int nType, int nColumn, int nLine) {
        auto* pList = AddControl<TwUiListCtrl>(pLayer, 0, 0, 90, 100);
        pList->m_nLbType = nType;
        pList->SetColumn(nColumn);
        pList->SetLine(nLine);
        for (int i = 0; i < 10; ++i)
            pList->AddItem("");
        system.SetFocusWindow(pList);
        return pList;
    };
    // Three columns and two lines in 90 x 100 make cells of 30 x 50.
    TwUiListCtrl* pIcons = makeList(TwUiLBTYPE_ICON, 3, 2);
    const struct
    {
        // Targets outside the list stop at its ends: 8 down would be 11 and gives 9, 1 up would be
        // -2 and gives 0. The order counts, since scrolling starts from the view before: the last
        // step has top 3 because the step before it left 6.
        int nFrom, nKey, nTo, nTop;
    } steps[] = {{0, DOWN, 3, 0}, {4, DOWN, 7, 3}, {8, DOWN, 9, 6}, {1, UP, 0, 0}, {9, RIGHT, 9, 6}, {5, LEFT, 4, 3}};
    for (const auto& step : steps) {
        pIcons->SetCurSel(step.nFrom);
        Key(step.nKey);
        EXPECT_EQ(pIcons->m_nCurSel, step.nTo) << step.nFrom;
        EXPECT_EQ(pIcons->m_nTop, step.nTop) << step.nFrom;
    }
    // Item 8 is in column 2, so left is 60; with item 3 on top it is in the second visible line,
    // at 50.
    EXPECT_EQ(pIcons->GetItemRect(8).left, 60);
    EXPECT_EQ(pIcons->GetItemRect(8).top, 50);

    TwUiListCtrl* pMiddle = makeList(TwUiLBTYPE_FIXSELPOS, 1, 5);
    // The selected item stays in the middle of five lines of 20, at y 40. For item 6 the top is 6
    // - 2 = 4; for item 1 it would be -1 and stops at 0, yet the item is still placed at 40.
    for (const int nSel : {1, 6}) {
        pMiddle->SetCurSel(nSel);
        EXPECT_EQ(pMiddle->GetItemRect(nSel).top, 40);
        EXPECT_EQ(pMiddle->m_nTop, nSel == 1 ? 0 : 4);
    }
}

TEST_F(Controls, SliderFollowsPointerAndKeys)
{
    Listener* pLayer = AddLayer(0, 0, 400, 300);
    auto* pSlider = AddControl<TwUiSlider>(pLayer, 0, 0, 200, 30);
    const struct
    {
        int x, nPos;
    } clicks[] = {{105, 5}, {4, 0}, {199, 10}};
    for (const auto& click : clicks) {
        Click(click.x, 15);
        EXPECT_EQ(pSlider->m_nPos, click.nPos) << click.x;
    }
    EXPECT_EQ(pLayer->Take(TwUiMSG_SLIDERCHANGED), 3);
    Press(100, 15);
    // The drag goes on outside the slider, and the position stops at the end of the range.
    Move(250, 200);
    EXPECT_EQ(pSlider->m_nPos, 10);
    Release(300, 200);
    EXPECT_FALSE(pSlider->m_bDragging);
    system.SetFocusWindow(pSlider);
    Key(LEFT);
    EXPECT_EQ(pSlider->GetValue(), 9);
    // The new range pulls the position from 9 back to 5, and a step up from there stays at 5.
    pSlider->Send(TwUiMSG_SETRANGE, 0, 5);
    EXPECT_EQ(pSlider->GetValue(), 5);
    EXPECT_EQ(pSlider->Step(true), 5);
    pSlider->SetPos(8);   // as the game does where a layout's slider ends before
    // The step starts from 8, although the range ends at 5; the position is not pulled back first.
    EXPECT_EQ(pSlider->Step(false), 7);

    pSlider->m_nSdType = TwUiSDTYPE_TEXT;
    for (const char* szItem : {"On", "Off", "Sometimes"})
        pSlider->AddItem(szItem, 0);
    // The range follows the items: three of them give the positions 0 to 2.
    EXPECT_EQ(pSlider->m_nMaxRange, 2);
    EXPECT_STREQ(pSlider->GetCurItem()->Text.c_str(), "Off");
    pLayer->Take(0);
    Click(10, 15);
    EXPECT_EQ(pLayer->Take(TwUiMSG_SLIDERCHANGED), 0);
    // With equal ends there is no span to place the bar by, so it rests at the left.
    pSlider->SetRange(3, 3);   // nothing to choose
    EXPECT_EQ(pSlider->GetBarRect().left, 0);
}

TEST_F(Controls, PicturesOfTheLanguage)
{
    g_Language.SetLanguage(TwLANGUAGE_ENG);
    // The language changes in the folder and in the file name, and what precedes Interface is cut
    // off.
    EXPECT_EQ(MakeDataPath("D:\\Game\\Data\\Interface\\KOR\\Title_KOR.dds", true), "Interface\\ENG\\Title_ENG.dds");
    EXPECT_EQ(MakeDataPath("D:\\Game\\Data\\Interface\\KOR\\Title_KOR.dds", false), "Interface\\KOR\\Title_KOR.dds");
    // The later Data folder counts, not the first one in the path.
    EXPECT_EQ(MakeDataPath("D:\\data\\Game\\Data\\Interface\\a.dds", false), "Interface\\a.dds");
    EXPECT_EQ(MakeDataPath((std::string(Kernel().GetFullName("")) + "Data\\a.dds").c_str(), false), "Data\\a.dds");
    EXPECT_EQ(MakeDataPath("D:\\Game\\Data\\a.dds", false), ".\\a.dds");   // a.dds alone lies in "Interface"
    EXPECT_EQ(MakeDataPath("a.dds", false), "a.dds");
    // Without a language folder the path stays as it is, even for a local picture.
    EXPECT_EQ(MakeDataPath("a\\Title_KOR.dds", true), "a\\Title_KOR.dds");
    EXPECT_EQ(MakeDataPath("KOR", true), "KOR");
    Write("data/Interface/KOR/Title_KOR.dds", "");   // which English lacks
    auto* pImage = AddControl<TwUiImageCtrl>(AddLayer(0, 0, 400, 300), 0, 0, 50, 50);
    // The English picture does not exist, so the Korean one is loaded instead of failing.
    EXPECT_NE(pImage->LoadImage("Interface\\KOR\\Title_KOR.dds", true), -1);
    EXPECT_STREQ(pImage->m_szFileName, "Interface\\KOR\\Title_KOR.dds");   // a layout that is saved now still names it
}

TEST_F(Controls, ImagesHoldTheirTextureOnce)
{
    Write("data/Interface/a.dds", "");
    Write("data/other/b.dds", "");
    Listener* pLayer = AddLayer(0, 0, 400, 300);
    auto* pImage = AddControl<TwUiImageCtrl>(pLayer, 0, 0, 50, 50);
    EXPECT_EQ(pImage->LoadImage("none.dds", false), -1);
    EXPECT_EQ(pImage->LoadImage("a.dds", false), 0);
    EXPECT_EQ(pImage->m_rcUV.right, 64);
    TwUiImageInfo info;
    // This load is a reference held by the test itself, on top of the one that the image takes
    // below.
    info.nTexture = kernel.LoadTexture("other\\b.dds", 0);
    pImage->SetImageInfo(info);
    // Changing to the second picture gives back the reference to the first.
    EXPECT_EQ(kernel.Textures[0].nReferences, 0);
    EXPECT_EQ(kernel.Textures[1].nReferences, 2);
    // Setting the same picture again must not leave an extra reference, or more than the caller's
    // would remain after the windows are destroyed.
    pImage->SetImageInfo(info);
    system.DestroyAllWindows();
    EXPECT_EQ(kernel.Textures[1].nReferences, 1);   // that of the caller
}
