/*
 * Shows the parameters of one function call in a grid and takes over what the user enters.
 * Numbers, vectors and booleans are bound to the data by pointer, while reals, characters and
 * texts are copied back in OnGridNotify. Items find their parameter by an ID that is its index in
 * m_Parameters. The function shown belongs to others, so UM_SHOW_PARAMETERS with null has to
 * arrive before it is deleted.
 */
#include "PropertyPaneView.h"
#include "AIToolData.h"
#include "CustomItems.h"
#include "PropertyGridItemVector.h"
#include "QmParamVariable.h"
#include "resource.h"

#include <algorithm>

const MsgMap& CPropertyPaneView::Map()
{
    static const MsgMap map{CPaneForm::Map,
                            {Message<&CPropertyPaneView::OnShowParameters>(UM_SHOW_PARAMETERS),
                             Message<&CPropertyPaneView::OnGridNotify>(XTPWM_PROPERTYGRID_NOTIFY)}};
    return map;
}

CPropertyPaneView::CPropertyPaneView() : CPaneForm(IDD_PROPERTY, IDC_PROPERTY_GRID) {}

void CPropertyPaneView::SetUp()
{
    RECT client;
    GetClientRect(&client);
    m_Grid.Create(client, this, IDC_PROPERTY_GRID);
    m_Grid.SetCustomColors(0xC8C8C8, 0x000000, 0xBDD2B6, 0xE9F3F7, 0x000000, ::GetSysColor(COLOR_GRAYTEXT));
}

static CXTPPropertyGridItem* MakeItem(const char* szCaption, CAIParamData& value)
{
    switch (value.GetType()) {
    case ScriptType::INT:
        // The grid keeps this address, so m_Parameters must not be reallocated while its items
        // exist.
        return new CXTPPropertyGridItemNumber(szCaption, value.m_nValue, &value.m_nValue);
    case ScriptType::FLOAT:
        return new CCustomItemReal(szCaption, value.Format().c_str());
    case ScriptType::CHAR:
    case ScriptType::STRING:
        return new CXTPPropertyGridItem(szCaption, value.Format().c_str());
    case ScriptType::VECTOR:
        return new CXTPPropertyGridItemVector(szCaption, value.m_Vector[0], value.m_Vector[1], value.m_Vector[2], value.m_Vector);
    case ScriptType::BOOLEAN:
        return new CXTPPropertyGridItemBool(szCaption, value.m_bValue, &value.m_bValue);
    default:
        // A type without an editor gets no item, and its value stays as it is.
        return nullptr;
    }
}

LRESULT CPropertyPaneView::OnShowParameters(WPARAM pFunction, LPARAM)
{
    m_Grid.EndEdit(true);   // while the call that is shown is still known
    m_Grid.ResetContent();
    m_pFunction = reinterpret_cast<CAIFunctionData*>(pFunction);
    if (!m_pFunction)
        return 0;
    CXTPPropertyGridItem* pCategory = m_Grid.AddCategory("Parameter");
    for (size_t i = 0; i < m_pFunction->m_Parameters.size(); ++i) {
        CAIFunctionData::Parameter& parameter = m_pFunction->m_Parameters[i];
        CXTPPropertyGridItem* pItem = MakeItem(parameter.strDescription.c_str(), parameter.value);
        if (!pItem)
            continue;
        // The index also survives skipped parameters: if the second of three has no editor, the
        // two items have the IDs 0 and 2.
        pItem->SetID(UINT(i));   // two parameters may have the same description
        pCategory->AddChildItem(pItem);
    }
    pCategory->Expand();
    LimitTexts();
    return 0;
}

void CPropertyPaneView::LimitTexts()
{
    // The only category is the one that OnShowParameters adds. This must not run without a
    // function, since both the category and m_pFunction would be missing.
    for (const auto& pItem : m_Grid.GetCategories()[0]->GetChildren()) {
        const CAIFunctionData::Parameter& parameter = m_pFunction->m_Parameters.at(pItem->GetID());
        if (parameter.value.GetType() == ScriptType::CHAR)
            pItem->LimitText(1);
        else if (parameter.value.GetType() == ScriptType::STRING)
            pItem->LimitText(m_pFunction->GetTextLimit(parameter));
    }
}

LRESULT CPropertyPaneView::OnGridNotify(WPARAM nCode, LPARAM lItem)
{
    if (nCode != GRID_VALUE_CHANGED || !m_pFunction)
        return 0;
    auto* pItem = reinterpret_cast<CXTPPropertyGridItem*>(lItem);
    CAIParamData& value = m_pFunction->m_Parameters.at(pItem->GetID()).value;
    CString strText = pItem->GetValue();
    if (value.GetType() == ScriptType::FLOAT) {
        // Text that does not start with a number becomes 0.
        value.m_fValue = float(atof(strText.c_str()));
    } else if (value.GetType() == ScriptType::CHAR) {
        // An empty text gives the zero character.
        value.m_cValue = strText[0];
    } else if (value.GetType() == ScriptType::STRING) {
        std::replace(strText.begin(), strText.end(), '"', '\'');   // as the script will hold it
        // Puts the stored form back into the grid: say "go" is shown as say 'go'.
        pItem->SetValue(strText.c_str());
        value.m_strValue = strText;
    }
    m_pFunction->m_pOwner->SetModified(true);   // the others are bound to their items
    LimitTexts();
    return 0;
}
