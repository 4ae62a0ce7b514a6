#pragma once
#include "toolkit.h"

/// Chooses the skins of a group among those that stand in no group.
class CSkinListDlg : public CDialog
{
public:
    MESSAGE_MAP;
    CSkinListDlg(std::vector<int> skins, CWnd* pParent);

    std::vector<int> m_Skins;   // of the group; indices of records

private:
    bool OnInitDialog() override;
    void OnOK() override;
    void OnAdd();
    void OnRemove();

    void AddRow(int nList, int nSkin);
    void Move(int nFrom, int nTo);
    void ShowCounts();
};
