#pragma once
#include "FXPropertyHost.h"
#include "NotifyingControls.h"
#include "PaneForm.h"
#include <vector>

class CToolFXElement;

/// The effect objects with their elements and property pages as a tree. What is selected here, the other panes show.
class CWorkspacePaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CWorkspacePaneView();

private:
    void SetUp() override;
    LRESULT OnRebuild(WPARAM bNew, LPARAM);
    LRESULT OnCreateElement(WPARAM pEntry, LPARAM);
    LRESULT OnSelectElement(WPARAM pElement, LPARAM);
    LRESULT OnRemoveElements(WPARAM pElement, LPARAM bOne);
    LRESULT OnCheck(WPARAM hItem, LPARAM bOn);
    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnBeginLabelEdit(NMHDR* pHeader, LRESULT* pResult);
    void OnEndLabelEdit(NMHDR* pHeader, LRESULT* pResult);
    void OnContextMenu(CWnd* pWnd, POINT point);
    void OnRemove();
    void OnUp() { MoveSelected(true); }
    void OnDown() { MoveSelected(false); }

    /// The host's item with its pages below it.
    HTREEITEM InsertHost(CFXPropertyHost& host, HTREEITEM hParent, HTREEITEM hAfter = TVI_LAST);
    CFXPropertyHost* GetHostOf(HTREEITEM hItem) const;   // null: a page's item
    CToolFXElement* GetElementOf(HTREEITEM hItem) const;
    void SetCurrentHost(CToolFXElement* pElement, int nPage = FXPAGE_OTHER);
    void RemoveElement(CToolFXElement* pElement);
    std::vector<CToolFXElement*> GetSelectedElements() const;
    bool CanRemove(const CFXPropertyHost* pHost) const;   // an effect object
    void MoveSelected(bool bUp);

    CTreeCtrlEx m_Tree;
    CToolFXElement* m_pCurrent = nullptr;   // whose keys can be edited in the 3D view
    bool m_bBuilding = false;               // changes of the selection mean nothing
};
