#include "QmCommandSelector.h"

#include "QmGameState.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmWorld.h"

void CQmCommandSelector::Setup()
{
    constexpr int rows[DIRECTION_COUNT] = {20, 18, 9, 11};   // the chosen picture follows
    const CQmUVTable& table = *CQmInterfaceManager::GetInstance()->GetInterfaceTable();
    for (int i = 0; i < DIRECTION_COUNT; ++i) {
        table.SetSprite(rows[i], &m_Normal[i], GetLayout());
        table.SetSprite(rows[i] + 1, &m_Chosen[i], GetLayout());
    }
}

void CQmCommandSelector::OnInput(int nPlayer, int nButton, int nValue)
{
    constexpr int nThreshold = 22936;
    if (nPlayer != m_nPlayer || IsStageStill())
        return;
    if (nButton == BUTTON_COMMAND) {
        m_bShow = nValue > 0 && !CQmInput::GetInstance()->IsFilm();
        if (!m_bShow)
            m_nDirection = DIRECTION_NONE;
    } else if (nButton == BUTTON_ZOOM_OUT && m_bShow) {
        const POINT stick = CQmInput::GetInstance()->GetStick(nPlayer, 1);
        if (stick.x > nThreshold)
            Select(DIRECTION_RIGHT);
        else if (stick.x < -nThreshold)
            Select(DIRECTION_LEFT);
        else if (stick.y > nThreshold)
            Select(DIRECTION_UP);
        else if (stick.y < -nThreshold)
            Select(DIRECTION_DOWN);
    }
}

/// Up and down call the guardians; the other orders have no effect.
void CQmCommandSelector::Select(int nDirection)
{
    if (nDirection == m_nDirection)
        return;
    m_nDirection = nDirection;
    if (nDirection == DIRECTION_UP || nDirection == DIRECTION_DOWN)
        CQmWorld::GetInstance()->SignalGuardians(m_nPlayer);
}

void CQmCommandSelector::Update()
{
    if (!m_bShow)
        return;
    SelectLayer();
    for (int i = 0; i < DIRECTION_COUNT; ++i)
        (i == m_nDirection ? m_Chosen : m_Normal)[i].DrawPart(1);
}
