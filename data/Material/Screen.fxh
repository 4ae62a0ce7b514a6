// What the picture filters share: a quad in clip space with its texture coordinates.
float4 ScreenSize = { 1, 1, 0, 0 };   // width and height of the source

struct SCREEN
{
    float4 position : POSITION;
    float2 uv : TEXCOORD0;
};

SCREEN ScreenVertex(float3 position : POSITION, float2 uv : TEXCOORD0)
{
    SCREEN o;
    o.position = float4(position, 1);
    o.uv = uv;
    return o;
}

#define FILTER_SAMPLER(Name, Map, Filter) \
    sampler2D Name = sampler_state \
    { \
        Texture = <Map>; \
        MinFilter = Filter; \
        MagFilter = Filter; \
        MipFilter = None; \
        AddressU = Clamp; \
        AddressV = Clamp; \
    };
#define SCREEN_SAMPLER(Name, Map) FILTER_SAMPLER(Name, Map, Linear)
#define POINT_SAMPLER(Name, Map) FILTER_SAMPLER(Name, Map, Point)

#define SCREEN_TECHNIQUE(Pixel) \
    technique Filter { pass P0 { VertexShader = compile vs_3_0 ScreenVertex(); PixelShader = compile ps_3_0 Pixel(); } }
