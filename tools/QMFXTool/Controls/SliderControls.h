#pragma once
#include "toolkit.h"
#include <algorithm>

/// A slider with numbers below its ticks: the frame ruler of a grid.
class CSliderCtrlEx : public CSliderCtrl
{
public:
    MESSAGE_MAP;

private:
    void OnCustomDraw(NMHDR* pHeader, LRESULT* pResult);

    int m_nLabelStep = 10;
};

/// A slider on which a span is selected by moving it with Shift held.
class CRangeSliderCtrl : public CSliderCtrl
{
public:
    MESSAGE_MAP;

    void SetPosAndAnchor(int nAnchor, int nPos);
    int GetAnchor() const { return m_nAnchor; }   // the span's other end; -1: there is no span
    bool IsSelecting() const { return m_bSelecting; }

private:
    void OnScroll(UINT nCode, int nPosition, CWnd* pBar);

    bool m_bSelecting = false;
    int m_nAnchor = -1;
    int m_nLastPos = 0;
};

/// What the two sliders with number fields have in common. Every change goes to the parent as WM_FX_SLIDER_VALUE.
class CNumberSlider : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(const RECT& rect, CWnd* pParent, UINT nID);

protected:
    static constexpr int FIELD_WIDTH = 44, SPIN_WIDTH = 16, FIELD_HEIGHT = 19;
    static constexpr int NARROW = 180;   // below it the fields stand under the slider, in place of its least and greatest value

    virtual void CreateParts() = 0;
    virtual void Layout(int cx, int cy) = 0;
    void Report(int nValue);
    static void SetNumber(CWnd& field, int nValue);
    void SetLabels(int nMin, int nMax);
    void PlaceLabels(int nLeft, int nRight, int nBottom);
    void HideLabels();

    CStatic m_MinLabel, m_MaxLabel;
    bool m_bWriting = false;   // the fields are being written, not typed into

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    LRESULT OnSetFont(WPARAM wParam, LPARAM lParam);
};

/// A slider with a number field.
class CSliderNumCtrlEx : public CNumberSlider
{
public:
    MESSAGE_MAP;

    void SetRange(int nMin, int nMax);
    void SetPos(int nValue);
    int GetPos() const { return m_Slider.GetPos(); }

private:
    void CreateParts() override;
    void Layout(int cx, int cy) override;
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnTyped();

    CSliderCtrl m_Slider;
    CEdit m_Edit;
    CSpinButtonCtrl m_Spin;
};

/// A slider for a range: the lower and the upper number stand beside it.
class CSliderMinMaxNumCtrlEx : public CNumberSlider
{
public:
    MESSAGE_MAP;

    void SetRange(int nMin, int nMax);
    void SetValues(int nAnchor, int nPos);
    int GetLower() const { return std::min(m_nFirst, m_nSecond); }
    int GetUpper() const { return std::max(m_nFirst, m_nSecond); }

private:
    void CreateParts() override;
    void Layout(int cx, int cy) override;
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void ShowValues();

    CRangeSliderCtrl m_Slider;
    CEdit m_Lower, m_Upper;
    int m_nFirst = 0, m_nSecond = 0;
};
