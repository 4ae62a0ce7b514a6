#include "QmMenuScreen.h"

#include "QmButtonNames.h"
#include "QmGameData.h"
#include "QmInterfaceManager.h"
#include "QmMenuMessageBox.h"
#include "QmTextTable.h"
#include "TwUiLayer.h"
#include "TwUiListBox.h"
#include "TwUiSkin.h"
#include "TwUiSystem.h"
#include "TwUiText.h"
#include "dinput.h"
#include "twdiagnostics.h"

#include <string>

namespace {

/// The window of a screen; hands on what its controls report.
class CQmMenuLayer : public TwUiLayer
{
public:
    explicit CQmMenuLayer(CQmMenuScreen* pScreen) : m_pScreen(pScreen) {}

    intptr_t ProcessMessage(const TwUiMessage* pMessage) override
    {
        if (TwUiWindow* pFrom = m_pScreen->HasLedOn() ? nullptr : TwUiGetWindow(pMessage->hWnd)) {
            if (pMessage->nMsg == TwUiMSG_CLICKED)
                m_pScreen->OnClick(*pFrom);
            else if (pMessage->nMsg == TwUiMSG_KEY)
                m_pScreen->OnKey(*pFrom, int(pMessage->dwParam2));
        }
        return TwUiLayer::ProcessMessage(pMessage);
    }

private:
    CQmMenuScreen* const m_pScreen;
};

constexpr int PICTURE_MODE = 1;   // without a picture no frame is drawn

TwUiSystem& UI() { return *TwUiSystem::GetInstance(); }

/// On the page, in white.
void AddLine(TwUiWindow& page, int nTop, const std::string& text)
{
    constexpr int nLeft = 80, nWidth = 1000;
    auto* pText = new TwUiText(-1, nLeft, nTop, &page);   // the page's own
    pText->m_nWidth = nWidth;
    pText->m_nImageMode = PICTURE_MODE;
    pText->SetText((WHITE_TEXT + text).c_str());
}

}

CQmMenuScreen::~CQmMenuScreen() { DestroyWindow(m_hWindow); }

void CQmMenuScreen::OnMessageBox(int nType, TwUiHandle hFocusWindow, int nAnswer)
{
    TwUiWindow* pAsked = TwUiGetWindow(hFocusWindow);
    if (nAnswer == ANSWER_YES)
        OnYes(nType, pAsked);
    else if (pAsked)
        UI().SetFocusWindow(pAsked);
}

void CQmMenuScreen::TakeFocus()
{
    if (TwUiWindow* pWindow = TwUiGetWindow(m_hWindow))
        UI().SetFocusWindow(pWindow);
    FocusControl(m_hFocused);
}

bool CQmMenuScreen::HasFocus() const
{
    const TwUiWindow* pFocus = UI().GetFocusWindow();
    return pFocus && FindControl(pFocus->m_hClass) == pFocus;
}

void CQmMenuScreen::NameLayout(const char* szFile) const
{
    constexpr int nTop = 12;
    if (TwUiWindow* pWindow = TwUiGetWindow(m_hWindow))
        AddLine(*pWindow, nTop, std::string(szFile) + " cannot be read.");
}

TwUiHandle CQmMenuScreen::CreateLayer(int hLayer)
{
    constexpr int nTop = 200;
    auto pLayer = std::make_unique<CQmMenuLayer>(this);
    TwUiHandle hWindow = UI().BuildWindowFromClass(pLayer.get(), hLayer, -1, -1);
    if (!hWindow) {   // keys lead out of the page all the same
        TwConsolePrint("No layout has the scene 0x%X", unsigned(hLayer));
        pLayer->Create(TwUiTYPE_LAYER, hLayer, 0, 0, 0, 0, TwUiSTYLE_VISIBLE, nullptr);
        pLayer->m_nImageMode = PICTURE_MODE;
        AddLine(*pLayer, nTop, "This page cannot be read. The console (F2) names the file.");
        UI().RegisterWindow(pLayer.get());
        hWindow = pLayer->GetHWnd();
    }
    pLayer->SetStyle(TwUiSTYLE_DISABLED, false);   // or no key would lead out of it
    UI().SetFocusWindow(pLayer.release());
    return hWindow;
}

void CQmMenuScreen::DestroyWindow(TwUiHandle& hWindow)
{
    if (hWindow)
        UI().DestroyWindow(hWindow);
    hWindow = 0;
}

void CQmMenuScreen::Push(int nCommand, intptr_t dwParam1)
{
    if (nCommand == MENU_CMD_NONE || m_bHasAsked)
        return;
    m_bHasLedOn = true;
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(nCommand, dwParam1);
}

void CQmMenuScreen::Ask(int nType, const TwUiWindow& from)
{
    m_bHasAsked = true;
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_ASK, nType, reinterpret_cast<intptr_t>(this),
                                                                      from.GetHWnd());
}

TwUiWindow* CQmMenuScreen::FindControl(int hClass) const
{
    TwUiWindow* pWindow = TwUiGetWindow(m_hWindow);
    return pWindow ? pWindow->FindByClass(hClass) : nullptr;
}

/// Not what the layout leaves out, hides or disables.
bool CQmMenuScreen::CanFocus(int hClass) const
{
    const TwUiWindow* pControl = FindControl(hClass);
    return pControl && pControl->TakesKeys();
}

void CQmMenuScreen::FocusControl(int hClass)
{
    if (!CanFocus(hClass))
        return;
    m_hFocused = hClass;
    UI().SetFocusWindow(FindControl(hClass));
}

void CQmMenuScreen::SetControlText(int hClass, const char* szText) const
{
    if (TwUiWindow* pControl = FindControl(hClass))
        pControl->SetLabel(-1, szText, pControl->m_nUserValue);
}

void CQmMenuScreen::TellMissingController(int hClass) const
{
    constexpr int nNeedsController = 112;
    char szText[256];
    TwUiWindow* pControl = FindControl(hClass);
    if (!pControl)
        return;
    pControl->SetTextID(pControl->m_nTextID);
    if (g_QMGameData.nPlayerCount == 2 && !HasController(0) && !HasController(1) &&
        g_TextTable->GetText(nNeedsController, sizeof szText, szText))
        pControl->SetText(szText);
}

void CQmMenuScreen::AddToList(int hList, const char* szText, int nData) const
{
    if (auto* pList = static_cast<TwUiListBox*>(FindControl(hList)))
        pList->AddItem(szText, nData);
}

void CQmMenuScreen::FillList(int hList, const char* szName, int nCount) const
{
    for (int i = 0; i < nCount; ++i)
        AddToList(hList, (szName + std::to_string(i + 1)).c_str(), i);
}

void CQmMenuScreen::StepFocus(const TwUiWindow& from, int nKey, int hFirst, int nCount)
{
    const auto isInColumn = [=](int hClass) { return hClass >= hFirst && hClass < hFirst + nCount; };
    const int nStep = nKey == KEY_DOWN ? 1 : nKey == KEY_UP ? -1 : 0;
    if (!nStep)
        return;
    const int hBefore = nStep > 0 ? hFirst - 1 : hFirst + nCount;   // from a control beside the column the choice enters it
    int hNext = (isInColumn(from.m_hClass) ? from.m_hClass : hBefore) + nStep;
    while (isInColumn(hNext) && !CanFocus(hNext))
        hNext += nStep;
    if (isInColumn(hNext))
        FocusControl(hNext);
}

CQmMenuTimedScreen::CQmMenuTimedScreen(int nScreenID, int hLayer, int nUpdates, int nNextCommand)
    : CQmMenuScreen(nScreenID), m_nEnd(UI().pSkin->GetTime() + nUpdates), m_nNextCommand(nNextCommand)
{
    m_hWindow = UI().CreateWindowFromClass(hLayer, -1, -1);
    if (!m_hWindow)
        m_hWindow = CreateLayer(hLayer);   // which says so
}

void CQmMenuTimedScreen::Update()
{
    if (m_bDone || UI().pSkin->GetTime() <= m_nEnd)
        return;
    m_bDone = true;
    DestroyWindow(m_hWindow);
    Push(m_nNextCommand);
}

CQmMenuPage::CQmMenuPage(int nScreenID, int hLayer, int nConfirmCommand, int nBackCommand, const List& list)
    : CQmMenuScreen(nScreenID), m_nConfirmCommand(nConfirmCommand), m_nBackCommand(nBackCommand)
{
    m_hWindow = CreateLayer(hLayer);
    FillList(list.hClass, list.szName, list.nCount);
}

void CQmMenuPage::OnKey(TwUiWindow&, int nKey)
{
    if (nKey == KEY_CONFIRM)
        Push(m_nConfirmCommand);
    else if (nKey == KEY_BACK)
        Push(m_nBackCommand);
}
