#pragma once
#include "TWTriggerManager.h"
#include "toolkit.h"

/// Changes the order of the triggers, and duplicates, switches and deletes them. It ends with IDOK when something has changed.
class CDlgChangeTrg : public CDialog
{
public:
    MESSAGE_MAP;
    explicit CDlgChangeTrg(TWTriggerManager& manager, CWnd* pParent = nullptr);
    bool OnInitDialog() override;
    void OnCancel() override { EndDialog(m_bChanged ? IDOK : IDCANCEL); }
    bool PreTranslateMessage(MSG* pMsg) override;

private:
    void OnUp();
    void OnDown();
    void OnToggle();
    void DeleteSelected();
    void Copy();
    void Paste();
    void Fill(const std::vector<int>& selection);   // after a change

    TWTriggerManager& m_Manager;
    CListBox m_List;
    bool m_bChanged = false;
};
