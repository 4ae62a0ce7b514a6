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

void CDescPaneView::SetUp() { OnShowDescription(0, 0); }

LRESULT CDescPaneView::OnShowDescription(WPARAM szText, LPARAM pElement)
{
    m_pElement = nullptr;   // the text that is set is no change
    SetDlgItemText(IDC_DESCRIPTION, szText ? reinterpret_cast<const char*>(szText) : "");
    m_pElement = reinterpret_cast<CAIElementData*>(pElement);
    GetDlgItem(IDC_DESCRIPTION)->EnableWindow(m_pElement != nullptr);
    return 0;
}

void CDescPaneView::OnTextChange()
{
    if (!m_pElement)
        return;
    m_pElement->m_strDescription = GetDlgItemText(IDC_DESCRIPTION);
    m_pElement->SetModified(true);
}
