// Armour and blades: highlight and mirrored surroundings, both as strong as the specular texture says.
#include "Model.fxh"

float4 MaterialSpecular : MaterialSpecular = { 1, 1, 1, 1 };
float SpecularPower : SpecularPower = 20;
float4x4 ViewInverse : VIEWINVERSE;
float ReflectPower : ReflectPower = 0.2;

texture diffuseTexture;
texture specularTexture;
textureCUBE environmentTexture : Environment;
sampler2D DiffuseSampler = sampler_state
{
    Texture = <diffuseTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D SpecularSampler = sampler_state
{
    Texture = <specularTexture>;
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

float4 SpecularPixel(MODEL i) : COLOR
{
    float3 normal = normalize(i.normal), toEye = -normalize(i.view), toSun = -normalize(LightDir.xyz);
    float shadow = ReadShadow(ShadowSampler, i.light);
    float4 surface = tex2D(DiffuseSampler, i.uv), gloss = tex2D(SpecularSampler, i.uv);
    float3 colour = surface.rgb * LightOn(i, normal, shadow);

    float highlight = pow(saturate(dot(normal, normalize(toSun + toEye))), SpecularPower) * saturate(dot(normal, toSun) * 4);
    colour += LightSpecular.rgb * MaterialSpecular.rgb * gloss.rgb * (highlight * shadow);

    float3 mirrored = mul(reflect(-toEye, normal), (float3x3)ViewInverse);
    colour += LightOfSky(texCUBE(EnvironmentSampler, mirrored).rgb) * (ReflectPower * gloss.a);
    return float4(AddFog(colour, i.view), surface.a * MaterialAmbient.w);
}

MODEL_TECHNIQUES(SpecularPixel)
