#include "twheightfieldpatch.h"

#include "twdiagnostics.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"
#include "twphysicssurface.h"

#include <algorithm>
#include <memory>

CTwHeightFieldPatch::CTwHeightFieldPatch(std::vector<float> vertices, std::vector<UINT> triangles)
    : m_Vertices(std::move(vertices)), m_Triangles(std::move(triangles))
{}

CTwHeightFieldPatch::~CTwHeightFieldPatch()
{
    if (m_pActor)
        ReleaseCollision();
}

void CTwHeightFieldPatch::OnTrigger(int, CTwPhysicsActorBase*)
{
    m_bPending = !m_pActor;
    m_nLastTouchFrame = static_cast<CTwPhysicsMgr*>(s_pPhysicsMgr)->GetFrameCount();
}

/// Two triangles for each cell between the corners, which stand row by row.
static std::vector<UINT> MakeTriangles(const std::vector<float>& vertices)
{
    const UINT nCorners = UINT(vertices.size() / 3);
    UINT nRow = 1;   // corners
    while (nRow < nCorners && vertices[size_t(nRow) * 3 + 2] == vertices[2])
        ++nRow;
    std::vector<UINT> triangles;
    for (UINT nFirst = 0; nFirst + nRow < nCorners; nFirst += nRow)
        for (UINT a = nFirst; a < nFirst + nRow - 1; ++a) {
            const UINT b = a + nRow;
            triangles.insert(triangles.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    return triangles;
}

void CTwHeightFieldPatch::Cook()
{
    if (!TwAssert(m_pActor == nullptr, "m_pActor == 0"))
        return;
    m_bPending = false;

    constexpr float fSolidDownTo = -2000;
    m_pMesh = TwMakeTriangleMesh(m_Vertices, MakeTriangles(m_Vertices), fSolidDownTo);
    if (!m_pMesh)
        return;

    NxActorDesc desc;
    desc.shapes.resize(1);
    desc.shapes[0].type = NX_MESH;
    desc.shapes[0].mesh = m_pMesh;
    desc.shapes[0].material = s_nMaterialRough;
    m_pActor = GetActor()->GetNxActor()->GetScene().CreateActor(desc);   // where it was touched
    const int nID = s_pPhysicsMgr->GetGroupID("HEIGHT_FIELD");
    if (m_pActor && TwAssert(nID != -1, "nID != -1"))
        m_pActor->SetGroup(nID);
    if (!m_pActor) {
        s_pPhysicsMgr->ReleaseTriangleMesh(m_pMesh);
        m_pMesh = nullptr;
    }
}

void CTwHeightFieldPatch::ReleaseCollision()
{
    if (!TwAssert(m_pActor != nullptr, "m_pActor != 0"))
        return;
    m_pActor->GetScene().ReleaseActor(m_pActor);
    m_pActor = nullptr;
    s_pPhysicsMgr->ReleaseTriangleMesh(m_pMesh);
    m_pMesh = nullptr;
}

CTwMeshActor::CTwMeshActor(int nWidth, int nHeight, const short* pHeights)
{
    constexpr float fCellSize = 200, fMargin = 100;
    constexpr int nSide = CTwHeightFieldPatch::CELLS;
    for (int nRow = 0; nRow < nHeight; nRow += nSide)
        for (int nColumn = 0; nColumn < nWidth; nColumn += nSide) {
            const int w = std::min(nWidth - nColumn, nSide), h = std::min(nHeight - nRow, nSide);
            std::vector<float> vertices;
            vertices.reserve(size_t(w + 1) * (h + 1) * 3);
            float fLowest = pHeights[nRow * (nWidth + 1) + nColumn], fHighest = fLowest;
            for (int z = nRow; z <= nRow + h; ++z)
                for (int x = nColumn; x <= nColumn + w; ++x) {
                    const float fHeight = pHeights[z * (nWidth + 1) + x];
                    fLowest = std::min(fLowest, fHeight);
                    fHighest = std::max(fHighest, fHeight);
                    for (float fValue : {fCellSize * x, fHeight, fCellSize * z})
                        vertices.push_back(fValue * GetPhysicsScale());
                }

            auto pPatch = std::make_unique<CTwHeightFieldPatch>(std::move(vertices), std::vector<UINT>());
            const D3DXVECTOR3 half(fCellSize * w / 2 + fMargin, (fHighest - fLowest) / 2 + fMargin, fCellSize * h / 2 + fMargin);
            D3DXMATRIX pose;
            D3DXMatrixTranslation(&pose, fCellSize * (nColumn + w / 2.0f), (fLowest + fHighest) / 2, fCellSize * (nRow + h / 2.0f));
            pPatch->CreateBox(half, {0, 0, 0}, pose);
            static_cast<CTwPhysicsMgr*>(s_pPhysicsMgr)->AddHeightFieldPatch(std::move(pPatch));
        }
}
