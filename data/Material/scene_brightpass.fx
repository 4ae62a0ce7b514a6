// Only what is brighter than the threshold.
#include "Bright.fxh"

float4 BrightPixel(float2 uv : TEXCOORD0) : COLOR
{
    float3 colour = tex2D(SceneSampler, uv).rgb;
    float share = Highlight(colour);
    return float4(colour * share, share);
}

SCREEN_TECHNIQUE(BrightPixel)
