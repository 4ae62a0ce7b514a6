#include "twshadowvolumemgr.h"
#include <gtest/gtest.h>
#include <algorithm>
#include "enginescene.h"
#include "twobject.h"

namespace {

struct Volume
{
    int vertices = 0, triangles = 0;
};

template <class Vertex>
Volume Build(const std::vector<Vertex>& vertices, const std::vector<WORD>& faces)
{
    IDirect3DVertexBuffer9* vertexBuffer = nullptr;
    IDirect3DIndexBuffer9* indexBuffer = nullptr;
    Volume volume;
    const int faceCount = int(faces.size() / 3), vertexCount = int(vertices.size());
    bool built;
    if constexpr (std::is_same_v<Vertex, D3DXVECTOR3>)
        built = CTwShadowVolumeMgr::BuildShadowVolume(vertices.data(), faces.data(), vertexCount, faceCount, &vertexBuffer, &indexBuffer,
                                                      &volume.triangles);
    else
        built = CTwShadowVolumeMgr::BuildSkinnedShadowVolume(vertices.data(), faces.data(), vertexCount, faceCount, &vertexBuffer,
                                                             &indexBuffer, &volume.triangles);
    if (!built)
        return volume;
    void* memory = nullptr;
    indexBuffer->Lock(0, 0, &memory, D3DLOCK_READONLY);
    const WORD* indices = static_cast<WORD*>(memory);
    volume.vertices = *std::max_element(indices, indices + volume.triangles * 3) + 1;
    vertexBuffer->Release();
    indexBuffer->Release();
    return volume;
}

const std::vector<D3DXVECTOR3> g_Tetrahedron = {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}};
const std::vector<WORD> g_Faces = {0, 2, 1, 0, 1, 3, 0, 3, 2, 1, 2, 3};

}

TEST(ShadowVolume, ClosedMeshesNeedNoPatches)
{
    EngineScene scene;
    const Volume volume = Build(g_Tetrahedron, g_Faces);
    EXPECT_EQ(volume.vertices, 12);
    EXPECT_EQ(volume.triangles, 4 + 6 * 2);   // the faces, and a quad per edge

    // Corners of their own at the same places are joined.
    std::vector<D3DXVECTOR3> apart;
    std::vector<WORD> order;
    for (const WORD corner : g_Faces) {
        order.push_back(WORD(apart.size()));
        apart.push_back(g_Tetrahedron[corner]);
    }
    EXPECT_EQ(Build(apart, order).triangles, 16);
}

TEST(ShadowVolume, OpenMeshesAreClosed)
{
    EngineScene scene;
    const Volume volume = Build(g_Tetrahedron, std::vector<WORD>(g_Faces.begin(), g_Faces.end() - 3));   // one face left out
    EXPECT_GT(volume.triangles, 3 + 3 * 2);
    EXPECT_EQ(Build(g_Tetrahedron, {0, 1, 9}).triangles, 0);   // a corner that does not exist
}

TEST(ShadowVolume, BonesKeepCornersApart)
{
    EngineScene scene;
    std::vector<CTwShadowVolumeMgr::SkinnedVertex> vertices;
    std::vector<WORD> faces;
    for (const WORD corner : g_Faces) {
        faces.push_back(WORD(vertices.size()));
        vertices.push_back({g_Tetrahedron[corner], {0, 0, 0}, faces.size() > 9 ? 1 : 0});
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
    const int light = kernel.CreateLightObject(0);
    D3DXMatrixRotationYawPitchRoll(&matrix, 0.785f, 0.615f, 0);   // shines along (1, -1, 1)
    kernel.GetObject(light)->SetObjectMatrix(&matrix);
    kernel.SetDirectionalLight(light);
    const int box = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 0, 0, 1}));
    const int ground = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(400, {1, 1, 1, 1}));
    D3DXMatrixRotationX(&matrix, 0.4f);
    matrix._42 = 500;
    matrix._43 = -1000;
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&matrix);

    const auto draw = [&](int shadowType) {
        kernel.SendObjectMessage(box, OBJMSG_SET_SHADOW_TYPE, shadowType);
        scene.Frame({{box, {0, 0, 0}}, {ground, {0, -600, 0}}});
    };
    draw(0);
    const DWORD behind = scene.Pixel(130, 100), before = scene.Pixel(60, 120);
    draw(2);
    EXPECT_LT(scene.Pixel(130, 100) & 0xFF, (behind & 0xFF) * 0.8);
    EXPECT_EQ(scene.Pixel(60, 120), before);
}
