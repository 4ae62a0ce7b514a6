#pragma once
#include "wintypes.h"

/// Frames per second, averaged over windows of one second.
class CTwFpsCounter
{
public:
    void Start();
    void Update(int nFrames);
    float GetFPS() const { return m_fFps; }
    /// Valid until the next call.
    const char* GetText() const;

private:
    DWORD m_nWindowStart = 0;
    int m_nFrames = 0;
    float m_fFps = 0;
};
