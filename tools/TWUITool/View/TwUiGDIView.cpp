#include "TwUiGDIView.h"

#include "TextTableSet.h"
#include "TwUiClassIDManager.h"
#include "TwUiFont.h"
#include "TwUiFontAttrManager.h"
#include "TwUiGDISkin.h"
#include "TwUiListCtrl.h"
#include "TwUiSystem.h"
#include "TwUiUVManager.h"
#include "twkernel.h"

#include <algorithm>
#include <string>

TwUiGDIView::~TwUiGDIView()
{
    delete g_pUiFont;
    g_pUiFont = nullptr;
    if (CTwKernel::HasInstance())
        delete CTwKernel::GetInstance();
}

void TwUiGDIView::Initialize(HWND hWnd, int nWidth, int nHeight)
{
    if (CTwKernel::HasInstance()) {
        if (Kernel().IsInitialized())
            Kernel().ResetDevice(hWnd, nWidth, nHeight, true, false);
        return;
    }
    auto* pKernel = new CTwKernel;
    pKernel->Initialize(hWnd, nWidth, nHeight, true, false);
    pKernel->SetImageProcessEnable(0);
    pKernel->CreateUI();
    pKernel->SetUILayer(-1);
    pKernel->ChangeDirectory("data");
    g_pUiFont = new CTwUiFont;
    g_UiClassID.Load();
    g_UiFontAttr.Load();
    g_UiUV.Load();
}

bool TwUiGDIView::GetText(int nID, char* szOut) { return g_TextTableSet.GetText(nID, MAX_TEXT, szOut, nullptr); }

void TwUiGDIView::DrawTextControl(TwUiWindow* pWindow)
{
    DrawWindowFrame(pWindow);
    DrawWindowText(pWindow);
}

const char* TwUiGDIView::ChooseText(const TwUiWindow*, const char* szText) const { return szText; }

void TwUiGDIView::DrawListBoxRows(TwUiListBox*) {}

void TwUiGDIView::DrawListCtrlRows(TwUiListCtrl* pList)
{
    const bool bNothingSelected = pList->m_nCurSel == -1 && TwUiSystem::s_pFocusWnd == pList && !(pList->m_dwStyle & TwUiSTYLE_DISABLED);
    const int nRows = std::min(pList->m_nLine, pList->m_nHeight);   // a slip of the keys makes millions
    for (int i = 0; i < nRows; ++i)
        DrawItemText(pList, pList->GetItemRect(i),
                     i == 0 && bNothingSelected ? pList->m_nFontAttr[TwUiSTATE_ACTIVE] : pList->GetItemFontAttr(i),
                     g_UiClassID.GetName(pList->m_hClass));
}

void TwUiGDIView::DrawBackground(int nWidth, int nHeight) { Fill(ToScreen({0, 0, nWidth, nHeight}), {0.4f, 0.4f, 0.4f, 1}); }

bool TwUiGDIView::DrawResizeHandles()
{
    constexpr int nSize = 10, nHalf = nSize / 2;
    const TwUiWindow* p = TwUiSystem::s_pPressedWnd ? TwUiSystem::s_pPressedWnd : TwUiSystem::s_pFocusWnd;
    if (!p)
        return false;
    const RECT r = ToScreen({p->m_nX, p->m_nY, p->m_nX + p->m_nWidth, p->m_nY + p->m_nHeight});
    Outline(r);
    // The far handles stand one pixel inside.
    const LONG xs[] = {r.left, (r.left + r.right) / 2 - nHalf, r.right - nSize - 1};
    const LONG ys[] = {r.top, (r.top + r.bottom) / 2 - nHalf, r.bottom - nSize - 1};
    for (const LONG x : xs)
        for (const LONG y : ys)
            if (x != xs[1] || y != ys[1])
                Outline({x, y, x + nSize, y + nSize});
    return true;
}

/// A rubber band between two points; none at the corner of the screen.
void TwUiGDIView::DrawBand(POINT start, POINT end)
{
    const RECT a = ToScreen({start.x, start.y, start.x, start.y}), b = ToScreen({end.x, end.y, end.x, end.y});
    if (a.left || a.top || b.left || b.top)
        Outline({std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.left, b.left), std::max(a.top, b.top)});
}

void TwUiGDIView::DrawSelection()
{
    const auto* pSkin = static_cast<TwUiGDISkin*>(TwUiSystem::GetInstance()->pSkin);
    DrawBand(pSkin->m_ptSelectStart, pSkin->m_ptSelectEnd);
    for (const TwUiWindow* p : TwUiSystem::GetInstance()->m_selection) {
        RECT rect = ToScreen({p->m_nX, p->m_nY, p->m_nX + p->m_nWidth, p->m_nY + p->m_nHeight});
        --rect.right;
        --rect.bottom;
        Outline(rect);
    }
}

void TwUiGDIView::DrawFontAttrPreview()
{
    DrawBackground(800, 600);
    g_pUiFont->DrawText(50, 50, -1, -1, "@(reset)Font Attribute Viewer :", 1);
    g_pUiFont->DrawText(70, 100, -1, -1, (g_UiFontAttr.GetAttrString(m_nFontAttr) + std::string("ABCDEF \n abcdef")).c_str(), 1);
}

void TwUiGDIView::DrawUVLabel(int x, int y, const char* szColor, int nID)
{
    const std::string text = std::string("@(reset)@(color=") + szColor + ")@(scale=0.6,0.6)" + std::to_string(nID);
    g_pUiFont->DrawText(x, y, -1, -1, text.c_str(), 1);
}

bool TwUiGDIView::DrawUVPage()
{
    const std::vector<TwUiUV>* pList = g_UiUV.GetUVList(g_UiUV.m_nCurTexture);
    if (!pList)
        return false;
    const SIZE size = g_UiUV.GetCurTextureSize();
    const RECT page = {0, 0, size.cx, size.cy};
    DrawBackground(size.cx, size.cy);
    DrawTexture(page, g_UiUV.m_nCurTexture, page, WHITE);

    const auto toScreen = [this](const TwUiUV& uv) { return ToScreen({uv.left, uv.top, uv.right, uv.bottom}); };
    for (const TwUiUV& uv : *pList)
        if (g_UiUV.m_bShowUVRect && uv.nID != g_UiUV.m_nSelectedUV)
            Outline(toScreen(uv));
    for (const TwUiUV& uv : *pList)
        if (g_UiUV.m_bShowUVID && uv.nID != g_UiUV.m_nSelectedUV)
            DrawUVLabel(toScreen(uv).left, toScreen(uv).top, "255,255,255,255", uv.nID);
    if (const TwUiUV* pSelected = g_UiUV.FindUV(g_UiUV.m_nSelectedUV)) {
        const RECT rect = toScreen(*pSelected);
        Outline(rect);
        if (g_UiUV.m_bShowUVID)
            DrawUVLabel(rect.left - 1, rect.top - 1, "139,197,197,255", pSelected->nID);
    }
    if (g_UiUV.m_nAddMode != 0)
        DrawBand(g_UiUV.m_ptDragStart, g_UiUV.m_ptDragEnd);
    return true;
}
