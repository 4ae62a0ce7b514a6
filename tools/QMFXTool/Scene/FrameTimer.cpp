/*
 * Paces a view by comparing the milliseconds since Start with the time of the next frame, and
 * measures the rate reached about once a second.
 */
#include "FrameTimer.h"
#include "winsystem.h"
#include <algorithm>

constexpr DWORD SECOND = 1000;

void CFrameTimer::Start() { m_nStart = timeGetTime(); }

DWORD CFrameTimer::GetElapsed() const { return timeGetTime() - m_nStart; }

void CFrameTimer::Measure(DWORD nElapsed)
{
    const DWORD nInterval = nElapsed - m_nMeasureTime;
    if (nInterval < SECOND)
        return;
    m_fMeasuredRate = float(m_nMeasuredFrames) * SECOND / float(nInterval);
    m_nMeasuredFrames = 0;
    m_nMeasureTime = nElapsed;
}

bool CFrameTimer::IsFrameDueAt(DWORD nElapsed)
{
    if (m_bPaused)
        return false;
    Measure(nElapsed);
    if (nElapsed < m_nNextTime)
        return false;
    // At 2010 ms with a frame due at 1000, the count jumps to 80 and the next frame falls at 2025.
    // Shorter delays are caught up by successive calls that return true.
    if (nElapsed - m_nNextTime > SECOND)   // a dialog was open: what was missed then is not made up for
        m_nFrame = nElapsed / PERIOD;
    ++m_nFrame;
    ++m_nMeasuredFrames;
    m_nNextTime = m_nFrame * PERIOD;
    return true;
}

DWORD CFrameTimer::GetTimeLeft() const
{
    const DWORD nElapsed = GetElapsed();
    return m_bPaused ? PERIOD : nElapsed < m_nNextTime ? std::min(m_nNextTime - nElapsed, PERIOD) : 0;
}
