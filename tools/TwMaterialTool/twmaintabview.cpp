/*
 * Builds the three pages and tells them by message when they are left or shown, which is how the
 * 3D view stops and restarts its frame timer.
 */
#include "twmaintabview.h"
#include "resource.h"
#include "twfxeditview.h"
#include "twfxricheditview.h"
#include "twmaterialtoolview.h"

const MsgMap& CTwMainTabView::Map()
{
    static const MsgMap map{CXTTabView::Map, {Wm<WM_CREATE, &CTwMainTabView::OnCreate>()}};
    return map;
}

int CTwMainTabView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CXTTabView::OnCreate(pCreate) == -1)
        return -1;
    // The order must match the PAGE_ values, which serve as page indexes. If a page fails, -1
    // makes the creation of the window fail.
    if (!AddView("Skin view", ClassOf<CTwMaterialToolView>()) || !AddView("Fx Editor", ClassOf<CTwFxRichEditView>()) ||
        !AddView("Output", ClassOf<CTwFxEditView>()))
        return -1;
    SetActivePage(PAGE_SKIN_VIEW);
    return 0;
}

void CTwMainTabView::ActivateFxEditor()
{
    SetActivePage(PAGE_FX_EDITOR);
    CTwFxRichEditView::GetInstance()->SetFocus();
}

void CTwMainTabView::FocusSkinView()
{
    if (GetActivePage() == PAGE_SKIN_VIEW)
        GetPage(PAGE_SKIN_VIEW)->SetFocus();
}

void CTwMainTabView::OnPageChanged(int nOld, int nNew)
{
    // Either index may have no page. The old page hears of the change first.
    if (const CWnd* pOld = GetPage(nOld))
        pOld->SendMessage(UM_VIEW_LEFT);
    if (const CWnd* pNew = GetPage(nNew))
        pNew->SendMessage(UM_VIEW_SHOWN);
}
