/*
 * Words the yes/no questions asked before something is deleted or lost, and moves values between
 * small dialogs and their members. For a question, the users' names pass through GetUserLines and
 * GetReportLines, and Confirm shows the joined text. The dialogs with a list fill it before the
 * base OnInitDialog, because in MFC that call runs the first data exchange, which can only select
 * an entry that already exists.
 */
#include "MapDialogs.h"
#include <algorithm>

// The combo box rows and GetSize both rely on this order, since m_nChoice is an index into it.
constexpr SIZE MINIMAP_SIZES[] = {{256, 256}, {512, 512}, {1024, 1024}, {1024, 768}};

std::string CountThings(size_t nCount, const std::string& thing) { return std::to_string(nCount) + ' ' + thing + (nCount == 1 ? "" : "s"); }

CString GetReportLines(const char* szTitle, const std::vector<std::string>& lines)
{
    // The title goes too when there are no lines, so a question without users gets no dangling
    // heading.
    CString strLines = lines.empty() ? "" : szTitle;
    for (const std::string& line : lines)
        strLines += '\n' + line;
    return strLines;
}

static CString GetUserLines(const std::vector<std::string>& users) { return GetReportLines("\nThese triggers use it:", users); }

static bool Confirm(const CString& strQuestion) { return AfxMessageBox(strQuestion.c_str(), MB_YESNO | MB_ICONQUESTION) == IDYES; }

bool ConfirmDeletion(const CString& strWhat, const std::vector<std::string>& users)
{
    return Confirm("Delete " + strWhat + "?\nUndo does not bring it back." + GetUserLines(users));
}

bool ConfirmLoss(const CString& strWhat, const std::vector<std::string>& users)
{
    // Without users nothing is asked and the answer is yes.
    return users.empty() || Confirm("Do without " + strWhat + "?" + GetUserLines(users));
}

void CTWMapInitDlg::DoDataExchange(CDataExchange* pDX)
{
    DDX_Text(pDX, IDC_X_SIZE, m_nSizeX);
    DDX_Text(pDX, IDC_Y_SIZE, m_nSizeZ);
}

bool CTWHeightSetDlg::OnInitDialog()
{
    SetDlgItemText(IDC_HEIGHT_LABEL, m_strLabel.c_str());
    if (!m_strTitle.empty())
        SetWindowText(m_strTitle);
    return CDialog::OnInitDialog();
}

void CTWHeightSetDlg::DoDataExchange(CDataExchange* pDX) { DDX_Text(pDX, IDC_HEIGHT_VALUE, m_fValue); }

bool CTWMinimapSizeDlg::OnInitDialog()
{
    m_Sizes.SubclassDlgItem(IDC_MINIMAP_SIZE, this);
    for (const SIZE size : MINIMAP_SIZES)
        m_Sizes.AddString((std::to_string(size.cx) + " x " + std::to_string(size.cy)).c_str());
    return CDialog::OnInitDialog();
}

// The index is converted to size_t before clamping, so -1, MFC's value for no selection, becomes
// huge and yields the last entry, 1024 x 768.
SIZE CTWMinimapSizeDlg::GetSize() const { return MINIMAP_SIZES[std::clamp<size_t>(m_nChoice, 0, std::size(MINIMAP_SIZES) - 1)]; }

void CWaterInfoDlg::DoDataExchange(CDataExchange* pDX)
{
    DDX_Text(pDX, IDC_WATER_WIDTH, m_fWidth);
    DDX_Text(pDX, IDC_WATER_HEIGHT, m_fHeight);
}

bool CSkinListDlg::OnInitDialog()
{
    m_List.SubclassDlgItem(IDC_SKIN_LIST, this);
    for (const auto& [name, nType] : m_Kinds)
        m_List.AddString(name.c_str());
    return CDialog::OnInitDialog();
}
