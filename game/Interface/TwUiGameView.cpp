#include "TwUiGameView.h"

#include "QmButtonNames.h"
#include "QmInterfaceManager.h"
#include "QmMenuManager.h"
#include "QmTextTable.h"
#include "TwLanguage.h"
#include "TwUiClassIDManager.h"
#include "TwUiFont.h"
#include "TwUiFontAttrManager.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "twkernel.h"
#include "wintext.h"

#include <algorithm>

bool TwUiGameView::GetText(int nID, char* szOut) { return g_TextTable && g_TextTable->GetText(nID, MAX_TEXT, szOut); }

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
    if (!szText)
        return g_UiClassID.GetName(pWindow->m_hClass);
    const std::string attributes = g_UiFontAttr.GetAttrString(pWindow->GetStateFontAttr());
    const size_t nColor = attributes.find("@(color=");
    const std::string color =
        nColor == std::string::npos ? WHITE_TEXT : attributes.substr(nColor, attributes.find(')', nColor) + 1 - nColor);
    const CQmMenuManager* pMenus = CQmInterfaceManager::HasInstance() ? CQmInterfaceManager::GetInstance()->GetMenuManager() : nullptr;
    m_Text = NameButtons(szText, pMenus ? pMenus->GetReader() : 0, color.c_str());
    return m_Text.c_str();
}

std::string TwUiGameView::ToMenuText(const char* szName)
{
    const int nCodePage = g_Language.GetCodePage();
    const std::string name = ToUtf8(szName), text = FromUtf8(name, nCodePage);
    return ToUtf8(text, nCodePage) == name && g_pUiFont->CanWrite(text.c_str()) ? text : "";
}

/// What the font of the menus lacks, the system's font has.
void TwUiGameView::DrawFileName(const TwUiWindow& window, const RECT& rect, int nFontAttr, const char* szName)
{
    constexpr int nHalfLine = 8;   // of the system's font
    if (const std::string text = ToMenuText(szName); !text.empty()) {
        DrawItemText(&window, rect, nFontAttr, text.c_str());
        return;
    }
    const char* szAttributes = g_UiFontAttr.GetAttrString(nFontAttr);
    TwUiFontAttr attributes;
    attributes.Parse(&szAttributes);
    const auto& [r, g, b, a] = attributes.fColor;
    Kernel().DrawUIString(rect.left + window.m_nTextPosX, rect.top + window.m_nTextPosY + CTwUiFont::HALF_LINE - nHalfLine, szName, r, g, b,
                          a * GetWindowColor(&window).a);
}

void TwUiGameView::DrawListBoxRows(TwUiListBox* pList)
{
    const int nEnd = std::min(pList->m_nTop + pList->m_nLine, pList->GetItemCount());
    for (int i = std::max(pList->m_nTop, 0); i < nEnd; ++i) {
        const TwUiListItem& item = pList->m_vecItem[i];
        if (item.nTextID != -1 && !item.Text.empty())
            DrawItemText(pList, pList->GetItemRect(i), pList->GetItemFontAttr(i), item.Text.c_str());
        else if (!item.Text.empty())
            DrawFileName(*pList, pList->GetItemRect(i), pList->GetItemFontAttr(i), item.Text.c_str());
    }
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
