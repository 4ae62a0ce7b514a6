// Flat pictures of the user interface: colour alone, one texture, two textures.
float time;
float fPos_X;
float fPos_Y;
float fClick_time;

texture LayerTexture;
texture DummyTexture;
texture VolumnTexture;
sampler2D LayerSampler = sampler_state
{
    Texture = <LayerTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D DummySampler = sampler_state
{
    Texture = <DummyTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct PICTURE
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
    float4 colour : COLOR0;
};

PICTURE PictureVertex(float3 position : POSITION, float2 uv : TEXCOORD0, float4 colour : COLOR0)
{
    PICTURE o;
    o.position = float4(position, 1);
    o.uv = uv;
    o.colour = colour;
    return o;
}

float4 ColourPixel(float4 colour : COLOR0) : COLOR { return colour; }
float4 OnePixel(float2 uv : TEXCOORD0, float4 colour : COLOR0) : COLOR { return tex2D(LayerSampler, uv) * colour; }
float4 TwoPixel(float2 uv : TEXCOORD0, float4 colour : COLOR0) : COLOR
{
    return tex2D(LayerSampler, uv) * tex2D(DummySampler, uv) * colour;
}

technique Colour { pass P0 { VertexShader = compile vs_3_0 PictureVertex(); PixelShader = compile ps_3_0 ColourPixel(); } }
technique OneTexture { pass P0 { VertexShader = compile vs_3_0 PictureVertex(); PixelShader = compile ps_3_0 OnePixel(); } }
technique TwoTextures { pass P0 { VertexShader = compile vs_3_0 PictureVertex(); PixelShader = compile ps_3_0 TwoPixel(); } }
