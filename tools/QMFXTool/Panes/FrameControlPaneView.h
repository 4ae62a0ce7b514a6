#pragma once
#include "PaneForm.h"

class CFrameGridView;

/// The pane "Frame Control": the frame grid, which gets the pane's messages.
class CFrameControlPaneView : public CPaneForm
{
public:
    CFrameControlPaneView();
    LRESULT WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam) override;

private:
    void SetUp() override;

    CFrameGridView* m_pGrid = nullptr;   // deletes itself
};
