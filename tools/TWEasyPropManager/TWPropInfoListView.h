#pragma once
#include "ListCtrlEx.h"

/// All skins that have a number in the game's table.
class CTWPropInfoListView : public CView
{
public:
    MESSAGE_MAP;

    void Fill();
    void ShowValues();   // of the same skins as before
    void StoreOpenCell() { m_List.EndEdit(true); }

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    LRESULT OnCellEdited(WPARAM nCell, LPARAM szText);
    void OnColumnClick(NMHDR* pHeader, LRESULT*);

    CListCtrlEx m_List;
};
