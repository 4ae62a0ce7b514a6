#pragma once
#include "PaneForm.h"

/// The units of the game. A star marks the selected one while it has unsaved changes.
class CCharListPaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CCharListPaneView();

private:
    void SetUp() override;
    void OnSelChanged(NMHDR*, LRESULT*);
    LRESULT OnMarkModified(WPARAM bModified, LPARAM);

    CTreeCtrl m_Tree;
};
