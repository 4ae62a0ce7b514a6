/*
 * Turns Direct3D 9 draw calls into OpenGL ones. Each draw method checks its arguments, calls
 * Prepare, directly or through DrawIndexed, and then issues one OpenGL draw. Prepare selects the
 * program first, because the textures, registers and vertex inputs to bind depend on it. Draws
 * from user memory first copy their data into an upload ring and then go the same way as the
 * others. The helper objects are made at first use and shared by all devices, so an OpenGL context
 * must be current by then.
 */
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
    // The order has to follow the values of D3DPRIMITIVETYPE, which start at 1 for point lists: a
    // triangle strip is 5 and finds entry 4.
    static const PrimitiveInfo infos[] = {{GL_POINTS, 1, 0},    {GL_LINES, 2, 0},          {GL_LINE_STRIP, 1, 1},
                                          {GL_TRIANGLES, 3, 0}, {GL_TRIANGLE_STRIP, 1, 2}, {GL_TRIANGLE_FAN, 1, 2}};
    return type >= D3DPT_POINTLIST && type <= D3DPT_TRIANGLEFAN ? &infos[type - 1] : nullptr;
}

// Any format but D3DFMT_INDEX32 counts as 16 bits.
UINT GetIndexBytes(D3DFORMAT format) { return format == D3DFMT_INDEX32 ? 4 : 2; }

/// Vertices that a list of indices reaches; the greatest index restarts a strip.
template <class Index>
UINT CountVertices(const Index* pIndices, UINT nCount)
{
    // Stays 0 for an empty list or one of restarts only.
    UINT nEnd = 0;
    // Indices 0, 1, 2, 0xFFFF, 5 of 16 bits give 6. Skipping the restart value also keeps the + 1
    // from wrapping to 0 for 32-bit indices.
    for (UINT i = 0; i < nCount; ++i)
        if (pIndices[i] != Index(~0u))
            nEnd = std::max(nEnd, UINT(pIndices[i]) + 1);
    return nEnd;
}

UINT CountVertices(const void* pIndices, UINT nCount, D3DFORMAT format)
{
    return format == D3DFMT_INDEX32 ? CountVertices(static_cast<const DWORD*>(pIndices), nCount)
                                    : CountVertices(static_cast<const WORD*>(pIndices), nCount);
}

/// Which alpha values pass the alpha test: from low to high or, when the third number is 1, all others.
void GetAlphaRange(const DWORD* pRender, float* pRange)
{
    // Alpha is compared in whole steps from 0 to 255, so only the low byte counts. Whole steps are
    // also what lets "less" and "greater" be written as a bound one step away.
    const float fRef = float(pRender[D3DRS_ALPHAREF] & 255);
    // Everything passes by default, which also serves D3DCMP_ALWAYS, as the switch has no case for
    // it.
    pRange[0] = 0;
    pRange[1] = 255;
    pRange[2] = 0;
    if (!pRender[D3DRS_ALPHATESTENABLE])
        return;
    switch (pRender[D3DRS_ALPHAFUNC]) {
    case D3DCMP_NEVER:
        // No alpha reaches 256, so the range is empty.
        pRange[0] = pRange[1] = 256;
        break;
    case D3DCMP_LESS:
        // A reference of 0 gives an upper bound of -1, which rightly lets nothing pass.
        pRange[1] = fRef - 1;
        break;
    case D3DCMP_LESSEQUAL:
        pRange[1] = fRef;
        break;
    case D3DCMP_GREATER:
        // A reference of 255 gives 256, again an empty range.
        pRange[0] = fRef + 1;
        break;
    case D3DCMP_GREATEREQUAL:
        pRange[0] = fRef;
        break;
    case D3DCMP_EQUAL:
    case D3DCMP_NOTEQUAL:
        pRange[0] = pRange[1] = fRef;
        // For "not equal" to 128 the range is 128 to 128 with the third number 1, so every other
        // value passes.
        pRange[2] = pRender[D3DRS_ALPHAFUNC] == D3DCMP_NOTEQUAL;
        break;
    }
}

// The extras pick a variant of the program, so they name only what a draw really needs. An alpha
// test that lets everything pass is left out, and sprites count for points alone.
UINT GetExtras(const DWORD* pRender, bool bPoints)
{
    const bool bAlphaTest = pRender[D3DRS_ALPHATESTENABLE] && pRender[D3DRS_ALPHAFUNC] != D3DCMP_ALWAYS;
    const bool bSprites = bPoints && pRender[D3DRS_POINTSPRITEENABLE];
    return UINT(bAlphaTest) * EXTRA_ALPHA_TEST + UINT(bSprites) * EXTRA_SPRITES;
}

/// What a shader reads where no texture is set: opaque black.
TextureData& GetBlackTexture()
{
    // The object is never deleted; the reference keeps a destructor from running when the process
    // ends, when the context may be gone.
    static Texture2D& texture = *[] {
        Texture2D* pBlack = new Texture2D(1, 1, 1, 0, D3DPOOL_DEFAULT, *FindFormat(D3DFMT_A8R8G8B8));
        D3DLOCKED_RECT locked;
        pBlack->LockRect(0, &locked, nullptr, 0);
        *static_cast<D3DCOLOR*>(locked.pBits) = 0xFF000000;
        pBlack->UnlockRect(0);
        return pBlack;
    }();
    return texture.GetData();
}

/// Stands in for the buffer of a stream that has none: vertices read zeros.
const StreamBinding& GetZeroStream()
{
    static const StreamBinding stream = [] {
        static const BYTE zeros[1024]{};
        StreamBinding zero;
        glCreateBuffers(1, &zero.name);
        // OpenGL copies the bytes, and flags of 0 mean that the buffer can't be mapped or
        // rewritten by the program later. The calls take the buffer's name, so no binding is
        // disturbed.
        glNamedBufferStorage(zero.name, sizeof zeros, zeros, 0);
        zero.serial = NextSerial();
        return zero;
    }();
    return stream;
}

UploadRing& GetRing()
{
    // Serves vertices and indices alike, and lives until the process ends.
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
    // Cleared before the program is fetched, so a null result is kept too and not asked for again
    // at each draw until the shaders or extras change.
    m_bShadersChanged = false;
    m_nExtras = nExtras;
    // A program needs both shaders from the same source: with only one set, that one is ignored
    // and the fixed function supplies the pair.
    m_bFixedFunction = !m_State.vertexShader || !m_State.pixelShader;
    VertexShader& vertex = m_bFixedFunction ? GetFixedFunction().GetVertexShader() : *m_State.vertexShader;
    PixelShader& pixel = m_bFixedFunction ? GetFixedFunction().GetPixelShader() : *m_State.pixelShader;
    m_pProgram = vertex.GetProgram(pixel, nExtras);
    return m_pProgram;
}

void Device::SetRegisters(const float* pFloats, const int* pInts, const UINT* pBools, const D3DRegisterChange& change)
{
    // After a change of shaders m_nExtras still describes the old program, so the extras are
    // worked out anew, without sprites because the kind of the next draw is unknown. Otherwise the
    // current extras are kept, to avoid switching programs here.
    Program* pProgram = UpdateProgram(m_bShadersChanged ? GetExtras(m_State.render, false) : m_nExtras);
    // The fixed function takes its registers from the state at each draw instead.
    if (pProgram && !m_bFixedFunction)
        pProgram->SetRegisters(pFloats, pInts, pBools, change);
}

void Device::UpdateTargets(bool bWithDepth)
{
    KnownStates& known = GetKnownStates();
    // The generation must match as well, since a framebuffer found earlier may not outlast a
    // change elsewhere, even if this device's targets are the same.
    if (!m_bTargetsChanged && m_nFramebufferGeneration == GetFramebufferGeneration()) {
        known.BindFramebuffer(m_Framebuffer);
        return;
    }
    // OpenGL draws only where all attachments overlap: a depth surface of 640 x 480 would cut a
    // target of 800 x 600 down to its own size.
    if (m_pDepth && (m_pDepth->GetPixelWidth() < m_pTarget->GetPixelWidth() || m_pDepth->GetPixelHeight() < m_pTarget->GetPixelHeight())) {
        // Uses the target alone without storing the result or touching the marks, so the next call
        // that needs depth still comes here and enlarges the surface.
        if (!bWithDepth) {
            known.BindFramebuffer(GetFramebuffer(m_pTarget.Get(), nullptr));
            return;
        }
        // Each side takes the greater value, so nothing shrinks: a depth surface of 1024 x 256
        // with a target of 800 x 600 becomes 1024 x 600.
        m_pDepth->GetData().Resize(std::max(m_pDepth->GetWidth(), m_pTarget->GetWidth()),
                                   std::max(m_pDepth->GetHeight(), m_pTarget->GetHeight()),
                                   std::max(m_pDepth->GetData().GetScale(), m_pTarget->GetData().GetScale()));
    }
    // Has to follow Resize, so that the framebuffer is looked up for the surface as it now is.
    m_Framebuffer = GetFramebuffer(m_pTarget.Get(), m_pDepth.Get());
    known.BindFramebuffer(m_Framebuffer);
    m_bTargetsChanged = false;
    // Read last, so that a new generation brought about by the steps above does not void the
    // framebuffer just stored.
    m_nFramebufferGeneration = GetFramebufferGeneration();
}

void Device::BindTextures(const Program& program)
{
    KnownStates& known = GetKnownStates();
    for (const ProgramSampler& sampler : program.GetSamplers()) {
        const UINT nStage = sampler.stage;
        TextureData& data = m_State.texture[nStage] ? m_State.texture[nStage]->GetData() : GetBlackTexture();
        uint32_t nSerial;
        // Fills in the serial too. OpenGL may give the name of a deleted texture to a new one, so
        // the name alone does not identify a texture.
        const GLuint nName = data.GetName(sampler.kind, nSerial);
        known.BindTexture(nStage, nName, nSerial);
        // Stage 3 tests and clears bit 8 of the mask. Stages that this program does not read keep
        // their bit for a later one.
        if (m_nDirtySamplers & 1u << nStage) {
            m_nDirtySamplers &= ~(1u << nStage);
            m_SamplerNames[nStage] = GetSampler(m_State.sampler[nStage]);
        }
        known.BindSampler(nStage, m_SamplerNames[nStage]);
    }
}

void Device::UpdateCommonRegisters()
{
    const DWORD* pRender = m_State.render;
    float* pValues = m_CommonRegisters;
    // With a plane of zeros every point has distance 0, which OpenGL does not clip.
    std::fill_n(pValues, 4, 0.0f);
    if (pRender[D3DRS_CLIPPLANEENABLE] & 1)
        std::copy_n(m_State.clipPlane, 4, pValues);
    GetAlphaRange(pRender, pValues + 4);
    // Direct3D passes float states as the bits of a DWORD, so they are reinterpreted, not
    // converted.
    pValues[7] = FloatBits(pRender[D3DRS_POINTSIZE]);
    const float fDepths = m_State.viewport.MaxZ - m_State.viewport.MinZ;
    // The viewport scales depth by MaxZ - MinZ, so the bias is divided by it beforehand: 0.001
    // with depths from 0 to 0.5 becomes 0.002 and ends as 0.001 again. An empty range gives 0
    // instead of a division by zero.
    pValues[8] = fDepths > 0 ? FloatBits(pRender[D3DRS_DEPTHBIAS]) / fDepths : 0;
    pValues[9] = m_pTarget->GetData().GetScale();
}

void Device::BindStreams(VertexArray& array, const DrawCall& call)
{
    // Each round clears the lowest set bit, so a mask of binary 1010 visits streams 1 and 3. The
    // loop ends at 0, for which __builtin_ctz has no defined result.
    for (UINT nLeft = array.GetStreams(); nLeft; nLeft &= nLeft - 1) {
        const int i = __builtin_ctz(nLeft);
        const StreamSource& source = m_State.stream[i];
        // The offset is given as 0 because the draw itself skips to the data by its first or base
        // vertex. The binding can thus stay the same from one user draw to the next.
        if (i == 0 && call.userVertices)
            array.SetStream(i, {call.userVertices->serial, call.userVertices->name, 0, GLsizei(call.userStride), 0});
        else if (source.buffer) {
            BufferData& data = source.buffer->GetData();
            // Comes before the serial and name are read, so that they describe the buffer after
            // its update.
            data.Update();
            // The mask removes the two flag bits at the top: D3DSTREAMSOURCE_INSTANCEDATA | 1
            // gives a divisor of 1, a step for each instance. Without the flag, 0 means a step for
            // each vertex.
            const GLuint nDivisor = source.frequency & D3DSTREAMSOURCE_INSTANCEDATA ? source.frequency & 0x3FFFFFFF : 0;
            array.SetStream(i, {data.GetSerial(), data.GetName(), source.offset, GLsizei(source.stride), nDivisor});
        } else
            array.SetStream(i, GetZeroStream());
    }
    array.SendStreams();
}

VertexArray* Device::Prepare(const DrawCall& call)
{
    CheckThread();
    Program* pProgram = UpdateProgram(GetExtras(m_State.render, call.type == D3DPT_POINTLIST));
    // An empty viewport ends here as well, and callers report each of these cases as
    // D3DERR_INVALIDCALL.
    if (!pProgram || !m_State.declaration || !m_State.viewport.Width || !m_State.viewport.Height)
        return nullptr;
    KnownStates& known = GetKnownStates();
    UpdateTargets(true);
    // Remembered because m_nDirty is cleared before the registers are sent.
    const bool bStatesChanged = m_nDirty != 0;
    if (bStatesChanged) {
        // A new target scale reaches both the states and the common registers only through a mark
        // in m_nDirty.
        known.Apply(m_State, m_nDirty, m_pTarget->GetData().GetScale());
        UpdateCommonRegisters();
        m_nDirty = 0;
    }
    // UseProgram must stand first: the other way round, a change of states would skip the call and
    // leave the old program in use. The registers are needed after a switch too, since a program
    // keeps its own.
    if (known.UseProgram(*pProgram) || bStatesChanged)
        pProgram->SetCommon(m_CommonRegisters);
    if (m_bFixedFunction)
        FixedFunction::SetRegisters(*pProgram, m_State);
    else
        pProgram->SetConstants(m_VertexConstants, m_PixelConstants);
    BindTextures(*pProgram);
    const VertexShader& shader = m_bFixedFunction ? GetFixedFunction().GetVertexShader() : *m_State.vertexShader;
    // Depends on how the declaration's elements meet the shader's inputs, so the same pair finds
    // its array by the two values.
    VertexArray& array = GetVertexArray(m_State.declaration->GetNumber(), shader.GetInputList());
    known.BindVertexArray(array);
    BindStreams(array, call);
    ++g_Counters.draws;
    return &array;
}

HRESULT Device::DrawPrimitive(D3DPRIMITIVETYPE type, UINT nStart, UINT nPrimitives)
{
    const PrimitiveInfo* pPrimitive = FindPrimitive(type);
    if (!pPrimitive)
        return D3DERR_INVALIDCALL;
    // Must come before the count is worked out, as a strip of no triangles would still give 2
    // vertices.
    if (nPrimitives == 0)
        return D3D_OK;
    if (!Prepare({type, nPrimitives}))
        return D3DERR_INVALIDCALL;
    glDrawArrays(pPrimitive->mode, nStart, nPrimitives * pPrimitive->each + pPrimitive->more);
    return D3D_OK;
}

HRESULT Device::DrawIndexedPrimitive(D3DPRIMITIVETYPE type, INT nBaseVertex, UINT, UINT, UINT nStart, UINT nPrimitives)
{
    const PrimitiveInfo* pPrimitive = FindPrimitive(type);
    if (!pPrimitive || !m_State.indices)
        return D3DERR_INVALIDCALL;
    if (nPrimitives == 0)
        return D3D_OK;
    BufferData& indices = m_State.indices->GetData();
    const D3DFORMAT format = m_State.indices->GetFormat();
    // Counted in size_t so that large numbers don't wrap in 32 bits on a 64-bit platform. Ten
    // strip triangles from index 6 end at 18, which takes 36 bytes of 16-bit indices.
    const size_t nEnd = size_t(nStart) + size_t(nPrimitives) * pPrimitive->each + pPrimitive->more;
    if (nEnd * GetIndexBytes(format) > indices.GetBytes().size())
        return D3DERR_INVALIDCALL;
    indices.Update();
    return DrawIndexed({type, nPrimitives, nStart, nBaseVertex}, indices.GetName(), indices.GetSerial(), format, 0);
}

HRESULT Device::DrawIndexed(const DrawCall& call, GLuint nIndices, uint32_t nSerial, D3DFORMAT format, size_t nOffset)
{
    // Has to come first: it binds the vertex array that receives the index buffer next.
    VertexArray* pArray = Prepare(call);
    if (!pArray)
        return D3DERR_INVALIDCALL;
    pArray->SetIndices(nIndices, nSerial);
    const PrimitiveInfo& primitive = *FindPrimitive(call.type);
    const GLsizei nCount = call.primitives * primitive.each + primitive.more;
    const GLenum nType = format == D3DFMT_INDEX32 ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT;
    // With an index buffer bound, OpenGL takes this pointer as an offset in bytes: 256 and a start
    // of 6 give 268 for 16-bit indices.
    const void* pStart = reinterpret_cast<const void*>(nOffset + size_t(call.start) * GetIndexBytes(format));
    // User vertices take the place of stream 0, so that stream's frequency does not apply.
    const UINT nFrequency = call.userVertices ? 0 : m_State.stream[0].frequency;
    // The rest of the value is the number of instances: D3DSTREAMSOURCE_INDEXEDDATA | 100 draws
    // 100.
    if (nFrequency & D3DSTREAMSOURCE_INDEXEDDATA)
        glDrawElementsInstancedBaseVertex(primitive.mode, nCount, nType, pStart, nFrequency & 0x3FFFFFFF, call.baseVertex);
    else
        glDrawElementsBaseVertex(primitive.mode, nCount, nType, pStart, call.baseVertex);
    return D3D_OK;
}

HRESULT Device::DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT nPrimitives, const void* pVertices, UINT nStride)
{
    const PrimitiveInfo* pPrimitive = FindPrimitive(type);
    if (!pPrimitive || !pVertices || !nStride)
        return D3DERR_INVALIDCALL;
    if (nPrimitives == 0)
        return D3D_OK;
    const UINT nCount = nPrimitives * pPrimitive->each + pPrimitive->more;
    // The stride is passed a second time as the alignment, because the first vertex below is
    // offset / stride: 4800 with a stride of 24 starts at vertex 200. An offset between two
    // multiples would shift all vertices.
    const UploadRing::Place vertices = GetRing().Add(pVertices, size_t(nCount) * nStride, nStride);
    const VertexArray* pArray = Prepare({type, nPrimitives, 0, 0, &vertices, nStride});
    // Done before the test, so the state ends the same whether or not the draw succeeds.
    UnbindUserData();
    if (!pArray)
        return D3DERR_INVALIDCALL;
    glDrawArrays(pPrimitive->mode, GLint(vertices.offset / nStride), nCount);
    return D3D_OK;
}

HRESULT Device::DrawIndexedPrimitiveUP(D3DPRIMITIVETYPE type, UINT nMinIndex, UINT nVertices, UINT nPrimitives, const void* pIndices,
                                       D3DFORMAT format, const void* pVertices, UINT nStride)
{
    const PrimitiveInfo* pPrimitive = FindPrimitive(type);
    if (!pPrimitive || !pVertices || !pIndices || !nStride || (format != D3DFMT_INDEX16 && format != D3DFMT_INDEX32))
        return D3DERR_INVALIDCALL;
    if (nPrimitives == 0)
        return D3D_OK;
    const UINT nCount = nPrimitives * pPrimitive->each + pPrimitive->more;
    // Indices count from the start of pVertices, so the copy begins there and not at nMinIndex: a
    // minimum of 4 with 20 vertices copies 24. Without a number of vertices the indices are
    // searched for their greatest.
    const UINT nEnd = nVertices ? nMinIndex + nVertices : CountVertices(pIndices, nCount, format);
    const UINT nBytes = GetIndexBytes(format);
    const UploadRing::Place vertices = GetRing().Add(pVertices, size_t(nEnd) * nStride, nStride);
    // Aligned to the size of an index, as OpenGL requires of index offsets.
    const UploadRing::Place indices = GetRing().Add(pIndices, size_t(nCount) * nBytes, nBytes);
    // The start stays 0 because the indices' place is passed on as a byte offset; the base vertex
    // leads each index to the copied vertices.
    const DrawCall call = {type, nPrimitives, 0, INT(vertices.offset / nStride), &vertices, nStride};
    const HRESULT nResult = DrawIndexed(call, indices.name, indices.serial, format, indices.offset);
    UnbindUserData();
    return nResult;
}

// Direct3D 9 leaves stream 0 unset after a draw from user memory, so the program has to set it
// again. No mark is needed, as streams and indices are read from the state at each draw.
void Device::UnbindUserData()
{
    m_State.stream[0].buffer = nullptr;
    m_State.indices = nullptr;
}

}
