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
    return m_bLate;
}

void CQmFrameTimer::WaitForNextFrame() const
{
    if (m_bEnable && !m_bLate)
        WaitForCounter(m_nNextTime);
}
