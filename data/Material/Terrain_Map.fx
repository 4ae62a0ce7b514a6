// White shapes.
float4x4 WorldViewProjection : WORLDVIEWPROJECTION;

float4 WhiteVertex(float3 position : POSITION) : POSITION { return mul(float4(position, 1), WorldViewProjection); }
float4 WhitePixel() : COLOR { return 1; }

technique White { pass P0 { VertexShader = compile vs_3_0 WhiteVertex(); PixelShader = compile ps_3_0 WhitePixel(); } }
