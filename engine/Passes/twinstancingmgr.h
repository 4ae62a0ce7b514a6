#pragma once

#include <unordered_map>
#include <vector>
#include "d3d9.h"
#include "d3dx9math.h"
#include "twcomptr.h"

class C3DDevice;
class CTwImplMaterial;
class CTwMaterial;
class CTwStream;
class CTwSubMesh;

/// Draws what many objects have in common, as bodies, weapons and helmets, in one call. Objects offer their sub-meshes; those that are
/// refused draw themselves, and look the same. Off at the start.
class CTwInstancingMgr
{
public:
    CTwInstancingMgr();
    virtual ~CTwInstancingMgr() = default;

    /// False: refused. Without a material it is for the shadow map.
    bool AddInstance(CTwSubMesh* pSubMesh, int nLOD, const D3DXMATRIX* pObject, const D3DXMATRIX* pBones, CTwImplMaterial* pMaterial);
    /// At the end of each pass: draws what was accepted in it.
    void Render(C3DDevice* pDevice);
    bool IsSupported() const { return m_bSupported; }   // by the device

    void SetEnable(bool bOn) { m_bOn = bOn; }
    bool IsEnabled() const { return m_bOn; }
    // Stored only.
    void SetParameter(int nValue) { m_nParameter = nValue; }
    int GetParameter() const { return m_nParameter; }

private:
    /// Copies that look the same. It stays, empty, for the next pass.
    struct Batch
    {
        const CTwStream* pStream = nullptr;
        CTwImplMaterial* pMaterial = nullptr;   // of one of them; null: for the shadow map
        std::vector<D3DXMATRIX> Instances;      // to view space, or to the shadow map; _14 is the copy's first bone
    };
    /// The bones of an object as a sub-mesh numbers them.
    struct Palette
    {
        const D3DXMATRIX* pBones = nullptr;
        const CTwStream* pStream = nullptr;
        DWORD nFrame = 0;
        int nFirst = 0;
    };

    int AddBones(const CTwStream& stream, const D3DXMATRIX* pBones);
    bool SendBones();
    bool FillBuffer();
    void Draw(C3DDevice* pDevice, const Batch& batch, int nFirst);
    void DrawCopies(C3DDevice* pDevice, CTwMaterial& effect, const Batch& batch, int nFirst);

    bool m_bSupported = false;
    bool m_bOn = false;
    int m_nParameter = 5;
    std::vector<Batch> m_Batches;
    std::unordered_map<size_t, size_t> m_BatchOfLook;
    int m_nInstances = 0;
    TwComPtr<IDirect3DVertexBuffer9> m_pBuffer;
    int m_nBufferSize = 0;   // in matrices

    // All passes of a frame share the bones.
    DWORD m_nFrame = 0;
    std::vector<D3DXMATRIX> m_Bones;   // the first one rests: rigid copies follow it
    std::vector<Palette> m_Palettes;   // by their hash; of two with the same place the first is added again when it is needed
    size_t m_nBonesSent = 0;
    TwComPtr<IDirect3DTexture9> m_pBoneTexture;
};
