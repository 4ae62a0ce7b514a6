/*
 * Builds the two tabs of the main frame and, on a switch to the trigger tab, hides the map's tip
 * and refreshes the trigger content.
 */
#include "TWMapToolView.h"
#include "MainFrm.h"
#include "TWFrameDummyView.h"
#include "TWMapEditView.h"
#include "TWMapToolDoc.h"
#include "TriggerContentView.h"
#include "resource.h"

const MsgMap& CTWMapToolView::Map()
{
    static const MsgMap map{CPageTabView::Map, {Wm<WM_CREATE, &CTWMapToolView::OnCreate>()}};
    return map;
}

int CTWMapToolView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CPageTabView::OnCreate(pCreate) == -1)
        return -1;
    CImageList images;
    images.Create(IDB_TABS);
    SetImages(images);
    // The order must match enum Page, whose values serve as tab indices.
    if (!AddView("Map Edit", ClassOf<CTWMapEditView>(), 1) || !AddView("Trigger", ClassOf<CTWFrameDummyView>(), 2))
        return -1;
    SetActivePage(PAGE_MAP);
    return 0;
}

void CTWMapToolView::OnPageChanged(int nOld, int nNew)
{
    // An old page of -1 means that none was active before, so the frame's layout stays.
    if (nOld != -1)
        CMainFrame::Get()->MakeRoom(nNew == PAGE_TRIGGER);
    if (nNew == PAGE_TRIGGER) {
        CTWMapToolDoc::Get()->FindView<CTWMapEditView>()->ShowTip(0);
        CTWMapToolDoc::Get()->FindView<CTriggerContentView>()->RefreshPage();
    }
}
