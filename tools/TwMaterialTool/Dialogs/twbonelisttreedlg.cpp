/*
 * Shows bones in a tree control and their number in the title. With an animation at hand, AddBone
 * walks down from its root bone and copies the hierarchy. Otherwise AddMeshBones makes two fixed
 * groups and sorts each sub mesh's bones into them by name. Both return the count that the title
 * shows.
 */
#include "twbonelisttreedlg.h"
#include "twani.h"
#include "twaniobject.h"
#include "twmtbridge.h"

bool CTwBoneListTreeDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    const CTwAniObject* pObject = CTwMTBridge::GetInstance()->GetAniObject();
    const bool bTree = m_bAni && pObject;
    const int nBones = bTree ? AddBone(*pObject->GetAni()->GetRootBone(), TVI_ROOT) : AddMeshBones();
    SetWindowText("본리스트 보기 " + CString(bTree ? "TA (" : "TM (") + std::to_string(nBones) + (m_bAni && !bTree ? ") -TA 없음-" : ")"));
    return true;
}

int CTwBoneListTreeDlg::AddBone(const CTwBone& bone, HTREEITEM hParent)
{
    const HTREEITEM hItem = m_BoneTree.InsertItem(bone.GetName(), hParent);
    // A bone counts itself and everything below it, so one with two childless children returns 3.
    int nBones = 1;
    for (int i = 0; i < bone.GetChildCount(); ++i)
        nBones += AddBone(*bone.GetChild(i), hItem);
    // Sorting and expanding act on the children already inserted, so both come after the loop.
    m_BoneTree.SortChildren(hItem);
    m_BoneTree.Expand(hItem, TVE_EXPAND);
    return nBones;
}

bool CTwBoneListTreeDlg::IsBoxBone(const char* szName)
{
    // Only the start is compared and case matters: "b_Head" is an ordinary bone.
    return strncmp(szName, "B_", 2) == 0 || strncmp(szName, "BoxBone", 7) == 0 || strncmp(szName, "Boxbone", 7) == 0;
}

int CTwBoneListTreeDlg::AddMeshBones()
{
    const HTREEITEM hRoot = m_BoneTree.InsertItem("<Root>", TVI_ROOT);
    const HTREEITEM hBoxBone = m_BoneTree.InsertItem("<BoxBone>", TVI_ROOT);
    const CTwMeshInfoMgr& info = *CTwMeshInfoMgr::GetInstance();
    int nBones = 0;
    for (int i = 0; i < info.GetSubMeshCount(); ++i)
        for (int j = 0; j < info.GetBoneCount(i); ++j, ++nBones) {
            // The sub mesh number goes at the end, where it can't disturb the prefix test. A bone
            // used by two sub meshes appears and counts twice.
            const CString strText = info.GetBoneName(i, j) + " (" + std::to_string(i) + ')';
            m_BoneTree.InsertItem(strText.c_str(), IsBoxBone(strText.c_str()) ? hBoxBone : hRoot);
        }
    for (const HTREEITEM hItem : {hRoot, hBoxBone}) {
        m_BoneTree.SortChildren(hItem);
        m_BoneTree.Expand(hItem, TVE_EXPAND);
    }
    return nBones;
}
