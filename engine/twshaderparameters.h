#pragma once

#include "twmaterial.h"

#include <span>

/// A parameter that effects name by its semantic. Either the engine sets it for every draw, or artists edit it.
struct TwShaderParameter
{
    enum Class
    {
        MATRIX,
        VECTOR,
        SCALAR,
        TEXTURE
    };
    using SetValue = void(ID3DXEffect& effect, D3DXHANDLE hParameter);
    using SetValueOfObject = void(ID3DXEffect& effect, D3DXHANDLE hParameter, const CTwMaterial& material);

    const char* szSemantic;
    Class nClass;
    SetValue* pfnSet;                             // the same for all objects of a scene
    int nCode = TW_PARAM_UNKNOWN;                 // TwParameterCode, when artists edit it
    const char* szParameter = nullptr;            // when given, only the parameter of that name is bound
    SetValueOfObject* pfnSetOfObject = nullptr;   // depends on where the object stands

    bool IsEditable() const { return !pfnSet && !pfnSetOfObject; }
};

/// All that the engine knows. A new semantic gets its row there.
std::span<const TwShaderParameter> TwGetShaderParameters();
