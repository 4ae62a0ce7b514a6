#pragma once

#include "QmFXBase.h"
#include "QmFXResources.h"

#include <vector>

/// A sheet of water, points joined by springs, that bursts out of a ring ahead of the first player's hero and rolls away.
class CQmFXTidalWave : public CQmFXBase
{
public:
    CQmFXTidalWave();
    ~CQmFXTidalWave() override;
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Process() override;
    void Draw(C3DDevice* pDevice) override;

private:
    struct Point
    {
        D3DXVECTOR3 vPosition, vVelocity, vForce;
    };

    void StartOrCancel();
    void Stop();
    void Form(const D3DXVECTOR3& center);
    void Burst(const D3DXVECTOR3& center, const D3DXVECTOR3& from);
    void PullSprings();
    void MovePoints();
    void MeetGround(Point& point) const;
    void SmoothPoints();
    void FillVertices();

    std::vector<Point> m_Points;         // row by row; empty while there is no wave
    std::vector<D3DXVECTOR3> m_Smooth;   // the points as they are drawn
    CQmFXMaterial m_Material;
    CQmFXTexture m_Swizzle;
    int m_nSplash = -1;   // particle group
    TwComPtr<IDirect3DVertexBuffer9> m_pVertices;
    TwComPtr<IDirect3DIndexBuffer9> m_pIndices;
    D3DXVECTOR3 m_vCenter{0, 0, 0};   // the points are pushed away from it
    int m_nFrame = 0;                 // since the start
};
