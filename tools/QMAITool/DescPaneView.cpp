/*
 * Shows a description and writes edits straight into the element it belongs to. m_pElement is both
 * the target of edits and the switch for them: while it is null, changes of the field are ignored.
 * OnShowDescription and OnTextChange therefore clear it before they alter the field themselves.
 */
#include "DescPaneView.h"
#include "AIToolData.h"
#include "resource.h"

const MsgMap& CDescPaneView::Map()
{
    static const MsgMap map{CPaneForm::Map,
                            {Message<&CDescPaneView::OnShowDescription>(UM_SHOW_DESCRIPTION),
                             Control<&CDescPaneView::OnTextChange>(IDC_DESCRIPTION, EN_CHANGE)}};
    return map;
}

CDescPaneView::CDescPaneView() : CPaneForm(IDD_DESCRIPTION, IDC_DESCRIPTION) {}

CString TakeDescription(HWND hEdit)
{
    CString strText = ::GetWindowText(hEdit);
    int nStart, nEnd;
    ::GetEditSel(hEdit, &nStart, &nEnd);
    // One character replaces one, so positions in the copy and in the field stay equal and the old
    // selection still fits. For a"b" the quotes at 1 and 3 are replaced in turn.
    for (size_t nQuote; (nQuote = strText.find('"')) != CString::npos;) {
        strText[nQuote] = '\'';
        ::SetEditSel(hEdit, int(nQuote), int(nQuote) + 1);
        ::ReplaceEditSel(hEdit, "'", true);
        ::SetEditSel(hEdit, nStart, nEnd);
    }
    return strText;
}

void CDescPaneView::SetUp()
{
    ::LimitEditText(::GetDlgItem(m_hWnd, IDC_DESCRIPTION), MAX_DESCRIPTION);
    OnShowDescription(0, 0);
}

LRESULT CDescPaneView::OnShowDescription(WPARAM szText, LPARAM pElement)
{
    m_pElement = nullptr;   // the text that is set is no change
    SetDlgItemText(IDC_DESCRIPTION, szText ? reinterpret_cast<const char*>(szText) : "");
    m_pElement = reinterpret_cast<CAIElementData*>(pElement);
    // A function's description comes without an element, so it is shown but cannot be edited.
    GetDlgItem(IDC_DESCRIPTION)->EnableWindow(m_pElement != nullptr);
    return 0;
}

void CDescPaneView::OnTextChange()
{
    if (!m_pElement)
        return;
    CAIElementData* pElement = std::exchange(m_pElement, nullptr);   // what is put right is no further change
    pElement->m_strDescription = TakeDescription(::GetDlgItem(m_hWnd, IDC_DESCRIPTION));
    pElement->SetModified(true);
    m_pElement = pElement;
}
