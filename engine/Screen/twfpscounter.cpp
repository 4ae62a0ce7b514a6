/*
 * Turns frame counts into a rate whenever a window has run longer than 1000 ms.
 */
#include "twfpscounter.h"
#include <cstdio>
#include "wintime.h"

void CTwFpsCounter::Start()
{
    m_nWindowStart = GetTickCount();
    m_nFrames = 0;
}

void CTwFpsCounter::Update(int nFrames)
{
    const DWORD nNow = GetTickCount();
    m_nFrames += nFrames;
    // Unsigned subtraction keeps the span right when the tick count wraps to zero.
    const DWORD nWindow = nNow - m_nWindowStart;
    if (nWindow <= 1000)
        return;
    m_fFps = m_nFrames * 1000.0f / nWindow;
    m_nWindowStart = nNow;
    m_nFrames = 0;
}

const char* CTwFpsCounter::GetText() const
{
    static char szText[32];
    std::snprintf(szText, sizeof(szText), "FPS : %.2f\n", m_fFps);
    return szText;
}
