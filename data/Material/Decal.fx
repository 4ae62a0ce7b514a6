// Marks on the ground. The engine sets the border of sampler 0: outside of the texture a mark is clear.
float4x4 viewProjectionCustom;

texture diffuseTexture;
sampler2D DiffuseSampler : register(s0) = sampler_state
{
    Texture = <diffuseTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Border;
    AddressV = Border;
    BorderColor = 0;
};

struct DECAL
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float4 colour : COLOR0;
};

DECAL DecalVertex(float3 position : POSITION, float2 uv : TEXCOORD0, float4 colour : COLOR0)
{
    DECAL o;
    o.position = mul(float4(position, 1), viewProjectionCustom);
    o.uv = uv;
    o.colour = colour;
    return o;
}

float4 DecalPixel(float2 uv : TEXCOORD0, float4 colour : COLOR0) : COLOR { return tex2D(DiffuseSampler, uv) * colour; }

technique Decal { pass P0 { VertexShader = compile vs_3_0 DecalVertex(); PixelShader = compile ps_3_0 DecalPixel(); } }
