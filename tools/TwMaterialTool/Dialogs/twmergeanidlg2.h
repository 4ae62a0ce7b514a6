#pragma once
#include "resource.h"
#include "toolkit.h"
#include "twbox.h"

/// Edits the mesh's bounding box and writes it into the mesh file.
class CTwMergeAniDlg2 : public CDialog
{
public:
    MESSAGE_MAP;

    explicit CTwMergeAniDlg2(CWnd* pParent) : CDialog(IDD_BOUNDING_BOX, pParent) {}

    bool OnInitDialog() override;
    void OnOK() override;       // writes the box
    void OnCancel() override;   // gives the mesh its old box back

private:
    static AABB* GetBox();   // null: no model
    void ShowBox();
    bool TakeFields();   // false: one is no number
    void OnApplyFields();
    void OnApplyMesh();

    AABB m_OldBox;
};
