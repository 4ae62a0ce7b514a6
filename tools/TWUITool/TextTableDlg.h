#pragma once
#include "TextTableSet.h"
#include "toolkit.h"

/// The texts of the working language: found, chosen for a control, and edited. Only English may add and remove them.
class CTextTableDlg : public CDialog
{
public:
    MESSAGE_MAP;
    explicit CTextTableDlg(CWnd* pParent, bool bChoose = false);

    int m_nID = -1;   // chosen; -1: none

private:
    enum Column
    {
        COLUMN_ID,
        COLUMN_TEXT,
        COLUMN_DEFINE
    };

    bool OnInitDialog() override;
    bool PreTranslateMessage(MSG* pMsg) override;
    void OnOK() override;
    void OnCancel() override;
    void OnFind();
    void OnSelectRow(NMHDR* pHeader, LRESULT*);
    void OnDoubleClickRow(NMHDR* pHeader, LRESULT*);
    void OnClear();
    void OnNew();
    void OnEditRow();
    void OnRemove();

    void FillList();
    int GetSelectedRow() const { return m_List.GetNextItem(-1, LVNI_SELECTED); }
    void BeginCellEdit(int nRow, int nColumn);
    bool IsCellChanged() const { return m_nEditRow != -1 && m_CellEdit.GetWindowText() != m_List.GetItemText(m_nEditRow, m_nEditColumn); }
    bool CommitCellEdit();   // false: the cell stays open, with a text that was refused
    /// Stores the text in the table; false after the user was told why not.
    bool ApplyCell(int nID, int nColumn, const CString& strText);
    int FindFreeID();   // -1: there is none, and the user was told
    bool AddText(int nID, const CString& strText, const CString& strDefine);
    bool ChangeID(int nOld, int nNew);   // false: it keeps the old one
    bool IsSingle(int nID);              // false: two texts had the number, of which the user may have given one another
    void HideCellEdit();
    bool OnCellKey(UINT nKey);

    const bool m_bChoose;                            // OK takes the selected text for a control
    const CTextTableSet m_Before = g_TextTableSet;   // "Cancel" returns to it
    CListCtrl m_List;
    CEdit m_CellEdit;
    int m_nEditRow = -1, m_nEditColumn = 0;
    bool m_bFilling = false;
};
