// What the effects of models share: the engine's values, the three kinds of vertex, light, shadow and fog.
// A vertex follows WorldView or, with bones, the matrices of Palette; both lead to view space.
#include "Instanced.fxh"
#include "ShadowMap.fxh"

float4x4 WorldView : WORLDVIEW;
float4x4 Projection : PROJECTION;
float4x4 World : WORLD;
float4x4 ViewToLight : SHADOW_NOVIEW_ALL;
float4 LightColor : LightDiffuse = { 1, 1, 1, 1 };
float4 LightSpecular : LightSpecular = { 1, 1, 1, 1 };
float4 LightAmbient : LightAmbient = { 0.5, 0.5, 0.5, 1 };
float4 LightDir : LightDirectionViewSpace = { 0, -0.7, 0.7, 0 };   // the way the light shines
float4 FogFactor : FOGFACTOR;
float4 FogColor : FOGCOLOR;
float Time : TIME;
float4 MaterialAmbient : MaterialAmbient = { 1, 1, 1, 1 };          // w = opacity
float4 MaterialDiffuse : MaterialDiffuse = { 1, 1, 1, 1 };
float4x4 Palette[50] : WORLDMATRIXARRAY;

texture ShadowMap : SHADOWMAP;
sampler2D ShadowSampler = sampler_state
{
    Texture = <ShadowMap>;
    MinFilter = Point;
    MagFilter = Point;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct MODEL
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float3 normal : TEXCOORD1;   // view space
    float3 view : TEXCOORD2;     // place in view space
    float3 light : TEXCOORD3;    // place in the shadow map
};

MODEL FromView(float3 view, float3 normal, float2 uv)
{
    MODEL o;
    o.position = mul(float4(view, 1), Projection);
    o.uv = uv;
    o.normal = normal;
    o.view = view;
    float4 light = mul(float4(view, 1), ViewToLight);
    o.light = float3(light.xy * float2(0.5, -0.5) + 0.5 + 0.5 / 1600, light.z);
    return o;
}

MODEL RigidVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0)
{
    return FromView(mul(float4(position, 1), WorldView).xyz, mul(normal, (float3x3)WorldView), uv);
}

// bones.y is the first bone, bones.x the second.
MODEL OneBoneVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0, float2 bones : BLENDINDICES)
{
    float4x4 bone = Palette[bones.y];
    return FromView(mul(float4(position, 1), bone).xyz, mul(normal, (float3x3)bone), uv);
}

MODEL TwoBonesVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0, float2 bones : BLENDINDICES,
                     float2 weights : BLENDWEIGHT)
{
    float4x4 bone = Palette[bones.y] * weights.x + Palette[bones.x] * weights.y;
    return FromView(mul(float4(position, 1), bone).xyz, mul(normal, (float3x3)bone), uv);
}

// Its matrices take the place of WorldView and Palette, so the technique may use nothing else of one object.
MODEL InstancedVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0, COPY copy)
{
    float4x3 toView = GetPlace(copy);
    return FromView(mul(float4(position, 1), toView), mul(normal, (float3x3)toView), uv);
}

float3 AddFog(float3 colour, float3 view)
{
    return lerp(FogColor.rgb, colour, saturate((FogFactor.x - view.z) * FogFactor.y));
}

// Ambient and sun light on a surface with this normal.
float3 LightOn(MODEL i, float3 normal, float shadow)
{
    float facing = max(0, dot(normal, -normalize(LightDir.xyz)));
    return LightAmbient.rgb * MaterialAmbient.rgb + LightColor.rgb * MaterialDiffuse.rgb * (facing * shadow);
}

// The sky's picture in the colour of the light. By day that leaves it as it is.
float3 LightOfSky(float3 picture)
{
    const float3 day = float3(1.27, 1.24, 1.18);   // ambient and sun together
    return picture * saturate((LightAmbient.rgb + LightColor.rgb) / day);
}

// The engine chooses by the number of bones a vertex. "Instanced" comes last.
#define MODEL_TECHNIQUES(Pixel) \
    technique Rigid { pass P0 { VertexShader = compile vs_3_0 RigidVertex(); PixelShader = compile ps_3_0 Pixel(); } } \
    technique OneBone { pass P0 { VertexShader = compile vs_3_0 OneBoneVertex(); PixelShader = compile ps_3_0 Pixel(); } } \
    technique TwoBones { pass P0 { VertexShader = compile vs_3_0 TwoBonesVertex(); PixelShader = compile ps_3_0 Pixel(); } } \
    technique Instanced { pass P0 { VertexShader = compile vs_3_0 InstancedVertex(); PixelShader = compile ps_3_0 Pixel(); } }
