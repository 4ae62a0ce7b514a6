// Depth as the light sees it, in red. Bones lead to view space, and from there to the light.
#include "Instanced.fxh"

float4x4 WorldToLight : SHADOW_ALL;
float4x4 ViewToLight : SHADOW_NOVIEW_ALL;
float4x4 Palette[50] : WORLDMATRIXARRAY;

struct DEPTH
{
    float4 position : POSITION;
    float2 depth : TEXCOORD0;
};

DEPTH FromLight(float4 position)
{
    DEPTH o;
    o.position = position;
    o.depth = position.zw;
    return o;
}

DEPTH FromView(float4 view) { return FromLight(mul(float4(view.xyz, 1), ViewToLight)); }

DEPTH RigidVertex(float3 position : POSITION) { return FromLight(mul(float4(position, 1), WorldToLight)); }

// bones.y is the first bone, bones.x the second.
DEPTH OneBoneVertex(float3 position : POSITION, float2 bones : BLENDINDICES)
{
    return FromView(mul(float4(position, 1), Palette[bones.y]));
}

DEPTH TwoBonesVertex(float3 position : POSITION, float2 bones : BLENDINDICES, float2 weights : BLENDWEIGHT)
{
    float4 place = float4(position, 1);
    return FromView(mul(place, Palette[bones.y]) * weights.x + mul(place, Palette[bones.x]) * weights.y);
}

// With more bones, indices and weights stand in one order.
DEPTH ThreeBonesVertex(float3 position : POSITION, float4 bones : BLENDINDICES, float3 weights : BLENDWEIGHT)
{
    float4 place = float4(position, 1);
    return FromView(mul(place, Palette[bones.x]) * weights.x + mul(place, Palette[bones.y]) * weights.y +
                    mul(place, Palette[bones.z]) * weights.z);
}

DEPTH FourBonesVertex(float3 position : POSITION, float4 bones : BLENDINDICES, float4 weights : BLENDWEIGHT)
{
    float4 place = float4(position, 1);
    return FromView(mul(place, Palette[bones.x]) * weights.x + mul(place, Palette[bones.y]) * weights.y +
                    mul(place, Palette[bones.z]) * weights.z + mul(place, Palette[bones.w]) * weights.w);
}

DEPTH InstancedVertex(float3 position : POSITION, COPY copy)
{
    return FromLight(float4(mul(float4(position, 1), GetPlace(copy)), 1));
}

float4 DepthPixel(float2 depth : TEXCOORD0) : COLOR { return float4(depth.x / depth.y, 0, 0, 1); }

technique Rigid { pass P0 { VertexShader = compile vs_3_0 RigidVertex(); PixelShader = compile ps_3_0 DepthPixel(); } }
technique OneBone { pass P0 { VertexShader = compile vs_3_0 OneBoneVertex(); PixelShader = compile ps_3_0 DepthPixel(); } }
technique TwoBones { pass P0 { VertexShader = compile vs_3_0 TwoBonesVertex(); PixelShader = compile ps_3_0 DepthPixel(); } }
technique ThreeBones { pass P0 { VertexShader = compile vs_3_0 ThreeBonesVertex(); PixelShader = compile ps_3_0 DepthPixel(); } }
technique FourBones { pass P0 { VertexShader = compile vs_3_0 FourBonesVertex(); PixelShader = compile ps_3_0 DepthPixel(); } }
technique Instanced { pass P0 { VertexShader = compile vs_3_0 InstancedVertex(); PixelShader = compile ps_3_0 DepthPixel(); } }
