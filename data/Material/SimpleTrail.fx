// The trail of a blade: u is the time at which the blade was there, v runs from its base to its tip.
#include "Behind.fxh"

float4x4 ViewProj;
float curTime;
float life = 1;
float lifeRsq = 1;   // 1 / life

texture maskTexture;   // streaks; u along the age
texture envTexture;    // the scene
SCENE_SAMPLER(MaskSampler, maskTexture)
SCENE_SAMPLER(SceneSampler, envTexture)

struct TRAIL
{
    float4 position : POSITION;
    float3 colour : TEXCOORD0;
    float3 key : TEXCOORD1;      // age, v, 1 where the trail exists
    float4 screen : TEXCOORD2;
};

TRAIL TrailVertex(float3 position : POSITION, float3 colour : COLOR0, float2 key : TEXCOORD0)
{
    TRAIL o;
    o.position = mul(float4(position, 1), ViewProj);
    o.colour = colour;
    o.key = float3((curTime - key.x) * lifeRsq, key.y, key.x > 0);
    o.screen = o.position;
    return o;
}

float4 TrailPixel(TRAIL i) : COLOR
{
    float mask = tex2D(MaskSampler, saturate(i.key.xy)).a;
    float3 scene = tex2D(SceneSampler, ScreenPlace(i.screen) + mask * 0.02).rgb;
    return float4(scene + i.colour * mask * 0.8, saturate(mask * 1.3) * saturate(1 - i.key.x) * i.key.z);
}

technique Trail { pass P0 { VertexShader = compile vs_3_0 TrailVertex(); PixelShader = compile ps_3_0 TrailPixel(); } }
