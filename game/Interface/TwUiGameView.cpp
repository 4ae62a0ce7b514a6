#include "TwUiGameView.h"

#include "QmTextTable.h"
#include "TwUiClassIDManager.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "dinput.h"

#include <algorithm>

/// Beside a controller the keyboard belongs to the second player, who has other keys.
static int GetHintForKeyboard(int nID)
{
    constexpr struct
    {
        int nAlone, nBesideController;
    } hints[] = {{85, 108}, {86, 109}, {87, 110}, {89, 111}};
    for (const auto& hint : hints)
        if (hint.nAlone == nID && HasController(0))
            return hint.nBesideController;
    return nID;
}

bool TwUiGameView::GetText(int nID, char* szOut) { return g_TextTable && g_TextTable->GetText(GetHintForKeyboard(nID), 256, szOut); }

void TwUiGameView::DrawPlainFrame(int nType, const RECT& rect)
{
    if (nType != TwUiTYPE_LAYER) {
        TwUiDrawView::DrawPlainFrame(nType, rect);
        return;
    }
    constexpr int nEdge = 3, nFlatAnew = 7;
    const RECT inside = {rect.left + nEdge, rect.top + nEdge, rect.right - nEdge, rect.bottom - nEdge};
    Fill(inside, {0, 0, 0, 0.2f});
    Fill(inside, FILL, nFlatAnew);
    DrawEdges(rect, nEdge, WHITE, BLACK);
}

void TwUiGameView::DrawTextControl(TwUiWindow* pWindow) { DrawWindowText(pWindow); }

const char* TwUiGameView::ChooseText(const TwUiWindow* pWindow, const char* szText) const
{
    return szText ? szText : g_UiClassID.GetName(pWindow->m_hClass);
}

void TwUiGameView::DrawListBoxRows(TwUiListBox* pList)
{
    const int nEnd = std::min(pList->m_nTop + pList->m_nLine, pList->GetItemCount());
    for (int i = std::max(pList->m_nTop, 0); i < nEnd; ++i)
        if (*pList->GetItemText(i))
            DrawItemText(pList, pList->GetItemRect(i), pList->GetItemFontAttr(i), pList->GetItemText(i));
}

void TwUiGameView::DrawListCtrlRows(TwUiListCtrl* pList)
{
    if (pList->m_nLbType < TwUiLBTYPE_NORMAL || pList->m_nLbType > TwUiLBTYPE_ICON)
        return;
    const int nVisible = pList->m_nLine * (pList->m_nLbType == TwUiLBTYPE_ICON ? pList->m_nColumn : 1);
    const int nEnd = std::min(pList->m_nTop + nVisible, pList->GetItemCount());
    for (int i = std::max(pList->m_nTop, 0); i < nEnd; ++i)
        if (!pList->m_vecItem[i].Text.empty())
            DrawItemText(pList, pList->GetItemRect(i), pList->GetItemFontAttr(i), pList->m_vecItem[i].Text.c_str());
}
