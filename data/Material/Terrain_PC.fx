// The ground: five layers, mixed by the blend texture. Technique 4 shows the map tool's attributes instead.
#include "ShadowMap.fxh"

float4x4 worldViewProj;
float4x4 WorldView;
float4x4 worldviewInverseTranspose;
float4x4 worldInverseTranspose;
float4x4 shadowAll;   // to the shadow map: u, v, depth
float4 lightDir = { 0, -0.7, 0.7, 0 };   // view space, the way the light shines
float4 lightDiffuse = { 1, 1, 1, 1 };
float4 lightSpecular = { 1, 1, 1, 1 };
float4 lightAmbient = { 0.5, 0.5, 0.5, 1 };
float4 fogFactor;
float4 fogColor;

texture Layer0texture;
texture Layer1texture;
texture Layer2texture;
texture Layer3texture;
texture Layer4texture;
texture BlendTexture;
texture ShadowMap;
texture LightmapTexture;
texture AttributeTexture;
texture Attribute2Texture;

#define LAYER_SAMPLER(Name, Map, Mips) \
    sampler2D Name = sampler_state \
    { \
        Texture = <Map>; \
        MinFilter = Linear; \
        MagFilter = Linear; \
        MipFilter = Mips; \
        MipMapLodBias = -0.6; \
        AddressU = Wrap; \
        AddressV = Wrap; \
    };
#define MAP_SAMPLER(Name, Map, Filter) \
    sampler2D Name = sampler_state \
    { \
        Texture = <Map>; \
        MinFilter = Filter; \
        MagFilter = Filter; \
        MipFilter = None; \
        AddressU = Clamp; \
        AddressV = Clamp; \
    };

LAYER_SAMPLER(Layer0, Layer0texture, Linear)
LAYER_SAMPLER(Layer1, Layer1texture, Linear)
LAYER_SAMPLER(Layer2, Layer2texture, Linear)
LAYER_SAMPLER(Layer3, Layer3texture, Linear)
LAYER_SAMPLER(Layer4, Layer4texture, Linear)
LAYER_SAMPLER(Grain, Layer0texture, Point)
MAP_SAMPLER(BlendSampler, BlendTexture, Linear)
MAP_SAMPLER(LightmapSampler, LightmapTexture, Linear)
MAP_SAMPLER(ShadowSampler, ShadowMap, Point)
MAP_SAMPLER(AttributeSampler, AttributeTexture, Point)

struct GROUND
{
    float4 position : POSITION;
    float2 map : TEXCOORD0;     // over the whole map
    float4 layer : TEXCOORD1;   // x, y, z in repeats of the layers; w = 1 on slopes along x, 0 on those along z
    float4 sun : TEXCOORD2;      // place in the shadow map; w = how far the ground faces the light
    float4 colour : TEXCOORD3;   // times the layers; w = share of the fog's colour
    float3 added : TEXCOORD4;    // to them
};

GROUND GroundVertex(float3 position : POSITION, float3 normal : NORMAL, float4 colour : COLOR0, float4 added : COLOR1,
                    float2 map : TEXCOORD0)
{
    const float layerSize = 800;
    GROUND o;
    o.position = mul(float4(position, 1), worldViewProj);
    o.map = map;
    float2 steep = normal.xz * normal.xz + 0.0001;
    o.layer = float4(position / layerSize, saturate(3 * steep.x / (steep.x + steep.y) - 1));
    float facing = dot(normalize(mul(normal, (float3x3)WorldView)), -normalize(lightDir.xyz));
    o.sun = float4(mul(float4(position, 1), shadowAll).xyz, max(0, facing));
    o.colour = float4(colour.rgb, 1 - saturate((fogFactor.x - o.position.w) * fogFactor.y));
    o.added = added.rgb;
    return o;
}

float3 Ground(GROUND i, bool layer1, bool layer2, bool layer3, bool layer4)
{
    float4 blend = tex2D(BlendSampler, i.map);
    float3 colour = tex2D(Layer0, i.layer.xz).rgb;
    if (layer1)
        colour = lerp(colour, tex2D(Layer1, i.layer.xz).rgb, blend.r);
    if (layer2) {   // rock, which stands upright; from other heights on the other side, else a corner looks like a mirror
        float3 rock = lerp(tex2D(Layer2, i.layer.xy).rgb, tex2D(Layer2, i.layer.zy + float2(0, 0.5)).rgb, i.layer.w);
        colour = lerp(colour, rock, blend.g);
    }
    if (layer3)
        colour = lerp(colour, tex2D(Layer3, i.layer.xz).rgb, blend.b);
    if (layer4)
        colour = lerp(colour, tex2D(Layer4, i.layer.xz).rgb, blend.a);
    colour *= 0.7 + 0.68 * tex2D(Grain, i.layer.zx * 5.3).g;   // small blades and grains, so that the ground is sharp underfoot

    float3 baked = tex2D(LightmapSampler, i.map).rgb;
    if (!any(baked))
        baked = 1;   // no light map is bound
    float3 light = lightAmbient.rgb + lightDiffuse.rgb * (i.sun.w * ReadShadow(ShadowSampler, i.sun.xyz));
    return (colour * i.colour.rgb + i.added) * baked * light;
}

float4 GroundPixel(GROUND i, uniform bool layer1, uniform bool layer2, uniform bool layer3, uniform bool layer4) : COLOR
{
    return float4(lerp(Ground(i, layer1, layer2, layer3, layer4), fogColor.rgb, i.colour.w), 1);
}

float4 AttributePixel(GROUND i) : COLOR
{
    float attribute = tex2D(AttributeSampler, i.map).a * 255;
    float3 tint = attribute > 254 ? float3(0, 0, 0)      // free
                  : attribute > 126 ? float3(0, 0, 1)
                  : attribute > 62  ? float3(1, 0, 0)
                  : attribute > 30  ? float3(0, 1, 0)
                                    : float3(0.4, 0, 0);
    float3 colour = Ground(i, true, true, true, true) * 0.5;
    return float4(any(tint) ? lerp(colour, tint, 0.5) : colour, 1);
}

#define GROUND_TECHNIQUE(Name, Pixel) \
    technique Name { pass P0 { VertexShader = compile vs_3_0 GroundVertex(); PixelShader = compile ps_3_0 Pixel; } }

GROUND_TECHNIQUE(Ground0, GroundPixel(true, true, true, true))
GROUND_TECHNIQUE(Ground1, GroundPixel(true, true, true, true))
GROUND_TECHNIQUE(Ground2, GroundPixel(true, true, true, true))
GROUND_TECHNIQUE(Ground3, GroundPixel(true, true, true, true))
GROUND_TECHNIQUE(Attributes, AttributePixel())
// For where some layers do not show: the same picture for less work. The number adds up 1, 2, 4 and 8 for the layers that do.
GROUND_TECHNIQUE(Layers0, GroundPixel(false, false, false, false))
GROUND_TECHNIQUE(Layers1, GroundPixel(true, false, false, false))
GROUND_TECHNIQUE(Layers2, GroundPixel(false, true, false, false))
GROUND_TECHNIQUE(Layers3, GroundPixel(true, true, false, false))
GROUND_TECHNIQUE(Layers4, GroundPixel(false, false, true, false))
GROUND_TECHNIQUE(Layers5, GroundPixel(true, false, true, false))
GROUND_TECHNIQUE(Layers6, GroundPixel(false, true, true, false))
GROUND_TECHNIQUE(Layers7, GroundPixel(true, true, true, false))
GROUND_TECHNIQUE(Layers8, GroundPixel(false, false, false, true))
GROUND_TECHNIQUE(Layers9, GroundPixel(true, false, false, true))
GROUND_TECHNIQUE(Layers10, GroundPixel(false, true, false, true))
GROUND_TECHNIQUE(Layers11, GroundPixel(true, true, false, true))
GROUND_TECHNIQUE(Layers12, GroundPixel(false, false, true, true))
GROUND_TECHNIQUE(Layers13, GroundPixel(true, false, true, true))
GROUND_TECHNIQUE(Layers14, GroundPixel(false, true, true, true))
