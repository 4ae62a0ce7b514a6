#pragma once

#include "TwUiClassItem.h"
#include "TwUiListItem.h"
#include "TwUiWindow.h"

enum TwUiLbType
{
    TwUiLBTYPE_NORMAL,
    TwUiLBTYPE_FIXSELPOS,   // the selected item stays in the middle
    TwUiLBTYPE_ICON         // a grid
};

/// A list in one of three arrangements, one item of it selected.
class TwUiListCtrl : public TwUiWindow
{
public:
    TwUiListCtrl() = default;
    TwUiListCtrl(int hClass, int x, int y, TwUiWindow* pParent);

    bool CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent);
    intptr_t ProcessMessage(const TwUiMessage* pMessage) override;
    void ResizeEdge(int nEdge, int x, int y) override;

    int AddItem(const char* szText);   // its index
    int GetItemCount() const { return int(m_vecItem.size()); }
    int SetColumn(int n);   // returns the cell width
    int SetLine(int n);     // returns the cell height
    int SetCurSel(int n);

    RECT GetItemRect(int i) const;
    int HitTest(POINT point) const;   // -1: no item
    int GetItemFontAttr(int i) const;

    int m_nLbType = TwUiLBTYPE_NORMAL;
    int m_nCellWidth = 100;
    int m_nCellHeight = 20;
    int m_nColumn = 1;
    int m_nLine = 5;
    std::vector<TwUiListItem> m_vecItem;
    std::vector<TwUiClassItem::ListItem> m_vecClassItem;   // those of the layout file, for saving
    int m_nTop = 0;                                        // first visible item
    int m_nCurSel = 0;
    bool m_bShowSelBox = true;

private:
    void EnsureVisible();
    void MoveSelection(int nKey);
};
