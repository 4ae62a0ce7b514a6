#pragma once

#include "TWMapRecords.h"
#include "twbillboardmgr.h"

#include <string>
#include <vector>

/// A texture of billboards, and where each kind stands in it.
struct TWBillboardPage
{
    std::string strTexture;
    std::vector<TW_BILLBOARD_ITEM> Items;
};

/// All that "BillboardGrassInfo.bif" names. The folder ends with a backslash.
std::vector<TWBillboardPage> ReadBillboardPages(const std::string& folder);
/// Null: not known.
const TWBillboardPage* FindBillboardPage(const std::vector<TWBillboardPage>& pages, const char* szTexture);

/// Makes the engine ready for billboards of this page on this map, and drops those before. The kernel is in the data folder.
/// Null: none are drawn.
void UseBillboardPage(const TWHeightMap& map, const TWBillboardPage* pPage);
/// In place of those before.
void PlantBillboards(const std::vector<TWMapProp>& billboards);
