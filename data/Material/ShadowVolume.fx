// Shadow volumes: corners whose face lies on the dark side move away from the light. The last technique darkens what they cover.
float4x4 WorldView : WORLDVIEW;
float4x4 Projection : PROJECTION;
float4 LightDirection : ShadowLightDirectionViewSpace = { 0, -0.7, 0.7, 0 };   // the way the light shines
float4x4 Palette[50] : WORLDMATRIXARRAY;

static const float VOLUME_LENGTH = 3000;

float4 Extrude(float3 position, float3 normal, float4x4 toView)
{
    float3 view = mul(float4(position, 1), toView).xyz;
    if (dot(mul(normal, (float3x3)toView), LightDirection.xyz) > 0)
        view += LightDirection.xyz * VOLUME_LENGTH;
    return mul(float4(view, 1), Projection);
}

float4 RigidVertex(float3 position : POSITION, float3 normal : NORMAL) : POSITION { return Extrude(position, normal, WorldView); }

float4 BoneVertex(float3 position : POSITION, float3 normal : NORMAL, float2 bone : BLENDINDICES) : POSITION
{
    return Extrude(position, normal, Palette[bone.x]);
}

float4 QuadVertex(float3 position : POSITION) : POSITION { return float4(position, 1); }

float4 VolumePixel() : COLOR { return 1; }
float4 DarkPixel() : COLOR { return float4(0, 0, 0, 0.35); }

technique Rigid { pass P0 { VertexShader = compile vs_3_0 RigidVertex(); PixelShader = compile ps_3_0 VolumePixel(); } }
technique OneBone { pass P0 { VertexShader = compile vs_3_0 BoneVertex(); PixelShader = compile ps_3_0 VolumePixel(); } }
technique TwoBones { pass P0 { VertexShader = compile vs_3_0 BoneVertex(); PixelShader = compile ps_3_0 VolumePixel(); } }
technique Darken { pass P0 { VertexShader = compile vs_3_0 QuadVertex(); PixelShader = compile ps_3_0 DarkPixel(); } }
