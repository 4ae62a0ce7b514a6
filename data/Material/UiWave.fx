// A ring that runs over the finished picture from where the user clicked.
texture LayerTexture;    // the screen
texture3D WaveTexture;   // signed shifts; the ring grows from slice to slice
sampler2D LayerSampler = sampler_state
{
    Texture = <LayerTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler3D WaveSampler = sampler_state
{
    Texture = <WaveTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
    AddressW = Clamp;
};

struct WAVE
{
    float4 position : POSITION;
    float3 wave : TEXCOORD0;
    float2 screen : TEXCOORD1;
    float alpha : TEXCOORD2;
};

WAVE WaveVertex(float3 position : POSITION, float2 uv : TEXCOORD0, float depth : TEXCOORD1, float alpha : TEXCOORD2)
{
    WAVE o;
    o.position = float4(position, 1);
    o.wave = float3(uv, depth);
    o.screen = position.xy * float2(0.5, -0.5) + 0.5;
    o.alpha = alpha;
    return o;
}

float4 WavePixel(float3 wave : TEXCOORD0, float2 screen : TEXCOORD1, float alpha : TEXCOORD2) : COLOR
{
    float2 shift = tex3D(WaveSampler, wave).xy * 0.03;
    float rim = smoothstep(0, 0.3, 1 - length(wave.xy * 2 - 1));
    return float4(tex2D(LayerSampler, screen + shift).rgb, alpha * rim);
}

technique Wave { pass P0 { VertexShader = compile vs_3_0 WaveVertex(); PixelShader = compile ps_3_0 WavePixel(); } }
