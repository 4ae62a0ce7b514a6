#pragma once

#include "ASData.h"
#include "QmUnitTable.h"

class CQmGameObject;

/// Lets a unit change to the motions of another unit type and back.
class CQmSecondJob
{
public:
    CQmSecondJob(CQmGameObject* pOwner, int nUnitIndex);
    ~CQmSecondJob();
    CQmSecondJob(const CQmSecondJob&) = delete;
    CQmSecondJob& operator=(const CQmSecondJob&) = delete;

    void Switch(bool bSecond);

private:
    void SetMounted(bool bMounted) const;

    CQmGameObject* m_pOwner;
    bool m_bSecond = false;
    // What the owner doesn't use at present.
    int m_nObjectIndex = -1;
    int m_nAniSet = -1;
    const ASSignalData* m_pSignalData = nullptr;
    const ASData* m_pUnitInfo = nullptr;
};
