#pragma once
#include "resource.h"
#include "toolkit.h"

class CTwBone;

/// Shows the animation's bones as the tree that they are, or the mesh's sorted into ordinary and box bones.
class CTwBoneListTreeDlg : public CDialog
{
public:
    CTwBoneListTreeDlg(bool bAni, CWnd* pParent) : CDialog(IDD_BONE_TREE, pParent), m_bAni(bAni) {}

    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override { DDX_Control(pDX, IDC_BONE_TREE, m_BoneTree); }

    /// "B_Head", "BoxBone01" and "Boxbone01" are box bones.
    static bool IsBoxBone(const char* szName);

private:
    int AddBone(const CTwBone& bone, HTREEITEM hParent);   // how many bones were added
    int AddMeshBones();

    bool m_bAni;
    CTreeCtrl m_BoneTree;
};
