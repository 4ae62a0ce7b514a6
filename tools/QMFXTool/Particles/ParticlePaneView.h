#pragma once
#include "PaneForm.h"

class CToolFXElement;

/// The particle list: the meshes, particles and lights from which the elements of effects are made.
class CParticlePaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CParticlePaneView();

private:
    void SetUp() override;
    LRESULT OnRebuild(WPARAM bNew, LPARAM);
    LRESULT OnGetSelection(WPARAM pText, LPARAM);
    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnBeginLabelEdit(NMHDR* pHeader, LRESULT* pResult);
    void OnEndLabelEdit(NMHDR* pHeader, LRESULT* pResult);
    void OnContextMenu(CWnd* pWnd, POINT point);
    void OnAdd();
    void OnRemove();
    void OnModify();
    void OnLoadPackage();
    void OnSavePackage();
    void OnCreateParticle();

    void BuildTree();
    HTREEITEM InsertEntry(const CToolFXElement& entry);
    CToolFXElement* GetSelectedEntry() const;   // null: none, several or a category
    int GetSelectedCategory() const;            // FX_ELEMENT_; -1: none
    /// In the generator and the preview. false: what the generator holds could not be saved, and stays.
    bool ShowEntry(CToolFXElement* pEntry);

    static constexpr int CATEGORY_COUNT = 3;
    CXTTreeCtrl m_Tree;
    HTREEITEM m_hCategories[CATEGORY_COUNT] = {};
    HTREEITEM m_hShown = nullptr;   // whose entry the generator and the preview have
    bool m_bBuilding = false;       // changes of the selection mean nothing
};
