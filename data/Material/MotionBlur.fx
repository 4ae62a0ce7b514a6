// The whole picture trembles and takes on the colour of the table, strongest at its edges.
#include "Behind.fxh"

float fTime;
float4 vConst;   // shift x, y; strength; persistence

texture backTexture;
texture noiseTexture;
texture tableTexture;
SCENE_SAMPLER(BackSampler, backTexture)
REPEATING_SAMPLER(sampler2D, NoiseSampler, noiseTexture)
SCENE_SAMPLER(TableSampler, tableTexture)

struct BLUR
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
};

BLUR BlurVertex(float2 position : POSITION, float2 uv : TEXCOORD0)
{
    BLUR o;
    o.position = float4(position, 0, 1);
    o.uv = uv;
    return o;
}

float4 BlurPixel(float2 uv : TEXCOORD0) : COLOR
{
    float2 noise = (tex2D(NoiseSampler, uv + fTime).rg - 0.5) * 0.01;
    float2 place = uv + vConst.xy + noise;
    float3 scene = tex2D(BackSampler, 1 - abs(1 - abs(place))).rgb;   // mirrored beyond the edges
    float3 tone = tex2D(TableSampler, float2(dot(scene, float3(0.3, 0.59, 0.11)), 0.5)).rgb;
    return float4(lerp(scene, tone, 0.3), 0.6 * vConst.z * saturate(length(uv * 2 - 1)));
}

technique Blur { pass P0 { VertexShader = compile vs_3_0 BlurVertex(); PixelShader = compile ps_3_0 BlurPixel(); } }
