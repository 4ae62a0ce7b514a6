// A clod that bursts: the same pieces in every file, each further on its way.
#include <algorithm>
#include <cmath>

#include "maker.h"
#include "mesh.h"
#include "paint.h"

namespace {

constexpr int PIECES = 25, CORNERS = 8;
constexpr float TURN = 6.2831853f;

Mesh MakeBurst(float fSeconds)
{
    static const int faces[12][3] = {{0, 2, 1}, {1, 2, 3}, {4, 5, 6}, {5, 7, 6}, {0, 1, 4}, {1, 5, 4},
                                     {2, 6, 3}, {3, 6, 7}, {0, 4, 2}, {2, 4, 6}, {1, 3, 5}, {3, 7, 5}};
    Mesh mesh;
    for (int nPiece = 0; nPiece < PIECES; ++nPiece) {
        const auto random = [=](int nWhat) { return Random(nPiece, nWhat, 77); };
        const float fAround = TURN * random(0), fOut = 120 + 260 * random(1), fSize = 9 + 14 * random(2);
        const D3DXVECTOR3 speed(fOut * std::cos(fAround), 380 + 420 * random(3), fOut * std::sin(fAround));
        D3DXVECTOR3 place(speed.x * (fSeconds + 0.06f), speed.y * fSeconds - 490 * fSeconds * fSeconds, speed.z * (fSeconds + 0.06f));
        place.y = std::max(place.y, -fSize);
        D3DXMATRIX turn;
        D3DXMatrixRotationYawPitchRoll(&turn, 6 * fSeconds * random(4), 9 * fSeconds * random(5), TURN * random(6));
        for (int nCorner = 0; nCorner < CORNERS; ++nCorner) {
            const float fRough = fSize * (0.7f + 0.5f * Random(nPiece, nCorner, 78));
            D3DXVECTOR3 way(nCorner & 1 ? 1.0f : -1.0f, nCorner & 2 ? 1.0f : -1.0f, nCorner & 4 ? 1.0f : -1.0f);
            D3DXVec3TransformNormal(&way, &way, &turn);
            D3DXVECTOR3 normal;
            D3DXVec3Normalize(&normal, &way);
            // The texture's place keeps corners apart that happen to meet.
            mesh.Vertices.push_back({place + way * fRough, normal, {float(nPiece) / PIECES, float(nCorner) / CORNERS}, {}});
        }
        for (const auto& face : faces)
            for (const int nCorner : {face[0], face[2], face[1]})   // the effect shows sides that run against the clock
                mesh.Triangles.push_back(nPiece * CORNERS + nCorner);
    }
    return mesh;
}

/// The effect draws its meshes that many times larger.
constexpr float SHRINK = 1 / 2000.0f;

TwStreamData Shrink(TwStreamData stream)
{
    for (TwVertexElement& element : stream.Elements)
        if (element.nUsage == D3DDECLUSAGE_POSITION)
            for (int i = 0; i < stream.nVertexCount; ++i)
                reinterpret_cast<D3DXVECTOR3*>(element.Data.data())[i] *= SHRINK;
    return stream;
}

void MakeBursts(const std::filesystem::path&, Output& output)
{
    for (int nNumber = 1; nNumber <= 95; nNumber += nNumber < 25 ? 1 : 5) {
        TwMeshFile file;
        TwMeshLevel& level = file.Levels.emplace_back();
        level.vBoxMin = D3DXVECTOR3(-600, -40, -600) * SHRINK;
        level.vBoxMax = D3DXVECTOR3(600, 700, 600) * SHRINK;
        TwSubMeshData& subMesh = level.SubMeshes.emplace_back();
        subMesh.BoneName = "Scene Root";
        subMesh.NodeName = "Earth";
        subMesh.bMaterial = true;
        subMesh.Stream = Shrink(MakeBurst(float(nNumber) / 60).GetStream());
        output.Put("data/FX/fx_earth_boom." + std::to_string(nNumber) + ".tm", [&](CTwDataStream* pStream) { return file.Write(pStream); });
    }
}

const Maker BURSTS("earthburst", MakeBursts);

}
