#pragma once
#include "twmergedlg.h"

/// Joins animation files into one that holds all their animations.
class CTwMergeAniDlg : public CTwMergeDlg
{
public:
    /// bCompare: asks for files, joins and plays them by itself.
    CTwMergeAniDlg(bool bCompare, CWnd* pParent);

    bool OnInitDialog() override;

private:
    bool m_bCompare;
};
