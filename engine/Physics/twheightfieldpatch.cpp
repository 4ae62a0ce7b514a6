#include "twheightfieldpatch.h"

#include "twdiagnostics.h"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"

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
    if (s_pPhysicsMgr)
        Manager().ForgetHeightFieldPatch(m_nNumber);
}

void CTwHeightFieldPatch::OnTrigger(int, CTwPhysicsActorBase*)
{
    m_bPending = !m_pSurface;
    m_nLastTouchFrame = Manager().GetFrameCount();
    if (m_bPending)
        Manager().UseHeightFieldPatch(m_nNumber, this);
}

void CTwHeightFieldPatch::Cook()
{
    constexpr float fSolidDownTo = -2000;
    if (!TwAssert(m_pSurface == nullptr, "m_pActor == 0"))
        return;
    m_bPending = false;
    std::vector<D3DXVECTOR3> corners;
    for (int z = 0; z <= m_nDepth; ++z)
        for (int x = 0; x <= m_nWidth; ++x)
            corners.emplace_back(CELL_SIZE * (m_nColumn + x), float(m_Heights[z * (m_nWidth + 1) + x]), CELL_SIZE * (m_nRow + z));
    std::vector<UINT> triangles;
    for (int z = 0; z < m_nDepth; ++z)
        for (int x = 0; x < m_nWidth; ++x) {
            const UINT a = UINT(z * (m_nWidth + 1) + x), b = a + UINT(m_nWidth) + 1;
            triangles.insert(triangles.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    NxScene& touched = GetActor()->GetNxActor()->GetScene();
    m_pSurface = std::make_unique<CTwPhysicsSurface>(corners, triangles, fSolidDownTo, &touched);
    const int nID = s_pPhysicsMgr->GetGroupID("HEIGHT_FIELD");
    if (!m_pSurface->GetActor())
        m_pSurface.reset();
    else if (TwAssert(nID != -1, "nID != -1"))
        m_pSurface->GetActor()->SetGroup(nID);
}

void CTwHeightFieldPatch::ReleaseCollision()
{
    TwAssert(m_pSurface != nullptr, "m_pActor != 0");
    m_pSurface.reset();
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
