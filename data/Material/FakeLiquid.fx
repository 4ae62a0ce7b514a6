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
    float3 sheet = normalize(i.normal), normal = normalize(sheet + ripple * 0.5);
    if (normal.y < 0)
        normal = -normal;   // where the sheet is folded, too, the light comes from above
    float3 toEye = normalize(viewInverse[3].xyz - i.place), toSun = -normalize(lightDir.xyz);

    float3 behind = tex2D(SceneSampler, ScreenPlace(i.screen) + normal.xz * 0.04).rgb;
    float3 light = lightAmbient.rgb + lightDiffuse.rgb * saturate(dot(normal, toSun) * 0.5 + 0.5);
    float rim = 0.25 + 0.6 * pow(1 - abs(dot(normal, toEye)), 3);
    float3 water = lerp(behind * float3(0.6, 0.85, 0.9), float3(0.32, 0.5, 0.56) * light, rim);

    // Foam at the edge of the sheet and on its steep sides.
    float2 edge = abs(i.uv * 2 - 1);
    float foam = saturate((ripple.x + ripple.y) * 1.5 + 2.2 * pow(max(edge.x, edge.y), 6) + 1.2 * (1 - abs(sheet.y)) - 1);
    float glint = pow(saturate(dot(reflect(-toEye, normal), toSun)), 60);
    return float4(lerp(water, light * 0.75, foam * 0.7) + lightDiffuse.rgb * glint, counter.y);
}

technique Liquid { pass P0 { VertexShader = compile vs_3_0 LiquidVertex(); PixelShader = compile ps_3_0 LiquidPixel(); } }
