#include "QmButtonNames.h"
#include "QmCaption.h"
#include "QmGameData.h"
#include "QmInput.h"
#include "QmSpeech.h"
#include "QmTextTable.h"
#include "QmWorld.h"
#include "testing/starterfolder.h"
#include "TwLanguage.h"
#include "TwUiClassIDManager.h"
#include "TwUiFont.h"
#include "TwUiFontAttrManager.h"
#include "TwUiGDISkin.h"
#include "TwUiGameView.h"
#include "TwUiLayer.h"
#include "TwUiListBox.h"
#include "TwUiLoader.h"
#include "TwUiSystem.h"
#include "TwUiUVManager.h"
#include "twfolder.h"
#include <algorithm>

/// The game's interface without the game.
class Screens : public StarterFolder
{
protected:
    Screens()
    {
        g_Language.SetLanguage(TwLANGUAGE_KOR);
        kernel.Initialize(Window(), 1280, 720, true, false);
        kernel.SetImageProcessEnable(0);
        kernel.CreateUI();
        kernel.CreateCameraObject(-1, 0, 0, 1, 1, false);
        kernel.ChangeDirectory("data");
        g_TextTable = new CQmTextTable;
        g_pUiFont = new CTwUiFont;
        g_UiClassID.Load();
        g_UiUV.Load();
        system.SetMode(TwUiMODE_GAME);
        system.Initialize(new TwUiGDISkin([] { return 0; }), new TwUiGameView, new TwUiLoader, 1280, 720);
        Speak(TwLANGUAGE_KOR);
    }
    ~Screens() override
    {
        system.DestroyAllWindows();
        g_UiUV.Clear();
        g_UiClassID.Clear();
        delete std::exchange(g_pUiFont, nullptr);
        delete std::exchange(g_TextTable, nullptr);
    }

    void Speak(int nLanguage)
    {
        g_Language.SetLanguage(nLanguage);
        EXPECT_TRUE(g_TextTable->LoadDefault(0));
        EXPECT_TRUE(g_TextTable->LoadStage("UserTextTable0000_KOR.txt"));
        g_pUiFont->UpdateLanguage();
        EXPECT_TRUE(g_UiFontAttr.Load());
    }
    void Open(const std::string& name)
    {
        system.DestroyAllWindows();
        system.pLoader->Clear();
        system.LoadFile(kernel.GetFullName(("Menu\\" + name).c_str()));
        for (const auto& [hClass, pItem] : system.pLoader->GetClasses())
            if (pItem->nType == TwUiTYPE_LAYER)
                system.CreateWindowFromClass(hClass, -1, -1);
    }
    void Show()
    {
        system.RenderAll();
        ShowFrame();
    }

    CTwKernel kernel;
    TwUiSystem system;
};

TEST_F(Screens, TextsFitTheirPlacesInAllLanguages)
{
    int nTexts = 0;
    for (const int nLanguage : {TwLANGUAGE_ENG, TwLANGUAGE_KOR, TwLANGUAGE_JPN}) {
        Speak(nLanguage);
        for (const auto& entry : std::filesystem::directory_iterator(Linux("data/Menu"))) {
            if (entry.path().extension() != ".uit")
                continue;
            Open(entry.path().filename());
            ASSERT_FALSE(system.m_windows.empty()) << entry.path();
            for (const TwUiWindow* pLayer : system.m_windows)
                for (TwUiWindow* p : pLayer->m_children) {
                    if (!p->m_pszText)
                        continue;
                    int nWidth, nHeight, nLines;
                    const std::string text = g_UiFontAttr.GetAttrString(p->m_nFontAttr[0]) + NameButtons(p->m_pszText, 0);
                    g_pUiFont->MeasureText(&nWidth, &nHeight, &nLines, 0, 0, -1, 0, text.c_str());
                    EXPECT_LT(nWidth, p->m_nWidth) << entry.path() << ": " << p->m_pszText;
                    EXPECT_GT(nWidth, 0);
                    ++nTexts;
                }
        }
    }
    EXPECT_GT(nTexts, 300);
    EXPECT_STREQ(TwGetAssertText(), "");
}

TEST_F(Screens, CaptionsFitTheScreenInAllLanguages)
{
    constexpr int nFirstID = 2000, nPortraitWidth = 128, nLongest = 256;
    for (const int nLanguage : {TwLANGUAGE_ENG, TwLANGUAGE_KOR, TwLANGUAGE_JPN}) {
        Speak(nLanguage);
        char szText[nLongest];
        int nID = nFirstID;
        for (; g_TextTable->GetText(nID, sizeof szText, szText); ++nID) {
            int nWidth, nHeight, nLines;
            g_pUiFont->MeasureText(&nWidth, &nHeight, &nLines, 0, 0, -1, 0, ("@(reset) " + NameButtons(szText, 0)).c_str());
            EXPECT_LT(nWidth, 1280 - nPortraitWidth) << szText;
        }
        EXPECT_GT(nID, nFirstID + 10);
    }
}

TEST_F(Screens, NoticesAreReadOneAfterTheOther)
{
    constexpr int nSecond = 60;
    const CQmWorld noStage;   // which could pause
    const CQmInput noKeys;
    CQmCaption caption;
    caption.Setup();
    const auto countBright = [&] {
        caption.Render();
        Show();
        int nBright = 0;
        for (int y = 600; y < 720; ++y)
            for (int x = 600; x < 680; ++x)
                nBright += (Pixel(x, y) & 255) > 128;
        return nBright;
    };
    for (const char* szText : {"H", "HH", "H", "HH", "HHH\nHHH"})   // the last stays on the screen, too
        caption.AddNotice(szText);
    const int nLetter = countBright();
    EXPECT_GT(nLetter, 30);
    for (const int nLetters : {1, 2, 6, 0}) {
        EXPECT_EQ(countBright(), nLetters * nLetter);
        for (int i = 0; i < nSecond; ++i)
            caption.Update();
    }
}

TEST_F(Screens, NoticesFitTheScreenInAllLanguages)
{
    constexpr int nLeft = 4, nRight = 1276;
    const CQmWorld noStage;
    const CQmInput noKeys;
    char szFolder[MAX_PATH];
    GetCurrentDirectoryA(MAX_PATH, szFolder);
    for (const int nLanguage : {TwLANGUAGE_ENG, TwLANGUAGE_KOR, TwLANGUAGE_JPN})
        for (const std::string& text :
             {szFolder + std::string("\\") + std::string(60, 'x'),
              std::string("Kinds of props that this game doesn't have: 2900 2901 2902 2903 2904 2905 2906 2907")}) {
            Speak(nLanguage);
            CQmCaption caption;
            caption.Setup();
            caption.AddNotice(text);
            caption.Render();
            Show();
            int nInside = 0, nAtEdges = 0;
            for (int y = 600; y < 720; ++y)
                for (int x = 0; x < 1280; ++x)
                    ((x < nLeft || x >= nRight) ? nAtEdges : nInside) += (Pixel(x, y) & 255) > 128;
            EXPECT_GT(nInside, 1000) << text;
            EXPECT_EQ(nAtEdges, 0) << text << " in language " << nLanguage;
        }
}

TEST_F(Screens, ALongSpeechIsSeenToItsEnd)
{
    constexpr int nShort = 2900, nLong = 2901, nWords = 45;
    std::string speech;
    for (int i = 0; i < nWords; ++i)
        speech += "Hold! ";
    Write("data/text/ENG/UserTextTable0000_ENG.txt",
          std::to_string(nShort) + " \"Hold!\"\n" + std::to_string(nLong) + " \"" + speech + "\"\n");
    Speak(TwLANGUAGE_ENG);
    const CQmWorld noStage;
    CQmUVTable portraits;
    {
        const CTwFolder folder("interface");
        portraits.Load("TestPortrait");
    }
    const auto countBright = [&](int nText) {
        CQmSpeech panel;
        panel.Bind(&portraits);
        panel.Start(0, nText, 1, 0, 520, 1280, 200);
        panel.Render();
        Show();
        int nBright = 0;
        for (int y = 500; y < 720; ++y)
            for (int x = 0; x < 1280; ++x)
                nBright += (Pixel(x, y) & 255) > 128;
        return nBright;
    };
    const int nOneWord = countBright(nShort);
    EXPECT_GT(nOneWord, 100);
    EXPECT_EQ(countBright(nLong), nWords * nOneWord);
}

TEST_F(Screens, KeysStandInTheHalfOfTheirPlayer)
{
    constexpr int texts[] = {2013, 2014, 2016, 2022, 2023};   // they name keys
    const CQmWorld noStage;
    g_QMGameData.nPlayerCount = 2;
    for (const int nLanguage : {TwLANGUAGE_ENG, TwLANGUAGE_KOR, TwLANGUAGE_JPN}) {
        Speak(nLanguage);
        for (const int nText : texts) {
            CQmCaption caption;
            caption.Setup();
            caption.Show(nText, 1);
            caption.Render();
            Show();
            int nBright[2] = {};
            for (int y = 560; y < 720; ++y)
                for (int x = 0; x < 1280; ++x)
                    nBright[x >= 630] += (Pixel(x, y) & 255) > 128;
            EXPECT_GT(nBright[0], 1000) << nLanguage << ' ' << nText;
            EXPECT_EQ(nBright[1], 0) << nLanguage << ' ' << nText;
        }
    }
    g_QMGameData.nPlayerCount = 1;
}

TEST_F(Screens, TheFocusedButtonStandsOut)
{
    Open("UiTitle.uit");
    system.SetFocusWindow(system.m_windows[0]);
    Show();
    const DWORD nFocused = Pixel(500, 300), nNormal = Pixel(500, 356);
    EXPECT_GT(nFocused >> 16, (nFocused & 255) * 2);   // rust
    EXPECT_LT(nNormal >> 16, 100u);
    system.m_windows[0]->FocusChild(0x301002);
    Show();
    EXPECT_NEAR(int(Pixel(500, 356) >> 16), int(nFocused >> 16), 3);   // the picture behind shines through
}

TEST_F(Screens, WindowsWithoutPictures)
{
    auto* pLayer = new TwUiLayer(0x7700000, 0, 0, nullptr);
    pLayer->SetRect(0, 0, 300, 200);
    system.RegisterWindow(pLayer);
    auto* pList = new TwUiListBox(0x7702001, 20, 20, pLayer);
    pList->SetRect(20, 20, 200, 100);
    pList->m_nItemWidth = 200;
    pList->SetLine(2);
    pList->m_bShowSelBox = false;
    for (const char* szItem : {"first", "", "third"})
        pList->AddItem(szItem, 0);
    pLayer->m_color[3] = 0.5f;
    Show();
    const struct
    {
        int x, y;
        DWORD nColor;
    } cases[] = {{1, 1, 0xFFFFFF},    {298, 100, 0x000000}, {10, 10, 0xB2B2B2}, {20, 50, 0xFFFFFF},
                 {219, 50, 0x000000}, {100, 95, 0xB2B2B2},  {299, 201, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(Pixel(c.x, c.y), c.nColor) << c.x << ", " << c.y;
    DWORD nBrightest = 0;   // of the first row's text, half seen through like its layer
    for (int x = 22; x < 100; ++x)
        nBrightest = std::max(nBrightest, Pixel(x, 34));
    EXPECT_NEAR(int(nBrightest & 255), 0xD8, 2);
}

TEST_F(Screens, TextsComeFromTheTableOfTheirNumber)
{
    char szText[256];
    Speak(TwLANGUAGE_ENG);
    EXPECT_TRUE(g_TextTable->GetText(10, sizeof szText, szText));
    EXPECT_STREQ(szText, "One player");
    EXPECT_TRUE(g_TextTable->GetText(2001, sizeof szText, szText));
    EXPECT_STREQ(szText, "Stay close. I go first.");
    EXPECT_FALSE(g_TextTable->GetText(1999, sizeof szText, szText));
    EXPECT_FALSE(g_TextTable->LoadStage("abc"));
}
