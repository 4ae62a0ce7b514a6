#pragma once
#include "twmergedlg.h"

/// Joins meshes into one whose levels of detail they become, the finest first.
class CTwMergeLODDlg : public CTwMergeDlg
{
public:
    explicit CTwMergeLODDlg(CWnd* pParent);
};
