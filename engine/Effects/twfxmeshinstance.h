#pragma once

#include "d3dx9math.h"
#include "twfxmeshdata.h"

/// The scene object of an effect's mesh element, placed and coloured for one moment of the element.
class CTwFXMeshInstance
{
public:
    struct Moment
    {
        float fTime;    // 0 to 1 over the element
        float fFrame;   // since the element's start
        D3DXVECTOR3 vPosition;
        D3DXQUATERNION qRotation;
        float fScale;
        const float* pColor;         // with alpha
        const D3DXMATRIX* pParent;   // null: none
    };

    bool Create(int nSkin);
    void Delete();
    int GetObject() const { return m_nObject; }   // -1: none
    int GetSubMeshCount() const { return m_nSubMeshCount; }

    /// Returns the object's new matrix.
    D3DXMATRIX Update(const TwFXMeshData& data, const Moment& moment);

private:
    void SetMaterials(const TwFXMeshData& data, const float* pRGBA);
    void SetCustomParameters(const TwFXMeshData& data, const Moment& moment);

    int m_nObject = -1;
    int m_nSubMeshCount = 0;
    int m_nAmbientIndex = -1, m_nDiffuseIndex = -1;   // of the editable parameters
};
