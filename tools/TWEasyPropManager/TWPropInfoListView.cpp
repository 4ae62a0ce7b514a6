/*
 * Shows the numbered skins as rows and lets their values be edited in place. Fill builds the rows
 * from the document, and ShowValues rewrites the value cells of existing rows. A row knows its
 * skin by the name in its first column and keeps the number as item data for sorting. An edited
 * cell comes back as UM_CELL_EDITED; it is checked, written into the skin and passed on through
 * OnLinksChanged, after the form has offered its own unsaved values.
 */
#include "TWPropInfoListView.h"
#include "TWEasyPropManagerDoc.h"
#include "TWPropInfoFormView.h"
#include "resource.h"
#include "wintext.h"
#include <algorithm>
#include <charconv>
#include <cstring>

enum
{
    COLUMN_NAME,
    COLUMN_INDEX,
    COLUMN_FIRST_VALUE
};

struct ValueColumn
{
    const char* szTitle;
    int PropSkinInfo::*pValue;
};
// The position in this table decides everything about a value column: OnCreate takes the title
// from it, ShowValues the value, and OnCellEdited the member to write. A new entry here is enough
// for a new int column.
constexpr ValueColumn VALUE_COLUMNS[] = {
    {"Clipping", &PropSkinInfo::nClipType},      {"Broken", &PropSkinInfo::nBroken},   {"Climb", &PropSkinInfo::nClimb},
    {"Recv.Shadow", &PropSkinInfo::nRecvShadow}, {"Dynamic", &PropSkinInfo::nDynamic}, {"Alpha", &PropSkinInfo::nAlphaBlock},
    {"Linked", &PropSkinInfo::nLinkID},          {"FX Idx", &PropSkinInfo::nFxIndex},  {"Export", &PropSkinInfo::nExport},
    {"ShadowType", &PropSkinInfo::nShadowType},
};

const MsgMap& CTWPropInfoListView::Map()
{
    using View = CTWPropInfoListView;
    static const MsgMap map{CView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(), Message<&View::OnCellEdited>(UM_CELL_EDITED),
                             Notify<&View::OnColumnClick>(1, LVN_COLUMNCLICK)}};
    return map;
}

int CTWPropInfoListView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CView::OnCreate(pCreate) == -1 ||
        !m_List.Create(WS_CHILD | WS_VISIBLE | LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS | LVS_OWNERDRAWFIXED, {0, 0, 100, 100}, this,
                       1))
        return -1;
    // Columns must be added in the order of the enum, since cells are addressed by those numbers.
    m_List.AddColumn("Name", LVCFMT_LEFT, 180, false);
    m_List.AddColumn("Index", LVCFMT_LEFT, 60, false);
    for (const ValueColumn& column : VALUE_COLUMNS)
        m_List.AddColumn(column.szTitle, LVCFMT_LEFT, 85, true);
    return 0;
}

void CTWPropInfoListView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    m_List.MoveWindow(0, 0, cx, cy);
}

void CTWPropInfoListView::Fill()
{
    const CTWEasyPropManagerDoc& doc = *CTWEasyPropManagerDoc::Get();
    std::vector<const PropSkinInfo*> skins;
    for (int i = 0; i < doc.GetSkinCount(); ++i) {
        // Whether a skin stands in the tree is not asked here. One that left it with its number
        // still has a row.
        if (doc.GetSkin(i)->nBufferIndex != -1)
            skins.push_back(doc.GetSkin(i));
    }
    std::stable_sort(skins.begin(), skins.end(),
                     [](const auto* a, const auto* b) { return _stricmp(a->strSkinName.c_str(), b->strSkinName.c_str()) < 0; });
    m_List.DeleteAllItems();
    for (const PropSkinInfo* pSkin : skins) {
        // The number goes along as item data, so that sorting compares numbers and not text.
        const int nRow = m_List.InsertItem(m_List.GetItemCount(), pSkin->strSkinName.c_str(), -1, pSkin->nBufferIndex);
        m_List.SetItemText(nRow, COLUMN_INDEX, std::to_string(pSkin->nBufferIndex).c_str());
    }
    ShowValues();
}

void CTWPropInfoListView::ShowValues()
{
    for (int nRow = 0; nRow < m_List.GetItemCount(); ++nRow) {
        // The skin is looked up by the row's name and used without a check. Fill must therefore
        // run before this whenever a name in the rows is no longer known to the document.
        const PropSkinInfo* pSkin = CTWEasyPropManagerDoc::Get()->FindSkin(m_List.GetItemText(nRow, COLUMN_NAME).c_str());
        int nColumn = COLUMN_FIRST_VALUE;
        for (const ValueColumn& column : VALUE_COLUMNS)
            m_List.SetItemText(nRow, nColumn++, std::to_string(pSkin->*column.pValue).c_str());
    }
}

LRESULT CTWPropInfoListView::OnCellEdited(WPARAM nCell, LPARAM szText)
{
    // The row is in the upper 16 bits and the column in the lower ones. 0x00030008 means row 3,
    // column 8, which is entry 8 - 2 = 6 of the table, the link.
    const int nRow = int(nCell >> 16), nColumn = int(nCell & 0xFFFF);
    CTWEasyPropManagerDoc& doc = *CTWEasyPropManagerDoc::Get();
    // The skin is found before the form is asked, because storing the form's values calls Fill,
    // and the same row may then belong to another skin.
    PropSkinInfo* pSkin = doc.FindSkin(m_List.GetItemText(nRow, COLUMN_NAME).c_str());
    if (nColumn < COLUMN_FIRST_VALUE) {
        AfxMessageBox("적용되지 말아야 할 컬럼이 변경되려 합니다.\r\n변경하는 값은 무시됩니다.");
    } else if (pSkin) {
        // OnLinksChanged makes the form read its skin again, which would drop typed values. If the
        // form refuses one, the edit is given up and the cell gets its old value back.
        if (!doc.FindView<CTWPropInfoFormView>()->OfferChanges()) {   // it shows its skin again
            ShowValues();
            return 0;
        }
        const auto pValue = VALUE_COLUMNS[nColumn - COLUMN_FIRST_VALUE].pValue;
        const auto* szNew = reinterpret_cast<const char*>(szText);
        const char* szEnd = szNew + strlen(szNew);
        int nNew = 0;
        // from_chars must use up the whole text. "12a" stops at the letter, an empty text gives no
        // number, and one too large for int gives an error; none of them reaches the skin.
        if (const auto result = std::from_chars(szNew, szEnd, nNew); result.ec != std::errc() || result.ptr != szEnd) {
            ShowValues();
            AfxMessageBox("Enter a whole number.", MB_ICONWARNING);
            return 0;
        }
        // For the link and the effect 0 means none and becomes -1. In other columns 0 is a value
        // and stays.
        const bool bNone = nNew == 0 && (pValue == &PropSkinInfo::nLinkID || pValue == &PropSkinInfo::nFxIndex);
        pSkin->*pValue = bNone ? -1 : nNew;   // as skin lists give it back
        doc.OnLinksChanged();
    }
    return 0;
}

void CTWPropInfoListView::OnColumnClick(NMHDR* pHeader, LRESULT*)
{
    // The order is rising at each click, and 9 comes before 10. The order by name returns with the
    // next Fill.
    if (reinterpret_cast<const NMLISTVIEW*>(pHeader)->iSubItem == COLUMN_INDEX)
        m_List.SortItems([](LPARAM a, LPARAM b) { return a < b ? -1 : a > b; });
}
