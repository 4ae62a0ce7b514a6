// Meshes of visual effects: unlit, with a texture that moves, turns and grows about its middle.
#include "Model.fxh"

float4 uvanimation_position : uvanimation_position = { 0, 0, 0, 1 };
float4 uvanimation_rotation : uvanimation_rotation = { 0, 0, 0, 1 };   // quaternion
float4 uvanimation_scale : uvanimation_scale = { 1, 1, 1, 1 };

texture diffuseTexture;
sampler2D DiffuseSampler = sampler_state
{
    Texture = <diffuseTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};

MODEL FxVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0)
{
    float4 turn = uvanimation_rotation;
    float sine = 2 * turn.z * turn.w, cosine = 1 - 2 * turn.z * turn.z;
    float2 grown = (uv - 0.5) * uvanimation_scale.xy;
    float2 turned = float2(grown.x * cosine - grown.y * sine, grown.x * sine + grown.y * cosine);
    return RigidVertex(position, normal, turned + 0.5 + uvanimation_position.xy);
}

float4 FxPixel(MODEL i) : COLOR { return tex2D(DiffuseSampler, i.uv) * MaterialAmbient; }

technique Rigid { pass P0 { VertexShader = compile vs_3_0 FxVertex(); PixelShader = compile ps_3_0 FxPixel(); } }
