/*
 * Runs a native scroll bar window on top of a Qt scroll bar and keeps to the native rule that the
 * user's action merely asks while the program moves the bar. Qt's signals become WM_HSCROLL or
 * WM_VSCROLL messages to the owner, and the thumb is put back until the owner answers through the
 * setters at the end. Range, page and track position live in one SCROLLINFO, while the position is
 * read from the Qt bar itself.
 */
#include "qtcontrol.h"

#include <QScrollBar>

namespace {

class ScrollControl : public QtControl
{
public:
    using QtControl::QtControl;

    QWidget* MakeWidget(QWidget* pParent) override
    {
        m_pBar = new QScrollBar(m_Window.nStyle & SBS_VERT ? Qt::Vertical : Qt::Horizontal, pParent);
        // Without tracking, value() keeps the old position during a drag and sliderPosition()
        // holds the wanted one; Act needs the two apart.
        m_pBar->setTracking(false);
        SetInfo(m_Info);
        QObject::connect(m_pBar, &QScrollBar::actionTriggered, m_pBar, [this](int nAction) { Act(nAction); });
        QObject::connect(m_pBar, &QScrollBar::sliderMoved, m_pBar, [this](int nPos) {
            if (!m_bMoving)
                NotifyScroll(SB_THUMBTRACK, m_Info.nTrackPos = nPos);
        });
        return m_pBar;
    }

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        if (nMessage == WM_GETDLGCODE)
            return DLGC_WANTARROWS;
        // The base class goes first, so that SB_ENDSCROLL comes after whatever scrolling the
        // message causes. An owner told of that may have destroyed the bar, hence IsAlive.
        const LRESULT nResult = QtControl::Process(nMessage, wParam, lParam);
        if ((nMessage == WM_LBUTTONUP || (nMessage == WM_KEYUP && IsKeyTaken(UINT(wParam)))) && IsAlive())
            NotifyScroll(SB_ENDSCROLL, 0);
        return nResult;
    }

    void SetInfo(const SCROLLINFO& info)
    {
        m_Info = info;
        const int nPage = std::max(0, info.nPage);
        // The top of the last page is the highest position: 0 to 99 with a page of 10 gives 0 to
        // 90, and page 0 leaves 99.
        m_pBar->setRange(info.nMin, std::max(info.nMin, info.nMax - std::max(0, nPage - 1)));
        m_pBar->setPageStep(std::max(1, nPage));
        Show(info.nPos);
    }

    SCROLLINFO GetInfo() const
    {
        SCROLLINFO info = m_Info;
        // m_Info still holds the position last given to SetInfo; Show changes just the bar.
        info.nPos = m_pBar->value();
        return info;
    }

    void Show(int nPos)
    {
        // Qt emits sliderMoved when the value changes under a held thumb, and the flag keeps that
        // from the owner.
        m_bMoving = true;
        m_pBar->setValue(nPos);
        m_bMoving = false;
    }

protected:
    bool IsKeyTaken(UINT nKey) const override { return nKey >= VK_PRIOR && nKey <= VK_DOWN; }
    UINT ColorKind() const override { return CTLCOLOR_SCROLLBAR; }

private:
    /// Tells the owner what the user wants. Only the program moves the bar.
    void Act(int nAction)
    {
        static const std::map<int, int> codes = {
            {QAbstractSlider::SliderSingleStepSub, SB_LINEUP}, {QAbstractSlider::SliderSingleStepAdd, SB_LINEDOWN},
            {QAbstractSlider::SliderPageStepSub, SB_PAGEUP},   {QAbstractSlider::SliderPageStepAdd, SB_PAGEDOWN},
            {QAbstractSlider::SliderToMinimum, SB_TOP},        {QAbstractSlider::SliderToMaximum, SB_BOTTOM},
            {QAbstractSlider::SliderMove, SB_THUMBPOSITION},
        };
        const auto it = codes.find(nAction);
        // Qt has moved the slider but not yet changed the value. The wanted place is read first,
        // then the slider goes back to value(), so Qt finds nothing left to change.
        const int nPos = m_pBar->sliderPosition();
        m_bMoving = true;
        m_pBar->setSliderPosition(m_pBar->value());
        m_bMoving = false;
        if (it != codes.end())
            NotifyScroll(it->second, it->second == SB_THUMBPOSITION ? nPos : 0);
    }

    void NotifyScroll(int nCode, int nPos)
    {
        const UINT nMessage = m_Window.nStyle & SBS_VERT ? WM_VSCROLL : WM_HSCROLL;
        SendMessage(GetNoticeOwner(GetHandle()), nMessage, MakeScroll(nCode, nPos), LPARAM(GetHandle()));
    }

    QScrollBar* m_pBar = nullptr;
    SCROLLINFO m_Info;
    bool m_bMoving = false;   // by this class, so nobody is told
};
}

void RegisterScrollBar() { RegisterControlClass(CLASS_SCROLLBAR, MakeBehaviour<ScrollControl>); }

void SetScrollBarInfo(HWND hBar, const SCROLLINFO& info)
{
    if (ScrollControl* pBar = FindBehaviour<ScrollControl>(hBar))
        pBar->SetInfo(info);
}

SCROLLINFO GetScrollBarInfo(HWND hBar)
{
    const ScrollControl* pBar = FindBehaviour<ScrollControl>(hBar);
    return pBar ? pBar->GetInfo() : SCROLLINFO();
}

int SetScrollBarPos(HWND hBar, int nPos)
{
    const int nBefore = GetScrollBarPos(hBar);
    if (ScrollControl* pBar = FindBehaviour<ScrollControl>(hBar))
        pBar->Show(nPos);
    return nBefore;
}

int GetScrollBarPos(HWND hBar) { return GetScrollBarInfo(hBar).nPos; }

void SetScrollBarRange(HWND hBar, int nMin, int nMax)
{
    // Page and position are read back and kept; Qt pulls the position into the new range.
    SCROLLINFO info = GetScrollBarInfo(hBar);
    info.nMin = nMin;
    info.nMax = nMax;
    SetScrollBarInfo(hBar, info);
}
