#pragma once
#include "toolkit.h"

/// A file name without its folder, picked in a dialog. The description holds the full path of the last choice, where the dialog
/// opens again.
/// With the flag of a drop-down button it opens its choice list instead.
class CCustomItemFile : public CXTPPropertyGridItem
{
public:
    explicit CCustomItemFile(const char* szCaption = "", const char* szValue = "", const char* szExtension = "dds");
    void SetFileFilter(const char* szFilter, const char* szExtension, const char* szFileName);
    void SetFolder(std::function<CString()> getFolder) { m_GetFolder = std::move(getFolder); }   // where the dialog begins
    void OnInplaceButtonDown() override;

private:
    CString m_strFilter, m_strExtension, m_strFileName;
    std::function<CString()> m_GetFolder;
};

/// A number with six decimals.
class CCustomItemFloat : public CXTPPropertyGridItemDouble
{
public:
    explicit CCustomItemFloat(const char* szCaption = "", double fValue = 0) : CXTPPropertyGridItemDouble(szCaption, fValue, "%0.6f") {}
};

/// A number with the digits that its owner gives it.
class CCustomItemReal : public CXTPPropertyGridItem
{
public:
    using CXTPPropertyGridItem::CXTPPropertyGridItem;
    bool IsValue(const char* szText) const override { return IsNumbers(szText); }
};

/// A colour as six hexadecimal digits, red first.
class CCustomItemColor : public CXTPPropertyGridItemColor
{
public:
    explicit CCustomItemColor(const char* szCaption = "", COLORREF nColor = RGB(255, 255, 255));
    void SetColor(COLORREF nColor) override;
};

/// Three whole numbers with commas between them, and a button for a tool's own editor of them.
class CCustomItemScale : public CXTPPropertyGridItem
{
public:
    explicit CCustomItemScale(const char* szCaption = "", const char* szValue = "0,0,0");
    void OnInplaceButtonDown() override { OnEditScale(); }

    /// One byte for each number, the first highest.
    int GetPacked() const;
    void SetPacked(int nPacked);

protected:
    virtual void OnEditScale() {}
};

/// A number from 0 to 10 that is moved by a slider while the item is selected.
class CCustomItemSlider : public CXTPPropertyGridItemNumber
{
public:
    explicit CCustomItemSlider(const char* szCaption = "");
    ~CCustomItemSlider() override;
    void OnSelect() override;
    void OnDeselect() override;

private:
    class Slider;
    std::unique_ptr<Slider> m_pSlider;
};

/// An item's value, by the kind of the item.
struct GRID_ITEM_VALUE
{
    enum Kind
    {
        NONE,
        CHECK,
        FLOAT,
        NUMBER,
        SIZE_PAIR,
        TEXT,
        FILE_NAME,
        COLOR,
        SCALE
    };

    int nKind = NONE;
    bool bValue = false;
    double fValue = 0;
    int nValue = 0;   // of SCALE: packed
    SIZE size = {0, 0};
    COLORREF nColor = 0;
    CString strText;
};

// Values by item id. false: there is no such item, or it is of another kind.
bool GetGridItemValue(const CXTPPropertyGrid& grid, UINT nID, GRID_ITEM_VALUE& value);
// These tell nobody.
bool SetGridItemBool(CXTPPropertyGrid& grid, UINT nID, bool bValue);
bool SetGridItemNumber(CXTPPropertyGrid& grid, UINT nID, int nValue);
bool SetGridItemText(CXTPPropertyGrid& grid, UINT nID, const char* szText);
bool SetGridItemScale(CXTPPropertyGrid& grid, UINT nID, int nPacked);
bool SetGridItemColor(CXTPPropertyGrid& grid, UINT nID, COLORREF nColor);
bool SetGridItemFloat(CXTPPropertyGrid& grid, UINT nID, float fValue);
bool SetGridItemSize(CXTPPropertyGrid& grid, UINT nID, SIZE size);
// As if the user had typed it
bool ChangeGridItemText(CXTPPropertyGrid& grid, UINT nID, const char* szText);
bool ChangeGridItemNumber(CXTPPropertyGrid& grid, UINT nID, int nValue);
