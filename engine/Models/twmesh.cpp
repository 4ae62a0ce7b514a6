/*
 * Turns a parsed mesh file into sub-meshes, dummy positions, link matrices and a bounding box, and
 * hands the geometry out again. Load reads the file into a temporary, sorts the finest level into
 * dummies and drawn parts, then adds each coarser level to the sub-meshes made from the finest.
 * Before a draw, a level is chosen through the global g_nCurrentLOD and the bones are bound,
 * either to an animation set or to the mesh's own name list. The geometry getters read stream 0 of
 * the sub-meshes, which is the finest level, whatever level is being drawn.
 */
#include "twmesh.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "filesave.h"
#include "twani.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twmemorystream.h"
#include "twphysiquesubmesh.h"
#include "wintext.h"

// One value for all meshes: a level chosen for one mesh stays in force until SelectLOD or SetLOD
// is called again, on this or another mesh.
int g_nCurrentLOD = 0;

namespace {

/// A dummy's number is checked and not used: dummies keep the order of the file.
void CheckDummyNumber(const std::string& name, size_t nNumberAt, const char* szInvalid)
{
    // A name that ends at or before nNumberAt counts as 0, and so does one without digits there,
    // since atoi gives 0. With nNumberAt 7, a nine-character name ending in "12" gives 12.
    const int nNumber = name.size() > nNumberAt ? atoi(name.c_str() + nNumberAt) : 0;
    TwAssert(0 <= nNumber && nNumber <= 99, szInvalid);
}

// A dummy stands for a single point, so its first vertex is enough. Without positions the place is
// the origin.
D3DXVECTOR3 GetFirstPosition(const TwSubMeshData& data)
{
    const TwVertexElement* pElement = data.Stream.Find(D3DDECLUSAGE_POSITION);
    if (!pElement || pElement->Data.empty())
        return {0, 0, 0};
    return D3DXVECTOR3(reinterpret_cast<const float*>(pElement->Data.data()));
}

// Letter case does not matter, as in FindBoneName.
bool HasBone(const TwMeshLevel& level, const char* szName)
{
    for (const TwSubMeshData& subMesh : level.SubMeshes)
        for (const std::string& name : subMesh.Stream.BoneNames)
            if (_stricmp(name.c_str(), szName) == 0)
                return true;
    return false;
}

// The pointer leads into the list itself, so it holds only until the list is changed or cleared.
template <class T>
T* At(std::vector<T>& list, int nIndex)
{
    return nIndex >= 0 && nIndex < int(list.size()) ? &list[nIndex] : nullptr;
}

}

// The count is copied first because the member is gone once the mesh has deleted itself.
int CTwMesh::Release()
{
    const int nLeft = --m_nRefCount;
    if (nLeft < 1)
        delete this;
    return nLeft;
}

void CTwMesh::Clear()
{
    m_SubMeshes.clear();
    m_BookingList.clear();
    m_CollisionList.clear();
    m_LinkList.clear();
    m_BoneNameList.clear();
    // Without this, CollectBoneNames could take newly loaded sub-meshes for bound ones and skip
    // them.
    m_nBoneOrder = 0;
    m_CopyVertices.clear();
    m_CopyFaces.clear();
}

const char* CTwMesh::GetFileName() const { return TwGetFileName(m_Name.c_str()); }

int CTwMesh::Load(CTwDataStream* pStream)
{
    TwMeshFile file;
    if (!file.Read(pStream)) {
        TwTellFile("Load mesh fail %s", m_Name.c_str());
        return 0;
    }
    if (file.bCut)
        TwTellFile("%s is damaged", m_Name.c_str());
    // The old content goes only after the whole file has been read, so a failed read leaves the
    // mesh usable.
    Clear();
    m_nLODCount = int(file.Levels.size());
    m_nLOD = 0;
    const TwMeshLevel& finest = file.Levels[0];
    // Every sub-mesh is offered here; AddDummy passes over those that are no dummies, and GetParts
    // supplies the drawn ones below.
    for (const TwSubMeshData& subMesh : finest.SubMeshes)
        AddDummy(subMesh);
    for (const TwSubMeshData* pPart : finest.GetParts())
        AddSubMesh(*pPart);
    for (int nLevel = 1; nLevel < m_nLODCount; ++nLevel) {
        const std::vector<const TwSubMeshData*> parts = file.Levels[nLevel].GetParts();
        // Levels are matched by position: part i of a coarser level belongs to sub-mesh i. Each
        // level therefore needs at least as many parts as the finest one.
        for (size_t i = 0; i < m_SubMeshes.size(); ++i)
            m_SubMeshes[i]->AddLOD(*parts[i]);
    }
    // Save needs this offset to find the box in the file again.
    m_nBoxOffset = finest.nBoxOffset;
    SetBox(finest.vBoxMin, finest.vBoxMax);
    // The marker bone is looked for in the coarsest level, but the geometry that is kept comes
    // from the finest. The sub-meshes must exist by now, as the copy is merged from them.
    if (HasBone(file.Levels.back(), "MeshCopy"))
        KeepMeshCopy();
    return 1;
}

void CTwMesh::AddDummy(const TwSubMeshData& data)
{
    switch (data.GetDummyKind()) {
    case TwDummyKind::BOOKING:
        CheckDummyNumber(data.NodeName, 7, "Invalid Static Mesh Booking");
        m_BookingList.push_back(GetFirstPosition(data));
        break;
    case TwDummyKind::COLLISION:
        CheckDummyNumber(data.NodeName, 9, "Invalid Static Mesh Collision");
        m_CollisionList.push_back(GetFirstPosition(data));
        break;
    case TwDummyKind::LINK:
        CheckDummyNumber(data.NodeName, 9, "Invalid Static Mesh LinkDummy");
        m_LinkList.push_back(data.NodeMatrix);
        break;
    case TwDummyKind::NONE:
        break;
    }
}

// The class is settled once, from the finest level's data; coarser levels are added to the same
// object.
void CTwMesh::AddSubMesh(const TwSubMeshData& data)
{
    if (data.IsSkinned())
        m_SubMeshes.push_back(std::make_unique<CTwPhysiqueSubMesh>());
    else
        m_SubMeshes.push_back(std::make_unique<CTwSubMesh>());
    m_SubMeshes.back()->Load(data);
}

int CTwMesh::LoadFile()
{
    // A file that cannot be read gives -1 and leaves the mesh alone; otherwise the result is
    // Load's 1 or 0.
    const CTwFileData file(m_Name.c_str());
    if (!file)
        return -1;
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    return Load(&stream);
}

// Reads the whole file, replaces the 24 bytes of the two box corners and writes everything back.
// The offset stems from the last Load, so szFile must have the layout of the file that was loaded
// then.
bool CTwMesh::Save(const char* szFile)
{
    const CTwFileData file(szFile);
    if (!file)
        return false;
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    stream.Seek(int(m_nBoxOffset), 0);
    stream.Write(&m_Box.vMin, 12, 4);
    stream.Write(&m_Box.vMax, 12, 4);
    if (SaveBinaryFile(szFile, file.GetData(), file.GetSize()))
        return true;
    TwConsolePrint("%s File Create Failed", szFile);
    return false;
}

void CTwMesh::SetBox(const D3DXVECTOR3& min, const D3DXVECTOR3& max)
{
    m_Box = {min, max};
    const D3DXVECTOR3 extent = m_Box.GetExtent();
    // The radius follows the box only through this method; a change made through GetBox does not
    // reach it. An extent of (3, 4, 12) gives a radius of 13.
    m_fRadius = D3DXVec3Length(&extent);
}

void CTwMesh::ComputeBoundingBox()
{
    // Keeps the old box; otherwise the reset one, which no vertex has extended, would be stored.
    if (m_SubMeshes.empty())
        return;
    AABB box;
    box.Reset();
    for (const auto& pSubMesh : m_SubMeshes)
        pSubMesh->GetStream(0)->ExtendBox(&box.vMin, &box.vMax);
    SetBox(box.vMin, box.vMax);
}

int CTwMesh::GetPrimitiveCount() const
{
    int nCount = 0;
    for (const auto& pSubMesh : m_SubMeshes)
        nCount += pSubMesh->GetPrimitiveCount(m_nLOD);
    return nCount;
}

D3DXVECTOR3* CTwMesh::GetBookingPosition(int nIndex) { return At(m_BookingList, nIndex); }
D3DXVECTOR3* CTwMesh::GetCollisionPosition(int nIndex) { return At(m_CollisionList, nIndex); }

D3DXMATRIX* CTwMesh::GetLinkDummyMatrix(int nIndex)
{
    // The check only reports a negative index. At then returns null for it, as for an index past
    // the end.
    TwAssert(nIndex >= 0, "nIndex>=0 : Link Dummy Index Invalide!!");
    return At(m_LinkList, nIndex);
}

// Levels of detail

int CTwMesh::SelectLOD(float /*fDistance*/) { return g_nCurrentLOD = m_nLOD; }
// Sets the level for the next draws without touching m_nLOD, so the next SelectLOD goes back to
// the mesh's own level. With three levels, a request for 5 gives 2.
int CTwMesh::SetLOD(int nLOD) { return g_nCurrentLOD = std::min(nLOD, m_nLODCount - 1); }
// Level 0 is the finest, so decreasing adds detail. Draws notice the change after the next
// SelectLOD.
void CTwMesh::DecreaseLOD() { m_nLOD = std::max(m_nLOD - 1, 0); }
void CTwMesh::IncreaseLOD() { m_nLOD = std::min(m_nLOD + 1, m_nLODCount - 1); }

// Bones

void CTwMesh::BindAni(const CTwAni* pAni)
{
    // The exchange stores the new order and yields the old one. When they are equal the sub-meshes
    // are already numbered for this set, and binding them again is spared.
    if (!TwAssert(pAni, "pAni") || std::exchange(m_nBoneOrder, pAni->GetBoneOrder()) == pAni->GetBoneOrder())
        return;
    for (const auto& pSubMesh : m_SubMeshes)
        pSubMesh->BindAni(pAni);
}

void CTwMesh::CollectBoneNames()
{
    // The list is built once and kept until Clear. Names differing only in case count as one: "A",
    // "B" from one sub-mesh and "b", "C" from the next give A, B, C.
    if (m_BoneNameList.empty())
        for (const auto& pSubMesh : m_SubMeshes)
            for (int i = 0; i < pSubMesh->GetBoneCount(0); ++i)
                if (FindBoneName(pSubMesh->GetBoneName(i, 0)) == -1)
                    m_BoneNameList.push_back(pSubMesh->GetBoneName(i, 0));
    // Binding is needed only if an animation set, or nothing, was bound last.
    if (std::exchange(m_nBoneOrder, OWN_ORDER) == OWN_ORDER)
        return;
    for (const auto& pSubMesh : m_SubMeshes)
        pSubMesh->BindBoneNames(m_BoneNameList);
}

int CTwMesh::FindBoneName(const char* szName) const
{
    const auto isSame = [=](const std::string& name) { return _stricmp(name.c_str(), szName) == 0; };
    const auto found = std::find_if(m_BoneNameList.begin(), m_BoneNameList.end(), isSame);
    return found == m_BoneNameList.end() ? -1 : int(found - m_BoneNameList.begin());
}

// Geometry

void CTwMesh::GetStreamBuffer(int nSubMesh, D3DXVECTOR3** ppPositions, WORD** ppFaces, int* pVertexCount, int* pFaceCount) const
{
    // When the check fails the outputs are not written, so the caller should set them beforehand.
    if (TwAssert(nSubMesh >= 0 && nSubMesh < GetSubMeshCount(), "m_nSubMeshCount>0 : 서브 메쉬가 없습니다"))
        m_SubMeshes[nSubMesh]->GetStream(0)->GetStreamBuffer(ppPositions, ppFaces, pVertexCount, pFaceCount);
}

void CTwMesh::GetPositions(D3DXVECTOR3** ppPositions, int* pCount) const
{
    if (TwAssert(!m_SubMeshes.empty(), "m_nSubMeshCount>0 : 서브 메쉬가 없습니다"))
        m_SubMeshes[0]->GetStream(0)->GetPositions(ppPositions, pCount);
}

void CTwMesh::GetAllPositions(D3DXVECTOR3** ppPositions, int* pCount) const
{
    TwAssert(!m_SubMeshes.empty(), "m_nSubMeshCount> 0");
    std::vector<D3DXVECTOR3> all;
    for (const auto& pSubMesh : m_SubMeshes) {
        D3DXVECTOR3* pPart;
        int nPart;
        pSubMesh->GetStream(0)->GetPositions(&pPart, &nPart);
        all.insert(all.end(), pPart, pPart + nPart);
        // GetPositions hands over a new array for each sub-mesh, which has to be freed once its
        // content is copied.
        delete[] pPart;
    }
    *ppPositions = new D3DXVECTOR3[all.size()];
    std::copy(all.begin(), all.end(), *ppPositions);
    *pCount = int(all.size());
}

// Appends to both lists, so callers pass them empty.
bool CTwMesh::MergeGeometry(std::vector<D3DXVECTOR3>& vertices, std::vector<WORD>& faces) const
{
    for (const auto& pSubMesh : m_SubMeshes) {
        const TwStreamData data = pSubMesh->GetStream(0)->GetData();
        const size_t nFirst = vertices.size();
        vertices.resize(nFirst + data.nVertexCount);
        if (const TwVertexElement* pPositions = data.Find(D3DDECLUSAGE_POSITION))
            memcpy(&vertices[nFirst], pPositions->Data.data(), pPositions->Data.size());
        // Indices count from the start of their own sub-mesh and are shifted to the merged list:
        // after a first sub-mesh of 100 vertices, index 5 of the second becomes 105.
        for (const WORD nVertex : data.GetTriangles())
            faces.push_back(WORD(nFirst + nVertex));
    }
    // The indices have been cut to 16 bits by now, so on false the caller must throw both lists
    // away.
    return vertices.size() <= 0xFFFF;
}

bool CTwMesh::BuildMeshCopy(D3DXVECTOR3** ppVertices, WORD** ppFaces, int* pVertexCount, int* pFaceCount) const
{
    TwAssert(!m_SubMeshes.empty(), "m_nSubMeshCount> 0");
    std::vector<D3DXVECTOR3> vertices;
    std::vector<WORD> faces;
    // Merging comes before any allocation, so on failure there is nothing to free and the outputs
    // are untouched.
    if (!MergeGeometry(vertices, faces))
        return false;
    *ppVertices = new D3DXVECTOR3[vertices.size()];
    *ppFaces = new WORD[faces.size()];
    std::copy(vertices.begin(), vertices.end(), *ppVertices);
    std::copy(faces.begin(), faces.end(), *ppFaces);
    *pVertexCount = int(vertices.size());
    *pFaceCount = int(faces.size() / 3);
    return true;
}

void CTwMesh::KeepMeshCopy()
{
    if (MergeGeometry(m_CopyVertices, m_CopyFaces))
        return;
    // Empty lists tell users of the copy that there is none.
    m_CopyVertices.clear();
    m_CopyFaces.clear();
}

void CTwMesh::GetVertexBuffer(int nUsage, IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices) const
{
    // Covers the first sub-mesh alone, and the mesh must have one.
    m_SubMeshes[0]->GetStream(0)->GetVertexBuffer(nUsage, ppVertices, ppIndices);
}

void CTwMesh::GetVertexData(D3DXVECTOR3** ppPositions, D3DXVECTOR3** ppNormals, int** ppBlendData, int* pCount) const
{
    m_SubMeshes[0]->GetStream(0)->GetVertexData(ppPositions, ppNormals, ppBlendData, pCount);
}
