#pragma once
#include "resource.h"
#include "toolkit.h"

/// Lists the bones of the mesh or of its animations, and saves animations in which chosen bones stand still.
class CTwBoneListDlg : public CDialog
{
public:
    MESSAGE_MAP;

    CTwBoneListDlg(bool bAni, CWnd* pParent) : CDialog(IDD_BONE_LIST, pParent), m_bAni(bAni) {}

    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override { DDX_Control(pDX, IDC_BONE_LIST, m_BoneList); }

private:
    void AddRow(const char* szNumber, const char* szName);
    void ListMeshBones();
    void OnRemoveKeys();

    bool m_bAni;
    CListCtrl m_BoneList;
};
