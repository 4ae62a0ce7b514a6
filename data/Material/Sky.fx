// The sky.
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
    return float4(LightOfSky(surface.rgb), surface.a * MaterialAmbient.w);
}

technique Rigid { pass P0 { VertexShader = compile vs_3_0 RigidVertex(); PixelShader = compile ps_3_0 SkyPixel(); } }
