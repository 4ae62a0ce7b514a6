#pragma once
#include "mfc.h"

/// A tree in which several items can be selected.
class CXTTreeCtrl : public CTreeCtrl
{
public:
    void EnableMultiSelect(bool bEnable = true);
    std::vector<HTREEITEM> GetSelectedItems() const;   // in the order of the tree
    int GetSelectedCount() const { return int(GetSelectedItems().size()); }
    HTREEITEM GetOnlySelected() const;   // null: none or several
    void SelectOnly(HTREEITEM hItem);
    void ClearSelection();
};

class CXTTreeView : public CControlView<CXTTreeCtrl>
{
public:
    CXTTreeView() : CControlView(TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT) {}
    CXTTreeCtrl& GetTreeCtrl() { return GetControl(); }
};

class CXTListView : public CListView
{};

enum
{
    CPN_SELCHANGE = 1
};

/// Shows a colour; a click lets the user choose another, and CPN_SELCHANGE tells the owner.
class CColorButton : public CWnd
{
public:
    MESSAGE_MAP;
    static constexpr const char* CLASS_NAME = "ColorButton";

    CColorButton();
    bool Create(const RECT& rect, CWnd* pParent, UINT nID);
    COLORREF GetColor() const { return m_nColor; }
    void SetColor(COLORREF nColor);

private:
    void OnPaint();
    void OnLButtonUp(UINT, POINT point);

    COLORREF m_nColor = 0;
};

/// A button with pictures of a strip: normal, pressed, disabled.
class CImageButton : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(const RECT& rect, CWnd* pParent, UINT nID, const CImageList& images, int nFirst = 0);
    void SetCheck(bool bCheck);
    bool GetCheck() const { return m_bCheck; }

private:
    void OnPaint();
    void OnLButtonDown(UINT, POINT);
    void OnMouseMove(UINT nFlags, POINT point);
    void OnLButtonUp(UINT, POINT point);
    void OnCaptureChanged(CWnd*);

    CImageList m_Images;
    int m_nFirst = 0;
    bool m_bPressed = false;
    bool m_bCheck = false;
};

/// Folders as drive paths, read when they are expanded. TVN_SELCHANGED tells the owner.
class CFolderTree : public CTreeCtrl
{
public:
    MESSAGE_MAP;

    bool Create(DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID);
    CString GetPath() const;
    void SetPath(const char* szPath);

private:
    void OnExpanding(NMHDR* pHeader, LRESULT* pResult);
    void ReadFolder(HTREEITEM hItem);
    CString GetPathOf(HTREEITEM hItem) const;
};
