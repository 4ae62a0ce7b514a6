#include "TWBillboards.h"

#include "Parser.h"
#include "TokenArray.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "winfile.h"

#include <algorithm>

std::vector<TWBillboardPage> ReadBillboardPages(const std::string& folder)
{
    std::vector<TWBillboardPage> pages;
    CParser parser;
    CTokenList list;
    CTokenArray tokens;
    parser.Initialize(true);
    if (!TwAssert(parser.ParseFile(folder.c_str(), "BillboardGrassInfo.bif", list), "Cannot found BillboardGrassInfo File."))
        return pages;
    for (tokens.Build(list); !tokens.IsEnd(); tokens.Next()) {
        TWBillboardPage& page = pages.emplace_back();
        page.strTexture = tokens.GetString();
        tokens.Next();
        for (int i = tokens.GetInteger(); i > 0 && !tokens.IsEnd(); --i) {
            TW_BILLBOARD_ITEM& item = page.Items.emplace_back();
            item.nId = tokens.Next().GetInteger();
            for (float* p : {&item.fLeft, &item.fTop, &item.fRight, &item.fBottom})
                *p = tokens.Next().GetReal();
        }
    }
    return pages;
}

const TWBillboardPage* FindBillboardPage(const std::vector<TWBillboardPage>& pages, const char* szTexture)
{
    const auto found = std::find_if(pages.begin(), pages.end(), [=](const TWBillboardPage& page) {
        return szTexture && _stricmp(page.strTexture.c_str(), szTexture) == 0;
    });
    return found == pages.end() ? nullptr : &*found;
}

void UseBillboardPage(const TWHeightMap& map, const TWBillboardPage* pPage)
{
    CTwBillboardMgr* pManager = Kernel().GetBillboardMgr();
    if (!pManager)
        return;
    pManager->Release();
    if (pPage)
        pManager->Initialize(float(map.nCellsX) * MAP_CELL_SIZE, float(map.nCellsZ) * MAP_CELL_SIZE, pPage->strTexture.c_str(),
                             int(pPage->Items.size()), pPage->Items.data());
}

void PlantBillboards(const std::vector<TWMapProp>& billboards)
{
    constexpr float fWidth = 110, fHeight = 90;
    CTwBillboardMgr* pManager = Kernel().GetBillboardMgr();
    if (!pManager)
        return;
    for (int nRow = 0; nRow < pManager->GetZoneRows(); ++nRow)
        for (int nColumn = 0; nColumn < pManager->GetZoneColumns(); ++nColumn)
            pManager->ClearZone(nColumn, nRow);
    for (const TWMapProp& billboard : billboards)
        pManager->AddZoneBillboard(billboard.x, billboard.y, billboard.z, fWidth, fHeight, billboard.nTypeID);
    pManager->BuildAllZones();
}
