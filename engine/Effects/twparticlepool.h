#pragma once

#include "objectpoolmng.h"
#include "twparticle.h"

/// The playing particle objects, and the records of where their particles were born. Handles carry a generation, so that a
/// stale one names nothing.
class CTwParticlePool
{
public:
    static constexpr int MAX_OBJECTS = 600;

    CTwParticlePool();

    /// Gives the handle of a new object in use; -1: there is none left.
    int Create();
    /// Null for a stale handle; an object that was freed since lasts until its place is taken again.
    CTwParticleObject* Get(int nHandle) const { return IsCurrent(nHandle) ? m_Pool.GetObject(nHandle & 0xFFFF) : nullptr; }
    /// The one in use at the handle's place, also for a stale handle.
    CTwParticleObject* FindUsed(int nHandle) const;
    /// The one in use, or null; reports a stale handle.
    CTwParticleObject* Check(int nHandle) const;
    bool IsCurrent(int nHandle) const;
    int GetHandleAt(int nHandle) const { return m_Pool.GetHandle(nHandle & 0xFFFF); }
    int GetUsedCount() const { return m_Pool.GetUsedCount(); }
    int GetSize() const { return m_Pool.GetSize(); }

    template <class Visit>
    void ForEachUsed(Visit visit) const
    {
        for (int i = 0; i < m_Pool.GetSize(); ++i)
            if (CTwParticleObject* pParticle = m_Pool.GetObject(i); pParticle->m_bInUse)
                visit(*pParticle);
    }
    /// Gives back all for which the condition holds.
    template <class Condition>
    void FreeIf(Condition condition)
    {
        for (int i = 0; i < m_Pool.GetSize(); ++i) {
            CTwParticleObject* pParticle = m_Pool.GetObject(i);
            if (!pParticle->m_bInUse || !condition(*pParticle))
                continue;
            m_Pool.Free(m_Pool.GetHandle(i));
            pParticle->Reset();
        }
    }
    void Clear();   // drops the groups of all

    /// From the farthest to the nearest, those before the camera.
    void Render(C3DDevice* pDevice, const D3DXMATRIX& camera);

    /// Gives the first of so many records in a row; -1: no room.
    int AllocIterate(int nCount);
    void FreeIterate(int nStart, int nCount);
    void ClearIterates();
    /// Null, with a report, for a record that is not reserved.
    void* GetIterate(int nIndex);
    void* SetIterate(int nIndex, const void* p24);

private:
    struct Iterate
    {
        D3DXVECTOR3 vPosition, vVelocity;
    };
    struct Draw
    {
        CTwParticleObject* pParticle;
        float fDistance;
    };

    CObjectPoolMng<CTwParticleObject> m_Pool{MAX_OBJECTS};
    std::vector<Iterate> m_Iterates;
    std::vector<Draw> m_Draws;   // kept, so that frames allocate nothing
};
