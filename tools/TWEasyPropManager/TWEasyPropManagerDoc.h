#pragma once
#include "PropPreview.h"
#include "toolkit.h"
#include <map>
#include <set>

/// The numbers by which the game's maps know their props. The maps are read when the first one is asked for.
class CMapNumbers
{
public:
    explicit CMapNumbers(const CString& strStartFolder) : m_strStartFolder(strStartFolder) {}
    bool Contains(int nNumber);

private:
    CString m_strStartFolder;
    std::set<int> m_Numbers;
    bool m_bRead = false;
};

/// The prop skins of the work folder with their values and cells. Its own file is the prop attribute file; the skin lists are
/// read and written by commands of their own, in the order of the prop tree.
class CTWEasyPropManagerDoc : public CDocument
{
public:
    MESSAGE_MAP;
    CTWEasyPropManagerDoc();
    ~CTWEasyPropManagerDoc() override;
    static CTWEasyPropManagerDoc* Get() { return static_cast<CTWEasyPropManagerDoc*>(AfxGetApp()->GetFirstDocument()); }

    bool OnNewDocument() override;
    bool OnOpenDocument(const char* szPath) override;
    bool OnSaveDocument(const char* szPath) override;
    bool SaveModified() override;
    void DeleteContents() override;

    /// Models that came into the folder since it was read. Returns how many.
    int AddNewSkins();
    int GetSkinCount() const { return int(m_Skins.size()); }
    PropSkinInfo* GetSkin(int nIndex) const;   // null: none
    // null: none
    PropSkinInfo* FindSkin(const char* szName, int* pIndex = nullptr) const;   // without regard to case
    PropSkinInfo* FindByBufferIndex(int nBufferIndex) const;
    /// What the skin changes to when it breaks, if a group has it. It gets a number, by which the skin knows it.
    PropSkinInfo* FindBroken(const PropSkinInfo& skin, CMapNumbers& maps);

    // Numbers of the game's prop table, by which maps and linked skins know a prop
    static constexpr int BUFFER_COUNT = 3000;
    /// false: another skin has it already.
    bool RegisterBufferIndex(int nBufferIndex, const CString& strSkin);
    /// If another skin of the tree has the same number, it keeps it.
    void ReleaseBufferIndex(int nBufferIndex);
    void ReleaseAllBufferIndices() { m_BufferMap.clear(); }
    /// Before a skin of the tree takes another number: linked skins follow. false: it keeps its own.
    bool PrepareBufferIndex(const PropSkinInfo& skin, int nNew);
    /// Before skins leave the tree. Asks when something knows them by their numbers.
    bool ConfirmRemoval(const std::vector<int>& skins) const;
    /// In [from, to), or of all when both are 0; -1: none is free. One of the maps' is not, whether or not its prop is here.
    int FindFreeBufferIndex(int nFrom, int nTo, CMapNumbers& maps) const;

    /// Shows a skin of the tree in the preview; -1: none.
    void SelectSkin(int nIndex);
    void SetListModified() { m_bListModified = true; }   // the tree or a value has changed
    void OnLinksChanged();                               // form and list show them again
    bool IsAttrFileLoaded() const { return m_bAttrFileLoaded; }
    const CString& GetStartFolder() const { return m_strStartFolder; }

    CPropPreview& GetPreview() { return m_Preview; }
    /// Into the start folder, and opens it.
    void WriteReport(const char* szFile, const CString& strText) const;

private:
    void OnOpenSkinList();
    void OnSaveSkinList() { SaveSkinList(); }
    void OnPathSet();
    void OnLinkBrSkin();
    void OnToggleAlpha();
    void OnCameraReset();
    void OnCameraInsight();
    void OnUpdateToggleAlpha(CCmdUI* pUI) { pUI->SetCheck(m_Preview.IsAlpha()); }

    void ClearCells();   // of all skins
    bool SaveSkinList();
    void SaveSkinListBinary();
    void ChangeFolder(const CString& strFolder);
    void SetWorkPath(const CString& strFolder);
    void RedrawPreview() const;

    CString m_strStartFolder;   // current when the program started
    CString m_strWorkPath;      // holds the skins
    CString m_strSkinList;      // opened or saved last
    std::vector<std::unique_ptr<PropSkinInfo>> m_Skins;
    std::map<int, CString> m_BufferMap;   // names of the skins by their numbers
    bool m_bAttrFileLoaded = false;
    int m_nLostGrids = 0;   // of the attribute file, whose skins no list had registered
    int m_nLostSkins = 0;   // of the skin list, which the folder lacks
    bool m_bListModified = false;
    CPropPreview m_Preview;
};
