#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <vector>
#include "d3dx9math.h"

class CTwDataStream;
class CTwMaterialParam;
struct TwSkinFileSubMesh;

struct TwSkinSampler
{
    std::string Name;
    int nTexture = -1;   // slot
};

struct TwSkinSubMeshInfo
{
    TwSkinSubMeshInfo();
    ~TwSkinSubMeshInfo();

    std::string EffectFile;
    int nMaterial = -1;   // slot
    bool bAlphaBlend = false;
    float fAlpha = 1;
    bool bTwoSided = false;
    bool bTwoPassAlpha = false;
    std::vector<TwSkinSampler> Samplers;
    std::vector<std::unique_ptr<CTwMaterialParam>> Params;
};

/// How a model is dressed: its mesh and, for each sub-mesh, effect, textures and values. It keeps them all loaded.
class CTwSkin
{
public:
    CTwSkin() = default;
    ~CTwSkin() { Clear(); }
    CTwSkin(const CTwSkin&) = delete;
    CTwSkin& operator=(const CTwSkin&) = delete;

    /// 0: done, -1: failed. The folder of the skin must be the current one.
    int Load(CTwDataStream* pStream);
    void Clear();

    void AddRef() { ++m_nRefCount; }
    int Release();   // the new count; the kernel deletes
    int GetRefCount() const { return m_nRefCount; }
    void SetName(const char* szPath) { m_Name = szPath; }
    const char* GetName() const { return m_Name.c_str(); }
    const char* GetFileName() const;
    /// Whether others get it when they ask for a file of its name.
    bool IsShared() const { return m_bShared; }
    void SetShared(bool bShared) { m_bShared = bShared; }

    int GetMeshIndex() const { return m_nMesh; }
    int GetSubMeshCount() const { return int(m_SubMeshes.size()); }
    const TwSkinSubMeshInfo& GetSubMesh(int n) const { return *m_SubMeshes[n]; }
    /// Appends the names of all textures.
    void GetTextureNames(std::vector<std::string>* pNames) const;
    /// The mean of an editable value over all sub-meshes; one without it counts as 0.
    D3DXVECTOR4 GetAverageParameter(int nCode) const;

    // Physical memory that loading took, in bytes, and objects made from the skin: for the kernel's reports.
    int m_nMemory = 0;
    int m_nUseCount = 0;

private:
    bool AddSubMesh(const TwSkinFileSubMesh& file);

    std::string m_Name;
    std::string m_MeshFile;
    int m_nMesh = -1;   // slot
    std::vector<std::unique_ptr<TwSkinSubMeshInfo>> m_SubMeshes;
    std::atomic<int> m_nRefCount = 1;
    bool m_bShared = true;
};
