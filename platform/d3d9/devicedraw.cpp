#include "device.h"
#include "context.h"
#include <algorithm>

namespace d3d9 {

namespace {

struct PrimitiveInfo
{
    GLenum mode;
    UINT each, more;   // vertices = primitives * each + more
};

const PrimitiveInfo* FindPrimitive(D3DPRIMITIVETYPE type)
{
    static const PrimitiveInfo infos[] = {{GL_POINTS, 1, 0},    {GL_LINES, 2, 0},          {GL_LINE_STRIP, 1, 1},
                                          {GL_TRIANGLES, 3, 0}, {GL_TRIANGLE_STRIP, 1, 2}, {GL_TRIANGLE_FAN, 1, 2}};
    return type >= D3DPT_POINTLIST && type <= D3DPT_TRIANGLEFAN ? &infos[type - 1] : nullptr;
}

UINT GetIndexBytes(D3DFORMAT format) { return format == D3DFMT_INDEX32 ? 4 : 2; }

/// Vertices that a list of indices reaches; the greatest index restarts a strip.
template <class Index>
UINT CountVertices(const Index* indices, UINT count)
{
    UINT end = 0;
    for (UINT i = 0; i < count; i++)
        if (indices[i] != Index(~0u))
            end = std::max(end, UINT(indices[i]) + 1);
    return end;
}

UINT CountVertices(const void* indices, UINT count, D3DFORMAT format)
{
    return format == D3DFMT_INDEX32 ? CountVertices(static_cast<const DWORD*>(indices), count)
                                    : CountVertices(static_cast<const WORD*>(indices), count);
}

/// The alpha values that pass: low, high, and whether it is the others.
void GetAlphaRange(const DWORD* render, float* range)
{
    const float ref = float(render[D3DRS_ALPHAREF] & 255);
    range[0] = 0;
    range[1] = 255;
    range[2] = 0;
    if (!render[D3DRS_ALPHATESTENABLE])
        return;
    switch (render[D3DRS_ALPHAFUNC]) {
    case D3DCMP_NEVER:
        range[0] = range[1] = 256;
        break;
    case D3DCMP_LESS:
        range[1] = ref - 1;
        break;
    case D3DCMP_LESSEQUAL:
        range[1] = ref;
        break;
    case D3DCMP_GREATER:
        range[0] = ref + 1;
        break;
    case D3DCMP_GREATEREQUAL:
        range[0] = ref;
        break;
    case D3DCMP_EQUAL:
    case D3DCMP_NOTEQUAL:
        range[0] = range[1] = ref;
        range[2] = render[D3DRS_ALPHAFUNC] == D3DCMP_NOTEQUAL;
        break;
    }
}

UINT GetExtras(const DWORD* render, bool points)
{
    const bool alphaTest = render[D3DRS_ALPHATESTENABLE] && render[D3DRS_ALPHAFUNC] != D3DCMP_ALWAYS;
    const bool sprites = points && render[D3DRS_POINTSPRITEENABLE];
    return UINT(alphaTest) * EXTRA_ALPHA_TEST + UINT(sprites) * EXTRA_SPRITES;
}

/// What a shader reads where no texture is set: opaque black.
TextureData& GetBlackTexture()
{
    static Texture2D& texture = *[] {
        Texture2D* black = new Texture2D(1, 1, 1, 0, D3DPOOL_DEFAULT, *FindFormat(D3DFMT_A8R8G8B8));
        D3DLOCKED_RECT locked;
        black->LockRect(0, &locked, nullptr, 0);
        *static_cast<D3DCOLOR*>(locked.pBits) = 0xFF000000;
        black->UnlockRect(0);
        return black;
    }();
    return texture.GetData();
}

/// What vertices read from a stream without a buffer.
const StreamBinding& GetZeroStream()
{
    static const StreamBinding stream = [] {
        static const BYTE zeros[1024]{};
        StreamBinding zero;
        glCreateBuffers(1, &zero.name);
        glNamedBufferStorage(zero.name, sizeof zeros, zeros, 0);
        zero.serial = NextSerial();
        return zero;
    }();
    return stream;
}

UploadRing& GetRing()
{
    static UploadRing& ring = *new UploadRing;
    return ring;
}

FixedFunction& GetFixedFunction()
{
    static FixedFunction& fixed = *new FixedFunction;
    return fixed;
}

}

Program* Device::UpdateProgram(UINT nExtras)
{
    if (!m_bShadersChanged && nExtras == m_nExtras)
        return m_pProgram;
    m_bShadersChanged = false;
    m_nExtras = nExtras;
    m_bFixedFunction = !m_State.vertexShader || !m_State.pixelShader;
    VertexShader& vertex = m_bFixedFunction ? GetFixedFunction().GetVertexShader() : *m_State.vertexShader;
    PixelShader& pixel = m_bFixedFunction ? GetFixedFunction().GetPixelShader() : *m_State.pixelShader;
    m_pProgram = vertex.GetProgram(pixel, nExtras);
    return m_pProgram;
}

void Device::SetRegisters(const float* pFloats, const int* pInts, const UINT* pBools, const D3DRegisterChange& change)
{
    Program* program = UpdateProgram(m_bShadersChanged ? GetExtras(m_State.render, false) : m_nExtras);
    if (program && !m_bFixedFunction)
        program->SetRegisters(pFloats, pInts, pBools, change);
}

void Device::UpdateTargets(bool bWithDepth)
{
    KnownStates& known = GetKnownStates();
    if (!m_bTargetsChanged && m_nFramebufferGeneration == GetFramebufferGeneration()) {
        known.BindFramebuffer(m_Framebuffer);
        return;
    }
    if (m_pDepth && (m_pDepth->GetPixelWidth() < m_pTarget->GetPixelWidth() || m_pDepth->GetPixelHeight() < m_pTarget->GetPixelHeight())) {
        if (!bWithDepth) {
            known.BindFramebuffer(GetFramebuffer(m_pTarget.Get(), nullptr));
            return;
        }
        m_pDepth->GetData().Resize(std::max(m_pDepth->GetWidth(), m_pTarget->GetWidth()),
                                   std::max(m_pDepth->GetHeight(), m_pTarget->GetHeight()),
                                   std::max(m_pDepth->GetData().GetScale(), m_pTarget->GetData().GetScale()));
    }
    m_Framebuffer = GetFramebuffer(m_pTarget.Get(), m_pDepth.Get());
    known.BindFramebuffer(m_Framebuffer);
    m_bTargetsChanged = false;
    m_nFramebufferGeneration = GetFramebufferGeneration();
}

void Device::BindTextures(const Program& program)
{
    KnownStates& known = GetKnownStates();
    for (const ProgramSampler& sampler : program.GetSamplers()) {
        const UINT stage = sampler.stage;
        TextureData& data = m_State.texture[stage] ? m_State.texture[stage]->GetData() : GetBlackTexture();
        uint32_t serial;
        const GLuint name = data.GetName(sampler.kind, serial);
        known.BindTexture(stage, name, serial);
        if (m_nDirtySamplers & 1u << stage) {
            m_nDirtySamplers &= ~(1u << stage);
            m_SamplerNames[stage] = GetSampler(m_State.sampler[stage]);
        }
        known.BindSampler(stage, m_SamplerNames[stage]);
    }
}

void Device::UpdateCommonRegisters()
{
    const DWORD* render = m_State.render;
    float* values = m_CommonRegisters;
    std::fill_n(values, 4, 0.0f);
    if (render[D3DRS_CLIPPLANEENABLE] & 1)
        std::copy_n(m_State.clipPlane, 4, values);
    GetAlphaRange(render, values + 4);
    values[7] = FloatBits(render[D3DRS_POINTSIZE]);
    const float depths = m_State.viewport.MaxZ - m_State.viewport.MinZ;
    values[8] = depths > 0 ? FloatBits(render[D3DRS_DEPTHBIAS]) / depths : 0;
    values[9] = m_pTarget->GetData().GetScale();
}

void Device::BindStreams(VertexArray& array, const DrawCall& call)
{
    for (UINT left = array.GetStreams(); left; left &= left - 1) {
        const int i = __builtin_ctz(left);
        const StreamSource& source = m_State.stream[i];
        if (i == 0 && call.userVertices)
            array.SetStream(i, {call.userVertices->serial, call.userVertices->name, 0, GLsizei(call.userStride), 0});
        else if (source.buffer) {
            BufferData& data = source.buffer->GetData();
            data.Update();
            const GLuint divisor = source.frequency & D3DSTREAMSOURCE_INSTANCEDATA ? source.frequency & 0x3FFFFFFF : 0;
            array.SetStream(i, {data.GetSerial(), data.GetName(), source.offset, GLsizei(source.stride), divisor});
        } else
            array.SetStream(i, GetZeroStream());
    }
    array.SendStreams();
}

VertexArray* Device::Prepare(const DrawCall& call)
{
    CheckThread();
    Program* program = UpdateProgram(GetExtras(m_State.render, call.type == D3DPT_POINTLIST));
    if (!program || !m_State.declaration || !m_State.viewport.Width || !m_State.viewport.Height)
        return nullptr;
    KnownStates& known = GetKnownStates();
    UpdateTargets(true);
    const bool bStatesChanged = m_nDirty != 0;
    if (bStatesChanged) {
        known.Apply(m_State, m_nDirty, m_pTarget->GetData().GetScale());
        UpdateCommonRegisters();
        m_nDirty = 0;
    }
    if (known.UseProgram(*program) || bStatesChanged)
        program->SetCommon(m_CommonRegisters);
    if (m_bFixedFunction)
        FixedFunction::SetRegisters(*program, m_State);
    else
        program->SetConstants(m_VertexConstants, m_PixelConstants);
    BindTextures(*program);
    const VertexShader& shader = m_bFixedFunction ? GetFixedFunction().GetVertexShader() : *m_State.vertexShader;
    VertexArray& array = GetVertexArray(m_State.declaration->GetNumber(), shader.GetInputList());
    known.BindVertexArray(array);
    BindStreams(array, call);
    g_Counters.draws++;
    return &array;
}

HRESULT Device::DrawPrimitive(D3DPRIMITIVETYPE type, UINT nStart, UINT nPrimitives)
{
    const PrimitiveInfo* primitive = FindPrimitive(type);
    if (!primitive)
        return D3DERR_INVALIDCALL;
    if (nPrimitives == 0)
        return D3D_OK;
    if (!Prepare({type, nPrimitives}))
        return D3DERR_INVALIDCALL;
    glDrawArrays(primitive->mode, nStart, nPrimitives * primitive->each + primitive->more);
    return D3D_OK;
}

HRESULT Device::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT nBaseVertex, UINT, UINT, UINT nStart, UINT nPrimitives)
{
    const PrimitiveInfo* primitive = FindPrimitive(type);
    if (!primitive || !m_State.indices)
        return D3DERR_INVALIDCALL;
    if (nPrimitives == 0)
        return D3D_OK;
    BufferData& indices = m_State.indices->GetData();
    const D3DFORMAT format = m_State.indices->GetFormat();
    const size_t end = size_t(nStart) + size_t(nPrimitives) * primitive->each + primitive->more;
    if (end * GetIndexBytes(format) > indices.GetBytes().size())
        return D3DERR_INVALIDCALL;
    indices.Update();
    return DrawIndexed({type, nPrimitives, nStart, nBaseVertex}, indices.GetName(), indices.GetSerial(), format, 0);
}

HRESULT Device::DrawIndexed(const DrawCall& call, GLuint nIndices, uint32_t nSerial, D3DFORMAT format, size_t nOffset)
{
    VertexArray* array = Prepare(call);
    if (!array)
        return D3DERR_INVALIDCALL;
    array->SetIndices(nIndices, nSerial);
    const PrimitiveInfo& primitive = *FindPrimitive(call.type);
    const GLsizei count = call.primitives * primitive.each + primitive.more;
    const GLenum type = format == D3DFMT_INDEX32 ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT;
    const void* start = reinterpret_cast<const void*>(nOffset + size_t(call.start) * GetIndexBytes(format));
    const UINT frequency = call.userVertices ? 0 : m_State.stream[0].frequency;
    if (frequency & D3DSTREAMSOURCE_INDEXEDDATA)
        glDrawElementsInstancedBaseVertex(primitive.mode, count, type, start, frequency & 0x3FFFFFFF, call.baseVertex);
    else
        glDrawElementsBaseVertex(primitive.mode, count, type, start, call.baseVertex);
    return D3D_OK;
}

HRESULT Device::DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT nPrimitives, const void* pVertices, UINT nStride)
{
    const PrimitiveInfo* primitive = FindPrimitive(type);
    if (!primitive || !pVertices || !nStride)
        return D3DERR_INVALIDCALL;
    if (nPrimitives == 0)
        return D3D_OK;
    const UINT count = nPrimitives * primitive->each + primitive->more;
    const UploadRing::Place vertices = GetRing().Add(pVertices, size_t(count) * nStride, nStride);
    const VertexArray* array = Prepare({type, nPrimitives, 0, 0, &vertices, nStride});
    UnbindUserData();
    if (!array)
        return D3DERR_INVALIDCALL;
    glDrawArrays(primitive->mode, GLint(vertices.offset / nStride), count);
    return D3D_OK;
}

HRESULT Device::DrawIndexedPrimitiveUP(D3DPRIMITIVETYPE type, UINT nMinIndex, UINT nVertices, UINT nPrimitives, const void* pIndices,
                                       D3DFORMAT format, const void* pVertices, UINT nStride)
{
    const PrimitiveInfo* primitive = FindPrimitive(type);
    if (!primitive || !pVertices || !pIndices || !nStride || (format != D3DFMT_INDEX16 && format != D3DFMT_INDEX32))
        return D3DERR_INVALIDCALL;
    if (nPrimitives == 0)
        return D3D_OK;
    const UINT count = nPrimitives * primitive->each + primitive->more;
    const UINT end = nVertices ? nMinIndex + nVertices : CountVertices(pIndices, count, format);
    const UINT bytes = GetIndexBytes(format);
    const UploadRing::Place vertices = GetRing().Add(pVertices, size_t(end) * nStride, nStride);
    const UploadRing::Place indices = GetRing().Add(pIndices, size_t(count) * bytes, bytes);
    const DrawCall call = {type, nPrimitives, 0, INT(vertices.offset / nStride), &vertices, nStride};
    const HRESULT result = DrawIndexed(call, indices.name, indices.serial, format, indices.offset);
    UnbindUserData();
    return result;
}

void Device::UnbindUserData()
{
    m_State.stream[0].buffer = nullptr;
    m_State.indices = nullptr;
}

}
