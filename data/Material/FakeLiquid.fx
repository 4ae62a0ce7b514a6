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
    float2 place = i.place.xz * 0.001 + i.uv * 2;
    float depth = i.place.y * 0.01 * counter.x;
    float3 swell = tex3D(SwizzleSampler, float3(place * 2.5, depth)).rgb * 2 - 1;
    float3 ripple = tex3D(SwizzleSampler, float3(place.yx * 11, depth * 4)).rgb * 2 - 1;
    ripple *= saturate(1500 / i.screen.w);   // far away they are smaller than a pixel
    float3 sheet = normalize(i.normal), normal = normalize(sheet + float3(swell.x + ripple.x, 0, swell.y + ripple.y) * 0.5);
    if (normal.y < 0)
        normal = -normal;   // where the sheet is folded, too, the light comes from above
    float3 toEye = normalize(viewInverse[3].xyz - i.place), toSun = -normalize(lightDir.xyz);
    float3 mirrored = reflect(-toEye, normal);
    float3 light = lightAmbient.rgb + lightDiffuse.rgb * saturate(dot(normal, toSun) * 0.5 + 0.5);

    float3 behind = tex2D(SceneSampler, ScreenPlace(i.screen) + normal.xz * 0.02).rgb * float3(0.6, 0.85, 0.9);
    float3 sky = lerp(float3(0.1, 0.28, 0.34), float3(0.72, 0.86, 0.92), saturate(mirrored.y * 0.8 + 0.2)) * light;
    float rim = 0.3 + 0.7 * pow(1 - abs(dot(normal, toEye)), 2);

    // Foam on the steep sides and at the edge of the sheet.
    float2 edge = abs(i.uv * 2 - 1);
    float foam = saturate(2.5 * (swell.x + ripple.y) + 1.2 * (1 - abs(sheet.y)) + pow(max(edge.x, edge.y), 8) - 1);
    float glint = pow(saturate(dot(mirrored, toSun)), 40);
    return float4(lerp(lerp(behind, sky, rim), light * 0.8, foam * 0.6) + lightDiffuse.rgb * glint, counter.y);
}

technique Liquid { pass P0 { VertexShader = compile vs_3_0 LiquidVertex(); PixelShader = compile ps_3_0 LiquidPixel(); } }
