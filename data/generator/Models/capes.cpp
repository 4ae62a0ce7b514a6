// Capes: a sheet that hangs on small boxes, of which the upper ones follow the shoulders.
#include <algorithm>

#include "maker.h"
#include "mesh.h"
#include "physicstext.h"
#include "twskinfile.h"

namespace {

constexpr int COLUMNS = 4, ROWS = 6;

std::string GetName(int nRow, int nColumn) { return "Cape" + std::to_string(nRow) + std::to_string(nColumn); }

/// Lies on the shoulders and falls from them, a little wider and farther from the body below.
D3DXVECTOR3 GetPlace(float fRow, float fColumn)
{
    const float fAcross = fColumn / (COLUMNS - 1) * 2 - 1;
    const float fOnShoulders = std::max(1 - fRow, 0.0f);
    return {fAcross * (19 + 2.4f * fRow), 145 - 19 * fRow + 2 * fOnShoulders,
            -19 - 2.2f * fRow + 3 * fAcross * fAcross + fOnShoulders * (5 + 4 * fAcross * fAcross)};
}

TwMeshFile MakeMesh()
{
    TwMeshFile file;
    for (int nLevel = 0; nLevel < 2; ++nLevel) {
        Mesh mesh;
        for (int nRow = 0; nRow < ROWS; ++nRow)
            for (int nColumn = 0; nColumn < COLUMNS; ++nColumn) {
                const float u = float(nColumn) / (COLUMNS - 1), v = float(nRow) / (ROWS - 1);
                mesh.Vertices.push_back({GetPlace(float(nRow), float(nColumn)), {0, 0, -1}, {1 - u, v}, {GetName(nRow, nColumn), "", 1}});
            }
        for (int nRow = 0; nRow + 1 < ROWS; ++nRow)
            for (int nColumn = 0; nColumn + 1 < COLUMNS; ++nColumn) {
                const int a = nRow * COLUMNS + nColumn, nBelow = a + COLUMNS;
                mesh.Triangles.insert(mesh.Triangles.end(), {a, a + 1, nBelow, a + 1, nBelow + 1, nBelow});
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
    for (int nRow = 0; nRow < ROWS; ++nRow)
        for (int nColumn = 0; nColumn < COLUMNS; ++nColumn)
            text.AddBox(GetName(nRow, nColumn), nRow == 0 ? "Bip01 Spine1" : "", GetPlace(float(nRow), float(nColumn)), {5.5f, 8.5f, 0.8f});
    for (int nRow = 1; nRow < ROWS; ++nRow)
        for (int nColumn = 0; nColumn < COLUMNS; ++nColumn) {
            text.AddJoint(GetName(nRow - 1, nColumn), GetName(nRow, nColumn), GetPlace(float(nRow) - 0.5f, float(nColumn)));
            if (nColumn > 0)
                text.AddJoint(GetName(nRow, nColumn - 1), GetName(nRow, nColumn), GetPlace(float(nRow), float(nColumn) - 0.5f));
        }
    return text.Get();
}

void MakeCape(const std::filesystem::path&, Output& output)
{
    const TwMeshFile mesh = MakeMesh();
    output.Put("data/char/Warden/Cape.tm", [&](CTwDataStream* pStream) { return mesh.Write(pStream); });
    TwSkinFile skin;
    skin.MeshFile = "Cape.tm";
    TwSkinFileSubMesh& subMesh = skin.SubMeshes.emplace_back();
    subMesh.EffectFile = "Diffuse.fx";
    subMesh.bTwoSided = true;
    for (const std::string name : {"Cape", "HideCape"}) {
        subMesh.Textures = {name + ".dds"};
        output.Put("data/char/Warden/" + name + ".skin", [&](CTwDataStream* pStream) { return skin.Write(pStream); });
        output.PutText("data/char/Warden/" + name + ".txt", MakeText());
    }
}

const Maker CAPE("cape", MakeCape);

}
