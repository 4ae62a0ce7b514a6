#pragma once
#include "PaneForm.h"

class CAIElementData;
class CAIFunctionData;
class CAIUnitData;

/// The elements of the selected unit and the functions that they call.
class CAIPaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CAIPaneView();

private:
    void SetUp() override;

    /// What an item of the tree stands for; the deeper parts are null for the items above them.
    struct Place
    {
        CAIUnitData* pUnit = nullptr;
        CAIElementData* pElement = nullptr;
        CAIFunctionData* pFunction = nullptr;
    };
    Place GetPlace(HTREEITEM hItem) const;
    void ShowPlace(const Place& place);
    bool MayRename(const CAIElementData& element);

    LRESULT OnSelectUnit(WPARAM szUnit, LPARAM szFunction);
    LRESULT OnDropFunction(WPARAM nItem, LPARAM nPoint);
    void OnSelChanged(NMHDR*, LRESULT*);
    void OnBeginLabelEdit(NMHDR* pHeader, LRESULT* pResult);
    void OnEndLabelEdit(NMHDR* pHeader, LRESULT* pResult);
    void OnContextMenu(CWnd* pWnd, POINT point);
    void OnCreateFolder();
    void OnRemove();
    void OnUp() { MoveFunction(-1); }
    void OnDown() { MoveFunction(1); }
    void MoveFunction(int nDirection);

    CXTTreeCtrl m_Tree;
    CString m_strUnit;   // empty: none
};
