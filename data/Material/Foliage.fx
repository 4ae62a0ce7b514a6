// Leaves and grass: equally bright from all sides, swaying at the top of the texture.
#include "Model.fxh"

float NoisePower : NoisePower = 6;
float4x4 ViewInverse : VIEWINVERSE;
float CardsAtLeast = 0;   // the share that stays however near one comes; programs that show a single model ask for all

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

float3 Sway(float3 position, float2 uv, float3 world)
{
    position.xz += sin(Time * 2 + world.xz * 0.01) * (NoisePower * (1 - uv.y));
    return position;
}

MODEL ThinOut(MODEL o)
{
    o.normal.x = max(saturate((length(o.view) - 200) / 350), CardsAtLeast);   // how many cards are left before the lens
    return o;
}

MODEL FoliageVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0)
{
    return ThinOut(RigidVertex(Sway(position, uv, mul(float4(position, 1), World).xyz), normal, uv));
}

MODEL InstancedFoliageVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0, COPY copy)
{
    float3 world = mul(float4(mul(float4(position, 1), GetPlace(copy)), 1), ViewInverse).xyz;
    return ThinOut(InstancedVertex(Sway(position, uv, world), normal, uv, copy));
}

float4 FoliagePixel(MODEL i) : COLOR
{
    float4 surface = tex2D(DiffuseSampler, i.uv);
    float sun = 0.6 + 0.4 * ReadHardShadow(ShadowSampler, i.light);   // leaves let some of it through
    float3 light = LightAmbient.rgb * MaterialAmbient.rgb + LightColor.rgb * MaterialDiffuse.rgb * sun;
    float card = (floor(i.uv.x * 4) + 0.5) / 4;   // each with one of the texture's four pictures; whole ones go, no piece floats
    float blade = step(card, i.normal.x * saturate(MaterialAmbient.w * 3));   // faded leaves would still add up
    return float4(AddFog(surface.rgb * light, i.view), surface.a * MaterialAmbient.w * blade);
}

technique Rigid { pass P0 { VertexShader = compile vs_3_0 FoliageVertex(); PixelShader = compile ps_3_0 FoliagePixel(); } }
technique Instanced { pass P0 { VertexShader = compile vs_3_0 InstancedFoliageVertex(); PixelShader = compile ps_3_0 FoliagePixel(); } }
