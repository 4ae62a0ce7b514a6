#pragma once
#include "toolkit.h"

// Controls that tell their parent of a change by their own window, so that many can be made without ids.

/// Sends WM_FX_BUTTON_CLICKED.
class CButtonEx : public CButton
{
public:
    MESSAGE_MAP;

private:
    void OnClicked();
};

/// Sends WM_FX_COMBO_SELCHANGE.
class CComboExt : public CComboBox
{
public:
    MESSAGE_MAP;

private:
    void OnSelChange();
};

/// A tree with check boxes; sends WM_FX_TREE_CHECK.
class CTreeCtrlEx : public CXTTreeCtrl
{
public:
    MESSAGE_MAP;

    void UseCheckImages();

private:
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnLButtonDown(UINT nFlags, POINT point);
    void ToggleCheck(HTREEITEM hItem);
};

/// Before a context menu: selects the row at the place on the screen, unless it is among the selected ones.
void SelectRowAt(CXTTreeCtrl& tree, POINT point);

/// A drawing surface that leaves its picture alone.
class CStaticNoEraBack : public CStatic
{
public:
    MESSAGE_MAP;

private:
    void OnPaint() { ValidateRect(nullptr); }
    bool OnEraseBkgnd(CDC*) { return true; }
};

/// A text with a button that picks a file.
class CXTPPropertyGridItemFile : public CXTPPropertyGridItem
{
public:
    explicit CXTPPropertyGridItemFile(const char* szCaption, const char* szValue = "", CString* pBound = nullptr);
    void SetFileExtension(const char* szExtension) { m_strExtension = szExtension; }   // without its dot
    void OnInplaceButtonDown() override;

private:
    CString m_strExtension;
};
