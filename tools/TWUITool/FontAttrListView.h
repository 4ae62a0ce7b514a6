#pragma once
#include "PaneForm.h"

/// The id of the font look that is shown and edited; -1: none.
extern int g_nCurFontAttr;

/// The font looks of the working language.
class CFontAttrListView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CFontAttrListView();
    static CFontAttrListView* Get();

    /// The font mode begins: the list is filled, the first time, and the current look shown.
    void ShowCurrent();
    void Refresh();   // another program's looks came in
    void NewAttribute();
    void RemoveAttribute(int nAttr);
    bool PreTranslateMessage(MSG* pMsg) override;

private:
    void SetUp() override;
    void OnSelChanging(NMHDR* pHeader, LRESULT* pResult);
    void OnSelChanged(NMHDR*, LRESULT*);
    LRESULT OnSelectAttr(WPARAM nAction, LPARAM nAttr);
    HTREEITEM FindItem(int nAttr) const;
    HTREEITEM AddItem(int nAttr);
    void SetCurrent(int nAttr);

    CXTTreeCtrl m_Tree;
    HTREEITEM m_hRoot = nullptr;
};
