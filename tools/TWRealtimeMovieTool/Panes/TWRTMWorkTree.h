#pragma once
#include "MovieEntity.h"
#include "toolkit.h"

/// Lists what the movie and its map hold. Most of it is made and removed here.
class CTWRTMWorkTree : public CXTTreeCtrl
{
public:
    MESSAGE_MAP;

    bool Create(CWnd* pParent, UINT nID);
    void Rebuild();   // from the movie
    void AddNode(const MovieEntity& entity);
    void RemoveNode(const MovieEntity& entity);
    void RenameNode(const MovieEntity& entity, const char* szName);
    void ShowKeys(const CString& strCamera);               // after a change of their number
    void ShowSelection(const MovieEntity& entity);         // tells nobody
    HTREEITEM FindNode(const MovieEntity& entity) const;   // null: none
    MovieEntity GetEntity(HTREEITEM hItem) const;          // folders and roots: the settings

private:
    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnRClick(NMHDR* pHeader, LRESULT* pResult);
    void OnTreeKey(NMHDR* pHeader, LRESULT* pResult);
    void OnInsert();
    void OnRemove();
    void OnRemoveAll();
    void OnSelectView();
    void OnInsertKey();
    void OnUpdateKeyTime();
    void OnToggleAlpha();

    HTREEITEM FindChild(HTREEITEM hParent, int nData, const CString& strText = {}) const;
    HTREEITEM FindRoot(int nKind) const;
    void AddChildren(int nKind, const CString& strOwner = {});

    HTREEITEM m_hTarget = nullptr;   // what a menu or key is for
};
