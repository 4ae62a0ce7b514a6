#pragma once

#include "twcross.h"

class CTwDataStream;

/// Light, fog and picture settings of a stage. Colours are red, green, blue, alpha.
struct TWEnvironment
{
    int nVersion = 101;   // as files have it; 0: they hold no settings
    CTwCross Light;
    float Ambient[4] = {1, 1, 1, 1}, Diffuse[4] = {1, 1, 1, 1}, Specular[4] = {1, 1, 1, 1}, Fog[4] = {1, 1, 1, 1};
    float fFogStart = 0, fFogEnd = 0;
    float fGlow = 0, fHighlight = 0;   // the scene's own share is 1 - fGlow
    float fFarClip = 200000, fFar2 = 200000, fFar3 = 200000;
    float fSceneIntensity = 1, fGlowIntensity = 0, fHighlightIntensity = 0;

    /// Reads a light set or .set file, whose form follows from its length. false: damaged, and nothing changes. szSky holds
    /// 260 characters and is "" when the file names no sky; it may be null. Far distances and glow that the file lacks are kept.
    bool ReadSet(CTwDataStream& stream, char* szSky);

    /// A light set, or with a sky skin's name a .set file.
    bool WriteSet(CTwDataStream& stream, const char* szSky) const;

    // The block inside a map: 172 bytes, or in older maps up to 156 without padding. Other sizes are stepped over.
    bool ReadBlock(CTwDataStream& stream, DWORD nSize);
    bool WriteBlock(CTwDataStream& stream) const;
    static constexpr DWORD BLOCK_SIZE = 172;
};
