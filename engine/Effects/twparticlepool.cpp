/*
 * Hands out particle objects by handle from a fixed pool and keeps their birth records in one
 * gapless array, where an object owns a run of records through its base index. Removing a run
 * moves the later ones forward, so the bases have to follow. Drawing goes from the farthest object
 * to the nearest. MakeRoom and Render both use m_Draws as scratch space and clear it first, so its
 * content means nothing between calls.
 */
#include "twparticlepool.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "3ddevice.h"
#include "twdiagnostics.h"

namespace {

constexpr int MAX_ITERATES = 50000;
constexpr float VIEW_CONE = 0.7071f;   // cosine of 45 degrees
constexpr DWORD ALPHA_REF = 1;

}

CTwParticlePool::CTwParticlePool()
{
    // Reserving the full limit means that AllocIterate never reallocates, so growth leaves
    // pointers from GetIterate valid.
    m_Iterates.reserve(MAX_ITERATES);
    m_Draws.reserve(MAX_OBJECTS);
}

int CTwParticlePool::Create()
{
    if (IsFull())
        return -1;
    const int nHandle = m_Pool.Alloc();
    CTwParticleObject* pParticle = Get(nHandle);
    pParticle->m_bInUse = true;
    pParticle->m_nBorn = ++m_nCreated;
    return nHandle;
}

void CTwParticlePool::MakeRoom(std::span<const D3DXVECTOR3> eyes)
{
    constexpr int nAtOnce = MAX_OBJECTS / 10;   // so that a large battle seldom has to look for them
    bool bLoops = false;                        // those that loop go only when there are few others
    // Reads bLoops by reference: once the second pass sets it, the final FreeIf accepts looping
    // objects too.
    const auto canEnd = [&](const CTwParticleObject& particle) {
        return particle.m_bEndWithEmitters && (bLoops || !particle.m_bLoop) && !particle.m_bKeepAlive;
    };
    const auto getDistance = [=](const CTwParticleObject& particle) {
        // Distances are squared, which is enough for ranking. The nearest eye counts, so an effect
        // close to any one of them ranks as near.
        float fNearest = std::numeric_limits<float>::max();
        for (const D3DXVECTOR3& eye : eyes) {
            const D3DXVECTOR3 way = D3DXVECTOR3(particle.m_World.m[3]) - eye;
            fNearest = std::min(fNearest, D3DXVec3LengthSq(&way));
        }
        return fNearest;
    };
    const auto collect = [&] {
        m_Draws.clear();
        ForEachUsed([&](CTwParticleObject& particle) {
            if (canEnd(particle))
                m_Draws.push_back({&particle, getDistance(particle)});
        });
    };
    collect();
    if (int(m_Draws.size()) < nAtOnce) {
        bLoops = true;
        collect();
    }
    if (m_Draws.empty())
        return;
    // The last of the farthest tenth sets the limit. Ties go with it: for squared distances 100,
    // 81, 81, 4 and two to free, the limit is 81 and three go.
    const auto last = m_Draws.begin() + std::min(nAtOnce, int(m_Draws.size())) - 1;
    std::nth_element(m_Draws.begin(), last, m_Draws.end(), [](const Draw& a, const Draw& b) { return a.fDistance > b.fDistance; });
    const float fLeast = last->fDistance;
    FreeIf([&](const CTwParticleObject& particle) { return canEnd(particle) && getDistance(particle) >= fLeast; });
}

bool CTwParticlePool::IsCurrent(int nHandle) const
{
    // The low 16 bits are the slot; comparing the whole handle refuses an old one whose slot has a
    // new handle.
    const int nIndex = nHandle & 0xFFFF;
    return nIndex < m_Pool.GetSize() && m_Pool.GetHandle(nIndex) == nHandle;
}

CTwParticleObject* CTwParticlePool::FindUsed(int nHandle) const
{
    const int nIndex = nHandle & 0xFFFF;
    if (nIndex >= m_Pool.GetSize())
        return nullptr;
    CTwParticleObject* pParticle = m_Pool.GetObject(nIndex);
    return pParticle->m_bInUse ? pParticle : nullptr;
}

CTwParticleObject* CTwParticlePool::Check(int nHandle) const
{
    // An unused slot gives null quietly; only a used slot under another handle raises the
    // assertion.
    CTwParticleObject* pParticle = FindUsed(nHandle);
    return pParticle && TwAssert(IsCurrent(nHandle), "m_ParticlePool.GetHandle(nIndex) == nHandle") ? pParticle : nullptr;
}

void CTwParticlePool::Clear()
{
    for (int i = 0; i < m_Pool.GetSize(); ++i)
        m_Pool.GetObject(i)->Reset();
}

int CTwParticlePool::AllocIterate(int nCount)
{
    const int nIterateCount = int(m_Iterates.size());
    // With 49990 records held, 10 more fit and start at 49990; 11 give -1 and change nothing.
    if (!TwAssert(nCount >= 0 && nIterateCount + nCount <= MAX_ITERATES, "nIterateCount + nCount <= 50000"))
        return -1;
    m_Iterates.resize(nIterateCount + nCount);
    return nIterateCount;
}

void CTwParticlePool::FreeIterate(int nStart, int nCount)
{
    const int nIterateCount = int(m_Iterates.size());
    if (nStart < 0 || nCount < 1 || nStart >= nIterateCount)
        return;
    // Freeing 5 records from 10 on moves record 15 to 10, so objects must learn of the shift.
    ForEachUsed([=](CTwParticleObject& particle) { particle.ShiftIterateBase(nStart, nCount); });
    const auto first = m_Iterates.begin() + nStart;
    m_Iterates.erase(first, first + std::min(nCount, nIterateCount - nStart));
}

void CTwParticlePool::ClearIterates()
{
    for (int i = 0; i < m_Pool.GetSize(); ++i)
        m_Pool.GetObject(i)->FreeIterate();
    m_Iterates.clear();
}

void* CTwParticlePool::GetIterate(int nIndex)
{
    const int nIterateCount = int(m_Iterates.size());
    return TwAssert(nIndex >= 0 && nIndex < nIterateCount, "nIndex < nIterateCount") ? &m_Iterates[nIndex] : nullptr;
}

void* CTwParticlePool::SetIterate(int nIndex, const void* p24)
{
    void* pRecord = GetIterate(nIndex);
    if (pRecord)
        std::memcpy(pRecord, p24, sizeof(Iterate));
    return pRecord;
}

void CTwParticlePool::Render(C3DDevice* pDevice, const D3DXMATRIX& camera)
{
    const D3DXVECTOR3 front(camera.m[2]), eye(camera.m[3]);
    m_Draws.clear();
    ForEachUsed([&](CTwParticleObject& particle) {
        const D3DXVECTOR3 toParticle = D3DXVECTOR3(particle.m_World.m[3]) - eye;
        const float fDistance = D3DXVec3Length(&toParticle);
        // Compares without dividing, so an object right at the eye passes. One 10 ahead and 5
        // aside has 10 against about 7.9 and is drawn.
        if (D3DXVec3Dot(&toParticle, &front) >= VIEW_CONE * fDistance)
            m_Draws.push_back({&particle, fDistance});
    });
    if (m_Draws.empty())
        return;
    std::sort(m_Draws.begin(), m_Draws.end(), [](const Draw& a, const Draw& b) {
        // Birth order settles equal distances, as std::sort may otherwise swap them from frame to
        // frame.
        return a.fDistance == b.fDistance ? a.pParticle->m_nBorn < b.pParticle->m_nBorn : a.fDistance > b.fDistance;
    });

    pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    // Particles still test depth but don't write it, so they can't cut holes into those blended
    // after them.
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    pDevice->SetRenderState(D3DRS_ALPHAREF, ALPHA_REF);
    SetParticleShaderGlobals();
    for (const Draw& draw : m_Draws)
        draw.pParticle->Render(pDevice);
    pDevice->SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHAREF, pDevice->GetAlphaRef());
}
