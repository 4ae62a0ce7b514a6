#pragma once

#include "QmInterfaceDataDefine.h"

/// Covers the screen with a colour, or uncovers it. What is covered stays so until it is uncovered.
class CQmFadeEffect : public CQmInterfaceObject
{
public:
    void FadeIn(int nSeconds, const float* pRGB);   // null: black
    void FadeOut(int nSeconds);                     // from the whole of the last colour
    int GetTotal() const { return m_nTotal; }       // updates of the fade; -1: none

    void Update() override;
    void Render() override;

private:
    bool Step();   // true: done

    int m_nTotal = -1;
    int m_nStep = 0;
    bool m_bIn = false;
    bool m_bCovered = false;
    float m_fColor[3] = {0, 0, 0};
};
