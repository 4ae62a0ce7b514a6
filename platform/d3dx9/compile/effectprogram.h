#pragma once
// A compiled effect file: parameters, samplers, techniques and shaders, without values set by a program.
#include "d3dx9compile.h"

#include <string>

/// A numeric or texture declaration. Numbers lie in one of three register arrays, by their type.
struct EffectParameter
{
    std::string name, semantic;
    bool shared = false;
    D3DXPARAMETER_CLASS kind = D3DXPC_SCALAR;
    D3DXPARAMETER_TYPE type = D3DXPT_FLOAT;
    UINT rows = 1, columns = 1, elements = 0;   // elements: 0 for what is no array
    UINT place = 0;                             // of the first number, four to a register
    std::vector<float> values;                  // declared ones, packed; empty: all zero

    bool IsTexture() const { return kind == D3DXPC_OBJECT; }
    /// Rows of all elements together; each begins at a register of its own.
    UINT AllRows() const { return (elements ? elements : 1) * rows; }
};

struct EffectSamplerState
{
    D3DSAMPLERSTATETYPE type;
    DWORD value;
};

struct EffectSampler
{
    std::string name;
    UINT stage = 0;
    int texture = -1;   // parameter; -1: whatever the program has set
    std::vector<EffectSamplerState> states;
};

struct EffectRenderState
{
    D3DRENDERSTATETYPE type;
    DWORD value;
};

struct EffectPass
{
    std::string name;
    std::vector<EffectRenderState> states;
    std::vector<DWORD> vertexShader, pixelShader;   // packed; both empty: fixed function
    std::vector<UINT> samplers;                     // those that the shaders read
};

struct EffectTechnique
{
    std::string name;
    std::vector<EffectPass> passes;
};

struct EffectProgram
{
    std::vector<EffectParameter> parameters;
    std::vector<EffectSampler> samplers;
    std::vector<EffectTechnique> techniques;
    UINT functions = 0;
    UINT floats = 0, ints = 0, bools = 0;   // registers of each array
};
