#include "twshaderparameters.h"

#include "d3dx9.h"
#include "twdiagnostics.h"
#include "twimageprocess.h"
#include "twkernel.h"
#include "twshadowmgr.h"

namespace {

using enum TwShaderParameter::Class;

const D3DXVECTOR4* ToVector(const float* pValues) { return reinterpret_cast<const D3DXVECTOR4*>(pValues); }

// Where the object stands, and the camera

void SetWorld(ID3DXEffect& effect, D3DXHANDLE h, const CTwMaterial& material) { effect.SetMatrix(h, &material.GetWorldMatrix()); }
void SetView(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetMatrix(h, Kernel().GetViewMatrix()); }
void SetViewInverse(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetMatrix(h, Kernel().GetActiveCameraMatrix()); }
void SetProjection(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetMatrix(h, Kernel().GetProjectionMatrix()); }
void SetViewProjection(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetMatrix(h, Kernel().GetViewProjectionMatrix()); }

void SetWorldView(ID3DXEffect& effect, D3DXHANDLE h, const CTwMaterial& material) { effect.SetMatrix(h, &material.GetWorldViewMatrix()); }

void SetWorldViewProjection(ID3DXEffect& effect, D3DXHANDLE h, const CTwMaterial& material)
{
    const D3DXMATRIX matrix = material.GetWorldMatrix() * *Kernel().GetViewProjectionMatrix();
    effect.SetMatrix(h, &matrix);
}

void SetWorldViewInverseTranspose(ID3DXEffect& effect, D3DXHANDLE h, const CTwMaterial& material)
{
    D3DXMATRIX matrix;
    D3DXMatrixInverse(&matrix, nullptr, &material.GetWorldViewMatrix());
    effect.SetMatrix(h, D3DXMatrixTranspose(&matrix, &matrix));
}

void SetInView(ID3DXEffect& effect, D3DXHANDLE h, const D3DXVECTOR4& direction)
{
    D3DXVECTOR4 view;
    effect.SetVector(h, D3DXVec4Transform(&view, &direction, Kernel().GetViewMatrix()));
}

// Light, fog and time. Without a directional light the effect keeps its own values.

template <const float* (CTwKernel::*pfnGet)()>
void SetLightValue(ID3DXEffect& effect, D3DXHANDLE h)
{
    if (const float* pValues = (Kernel().*pfnGet)())
        effect.SetVector(h, ToVector(pValues));
}

void SetLightDirectionInView(ID3DXEffect& effect, D3DXHANDLE h)
{
    if (const float* pDirection = Kernel().GetLightDirection())
        SetInView(effect, h, *ToVector(pDirection));
}

void SetFogFactor(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetVector(h, Kernel().GetFogFactor()); }
void SetFogColor(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetVector(h, Kernel().GetFogColor()); }
void SetTime(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetFloat(h, Kernel().GetTime()); }
void ReportRemoved(ID3DXEffect&, D3DXHANDLE) { TwAssert(false, "Removed Parameter!!"); }

// Shadows

const D3DXMATRIX& GetLightMatrix(const CTwShadowMgr& shadow)
{
    return shadow.IsShadowPass() ? shadow.GetLightViewProjection() : shadow.GetLightTextureMatrix();
}

void SetWorldToLight(ID3DXEffect& effect, D3DXHANDLE h, const CTwMaterial& material)
{
    if (const CTwShadowMgr* pShadow = Kernel().GetShadowMgr()) {
        const D3DXMATRIX matrix = material.GetWorldMatrix() * GetLightMatrix(*pShadow);
        effect.SetMatrix(h, &matrix);
    }
}

void SetLight(ID3DXEffect& effect, D3DXHANDLE h)
{
    if (const CTwShadowMgr* pShadow = Kernel().GetShadowMgr())
        effect.SetMatrix(h, &GetLightMatrix(*pShadow));
}

void SetViewToLight(ID3DXEffect& effect, D3DXHANDLE h)
{
    if (const CTwShadowMgr* pShadow = Kernel().GetShadowMgr())
        effect.SetMatrix(h, &pShadow->GetViewToLight());
}

void SetShadowDirectionInView(ID3DXEffect& effect, D3DXHANDLE h)
{
    if (const CTwShadowMgr* pShadow = Kernel().GetShadowMgr())
        SetInView(effect, h, pShadow->GetLightDirection4());
}

void SetShadowMap(ID3DXEffect& effect, D3DXHANDLE h)
{
    const CTwShadowMgr* pShadow = Kernel().GetShadowMgr();
    const bool bShown = Kernel().GetWorld() && pShadow;
    effect.SetTexture(h, bShown ? pShadow->GetShadowTexture() : Kernel().GetTexture(Kernel().GetBlankTexture()));
}

// The world and the picture

void SetWorldLightMap(ID3DXEffect& effect, D3DXHANDLE h)
{
    const int nSlot = Kernel().GetWorldLightMap();
    effect.SetTexture(h, Kernel().GetTexture(nSlot == -1 ? Kernel().GetBlankTexture() : nSlot));
}

void SetWorldSize(ID3DXEffect& effect, D3DXHANDLE h)
{
    if (Kernel().GetWorldLightMap() == -1)
        return;
    const D3DXVECTOR4 size(Kernel().GetWorldSizeX(), Kernel().GetWorldSizeZ(), 0, 0);
    effect.SetVector(h, &size);
}

void SetScreenBuffer(ID3DXEffect& effect, D3DXHANDLE h)
{
    if (const CTwImageProcess* pProcess = Kernel().GetImageProcess())
        effect.SetTexture(h, Kernel().GetTexture(pProcess->GetCaptureTextureIndex()));
}

void SetReflection(ID3DXEffect& effect, D3DXHANDLE h) { effect.SetTexture(h, Kernel().GetWaterReflectionTexture()); }

constexpr TwShaderParameter OfObject(const char* szSemantic, TwShaderParameter::SetValueOfObject* pfnSet)
{
    return {szSemantic, MATRIX, nullptr, TW_PARAM_UNKNOWN, nullptr, pfnSet};
}

const TwShaderParameter PARAMETERS[] = {
    OfObject("world", SetWorld),
    {"view", MATRIX, SetView},
    {"viewinverse", MATRIX, SetViewInverse},
    {"ViewInverseTranspose", MATRIX, SetView},
    {"projection", MATRIX, SetProjection},
    OfObject("worldview", SetWorldView),
    OfObject("worldviewinverseTranspose", SetWorldViewInverseTranspose),
    {"viewprojection", MATRIX, SetViewProjection},
    OfObject("worldviewprojection", SetWorldViewProjection),
    OfObject("worldinversetranspose", SetWorld),
    OfObject("SHADOW_ALL", SetWorldToLight),
    {"SHADOW_NOWORLD_ALL", MATRIX, SetLight},
    {"SHADOW_NOVIEW_ALL", MATRIX, SetViewToLight},

    {"LightDiffuse", VECTOR, SetLightValue<&CTwKernel::GetLightDiffuse>, TW_PARAM_UNKNOWN, "LightColor"},
    {"LightSpecular", VECTOR, SetLightValue<&CTwKernel::GetLightSpecular>, TW_PARAM_UNKNOWN, "LightSpecular"},
    {"LightAmbient", VECTOR, SetLightValue<&CTwKernel::GetLightAmbient>, TW_PARAM_UNKNOWN, "LightAmbient"},
    {"CameraPosition", VECTOR, ReportRemoved},
    {"Direction", VECTOR, SetLightValue<&CTwKernel::GetLightDirection>},
    {"LightDirectionViewSpace", VECTOR, SetLightDirectionInView},
    {"FOGFACTOR", VECTOR, SetFogFactor},
    {"FOGCOLOR", VECTOR, SetFogColor},
    {"ShadowLightDirectionViewSpace", VECTOR, SetShadowDirectionInView},
    {"RcpWorldSize", VECTOR, SetWorldSize},
    {"MaterialAmbient", VECTOR, nullptr, TW_PARAM_MATERIAL_AMBIENT},
    {"MaterialDiffuse", VECTOR, nullptr, TW_PARAM_MATERIAL_DIFFUSE},
    {"MaterialSpecular", VECTOR, nullptr, TW_PARAM_MATERIAL_SPECULAR},
    {"uvanimation_position", VECTOR, nullptr, TW_PARAM_UV_POSITION},
    {"uvanimation_rotation", VECTOR, nullptr, TW_PARAM_UV_ROTATION},
    {"uvanimation_scale", VECTOR, nullptr, TW_PARAM_UV_SCALE},

    {"Time", SCALAR, SetTime},
    {"SpecularPower", SCALAR, nullptr, TW_PARAM_SPECULAR_POWER},
    {"BumpPower", SCALAR, nullptr, TW_PARAM_BUMP_POWER},
    {"ReflectPower", SCALAR, nullptr, TW_PARAM_REFLECT_POWER},
    {"morph_weight", SCALAR, nullptr, TW_PARAM_MORPH_WEIGHT},
    {"fx_custom0", SCALAR, nullptr, TW_PARAM_FX_CUSTOM0},
    {"fx_custom1", SCALAR, nullptr, TW_PARAM_FX_CUSTOM0 + 1},
    {"fx_custom2", SCALAR, nullptr, TW_PARAM_FX_CUSTOM0 + 2},
    {"fx_custom3", SCALAR, nullptr, TW_PARAM_FX_CUSTOM3},
    {"NoisePower", SCALAR, nullptr, TW_PARAM_NOISE_POWER},
    {"WaterSpeed", SCALAR, nullptr, TW_PARAM_WATER_SPEED},

    {"SHADOWMAP", TEXTURE, SetShadowMap},
    {"WORLDLIGHTMAP", TEXTURE, SetWorldLightMap},
    {"ScreenBuffer", TEXTURE, SetScreenBuffer},
    {"REFLECTMAP", TEXTURE, SetReflection},
};

}

std::span<const TwShaderParameter> TwGetShaderParameters() { return PARAMETERS; }
