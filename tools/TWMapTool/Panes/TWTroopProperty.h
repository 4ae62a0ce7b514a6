#pragma once
#include "PropertyPane.h"
#include "TWMapRecords.h"

/// The selected troop, path and area, or what new ones begin with.
class CTWTroopProperty : public CTWPropertyPane
{
public:
    CXTPPropertyGridItem* AddItem(const CString& strType, const char* szCaption, UINT nID, const char* szValue) override;
    /// Shows what is selected now.
    void UpdateItems();
    /// New troops and areas begin with the values that the file gives.
    void StoreDefaults();

private:
    void Apply(UINT nID, const GRID_ITEM_VALUE& value) override;
    void ApplyTroopItem(UINT nID, const GRID_ITEM_VALUE& value);
    void StoreTroopItem(TWMapTroop& troop, UINT nID, const GRID_ITEM_VALUE& value);
    void UpdateTroopItems(TWMapTroop& troop);
    void FillAIChoices(const TWMapTroop& troop, UINT nID);
};
