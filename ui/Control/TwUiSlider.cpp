#include "TwUiSlider.h"

#include "TwUiKeys.h"
#include "TwUiLoader.h"
#include "TwUiSystem.h"

#include <algorithm>

namespace {

/// nLength x nPart / nWhole, without overflow; 0 for an empty whole.
int Share(int nLength, int nPart, int nWhole) { return nWhole == 0 ? 0 : int((long long)(nLength)*nPart / nWhole); }

}

TwUiSlider::TwUiSlider(int hClass, int x, int y, TwUiWindow* pParent)
{
    Create(TwUiTYPE_SLIDER, hClass, x, y, 200, 30, TwUiSTYLE_VISIBLE | TwUiSTYLE_MOVABLE, pParent);
}

bool TwUiSlider::CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent)
{
    const TwUiClassItem& item = *TwUiSystem::GetInstance()->pLoader->GetClass(hClass);
    m_nSdType = item.nSdType;
    m_nSdOrientation = item.nSdOrientation;
    m_nBarWidth = item.nBarWidth;
    m_nBarHeight = item.nBarHeight;
    m_nMinRange = item.nMinRange;
    m_nMaxRange = item.nMaxRange;
    m_nRange = m_nMaxRange - m_nMinRange;
    std::copy_n(item.nBarUV, TwUiSTATE_COUNT, m_nBarUV);
    m_nLineUV = item.nLineUV;
    m_nBaseUV = item.nBaseUV;
    std::copy_n(item.nBar1UV, TwUiSTATE_COUNT, m_nBar1UV);
    std::copy_n(item.nBar2UV, TwUiSTATE_COUNT, m_nBar2UV);
    return Create(item.nType, hClass, x, y, item.nWidth, item.nHeight, item.dwAttribute, pParent);
}

int TwUiSlider::SetPos(int n)
{
    m_nPos = n - m_nMinRange;
    return n;
}

int TwUiSlider::SetRange(int nMin, int nMax)
{
    m_nMinRange = nMin;
    m_nMaxRange = nMax;
    m_nRange = nMax - nMin;
    m_nPos = std::min(m_nPos, m_nRange);
    return 0;
}

int TwUiSlider::Step(bool bUp)
{
    const int nNext = GetValue() + (bUp ? 1 : -1);
    return (bUp ? nNext <= m_nMaxRange : nNext >= m_nMinRange) ? SetPos(nNext) : GetValue();   // back into the range, too
}

void TwUiSlider::AddItem(const char* szText, int nData)
{
    m_vecItem.push_back({-1, szText, nData});
    if (m_vecItem.size() > 1)
        SetRange(0, int(m_vecItem.size()) - 1);
}

const TwUiListItem* TwUiSlider::GetCurItem() const { return m_nPos >= 0 && m_nPos < int(m_vecItem.size()) ? &m_vecItem[m_nPos] : nullptr; }

bool TwUiSlider::PtInWindow(int x, int y) const { return x >= m_nX && x < m_nX + m_nWidth && y >= m_nY && y < m_nY + m_nHeight; }

POINT TwUiSlider::GetBarPos() const
{
    if (m_nSdOrientation == TwUiSDO_VERTICAL)
        return {m_nX + m_nWidth / 2, m_nY + Share(m_nHeight - m_nBarHeight, m_nPos, m_nRange)};
    return {m_nX + Share(m_nWidth - m_nBarWidth, m_nPos, m_nRange), m_nY + m_nHeight / 2};
}

RECT TwUiSlider::GetBarRect() const
{
    const POINT bar = GetBarPos();
    if (m_nSdOrientation == TwUiSDO_VERTICAL)
        return {bar.x - m_nBarWidth / 2, bar.y, bar.x + m_nBarWidth / 2, bar.y + m_nBarHeight};
    return {bar.x, bar.y - m_nBarHeight / 2, bar.x + m_nBarWidth, bar.y + m_nBarHeight / 2};
}

RECT TwUiSlider::GetLineRect() const
{
    constexpr int nHalf = 2;
    const int nMiddleX = m_nX + m_nWidth / 2, nMiddleY = m_nY + m_nHeight / 2;
    if (m_nSdOrientation == TwUiSDO_VERTICAL)
        return {nMiddleX - nHalf, m_nY, nMiddleX + nHalf, m_nY + m_nHeight};
    return {m_nX, nMiddleY - nHalf, m_nX + m_nWidth, nMiddleY + nHalf};
}

RECT TwUiSlider::GetBar1Rect() const
{
    const int nMiddleX = m_nX + m_nWidth / 2, nMiddleY = m_nY + m_nHeight / 2;
    if (m_nSdOrientation == TwUiSDO_VERTICAL)
        return {nMiddleX - m_nBarWidth / 2, m_nY, nMiddleX + m_nBarWidth / 2, m_nY + m_nBarHeight};
    return {m_nX, nMiddleY - m_nBarHeight / 2, m_nX + m_nBarWidth, nMiddleY + m_nBarHeight / 2};
}

RECT TwUiSlider::GetBar2Rect() const
{
    RECT rect = GetBar1Rect();
    if (m_nSdOrientation == TwUiSDO_VERTICAL) {
        rect.bottom = m_nY + m_nHeight;
        rect.top = rect.bottom - m_nBarHeight;
    } else {
        rect.right = m_nX + m_nWidth;
        rect.left = rect.right - m_nBarWidth;
    }
    return rect;
}

RECT TwUiSlider::GetFillRect() const
{
    RECT rect = GetBar1Rect();
    if (m_nSdOrientation == TwUiSDO_VERTICAL)
        rect.bottom = GetBarPos().y;
    else
        rect.right = GetBarPos().x;
    return rect;
}

int TwUiSlider::GetBar1UV() const
{
    const int nState = GetUVState();
    return m_nBar1UV[nState == TwUiSTATE_ACTIVE && m_nPos == 0 ? int(TwUiSTATE_NORMAL) : nState];
}

int TwUiSlider::GetBar2UV() const
{
    const int nState = GetUVState();
    return m_nBar2UV[nState == TwUiSTATE_ACTIVE && GetValue() == m_nMaxRange ? int(TwUiSTATE_NORMAL) : nState];
}

int TwUiSlider::PosFromPoint(int px, int py) const
{
    int nPoint, nLength;
    if (m_nSdOrientation == TwUiSDO_HORIZONAL) {
        nPoint = px - m_nX - m_nBarWidth / 2;
        nLength = m_nWidth - m_nBarWidth;
    } else if (m_nSdOrientation == TwUiSDO_VERTICAL) {
        nPoint = py - m_nY - m_nBarHeight / 2;
        nLength = m_nHeight - m_nBarHeight;
    } else {
        return 0;
    }
    return std::clamp(Share(m_nRange, nPoint, nLength == 0 ? 1 : nLength), 0, std::max(m_nRange, 0));
}

void TwUiSlider::MoveTo(const TwUiMessage& message)
{
    m_nPos = PosFromPoint(message.nX, message.nY);
    const int values[3] = {m_nMinRange, m_nMaxRange, m_nPos};
    TwUiSystem::GetInstance()->NotifyWindow(m_hParent, m_hWnd, TwUiMSG_SLIDERCHANGED, intptr_t(values), 0);
}

void TwUiSlider::OnKey(int nKey)
{
    const bool bVertical = m_nSdOrientation == TwUiSDO_VERTICAL;
    if (nKey == (bVertical ? TwUiKEY_UP : TwUiKEY_RIGHT))
        Step(true);
    else if (nKey == (bVertical ? TwUiKEY_DOWN : TwUiKEY_LEFT))
        Step(false);
}

intptr_t TwUiSlider::ProcessMessage(const TwUiMessage* pMessage)
{
    const TwUiHandle hWnd = m_hWnd;
    const POINT point = {pMessage->nX, pMessage->nY};
    if (pMessage->nMsg == TwUiMSG_KEY) {
        if (m_nSdType >= TwUiSDTYPE_NORMAL && m_nSdType <= TwUiSDTYPE_GAUGE)
            OnKey(TwUiGetKey(pMessage->dwParam2));
        TwUiSystem::GetInstance()->NotifyWindow(m_hParent, m_hWnd, TwUiMSG_KEY, 0, pMessage->dwParam2);
    } else if (FollowsPointer()) {
        switch (pMessage->nMsg) {
        case TwUiMSG_LBUTTONDOWN:
            m_bDragging = PtInWindow(pMessage->nX, pMessage->nY);
            if (m_bDragging) {
                m_ptDragOffset = {point.x - GetBarPos().x, point.y - GetBarPos().y};
                TwUiSystem::s_pPressedWnd = this;
            }
            break;
        case TwUiMSG_LBUTTONUP:
            if (m_bDragging && TwUiSystem::s_pPressedWnd == this)
                TwUiSystem::s_pPressedWnd = nullptr;
            m_bDragging = false;
            if (ChildFromPoint(point) == this)
                MoveTo(*pMessage);
            break;
        case TwUiMSG_MOUSEMOVE:
            if (m_bDragging)
                MoveTo(*pMessage);
            break;
        case TwUiMSG_SETPOS:
            SetPos(int(pMessage->dwParam1));
            break;
        case TwUiMSG_SETRANGE:
            SetRange(int(pMessage->dwParam1), int(pMessage->dwParam2));
            break;
        }
    }
    return TwUiIsWindow(hWnd) ? TwUiWindow::ProcessMessage(pMessage) : 0;
}
