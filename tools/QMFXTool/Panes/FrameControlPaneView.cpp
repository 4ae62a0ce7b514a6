#include "FrameControlPaneView.h"
#include "FrameGridView.h"
#include "messages.h"
#include "resource.h"

CFrameControlPaneView::CFrameControlPaneView() : CPaneForm(IDD_FRAME_CONTROL, IDC_GRID) {}

void CFrameControlPaneView::SetUp()
{
    constexpr int FRAME_WIDTH = 10, ROW_HEIGHT = 16, ROWS = 10;
    m_pGrid = new CFrameGridView;
    m_pGrid->SetCellSize(FRAME_WIDTH, ROW_HEIGHT);
    m_pGrid->SetRowCount(ROWS);
    m_pGrid->Create({0, 0, 0, 0}, this, IDC_GRID);
}

LRESULT CFrameControlPaneView::WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    const bool bPass = nMessage >= WM_FX_GET_LIST_SELECTION && nMessage <= WM_FX_ELEMENT_NAME_CHANGED;
    return bPass && m_pGrid ? m_pGrid->SendMessage(nMessage, wParam, lParam) : CPaneForm::WindowProc(nMessage, wParam, lParam);
}
