#pragma once
#include "AIFunctionData.h"
#include "ListCtrlDragEx.h"
#include "PaneForm.h"

/// The AI functions that there are, to be dragged into an element.
class CFunctionListPaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CFunctionListPaneView();

private:
    void SetUp() override;
    void FillList();
    void OnItemChanged(NMHDR* pHeader, LRESULT*);
    LRESULT OnGetFunctionName(WPARAM nItem, LPARAM pText);

    CListCtrlDragEx m_List;
    std::vector<std::unique_ptr<CAIFunctionData>> m_Functions;   // row by row
};
