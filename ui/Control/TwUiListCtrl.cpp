#include "TwUiListCtrl.h"

#include "TwUiKeys.h"
#include "TwUiLoader.h"
#include "TwUiSystem.h"

#include <algorithm>

TwUiListCtrl::TwUiListCtrl(int hClass, int x, int y, TwUiWindow* pParent)
{
    Create(TwUiTYPE_LISTCTRL, hClass, x, y, 100, 100, TwUiSTYLE_VISIBLE | TwUiSTYLE_MOVABLE, pParent);
}

bool TwUiListCtrl::CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent)
{
    const TwUiClassItem& item = *TwUiSystem::GetInstance()->pLoader->GetClass(hClass);
    m_nLbType = item.nLbType;
    m_nColumn = std::max<int>(item.nColumn, 1);
    m_nLine = std::max<int>(item.nLine, 1);
    m_nCellWidth = item.nWidth / m_nColumn;
    m_nCellHeight = item.nHeight / m_nLine;
    m_bShowSelBox = item.bShowSelBox != 0;
    m_vecClassItem = item.Items;
    for (const auto& [nTextID, nData] : item.Items)
        m_vecItem.push_back({-1, "", nData});
    return Create(item.nType, hClass, x, y, item.nWidth, item.nHeight, item.dwAttribute, pParent);
}

int TwUiListCtrl::AddItem(const char* szText)
{
    m_vecItem.push_back({-1, szText, -1});
    return GetItemCount() - 1;
}

int TwUiListCtrl::SetColumn(int n)
{
    m_nColumn = std::max(n, 1);
    return m_nCellWidth = m_nWidth / m_nColumn;
}

int TwUiListCtrl::SetLine(int n)
{
    m_nLine = std::max(n, 1);
    return m_nCellHeight = m_nHeight / m_nLine;
}

int TwUiListCtrl::SetCurSel(int n)
{
    m_nCurSel = n;
    if (n >= 0 && n < GetItemCount())
        EnsureVisible();
    return m_nCurSel;
}

void TwUiListCtrl::EnsureVisible()
{
    const int nPage = m_nColumn * m_nLine;
    switch (m_nLbType) {
    case TwUiLBTYPE_NORMAL:
        m_nTop = std::max(m_nTop, m_nCurSel - m_nLine + 1);
        m_nTop = std::min(m_nTop, m_nCurSel);
        break;
    case TwUiLBTYPE_FIXSELPOS:
        m_nTop = std::max(m_nCurSel - m_nLine / 2, 0);
        break;
    case TwUiLBTYPE_ICON:
        if (m_nCurSel < m_nTop)
            m_nTop = m_nColumn * (m_nCurSel / m_nColumn);
        while (m_nTop + nPage <= m_nCurSel)
            m_nTop += m_nColumn;
        break;
    }
}

RECT TwUiListCtrl::GetItemRect(int i) const
{
    int nLeft = m_nX, nTop = m_nY;
    switch (m_nLbType) {
    case TwUiLBTYPE_NORMAL:
        nTop += (i - m_nTop) * m_nCellHeight;
        break;
    case TwUiLBTYPE_FIXSELPOS:
        nTop += (m_nHeight - m_nCellHeight) / 2 + m_nCellHeight * (i - m_nCurSel);
        break;
    case TwUiLBTYPE_ICON:
        nLeft += (i - m_nTop) % m_nColumn * m_nCellWidth;
        nTop += (i - m_nTop) / m_nColumn * m_nCellHeight;
        break;
    }
    return {nLeft, nTop, nLeft + m_nCellWidth, nTop + m_nCellHeight};
}

int TwUiListCtrl::HitTest(POINT point) const { return FindItemAt(*this, point); }

int TwUiListCtrl::GetItemFontAttr(int i) const
{
    if (m_dwStyle & TwUiSTYLE_DISABLED)
        return m_nFontAttr[TwUiSTATE_DISABLED];
    return m_nFontAttr[i == m_nCurSel && TwUiSystem::s_pFocusWnd == this ? TwUiSTATE_ACTIVE : TwUiSTATE_NORMAL];
}

void TwUiListCtrl::ResizeEdge(int nEdge, int x, int y)
{
    TwUiWindow::ResizeEdge(nEdge, x, y);
    m_nCellWidth = m_nWidth / m_nColumn;
    m_nCellHeight = m_nHeight / m_nLine;
}

void TwUiListCtrl::MoveSelection(int nKey)
{
    const int nLast = GetItemCount() - 1;
    const int nRow = m_nLbType == TwUiLBTYPE_ICON ? m_nColumn : 1;
    int nNext = m_nCurSel;
    switch (nKey) {
    case TwUiKEY_LEFT:
        nNext = m_nCurSel - 1;
        break;
    case TwUiKEY_RIGHT:
        nNext = m_nCurSel + 1;
        break;
    case TwUiKEY_UP:
        nNext = m_nLbType == TwUiLBTYPE_ICON ? std::max(m_nCurSel - nRow, 0) : m_nCurSel - 1;
        break;
    case TwUiKEY_DOWN:
        nNext = m_nLbType == TwUiLBTYPE_ICON ? std::min(m_nCurSel + nRow, nLast) : m_nCurSel + 1;
        break;
    default:
        return;
    }
    if (nNext >= 0 && nNext <= nLast)
        SetCurSel(nNext);
}

intptr_t TwUiListCtrl::ProcessMessage(const TwUiMessage* pMessage)
{
    const TwUiHandle hWnd = m_hWnd;
    if (pMessage->nMsg == TwUiMSG_LBUTTONDOWN) {
        SetCurSel(HitTest({pMessage->nX, pMessage->nY}));
    } else if (pMessage->nMsg == TwUiMSG_KEY && m_nLbType >= TwUiLBTYPE_NORMAL && m_nLbType <= TwUiLBTYPE_ICON) {
        MoveSelection(TwUiGetKey(pMessage->dwParam2));
        TwUiSystem::GetInstance()->NotifyWindow(m_hParent, m_hWnd, TwUiMSG_KEY, 0, pMessage->dwParam2);
    }
    return TwUiIsWindow(hWnd) ? TwUiWindow::ProcessMessage(pMessage) : 0;
}
