#pragma once
#include "toolkit.h"

/// The left side of the trigger editor: the triggers of the map. What is chosen here is shown at the right.
class CTWTriggerTreeView : public CTreeView
{
public:
    MESSAGE_MAP;

    void OnUpdate(CView* pSender, LPARAM lHint, CObject* pHint) override;
    void Rebuild(int nSelect = -1);     // after a change of the list
    void RefreshRows();                 // names and signs
    int TriggerAtPoint(POINT screen);   // -1: none
    void SelectTrigger(int nTrigger);

private:
    enum : LPARAM   // item data below the triggers' numbers
    {
        TRIGGER_LIST = -1,
        EVENT_LIST = -2,
        VARIABLE_LIST = -3
    };

    int OnCreate(CREATESTRUCT* pCreate);
    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnTreeKey(NMHDR* pHeader, LRESULT* pResult);
    void OnLButtonDblClk(UINT nFlags, POINT point);
    void AddTrigger();
    void DeleteTrigger(int nTrigger);
    HTREEITEM FindRow(int nTrigger);   // null: none

    HTREEITEM m_hTriggers = nullptr;
    bool m_bFilling = false;
};
