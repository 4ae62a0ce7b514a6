/*
 * Gives CAIToolData the view's window once it exists.
 */
#include "QMAIToolView.h"
#include "AIToolData.h"

void CQMAIToolView::OnInitialUpdate()
{
    CView::OnInitialUpdate();
    CAIToolData::GetInstance()->SetView(m_hWnd);
}
