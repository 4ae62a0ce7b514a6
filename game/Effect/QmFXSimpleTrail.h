#pragma once

#include "QmFXBase.h"
#include "QmFXResources.h"

/// The ribbon behind a blade: each place of the blade is joined to the last one, and fades.
class CQmFXSimpleTrail : public CQmFXBase
{
public:
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Process() override;
    void Draw(C3DDevice* pDevice) override;

private:
    struct Key
    {
        D3DXVECTOR3 vBase, vTip;
        float fTime;
    };

    void Initialize(const char* szMask);
    void AddKey(const D3DXVECTOR3* pBlade);   // base, tip
    void AddCurve();
    void AddSegment(const Key& from, const Key& to);

    CQmFXMaterial m_Material;
    CQmFXTexture m_Mask;
    CQmFXTrail m_Trail;
    D3DXHANDLE m_hViewProj = nullptr, m_hMask = nullptr, m_hScene = nullptr, m_hTime = nullptr, m_hLife = nullptr, m_hRcpLife = nullptr;

    Key m_NextKey{};   // of the last update
    bool m_bNextKey = false;
    Key m_Keys[3]{};   // of the present stroke, the newest last
    int m_nKeys = 0;   // that the stroke has had
    D3DXVECTOR3 m_vColor{1, 1, 1};
    float m_fLife = 30;   // frames, as all times
    float m_fTime = 0, m_fStartTime = 0, m_fEndTime = 0;
};
