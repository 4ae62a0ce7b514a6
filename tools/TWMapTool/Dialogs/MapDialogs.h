#pragma once
#include "resource.h"
#include "toolkit.h"

// The users are triggers, which are named in the question.
/// Asks before something goes that Undo does not bring back.
bool ConfirmDeletion(const CString& strWhat, const std::vector<std::string>& users = {});
/// Asks before something goes that has users; Undo brings it back.
bool ConfirmLoss(const CString& strWhat, const std::vector<std::string>& users);

/// "1 value", "2 values".
std::string CountThings(size_t nCount, const std::string& thing);
/// The title and the lines, for a message; "" without lines.
CString GetReportLines(const char* szTitle, const std::vector<std::string>& lines);

/// Size of a new map, in metres.
class CTWMapInitDlg : public CDialog
{
public:
    explicit CTWMapInitDlg(CWnd* pParent = nullptr) : CDialog(IDD_MAP_SIZE, pParent) {}
    void DoDataExchange(CDataExchange* pDX) override;

    int m_nSizeX = 560, m_nSizeZ = 560;
};

/// Asks for one number.
class CTWHeightSetDlg : public CDialog
{
public:
    explicit CTWHeightSetDlg(CWnd* pParent = nullptr) : CDialog(IDD_HEIGHT_SET, pParent) {}
    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override;

    float m_fValue = 10;
    CString m_strLabel = "Height rate";
    CString m_strTitle;   // empty: the template's
};

class CTWMinimapSizeDlg : public CDialog
{
public:
    explicit CTWMinimapSizeDlg(CWnd* pParent = nullptr) : CDialog(IDD_MINIMAP_SIZE, pParent) {}
    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override { DDX_CBIndex(pDX, IDC_MINIMAP_SIZE, m_nChoice); }

    SIZE GetSize() const;

private:
    CComboBox m_Sizes;
    int m_nChoice = 0;
};

class CWaterInfoDlg : public CDialog
{
public:
    explicit CWaterInfoDlg(CWnd* pParent = nullptr) : CDialog(IDD_WATER_INFO, pParent) {}
    void DoDataExchange(CDataExchange* pDX) override;

    float m_fWidth = 0, m_fHeight = 0;
};

/// Chooses one of the kinds that may replace others.
class CSkinListDlg : public CDialog
{
public:
    explicit CSkinListDlg(const std::map<CString, int>& kinds, CWnd* pParent = nullptr) : CDialog(IDD_SKIN_LIST, pParent), m_Kinds(kinds) {}
    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override { DDX_LBString(pDX, IDC_SKIN_LIST, m_strKind); }

    CString m_strKind;

private:
    CListBox m_List;
    const std::map<CString, int>& m_Kinds;
};
