#include "mesh.h"

#include <algorithm>
#include <numeric>
#include <cmath>
#include <cstring>
#include <map>
#include <tuple>

#include "paint.h"

namespace {

constexpr float PI = 3.14159265f;

D3DXVECTOR3 Normalize(const D3DXVECTOR3& v)
{
    D3DXVECTOR3 out;
    return *D3DXVec3Normalize(&out, &v);
}

D3DXVECTOR3 Cross(const D3DXVECTOR3& a, const D3DXVECTOR3& b)
{
    D3DXVECTOR3 out;
    return *D3DXVec3Cross(&out, &a, &b);
}

D3DXVECTOR3 GetNormal(const D3DXVECTOR3& a, const D3DXVECTOR3& b, const D3DXVECTOR3& c) { return Cross(b - a, c - a); }

/// The same bump wherever a point lies on several shapes.
float GetBump(const D3DXVECTOR3& p)
{
    constexpr float fSize = 23;
    return TilingNoise(p.x / fSize + p.y / fSize * 0.7f, p.z / fSize + p.y / fSize * 0.4f, 64, 5) - 0.5f;
}

float Round(float fValue, float fSteps) { return std::round(fValue * fSteps) / fSteps; }

D3DXVECTOR3 Round(const D3DXVECTOR3& v, float fSteps) { return {Round(v.x, fSteps), Round(v.y, fSteps), Round(v.z, fSteps)}; }

Binding GetBones(const Ring& ring, const D3DXVECTOR3& place)
{
    if (ring.fJaw > 0) {
        const float fAway =
            std::atan2(std::fabs(place.x - ring.vCentre.x) / ring.fWidth, (place.z - ring.vCentre.z) / ring.fDepth) * 180 / PI;
        return fAway < ring.fJaw ? Binding{"B_M_Root", ring.Bones.First, 1 - fAway / ring.fJaw} : ring.Bones;
    }
    if (ring.fSkirt == 0)
        return ring.Bones;
    // By the place alone, or one layer would show through the other. Behind, cloth hangs more than it lies on the thigh.
    constexpr float fThigh = 7, fBack = 12, fHanging = 0.65f;
    const float fOut = place.x - ring.vCentre.x, fBehind = std::clamp(-place.z / fBack, 0.0f, 1.0f);
    return {fOut > 0 ? "Bip01 R Thigh" : "Bip01 L Thigh", "Bip01 Pelvis",
            ring.fSkirt * std::min(std::fabs(fOut) / fThigh, 1.0f) * (1 - fHanging * fBehind)};
}

std::string SwapSides(std::string name)
{
    for (const auto& [szFrom, to] : {std::pair(" L ", " R "), std::pair(" R ", " L ")}) {
        const size_t nPlace = name.find(szFrom);
        if (nPlace != std::string::npos)
            return name.replace(nPlace, 3, to);
    }
    return name;
}

/// The direction to the right of another, however steep that one is.
D3DXVECTOR3 GetSide(const D3DXVECTOR3& way)
{
    const D3DXVECTOR3 front = way.z > 0.8f ? D3DXVECTOR3(0, -1, 0) : way.z < -0.8f ? D3DXVECTOR3(0, 1, 0) : D3DXVECTOR3(0, 0, 1);
    return Normalize(Cross(way, front));
}

float GetAngle(int nCorner, int nSides) { return 2 * PI * float(nCorner) / float(nSides); }

/// A point of a ring that lies across the direction up; angle 0 is its front. Bumps move the point in or out.
D3DXVECTOR3 GetRingPoint(const Ring& ring, const D3DXVECTOR3& up, float fAngle, float fRough)
{
    const D3DXVECTOR3 side = GetSide(up), depth = Cross(side, up);
    D3DXVECTOR3 place = ring.vCentre + side * (ring.fWidth * std::sin(fAngle)) - depth * (ring.fDepth * std::cos(fAngle));
    if (fRough > 0)
        place += Normalize(place - ring.vCentre) * (2 * fRough * GetBump(place));
    return place;
}

/// The direction across which a ring lies: the way from the ring before it to the next.
D3DXVECTOR3 GetUp(const std::vector<Ring>& rings, int nRing, const Look& look)
{
    const D3DXVECTOR3 way = rings[std::min(nRing + 1, int(rings.size()) - 1)].vCentre - rings[std::max(nRing - 1, 0)].vCentre;
    return !look.bLevel && D3DXVec3LengthSq(&way) > 0 ? Normalize(way) : D3DXVECTOR3(0, 1, 0);
}

/// A vertex as files hold it, rounded so that equal ones are found.
struct PackedVertex
{
    D3DXVECTOR3 vPlace, vNormal;
    D3DXVECTOR2 vUV;
    WORD nSecond, nFirst;   // bones
    float fWeights[2];
};

struct Packed
{
    std::vector<PackedVertex> Records;
    std::vector<int> Places;   // of each vertex among the records
    std::vector<std::string> Bones;
    int nLinks = 0;   // bones that a vertex follows, at most
};

Packed Pack(const std::vector<Vertex>& vertices)
{
    Packed packed;
    // Bone 0 can never be a second one: there it means none. So no vertex names it.
    std::vector<std::string>& bones = packed.Bones;
    bones.resize(1);
    const auto getBone = [&](const std::string& name) {
        const size_t nPlace = std::find(bones.begin() + 1, bones.end(), name) - bones.begin();
        if (nPlace == bones.size())
            bones.push_back(name);
        return WORD(nPlace);
    };
    std::map<std::string, int> numbers;
    for (const Vertex& vertex : vertices) {
        PackedVertex record{};
        record.vPlace = Round(vertex.vPlace, 128);
        record.vNormal = Round(vertex.vNormal, 32768);
        record.vUV = {Round(vertex.vUV.x, 4096), Round(vertex.vUV.y, 4096)};
        record.fWeights[0] = 1;
        if (!vertex.Bones.First.empty()) {
            packed.nLinks = std::max(packed.nLinks, 1);
            record.nFirst = getBone(vertex.Bones.First);
            if (!vertex.Bones.Second.empty() && vertex.Bones.fFirst < 1) {
                packed.nLinks = 2;
                record.nSecond = getBone(vertex.Bones.Second);
                record.fWeights[0] = Round(vertex.Bones.fFirst, 64);
                record.fWeights[1] = 1 - record.fWeights[0];
            }
        }
        const std::string bytes(reinterpret_cast<const char*>(&record), sizeof record);
        const auto [place, bIsNew] = numbers.emplace(bytes, int(packed.Records.size()));
        if (bIsNew)
            packed.Records.push_back(record);
        packed.Places.push_back(place->second);
    }
    if (packed.nLinks == 2) {
        bones[0] = bones[1];
    } else if (packed.nLinks == 1) {
        bones.erase(bones.begin());
        for (PackedVertex& record : packed.Records)
            --record.nFirst;
    }
    return packed;
}

}

void Mesh::AddFace(int a, int b, int c) { Triangles.insert(Triangles.end(), {a, b, c}); }

/// Normals of everything added since. Points at the same place share one, so that no seam shows; flat ones get corners of their own.
void Mesh::SmoothNormals(size_t nFirstVertex, size_t nFirstTriangle, bool bFlat)
{
    if (bFlat) {
        std::vector<Vertex> corners;
        for (size_t i = nFirstTriangle; i < Triangles.size(); i += 3) {
            const int* t = &Triangles[i];
            const D3DXVECTOR3 normal = Normalize(GetNormal(Vertices[t[0]].vPlace, Vertices[t[1]].vPlace, Vertices[t[2]].vPlace));
            for (int k = 0; k < 3; ++k) {
                corners.push_back(Vertices[t[k]]);
                corners.back().vNormal = normal;
            }
        }
        Vertices.resize(nFirstVertex);
        for (size_t i = 0; i < corners.size(); ++i)
            Triangles[nFirstTriangle + i] = int(nFirstVertex + i);
        Vertices.insert(Vertices.end(), corners.begin(), corners.end());
        return;
    }
    const auto key = [](const D3DXVECTOR3& p) { return std::tuple(std::lround(p.x * 64), std::lround(p.y * 64), std::lround(p.z * 64)); };
    std::map<decltype(key(D3DXVECTOR3())), D3DXVECTOR3> sums;
    for (size_t i = nFirstTriangle; i < Triangles.size(); i += 3) {
        const int* t = &Triangles[i];
        const D3DXVECTOR3 normal = GetNormal(Vertices[t[0]].vPlace, Vertices[t[1]].vPlace, Vertices[t[2]].vPlace);
        for (int k = 0; k < 3; ++k)
            sums.try_emplace(key(Vertices[t[k]].vPlace), D3DXVECTOR3(0, 0, 0)).first->second += normal;
    }
    for (size_t i = nFirstVertex; i < Vertices.size(); ++i)
        Vertices[i].vNormal = Normalize(sums[key(Vertices[i].vPlace)]);
}

void Mesh::AddRings(std::vector<Ring> rings, const Look& look)
{
    if (rings.back().vCentre.y < rings.front().vCentre.y)
        std::reverse(rings.begin(), rings.end());
    AddTube(rings, look);
    if (look.bOpen)
        return;
    if (rings.front().fWidth > 0)
        AddCap(rings.front(), GetUp(rings, 0, look), true, look);
    if (rings.back().fWidth > 0)
        AddCap(rings.back(), GetUp(rings, int(rings.size()) - 1, look), false, look);
}

void Mesh::AddTube(const std::vector<Ring>& rings, const Look& look)
{
    const size_t nFirstVertex = Vertices.size(), nFirstTriangle = Triangles.size();
    const int nSides = look.nSides, nCount = int(rings.size());
    float fLength = 0;
    std::vector<float> along{0};
    for (int i = 1; i < nCount; ++i) {
        const D3DXVECTOR3 step = rings[i].vCentre - rings[i - 1].vCentre;
        const float fSlope = rings[i].fWidth - rings[i - 1].fWidth;
        along.push_back(fLength += std::sqrt(D3DXVec3LengthSq(&step) + fSlope * fSlope));
    }

    for (int i = 0; i < nCount; ++i) {
        const D3DXVECTOR3 up = GetUp(rings, i, look);
        for (int k = 0; k <= nSides; ++k) {   // the last lies on the first, with the texture's other edge
            const D3DXVECTOR3 place = GetRingPoint(rings[i], up, GetAngle(k % nSides, nSides), look.fRough);
            const float u = float(k) / float(nSides), v = fLength > 0 ? 1 - along[i] / fLength : 0;
            Vertices.push_back({place,
                                {0, 0, 0},
                                {look.UV[0] + (look.UV[2] - look.UV[0]) * u, look.UV[1] + (look.UV[3] - look.UV[1]) * v},
                                GetBones(rings[i], place)});
        }
    }
    const int nFirst = int(nFirstVertex), nRow = nSides + 1;
    for (int i = 0; i + 1 < nCount; ++i)
        for (int k = 0; k < nSides; ++k) {
            const int a = nFirst + i * nRow + k, b = a + nRow;
            if (rings[i].fWidth > 0)
                AddFace(a, b, a + 1);
            if (rings[i + 1].fWidth > 0)
                AddFace(a + 1, b, b + 1);
        }
    SmoothNormals(nFirstVertex, nFirstTriangle, look.bFlat);
}

void Mesh::AddCap(const Ring& ring, const D3DXVECTOR3& up, bool bLower, const Look& look)
{
    constexpr float fTextureShare = 0.4f;   // of the shape's piece of the texture, from its middle outwards
    const size_t nFirstVertex = Vertices.size(), nFirstTriangle = Triangles.size();
    const int nSides = look.nSides, nCentre = int(nFirstVertex);
    const D3DXVECTOR2 middle((look.UV[0] + look.UV[2]) / 2, (look.UV[1] + look.UV[3]) / 2);
    Vertices.push_back({ring.vCentre, {0, 0, 0}, middle, GetBones(ring, ring.vCentre)});
    for (int k = 0; k < nSides; ++k) {
        const float fAngle = GetAngle(k, nSides);
        const D3DXVECTOR3 place = GetRingPoint(ring, up, fAngle, look.fRough);
        Vertices.push_back({place,
                            {0, 0, 0},
                            {middle.x + std::sin(fAngle) * fTextureShare * (look.UV[2] - look.UV[0]),
                             middle.y + std::cos(fAngle) * fTextureShare * (look.UV[3] - look.UV[1])},
                            GetBones(ring, place)});
    }
    for (int k = 0; k < nSides; ++k) {
        const int a = nCentre + 1 + k, b = nCentre + 1 + (k + 1) % nSides;
        if (bLower)
            AddFace(nCentre, a, b);
        else
            AddFace(nCentre, b, a);
    }
    SmoothNormals(nFirstVertex, nFirstTriangle, false);
}

void Mesh::AddBox(const D3DXVECTOR3& centre, const D3DXVECTOR3& size, const Binding& bones, const Look& look)
{
    // The normal, and the directions to the right and up as seen from outside.
    static const D3DXVECTOR3 faces[6][3] = {
        {{0, 0, -1}, {1, 0, 0}, {0, 1, 0}},  {{0, 0, 1}, {-1, 0, 0}, {0, 1, 0}}, {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
        {{-1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}},  {{0, -1, 0}, {1, 0, 0}, {0, 0, -1}},
    };
    const auto scale = [&](const D3DXVECTOR3& v) { return D3DXVECTOR3(v.x * size.x / 2, v.y * size.y / 2, v.z * size.z / 2); };
    for (const auto& [normal, right, up] : faces) {
        const D3DXVECTOR3 middle = centre + scale(normal);
        const D3DXVECTOR3 corners[4] = {middle - scale(right) + scale(up), middle + scale(right) + scale(up),
                                        middle - scale(right) - scale(up), middle + scale(right) - scale(up)};
        Look flat = look;
        flat.fSag = 0;
        AddSheet(1, 1, corners, bones, flat);
    }
}

void Mesh::AddSheet(int nColumns, int nRows, const D3DXVECTOR3 pCorners[4], const Binding& bones, const Look& look)
{
    const size_t nFirstVertex = Vertices.size(), nFirstTriangle = Triangles.size();
    for (int nRow = 0; nRow <= nRows; ++nRow)
        for (int nColumn = 0; nColumn <= nColumns; ++nColumn) {
            const float u = float(nColumn) / float(nColumns), v = float(nRow) / float(nRows);
            const D3DXVECTOR3 top = pCorners[0] + (pCorners[1] - pCorners[0]) * u, bottom = pCorners[2] + (pCorners[3] - pCorners[2]) * u;
            D3DXVECTOR3 place = top + (bottom - top) * v;
            place.y -= look.fSag * std::sin(PI * u) * std::sin(PI * v);
            if (look.fRough > 0)
                place.y += 2 * look.fRough * GetBump(place);
            Vertices.push_back(
                {place, {0, 0, 0}, {look.UV[0] + (look.UV[2] - look.UV[0]) * u, look.UV[1] + (look.UV[3] - look.UV[1]) * v}, bones});
        }
    for (int nRow = 0; nRow < nRows; ++nRow)
        for (int nColumn = 0; nColumn < nColumns; ++nColumn) {
            const int a = int(nFirstVertex) + nRow * (nColumns + 1) + nColumn, nBelow = a + nColumns + 1;
            AddFace(a, a + 1, nBelow);
            AddFace(a + 1, nBelow + 1, nBelow);
        }
    SmoothNormals(nFirstVertex, nFirstTriangle, look.bFlat);
}

void Mesh::AddCards(int nCount, const D3DXVECTOR3& centre, const D3DXVECTOR3& radii, float fSize, bool bUpright, const Look& look)
{
    const int nSeed = int(centre.x * 3 + centre.y * 5 + centre.z * 7);
    std::vector<int> order(nCount);   // the outermost first: what they hide costs less
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return Random(a, 2, nSeed) > Random(b, 2, nSeed); });
    for (const int i : order) {
        const float fAround = 2 * PI * Random(i, 0, nSeed), up = bUpright ? 0 : 2 * Random(i, 1, nSeed) - 1;
        // More near the surface than inside, evenly on a floor.
        const float fOut = std::sqrt(Random(i, 2, nSeed)) * std::sqrt(1 - up * up), fTurn = PI * Random(i, 3, nSeed);
        const D3DXVECTOR3 place =
            centre + D3DXVECTOR3(radii.x * fOut * std::cos(fAround), radii.y * up, radii.z * fOut * std::sin(fAround));
        const float fHalf = fSize * (0.4f + 0.2f * Random(i, 4, nSeed)), fLean = bUpright ? 0 : 1.2f * (Random(i, 5, nSeed) - 0.5f);
        const float fShade =
            bUpright ? Random(i, 6, nSeed) : std::clamp(0.5f - 0.6f * up + 0.4f * (Random(i, 6, nSeed) - 0.5f), 0.0f, 0.999f);
        const float fWidth = (look.UV[2] - look.UV[0]) / CARD_PICTURES, fLeft = look.UV[0] + fWidth * std::floor(fShade * CARD_PICTURES);
        Look card = look;
        card.UV[0] = fLeft;
        card.UV[2] = fLeft + fWidth;
        for (const float fAngle : {fTurn, fTurn + PI / 2}) {
            const D3DXVECTOR3 right(fHalf * std::cos(fAngle), 0, fHalf * std::sin(fAngle));
            const D3DXVECTOR3 top(-fLean * right.z, fHalf * std::sqrt(1 - fLean * fLean / 2), fLean * right.x);
            const D3DXVECTOR3 middle = bUpright ? place + top : place;
            const D3DXVECTOR3 corners[4] = {middle - right + top, middle + right + top, middle - right - top, middle + right - top};
            AddSheet(1, 1, corners, {}, card);
        }
    }
}

void Mesh::TurnInsideOut()
{
    for (Vertex& vertex : Vertices)
        vertex.vNormal = -vertex.vNormal;
    for (size_t i = 0; i < Triangles.size(); i += 3)
        std::swap(Triangles[i + 1], Triangles[i + 2]);
}

void Mesh::Add(const Mesh& other)
{
    const int nFirst = int(Vertices.size());
    Vertices.insert(Vertices.end(), other.Vertices.begin(), other.Vertices.end());
    for (const int nIndex : other.Triangles)
        Triangles.push_back(nFirst + nIndex);
}

void Mesh::Move(const D3DXMATRIX& matrix)
{
    for (Vertex& vertex : Vertices) {
        D3DXVec3TransformCoord(&vertex.vPlace, &vertex.vPlace, &matrix);
        D3DXVec3TransformNormal(&vertex.vNormal, &vertex.vNormal, &matrix);
        vertex.vNormal = Normalize(vertex.vNormal);
    }
}

Mesh Mesh::GetMirrored() const
{
    Mesh mirrored = *this;
    for (Vertex& vertex : mirrored.Vertices) {
        vertex.vPlace.x = -vertex.vPlace.x;
        vertex.vNormal.x = -vertex.vNormal.x;
        vertex.Bones.First = SwapSides(vertex.Bones.First);
        vertex.Bones.Second = SwapSides(vertex.Bones.Second);
    }
    for (size_t i = 0; i < mirrored.Triangles.size(); i += 3)
        std::swap(mirrored.Triangles[i + 1], mirrored.Triangles[i + 2]);
    return mirrored;
}

TwStreamData Mesh::GetStream() const
{
    const Packed packed = Pack(Vertices);
    const std::vector<PackedVertex>& records = packed.Records;
    TwStreamData stream;
    stream.nVertexCount = int(records.size());
    stream.nLinkCount = packed.nLinks;
    const auto add = [&](int nType, int nUsage, int nStride, auto get) {
        std::vector<BYTE>& bytes = stream.Add(nType, nUsage, 0, nStride).Data;
        for (size_t i = 0; i < records.size(); ++i) {
            const auto value = get(records[i]);
            memcpy(&bytes[i * nStride], &value, nStride);
        }
    };
    using Record = PackedVertex;
    add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION, 12, [](const Record& r) { return r.vPlace; });
    add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL, 12, [](const Record& r) { return r.vNormal; });
    add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_TEXCOORD, 8, [](const Record& r) { return r.vUV; });
    if (packed.nLinks == 2)
        add(D3DDECLTYPE_FLOAT2, D3DDECLUSAGE_BLENDWEIGHT, 8, [](const Record& r) { return D3DXVECTOR2(r.fWeights[0], r.fWeights[1]); });
    if (packed.nLinks > 0) {
        add(D3DDECLTYPE_SHORT2, D3DDECLUSAGE_BLENDINDICES, 4, [](const Record& r) { return DWORD(r.nFirst) << 16 | r.nSecond; });
        stream.BoneNames = packed.Bones;
    }
    for (size_t i = 0; i < Triangles.size(); i += 3) {
        const int a = packed.Places[Triangles[i]], b = packed.Places[Triangles[i + 1]], c = packed.Places[Triangles[i + 2]];
        if (a != b && b != c && c != a)
            for (const int nIndex : {a, b, c})
                stream.Indices.push_back(WORD(nIndex));
    }
    stream.nPrimitiveCount = int(stream.Indices.size() / 3);
    return stream;
}
