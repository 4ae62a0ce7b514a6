#pragma once

#include "TwUiMerge.h"
#include "wintypes.h"

#include <map>
#include <string>
#include <vector>

/// A named piece of a texture page, in texels.
struct TwUiUV
{
    int nID;
    std::string Name;
    int left, top, right, bottom;
    int nTexture;   // the page's slot; -1: it could not be loaded
};

/// The pictures of the interface: texture pages, named by their texture slot, and the pieces of each. A piece's id is its page's
/// unit x 1000 and a number up to 999. Kept in Menu\TwUiUVList.txt.
class TwUiUVManager
{
public:
    TwUiUVManager() = default;
    TwUiUVManager(const TwUiUVManager&) = delete;
    TwUiUVManager& operator=(const TwUiUVManager&) = delete;

    bool Load(bool bPictures = true);
    bool Save();   // with the header TwUiUVID.h
    /// The pages and pieces of another one, without their pictures, if its file is chosen.
    void Take(const TwUiUVManager& other, const TwUiFileChoice& isChosen);
    /// See TwUiMergeTable. A new page that gets another number takes its pieces along; one of which the user gives up all goes, too.
    std::map<int, int> Merge(const TwUiUVManager& base, const TwUiUVManager& now, const TwUiMergeChoice& choice);
    void Clear();   // releases the textures; to be called while the kernel exists
    /// Takes in pictures of the list that were missing when it was read.
    void LoadMissingPictures();
    /// Pictures that each language has for itself become those of the chosen one, where it has them.
    void UpdateLanguage();

    const TwUiUV* FindUV(int nID) const;   // null: unknown
    bool HasUV(int nID) const { return FindUV(nID) != nullptr; }
    bool HasUVName(const char* szName) const;
    const std::vector<TwUiUV>* GetUVList(int nSlot) const;   // null: no such page

    int AddTexture(const char* szPath, bool bLocal);   // slot; -1: failed, or there is such a page
    bool DeleteTexture(int nSlot);
    bool SelectTexture(int nSlot);
    int GetTextureIDByIndex(int i) const;   // of those whose picture is there; -1: no such page
    const char* GetTextureName(int nSlot) const;
    void SetTextureName(int nSlot, const char* szName);
    bool HasTextureName(const char* szName) const;
    int GetTextureUnit(int nSlot) const;
    bool GetTextureLocal(int nSlot) const;
    SIZE GetCurTextureSize() const;

    // Pieces of the current page; -1: none
    int UVFromPoint(int u, int v) const;
    bool SelectUV(int nID);   // -1: none
    int AddUV(int nLeft, int nTop, int nRight, int nBottom);
    bool DeleteUV(int nID);
    bool SetUVName(int nID, const char* szName);
    bool SetUVRect(int nID, int nLeft, int nTop, int nRight, int nBottom);

    // A rubber band on the page
    void SetDragRect(bool bBegin, POINT point);
    void UpdateDragRect(POINT point) { m_ptDragEnd = point; }
    int AddUVFromDragRect();   // in add mode 2

    int m_nSelectedUV = -1;
    int m_nCurTexture = -1;
    bool m_bDragging = false;
    POINT m_ptDragStart{};
    POINT m_ptDragEnd{};
    int m_nAddMode = 0;   // 0 pointer, 1 and 2 add pieces: half by itself, by hand
    bool m_bShowUVRect = true;
    bool m_bShowUVID = true;

private:
    struct Page
    {
        int nTexture;
        std::string FileName;
        std::string Name;
        int nUnit;
        bool bLocal;
        std::vector<TwUiUV> UVs;
    };

    const Page* FindPage(int nSlot) const;
    Page* FindPage(int nSlot) { return const_cast<Page*>(static_cast<const TwUiUVManager*>(this)->FindPage(nSlot)); }
    Page* FindPageOfUV(int nID);
    static void LoadPicture(Page& page);   // keeps the old one when there is none
    struct PageRow;
    struct PieceRow;
    void GetRows(std::vector<PageRow>& pages, std::vector<PieceRow>& pieces) const;
    void SetRows(const std::vector<PageRow>& pages, const std::vector<PieceRow>& pieces);
    std::string FormatList() const;
    std::string FormatHeader() const;

    std::vector<Page> m_Pages;
};

extern TwUiUVManager g_UiUV;
