/*
 * Lets the user edit a text entry and checks it before the dialog closes. OnInitDialog shows the
 * values given to the constructor twice, as the old state and in the edit fields. OnOK then checks
 * the id, the text and the define in that order and puts the focus on a refused field. The members
 * change only when all checks pass, so the caller reads the result from them after OK.
 */
#include "EditTextTable.h"
#include "TextTableSet.h"
#include "TextTools.h"
#include "WindowTools.h"
#include "resource.h"
#include <algorithm>

CEditTextTable::CEditTextTable(int nID, const CString& strText, const CString& strDefine, CWnd* pParent)
    : CDialog(IDD_EDIT_TEXT, pParent), m_nID(nID), m_strText(strText), m_strDefine(strDefine), m_nSourceID(nID)
{}

bool CEditTextTable::OnInitDialog()
{
    const CString strID = std::to_string(m_nID);
    for (const auto& [nControl, pText] : {std::pair<int, const CString*>(IDC_FIND, &strID),
                                          {IDC_TEXT_DEFINE, &m_strDefine},
                                          {IDC_TEXT, &m_strText},
                                          {IDC_EDIT_ID, &strID},
                                          {IDC_EDIT_DEFINE, &m_strDefine},
                                          {IDC_EDIT_TEXT, &m_strText}})
        SetDlgItemText(nControl, pText->c_str());
    // In other languages than English only the text itself can be edited.
    if (g_Language.GetIndex() != TwLANGUAGE_ENG) {
        ::SetEditReadOnly(::GetDlgItem(m_hWnd, IDC_EDIT_ID), true);
        ::SetEditReadOnly(::GetDlgItem(m_hWnd, IDC_EDIT_DEFINE), true);
    }
    CDialog::OnInitDialog();
    GetDlgItem(IDC_EDIT_TEXT)->SetFocus();
    // False tells Windows to keep the focus that was just set.
    return false;
}

// An entry may keep its own id. With source id 12, 12 passes, 13 is refused if the table has it,
// and 2000 is refused with the limit.
bool CheckTextID(CWnd* pParent, int nID, int nSourceID)
{
    char szText[80] = "The Data is same.";
    if (nID > MAX_TEXT_ID)
        snprintf(szText, sizeof(szText), "Use the index which is possible is until %d times.", MAX_TEXT_ID);
    else if (nID == nSourceID || !g_TextTableSet.HasID(nID))
        return true;
    pParent->MessageBox(szText, "Warning!!", MB_OK | MB_ICONWARNING);
    return false;
}

/// Whether another text has that name, which would stand in the header twice.
static bool IsDefineTaken(int nID, const CString& strDefine)
{
    // An empty define ends the loop at once, so entries without one do not clash.
    for (int i = 0; i < g_TextTableSet.GetCount() && !strDefine.empty(); ++i) {
        int nOther = 0;
        char szDefine[256] = "";
        g_TextTableSet.GetByIndex(i, sizeof szDefine, &nOther, nullptr, szDefine);
        if (nOther != nID && strDefine == szDefine)
            return true;
    }
    return false;
}

// The first rule that fails gives the message. Converting the text to the language and back must
// return the same text, or letters would be lost.
bool CheckText(CWnd* pParent, int nID, const CString& strText, const CString& strDefine)
{
    const CString strInTable = ToLanguageText(strText);
    const char* szRefusal = nullptr;
    if (strText.empty())
        szRefusal = "Enter the text.";
    else if (FromLanguageText(strInTable.c_str()) != strText)
        szRefusal = "The text has characters that this language cannot write.";
    else if (!g_TextTableSet.CanHold(nID, strInTable.c_str(), strDefine.c_str()))
        szRefusal = "The text is too long. With its define it has at most 1000 letters, or 500 Korean ones.";
    else if (IsDefineTaken(nID, strDefine))
        szRefusal = "Another text has this define.";
    if (szRefusal)
        pParent->MessageBox(szRefusal, "Warning!!", MB_OK | MB_ICONWARNING);
    return !szRefusal;
}

bool CheckDefine(const CString& strDefine) { return strDefine.empty() || CheckHeaderName(strDefine, "DefaultTextTableDefine.h"); }

void CEditTextTable::OnOK()
{
    const CString strID = GetDlgItemText(IDC_EDIT_ID);
    // An empty field and numbers above the limit both become 2000, which CheckTextID refuses;
    // "99999" gives min(99999, 2000).
    const int nID = strID.empty() ? MAX_TEXT_ID + 1 : int(std::min(strtol(strID.c_str(), nullptr, 10), MAX_TEXT_ID + 1L));
    if (!CheckTextID(this, nID, m_nSourceID)) {
        GetDlgItem(IDC_EDIT_ID)->SetFocus();
        return;
    }
    // The source id is passed, not the new one, so that the entry's own stored define is not taken
    // for a duplicate.
    if (!CheckText(this, m_nSourceID, GetDlgItemText(IDC_EDIT_TEXT), GetDlgItemText(IDC_EDIT_DEFINE))) {
        GetDlgItem(IDC_EDIT_TEXT)->SetFocus();
        return;
    }
    // An unchanged define skips this check.
    if (GetDlgItemText(IDC_EDIT_DEFINE) != m_strDefine && !CheckDefine(GetDlgItemText(IDC_EDIT_DEFINE))) {
        GetDlgItem(IDC_EDIT_DEFINE)->SetFocus();
        return;
    }
    m_nID = nID;
    m_strText = GetDlgItemText(IDC_EDIT_TEXT);
    m_strDefine = GetDlgItemText(IDC_EDIT_DEFINE);
    CDialog::OnOK();
}
