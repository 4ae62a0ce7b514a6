#pragma once
#include "GridProgressWnd.h"

/// The time line: three strips for minutes, seconds and frames, with the cursor that the playing movie moves.
class CWorkDummyView : public CScrollView
{
public:
    MESSAGE_MAP;
    static constexpr int LENGTH = CTimelinePageData::PAGES * FRAMES_PER_SECOND;   // frames

    int GetFrame() const { return m_nFrame; }
    void SetFrame(int nFrame);       // wraps around at both ends
    void SeekToCursor(int nFrame);   // and shows the movie there; outside nothing happens
    CGridProgressWnd& GetFrames() { return m_Frames; }

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnPaint() { ValidateRect(nullptr); }
    void OnSetFocus(CWnd*) { m_Frames.SetFocus(); }
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);

    int m_nFrame = 0;
    CGridProgressWnd m_Minutes{*this, "60 Minutes", 60 * FRAMES_PER_SECOND, 60, RGB(216, 231, 252)};
    CGridProgressWnd m_Seconds{*this, "1 Minute", FRAMES_PER_SECOND, 60, RGB(226, 231, 191)};
    CGridProgressWnd m_Frames{*this, "1 Second", 1, FRAMES_PER_SECOND, RGB(223, 223, 234)};
};
