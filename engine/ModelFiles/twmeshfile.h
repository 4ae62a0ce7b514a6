#pragma once
#include <string>
#include <vector>
#include "d3dx9math.h"

class CTwDataStream;

/// One moment of the texture-coordinate animation.
struct TwUVKey
{
    int nFrame;
    D3DXVECTOR3 vPosition;
    D3DXQUATERNION qRotation;
    D3DXVECTOR3 vScale;
};

/// The material of the modelling scene that a sub-mesh came with.
struct TwNodeMaterial
{
    char Raw[256];    // the last byte says whether texture coordinates are animated
    int nWords[20];   // 13 to 19: kind of each map, 0 none, 1 diffuse, 3 specular
    char szMaps[7][256];
};

/// One value per vertex: positions, normals, texture coordinates, weights or bones.
struct TwVertexElement
{
    int nType = 0;    // D3DDECLTYPE
    int nUsage = 0;   // D3DDECLUSAGE
    int nUsageIndex = 0;
    int nStride = 0;
    std::vector<BYTE> Data;
};

/// Vertices and triangles of one sub-mesh at one level of detail.
struct TwStreamData
{
    int nPrimitiveType = D3DPT_TRIANGLELIST;   // or D3DPT_TRIANGLESTRIP
    int nVertexCount = 0;
    int nPrimitiveCount = 0;   // triangles
    int nLinkCount = 0;        // bones per vertex; 0: rigid
    std::vector<TwVertexElement> Elements;
    std::vector<WORD> Indices;
    std::vector<std::string> BoneNames;

    const TwVertexElement* Find(int nUsage, int nUsageIndex = 0) const;
    TwVertexElement& Add(int nType, int nUsage, int nUsageIndex, int nStride);

    /// Adds tangents and binormals computed from positions and texture coordinates; false without these.
    bool GenerateTangents();
    /// Three indices per triangle, also for a strip.
    std::vector<WORD> GetTriangles() const;
};

/// The part of a stream whose triangles need no more bones than a draw can take.
struct TwPaletteData
{
    TwStreamData Stream;      // its bone numbers are positions in Bones
    std::vector<int> Bones;   // positions in the bone list that was cut, ascending
};

/// Empty when a single triangle needs more bones than nMaxBones or a bone number lies outside the bone list.
std::vector<TwPaletteData> TwSplitBonePalettes(const TwStreamData& stream, int nMaxBones);

/// Nodes that only mark a place; their names say which.
enum class TwDummyKind
{
    NONE,
    BOOKING,
    COLLISION,
    LINK
};

struct TwSubMeshData
{
    static constexpr int SKINNED = 1, PHYSIQUE = 2, TANGENTS = 4;

    int nFlags = 0;
    D3DXMATRIX NodeMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    std::string BoneName;
    std::string NodeName;
    bool bMaterial = false;
    TwNodeMaterial Material{};
    std::vector<TwUVKey> UVKeys;
    TwStreamData Stream;

    bool IsSkinned() const { return nFlags & (SKINNED | PHYSIQUE); }
    TwDummyKind GetDummyKind() const;
};

/// All sub-meshes at one level of detail, dummy nodes included.
struct TwMeshLevel
{
    int nHeaderWord5 = 0;
    std::vector<TwSubMeshData> SubMeshes;
    D3DXVECTOR3 vBoxMin{0, 0, 0};
    D3DXVECTOR3 vBoxMax{0, 0, 0};
    DWORD nBoxOffset = 0;   // of the box in the file; set by reading

    /// The sub-meshes without dummy nodes: the n-th of each level are one part of the model.
    std::vector<const TwSubMeshData*> GetParts() const;
};

/// A mesh file as it is stored: its levels of detail, the finest first.
struct TwMeshFile
{
    static constexpr int MAX_LEVELS = 7;

    std::vector<TwMeshLevel> Levels;
    bool bCut = false;   // a level breaks off: those before it are there

    /// False, with the old contents kept, when the file is truncated or damaged.
    bool Read(CTwDataStream* pStream);
    bool Write(CTwDataStream* pStream) const;
};
