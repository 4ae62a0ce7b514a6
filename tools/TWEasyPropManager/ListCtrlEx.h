#pragma once
#include "toolkit.h"

/// A list that draws -1 as a warning and whose cells are edited in their place; UM_CELL_EDITED tells the parent.
class CListCtrlEx : public CListCtrl
{
public:
    MESSAGE_MAP;
    CListCtrlEx();
    ~CListCtrlEx() override;

    int AddColumn(const char* szText, int nFormat, int nWidth, bool bEdited);
    void DrawItem(DRAWITEMSTRUCT* pItem) override;
    void EndEdit(bool bCommit);   // of the cell that is open, if any

private:
    class CellEdit;
    void OnDoubleClick(NMHDR* pHeader, LRESULT*);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnVScroll(UINT nCode, int nPosition, CWnd* pBar);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT screen);
    void ShowCell(int nRow, int nColumn);   // scrolls to it
    void EditCell(int nRow, int nColumn);

    std::vector<bool> m_Edited;   // by column
    std::unique_ptr<CellEdit> m_pEdit;
};
