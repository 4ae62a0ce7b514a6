#pragma once

#include "TwUiClassItem.h"
#include "TwUiListItem.h"
#include "TwUiWindow.h"

/// A column of texts, one of them selected.
class TwUiListBox : public TwUiWindow
{
public:
    TwUiListBox() = default;
    TwUiListBox(int hClass, int x, int y, TwUiWindow* pParent);

    bool CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent);
    intptr_t ProcessMessage(const TwUiMessage* pMessage) override;
    void ResizeEdge(int nEdge, int x, int y) override;

    // The new item's index; -1: there is no such text.
    int AddItem(int nTextID, int nData);
    int AddItem(const char* szText, int nData);
    bool SetItemText(int i, const char* szText);   // false: no such item
    int GetItemData(int i) const;                  // 0: no such item
    const char* GetItemText(int i) const;          // "" likewise
    int GetItemCount() const { return int(m_vecItem.size()); }
    void Clear();

    int SetLine(int n);   // visible rows; returns their height
    int SetCurSel(int n);

    RECT GetItemRect(int i) const;
    int HitTest(POINT point) const;   // -1: no item
    int GetItemFontAttr(int i) const;
    int GetSelBoxUV() const { return m_nSelBoxUV[GetUVState()]; }
    int GetSelBoxBlock() const { return m_nSelBoxBlock[GetUVState()]; }

    int m_nItemWidth = 100;
    int m_nItemHeight = 20;
    int m_nLine = 5;
    std::vector<TwUiListItem> m_vecItem;
    std::vector<TwUiClassItem::ListItem> m_vecClassItem;   // those of the layout file, for saving
    int m_nTop = 0;                                        // first visible row
    int m_nCurSel = 0;
    bool m_bShowSelBox = true;
    int m_nSelBoxUV[TwUiSTATE_COUNT] = {-1, -1, -1};
    int m_nSelBoxBlock[TwUiSTATE_COUNT] = {-1, -1, -1};

private:
    bool HasItem(int i) const { return i >= 0 && i < GetItemCount(); }
    void EnsureVisible();
};
