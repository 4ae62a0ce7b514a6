#pragma once
#include "toolkit.h"

/// Three sizes from 0 to 100, where 50 is the usual one, and a turn from 0 to 255.
class CTWScaleDlg : public CDialog
{
public:
    MESSAGE_MAP;
    explicit CTWScaleDlg(CWnd* pParent = nullptr);
    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override;

    enum
    {
        SCALE_X,
        SCALE_Y,
        SCALE_Z,
        TURN,
        valueCount
    };
    int m_nValues[valueCount] = {};
    bool m_bEntered[valueCount] = {};   // by the user, perhaps as it was

private:
    void Enter(int i, int nValue);
    void OnEditChange();
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnDefault();
    void ShowSliders();

    CSliderCtrl m_Sliders[valueCount];
};
