// Capes: a sheet that hangs on small boxes, of which the upper ones follow the shoulders.
#include <cmath>

#include "maker.h"
#include "mesh.h"
#include "physicstext.h"
#include "twskinfile.h"

namespace {

constexpr int COLUMNS = 4, ROWS = 6;

std::string GetName(int row, int column) { return "Cape" + std::to_string(row) + std::to_string(column); }

/// Falls from the shoulders, a little wider and farther from the body below.
D3DXVECTOR3 GetPlace(float row, float column)
{
    const float across = column / (COLUMNS - 1) * 2 - 1;
    return {across * (19 + 2.4f * row), 145 - 19 * row, -19 - 2.2f * row + 3 * across * across};
}

TwMeshFile MakeMesh()
{
    TwMeshFile file;
    for (int level = 0; level < 2; level++) {
        Mesh mesh;
        for (int row = 0; row < ROWS; row++)
            for (int column = 0; column < COLUMNS; column++) {
                const float u = float(column) / (COLUMNS - 1), v = float(row) / (ROWS - 1);
                mesh.Vertices.push_back({GetPlace(float(row), float(column)), {0, 0, -1}, {1 - u, v}, {GetName(row, column), "", 1}});
            }
        for (int row = 0; row + 1 < ROWS; row++)
            for (int column = 0; column + 1 < COLUMNS; column++) {
                const int a = row * COLUMNS + column, below = a + COLUMNS;
                mesh.Triangles.insert(mesh.Triangles.end(), {a, a + 1, below, a + 1, below + 1, below});
            }
        TwMeshLevel& out = file.Levels.emplace_back();
        out.vBoxMin = {-30, 40, -30};
        out.vBoxMax = {30, 150, -5};
        TwSubMeshData& subMesh = out.SubMeshes.emplace_back();
        subMesh.BoneName = "Scene Root";
        subMesh.NodeName = "Cape";
        subMesh.bMaterial = true;
        subMesh.nFlags = TwSubMeshData::SKINNED;
        subMesh.Stream = mesh.GetStream();
    }
    return file;
}

std::string MakeText()
{
    PhysicsText text;
    text.BeginObject();
    for (int row = 0; row < ROWS; row++)
        for (int column = 0; column < COLUMNS; column++)
            text.AddBox(GetName(row, column), row == 0 ? "Bip01 Spine1" : "", GetPlace(float(row), float(column)), {5.5f, 8.5f, 0.8f});
    for (int row = 1; row < ROWS; row++)
        for (int column = 0; column < COLUMNS; column++) {
            text.AddJoint(GetName(row - 1, column), GetName(row, column), GetPlace(float(row) - 0.5f, float(column)));
            if (column > 0)
                text.AddJoint(GetName(row, column - 1), GetName(row, column), GetPlace(float(row), float(column) - 0.5f));
        }
    return text.Get();
}

void MakeCape(const std::filesystem::path&, Output& output)
{
    const TwMeshFile mesh = MakeMesh();
    output.Put("data/char/Warden/Cape.tm", [&](CTwDataStream* stream) { return mesh.Write(stream); });
    TwSkinFile skin;
    skin.MeshFile = "Cape.tm";
    TwSkinFileSubMesh& subMesh = skin.SubMeshes.emplace_back();
    subMesh.EffectFile = "Diffuse.fx";
    subMesh.bTwoSided = true;
    for (const std::string name : {"Cape", "HideCape"}) {
        subMesh.Textures = {name + ".dds"};
        output.Put("data/char/Warden/" + name + ".skin", [&](CTwDataStream* stream) { return skin.Write(stream); });
        output.PutText("data/char/Warden/" + name + ".txt", MakeText());
    }
}

const Maker Cape("cape", MakeCape);

}
