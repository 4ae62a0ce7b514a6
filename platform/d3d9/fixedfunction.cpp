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

const char VERTEX_BODY[] = R"(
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

const char PIXEL_BODY[] = R"(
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

D3DShaderVar Var(const char* szSemantic, const char* szPrefix, int nParts)
{
    return {szSemantic, std::string(szPrefix) + szSemantic, nParts == 2 ? "vec2" : "vec4", nParts, false};
}

float GetSource(DWORD nArgument) { return nArgument == D3DTA_TEXTURE ? TEXTURE : nArgument == D3DTA_TFACTOR ? TFACTOR : CURRENT; }

/// A stage's operation with its arguments; without a texture, what would read it gives the current colour.
void WriteOperation(float* pOut, DWORD nOperation, DWORD nFirst, DWORD nSecond, bool bHasTexture)
{
    const bool bReadsFirst = nOperation != D3DTOP_SELECTARG2, bReadsSecond = nOperation != D3DTOP_SELECTARG1;
    const bool bReadsTexture = (bReadsFirst && nFirst == D3DTA_TEXTURE) || (bReadsSecond && nSecond == D3DTA_TEXTURE);
    float fCode = TAKE_CURRENT;
    if (bHasTexture || !bReadsTexture)
        fCode = nOperation == D3DTOP_SELECTARG1   ? TAKE_FIRST
                : nOperation == D3DTOP_SELECTARG2 ? TAKE_SECOND
                : nOperation == D3DTOP_MODULATE   ? MULTIPLY
                                                  : TAKE_CURRENT;
    pOut[0] = fCode;
    pOut[1] = GetSource(nFirst);
    pOut[2] = GetSource(nSecond);
}

D3DMATRIX Multiply(const D3DMATRIX& a, const D3DMATRIX& b)
{
    D3DMATRIX result;
    for (int nRow = 0; nRow < 4; ++nRow)
        for (int nColumn = 0; nColumn < 4; ++nColumn)
            result.m[nRow][nColumn] = a.m[nRow][0] * b.m[0][nColumn] + a.m[nRow][1] * b.m[1][nColumn] + a.m[nRow][2] * b.m[2][nColumn] +
                                      a.m[nRow][3] * b.m[3][nColumn];
    return result;
}

}

FixedFunction::FixedFunction()
{
    D3DShaderCode vertex, pixel;
    vertex.vertex = true;
    vertex.body = VERTEX_BODY;
    vertex.in = {Var("POSITION0", "d3di_", 4), Var("POSITIONT0", "d3di_", 4), Var("COLOR0", "d3di_", 4), Var("TEXCOORD0", "d3di_", 2)};
    vertex.out = {Var("POSITION0", "d3do_", 4), Var("COLOR0", "d3do_", 4), Var("TEXCOORD0", "d3do_", 2)};
    pixel.body = PIXEL_BODY;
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
    const DWORD* pStage = state.stage[0];
    const bool bHasTexture = bool(state.texture[0]);
    WriteOperation(registers[COLOR_OP], pStage[D3DTSS_COLOROP], pStage[D3DTSS_COLORARG1], pStage[D3DTSS_COLORARG2], bHasTexture);
    WriteOperation(registers[ALPHA_OP], pStage[D3DTSS_ALPHAOP], pStage[D3DTSS_ALPHAARG1], pStage[D3DTSS_ALPHAARG2], bHasTexture);
    const DWORD nFactor = state.render[D3DRS_TEXTUREFACTOR];
    for (int i = 0; i < 4; ++i)
        registers[FACTOR][i] = (nFactor >> (i == 3 ? 24 : 16 - 8 * i) & 255) / 255.0f;
    program.SetRegisters(registers[0], nullptr, nullptr, {});
}

}
