#pragma once

#include "objectpoolmng.h"
#include "twparticle.h"

#include <span>

/// The playing particle objects, and the records of where their particles were born. Handles carry a generation, so that a
/// stale one names nothing.
class CTwParticlePool
{
public:
    static constexpr int MAX_OBJECTS = 600;

    CTwParticlePool();

    /// Returns the handle of a new object; -1: all are in use.
    int Create();
    bool IsFull() const { return m_Pool.GetUsedCount() >= MAX_OBJECTS; }
    /// The short effects that nobody steers end: those farthest from all eyes.
    void MakeRoom(std::span<const D3DXVECTOR3> eyes);
    /// Null for a stale handle.
    CTwParticleObject* Get(int nHandle) const { return IsCurrent(nHandle) ? m_Pool.GetObject(nHandle & 0xFFFF) : nullptr; }
    /// The object in use at the handle's index, even if the handle is stale.
    CTwParticleObject* FindUsed(int nHandle) const;
    /// The handle's object, or null; a stale handle is reported.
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
    /// Frees all objects that meet the condition.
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
    void Clear();   // releases every group

    /// Draws what is in front of the camera, from the farthest to the nearest; at the same place the newest lies in front.
    void Render(C3DDevice* pDevice, const D3DXMATRIX& camera);

    /// Reserves consecutive records and returns the index of the first; -1: no room.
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
    DWORD m_nCreated = 0;
    std::vector<Iterate> m_Iterates;
    std::vector<Draw> m_Draws;   // kept, so that frames allocate nothing
};
