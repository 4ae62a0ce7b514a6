#pragma once
#include "PropertyPane.h"
#include "TWXmlReader.h"

/// Fills a property pane with the categories, items and choice lists of a file. Attributes act in their order: the type makes the
/// item out of what was named last.
class CPanelXmlReader : public CTWXmlReader
{
public:
    explicit CPanelXmlReader(CTWPropertyPane& pane) : m_Pane(pane) {}

private:
    void OnAttribute(const char* szElement, const char* szName, const char* szValue) override;
    void OnItem(const CString& strName, const char* szValue);
    void OnChoiceList(const CString& strName, const char* szValue);
    void OnReplacement(const CString& strName, const char* szValue);

    CTWPropertyPane& m_Pane;
    UINT m_nID = 0;
    CString m_strCaption, m_strValue;
    CXTPPropertyGridItem* m_pItem = nullptr;         // the last one made
    CXTPPropertyGridItem* m_pChoiceItem = nullptr;   // whose choices follow
};

/// Fills the work list with the groups and links of a file.
class CTaskXmlReader : public CTWXmlReader
{
public:
    explicit CTaskXmlReader(CTaskPanel& panel) : m_Panel(panel) {}

private:
    void OnAttribute(const char* szElement, const char* szName, const char* szValue) override;
    void OnGroup(const CString& strName, const char* szValue);
    void OnLink(const CString& strName, const char* szValue);

    CTaskPanel& m_Panel;
    CTaskGroup* m_pGroup = nullptr;
    CTaskItem* m_pLink = nullptr;
};
