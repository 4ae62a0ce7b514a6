#include "QmPlayerGauge.h"

#include "QmGameObject.h"
#include "QmInterfaceManager.h"
#include "QmWorld.h"
#include "TwUiFont.h"
#include "TwUiDrawView.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr float ORB_SHARE = 0.002f;   // of a level, per point
constexpr int PIPS = 5, PIP_DISTANCE = 25;
constexpr int PULSE_FRAMES = 4;

void DrawBar(CQmInterfaceSprite bar, float fShare)
{
    bar.nWidth = int(float(bar.nRight - bar.nLeft) * std::clamp(fShare, 0.0f, 1.0f));
    bar.Draw();
}

void DrawNumber(const char* szText)
{
    constexpr int nLeft = 240, nTop = 85, nRight = 340;
    g_pUiFont->DrawText(nLeft, nTop, nRight, -1, szText, 1);
}

}

void CQmPlayerGauge::Setup()
{
    const struct
    {
        int nRow;
        CQmInterfaceSprite* pSprite;
    } rows[] = {{13, &m_Frame},    {14, &m_HPBar},        {15, &m_OrbBar},      {17, &m_FullPip},
                {16, &m_EmptyPip}, {22, &m_HPOverlay[0]}, {23, &m_HPOverlay[1]}};
    for (const auto& [nRow, pSprite] : rows)
        CQmInterfaceManager::GetInstance()->GetInterfaceTable()->SetSprite(nRow, pSprite, GetLayout());
}

void CQmPlayerGauge::Render()
{
    if (!m_bShow)
        return;
    SelectLayer();
    const CQmGameObject* pHero = ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(m_nPlayer));
    m_Frame.Draw();
    DrawHealth(pHero ? pHero->m_nHP : 0, pHero ? pHero->m_nMaxHP : 100);
    DrawOrbs(pHero ? pHero->m_nOrb : 0, pHero ? pHero->m_nOrbLevel : -1);
    DrawKills(pHero ? pHero->m_nKillCount : m_nKills);
}

void CQmPlayerGauge::DrawHealth(int nHP, int nMaxHP) const
{
    DrawBar(m_HPBar, nMaxHP > 0 ? float(nHP) / float(nMaxHP) : 0);
    for (const CQmInterfaceSprite& overlay : m_HPOverlay)
        overlay.Draw();
}

/// nLevel -1: there are no pips to show.
void CQmPlayerGauge::DrawOrbs(int nOrb, int nLevel) const
{
    DrawBar(m_OrbBar, float(nOrb) * ORB_SHARE);
    for (int i = 0; i < PIPS && nLevel >= 0; ++i) {
        for (CQmInterfaceSprite pip : {m_EmptyPip, m_FullPip}) {
            pip.x = m_EmptyPip.x + PIP_DISTANCE * i;
            pip.y = m_EmptyPip.y;
            pip.Draw();
            if (i >= nLevel)
                break;
        }
    }
}

void CQmPlayerGauge::DrawKills(int nKills)
{
    if (nKills != m_nKills) {
        m_nKills = nKills;
        m_nPulse = PULSE_FRAMES;
    }
    char szText[96];
    std::snprintf(szText, sizeof szText, "@(reset)@(align=1)@(scale=1.1,1.1)%d", m_nKills);
    DrawNumber(szText);
    if (m_nPulse == 0)
        return;
    const int nGrowth = 8 - m_nPulse;
    const float fScale = float(nGrowth * nGrowth) * 0.1f + 1.1f;
    std::snprintf(szText, sizeof szText, "@(reset)@(align=1)@(scale=%1.1f,%1.1f)@(color=255,255,255,%d)%d", fScale, fScale,
                  int(float(m_nPulse) * 63.75f), m_nKills);
    DrawNumber(szText);
    --m_nPulse;
}
