#pragma once
#include "PaneForm.h"

/// The pieces of the current texture page.
class CImageUVProperty : public CPaneForm
{
public:
    MESSAGE_MAP;
    CImageUVProperty();
    static CImageUVProperty* Get();

    /// Asks, then removes the selected piece.
    static void DeleteSelectedUV();
    void UpdateSelectedRow();
    bool PreTranslateMessage(MSG* pMsg) override;

private:
    void SetUp() override;
    LRESULT OnRefresh(WPARAM pUV, LPARAM);
    void OnItemChanged(NMHDR* pHeader, LRESULT*);

    CListCtrl m_List;
    bool m_bFilling = false;
};
