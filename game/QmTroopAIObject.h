#pragma once

#include "SmartPtr.h"

/// Commands a troop by a script of the stage.
class CQmTroopAIObject
{
public:
    virtual ~CQmTroopAIObject();

    static bool LoadScript(const char* szFile);
    static void ProcessAll();   // once an update
    static void ReleaseAll();
    static void SwitchDefinition(const CSmartPtr& hTroop, int nAIID);
    static void EnableAI(const CSmartPtr& hTroop, bool bEnable);
    static void SetAIPath(int nSlot, int nPathID);

    static CSmartPtrList s_ObjectMng;
};
