/*
 * Edits the bounding box of the model's mesh in place: GetBox asks the model object for a pointer
 * to its box, so an applied value shows at the next Render. The two apply buttons change only
 * memory, while OnOK also saves through CTwMeshInfoMgr. m_OldBox keeps the copy that OnCancel
 * writes back. Without a model GetBox gives null, and the buttons only close the dialog or do
 * nothing.
 */
#include "twmergeanidlg2.h"
#include "twkernel.h"
#include "twmtbridge.h"
#include "twobjectmessages.h"
#include "wintext.h"

constexpr int DIGITS = 7;

const MsgMap& CTwMergeAniDlg2::Map()
{
    static const MsgMap map{CDialog::Map,
                            {Control<&CTwMergeAniDlg2::OnApplyFields>(IDC_APPLY_FIELDS, BN_CLICKED),
                             Control<&CTwMergeAniDlg2::OnApplyMesh>(IDC_APPLY_MESH, BN_CLICKED)}};
    return map;
}

static intptr_t Send(int nMessage, intptr_t nValue = 0)
{
    return Kernel().SendObjectMessage(CTwMTBridge::GetInstance()->GetModelObject(), nMessage, nValue);
}

// Fields 0 to 2 are the minimum and 3 to 5 the maximum, so field 4 is vMax[1].
static float* GetValue(AABB& box, int i) { return i < 3 ? &box.vMin[i] : &box.vMax[i - 3]; }

AABB* CTwMergeAniDlg2::GetBox()
{
    return CTwMTBridge::GetInstance()->GetModelObject() == -1 ? nullptr : reinterpret_cast<AABB*>(Send(OBJMSG_GET_MESH_BOX));
}

bool CTwMergeAniDlg2::OnInitDialog()
{
    CDialog::OnInitDialog();
    SetDlgItemText(IDC_MESH_FILE, CTwMeshInfoMgr::GetInstance()->GetMeshFileName().c_str());
    if (const AABB* pBox = GetBox()) {
        m_OldBox = *pBox;
        ShowBox();
    }
    return true;
}

static CString GetText(float fValue)
{
    char szText[64];
    return _gcvt(fValue, DIGITS, szText);
}

void CTwMergeAniDlg2::ShowBox()
{
    for (int i = 0; i < 6; ++i)
        SetDlgItemText(IDC_BOX_FIRST + i, GetText(*GetValue(*GetBox(), i)).c_str());
}

/// What was not typed keeps the digits that are not shown.
bool CTwMergeAniDlg2::TakeFields()
{
    // All six are checked before one is stored, so a bad entry leaves the box as it was.
    for (int i = 0; i < 6; ++i) {
        if (IsNumbers(GetDlgItemText(IDC_BOX_FIRST + i).c_str()))
            continue;
        MessageBox("Enter a number.", nullptr, MB_OK | MB_ICONWARNING);
        GetDlgItem(IDC_BOX_FIRST + i)->SetFocus();
        return false;
    }
    for (int i = 0; i < 6; ++i) {
        const CString strText = GetDlgItemText(IDC_BOX_FIRST + i);
        float& fValue = *GetValue(*GetBox(), i);
        // A stored 0.12345678 is shown as 0.1234568. While the field still holds that text, the
        // exact value stays.
        if (strText != GetText(fValue))
            fValue = float(atof(strText.c_str()));
    }
    CTwMTBridge::GetInstance()->Render();
    return true;
}

void CTwMergeAniDlg2::OnApplyFields()
{
    if (GetBox())
        TakeFields();
}

void CTwMergeAniDlg2::OnApplyMesh()
{
    if (!GetBox())
        return;
    Send(OBJMSG_COMPUTE_MESH_BOX);
    CTwMTBridge::GetInstance()->Render();
    ShowBox();
}

void CTwMergeAniDlg2::OnOK()
{
    // If the fields are bad or the file cannot be written, the dialog stays open, and Cancel can
    // still restore the old box.
    if (!GetBox() || (TakeFields() && CTwMeshInfoMgr::GetInstance()->SaveBox()))
        CDialog::OnOK();
}

void CTwMergeAniDlg2::OnCancel()
{
    if (AABB* pBox = GetBox()) {
        *pBox = m_OldBox;
        CTwMTBridge::GetInstance()->Render();
    }
    CDialog::OnCancel();
}
