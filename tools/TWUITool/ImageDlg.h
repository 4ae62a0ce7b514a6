/*
 * Declares the dialog that picks a texture piece; after OK the caller reads m_nUV, where -1 means
 * that the image was cleared.
 */
#pragma once
#include "toolkit.h"

/// Picks one of all texture pieces.
class CImageDlg : public CDialog
{
public:
    MESSAGE_MAP;
    CImageDlg(int nUV, CWnd* pParent);

    int m_nUV = -1;   // -1: none

private:
    bool OnInitDialog() override;
    void OnOK() override;
    void OnFind();
    void OnClickRow(NMHDR* pHeader, LRESULT*);
    void OnDoubleClickRow(NMHDR* pHeader, LRESULT* pResult);
    void OnClear();

    int m_nBefore;
    CListCtrl m_List;
};
