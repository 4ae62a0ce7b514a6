#pragma once

#include "twfxtable.h"

#include <memory>

class CTwDataStream;

/// A material parameter that a key table drives.
struct TwFXCustomParameter
{
    int nTarget = -1;   // sub-mesh << 16 | parameter; -1: none
    int nKind = -1;     // 0 a number, 1 three, over the element's time 0 to 1; 2 steps, 3 a number, over its frames
    CTwFXTable Table;
};

/// What an effect file says about a mesh element beyond the elements' common part.
struct TwFXMeshData
{
    int nReserved = 0;
    int nFacingMode = 0;                               // turns the mesh toward the camera; 0: not
    int nFacingAxis = 0;                               // about x, y or z; 4: freely
    int nBlendOp = 1, nSrcBlend = 5, nDestBlend = 6;   // Direct3D codes
    int nDepth = 1;
    CTwFXTable AxisScale[3];   // without keys 1
    TwFXCustomParameter Custom[4];

    bool Load(CTwDataStream* pStream, float fVersion);   // false: damaged
};
