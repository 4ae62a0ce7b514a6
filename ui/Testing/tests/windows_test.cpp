#include "TwUiException.h"
#include "TwUiText.h"
#include "uifixture.h"

#include <algorithm>

using Windows = UiFixture;

TEST_F(Windows, StayInTheirParentAndMoveWithIt)
{
    Listener* pLayer = AddLayer(0, 0, 200, 200);
    auto* pWide = AddControl<TwUiButton>(pLayer, 0, 0, 300, 30);
    EXPECT_EQ(GetRect(pWide), "-100 0 300 30");   // flush with the right edge
    pWide->SetStyle(TwUiSTYLE_NOCLAMP, true);
    pWide->SetPos(0, 0);
    auto* pSmall = AddControl<TwUiButton>(pLayer, 190, 50, 50, 30);
    EXPECT_EQ(GetRect(pSmall), "150 50 50 30");
    pLayer->SetPos(10, 5);
    EXPECT_EQ(GetRect(pWide), "10 5 300 30");
    EXPECT_EQ(GetRect(pSmall), "160 55 50 30");
    pLayer->Send(TwUiMSG_CENTER, 0, 0);
    EXPECT_EQ(GetRect(pLayer), "300 200 200 200");
}

TEST_F(Windows, EdgesStopAtTheParentAndAtTenPixels)
{
    Listener* pLayer = AddLayer(100, 100, 200, 200);
    const struct
    {
        int nEdge, x, y;
        const char* szRect;
    } cases[] = {
        {0, 140, 0, "140 150 60 40"},   {0, 195, 0, "190 150 10 40"},   {0, 20, 0, "100 150 100 40"},   {1, 260, 0, "150 150 110 40"},
        {1, 90, 0, "150 150 10 40"},    {1, 500, 0, "150 150 150 40"},  {2, 0, 120, "150 120 50 70"},   {3, 0, 900, "150 150 50 150"},
        {4, 140, 130, "140 130 60 60"}, {7, 210, 200, "150 150 60 50"}, {9, 140, 130, "150 150 50 40"},
    };
    for (const auto& c : cases) {
        auto* pButton = AddControl<TwUiButton>(pLayer, 150, 150, 50, 40);
        pButton->ResizeEdge(c.nEdge, c.x, c.y);
        EXPECT_EQ(GetRect(pButton), c.szRect) << c.nEdge << ": " << c.x << ", " << c.y;
    }
}

TEST_F(Windows, OrderOfChildrenRespectsPins)
{
    // F: pinned to the front, B: to the back; the letter moved is the lower case one.
    const struct
    {
        const char* szBefore;
        int nCode;
        const char* szAfter;
        bool bMoved;
    } cases[] = {
        {"Fnm", 0, "Fnm", true},  {"FFn", 0, "FFn", true},  {"Xxn", 0, "xXn", true}, {"Fxn", 1, "Fxn", true}, {"XYx", 1, "XxY", true},
        {"xXY", 1, "xXY", false}, {"xXB", 2, "XxB", true},  {"XxB", 2, "XxB", true}, {"xXB", 3, "XxB", true}, {"xBB", 3, "xBB", true},
        {"Xfn", 3, "Xfn", false}, {"Xbn", 0, "Xbn", false}, {"bXY", 3, "XYb", true}, {"x", 0, "x", false},    {"XxY", 4, "XxY", false},
    };
    for (const auto& c : cases) {
        Listener* pLayer = AddLayer(0, 0, 200, 200);
        TwUiWindow* pMoved = nullptr;
        for (const char* p = c.szBefore; *p; ++p) {
            auto* pChild = new TwUiText(*p, 0, 0, pLayer);
            pChild->SetStyle(TwUiSTYLE_PINFRONT, *p == 'F' || *p == 'f');
            pChild->SetStyle(TwUiSTYLE_PINBACK, *p == 'B' || *p == 'b');
            if (strchr("xfb", *p))
                pMoved = pChild;
        }
        if (!pMoved)
            pMoved = pLayer->FindChildByClass('n');
        EXPECT_EQ(pLayer->ChangeChildOrder(pMoved, c.nCode), c.bMoved) << c.szBefore << c.nCode;
        std::string after;
        for (const TwUiWindow* p : pLayer->m_children)
            after += char(p->m_hClass);
        EXPECT_EQ(after, c.szAfter) << c.szBefore << c.nCode;
    }
}

TEST_F(Windows, HandlesOfTheDeadNameNobody)
{
    Listener* pLayer = AddLayer(0, 0, 100, 100);
    auto* pButton = AddControl<TwUiButton>(pLayer, 0, 0, 50, 50);
    const TwUiHandle hLayer = pLayer->GetHWnd(), hButton = pButton->GetHWnd();
    system.SetFocusWindow(pButton);
    system.PostMessage(hButton, TwUiMSG_FOCUSREQUEST, 0, 0);
    EXPECT_TRUE(system.CloseWindow(hButton));
    EXPECT_FALSE(system.CloseWindow(hButton));
    EXPECT_FALSE(system.GetFocusWindow());
    AddControl<TwUiButton>(pLayer, 0, 0, 50, 50);   // takes the slot
    EXPECT_FALSE(TwUiGetWindow(hButton));
    EXPECT_EQ(TwUiGetClassID(hButton), 0);
    system.Update();
    system.DestroyWindow(hLayer);
    EXPECT_FALSE(TwUiIsWindow(hLayer));
    EXPECT_TRUE(system.m_windows.empty());
    TwUiCheckHandles();
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Windows, RefuseAChildTwice)
{
    Listener* pLayer = AddLayer(0, 0, 100, 100);
    auto* pButton = AddControl<TwUiButton>(pLayer, 0, 0, 50, 50);
    EXPECT_THROW(pLayer->AddChild(pButton), TwUiException);
    TwUiButton stranger;
    EXPECT_THROW(pLayer->RemoveChild(&stranger), TwUiException);
}

TEST_F(Windows, ThePointerMovesResizesAndLeaves)
{
    Listener* pBack = AddLayer(0, 0, 300, 300);
    Listener* pFront = AddLayer(100, 100, 200, 50);
    Press(105, 104);   // the grip
    EXPECT_EQ(system.GetFocusWindow(), pFront);
    Move(205, 124);
    Release(205, 124);
    EXPECT_EQ(GetRect(pFront), "200 120 200 50");
    Press(399, 169);   // the lower right corner
    Move(449, 199);
    Release(449, 199);
    EXPECT_EQ(GetRect(pFront), "200 120 250 80");
    Press(300, 140);   // neither
    Move(350, 150);
    Release(350, 150);
    EXPECT_EQ(GetRect(pFront), "200 120 250 80");
    Click(20, 250);
    EXPECT_EQ(system.m_windows.front(), pBack);
    pBack->Take(0);
    Press(700, 500);   // beside all windows
    EXPECT_FALSE(system.GetFocusWindow());
    EXPECT_EQ(pBack->Take(TwUiMSG_KILLFOCUS), 1);
}

TEST_F(Windows, FocusFollowsTheMode)
{
    Listener* pLayer = AddLayer(0, 0, 300, 300);
    auto* pOff = AddControl<TwUiButton>(pLayer, 0, 0, 50, 20);
    auto* pOn = AddControl<TwUiButton>(pLayer, 0, 30, 50, 20);
    pOff->SetStyle(TwUiSTYLE_DISABLED, true);

    system.Update();
    EXPECT_EQ(system.GetFocusWindow(), pLayer);
    system.SetFocusWindow(pOff);
    EXPECT_EQ(system.GetFocusWindow(), pOff);
    system.SendInputMessage(TwUiMSG_KEY, 0, 5, {0, 0});
    EXPECT_EQ(pLayer->Take(TwUiMSG_KEY), 0);   // waits for the next update
    system.Update();
    EXPECT_EQ(pLayer->Take(TwUiMSG_KEY), 1);

    system.SetMode(TwUiMODE_GAME);
    system.SetFocusWindow(nullptr);
    system.Update();
    EXPECT_FALSE(system.GetFocusWindow());
    system.SendInputMessage(TwUiMSG_KEY, 0, 5, {0, 0});
    system.SetFocusWindow(pLayer);
    EXPECT_EQ(system.GetFocusWindow(), pOn);
    system.SetFocusWindow(pOff);
    EXPECT_EQ(system.GetFocusWindow(), pOn);
    EXPECT_EQ(pLayer->Take(TwUiMSG_KEY), 0);
    system.SendInputMessage(TwUiMSG_KEY, 0, 5, {0, 0});
    EXPECT_EQ(pLayer->Take(TwUiMSG_KEY), 1);
}

TEST_F(Windows, StateShowsTheFocus)
{
    Listener* pLayer = AddLayer(0, 0, 300, 300);
    auto* pButton = AddControl<TwUiButton>(pLayer, 0, 0, 50, 20);
    auto* pPartner = AddControl<TwUiButton>(pLayer, 0, 30, 50, 20);
    EXPECT_EQ(pButton->GetUVState(), TwUiSTATE_NORMAL);
    system.SetFocusWindow(pButton);
    EXPECT_EQ(pButton->GetUVState(), TwUiSTATE_ACTIVE);
    EXPECT_EQ(pLayer->GetUVState(), TwUiSTATE_ACTIVE);
    EXPECT_EQ(pPartner->GetUVState(), TwUiSTATE_NORMAL);
    pPartner->m_pFocusPartner = pButton;
    EXPECT_EQ(pPartner->GetUVState(), TwUiSTATE_ACTIVE);
    pButton->SetStyle(TwUiSTYLE_DISABLED, true);
    EXPECT_EQ(pButton->GetUVState(), TwUiSTATE_DISABLED);
}

TEST_F(Windows, AGroupKeepsItsArrangementAtTheEdgeOfItsLayer)
{
    Listener* pLayer = AddLayer(100, 100, 200, 100);
    auto* pFirst = AddControl<TwUiButton>(pLayer, 120, 120, 30, 30);
    auto* pSecond = AddControl<TwUiButton>(pLayer, 170, 140, 30, 30);
    system.m_selection = {pFirst, pSecond};
    const auto getRects = [&] { return GetRect(pFirst) + ", " + GetRect(pSecond); };
    system.MoveSelection(-50, 500);   // by the keys
    EXPECT_EQ(getRects(), "100 150 30 30, 150 170 30 30");
    system.s_pPressedWnd = pSecond;   // by the mouse, which holds one of them
    pSecond->SetPos(110, 120);
    system.MoveSelection(-40, -50);
    EXPECT_EQ(getRects(), "100 100 30 30, 150 120 30 30");
    system.s_pPressedWnd = nullptr;
}

TEST_F(Windows, SelectionKeepsLayersAndControlsApart)
{
    Listener* pOne = AddLayer(0, 0, 100, 100);
    Listener* pTwo = AddLayer(200, 0, 100, 100);
    auto* pButton = AddControl<TwUiButton>(pOne, 20, 20, 30, 30);
    auto* pOther = AddControl<TwUiButton>(pOne, 20, 60, 30, 30);
    EXPECT_TRUE(system.ToggleSelection(pOne));
    EXPECT_EQ(system.m_selection, (std::vector<TwUiWindow*>{pOne, pButton, pOther}));
    EXPECT_TRUE(system.ToggleSelection(pButton));
    EXPECT_FALSE(system.IsSelected(pButton));
    EXPECT_TRUE(system.ToggleSelection(pTwo));
    EXPECT_FALSE(system.ToggleSelection(pButton));
    EXPECT_TRUE(system.ToggleSelection(pTwo));
    EXPECT_TRUE(system.ToggleSelection(pOne));
    EXPECT_TRUE(system.m_selection.empty());
    EXPECT_FALSE(system.GetFocusWindow());

    system.SelectInRect(10, 10, 60, 60);          // inside the layer, touching both buttons
    EXPECT_FALSE(system.ToggleSelection(pTwo));   // which would move without them
    EXPECT_EQ(system.m_selection, (std::vector<TwUiWindow*>{pButton, pOther}));
    system.ResizeSelection(1, 5, 0);
    EXPECT_EQ(GetRect(pOther), "20 60 35 30");
    system.SelectInRect(30, 10, 40, 70);   // across their middle
    EXPECT_EQ(system.m_selection, (std::vector<TwUiWindow*>{pButton, pOther}));
    system.SelectInRect(25, 25, 30, 65);   // begun within one of them
    EXPECT_EQ(system.m_selection, (std::vector<TwUiWindow*>{pButton, pOther}));
    system.SelectInRect(30, 65, 40, 80);   // all of it within the other
    EXPECT_TRUE(system.m_selection.empty());
    system.SelectInRect(90, 90, 210, 120);
    EXPECT_TRUE(system.IsSelected(pOne) && system.IsSelected(pTwo) && system.IsSelected(pButton));
    system.MoveSelection(10, 0);
    EXPECT_EQ(GetRect(pButton), "30 20 35 30");   // once, with its layer
}
