// A burst of earth, between two of its shapes: first its dust, a sprite at each vertex, then its clods.
float4x4 worldViewProj;
float4x4 world;
float fInterpolate;   // 0 = the first shape, 1 = the second
float fTime;

texture diffuseTexture;
sampler2D DiffuseSampler = sampler_state
{
    Texture = <diffuseTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct DUST
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float size : PSIZE;
};

DUST DustVertex(float3 position0 : POSITION0, float3 position1 : POSITION1)
{
    DUST o;
    o.position = mul(float4(lerp(position0, position1, fInterpolate), 1), worldViewProj);
    o.uv = 0.5;
    o.size = 140000 / max(o.position.w, 100);   // pixels
    return o;
}

struct CLOD
{
    float4 position : POSITION;
    float3 normal : TEXCOORD0;
};

CLOD ClodVertex(float3 position0 : POSITION0, float3 normal0 : NORMAL0, float3 position1 : POSITION1, float3 normal1 : NORMAL1)
{
    CLOD o;
    o.position = mul(float4(lerp(position0, position1, fInterpolate), 1), worldViewProj);
    o.normal = mul(lerp(normal0, normal1, fInterpolate), (float3x3)world);
    return o;
}

float4 DustPixel(float2 uv : TEXCOORD0) : COLOR { return tex2D(DiffuseSampler, uv) * float4(0.55, 0.46, 0.36, 0.3); }
float4 ClodPixel(float3 normal : TEXCOORD0) : COLOR
{
    return tex2D(DiffuseSampler, float2(0.5 + 0.5 * normalize(normal).y, 0.5));
}

technique Dust { pass P0 { VertexShader = compile vs_3_0 DustVertex(); PixelShader = compile ps_3_0 DustPixel(); } }
technique Clods { pass P0 { VertexShader = compile vs_3_0 ClodVertex(); PixelShader = compile ps_3_0 ClodPixel(); } }
