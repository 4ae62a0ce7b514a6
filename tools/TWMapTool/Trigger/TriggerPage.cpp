#include "TriggerPage.h"
#include "DragLoop.h"
#include "TWMapToolDoc.h"
#include "TriggerContentView.h"
#include "resource.h"

constexpr COLORREF GROUND = RGB(237, 237, 237);

const MsgMap& CTriggerPage::Map()
{
    using Page = CTriggerPage;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_ERASEBKGND, &Page::OnEraseBkgnd>(), Wm<WM_CTLCOLOR, &Page::OnCtlColor>(), Wm<WM_SIZE, &Page::OnSize>()}};
    return map;
}

bool CTriggerPage::Create()
{
    return CWnd::Create(AfxRegisterWndClass(CS_HREDRAW | CS_VREDRAW), "", WS_CHILD | WS_CLIPCHILDREN, {0, 0, 0, 0}, &m_View, 1);
}

CTWMapToolDoc& CTriggerPage::Doc() const { return *CTWMapToolDoc::Get(); }

TWTriggerManager& CTriggerPage::Manager() const { return Doc().m_Triggers; }

bool CTriggerPage::OnEraseBkgnd(CDC* pDC)
{
    RECT client;
    GetClientRect(&client);
    pDC->FillSolidRect(client, GROUND);
    return true;
}

CBrush* CTriggerPage::OnCtlColor(CDC* pDC, CWnd* pControl, UINT nKind)
{
    static CBrush ground(GROUND);
    if (nKind == CTLCOLOR_BTN)
        return CWnd::OnCtlColor(pDC, pControl, nKind);
    if (nKind == CTLCOLOR_STATIC)
        pDC->SetTextColor(RGB(81, 81, 106));
    return &ground;
}

void CTriggerPage::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    Layout(cx, cy);
}

bool CTriggerPage::DragRows(const CTWTriggerListCtrl& list, POINT* pDrop)
{
    const size_t nRows = list.GetSelectedRows().size();
    if (nRows == 0)
        return false;
    CImageList images;
    images.Create(IDB_DRAG);
    ::GetCursorPos(pDrop);
    images.BeginDrag(nRows == 1, 0, 0);
    CImageList::DragEnter(nullptr, *pDrop);
    bool bDropped = false;
    RunDragLoop(this, [&](const MSG& msg) {
        *pDrop = msg.pt;
        CImageList::DragMove(*pDrop);
        bDropped = msg.message == WM_LBUTTONUP;
        return true;
    });
    CImageList::EndDrag();
    return bDropped;
}
