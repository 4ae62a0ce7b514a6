// A clod that bursts: the same pieces in every file, each further on its way.
#include <algorithm>
#include <cmath>

#include "maker.h"
#include "mesh.h"
#include "paint.h"

namespace {

constexpr int PIECES = 25, CORNERS = 8;
constexpr float TURN = 6.2831853f;

Mesh MakeBurst(float seconds)
{
    static const int faces[12][3] = {{0, 2, 1}, {1, 2, 3}, {4, 5, 6}, {5, 7, 6}, {0, 1, 4}, {1, 5, 4},
                                     {2, 6, 3}, {3, 6, 7}, {0, 4, 2}, {2, 4, 6}, {1, 3, 5}, {3, 7, 5}};
    Mesh mesh;
    for (int piece = 0; piece < PIECES; piece++) {
        const auto random = [=](int what) { return Random(piece, what, 77); };
        const float around = TURN * random(0), out = 120 + 260 * random(1), size = 9 + 14 * random(2);
        const D3DXVECTOR3 speed(out * std::cos(around), 380 + 420 * random(3), out * std::sin(around));
        D3DXVECTOR3 place(speed.x * (seconds + 0.06f), speed.y * seconds - 490 * seconds * seconds, speed.z * (seconds + 0.06f));
        place.y = std::max(place.y, -size);
        D3DXMATRIX turn;
        D3DXMatrixRotationYawPitchRoll(&turn, 6 * seconds * random(4), 9 * seconds * random(5), TURN * random(6));
        for (int corner = 0; corner < CORNERS; corner++) {
            const float rough = size * (0.7f + 0.5f * Random(piece, corner, 78));
            D3DXVECTOR3 way(corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f, corner & 4 ? 1.0f : -1.0f);
            D3DXVec3TransformNormal(&way, &way, &turn);
            D3DXVECTOR3 normal;
            D3DXVec3Normalize(&normal, &way);
            // The texture's place keeps corners apart that happen to meet.
            mesh.Vertices.push_back({place + way * rough, normal, {float(piece) / PIECES, float(corner) / CORNERS}, {}});
        }
        for (const auto& face : faces)
            for (const int corner : {face[0], face[2], face[1]})   // the effect shows sides that run against the clock
                mesh.Triangles.push_back(piece * CORNERS + corner);
    }
    return mesh;
}

/// The effect draws its meshes that many times larger.
constexpr float SHRINK = 1 / 2000.0f;

TwStreamData Shrink(TwStreamData stream)
{
    for (TwVertexElement& element : stream.Elements)
        if (element.nUsage == D3DDECLUSAGE_POSITION)
            for (int i = 0; i < stream.nVertexCount; i++)
                reinterpret_cast<D3DXVECTOR3*>(element.Data.data())[i] *= SHRINK;
    return stream;
}

void MakeBursts(const std::filesystem::path&, Output& output)
{
    for (int number = 1; number <= 95; number += number < 25 ? 1 : 5) {
        TwMeshFile file;
        TwMeshLevel& level = file.Levels.emplace_back();
        level.vBoxMin = D3DXVECTOR3(-600, -40, -600) * SHRINK;
        level.vBoxMax = D3DXVECTOR3(600, 700, 600) * SHRINK;
        TwSubMeshData& subMesh = level.SubMeshes.emplace_back();
        subMesh.BoneName = "Scene Root";
        subMesh.NodeName = "Earth";
        subMesh.bMaterial = true;
        subMesh.Stream = Shrink(MakeBurst(float(number) / 60).GetStream());
        output.Put("data/FX/fx_earth_boom." + std::to_string(number) + ".tm", [&](CTwDataStream* stream) { return file.Write(stream); });
    }
}

const Maker Bursts("earthburst", MakeBursts);

}
