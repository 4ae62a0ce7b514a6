#include "QmSpeedRamp.h"

#include <algorithm>

float CQmSpeedRamp::Step(int nMode)
{
    if (nMode == GROW)
        m_fSpeed = std::min(std::max(m_fSpeed, m_fStart) * m_fGrowth, m_fMax);
    else if (nMode == DECAY)
        m_fSpeed = m_fSpeed > 0 ? std::max(m_fSpeed * m_fDecay, m_fFloor) : 0;
    return m_fSpeed;
}

void CQmSpeedRamp::SetMax(float fMax)
{
    m_fMax = fMax;
    m_fSpeed = std::min(m_fSpeed, fMax);
}

void CQmSpeedRamp::SetFloor(float fFloor)
{
    m_fFloor = fFloor;
    m_fSpeed = std::max(m_fSpeed, fFloor);
}
