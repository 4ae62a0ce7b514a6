/*
 * Keeps a list of text rows, of which m_nLine fit in the box from row m_nTop on. Clicks and the up
 * and down keys go through SetCurSel, which scrolls just far enough to show the selected row. Row
 * height is derived from the box height and the line count, so it is worked out again whenever
 * either changes.
 */
#include "TwUiListBox.h"

#include "TwUiKeys.h"
#include "TwUiLoader.h"
#include "TwUiSystem.h"
#include "TwUiView.h"

#include <algorithm>

TwUiListBox::TwUiListBox(int hClass, int x, int y, TwUiWindow* pParent)
{
    Create(TwUiTYPE_LISTBOX, hClass, x, y, 100, 100, TwUiSTYLE_VISIBLE | TwUiSTYLE_MOVABLE, pParent);
}

bool TwUiListBox::CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent)
{
    const TwUiClassItem& item = *TwUiSystem::GetInstance()->pLoader->GetClass(hClass);
    // At least one line, as the height is divided by it: 100 high with 3 lines gives rows of 33.
    m_nLine = std::max<int>(item.nLine, 1);
    m_nItemWidth = item.nWidth;
    m_nItemHeight = item.nHeight / m_nLine;
    m_bShowSelBox = item.bShowSelBox != 0;
    std::copy_n(item.nSelBoxUV, TwUiSTATE_COUNT, m_nSelBoxUV);
    std::copy_n(item.nSelBoxBlock, TwUiSTATE_COUNT, m_nSelBoxBlock);
    m_vecClassItem = item.Items;
    // Texts that can't be found are skipped here, while m_vecClassItem keeps the full list.
    for (const auto& [nTextID, nData] : item.Items)
        AddItem(nTextID, nData);
    return Create(item.nType, hClass, x, y, item.nWidth, item.nHeight, item.dwAttribute, pParent);
}

int TwUiListBox::AddItem(int nTextID, int nData)
{
    char szText[TwUiView::MAX_TEXT] = "";
    TwUiView* pView = TwUiSystem::GetInstance()->pView;
    if (!pView || !pView->GetText(nTextID, szText))
        return -1;
    m_vecItem.push_back({nTextID, szText, nData});
    return GetItemCount() - 1;
}

int TwUiListBox::AddItem(const char* szText, int nData)
{
    // -1 marks a row whose text was given directly and has no text number.
    m_vecItem.push_back({-1, szText, nData});
    return GetItemCount() - 1;
}

bool TwUiListBox::SetItemText(int i, const char* szText)
{
    if (!HasItem(i))
        return false;
    m_vecItem[i].Text = szText;
    return true;
}

int TwUiListBox::GetItemData(int i) const { return HasItem(i) ? m_vecItem[i].nData : 0; }

const char* TwUiListBox::GetItemText(int i) const { return HasItem(i) ? m_vecItem[i].Text.c_str() : ""; }

void TwUiListBox::Clear()
{
    m_vecItem.clear();
    m_nTop = m_nCurSel = 0;
}

int TwUiListBox::SetLine(int n)
{
    m_nLine = std::max(n, 1);
    return m_nItemHeight = m_nHeight / m_nLine;
}

int TwUiListBox::SetCurSel(int n)
{
    // A number without a row is stored too, but doesn't scroll. A click beside the rows can thus
    // clear the selection.
    m_nCurSel = n;
    if (HasItem(n))
        EnsureVisible();
    return m_nCurSel;
}

void TwUiListBox::EnsureVisible()
{
    // With 5 lines and row 0 on top, selecting row 7 moves the top to 3, so rows 3 to 7 show.
    // Selecting row 1 then moves it to 1 in the next step.
    m_nTop = std::max(m_nTop, m_nCurSel - m_nLine + 1);
    m_nTop = std::min(m_nTop, m_nCurSel);
}

RECT TwUiListBox::GetItemRect(int i) const
{
    const int nTop = m_nY + (i - m_nTop) * m_nItemHeight;
    return {m_nX, nTop, m_nX + m_nItemWidth, nTop + m_nItemHeight};
}

int TwUiListBox::HitTest(POINT point) const { return FindItemAt(*this, point); }

int TwUiListBox::GetItemFontAttr(int i) const
{
    const int nState = GetUVState();
    // In the active state only the selected row gets the active font; the others fall back to
    // normal. In other states all rows share one font.
    return m_nFontAttr[nState == TwUiSTATE_ACTIVE && i != m_nCurSel ? int(TwUiSTATE_NORMAL) : nState];
}

void TwUiListBox::ResizeEdge(int nEdge, int x, int y)
{
    // The base class goes first, because the row size is taken from the new width and height.
    TwUiWindow::ResizeEdge(nEdge, x, y);
    m_nItemWidth = m_nWidth;
    m_nItemHeight = m_nHeight / m_nLine;
}

intptr_t TwUiListBox::ProcessMessage(const TwUiMessage* pMessage)
{
    const TwUiHandle hWnd = m_hWnd;
    if (pMessage->nMsg == TwUiMSG_LBUTTONDOWN) {
        SetCurSel(HitTest({pMessage->nX, pMessage->nY}));
    } else if (pMessage->nMsg == TwUiMSG_KEY) {
        const TwUiKey key = TwUiGetKey(pMessage->dwParam2);
        // Other keys give -1, which is no row. Up on the first row and down on the last also miss,
        // so the selection stays without wrapping round.
        const int nNext = key == TwUiKEY_UP ? m_nCurSel - 1 : key == TwUiKEY_DOWN ? m_nCurSel + 1 : -1;
        if (HasItem(nNext))
            SetCurSel(nNext);
        TwUiSystem::GetInstance()->NotifyWindow(m_hParent, m_hWnd, TwUiMSG_KEY, 0, pMessage->dwParam2);
    }
    // The parent may have closed this window during the notice, so the saved handle is checked
    // before any member is used again.
    return TwUiIsWindow(hWnd) ? TwUiWindow::ProcessMessage(pMessage) : 0;
}
