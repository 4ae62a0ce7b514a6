/*
 * Builds three tabs for the values, cells and list of the props and opens the first. The && stops
 * at the first page that cannot be made, and -1 from WM_CREATE then makes Windows destroy the
 * window.
 */
#include "TWEasyPropManagerView.h"
#include "TWAttrEditView.h"
#include "TWPropInfoFormView.h"
#include "TWPropInfoListView.h"
#include "resource.h"

const MsgMap& CTWEasyPropManagerView::Map()
{
    static const MsgMap map{CPageTabView::Map, {Wm<WM_CREATE, &CTWEasyPropManagerView::OnCreate>()}};
    return map;
}

int CTWEasyPropManagerView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CPageTabView::OnCreate(pCreate) == -1)
        return -1;
    CImageList images;
    images.Create(IDB_TABS);
    SetImages(images);
    const bool bCreated = AddView("Prop Info", ClassOf<CTWPropInfoFormView>(), 0) && AddView("Attribute", ClassOf<CTWAttrEditView>(), 1) &&
                          AddView("Prop List", ClassOf<CTWPropInfoListView>(), 2);
    SetActivePage(0);
    return bCreated ? 0 : -1;
}
