#pragma once

#include <epoxy/gl.h>
#include <memory>
#include <vector>
#include "d3d9.h"

namespace d3d9 {

const int STREAMS = 16;

/// What a vertex shader reads, in the order of its attributes.
struct VertexInput
{
    BYTE usage, usageIndex;
    bool operator==(const VertexInput&) const = default;
};

/// The vertices of one stream of a draw.
struct StreamBinding
{
    uint32_t serial = 0;
    GLuint name = 0;
    GLintptr offset = 0;
    GLsizei stride = 0;
    GLuint divisor = 0;
    bool operator==(const StreamBinding&) const = default;
};

/// One declaration as one shader input list reads it. It remembers what is bound, so that a draw sends only what differs.
class VertexArray
{
public:
    VertexArray(const std::vector<D3DVERTEXELEMENT9>& elements, const std::vector<VertexInput>& inputs);

    GLuint GetName() const { return m_nName; }
    /// Bit n: stream n is read.
    UINT GetStreams() const { return m_nStreams; }
    /// The array must be bound; what SetStream changed takes effect with SendStreams.
    void SetStream(int nStream, const StreamBinding& binding)
    {
        if (m_Bound[nStream] != binding)
            ChangeStream(nStream, binding);
    }
    void SendStreams();
    void SetIndices(GLuint nName, uint32_t nSerial);

private:
    void ChangeStream(int nStream, const StreamBinding& binding);

    GLuint m_nName = 0;
    UINT m_nStreams = 0;
    StreamBinding m_Bound[STREAMS];
    UINT m_nChanged = 0;   // streams that OpenGL does not know yet, a bit each
    uint32_t m_nIndices = 0;
};

class VertexDeclaration final : public IDirect3DVertexDeclaration9
{
public:
    explicit VertexDeclaration(const D3DVERTEXELEMENT9* pElements);
    HRESULT GetDeclaration(D3DVERTEXELEMENT9* pElements, UINT* pCount) override;

    /// Equal declarations have the same number.
    int GetNumber() const { return m_nNumber; }
    bool HasUsage(D3DDECLUSAGE usage) const;

private:
    std::vector<D3DVERTEXELEMENT9> m_Elements;   // without the end marker
    int m_nNumber;
};

/// Equal lists have the same number.
int GetInputListNumber(const std::vector<VertexInput>& inputs);
VertexArray& GetVertexArray(int nDeclaration, int nInputList);

}
