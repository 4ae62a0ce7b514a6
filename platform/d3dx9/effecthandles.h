#pragma once
// Handles that every effect understands: names of parameters, numbers of techniques and passes.
#include "d3dx9.h"

#include <string>

struct D3DXName
{
    enum Kind
    {
        Parameter,
        Technique,
        Pass
    } kind;
    UINT number;   // of the name among all names, or the index
    std::string text;
};

/// The handle of a parameter name, the same for the whole run.
D3DXHANDLE InternName(const std::string& name);
/// 0 when no effect has had a parameter of that name.
D3DXHANDLE FindName(const char* szName);
D3DXHANDLE InternIndex(D3DXName::Kind kind, UINT nIndex);
