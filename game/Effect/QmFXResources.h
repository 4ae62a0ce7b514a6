#pragma once

#include "twcomptr.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twmaterial.h"

#include <vector>

/// Holds a reference to one of the kernel's textures.
class CQmFXTexture
{
public:
    CQmFXTexture() = default;
    ~CQmFXTexture() { Kernel().ReleaseTexture(m_nSlot); }
    CQmFXTexture(const CQmFXTexture&) = delete;
    CQmFXTexture& operator=(const CQmFXTexture&) = delete;

    void Load(const char* szFile);   // of the folder "FX"
    void Take(int nSlot);            // a reference that the caller holds
    int GetSlot() const { return m_nSlot; }

private:
    int m_nSlot = -1;
};

/// An effect file and the vertices that it draws.
class CQmFXMaterial
{
public:
    CQmFXMaterial() = default;
    ~CQmFXMaterial();
    CQmFXMaterial(const CQmFXMaterial&) = delete;
    CQmFXMaterial& operator=(const CQmFXMaterial&) = delete;

    void Load(const char* szFile, const char* szReport, const D3DVERTEXELEMENT9* pElements);
    CTwMaterial* Get() const;   // null without the file
    void SetDeclaration() const;

private:
    int m_nMaterial = -1;
    int m_nDeclaration = -1;
};

/// What is drawn while it lives is blended over the scene and leaves no depth.
class CQmFXBlending
{
public:
    explicit CQmFXBlending(C3DDevice& device);
    ~CQmFXBlending();
    CQmFXBlending(const CQmFXBlending&) = delete;
    CQmFXBlending& operator=(const CQmFXBlending&) = delete;

private:
    C3DDevice& m_Device;
};

/// Pieces of a trail, two triangles each, that follow one another and fade with their age. The oldest make room for new ones.
class CQmFXTrail
{
public:
    static constexpr int VERTICES_PER_SEGMENT = 6;

    void Create(int nSegments, int nVertexSize);    // empty
    void Add(const void* pVertices, float fTime);   // times never go back
    void Draw(C3DDevice& device, float fSince);     // forgets what is older

private:
    int Place(int n) const { return (m_nFirst + n) % int(m_Times.size()); }

    TwComPtr<IDirect3DVertexBuffer9> m_pBuffer;
    std::vector<float> m_Times;   // of each segment
    int m_nVertexSize = 0;
    int m_nFirst = 0, m_nCount = 0;
};

TwComPtr<IDirect3DVertexBuffer9> CreateFXVertices(const void* pData, UINT nBytes);   // null data: zeros
int GetSceneCopy();                                                                  // slot of the scene as drawn so far
