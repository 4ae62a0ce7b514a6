#pragma once
#include "twsubmesh.h"

/// A skinned part of a model. With more bones than the effects take at once it is cut into several draws.
class CTwPhysiqueSubMesh : public CTwSubMesh
{
public:
    static constexpr int MAX_PALETTE_BONES = 50;

    ~CTwPhysiqueSubMesh() override { ClearPalettes(); }

    void Clear() override;
    void Load(const TwSubMeshData& data) override;
    int GetBoneCount(int nLOD) const override;
    const char* GetBoneName(int nIndex, int nLOD) const override;
    void BindBoneNames(const std::vector<std::string>& names) override;
    void BindAni(const CTwAni* pAni) override;
    void SetWorldMatrix(C3DDevice* pDevice, CTwMaterial* pMaterial, const D3DXMATRIX* pObject, const D3DXMATRIX* pBones) override;
    void Render(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderStream(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderTwoSided(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderPoints(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderShadowMap(C3DDevice* pDevice, CTwMaterial* pMaterial) override;
    void RenderShadowVolume(C3DDevice* pDevice, CTwMaterial* pMaterial) override;

private:
    void ClearPalettes();
    void UploadBones(CTwMaterial* pMaterial) const;
    template <class Draw>
    void DrawPalettes(CTwMaterial* pMaterial, Draw draw) const;

    std::vector<CTwStream*> m_Palettes;   // own; empty: drawn in one piece
};
