#pragma once

#include "wintypes.h"

#include <algorithm>
#include <climits>

constexpr int UPDATES_PER_SECOND = 60;   // of the game, whatever is drawn

/// The map tool takes nine digits, for what shall never end.
constexpr int ToUpdates(int nSeconds) { return std::clamp(nSeconds, 0, INT_MAX / UPDATES_PER_SECOND) * UPDATES_PER_SECOND; }

/// Keeps a program at its frame rate and tells when a frame is late and should not be drawn.
class CQmFrameTimer
{
public:
    explicit CQmFrameTimer(int nFPS);   // 1 to 60

    void Start();
    void Stop() { m_bEnable = false; }
    bool IsRunning() const { return m_bEnable; }

    /// Call it once a frame; false while stopped. Never true for more than half a second of frames, nor for longer than two frames
    /// last, since what takes so long without being drawn doesn't catch up.
    bool IsLate();

    /// Returns at once when the frame is late or the timer is stopped.
    void WaitForNextFrame() const;

private:
    bool m_bLate = false;
    int m_nFPS;
    int m_nLateFrames = 0;   // in a row
    LONGLONG m_nLateSince = 0;
    bool m_bEnable = false;
    LONGLONG m_nNextTime = 0;
    LONGLONG m_nTicksPerFrame = 0;
};
