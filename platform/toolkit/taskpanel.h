/*
 * Declares a panel that owns its groups, which in turn own their items. Both are held through
 * std::unique_ptr, so the pointers that the Add and Find methods give out hold while more are
 * added, and die with Clear or RemoveAll. The controls inside items are not owned, only moved,
 * shown and hidden. Groups and items point back to the panel, so that their setters can ask it for
 * a layout.
 */
#pragma once
#include "mfc.h"

enum : UINT
{
    XTPWM_TASKPANEL_NOTIFY = 35303
};   // to the owner: lParam is the clicked link

/// A link, text or control in a group of a task panel.
class CTaskItem
{
public:
    enum Kind
    {
        LINK,
        TEXT,
        CONTROL
    };

    const CString& GetCaption() const { return m_strCaption; }
    void SetCaption(const char* szCaption);
    const CString& GetTooltip() const { return m_strTooltip; }
    // Needs no layout, as the text is read when the mouse comes onto the link; a tip that is
    // already shown keeps its old text.
    void SetTooltip(const char* szTooltip) { m_strTooltip = szTooltip; }
    UINT GetID() const { return m_nID; }
    void SetID(UINT nID) { m_nID = nID; }
    void SetIcon(int nIcon);
    Kind GetKind() const { return m_nKind; }
    CWnd* GetControl() const { return m_pControl; }
    void SetHeight(int nHeight);

private:
    friend class CTaskGroup;
    friend class CTaskPanel;
    Kind m_nKind = LINK;
    CString m_strCaption, m_strTooltip;
    UINT m_nID = 0;
    int m_nIcon = -1;
    // Null except for CONTROL items. The window object must live as long as the item, since
    // layouts move and hide it.
    CWnd* m_pControl = nullptr;
    // Read for CONTROL items only; links have a fixed height and texts are measured.
    int m_nHeight = 0;
    RECT m_Margins = {0, 0, 0, 0};
    RECT m_Rect = {0, 0, 0, 0};
    class CTaskPanel* m_pPanel = nullptr;
};

/// A group of a task panel, opened and closed by a click on its title.
class CTaskGroup
{
public:
    CTaskItem* AddLink(UINT nID, const char* szCaption, int nIcon = -1);
    CTaskItem* AddText(const char* szCaption);
    /// Shows a control over the group's width.
    CTaskItem* AddControl(CWnd* pControl, int nHeight, const RECT& margins = {0, 0, 0, 0});
    CTaskItem* FindItem(UINT nID) const;
    const std::vector<std::unique_ptr<CTaskItem>>& GetItems() const { return m_Items; }
    void Clear();

    const CString& GetCaption() const { return m_strCaption; }
    void SetCaption(const char* szCaption);
    const CString& GetTooltip() const { return m_strTooltip; }
    void SetTooltip(const char* szTooltip) { m_strTooltip = szTooltip; }
    UINT GetID() const { return m_nID; }
    void SetID(UINT nID) { m_nID = nID; }
    void SetIcon(int nIcon);
    void SetSpecial(bool bSpecial = true);   // a stronger title
    void SetExpanded(bool bExpanded);
    bool IsExpanded() const { return m_bExpanded; }

private:
    friend class CTaskPanel;
    CTaskItem* Add(CTaskItem::Kind kind, UINT nID, const char* szCaption, int nIcon);

    CString m_strCaption, m_strTooltip;
    UINT m_nID = 0;
    int m_nIcon = -1;
    bool m_bSpecial = false;
    bool m_bExpanded = true;
    // The bar that takes the click. m_Rect is the body below it, without height while the group is
    // closed or empty.
    RECT m_Title = {0, 0, 0, 0};
    RECT m_Rect = {0, 0, 0, 0};
    std::vector<std::unique_ptr<CTaskItem>> m_Items;
    // Set by CTaskPanel::AddGroup; the methods that change the group use it without a check.
    class CTaskPanel* m_pPanel = nullptr;
};

/// Groups of links and controls below one another, scrolled when they are higher than the window.
class CTaskPanel : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(const RECT& rect, CWnd* pParent, UINT nID);
    CTaskGroup* AddGroup(UINT nID, const char* szCaption, int nIcon = -1);
    CTaskGroup* FindGroup(UINT nID) const;
    CTaskItem* FindItem(UINT nID) const;
    void RemoveAll();
    void SetImages(const CImageList& small, const CImageList& large);   // 16 pixels for links, 24 for titles
    COLORREF GetTextBackColor() const;
    RECT GetItemRect(const CTaskItem* pItem) const;   // client coordinates

    void Relayout();

private:
    friend class CTaskGroup;
    int OnCreate(CREATESTRUCT* pCreate);
    void OnPaint();
    void OnSize(UINT, int, int);
    void OnLButtonDown(UINT, POINT point);
    void OnMouseMove(UINT, POINT point);
    bool OnSetCursor(CWnd* pWnd);
    bool OnMouseWheel(UINT, int nDelta, POINT);
    void OnVScroll(UINT nCode, int nPosition, CWnd* pBar);
    LRESULT OnMouseLeave(WPARAM, LPARAM);
    CTaskItem* HitTest(POINT point) const;
    static int GetItemHeight(const CTaskItem& item, CDC& dc, int nRight);
    static int PlaceItem(CTaskItem& item, CDC& dc, int y, int nRight);
    static int PlaceGroup(CTaskGroup& group, CDC& dc, int y, int nRight);
    void UpdateBar(const RECT& client, int nLeft);
    void ScrollTo(int nTop);

    std::vector<std::unique_ptr<CTaskGroup>> m_Groups;
    CImageList m_Small, m_Large;
    CScrollBar m_Bar;
    CToolTip m_Tip;
    // The link under the mouse, or null. It is not owned, so CTaskGroup::Clear resets it before
    // deleting items.
    CTaskItem* m_pHot = nullptr;
    // Pixels scrolled off at the top, from 0 to m_nTotal less the client height.
    int m_nTop = 0;
    // Height of the contents with their margins, as the last layout found it; the next one decides
    // by it whether to leave room for the bar.
    int m_nTotal = 0;
    bool m_bLayout = false;
};
