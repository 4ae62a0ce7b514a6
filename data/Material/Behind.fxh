// For effects that bend the picture behind them.
#define SCENE_SAMPLER(Name, Map) \
    sampler2D Name = sampler_state \
    { \
        Texture = <Map>; \
        MinFilter = Linear; \
        MagFilter = Linear; \
        MipFilter = None; \
        AddressU = Clamp; \
        AddressV = Clamp; \
    };
#define REPEATING_SAMPLER(Kind, Name, Map) \
    Kind Name = sampler_state \
    { \
        Texture = <Map>; \
        MinFilter = Linear; \
        MagFilter = Linear; \
        MipFilter = Linear; \
        AddressU = Wrap; \
        AddressV = Wrap; \
        AddressW = Wrap; \
    };

// Where a clip-space position lies in the picture.
float2 ScreenPlace(float4 position) { return position.xy / position.w * float2(0.5, -0.5) + 0.5; }
