/*
 * Property grid items for files, colours, number triples and slider numbers, and functions that
 * reach any item of a grid by its id. A value comes in by one of two ways: a setter stores it,
 * while OnValueChanged treats it as an edit. The file dialog, the slider and the ChangeGridItem
 * functions take the second way. The functions look the item up first and then test its class with
 * dynamic_cast, which also accepts derived classes.
 */
#include "CustomItems.h"

CCustomItemFile::CCustomItemFile(const char* szCaption, const char* szValue, const char* szExtension)
    : CXTPPropertyGridItem(szCaption, szValue)
{
    SetFlags(ITEM_HAS_BROWSE_BUTTON);
    const CString strPattern = CString("*.") + szExtension;
    // Pairs of label and pattern, split by bars and ended by two. "dds" gives "dds files
    // (*.dds)|*.dds|All Files (*.*)|*.*||".
    const CString strFilter = szExtension + CString(" files (") + strPattern + ")|" + strPattern + "|All Files (*.*)|*.*||";
    SetFileFilter(strFilter.c_str(), szExtension, strPattern.c_str());
}

// Takes effect at the next press of the button, as the dialog is built anew each time.
void CCustomItemFile::SetFileFilter(const char* szFilter, const char* szExtension, const char* szFileName)
{
    m_strFilter = szFilter;
    m_strExtension = szExtension;
    m_strFileName = szFileName;
}

void CCustomItemFile::OnInplaceButtonDown()
{
    if (GetFlags() & ITEM_HAS_COMBO_BUTTON)
        return CXTPPropertyGridItem::OnInplaceButtonDown();
    CFileDialog dialog(true, m_strExtension.c_str(), m_strFileName.c_str(), OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, m_strFilter.c_str(),
                       GetGrid());
    // Without a folder function, the description is cut after its last backslash: "C:\a\b.dds"
    // gives "C:\a\". With no backslash, rfind gives npos, npos + 1 is 0, and the folder is empty.
    dialog.m_strInitialDir = m_GetFolder ? m_GetFolder() : GetDescription().substr(0, GetDescription().rfind('\\') + 1);
    if (dialog.DoModal() != IDOK || !GetGrid())   // the program may have removed the item meanwhile
        return;
    // Before OnValueChanged, so that whoever handles the change already finds the full path; the
    // value itself is only the bare name.
    SetDescription(dialog.GetPathName().c_str());
    OnValueChanged(dialog.GetFileName().c_str());
}

CCustomItemColor::CCustomItemColor(const char* szCaption, COLORREF nColor) : CXTPPropertyGridItemColor(szCaption)
{
    SetFlags(ITEM_HAS_EDIT | ITEM_HAS_COMBO_BUTTON);
    // Through this class's SetColor, so that the text is hexadecimal from the start. A virtual
    // call in a constructor would not reach a derived class either.
    CCustomItemColor::SetColor(nColor);
}

// RGB(255, 128, 0) is 0x0080FF when packed, but reads "FF8000" here. Six digits and the final null
// fit into the eight bytes.
static CString ToHex(COLORREF nColor)
{
    char szText[8];
    snprintf(szText, sizeof(szText), "%02X%02X%02X", GetRValue(nColor), GetGValue(nColor), GetBValue(nColor));
    return szText;
}

void CCustomItemColor::SetColor(COLORREF nColor)
{
    // Only the three colour bytes are kept; a set top byte is dropped.
    CXTPPropertyGridItemColor::SetColor(nColor & 0xFFFFFF);
    // After the base call, since the text is made from the stored m_clrValue.
    StoreText(ToHex(m_clrValue).c_str());
}

CCustomItemScale::CCustomItemScale(const char* szCaption, const char* szValue) : CXTPPropertyGridItem(szCaption, szValue)
{
    SetFlags(ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
}

// "12,34,56" gives 0x0C2238. Numbers that cannot be read stay 0, so "12" alone gives 0x0C0000.
// Only the low byte of each counts: 256 becomes 0, and -1 becomes 255.
int CCustomItemScale::GetPacked() const
{
    int a = 0, b = 0, c = 0;
    // The blanks in the format allow spaces before the commas; %d itself skips those after them.
    sscanf(GetValue().c_str(), "%d ,%d ,%d", &a, &b, &c);
    return (a & 255) << 16 | (b & 255) << 8 | (c & 255);
}

// The reverse of GetPacked: 0x0C2238 is written as "12,34,56". Bits above the lowest 24 are
// ignored.
void CCustomItemScale::SetPacked(int nPacked)
{
    const auto part = [nPacked](int nShift) { return std::to_string(nPacked >> nShift & 255); };
    SetValue((part(16) + ',' + part(8) + ',' + part(0)).c_str());
}

/// Reports each new position to its item.
class CCustomItemSlider::Slider : public CSliderCtrl
{
public:
    MESSAGE_MAP;

    explicit Slider(CCustomItemSlider& item) : m_Item(item) {}

private:
    void OnScroll(UINT, int, CWnd*)
    {
        // Scroll messages can repeat a position; only one that differs from the item's number
        // counts as an edit.
        if (GetPos() != m_Item.GetNumber())
            m_Item.OnValueChanged(std::to_string(GetPos()).c_str());
    }
    // The item owns the slider through m_pSlider and so outlives it.
    CCustomItemSlider& m_Item;
};

const MsgMap& CCustomItemSlider::Slider::Map()
{
    // A slider's WM_HSCROLL goes to its parent window; the reflected entry lets the slider handle
    // it itself.
    static const MsgMap map{CSliderCtrl::Map, {ReflectWm<WM_HSCROLL, &Slider::OnScroll>()}};
    return map;
}

CCustomItemSlider::CCustomItemSlider(const char* szCaption) : CXTPPropertyGridItemNumber(szCaption) { SetFlags(0); }

// Defined here, where Slider is a complete type, as unique_ptr needs that to delete it.
CCustomItemSlider::~CCustomItemSlider() = default;

// The Slider object is made at the first selection and kept, but its window is made anew after
// each OnDeselect. A read-only item, or a row too narrow for number and slider, gets none.
void CCustomItemSlider::OnSelect()
{
    constexpr int nRange = 10;
    RECT rect = GetValueRect();
    if (IsReadOnly() || rect.right <= rect.left)
        return;
    {
        CDC dc(GetGrid());
        // The text must be measured in the grid's own font, or the space left for the number would
        // not fit it.
        dc.SetFont(*GetGrid()->GetFont());
        // If three X are 24 pixels wide, a value field from 100 to 200 leaves 126 to 200 for the
        // slider.
        rect.left += dc.GetTextExtent("XXX").cx + 2;   // the number stays readable
    }
    if (rect.left >= rect.right)
        return;
    if (!m_pSlider)
        m_pSlider = std::make_unique<Slider>(*this);
    if (!m_pSlider->m_hWnd)
        m_pSlider->Create(TBS_NOTICKS, rect, GetGrid(), 0);
    // The range goes first, since a slider keeps its position within it.
    m_pSlider->SetRange(0, nRange);
    m_pSlider->SetPos(GetNumber());
    m_pSlider->MoveWindow(rect);
    // Shown without being activated.
    m_pSlider->ShowWindow(SW_SHOWNA);
}

void CCustomItemSlider::OnDeselect()
{
    if (m_pSlider && m_pSlider->m_hWnd)
        m_pSlider->DestroyWindow();
}

// The value is reset before the item is checked, so after false its kind is NONE and nothing of an
// earlier read remains.
bool GetGridItemValue(const CXTPPropertyGrid& grid, UINT nID, GRID_ITEM_VALUE& value)
{
    const CXTPPropertyGridItem* pItem = grid.FindItem(nID);
    value = GRID_ITEM_VALUE();
    if (!pItem)
        return false;
    // Derived items are caught by their base: a CCustomItemSlider reads as NUMBER, a
    // CCustomItemFloat as FLOAT and a CCustomItemColor as COLOR.
    if (const auto* pNumber = dynamic_cast<const CXTPPropertyGridItemNumber*>(pItem)) {
        value.nKind = GRID_ITEM_VALUE::NUMBER;
        value.nValue = pNumber->GetNumber();
    } else if (const auto* pDouble = dynamic_cast<const CXTPPropertyGridItemDouble*>(pItem)) {
        value.nKind = GRID_ITEM_VALUE::FLOAT;
        value.fValue = pDouble->GetDouble();
    } else if (const auto* pBool = dynamic_cast<const CXTPPropertyGridItemBool*>(pItem)) {
        value.nKind = GRID_ITEM_VALUE::CHECK;
        value.bValue = pBool->GetBool();
    } else if (const auto* pSize = dynamic_cast<const CXTPPropertyGridItemSize*>(pItem)) {
        value.nKind = GRID_ITEM_VALUE::SIZE_PAIR;
        value.size = pSize->GetSize();
    } else if (const auto* pColor = dynamic_cast<const CXTPPropertyGridItemColor*>(pItem)) {
        value.nKind = GRID_ITEM_VALUE::COLOR;
        value.nColor = pColor->GetColor();
    } else if (const auto* pScale = dynamic_cast<const CCustomItemScale*>(pItem)) {
        value.nKind = GRID_ITEM_VALUE::SCALE;
        value.nValue = pScale->GetPacked();
    } else {
        // All that matched no class above ends here, so a CCustomItemReal reads as TEXT.
        value.nKind = dynamic_cast<const CCustomItemFile*>(pItem) ? GRID_ITEM_VALUE::FILE_NAME : GRID_ITEM_VALUE::TEXT;
        value.strText = pItem->GetValue();
    }
    return true;
}

/// Calls the setter on the item of that id, if it is of the setter's class.
template <class Item, class F>
static bool SetItem(CXTPPropertyGrid& grid, UINT nID, F set)
{
    // A cast of null gives null, so a missing id and a wrong class both end in false.
    auto* pItem = dynamic_cast<Item*>(grid.FindItem(nID));
    if (pItem)
        set(*pItem);
    return pItem != nullptr;
}

bool SetGridItemBool(CXTPPropertyGrid& grid, UINT nID, bool bValue)
{
    return SetItem<CXTPPropertyGridItemBool>(grid, nID, [=](auto& item) { item.SetBool(bValue); });
}

bool SetGridItemNumber(CXTPPropertyGrid& grid, UINT nID, int nValue)
{
    return SetItem<CXTPPropertyGridItemNumber>(grid, nID, [=](auto& item) { item.SetNumber(nValue); });
}

// Each item is of this base class, so false can only mean that the id is missing.
bool SetGridItemText(CXTPPropertyGrid& grid, UINT nID, const char* szText)
{
    return SetItem<CXTPPropertyGridItem>(grid, nID, [=](auto& item) { item.SetValue(szText); });
}

bool SetGridItemScale(CXTPPropertyGrid& grid, UINT nID, int nPacked)
{
    return SetItem<CCustomItemScale>(grid, nID, [=](auto& item) { item.SetPacked(nPacked); });
}

bool SetGridItemColor(CXTPPropertyGrid& grid, UINT nID, COLORREF nColor)
{
    // SetColor is virtual: a CCustomItemColor also renews its hexadecimal text.
    return SetItem<CXTPPropertyGridItemColor>(grid, nID, [=](auto& item) { item.SetColor(nColor); });
}

bool SetGridItemFloat(CXTPPropertyGrid& grid, UINT nID, float fValue)
{
    return SetItem<CXTPPropertyGridItemDouble>(grid, nID, [=](auto& item) { item.SetDouble(double(fValue)); });
}

bool SetGridItemSize(CXTPPropertyGrid& grid, UINT nID, SIZE size)
{
    return SetItem<CXTPPropertyGridItemSize>(grid, nID, [=](auto& item) { item.SetSize(size); });
}

bool ChangeGridItemText(CXTPPropertyGrid& grid, UINT nID, const char* szText)
{
    return SetItem<CXTPPropertyGridItem>(grid, nID, [=](auto& item) { item.OnValueChanged(szText); });
}

// Goes by way of text, so unlike SetGridItemNumber it is not limited to number items.
bool ChangeGridItemNumber(CXTPPropertyGrid& grid, UINT nID, int nValue)
{
    return ChangeGridItemText(grid, nID, std::to_string(nValue).c_str());
}
