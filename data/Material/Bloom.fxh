// Blurs all four channels along one direction.
#include "Bright.fxh"

float4 ReadBeside(float2 uv, float2 offset) { return tex2D(SceneSampler, uv + offset) + tex2D(SceneSampler, uv - offset); }

// Nine texels; a place between two reads both.
float4 Blur(float2 uv, float2 step)
{
    return tex2D(SceneSampler, uv) * 0.227 + ReadBeside(uv, step * 1.385) * 0.317 + ReadBeside(uv, step * 3.229) * 0.07;
}
