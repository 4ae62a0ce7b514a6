// Copies a picture.
#include "Screen.fxh"

texture SceneMap;
SCREEN_SAMPLER(SceneSampler, SceneMap)

SCREEN CopyVertex(float2 position : POSITION, float2 uv : TEXCOORD0) { return ScreenVertex(float3(position, 0), uv); }

float4 CopyPixel(float2 uv : TEXCOORD0) : COLOR { return tex2D(SceneSampler, uv); }

technique Copy { pass P0 { VertexShader = compile vs_3_0 CopyVertex(); PixelShader = compile ps_3_0 CopyPixel(); } }
