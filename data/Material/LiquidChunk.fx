// A figure of drops. Each corner knows its drop's middle and size; it is spread towards the camera.
#include "Behind.fxh"

float4x4 matView;
float4x4 matProj;
float4x4 viewInverse;
float4 lightDir = { 0, -0.7, 0.7, 0 };   // the way the light shines
float4 lightDiffuse = { 1, 1, 1, 1 };
float4 lightAmbient = { 0.5, 0.5, 0.5, 1 };
float time;
float time10;
float time40;

texture BackBuffer;
texture Swizzle;    // droplet normals, alpha = the drop
texture Swizzle2;
texture Spec;       // highlight
SCENE_SAMPLER(SceneSampler, BackBuffer)
REPEATING_SAMPLER(sampler2D, SwizzleSampler, Swizzle)
REPEATING_SAMPLER(sampler2D, Swizzle2Sampler, Swizzle2)
SCENE_SAMPLER(SpecSampler, Spec)

struct CHUNK
{
    float4 position : POSITION;
    float3 uv : TEXCOORD0;
    float4 colour : TEXCOORD1;
    float3 normal : TEXCOORD2;
    float4 screen : TEXCOORD3;
};

CHUNK ChunkVertex(float4 position : POSITION, float4 normal : NORMAL, float3 uv : TEXCOORD0, float4 colour : COLOR0)
{
    float3 view = mul(float4(position.xyz, 1), matView).xyz;
    view.xy += (uv.xy - 0.5) * float2(1, -1) * position.w;
    CHUNK o;
    o.position = mul(float4(view, 1), matProj);
    o.uv = uv;
    o.colour = colour;
    o.normal = normal.xyz;
    o.screen = o.position;
    return o;
}

float4 ChunkPixel(CHUNK i) : COLOR
{
    float4 first = tex2D(SwizzleSampler, i.uv.xy), second = tex2D(Swizzle2Sampler, i.uv.xy * 0.5 + i.uv.z + time10);
    float2 bend = first.rg + second.rg - 1;
    float3 scene = tex2D(SceneSampler, ScreenPlace(i.screen) + bend * 0.06).rgb;
    float light = saturate(dot(normalize(i.normal), -normalize(lightDir.xyz)) * 0.5 + 0.5);
    float3 glint = tex2D(SpecSampler, i.uv.xy + bend * 0.1).rgb * lightDiffuse.rgb * light;
    float disc = saturate((0.5 - length(i.uv.xy - 0.5)) * 8);
    return float4(scene * i.colour.rgb + glint, i.colour.w * disc * first.a);
}

technique Chunk { pass P0 { VertexShader = compile vs_3_0 ChunkVertex(); PixelShader = compile ps_3_0 ChunkPixel(); } }
