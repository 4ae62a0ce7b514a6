#pragma once
#include "singleton.h"
#include "toolkit.h"

/// The "SubMesh Tree" pane: each sub-mesh with its effect file and the textures of that effect. They are replaced through
/// context menus; the selected item's settings stand in the property grid.
class CTwSubMeshView : public CXTTreeView, public CSingleton<CTwSubMeshView>
{
public:
    MESSAGE_MAP;

    void RebuildTree();
    void SelectSubMesh(int nSubMesh);   // -1: nothing happens

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void AddSubMesh(int nSubMesh);
    HTREEITEM InsertNode(const char* szText, int nImage, HTREEITEM hParent, LPARAM nData, bool bBold);
    void RefreshSamplerNode(HTREEITEM hItem);
    HTREEITEM FindItemAtCursor();
    int GetImage(HTREEITEM hItem);
    int GetSubMesh(HTREEITEM hItem);
    int GetSampler(HTREEITEM hItem);   // -1: the item is no sampler
    void AddFxFiles(CMenu& menu);

    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnClick(NMHDR* pHeader, LRESULT* pResult);
    void OnRightClick(NMHDR* pHeader, LRESULT* pResult);
    void OnDoubleClick(NMHDR* pHeader, LRESULT* pResult);
    void OnShowSubMesh();
    void OnReplaceTexture();
    void OnDeleteTexture();
    void OnPickFx(UINT nID);
    void OnFxHeading() {}

    HTREEITEM m_hClickedItem = nullptr;   // what the context menu is about; a right click selects nothing
};
