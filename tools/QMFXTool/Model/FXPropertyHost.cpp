#include "FXPropertyHost.h"
#include "PaneLink.h"
#include "resource.h"
#include <cstring>

const char* GetChoiceText(int nIndex, const char* szChoices)
{
    static std::string s_strChoice;
    for (; nIndex > 0; --nIndex) {
        szChoices = strchr(szChoices, '|');
        if (!szChoices++)
            return nullptr;
    }
    if (nIndex < 0 || !*szChoices)
        return nullptr;
    s_strChoice.assign(szChoices, strcspn(szChoices, "|"));
    return s_strChoice.c_str();
}

CString CFXPropertyItem::GetText() const
{
    char szText[128] = "";
    switch (m_nKind) {
    case FXITEM_NUMBER:
        snprintf(szText, sizeof(szText), "%d", m_nValue);
        break;
    case FXITEM_FLOAT:
        snprintf(szText, sizeof(szText), "%f", double(m_fValue));
        break;
    case FXITEM_CHAR:
        snprintf(szText, sizeof(szText), "%c", m_nValue);
        break;
    case FXITEM_VECTOR:
        snprintf(szText, sizeof(szText), "%f; %f; %f", double(m_Vector[0]), double(m_Vector[1]), double(m_Vector[2]));
        break;
    case FXITEM_CHOICE:
        if (const char* szChoice = GetChoiceText(m_nValue, m_strDescription.c_str()))
            return szChoice;
        break;
    default:
        return m_strValue;
    }
    return szText;
}

CFXPropertyPage::CFXPropertyPage(const FXPageRow& row, int nIndex, CFXPropertyHost* pHost)
    : m_strName(row.szName), m_nIndex(nIndex), m_pHost(pHost)
{
    for (const FXItemRow& item : row.items)
        m_Items.push_back(std::make_unique<CFXPropertyItem>(item));
}

int CFXPropertyPage::FindItem(const char* szName) const
{
    for (int i = 0; i < GetItemCount(); ++i)
        if (m_Items[i]->m_strName == szName)
            return i;
    return -1;
}

void CFXPropertyHost::CreatePages()
{
    m_Pages.clear();
    for (const FXPageRow& row : GetPageRows())
        m_Pages.push_back(std::make_unique<CFXPropertyPage>(row, GetPageCount(), this));
}

void CFXPropertyHost::PageSelected(int nPage, int nItem)
{
    static const struct
    {
        const char* szItem;
        UINT nPane;
    } panes[] = {
        {"Control Table Graph", ID_PANE_TABLE_GRAPH}, {"Control Color Table", ID_PANE_TABLE_COLOR}, {"Control Key", ID_PANE_KEY_CONTROL},
        {"Start Frame", ID_PANE_FRAME_CONTROL},       {"End Frame", ID_PANE_FRAME_CONTROL},         {"Total Frame", ID_PANE_FRAME_CONTROL},
    };
    const CFXPropertyItem* pItem = GetItem(nPage, nItem);
    for (const auto& pane : panes)
        if (pItem && pItem->m_strName == pane.szItem)
            ShowPane(pane.nPane);
}
