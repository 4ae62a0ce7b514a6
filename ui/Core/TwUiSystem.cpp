#include "TwUiSystem.h"

#include "TwUiButton.h"
#include "TwUiImageCtrl.h"
#include "TwUiLayer.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiLoader.h"
#include "TwUiSkin.h"
#include "TwUiSlider.h"
#include "TwUiStore.h"
#include "TwUiText.h"
#include "TwUiView.h"

#include <algorithm>
#include <utility>

namespace {

/// Buttons of the pointer; the last two come from programs only.
bool IsPress(int nMsg) { return nMsg == TwUiMSG_LBUTTONDOWN || nMsg == TwUiMSG_FOCUSREQUEST || nMsg == 1002 || nMsg == 1005; }

}

TwUiSystem::~TwUiSystem()
{
    DestroyAllWindows();
    delete pSkin;
    delete pView;
    delete pLoader;
    delete pStore;
}

bool TwUiSystem::Initialize(TwUiSkin* pNewSkin, TwUiView* pNewView, TwUiLoader* pNewLoader, int nWidth, int nHeight)
{
    TwAssert(pNewSkin, "pSkin");
    TwAssert(pNewView, "pView");
    TwAssert(pNewLoader, "pLoader");
    pSkin = pNewSkin;
    pView = pNewView;
    pLoader = pNewLoader;
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    return true;
}

bool TwUiSystem::InitializeWithStore(TwUiSkin* pNewSkin, TwUiView* pNewView, TwUiLoader* pNewLoader, TwUiStore* pNewStore, int nWidth,
                                     int nHeight)
{
    TwAssert(pNewStore, "pStore");
    pStore = pNewStore;
    return Initialize(pNewSkin, pNewView, pNewLoader, nWidth, nHeight);
}

bool TwUiSystem::LoadFile(const char* szPath) { return pLoader && pLoader->LoadFile(szPath); }

void TwUiSystem::PostMessage(TwUiHandle hWnd, int nMsg, intptr_t dwParam1, intptr_t dwParam2)
{
    m_messages.push_back({hWnd, nMsg, dwParam1, dwParam2, 0, 0, 0});
}

intptr_t TwUiSystem::SendMessage(TwUiHandle hWnd, int nMsg, intptr_t dwParam1, intptr_t dwParam2)
{
    TwUiMessage message = {hWnd, nMsg, dwParam1, dwParam2, 0, 0, 0};
    return DispatchMessage(&message);
}

intptr_t TwUiSystem::NotifyWindow(TwUiHandle hTarget, TwUiHandle hSource, int nMsg, intptr_t dwParam1, intptr_t dwParam2)
{
    const TwUiMessage message = {hSource, nMsg, dwParam1, dwParam2, 0, 0, 0};
    if (pSkin && pSkin->FilterMessage(&message))
        return 0;
    TwUiWindow* pTarget = TwUiGetWindow(hTarget);
    return pTarget ? pTarget->ProcessMessage(&message) : 0;
}

intptr_t TwUiSystem::DispatchMessage(TwUiMessage* pMessage)
{
    if (pSkin) {
        pMessage->dwTime = pSkin->GetTime();
        if (pSkin->FilterMessage(pMessage))
            return 0;
    }
    if (TwUiWindow* pWindow = TwUiGetWindow(pMessage->hWnd))
        return pWindow->ProcessMessage(pMessage);

    // The pointer beside all windows: a release ends a drag, anything else that a button does takes the focus away.
    if (pMessage->nMsg == TwUiMSG_LBUTTONUP && pSkin) {
        if (pSkin->m_Drag.bActive) {
            pSkin->m_Drag.hTarget = 0;
            pSkin->m_Drag.hTargetClass = 0;
            pSkin->m_Drag.msgDrop = *pMessage;
            pSkin->Drop(nullptr, pMessage);
        }
        pSkin->m_Drag = TwUiDragInfo();
    } else if (IsPress(pMessage->nMsg)) {
        ClearFocus();
    }
    return 0;
}

void TwUiSystem::ClearFocus()
{
    if (s_pFocusWnd)
        s_pFocusWnd->Send(TwUiMSG_KILLFOCUS, 0, 0);
    s_pFocusWnd = nullptr;
}

intptr_t TwUiSystem::SendInputMessage(int nMsg, intptr_t dwParam1, intptr_t dwParam2, POINT point)
{
    if (nMsg == TwUiMSG_KEY) {
        const TwUiHandle hFocus = s_pFocusWnd ? s_pFocusWnd->GetHWnd() : 0;
        if (m_nMode == TwUiMODE_GAME)
            return hFocus ? SendMessage(hFocus, nMsg, dwParam1, dwParam2) : 0;
        PostMessage(hFocus, nMsg, dwParam1, dwParam2);
        return 0;
    }
    const TwUiWindow* pTarget = WindowFromPoint(point);
    TwUiMessage message = {pTarget ? pTarget->GetHWnd() : 0, nMsg, dwParam1, dwParam2, 0, int(point.x), int(point.y)};
    return DispatchMessage(&message);
}

void TwUiSystem::Update()
{
    while (!m_messages.empty()) {
        TwUiMessage message = m_messages.front();
        m_messages.pop_front();
        DispatchMessage(&message);
    }
    if (s_pFocusWnd || m_nMode == TwUiMODE_GAME)
        return;
    const auto first =
        std::find_if(m_windows.begin(), m_windows.end(), [](const TwUiWindow* p) { return !(p->m_dwStyle & TwUiSTYLE_DISABLED); });
    if (first != m_windows.end())
        SetFocusWindow(*first);
}

void TwUiSystem::RenderAll()
{
    for (auto itr = m_windows.rbegin(); itr != m_windows.rend(); ++itr)
        (*itr)->Render();
}

TwUiWindow* TwUiSystem::NewWindow(int nType, int hClass, int x, int y, TwUiWindow* pParent)
{
    switch (nType) {
    case TwUiTYPE_LAYER:
        return new TwUiLayer(hClass, x, y, pParent);
    case TwUiTYPE_BUTTON:
        return new TwUiButton(hClass, x, y, pParent);
    case TwUiTYPE_LISTBOX:
        return new TwUiListBox(hClass, x, y, pParent);
    case TwUiTYPE_LISTCTRL:
        return new TwUiListCtrl(hClass, x, y, pParent);
    case TwUiTYPE_TEXT:
        return new TwUiText(hClass, x, y, pParent);
    case TwUiTYPE_IMAGECTRL:
        return new TwUiImageCtrl(hClass, x, y, pParent);
    case TwUiTYPE_SLIDER:
        return new TwUiSlider(hClass, x, y, pParent);
    case TwUiTYPE_CHECKBUTTON: {
        auto* pButton = new TwUiButton(hClass, x, y, pParent);
        pButton->m_nType = nType;
        pButton->m_nMode = 1;
        return pButton;
    }
    default:
        TwAssert(false, "0");
        return nullptr;
    }
}

TwUiHandle TwUiSystem::CreateWindowByType(int nType, int hClass, int x, int y, TwUiWindow* pParent)
{
    TwUiWindow* pWindow = NewWindow(nType, hClass, x, y, pParent);
    if (!pWindow)
        return 0;
    if (nType == TwUiTYPE_LAYER && !pParent)
        RegisterWindow(pWindow);
    else
        pWindow->Post(TwUiMSG_REGISTERED, 0, 0);
    return pWindow->GetHWnd();
}

TwUiHandle TwUiSystem::CreateWindowFromClass(int hClass, int x, int y)
{
    TwUiWindow* pLayer = pLoader ? pLoader->CreateLayer(hClass, x, y) : nullptr;
    if (!pLayer)
        return 0;
    RegisterWindow(pLayer);
    return pLayer->GetHWnd();
}

TwUiHandle TwUiSystem::BuildWindowFromClass(TwUiLayer* pLayer, int hClass, int x, int y)
{
    if (pLoader)
        pLoader->BuildLayer(pLayer, hClass, x, y);
    if (!pLayer->IsWindow())
        return 0;
    RegisterWindow(pLayer);
    return pLayer->GetHWnd();
}

bool TwUiSystem::RegisterWindow(TwUiWindow* pWindow)
{
    TwAssert(pWindow->IsWindow(), "pWindow->IsWindow()");
    m_windows.insert(m_windows.begin(), pWindow);
    pWindow->Post(TwUiMSG_REGISTERED, 0, 0);
    return true;
}

void TwUiSystem::UnregisterWindow(TwUiWindow* pWindow)
{
    TwAssert(pWindow->IsWindow(), "pWindow->IsWindow()");
    pWindow->Send(TwUiMSG_CLOSE, 0, 0);
    TwAssert(std::erase(m_windows, pWindow), "itr != m_windows.end()");
}

bool TwUiSystem::CloseWindow(TwUiHandle hWnd)
{
    TwUiWindow* pWindow = TwUiGetWindow(hWnd);
    if (!pWindow)
        return false;
    if (!pWindow->m_pParent) {
        DestroyWindow(hWnd);
        return true;
    }
    pWindow->m_pParent->RemoveChild(pWindow);
    pWindow->Send(TwUiMSG_CLOSE, 0, 0);
    delete pWindow;
    return true;
}

void TwUiSystem::DestroyWindow(TwUiHandle hWnd)
{
    TwUiWindow* pWindow = TwUiGetWindow(hWnd);
    if (!pWindow)
        return;
    UnregisterWindow(pWindow);
    delete pWindow;
}

void TwUiSystem::DestroyAllWindows()
{
    m_messages.clear();
    ClearFocus();
    s_pPressedWnd = nullptr;
    for (TwUiWindow* pWindow : std::exchange(m_windows, {}))
        delete pWindow;
}

intptr_t TwUiSystem::SetFocusWindow(TwUiWindow* pWindow)
{
    if (m_nMode == TwUiMODE_GAME && pWindow) {
        if (pWindow->m_dwStyle & TwUiSTYLE_DISABLED)
            return 0;
        if (pWindow->m_nType == TwUiTYPE_LAYER) {
            const auto& children = pWindow->m_children;
            const auto first = std::find_if(children.begin(), children.end(), [](const TwUiWindow* p) { return p->TakesKeys(); });
            if (first != children.end())
                pWindow = *first;
        }
    }
    if (pWindow == s_pFocusWnd)
        return 0;
    const intptr_t nOld = s_pFocusWnd ? s_pFocusWnd->Send(TwUiMSG_KILLFOCUS, 0, 0) : 0;
    s_pFocusWnd = pWindow;
    if (!pWindow)
        return nOld;
    const TwUiHandle hWnd = pWindow->GetHWnd();
    SendMessage(hWnd, TwUiMSG_SETFOCUS, 0, 0);
    return SendMessage(hWnd, TwUiMSG_ACTIVATE, 0, 0);
}

TwUiWindow* TwUiSystem::FindWindowByClass(int hClass)
{
    for (TwUiWindow* pWindow : m_windows)
        if (TwUiWindow* pFound = pWindow->FindByClass(hClass))
            return pFound;
    return nullptr;
}

TwUiWindow* TwUiSystem::WindowFromPoint(POINT point)
{
    if (s_pPressedWnd)
        return s_pPressedWnd;
    for (TwUiWindow* pWindow : m_windows)
        if (TwUiWindow* pHit = pWindow->ChildFromPoint(point))
            return pHit;
    return nullptr;
}

void TwUiSystem::BringToFront(TwUiWindow* pWindow)
{
    const auto place = std::find(m_windows.begin(), m_windows.end(), pWindow);
    if (place == m_windows.end() || m_windows.size() == 1 || (pWindow->m_dwStyle & TwUiSTYLE_PINBACK))
        return;
    m_windows.erase(place);
    TwUiInsertAtFront(m_windows, pWindow);
}
