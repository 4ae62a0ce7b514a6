#include "Bloom.fxh"

float4 AcrossPixel(float2 uv : TEXCOORD0) : COLOR { return Blur(uv, float2(1 / ScreenSize.x, 0)); }

SCREEN_TECHNIQUE(AcrossPixel)
