/*
 * Moves skins between two list boxes, the free ones and those of the group. Each row carries the
 * index of its skin as data, and this index, not the text, is what moves along and is read back at
 * the end. The lists are the working state: m_Skins fills one of them at the start and changes
 * again when the user confirms, so a cancelled dialog leaves it as it was.
 */
#include "SkinListDlg.h"
#include "TWEasyPropManagerDoc.h"
#include "resource.h"

const MsgMap& CSkinListDlg::Map()
{
    static const MsgMap map{CDialog::Map, {Command<&CSkinListDlg::OnAdd>(IDC_ADD), Command<&CSkinListDlg::OnRemove>(IDC_REMOVE)}};
    return map;
}

CSkinListDlg::CSkinListDlg(std::vector<int> skins, CWnd* pParent) : CDialog(IDD_SKIN_LIST, pParent), m_Skins(std::move(skins)) {}

void CSkinListDlg::AddRow(int nList, int nSkin)
{
    const HWND hList = ::GetDlgItem(m_hWnd, nList);
    ::SetListBoxData(hList, ::AddListBoxText(hList, CTWEasyPropManagerDoc::Get()->GetSkin(nSkin)->strSkinName.c_str()), nSkin);
}

bool CSkinListDlg::OnInitDialog()
{
    const CTWEasyPropManagerDoc* pDoc = CTWEasyPropManagerDoc::Get();
    for (int i = 0; i < pDoc->GetSkinCount(); ++i) {
        if (!pDoc->GetSkin(i)->bRegistered)
            AddRow(IDC_FREE_SKINS, i);
    }
    for (const int nSkin : m_Skins)
        AddRow(IDC_GROUP_SKINS, nSkin);
    ShowCounts();
    return CDialog::OnInitDialog();
}

void CSkinListDlg::ShowCounts()
{
    SetDlgItemText(IDC_FREE_COUNT, std::to_string(::GetListBoxCount(::GetDlgItem(m_hWnd, IDC_FREE_SKINS))).c_str());
    SetDlgItemText(IDC_GROUP_COUNT, std::to_string(::GetListBoxCount(::GetDlgItem(m_hWnd, IDC_GROUP_SKINS))).c_str());
}

void CSkinListDlg::OnAdd() { Move(IDC_FREE_SKINS, IDC_GROUP_SKINS); }
void CSkinListDlg::OnRemove() { Move(IDC_GROUP_SKINS, IDC_FREE_SKINS); }

void CSkinListDlg::Move(int nFrom, int nTo)
{
    const HWND hFrom = ::GetDlgItem(m_hWnd, nFrom);
    const std::vector<int> rows = ::GetListBoxSelItems(hFrom);
    for (const int nRow : rows)
        AddRow(nTo, int(::GetListBoxData(hFrom, nRow)));
    // Deleting a row shifts those behind it, so the last goes first and the remaining numbers stay
    // right.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        ::DeleteListBoxText(hFrom, *row);
    ShowCounts();
}

void CSkinListDlg::OnOK()
{
    const HWND hList = ::GetDlgItem(m_hWnd, IDC_GROUP_SKINS);
    // The order of the rows becomes the order of the indices.
    m_Skins.clear();
    for (int i = 0; i < ::GetListBoxCount(hList); ++i)
        m_Skins.push_back(int(::GetListBoxData(hList, i)));
    CDialog::OnOK();
}
