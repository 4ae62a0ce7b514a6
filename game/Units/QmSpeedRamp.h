#pragma once

/// A speed that grows and shrinks by factors between bounds.
class CQmSpeedRamp
{
public:
    CQmSpeedRamp(float fStart, float fMax, float fFloor, float fGrowth, float fDecay)
        : m_fStart(fStart), m_fMax(fMax), m_fFloor(fFloor), m_fGrowth(fGrowth), m_fDecay(fDecay)
    {}

    enum Mode
    {
        GROW,
        DECAY,
        KEEP
    };
    float Step(int nMode);   // the speed after it
    void SetMax(float fMax);
    void SetFloor(float fFloor);
    float GetMax() const { return m_fMax; }
    void Stop() { m_fSpeed = 0; }

private:
    float m_fStart, m_fMax, m_fFloor, m_fGrowth, m_fDecay;
    float m_fSpeed = 0;
};
