// Level water: what lies below shows through, bent by the waves; the sky is mirrored the more, the flatter one looks.
// waveTexture holds normals: red and green along the surface, blue upwards. u = depth of the water in metres.
#include "Model.fxh"

float NoisePower : NoisePower = 0.03;
float WaterSpeed : WaterSpeed = 0.05;

texture waveTexture;
textureCUBE environmentTexture : Environment;
texture ScreenMap : ScreenBuffer;
sampler2D WaveSampler = sampler_state
{
    Texture = <waveTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};
samplerCUBE EnvironmentSampler = sampler_state
{
    Texture = <environmentTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D ScreenSampler = sampler_state
{
    Texture = <ScreenMap>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct WATER
{
    float4 position : POSITION;
    float3 view : TEXCOORD0;
    float3 place : TEXCOORD1;    // in the world
    float3 light : TEXCOORD2;
    float4 screen : TEXCOORD3;   // before the division
    float depth : TEXCOORD4;
};

WATER WaterVertex(float3 position : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0)
{
    MODEL model = RigidVertex(position, normal, uv);
    WATER o;
    o.position = model.position;
    o.view = model.view;
    o.place = mul(float4(position, 1), World).xyz;
    o.light = model.light;
    o.screen = model.position;
    o.depth = uv.x;
    return o;
}

float3 ReadWave(float2 uv) { return tex2D(WaveSampler, uv).xzy * 2 - 1; }

float4 WaterPixel(WATER i) : COLOR
{
    clip(i.depth + 0.3);   // its banks may lie lower in another map

    // Two layers of waves, one long and one short, moving apart.
    float2 drift = float2(1, 0.35) * (Time * WaterSpeed);
    float3 wave = ReadWave(i.place.xz / 900 + drift) + ReadWave(i.place.zx / 370 - drift * 1.7);
    float3 normal = normalize(float3(wave.x, max(wave.y, 0.2) * 2, wave.z));
    float3 toEye = -normalize(mul(mul(i.view, transpose((float3x3)WorldView)), (float3x3)World));
    float3 toSun = -normalize(mul(mul(LightDir.xyz, transpose((float3x3)WorldView)), (float3x3)World));

    float2 screen = i.screen.xy / i.screen.w * float2(0.5, -0.5) + 0.5;
    float deep = saturate(i.depth * 1.3);
    float3 below = tex2D(ScreenSampler, screen + wave.xz * (NoisePower * deep)).rgb;   // shallow water bends little, or men in it smear
    float3 day = LightAmbient.rgb + LightColor.rgb * saturate(toSun.y);
    float3 colour = lerp(below, lerp(float3(0.14, 0.28, 0.29), float3(0.04, 0.15, 0.17), deep) * day, 0.42 + 0.43 * deep);

    float steep = saturate(dot(normal, toEye));
    float mirror = 0.03 + 0.82 * pow(1 - steep, 5);
    float3 up = reflect(-toEye, normal);
    up.y = abs(up.y);
    float3 sky = LightOfSky(texCUBE(EnvironmentSampler, up).rgb);
    if (!any(sky))
        sky = FogColor.rgb;   // no sky is bound
    colour = lerp(colour, sky, mirror);

    float glint = pow(saturate(dot(up, toSun)), 220) * ReadShadow(ShadowSampler, i.light);
    colour += LightSpecular.rgb * glint;

    // Foam where the water runs out, coming and going, and a little on the crests in the shallows.
    float reach = 0.05 + 0.02 * sin(Time * 0.9 + i.place.x * 0.006) + 0.05 * wave.x;
    float foam = saturate(1 - i.depth / max(reach, 0.02)) + saturate((wave.z - 0.8) * 3) * saturate(0.5 - i.depth) * 0.4;
    colour = lerp(colour, float3(0.78, 0.82, 0.8) * day, saturate(foam) * 0.75);
    float wet = saturate(i.depth * 14);   // the edge is soft, or one would see the ground's triangles in it
    return float4(lerp(below, AddFog(colour, i.view), wet), MaterialAmbient.w);
}

technique Rigid { pass P0 { VertexShader = compile vs_3_0 WaterVertex(); PixelShader = compile ps_3_0 WaterPixel(); } }
