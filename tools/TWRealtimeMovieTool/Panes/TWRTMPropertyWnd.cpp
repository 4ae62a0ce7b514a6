/*
 * Shows an entity's properties in a grid and hands edits to the document. ShowEntity and each edit
 * end in Refresh, which asks MakePropertyPage for the present rows. If they describe the same
 * items as m_Rows, only values and descriptions are written; otherwise Build makes the grid anew.
 * After an edit the grid therefore shows what the movie holds, not what was typed.
 */
#include "TWRTMPropertyWnd.h"
#include "CustomItems.h"
#include "TWRealtimeMovieToolDoc.h"
#include "resource.h"
#include <algorithm>

const MsgMap& CTWRTMPropertyWnd::Map()
{
    using Wnd = CTWRTMPropertyWnd;
    static const MsgMap map{
        CWnd::Map, {Wm<WM_CREATE, &Wnd::OnCreate>(), Wm<WM_SIZE, &Wnd::OnSize>(), Message<&Wnd::OnGridNotify>(XTPWM_PROPERTYGRID_NOTIFY)}};
    return map;
}

bool CTWRTMPropertyWnd::Create(CWnd* pParent, UINT nID)
{
    return CWnd::Create(AfxRegisterWndClass(0), "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, {}, pParent, nID);
}

int CTWRTMPropertyWnd::OnCreate(CREATESTRUCT* pCreate)
{
    // -1 from WM_CREATE makes the creation of the window fail, so it never exists without its
    // grid.
    if (CWnd::OnCreate(pCreate) == -1 || !m_Grid.Create({}, this, IDC_GRID))
        return -1;
    m_Grid.ShowToolBar(true);
    return 0;
}

void CTWRTMPropertyWnd::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    m_Grid.MoveWindow(0, 0, cx, cy);
}

void CTWRTMPropertyWnd::ShowEntity(const MovieEntity& entity)
{
    m_Entity = entity;
    Refresh();
}

static CXTPPropertyGridItem* MakeItem(const PropertyRow& row)
{
    const char* szCaption = row.strCaption.c_str();
    if (row.nKind == ITEM_BOOL)
        return new CXTPPropertyGridItemBool(szCaption);
    if (row.nKind == ITEM_FLOAT)
        return new CCustomItemFloat(szCaption);
    if (row.nKind == ITEM_NUMBER)
        return new CXTPPropertyGridItemNumber(szCaption);
    if (row.nKind == ITEM_FILE)
        return new CCustomItemFile(szCaption, "", row.szExtension);
    // Texts and combos end here; Build gives a combo its choices.
    return new CXTPPropertyGridItem(szCaption);
}

void CTWRTMPropertyWnd::Build()
{
    m_Grid.ResetContent();
    // Null until the first category row, so a page that has rows must begin with one.
    CXTPPropertyGridItem* pCategory = nullptr;
    for (const PropertyRow& row : m_Rows) {
        if (row.nKind == ITEM_CATEGORY) {
            pCategory = m_Grid.AddCategory(row.strCaption.c_str());
            pCategory->SetID(row.nID);
            pCategory->Expand();
            continue;
        }
        CXTPPropertyGridItem* pItem = pCategory->AddChildItem(MakeItem(row));
        pItem->SetID(row.nID);
        pItem->SetValue(row.strValue.c_str());
        pItem->SetDescription(row.strDescription.c_str());
        if (row.nFlags)
            pItem->SetFlags(row.nFlags);
        pItem->Constraints() = row.choices;
        pItem->SetReadOnly(row.bReadOnly);
        pItem->LimitText(row.nLongest);
    }
}

void CTWRTMPropertyWnd::Refresh()
{
    const CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    // Without a document the grid stays as it is.
    if (!pDoc)
        return;
    std::vector<PropertyRow> rows = MakePropertyPage(*pDoc, m_Entity);
    // Given both ends, std::equal also tells pages of different length apart.
    const bool bSame = std::equal(rows.begin(), rows.end(), m_Rows.begin(), m_Rows.end(),
                                  [](const PropertyRow& a, const PropertyRow& b) { return a.IsSameItem(b); });
    // Comes after the comparison, which needs the old rows, and before Build, which reads the new
    // ones.
    m_Rows.swap(rows);
    if (!bSame)
        return Build();
    for (const PropertyRow& row : m_Rows)
        if (CXTPPropertyGridItem* pItem = row.nKind == ITEM_CATEGORY ? nullptr : m_Grid.FindItem(row.nID)) {
            // An item that already shows the value is left alone.
            if (pItem->GetValue() != row.strValue)
                pItem->SetValue(row.strValue.c_str());
            pItem->SetDescription(row.strDescription.c_str());
        }
}

LRESULT CTWRTMPropertyWnd::OnGridNotify(WPARAM nCode, LPARAM lItem)
{
    if (nCode != GRID_VALUE_CHANGED)
        return 0;
    auto* pItem = reinterpret_cast<CXTPPropertyGridItem*>(lItem);
    // Read before the document is called: the Refresh below may rebuild the grid and discard the
    // item.
    const CString strValue = pItem->GetValue(), strPicked = pItem->GetDescription();
    // The description of a file item is taken for the full path if it ends in the value: "run.wav"
    // fits "D:\Sound\run.wav". The backslash keeps "D:\Sound\outrun.wav" from fitting. A name
    // typed by hand that does not fit is passed on without a path.
    const bool bPicked = dynamic_cast<CCustomItemFile*>(pItem) && !strValue.empty() && strPicked.ends_with('\\' + strValue);
    const MovieEntity entity = m_Entity;   // the change may select another
    CTWRealtimeMovieToolDoc::Get()->ApplyProperty(entity, pItem->GetID(), strValue, bPicked ? strPicked : CString());
    Refresh();
    return 0;
}
