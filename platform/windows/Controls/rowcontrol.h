// Base of list box, report list and tree: rows of one height with scrolling, typing to find, label edit and drag start.
#pragma once

#include "drawncontrol.h"

class QScrollBar;

class RowControl : public DrawnControl
{
public:
    using DrawnControl::DrawnControl;
    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override;

    int RowHeight() const;
    void SetRowHeight(int nPixels);
    int GetTop() const;
    void SetTop(int nRow);
    int RowsInView() const;   // whole ones
    void EnsureVisible(int nRow);
    RECT RowRect(int nRow) const;   // full width; may lie outside the view
    bool IsInView(int nRow) const;
    int RowAt(int y) const;   // -1: header or below the last row
    void SetColors(COLORREF nText, COLORREF nGround);

    HWND GetEdit() const { return m_hEdit; }
    /// Takes the typed text, or drops it, and destroys the edit.
    void EndEdit(bool bCancel);

protected:
    virtual int RowCount() const = 0;
    virtual int ContentWidth() const = 0;   // 0: never scrolls sideways
    virtual int HeaderHeight() const { return 0; }
    virtual CString RowText(int nRow) const = 0;
    virtual int CaretRow() const = 0;

    // The left button on the rows and the header. The press may start a drag; the release comes only without one.
    virtual void Press(POINT point, UINT nFlags) = 0;
    virtual void Release(POINT point) = 0;
    virtual void PressLost() {}   // neither comes any more
    virtual void DoubleClick(POINT point) = 0;
    virtual void BeginDrag(POINT) {}
    virtual void PressRight(POINT, UINT) {}
    virtual bool ReleaseRight(POINT) { return false; }   // true: no context menu
    /// Moves the selection as a key does; nRow lies within the rows.
    virtual void MoveCaret(int nRow, UINT nFlags) = 0;
    /// The notice before a key acts; not 0 stops it.
    virtual LRESULT NotifyKey(UINT) { return 0; }
    virtual bool PressKey(UINT) { return false; }   // beyond the moves
    virtual void FocusChanged(bool bFocus) = 0;

    HWND BeginEdit(const RECT& label, const CString& strText);
    virtual RECT EditRect() const { return {0, 0, 0, 0}; }   // where the label is now
    virtual void FinishEdit(const char*) {}                  // null: cancelled
    void StartEditTimer();                                   // a second click opens the edit unless a double-click follows
    void StopEditTimer();
    virtual void EditTimer() {}

    COLORREF DefaultGround() const override { return m_nGround; }
    UINT ColorKind() const override { return CTLCOLOR_LISTBOX; }
    COLORREF TextColor() const { return IsEnabled() ? m_nText : GetSysColor(COLOR_GRAYTEXT); }
    int GetLeft() const { return m_nLeft; }
    RECT RowsRect() const;   // without header and scroll bars
    void Changed();          // rows, widths or size: scroll bars follow when they are needed, so that filling stays quick

private:
    void MakeBars();
    void UpdateBars() const;
    bool HandleKey(UINT nKey);
    void FindTyped(WPARAM nChar);
    bool IsFinding() const;   // the row whose text begins as the user types

    QScrollBar* m_pVertical = nullptr;
    QScrollBar* m_pHorizontal = nullptr;
    mutable bool m_bBarsOld = true;
    mutable int m_nTop = 0;
    mutable int m_nLeft = 0;
    int m_nRowHeight = 0;   // 0: from the font
    COLORREF m_nText = GetSysColor(COLOR_WINDOWTEXT);
    COLORREF m_nGround = GetSysColor(COLOR_WINDOW);
    bool m_bHeld = false;             // the button, since it went down here
    std::optional<POINT> m_Pressed;   // until a drag starts
    CString m_strTyped;
    DWORD m_nTypeTime = 0;
    HWND m_hEdit = nullptr;
    bool m_bEnding = false;
};
