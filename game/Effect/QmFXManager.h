#pragma once

#include "SmartPtr.h"
#include "d3dx9math.h"
#include "twkernel.h"

#include <memory>
#include <vector>

class CQmFXBase;

enum FX_KIND
{
    FX_SIMPLE_TRAIL,
    FX_SCREEN_WATER_DROP,
    FX_LENS_FLARE,
    FX_TIDAL_WAVE,
    FX_SCREEN_MOTION_BLUR,
    FX_METEOR,
    FX_METEOR_SMALL,
    FX_SIMPLE_PLAY,
    FX_EARTH_EXPLODE
};

enum FX_MESSAGE
{
    FXMSG_INIT = 5000,   // trail: texture name or null; meteors: const float* size; simple player: list file name
    FXMSG_PLAY = 5001,   // drops: int rate, const float* largest size or null; simple player: int position, const CTwCross*
    FXMSG_STOP = 5002,   // drops: 1 = at once
    FXMSG_FINISH = 5003,
    FXMSG_SET_COLOR = 5004,       // trail: const float[3]
    FXMSG_SET_VALUE = 5005,       // trail, drops: life of what they leave, const float* frames
    FXMSG_SET_PLACE = 5006,       // meteors: const float[3] direction, const float[3] position, const float* speed or null
    FXMSG_GET_STATE = 5007,       // int*
    FXMSG_ADD_SEGMENT = 5010,     // trail: const float[6], base and tip
    FXMSG_SET_LIGHT = 5020,       // lens flare: const float[3], the light's front
    FXMSG_PLAY_ATTACHED = 5022,   // simple player: const FX_ATTACH_INFO*
    FXMSG_SET_STRENGTH = 5040,    // motion blur: const float*
    FXMSG_GET_COUNT = 5060,       // tidal wave: int*
    FXMSG_GET_POINT = 5061,       // tidal wave: int i, float[3]
    FXMSG_GET_POINT_VELOCITY = 5062,
    FXMSG_EXPLODE = 5070
};

/// An effect that follows a unit.
struct FX_ATTACH_INFO
{
    int nParticleGroup;
    bool bLoop, bOption;
    float fScale;
    CSmartPtr hUnit;
    const D3DXVECTOR3* pOffset;
};

/// The stage's effects, by index. Messages to -1 have no effect.
class CQmFXManager : public CTwRenderCallback
{
public:
    CQmFXManager();
    ~CQmFXManager() override;

    int Create(int nKind);           // FX_KIND; -1: no room
    int CreateDeferred(int nKind);   // made in the next Update, before the posted messages arrive
    intptr_t SendFXMessage(int nIndex, int nMsg, intptr_t p1 = 0, intptr_t p2 = 0, intptr_t p3 = 0);
    /// Delivered in the next Update; what the values point to must live until then.
    int PostFXMessage(int nIndex, int nMsg, intptr_t p1 = 0, intptr_t p2 = 0, intptr_t p3 = 0);
    void Update();   // once a frame, drawn or not, like Render
    void Render();
    void Draw(C3DDevice* pDevice) override;   // once per camera

    int GetWaveDrops();   // the drops on the lens that all tidal waves share

private:
    struct Message
    {
        int nIndex, nMsg;
        intptr_t p1, p2, p3;
    };
    struct Creation
    {
        int nKind, nIndex;
    };

    int FindFreeSlot() const;

    std::vector<std::unique_ptr<CQmFXBase>> m_Pool;   // null: a free slot
    std::vector<Message> m_Messages;
    std::vector<Creation> m_Creations;
    int m_nWaveDrops = -1;   // made when a wave first asks for them
    int m_nLastFrame = -1;   // of the game, when the effects were stepped
};
