#pragma once
#include "PaneForm.h"

class CKeyControlView;

/// The pane "Key Control": the key grid, which gets the pane's messages.
class CKeyControlPaneView : public CPaneForm
{
public:
    CKeyControlPaneView();
    LRESULT WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam) override;

private:
    void SetUp() override;

    CKeyControlView* m_pGrid = nullptr;   // deletes itself
};
