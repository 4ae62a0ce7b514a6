// The tidal wave: a sheet of water that bends the scene behind it.
#include "Behind.fxh"

float4x4 worldViewProj;
float4x4 world;
float4x4 worldInverseTranspose;
float4x4 viewInverse;
float4 lightDir = { 0, -0.7, 0.7, 0 };   // the way the light shines
float4 lightDiffuse = { 1, 1, 1, 1 };
float4 lightAmbient = { 0.5, 0.5, 0.5, 1 };
float4 counter = { 0.1, 1, 0, 0 };       // speed of the ripples, opacity

texture BackBuffer;
texture3D Swizzle;   // noise normals
SCENE_SAMPLER(SceneSampler, BackBuffer)
REPEATING_SAMPLER(sampler3D, SwizzleSampler, Swizzle)

struct LIQUID
{
    float4 position : POSITION;
    float3 place : TEXCOORD0;
    float3 normal : TEXCOORD1;
    float2 uv : TEXCOORD2;
    float4 screen : TEXCOORD3;
};

LIQUID LiquidVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0)
{
    LIQUID o;
    o.position = mul(float4(position, 1), worldViewProj);
    o.place = mul(float4(position, 1), world).xyz;
    o.normal = mul(normal, (float3x3)worldInverseTranspose);
    o.uv = uv;
    o.screen = o.position;
    return o;
}

float4 LiquidPixel(LIQUID i) : COLOR
{
    float3 ripple = tex3D(SwizzleSampler, float3(i.uv * 12, i.place.y * 0.01 * counter.x)).rgb * 2 - 1;
    float3 normal = normalize(normalize(i.normal) + ripple * 0.35);
    float3 toEye = normalize(viewInverse[3].xyz - i.place), toSun = -normalize(lightDir.xyz);
    if (dot(normal, toEye) < 0)
        normal = -normal;   // the sheet has two sides

    float3 behind = tex2D(SceneSampler, ScreenPlace(i.screen) + normal.xz * 0.04).rgb;
    float3 water = float3(0.12, 0.38, 0.42) * (lightAmbient.rgb + lightDiffuse.rgb * saturate(dot(normal, toSun) * 0.5 + 0.5));
    float rim = 0.2 + 0.8 * pow(1 - saturate(dot(normal, toEye)), 3);
    float glint = pow(saturate(dot(reflect(-toEye, normal), toSun)), 60);
    return float4(lerp(behind, water, rim) + lightDiffuse.rgb * glint, counter.y);
}

technique Liquid { pass P0 { VertexShader = compile vs_3_0 LiquidVertex(); PixelShader = compile ps_3_0 LiquidPixel(); } }
