#pragma once
#include <memory>
#include <string>
#include <vector>
#include "twmeshfile.h"
#include "twstream.h"

class CTwBone;
class CTwImplMaterial;
class CTwMaterial;

/// One part of a model, with its geometry at each level of detail. Rigid: it hangs on one bone at most.
class CTwSubMesh
{
public:
    static constexpr int MAX_LOD_COUNT = TwMeshFile::MAX_LEVELS;

    CTwSubMesh() = default;
    virtual ~CTwSubMesh();
    CTwSubMesh(const CTwSubMesh&) = delete;
    CTwSubMesh& operator=(const CTwSubMesh&) = delete;

    virtual void Clear();
    virtual void Load(const TwSubMeshData& data);
    virtual int GetBoneCount(int /*nLOD*/) const { return 0; }
    virtual const char* GetBoneName(int /*nIndex*/, int /*nLOD*/) const { return nullptr; }
    virtual void BindBoneNames(const std::vector<std::string>& names);
    virtual void BindAni(const CTwAni* pAni);
    virtual void BuildVertexDeclarations(CTwImplMaterial* pMaterial);

    /// Where the sub-mesh is drawn; a rigid one may hang on a bone.
    D3DXMATRIX GetWorldMatrix(const D3DXMATRIX& object, const D3DXMATRIX* pBones) const;

    // One draw: the transform, one of the draws, EndRender. The level of detail is g_nCurrentLOD.
    virtual void SetWorldMatrix(C3DDevice* pDevice, CTwMaterial* pMaterial, const D3DXMATRIX* pObject, const D3DXMATRIX* pBones);
    virtual void Render(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap);
    virtual void RenderStream(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap);
    virtual void RenderTwoSided(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap);
    virtual void RenderPoints(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap);
    virtual void EndRender(C3DDevice* pDevice, CTwMaterial* pMaterial);
    virtual void RenderShadowMap(C3DDevice* pDevice, CTwMaterial* pMaterial);
    virtual void RenderShadowVolume(C3DDevice* pDevice, CTwMaterial* pMaterial);

    const char* GetNodeName() const { return m_NodeName.c_str(); }
    int GetStreamCount() const { return int(m_Streams.size()); }
    /// Null for a level that it does not have.
    CTwStream* GetStream(int nLOD) const { return nLOD >= 0 && nLOD < GetStreamCount() ? m_Streams[nLOD].get() : nullptr; }
    int GetStreamTechnique(int nLOD) const;
    int GetPrimitiveCount(int nLOD) const;
    void AddLOD(const TwSubMeshData& data);
    TwNodeMaterial* GetNodeMaterial() { return &m_Material; }

    bool IsUVAnimated() const { return m_bUVAnimated; }
    const std::vector<TwUVKey>& GetUVKeys() const { return m_UVKeys; }
    // False, with the result unchanged, when there are no keys.
    bool SampleUVPosition(D3DXVECTOR3* pOut, float fFrame) const;
    bool SampleUVRotation(D3DXQUATERNION* pOut, float fFrame) const;
    bool SampleUVScale(D3DXVECTOR3* pOut, float fFrame) const;

    /// Writes files of one level each as one mesh file with all levels. 1: done, 0: failed, which the user has been told.
    static int MergeLODFiles(const char** szFiles, int nCount, const char* szOut);

protected:
    virtual CTwStream* GetCurrentStream() const;
    void BeginPass(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) const;
    static void DrawShadowStream(C3DDevice* pDevice, const CTwStream& stream);

    std::string m_BoneName;
    std::string m_NodeName;
    int m_nBoneIndex = -1;
    std::vector<std::unique_ptr<CTwStream>> m_Streams;   // one per level
    bool m_bUVAnimated = false;
    std::vector<TwUVKey> m_UVKeys;
    TwNodeMaterial m_Material{};
};
