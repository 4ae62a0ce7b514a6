#include "WindowTools.h"
#include "PropertySource.h"
#include "TwUiClassIDManager.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiSystem.h"
#include "TwUiTableFile.h"
#include "resource.h"
#include <algorithm>

const char* GetClassName(const TwUiWindow& window)
{
    const char* szName = g_UiClassID.GetName(window.m_hClass);
    return szName ? szName : "";
}

int GetTypeIcon(int nType)
{
    constexpr int icons[] = {ICON_LAYER, ICON_BUTTON, ICON_LIST_BOX, ICON_LIST_CONTROL, ICON_TEXT, ICON_IMAGE, ICON_SLIDER, ICON_BUTTON};
    return nType >= 0 && nType < int(std::size(icons)) ? icons[nType] : 0;
}

bool CheckHeaderName(const std::string& name, const char* szHeader)
{
    if (TwUiIsDefineName(name))
        return true;
    ShowWarning('"' + name + "\" cannot stand in " + szHeader + ".\n" +
                "A name has letters A to Z, digits and _,\nbegins with no digit, and is no word of C++.");
    return false;
}

void FitRows(TwUiWindow& window)
{
    if (auto* pBox = dynamic_cast<TwUiListBox*>(&window)) {
        pBox->m_nItemWidth = pBox->m_nWidth;
        pBox->SetLine(pBox->m_nLine);
    } else if (auto* pList = dynamic_cast<TwUiListCtrl*>(&window)) {
        pList->SetColumn(pList->m_nColumn);
        pList->SetLine(pList->m_nLine);
    }
}

void UpdateTexts()
{
    const auto update = [](TwUiWindow* pWindow) {
        pWindow->SetText(nullptr);   // stays empty when the table no longer has the text
        pWindow->SetTextID(pWindow->m_nTextID);
    };
    for (TwUiWindow* pLayer : TwUiSystem::GetInstance()->m_windows) {
        update(pLayer);
        std::for_each(pLayer->m_children.begin(), pLayer->m_children.end(), update);
    }
}
