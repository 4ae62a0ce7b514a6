/*
 * Keeps the texture pages with their named rectangles, reads them from a text list and writes them
 * back together with a header of ids. While running, a page is found by its texture slot; in the
 * files and in the ids of its pieces it is known by its unit. A page holds one reference to its
 * texture and each piece repeats the slot, so whatever changes a page's slot must change its
 * pieces too. Merge flattens the pages to rows, merges those and builds the pages anew. Slot -1
 * marks a page without a picture.
 */
#include "TwUiUVManager.h"

#include "TwUiPicture.h"
#include "TwUiTableFile.h"
#include "tpGrammer.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>
#include <utility>

TwUiUVManager g_UiUV;

namespace {

constexpr int UNIT_SIZE = 1000;   // ids of a page
constexpr int MAX_UNIT = 1000000;
constexpr int MAX_TEXEL = 100000;

// Asks for the kernel before using it, so pages can also be dropped when there is none. Pages
// without a picture hold no reference and are passed over.
void ReleasePage(int nTexture)
{
    if (nTexture != -1 && CTwKernel::HasInstance())
        Kernel().ReleaseTexture(nTexture);
}

std::string GetListPath() { return TwUiGetMenuPath("TwUiUVList.txt"); }

// A local picture goes through MakeDataPath first, which puts the chosen language into the path:
// with English, Interface\KOR\Title_KOR.dds becomes Interface\ENG\Title_ENG.dds. The temporary
// string lives until the call has returned.
int LoadPage(const char* szFile, bool bLocal) { return TwUiLoadPicture(bLocal ? MakeDataPath(szFile, true).c_str() : szFile); }

std::string Name(const std::string& text) { return '"' + tpGrammer::Quote(text.c_str()) + '"'; }

}

// Leaves the selected piece and the current slot as they are; Load resets both itself.
void TwUiUVManager::Clear()
{
    for (const Page& page : m_Pages)
        ReleasePage(page.nTexture);
    m_Pages.clear();
}

void TwUiUVManager::Take(const TwUiUVManager& other, const TwUiFileChoice& isChosen)
{
    if (!isChosen(GetListPath()))
        return;
    Clear();
    m_Pages = other.m_Pages;
    for (Page& page : m_Pages) {
        // The references belong to the other manager. With its slots copied, both would release
        // the same textures; at -1, LoadMissingPictures can fetch references of our own.
        page.nTexture = -1;
        for (TwUiUV& uv : page.UVs)
            uv.nTexture = -1;
    }
}

// Reads the list from the start of the file. At text that fits no pattern it marks the file as
// damaged and returns false; the pages read up to there stay. Afterwards the last page read is the
// current one, and its last piece, if it has one, is selected.
bool TwUiUVManager::Load(bool bPictures)
{
    Clear();
    m_nSelectedUV = m_nCurTexture = -1;
    const std::string path = GetListPath();
    constexpr int nPage = 980, nPiece = 981, nShortPage = 982;
    tpGrammer grammar;
    grammar.AddPattern(nPage, "Set_TexFileName=%s\nSet_Texture=%s\nSet_TexUnit=%d\nSet_Local=%d");
    grammar.AddPattern(nPiece, "ID=%d,NAME=%s\nUV=%d,%d,%d,%d");
    grammar.AddPattern(nShortPage, "Set_Texture=%s\nSet_TexUnit=%d");   // the text names the file
    // The second argument is the folder with its closing backslash. In a path without one, npos +
    // 1 wraps to 0 and the folder is empty.
    grammar.LoadFile(path.c_str(), path.substr(0, path.rfind('\\') + 1).c_str());
    const auto addPage = [&](const char* szFile, const char* szName, int nUnit, bool bLocal) {
        int nTexture = bPictures ? LoadPage(szFile, bLocal) : -1;
        if (nTexture == -1 && bLocal && bPictures)
            nTexture = LoadPage(szFile, false);   // rather another language's than none
        // The limit on the unit keeps ids within an int: 1000000 x 1000 + 999 is still below
        // 2147483647.
        m_Pages.push_back({nTexture, szFile, szName, std::clamp(nUnit, 0, MAX_UNIT), bLocal, {}});
        m_nSelectedUV = -1;
        m_nCurTexture = nTexture;
    };
    while (const int nPattern = grammar.NextPattern()) {
        if (nPattern == nPage) {
            addPage(grammar.GetParam(0), grammar.GetParam(1), grammar.GetInt(2), grammar.GetInt(3) != 0);
        } else if (nPattern == nShortPage) {
            addPage(grammar.GetParam(0), grammar.GetParam(0), grammar.GetInt(1), false);
        } else if (nPattern == -1) {
            grammar.SetDamaged();
            return false;
        } else if (!m_Pages.empty()) {
            // A piece ahead of the first page does not get here and is dropped, since no page
            // could take it.
            m_nSelectedUV = grammar.GetInt(0);
            // Parameters 0 and 1 are the id and the name, so the edges start at 2. An edge of
            // 250000 is cut to 100000.
            int edges[4];
            for (int i = 0; i < 4; ++i)
                edges[i] = std::clamp(grammar.GetInt(2 + i), -MAX_TEXEL, MAX_TEXEL);
            Page& page = m_Pages.back();
            page.UVs.push_back({m_nSelectedUV, grammar.GetParam(1), edges[0], edges[1], edges[2], edges[3], page.nTexture});
        }
    }
    return true;
}

// Merging

struct TwUiUVManager::PageRow
{
    int nID;   // its unit
    std::string FileName, Name;
    bool bLocal;
    bool operator==(const PageRow&) const = default;
};

// A piece without its texture slot; SetRows fills that in again from the page with the same unit.
struct TwUiUVManager::PieceRow
{
    int nID;
    int nUnit;   // of the page that has it
    std::string Name;
    int left, top, right, bottom;
    bool operator==(const PieceRow&) const = default;
};

// Appends without emptying the vectors, so Merge hands in fresh ones.
void TwUiUVManager::GetRows(std::vector<PageRow>& pages, std::vector<PieceRow>& pieces) const
{
    for (const Page& page : m_Pages) {
        pages.push_back({page.nUnit, page.FileName, page.Name, page.bLocal});
        for (const TwUiUV& uv : page.UVs)
            pieces.push_back({uv.nID, page.nUnit, uv.Name, uv.left, uv.top, uv.right, uv.bottom});
    }
}

/// Pages that were there keep their pictures.
void TwUiUVManager::SetRows(const std::vector<PageRow>& pages, const std::vector<PieceRow>& pieces)
{
    // The old pages are set aside first, so that their textures can pass to the new ones without
    // being released and loaded again.
    std::vector<Page> old = std::exchange(m_Pages, {});
    for (const PageRow& row : pages) {
        const auto same = std::find_if(old.begin(), old.end(), [&](const Page& page) {
            return page.nTexture != -1 && page.FileName == row.FileName && page.bLocal == row.bLocal;
        });
        // Taking the slot leaves -1 behind. A second row with the same file then cannot claim the
        // same reference, and the release below meets just the slots that nobody took.
        const int nTexture = same == old.end() ? -1 : std::exchange(same->nTexture, -1);
        m_Pages.push_back({nTexture, row.FileName, row.Name, row.nID, row.bLocal, {}});
    }
    for (const Page& page : old)
        ReleasePage(page.nTexture);
    // A piece goes to the first page with its unit; one whose unit has no page is dropped.
    for (const PieceRow& row : pieces)
        for (Page& page : m_Pages)
            if (page.nUnit == row.nUnit) {
                page.UVs.push_back({row.nID, row.Name, row.left, row.top, row.right, row.bottom, page.nTexture});
                break;
            }
}

// Merges the pages first, because a piece's id depends on the unit of its page, and then the
// pieces. The result maps old piece ids to new ones, for whoever refers to pieces by id.
std::map<int, int> TwUiUVManager::Merge(const TwUiUVManager& base, const TwUiUVManager& now, const TwUiMergeChoice& choice)
{
    std::vector<PageRow> pages, basePages, nowPages;
    std::vector<PieceRow> pieces, basePieces, nowPieces;
    GetRows(pages, pieces);
    base.GetRows(basePages, basePieces);
    now.GetRows(nowPages, nowPieces);

    // Stands in for the first part of the user's choice: for pages it answers yes to any unit, and
    // takesTheirs alone is passed on from choice.
    const auto always = [](int) { return true; };
    const std::map<int, int> movedPages =
        TwUiMergeTable<PageRow>({{pages, basePages, nowPages}}, MAX_UNIT, &PageRow::Name, {always, choice.takesTheirs});
    std::map<int, int> moved;
    for (PieceRow& piece : pieces) {
        const auto page = movedPages.find(piece.nUnit);
        if (page == movedPages.end())
            continue;
        // The number within the page is kept: when page 3 becomes 7, piece 3012 becomes 7012. This
        // must be done before the pieces are merged, so that they go in under their new ids.
        const int nNew = page->second * UNIT_SIZE + piece.nID % UNIT_SIZE;
        moved[piece.nID] = nNew;
        piece.nID = nNew;
        piece.nUnit = page->second;
    }
    const TwUiSides<PieceRow> sides = {pieces, basePieces, nowPieces};
    // The map's merge adds keys that are not there yet; an id already moved along with its page
    // keeps that entry.
    moved.merge(TwUiMergeTable<PieceRow>({sides}, UNIT_SIZE, &PieceRow::Name, choice));
    TwUiPartTwins<PieceRow>(sides, &PieceRow::Name);
    const auto has = [](const std::vector<PageRow>& rows, const PageRow& page) {
        return std::any_of(rows.begin(), rows.end(), [&](const PageRow& other) { return other.nID == page.nID; });
    };
    // Tells a page that lost its pieces from one that had none in the base: the latter is not
    // removed below.
    const auto hasPieces = [](const std::vector<PieceRow>& rows, const PageRow& page) {
        return std::any_of(rows.begin(), rows.end(), [&](const PieceRow& piece) { return piece.nUnit == page.nID; });
    };
    // A page goes with its last piece, and comes back with a new one.
    std::erase_if(pages,
                  [&](const PageRow& page) { return !has(nowPages, page) && hasPieces(basePieces, page) && !hasPieces(pieces, page); });
    // The loop walks nowPages, so pages may grow meanwhile, and the test sees rows just added,
    // which keeps a unit from coming in twice.
    std::copy_if(nowPages.begin(), nowPages.end(), std::back_inserter(pages),
                 [&](const PageRow& page) { return !has(pages, page) && hasPieces(pieces, page); });
    // The selection follows its piece to the new id.
    if (const auto selected = moved.find(m_nSelectedUV); selected != moved.end())
        m_nSelectedUV = selected->second;
    SetRows(pages, pieces);
    LoadMissingPictures();
    return moved;
}

void TwUiUVManager::LoadPicture(Page& page)
{
    const int nTexture = LoadPage(page.FileName.c_str(), page.bLocal);
    if (nTexture == -1)
        return;
    // Released after the new picture is loaded: if both are the same texture, its count does not
    // drop to zero in between.
    ReleasePage(page.nTexture);
    page.nTexture = nTexture;
    for (TwUiUV& uv : page.UVs)
        uv.nTexture = nTexture;
}

void TwUiUVManager::LoadMissingPictures()
{
    for (Page& page : m_Pages)
        if (page.nTexture == -1)
            LoadPicture(page);
}

void TwUiUVManager::UpdateLanguage()
{
    for (Page& page : m_Pages)
        if (page.bLocal)
            LoadPicture(page);
}

// Order and keywords have to fit the patterns for pages and pieces in Load, or the list cannot be
// read back. The local flag is written as 1 or 0.
std::string TwUiUVManager::FormatList() const
{
    const std::string line = "//" + std::string(36, '-') + '\n';
    std::string text;
    for (const Page& page : m_Pages) {
        text += '\n' + line + "Set_TexFileName = " + Name(page.FileName) + "\nSet_Texture = " + Name(page.Name) +
                "\nSet_TexUnit = " + std::to_string(page.nUnit) + "\nSet_Local = " + std::to_string(page.bLocal) + '\n' + line;
        for (const TwUiUV& uv : page.UVs) {
            text += "ID = " + std::to_string(uv.nID) + ", Name = " + Name(uv.Name) + "\nUV = " + std::to_string(uv.left) + ", " +
                    std::to_string(uv.top) + ", " + std::to_string(uv.right) + ", " + std::to_string(uv.bottom) + '\n';
        }
    }
    return text;
}

// Page names and piece names end up as defines in one header. That is why AddTexture and AddUV
// look for a free name among both kinds.
std::string TwUiUVManager::FormatHeader() const
{
    const std::string line = "//" + std::string(45, '-') + '\n';
    std::string text = line + "//define Texture Id\n";
    for (const Page& page : m_Pages)
        text += TwUiDefineLine(page.Name, std::to_string(page.nUnit));
    text += "\n\n" + line + "//define UV Info\n";
    for (const Page& page : m_Pages) {
        text += "// " + page.Name + '\n';
        for (const TwUiUV& uv : page.UVs)
            text += TwUiDefineLine(uv.Name, std::to_string(uv.nID));
    }
    return text;
}

// Sorts the pages themselves, not a copy, so indices for GetTextureIDByIndex and pointers to pages
// may mean something else afterwards. Pages of equal unit keep their order. If the list cannot be
// written, the header is not tried.
bool TwUiUVManager::Save()
{
    std::stable_sort(m_Pages.begin(), m_Pages.end(), [](const Page& a, const Page& b) { return a.nUnit < b.nUnit; });
    return TwUiSaveTable(GetListPath(), FormatList()) && TwUiSaveTable(TwUiGetMenuPath("TwUiUVID.h"), FormatHeader());
}

const TwUiUVManager::Page* TwUiUVManager::FindPage(int nSlot) const
{
    const auto found = std::find_if(m_Pages.begin(), m_Pages.end(), [=](const Page& page) { return page.nTexture == nSlot; });
    // Pages without a picture have slot -1 too, so without this test a search for -1 would return
    // one of them.
    return nSlot == -1 || found == m_Pages.end() ? nullptr : &*found;
}

/// Finds a piece by its id: first in the page that the id names, then in all of them.
const TwUiUV* TwUiUVManager::FindUV(int nID) const
{
    const auto findIn = [=](const Page& page) -> const TwUiUV* {
        const auto found = std::find_if(page.UVs.begin(), page.UVs.end(), [=](const TwUiUV& uv) { return uv.nID == nID; });
        return found == page.UVs.end() ? nullptr : &*found;
    };
    // Division rounds towards zero, so -5 / 1000 would otherwise name page 0.
    if (nID < 0)
        return nullptr;
    // The first round looks in the page of the id's unit, 3 for 3012; the second also finds pieces
    // whose id does not fit their page. If an id occurs twice, the one in its own page wins.
    for (const bool bOwnPage : {true, false})
        for (const Page& page : m_Pages)
            if (!bOwnPage || page.nUnit == nID / UNIT_SIZE)
                if (const TwUiUV* pUV = findIn(page))
                    return pUV;
    return nullptr;
}

bool TwUiUVManager::HasUVName(const char* szName) const
{
    return std::any_of(m_Pages.begin(), m_Pages.end(), [=](const Page& page) {
        return std::any_of(page.UVs.begin(), page.UVs.end(), [=](const TwUiUV& uv) { return uv.Name == szName; });
    });
}

// The pointer leads into the page itself and holds until pages are added, removed or sorted.
const std::vector<TwUiUV>* TwUiUVManager::GetUVList(int nSlot) const
{
    const Page* pPage = FindPage(nSlot);
    return pPage ? &pPage->UVs : nullptr;
}

int TwUiUVManager::AddTexture(const char* szPath, bool bLocal)
{
    const std::string path = MakeDataPath(szPath, bLocal);
    const int nTexture = TwUiLoadPicture(path.c_str());
    if (nTexture == -1)
        return -1;
    if (Page* pPage = FindPage(nTexture)) {
        // The page already has its reference to this texture, so the one just loaded is given
        // back.
        ReleasePage(nTexture);
        const auto liesOutside = [](const std::string& file) { return file.find(':') != file.npos; };
        // A colon means a full path with a drive. A page from D:\a.dds accepts the same picture
        // under Interface\a.dds and takes over that path; any other pairing counts as a page that
        // exists already.
        if (!liesOutside(pPage->FileName) || liesOutside(path))
            return -1;
        pPage->FileName = path;   // copied to where all find it, with the pieces that it has
        pPage->bLocal = bLocal;
        return m_nCurTexture = nTexture;
    }
    // The lowest free unit: with 0, 1 and 3 in use the new page gets 2.
    int nUnit = 0;
    while (std::any_of(m_Pages.begin(), m_Pages.end(), [&](const Page& page) { return page.nUnit == nUnit; }))
        ++nUnit;
    const std::string name = TwUiMakeFreeName("_TEX_UNIT_" + std::to_string(nTexture),
                                              [this](const char* szName) { return HasUVName(szName) || HasTextureName(szName); });
    m_Pages.push_back({nTexture, path, name, nUnit, bLocal, {}});
    m_nCurTexture = nTexture;
    m_nSelectedUV = -1;
    return nTexture;
}

bool TwUiUVManager::DeleteTexture(int nSlot)
{
    const Page* pPage = FindPage(nSlot);
    if (!pPage)
        return false;
    // The pointer's distance from the start is the page's index. After the erase pPage no longer
    // means this page, so the release goes by nSlot.
    m_Pages.erase(m_Pages.begin() + (pPage - m_Pages.data()));
    ReleasePage(nSlot);
    m_nCurTexture = m_nSelectedUV = -1;
    return true;
}

bool TwUiUVManager::SelectTexture(int nSlot)
{
    if (!FindPage(nSlot))
        return false;
    m_nCurTexture = nSlot;
    return true;
}

int TwUiUVManager::GetTextureIDByIndex(int i) const
{
    for (const Page& page : m_Pages)
        if (page.nTexture != -1 && i-- == 0)
            return page.nTexture;
    return -1;
}

const char* TwUiUVManager::GetTextureName(int nSlot) const
{
    const Page* pPage = FindPage(nSlot);
    return pPage ? pPage->Name.c_str() : nullptr;
}

void TwUiUVManager::SetTextureName(int nSlot, const char* szName)
{
    if (Page* pPage = FindPage(nSlot))
        pPage->Name = szName;
}

bool TwUiUVManager::HasTextureName(const char* szName) const
{
    return std::any_of(m_Pages.begin(), m_Pages.end(), [=](const Page& page) { return page.Name == szName; });
}

int TwUiUVManager::GetTextureUnit(int nSlot) const
{
    const Page* pPage = FindPage(nSlot);
    return pPage ? pPage->nUnit : -1;
}

bool TwUiUVManager::GetTextureLocal(int nSlot) const
{
    const Page* pPage = FindPage(nSlot);
    return pPage && pPage->bLocal;
}

SIZE TwUiUVManager::GetCurTextureSize() const
{
    // There is no texture to ask the kernel about.
    if (m_nCurTexture == -1)
        return {0, 0};
    const TwTextureInfo info = Kernel().GetTextureInfo(m_nCurTexture);
    return {info.nWidth, info.nHeight};
}

// All four edges belong to the piece, and the first match in list order wins. Where pieces span 0
// to 64 and 64 to 128, u = 64 gives the one listed first.
int TwUiUVManager::UVFromPoint(int u, int v) const
{
    if (const Page* pPage = FindPage(m_nCurTexture))
        for (const TwUiUV& uv : pPage->UVs)
            if (u >= uv.left && u <= uv.right && v >= uv.top && v <= uv.bottom)
                return uv.nID;
    return -1;
}

bool TwUiUVManager::SelectUV(int nID)
{
    if (nID != -1 && !HasUV(nID))
        return false;
    m_nSelectedUV = nID;
    return true;
}

int TwUiUVManager::AddUV(int nLeft, int nTop, int nRight, int nBottom)
{
    Page* pPage = FindPage(m_nCurTexture);
    if (!pPage)
        return -1;
    const int nFirst = pPage->nUnit * UNIT_SIZE;
    int nID = nFirst;
    while (std::any_of(pPage->UVs.begin(), pPage->UVs.end(), [&](const TwUiUV& uv) { return uv.nID == nID; }))
        ++nID;
    // Page 3 has the ids 3000 to 3999. When these are taken the search arrives at 4000, where the
    // next page begins, and nothing is added.
    if (nID == nFirst + UNIT_SIZE)
        return -1;
    const std::string name =
        TwUiMakeFreeName("_UV_" + std::to_string(nID), [this](const char* szName) { return HasUVName(szName) || HasTextureName(szName); });
    pPage->UVs.push_back({nID, name, nLeft, nTop, nRight, nBottom, m_nCurTexture});
    return nID;
}

// Goes by the piece's address, not its id, because FindUV may find it in a page of another unit.
// Empty pages are skipped, and for an unknown id the result is null.
TwUiUVManager::Page* TwUiUVManager::FindPageOfUV(int nID)
{
    const TwUiUV* pUV = FindUV(nID);
    for (Page& page : m_Pages)
        if (!page.UVs.empty() && pUV >= page.UVs.data() && pUV < page.UVs.data() + page.UVs.size())
            return &page;
    return nullptr;
}

bool TwUiUVManager::DeleteUV(int nID)
{
    Page* pPage = FindPageOfUV(nID);
    if (!pPage)
        return false;
    pPage->UVs.erase(pPage->UVs.begin() + (FindUV(nID) - pPage->UVs.data()));
    if (m_nSelectedUV == nID)
        m_nSelectedUV = -1;
    return true;
}

bool TwUiUVManager::SetUVName(int nID, const char* szName)
{
    const TwUiUV* pUV = FindUV(nID);
    // The cast is allowed because the piece lies in this object's own vector and this method is
    // not const.
    if (pUV)
        const_cast<TwUiUV*>(pUV)->Name = szName;
    return pUV;
}

// The edges are stored as given; UVFromPoint can hit the piece only if left <= right and top <=
// bottom.
bool TwUiUVManager::SetUVRect(int nID, int nLeft, int nTop, int nRight, int nBottom)
{
    auto* pUV = const_cast<TwUiUV*>(FindUV(nID));
    if (!pUV)
        return false;
    pUV->left = nLeft;
    pUV->top = nTop;
    pUV->right = nRight;
    pUV->bottom = nBottom;
    return true;
}

// Ending the drag sets both corners to 0, so AddUVFromDragRect has to be called before that.
void TwUiUVManager::SetDragRect(bool bBegin, POINT point)
{
    m_bDragging = bBegin;
    m_ptDragStart = m_ptDragEnd = bBegin ? point : POINT{0, 0};
}

int TwUiUVManager::AddUVFromDragRect()
{
    constexpr int nAddByHand = 2;
    if (m_nAddMode != nAddByHand)
        return -1;
    // Puts the corners in order, whichever way the band was drawn: from 80,50 to 20,10 gives left
    // 20, top 10, right 80, bottom 50.
    const auto [nLeft, nRight] = std::minmax(m_ptDragStart.x, m_ptDragEnd.x);
    const auto [nTop, nBottom] = std::minmax(m_ptDragStart.y, m_ptDragEnd.y);
    const bool bClick = nLeft == nRight || nTop == nBottom;   // nobody would see the piece
    return bClick ? -1 : AddUV(nLeft, nTop, nRight, nBottom);
}
