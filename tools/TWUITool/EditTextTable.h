#pragma once
#include "toolkit.h"

/// Edits one text with its id and the name of its id.
class CEditTextTable : public CDialog
{
public:
    CEditTextTable(int nID, const CString& strText, const CString& strDefine, CWnd* pParent);

    int m_nID;
    CString m_strText, m_strDefine;

private:
    bool OnInitDialog() override;
    void OnOK() override;
    int m_nSourceID;
};

/// Whether an entry may get that id; the user is told when not.
bool CheckTextID(CWnd* pParent, int nID, int nSourceID);
/// The same for its text and the name of its id as they will be together.
bool CheckText(CWnd* pParent, int nID, const CString& strText, const CString& strDefine);
/// The same for the name of its id, which may be empty.
bool CheckDefine(const CString& strDefine);
constexpr int MAX_TEXT_ID = 1999;
