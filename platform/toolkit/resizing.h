#pragma once
#include "mfc.h"

/// Moves the edges of controls with their window: each takes its share, 0 or 1, of the window's growth.
class CResizeRules
{
public:
    void Set(HWND hParent, int nID, float fLeft, float fTop, float fRight, float fBottom);
    void Start(SIZE client) { m_Start = client; }   // the size that the places belong to
    void Apply(HWND hParent);

private:
    struct Rule
    {
        int nID;
        float fLeft, fTop, fRight, fBottom;
        RECT rect;
    };
    std::vector<Rule> m_Rules;
    SIZE m_Start = {0, 0};
};

/// A dialog that can be resized and may keep its place.
class CXTResizeDialog : public CDialog
{
public:
    MESSAGE_MAP;
    using CDialog::CDialog;

    void SetResize(int nID, float fLeft, float fTop, float fRight, float fBottom)
    {
        m_Rules.Set(m_hWnd, nID, fLeft, fTop, fRight, fBottom);
    }
    /// Restores place and size from the program's settings, and stores them at the end.
    void KeepPlacement(const char* szName);

    bool OnInitDialog() override;
    void OnSize(UINT nType, int cx, int cy);
    void OnDestroy();

private:
    CResizeRules m_Rules;
    CString m_strPlacement;
};

class CResizeForm : public CFormView
{
public:
    MESSAGE_MAP;
    using CFormView::CFormView;

    void SetResize(int nID, float fLeft, float fTop, float fRight, float fBottom)
    {
        m_Rules.Set(m_hWnd, nID, fLeft, fTop, fRight, fBottom);
    }

    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);

private:
    CResizeRules m_Rules;
};

/// Place of a main window in the program's settings.
class CXTWindowPos
{
public:
    bool Load(const char* szSection);                         // false: none is stored
    void Save(CWnd* pWnd, const char* szSection = nullptr);   // null: the section of Load
    /// Places the window, inside the screen.
    bool Apply(CWnd* pWnd);

    RECT rcNormal = {0, 0, 0, 0};
    bool m_bMaximized = false;

private:
    CString m_strSection = "WindowPos";
};
