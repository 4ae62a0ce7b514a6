#pragma once
#include <memory>
#include <string>
#include <vector>
#include "d3d9.h"
#include "d3dx9math.h"
#include "twcomptr.h"

class C3DDevice;
class CTwAni;
struct TwStreamData;

/// The geometry of one sub-mesh at one level of detail on the device: a vertex buffer for each kind of value and an index
/// buffer. A skinned stream also knows the bones that its vertices name.
class CTwStream
{
public:
    struct Element
    {
        int nType;    // D3DDECLTYPE
        int nUsage;   // D3DDECLUSAGE
        int nUsageIndex;
        int nStride;
        TwComPtr<IDirect3DVertexBuffer9> pBuffer;
    };

    CTwStream() = default;
    CTwStream(const CTwStream&) = delete;
    CTwStream& operator=(const CTwStream&) = delete;

    void Release();
    void Reset(int nVertexCount, int nPrimitiveCount);
    void Load(const TwStreamData& data);
    /// Reads vertices and indices back from the device.
    TwStreamData GetData() const;
    void CopyToLOD(const CTwStream* pSource);
    void AddStream(int nType, int nUsage, int nUsageIndex, int nStride);
    bool GenerateTangents(int nUsage);
    /// Parts with at most so many bones each, with the same elements as this stream; none when it cannot be cut.
    std::vector<std::unique_ptr<CTwStream>> SplitBonePalettes(int nMaxBones) const;

    int FindStream(int nUsage, int nUsageIndex) const;   // -1 when absent
    int CountStreams(int nUsage) const;
    const Element* GetStreamElement(int nUsage) const;   // usage index 0; null when absent
    const std::vector<Element>& GetElements() const { return m_Elements; }
    bool GetVertexBuffer(int nUsage, IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices) const;
    int GetVertexCount() const { return m_nVertexCount; }
    int GetPrimitiveCount() const { return m_nPrimitiveCount; }
    int GetPrimitiveType() const { return m_nPrimitiveType; }
    int GetTechnique() const { return m_nLinkCount; }   // bones per vertex

    // Copies in new arrays, which the caller frees with delete[].
    void GetPositions(D3DXVECTOR3** ppPositions, int* pCount) const;
    void GetStreamBuffer(D3DXVECTOR3** ppPositions, WORD** ppFaces, int* pVertexCount, int* pFaceCount) const;
    /// Null pointers leave a part out; rigid streams have no blend data.
    void GetVertexData(D3DXVECTOR3** ppPositions, D3DXVECTOR3** ppNormals, int** ppBlendData, int* pCount) const;

    void GetFirstPosition(D3DXVECTOR3* pOut) const;
    void ExtendBox(D3DXVECTOR3* pMin, D3DXVECTOR3* pMax) const;
    void ReplaceBoneIndex(int nOld, int nNew);

    // Drawing. The map names the element for each input of the technique; -1: none.
    void SetStreams(C3DDevice* pDevice, int nCount, const int* pStreamMap) const;
    void Draw(C3DDevice* pDevice) const;
    void DrawPoints(C3DDevice* pDevice) const;
    void SetShadowStreams(C3DDevice* pDevice) const;
    void DrawShadowVolume(C3DDevice* pDevice) const;
    /// Builds the shadow volume when first asked; false at every later call, and when it cannot be built.
    bool BuildShadowVolume();

    // Bones
    int GetBoneCount() const { return int(m_BoneIndices.size()); }
    int GetBoneIndex(int i) const { return m_BoneIndices[i]; }   // -1 until bound
    const char* GetBoneName(int i) const;
    void BindAni(const CTwAni* pAni);
    void BindBoneNames(const std::vector<std::string>& names);
    /// Writes a matrix for each bone: its own one times M, or M where there is none.
    void ComputeBoneMatrices(const D3DXMATRIX& M, const D3DXMATRIX* pBones) const;
    /// Room for MAX_BONES matrices, good for the draw that follows.
    static D3DXMATRIX* GetBoneMatrixBuffer();

    static constexpr int MAX_BONES = 500;

private:
    std::vector<BYTE> CopyElement(int nUsage) const;

    bool m_bAllocated = false;
    int m_nPrimitiveType = D3DPT_TRIANGLELIST;
    int m_nVertexCount = 0;
    int m_nPrimitiveCount = 0;
    int m_nLinkCount = 0;
    std::vector<Element> m_Elements;
    TwComPtr<IDirect3DIndexBuffer9> m_pIndexBuffer;
    TwComPtr<IDirect3DVertexBuffer9> m_pShadowVertices;
    TwComPtr<IDirect3DIndexBuffer9> m_pShadowIndices;
    int m_nShadowTriangles = 0;   // -1: cannot be built
    std::vector<int> m_BoneIndices;
    std::vector<std::string> m_BoneNames;
};
