#pragma once
#include "twsubmesh.h"

/// A skinned part of a model. With more bones than the effects take at once it is cut into several draws.
class CTwPhysiqueSubMesh : public CTwSubMesh
{
public:
    static constexpr int MAX_PALETTE_BONES = 50;

    void Clear() override;
    void Load(const TwSubMeshData& data) override;
    int GetBoneCount(int nLOD) const override;
    const char* GetBoneName(int nIndex, int nLOD) const override;
    void BindBoneNames(const std::vector<std::string>& names) override;
    void BindAni(const CTwAni* pAni) override;
    void BuildVertexDeclarations(CTwImplMaterial* pMaterial) override;
    void SetWorldMatrix(C3DDevice* pDevice, CTwMaterial* pMaterial, const D3DXMATRIX* pObject, const D3DXMATRIX* pBones) override;
    void Render(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderStream(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderTwoSided(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderPoints(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) override;
    void RenderShadowMap(C3DDevice* pDevice, CTwMaterial* pMaterial) override;
    void RenderShadowVolume(C3DDevice* pDevice, CTwMaterial* pMaterial) override;

protected:
    CTwStream* GetCurrentStream() const override;

private:
    using Palettes = std::vector<std::unique_ptr<CTwStream>>;

    void CutPalettes();
    const Palettes& GetCurrentPalettes() const;   // empty: drawn in one piece
    void UploadBones(CTwMaterial* pMaterial) const;
    template <class Draw>
    void DrawPieces(CTwMaterial* pMaterial, Draw draw);

    std::vector<Palettes> m_Palettes;   // of each level
    CTwStream* m_pPiece = nullptr;      // while it is drawn
};
