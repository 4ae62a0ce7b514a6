#pragma once
#include "TwUiTypes.h"
#include "toolkit.h"

class TwUiWindow;

/// The layers and their controls as a tree. New controls go into the layer of its current item.
class CSceneListView : public CFormView
{
public:
    MESSAGE_MAP;
    CSceneListView();
    static CSceneListView* Get();

    void OnInitialUpdate() override;
    /// The layer for a new window of that type, null for a layer. false: there is none, and the user was told.
    bool GetParentForNew(int nType, TwUiWindow** ppLayer) const;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnSelChanged(NMHDR*, LRESULT*);
    void OnChangeZOrder(UINT nID);

    LRESULT OnSelect(WPARAM nAction, LPARAM hWnd);
    LRESULT OnAddWindow(WPARAM hWnd, LPARAM);
    LRESULT OnAddLayer(WPARAM hWnd, LPARAM);
    LRESULT OnReset(WPARAM, LPARAM);
    LRESULT OnReselect(WPARAM, LPARAM);
    LRESULT OnRemove(WPARAM hWnd, LPARAM);

    HTREEITEM FindItem(TwUiHandle hWnd) const;   // null: none
    TwUiWindow* GetWindowOf(HTREEITEM hItem) const;
    HTREEITEM InsertWindow(const TwUiWindow& window, HTREEITEM hParent);

    CXTTreeCtrl m_Tree;
    HTREEITEM m_hRoot = nullptr;
    HTREEITEM m_hCurrent = nullptr;
    bool m_bSetUp = false;
};
