#pragma once

#include <cstdint>

class C3DDevice;

enum FX_STATE
{
    FX_STATE_IDLE,
    FX_STATE_RUNNING,
    FX_STATE_FINISHED,   // deleted in the next update
    FX_STATE_ENDING      // still stepped and drawn
};

/// One effect of the stage.
class CQmFXBase
{
public:
    virtual ~CQmFXBase() = default;
    virtual void Process() {}          // once a frame, unless the game pauses
    virtual void Draw(C3DDevice*) {}   // over the scene, once per camera
    virtual intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3);
    virtual void Render() {}   // once a frame: places what the engine draws

    bool IsActive() const { return m_nState == FX_STATE_RUNNING || m_nState == FX_STATE_ENDING; }

    int m_nState = FX_STATE_IDLE;
};

/// An effect that FXMSG_PLAY starts and FXMSG_STOP stops. The kinds that need more than that, or know only one of the two messages,
/// answer them on their own.
class CQmFXSwitchable : public CQmFXBase
{
public:
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
};
