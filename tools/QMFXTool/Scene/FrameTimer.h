#pragma once
#include "wintypes.h"

/// Tells a view when its next frame is due: 40 a second, counted from the start, so that late frames catch up.
class CFrameTimer
{
public:
    static constexpr DWORD PERIOD = 25;   // milliseconds between two frames

    void Start();
    void Pause(bool bPause) { m_bPaused = bPause; }
    /// True once for each frame.
    bool IsFrameDue() { return IsFrameDueAt(GetElapsed()); }
    bool IsFrameDueAt(DWORD nElapsed);                          // milliseconds since the start
    DWORD GetTimeLeft() const;                                  // milliseconds until the next frame, at most the period
    float GetMeasuredRate() const { return m_fMeasuredRate; }   // frames a second, over the last one

private:
    DWORD GetElapsed() const;
    void Measure(DWORD nElapsed);

    bool m_bPaused = false;
    DWORD m_nStart = 0;
    DWORD m_nNextTime = 0;
    DWORD m_nFrame = 0;
    DWORD m_nMeasureTime = 0;
    int m_nMeasuredFrames = 0;
    float m_fMeasuredRate = 0;
};
