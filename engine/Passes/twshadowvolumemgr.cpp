#include "twshadowvolumemgr.h"
#include "3ddevice.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twshadowmgr.h"
#include <algorithm>
#include <cstring>
#include <vector>

namespace {

constexpr float MAX_DISTANCE = 6000;
constexpr int QUAD_TECHNIQUE = 3;
constexpr float BEHIND_SURFACE = 2e-6f;   // depth by which lit faces of a volume lie below those of the model

struct RenderState
{
    D3DRENDERSTATETYPE state;
    DWORD nValue;
};

void SetStates(C3DDevice* pDevice, std::initializer_list<RenderState> states)
{
    for (const RenderState& entry : states)
        pDevice->SetRenderState(entry.state, entry.nValue);
}

DWORD FloatToBits(float f)
{
    DWORD nBits;
    memcpy(&nBits, &f, sizeof nBits);
    return nBits;
}

struct VolumeVertex
{
    D3DXVECTOR3 vPosition;
    D3DXVECTOR3 vNormal;
    int nBone;   // written for skinned volumes alone
};

/// An edge of the volume: the two vertices of a face between which it lies.
struct VolumeEdge
{
    int n0 = -1, n1 = -1;
    bool IsSet() const { return n0 >= 0; }
};

/// An edge that waits for its second face.
struct OpenEdge
{
    int a, b;   // welded source vertices
    VolumeEdge first, second;
};

/// Gives each vertex every face corner a vertex of its own and closes the gaps along the edges with quads, so that a vertex
/// shader can pull the faces apart.
class VolumeBuilder
{
public:
    VolumeBuilder(const D3DXVECTOR3* pPositions, const int* pBones, size_t nStride, int nVertices)
        : m_pPositions(reinterpret_cast<const BYTE*>(pPositions)), m_pBones(reinterpret_cast<const BYTE*>(pBones)), m_nStride(nStride)
    {
        Weld(nVertices);
    }

    bool Build(const WORD* pFaces, int nFaces);
    bool CreateBuffers(IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices, int* pTriangles) const;

private:
    const D3DXVECTOR3& GetPosition(int i) const { return *reinterpret_cast<const D3DXVECTOR3*>(m_pPositions + i * m_nStride); }
    int GetBone(int i) const { return m_pBones ? *reinterpret_cast<const int*>(m_pBones + i * m_nStride) : 0; }

    void Weld(int nVertices);
    void AddFace(const WORD* pFace);
    void AddEdge(int a, int b, const VolumeEdge& edge);
    void AddTriangle(int n0, int n1, int n2) { m_Indices.insert(m_Indices.end(), {n0, n1, n2}); }
    void AddQuad(const VolumeEdge& first, const VolumeEdge& second);
    void CloseOpenEdges();
    void JoinNeighbours(OpenEdge& edge, OpenEdge& other);

    const BYTE* m_pPositions;
    const BYTE* m_pBones;
    size_t m_nStride;
    std::vector<int> m_Representatives;   // one vertex for all at the same place
    std::vector<VolumeVertex> m_Vertices;
    std::vector<int> m_Indices;
    std::vector<OpenEdge> m_OpenEdges;
};

void VolumeBuilder::Weld(int nVertices)
{
    struct Record
    {
        D3DXVECTOR3 vPosition;
        int nKey;
        int nVertex;
    };
    std::vector<Record> records(nVertices, {{0, 0, 0}, 0, 0});
    for (int i = 0; i < nVertices; ++i)
        records[i] = {GetPosition(i), GetBone(i), i};
    const size_t nKeyBytes = offsetof(Record, nVertex);
    std::sort(records.begin(), records.end(), [&](const Record& a, const Record& b) {
        const int nOrder = memcmp(&a, &b, nKeyBytes);
        return nOrder ? nOrder < 0 : a.nVertex < b.nVertex;
    });
    m_Representatives.resize(nVertices);
    for (int i = 0; i < nVertices; ++i) {
        const Record& record = records[i];
        int nRepresentative = record.nVertex;
        if (i > 0) {
            const D3DXVECTOR3 gap = record.vPosition - records[i - 1].vPosition;
            if (record.nKey == records[i - 1].nKey && D3DXVec3LengthSq(&gap) <= 0.01f)
                nRepresentative = m_Representatives[records[i - 1].nVertex];
        }
        m_Representatives[record.nVertex] = nRepresentative;
    }
}

void VolumeBuilder::AddQuad(const VolumeEdge& first, const VolumeEdge& second)
{
    AddTriangle(first.n1, first.n0, second.n0);
    AddTriangle(second.n1, second.n0, first.n0);
}

void VolumeBuilder::AddEdge(int a, int b, const VolumeEdge& edge)
{
    const auto found =
        std::find_if(m_OpenEdges.begin(), m_OpenEdges.end(), [&](const OpenEdge& open) { return open.a == b && open.b == a; });
    if (found == m_OpenEdges.end()) {
        m_OpenEdges.push_back({a, b, edge, {}});
        return;
    }
    AddQuad(found->first, edge);
    *found = m_OpenEdges.back();
    m_OpenEdges.pop_back();
}

void VolumeBuilder::AddFace(const WORD* pFace)
{
    const int nFirst = int(m_Vertices.size());
    const D3DXVECTOR3 along0 = GetPosition(pFace[1]) - GetPosition(pFace[0]), along1 = GetPosition(pFace[2]) - GetPosition(pFace[1]);
    D3DXVECTOR3 normal;
    D3DXVec3Normalize(&normal, D3DXVec3Cross(&normal, &along0, &along1));
    for (int i = 0; i < 3; ++i)
        m_Vertices.push_back({GetPosition(pFace[i]), normal, GetBone(pFace[i])});
    AddTriangle(nFirst, nFirst + 1, nFirst + 2);
    for (int i = 0; i < 3; ++i) {
        const int nNext = (i + 1) % 3;
        AddEdge(m_Representatives[pFace[i]], m_Representatives[pFace[nNext]], {nFirst + i, nFirst + nNext});
    }
}

/// Fills the corner between two open edges that meet in one vertex; what is left open of both goes on as one edge.
void VolumeBuilder::JoinNeighbours(OpenEdge& edge, OpenEdge& other)
{
    const bool bFollows = other.a == edge.b;
    const VolumeEdge before = bFollows ? edge.first : other.first, after = bFollows ? other.first : edge.first;
    const int m = int(m_Vertices.size());
    VolumeVertex corners[] = {m_Vertices[after.n1], m_Vertices[before.n1], m_Vertices[before.n0]};
    D3DXVECTOR3 along0 = corners[1].vPosition - corners[0].vPosition, along1 = corners[2].vPosition - corners[1].vPosition, normal;
    D3DXVec3Cross(&normal, D3DXVec3Normalize(&along0, &along0), D3DXVec3Normalize(&along1, &along1));
    for (VolumeVertex& corner : corners) {
        corner.vNormal = normal;
        m_Vertices.push_back(corner);
    }
    AddTriangle(m, m + 1, m + 2);
    AddTriangle(before.n1, before.n0, m + 1);
    AddTriangle(m + 2, m + 1, before.n0);
    AddTriangle(after.n1, after.n0, m);
    AddTriangle(m + 1, m, after.n0);
    if (bFollows)
        other.a = edge.a;
    else
        other.b = edge.b;
    other.first = {m + 2, m};
}

void VolumeBuilder::CloseOpenEdges()
{
    for (size_t i = 0; i < m_OpenEdges.size(); ++i) {
        OpenEdge& edge = m_OpenEdges[i];
        if (edge.second.IsSet()) {
            AddQuad(edge.first, edge.second);
            continue;
        }
        for (size_t j = i + 1; j < m_OpenEdges.size(); ++j) {
            OpenEdge& other = m_OpenEdges[j];
            if (other.second.IsSet())
                continue;
            const bool bStart = other.a == edge.b, bEnd = other.b == edge.a;
            if (bStart && bEnd)
                other.second = edge.first;
            else if (bStart || bEnd)
                JoinNeighbours(edge, other);
            else
                continue;
            break;
        }
    }
}

bool VolumeBuilder::Build(const WORD* pFaces, int nFaces)
{
    for (int i = 0; i < nFaces * 3; ++i)
        if (pFaces[i] >= m_Representatives.size())
            return false;
    for (int i = 0; i < nFaces; ++i)
        AddFace(pFaces + i * 3);
    CloseOpenEdges();
    const size_t nMost = 65535;
    return nFaces > 0 && m_Vertices.size() <= nMost;
}

bool VolumeBuilder::CreateBuffers(IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices, int* pTriangles) const
{
    CTwKernel& kernel = Kernel();
    const size_t nVertexBytes = m_pBones ? sizeof(VolumeVertex) : offsetof(VolumeVertex, nBone);
    void* pMemory = nullptr;
    if (FAILED(kernel.CreateVertexBuffer(UINT(m_Vertices.size() * nVertexBytes), D3DUSAGE_WRITEONLY, 0, D3DPOOL_DEFAULT, ppVertices)))
        return false;
    if (FAILED(kernel.CreateIndexBuffer(UINT(m_Indices.size() * sizeof(WORD)), 0, D3DFMT_INDEX16, D3DPOOL_DEFAULT, ppIndices))) {
        (*ppVertices)->Release();
        *ppVertices = nullptr;
        return false;
    }
    (*ppVertices)->Lock(0, 0, &pMemory, 0);
    for (size_t i = 0; i < m_Vertices.size(); ++i)
        memcpy(static_cast<BYTE*>(pMemory) + i * nVertexBytes, &m_Vertices[i], nVertexBytes);
    (*ppVertices)->Unlock();
    (*ppIndices)->Lock(0, 0, &pMemory, 0);
    std::copy(m_Indices.begin(), m_Indices.end(), static_cast<WORD*>(pMemory));
    (*ppIndices)->Unlock();
    *pTriangles = int(m_Indices.size() / 3);
    return true;
}

}

CTwShadowVolumeMgr::~CTwShadowVolumeMgr()
{
    CTwKernel& kernel = Kernel();
    kernel.ReleaseMaterial(m_nMaterial);
    for (const int nDeclaration : m_nDeclarations)
        kernel.ReleaseVertexDeclaration(nDeclaration);
    kernel.ReleaseVertexDeclaration(m_nQuadDeclaration);
}

int CTwShadowVolumeMgr::Create()
{
    const D3DVERTEXELEMENT9 position = {0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0};
    const D3DVERTEXELEMENT9 normal = {0, 12, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0};
    const D3DVERTEXELEMENT9 bone = {0, 24, D3DDECLTYPE_SHORT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_BLENDINDICES, 0};
    const D3DVERTEXELEMENT9 rigid[] = {position, normal, D3DDECL_END()};
    const D3DVERTEXELEMENT9 skinned[] = {position, normal, bone, D3DDECL_END()};
    const D3DVERTEXELEMENT9 quad[] = {position, D3DDECL_END()};
    if (m_nMaterial == -1)
        m_nMaterial = CTwMaterial::LoadFromDataFolder("ShadowVolume.fx", true);
    CTwKernel& kernel = Kernel();
    m_nDeclarations[0] = kernel.CreateVertexDeclaration(rigid);
    m_nDeclarations[1] = kernel.CreateVertexDeclaration(skinned);
    m_nDeclarations[2] = kernel.CreateVertexDeclaration(skinned);
    m_nQuadDeclaration = kernel.CreateVertexDeclaration(quad);
    return m_nQuadDeclaration;
}

CTwMaterial* CTwShadowVolumeMgr::GetShadowMaterial() const { return m_nMaterial == -1 ? nullptr : Kernel().GetMaterial(m_nMaterial); }

void CTwShadowVolumeMgr::SetVertexDeclaration(int nTechnique) { Kernel().SetVertexDeclaration(m_nDeclarations[std::min(nTechnique, 2)]); }

void CTwShadowVolumeMgr::BeginStencil(C3DDevice* pDevice)
{
    SetStates(pDevice, {{D3DRS_ZWRITEENABLE, FALSE},
                        {D3DRS_ZFUNC, D3DCMP_LESS},
                        {D3DRS_COLORWRITEENABLE, 0},
                        {D3DRS_STENCILENABLE, TRUE},
                        {D3DRS_TWOSIDEDSTENCILMODE, TRUE},
                        {D3DRS_STENCILMASK, ~0u},
                        {D3DRS_STENCILWRITEMASK, ~0u},
                        {D3DRS_STENCILREF, 1},
                        {D3DRS_STENCILFUNC, D3DCMP_ALWAYS},
                        {D3DRS_CCW_STENCILFUNC, D3DCMP_ALWAYS},
                        {D3DRS_STENCILPASS, D3DSTENCILOP_KEEP},
                        {D3DRS_STENCILZFAIL, D3DSTENCILOP_DECR},
                        {D3DRS_STENCILFAIL, D3DSTENCILOP_KEEP},
                        {D3DRS_CCW_STENCILPASS, D3DSTENCILOP_KEEP},
                        {D3DRS_CCW_STENCILZFAIL, D3DSTENCILOP_INCR},
                        {D3DRS_CCW_STENCILFAIL, D3DSTENCILOP_KEEP},
                        {D3DRS_CULLMODE, D3DCULL_NONE},
                        {D3DRS_DEPTHBIAS, FloatToBits(BEHIND_SURFACE)}});
}

void CTwShadowVolumeMgr::EndStencil(C3DDevice* pDevice)
{
    SetStates(pDevice, {{D3DRS_FILLMODE, D3DFILL_SOLID},
                        {D3DRS_STENCILENABLE, FALSE},
                        {D3DRS_TWOSIDEDSTENCILMODE, FALSE},
                        {D3DRS_CULLMODE, D3DCULL_CCW},
                        {D3DRS_COLORWRITEENABLE, 15},
                        {D3DRS_ZWRITEENABLE, TRUE},
                        {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
                        {D3DRS_SLOPESCALEDEPTHBIAS, 0},
                        {D3DRS_DEPTHBIAS, 0}});
}

void CTwShadowVolumeMgr::Render(C3DDevice* pDevice)
{
    CTwKernel& kernel = Kernel();
    CTwMaterial* pMaterial = GetShadowMaterial();
    if (!pMaterial)
        return;
    if (kernel.GetShadowMgr())
        kernel.GetShadowMgr()->UpdateLight();   // the shadow map does it, too, but only on a terrain
    int nDrawn = 0;
    for (const int nObject : kernel.GetActiveCamera()->GetShadowList()) {
        CTwObject* pObject = kernel.GetObject(nObject);
        if (!pObject || pObject->GetShadowType() != 2 || pObject->GetCameraDistance() > MAX_DISTANCE)
            continue;
        pObject->PreRenderShadowVolume(pDevice);
        pObject->RenderShadowVolume(pDevice);
        pObject->PostRender(pDevice);
        ++nDrawn;
    }
    if (nDrawn == 0)
        return;

    static const D3DXVECTOR3 quad[] = {{-1, 1, 0}, {1, 1, 0}, {-1, -1, 0}, {1, -1, 0}};
    {
        const CTwMaterialPass pass(*pMaterial, QUAD_TECHNIQUE);
        kernel.SetVertexDeclaration(m_nQuadDeclaration);
        SetStates(pDevice, {{D3DRS_STENCILENABLE, TRUE},
                            {D3DRS_STENCILREF, 0},
                            {D3DRS_STENCILFUNC, D3DCMP_NOTEQUAL},
                            {D3DRS_STENCILZFAIL, D3DSTENCILOP_KEEP},
                            {D3DRS_STENCILFAIL, D3DSTENCILOP_KEEP},
                            {D3DRS_STENCILPASS, D3DSTENCILOP_KEEP},
                            {D3DRS_ALPHABLENDENABLE, TRUE},
                            {D3DRS_ALPHATESTENABLE, TRUE},
                            {D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL},
                            {D3DRS_ALPHAREF, 1},
                            {D3DRS_SRCBLEND, D3DBLEND_SRCALPHA},
                            {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA},
                            {D3DRS_ZWRITEENABLE, FALSE},
                            {D3DRS_ZENABLE, D3DZB_FALSE}});
        pMaterial->CommitChanges();
        pDevice->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, quad, sizeof quad[0]);
    }
    SetStates(pDevice, {{D3DRS_ZENABLE, D3DZB_TRUE},
                        {D3DRS_ZWRITEENABLE, TRUE},
                        {D3DRS_STENCILENABLE, FALSE},
                        {D3DRS_ALPHABLENDENABLE, FALSE},
                        {D3DRS_ALPHATESTENABLE, TRUE},
                        {D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL},
                        {D3DRS_ALPHAREF, DWORD(pDevice->GetAlphaRef())}});
}

static bool BuildVolume(VolumeBuilder builder, const WORD* pFaces, int nFaces, IDirect3DVertexBuffer9** ppVertices,
                        IDirect3DIndexBuffer9** ppIndices, int* pTriangles)
{
    return builder.Build(pFaces, nFaces) && builder.CreateBuffers(ppVertices, ppIndices, pTriangles);
}

bool CTwShadowVolumeMgr::BuildShadowVolume(const D3DXVECTOR3* pPositions, const WORD* pFaces, int nVertices, int nFaces,
                                           IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices, int* pTriangles)
{
    return BuildVolume(VolumeBuilder(pPositions, nullptr, sizeof(D3DXVECTOR3), nVertices), pFaces, nFaces, ppVertices, ppIndices,
                       pTriangles);
}

bool CTwShadowVolumeMgr::BuildSkinnedShadowVolume(const SkinnedVertex* pVertices, const WORD* pFaces, int nVertices, int nFaces,
                                                  IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices, int* pTriangles)
{
    return BuildVolume(VolumeBuilder(&pVertices->vPosition, &pVertices->nBone, sizeof(SkinnedVertex), nVertices), pFaces, nFaces,
                       ppVertices, ppIndices, pTriangles);
}
