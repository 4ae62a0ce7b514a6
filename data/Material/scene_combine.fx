// The finished picture: the scene, its glow and its highlights.
#include "Screen.fxh"

float4 addColor;
float SceneIntensity = 0.6;
float GlowIntensity = 0.4;
float HighlightIntensity = 0.15;

texture FinalTexture;
texture BackBufferTexture;
SCREEN_SAMPLER(FinalSampler, FinalTexture)
POINT_SAMPLER(BackBufferSampler, BackBufferTexture)   // a texel for each pixel

float4 CombinePixel(float2 uv : TEXCOORD0) : COLOR
{
    float4 glow = tex2D(FinalSampler, uv);
    float3 colour = tex2D(BackBufferSampler, uv).rgb * SceneIntensity + glow.rgb * GlowIntensity + glow.a * HighlightIntensity;
    return float4(colour + addColor.rgb, 1);
}

SCREEN_TECHNIQUE(CombinePixel)
