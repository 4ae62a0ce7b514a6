#pragma once

#include "QmFXResources.h"
#include "QmGameObject.h"

class C3DDevice;

/// A figure made of drops, for trying out the effect: they rise out of the ground, gather and fall apart again.
class CQmLiquidObject : public CQmGameObject
{
public:
    explicit CQmLiquidObject(const CTwCross* pFrame = nullptr);

    void Initialize(int nUnitIndex, int nTeam, int nForce, const CSmartPtr& hTroop, float fMinScale, float fMaxScale) override;
    void Process() override;
    void PostProcess() override;

    void SetFormed(bool bFormed);
    bool m_bFormed = false;

private:
    static constexpr int POINTS = 3;   // of a drop: its head and two that trail behind

    struct Drop
    {
        D3DXVECTOR3 vShape, vNormal;   // in the figure, from its feet
        D3DXVECTOR3 vPoint[POINTS], vSpeed[POINTS];
        float fSize[POINTS];
        float fRandom;
        int nBounces;
        float fAlpha;
    };
    struct Vertex
    {
        D3DXVECTOR4 vPosition, vNormal;   // w of the first: the drop's size
        D3DXVECTOR3 vTexture;
        D3DXVECTOR4 vColor;
    };

    void LoadShape();
    void MoveDrop(Drop& drop);
    bool Gather(Drop& drop, D3DXVECTOR3* pForce);
    bool Fall(Drop& drop, D3DXVECTOR3* pForce);
    static bool Bounce(Drop& drop);
    void WriteVertices();
    void Draw(C3DDevice& device);
    static void OnRender(void* pObject, C3DDevice* pDevice, const D3DXMATRIX*) { static_cast<CQmLiquidObject*>(pObject)->Draw(*pDevice); }

    std::vector<Drop> m_Drops;   // empty: the shape or the effect is missing
    std::vector<Vertex> m_Vertices;
    std::vector<WORD> m_Indices;
    CQmFXMaterial m_Material;
    CQmFXTexture m_Textures[3];
    float m_fTime = 0;
};
