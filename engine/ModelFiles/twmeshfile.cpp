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
constexpr int SUBMESH_HEADER_WORDS = 44, SHORTEST_SUBMESH_HEADER = 24, NODE_MATRIX_WORD = 28;
constexpr int MAX_VERTICES = 65535, MAX_BONES = 500, MAX_LINKS = 4, UV_MAP_COUNT = 7;
constexpr int END_OF_ELEMENTS = 999;
constexpr int LINK_COUNT_FACTOR = 10;   // the usage index of blend indices carries the link count in front of its last digit
constexpr WORD STRIP_RESTART = 0xFFFF;

bool ReadInts(CTwDataStream& stream, int* values, int count) { return stream.Read(values, 4 * count, 4) == DWORD(4 * count); }

bool WriteInts(CTwDataStream& stream, std::initializer_list<int> values)
{
    return stream.Write(values.begin(), DWORD(4 * values.size()), 4);
}

/// A header starts with its own size in bytes; words beyond it keep the caller's values.
bool ReadHeader(CTwDataStream& stream, int* words, int shortest, int maxWords)
{
    return ReadInts(stream, words, 1) && words[0] >= shortest && words[0] <= 4 * maxWords && words[0] % 4 == 0 &&
           ReadInts(stream, words + 1, words[0] / 4 - 1);
}

/// Bytes of one value of a vertex; 0: files cannot hold it.
int GetFileStride(int usage, int type)
{
    switch (usage) {
    case D3DDECLUSAGE_POSITION:
    case D3DDECLUSAGE_NORMAL:
        return type == D3DDECLTYPE_FLOAT3 ? 12 : 0;
    case D3DDECLUSAGE_TEXCOORD:
        return type == D3DDECLTYPE_FLOAT2 ? 8 : 0;
    case D3DDECLUSAGE_BLENDWEIGHT:
        return type <= D3DDECLTYPE_FLOAT4 ? 4 * type + 4 : 0;
    case D3DDECLUSAGE_BLENDINDICES:
        return type == D3DDECLTYPE_SHORT2 ? 4 : type == D3DDECLTYPE_SHORT4 ? 8 : 0;
    }
    return 0;
}

int GetElementSize(int usage) { return usage == D3DDECLUSAGE_BLENDINDICES ? 2 : 4; }

bool ReadElements(CTwDataStream& stream, TwStreamData& data)
{
    for (int header[3]; ReadInts(stream, header, 3);) {
        auto [type, usage, usageIndex] = header;
        if (usageIndex == END_OF_ELEMENTS)
            return true;
        const int stride = type >= 0 ? GetFileStride(usage, type) : 0;
        if (!TwAssert(stride, "지원하지 않는 Usage 입니다") || usageIndex < 0 || !TwHasRecords(stream, data.nVertexCount, stride))
            return false;
        if (usage == D3DDECLUSAGE_BLENDINDICES) {
            data.nLinkCount = usageIndex / LINK_COUNT_FACTOR;
            usageIndex %= LINK_COUNT_FACTOR;
            if (!TwAssert(data.nLinkCount <= MAX_LINKS, "4 Link까지만 지원합니다."))
                return false;
        }
        std::vector<BYTE>& bytes = data.Add(type, usage, usageIndex, stride).Data;
        if (stream.Read(bytes.data(), DWORD(bytes.size()), GetElementSize(usage)) != bytes.size())
            return false;
    }
    return false;
}

bool ReadIndices(CTwDataStream& stream, TwStreamData& data)
{
    const bool strip = data.nPrimitiveType == D3DPT_TRIANGLESTRIP;
    if (!TwAssert(strip || data.nPrimitiveType == D3DPT_TRIANGLELIST, "지원하지 않는 Primitive 입니다")) {
        data.nPrimitiveCount = 0;   // such a sub-mesh has no indices
        return true;
    }
    if (!TwHasRecords(stream, data.nPrimitiveCount, strip ? 2 : 6))
        return false;
    data.Indices.resize(data.nPrimitiveCount * (strip ? 1 : 3));
    if (strip)
        data.nPrimitiveCount = std::max(data.nPrimitiveCount - 2, 0);
    const DWORD bytes = DWORD(2 * data.Indices.size());
    if (stream.Read(data.Indices.data(), bytes, 2) != bytes)
        return false;
    return std::all_of(data.Indices.begin(), data.Indices.end(),
                       [&](WORD index) { return index < data.nVertexCount || (strip && index == STRIP_RESTART); });
}

bool ReadUVKeys(CTwDataStream& stream, TwSubMeshData& subMesh)
{
    static_assert(sizeof(TwUVKey) == 44);
    for (int map = 0; map < UV_MAP_COUNT && subMesh.Material.nWords[13 + map]; ++map) {
        int count;
        if (!ReadInts(stream, &count, 1) || !TwHasRecords(stream, count, sizeof(TwUVKey)))
            return false;
        std::vector<TwUVKey> keys(count);
        if (count && stream.Read(keys.data(), DWORD(count * sizeof(TwUVKey)), 4) == 0)
            return false;
        if (subMesh.UVKeys.empty())
            subMesh.UVKeys = std::move(keys);
    }
    return true;
}

bool ReadBoneNames(CTwDataStream& stream, TwStreamData& data)
{
    int count;
    if (!ReadInts(stream, &count, 1) || count > MAX_BONES || !TwHasRecords(stream, count, 5))
        return false;
    data.BoneNames.resize(count);
    for (std::string& name : data.BoneNames)
        if (!TwReadPoolText(stream, name))
            return false;

    const TwVertexElement* bones = data.Find(D3DDECLUSAGE_BLENDINDICES);
    if (!bones)
        return true;
    const WORD* first = reinterpret_cast<const WORD*>(bones->Data.data());
    return std::all_of(first, first + bones->Data.size() / 2, [&](WORD bone) { return bone < std::max(count, 1); });
}

bool ReadSubMesh(CTwDataStream& stream, TwSubMeshData& subMesh)
{
    int header[SUBMESH_HEADER_WORDS]{};
    if (!ReadHeader(stream, header, SHORTEST_SUBMESH_HEADER, SUBMESH_HEADER_WORDS))
        return false;
    subMesh.nFlags = header[1];
    if (header[0] == sizeof header)
        memcpy(&subMesh.NodeMatrix, header + NODE_MATRIX_WORD, sizeof subMesh.NodeMatrix);

    TwStreamData& data = subMesh.Stream;
    data.nPrimitiveType = header[3] >= 0 && header[3] < D3DPT_TRIANGLEFAN ? header[3] + 1 : 0;
    data.nVertexCount = header[4];
    data.nPrimitiveCount = header[5];
    if (!TwAssert(data.nVertexCount >= 0 && data.nVertexCount <= MAX_VERTICES, "vertex count limit, decrese vertex count in MAX"))
        return false;

    int materials;
    if (!TwReadPoolText(stream, subMesh.BoneName) || !TwReadPoolText(stream, subMesh.NodeName) || !ReadInts(stream, &materials, 1))
        return false;
    subMesh.bMaterial = materials != 0;
    if (subMesh.bMaterial) {
        TwNodeMaterial& material = subMesh.Material;
        if (!stream.Read(material.Raw, sizeof material.Raw, 0) || !stream.Read(material.nWords, sizeof material.nWords, 4) ||
            !stream.Read(material.szMaps, sizeof material.szMaps, 0))
            return false;
        for (char* map : material.szMaps)
            map[sizeof *material.szMaps - 1] = 0;
        if (material.Raw[sizeof material.Raw - 1] && !ReadUVKeys(stream, subMesh))
            return false;
    }
    if (!ReadElements(stream, data) || !ReadIndices(stream, data))
        return false;
    if (subMesh.nFlags & TwSubMeshData::TANGENTS)
        data.GenerateTangents();
    return !subMesh.IsSkinned() || ReadBoneNames(stream, data);
}

bool ReadLevel(CTwDataStream& stream, TwMeshLevel& level, int& levelCount)
{
    int header[MESH_HEADER_WORDS] = {0, 0, 0, 0, 1, 0};
    if (!ReadHeader(stream, header, SHORTEST_MESH_HEADER, MESH_HEADER_WORDS))
        return false;
    if (header[2] < LOWEST_VERSION) {
        TwDebugPrint("Invalid TM File Version!!!\n");
        return false;
    }
    constexpr int shortestSubMesh = SHORTEST_SUBMESH_HEADER + 26;
    if (!TwHasRecords(stream, header[3], shortestSubMesh))
        return false;
    level.SubMeshes.resize(header[3]);
    levelCount = header[4];
    level.nHeaderWord5 = header[5];
    for (TwSubMeshData& subMesh : level.SubMeshes)
        if (!ReadSubMesh(stream, subMesh))
            return false;
    level.nBoxOffset = stream.Tell();
    return stream.Read(&level.vBoxMin, 12, 4) && stream.Read(&level.vBoxMax, 12, 4);
}

template <class T>
bool WriteAll(CTwDataStream& stream, const std::vector<T>& values, int elementSize)
{
    return values.empty() || stream.Write(values.data(), DWORD(values.size() * sizeof(T)), elementSize);
}

bool WriteStream(CTwDataStream& stream, const TwStreamData& data)
{
    bool ok = true;
    for (const TwVertexElement& element : data.Elements) {
        if (GetFileStride(element.nUsage, element.nType) == 0)
            continue;   // the reader computes tangents again
        const int links = element.nUsage == D3DDECLUSAGE_BLENDINDICES ? data.nLinkCount : 0;
        ok = ok && WriteInts(stream, {element.nType, element.nUsage, element.nUsageIndex + LINK_COUNT_FACTOR * links}) &&
             WriteAll(stream, element.Data, GetElementSize(element.nUsage));
    }
    return ok && WriteInts(stream, {0, 0, END_OF_ELEMENTS}) && WriteAll(stream, data.Indices, 2);
}

bool WriteSubMesh(CTwDataStream& stream, const TwSubMeshData& subMesh)
{
    const TwStreamData& data = subMesh.Stream;
    const bool strip = data.nPrimitiveType == D3DPT_TRIANGLESTRIP;
    int header[SUBMESH_HEADER_WORDS] = {
        sizeof header,           subMesh.nFlags,    0,
        data.nPrimitiveType - 1, data.nVertexCount, strip ? int(data.Indices.size()) : data.nPrimitiveCount};
    memcpy(header + NODE_MATRIX_WORD, &subMesh.NodeMatrix, sizeof subMesh.NodeMatrix);
    bool ok = stream.Write(header, sizeof header, 4) && TwWritePoolText(stream, subMesh.BoneName) &&
              TwWritePoolText(stream, subMesh.NodeName) && WriteInts(stream, {subMesh.bMaterial});
    if (subMesh.bMaterial) {
        const TwNodeMaterial& material = subMesh.Material;
        ok = ok && stream.Write(material.Raw, sizeof material.Raw, 0) && stream.Write(material.nWords, sizeof material.nWords, 4) &&
             stream.Write(material.szMaps, sizeof material.szMaps, 0);
        const bool animated = material.Raw[sizeof material.Raw - 1];
        for (int map = 0; animated && map < UV_MAP_COUNT && material.nWords[13 + map]; ++map) {
            const int count = map == 0 ? int(subMesh.UVKeys.size()) : 0;
            ok = ok && WriteInts(stream, {count}) && (count == 0 || WriteAll(stream, subMesh.UVKeys, 4));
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
std::vector<WORD> ConvertStrip(const std::vector<WORD>& strip, int primitives)
{
    std::vector<WORD> triangles;
    const int count = int(strip.size());
    WORD a = strip[0], b = strip[1];
    bool odd = false;
    for (int step = 0, next = 2; step < primitives && next < count; ++step, ++next) {
        const WORD c = strip[next];
        if (c == STRIP_RESTART) {
            next += 2;
            step += 2;
            if (next >= count)
                break;
            a = strip[next - 1];
            b = strip[next];
            odd = a == b;
            if (odd && next + 1 < count) {
                ++next;
                ++step;
                a = strip[next - 1];
                b = strip[next];
            }
            continue;
        }
        if (b != c && a != b && a != STRIP_RESTART && b != STRIP_RESTART)
            triangles.insert(triangles.end(), {odd ? a : c, odd ? c : a, b});
        a = b;
        b = c;
        odd = !odd;
    }
    return triangles;
}

}

TwDummyKind TwSubMeshData::GetDummyKind() const
{
    constexpr std::pair<const char*, TwDummyKind> prefixes[] = {
        {"booking", TwDummyKind::BOOKING}, {"collision", TwDummyKind::COLLISION}, {"link", TwDummyKind::LINK}};
    for (const auto& [prefix, kind] : prefixes)
        if (_strnicmp(NodeName.c_str(), prefix, strlen(prefix)) == 0)
            return kind;
    return TwDummyKind::NONE;
}

std::vector<const TwSubMeshData*> TwMeshLevel::GetParts() const
{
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
    return Elements.emplace_back(TwVertexElement{nType, nUsage, nUsageIndex, nStride, std::vector<BYTE>(size_t(nVertexCount) * nStride)});
}

std::vector<WORD> TwStreamData::GetTriangles() const
{
    if (nPrimitiveType == D3DPT_TRIANGLELIST)
        return Indices;
    return Indices.size() < 3 ? std::vector<WORD>() : ConvertStrip(Indices, nPrimitiveCount);
}

bool TwStreamData::GenerateTangents()
{
    const TwVertexElement *positions = Find(D3DDECLUSAGE_POSITION), *coordinates = Find(D3DDECLUSAGE_TEXCOORD);
    if (!positions || !coordinates || coordinates->nType != D3DDECLTYPE_FLOAT2)
        return false;
    const auto* position = reinterpret_cast<const D3DXVECTOR3*>(positions->Data.data());
    const auto* uv = reinterpret_cast<const D3DXVECTOR2*>(coordinates->Data.data());
    std::vector<D3DXVECTOR3> tangents(nVertexCount, {0, 0, 0}), binormals = tangents;

    const std::vector<WORD> triangles = GetTriangles();
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        const WORD* corner = &triangles[i];
        const D3DXVECTOR2 uv1 = uv[corner[1]] - uv[corner[0]], uv2 = uv[corner[2]] - uv[corner[0]];
        const D3DXVECTOR3 side1 = position[corner[1]] - position[corner[0]], side2 = position[corner[2]] - position[corner[0]];
        for (int axis = 0; axis < 3; ++axis) {
            const D3DXVECTOR3 e1(side1[axis], uv1.x, uv1.y), e2(side2[axis], uv2.x, uv2.y);
            D3DXVECTOR3 plane;
            D3DXVec3Cross(&plane, &e1, &e2);
            if (std::fabs(plane.x) <= 1e-12f)
                continue;
            for (int k = 0; k < 3; ++k) {
                tangents[corner[k]][axis] -= plane.y / plane.x;
                binormals[corner[k]][axis] -= plane.z / plane.x;
            }
        }
    }
    for (auto* vectors : {&tangents, &binormals})
        for (D3DXVECTOR3& v : *vectors)
            D3DXVec3Normalize(&v, &v);
    memcpy(Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_TANGENT, 0, 12).Data.data(), tangents.data(), 12 * tangents.size());
    memcpy(Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_BINORMAL, 0, 12).Data.data(), binormals.data(), 12 * binormals.size());
    return true;
}

bool TwMeshFile::Read(CTwDataStream* pStream)
{
    TwMeshFile file;
    int levelCount = 1, ignored;
    if (!ReadLevel(*pStream, file.Levels.emplace_back(), levelCount))
        return false;
    // Some files name more levels than they hold: those that are there are kept.
    while (int(file.Levels.size()) < std::min(levelCount, MAX_LEVELS)) {
        TwMeshLevel level;
        if (pStream->IsEOF() || !ReadLevel(*pStream, level, ignored) || level.GetParts().size() < file.Levels[0].GetParts().size()) {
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
        const int levels = &level == &Levels[0] ? int(Levels.size()) : 1;
        ok = ok && WriteInts(*pStream, {4 * MESH_HEADER_WORDS, 0, LOWEST_VERSION, int(level.SubMeshes.size()), levels, level.nHeaderWord5});
        for (const TwSubMeshData& subMesh : level.SubMeshes)
            ok = ok && WriteSubMesh(*pStream, subMesh);
        ok = ok && pStream->Write(&level.vBoxMin, 12, 4) && pStream->Write(&level.vBoxMax, 12, 4);
    }
    return ok;
}
