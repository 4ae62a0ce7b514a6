#pragma once
#include "toolkit.h"

/// A row of pictures of which one is chosen; a click tells the main frame.
class CTWInfoWnd : public CWnd
{
public:
    MESSAGE_MAP;
    bool Create(CWnd* pParent, UINT nID, UINT nImages, UINT nMessage, COLORREF nGround);
    void SetCurrent(int nCurrent);
    int GetCurrent() const { return m_nCurrent; }
    virtual POINT GetPlace(int i) const = 0;   // of a picture's corner

protected:
    POINT GetMiddle() const;
    virtual void DrawPictures(CDC& dc) const = 0;

    static constexpr int SIZE_OF_PICTURE = 32;
    CImageList m_Images;
    int m_nCurrent = 0;

private:
    void OnPaint();
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);

    UINT m_nMessage = 0;
    COLORREF m_nGround = 0;
};

/// The terrain's layers as overlapping cards; the current one lies on top.
class CTWLayerInfoWnd : public CTWInfoWnd
{
public:
    POINT GetPlace(int i) const override;

private:
    void DrawPictures(CDC& dc) const override;
};

/// The brushes in two rows.
class CTWBrushInfoWnd : public CTWInfoWnd
{
public:
    POINT GetPlace(int i) const override;

private:
    void DrawPictures(CDC& dc) const override;
};

/// The strength of the brush. The main frame hears of each new position, and of the last one when the slider is left.
class CTWBrushSlider : public CSliderCtrl
{
public:
    MESSAGE_MAP;
    bool Create(CWnd* pParent, UINT nID, CTaskItem* pCaption, COLORREF nGround);
    bool PreTranslateMessage(MSG* pMsg) override;

private:
    void OnScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnKillFocus(CWnd* pNew);
    CBrush* OnCtlColor(CDC*, CWnd*, UINT) { return &m_Ground; }

    CTaskItem* m_pCaption = nullptr;
    CBrush m_Ground;
};
