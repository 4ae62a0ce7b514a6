#pragma once
#include "PaneForm.h"

class CFXPropertyItem;
class CFXPropertyPage;

/// Shows one property page of an effect object or element, and hands the user's changes to it.
class CPropertiesPaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CPropertiesPaneView();

private:
    void SetUp() override;
    LRESULT OnShowPage(WPARAM pPage, LPARAM lKeep);
    LRESULT OnSetValue(WPARAM nItem, LPARAM lValue);
    LRESULT OnEnableItem(WPARAM nItem, LPARAM bEnable);
    LRESULT OnGridNotify(WPARAM nCode, LPARAM lItem);

    CXTPPropertyGridItem* FindGridItem(int nItem) const;
    void ReadItem(CFXPropertyItem& item, const CXTPPropertyGridItem& gridItem) const;

    CXTPPropertyGrid m_Grid;
    CFXPropertyPage* m_pPage = nullptr;   // owned by its host
};
