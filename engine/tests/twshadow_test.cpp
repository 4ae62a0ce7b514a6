/*
 * Tests CTwShadowVolumeMgr from two sides: the geometry it builds and the darkening seen in a
 * drawn picture. The first three tests hand a tetrahedron in several forms to Build, which calls
 * the plain or the skinned builder and keeps only the counts. The last test draws a box above a
 * ground with its shadow type at 0 and at 2 and compares pixels. An EngineScene comes first in
 * each test, because the builders create Direct3D buffers and need a device.
 */
#include "twshadowvolumemgr.h"
#include <gtest/gtest.h>
#include <algorithm>
#include "enginescene.h"
#include "twobject.h"

namespace {

// Both counts stay 0 when the builder refuses a mesh.
struct Volume
{
    int vertices = 0, triangles = 0;
};

template <class Vertex>
Volume Build(const std::vector<Vertex>& vertices, const std::vector<WORD>& faces)
{
    IDirect3DVertexBuffer9* pVertexBuffer = nullptr;
    IDirect3DIndexBuffer9* pIndexBuffer = nullptr;
    Volume volume;
    const int nFaceCount = int(faces.size() / 3), nVertexCount = int(vertices.size());
    bool bBuilt;
    // The vertex type picks the builder while compiling, so each instance holds only the call that
    // fits its pointers.
    if constexpr (std::is_same_v<Vertex, D3DXVECTOR3>)
        bBuilt = CTwShadowVolumeMgr::BuildShadowVolume(vertices.data(), faces.data(), nVertexCount, nFaceCount, &pVertexBuffer,
                                                       &pIndexBuffer, &volume.triangles);
    else
        bBuilt = CTwShadowVolumeMgr::BuildSkinnedShadowVolume(vertices.data(), faces.data(), nVertexCount, nFaceCount, &pVertexBuffer,
                                                              &pIndexBuffer, &volume.triangles);
    if (!bBuilt)
        return volume;
    void* pMemory = nullptr;
    pIndexBuffer->Lock(0, 0, &pMemory, D3DLOCK_READONLY);
    const WORD* pIndices = static_cast<WORD*>(pMemory);
    // The greatest index plus one: indices 0 to 11 give 12. This counts the vertices in use,
    // whatever the buffer's size.
    volume.vertices = *std::max_element(pIndices, pIndices + volume.triangles * 3) + 1;
    pVertexBuffer->Release();
    pIndexBuffer->Release();
    return volume;
}

const std::vector<D3DXVECTOR3> TETRAHEDRON = {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}};
const std::vector<WORD> FACES = {0, 2, 1, 0, 1, 3, 0, 3, 2, 1, 2, 3};

}

TEST(ShadowVolume, ClosedMeshesNeedNoPatches)
{
    EngineScene scene;
    const Volume volume = Build(TETRAHEDRON, FACES);
    // Four faces with three corners each, none of them shared between faces.
    EXPECT_EQ(volume.vertices, 12);
    EXPECT_EQ(volume.triangles, 4 + 6 * 2);   // the faces, and a quad per edge

    // Corners of their own at the same places are joined.
    std::vector<D3DXVECTOR3> apart;
    std::vector<WORD> order;
    for (const WORD nCorner : FACES) {
        order.push_back(WORD(apart.size()));
        apart.push_back(TETRAHEDRON[nCorner]);
    }
    EXPECT_EQ(Build(apart, order).triangles, 16);
}

TEST(ShadowVolume, OpenMeshesAreClosed)
{
    EngineScene scene;
    // Three faces and the three edges they still share make 9 triangles; whatever exceeds that
    // closes the hole.
    const Volume volume = Build(TETRAHEDRON, std::vector<WORD>(FACES.begin(), FACES.end() - 3));   // one face left out
    EXPECT_GT(volume.triangles, 3 + 3 * 2);
    EXPECT_EQ(Build(TETRAHEDRON, {0, 1, 9}).triangles, 0);   // a corner that does not exist
}

TEST(ShadowVolume, BonesKeepCornersApart)
{
    EngineScene scene;
    std::vector<CTwShadowVolumeMgr::SkinnedVertex> vertices;
    std::vector<WORD> faces;
    for (const WORD nCorner : FACES) {
        faces.push_back(WORD(vertices.size()));
        // The size is read after the push, so only corners 10 to 12, the last face, go to bone 1.
        vertices.push_back({TETRAHEDRON[nCorner], {0, 0, 0}, faces.size() > 9 ? 1 : 0});
    }
    const Volume apart = Build(vertices, faces);
    for (auto& vertex : vertices)
        vertex.nBone = 0;
    EXPECT_EQ(Build(vertices, faces).triangles, 16);
    EXPECT_GT(apart.triangles, 16);
}

TEST(ShadowVolume, DarkensTheGroundBehindTheObject)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    D3DXMATRIX matrix;
    const int nLight = kernel.CreateLightObject(0);
    D3DXMatrixRotationYawPitchRoll(&matrix, 0.785f, 0.615f, 0);   // shines along (1, -1, 1)
    kernel.GetObject(nLight)->SetObjectMatrix(&matrix);
    kernel.SetDirectionalLight(nLight);
    const int nBox = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 0, 0, 1}));
    const int nGround = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(400, {1, 1, 1, 1}));
    D3DXMatrixRotationX(&matrix, 0.4f);
    matrix._42 = 500;
    matrix._43 = -1000;
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&matrix);

    const auto draw = [&](int nShadowType) {
        kernel.SendObjectMessage(nBox, OBJMSG_SET_SHADOW_TYPE, nShadowType);
        scene.Frame({{nBox, {0, 0, 0}}, {nGround, {0, -600, 0}}});
    };
    draw(0);
    const DWORD nBehind = scene.Pixel(130, 100), nBefore = scene.Pixel(60, 120);
    draw(2);
    // The ground is white, so its blue tells how bright it is.
    EXPECT_LT(scene.Pixel(130, 100) & 0xFF, (nBehind & 0xFF) * 0.8);
    EXPECT_EQ(scene.Pixel(60, 120), nBefore);
    // The shadow type is not sent again, so the shadow has to outlast the reload by the object's
    // own setting.
    kernel.ReloadMeshes();
    scene.Frame({{nBox, {0, 0, 0}}, {nGround, {0, -600, 0}}});
    EXPECT_LT(scene.Pixel(130, 100) & 0xFF, (nBehind & 0xFF) * 0.8);
}
