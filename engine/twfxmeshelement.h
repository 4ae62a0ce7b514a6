#pragma once

#include "twfxelement.h"
#include "twfxmeshdata.h"

/// A mesh made from a skin; the tables drive its place and its materials.
class CTwFXMeshElement : public CTwFXElement
{
public:
    explicit CTwFXMeshElement(const CTwFXMeshElement* pTemplate);
    ~CTwFXMeshElement() override;

    int CreateInstance() override;
    void Process(DWORD nFrame, float fDistance) override;
    int Load(CTwDataStream* pStream) override;
    void DeleteInstance() override;

private:
    void ReleaseSkin();
    bool GetFacingMatrix(const D3DXVECTOR3& vPosition, D3DXVECTOR3 vScale);
    void SetMaterials();
    void SetCustomParameters(DWORD nFrame);

    int m_nSubMeshCount = 0;
    int m_nAmbientIndex = -1, m_nDiffuseIndex = -1;   // of the editable parameters
    std::shared_ptr<TwFXMeshData> m_pData;            // the template's
};
