/*
 * Edits one property grid colour through three text fields, three sliders and a swatch. The
 * strings in m_strChannels are the state: UpdateData moves them from and to the fields, GetChannel
 * and SetChannel turn them into numbers and back, and UpdateColor passes the result to the
 * sliders, the swatch and the grid item. SetItem and SetColorText have to run before ShowModeless,
 * because OnInitDialog already calls UpdateColor, which uses m_pItem. PostNcDestroy deletes the
 * object, so it must come from new and not be touched once its window is gone.
 */
#include "twcolordlg.h"
#include "mainfrm.h"
#include <algorithm>

constexpr int MOST = 255;

const MsgMap& CTWColorDlg::Map()
{
    static const MsgMap map{
        CDialog::Map,
        {Wm<WM_DESTROY, &CTWColorDlg::OnDestroy>(), Wm<WM_MOVE, &CTWColorDlg::OnMove>(), Wm<WM_HSCROLL, &CTWColorDlg::OnHScroll>(),
         Wm<WM_CTLCOLOR, &CTWColorDlg::OnCtlColor>(), Control<&CTWColorDlg::OnEditChange>(IDC_COLOR_TEXT, EN_CHANGE),
         Control<&CTWColorDlg::OnEditChange>(IDC_COLOR_TEXT + 1, EN_CHANGE),
         Control<&CTWColorDlg::OnEditChange>(IDC_COLOR_TEXT + 2, EN_CHANGE), Control<&CTWColorDlg::OnFloat>(IDC_FLOAT, BN_CLICKED)}};
    return map;
}

void CTWColorDlg::SetColorText(const char* szText)
{
    m_strInitial = szText;
    for (int n = 0; n < CHANNELS; ++n)
        SetChannel(n, ReadColor(szText)[size_t(n)]);
}

void CTWColorDlg::ShowModeless(const char* szCaption)
{
    Create(IDD_COLOR, AfxGetMainWnd());
    SetWindowText(szCaption);
    CMainFrame::Get()->PlaceAside(this);
    ShowWindow(SW_SHOW);
}

int CTWColorDlg::GetChannel(int n) const
{
    const char* szText = m_strChannels[n].c_str();
    constexpr double fRounded = 0.001;   // makes up for what six decimals cut off
    // A dot makes the text a fraction in either mode: "0.5" gives 127. In float mode a plain "1"
    // means 255.
    const bool bFraction = m_bFloat || strchr(szText, '.');
    // 2 is shown as 0.007843, which times 255 is 1.999965; the added 0.001 lifts it over 2 before
    // int() cuts it off. The clamp bounds huge numbers, so that the product still fits an int.
    return bFraction ? int(std::clamp(atof(szText), -1e6, 1e6) * MOST + fRounded) : atoi(szText);
}

// Changes only the stored string; the field shows it after UpdateData(false).
void CTWColorDlg::SetChannel(int n, int nValue)
{
    char szText[32];
    if (m_bFloat)
        snprintf(szText, sizeof(szText), "%f", double(nValue) / MOST);
    else
        snprintf(szText, sizeof(szText), "%d", nValue);
    m_strChannels[n] = szText;
}

CString CTWColorDlg::GetColorText() const
{
    return std::to_string(GetChannel(0)) + ',' + std::to_string(GetChannel(1)) + ',' + std::to_string(GetChannel(2));
}

void CTWColorDlg::DoDataExchange(CDataExchange* pDX)
{
    for (int n = 0; n < CHANNELS; ++n)
        DDX_Text(pDX, IDC_COLOR_TEXT + n, m_strChannels[n]);
    DDX_Check(pDX, IDC_FLOAT, m_bFloat);
}

bool CTWColorDlg::OnInitDialog()
{
    CMainFrame::Get()->RegisterColorDialog(this);
    ::SetWindowPos(m_hWnd, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    for (int n = 0; n < CHANNELS; ++n)
        SetSliderRange(GetDlgItem(IDC_COLOR_SLIDER + n)->m_hWnd, 0, MOST);
    CDialog::OnInitDialog();
    UpdateColor();
    return true;
}

/// Leaves an item that already shows this text alone: its value may be more exact.
void CTWColorDlg::SetItemText(const CString& strText)
{
    if (m_pItem->GetValue() != strText)
        m_pItem->OnValueChanged(strText.c_str());
    CMainFrame::Get()->RenderOnce();
}

/// Shows the colour of the fields everywhere, and gives it to the item.
void CTWColorDlg::UpdateColor()
{
    int nParts[CHANNELS];
    for (int n = 0; n < CHANNELS; ++n) {
        nParts[n] = std::min(GetChannel(n), MOST);
        SetSliderPos(GetDlgItem(IDC_COLOR_SLIDER + n)->m_hWnd, nParts[n]);
    }
    m_Swatch = CBrush(RGB(nParts[0] & MOST, nParts[1] & MOST, nParts[2] & MOST));
    GetDlgItem(IDC_SWATCH)->Invalidate();
    SetItemText(GetColorText());
}

void CTWColorDlg::OnHScroll(UINT, int, CWnd* pBar)
{
    // The distance from IDC_COLOR_SLIDER is the channel, so the three slider IDs must follow one
    // another.
    SetChannel(pBar->GetDlgCtrlID() - int(IDC_COLOR_SLIDER), GetSliderPos(pBar->m_hWnd));
    UpdateData(false);
    UpdateColor();
}

// Does not write the fields back, so the text is not reformatted while the user types.
void CTWColorDlg::OnEditChange()
{
    UpdateData();
    UpdateColor();
}

void CTWColorDlg::OnFloat()
{
    // The numbers are taken before UpdateData switches m_bFloat. Afterwards "128" would be read as
    // the fraction 128 and give 32640.
    int nParts[CHANNELS];
    for (int n = 0; n < CHANNELS; ++n)
        nParts[n] = GetChannel(n);
    UpdateData();
    for (int n = 0; n < CHANNELS; ++n)
        SetChannel(n, nParts[n]);
    UpdateData(false);
}

CBrush* CTWColorDlg::OnCtlColor(CDC* pDC, CWnd* pControl, UINT nKind)
{
    return pControl->GetDlgCtrlID() == int(IDC_SWATCH) ? &m_Swatch : CDialog::OnCtlColor(pDC, pControl, nKind);
}

bool CTWColorDlg::PreTranslateMessage(MSG* pMsg)
{
    const int nID = ::GetDlgCtrlID(pMsg->hwnd) - int(IDC_COLOR_TEXT);
    if (pMsg->message == WM_KEYDOWN && pMsg->wParam == VK_RETURN && nID >= 0 && nID < CHANNELS)
        return true;   // Return in a field must not close the dialog
    return CDialog::PreTranslateMessage(pMsg);
}

void CTWColorDlg::OnOK()
{
    UpdateData();
    UpdateColor();
    // The window is modeless, so it is destroyed here instead of ended with a result.
    DestroyWindow();
}

void CTWColorDlg::OnCancel()
{
    SetItemText(m_strInitial);
    DestroyWindow();
}

void CTWColorDlg::OnMove(int x, int y)
{
    CDialog::OnMove(x, y);
    CMainFrame::Get()->RenderOnce();
}

void CTWColorDlg::OnDestroy()
{
    // Undoes the registration of OnInitDialog before the object deletes itself, so that the main
    // frame keeps no dead pointer.
    CMainFrame::Get()->UnregisterColorDialog(this);
    CDialog::OnDestroy();
}
