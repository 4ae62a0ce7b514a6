#include "Bloom.fxh"

float4 DownwardPixel(float2 uv : TEXCOORD0) : COLOR { return Blur(uv, float2(0, 1 / ScreenSize.y)); }

SCREEN_TECHNIQUE(DownwardPixel)
