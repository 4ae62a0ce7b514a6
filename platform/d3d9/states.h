#pragma once

#include <epoxy/gl.h>
#include "buffers.h"
#include "framebuffers.h"
#include "programs.h"
#include "ref.h"
#include "texturedata.h"
#include "vertexarrays.h"

namespace d3d9 {

/// The vertices of a stream as the program sets them.
struct StreamSource
{
    Ref<VertexBuffer> buffer;
    UINT offset = 0, stride = 0, frequency = 1;
};

/// All that a program sets on the device, apart from the targets. State blocks are copies of it.
struct DeviceState
{
    DeviceState();   // the defaults

    DWORD render[D3DRS_COUNT]{};
    DWORD sampler[D3D_STAGES][D3DSAMP_COUNT];
    DWORD stage[D3D_STAGES][D3DTSS_COUNT]{};
    D3DMATRIX transform[3];
    D3DVIEWPORT9 viewport{0, 0, 0, 0, 0, 1};
    float clipPlane[4]{};
    Ref<IDirect3DBaseTexture9> texture[D3D_STAGES];
    StreamSource stream[STREAMS];
    Ref<IndexBuffer> indices;
    Ref<VertexDeclaration> declaration;
    Ref<VertexShader> vertexShader;
    Ref<PixelShader> pixelShader;
};

/// Groups of states that OpenGL is told together.
enum StateGroup : UINT
{
    GROUP_DEPTH = 1,
    GROUP_RASTER = 2,
    GROUP_BLEND = 4,
    GROUP_MASK = 8,
    GROUP_STENCIL = 16,
    GROUP_VIEWPORT = 32,
    GROUP_PROGRAM = 64,   // only the registers of programs have them
    GROUP_ALL = 127
};

/// The groups that a render state belongs to.
UINT GetStateGroups(D3DRENDERSTATETYPE state);

/// What OpenGL was told last; only differences are sent.
class KnownStates
{
public:
    /// The scale is the target's: pixels for each of the viewport's.
    void Apply(const DeviceState& state, UINT nGroups, float fScale);
    /// Opens all write masks for a clear.
    void OpenMasks();
    /// Makes the bound framebuffer black.
    void ClearColor();
    void BindTexture(UINT nStage, GLuint nName, uint32_t nSerial);
    void BindSampler(UINT nStage, GLuint nSampler);
    /// False when it is in use already.
    bool UseProgram(const Program& program);
    void BindVertexArray(const VertexArray& array);
    void BindFramebuffer(const Framebuffer& framebuffer);

private:
    struct StencilFace
    {
        DWORD func = 0, ref = 0, mask = 0, fail = 0, zfail = 0, pass = 0;
        bool operator==(const StencilFace&) const = default;
    };

    void ApplyDepth(const DWORD* pRender);
    void ApplyRaster(const DWORD* pRender);
    void ApplyBlend(const DWORD* pRender);
    void ApplyStencil(const DWORD* pRender);
    void ApplyStencilFace(GLenum nFace, StencilFace& known, const StencilFace& wanted);
    void ApplyViewport(const D3DVIEWPORT9& viewport, float fScale);
    void Enable(GLenum nCapability, int& nKnown, bool on);
    void SetColorMask(DWORD nMask);
    void SetDepthMask(bool on);
    void SetStencilMask(DWORD nMask);

    // -1 or an impossible value: not told yet.
    int m_DepthTest = -1, m_DepthWrite = -1, m_Blend = -1, m_Cull = -1, m_Stencil = -1, m_ClipPlane = -1, m_Offset = -1, m_OffsetLine = -1;
    DWORD m_DepthFunc = 0, m_FillMode = 0, m_CullMode = 0, m_SrcBlend = 0, m_DestBlend = 0, m_BlendOp = 0, m_ColorMask = 0xFFFF;
    float m_fSlope = 0;
    int64_t m_StencilMask = -1;
    StencilFace m_Front, m_Back;
    D3DVIEWPORT9 m_Viewport{0, 0, 0, 0, -1, -1};
    float m_fViewportScale = 1;
    uint32_t m_Textures[D3D_STAGES]{};
    GLuint m_Samplers[D3D_STAGES]{};
    GLuint m_nProgram = 0, m_nVertexArray = 0;
    uint32_t m_nFramebuffer = 0;
};

KnownStates& GetKnownStates();

/// The OpenGL sampler object for a stage's values. Each combination is made once.
GLuint GetSampler(const DWORD* pValues);

float FloatBits(DWORD nBits);

}
