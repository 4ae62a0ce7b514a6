#pragma once

#include "QmGameObject.h"

/// A figure made of drops, for trying out the effect.
class CQmLiquidObject : public CQmGameObject
{
public:
    explicit CQmLiquidObject(const CTwCross* pFrame = nullptr) : CQmGameObject(pFrame) {}

    void SetFormed(bool bFormed) { m_bFormed = bFormed; }

    bool m_bFormed = false;
};
