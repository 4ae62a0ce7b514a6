#pragma once
// Names of render and sampler states in effect files, and of their values.
#include "effecttext.h"

/// One name of a state. `words` are its values by name, ended by null; floats are stored as their bits.
struct StateWord
{
    const char* name;
    DWORD value;
};
struct StateName
{
    const char* name;
    int type;   // D3DRENDERSTATETYPE or D3DSAMPLERSTATETYPE
    const StateWord* words;
    bool isFloat;
};

/// Null for a state that effects cannot set.
const StateName* FindRenderState(const Token& name);
const StateName* FindSamplerState(const Token& name);
