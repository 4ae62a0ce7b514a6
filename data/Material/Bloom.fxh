// Blurs all four channels along one direction.
#include "Bright.fxh"

float4 Blur(float2 uv, float2 step)
{
    const float weights[5] = { 0.227, 0.195, 0.122, 0.054, 0.016 };
    float4 sum = tex2D(SceneSampler, uv) * weights[0];
    for (int i = 1; i < 5; i++)
        sum += (tex2D(SceneSampler, uv + step * i) + tex2D(SceneSampler, uv - step * i)) * weights[i];
    return sum;
}
