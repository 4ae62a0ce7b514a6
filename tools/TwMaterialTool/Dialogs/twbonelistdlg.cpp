/*
 * Fills a two-column list with the bones of the current animation or, when none is wanted or
 * present, with those of each sub mesh. m_bAni tells which list is shown and whether keys may be
 * removed. In animation mode a row's index is also the bone's index, and the removal relies on
 * that, so the rows must stay in the order they were added.
 */
#include "twbonelistdlg.h"
#include "savefiles.h"
#include "twani.h"
#include "twaniobject.h"
#include "twmtbridge.h"

const MsgMap& CTwBoneListDlg::Map()
{
    static const MsgMap map{CDialog::Map, {Control<&CTwBoneListDlg::OnRemoveKeys>(IDC_REMOVE_KEYS, BN_CLICKED)}};
    return map;
}

void CTwBoneListDlg::AddRow(const char* szNumber, const char* szName)
{
    const int nRow = m_BoneList.InsertItem(m_BoneList.GetItemCount(), szNumber);
    m_BoneList.SetItemText(nRow, 1, szName);
}

bool CTwBoneListDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    m_BoneList.InsertColumn(0, "Bone count", LVCFMT_LEFT, 150);
    m_BoneList.InsertColumn(1, "Bone name", LVCFMT_LEFT, 200);
    const CTwAniObject* pObject = CTwMTBridge::GetInstance()->GetAniObject();
    if (!m_bAni || !pObject) {
        SetWindowText(m_bAni ? "본리스트 보기 TM (TA 없음)" : "본리스트 보기 TM");
        // From here on OnRemoveKeys does nothing, even if an animation turns up while the dialog
        // is open.
        m_bAni = false;
        GetDlgItem(IDC_REMOVE_KEYS)->EnableWindow(false);   // these rows are no bones of an animation
        ListMeshBones();
        return true;
    }
    SetWindowText("본리스트 보기 TA");
    for (int i = 0; i < pObject->GetAni()->GetBoneCount(); ++i) {
        char szNumber[32];
        snprintf(szNumber, sizeof(szNumber), "%2d :", i);
        AddRow(szNumber, pObject->GetAni()->GetBoneName(i));
    }
    return true;
}

void CTwBoneListDlg::ListMeshBones()
{
    const CTwMeshInfoMgr& info = *CTwMeshInfoMgr::GetInstance();
    for (int i = 0; i < info.GetSubMeshCount(); ++i)
        for (int j = 0; j < info.GetBoneCount(i); ++j) {
            char szNumber[48];
            // Row, sub mesh, bone: if sub mesh 0 has three bones, the first one of sub mesh 1
            // reads " 3 : 1  0".
            snprintf(szNumber, sizeof(szNumber), "%2d : %d %2d", m_BoneList.GetItemCount(), i, j);
            AddRow(szNumber, info.GetBoneName(i, j).c_str());
        }
}

void CTwBoneListDlg::OnRemoveKeys()
{
    const CTwAniObject* pObject = CTwMTBridge::GetInstance()->GetAniObject();
    if (!m_bAni || !pObject)
        return;
    CTwAni* pAni = pObject->GetAni();
    // Starting from -1 lets the search find row 0 too.
    for (int nRow = -1; (nRow = m_BoneList.GetNextItem(nRow, LVNI_SELECTED)) != -1;)
        pAni->ClearBoneKeys(nRow);
    CFileDialog dialog(false, ".ta", nullptr, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, "Tarnwell Ani Files (*.ta)|*.ta||", this);
    // The keys are already cleared in the animation itself by now, so Cancel skips only the
    // saving.
    if (dialog.DoModal() != IDOK)
        return;
    const CString strPath = dialog.GetPathName();
    SaveFiles(strPath, [&] { return pAni->Save(strPath.c_str()) == 1; });
}
