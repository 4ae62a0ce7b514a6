// What the effect compiler and the effects share with the device.
#pragma once

#include "d3d9types.h"
#include <cstring>
#include <string>
#include <vector>

class IDirect3DDevice9;
class IDirect3DBaseTexture9;

/// One input or output of a shader.
struct D3DShaderVar
{
    std::string semantic;     // "TEXCOORD0": upper case, with its number
    std::string name, type;   // the GLSL global: "d3di_TEXCOORD0", "vec2"
    int parts = 4;
    bool integer = false;
};

/// The GLSL that all shaders are written in.
constexpr int D3D_GLSL_VERSION = 430;

/// A shader as GLSL with `void d3dMain()`, without version line and interface: the device adds both.
struct D3DShaderCode
{
    bool vertex = false;
    std::string body;
    std::vector<D3DShaderVar> in, out;
    UINT floats = 0, ints = 0, bools = 0;   // vectors declared in d3dcF, d3dcI, d3dcB
    UINT usedFloats = 0;                    // vectors of d3dcF that are read, counted from 0
};

const DWORD D3D_SHADER_MARK = 0x31534C47;

/// Mark, length in words, then the fields; strings as length and bytes.
inline std::vector<DWORD> D3DPackShader(const D3DShaderCode& code)
{
    std::vector<DWORD> words = {D3D_SHADER_MARK, 0};
    const auto putText = [&](const std::string& text) {
        const size_t at = words.size() + 1;
        words.push_back(DWORD(text.size()));
        words.resize(at + (text.size() + 3) / 4);
        memcpy(words.data() + at, text.data(), text.size());
    };
    const auto putVars = [&](const std::vector<D3DShaderVar>& vars) {
        words.push_back(DWORD(vars.size()));
        for (const D3DShaderVar& var : vars) {
            putText(var.semantic);
            putText(var.name);
            putText(var.type);
            words.push_back(DWORD(var.parts));
            words.push_back(var.integer);
        }
    };
    for (const DWORD nWord : {DWORD(code.vertex), code.floats, code.ints, code.bools, code.usedFloats})
        words.push_back(nWord);
    putText(code.body);
    putVars(code.in);
    putVars(code.out);
    words[1] = DWORD(words.size());
    return words;
}

/// False when the words are none of D3DPackShader's.
inline bool D3DUnpackShader(const DWORD* pWords, D3DShaderCode& code)
{
    if (!pWords || pWords[0] != D3D_SHADER_MARK || pWords[1] < 2)
        return false;
    const DWORD nCount = pWords[1];
    DWORD at = 2;
    bool bWhole = true;
    const auto get = [&]() -> DWORD {
        if (at < nCount)
            return pWords[at++];
        bWhole = false;
        return 0;
    };
    const auto getText = [&](std::string& text) {
        const DWORD nBytes = get();
        if (nBytes > (nCount - at) * 4) {
            bWhole = false;
            return;
        }
        text.assign(reinterpret_cast<const char*>(pWords + at), nBytes);
        at += (nBytes + 3) / 4;
    };
    const auto getVars = [&](std::vector<D3DShaderVar>& vars) {
        const DWORD nEntries = get();
        vars.clear();
        for (DWORD i = 0; i < nEntries && bWhole; ++i) {
            D3DShaderVar var;
            getText(var.semantic);
            getText(var.name);
            getText(var.type);
            var.parts = int(get());
            var.integer = get() != 0;
            vars.push_back(var);
        }
    };
    code.vertex = get() != 0;
    code.floats = get();
    code.ints = get();
    code.bools = get();
    code.usedFloats = get();
    getText(code.body);
    getVars(code.in);
    getVars(code.out);
    return bWhole && at == nCount;
}

/// What was written to an array of float registers since they were set last. Each state of each array has a number of its own,
/// so that a program which has the state before takes only the change.
struct D3DRegisterChange
{
    uint64_t nBefore = 0, nNow = 0;   // 0: none
    UINT nFirst = 0, nEnd = 0;        // vectors
};

/// Registers for the program of the two shaders set now. Each array holds as many vectors of four as the shaders
/// declare; null where they declare none. Without a change all floats are compared.
void D3DSetShaderRegisters(IDirect3DDevice9* pDevice, const float* pFloats, const int* pInts, const UINT* pBools,
                           const D3DRegisterChange& change = {});

/// Grows whenever a shader, a render state or a sampler state changes.
uint64_t D3DStateChanges();

/// The device that exists now, or null.
IDirect3DDevice9* D3DCurrentDevice();
/// Pixels that its render target has for each that the program knows of.
float D3DTargetScale();

/// A texture that keeps its DXT blocks. `ppBlocks` holds every level of the first face, then of the next; six faces make
/// a cube. The texture describes itself as A8R8G8B8.
HRESULT D3DCreateBlockTexture(D3DFORMAT format, UINT nWidth, UINT nHeight, UINT nLevels, UINT nFaces, const void* const* ppBlocks,
                              IDirect3DBaseTexture9** ppTexture);
