#pragma once
#include "toolkit.h"

/// The left side of the trigger editor: the triggers of the map. What is chosen here is shown at the right.
class CTWTriggerTreeView : public CTreeView
{
public:
    MESSAGE_MAP;
    /// Item data: the trigger's number, or one of these.
    enum : LPARAM
    {
        TRIGGER_LIST = -1,
        EVENT_LIST = -2,
        VARIABLE_LIST = -3
    };

    void OnUpdate(CView* pSender, LPARAM lHint, CObject* pHint) override;
    void Rebuild(LPARAM nSelect = TRIGGER_LIST);   // after a change of the list
    void RefreshRows();                            // names and signs
    int TriggerAtPoint(POINT screen);              // -1: none
    void SelectTrigger(int nTrigger);

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnTreeKey(NMHDR* pHeader, LRESULT* pResult);
    void OnLButtonDblClk(UINT nFlags, POINT point);
    void AddTrigger();
    void DeleteTrigger(int nTrigger);
    HTREEITEM FindRow(LPARAM nData);   // null: none

    HTREEITEM m_hTriggers = nullptr;
    bool m_bFilling = false;
};
