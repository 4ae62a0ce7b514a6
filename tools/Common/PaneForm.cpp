/*
 * Stretches the one control of a form over the client area, at each WM_SIZE and once after the
 * form is set up.
 */
#include "PaneForm.h"

const MsgMap& CPaneForm::Map()
{
    static const MsgMap map{CFormView::Map, {Wm<WM_CREATE, &CPaneForm::OnCreate>(), Wm<WM_SIZE, &CPaneForm::OnSize>()}};
    return map;
}

int CPaneForm::OnCreate(CREATESTRUCT* pCreate)
{
    const int nResult = CFormView::OnCreate(pCreate);
    SetScrollSizes(MM_TEXT, {0, 0});   // the control scrolls by itself
    return nResult;
}

void CPaneForm::OnInitialUpdate()
{
    CFormView::OnInitialUpdate();
    if (std::exchange(m_bSetUp, true))
        return;
    SetUp();
    // The present size is applied once more, as no WM_SIZE need follow SetUp.
    RECT client;
    GetClientRect(&client);
    OnSize(SIZE_RESTORED, client.right, client.bottom);
}

void CPaneForm::OnSize(UINT nType, int cx, int cy)
{
    CFormView::OnSize(nType, cx, cy);
    if (CWnd* pControl = GetDlgItem(int(m_nControl)))
        pControl->MoveWindow(0, 0, cx, cy);
}
