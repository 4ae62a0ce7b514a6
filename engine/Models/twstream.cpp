/*
 * Keeps one sub-mesh's geometry in device buffers and moves it between there and system memory.
 * Load uploads one vertex buffer per element and a 16-bit index buffer. Later work on the numbers,
 * such as tangents, palettes, shadow volumes and copies for callers, reads them back through
 * GetData or CopyElement, and results meant for the device go up again. Positions in m_Elements
 * serve as stream numbers elsewhere, so elements are appended and not reordered. Bones need
 * binding after Load, and SetStreams or SetShadowStreams must come before the matching draw.
 */
#include "twstream.h"

#include <algorithm>
#include <cstring>

#include "3ddevice.h"
#include "twani.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmeshfile.h"
#include "twposetable.h"
#include "twshadowvolumemgr.h"
#include "wintext.h"

namespace {

// Bytes per shadow vertex, which must equal the size of the vertices that CTwShadowVolumeMgr puts
// in the buffers, since the device steps through them by this stride.
constexpr int RIGID_VOLUME_STRIDE = 24, SKINNED_VOLUME_STRIDE = 28;

// Locks the whole buffer, which is what offset 0 and size 0 ask for. The buffer must hold at least
// nBytes. If it is absent or the lock fails, nothing is copied and the caller is not told.
template <class Buffer>
void Fill(const TwComPtr<Buffer>& pBuffer, const void* pBytes, size_t nBytes)
{
    void* pData;
    if (pBuffer && SUCCEEDED(pBuffer->Lock(0, 0, &pData, 0))) {
        memcpy(pData, pBytes, nBytes);
        pBuffer->Unlock();
    }
}

// The reverse of Fill. After a failed lock the target keeps what it held, so the zero-filled
// vector in CopyElement stays zero.
template <class Buffer>
void ReadBack(const TwComPtr<Buffer>& pBuffer, void* pBytes, size_t nBytes)
{
    void* pData;
    if (pBuffer && SUCCEEDED(pBuffer->Lock(0, 0, &pData, 0))) {
        memcpy(pBytes, pData, nBytes);
        pBuffer->Unlock();
    }
}

// The caller owns the array and frees it with delete[]. 36 bytes give three D3DXVECTOR3; the byte
// count must be a multiple of the element size, because all bytes are copied. No bytes give an
// empty array, not null.
template <class T>
T* NewCopy(const std::vector<BYTE>& bytes)
{
    T* copy = new T[bytes.size() / sizeof(T)];
    memcpy(copy, bytes.data(), bytes.size());
    return copy;
}

}

// Does nothing on a stream that holds nothing. Vertex and primitive counts keep their old values;
// Reset replaces them.
void CTwStream::Release()
{
    if (!m_bAllocated)
        return;
    m_BoneNames.clear();
    m_BoneIndices.clear();
    m_nLinkCount = 0;
    m_Elements.clear();
    m_pIndexBuffer.reset();
    m_pShadowVertices.reset();
    m_pShadowIndices.reset();
    // Back to "not tried yet", so that BuildShadowVolume runs again for the next geometry.
    m_nShadowTriangles = 0;
    m_bAllocated = false;
}

// Must come before AddStream, which sizes each buffer by the vertex count set here. No buffer is
// made yet.
void CTwStream::Reset(int nVertexCount, int nPrimitiveCount)
{
    Release();
    m_nPrimitiveType = D3DPT_TRIANGLELIST;
    m_nVertexCount = nVertexCount;
    m_nPrimitiveCount = nPrimitiveCount;
}

// Appends an element whose buffer has no defined content until it is filled. Growing m_Elements
// can move its entries, so pointers from GetStreamElement do not outlive this call.
void CTwStream::AddStream(int nType, int nUsage, int nUsageIndex, int nStride)
{
    m_bAllocated = true;
    Element& element = m_Elements.emplace_back(Element{nType, nUsage, nUsageIndex, nStride, nullptr});
    // Direct3D refuses a buffer of zero bytes, hence room for at least one vertex: stride 12 gives
    // 1200 bytes for 100 vertices and 12 for none. The managed pool allows the buffer to be locked
    // for reading later.
    Kernel().CreateVertexBuffer(UINT(std::max(m_nVertexCount, 1) * nStride), 0, 0, D3DPOOL_MANAGED, TwReceive(element.pBuffer));
}

void CTwStream::Load(const TwStreamData& data)
{
    Reset(data.nVertexCount, data.nPrimitiveCount);
    // Set here as well as in AddStream, so that data without elements still counts as loaded and
    // Release frees the index buffer.
    m_bAllocated = true;
    m_nPrimitiveType = data.nPrimitiveType;
    m_nLinkCount = data.nLinkCount;
    for (const TwVertexElement& element : data.Elements) {
        AddStream(element.nType, element.nUsage, element.nUsageIndex, element.nStride);
        Fill(m_Elements.back().pBuffer, element.Data.data(), element.Data.size());
    }
    const size_t nBytes = 2 * data.Indices.size();
    // Two bytes per index, and room for one index even when there are none, for the same reason as
    // in AddStream.
    Kernel().CreateIndexBuffer(UINT(std::max<size_t>(nBytes, 2)), 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, TwReceive(m_pIndexBuffer));
    Fill(m_pIndexBuffer, data.Indices.data(), nBytes);
    m_BoneNames = data.BoneNames;
    // One entry per name, unbound. Whoever already knows the indices, as CopyToLOD and
    // SplitBonePalettes do, must set them after Load.
    m_BoneIndices.assign(m_BoneNames.size(), -1);
}

// Elements come out in the order of m_Elements, which GenerateTangents relies on. The shadow
// volume and the bone binding are not part of the data.
TwStreamData CTwStream::GetData() const
{
    TwStreamData data;
    data.nPrimitiveType = m_nPrimitiveType;
    data.nVertexCount = m_nVertexCount;
    data.nPrimitiveCount = m_nPrimitiveCount;
    data.nLinkCount = m_nLinkCount;
    for (const Element& element : m_Elements) {
        std::vector<BYTE>& bytes = data.Add(element.nType, element.nUsage, element.nUsageIndex, element.nStride).Data;
        ReadBack(element.pBuffer, bytes.data(), bytes.size());
    }
    // A strip of n triangles has n + 2 indices, a list 3n: 10 triangles take 12 or 30. Types other
    // than a strip are counted as lists.
    data.Indices.resize(m_nPrimitiveType == D3DPT_TRIANGLESTRIP ? m_nPrimitiveCount + 2 : m_nPrimitiveCount * 3);
    ReadBack(m_pIndexBuffer, data.Indices.data(), 2 * data.Indices.size());
    data.BoneNames = m_BoneNames;
    return data;
}

// Copies by way of system memory, so both streams have buffers of their own. The target must be
// empty and the source loaded.
void CTwStream::CopyToLOD(const CTwStream* pSource)
{
    if (!TwAssert(!m_bAllocated, "m_bAllocated==false : 내용이 이미 기록 되어 있습니다") ||
        !TwAssert(pSource->m_bAllocated, "pLODStream->m_bAllocated : 할당 되지 않은 스트림 복사 요청 입니다"))
        return;
    Load(pSource->GetData());
    // Load has just set these to -1; the copy takes over the binding of its source.
    m_BoneIndices = pSource->m_BoneIndices;
}

bool CTwStream::GenerateTangents(int nUsage)
{
    if (nUsage != D3DDECLUSAGE_TANGENT && nUsage != D3DDECLUSAGE_BINORMAL)
        return false;
    // An existing tangent answers a request for the binormal too, so repeated calls add nothing
    // twice.
    if (FindStream(D3DDECLUSAGE_TANGENT, 0) != -1)
        return true;
    TwStreamData data = GetData();
    if (!data.GenerateTangents())
        return false;
    // The first entries of the data mirror m_Elements, so the new ones begin at the old size. They
    // go to the end, and stream maps made earlier stay valid.
    for (size_t i = m_Elements.size(); i < data.Elements.size(); ++i) {
        const TwVertexElement& element = data.Elements[i];
        AddStream(element.nType, element.nUsage, element.nUsageIndex, element.nStride);
        Fill(m_Elements.back().pBuffer, element.Data.data(), element.Data.size());
    }
    return true;
}

std::vector<std::unique_ptr<CTwStream>> CTwStream::SplitBonePalettes(int nMaxBones) const
{
    std::vector<std::unique_ptr<CTwStream>> list;
    for (const TwPaletteData& palette : TwSplitBonePalettes(GetData(), nMaxBones)) {
        list.push_back(std::make_unique<CTwStream>());
        list.back()->Load(palette.Stream);
        // Replaces the unbound entries that Load made, so each part arrives with its own bone
        // list.
        list.back()->m_BoneIndices = palette.Bones;
    }
    return list;
}

// Lookups and copies

int CTwStream::FindStream(int nUsage, int nUsageIndex) const
{
    for (size_t i = 0; i < m_Elements.size(); ++i)
        if (m_Elements[i].nUsage == nUsage && m_Elements[i].nUsageIndex == nUsageIndex)
            return int(i);
    return -1;
}

int CTwStream::CountStreams(int nUsage) const
{
    return int(std::count_if(m_Elements.begin(), m_Elements.end(), [=](const Element& element) { return element.nUsage == nUsage; }));
}

// The pointer leads into m_Elements and is good until the next AddStream or Release.
const CTwStream::Element* CTwStream::GetStreamElement(int nUsage) const
{
    const int nElement = FindStream(nUsage, 0);
    return nElement == -1 ? nullptr : &m_Elements[nElement];
}

// When the element is absent, both outputs are left as they were.
bool CTwStream::GetVertexBuffer(int nUsage, IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices) const
{
    const Element* pElement = GetStreamElement(nUsage);
    if (!pElement)
        return false;
    *ppVertices = pElement->pBuffer.get();
    *ppIndices = m_pIndexBuffer.get();
    return true;
}

// An absent element gives an empty vector, which callers use as their test.
std::vector<BYTE> CTwStream::CopyElement(int nUsage) const
{
    const Element* pElement = GetStreamElement(nUsage);
    std::vector<BYTE> bytes(pElement ? size_t(m_nVertexCount) * pElement->nStride : 0);
    if (pElement)
        ReadBack(pElement->pBuffer, bytes.data(), bytes.size());
    return bytes;
}

void CTwStream::GetPositions(D3DXVECTOR3** ppPositions, int* pCount) const
{
    *ppPositions = NewCopy<D3DXVECTOR3>(CopyElement(D3DDECLUSAGE_POSITION));
    *pCount = m_nVertexCount;
}

void CTwStream::GetStreamBuffer(D3DXVECTOR3** ppPositions, WORD** ppFaces, int* pVertexCount, int* pFaceCount) const
{
    if (m_nPrimitiveType == D3DPT_TRIANGLESTRIP)
        TwDebugPrint("GetStreamBuffer를 스트립으로 사용하면 느리다\n");
    GetPositions(ppPositions, pVertexCount);
    // GetTriangles turns strips into separate triangles, so the caller gets three indices per face
    // whatever the primitive type. GetData reads back the whole stream for this, not just the
    // indices.
    const std::vector<WORD> triangles = GetData().GetTriangles();
    *ppFaces = new WORD[triangles.size()];
    std::copy(triangles.begin(), triangles.end(), *ppFaces);
    *pFaceCount = int(triangles.size() / 3);
}

void CTwStream::GetVertexData(D3DXVECTOR3** ppPositions, D3DXVECTOR3** ppNormals, int** ppBlendData, int* pCount) const
{
    *pCount = m_nVertexCount;
    TwAssert(GetStreamElement(D3DDECLUSAGE_POSITION), "nPosIdx!=-1 : 해당 데이타 영역이 없습니다");
    TwAssert(GetStreamElement(D3DDECLUSAGE_NORMAL), "nNorIndex!=-1 : 해당 데이타 영역이 없습니다");
    if (ppPositions)
        *ppPositions = NewCopy<D3DXVECTOR3>(CopyElement(D3DDECLUSAGE_POSITION));
    if (ppNormals)
        *ppNormals = NewCopy<D3DXVECTOR3>(CopyElement(D3DDECLUSAGE_NORMAL));
    if (!ppBlendData)
        return;
    // The blend data goes out as one int per vertex, so a stride other than 4 bytes yields null,
    // as does a stream without the element.
    const Element* pBlend = GetStreamElement(D3DDECLUSAGE_BLENDINDICES);
    *ppBlendData = pBlend && TwAssert(pBlend->nStride == sizeof(int), "sizeof(int)==nBlendStride : 메모리 사이즈가 다릅니다")
                       ? NewCopy<int>(CopyElement(D3DDECLUSAGE_BLENDINDICES))
                       : nullptr;
}

// Reads back all positions to get one; without positions the result is the origin.
void CTwStream::GetFirstPosition(D3DXVECTOR3* pOut) const
{
    const std::vector<BYTE> bytes = CopyElement(D3DDECLUSAGE_POSITION);
    *pOut = bytes.empty() ? D3DXVECTOR3(0, 0, 0) : *reinterpret_cast<const D3DXVECTOR3*>(bytes.data());
}

void CTwStream::ExtendBox(D3DXVECTOR3* pMin, D3DXVECTOR3* pMax) const
{
    const std::vector<BYTE> bytes = CopyElement(D3DDECLUSAGE_POSITION);
    const auto* pPosition = reinterpret_cast<const float*>(bytes.data());
    // Floats run x, y, z, so i % 3 is the axis: i = 4 is the y of the second vertex. The box only
    // grows, so the caller must give it a start; without positions it stays as it is.
    for (size_t i = 0; i < bytes.size() / sizeof(float); ++i) {
        float &fLow = (*pMin)[i % 3], &fHigh = (*pMax)[i % 3];
        fLow = std::min(fLow, pPosition[i]);
        fHigh = std::max(fHigh, pPosition[i]);
    }
}

void CTwStream::ReplaceBoneIndex(int nOld, int nNew)
{
    std::vector<BYTE> bytes = CopyElement(D3DDECLUSAGE_BLENDINDICES);
    if (bytes.empty())
        return;
    auto* pFirst = reinterpret_cast<WORD*>(bytes.data());
    // Compares 16-bit words, so both halves of a 4-byte entry are candidates. This changes the
    // numbers in the vertices; m_BoneIndices is not touched.
    std::replace(pFirst, pFirst + bytes.size() / 2, WORD(nOld), WORD(nNew));
    Fill(GetStreamElement(D3DDECLUSAGE_BLENDINDICES)->pBuffer, bytes.data(), bytes.size());
}

// Drawing

void CTwStream::SetStreams(C3DDevice* pDevice, int nCount, const int* pStreamMap) const
{
    // Input i goes to device stream i, the numbering that CTwSubMesh::BuildVertexDeclarations
    // writes into the declaration. The map needs nCount entries.
    for (int i = 0; i < nCount; ++i) {
        // Unbinds the slot, or the buffer of an earlier draw would remain there.
        if (pStreamMap[i] == -1)
            pDevice->SetStreamSourceStride(i, nullptr, 0);
        else
            pDevice->SetStreamSourceStride(i, m_Elements[pStreamMap[i]].pBuffer.get(), m_Elements[pStreamMap[i]].nStride);
    }
    pDevice->SetIndices(m_pIndexBuffer.get());
}

void CTwStream::Draw(C3DDevice* pDevice) const
{
    pDevice->DrawIndexedPrimitive(D3DPRIMITIVETYPE(m_nPrimitiveType), m_nVertexCount, m_nPrimitiveCount, 0, 0);
}

void CTwStream::DrawPoints(C3DDevice* pDevice) const { pDevice->DrawPrimitive(D3DPT_POINTLIST, 0, m_nVertexCount); }

// Binds nothing while the volume is unbuilt (0) or impossible (-1); DrawShadowVolume makes the
// same test, so the pair stays in step.
void CTwStream::SetShadowStreams(C3DDevice* pDevice) const
{
    if (m_nShadowTriangles <= 0)
        return;
    pDevice->SetStreamSourceStride(0, m_pShadowVertices.get(), m_nLinkCount ? SKINNED_VOLUME_STRIDE : RIGID_VOLUME_STRIDE);
    pDevice->SetIndices(m_pShadowIndices.get());
}

void CTwStream::DrawShadowVolume(C3DDevice* pDevice) const
{
    if (m_nShadowTriangles > 0)
        pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, m_nShadowTriangles, 0, 0);
}

bool CTwStream::BuildShadowVolume()
{
    // 0 means not tried, a positive count built, -1 failed. Both outcomes end here at the next
    // call, so the costly read-back is not repeated.
    if (m_nShadowTriangles != 0)
        return false;
    const TwStreamData data = GetData();
    const std::vector<WORD> triangles = data.GetTriangles();
    const TwVertexElement* pPositions = data.Find(D3DDECLUSAGE_POSITION);
    const TwVertexElement* pBones = data.Find(D3DDECLUSAGE_BLENDINDICES);
    const auto* pPosition = pPositions ? reinterpret_cast<const D3DXVECTOR3*>(pPositions->Data.data()) : nullptr;
    const int nFaces = int(triangles.size() / 3);
    bool bBuilt = false;
    if (pPosition && m_nLinkCount == 0) {
        bBuilt = CTwShadowVolumeMgr::BuildShadowVolume(pPosition, triangles.data(), m_nVertexCount, nFaces, TwReceive(m_pShadowVertices),
                                                       TwReceive(m_pShadowIndices), &m_nShadowTriangles);
    } else if (pPosition && pBones) {
        std::vector<CTwShadowVolumeMgr::SkinnedVertex> vertices(m_nVertexCount);
        const auto* pWords = reinterpret_cast<const WORD*>(pBones->Data.data());
        // A vertex takes nStride / 2 words, and its second word is used: with stride 4, vertex 3
        // reads word 3 * 4 / 2 + 1 = 7.
        for (int i = 0; i < m_nVertexCount; ++i)
            vertices[i] = {pPosition[i], {0, 0, 0}, pWords[i * pBones->nStride / 2 + 1]};
        bBuilt =
            CTwShadowVolumeMgr::BuildSkinnedShadowVolume(vertices.data(), triangles.data(), m_nVertexCount, nFaces,
                                                         TwReceive(m_pShadowVertices), TwReceive(m_pShadowIndices), &m_nShadowTriangles);
    }
    // Also reached without positions, or when a skinned stream has no blend indices.
    if (!bBuilt)
        m_nShadowTriangles = -1;
    return bBuilt;
}

// Bones

const char* CTwStream::GetBoneName(int i) const { return i >= 0 && i < int(m_BoneNames.size()) ? m_BoneNames[i].c_str() : nullptr; }

// pAni must not be null. The loop needs an entry in m_BoneIndices for each name, as Load provides.
void CTwStream::BindAni(const CTwAni* pAni)
{
    for (size_t i = 0; i < m_BoneNames.size(); ++i)
        m_BoneIndices[i] = pAni->FindBone(m_BoneNames[i].c_str());
}

// The position in names becomes the index into the matrices given to ComputeBoneMatrices. Case is
// ignored, the first of equal names wins, and an unknown name gets -1.
void CTwStream::BindBoneNames(const std::vector<std::string>& names)
{
    for (size_t i = 0; i < m_BoneNames.size(); ++i) {
        const auto isSame = [&](const std::string& name) { return _stricmp(name.c_str(), m_BoneNames[i].c_str()) == 0; };
        const auto found = std::find_if(names.begin(), names.end(), isSame);
        m_BoneIndices[i] = found == names.end() ? -1 : int(found - names.begin());
    }
}

void CTwStream::ComputeBoneMatrices(const D3DXMATRIX& M, const D3DXMATRIX* pBones) const
{
    D3DXMATRIX* pOut = GetBoneMatrixBuffer();
    // The output has MAX_BONES places and no check is made here, so a stream must not have more
    // bones than that. Without pBones the whole model moves rigidly with M.
    if (pBones)
        TwMultiplyBones(pOut, pBones, m_BoneIndices, M);
    else
        std::fill_n(pOut, m_BoneIndices.size(), M);
}

// One array shared by all streams: the next ComputeBoneMatrices overwrites it, so the matrices
// must be used before another stream computes its own.
D3DXMATRIX* CTwStream::GetBoneMatrixBuffer()
{
    static D3DXMATRIX matrices[MAX_BONES];
    return matrices;
}
