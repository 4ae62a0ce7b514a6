#include "QmSecondJob.h"

#include "QmGameObject.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <utility>

CQmSecondJob::CQmSecondJob(CQmGameObject* pOwner, int nUnitIndex) : m_pOwner(pOwner)
{
    const UNIT_RECORD* pRecord = CQmUnitTable::GetInstance()->GetUnit(nUnitIndex);
    if (!pRecord)
        return;
    const int nSkin = int(Kernel().SendObjectMessage(pOwner->m_nObjectIndex, OBJMSG_GET_SKIN_INDEX));
    m_nAniSet = Kernel().LoadAni(-1, pRecord->szAni, true);
    m_nObjectIndex = Kernel().CreateAniObjectFromSkin(nSkin, m_nAniSet);
    m_pSignalData = CQmGameObject::LoadSignalData(*pRecord);
    m_pUnitInfo = CQmGameObject::LoadUnitInfo(*pRecord);
}

CQmSecondJob::~CQmSecondJob()
{
    Kernel().DeleteObject(m_nObjectIndex);
    Kernel().ReleaseAni(m_nAniSet);
    CQmGameObject::ReleaseData(m_pSignalData, m_pUnitInfo);
}

void CQmSecondJob::Switch(bool bSecond)
{
    if (bSecond == m_bSecond || !m_pUnitInfo)
        return;
    m_bSecond = bSecond;
    SetMounted(false);
    Kernel().ShowObject(m_pOwner->m_nObjectIndex, false);
    m_pOwner->SwapEngineObject(m_nObjectIndex);
    std::swap(m_nAniSet, m_pOwner->m_nAniSet);
    std::swap(m_pSignalData, m_pOwner->m_pSignalData);
    std::swap(m_pUnitInfo, m_pOwner->m_pUnitInfo);
    m_pOwner->m_Parts.Rehang(m_nObjectIndex, m_pOwner->m_nObjectIndex);
    SetMounted(true);
}

/// For the owner in a saddle, and for the rider whom he carries.
void CQmSecondJob::SetMounted(bool bMounted) const
{
    if (const CQmGameObject* pHorse = ToUnit(m_pOwner->m_Horse))
        pHorse->HangInSaddle(*m_pOwner, bMounted);
    if (const CQmGameObject* pRider = ToUnit(m_pOwner->m_Rider))
        m_pOwner->HangInSaddle(*pRider, bMounted);
}
