#include "fixedfunction.h"

namespace d3d9 {

namespace {

enum Register
{
    TRANSFORM,
    VIEWPORT = 4,
    VERTEX = 5,
    COLOR_OP = 6,
    ALPHA_OP = 7,
    FACTOR = 8,
    REGISTERS = 9
};
enum Source
{
    CURRENT,
    TEXTURE,
    TFACTOR
};
enum Operation
{
    TAKE_CURRENT,
    TAKE_FIRST,
    TAKE_SECOND,
    MULTIPLY
};

const char vertexBody[] = R"(
uniform vec4 d3dcF[9];
vec4 d3di_POSITION0, d3di_POSITIONT0, d3di_COLOR0, d3do_POSITION0, d3do_COLOR0;
vec2 d3di_TEXCOORD0, d3do_TEXCOORD0;
void d3dMain()
{
    if (d3dcF[5].x != 0.0) {   // pixels of the target
        vec2 p = (d3di_POSITIONT0.xy + 0.5 - d3dcF[4].xy) * d3dcF[4].zw;
        float w = d3di_POSITIONT0.w != 0.0 ? 1.0 / d3di_POSITIONT0.w : 1.0;
        d3do_POSITION0 = vec4(p.x - 1.0, 1.0 - p.y, d3di_POSITIONT0.z, 1.0) * w;
    } else {
        vec3 p = d3di_POSITION0.xyz;
        d3do_POSITION0 = d3dcF[0] * p.x + d3dcF[1] * p.y + d3dcF[2] * p.z + d3dcF[3];
    }
    d3do_COLOR0 = d3dcF[5].y != 0.0 ? d3di_COLOR0 : vec4(1);
    d3do_TEXCOORD0 = d3di_TEXCOORD0;
}
)";

const char pixelBody[] = R"(
uniform vec4 d3dcF[9];
layout(binding = 0) uniform sampler2D d3dStage0;
vec4 d3di_COLOR0, d3do_COLOR0;
vec2 d3di_TEXCOORD0;
vec4 d3dSource(float source, vec4 texel)
{
    return source == 1.0 ? texel : source == 2.0 ? d3dcF[8] : d3di_COLOR0;
}
vec4 d3dCombine(vec4 operation, vec4 texel)
{
    vec4 first = d3dSource(operation.y, texel), second = d3dSource(operation.z, texel);
    return operation.x == 0.0 ? d3di_COLOR0 : operation.x == 1.0 ? first : operation.x == 2.0 ? second : first * second;
}
void d3dMain()
{
    vec4 texel = texture(d3dStage0, d3di_TEXCOORD0);
    d3do_COLOR0 = vec4(d3dCombine(d3dcF[6], texel).rgb, d3dCombine(d3dcF[7], texel).a);
}
)";

D3DShaderVar Var(const char* semantic, const char* prefix, int parts)
{
    return {semantic, std::string(prefix) + semantic, parts == 2 ? "vec2" : "vec4", parts, false};
}

float GetSource(DWORD argument) { return argument == D3DTA_TEXTURE ? TEXTURE : argument == D3DTA_TFACTOR ? TFACTOR : CURRENT; }

/// A stage's operation with its arguments; without a texture, what would read it gives the current colour.
void WriteOperation(float* out, DWORD operation, DWORD first, DWORD second, bool hasTexture)
{
    const bool readsFirst = operation != D3DTOP_SELECTARG2, readsSecond = operation != D3DTOP_SELECTARG1;
    const bool readsTexture = (readsFirst && first == D3DTA_TEXTURE) || (readsSecond && second == D3DTA_TEXTURE);
    float code = TAKE_CURRENT;
    if (hasTexture || !readsTexture)
        code = operation == D3DTOP_SELECTARG1   ? TAKE_FIRST
               : operation == D3DTOP_SELECTARG2 ? TAKE_SECOND
               : operation == D3DTOP_MODULATE   ? MULTIPLY
                                                : TAKE_CURRENT;
    out[0] = code;
    out[1] = GetSource(first);
    out[2] = GetSource(second);
}

D3DMATRIX Multiply(const D3DMATRIX& a, const D3DMATRIX& b)
{
    D3DMATRIX result;
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 4; column++)
            result.m[row][column] =
                a.m[row][0] * b.m[0][column] + a.m[row][1] * b.m[1][column] + a.m[row][2] * b.m[2][column] + a.m[row][3] * b.m[3][column];
    return result;
}

}

FixedFunction::FixedFunction()
{
    D3DShaderCode vertex, pixel;
    vertex.vertex = true;
    vertex.body = vertexBody;
    vertex.in = {Var("POSITION0", "d3di_", 4), Var("POSITIONT0", "d3di_", 4), Var("COLOR0", "d3di_", 4), Var("TEXCOORD0", "d3di_", 2)};
    vertex.out = {Var("POSITION0", "d3do_", 4), Var("COLOR0", "d3do_", 4), Var("TEXCOORD0", "d3do_", 2)};
    pixel.body = pixelBody;
    pixel.in = {Var("COLOR0", "d3di_", 4), Var("TEXCOORD0", "d3di_", 2)};
    pixel.out = {Var("COLOR0", "d3do_", 4)};
    vertex.floats = pixel.floats = vertex.usedFloats = pixel.usedFloats = REGISTERS;
    m_pVertexShader = Ref<VertexShader>::Own(new VertexShader(vertex));
    m_pPixelShader = Ref<PixelShader>::Own(new PixelShader(pixel));
}

void FixedFunction::SetRegisters(Program& program, const DeviceState& state)
{
    float registers[REGISTERS][4]{};
    const D3DMATRIX transform =
        Multiply(Multiply(state.transform[D3DTS_WORLD], state.transform[D3DTS_VIEW]), state.transform[D3DTS_PROJECTION]);
    memcpy(registers[TRANSFORM], &transform, sizeof transform);
    const D3DVIEWPORT9& viewport = state.viewport;
    registers[VIEWPORT][0] = float(viewport.X);
    registers[VIEWPORT][1] = float(viewport.Y);
    registers[VIEWPORT][2] = 2.0f / viewport.Width;
    registers[VIEWPORT][3] = 2.0f / viewport.Height;
    registers[VERTEX][0] = state.declaration->HasUsage(D3DDECLUSAGE_POSITIONT);
    registers[VERTEX][1] = state.declaration->HasUsage(D3DDECLUSAGE_COLOR);
    const DWORD* stage = state.stage[0];
    const bool hasTexture = bool(state.texture[0]);
    WriteOperation(registers[COLOR_OP], stage[D3DTSS_COLOROP], stage[D3DTSS_COLORARG1], stage[D3DTSS_COLORARG2], hasTexture);
    WriteOperation(registers[ALPHA_OP], stage[D3DTSS_ALPHAOP], stage[D3DTSS_ALPHAARG1], stage[D3DTSS_ALPHAARG2], hasTexture);
    const DWORD factor = state.render[D3DRS_TEXTUREFACTOR];
    for (int i = 0; i < 4; i++)
        registers[FACTOR][i] = (factor >> (i == 3 ? 24 : 16 - 8 * i) & 255) / 255.0f;
    program.SetRegisters(registers[0], nullptr, nullptr, {});
}

}
