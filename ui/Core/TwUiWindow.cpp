/*
 * Keeps windows in a tree of parents and children with shared screen coordinates, and answers
 * messages by closing, raising, focusing, moving, resizing or dragging. Create makes a window's
 * handle and hangs it under its parent; from then on messages find it by that handle and arrive in
 * ProcessMessage. A press chooses what the following pointer moves do: a drag of the skin's,
 * resizing by an edge, or moving; the release ends it. Focus and pointer hold are static members
 * of TwUiSystem and the drag lies in the skin, so windows share them. Children are drawn from
 * first to last and hit in reverse order.
 */
#include "TwUiWindow.h"

#include "TwUiButton.h"
#include "TwUiException.h"
#include "TwUiLoader.h"
#include "TwUiSkin.h"
#include "TwUiSystem.h"
#include "TwUiView.h"

#include <algorithm>

namespace {

// Least width and height in pixels that dragging an edge leaves. The parent's edge goes before it,
// and SetRect does not apply it.
constexpr int MIN_SIZE = 10;

TwUiSystem* GetSystem() { return TwUiSystem::GetInstance(); }

bool IsPinned(const TwUiWindow* pWindow, TwUiStyle style) { return pWindow->m_dwStyle & style; }

/// Moves the low edge of a side to the point; the high one stays. Limited by the parent's low edge, unless the whole side lies beyond
/// it.
void DragLowEdge(int& nStart, int& nSize, int nPoint, const int* pLimit)
{
    // The high end is fixed first, as both values are derived from it. A side from 100 to 150
    // dragged to 145 starts at 140 and keeps 10 pixels; dragged to 90 with the limit 120 it starts
    // at 120 and is 30 long.
    const int nEnd = nStart + nSize;
    nStart = nEnd - std::max(nEnd - nPoint, MIN_SIZE);
    if (pLimit && *pLimit < nEnd)
        nStart = std::max(nStart, *pLimit);
    nSize = nEnd - nStart;
}

void DragHighEdge(int nStart, int& nSize, int nPoint, const int* pLimit)
{
    // Mirror of DragLowEdge: the start stays and the limit counts only if it lies beyond the
    // start. With start 100 and point 105 the end becomes 110.
    int nEnd = nStart + std::max(nPoint - nStart, MIN_SIZE);
    if (pLimit && *pLimit > nStart)
        nEnd = std::min(nEnd, *pLimit);
    nSize = nEnd - nStart;
}

/// Keeps a side inside the parent's; what is too large ends flush with its end.
int Clamp(int nStart, int nSize, int nParentStart, int nParentSize)
{
    // The upper bound is applied last, so it wins. In a parent from 100 to 300, a side of 50 put
    // at 280 lands at 250, while one of 250 lands at 50, left of the parent.
    return std::min(std::max(nStart, nParentStart), nParentStart + nParentSize - nSize);
}

}

void TwUiInsertAtFront(std::vector<TwUiWindow*>& list, TwUiWindow* pWindow)
{
    auto place = list.begin();
    // The search stops at the first window not pinned to the front: with F pinned, [F, A] becomes
    // [F, B, A]. If the whole list is pinned, the new window goes to its end. A pinned one goes
    // before the other pinned ones.
    if (!IsPinned(pWindow, TwUiSTYLE_PINFRONT))
        place = std::find_if(list.begin(), list.end(), [](const TwUiWindow* p) { return !IsPinned(p, TwUiSTYLE_PINFRONT); });
    list.insert(place, pWindow);
}

TwUiWindow::~TwUiWindow()
{
    // The handle dies before the children do. The window does not take itself off its parent's
    // lists, so whoever deletes a child erases it there first, as OnClose does.
    TwUiDestroyHandle(m_hWnd);
    for (TwUiWindow* pChild : m_children)
        delete pChild;
}

bool TwUiWindow::Create(int nType, int hClass, int x, int y, int nWidth, int nHeight, DWORD dwStyle, TwUiWindow* pParent)
{
    m_nType = nType;
    m_hClass = hClass;
    m_nX = x;
    m_nY = y;
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    // Must be set before AddChild, which reads TwUiSTYLE_GROUP from it.
    m_dwStyle = dwStyle;
    m_hParent = pParent ? pParent->m_hWnd : 0;
    m_hWnd = TwUiCreateHandle(this, hClass, m_hParent);
    if (pParent)
        pParent->AddChild(this);
    m_bMoving = false;
    m_nResizeEdge = TwUiEDGE_NONE;

    // Without a system, a loader or a known class the window keeps its default looks, and that
    // still counts as success.
    TwUiLoader* pLoader = TwUiSystem::HasInstance() ? GetSystem()->pLoader : nullptr;
    const TwUiClassItem* pClass = pLoader ? pLoader->GetClass(hClass) : nullptr;
    if (!pClass)
        return true;
    m_nImageMode = pClass->nImageMode;
    std::copy_n(pClass->nUV, TwUiSTATE_COUNT, m_nUV);
    std::copy_n(pClass->nBlock, TwUiSTATE_COUNT, m_nBlock);
    std::copy_n(pClass->nFontAttr, TwUiSTATE_COUNT, m_nFontAttr);
    SetTextID(pClass->nTextID);
    m_nTextID = pClass->nTextID;   // kept for saving also where the text is missing
    m_nTextPosX = pClass->nTextPosX;
    m_nTextPosY = pClass->nTextPosY;
    return true;
}

bool TwUiWindow::IsWindow() const { return TwUiIsWindow(m_hWnd); }

/// Texts and pictures do nothing with them, also where a layout lets them have the focus.
bool TwUiWindow::TakesKeys() const
{
    // Tests two bits at once: a style of 0x11, visible but disabled, gives 0x11 and not 0x1, so
    // the answer is false. A hidden or disabled parent is not looked at.
    const bool bEnabled = (m_dwStyle & (TwUiSTYLE_VISIBLE | TwUiSTYLE_DISABLED)) == TwUiSTYLE_VISIBLE;
    return bEnabled && m_nType != TwUiTYPE_TEXT && m_nType != TwUiTYPE_IMAGECTRL;
}

void TwUiWindow::SetStyle(DWORD dwMask, bool bOn)
{
    // The flip is right for one bit only. With mask 0x3 and style 0x1, switching on changes
    // nothing, as one bit is set already, and switching off leaves 0x2.
    if (bool(m_dwStyle & dwMask) != bOn)
        m_dwStyle ^= dwMask;
}

void TwUiWindow::SetText(const char* szText)
{
    m_Text = std::string(szText ? szText : "");   // the old text may be the new one
    // Taken anew after each assignment, which may move the buffer. Null means no text and differs
    // from an empty one.
    m_pszText = szText ? m_Text.data() : nullptr;
}

void TwUiWindow::SetTextID(int nID)
{
    // GetText is given no length, so the buffer must have the full MAX_TEXT bytes.
    char szText[TwUiView::MAX_TEXT] = "";
    if (nID != -1 && (!GetSystem()->pView || !GetSystem()->pView->GetText(nID, szText)))
        return;
    SetText(nID == -1 ? nullptr : szText);
    m_nTextID = nID;
}

void TwUiWindow::SetLabel(int nTextID, const char* szText, intptr_t nValue)
{
    SetText(szText);
    m_nTextID = nTextID;
    m_nUserValue = nValue;
}

void TwUiWindow::Post(int nMsg, intptr_t dwParam1, intptr_t dwParam2) { GetSystem()->PostMessage(m_hWnd, nMsg, dwParam1, dwParam2); }

intptr_t TwUiWindow::Send(int nMsg, intptr_t dwParam1, intptr_t dwParam2)
{
    return GetSystem()->SendMessage(m_hWnd, nMsg, dwParam1, dwParam2);
}

POINT TwUiWindow::KeepInside(int x, int y, int nWidth, int nHeight) const
{
    // Top-level windows have no parent and may stand anywhere.
    if (!m_pParent || m_dwStyle & TwUiSTYLE_NOCLAMP)
        return {x, y};
    return {Clamp(x, nWidth, m_pParent->m_nX, m_pParent->m_nWidth), Clamp(y, nHeight, m_pParent->m_nY, m_pParent->m_nHeight)};
}

void TwUiWindow::SetRect(int x, int y, int nWidth, int nHeight)
{
    const POINT place = KeepInside(x, y, nWidth, nHeight);
    // Children follow the shift that was really made: asked to go from 100 to 80 in a parent that
    // starts at 90, the window and its children move by -10.
    const int dx = place.x - m_nX, dy = place.y - m_nY;
    m_nX = place.x;
    m_nY = place.y;
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    // The window's own rectangle must be set by now, because each child is clamped against it in
    // turn. That is why the loop also runs for a shift of 0: a smaller window pulls its children
    // in.
    for (TwUiWindow* pChild : m_children)
        pChild->SetPos(pChild->m_nX + dx, pChild->m_nY + dy);
}

// Unlike SetRect this leaves the children where they are on the screen.
void TwUiWindow::ResizeEdge(int nEdge, int x, int y)
{
    // A corner is done as two sides, each using one coordinate of the point. The range test relies
    // on the four corners standing together in TwUiEdge.
    if (nEdge >= TwUiEDGE_TOPLEFT && nEdge <= TwUiEDGE_BOTTOMRIGHT) {
        ResizeEdge(TwUiIsLeftEdge(nEdge) ? TwUiEDGE_LEFT : TwUiEDGE_RIGHT, x, y);
        ResizeEdge(TwUiIsTopEdge(nEdge) ? TwUiEDGE_TOP : TwUiEDGE_BOTTOM, x, y);
        return;
    }
    const TwUiWindow* p = m_pParent;
    const int nRight = p ? p->m_nX + p->m_nWidth : 0, nBottom = p ? p->m_nY + p->m_nHeight : 0;
    switch (nEdge) {
    case TwUiEDGE_LEFT:
        DragLowEdge(m_nX, m_nWidth, x, p ? &p->m_nX : nullptr);
        break;
    case TwUiEDGE_RIGHT:
        DragHighEdge(m_nX, m_nWidth, x, p ? &nRight : nullptr);
        break;
    case TwUiEDGE_TOP:
        DragLowEdge(m_nY, m_nHeight, y, p ? &p->m_nY : nullptr);
        break;
    case TwUiEDGE_BOTTOM:
        DragHighEdge(m_nY, m_nHeight, y, p ? &nBottom : nullptr);
        break;
    }
}

TwUiWindow* TwUiWindow::ChildFromPoint(POINT point)
{
    // The right and bottom edges lie outside: with x 10 and width 5, the points 10 to 14 hit. A
    // child that sticks out of its parent is not found there, as the parent is tested first.
    if (point.x < m_nX || point.x - m_nX >= m_nWidth || point.y < m_nY || point.y - m_nY >= m_nHeight)
        return nullptr;
    // Backwards, since the last child is drawn on top.
    for (auto itr = m_children.rbegin(); itr != m_children.rend(); ++itr)
        if (TwUiWindow* pHit = (*itr)->ChildFromPoint(point))
            return pHit;
    return this;
}

TwUiWindow* TwUiWindow::FindChildByClass(int hClass)
{
    // Looks at direct children only; null if none fits.
    const auto found =
        std::find_if(m_children.begin(), m_children.end(), [=](const TwUiWindow* p) { return hClass == 0 || p->m_hClass == hClass; });
    return found == m_children.end() ? nullptr : *found;
}

// Class 0 gives the window itself only if its own class is 0, otherwise its first child.
TwUiWindow* TwUiWindow::FindByClass(int hClass) { return m_hClass == hClass ? this : FindChildByClass(hClass); }

// If no such window is found, null goes on to SetFocusWindow, which means no focus.
void TwUiWindow::FocusChild(int hClass) { GetSystem()->SetFocusWindow(FindByClass(hClass)); }

void TwUiWindow::AddChild(TwUiWindow* pChild)
{
    if (std::find(m_children.begin(), m_children.end(), pChild) != m_children.end())
        throw TwUiException("the same child window is already registed.");
    // A new child lies on top of its siblings, whatever its pin style.
    m_children.push_back(pChild);
    pChild->m_pParent = this;
    // The style is read just here; setting TwUiSTYLE_GROUP later does not put the child on the
    // list.
    if (pChild->m_dwStyle & TwUiSTYLE_GROUP)
        m_groupChildren.push_back(pChild);
}

void TwUiWindow::RemoveChild(TwUiWindow* pChild)
{
    // Tests that the handle is alive, not that the window is a child of this one: a live stranger
    // passes without effect. The removed window is not deleted, so the caller has to see to it.
    if (!pChild->IsWindow())
        throw TwUiException("the given child window does not regist before.");
    std::erase(m_children, pChild);
    std::erase(m_groupChildren, pChild);
}

bool TwUiWindow::ChangeChildOrder(TwUiWindow* pChild, int nCode)
{
    switch (nCode) {
    case 0:
        return MoveChildFirst(pChild);
    case 1:
        return MoveChildEarlier(pChild);
    case 2:
        return MoveChildLater(pChild);
    case 3:
        return MoveChildLast(pChild);
    }
    return false;
}

bool TwUiWindow::MoveChildFirst(TwUiWindow* pChild)
{
    const auto place = std::find(m_children.begin(), m_children.end(), pChild);
    // A window pinned to the back cannot go to the other end.
    if (m_children.size() == 1 || place == m_children.end() || IsPinned(pChild, TwUiSTYLE_PINBACK))
        return false;
    m_children.erase(place);
    TwUiInsertAtFront(m_children, pChild);
    return true;
}

bool TwUiWindow::MoveChildEarlier(TwUiWindow* pChild)
{
    const auto place = std::find(m_children.begin(), m_children.end(), pChild);
    if (place == m_children.end() || place == m_children.begin() || IsPinned(pChild, TwUiSTYLE_PINBACK))
        return false;
    // A neighbour pinned to the front is passed only by a child pinned there too. Otherwise both
    // keep their places, and the answer is still true.
    if (!IsPinned(place[-1], TwUiSTYLE_PINFRONT) || IsPinned(pChild, TwUiSTYLE_PINFRONT))
        std::swap(place[-1], place[0]);
    return true;
}

bool TwUiWindow::MoveChildLater(TwUiWindow* pChild)
{
    const auto place = std::find(m_children.begin(), m_children.end(), pChild);
    if (place == m_children.end() || place + 1 == m_children.end() || IsPinned(pChild, TwUiSTYLE_PINFRONT))
        return false;
    // The same rule towards the end: only a child pinned to the back passes a neighbour that is
    // pinned there.
    if (!IsPinned(place[1], TwUiSTYLE_PINBACK) || IsPinned(pChild, TwUiSTYLE_PINBACK))
        std::swap(place[0], place[1]);
    return true;
}

bool TwUiWindow::MoveChildLast(TwUiWindow* pChild)
{
    const auto place = std::find(m_children.begin(), m_children.end(), pChild);
    if (m_children.size() == 1 || place == m_children.end() || IsPinned(pChild, TwUiSTYLE_PINFRONT))
        return false;
    m_children.erase(place);
    // Fetched after the erase, which invalidates older iterators. base() of the last child not
    // pinned to the back is the place right behind it: moving A in [A, B, K] with K pinned gives
    // [B, A, K]. If the others are all pinned to the back, the child goes to the start.
    auto last = m_children.end();
    if (!IsPinned(pChild, TwUiSTYLE_PINBACK))
        last = std::find_if(m_children.rbegin(), m_children.rend(), [](const TwUiWindow* p) {
                   return !IsPinned(p, TwUiSTYLE_PINBACK);
               }).base();
    m_children.insert(last, pChild);
    return true;
}

int TwUiWindow::GetUVState() const
{
    const TwUiWindow* pFocus = TwUiSystem::s_pFocusWnd;
    // The partner comes first, so even a disabled window looks focused with it. The test for null
    // keeps a window without a partner from matching when nothing has the focus.
    if (pFocus && pFocus == m_pFocusPartner)
        return TwUiSTATE_ACTIVE;
    if (m_dwStyle & TwUiSTYLE_DISABLED)
        return TwUiSTATE_DISABLED;
    // The focus of a direct child counts too, that of a grandchild does not.
    return pFocus && (pFocus == this || pFocus->m_pParent == this) ? TwUiSTATE_ACTIVE : TwUiSTATE_NORMAL;
}

int TwUiWindow::GetStateFontAttr() const { return m_nFontAttr[GetUVState()]; }

void TwUiWindow::Update()
{
    // Runs over the list itself, so an Update must not add or remove children of this window.
    for (TwUiWindow* pChild : m_children)
        pChild->Update();
}

void TwUiWindow::Render()
{
    if (!(m_dwStyle & TwUiSTYLE_VISIBLE))
        return;
    if (TwUiView* pView = GetSystem()->pView)
        pView->RenderWindow(this);
    // After the window itself, so that children cover it.
    for (TwUiWindow* pChild : m_children)
        pChild->Render();
}

intptr_t TwUiWindow::ProcessMessage(const TwUiMessage* pMessage)
{
    // Notices to a parent carry the child's handle and therefore end here, unless a derived class
    // handles them before. -1 tells that the named window no longer exists.
    if (pMessage->hWnd != m_hWnd)
        return TwUiIsWindow(pMessage->hWnd) ? 0 : -1;
    switch (pMessage->nMsg) {
    case TwUiMSG_REGISTERED:
        // A copy, because the answers may change the list of children.
        for (TwUiWindow* pChild : CopyChildList())
            pChild->Send(pMessage->nMsg, pMessage->dwParam1, pMessage->dwParam2);
        break;
    case TwUiMSG_CLOSE:
        OnClose(*pMessage);
        break;
    case TwUiMSG_ACTIVATE:
        // Climbs from parent to parent until the top-level window is reached.
        if (m_pParent)
            m_pParent->Send(TwUiMSG_ACTIVATE, 0, 0);
        else
            GetSystem()->BringToFront(this);
        break;
    case TwUiMSG_CENTER:
        // A window of 300 on a screen of 800 goes to 250. A larger one gets a negative place, and
        // a child is still clamped into its parent.
        SetPos((GetSystem()->GetWidth() - m_nWidth) / 2, (GetSystem()->GetHeight() - m_nHeight) / 2);
        break;
    case TwUiMSG_LBUTTONDOWN:
        OnPress(*pMessage);
        break;
    case TwUiMSG_LBUTTONUP:
        OnRelease(*pMessage);
        break;
    case TwUiMSG_FOCUSREQUEST:
        GetSystem()->SetFocusWindow(this);
        break;
    case TwUiMSG_MOUSEMOVE:
        OnPointerMove(*pMessage);
        break;
    case TwUiMSG_CHECKGROUP:
        CheckGroup(*pMessage);
        break;
    }
    return 0;
}

void TwUiWindow::OnClose(const TwUiMessage& message)
{
    // Each child hears of the closing while it is still in the tree, and only then is it erased
    // and deleted. The front is read anew each turn, since the message may change the list. This
    // window itself is left for the sender to delete.
    while (!m_children.empty()) {
        TwUiWindow* pChild = m_children.front();
        pChild->Send(message.nMsg, message.dwParam1, message.dwParam2);
        std::erase(m_children, pChild);
        std::erase(m_groupChildren, pChild);
        delete pChild;
    }
    // These pointers outlive the window and the destructor does not clear them, so it has to
    // happen here.
    if (TwUiSystem::s_pFocusWnd == this)
        GetSystem()->SetFocusWindow(nullptr);
    if (TwUiSystem::s_pPressedWnd == this)
        TwUiSystem::s_pPressedWnd = nullptr;
}

void TwUiWindow::CheckGroup(const TwUiMessage& message)
{
    for (TwUiWindow* pChild : m_children) {
        if (pChild->m_nType != TwUiTYPE_CHECKBUTTON)
            continue;
        auto* pButton = static_cast<TwUiButton*>(pChild);
        // One pass checks the named button and unchecks the rest of its group among the direct
        // children. A handle that is not in the group leaves the whole group unchecked.
        if (pButton->m_nGroup == message.dwParam2)
            pButton->m_bChecked = pButton->m_hWnd == message.dwParam1;
    }
}

void TwUiWindow::OnPress(const TwUiMessage& message)
{
    // Changing the focus sends this window's code through other handlers that may destroy it. The
    // local copy of the handle allows asking about that without touching a member.
    const TwUiHandle hWnd = m_hWnd;
    GetSystem()->SetFocusWindow(this);
    TwUiSkin* pSkin = GetSystem()->pSkin;
    if (!pSkin || !TwUiIsWindow(hWnd))
        return;
    pSkin->m_Drag = TwUiDragInfo();
    intptr_t dwData1 = 0, dwData2 = 0;
    // For such a drag s_pPressedWnd stays unset, so that the release can reach another window, the
    // target.
    if (pSkin->BeginDrag(this, &message, &dwData1, &dwData2)) {
        TwUiDragInfo& drag = pSkin->m_Drag;
        drag.hSource = m_hWnd;
        drag.hSourceClass = m_hClass;
        drag.msgDown = message;
        drag.dwData1 = dwData1;
        drag.dwData2 = dwData2;
        return;
    }
    // Edges go before moving: a window is moved only where the skin sees no edge.
    const int nEdge = pSkin->HitEdge(this, message.nX, message.nY);
    m_nResizeEdge = nEdge;
    if (nEdge == TwUiEDGE_NONE) {
        m_bMoving = (m_dwStyle & TwUiSTYLE_MOVABLE) && pSkin->CanMove(this, message.nX, message.nY);
        if (!m_bMoving)
            return;
        m_nDragX = message.nX - m_nX;
        m_nDragY = message.nY - m_nY;
    } else {
        // Offset from the dragged edge, so that it does not jump to the pointer. With x 100 and
        // width 50, a press at 147 gives -3; a move to 160 then puts the right edge at 163.
        m_nDragX = message.nX - m_nX - (TwUiIsLeftEdge(nEdge) ? 0 : m_nWidth);
        m_nDragY = message.nY - m_nY - (TwUiIsTopEdge(nEdge) ? 0 : m_nHeight);
    }
    TwUiSystem::s_pPressedWnd = this;
}

void TwUiWindow::OnRelease(const TwUiMessage& message)
{
    // The end of moving or resizing is no drop, so the skin's drag is left alone.
    if (m_nResizeEdge != TwUiEDGE_NONE || m_bMoving) {
        if (TwUiSystem::s_pPressedWnd == this)
            TwUiSystem::s_pPressedWnd = nullptr;
        m_nResizeEdge = TwUiEDGE_NONE;
        m_bMoving = false;
        return;
    }
    TwUiSystem::s_pPressedWnd = nullptr;
    TwUiSkin* pSkin = GetSystem()->pSkin;
    if (!pSkin)
        return;
    // Only a drag that OnPointerMove has activated drops; a mere click just clears the record
    // below. The target is entered first so that Drop finds it there.
    if (pSkin->m_Drag.bActive) {
        pSkin->m_Drag.hTarget = m_hWnd;
        pSkin->m_Drag.hTargetClass = m_hClass;
        pSkin->m_Drag.msgDrop = message;
        pSkin->Drop(this, &message);
    }
    // Drop may have destroyed this window, so from here on only the local pointer is used.
    pSkin->m_Drag = TwUiDragInfo();
}

void TwUiWindow::OnPointerMove(const TwUiMessage& message)
{
    TwUiSkin* pSkin = GetSystem()->pSkin;
    // Both offsets come from OnPress. Without resizing or moving, the skin is asked at each move
    // whether a drag is under way, and once active it stays so until the record is reset.
    if (m_nResizeEdge != TwUiEDGE_NONE)
        ResizeEdge(m_nResizeEdge, message.nX - m_nDragX, message.nY - m_nDragY);
    else if (m_bMoving)
        SetPos(message.nX - m_nDragX, message.nY - m_nDragY);
    else if (pSkin && pSkin->UpdateDrag(this, &message))
        pSkin->m_Drag.bActive = true;
}
