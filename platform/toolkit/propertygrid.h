#pragma once
#include "mfc.h"
#include <array>

class CChoiceList;
class CXTPPropertyGrid;

enum : UINT
{
    XTPWM_PROPERTYGRID_NOTIFY = 35301,   // to the grid's owner; wParam GRID_, lParam the item
};
enum
{
    GRID_SORT_CHANGED = 1,
    GRID_SELECTION_CHANGED = 2,
    GRID_VALUE_CHANGED = 3,
    GRID_EDIT_CHANGED = 4,   // text of the open editor
    GRID_BUTTON = 5,
    GRID_VALUE_CONFIRMED = 6,   // the user has entered the value that the item has already
};
enum : UINT
{
    ITEM_HAS_EDIT = 1,
    ITEM_HAS_BROWSE_BUTTON = 2,
    ITEM_HAS_COMBO_BUTTON = 4
};

class CXTPPropertyGridItem;
using CXTPPropertyGridItems = std::vector<std::unique_ptr<CXTPPropertyGridItem>>;

/// A line of a property grid: caption and value, perhaps with items below it. Made with new; the item above owns it once it is added.
class CXTPPropertyGridItem : public CObject
{
public:
    explicit CXTPPropertyGridItem(const char* szCaption, const char* szValue = "", CString* pBound = nullptr);
    CXTPPropertyGridItem(const CXTPPropertyGridItem&) = delete;
    CXTPPropertyGridItem& operator=(const CXTPPropertyGridItem&) = delete;

    CXTPPropertyGridItem* AddChildItem(CXTPPropertyGridItem* pItem);
    const CXTPPropertyGridItems& GetChildren() const { return m_Children; }
    CXTPPropertyGridItem* GetParentItem() const { return m_pParent; }
    CXTPPropertyGrid* GetGrid() const { return m_pGrid; }

    void Expand(bool bExpand = true);
    bool IsExpanded() const { return m_bExpanded; }
    void SetReadOnly(bool bReadOnly, bool bChildren = true);
    bool IsReadOnly() const { return m_bReadOnly; }
    void SetHidden(bool bHidden);
    bool IsHidden() const { return m_bHidden; }
    bool IsCategory() const { return m_bCategory; }
    bool IsSelected() const;
    void Select();
    void Invalidate();

    const CString& GetCaption() const { return m_strCaption; }
    void SetCaption(const char* szCaption);
    UINT GetID() const { return m_nID; }
    void SetID(UINT nID) { m_nID = nID; }
    const CString& GetDescription() const { return m_strDescription; }
    void SetDescription(const char* szDescription) { m_strDescription = szDescription; }
    UINT GetFlags() const { return m_nFlags; }
    void SetFlags(UINT nFlags);
    const CString& GetValue() const { return m_strValue; }
    std::vector<CString>& Constraints() { return m_Constraints; }

    int GetTextLimit() const { return m_nTextLimit; }
    void LimitText(int nBytes) { m_nTextLimit = nBytes; }   // what a user may type; 0: no limit

    /// Stores the text and what is bound to it; tells nobody.
    virtual void SetValue(const char* szValue);
    /// May a user type this? What is refused leaves the old value, and the grid says so.
    virtual bool IsValue(const char*) const { return true; }
    /// The user's change: stores it and tells the grid's owner.
    virtual void OnValueChanged(const char* szValue);
    /// The item has joined the grid: the place to add its children.
    virtual void OnAddChildItem() {}
    /// The button beside the value. A drop-down item opens its choice list.
    virtual void OnInplaceButtonDown();
    virtual void OnSelect() {}
    virtual void OnDeselect() {}
    virtual void OnDoubleClick();
    /// Where the value is shown and edited, in the grid's client coordinates.
    virtual RECT GetValueRect() const;
    /// Draws the value without its text; gives the rectangle that is left for it.
    virtual RECT DrawValue(CDC&, RECT rect) { return rect; }

protected:
    friend class CXTPPropertyGrid;
    /// Stores the text alone, as it is shown.
    void StoreText(const char* szValue);

    CString m_strValue;

private:
    void JoinGrid(CXTPPropertyGrid* pGrid);

    CString m_strCaption;
    CString m_strDescription;
    CString* m_pBound;
    std::vector<CString> m_Constraints;
    CXTPPropertyGridItems m_Children;
    CXTPPropertyGridItem* m_pParent = nullptr;
    CXTPPropertyGrid* m_pGrid = nullptr;
    UINT m_nID = 0;
    UINT m_nFlags = ITEM_HAS_EDIT;
    int m_nTextLimit = 0;
    bool m_bExpanded = false;
    bool m_bReadOnly = false;
    bool m_bHidden = false;
    bool m_bCategory = false;
};

/// One number or several, with one of those signs after each but the last.
bool IsNumbers(const char* szText, const char* szBetween = "");
bool IsWholeNumber(const char* szText);
/// Red, green and blue of a text as "255; 90; 40", "255,90,40" or "FF5A28", as they are written. Missing ones are 0.
std::array<int, 3> ReadColor(const char* szText);

class CXTPPropertyGridItemNumber : public CXTPPropertyGridItem
{
public:
    explicit CXTPPropertyGridItemNumber(const char* szCaption, int nValue = 0, int* pBound = nullptr);
    void SetValue(const char* szValue) override;
    bool IsValue(const char* szText) const override;
    void SetNumber(int nValue);
    int GetNumber() const { return m_nValue; }

private:
    int m_nValue = 0;
    int* m_pNumber;
};

class CXTPPropertyGridItemDouble : public CXTPPropertyGridItem
{
public:
    explicit CXTPPropertyGridItemDouble(const char* szCaption, double fValue = 0, const char* szFormat = "%0.6f", double* pBound = nullptr);
    void SetValue(const char* szValue) override;
    bool IsValue(const char* szText) const override;
    virtual void SetDouble(double fValue);
    double GetDouble() const { return m_fValue; }

    CString m_strFormat;

private:
    double m_fValue = 0;
    double* m_pDouble;
};

class CXTPPropertyGridItemBool : public CXTPPropertyGridItem
{
public:
    explicit CXTPPropertyGridItemBool(const char* szCaption, bool bValue = false, bool* pBound = nullptr);
    void SetValue(const char* szValue) override;
    bool IsValue(const char* szText) const override;
    void OnDoubleClick() override;
    void SetBool(bool bValue);
    bool GetBool() const { return m_bValue; }

private:
    bool m_bValue = false;
    bool* m_pBool;
};

class CXTPPropertyGridItemColor : public CXTPPropertyGridItem
{
public:
    explicit CXTPPropertyGridItemColor(const char* szCaption, COLORREF nColor = 0, COLORREF* pBound = nullptr);
    void SetValue(const char* szValue) override;
    bool IsValue(const char* szText) const override;
    void OnInplaceButtonDown() override;
    RECT DrawValue(CDC& dc, RECT rect) override;
    virtual void SetColor(COLORREF nColor);
    COLORREF GetColor() const { return m_clrValue; }

protected:
    COLORREF m_clrValue = 0;

private:
    COLORREF* m_pColor;
};

class CXTPPropertyGridItemSize : public CXTPPropertyGridItem
{
public:
    explicit CXTPPropertyGridItemSize(const char* szCaption, SIZE size = {0, 0}, SIZE* pBound = nullptr);
    void SetValue(const char* szValue) override;
    bool IsValue(const char* szText) const override;
    void SetSize(SIZE size);
    SIZE GetSize() const { return m_Size; }

private:
    SIZE m_Size = {0, 0};
    SIZE* m_pSize;
};

/// A list of named values by category, each edited in its line.
class CXTPPropertyGrid : public CWnd
{
public:
    MESSAGE_MAP;

    CXTPPropertyGrid();
    ~CXTPPropertyGrid() override;

    bool Create(const RECT& rect, CWnd* pParent, UINT nID, DWORD nListStyle = 0);
    void ShowHelp(bool bShow);      // description of the selected item below the list
    void ShowToolBar(bool bShow);   // sorted or by category
    void SetCustomColors(COLORREF nHelpBack, COLORREF nHelpText, COLORREF nLines, COLORREF nViewBack, COLORREF nViewText,
                         COLORREF nCategoryText);

    CXTPPropertyGridItem* AddCategory(const char* szCaption);
    void ResetContent();
    CXTPPropertyGridItem* FindItem(UINT nID) const;
    CXTPPropertyGridItem* FindItem(const char* szCaption) const;
    CXTPPropertyGridItem* GetSelectedItem() const { return m_pSelected; }
    const CXTPPropertyGridItems& GetCategories() const { return m_Categories; }
    void SelectItem(CXTPPropertyGridItem* pItem);
    void EnsureVisible(const CXTPPropertyGridItem* pItem);
    /// Whole line in client coordinates; empty when it is not in view.
    RECT GetItemRect(const CXTPPropertyGridItem* pItem) const;
    int GetDividerPos() const;

    /// Opens the editor of the selected item's value.
    void BeginEdit(const char* szTyped = nullptr);
    void EndEdit(bool bCommit);
    /// Takes over what is being typed into any grid, before a command that may need it.
    static void CommitEdit();
    void ShowChoices(CXTPPropertyGridItem* pItem);

    bool PreTranslateMessage(MSG* pMsg) override;

private:
    friend class CXTPPropertyGridItem;
    friend class CChoiceList;
    struct Row
    {
        CXTPPropertyGridItem* pItem;
        int nLevel;
    };

    class ItemCall;   // while one lives, no item is deleted
    static CXTPPropertyGrid* s_pEditing;

    LRESULT Tell(int nCode, CXTPPropertyGridItem* pItem);
    void Changed();   // items or their places
    const std::vector<Row>& GetRows() const;
    void AddRow(CXTPPropertyGridItem* pItem, int nLevel) const;   // and those below it that are seen
    int GetRowHeight() const;
    RECT GetListRect() const;
    RECT GetRowRect(int nRow) const;
    RECT GetButtonRect(const CXTPPropertyGridItem* pItem) const;
    /// Where a press opens the selected item's list or dialog: on the button, and on a value that takes no text.
    RECT GetOpenerRect(const CXTPPropertyGridItem* pItem) const;
    CXTPPropertyGridItem* HitTest(POINT point) const;
    void UpdateScrollBar();
    void ScrollTo(int nTop);
    void PlaceWindows();   // the editor and the selected item's own
    LRESULT OnDeleteRemoved(WPARAM, LPARAM);
    void MoveSelection(int nRows);
    void DrawRow(CDC& dc, int nRow);

    int OnCreate(CREATESTRUCT* pCreate);
    void OnPaint();
    void OnSize(UINT, int, int);
    void OnLButtonDown(UINT, POINT point);
    void OnLButtonDblClk(UINT nFlags, POINT point);
    void OnLButtonUp(UINT, POINT);
    void OnCaptureChanged(CWnd*) { m_bDividing = false; }
    void OnMouseMove(UINT, POINT point);
    bool OnSetCursor(CWnd* pWnd);
    bool OnMouseWheel(UINT, int nDelta, POINT);
    void OnVScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnKeyDown(UINT nKey, UINT, UINT);
    void OnChar(UINT nCharacter, UINT, UINT);
    void OnSetFocus(CWnd*);
    void OnKillFocus(CWnd*);
    bool OnEditDoubleClick(const MSG& press);
    void OnEditChange();
    void OnEditKillFocus();
    LRESULT OnGetFont(WPARAM, LPARAM);
    LRESULT OnGetDlgCode(WPARAM, LPARAM);
    void DrawHelp(CDC& dc);
    void DrawToolBar(CDC& dc);

    CXTPPropertyGridItems m_Categories;
    CXTPPropertyGridItems m_Removed;   // deleted when no call of an item is under way
    mutable std::vector<Row> m_Rows;
    mutable bool m_bRowsValid = false;
    CXTPPropertyGridItem* m_pSelected = nullptr;
    CXTPPropertyGridItem* m_pEditItem = nullptr;
    CEdit m_Edit;
    std::unique_ptr<CChoiceList> m_pChoices;
    CScrollBar m_Bar;
    COLORREF m_Colors[6];
    double m_fDivider = 0.5;   // share of the width that captions take
    int m_nTop = 0;            // first row in view
    int m_nCalls = 0;          // of items
    bool m_bHelp = false;
    bool m_bToolBar = false;
    bool m_bSorted = false;
    bool m_bDividing = false;
    bool m_bOpening = false;
    bool m_bTyped = false;   // into the open editor
};
