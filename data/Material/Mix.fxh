// Fades from one picture to another while fTime runs from 0 to 1.
#include "Screen.fxh"

float fTime;

texture backTexture;
texture diffuseTexture;
SCREEN_SAMPLER(BackSampler, backTexture)
SCREEN_SAMPLER(DiffuseSampler, diffuseTexture)

float4 MixPixel(float2 uv : TEXCOORD0) : COLOR { return lerp(tex2D(BackSampler, uv), tex2D(DiffuseSampler, uv), fTime); }
