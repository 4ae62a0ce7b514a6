#pragma once
#include "toolkit.h"

class TwUiWindow;

enum PropertyKind
{
    PROPERTY_CHECK,
    PROPERTY_NUMBER,
    PROPERTY_TEXT,
    PROPERTY_COLOR,
    PROPERTY_CHOICE,   // one of several texts
    PROPERTY_BUTTON    // chosen in a dialog
};

struct PropertyRow
{
    int nID;
    const char* szCaption;
    PropertyKind nKind;
    const char* szDescription;
};

struct PropertyCategory
{
    const char* szCaption;
    const char* szDescription;
    std::vector<PropertyRow> rows;
    bool (*pfnExpanded)(const TwUiWindow&) = nullptr;   // null: always
};
using PropertyTable = std::vector<PropertyCategory>;

/// What the property grid shows and edits. Values are texts as the rows show them.
class CPropertySource
{
public:
    virtual ~CPropertySource() = default;

    virtual const PropertyTable& GetTable() const = 0;
    virtual CString GetValue(int nID) const = 0;
    /// Applies the user's change. When it is refused, the user is told why, and the grid shows the old value again.
    virtual void SetValue(int nID, const CString& strValue) = 0;
    virtual void OnButton(int) {}
    virtual bool IsReadOnly(int) const { return false; }
    virtual bool ShowsOneOfSeveral(int) const { return false; }   // what is entered holds for all, also when that one has it already
    virtual bool IsExpanded(const PropertyCategory&) const { return true; }
    virtual std::vector<CString> GetChoices(int) const { return {}; }
    /// Limits of a number; -1: none.
    virtual void GetRange(int, int* pMin, int* pMax) const { *pMin = *pMax = -1; }
    virtual CString GetDescription(const PropertyRow& row) const { return row.szDescription; }
};

/// The properties of a window; null: its type has none.
std::unique_ptr<CPropertySource> MakeWindowProperties(TwUiWindow& window);
/// Of all selected windows at once.
std::unique_ptr<CPropertySource> MakeSelectionProperties();
/// Of a font look by its id.
std::unique_ptr<CPropertySource> MakeFontProperties(int nAttr);
/// Of the selected piece of a texture page, else of the page.
std::unique_ptr<CPropertySource> MakeTextureProperties();

// For the sources
void ShowWarning(const CString& strText);
inline int ToNumber(const CString& strValue) { return int(strtol(strValue.c_str(), nullptr, 10)); }
inline bool ToBool(const CString& strValue) { return strValue == "True"; }
inline CString BoolText(bool b) { return b ? "True" : "False"; }
