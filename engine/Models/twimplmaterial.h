#pragma once

#include <vector>
#include "twmaterial.h"
#include "twpooled.h"

class C3DDevice;
class CTwObject;
class CTwSubMesh;

/// One editable value: of a sub-mesh's material, or as a skin file stores it.
class CTwMaterialParam
{
public:
    enum
    {
        NONE = 0,
        FLOAT = 1,
        SCALAR = 2,
        VECTOR = 3,
        MATRIX = 4,
        COLOR = 5
    };

    explicit CTwMaterialParam(int nType) : m_nType(nType) {}

    /// Floats that a value of this type holds; a scalar keeps its value in the first of four.
    static int GetFloatCount(int nType);

    int m_nCustomIndex = -1;   // place in the material's custom list, or in the file
    int m_nCode = TW_PARAM_UNKNOWN;
    int m_nType;
    bool m_bSet = false;   // else the value is the effect's
    float m_fValue[16]{};
};

/// How one object shows one sub-mesh: whether at all, and with which effect, textures, editable values and blending.
class CTwImplMaterial : public CTwPooled
{
public:
    struct LOD
    {
        int nVertexDeclaration = -1;   // kernel slot; the object releases it
        std::vector<int> StreamMap;    // stream element for each input of the technique, -1 none
    };
    enum
    {
        UV_OFF = -1,
        UV_UNBOUND = -2
    };

    CTwImplMaterial() = default;
    virtual ~CTwImplMaterial() = default;

    /// Takes over the effect's defaults; returns the number of samplers, -1 when the slot holds no material.
    int SetMaterial(int nMaterialIndex, CTwSubMesh* pSubMesh);
    /// The same after the effect was compiled anew: textures and values that were set stay where it still has them.
    void RefreshMaterial(CTwSubMesh* pSubMesh);
    void Clear();
    void SetLODCount(int nCount);
    int GetLODCount() const { return int(m_LODs.size()); }
    LOD& GetLOD(int nLOD) { return m_LODs[nLOD]; }
    int GetVertexDeclaration(int nLOD) const { return m_LODs[nLOD].nVertexDeclaration; }
    int* GetStreamMap(int nLOD) { return m_LODs[nLOD].StreamMap.data(); }

    CTwMaterial* GetMaterial() const;
    int GetMaterialIndex() const { return m_nMaterial; }
    int GetSamplerCount() const { return int(m_Textures.size()); }
    int GetSamplerTexture(int nSampler) const;   // -1 none
    void SetSamplerTexture(int nSampler, int nSlot);

    static int GetParameterType(int nCode);
    int GetEditableCount() const { return int(m_Parameters.size()); }
    int FindEditableParameter(int nCode) const;   // -1 none
    int FindCustomIndex(int nCode) const;         // -1 none
    int FindOrAddEditableParameter(int nCode);
    void SetEditableParameter(int nIndex, const void* pValue);
    void GetEditableParameter(int nIndex, void* pOut) const;
    void ApplyEditableParameters();

    /// A number that records share which look the same on one sub-mesh, so that one draw can show them; 0: it must be drawn alone.
    size_t GetLook();

    void EnableUVAnimation(bool bOn) { m_nUVState = bOn ? UV_UNBOUND : UV_OFF; }
    bool IsUVAnimated() const { return m_nUVState != UV_OFF; }
    void UpdateUVAnimation(CTwSubMesh* pSubMesh);

    /// False when the material has nothing to draw with: the sub-mesh is not drawn.
    bool Begin(C3DDevice* pDevice, CTwObject* pObject, int nTechnique, int nLOD);
    // Around the draws of the alpha pass.
    void ApplyRenderStates(C3DDevice* pDevice);
    void RestoreRenderStates(C3DDevice* pDevice);

    bool m_bVisible = true;
    bool m_bTwoPassAlpha = false;
    bool m_bTwoSided = false;
    bool m_bAlphaBlend = false;   // drawn in the alpha pass
    bool m_bDepthTest = true;
    bool m_bAlphaReference = false;   // opaque pass: only texels of full alpha
    bool m_bPointSprite = false;
    float m_fAlpha = 1;
    int m_nBlendOp = D3DBLENDOP_ADD;
    int m_nSrcBlend = D3DBLEND_SRCALPHA;
    int m_nDestBlend = D3DBLEND_INVSRCALPHA;
    int m_nUVState = UV_OFF;   // or the place of the uv position among the editable values
    float m_fUVPhase = 0;      // 0..1 over the sub-mesh's uv keys

private:
    // First what every pass reads: it lies beside the members above.
    size_t m_nLook = 0;   // 0: not known, 1: drawn alone
    int m_nMaterial = -1;
    std::vector<LOD> m_LODs;
    std::vector<int> m_Textures;   // kernel texture slot for each sampler
    std::vector<D3DXHANDLE> m_SamplerNames;
    float m_fDrawnAlpha = 1;   // between ApplyRenderStates and RestoreRenderStates
    int m_nUVScale = -1;
    int m_nUVRotation = -1;
    std::vector<CTwMaterialParam> m_Parameters;
};
