#include "PanelXmlReader.h"
#include "TWMapTool.h"
#include "TWMapToolDoc.h"
#include "wintext.h"

static bool IsName(const CString& strText, const char* szName) { return _stricmp(strText.c_str(), szName) == 0; }

void CPanelXmlReader::OnAttribute(const char* szElement, const char* szName, const char* szValue)
{
    const CString strElement = szElement;
    if (!szName)
        return;
    if (IsName(strElement, "Category") && IsName(szName, "Caption"))
        m_Pane.AddCategory(szValue);
    else if (IsName(strElement, "Item"))
        OnItem(szName, szValue);
    else if (IsName(strElement, "Constraints") || IsName(strElement, "ConstItem"))
        OnChoiceList(szName, szValue);
    else if (IsName(strElement, "Elem"))
        OnReplacement(szName, szValue);
}

void CPanelXmlReader::OnItem(const CString& strName, const char* szValue)
{
    if (IsName(strName, "Id"))
        m_nID = UINT(atoi(szValue));
    else if (IsName(strName, "Caption"))
        m_strCaption = szValue;
    else if (IsName(strName, "Value"))
        m_strValue = szValue;
    else if (IsName(strName, "Type"))
        m_pItem = m_Pane.AddItem(szValue, m_strCaption.c_str(), m_nID, m_strValue.c_str());
    else if (IsName(strName, "ReadOnly") && m_pItem)
        m_pItem->SetReadOnly(IsName(szValue, "true"));
}

void CPanelXmlReader::OnChoiceList(const CString& strName, const char* szValue)
{
    const auto addNames = [&](const std::map<int, std::string>& table) {
        for (const auto& [nRow, unit] : table)
            m_pChoiceItem->Constraints().push_back(unit);
    };
    const CTwUnitTables& units = CTWMapToolDoc::Get()->m_Units;
    if (IsName(strName, "UseID")) {
        m_pChoiceItem = m_Pane.FindItem(UINT(atoi(szValue)));
        if (!m_pChoiceItem)
            AfxMessageBox("Cannot create list item.");
    } else if (IsName(strName, "Caption")) {
        m_strCaption = szValue;
    } else if (!m_pChoiceItem) {
        return;
    } else if (IsName(strName, "Tag") && IsName(szValue, "chardatasox")) {
        addNames(units.GetUnits());
    } else if (IsName(strName, "Tag") && IsName(szValue, "chardatasox_horse")) {
        addNames(units.GetHorses());
    } else if (IsName(strName, "Type") && !IsName(szValue, "constend")) {
        m_pChoiceItem->Constraints().push_back(m_strCaption);
    }
}

void CPanelXmlReader::OnReplacement(const CString& strName, const char* szValue)
{
    if (IsName(strName, "SkinIndex"))
        m_strValue = szValue;
    else if (IsName(strName, "Caption"))
        CTWMapToolApp::Get().m_SkinReplacements.emplace(szValue, atoi(m_strValue.c_str()));
}

void CTaskXmlReader::OnAttribute(const char* szElement, const char* szName, const char* szValue)
{
    if (szName && IsName(szElement, "CmdGroup"))
        OnGroup(szName, szValue);
    else if (szName && IsName(szElement, "CmdNode"))
        OnLink(szName, szValue);
}

void CTaskXmlReader::OnGroup(const CString& strName, const char* szValue)
{
    constexpr UINT nFirstID = 5000;
    if (IsName(strName, "Caption")) {
        m_pGroup = m_Panel.AddGroup(nFirstID, szValue);
        m_pGroup->SetTooltip(szValue);
    }
    if (!m_pGroup)
        return;
    if (IsName(strName, "Tooltip"))
        m_pGroup->SetTooltip(szValue);
    else if (IsName(strName, "Type") && IsName(szValue, "Special"))
        m_pGroup->SetSpecial();
    else if (IsName(strName, "Id"))
        m_pGroup->SetID(UINT(atoi(szValue)));
    else if (IsName(strName, "Icon"))
        m_pGroup->SetIcon(atoi(szValue));
}

void CTaskXmlReader::OnLink(const CString& strName, const char* szValue)
{
    constexpr int nIcon = 6;
    if (IsName(strName, "Id") && m_pGroup)
        m_pLink = m_pGroup->AddLink(UINT(atoi(szValue)), "", nIcon);
    if (!m_pLink)
        return;
    if (IsName(strName, "Caption"))
        m_pLink->SetCaption(szValue);
    else if (IsName(strName, "Tooltip"))
        m_pLink->SetTooltip(szValue);
    else if (IsName(strName, "Icon"))
        m_pLink->SetIcon(atoi(szValue));
}
