#pragma once

#include "singleton.h"

#include <vector>

class CTwDataStream;

enum UNIT_TYPE
{
    UNIT_TYPE_FOOT_SOLDIER,
    UNIT_TYPE_FLYING,
    UNIT_TYPE_HORSE,
    UNIT_TYPE_FOOT_SOLDIER_4
};

/// What all units of a type have in common.
struct UNIT_RECORD
{
    char szName[64], szFolder[64], szSkin[64], szShadowSkin[64], szAni[64], szSignalFile[64], szInfoFile[64];
    int nSkinVariation, nMaxHP, nAttack, nDefense, nUnitType, nOrbSpark, nUnitSize, nSecondJob;
};

/// The unit types by unit id, which is the row's key less 1.
class CQmUnitTable : public CSingleton<CQmUnitTable>
{
public:
    bool Load(CTwDataStream& stream);   // always true; an unreadable table has no units
    int GetCount() const { return int(m_Units.size()); }
    const UNIT_RECORD* GetUnit(int nUnitID) const;   // null: no such unit

private:
    std::vector<UNIT_RECORD> m_Units;
};
