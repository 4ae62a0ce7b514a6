#pragma once
#include "FXPropertyHost.h"
#include "twparticlefile.h"

// Choices of blending, in the order of their Direct3D codes, which begin at 1
constexpr const char* BLEND_OPERATIONS = "D3DBLENDOP_ADD|D3DBLENDOP_SUBTRACT|D3DBLENDOP_REVSUBTRACT|D3DBLENDOP_MIN|D3DBLENDOP_MAX";
constexpr const char* BLEND_FACTORS =
    "D3DBLEND_ZERO|D3DBLEND_ONE|D3DBLEND_SRCCOLOR|D3DBLEND_INVSRCCOLOR|D3DBLEND_SRCALPHA|D3DBLEND_INVSRCALPHA|D3DBLEND_DESTALPHA|"
    "D3DBLEND_INVDESTALPHA|D3DBLEND_DESTCOLOR|D3DBLEND_INVDESTCOLOR|D3DBLEND_SRCALPHASAT";

enum PARTICLE_GROUP
{
    PARTICLE_LIFE,
    PARTICLE_ROTATION,
    PARTICLE_SPEED,
    PARTICLE_GRAVITY,
    PARTICLE_RESISTANCE,
    PARTICLE_COLOR,
    PARTICLE_ALPHA,
    PARTICLE_SCALE,
    PARTICLE_BLEND,
    PARTICLE_TEXTURE_ANIMATION,
    PARTICLE_GROUP_COUNT
};

/// The parameters of an emitter, by groups.
const std::vector<FXPageRow>& GetParticleParameters();

/// Gives the item the emitter's value as it is edited, with its bounds.
void ReadParticleParameter(const PARTICLE_EMITTER_DATA& data, int nGroup, int nItem, CFXPropertyItem& item);
void WriteParticleParameter(PARTICLE_EMITTER_DATA& data, int nGroup, int nItem, const CFXPropertyItem& item);

/// What a new emitter begins with.
PARTICLE_EMITTER_DATA GetNewEmitterData();
