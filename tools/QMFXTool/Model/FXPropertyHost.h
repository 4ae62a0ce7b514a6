#pragma once
#include "controls.h"
#include <memory>
#include <string>
#include <vector>

class CFXPropertyHost;
class CTwDataStream;

enum FXITEM_KIND
{
    FXITEM_LINK = -1,   // names the pane where the value is edited
    FXITEM_NUMBER = 0,
    FXITEM_FLOAT = 1,
    FXITEM_CHAR = 2,
    FXITEM_TEXT = 3,
    FXITEM_VECTOR = 4,
    FXITEM_COLOR = 5,
    FXITEM_CHECK = 7,
    FXITEM_SLIDER = 8,
    FXITEM_RANGE = 9,
    FXITEM_CHOICE = 10,   // the description lists the choices
    FXITEM_FILE = 11,
};

/// The choice of that index in "first|second|..."; null behind the last. It holds until the next call.
const char* GetChoiceText(int nIndex, const char* szChoices);

/// What an item stands for, whatever it is called.
enum FX_PROPERTY
{
    FXPROPERTY_OTHER,
    FXPROPERTY_GRAPH,   // the links to the panes that edit tables
    FXPROPERTY_COLORS,
    FXPROPERTY_KEYS,
    FXPROPERTY_TOTAL_FRAMES,
    FXPROPERTY_START_FRAME,
    FXPROPERTY_END_FRAME,
    FXPROPERTY_KEY_POSITION,
    FXPROPERTY_KEY_ROTATION,
    FXPROPERTY_INTERPOLATION,
    FXPROPERTY_BLEND_OPERATION,
    FXPROPERTY_SOURCE_BLEND,
    FXPROPERTY_DEST_BLEND,
    FXPROPERTY_DEPTH,
    FXPROPERTY_LOOP_RATIO,
    FXPROPERTY_FACING_AXIS,
    FXPROPERTY_FIXED_AXIS,
    FXPROPERTY_SEMANTIC,
    FXPROPERTY_TABLE_TYPE,
    FXPROPERTY_KEY_VALUE,
    FXPROPERTY_ITERATE,
    FXPROPERTY_LOOP,
    FXPROPERTY_STOP,
    FXPROPERTY_ATTENUATION,
};

/// What a page edits, whatever it is called.
enum FX_PAGE
{
    FXPAGE_OTHER,
    FXPAGE_LIFE,
    FXPAGE_ALPHA,
    FXPAGE_COLOR,
    FXPAGE_SCALE,
    FXPAGE_POSITION,
    FXPAGE_ROTATION,
    FXPAGE_AXIS_SCALE,                      // X, Y and Z
    FXPAGE_CUSTOM = FXPAGE_AXIS_SCALE + 3   // the first of the custom parameters, which come last
};

// What a host can be asked for: tables of pages and their items
struct FXItemRow
{
    FXItemRow(int nProperty, const char* szName, int nKind, const char* szDescription = "", bool bEditable = true)
        : nProperty(nProperty), szName(szName), nKind(nKind), szDescription(szDescription), bEditable(bEditable)
    {}
    FXItemRow(const char* szName, int nKind, const char* szDescription = "") : FXItemRow(FXPROPERTY_OTHER, szName, nKind, szDescription) {}

    int nProperty;
    const char* szName;
    int nKind;
    const char* szDescription;
    bool bEditable;
};
struct FXPageRow
{
    const char* szName;
    std::vector<FXItemRow> items;
    int nPage = FXPAGE_OTHER;
};

/// The row of a link: FXPROPERTY_GRAPH, FXPROPERTY_COLORS or FXPROPERTY_KEYS.
const FXItemRow& GetLinkRow(int nProperty);

/// A value of a property page, as it is shown and edited. The kind tells which member holds it.
class CFXPropertyItem
{
public:
    explicit CFXPropertyItem(const FXItemRow& row)
        : m_nProperty(row.nProperty), m_nKind(row.nKind), m_strName(row.szName), m_strDescription(row.szDescription),
          m_bEditable(row.bEditable)
    {}
    CString GetText() const;

    int m_nProperty;
    int m_nKind;
    CString m_strName;
    CString m_strDescription;
    bool m_bEditable;

    int m_nValue = 0;             // also a choice's index and a character
    int m_nSecond = 0;            // upper value of a range
    int m_nMin = 0, m_nMax = 0;   // of a slider
    float m_fValue = 0;
    float m_Vector[3] = {0, 0, 0};
    bool m_bValue = false;
    COLORREF m_nColor = 0;
    CString m_strValue;
};

class CFXPropertyPage
{
public:
    CFXPropertyPage(const FXPageRow& row, int nIndex, CFXPropertyHost* pHost);
    CFXPropertyItem* GetItem(int nItem) const { return nItem >= 0 && nItem < GetItemCount() ? m_Items[nItem].get() : nullptr; }
    int GetItemCount() const { return int(m_Items.size()); }
    int FindItem(int nProperty) const;   // -1: none

    CString m_strName;
    int m_nPage;   // what it edits
    int m_nIndex;
    CFXPropertyHost* m_pHost;
    HTREEITEM m_hTreeItem = nullptr;   // in the Workspace
    std::vector<std::unique_ptr<CFXPropertyItem>> m_Items;
};

enum FXHOST_MODE
{
    FXHOST_OBJECT = 1,
    FXHOST_ELEMENT = 2,
    FXHOST_LIST_ITEM = 3
};

/// Through this the panes name, edit, select, save and export an effect object or one of its elements.
class CFXPropertyHost
{
public:
    explicit CFXPropertyHost(int nMode) : m_nMode(nMode) {}
    virtual ~CFXPropertyHost() = default;
    CFXPropertyHost(const CFXPropertyHost&) = delete;
    CFXPropertyHost& operator=(const CFXPropertyHost&) = delete;

    virtual const std::vector<FXPageRow>& GetPageRows() const = 0;
    /// Makes sure that what is to be shown exists.
    virtual bool IsValid() { return true; }
    /// The user has changed the item: takes its value.
    virtual void PropertyChanged(int nPage, int nItem) = 0;
    /// Gives the item the present value. For a link it binds what the link's pane edits.
    virtual void UpdateProperty(int nPage, int nItem) = 0;
    /// The item got the focus: shows the pane where it can be edited further.
    virtual void PageSelected(int nPage, int nItem);
    /// Another page is selected in the Workspace; FXPAGE_OTHER: none of this host that has a pane of its own.
    virtual void PageOpened(int) {}
    /// A rectangle of the 3D view, in -1 to 1, selects keys: mode 0 these alone, 1 also these, 2 no longer these. true: something changed.
    virtual bool MouseInput(float, float, float, float, int) { return false; }

    virtual void SaveProject(CTwDataStream& stream) const = 0;
    virtual bool LoadProject(CTwDataStream& stream, float fVersion) = 0;   // false: damaged
    virtual void Export(CTwDataStream& stream) const = 0;

    void CreatePages();   // from the rows, anew
    CFXPropertyPage* GetPage(int nPage) const { return nPage >= 0 && nPage < GetPageCount() ? m_Pages[nPage].get() : nullptr; }
    int GetPageCount() const { return int(m_Pages.size()); }
    CFXPropertyItem* GetItem(int nPage, int nItem) const { return GetPage(nPage) ? GetPage(nPage)->GetItem(nItem) : nullptr; }
    int GetMode() const { return m_nMode; }

    CString m_strName;
    HTREEITEM m_hTreeItem = nullptr;   // in the Workspace

private:
    int m_nMode;
    std::vector<std::unique_ptr<CFXPropertyPage>> m_Pages;
};
