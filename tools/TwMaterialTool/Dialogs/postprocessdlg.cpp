/*
 * Keeps a bloom switch and four levels in step between the dialog's controls and the engine. Index
 * n ties together an edit box, a slider, a string in m_strLevels and a row of GLOW_LEVELS. The
 * strings hold the values: a moved slider is first turned into text, typed text moves the sliders,
 * and Apply parses the strings for the kernel and then asks for a render.
 */
#include "postprocessdlg.h"
#include "mainfrm.h"
#include "twkernel.h"
#include "twmtbridge.h"
#include <algorithm>

namespace {

constexpr int STEPS = 100;   // of a slider from 0 to 1

// Member pointers let one loop read or write a level by its index, so the rows must stay in the
// order of the control ids.
struct Level
{
    void (CTwKernel::*pfnSet)(float);
    float (CTwKernel::*pfnGet)();
};
constexpr Level GLOW_LEVELS[] = {
    {&CTwKernel::SetSceneIntensity, &CTwKernel::GetSceneIntensity},
    {&CTwKernel::SetGlowIntensity, &CTwKernel::GetGlowIntensity},
    {&CTwKernel::SetHighlightIntensity, &CTwKernel::GetHighlightIntensity},
    {&CTwKernel::SetHighlightThreshold, &CTwKernel::GetHighlightThreshold},
};

CString FormatLevel(float fLevel)
{
    // The longest finite float, about -3.4e38, takes 47 characters with %f, so it fits.
    char szText[64];
    snprintf(szText, sizeof(szText), "%f", double(fLevel));
    return szText;
}

}

const MsgMap& CPostProcessDlg::Map()
{
    static const MsgMap map{CDialog::Map,
                            {Wm<WM_MOVE, &CPostProcessDlg::OnMove>(), Wm<WM_HSCROLL, &CPostProcessDlg::OnHScroll>(),
                             Control<&CPostProcessDlg::OnBloom>(IDC_BLOOM, BN_CLICKED),
                             Control<&CPostProcessDlg::OnEditChange>(IDC_LEVEL_TEXT, EN_CHANGE),
                             Control<&CPostProcessDlg::OnEditChange>(IDC_LEVEL_TEXT + 1, EN_CHANGE),
                             Control<&CPostProcessDlg::OnEditChange>(IDC_LEVEL_TEXT + 2, EN_CHANGE),
                             Control<&CPostProcessDlg::OnEditChange>(IDC_LEVEL_TEXT + 3, EN_CHANGE)}};
    return map;
}

void CPostProcessDlg::DoDataExchange(CDataExchange* pDX)
{
    DDX_Check(pDX, IDC_BLOOM, m_bBloom);
    for (int n = 0; n < LEVELS; ++n)
        DDX_Text(pDX, IDC_LEVEL_TEXT + n, m_strLevels[n]);
}

bool CPostProcessDlg::OnInitDialog()
{
    CTwKernel& kernel = Kernel();
    m_bBloom = CTwMTBridge::GetInstance()->IsImageProcessOn();
    for (int n = 0; n < LEVELS; ++n) {
        SetSliderRange(GetDlgItem(IDC_LEVEL_SLIDER + n)->m_hWnd, 0, STEPS);
        const Level& level = GLOW_LEVELS[n];
        m_strLevels[n] = FormatLevel((kernel.*level.pfnGet)());
        ShowLevel(n);
    }
    return CDialog::OnInitDialog();
}

void CPostProcessDlg::ShowLevel(int n)
{
    // Only the slider is clamped: "1.7" puts it at 100, while Apply still sends 1.7. Text that
    // doesn't start with a number counts as 0.
    const double fLevel = std::clamp(atof(m_strLevels[n].c_str()), 0.0, 1.0);
    SetSliderPos(GetDlgItem(IDC_LEVEL_SLIDER + n)->m_hWnd, int(fLevel * STEPS));
}

void CPostProcessDlg::Apply()
{
    CTwMTBridge::GetInstance()->SetImageProcess(m_bBloom);
    for (int n = 0; n < LEVELS; ++n) {
        const Level& level = GLOW_LEVELS[n];
        (Kernel().*level.pfnSet)(float(atof(m_strLevels[n].c_str())));
    }
    CMainFrame::Get()->RenderOnce();
}

void CPostProcessDlg::OnHScroll(UINT, int, CWnd* pBar)
{
    const int n = pBar->GetDlgCtrlID() - int(IDC_LEVEL_SLIDER);
    // Position 25 becomes "0.250000"; without the cast to float the division would be an integer
    // one and give 0.
    m_strLevels[n] = FormatLevel(float(GetSliderPos(pBar->m_hWnd)) / STEPS);
    UpdateData(false);
    Apply();
}

void CPostProcessDlg::OnEditChange()
{
    UpdateData();
    // The handler isn't told which box changed, so all the sliders follow.
    for (int n = 0; n < LEVELS; ++n)
        ShowLevel(n);
    Apply();
}

void CPostProcessDlg::OnBloom()
{
    // Apply reads m_bBloom, which holds the state from before the click until this call.
    UpdateData();
    Apply();
}

void CPostProcessDlg::OnMove(int x, int y)
{
    CDialog::OnMove(x, y);
    CMainFrame::Get()->RenderOnce();
}
