/*
 * Fills the pane with one frame grid and hands it a span of the tool's messages.
 */
#include "FrameControlPaneView.h"
#include "FrameGridView.h"
#include "messages.h"
#include "resource.h"

CFrameControlPaneView::CFrameControlPaneView() : CPaneForm(IDD_FRAME_CONTROL, IDC_GRID) {}

void CFrameControlPaneView::SetUp()
{
    constexpr int nFrameWidth = 10, nRowHeight = 16, nRows = 10;
    m_pGrid = new CFrameGridView;
    m_pGrid->SetCellSize(nFrameWidth, nRowHeight);
    m_pGrid->SetRowCount(nRows);
    m_pGrid->Create({0, 0, 0, 0}, this, IDC_GRID);
}

LRESULT CFrameControlPaneView::WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // The test is by number, so messages between these two reach the grid. Before SetUp has made
    // it, the form handles them.
    const bool bPass = nMessage >= WM_FX_GET_LIST_SELECTION && nMessage <= WM_FX_ELEMENT_NAME_CHANGED;
    return bPass && m_pGrid ? m_pGrid->SendMessage(nMessage, wParam, lParam) : CPaneForm::WindowProc(nMessage, wParam, lParam);
}
