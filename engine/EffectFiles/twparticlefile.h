#pragma once

#include "twfxtable.h"
#include "d3dx9math.h"

#include <string>
#include <vector>

class CTwDataStream;

/// How an emitter's particles are born, move and look. Times are frames of the effects' clock, but speeds and gravity count
/// seconds, of which the shader takes 30 frames of nLife for one.
struct PARTICLE_EMITTER_DATA
{
    int nParticleCount;
    int nLife;
    int nEmissionFrames;   // over which all particles are released
    float fSpeedMin, fSpeedMax;
    D3DXVECTOR3 vDirection;
    float fSpread;   // degrees
    float fGravity;
    D3DXVECTOR3 vGravity;
    float fSpinStart, fSpinEnd;   // 64ths of a turn
    float fResistTime;            // fraction of the life after which particles slow down
    float fResistLength;          // by this fraction
    int nTextureRepeat;
    int nReserved;
    int bRandomSpin;
    int nBlendOp, nSrcBlend, nDestBlend;   // Direct3D code - 1
    int bAttached;                         // particles stay with the emitter although their object records world positions
    int bScreen;                           // the picture is a distortion of the scene behind
};
static_assert(sizeof(PARTICLE_EMITTER_DATA) == 100);

constexpr int MAX_EMITTER_PARTICLES = 16384;   // four corners each, within 16-bit indices

/// An emitter as it stands in a particle file.
struct TwParticleEmitterRecord
{
    PARTICLE_EMITTER_DATA Param{};
    CTwFXTable Color, Alpha, Scale;   // over the particle's life, 0 to 1

    bool Load(CTwDataStream* pStream, int nVersion);   // false: damaged
    void Save(CTwDataStream* pStream) const;
};

struct TwParticleFile
{
    struct Emitter
    {
        std::string sTexture;
        TwParticleEmitterRecord Record;
    };
    int nVersion = 0;
    std::vector<Emitter> Emitters;

    bool Load(CTwDataStream* pStream);   // false: damaged
    bool IsOld() const { return nVersion < 12; }

    // A file is this header, then for each emitter its texture name and record.
    static void SaveHeader(CTwDataStream* pStream, int nEmitterCount);
    static void SaveTextureName(CTwDataStream* pStream, const std::string& path);   // without folders
};
