#pragma once

#include "QmInterfaceDataDefine.h"

/// A hero's health, orbs and kills.
class CQmPlayerGauge : public CQmInterfaceObject
{
public:
    void Setup() override;
    void Render() override;

    bool m_bShow = true;

private:
    void DrawHealth(int nHP, int nMaxHP) const;
    void DrawOrbs(int nOrb, int nLevel) const;
    void DrawKills(int nKills);

    CQmInterfaceSprite m_Frame, m_HPBar, m_HPOverlay[2], m_OrbBar, m_FullPip, m_EmptyPip;
    int m_nKills = 0;   // last shown
    int m_nPulse = 0;   // frames in which the number still flashes
};
