/*
 * Paces frames by the performance counter: IsLate moves the due time on by one frame, so it has to
 * run before each WaitForNextFrame, which waits for that time.
 */
#include "QmFrameTimer.h"
#include "wintime.h"

#include <algorithm>

CQmFrameTimer::CQmFrameTimer(int nFPS) : m_nFPS(std::clamp(nFPS, 1, 60)) {}

void CQmFrameTimer::Start()
{
    LONGLONG nFrequency;
    QueryPerformanceFrequency(&nFrequency);
    QueryPerformanceCounter(&m_nNextTime);
    m_nTicksPerFrame = nFrequency / m_nFPS;
    m_bEnable = true;
}

bool CQmFrameTimer::IsLate()
{
    if (!m_bEnable)
        return false;
    LONGLONG nNow;
    QueryPerformanceCounter(&nNow);
    m_nNextTime += m_nTicksPerFrame;
    m_bLate = nNow > m_nNextTime;
    m_nLateFrames = m_bLate ? m_nLateFrames + 1 : 0;
    if (m_nLateFrames <= 1)
        m_nLateSince = nNow;
    // At 60 FPS this allows 30 late frames in a row, if less than two frame times have passed
    // since the first.
    if (m_nLateFrames <= m_nFPS / 2 && nNow - m_nLateSince < 2 * m_nTicksPerFrame)
        return m_bLate;
    m_nNextTime = nNow;   // it goes on more slowly, but is seen
    m_nLateFrames = 0;
    m_bLate = false;
    return false;
}

void CQmFrameTimer::WaitForNextFrame() const
{
    if (m_bEnable && !m_bLate)
        WaitForCounter(m_nNextTime);
}
