// Small meshes in the user interface, placed at one point of the screen.
float fPos_X;
float fPos_Y;
float fMeshOffset0 = 1;   // width
float fMeshOffset1 = 1;   // height
float fMeshOffset2;       // moves the texture
float fMeshOffset3;
float4 fMeshColor = { 1, 1, 1, 1 };

texture LayerTexture;
texture3D VolumnTexture;
sampler2D LayerSampler = sampler_state
{
    Texture = <LayerTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler3D VolumeSampler = sampler_state
{
    Texture = <VolumnTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
    AddressW = Clamp;
};

struct PIECE
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
};

PIECE PieceVertex(float3 position : POSITION, float2 uv : TEXCOORD0)
{
    PIECE o;
    o.position = float4(position.xy * float2(fMeshOffset0, fMeshOffset1) + float2(fPos_X, fPos_Y), 0, 1);
    o.uv = uv + float2(fMeshOffset2, fMeshOffset3);
    return o;
}

float4 LayerPixel(float2 uv : TEXCOORD0) : COLOR { return tex2D(LayerSampler, uv) * fMeshColor; }
float4 VolumePixel(float2 uv : TEXCOORD0) : COLOR { return tex3D(VolumeSampler, float3(uv, 0.5)) * fMeshColor; }

technique Mesh { pass P0 { VertexShader = compile vs_3_0 PieceVertex(); PixelShader = compile ps_3_0 LayerPixel(); } }
technique Mesh2 { pass P0 { VertexShader = compile vs_3_0 PieceVertex(); PixelShader = compile ps_3_0 LayerPixel(); } }
technique MeshVolume { pass P0 { VertexShader = compile vs_3_0 PieceVertex(); PixelShader = compile ps_3_0 VolumePixel(); } }
