/*
 * Builds property pages from tables of rows, puts an item's value into words and opens the pane
 * that edits it further. CreatePages takes the rows from the derived host and makes a page for
 * each; the result is then addressed by page and item index, and PageSelected turns such a pair
 * into a pane.
 */
#include "FXPropertyHost.h"
#include "PaneLink.h"
#include "resource.h"
#include <cstring>

const char* GetChoiceText(int nIndex, const char* szChoices)
{
    static std::string s_strChoice;
    // Skips one bar for each step: index 1 in "a|b|c" gives "b", while index 3 runs out of bars
    // and gives null.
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

const FXItemRow& GetLinkRow(int nProperty)
{
    static const FXItemRow rows[] = {
        {FXPROPERTY_GRAPH, "Control Table Graph", FXITEM_LINK,
         "You can further control at 'Table Graph'. Click on a specific view to give focus."},
        {FXPROPERTY_COLORS, "Control Color Table", FXITEM_LINK,
         "You can further control at 'Table Color'. Click on a specific view to give focus."},
        {FXPROPERTY_KEYS, "Control Key", FXITEM_LINK, "You can further control at 'Key Control'. Click on a specific view to give focus."},
    };
    // The rows have to stand in the order of the enum, from FXPROPERTY_GRAPH on; another property
    // would index outside them.
    return rows[nProperty - FXPROPERTY_GRAPH];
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
        // Kinds without a case of their own show m_strValue, so their text has to be put there
        // beforehand.
        return m_strValue;
    }
    return szText;
}

CFXPropertyPage::CFXPropertyPage(const FXPageRow& row, int nIndex, CFXPropertyHost* pHost)
    : m_strName(row.szName), m_nPage(row.nPage), m_nIndex(nIndex), m_pHost(pHost)
{
    for (const FXItemRow& item : row.items)
        m_Items.push_back(std::make_unique<CFXPropertyItem>(item));
}

int CFXPropertyPage::FindItem(int nProperty) const
{
    for (int i = 0; i < GetItemCount(); ++i)
        if (m_Items[i]->m_nProperty == nProperty)
            return i;
    return -1;
}

void CFXPropertyHost::CreatePages()
{
    // Destroys the old pages, so pointers got from GetPage or GetItem do not outlive this call.
    m_Pages.clear();
    // GetPageCount is read before the page is added, so it gives the page its own index, from 0
    // on.
    for (const FXPageRow& row : GetPageRows())
        m_Pages.push_back(std::make_unique<CFXPropertyPage>(row, GetPageCount(), this));
}

void CFXPropertyHost::PageSelected(int nPage, int nItem)
{
    static constexpr struct
    {
        int nProperty;
        UINT nPane;
    } panes[] = {
        {FXPROPERTY_GRAPH, ID_PANE_TABLE_GRAPH},       {FXPROPERTY_COLORS, ID_PANE_TABLE_COLOR},
        {FXPROPERTY_KEYS, ID_PANE_KEY_CONTROL},        {FXPROPERTY_START_FRAME, ID_PANE_FRAME_CONTROL},
        {FXPROPERTY_END_FRAME, ID_PANE_FRAME_CONTROL}, {FXPROPERTY_TOTAL_FRAMES, ID_PANE_FRAME_CONTROL},
    };
    // Null for a missing page or item, and then no pane is shown.
    const CFXPropertyItem* pItem = GetItem(nPage, nItem);
    for (const auto& pane : panes)
        if (pItem && pItem->m_nProperty == pane.nProperty)
            ShowPane(pane.nPane);
}
