#pragma once
#include <memory>
#include <string>
#include <vector>
#include "twbox.h"
#include "twsubmesh.h"

/// The level of detail that sub-meshes draw; set just before.
extern int g_nCurrentLOD;

/// The geometry of a model: sub-meshes with their levels of detail, a box, and the places where other things go.
class CTwMesh
{
public:
    CTwMesh() = default;
    CTwMesh(const CTwMesh&) = delete;
    CTwMesh& operator=(const CTwMesh&) = delete;

    void AddRef() { ++m_nRefCount; }
    /// Deletes the mesh with its last reference; returns the references left.
    int Release();
    void Clear();
    void SetName(const char* szPath) { m_Name = szPath; }
    const char* GetName() const { return m_Name.c_str(); }
    const char* GetFileName() const;
    /// Whether others get it when they load a file of its name.
    bool IsShared() const { return m_bShared; }
    void SetShared(bool bShared) { m_bShared = bShared; }

    /// 1, or 0 for a truncated or damaged file, which leaves the mesh as it was.
    int Load(CTwDataStream* pStream);
    /// Loads the mesh's own file again; -1: it is not there.
    int LoadFile();
    /// Writes the current box into the mesh's file; false: the file stays as it was.
    bool Save(const char* szFile);
    void ComputeBoundingBox();

    int GetSubMeshCount() const { return int(m_SubMeshes.size()); }
    CTwSubMesh* GetSubMesh(int nSubMesh) const { return m_SubMeshes[nSubMesh].get(); }
    int GetLODCount() const { return m_nLODCount; }
    AABB* GetBox() { return &m_Box; }
    float GetRadius() const { return m_fRadius; }
    int GetPrimitiveCount() const;   // of the current level

    // Dummy nodes in the order of the file; null for an index out of range.
    int GetBookingCount() const { return int(m_BookingList.size()); }
    D3DXVECTOR3* GetBookingPosition(int nIndex);
    int GetCollisionCount() const { return int(m_CollisionList.size()); }
    D3DXVECTOR3* GetCollisionPosition(int nIndex);
    int GetLinkDummyCount() const { return int(m_LinkList.size()); }
    D3DXMATRIX* GetLinkDummyMatrix(int nIndex);

    // Each returns the level that the next draws use.
    int SelectLOD(float fDistance);
    int SetLOD(int nLOD);
    void DecreaseLOD();
    void IncreaseLOD();

    // The mesh numbers the bones as its last user did, so each object calls one of these before it draws.
    void BindAni(const CTwAni* pAni);
    void CollectBoneNames();                      // in the order of the mesh's own list
    int FindBoneName(const char* szName) const;   // any letter case; -1 when absent
    const std::vector<std::string>& GetBoneNameList() const { return m_BoneNameList; }

    // Geometry of the finest level, in new arrays that the caller frees with delete[].
    void GetStreamBuffer(int nSubMesh, D3DXVECTOR3** ppPositions, WORD** ppFaces, int* pVertexCount, int* pFaceCount) const;
    void GetPositions(D3DXVECTOR3** ppPositions, int* pCount) const;
    void GetAllPositions(D3DXVECTOR3** ppPositions, int* pCount) const;
    /// All sub-meshes in one; false, with nothing given, for more vertices than 16 bits can number.
    bool BuildMeshCopy(D3DXVECTOR3** ppVertices, WORD** ppFaces, int* pVertexCount, int* pFaceCount) const;
    void GetVertexBuffer(int nUsage, IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices) const;
    void GetVertexData(D3DXVECTOR3** ppPositions, D3DXVECTOR3** ppNormals, int** ppBlendData, int* pCount) const;

    /// The merged geometry of a mesh with a bone "MeshCopy"; empty for others.
    const std::vector<D3DXVECTOR3>& GetCopyVertices() const { return m_CopyVertices; }
    const std::vector<WORD>& GetCopyFaces() const { return m_CopyFaces; }

private:
    static constexpr size_t OWN_ORDER = 1;

    ~CTwMesh() = default;
    void AddDummy(const TwSubMeshData& data);   // nothing for a sub-mesh that is drawn
    void AddSubMesh(const TwSubMeshData& data);
    bool MergeGeometry(std::vector<D3DXVECTOR3>& vertices, std::vector<WORD>& faces) const;
    void KeepMeshCopy();
    void SetBox(const D3DXVECTOR3& min, const D3DXVECTOR3& max);

    std::string m_Name;
    std::vector<std::unique_ptr<CTwSubMesh>> m_SubMeshes;
    int m_nLODCount = 1;
    int m_nLOD = 0;
    AABB m_Box{{0, 0, 0}, {0, 0, 0}};
    float m_fRadius = 0;
    DWORD m_nBoxOffset = 0;
    std::vector<D3DXVECTOR3> m_BookingList;
    std::vector<D3DXVECTOR3> m_CollisionList;
    std::vector<D3DXMATRIX> m_LinkList;
    std::vector<std::string> m_BoneNameList;
    size_t m_nBoneOrder = 0;   // that the sub-meshes are bound to: an animation set's, or OWN_ORDER
    int m_nRefCount = 1;
    bool m_bShared = true;
    std::vector<D3DXVECTOR3> m_CopyVertices;
    std::vector<WORD> m_CopyFaces;
};
