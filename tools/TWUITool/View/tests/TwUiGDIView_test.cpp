#include "TwUiGDIView.h"

#include "testing/starterfolder.h"
#include "TextTableSet.h"
#include "TwLanguage.h"
#include "TwUiButton.h"
#include "TwUiClassIDManager.h"
#include "TwUiFont.h"
#include "TwUiGDISkin.h"
#include "TwUiLayer.h"
#include "TwUiListCtrl.h"
#include "TwUiLoader.h"
#include "TwUiStore.h"
#include "TwUiSystem.h"
#include "TwUiUVManager.h"

/// The layout tool's surface without the tool.
class EditingView : public StarterFolder
{
protected:
    EditingView()
    {
        g_Language.SetLanguage(TwLANGUAGE_ENG);
        pView = new TwUiGDIView;
        system.InitializeWithStore(new TwUiGDISkin([] { return 0; }), pView, new TwUiLoader, new TwUiStore, 1280, 720);
        pView->Initialize(Window(), 400, 300);
        Kernel().CreateCameraObject(-1, 0, 0, 1, 1, false);
        EXPECT_TRUE(g_TextTableSet.Load(0));
    }
    ~EditingView() override
    {
        system.DestroyAllWindows();
        g_UiUV.Clear();
        g_UiClassID.Clear();
        g_TextTableSet.Destroy();
    }

    TwUiSystem system;
    TwUiGDIView* pView;
};

TEST_F(EditingView, ZoomsScrollsAndMarksWindows)
{
    auto* pLayer = new TwUiLayer(0x7700000, 100, 100, nullptr);
    pLayer->SetRect(100, 100, 50, 20);
    system.RegisterWindow(pLayer);
    pView->m_nZoom = 2;
    pView->m_ptScroll = {10, 0};
    system.RenderAll();
    ShowFrame();
    const RECT drawn = GetInk({0, 0, 400, 300});
    EXPECT_EQ(drawn.left, 190);
    EXPECT_EQ(drawn.top, 200);
    EXPECT_EQ(drawn.right, 290);
    EXPECT_EQ(drawn.bottom, 239);   // the last row is its shadow

    EXPECT_FALSE(pView->DrawResizeHandles());
    system.SetFocusWindow(pLayer);
    EXPECT_TRUE(pView->DrawResizeHandles());
    ShowFrame();
    EXPECT_EQ(Pixel(199, 205), 0xFFFFFFu);   // right side of the grip
    EXPECT_EQ(Pixel(195, 205), 0u);

    pView->Initialize(Window(), 300, 200);   // another size
    EXPECT_EQ(Kernel().GetDevice()->GetBackBufferWidth(), 300);
}

TEST_F(EditingView, DrawsNoMoreRowsThanAListIsHigh)
{
    constexpr int nDebugSubList = 1056769;
    auto* pList = new TwUiListCtrl(nDebugSubList, 100, 100, nullptr);
    pList->SetRect(100, 100, 200, 50);
    pList->SetLine(2000000000);
    system.RegisterWindow(pList);
    system.RenderAll();   // would not end
    ShowFrame();
    EXPECT_GT(GetInk({0, 0, 400, 300}).right, 100);
}

TEST_F(EditingView, ShowsAPageWithItsPieces)
{
    EXPECT_TRUE(pView->DrawUVPage());
    ShowFrame();
    EXPECT_GT(GetInk({0, 0, 400, 300}).right, 390);
    pView->DrawFontAttrPreview();
    ShowFrame();
    EXPECT_EQ(Pixel(300, 250), 0x666666u);
    g_UiUV.m_nCurTexture = -1;
    EXPECT_FALSE(pView->DrawUVPage());
}

TEST_F(EditingView, NumbersOfPiecesLookTheSameAfterOtherTexts)
{
    g_UiUV.m_bShowUVID = true;
    const auto getPicture = [this] {
        std::vector<DWORD> pixels(400 * 300);
        pView->DrawUVPage();
        ShowFrame();
        D3DReadWindow(Window(), {0, 0, 400, 300}, pixels.data(), 400 * sizeof(DWORD));
        return pixels;
    };
    const std::vector<DWORD> before = getPicture();
    g_pUiFont->DrawText(0, 0, -1, -1, "@(reset)@(space=9)wide", 1);
    ShowFrame();
    EXPECT_TRUE(getPicture() == before);
}

TEST_F(EditingView, TextsChangeInTheirLanguage)
{
    char szText[256];
    EXPECT_TRUE(g_TextTableSet.Add(1500, "new", "TXT_NEW"));
    EXPECT_FALSE(g_TextTableSet.Add(2000, "new", nullptr));
    g_Language.SetLanguage(TwLANGUAGE_JPN);
    EXPECT_FALSE(g_TextTableSet.Add(1501, "new", nullptr));
    EXPECT_TRUE(g_TextTableSet.SetText(1500, "changed"));
    Write("data/text/DefaultTextTableDefine.h", "made in English");
    EXPECT_TRUE(g_TextTableSet.Save(0));
    EXPECT_EQ(Read("data/text/DefaultTextTableDefine.h"), "made in English");
    g_Language.SetLanguage(TwLANGUAGE_ENG);
    EXPECT_TRUE(pView->GetText(1500, szText));
    EXPECT_STREQ(szText, "new");
    EXPECT_TRUE(g_TextTableSet.Remove(1500));
    g_Language.SetLanguage(TwLANGUAGE_JPN);
    EXPECT_FALSE(g_TextTableSet.HasID(1500));
}

TEST_F(EditingView, WindowsHoldTheLongestTexts)
{
    const std::string text(980, 'x');
    EXPECT_TRUE(g_TextTableSet.CanHold(1500, text.c_str(), ""));
    EXPECT_FALSE(g_TextTableSet.CanHold(1500, (text + text).c_str(), ""));
    EXPECT_TRUE(g_TextTableSet.Add(1500, text.c_str(), nullptr));
    auto* pLayer = new TwUiLayer(0x7700000, 100, 100, nullptr);
    system.RegisterWindow(pLayer);
    pLayer->SetTextID(1500);
    EXPECT_EQ(pLayer->m_pszText, text);
}
