#include "states.h"
#include "context.h"
#include <algorithm>
#include <array>
#include <cstring>
#include <unordered_map>

namespace d3d9 {

float FloatBits(DWORD nBits)
{
    float fValue;
    memcpy(&fValue, &nBits, sizeof fValue);
    return fValue;
}

DeviceState::DeviceState()
{
    static const struct
    {
        D3DRENDERSTATETYPE state;
        DWORD value;
    } defaults[] = {
        {D3DRS_ZENABLE, TRUE},
        {D3DRS_ZWRITEENABLE, TRUE},
        {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
        {D3DRS_CULLMODE, D3DCULL_CCW},
        {D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},
        {D3DRS_FILLMODE, D3DFILL_SOLID},
        {D3DRS_SRCBLEND, D3DBLEND_ONE},
        {D3DRS_DESTBLEND, D3DBLEND_ZERO},
        {D3DRS_BLENDOP, D3DBLENDOP_ADD},
        {D3DRS_COLORWRITEENABLE, 15},
        {D3DRS_STENCILFUNC, D3DCMP_ALWAYS},
        {D3DRS_STENCILMASK, ~0u},
        {D3DRS_STENCILWRITEMASK, ~0u},
        {D3DRS_STENCILFAIL, D3DSTENCILOP_KEEP},
        {D3DRS_STENCILZFAIL, D3DSTENCILOP_KEEP},
        {D3DRS_STENCILPASS, D3DSTENCILOP_KEEP},
        {D3DRS_CCW_STENCILFUNC, D3DCMP_ALWAYS},
        {D3DRS_CCW_STENCILFAIL, D3DSTENCILOP_KEEP},
        {D3DRS_CCW_STENCILZFAIL, D3DSTENCILOP_KEEP},
        {D3DRS_CCW_STENCILPASS, D3DSTENCILOP_KEEP},
        {D3DRS_POINTSIZE, 0x3F800000},   // 1.0
        {D3DRS_TEXTUREFACTOR, ~0u},
        {D3DRS_LIGHTING, TRUE},
        {D3DRS_AMBIENTMATERIALSOURCE, D3DMCS_COLOR2},
    };
    for (const auto& entry : defaults)
        render[entry.state] = entry.value;

    for (DWORD* pValues : sampler) {
        std::fill_n(pValues, D3DSAMP_COUNT, 0);
        pValues[D3DSAMP_ADDRESSU] = pValues[D3DSAMP_ADDRESSV] = pValues[D3DSAMP_ADDRESSW] = D3DTADDRESS_WRAP;
        pValues[D3DSAMP_MAGFILTER] = pValues[D3DSAMP_MINFILTER] = pValues[D3DSAMP_MIPFILTER] = D3DTEXF_LINEAR;
        pValues[D3DSAMP_MAXANISOTROPY] = 1;
    }
    for (int i = 0; i < D3D_STAGES; ++i) {
        stage[i][D3DTSS_COLOROP] = i == 0 ? D3DTOP_MODULATE : D3DTOP_DISABLE;
        stage[i][D3DTSS_COLORARG1] = stage[i][D3DTSS_ALPHAARG1] = D3DTA_TEXTURE;
        stage[i][D3DTSS_COLORARG2] = stage[i][D3DTSS_ALPHAARG2] = D3DTA_CURRENT;
        stage[i][D3DTSS_ALPHAOP] = i == 0 ? D3DTOP_SELECTARG1 : D3DTOP_DISABLE;
        stage[i][D3DTSS_TEXCOORDINDEX] = i;
    }
    for (D3DMATRIX& matrix : transform) {
        matrix = {};
        matrix._11 = matrix._22 = matrix._33 = matrix._44 = 1;
    }
}

UINT GetStateGroups(D3DRENDERSTATETYPE state)
{
    switch (state) {
    case D3DRS_ZENABLE:
    case D3DRS_ZWRITEENABLE:
    case D3DRS_ZFUNC:
        return GROUP_DEPTH;
    case D3DRS_FILLMODE:
    case D3DRS_CULLMODE:
    case D3DRS_SLOPESCALEDEPTHBIAS:
    case D3DRS_DEPTHBIAS:
    case D3DRS_CLIPPLANEENABLE:
        return GROUP_RASTER;
    case D3DRS_ALPHABLENDENABLE:
    case D3DRS_SRCBLEND:
    case D3DRS_DESTBLEND:
    case D3DRS_BLENDOP:
        return GROUP_BLEND;
    case D3DRS_COLORWRITEENABLE:
        return GROUP_MASK;
    case D3DRS_STENCILENABLE:
    case D3DRS_STENCILFUNC:
    case D3DRS_STENCILREF:
    case D3DRS_STENCILMASK:
    case D3DRS_STENCILWRITEMASK:
    case D3DRS_STENCILFAIL:
    case D3DRS_STENCILZFAIL:
    case D3DRS_STENCILPASS:
    case D3DRS_TWOSIDEDSTENCILMODE:
    case D3DRS_CCW_STENCILFUNC:
    case D3DRS_CCW_STENCILFAIL:
    case D3DRS_CCW_STENCILZFAIL:
    case D3DRS_CCW_STENCILPASS:
        return GROUP_STENCIL;
    case D3DRS_ALPHATESTENABLE:
    case D3DRS_ALPHAFUNC:
    case D3DRS_ALPHAREF:
    case D3DRS_POINTSIZE:
        return GROUP_PROGRAM;
    default:
        return 0;
    }
}

namespace {

/// Looks up a value of an enumeration whose values count from 1. Unknown values count as 1.
template <size_t N>
GLenum Translate(const GLenum (&table)[N], DWORD nValue)
{
    return table[nValue >= 1 && nValue <= N ? nValue - 1 : 0];
}

GLenum GetCompare(DWORD nValue)
{
    static const GLenum table[] = {GL_NEVER, GL_LESS, GL_EQUAL, GL_LEQUAL, GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    return Translate(table, nValue);
}

GLenum GetBlend(DWORD nValue)
{
    static const GLenum table[] = {GL_ZERO,
                                   GL_ONE,
                                   GL_SRC_COLOR,
                                   GL_ONE_MINUS_SRC_COLOR,
                                   GL_SRC_ALPHA,
                                   GL_ONE_MINUS_SRC_ALPHA,
                                   GL_DST_ALPHA,
                                   GL_ONE_MINUS_DST_ALPHA,
                                   GL_DST_COLOR,
                                   GL_ONE_MINUS_DST_COLOR,
                                   GL_SRC_ALPHA_SATURATE};
    return Translate(table, nValue);
}

GLenum GetBlendOp(DWORD nValue)
{
    static const GLenum table[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
    return Translate(table, nValue);
}

GLenum GetStencilOp(DWORD nValue)
{
    static const GLenum table[] = {GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR, GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return Translate(table, nValue);
}

template <class T>
bool Differs(T& known, const T& wanted)
{
    if (known == wanted)
        return false;
    known = wanted;
    return true;
}

}

KnownStates& GetKnownStates()
{
    static KnownStates& known = *new KnownStates;
    return known;
}

void KnownStates::Enable(GLenum nCapability, int& nKnown, bool on)
{
    if (Differs(nKnown, int(on)))
        (on ? glEnable : glDisable)(nCapability);
}

void KnownStates::Apply(const DeviceState& state, UINT nGroups, float fScale)
{
    if (nGroups & GROUP_DEPTH)
        ApplyDepth(state.render);
    if (nGroups & GROUP_RASTER)
        ApplyRaster(state.render);
    if (nGroups & GROUP_BLEND)
        ApplyBlend(state.render);
    if (nGroups & GROUP_MASK)
        SetColorMask(state.render[D3DRS_COLORWRITEENABLE]);
    if (nGroups & GROUP_STENCIL)
        ApplyStencil(state.render);
    if (nGroups & GROUP_VIEWPORT)
        ApplyViewport(state.viewport, fScale);
}

void KnownStates::ApplyDepth(const DWORD* pRender)
{
    const bool bTest = pRender[D3DRS_ZENABLE] != D3DZB_FALSE;
    Enable(GL_DEPTH_TEST, m_DepthTest, bTest);
    if (!bTest)
        return;
    SetDepthMask(pRender[D3DRS_ZWRITEENABLE] != 0);
    if (Differs(m_DepthFunc, pRender[D3DRS_ZFUNC]))
        glDepthFunc(GetCompare(m_DepthFunc));
}

void KnownStates::ApplyRaster(const DWORD* pRender)
{
    if (Differs(m_FillMode, pRender[D3DRS_FILLMODE])) {
        static const GLenum modes[] = {GL_POINT, GL_LINE, GL_FILL};
        glPolygonMode(GL_FRONT_AND_BACK, Translate(modes, m_FillMode));
    }
    const DWORD nCull = pRender[D3DRS_CULLMODE];
    Enable(GL_CULL_FACE, m_Cull, nCull == D3DCULL_CW || nCull == D3DCULL_CCW);
    if (m_Cull && Differs(m_CullMode, nCull))
        glCullFace(nCull == D3DCULL_CCW ? GL_BACK : GL_FRONT);
    Enable(GL_CLIP_DISTANCE0, m_ClipPlane, pRender[D3DRS_CLIPPLANEENABLE] & 1);

    // the constant bias is added by the vertex shader: drivers differ in the unit that OpenGL takes it in
    const float fSlope = FloatBits(pRender[D3DRS_SLOPESCALEDEPTHBIAS]);
    Enable(GL_POLYGON_OFFSET_FILL, m_Offset, fSlope != 0);
    Enable(GL_POLYGON_OFFSET_LINE, m_OffsetLine, fSlope != 0);
    if (fSlope != 0 && Differs(m_fSlope, fSlope))
        glPolygonOffset(fSlope, 0);
}

void KnownStates::ApplyBlend(const DWORD* pRender)
{
    Enable(GL_BLEND, m_Blend, pRender[D3DRS_ALPHABLENDENABLE] != 0);
    if (!m_Blend)
        return;
    if (m_SrcBlend != pRender[D3DRS_SRCBLEND] || m_DestBlend != pRender[D3DRS_DESTBLEND]) {
        m_SrcBlend = pRender[D3DRS_SRCBLEND];
        m_DestBlend = pRender[D3DRS_DESTBLEND];
        glBlendFunc(GetBlend(m_SrcBlend), GetBlend(m_DestBlend));
    }
    if (Differs(m_BlendOp, pRender[D3DRS_BLENDOP]))
        glBlendEquation(GetBlendOp(m_BlendOp));
}

void KnownStates::ApplyStencil(const DWORD* pRender)
{
    Enable(GL_STENCIL_TEST, m_Stencil, pRender[D3DRS_STENCILENABLE] != 0);
    if (!m_Stencil)
        return;
    SetStencilMask(pRender[D3DRS_STENCILWRITEMASK]);
    const StencilFace front = {pRender[D3DRS_STENCILFUNC], pRender[D3DRS_STENCILREF],   pRender[D3DRS_STENCILMASK],
                               pRender[D3DRS_STENCILFAIL], pRender[D3DRS_STENCILZFAIL], pRender[D3DRS_STENCILPASS]};
    const StencilFace back = {pRender[D3DRS_CCW_STENCILFUNC], pRender[D3DRS_STENCILREF],       pRender[D3DRS_STENCILMASK],
                              pRender[D3DRS_CCW_STENCILFAIL], pRender[D3DRS_CCW_STENCILZFAIL], pRender[D3DRS_CCW_STENCILPASS]};
    ApplyStencilFace(GL_FRONT, m_Front, front);
    ApplyStencilFace(GL_BACK, m_Back, pRender[D3DRS_TWOSIDEDSTENCILMODE] ? back : front);
}

void KnownStates::ApplyStencilFace(GLenum nFace, StencilFace& known, const StencilFace& wanted)
{
    if (!Differs(known, wanted))
        return;
    glStencilFuncSeparate(nFace, GetCompare(wanted.func), GLint(wanted.ref & 0xFF), wanted.mask);
    glStencilOpSeparate(nFace, GetStencilOp(wanted.fail), GetStencilOp(wanted.zfail), GetStencilOp(wanted.pass));
}

void KnownStates::ApplyViewport(const D3DVIEWPORT9& viewport, float fScale)
{
    if (memcmp(&m_Viewport, &viewport, sizeof viewport) == 0 && m_fViewportScale == fScale)
        return;
    m_Viewport = viewport;
    m_fViewportScale = fScale;
    glViewportIndexedf(0, float(viewport.X) * fScale, float(viewport.Y) * fScale, float(viewport.Width) * fScale,
                       float(viewport.Height) * fScale);
    glDepthRangef(viewport.MinZ, viewport.MaxZ);
}

void KnownStates::SetColorMask(DWORD nMask)
{
    if (Differs(m_ColorMask, nMask & 15))
        glColorMask(nMask & 1, nMask >> 1 & 1, nMask >> 2 & 1, nMask >> 3 & 1);
}

void KnownStates::SetDepthMask(bool on)
{
    if (Differs(m_DepthWrite, int(on)))
        glDepthMask(on);
}

void KnownStates::SetStencilMask(DWORD nMask)
{
    if (Differs(m_StencilMask, int64_t(nMask)))
        glStencilMask(nMask);
}

void KnownStates::OpenMasks()
{
    SetColorMask(15);
    SetDepthMask(true);
    SetStencilMask(~0u);
}

void KnownStates::ClearColor()
{
    const DWORD nMask = m_ColorMask;
    SetColorMask(15);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    SetColorMask(nMask);
}

void KnownStates::BindTexture(UINT nStage, GLuint nName, uint32_t nSerial)
{
    if (!Differs(m_Textures[nStage], nSerial))
        return;
    glBindTextureUnit(nStage, nName);
    ++g_Counters.textureChanges;
}

void KnownStates::BindSampler(UINT nStage, GLuint nSampler)
{
    if (Differs(m_Samplers[nStage], nSampler))
        glBindSampler(nStage, nSampler);
}

bool KnownStates::UseProgram(const Program& program)
{
    if (!Differs(m_nProgram, program.GetName()))
        return false;
    glUseProgram(m_nProgram);
    ++g_Counters.programChanges;
    return true;
}

void KnownStates::BindVertexArray(const VertexArray& array)
{
    if (!Differs(m_nVertexArray, array.GetName()))
        return;
    glBindVertexArray(m_nVertexArray);
    ++g_Counters.vertexArrayChanges;
}

void KnownStates::BindFramebuffer(const Framebuffer& framebuffer)
{
    if (!Differs(m_nFramebuffer, framebuffer.serial))
        return;
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer.name);
    ++g_Counters.framebufferChanges;
}

namespace {

using SamplerValues = std::array<DWORD, D3DSAMP_COUNT>;

struct SamplerHash
{
    size_t operator()(const SamplerValues& values) const
    {
        size_t nHash = 0;
        for (const DWORD nValue : values)
            nHash = (nHash ^ nValue) * 0x9E3779B97F4A7C15;
        return nHash ^ nHash >> 32;
    }
};

GLuint CreateSampler(const SamplerValues& values)
{
    static const GLenum addresses[] = {GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER, GL_MIRROR_CLAMP_TO_EDGE};
    static const GLenum minFilters[3][2] = {// by mip filter, then nearest and linear
                                            {GL_NEAREST, GL_LINEAR},
                                            {GL_NEAREST_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_NEAREST},
                                            {GL_NEAREST_MIPMAP_LINEAR, GL_LINEAR_MIPMAP_LINEAR}};
    const auto isLinear = [&](D3DSAMPLERSTATETYPE type) { return values[type] >= D3DTEXF_LINEAR; };
    const DWORD nBorder = values[D3DSAMP_BORDERCOLOR];
    const float borderColor[] = {(nBorder >> 16 & 255) / 255.0f, (nBorder >> 8 & 255) / 255.0f, (nBorder & 255) / 255.0f,
                                 (nBorder >> 24) / 255.0f};
    GLuint nSampler = 0;
    glCreateSamplers(1, &nSampler);
    glSamplerParameteri(nSampler, GL_TEXTURE_WRAP_S, Translate(addresses, values[D3DSAMP_ADDRESSU]));
    glSamplerParameteri(nSampler, GL_TEXTURE_WRAP_T, Translate(addresses, values[D3DSAMP_ADDRESSV]));
    glSamplerParameteri(nSampler, GL_TEXTURE_WRAP_R, Translate(addresses, values[D3DSAMP_ADDRESSW]));
    glSamplerParameterfv(nSampler, GL_TEXTURE_BORDER_COLOR, borderColor);
    glSamplerParameteri(nSampler, GL_TEXTURE_MAG_FILTER, isLinear(D3DSAMP_MAGFILTER) ? GL_LINEAR : GL_NEAREST);
    glSamplerParameteri(nSampler, GL_TEXTURE_MIN_FILTER,
                        minFilters[std::min<DWORD>(values[D3DSAMP_MIPFILTER], 2)][isLinear(D3DSAMP_MINFILTER)]);
    glSamplerParameterf(nSampler, GL_TEXTURE_LOD_BIAS, FloatBits(values[D3DSAMP_MIPMAPLODBIAS]));
    if (values[D3DSAMP_MAXMIPLEVEL])
        glSamplerParameterf(nSampler, GL_TEXTURE_MIN_LOD, float(values[D3DSAMP_MAXMIPLEVEL]));
    if (values[D3DSAMP_MINFILTER] == D3DTEXF_ANISOTROPIC && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"))
        glSamplerParameterf(nSampler, GL_TEXTURE_MAX_ANISOTROPY_EXT, float(std::clamp<DWORD>(values[D3DSAMP_MAXANISOTROPY], 1, 16)));
    return nSampler;
}

}

GLuint GetSampler(const DWORD* pValues)
{
    static auto& samplers = *new std::unordered_map<SamplerValues, GLuint, SamplerHash>;
    SamplerValues key;
    std::copy_n(pValues, D3DSAMP_COUNT, key.begin());
    const auto found = samplers.find(key);
    if (found != samplers.end())
        return found->second;
    return samplers[key] = CreateSampler(key);
}

}
