#pragma once
#include "resource.h"
#include "toolkit.h"

/// Switches the engine's bloom and sets its four values while the view goes on.
class CPostProcessDlg : public CDialog
{
public:
    MESSAGE_MAP;

    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override;
    void OnOK() override { ShowWindow(SW_HIDE); }
    void OnCancel() override { ShowWindow(SW_HIDE); }

private:
    static constexpr int LEVELS = 4;   // scene, blur, glow, threshold

    void ShowLevel(int n);
    void Apply();
    void OnMove(int x, int y);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnEditChange();
    void OnBloom();

    bool m_bBloom = false;
    CString m_strLevels[LEVELS];
};
