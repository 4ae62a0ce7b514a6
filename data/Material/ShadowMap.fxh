// Share of the light that arrives: 1 in the open, 0 in the shadow. "place" is the point in the shadow map: u, v, depth.
float ReadShadow(sampler2D map, float3 place)
{
    if (any(place.xy < 0) || any(place > 1))   // beside or beyond what the map shows
        return 1;
    const float texel = 1.0 / 1600;
    float2 upperLeft = floor(place.xy / texel - 0.5) + 0.5;   // the middle of that texel: between two, cards round differently
    float4 nearest;
    nearest.x = tex2Dlod(map, float4(upperLeft * texel, 0, 0)).r;
    nearest.y = tex2Dlod(map, float4((upperLeft + float2(1, 0)) * texel, 0, 0)).r;
    nearest.z = tex2Dlod(map, float4((upperLeft + float2(0, 1)) * texel, 0, 0)).r;
    nearest.w = tex2Dlod(map, float4((upperLeft + 1) * texel, 0, 0)).r;
    // Without a map every texel reads 0.
    float4 lit = place.z <= nearest + 0.001 || nearest == 0 ? 1 : 0;
    float2 share = place.xy / texel - upperLeft;
    lit.xy = lerp(lit.xz, lit.yw, share.x);
    return lerp(lit.x, lit.y, share.y);
}

// The same from one texel, with harder edges: enough among leaves and grass.
float ReadHardShadow(sampler2D map, float3 place)
{
    if (any(place.xy < 0) || any(place > 1))
        return 1;
    float nearest = tex2Dlod(map, float4(place.xy, 0, 0)).r;
    return place.z <= nearest + 0.001 || nearest == 0 ? 1 : 0;
}
