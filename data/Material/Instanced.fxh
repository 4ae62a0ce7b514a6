// One of many copies that are drawn at once. The engine writes the bones of all into a texture: 512 rows of 256 matrices.
sampler2D BoneSampler : register(s15) = sampler_state
{
    MinFilter = Point;
    MagFilter = Point;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct COPY
{
    float2 bones : BLENDINDICES;   // y is the first bone, x the second; a rigid vertex has neither and follows bone 0, which rests
    float2 weights : BLENDWEIGHT;
    float4 x : TEXCOORD1;          // w: where the bones of this copy begin
    float4 y : TEXCOORD2;
    float4 z : TEXCOORD3;
    float4 origin : TEXCOORD4;
};

float ReadBoneTexel(float2 texel) { return tex2Dlod(BoneSampler, float4((texel + 0.5) / float2(16 * 256, 512), 0, 0)).r; }

float3 ReadBoneRow(float2 texel)
{
    return float3(ReadBoneTexel(texel), ReadBoneTexel(texel + float2(1, 0)), ReadBoneTexel(texel + float2(2, 0)));
}

float4x3 ReadBone(float bone)
{
    float row = floor(bone / 256);
    float2 texel = float2((bone - row * 256) * 16, row);
    return float4x3(ReadBoneRow(texel), ReadBoneRow(texel + float2(4, 0)), ReadBoneRow(texel + float2(8, 0)),
                    ReadBoneRow(texel + float2(12, 0)));
}

// Leads a vertex to its place in view space or, for the shadow map, to the light.
float4x3 GetPlace(COPY copy)
{
    float4x3 bone = ReadBone(copy.x.w + copy.bones.y) * (1 - copy.weights.y) + ReadBone(copy.x.w + copy.bones.x) * copy.weights.y;
    float4x3 place = mul(bone, float3x3(copy.x.xyz, copy.y.xyz, copy.z.xyz));
    place[3] += copy.origin.xyz;
    return place;
}
