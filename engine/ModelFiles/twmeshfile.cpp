/*
 * Reads and writes meshes made of levels, which hold sub-meshes with vertex elements, indices, a
 * material and bone names. Reading goes from TwMeshFile::Read through ReadLevel and ReadSubMesh to
 * the helpers for the parts, and the write functions follow the same order, so a change on one
 * side needs its match on the other. Counts and indices are checked while reading, because later
 * code uses them to index arrays. Tangents are not stored but computed from positions, texture
 * coordinates and triangles.
 */
#include "twmeshfile.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "twdatastream.h"
#include "twdiagnostics.h"
#include "twstringpool.h"
#include "wintext.h"

namespace {

constexpr int MESH_HEADER_WORDS = 6, SHORTEST_MESH_HEADER = 16, LOWEST_VERSION = 15;
// A full sub-mesh header has 176 bytes; the node matrix fills its last 16 words, 28 to 43.
constexpr int SUBMESH_HEADER_WORDS = 44, SHORTEST_SUBMESH_HEADER = 24, NODE_MATRIX_WORD = 28;
// With at most 65535 vertices the highest index is 65534, which leaves 0xFFFF free for
// STRIP_RESTART.
constexpr int MAX_VERTICES = 65535, MAX_BONES = 500, MAX_LINKS = 4, UV_MAP_COUNT = 7;
constexpr int END_OF_ELEMENTS = 999;
constexpr int LINK_COUNT_FACTOR = 10;   // the usage index of blend indices carries the link count in front of its last digit
constexpr WORD STRIP_RESTART = 0xFFFF;

bool ReadInts(CTwDataStream& stream, int* pValues, int nCount) { return stream.Read(pValues, 4 * nCount, 4) == DWORD(4 * nCount); }

bool WriteInts(CTwDataStream& stream, std::initializer_list<int> values)
{
    return stream.Write(values.begin(), DWORD(4 * values.size()), 4);
}

/// A header starts with its own size in bytes; words beyond it keep the caller's values.
bool ReadHeader(CTwDataStream& stream, int* pWords, int nShortest, int nMaxWords)
{
    // The size is checked before the rest is read, so that the words stay inside the caller's
    // array. A mesh header of 16 bytes brings three more words and leaves words 4 and 5 as they
    // were.
    return ReadInts(stream, pWords, 1) && pWords[0] >= nShortest && pWords[0] <= 4 * nMaxWords && pWords[0] % 4 == 0 &&
           ReadInts(stream, pWords + 1, pWords[0] / 4 - 1);
}

/// Bytes of one value of a vertex; 0: files cannot hold it.
int GetFileStride(int nUsage, int nType)
{
    switch (nUsage) {
    case D3DDECLUSAGE_POSITION:
    case D3DDECLUSAGE_NORMAL:
        return nType == D3DDECLTYPE_FLOAT3 ? 12 : 0;
    case D3DDECLUSAGE_TEXCOORD:
        return nType == D3DDECLTYPE_FLOAT2 ? 8 : 0;
    case D3DDECLUSAGE_BLENDWEIGHT:
        // The float types count from 0 for FLOAT1, so FLOAT3 is 2 and gives 12 bytes. A negative
        // type would pass here; ReadElements sorts it out before the call.
        return nType <= D3DDECLTYPE_FLOAT4 ? 4 * nType + 4 : 0;
    case D3DDECLUSAGE_BLENDINDICES:
        return nType == D3DDECLTYPE_SHORT2 ? 4 : nType == D3DDECLTYPE_SHORT4 ? 8 : 0;
    }
    return 0;
}

int GetElementSize(int nUsage) { return nUsage == D3DDECLUSAGE_BLENDINDICES ? 2 : 4; }

// Elements follow one another until a triple whose usage index is 999; its type and usage are not
// looked at. A stream that ends before this triple is a failure.
bool ReadElements(CTwDataStream& stream, TwStreamData& data)
{
    for (int header[3]; ReadInts(stream, header, 3);) {
        auto [nType, nUsage, nUsageIndex] = header;
        if (nUsageIndex == END_OF_ELEMENTS)
            return true;
        const int nStride = nType >= 0 ? GetFileStride(nUsage, nType) : 0;
        if (!TwAssert(nStride, "지원하지 않는 Usage 입니다") || nUsageIndex < 0 || !TwHasRecords(stream, data.nVertexCount, nStride))
            return false;
        if (nUsage == D3DDECLUSAGE_BLENDINDICES) {
            // A stored 42 means four links and usage index 2.
            data.nLinkCount = nUsageIndex / LINK_COUNT_FACTOR;
            nUsageIndex %= LINK_COUNT_FACTOR;
            if (!TwAssert(data.nLinkCount <= MAX_LINKS, "4 Link까지만 지원합니다."))
                return false;
        }
        std::vector<BYTE>& bytes = data.Add(nType, nUsage, nUsageIndex, nStride).Data;
        // The buffer was sized from the vertex count by Add, so a short read means that the
        // element is incomplete.
        if (stream.Read(bytes.data(), DWORD(bytes.size()), GetElementSize(nUsage)) != bytes.size())
            return false;
    }
    return false;
}

bool ReadIndices(CTwDataStream& stream, TwStreamData& data)
{
    const bool bStrip = data.nPrimitiveType == D3DPT_TRIANGLESTRIP;
    if (!TwAssert(bStrip || data.nPrimitiveType == D3DPT_TRIANGLELIST, "지원하지 않는 Primitive 입니다")) {
        data.nPrimitiveCount = 0;   // such a sub-mesh has no indices
        return true;
    }
    // The stored count means triangles for a list but single indices for a strip, hence 6 or 2
    // bytes each.
    if (!TwHasRecords(stream, data.nPrimitiveCount, bStrip ? 2 : 6))
        return false;
    data.Indices.resize(data.nPrimitiveCount * (bStrip ? 1 : 3));
    // A count of 10 gives 30 indices for a list, but 10 indices and 8 primitives for a strip.
    // Strips shorter than three indices get 0 primitives.
    if (bStrip)
        data.nPrimitiveCount = std::max(data.nPrimitiveCount - 2, 0);
    const DWORD nBytes = DWORD(2 * data.Indices.size());
    if (stream.Read(data.Indices.data(), nBytes, 2) != nBytes)
        return false;
    // GenerateTangents uses these indices on the vertex arrays without another test. Only a strip
    // may hold the restart value.
    return std::all_of(data.Indices.begin(), data.Indices.end(),
                       [&](WORD nIndex) { return nIndex < data.nVertexCount || (bStrip && nIndex == STRIP_RESTART); });
}

bool ReadUVKeys(CTwDataStream& stream, TwSubMeshData& subMesh)
{
    static_assert(sizeof(TwUVKey) == 44);
    // The maps end at the first zero word, and each one before it has its own key list in the
    // stream.
    for (int nMap = 0; nMap < UV_MAP_COUNT && subMesh.Material.nWords[13 + nMap]; ++nMap) {
        int nCount;
        if (!ReadInts(stream, &nCount, 1) || !TwHasRecords(stream, nCount, sizeof(TwUVKey)))
            return false;
        std::vector<TwUVKey> keys(nCount);
        if (nCount && stream.Read(keys.data(), DWORD(nCount * sizeof(TwUVKey)), 4) == 0)
            return false;
        // Only the first list that has keys is kept; the others are still read, to bring the
        // stream to the data behind them.
        if (subMesh.UVKeys.empty())
            subMesh.UVKeys = std::move(keys);
    }
    return true;
}

bool ReadBoneNames(CTwDataStream& stream, TwStreamData& data)
{
    int nCount;
    if (!ReadInts(stream, &nCount, 1) || nCount > MAX_BONES || !TwHasRecords(stream, nCount, 5))
        return false;
    data.BoneNames.resize(nCount);
    for (std::string& name : data.BoneNames)
        if (!TwReadPoolText(stream, name))
            return false;

    const TwVertexElement* pBones = data.Find(D3DDECLUSAGE_BLENDINDICES);
    if (!pBones)
        return true;
    const WORD* pFirst = reinterpret_cast<const WORD*>(pBones->Data.data());
    // The indices are signed in the file; read as WORD, a negative one becomes at least 32768 and
    // fails, as there are at most 500 bones. Without bone names index 0 is still accepted.
    return std::all_of(pFirst, pFirst + pBones->Data.size() / 2, [&](WORD nBone) { return nBone < std::max(nCount, 1); });
}

bool ReadSubMesh(CTwDataStream& stream, TwSubMeshData& subMesh)
{
    int header[SUBMESH_HEADER_WORDS]{};
    if (!ReadHeader(stream, header, SHORTEST_SUBMESH_HEADER, SUBMESH_HEADER_WORDS))
        return false;
    subMesh.nFlags = header[1];
    // Only a header of full size contains the matrix; with a shorter one NodeMatrix keeps its
    // initial value.
    if (header[0] == sizeof header)
        memcpy(&subMesh.NodeMatrix, header + NODE_MATRIX_WORD, sizeof subMesh.NodeMatrix);

    TwStreamData& data = subMesh.Stream;
    // The file counts primitive types one lower than Direct3D: 3 becomes D3DPT_TRIANGLELIST and 4
    // D3DPT_TRIANGLESTRIP. A value outside 0 to 5 becomes 0, for which ReadIndices reads nothing.
    data.nPrimitiveType = header[3] >= 0 && header[3] < D3DPT_TRIANGLEFAN ? header[3] + 1 : 0;
    data.nVertexCount = header[4];
    data.nPrimitiveCount = header[5];
    // Must come before the elements, whose buffers are sized by this count.
    if (!TwAssert(data.nVertexCount >= 0 && data.nVertexCount <= MAX_VERTICES, "vertex count limit, decrese vertex count in MAX"))
        return false;

    int nMaterials;
    if (!TwReadPoolText(stream, subMesh.BoneName) || !TwReadPoolText(stream, subMesh.NodeName) || !ReadInts(stream, &nMaterials, 1))
        return false;
    // The count serves only as a yes or no: one material is read even if it is higher.
    subMesh.bMaterial = nMaterials != 0;
    if (subMesh.bMaterial) {
        TwNodeMaterial& material = subMesh.Material;
        if (!stream.Read(material.Raw, sizeof material.Raw, 0) || !stream.Read(material.nWords, sizeof material.nWords, 4) ||
            !stream.Read(material.szMaps, sizeof material.szMaps, 0))
            return false;
        // The last byte of each map name is overwritten, so that the text ends within its field.
        for (char* szMap : material.szMaps)
            szMap[sizeof *material.szMaps - 1] = 0;
        // The last raw byte tells whether UV key lists follow the material.
        if (material.Raw[sizeof material.Raw - 1] && !ReadUVKeys(stream, subMesh))
            return false;
    }
    if (!ReadElements(stream, data) || !ReadIndices(stream, data))
        return false;
    // Needs the indices as well as the elements, so it cannot run earlier.
    if (subMesh.nFlags & TwSubMeshData::TANGENTS)
        data.GenerateTangents();
    return !subMesh.IsSkinned() || ReadBoneNames(stream, data);
}

bool ReadLevel(CTwDataStream& stream, TwMeshLevel& level, int& nLevelCount)
{
    // Word 4 is the level count, so a short header that lacks it means one level.
    int header[MESH_HEADER_WORDS] = {0, 0, 0, 0, 1, 0};
    if (!ReadHeader(stream, header, SHORTEST_MESH_HEADER, MESH_HEADER_WORDS))
        return false;
    if (header[2] < LOWEST_VERSION) {
        TwDebugPrint("Invalid TM File Version!!!\n");
        return false;
    }
    // The 26 bytes are two names of at least 5, the material count of 4 and the closing element
    // triple of 12.
    constexpr int nShortestSubMesh = SHORTEST_SUBMESH_HEADER + 26;
    if (!TwHasRecords(stream, header[3], nShortestSubMesh))
        return false;
    level.SubMeshes.resize(header[3]);
    nLevelCount = header[4];
    level.nHeaderWord5 = header[5];
    for (TwSubMeshData& subMesh : level.SubMeshes)
        if (!ReadSubMesh(stream, subMesh))
            return false;
    // Taken before the box is read, so that it is the position of vBoxMin.
    level.nBoxOffset = stream.Tell();
    return stream.Read(&level.vBoxMin, 12, 4) && stream.Read(&level.vBoxMax, 12, 4);
}

template <class T>
bool WriteAll(CTwDataStream& stream, const std::vector<T>& values, int nElementSize)
{
    // Nothing to write counts as success.
    return values.empty() || stream.Write(values.data(), DWORD(values.size() * sizeof(T)), nElementSize);
}

bool WriteStream(CTwDataStream& stream, const TwStreamData& data)
{
    // Once a write has failed, ok stops the later ones, though the loops run on.
    bool ok = true;
    for (const TwVertexElement& element : data.Elements) {
        if (GetFileStride(element.nUsage, element.nType) == 0)
            continue;   // the reader computes tangents again
        // Puts the link count back in front of the usage index: 2 with four links becomes 42.
        const int nLinks = element.nUsage == D3DDECLUSAGE_BLENDINDICES ? data.nLinkCount : 0;
        ok = ok && WriteInts(stream, {element.nType, element.nUsage, element.nUsageIndex + LINK_COUNT_FACTOR * nLinks}) &&
             WriteAll(stream, element.Data, GetElementSize(element.nUsage));
    }
    return ok && WriteInts(stream, {0, 0, END_OF_ELEMENTS}) && WriteAll(stream, data.Indices, 2);
}

bool WriteSubMesh(CTwDataStream& stream, const TwSubMeshData& subMesh)
{
    const TwStreamData& data = subMesh.Stream;
    const bool bStrip = data.nPrimitiveType == D3DPT_TRIANGLESTRIP;
    // The header is written at full size whatever size was read, with the primitive type lowered
    // by one again. A strip stores its number of indices, because ReadIndices takes two off: 10
    // indices are written as 10, not 8.
    int header[SUBMESH_HEADER_WORDS] = {
        sizeof header,           subMesh.nFlags,    0,
        data.nPrimitiveType - 1, data.nVertexCount, bStrip ? int(data.Indices.size()) : data.nPrimitiveCount};
    memcpy(header + NODE_MATRIX_WORD, &subMesh.NodeMatrix, sizeof subMesh.NodeMatrix);
    bool ok = stream.Write(header, sizeof header, 4) && TwWritePoolText(stream, subMesh.BoneName) &&
              TwWritePoolText(stream, subMesh.NodeName) && WriteInts(stream, {subMesh.bMaterial});
    if (subMesh.bMaterial) {
        const TwNodeMaterial& material = subMesh.Material;
        ok = ok && stream.Write(material.Raw, sizeof material.Raw, 0) && stream.Write(material.nWords, sizeof material.nWords, 4) &&
             stream.Write(material.szMaps, sizeof material.szMaps, 0);
        const bool bAnimated = material.Raw[sizeof material.Raw - 1];
        // Same condition as in ReadUVKeys, so that both sides agree on the number of lists. The
        // keys go to the first map and the others get a count of 0.
        for (int nMap = 0; bAnimated && nMap < UV_MAP_COUNT && material.nWords[13 + nMap]; ++nMap) {
            const int nCount = nMap == 0 ? int(subMesh.UVKeys.size()) : 0;
            ok = ok && WriteInts(stream, {nCount}) && (nCount == 0 || WriteAll(stream, subMesh.UVKeys, 4));
        }
    }
    ok = ok && WriteStream(stream, data);
    if (subMesh.IsSkinned()) {
        ok = ok && WriteInts(stream, {int(data.BoneNames.size())});
        for (const std::string& name : data.BoneNames)
            ok = ok && TwWritePoolText(stream, name);
    }
    return ok;
}

/// The triangles of a strip without degenerate ones, with their corners in the order that files of this format have.
std::vector<WORD> ConvertStrip(const std::vector<WORD>& strip, int nPrimitives)
{
    std::vector<WORD> triangles;
    const int nCount = int(strip.size());
    // Needs two indices at least; GetTriangles calls this only with three or more.
    WORD a = strip[0], b = strip[1];
    bool bOdd = false;
    // The corners a and b are the two before nNext. The strip 0, 1, 2, 3 gives 2, 0, 1 and then,
    // as an odd step, 1, 3, 2, so both triangles face the same way.
    for (int nStep = 0, nNext = 2; nStep < nPrimitives && nNext < nCount; ++nStep, ++nNext) {
        const WORD c = strip[nNext];
        if (c == STRIP_RESTART) {
            // Two further steps make the indices after the restart the new a and b. After 0, 1, 2,
            // restart, 3, 4, 5 they are 3 and 4, and the next step adds 5, 3, 4.
            nNext += 2;
            nStep += 2;
            if (nNext >= nCount)
                break;
            a = strip[nNext - 1];
            b = strip[nNext];
            // A strip that starts with a doubled index has its first triangle skipped here, so the
            // next one is odd.
            bOdd = a == b;
            if (bOdd && nNext + 1 < nCount) {
                ++nNext;
                ++nStep;
                a = strip[nNext - 1];
                b = strip[nNext];
            }
            continue;
        }
        // A skipped triangle still takes its step below, or the ones after it would be turned
        // round.
        if (b != c && a != b && a != STRIP_RESTART && b != STRIP_RESTART)
            triangles.insert(triangles.end(), {bOdd ? a : c, bOdd ? c : a, b});
        a = b;
        b = c;
        bOdd = !bOdd;
    }
    return triangles;
}

}

TwDummyKind TwSubMeshData::GetDummyKind() const
{
    constexpr std::pair<const char*, TwDummyKind> prefixes[] = {
        {"booking", TwDummyKind::BOOKING}, {"collision", TwDummyKind::COLLISION}, {"link", TwDummyKind::LINK}};
    // Only the start of the name counts, in any letter case: Link_01 is a LINK.
    for (const auto& [szPrefix, kind] : prefixes)
        if (_strnicmp(NodeName.c_str(), szPrefix, strlen(szPrefix)) == 0)
            return kind;
    return TwDummyKind::NONE;
}

std::vector<const TwSubMeshData*> TwMeshLevel::GetParts() const
{
    // The pointers lead into SubMeshes and hold only until that vector changes or goes away.
    std::vector<const TwSubMeshData*> parts;
    for (const TwSubMeshData& subMesh : SubMeshes)
        if (subMesh.GetDummyKind() == TwDummyKind::NONE)
            parts.push_back(&subMesh);
    return parts;
}

const TwVertexElement* TwStreamData::Find(int nUsage, int nUsageIndex) const
{
    for (const TwVertexElement& element : Elements)
        if (element.nUsage == nUsage && element.nUsageIndex == nUsageIndex)
            return &element;
    return nullptr;
}

TwVertexElement& TwStreamData::Add(int nType, int nUsage, int nUsageIndex, int nStride)
{
    // The vertex count must be set before this call, since it sizes the zero-filled buffer. The
    // reference holds until the next Add, which may move the elements.
    return Elements.emplace_back(TwVertexElement{nType, nUsage, nUsageIndex, nStride, std::vector<BYTE>(size_t(nVertexCount) * nStride)});
}

std::vector<WORD> TwStreamData::GetTriangles() const
{
    if (nPrimitiveType == D3DPT_TRIANGLELIST)
        return Indices;
    // Other primitive types have no indices after reading and so give no triangles.
    return Indices.size() < 3 ? std::vector<WORD>() : ConvertStrip(Indices, nPrimitiveCount);
}

bool TwStreamData::GenerateTangents()
{
    const TwVertexElement *pPositions = Find(D3DDECLUSAGE_POSITION), *pCoordinates = Find(D3DDECLUSAGE_TEXCOORD);
    if (!pPositions || !pCoordinates || pCoordinates->nType != D3DDECLTYPE_FLOAT2)
        return false;
    const auto* pPosition = reinterpret_cast<const D3DXVECTOR3*>(pPositions->Data.data());
    const auto* uv = reinterpret_cast<const D3DXVECTOR2*>(pCoordinates->Data.data());
    std::vector<D3DXVECTOR3> tangents(nVertexCount, {0, 0, 0}), binormals = tangents;

    const std::vector<WORD> triangles = GetTriangles();
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        const WORD* pCorner = &triangles[i];
        const D3DXVECTOR2 uv1 = uv[pCorner[1]] - uv[pCorner[0]], uv2 = uv[pCorner[2]] - uv[pCorner[0]];
        const D3DXVECTOR3 side1 = pPosition[pCorner[1]] - pPosition[pCorner[0]], side2 = pPosition[pCorner[2]] - pPosition[pCorner[0]];
        for (int nAxis = 0; nAxis < 3; ++nAxis) {
            // Each axis is taken by itself as a plane over u and v, and the plane's normal gives
            // the slopes. If x grows by 2 along a side with uv (1, 0) and by 0 along one with (0,
            // 1), the cross product is (1, -2, 0), so x changes by 2 for each unit of u and 0 for
            // v.
            const D3DXVECTOR3 e1(side1[nAxis], uv1.x, uv1.y), e2(side2[nAxis], uv2.x, uv2.y);
            D3DXVECTOR3 plane;
            D3DXVec3Cross(&plane, &e1, &e2);
            // This is the triangle's area in texture space, doubled and signed; near 0 there is no
            // direction to find and the division would fail.
            if (std::fabs(plane.x) <= 1e-12f)
                continue;
            for (int k = 0; k < 3; ++k) {
                // Triangles that share a vertex add up there, and normalizing afterwards gives the
                // mean direction.
                tangents[pCorner[k]][nAxis] -= plane.y / plane.x;
                binormals[pCorner[k]][nAxis] -= plane.z / plane.x;
            }
        }
    }
    for (auto* pVectors : {&tangents, &binormals})
        for (D3DXVECTOR3& v : *pVectors)
            D3DXVec3Normalize(&v, &v);
    // Add may move the elements, so pPositions and pCoordinates must not be used from here on.
    memcpy(Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_TANGENT, 0, 12).Data.data(), tangents.data(), 12 * tangents.size());
    memcpy(Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_BINORMAL, 0, 12).Data.data(), binormals.data(), 12 * binormals.size());
    return true;
}

bool TwMeshFile::Read(CTwDataStream* pStream)
{
    // Filled apart from this object, which therefore stays unchanged when the first level cannot
    // be read.
    TwMeshFile file;
    int nLevelCount = 1, nIgnored;
    if (!ReadLevel(*pStream, file.Levels.emplace_back(), nLevelCount))
        return false;
    constexpr int nNamedForOne = 5;   // so many levels are also named by files that hold a single one
    // The level count of the first header decides; those of later levels are ignored.
    while (int(file.Levels.size()) < std::min(nLevelCount, MAX_LEVELS)) {
        TwMeshLevel level;
        const bool bNone = nLevelCount == nNamedForOne && file.Levels.size() == 1 && pStream->IsEOF();
        // A later level that cannot be read does not fail the file: the levels before it are kept
        // and bCut is set.
        file.bCut = !bNone && !ReadLevel(*pStream, level, nIgnored);
        // A level with fewer parts than the first one is dropped and ends the list, so a part
        // number of level 0 exists in every level kept.
        if (bNone || file.bCut || level.GetParts().size() < file.Levels[0].GetParts().size()) {
            TwAssert(file.Levels.size() == 1, "파일이 이상 합니다");
            break;
        }
        file.Levels.push_back(std::move(level));
    }
    *this = std::move(file);
    return true;
}

bool TwMeshFile::Write(CTwDataStream* pStream) const
{
    bool ok = true;
    for (const TwMeshLevel& level : Levels) {
        // Only the first header names the number of levels, as Read takes it from there; the
        // others say 1.
        const int nLevels = &level == &Levels[0] ? int(Levels.size()) : 1;
        ok =
            ok && WriteInts(*pStream, {4 * MESH_HEADER_WORDS, 0, LOWEST_VERSION, int(level.SubMeshes.size()), nLevels, level.nHeaderWord5});
        for (const TwSubMeshData& subMesh : level.SubMeshes)
            ok = ok && WriteSubMesh(*pStream, subMesh);
        ok = ok && pStream->Write(&level.vBoxMin, 12, 4) && pStream->Write(&level.vBoxMax, 12, 4);
    }
    return ok;
}
