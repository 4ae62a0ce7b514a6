/*
 * Hosts the key grid in a pane and passes a range of tool messages on to it, so that senders can
 * address the pane.
 */
#include "KeyControlPaneView.h"
#include "KeyControlView.h"
#include "messages.h"
#include "resource.h"

CKeyControlPaneView::CKeyControlPaneView() : CPaneForm(IDD_KEY_CONTROL, IDC_GRID) {}

void CKeyControlPaneView::SetUp()
{
    constexpr int nFrameWidth = 12, nRowHeight = 20;
    m_pGrid = new CKeyControlView;
    m_pGrid->SetFlags(1);
    m_pGrid->SetRowCount(1);
    m_pGrid->SetCellSize(nFrameWidth, nRowHeight);
    m_pGrid->SetBackColor(RGB(247, 243, 233));
    m_pGrid->Create({0, 0, 0, 0}, this, IDC_GRID);
    m_pGrid->ShowWindow(SW_HIDE);   // until it is given a table
}

LRESULT CKeyControlPaneView::WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // Every message number between these two goes to the grid. While SetUp has not made it yet,
    // they go to the base class.
    const bool bPass = nMessage >= WM_FX_GET_LIST_SELECTION && nMessage <= WM_FX_ELEMENT_NAME_CHANGED;
    return bPass && m_pGrid ? m_pGrid->SendMessage(nMessage, wParam, lParam) : CPaneForm::WindowProc(nMessage, wParam, lParam);
}
