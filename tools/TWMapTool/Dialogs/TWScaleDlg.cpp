#include "TWScaleDlg.h"
#include "resource.h"
#include <algorithm>
#include <utility>

constexpr struct
{
    int nEdit, nSlider, nMost, nStep;
} FIELDS[] = {{IDC_SCALE_X, IDC_SCALE_SLIDER_X, 100, 10},
              {IDC_SCALE_Y, IDC_SCALE_SLIDER_Y, 100, 10},
              {IDC_SCALE_Z, IDC_SCALE_SLIDER_Z, 100, 10},
              {IDC_SCALE_TURN, IDC_SCALE_SLIDER_TURN, 255, 16}};

const MsgMap& CTWScaleDlg::Map()
{
    using Dialog = CTWScaleDlg;
    static const MsgMap map{CDialog::Map,
                            {Control<&Dialog::OnEditChange>(IDC_SCALE_X, EN_CHANGE), Control<&Dialog::OnEditChange>(IDC_SCALE_Y, EN_CHANGE),
                             Control<&Dialog::OnEditChange>(IDC_SCALE_Z, EN_CHANGE),
                             Control<&Dialog::OnEditChange>(IDC_SCALE_TURN, EN_CHANGE),
                             Control<&Dialog::OnDefault>(IDC_SCALE_DEFAULT, BN_CLICKED), Wm<WM_HSCROLL, &Dialog::OnHScroll>()}};
    return map;
}

CTWScaleDlg::CTWScaleDlg(CWnd* pParent) : CDialog(IDD_SCALE, pParent) {}

bool CTWScaleDlg::OnInitDialog()
{
    for (int i = 0; i < valueCount; ++i) {
        m_Sliders[i].SubclassDlgItem(UINT(FIELDS[i].nSlider), this);
        m_Sliders[i].SetRange(0, FIELDS[i].nMost);
        m_Sliders[i].SetPageSize(FIELDS[i].nStep);
        m_Sliders[i].SetTicFreq(FIELDS[i].nStep);
    }
    ShowSliders();
    return CDialog::OnInitDialog();
}

void CTWScaleDlg::ShowSliders()
{
    for (int i = 0; i < valueCount; ++i)
        m_Sliders[i].SetPos(m_nValues[i]);
}

void CTWScaleDlg::DoDataExchange(CDataExchange* pDX)
{
    for (int i = 0; i < valueCount; ++i) {
        DDX_Text(pDX, FIELDS[i].nEdit, m_nValues[i]);
        if (pDX->m_bSaveAndValidate)
            m_nValues[i] = std::clamp(m_nValues[i], 0, FIELDS[i].nMost);
    }
}

/// While a number is typed it may be empty; OK checks it.
void CTWScaleDlg::OnEditChange()
{
    for (int i = 0; i < valueCount; ++i)
        Enter(i, atoi(GetDlgItemText(FIELDS[i].nEdit).c_str()));
    ShowSliders();
}

void CTWScaleDlg::OnHScroll(UINT, int, CWnd*)
{
    for (int i = 0; i < valueCount; ++i)
        Enter(i, m_Sliders[i].GetPos());
    UpdateData(false);
}

void CTWScaleDlg::Enter(int i, int nValue) { m_bEntered[i] |= std::exchange(m_nValues[i], nValue) != nValue; }

void CTWScaleDlg::OnDefault()
{
    constexpr int nUsual = 50;
    for (const int i : {SCALE_X, SCALE_Y, SCALE_Z}) {
        m_nValues[i] = nUsual;
        m_bEntered[i] = true;
    }
    UpdateData(false);
    ShowSliders();
}
