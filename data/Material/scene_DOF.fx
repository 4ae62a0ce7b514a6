#include "Screen.fxh"

float4 fTap;

texture NearMap;
SCREEN_SAMPLER(NearSampler, NearMap)

float4 NearPixel(float2 uv : TEXCOORD0) : COLOR { return tex2D(NearSampler, uv); }

SCREEN_TECHNIQUE(NearPixel)
