// Cards that stand on the ground and turn to the camera: grass of the zones, and single props.
float4x4 matInvV;            // the camera's place and axes
float4x4 matVP;
float4 vCommon = { 0, 3000, 1, 1 };   // time; distance from which grass grows smaller
float4 fogFactor;
float4 fogColor;
float4 lightAmbient = { 0.5, 0.5, 0.5, 1 };
float fRcpWorldXSize;
float fRcpWorldZSize;

texture Tex0;
texture ObjTex;
texture lightmapTexture;
sampler2D GrassSampler = sampler_state
{
    Texture = <Tex0>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D PropSampler = sampler_state
{
    Texture = <ObjTex>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D LightmapSampler = sampler_state
{
    Texture = <lightmapTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct CARD
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float2 ground : TEXCOORD1;   // on the light map, whose first row lies at the far edge of the world
    float4 colour : TEXCOORD2;   // w = share of the fog's colour
};

CARD PlaceCard(float3 base, float2 corner, float2 uv, float3 colour)
{
    CARD o;
    corner *= saturate((distance(base, matInvV[3].xyz) - 200) / 350);   // none grows before the lens
    o.position = mul(float4(base + matInvV[0].xyz * corner.x + float3(0, corner.y, 0), 1), matVP);
    o.uv = uv;
    o.ground = float2(base.x * fRcpWorldXSize, 1 - base.z * fRcpWorldZSize);
    o.colour = float4(colour * saturate(2 * lightAmbient.rgb), 1 - saturate((fogFactor.x - o.position.w) * fogFactor.y));
    return o;
}

CARD GrassVertex(float3 position : POSITION, float2 uv : TEXCOORD0, float2 corner : TEXCOORD1)
{
    const float gone = 5000;
    corner *= saturate((gone - distance(position, matInvV[3].xyz)) / max(gone - vCommon.y, 1));
    corner.x += sin(vCommon.x + (position.x + position.z) * 0.01) * 0.06 * corner.y;
    return PlaceCard(position, corner, uv, 1);
}

CARD PropVertex(float4 position : POSITION, float2 uv : TEXCOORD0, float2 corner : TEXCOORD1, float4 colour : COLOR0)
{
    return PlaceCard(position.xyz, corner, uv, colour.rgb);
}

float4 Finish(CARD i, float4 surface)
{
    float3 colour = surface.rgb * i.colour.rgb * tex2D(LightmapSampler, i.ground).rgb;
    return float4(lerp(colour, fogColor.rgb, i.colour.w), surface.a);
}

float4 GrassPixel(CARD i) : COLOR { return Finish(i, tex2D(GrassSampler, i.uv)); }
float4 PropPixel(CARD i) : COLOR { return Finish(i, tex2D(PropSampler, i.uv)); }

technique Grass { pass P0 { VertexShader = compile vs_3_0 GrassVertex(); PixelShader = compile ps_3_0 GrassPixel(); } }
technique Prop { pass P0 { VertexShader = compile vs_3_0 PropVertex(); PixelShader = compile ps_3_0 PropPixel(); } }
