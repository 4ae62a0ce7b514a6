#include "twcross.h"
#include <cmath>
#include <gtest/gtest.h>

namespace {

void ExpectRow(const D3DXVECTOR4& row, float x, float y, float z)
{
    EXPECT_NEAR(row.x, x, 1e-5f);
    EXPECT_NEAR(row.y, y, 1e-5f);
    EXPECT_NEAR(row.z, z, 1e-5f);
}

}

TEST(SinTable, QuartersAreExact)
{
    EXPECT_EQ(g_pSinTable[0], 0);
    EXPECT_EQ(g_pSinTable[256], 1);
    EXPECT_EQ(g_pCosTable[0], 1);
    EXPECT_EQ(g_pCosTable[256], 0);
    EXPECT_EQ(g_pCosTable[512], -1);
    EXPECT_NEAR(g_pCosTable[1023], std::cos(1023 * 6.2831853 / 1024), 1e-5);
}

TEST(Cross, QuarterTurns)
{
    for (const int nSteps : {256, -768, 1280}) {
        CTwCross frame;
        frame.RotateYaw(nSteps);
        ExpectRow(frame.m_ZVector, -1, 0, 0);
        ExpectRow(frame.m_XVector, 0, 0, 1);
    }
    CTwCross frame;
    frame.RotateYawMatrix(256);
    ExpectRow(frame.m_ZVector, -1, 0, 0);
    ExpectRow(frame.m_XVector, 0, 0, 1);
    ExpectRow(frame.m_YVector, 0, 1, 0);

    frame.Reset();
    frame.RotatePitch(256);
    ExpectRow(frame.m_ZVector, 0, -1, 0);
    frame.Reset();
    frame.RotateRoll(256);
    ExpectRow(frame.m_YVector, 1, 0, 0);
}

TEST(Cross, LooksAtATarget)
{
    CTwCross frame;
    frame.SetPosition(10, 0, 0);
    frame.LookAt(D3DXVECTOR3(10, 0, 0.005f), nullptr);
    ExpectRow(frame.m_ZVector, 0, 0, 1);
    frame.LookAt(D3DXVECTOR3(20, 0, 0), nullptr);
    ExpectRow(frame.m_ZVector, 1, 0, 0);
    ExpectRow(frame.m_XVector, 0, 0, -1);
    ExpectRow(frame.m_YVector, 0, 1, 0);
    EXPECT_EQ(frame.GetMatrix()._41, 10);

    // A point ahead of the frame lies on the view's z axis.
    D3DXMATRIX view;
    frame.GetViewMatrix(view);
    D3DXVECTOR3 point(15, 0, 0);
    D3DXVec3TransformCoord(&point, &point, &view);
    EXPECT_NEAR(point.z, 5, 1e-4f);
    EXPECT_NEAR(point.x, 0, 1e-4f);
}

TEST(Frustum, CornersAndPlanes)
{
    TwFrustum frustum;
    frustum.vPosition = D3DXVECTOR3(1, 2, 3);
    frustum.vRight = D3DXVECTOR3(1, 0, 0);
    frustum.vUp = D3DXVECTOR3(0, 1, 0);
    frustum.vFront = D3DXVECTOR3(0, 0, 1);
    frustum.fNear = 10;
    frustum.fFar = 5000;
    frustum.fRatio = 500;
    frustum.fHalfHeight = 4;
    frustum.fHalfWidth = 5;
    frustum.ComputeCorners();
    frustum.ComputePlanes();
    EXPECT_EQ(frustum.vCorner[3], D3DXVECTOR3(6, 6, 13));
    EXPECT_EQ(frustum.vCorner[4], D3DXVECTOR3(1 - 2500, 2 - 2000, 5003));

    const auto isInside = [&](const D3DXVECTOR3& point) {
        for (int i = 0; i < 6; ++i)
            if (D3DXVec3Dot(&frustum.vPlaneNormal[i], &point) + frustum.fPlaneDistance[i] > 0)
                return false;
        return true;
    };
    const struct
    {
        D3DXVECTOR3 point;
        bool inside;
    } cases[] = {{{1, 2, 100}, true},      {{1, 2, 12}, false},       {{1, 2, 5010}, false},    {{1 + 52, 2, 103}, false},
                 {{1 - 49, 2, 103}, true}, {{1, 2 + 41, 103}, false}, {{1, 2 - 39, 103}, true}, {{1, 2 - 41, 103}, false}};
    for (const auto& c : cases)
        EXPECT_EQ(isInside(c.point), c.inside) << c.point.x << ", " << c.point.y << ", " << c.point.z;
}
