#include "twheightfieldpatch.h"

#include "twdiagnostics.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"
#include "twphysicssurface.h"

#include <algorithm>

static constexpr float CELL_SIZE = 200;

static CTwPhysicsMgr& Manager() { return *static_cast<CTwPhysicsMgr*>(s_pPhysicsMgr); }

CTwHeightFieldPatch::CTwHeightFieldPatch(int nColumn, int nRow, int nWidth, int nDepth, std::vector<short> heights)
    : m_nNumber(Manager().NumberHeightFieldPatch()), m_nColumn(nColumn), m_nRow(nRow), m_nWidth(nWidth), m_nDepth(nDepth),
      m_Heights(std::move(heights))
{
    constexpr float fMargin = 100;
    const auto [pLowest, pHighest] = std::minmax_element(m_Heights.begin(), m_Heights.end());
    const float fLowest = *pLowest, fHighest = *pHighest;
    D3DXMATRIX pose;
    D3DXMatrixTranslation(&pose, CELL_SIZE * (nColumn + nWidth / 2.0f), (fLowest + fHighest) / 2, CELL_SIZE * (nRow + nDepth / 2.0f));
    SetActor(new CTwBoxTriggerActor(CELL_SIZE * nWidth / 2 + fMargin, (fHighest - fLowest) / 2 + fMargin, CELL_SIZE * nDepth / 2 + fMargin,
                                    0, 0, 0, pose, NX_TRIGGER_LASTING));
}

CTwHeightFieldPatch::~CTwHeightFieldPatch()
{
    if (!s_pPhysicsMgr)
        return;
    Manager().ForgetHeightFieldPatch(m_nNumber);
    if (m_pActor)
        ReleaseCollision();
}

void CTwHeightFieldPatch::OnTrigger(int, CTwPhysicsActorBase*)
{
    m_bPending = !m_pActor;
    m_nLastTouchFrame = Manager().GetFrameCount();
    if (m_bPending)
        Manager().UseHeightFieldPatch(m_nNumber, this);
}

NxTriangleMesh* CTwHeightFieldPatch::MakeMesh() const
{
    constexpr float fSolidDownTo = -2000;
    std::vector<float> vertices;
    for (int z = 0; z <= m_nDepth; ++z)
        for (int x = 0; x <= m_nWidth; ++x)
            for (const float f : {CELL_SIZE * (m_nColumn + x), float(m_Heights[z * (m_nWidth + 1) + x]), CELL_SIZE * (m_nRow + z)})
                vertices.push_back(f * GetPhysicsScale());
    std::vector<UINT> triangles;
    for (int z = 0; z < m_nDepth; ++z)
        for (int x = 0; x < m_nWidth; ++x) {
            const UINT a = UINT(z * (m_nWidth + 1) + x), b = a + UINT(m_nWidth) + 1;
            triangles.insert(triangles.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    return TwMakeTriangleMesh(vertices, triangles, fSolidDownTo);
}

void CTwHeightFieldPatch::Cook()
{
    if (!TwAssert(m_pActor == nullptr, "m_pActor == 0"))
        return;
    m_bPending = false;
    m_pMesh = MakeMesh();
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
    constexpr int nSide = CTwHeightFieldPatch::CELLS;
    for (int nRow = 0; nRow < nHeight; nRow += nSide)
        for (int nColumn = 0; nColumn < nWidth; nColumn += nSide) {
            const int w = std::min(nWidth - nColumn, nSide), h = std::min(nHeight - nRow, nSide);
            std::vector<short> heights;
            heights.reserve(size_t(w + 1) * (h + 1));
            for (int z = nRow; z <= nRow + h; ++z) {
                const short* pRow = pHeights + size_t(z) * (nWidth + 1) + nColumn;
                heights.insert(heights.end(), pRow, pRow + w + 1);
            }
            m_Patches.push_back(std::make_unique<CTwHeightFieldPatch>(nColumn, nRow, w, h, std::move(heights)));
        }
}

CTwMeshActor::~CTwMeshActor() = default;
