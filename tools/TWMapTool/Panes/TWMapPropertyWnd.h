#pragma once
#include "PropertyPane.h"

/// What the map as a whole consists of, how the brushes work, and the selected prop.
class CTWMapPropertyWnd : public CTWPropertyPane
{
public:
    CXTPPropertyGridItem* AddItem(const CString& strType, const char* szCaption, UINT nID, const char* szValue) override;
    /// Shows the document's value; some ids stand for a group of items. Others do nothing.
    void UpdateItem(UINT nID);
    void UpdateAllItems();
    void UpdateSelectionItems();   // after another selection of props, or a change of it
    /// The document takes over what the file gives to brushes and colours.
    void ApplyStartupItems();

private:
    void Apply(UINT nID, const GRID_ITEM_VALUE& value) override;
    bool ShowsOneOfSeveral() const override;
};
