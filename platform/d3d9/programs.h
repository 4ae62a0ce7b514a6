#pragma once

#include <epoxy/gl.h>
#include <memory>
#include <vector>
#include "d3d9.h"
#include "d3d9link.h"
#include "vertexarrays.h"

namespace d3d9 {

/// A texture stage that a program reads, and as what.
struct ProgramSampler
{
    UINT stage;
    D3DRESOURCETYPE kind;
};

/// What a program does beside its two shaders. Most draws need none of it, and each costs time for every pixel.
enum ProgramExtras : UINT
{
    EXTRA_ALPHA_TEST = 1,
    EXTRA_SPRITES = 2,   // texture coordinates run over the point
    EXTRA_SETS = 4,
};

/// A uniform array with a copy of what OpenGL holds, so that only what differs is sent.
class RegisterArray
{
public:
    /// nUsed limits what is sent.
    void Find(GLuint nProgram, const char* szName, UINT nUsed);
    bool IsUsed() const { return m_nCount > 0; }
    /// pValues holds four values a vector, of the array's type. Only vectors nFirst to nEnd - 1 may differ.
    template <class T>
    void Set(GLuint nProgram, const T* pValues, UINT nFirst = 0, UINT nEnd = ~0u);
    /// The same values as in another program that was made of the same shaders.
    template <class T>
    void Take(GLuint nProgram, const RegisterArray& other);

private:
    GLint m_nLocation = -1;
    UINT m_nCount = 0;       // vectors
    UINT m_nInProgram = 0;   // of these; the compiler drops unused ones at the end
    std::vector<DWORD> m_Sent;
};

/// A vertex and a pixel shader, linked.
class Program
{
public:
    Program(const D3DShaderCode& vertex, const D3DShaderCode& pixel, UINT nExtras);
    ~Program();
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    bool IsLinked() const { return m_nName != 0; }
    GLuint GetName() const { return m_nName; }
    const std::vector<ProgramSampler>& GetSamplers() const { return m_Samplers; }
    void SetRegisters(const float* pFloats, const int* pInts, const UINT* pBools, const D3DRegisterChange& change);
    void TakeRegisters(const Program& other);
    /// Vectors set by SetVertexShaderConstantF and SetPixelShaderConstantF.
    void SetConstants(const float* pVertex, const float* pPixel);
    /// Clip plane, alpha test and size of points: two vectors.
    void SetCommon(const float* pValues) { m_Common.Set(m_nName, pValues); }

private:
    void FindSamplers();

    GLuint m_nName = 0;
    uint64_t m_nFloatState = 0;   // as in D3DRegisterChange
    RegisterArray m_Floats, m_Ints, m_Bools, m_VertexConstants, m_PixelConstants, m_Common;
    std::vector<ProgramSampler> m_Samplers;
};

class PixelShader final : public IDirect3DPixelShader9
{
public:
    explicit PixelShader(D3DShaderCode code) : m_Code(std::move(code)), m_nSerial(NewSerial()) {}
    const D3DShaderCode& GetCode() const { return m_Code; }
    uint32_t GetSerial() const { return m_nSerial; }

private:
    static uint32_t NewSerial();

    D3DShaderCode m_Code;
    uint32_t m_nSerial;
};

class VertexShader final : public IDirect3DVertexShader9
{
public:
    explicit VertexShader(D3DShaderCode code);
    int GetInputList() const { return m_nInputList; }
    /// Linked at the first call; null when the two do not fit. Registers are the same whatever the extras.
    Program* GetProgram(const PixelShader& pixel, UINT nExtras);

private:
    struct Pair
    {
        uint32_t pixel;
        std::unique_ptr<Program> programs[EXTRA_SETS];
        Program* latest = nullptr;   // has the present registers
    };

    D3DShaderCode m_Code;
    int m_nInputList;
    std::vector<Pair> m_Programs;
};

}
