#pragma once

#include "SmartPtr.h"

/// Drives a unit by a script.
class CQmUnitAI
{
public:
    virtual ~CQmUnitAI();

    static void Initialize();   // once, at the game's start
    static void ProcessAll();   // once an update
    static void ResetAll();     // loads every script anew
    static void ReleaseAll(bool bAll);

    bool Load(const char* szFile, const CSmartPtr& hUnit);
    void SetEnabled(bool bEnabled) { m_bEnabled = bEnabled; }

    static CSmartPtrList s_UnitAIMng;

private:
    bool m_bEnabled = true;
};

CQmUnitAI* ToUnitAI(const CSmartPtr& ptr);   // null: deleted
