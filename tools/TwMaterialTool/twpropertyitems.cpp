/*
 * Keeps a colour row's text and swatch in step, and opens a modeless colour dialog unless the row
 * already has one.
 */
#include "twpropertyitems.h"
#include "mainfrm.h"
#include "twcolordlg.h"
#include <algorithm>

CTwColorItem::CTwColorItem(const char* szCaption, const float* pColor) : CXTPPropertyGridItemColor(szCaption)
{
    SetFlags(ITEM_HAS_EDIT | ITEM_HAS_COMBO_BUTTON);
    // Cuts off rather than rounds: 0.5 gives 127, and 1.0 gives 255.
    const auto part = [](float f) { return int(f * 255); };
    char szText[48];
    snprintf(szText, sizeof(szText), "%d,%d,%d", part(pColor[0]), part(pColor[1]), part(pColor[2]));
    CTwColorItem::SetValue(szText);
}

void CTwColorItem::SetValue(const char* szValue)
{
    const auto [nRed, nGreen, nBlue] = ReadColor(szValue);
    // Limits the swatch only, the text is stored as typed: 300 shows as 255.
    m_clrValue = RGB(std::min(nRed, 255) & 255, std::min(nGreen, 255) & 255, std::min(nBlue, 255) & 255);
    StoreText(szValue);
}

void CTwColorItem::OnInplaceButtonDown()
{
    if (CMainFrame::Get()->IsColorDialogOpenFor(this))
        return;
    auto* pDialog = new CTWColorDlg;   // deletes itself with its window
    pDialog->SetColorText(GetValue().c_str());
    pDialog->SetItem(this);
    pDialog->ShowModeless(GetCaption().c_str());
}
