#include "TwUiDrawView.h"

#include "TwUiClassIDManager.h"
#include "TwUiFont.h"
#include "TwUiFontAttrManager.h"
#include "TwUiImageCtrl.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiSlider.h"
#include "TwUiUVManager.h"
#include "twkernel.h"

#include <algorithm>
#include <string>

CTwUiFont* g_pUiFont = nullptr;

namespace {

enum ElementMode
{
    FLAT = 1,
    TEXTURED = 2
};

enum ImageMode
{
    IMAGE_PLAIN,
    IMAGE_UV,
    IMAGE_BLOCK,
    IMAGE_FILE
};

RECT RectOf(const TwUiWindow* p) { return {p->m_nX, p->m_nY, p->m_nX + p->m_nWidth, p->m_nY + p->m_nHeight}; }

}

TwUiDrawView::Color TwUiDrawView::GetWindowColor(const TwUiWindow* pWindow)
{
    const float* c = pWindow->m_color;
    return {c[0], c[1], c[2], c[3] * (pWindow->m_pParent ? pWindow->m_pParent->m_color[3] : 1)};
}

RECT TwUiDrawView::ToScreen(const RECT& rect) const
{
    const LONG x = rect.left * m_nZoom - m_ptScroll.x, y = rect.top * m_nZoom - m_ptScroll.y;
    return {x, y, x + (rect.right - rect.left) * m_nZoom, y + (rect.bottom - rect.top) * m_nZoom};
}

void TwUiDrawView::Fill(const RECT& rect, const Color& color, int nMode)
{
    Kernel().DrawUIRectCorners(nMode, rect.left, rect.top, rect.right, rect.bottom, 0, color.r, color.g, color.b, color.a);
}

/// Draws the edges of a raised box, t pixels wide. Top and left are lit, and the upper and lower strip have the corners.
void TwUiDrawView::DrawEdges(const RECT& rect, int t, const Color& lit, const Color& dark)
{
    Fill({rect.left, rect.top, rect.right, rect.top + t}, lit);
    Fill({rect.left, rect.bottom - t, rect.right, rect.bottom}, dark);
    Fill({rect.left, rect.top + t, rect.left + t, rect.bottom - t}, lit);
    Fill({rect.right - t, rect.top + t, rect.right, rect.bottom - t}, dark);
}

void TwUiDrawView::Bevel(const RECT& rect, int t)
{
    Fill({rect.left + t, rect.top + t, rect.right - t, rect.bottom - t}, FILL);
    DrawEdges(rect, t, WHITE, BLACK);
}

void TwUiDrawView::DrawPlainFrame(int nType, const RECT& rect)
{
    if (nType == TwUiTYPE_TEXT || nType == TwUiTYPE_IMAGECTRL)
        Outline(rect);
    else if (nType != TwUiTYPE_CHECKBUTTON)
        Bevel(rect, 1);
}

void TwUiDrawView::DrawTexture(const RECT& rect, int nTexture, const RECT& texels, const Color& color)
{
    const RECT r = ToScreen(rect);
    if (nTexture != -1 && r.right > r.left && r.bottom > r.top)
        Kernel().DrawUIRectCorners(TEXTURED, r.left, r.top, r.right, r.bottom, 0, color.r, color.g, color.b, color.a, 0, nTexture,
                                   texels.left, texels.top, texels.right, texels.bottom);
}

void TwUiDrawView::DrawFrame(const TwUiWindow* pWindow, const RECT& rect, int nUV)
{
    if (pWindow->m_nImageMode == IMAGE_PLAIN) {
        DrawPlainFrame(pWindow->m_nType, ToScreen(rect));
    } else if (pWindow->m_nImageMode == IMAGE_UV) {
        if (const TwUiUV* pUV = g_UiUV.FindUV(nUV))
            DrawTexture(rect, pUV->nTexture, {pUV->left, pUV->top, pUV->right, pUV->bottom}, GetWindowColor(pWindow));
    }
}

void TwUiDrawView::DrawWindowFrame(const TwUiWindow* pWindow) { DrawFrame(pWindow, RectOf(pWindow), pWindow->GetStateUV()); }

void TwUiDrawView::DrawTextAt(int x, int y, int nWidth, int nFontAttr, const char* szText, float fAlpha)
{
    if (!szText || !g_pUiFont)
        return;
    RECT r = ToScreen({x, y, x + nWidth, y});
    r.top += CTwUiFont::HALF_LINE * (m_nZoom - 1);
    std::string text = g_UiFontAttr.GetAttrString(nFontAttr);
    if (m_nZoom != 1) {
        const char* p = text.c_str();
        TwUiFontAttr attr;
        attr.Parse(&p);
        attr.fScaleX *= float(m_nZoom);
        attr.fScaleY *= float(m_nZoom);
        attr.nSpace *= m_nZoom;
        attr.nLineSpace *= m_nZoom;
        char szAttr[256];
        attr.Format(szAttr, true);
        text = szAttr;
    }
    g_pUiFont->DrawText(r.left, r.top, r.right, -1, (text + szText).c_str(), fAlpha);
}

void TwUiDrawView::DrawWindowText(TwUiWindow* pWindow)
{
    DrawTextAt(pWindow->m_nX + pWindow->m_nTextPosX, pWindow->m_nY + pWindow->m_nTextPosY, pWindow->m_nWidth - pWindow->m_nTextPosX,
               pWindow->GetStateFontAttr(), ChooseText(pWindow, pWindow->m_pszText), GetWindowColor(pWindow).a);
}

/// The text of a row or of a slider; its place widens the box.
void TwUiDrawView::DrawItemText(const TwUiWindow* pWindow, const RECT& rect, int nFontAttr, const char* szText)
{
    DrawTextAt(rect.left + pWindow->m_nTextPosX, rect.top + pWindow->m_nTextPosY, rect.right - rect.left + pWindow->m_nTextPosX, nFontAttr,
               szText, GetWindowColor(pWindow).a);
}

void TwUiDrawView::RenderWindow(TwUiWindow* pWindow)
{
    switch (pWindow->m_nType) {
    case TwUiTYPE_LAYER:
        DrawWindowFrame(pWindow);
        break;
    case TwUiTYPE_BUTTON:
        DrawWindowFrame(pWindow);
        DrawWindowText(pWindow);
        break;
    case TwUiTYPE_LISTBOX: {
        auto* pList = static_cast<TwUiListBox*>(pWindow);
        DrawWindowFrame(pList);
        if (pList->m_bShowSelBox)
            DrawFrame(pList, pList->GetItemRect(pList->GetItemCount() ? pList->m_nCurSel : 0), pList->GetSelBoxUV());
        DrawListBoxRows(pList);
        break;
    }
    case TwUiTYPE_LISTCTRL: {
        auto* pList = static_cast<TwUiListCtrl*>(pWindow);
        DrawWindowFrame(pList);
        if (pList->m_bShowSelBox)
            DrawFrame(pList, pList->GetItemRect(pList->GetItemCount() ? pList->m_nCurSel : 0), pList->GetStateUV());
        DrawListCtrlRows(pList);
        break;
    }
    case TwUiTYPE_TEXT:
        DrawTextControl(pWindow);
        break;
    case TwUiTYPE_IMAGECTRL:
        DrawImage(static_cast<TwUiImageCtrl*>(pWindow));
        break;
    case TwUiTYPE_SLIDER:
        DrawSlider(static_cast<TwUiSlider*>(pWindow));
        break;
    }
}

void TwUiDrawView::DrawImage(const TwUiImageCtrl* pImage)
{
    if (pImage->m_nImageMode == IMAGE_FILE)
        DrawTexture(RectOf(pImage), pImage->m_nTexture, pImage->m_rcUV, GetWindowColor(pImage));
    else
        DrawWindowFrame(pImage);
}

void TwUiDrawView::DrawSlider(TwUiSlider* pSlider)
{
    const RECT window = RectOf(pSlider), low = pSlider->GetBar1Rect(), high = pSlider->GetBar2Rect();
    switch (pSlider->m_nSdType) {
    case TwUiSDTYPE_NORMAL:
        DrawFrame(pSlider, window, pSlider->m_nBaseUV);
        DrawFrame(pSlider, pSlider->GetLineRect(), pSlider->m_nLineUV);
        DrawFrame(pSlider, pSlider->GetBarRect(), pSlider->GetBarUV());
        break;
    case TwUiSDTYPE_NUMERAL:
        DrawFrame(pSlider, window, pSlider->m_nBaseUV);
        DrawFrame(pSlider, low, pSlider->GetBar1UV());
        DrawFrame(pSlider, high, pSlider->GetBar2UV());
        DrawItemText(pSlider, window, pSlider->GetStateFontAttr(), std::to_string(pSlider->GetValue()).c_str());
        break;
    case TwUiSDTYPE_TEXT: {
        DrawFrame(pSlider, {low.right, low.top, high.left, high.bottom}, pSlider->m_nBaseUV);
        DrawFrame(pSlider, low, pSlider->GetBar1UV());
        DrawFrame(pSlider, high, pSlider->GetBar2UV());
        const TwUiListItem* pItem = pSlider->GetCurItem();
        DrawItemText(pSlider, window, pSlider->GetStateFontAttr(), pItem ? pItem->Text.c_str() : g_UiClassID.GetName(pSlider->m_hClass));
        break;
    }
    case TwUiSDTYPE_GAUGE:
        DrawGauge(pSlider);
        break;
    }
}

/// A gauge shows its bar picture from the low end on instead of stretching it.
void TwUiDrawView::DrawGauge(TwUiSlider* pSlider)
{
    DrawFrame(pSlider, RectOf(pSlider), pSlider->m_nBaseUV);
    const RECT fill = pSlider->GetFillRect();
    if (pSlider->m_nImageMode != IMAGE_UV) {
        DrawFrame(pSlider, fill, pSlider->GetBarUV());
    } else if (const TwUiUV* pUV = g_UiUV.FindUV(pSlider->GetBarUV())) {
        const RECT texels = {pUV->left, pUV->top, pUV->left + std::min<LONG>(pUV->right - pUV->left, fill.right - fill.left),
                             pUV->top + std::min<LONG>(pUV->bottom - pUV->top, fill.bottom - fill.top)};
        DrawTexture(fill, pUV->nTexture, texels, {1, 1, 1, GetWindowColor(pSlider).a});
    }
}
