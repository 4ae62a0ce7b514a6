#pragma once
#include "wintypes.h"

/// Keeps a view at its frame rate. Its schedule moves by one period a frame and never jumps, so that frames lost by a slow one
/// are made up by frames that are not drawn.
class CTwFrameTimer
{
public:
    explicit CTwFrameTimer(int nFPS) { SetFPS(nFPS); }

    void Start();   // the schedule begins now
    void Stop() { m_bRunning = false; }
    void SetFPS(int nFPS) { m_nPeriod = 1000 / (nFPS < 1 ? 1 : nFPS); }
    /// Begins the next frame; true: it is a whole period late.
    bool IsFrameLate();
    void WaitForNextFrame() const;

private:
    int m_nPeriod;   // milliseconds, as all times
    bool m_bRunning = false;
    DWORD m_nNextFrame = 0;
    DWORD m_nFrameStart = 0;
};
