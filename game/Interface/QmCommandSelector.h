#pragma once

#include "QmInterfaceDataDefine.h"

/// The cross of orders that a player holds open; the second stick chooses.
class CQmCommandSelector : public CQmInterfaceObject
{
public:
    void Setup() override;
    void Update() override;
    void OnInput(int nPlayer, int nButton, int nValue) override;

private:
    enum DIRECTION
    {
        DIRECTION_NONE = -1,
        DIRECTION_LEFT,
        DIRECTION_RIGHT,
        DIRECTION_UP,
        DIRECTION_DOWN,
        DIRECTION_COUNT
    };

    void Select(int nDirection);

    bool m_bShow = false;
    int m_nDirection = DIRECTION_NONE;
    CQmInterfaceSprite m_Normal[DIRECTION_COUNT], m_Chosen[DIRECTION_COUNT];
};
