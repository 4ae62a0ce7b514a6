// Particles. Each vertex knows its particle's start and velocity; everything else follows from the emitter's time.
// The iterated techniques emit into the world, the screen techniques bend the picture behind them.
float4x4 view;
float4x4 WorldViewMat;   // turns only
float4x4 projection;
float4 Origin;           // of the emitter, view space
float4 ParticleColor = { 1, 1, 1, 1 };
float4 GravityVec;
float fGravityAccel;
float fParticleScale = 1;
float fParticleTime;     // of the emitter, in lives
float fLifeTime = 1;     // in seconds
float fSpinStart;        // in 64ths of a turn
float fSpinRange;
float fResistTime;       // share of the life without resistance
float fResistLength;     // share of the speed lost afterwards
float fTextureRepeat = 1;
float fScaleTable[21];   // over the age, in twentieths
float4 ColorTable[21];
float4 VertexOffset[4];
float4 UVTable[4];
float4 SinTable[64];

texture diffuseTexture : Volume;
texture BackBuffer;
sampler3D DiffuseSampler = sampler_state
{
    Texture = <diffuseTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
    AddressW = Wrap;
};
sampler2D ScreenSampler = sampler_state
{
    Texture = <BackBuffer>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct PARTICLE
{
    float4 position : POSITION;
    float3 uv : TEXCOORD0;
    float4 colour : TEXCOORD1;
    float4 screen : TEXCOORD2;   // before the division
};

float AgeOf(float start) { return frac(fParticleTime - start); }

// Way in seconds of full speed.
float TravelAt(float age)
{
    float seconds = age * fLifeTime, free = fResistTime * fLifeTime;
    return min(seconds, free) + max(seconds - free, 0) * (1 - fResistLength);
}

PARTICLE PlaceCorner(float3 place, float age, float2 corner)
{
    float seconds = age * fLifeTime;
    place += mul(GravityVec.xyz, (float3x3)view) * (0.5 * fGravityAccel * seconds * seconds);

    float step = age * 20;
    int now = min((int)step, 19);
    float size = lerp(fScaleTable[now], fScaleTable[now + 1], step - now) * fParticleScale;
    float4 turn = SinTable[(int)(frac((fSpinStart + fSpinRange * age) * corner.y / 64) * 64)];
    float2 offset = VertexOffset[corner.x].xy;
    place.xy += size * float2(dot(offset, turn.xy), dot(offset, turn.zw));

    PARTICLE o;
    o.position = mul(float4(place, 1), projection);
    o.uv = float3(UVTable[corner.x].xy, frac(age * fTextureRepeat));
    o.colour = lerp(ColorTable[now], ColorTable[now + 1], step - now) * ParticleColor;
    o.screen = o.position;
    return o;
}

// corner.x = 0 to 3, corner.y = the way it spins.
PARTICLE AttachedVertex(float3 velocity : NORMAL0, float start : TEXCOORD0, float2 corner : BLENDINDICES)
{
    float age = AgeOf(start);
    return PlaceCorner(Origin.xyz + mul(velocity, (float3x3)WorldViewMat) * TravelAt(age), age, corner);
}

PARTICLE EmittedVertex(float start : TEXCOORD0, float2 corner : BLENDINDICES, float3 place : POSITION0, float3 velocity : NORMAL1)
{
    float age = AgeOf(start);
    return PlaceCorner(mul(float4(place + velocity * TravelAt(age), 1), view).xyz, age, corner);
}

float4 TexturePixel(PARTICLE i) : COLOR { return tex3D(DiffuseSampler, i.uv) * i.colour; }

float4 ScreenPixel(PARTICLE i) : COLOR
{
    float4 surface = tex3D(DiffuseSampler, i.uv);
    float2 screen = i.screen.xy / i.screen.w * float2(0.5, -0.5) + 0.5;
    return float4(tex2D(ScreenSampler, screen + (surface.rg - 0.5) * (0.1 * i.colour.a)).rgb, surface.a * i.colour.a);
}

technique Plain { pass P0 { VertexShader = compile vs_3_0 AttachedVertex(); PixelShader = compile ps_3_0 TexturePixel(); } }
technique Iterated { pass P0 { VertexShader = compile vs_3_0 EmittedVertex(); PixelShader = compile ps_3_0 TexturePixel(); } }
technique Screen { pass P0 { VertexShader = compile vs_3_0 AttachedVertex(); PixelShader = compile ps_3_0 ScreenPixel(); } }
technique ScreenIterated { pass P0 { VertexShader = compile vs_3_0 EmittedVertex(); PixelShader = compile ps_3_0 ScreenPixel(); } }
