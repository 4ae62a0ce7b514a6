#pragma once
#include "toolkit.h"

/// All props of the map by name. It stays open beside the map view; a chosen one is selected there.
class CPropListDlg : public CXTResizeDialog
{
public:
    MESSAGE_MAP;
    void Open(CWnd* pParent);
    void Refresh();   // while it is open

    bool OnInitDialog() override;
    bool PreTranslateMessage(MSG* pMsg) override;
    void OnOK() override { DestroyWindow(); }
    void OnCancel() override { DestroyWindow(); }

private:
    void FitColumns();
    void OnSize(UINT nType, int cx, int cy);
    void OnItemChanged(NMHDR* pHeader, LRESULT* pResult);

    CListCtrl m_List;
    bool m_bFilling = false;
};
