/*
 * Checks the mesh and skin files, the conversion of strips, tangents, the cutting of bone palettes
 * and the matrix buffer. The models are made of unit squares, so that positions, texture
 * coordinates and bones can be worked out from a vertex number. The files are written to memory,
 * read back and mostly written again: equal bytes then cover the fields that no check names. Cut
 * or altered bytes show which damage is refused and what a reader keeps after it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "modelhelpers.h"
#include "testing/savedfile.h"
#include "twmeshfile.h"
#include "twsavematrix.h"
#include "twskinfile.h"

namespace {

/// A flat strip of squares in the x-y plane, with texture coordinates like the positions. With bones, each square hangs on one
/// of its own and the next.
TwSubMeshData MakeSquares(const char* szName, int nSquares, int nBones = 0)
{
    TwSubMeshData subMesh;
    subMesh.BoneName = "Root";
    subMesh.NodeName = szName;
    TwStreamData& stream = subMesh.Stream;
    // Set before the calls of Add, whose arguments tell only the size of one vertex.
    stream.nVertexCount = 4 * nSquares;
    stream.nPrimitiveCount = 2 * nSquares;
    // Room for all four elements, so that adding one does not move those whose data is already
    // pointed to.
    stream.Elements.reserve(4);
    auto* pPosition = reinterpret_cast<D3DXVECTOR3*>(stream.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION, 0, 12).Data.data());
    auto* pNormal = reinterpret_cast<D3DXVECTOR3*>(stream.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL, 0, 12).Data.data());
    auto* uv = reinterpret_cast<D3DXVECTOR2*>(stream.Add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, 0, 8).Data.data());
    for (int i = 0; i < stream.nVertexCount; ++i) {
        // Each square has four vertices of its own: bottom left, bottom right, top left, top
        // right. Vertex 6 is corner 2 of square 1 and lies at (1, 1).
        pPosition[i] = {float(i / 4 + i % 2), float(i % 4 / 2), 0};
        pNormal[i] = {0, 0, -1};
        uv[i] = {pPosition[i].x, pPosition[i].y};
    }
    for (int i = 0; i < nSquares; ++i)
        for (int nCorner : {0, 2, 1, 1, 2, 3})
            stream.Indices.push_back(WORD(4 * i + nCorner));
    if (nBones) {
        subMesh.nFlags = TwSubMeshData::SKINNED;
        stream.nLinkCount = 2;
        auto* pWords = reinterpret_cast<DWORD*>(stream.Add(D3DDECLTYPE_SHORT2, D3DDECLUSAGE_BLENDINDICES, 0, 4).Data.data());
        // The high word is the square's own bone, the low word the next one, both wrapped: with 5
        // bones, square 4 names 4 and 0.
        for (int i = 0; i < stream.nVertexCount; ++i)
            pWords[i] = DWORD(i / 4 % nBones) << 16 | DWORD((i / 4 + 1) % nBones);
        for (int i = 0; i < nBones; ++i)
            stream.BoneNames.push_back("Bone" + std::to_string(i));
    }
    return subMesh;
}

std::vector<BYTE> Write(const TwMeshFile& file)
{
    return Written([&](CTwDataStream* pStream) { return file.Write(pStream); });
}

bool Read(TwMeshFile& file, std::vector<BYTE>& bytes)
{
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    return file.Read(&stream);
}

/// The corner positions of all triangles, each starting at its smallest corner, sorted.
std::vector<std::array<D3DXVECTOR3, 3>> GetFaces(const TwStreamData& stream)
{
    // Bytewise order is not the order of the numbers, but it is the same for equal corners, which
    // is all the comparison needs.
    const auto less = [](const D3DXVECTOR3& a, const D3DXVECTOR3& b) { return memcmp(&a, &b, 12) < 0; };
    const auto* pPosition = reinterpret_cast<const D3DXVECTOR3*>(stream.Find(D3DDECLUSAGE_POSITION)->Data.data());
    std::vector<std::array<D3DXVECTOR3, 3>> faces;
    const std::vector<WORD> triangles = stream.GetTriangles();
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        std::array<D3DXVECTOR3, 3> face = {pPosition[triangles[i]], pPosition[triangles[i + 1]], pPosition[triangles[i + 2]]};
        // Turned, not sorted: the corners keep their direction, so a triangle that was flipped
        // over does not compare equal.
        std::rotate(face.begin(), std::min_element(face.begin(), face.end(), less), face.end());
        faces.push_back(face);
    }
    std::sort(faces.begin(), faces.end(), [](const auto& a, const auto& b) { return memcmp(a.data(), b.data(), sizeof a) < 0; });
    return faces;
}

/// All squares in one strip, joined by repeated corners.
void MakeStrip(TwStreamData& stream)
{
    const int nSquares = stream.nVertexCount / 4;
    stream.nPrimitiveType = D3DPT_TRIANGLESTRIP;
    stream.Indices.clear();
    for (int i = 0; i < nSquares; ++i) {
        const WORD nFirst = WORD(4 * i);
        // Square 0 gives 0 2 1 3, then 3 4 join it to 4 6 5 7. With the two joining indices each
        // square takes six, so each starts at an even place and keeps its winding.
        if (i) {
            stream.Indices.push_back(stream.Indices.back());
            stream.Indices.push_back(nFirst);
        }
        for (int nCorner : {0, 2, 1, 3})
            stream.Indices.push_back(WORD(nFirst + nCorner));
    }
    // Counts the triangles without area too: two squares have 10 indices and 8 triangles, of which
    // 4 are real.
    stream.nPrimitiveCount = int(stream.Indices.size()) - 2;
}

/// Two levels with a body on bones and a dummy with a moving texture.
TwMeshFile MakeModel()
{
    TwMeshFile file;
    file.Levels.resize(2);
    // Both levels hold the same sub-meshes, so that reading keeps the second one.
    for (TwMeshLevel& level : file.Levels)
        level.SubMeshes = {MakeSquares("Body", 3, 5), MakeSquares("LinkDummy00", 1)};
    TwSubMeshData& dummy = file.Levels[0].SubMeshes[1];
    dummy.NodeMatrix.m[3][1] = 7;
    dummy.bMaterial = true;
    dummy.Material.Raw[255] = 1;
    dummy.Material.nWords[13] = dummy.Material.nWords[14] = 1;
    strcpy(dummy.Material.szMaps[0], "wood.dds");
    dummy.UVKeys = {{0, {0, 0, 0}, {0, 0, 0, 1}, {1, 1, 1}}, {40, {1, 0, 0}, {0, 0, 0, 1}, {1, 1, 1}}};
    // The far corner of the body's three squares. It is written by hand, as the box is stored with
    // the level.
    file.Levels[0].vBoxMax = {3, 1, 0};
    return file;
}

TwSkinFile MakeSkin()
{
    TwSkinFile file;
    file.MeshFile = "Soldier.tm";
    // The second sub-mesh keeps its default values, so that these are written and read as well.
    file.SubMeshes.resize(2);
    TwSkinFileSubMesh& body = file.SubMeshes[0];
    body.EffectFile = "Basic.fx";
    body.Textures = {"Soldier.dds", ""};
    // One parameter fills its four numbers, one has none and one gives only the first; the rest
    // are 0.
    body.Params = {{"MaterialDiffuse", 34, {1, 0.5f, 0.25f, 1}}, {"fx_custom1", 44, {}}, {"SpecularPower", 36, {20}}};
    body.bAlphaBlend = body.bTwoPassAlpha = true;
    body.fAlpha = 0.5f;
    return file;
}

}

TEST(MeshFile, KeepsLevelsBonesAndMaterials)
{
    const TwMeshFile file = MakeModel();
    std::vector<BYTE> bytes = Write(file);
    TwMeshFile copy;
    ASSERT_TRUE(Read(copy, bytes));
    ASSERT_EQ(copy.Levels.size(), 2u);
    // Covers what the checks below do not name, such as the texture keys' values and the
    // material's raw bytes.
    EXPECT_EQ(Write(copy), bytes);
    const TwSubMeshData &body = copy.Levels[0].SubMeshes[0], &link = copy.Levels[0].SubMeshes[1];
    EXPECT_EQ(body.Stream.nLinkCount, 2);
    EXPECT_EQ(body.Stream.BoneNames.back(), "Bone4");
    EXPECT_EQ(body.Stream.Indices, file.Levels[0].SubMeshes[0].Stream.Indices);
    EXPECT_EQ(link.NodeMatrix.m[3][1], 7);
    EXPECT_EQ(link.UVKeys.size(), 2u);
    EXPECT_STREQ(link.Material.szMaps[0], "wood.dds");
    EXPECT_EQ(copy.Levels[0].vBoxMax.x, 3);
}

TEST(MeshFile, AcceptsShortHeadersAndMissingLevels)
{
    TwMeshFile file;
    file.Levels.resize(1);
    file.Levels[0].SubMeshes = {MakeSquares("Body", 1)};
    std::vector<BYTE> bytes = Write(file);
    TwMeshFile copy;

    // Numbers are stored with the high byte first, so byte 19 is the low one of the level count.
    bytes[19] = 5;   // names five levels, holds one
    ASSERT_TRUE(Read(copy, bytes));
    EXPECT_EQ(copy.Levels.size(), 1u);

    std::vector<BYTE> shortHeader = bytes;
    // Takes out the level count with the rest of the header's last 8 bytes. The size in byte 3
    // drops from 24 to 16 to match, and the file counts as one level.
    shortHeader.erase(shortHeader.begin() + 16, shortHeader.begin() + 24);
    shortHeader[3] = 16;
    // The sub-mesh header without the unused words and the matrix.
    shortHeader.erase(shortHeader.begin() + 16 + 24, shortHeader.begin() + 16 + 176);
    // The sub-mesh header now starts at byte 16, so this is the low byte of its size.
    shortHeader[19] = 24;
    ASSERT_TRUE(Read(copy, shortHeader));
    // The matrix missing from the file has to be the identity, although the copy held another
    // file's data before.
    EXPECT_EQ(copy.Levels[0].SubMeshes[0].NodeMatrix.m[1][1], 1);

    bytes[11] = 14;   // the version
    EXPECT_FALSE(Read(copy, bytes));
    // The refused file leaves the level of the read before in place.
    EXPECT_EQ(copy.Levels.size(), 1u);
}

TEST(MeshFile, LevelsAreComparedWithoutDummies)
{
    const struct
    {
        std::vector<const char*> Fine, Coarse;
        size_t nLevels;
    } cases[] = {
        {{"booking01", "Body"}, {"Body"}, 2},
        {{"Body"}, {"LinkDummy00", "Body", "Collision2"}, 2},
        {{"Body"}, {"Body", "Cape"}, 2},
        {{"Body", "Cape"}, {"Body", "Booking1"}, 1},
    };
    // Names that begin with booking, LinkDummy or Collision do not count. The coarse level may
    // have more sub-meshes than the fine one, as with Cape in the third case; in the fourth it has
    // one against two and is dropped.
    for (const auto& c : cases) {
        TwMeshFile file;
        for (const auto* pNames : {&c.Fine, &c.Coarse}) {
            TwMeshLevel& level = file.Levels.emplace_back();
            for (const char* szName : *pNames)
                level.SubMeshes.push_back(MakeSquares(szName, 1));
        }
        std::vector<BYTE> bytes = Write(file);
        TwMeshFile copy;
        ASSERT_TRUE(Read(copy, bytes));
        EXPECT_EQ(copy.Levels.size(), c.nLevels) << c.Fine[0] << ", " << c.Coarse[0];
    }
}

TEST(MeshFile, UnknownKindsOfPrimitivesHaveNoIndices)
{
    TwMeshFile file;
    file.Levels.resize(1);
    file.Levels[0].SubMeshes = {MakeSquares("Points", 2), MakeSquares("Body", 1)};
    TwStreamData& points = file.Levels[0].SubMeshes[0].Stream;
    points.nPrimitiveType = D3DPT_POINTLIST;
    points.Indices.clear();
    std::vector<BYTE> bytes = Write(file);
    TwMeshFile copy;
    ASSERT_TRUE(Read(copy, bytes));
    EXPECT_EQ(copy.Levels[0].SubMeshes[0].Stream.nVertexCount, 8);
    // MakeSquares had set 4 triangles; without indices none are left. The body behind it shows
    // that the reader went on at the right byte.
    EXPECT_EQ(copy.Levels[0].SubMeshes[0].Stream.nPrimitiveCount, 0);
    EXPECT_EQ(copy.Levels[0].SubMeshes[1].Stream.nPrimitiveCount, 2);
}

TEST(MeshFile, StripsBecomeTriangles)
{
    const struct
    {
        // Every second triangle of a strip runs the other way, so 1 2 3 becomes 1 3 2. Repeated
        // corners make triangles without area, which are left out: the second case keeps 2 of 6.
        // The index 0xFFFF ends a strip, and 3 4 5 begin a new one.
        std::vector<WORD> Strip, Triangles;
    } cases[] = {
        {{0, 1, 2, 3}, {2, 0, 1, 1, 3, 2}},
        {{0, 1, 2, 2, 3, 3, 4, 5}, {2, 0, 1, 3, 5, 4}},
        {{0, 1, 2, 0xFFFF, 3, 4, 5}, {2, 0, 1, 5, 3, 4}},
    };
    for (const auto& c : cases) {
        TwStreamData stream;
        stream.nPrimitiveType = D3DPT_TRIANGLESTRIP;
        stream.Indices = c.Strip;
        stream.nPrimitiveCount = int(c.Strip.size()) - 2;
        EXPECT_EQ(stream.GetTriangles(), c.Triangles);
    }
}

TEST(MeshFile, TangentsFollowTheTextureCoordinates)
{
    TwStreamData stream = MakeSquares("Wall", 2).Stream;
    ASSERT_TRUE(stream.GenerateTangents());
    const auto* pTangent = reinterpret_cast<const D3DXVECTOR3*>(stream.Find(D3DDECLUSAGE_TANGENT)->Data.data());
    const auto* pBinormal = reinterpret_cast<const D3DXVECTOR3*>(stream.Find(D3DDECLUSAGE_BINORMAL)->Data.data());
    // The texture coordinates equal the positions, so u grows along x and v along y. Vertex 5
    // belongs to the second square, which shows that the work does not end with the first.
    EXPECT_EQ(pTangent[5], D3DXVECTOR3(1, 0, 0));
    EXPECT_EQ(pBinormal[5], D3DXVECTOR3(0, 1, 0));
}

TEST(MeshFile, PaletteCutKeepsEveryTriangleAndItsBones)
{
    for (const bool bStrip : {false, true}) {
        // 70 squares on 60 bones: the last ten use the first bones again. With at most 25 bones in
        // each palette, 60 bones need at least 3.
        TwStreamData stream = MakeSquares("Body", 70, 60).Stream;
        if (bStrip)
            MakeStrip(stream);
        std::vector<std::array<D3DXVECTOR3, 3>> faces;
        const std::vector<TwPaletteData> palettes = TwSplitBonePalettes(stream, 25);
        EXPECT_GE(palettes.size(), 3u);
        for (const TwPaletteData& palette : palettes) {
            EXPECT_LE(palette.Bones.size(), 25u);
            EXPECT_EQ(palette.Stream.nPrimitiveType, stream.nPrimitiveType);
            const auto part = GetFaces(palette.Stream);
            faces.insert(faces.end(), part.begin(), part.end());
            // Each vertex still names the bone that belongs to its place.
            const auto* pPosition = reinterpret_cast<const D3DXVECTOR3*>(palette.Stream.Find(D3DDECLUSAGE_POSITION)->Data.data());
            const auto* pWords = reinterpret_cast<const DWORD*>(palette.Stream.Find(D3DDECLUSAGE_BLENDINDICES)->Data.data());
            // Every fourth vertex is a left corner, whose x is the number of its square: square 61
            // hangs on bone 1. A right corner would give the next square's number, so the cut has
            // to keep the four vertices of a square together and in order.
            for (int i = 0; i < palette.Stream.nVertexCount; i += 4)
                EXPECT_EQ(palette.Bones[pWords[i] >> 16], int(pPosition[i].x) % 60);
        }
        // The faces were gathered palette by palette, so they are sorted again as a whole. A lost,
        // doubled or flipped triangle then makes the lists differ.
        std::sort(faces.begin(), faces.end(), [](const auto& a, const auto& b) { return memcmp(a.data(), b.data(), sizeof a) < 0; });
        EXPECT_EQ(faces, GetFaces(stream)) << (bStrip ? "strip" : "list");
    }
}

TEST(MeshFile, DamagedFilesAreRefused)
{
    TwMeshFile file;
    file.Levels.resize(2);
    for (TwMeshLevel& level : file.Levels) {
        level.SubMeshes = {MakeSquares("Body", 4, 5), MakeSquares("Wall", 3)};
        MakeStrip(level.SubMeshes[1].Stream);
        level.SubMeshes[1].nFlags = TwSubMeshData::TANGENTS;
    }
    std::vector<BYTE> bytes = Write(file);
    // The two levels are alike, so a third of the file still ends inside the first one. Without a
    // whole first level nothing is accepted.
    for (size_t nSize : {size_t(0), size_t(10), size_t(100), bytes.size() / 3}) {
        CTwMemoryStream stream(bytes.data(), DWORD(nSize));
        EXPECT_FALSE(TwMeshFile().Read(&stream)) << nSize;
    }
    constexpr int nLevelCount = 19;   // the last byte of that number
    const TwMeshFile finest{{file.Levels[0]}};
    // The header and the first level take this many bytes, so a file cut here ends exactly between
    // the levels.
    const size_t nFinest = Write(finest).size();
    const struct
    {
        size_t nSize;
        BYTE nLevels;
        bool bCut;
    } cases[] = {
        {bytes.size(), 2, false}, {bytes.size() - 100, 2, true}, {nFinest, 2, true}, {nFinest, 5, false},   // which some files name for one
    };
    for (const auto& c : cases) {
        std::vector<BYTE> cut(bytes.begin(), bytes.begin() + c.nSize);
        cut[nLevelCount] = c.nLevels;
        CTwMemoryStream stream(cut.data(), DWORD(cut.size()));
        TwMeshFile copy;
        EXPECT_TRUE(copy.Read(&stream));
        EXPECT_EQ(copy.bCut, c.bCut) << c.nSize << " bytes, " << int(c.nLevels) << " levels";
    }
    ReadDamaged(bytes, 5000, [](CTwDataStream* pStream) {
        TwMeshFile copy;
        if (!copy.Read(pStream))
            return;
        // What is read in spite of the damage has to stand further use. A limit of 3 bones forces
        // many cuts.
        for (const TwSubMeshData& subMesh : copy.Levels[0].SubMeshes)
            TwSplitBonePalettes(subMesh.Stream, 3);
    });
}

TEST(SkinFile, KeepsEverything)
{
    const TwSkinFile file = MakeSkin();
    const TwSkinFileSubMesh& body = file.SubMeshes[0];
    std::vector<BYTE> bytes = Written([&](CTwDataStream* pStream) { return file.Write(pStream); });

    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    TwSkinFile copy;
    ASSERT_TRUE(copy.Read(&stream));
    EXPECT_EQ(copy.MeshFile, "Soldier.tm");
    ASSERT_EQ(copy.SubMeshes.size(), 2u);
    EXPECT_EQ(copy.SubMeshes[0].Textures, body.Textures);
    EXPECT_EQ(copy.SubMeshes[0].Params[0].fValue[2], 0.25f);
    EXPECT_EQ(copy.SubMeshes[0].Params[2].fValue[0], 20);
    EXPECT_TRUE(copy.SubMeshes[0].bTwoPassAlpha);
    EXPECT_EQ(copy.SubMeshes[0].fAlpha, 0.5f);
    // Also covers the second sub-mesh and the parameter without values.
    EXPECT_EQ(Written([&](CTwDataStream* pOut) { return copy.Write(pOut); }), bytes);

    // Whether these are read or refused is left open; the reader only has to come through.
    ReadDamaged(bytes, 3000, [](CTwDataStream* pDamaged) { TwSkinFile().Read(pDamaged); });
    // Every shorter length is refused, unlike a mesh file, which may lose its later levels. The
    // copy keeps its two sub-meshes through all these failures.
    for (size_t nSize = 0; nSize < bytes.size(); ++nSize) {
        CTwMemoryStream cut(bytes.data(), DWORD(nSize));
        EXPECT_FALSE(copy.Read(&cut)) << nSize;
    }
    EXPECT_EQ(copy.SubMeshes.size(), 2u) << "damage changes nothing";
}

TEST(SkinFile, OldVersionsLackTheLastFields)
{
    std::vector<BYTE> bytes = Written([](CTwDataStream* pStream) {
        const auto number = [&](int n) { pStream->Write(&n, 4, 4); };
        const auto text = [&](const char* t) {
            // The length counts the closing zero: Old.tm is stored with 7.
            number(int(strlen(t)) + 1);
            pStream->Write(t, DWORD(strlen(t)) + 1, 0);
        };
        number(0), number(0x1002), text("Old.tm");
        number(1), number(1), text("Basic.fx"), number(1), text("a.dds");
        number(1), text("MaterialAmbient"), number(33);
        const float value[4] = {1, 2, 3, 4};
        pStream->Write(value, 16, 4);
        // Follows the last sub-mesh, where another one would begin.
        number(-1);
        return true;
    });
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    TwSkinFile file;
    ASSERT_TRUE(file.Read(&stream));
    EXPECT_EQ(file.SubMeshes[0].Params[0].fValue[3], 4);
    // The file ends before these fields, so they have their defaults: no blending and an alpha of
    // 1.
    EXPECT_FALSE(file.SubMeshes[0].bAlphaBlend);
    EXPECT_EQ(file.SubMeshes[0].fAlpha, 1);

    // Version 1000 ends a sub-mesh with its textures; this one's name has no length.
    bytes = Written([](CTwDataStream* pStream) {
        const auto number = [&](int n) { pStream->Write(&n, 4, 4); };
        number(0), number(0x1000), number(2), pStream->Write("m", 2, 0);
        number(1), number(1), number(2), pStream->Write("f", 2, 0);
        // One texture with a name of length 0. Even an empty name counts 1 for its closing zero,
        // so the file is refused.
        number(1), number(0), number(-1);
        return true;
    });
    CTwMemoryStream damaged(bytes.data(), DWORD(bytes.size()));
    EXPECT_FALSE(file.Read(&damaged));
}

TEST(ModelFiles, OpenAsTheyWereSavedBefore)
{
    // The fresh bytes come from MakeModel, so a change to that model also changes what the saved
    // file is held against.
    ExpectSavedFileOpens("engine/ModelFiles/tests/saved/levels.tm", Write(MakeModel()), [](std::vector<BYTE> saved) {
        TwMeshFile file;
        EXPECT_TRUE(Read(file, saved));
        return Write(file);
    });
    const auto save = [](const TwSkinFile& file) { return Written([&](CTwDataStream* pStream) { return file.Write(pStream); }); };
    TwSkinFile skin = MakeSkin();
    // Hangul takes more than one byte a letter, so a length counted in letters would cut this
    // name.
    skin.SubMeshes[1].EffectFile = "물.fx";
    skin.SubMeshes[1].bTwoSided = true;
    ExpectSavedFileOpens("engine/ModelFiles/tests/saved/soldier.skin", save(skin), [&](std::vector<BYTE> saved) {
        CTwMemoryStream stream(saved.data(), DWORD(saved.size()));
        TwSkinFile file;
        EXPECT_TRUE(file.Read(&stream));
        return save(file);
    });
}

TEST(SaveMatrix, GrowsByWhatDidNotFit)
{
    CTwSaveMatrix buffer;
    D3DXMATRIX* pFirst = buffer.Alloc(600);
    // 600 of 1000 are taken, so 500 do not fit and come from elsewhere. They leave the 400 behind
    // the first block free for the next call.
    EXPECT_NE(buffer.Alloc(500), pFirst + 600);
    EXPECT_EQ(buffer.Alloc(400), pFirst + 600);   // exactly the rest
    buffer.Reset();
    // Reset adds the 500 that did not fit to the 1000, so the same two requests now lie side by
    // side.
    EXPECT_EQ(buffer.GetCapacity(), 1500);
    pFirst = buffer.Alloc(600);
    EXPECT_EQ(buffer.Alloc(500), pFirst + 600);
    buffer.Clear();
    // Clear gives up the growth as well, while Reset keeps it.
    EXPECT_EQ(buffer.GetCapacity(), 1000);
}
