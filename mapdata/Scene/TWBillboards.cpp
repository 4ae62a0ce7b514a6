#include "TWBillboards.h"

#include "Parser.h"
#include "TWMapReport.h"
#include "TokenArray.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>

/// Moves the cursor behind the page. false: something else stands there.
static bool ReadPage(CTokenArray& tokens, TWBillboardPage& page)
{
    const CToken &texture = tokens.GetToken(), &count = tokens.Next();
    if (!texture.IsString() || !count.IsInteger())
        return false;
    page.strTexture = texture.GetString();
    for (int i = count.GetInteger(); i > 0; --i) {
        TW_BILLBOARD_ITEM& item = page.Items.emplace_back();
        if (!tokens.Next().IsInteger())
            return false;
        item.nId = tokens.GetInteger();
        for (float* p : {&item.fLeft, &item.fTop, &item.fRight, &item.fBottom}) {
            if (tokens.Next().GetType() != CToken::REAL)
                return false;
            *p = tokens.GetReal();
        }
    }
    tokens.Next();
    return true;
}

std::vector<TWBillboardPage> ReadBillboardPages(const std::string& folder)
{
    std::vector<TWBillboardPage> pages;
    CParser parser;
    CTokenList list;
    CTokenArray tokens;
    parser.Initialize(true);
    if (!TwAssert(parser.ParseFile(folder.c_str(), "BillboardGrassInfo.bif", list), "Cannot found BillboardGrassInfo File."))
        return pages;
    tokens.Build(list);
    while (!tokens.IsEnd())
        if (!ReadPage(tokens, pages.emplace_back())) {
            MapReport("%sBillboardGrassInfo.bif is damaged.", folder.c_str());
            pages.pop_back();
            break;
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
