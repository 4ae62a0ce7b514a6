#pragma once
#include "TWSkinList.h"
#include "toolkit.h"

class CTWPropManTreeCtrl;

/// Lets items of the tree be moved into other groups, or with Shift copied.
class CPropTreeDropTarget : public COleDropTarget
{
public:
    explicit CPropTreeDropTarget(CTWPropManTreeCtrl& tree) : m_Tree(tree) {}

private:
    UINT OnDragOver(CWnd* pWnd, COleDataObject* pData, UINT nKeyFlags, POINT point) override;
    void OnDragLeave(CWnd* pWnd) override;
    bool OnDrop(CWnd* pWnd, COleDataObject* pData, UINT nEffect, POINT point) override;

    CTWPropManTreeCtrl& m_Tree;
};

/// The groups of props. Its order, an item before its children, is that of the skin lists.
class CTWPropManTreeCtrl : public CTreeCtrl
{
public:
    MESSAGE_MAP;

    void CreateInPane(CWnd* pParent);
    /// One empty group.
    void Reset();
    /// Shows a list, whose skins get its values. Skins that the folder lacks are reported, and counted.
    int Read(const TWSkinList& list);
    TWSkinList MakeList() const;

private:
    friend class CPropTreeDropTarget;
    static constexpr LPARAM GROUP = -1;   // item data; of a skin it is the index of its record

    void OnSelChanging(NMHDR* pHeader, LRESULT* pResult);
    void OnSelChanged(NMHDR*, LRESULT*);
    void OnBeginDrag(NMHDR* pHeader, LRESULT*);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnContextMenu(CWnd* pWnd, POINT point);
    void OnAddGroup();
    void OnRenameGroup();
    void OnDeleteGroup();
    void OnRegisterSkins();

    bool IsGroup(HTREEITEM hItem) const { return GetItemData(hItem) == GROUP; }
    HTREEITEM AddGroup(const char* szName, HTREEITEM hParent);
    HTREEITEM AddSkin(int nSkin, HTREEITEM hGroup);
    std::vector<int> GetSkins(HTREEITEM hGroup) const;   // its own, not those of groups in it
    HTREEITEM CopyItem(HTREEITEM hItem, HTREEITEM hGroup);
    bool Holds(HTREEITEM hAncestor, HTREEITEM hItem) const;
    void AddLines(HTREEITEM hFirst, int nDepth, TWSkinList& list) const;
    /// How often each skin stands in the item, its later siblings and all below them.
    std::vector<int> CountSkins(HTREEITEM hFirst) const;
    /// Skins and their numbers count as registered while they stand in the tree.
    void UpdateRegistered();
    void OnTreeChanged();

    CPropTreeDropTarget m_DropTarget{*this};
    HTREEITEM m_hDragged = nullptr;
    HTREEITEM m_hDropGroup = nullptr;
    HTREEITEM m_hDropped = nullptr;   // the copy in its new place
    bool m_bFilling = false;
};
