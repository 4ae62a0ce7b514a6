// Water on the lens: the wet trails of the drops, then the drops themselves.
#include "Behind.fxh"

float4 vConst;   // trails: time, life; drops: place x, y, size

texture diffuseTexture;   // the scene
texture normTexture;      // lens normals, alpha = the drop
SCENE_SAMPLER(SceneSampler, diffuseTexture)
SCENE_SAMPLER(NormalSampler, normTexture)

struct DROP
{
    float4 position : POSITION;
    float3 uv : TEXCOORD0;       // z = opacity
    float2 screen : TEXCOORD1;
};

DROP TrailVertex(float2 position : POSITION, float3 uv : TEXCOORD0)
{
    DROP o;
    o.position = float4(position, 0, 1);
    o.uv = float3(uv.xy, uv.z > 0 ? saturate(1 - (vConst.x - uv.z) / max(vConst.y, 1)) : 0);
    o.screen = position * float2(0.5, -0.5) + 0.5;
    return o;
}

DROP DropVertex(float2 position : POSITION, float2 uv : TEXCOORD0)
{
    DROP o;
    float2 place = position * vConst.z + vConst.xy;
    o.position = float4(place, 0, 1);
    o.uv = float3(uv, 1);
    o.screen = place * float2(0.5, -0.5) + 0.5;
    return o;
}

// A wet trail shines on one side and is dark on the other.
float4 TrailPixel(DROP i) : COLOR
{
    float across = i.uv.x * 2 - 1;
    float3 scene = tex2D(SceneSampler, i.screen + float2(across * 0.01, 0)).rgb;
    return float4(scene * (1 - 0.3 * across) + 0.03, i.uv.z * saturate((1 - abs(across)) * 3));
}

// A drop turns the picture behind it upside down and catches the light at its upper left.
float4 DropPixel(DROP i) : COLOR
{
    float4 lens = tex2D(NormalSampler, i.uv.xy);
    float3 normal = normalize(lens.rgb * 2 - 1);
    float3 scene = tex2D(SceneSampler, i.screen - normal.xy * 0.06).rgb;
    float light = 0.55 + 0.6 * normal.z * normal.z + 0.25 * normal.y;
    float shine = pow(saturate(dot(normal, float3(-0.45, -0.45, 0.77))), 24);
    return float4(scene * light + shine * 0.8, lens.a);
}

technique Trails { pass P0 { VertexShader = compile vs_3_0 TrailVertex(); PixelShader = compile ps_3_0 TrailPixel(); } }
technique Drops { pass P0 { VertexShader = compile vs_3_0 DropVertex(); PixelShader = compile ps_3_0 DropPixel(); } }
