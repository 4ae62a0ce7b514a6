// The sky: its picture, in the colour of the light. By day that leaves it as it is.
#include "Model.fxh"

texture diffuseTexture;
sampler2D DiffuseSampler = sampler_state
{
    Texture = <diffuseTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;   // a texel covers several pixels
    AddressU = Wrap;
    AddressV = Clamp;
};

float4 SkyPixel(MODEL i) : COLOR
{
    float4 surface = tex2D(DiffuseSampler, i.uv);
    const float3 day = float3(1.27, 1.24, 1.18);   // ambient and sun together
    return float4(surface.rgb * saturate((LightAmbient.rgb + LightColor.rgb) / day), surface.a * MaterialAmbient.w);
}

technique Rigid { pass P0 { VertexShader = compile vs_3_0 RigidVertex(); PixelShader = compile ps_3_0 SkyPixel(); } }
