#pragma once

#include "TwUiListItem.h"
#include "TwUiWindow.h"

enum TwUiSdType
{
    TwUiSDTYPE_NORMAL,    // a bar on a line
    TwUiSDTYPE_NUMERAL,   // the value between two end buttons
    TwUiSDTYPE_TEXT,      // the item that the value selects, between two end buttons
    TwUiSDTYPE_GAUGE      // filled up to the value
};

enum TwUiSdOrientation
{
    TwUiSDO_HORIZONAL,
    TwUiSDO_VERTICAL
};

/// A value between two limits.
class TwUiSlider : public TwUiWindow
{
public:
    TwUiSlider() = default;
    TwUiSlider(int hClass, int x, int y, TwUiWindow* pParent);

    bool CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent);
    intptr_t ProcessMessage(const TwUiMessage* pMessage) override;

    using TwUiWindow::SetPos;
    int SetPos(int n);   // a value of the range
    int SetRange(int nMin, int nMax);
    int Step(bool bUp);   // returns the new value
    int GetValue() const { return m_nMinRange + m_nPos; }
    /// An entry of the text kind. From the second one on the range is that of the items.
    void AddItem(const char* szText, int nData);
    const TwUiListItem* GetCurItem() const;   // null: none

    bool PtInWindow(int x, int y) const;
    POINT GetBarPos() const;
    RECT GetBarRect() const;
    RECT GetLineRect() const;
    RECT GetBar1Rect() const;   // low end
    RECT GetBar2Rect() const;   // high end
    RECT GetFillRect() const;
    int GetBarUV() const { return m_nBarUV[GetUVState()]; }
    int GetBar1UV() const;   // looks normal where there is nothing left to lower
    int GetBar2UV() const;

    int m_nSdType = TwUiSDTYPE_NORMAL;
    int m_nSdOrientation = TwUiSDO_HORIZONAL;
    int m_nBarWidth = 10, m_nBarHeight = 30;
    int m_nMinRange = 0, m_nMaxRange = 10;
    int m_nRange = 10;
    int m_nPos = 0;   // above the lowest value
    int m_nBarUV[TwUiSTATE_COUNT] = {-1, -1, -1};
    int m_nLineUV = -1;
    int m_nBaseUV = -1;
    std::vector<TwUiListItem> m_vecItem;
    int m_nBar1UV[TwUiSTATE_COUNT] = {-1, -1, -1};
    int m_nBar2UV[TwUiSTATE_COUNT] = {-1, -1, -1};
    bool m_bDragging = false;
    POINT m_ptDragOffset{};

private:
    bool FollowsPointer() const { return m_nSdType == TwUiSDTYPE_NORMAL || m_nSdType == TwUiSDTYPE_GAUGE; }
    int PosFromPoint(int px, int py) const;
    void MoveTo(const TwUiMessage& message);
    void OnKey(int nKey);
};
