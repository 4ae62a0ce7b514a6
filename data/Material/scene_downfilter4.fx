// A quarter of the picture's size; alpha receives the highlights.
#include "Bright.fxh"

float4 DownPixel(float2 uv : TEXCOORD0) : COLOR
{
    float2 texel = 1 / ScreenSize.xy;
    float3 colour = tex2D(SceneSampler, uv + texel * float2(-1, -1)).rgb + tex2D(SceneSampler, uv + texel * float2(1, -1)).rgb +
                    tex2D(SceneSampler, uv + texel * float2(-1, 1)).rgb + tex2D(SceneSampler, uv + texel * float2(1, 1)).rgb;
    colour *= 0.25;
    return float4(colour, Highlight(colour));
}

SCREEN_TECHNIQUE(DownPixel)
