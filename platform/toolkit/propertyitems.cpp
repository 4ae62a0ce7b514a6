/*
 * Gives property grid items their values, as text and, for whole numbers, doubles, truth values,
 * colours and sizes, as a native value beside it. A reported change runs through OnValueChanged,
 * which calls SetValue and then tells the grid. A typed item parses the text in SetValue and hands
 * the result to its own setter, which updates the native value, the bound variable and lastly the
 * text through StoreText. The typed setters tell the grid nothing, so the program can call them
 * without an echo. The parsers accept whatever they can read, so text has to be judged with
 * IsValue beforehand.
 */
#include "propertygrid.h"
#include "toolkit.h"
#include <algorithm>
#include <cmath>
#include <limits>

CXTPPropertyGridItem::CXTPPropertyGridItem(const char* szCaption, const char* szValue, CString* pBound)
    : m_strValue(szValue), m_strCaption(szCaption), m_pBound(pBound)
{
    // The variable takes the item's start value, not the other way round, so what it held before
    // is overwritten.
    if (pBound)
        *pBound = szValue;
}

CXTPPropertyGridItem* CXTPPropertyGridItem::AddChildItem(CXTPPropertyGridItem* pItem)
{
    pItem->m_pParent = this;
    m_Children.emplace_back(pItem);
    // A branch may be built before it belongs to a grid. Its children then wait without one, and
    // JoinGrid hands it to them when the top of the branch joins.
    if (m_pGrid) {
        pItem->JoinGrid(m_pGrid);
        m_pGrid->Changed();
    }
    return pItem;
}

void CXTPPropertyGridItem::JoinGrid(CXTPPropertyGrid* pGrid)
{
    m_pGrid = pGrid;
    // The children join before the hook below runs, so the deepest items get their call first and
    // the whole branch can already reach the grid. A null grid detaches the branch without calling
    // the hook.
    for (const auto& pChild : m_Children)
        pChild->JoinGrid(pGrid);
    if (pGrid)
        OnAddChildItem();
}

void CXTPPropertyGridItem::Expand(bool bExpand)
{
    m_bExpanded = bExpand;
    if (m_pGrid)
        m_pGrid->Changed();
}

void CXTPPropertyGridItem::SetReadOnly(bool bReadOnly, bool bChildren)
{
    m_bReadOnly = bReadOnly;
    if (bChildren) {
        for (const auto& pChild : m_Children)
            pChild->SetReadOnly(bReadOnly);
    }
    Invalidate();
}

void CXTPPropertyGridItem::SetHidden(bool bHidden)
{
    m_bHidden = bHidden;
    if (m_pGrid)
        m_pGrid->Changed();
}

bool CXTPPropertyGridItem::IsSelected() const { return m_pGrid && m_pGrid->GetSelectedItem() == this; }

void CXTPPropertyGridItem::Select()
{
    if (m_pGrid)
        m_pGrid->SelectItem(this);
}

void CXTPPropertyGridItem::Invalidate()
{
    // Constructors and setters come through here before the item is in a grid, when there is
    // nothing to redraw.
    if (!m_pGrid)
        return;
    const RECT rect = m_pGrid->GetItemRect(this);
    m_pGrid->InvalidateRect(&rect);
}

void CXTPPropertyGridItem::SetCaption(const char* szCaption)
{
    m_strCaption = szCaption;
    Invalidate();
}

void CXTPPropertyGridItem::SetFlags(UINT nFlags)
{
    m_nFlags = nFlags;
    Invalidate();
}

void CXTPPropertyGridItem::StoreText(const char* szValue)
{
    m_strValue = szValue;
    // An open editor has to follow the new text. SetWindowText makes an edit control report a
    // change just as typing does, so m_bOpening is up for exactly that call to tell the two apart.
    if (m_pGrid && m_pGrid->m_pEditItem == this) {
        m_pGrid->m_bTyped = false;
        m_pGrid->m_bOpening = true;
        m_pGrid->m_Edit.SetWindowText(m_strValue);
        m_pGrid->m_bOpening = false;
    }
    Invalidate();
}

void CXTPPropertyGridItem::SetValue(const char* szValue)
{
    const CString strValue = szValue;   // may be the text that is replaced
    if (m_pBound)
        *m_pBound = strValue;
    StoreText(strValue.c_str());
}

void CXTPPropertyGridItem::OnValueChanged(const char* szValue)
{
    // The value is stored before the grid is told, so whoever handles the message already finds
    // the new value in the item and in the bound variable.
    SetValue(szValue);
    if (m_pGrid)
        m_pGrid->Tell(GRID_VALUE_CHANGED, this);
}

void CXTPPropertyGridItem::OnInplaceButtonDown()
{
    if (!m_pGrid)
        return;
    if (m_nFlags & ITEM_HAS_COMBO_BUTTON)
        m_pGrid->ShowChoices(this);
    else
        m_pGrid->Tell(GRID_BUTTON, this);
}

void CXTPPropertyGridItem::OnDoubleClick() {}

RECT CXTPPropertyGridItem::GetValueRect() const
{
    RECT rect = m_pGrid ? m_pGrid->GetItemRect(this) : RECT{0, 0, 0, 0};
    // An item without a grid has an empty rectangle and leaves here, before m_pGrid is used
    // unchecked below.
    if (rect.right <= rect.left)
        return rect;
    rect.left = m_pGrid->GetDividerPos() + 1;
    const RECT button = m_pGrid->GetButtonRect(this);
    if (button.right > button.left)
        rect.right = button.left;
    rect.bottom -= 1;   // the line below
    return rect;
}

bool IsNumbers(const char* szText, const char* szBetween)
{
    // Each round reads one number, then either reaches the end or steps over one sign from
    // szBetween. With ";" the text "1; 2" reads 1, passes the sign, reads 2 and is accepted. "1;"
    // fails in the second round, where nothing is left to read.
    for (;;) {
        char* pEnd = nullptr;
        const char* pFirst = szText + strspn(szText, " +-");
        const double fValue = strtod(szText, &pEnd);
        if (pEnd == szText || !strchr(".0123456789", *pFirst))   // nor "nan"
            return false;
        if (std::fabs(fValue) > double(std::numeric_limits<float>::max()))   // files and shaders would take it for infinite
            return false;
        szText = pEnd + strspn(pEnd, " ");
        if (!*szText)
            return true;
        if (!strchr(szBetween, *szText++))
            return false;
    }
}

// Both readings have to agree: "2.0" gives 2 twice and passes, "1.5" gives 1.5 against 1, and
// "1e3" gives 1000 against 1, so both are refused.
bool IsWholeNumber(const char* szText) { return IsNumbers(szText) && strtod(szText, nullptr) == double(strtoll(szText, nullptr, 10)); }

CXTPPropertyGridItemNumber::CXTPPropertyGridItemNumber(const char* szCaption, int nValue, int* pBound)
    : CXTPPropertyGridItem(szCaption), m_pNumber(pBound)
{
    SetNumber(nValue);
}

void CXTPPropertyGridItemNumber::SetNumber(int nValue)
{
    m_nValue = nValue;
    if (m_pNumber)
        *m_pNumber = nValue;
    // This must be StoreText: SetValue would parse the text and call SetNumber again without end.
    StoreText(std::to_string(nValue).c_str());
}

void CXTPPropertyGridItemNumber::SetValue(const char* szValue)
{
    // Read in 64 bits and then limited, so "3000000000" becomes 2147483647 and does not wrap to a
    // negative number. Text without a number gives 0.
    const long long nValue = strtoll(szValue, nullptr, 10);
    SetNumber(int(std::clamp<long long>(nValue, INT32_MIN, INT32_MAX)));
}

bool CXTPPropertyGridItemNumber::IsValue(const char* szText) const { return IsWholeNumber(szText); }

CXTPPropertyGridItemDouble::CXTPPropertyGridItemDouble(const char* szCaption, double fValue, const char* szFormat, double* pBound)
    : CXTPPropertyGridItem(szCaption), m_strFormat(szFormat ? szFormat : "%0.6f"), m_pDouble(pBound)
{
    CXTPPropertyGridItemDouble::SetDouble(fValue);
}

void CXTPPropertyGridItemDouble::SetDouble(double fValue)
{
    m_fValue = fValue;
    if (m_pDouble)
        *m_pDouble = fValue;
    char szText[400];   // the largest double takes 309 digits
    // The text has just the digits of the format, while m_fValue keeps the full number: with
    // "%0.6f", 0.12345678 shows as 0.123457. Handing that text back to SetValue stores the rounded
    // number.
    snprintf(szText, sizeof(szText), m_strFormat.c_str(), fValue);
    StoreText(szText);
}

void CXTPPropertyGridItemDouble::SetValue(const char* szValue) { SetDouble(atof(szValue)); }

bool CXTPPropertyGridItemDouble::IsValue(const char* szText) const { return IsNumbers(szText); }

CXTPPropertyGridItemBool::CXTPPropertyGridItemBool(const char* szCaption, bool bValue, bool* pBound)
    : CXTPPropertyGridItem(szCaption), m_pBool(pBound)
{
    SetFlags(ITEM_HAS_EDIT | ITEM_HAS_COMBO_BUTTON);
    // These have to stay the words that SetBool writes and that SetValue and IsValue compare with.
    Constraints() = {"True", "False"};
    SetBool(bValue);
}

void CXTPPropertyGridItemBool::SetBool(bool bValue)
{
    m_bValue = bValue;
    if (m_pBool)
        *m_pBool = bValue;
    StoreText(bValue ? "True" : "False");
}

// Whatever is not "True", in upper or lower case, counts as false, even "1" or "yes"; IsValue
// refuses such words.
void CXTPPropertyGridItemBool::SetValue(const char* szValue) { SetBool(_stricmp(szValue, "True") == 0); }

bool CXTPPropertyGridItemBool::IsValue(const char* szText) const { return _stricmp(szText, "True") == 0 || _stricmp(szText, "False") == 0; }

void CXTPPropertyGridItemBool::OnDoubleClick() { OnValueChanged(m_bValue ? "False" : "True"); }

/// Whole numbers, with one of those signs after each but the last.
static bool AreWholeNumbers(const char* szText, const char* szBetween) { return IsNumbers(szText, szBetween) && !strpbrk(szText, ".eE"); }

static bool IsHexadecimal(const char* szColor) { return strlen(szColor) == 6 && strspn(szColor, "0123456789ABCDEFabcdef") == 6; }

std::array<int, 3> ReadColor(const char* szText)
{
    // Six hexadecimal digits are tried first, so "102030" is the colour 16; 32; 48 and not one
    // large decimal number.
    if (IsHexadecimal(szText)) {
        const long nColor = strtol(szText, nullptr, 16);
        return {int(nColor >> 16), int(nColor >> 8 & 255), int(nColor & 255)};
    }
    std::array<int, 3> parts{};
    // The starred sets take one separator without storing it. Parts that are not reached keep
    // their 0, so "10; 20" gives 10, 20, 0.
    sscanf(szText, "%d %*1[;,] %d %*1[;,] %d", &parts[0], &parts[1], &parts[2]);
    return parts;
}

static CString ColorText(COLORREF nColor)
{
    return std::to_string(GetRValue(nColor)) + "; " + std::to_string(GetGValue(nColor)) + "; " + std::to_string(GetBValue(nColor));
}

CXTPPropertyGridItemColor::CXTPPropertyGridItemColor(const char* szCaption, COLORREF nColor, COLORREF* pBound)
    : CXTPPropertyGridItem(szCaption), m_pColor(pBound)
{
    SetFlags(ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
    CXTPPropertyGridItemColor::SetColor(nColor);
}

void CXTPPropertyGridItemColor::SetColor(COLORREF nColor)
{
    m_clrValue = nColor;
    if (m_pColor)
        *m_pColor = nColor;
    StoreText(ColorText(nColor).c_str());
}

void CXTPPropertyGridItemColor::SetValue(const char* szValue)
{
    const auto [nRed, nGreen, nBlue] = ReadColor(szValue);
    // RGB keeps the low eight bits of each part, so without the limits 300 would turn into 44
    // where 255 is the nearest colour.
    SetColor(RGB(std::clamp(nRed, 0, 255), std::clamp(nGreen, 0, 255), std::clamp(nBlue, 0, 255)));
}

bool CXTPPropertyGridItemColor::IsValue(const char* szText) const { return IsHexadecimal(szText) || AreWholeNumbers(szText, ";,"); }

void CXTPPropertyGridItemColor::OnInplaceButtonDown()
{
    CColorDialog dialog(m_clrValue, 0, GetGrid());
    if (dialog.DoModal() == IDOK && GetGrid())   // the program may have removed the item meanwhile
        OnValueChanged(ColorText(dialog.GetColor()).c_str());
}

RECT CXTPPropertyGridItemColor::DrawValue(CDC& dc, RECT rect)
{
    constexpr int nSwatchWidth = 20;
    const RECT swatch = {rect.left + 3, rect.top + 3, rect.left + 3 + nSwatchWidth, rect.bottom - 3};
    dc.FillSolidRect(swatch, m_clrValue);
    dc.FrameRect(swatch, 0);
    // The caller gets back what remains to the right of the swatch, so that the text does not run
    // over it.
    rect.left = swatch.right + 1;
    return rect;
}

CXTPPropertyGridItemSize::CXTPPropertyGridItemSize(const char* szCaption, SIZE size, SIZE* pBound)
    : CXTPPropertyGridItem(szCaption), m_pSize(pBound)
{
    SetSize(size);
}

void CXTPPropertyGridItemSize::SetSize(SIZE size)
{
    m_Size = size;
    if (m_pSize)
        *m_pSize = size;
    StoreText((std::to_string(size.cx) + "; " + std::to_string(size.cy)).c_str());
}

void CXTPPropertyGridItemSize::SetValue(const char* szValue)
{
    SIZE size = {0, 0};
    // A missing second number leaves the height at 0: "800" gives 800 by 0.
    sscanf(szValue, "%d ; %d", &size.cx, &size.cy);
    SetSize(size);
}

bool CXTPPropertyGridItemSize::IsValue(const char* szText) const { return AreWholeNumbers(szText, ";"); }
