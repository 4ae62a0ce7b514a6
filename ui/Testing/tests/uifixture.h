#pragma once

#include "TwLanguage.h"
#include "TwUiButton.h"
#include "TwUiFontAttrManager.h"
#include "TwUiGDISkin.h"
#include "TwUiLayer.h"
#include "TwUiLoader.h"
#include "TwUiStore.h"
#include "TwUiSystem.h"
#include "TwUiView.h"
#include "testing/testfolder.h"
#include "twkernel.h"

#include <cstring>

/// Knows the texts 0 to 99.
class NumberView : public TwUiView
{
public:
    bool GetText(int nID, char* szOut) override { return nID >= 0 && nID < 100 && sprintf(szOut, "text %d", nID) > 0; }
};

/// A window that writes down what reaches it.
class Listener : public TwUiLayer
{
public:
    using TwUiLayer::TwUiLayer;

    intptr_t ProcessMessage(const TwUiMessage* pMessage) override
    {
        Messages.push_back(*pMessage);
        return TwUiLayer::ProcessMessage(pMessage);
    }
    /// How often the message came since the last question.
    int Take(int nMsg)
    {
        int nCount = 0;
        for (const TwUiMessage& message : Messages)
            nCount += message.nMsg == nMsg;
        Messages.clear();
        return nCount;
    }

    std::vector<TwUiMessage> Messages;
};

/// A system without a screen, 800 x 600, and a folder for its files.
class UiFixture : public TestFolder
{
protected:
    UiFixture() : kernel(Drive("data"))
    {
        Write("data/Menu/none", "");
        g_Language.SetLanguage(TwLANGUAGE_KOR);
        system.InitializeWithStore(new TwUiGDISkin([] { return 0; }), new NumberView, new TwUiLoader, new TwUiStore, 800, 600);
        TwResetAsserts();
    }
    ~UiFixture() override { g_UiFontAttr = TwUiFontAttrManager(); }

    Listener* AddLayer(int x, int y, int nWidth, int nHeight)
    {
        auto* pLayer = new Listener(m_nNextClass += 0x100000, x, y, nullptr);
        pLayer->SetRect(x, y, nWidth, nHeight);
        system.RegisterWindow(pLayer);
        return pLayer;
    }
    template <class Control>
    Control* AddControl(TwUiWindow* pLayer, int x, int y, int nWidth, int nHeight)
    {
        auto* pControl = new Control(pLayer->m_hClass + ++m_nNextControl, x, y, pLayer);
        pControl->SetRect(x, y, nWidth, nHeight);
        return pControl;
    }

    void Press(int x, int y) { system.SendInputMessage(TwUiMSG_LBUTTONDOWN, 0, 0, {x, y}); }
    void Move(int x, int y) { system.SendInputMessage(TwUiMSG_MOUSEMOVE, 0, 0, {x, y}); }
    void Release(int x, int y) { system.SendInputMessage(TwUiMSG_LBUTTONUP, 0, 0, {x, y}); }
    void Click(int x, int y)
    {
        Press(x, y);
        Release(x, y);
    }
    void Key(int nCode)
    {
        system.SendInputMessage(TwUiMSG_KEY, 0, nCode, {0, 0});
        system.Update();
    }

    CTwKernel kernel;
    TwUiSystem system;

private:
    int m_nNextClass = 0;
    int m_nNextControl = 0;
};

inline std::string GetRect(const TwUiWindow* p)
{
    return std::to_string(p->m_nX) + ' ' + std::to_string(p->m_nY) + ' ' + std::to_string(p->m_nWidth) + ' ' + std::to_string(p->m_nHeight);
}
