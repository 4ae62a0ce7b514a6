/*
 * Paces frames by the system's millisecond clock: IsFrameLate steps the schedule on, then
 * WaitForNextFrame sleeps off what is left of that frame.
 */
#include "twframetimer.h"
#include "wintime.h"

void CTwFrameTimer::Start()
{
    m_nNextFrame = m_nFrameStart = timeGetTime();
    m_bRunning = true;
}

bool CTwFrameTimer::IsFrameLate()
{
    if (!m_bRunning)
        return false;
    const int nBehind = int(timeGetTime() - m_nNextFrame);   // negative after a change of the rate
    m_nFrameStart = m_nNextFrame;
    m_nNextFrame += m_nPeriod;
    // With a period of 25, a frame 30 behind is late and one 10 behind is not.
    return nBehind >= m_nPeriod;
}

void CTwFrameTimer::WaitForNextFrame() const
{
    if (!m_bRunning)
        return;
    const int nLeft = int(m_nFrameStart + m_nPeriod - timeGetTime());
    if (nLeft > 0)
        Sleep(nLeft);
}
