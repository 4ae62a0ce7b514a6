#include "vertexarrays.h"
#include <algorithm>
#include <bit>
#include <cstring>

namespace d3d9 {

namespace {

struct AttributeFormat
{
    GLint parts;
    GLenum type;
    GLboolean normalized;
};

const AttributeFormat* FindAttributeFormat(BYTE nType)
{
    static const struct
    {
        D3DDECLTYPE type;
        AttributeFormat format;
    } formats[] = {
        {D3DDECLTYPE_FLOAT1, {1, GL_FLOAT, false}},
        {D3DDECLTYPE_FLOAT2, {2, GL_FLOAT, false}},
        {D3DDECLTYPE_FLOAT3, {3, GL_FLOAT, false}},
        {D3DDECLTYPE_FLOAT4, {4, GL_FLOAT, false}},
        {D3DDECLTYPE_D3DCOLOR, {GL_BGRA, GL_UNSIGNED_BYTE, true}},
        {D3DDECLTYPE_UBYTE4, {4, GL_UNSIGNED_BYTE, false}},
        {D3DDECLTYPE_SHORT2, {2, GL_SHORT, false}},
        {D3DDECLTYPE_SHORT4, {4, GL_SHORT, false}},
        {D3DDECLTYPE_UBYTE4N, {4, GL_UNSIGNED_BYTE, true}},
        {D3DDECLTYPE_SHORT2N, {2, GL_SHORT, true}},
        {D3DDECLTYPE_SHORT4N, {4, GL_SHORT, true}},
        {D3DDECLTYPE_USHORT2N, {2, GL_UNSIGNED_SHORT, true}},
        {D3DDECLTYPE_USHORT4N, {4, GL_UNSIGNED_SHORT, true}},
        {D3DDECLTYPE_FLOAT16_2, {2, GL_HALF_FLOAT, false}},
        {D3DDECLTYPE_FLOAT16_4, {4, GL_HALF_FLOAT, false}},
    };
    for (const auto& entry : formats)
        if (entry.type == nType)
            return &entry.format;
    return nullptr;
}

/// Everything that was ever declared; it stays for the process.
struct Registry
{
    std::vector<std::vector<D3DVERTEXELEMENT9>> declarations;
    std::vector<std::vector<VertexInput>> inputLists;
    std::vector<std::vector<std::unique_ptr<VertexArray>>> arrays;   // by declaration, then by input list
};

Registry& GetRegistry()
{
    static Registry& registry = *new Registry;
    return registry;
}

bool AreEqual(const std::vector<D3DVERTEXELEMENT9>& a, const std::vector<D3DVERTEXELEMENT9>& b)
{
    return a.size() == b.size() && memcmp(a.data(), b.data(), a.size() * sizeof(a[0])) == 0;
}

/// The place of an entry in a list; a new one is added.
template <class List, class Entry, class Equal>
int FindOrAdd(List& list, const Entry& entry, Equal pfnEqual)
{
    const auto found = std::find_if(list.begin(), list.end(), [&](const Entry& other) { return pfnEqual(entry, other); });
    const int nNumber = int(found - list.begin());
    if (found == list.end())
        list.push_back(entry);
    return nNumber;
}

}

VertexArray::VertexArray(const std::vector<D3DVERTEXELEMENT9>& elements, const std::vector<VertexInput>& inputs)
{
    glCreateVertexArrays(1, &m_nName);
    for (GLuint nInput = 0; nInput < inputs.size(); ++nInput)
        for (const D3DVERTEXELEMENT9& element : elements) {
            const AttributeFormat* pFormat = FindAttributeFormat(element.Type);
            if (element.Usage != inputs[nInput].usage || element.UsageIndex != inputs[nInput].usageIndex || !pFormat ||
                element.Stream >= STREAMS)
                continue;
            glEnableVertexArrayAttrib(m_nName, nInput);
            glVertexArrayAttribFormat(m_nName, nInput, pFormat->parts, pFormat->type, pFormat->normalized, element.Offset);
            glVertexArrayAttribBinding(m_nName, nInput, element.Stream);
            m_nStreams |= 1u << element.Stream;
            break;
        }
}

void VertexArray::ChangeStream(int nStream, const StreamBinding& binding)
{
    if (m_Bound[nStream].divisor != binding.divisor)
        glVertexArrayBindingDivisor(m_nName, nStream, binding.divisor);
    m_Bound[nStream] = binding;
    m_nChanged |= 1u << nStream;
}

void VertexArray::SendStreams()
{
    if (!m_nChanged)
        return;
    const int nFirst = std::countr_zero(m_nChanged), nLast = std::bit_width(m_nChanged) - 1;
    m_nChanged = 0;
    GLuint names[STREAMS];
    GLintptr offsets[STREAMS];
    GLsizei strides[STREAMS];
    for (int nStream = nFirst; nStream <= nLast; ++nStream) {
        const StreamBinding& bound = m_Bound[nStream];
        names[nStream - nFirst] = bound.name;
        offsets[nStream - nFirst] = bound.offset;
        strides[nStream - nFirst] = bound.stride;
    }
    glBindVertexBuffers(nFirst, nLast - nFirst + 1, names, offsets, strides);
}

void VertexArray::SetIndices(GLuint nName, uint32_t nSerial)
{
    if (m_nIndices == nSerial)
        return;
    m_nIndices = nSerial;
    glVertexArrayElementBuffer(m_nName, nName);
}

VertexDeclaration::VertexDeclaration(const D3DVERTEXELEMENT9* pElements)
{
    for (; pElements->Stream != D3DDECL_END().Stream; ++pElements)
        m_Elements.push_back(*pElements);
    m_nNumber = FindOrAdd(GetRegistry().declarations, m_Elements, AreEqual);
}

HRESULT VertexDeclaration::GetDeclaration(D3DVERTEXELEMENT9* pElements, UINT* pCount)
{
    if (!pCount)
        return D3DERR_INVALIDCALL;
    *pCount = UINT(m_Elements.size()) + 1;
    if (pElements)
        *std::copy(m_Elements.begin(), m_Elements.end(), pElements) = D3DDECL_END();
    return D3D_OK;
}

bool VertexDeclaration::HasUsage(D3DDECLUSAGE usage) const
{
    return std::any_of(m_Elements.begin(), m_Elements.end(), [&](const D3DVERTEXELEMENT9& element) { return element.Usage == usage; });
}

int GetInputListNumber(const std::vector<VertexInput>& inputs) { return FindOrAdd(GetRegistry().inputLists, inputs, std::equal_to<>()); }

VertexArray& GetVertexArray(int nDeclaration, int nInputList)
{
    Registry& registry = GetRegistry();
    if (registry.arrays.size() <= size_t(nDeclaration))
        registry.arrays.resize(nDeclaration + 1);
    auto& arrays = registry.arrays[nDeclaration];
    if (arrays.size() <= size_t(nInputList))
        arrays.resize(nInputList + 1);
    if (!arrays[nInputList])
        arrays[nInputList] = std::make_unique<VertexArray>(registry.declarations[nDeclaration], registry.inputLists[nInputList]);
    return *arrays[nInputList];
}

}
