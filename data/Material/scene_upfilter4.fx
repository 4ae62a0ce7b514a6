// A small picture, smoothly enlarged.
#include "Bright.fxh"

float4 UpPixel(float2 uv : TEXCOORD0) : COLOR { return tex2D(SceneSampler, uv); }

SCREEN_TECHNIQUE(UpPixel)
