#pragma once
#include "toolkit.h"

/// A row of a trigger list.
struct TWTriggerListRow
{
    CString strText;   // a sentence whose slots stand in brackets
    bool bDisabled = false;
    bool bOrNext = false;   // it and the next row are alternatives
};

/// A list of sentences whose slots stand out, with a title above it. Its last line is for a new one and is no row.
class CTWTriggerListCtrl : public CListCtrl
{
public:
    MESSAGE_MAP;

    CTWTriggerListCtrl() = default;
    ~CTWTriggerListCtrl() override;
    bool Create(const char* szTitle, CWnd* pParent, UINT nTitleID, UINT nID);
    void Place(const RECT& rect);   // title and list
    void Enable(bool bEnable);

    /// Shows other rows, numbered from nFirst; the current row stays.
    void SetRows(std::vector<TWTriggerListRow> rows, int nFirst, const char* szNew);
    int GetRowCount() const { return int(m_Rows.size()); }
    int GetCurrentRow() const;                          // GetRowCount() or -1: the line for a new one, or none
    std::vector<int> GetSelectedRows() const;           // ascending
    void SelectRow(int nRow) { SelectRows(nRow, 1); }   // alone
    void SelectRows(int nFirst, int nCount);
    int RowAtPoint(POINT screen) const;   // -1: none

    static CTWTriggerListCtrl* GetLastFocused() { return s_pLastFocused; }

private:
    void OnCustomDraw(NMHDR* pHeader, LRESULT* pResult);
    void DrawRow(CDC& dc, int nRow) const;
    void DrawSentence(CDC& dc, RECT rect, const TWTriggerListRow& row) const;
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnLButtonDblClk(UINT nFlags, POINT point);
    void OnGotFocus(NMHDR*, LRESULT*);
    void OnLostFocus(NMHDR*, LRESULT*);
    void TellSelection();
    void FitColumns();

    static CTWTriggerListCtrl* s_pLastFocused;
    CStatic m_Title;
    std::vector<TWTriggerListRow> m_Rows;
    bool m_bFocus = false;
    int m_nPressedRow = -1;   // of several that were selected
};
