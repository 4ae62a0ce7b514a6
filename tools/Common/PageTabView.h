#pragma once
#include "toolkit.h"

/// A tab view whose page also changes when the pointer rests on a tab for 2.5 seconds, as in a drag.
class CPageTabView : public CXTTabView
{
public:
    MESSAGE_MAP;
    using CXTTabView::CXTTabView;

    bool ActivatePage(int nPage);   // false: it is the active one already

protected:
    int OnCreate(CREATESTRUCT* pCreate);

private:
    void OnMouseMove(UINT nFlags, POINT point);
    void OnTimer(intptr_t nID, int nPeriods);
    void OnRButtonDown(UINT nFlags, POINT point);
    void OnActivateContextPage() { ActivatePage(m_nContextPage); }
    void OnCloseContextPage() { CloseOrRefuse(m_nContextPage); }
    void OnCloseActivePage() { CloseOrRefuse(GetActivePage()); }
    void CloseOrRefuse(int nPage);

    /// Drags report their moves to registered windows.
    class DropTarget : public COleDropTarget
    {
        UINT OnDragOver(CWnd* pWnd, COleDataObject* pData, UINT nKeyFlags, POINT point) override;
    };
    DropTarget m_DropTarget;
    POINT m_RestPoint = {-1, -1};   // on the screen
    int m_nContextPage = -1;        // whose tab was clicked with the right button
};

enum : UINT
{
    ID_ACTIVATE_PAGE = 100,
    ID_CLOSE_CONTEXT_PAGE = 101,
    ID_CLOSE_PAGE = 9169
};
