// Everything solid and dull.
#include "Model.fxh"

texture diffuseTexture;
sampler2D DiffuseSampler = sampler_state
{
    Texture = <diffuseTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};

float4 DiffusePixel(MODEL i) : COLOR
{
    float4 surface = tex2D(DiffuseSampler, i.uv);
    float3 light = LightOn(i, normalize(i.normal), ReadShadow(ShadowSampler, i.light));
    return float4(AddFog(surface.rgb * light, i.view), surface.a * MaterialAmbient.w);
}

MODEL_TECHNIQUES(DiffusePixel)
