#include "QmFXBase.h"

#include "QmFXManager.h"

intptr_t CQmFXBase::ProcessMessage(int nMsg, intptr_t p1, intptr_t, intptr_t)
{
    switch (nMsg) {
    case FXMSG_FINISH:
        m_nState = FX_STATE_FINISHED;
        return 1;
    case FXMSG_GET_STATE:
        *reinterpret_cast<int*>(p1) = m_nState;
        return 1;
    default:
        return 0;
    }
}

intptr_t CQmFXSwitchable::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMsg) {
    case FXMSG_PLAY:
        m_nState = FX_STATE_RUNNING;
        return 1;
    case FXMSG_STOP:
        m_nState = FX_STATE_IDLE;
        return 1;
    default:
        return CQmFXBase::ProcessMessage(nMsg, p1, p2, p3);
    }
}
