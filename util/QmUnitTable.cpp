/*
 * Turns a table stream into unit records, one per row. Load goes through two lists that pair a
 * column's name with a record member, so a new column needs only a member and a line in the
 * fitting list. GetUnit then hands out pointers into that storage.
 */
#include "QmUnitTable.h"
#include "QmSOXFile.h"
#include "wintext.h"

namespace {

struct TextField
{
    const char* szColumn;
    char (UNIT_RECORD::*szValue)[64];
};

struct NumberField
{
    const char* szColumn;
    int UNIT_RECORD::*nValue;
};

constexpr TextField TEXT_FIELDS[] = {
    {"name", &UNIT_RECORD::szName},           {"unit folder", &UNIT_RECORD::szFolder},
    {"skin name", &UNIT_RECORD::szSkin},      {"shadow skin name", &UNIT_RECORD::szShadowSkin},
    {"ani name", &UNIT_RECORD::szAni},        {"AS file", &UNIT_RECORD::szSignalFile},
    {"Parts file", &UNIT_RECORD::szInfoFile},
};

constexpr NumberField NUMBER_FIELDS[] = {
    {"skin variation num", &UNIT_RECORD::nSkinVariation},
    {"mhp", &UNIT_RECORD::nMaxHP},
    {"attack point", &UNIT_RECORD::nAttack},
    {"defense point", &UNIT_RECORD::nDefense},
    {"unit type", &UNIT_RECORD::nUnitType},
    {"Orb spark", &UNIT_RECORD::nOrbSpark},
    {"unit size", &UNIT_RECORD::nUnitSize},
    {"Second Job Index", &UNIT_RECORD::nSecondJob},
};

}

bool CQmUnitTable::Load(CTwDataStream& stream)
{
    const CQmSOXFile table(stream);
    // Replaces earlier records, so pointers from GetUnit end with the next Load. The
    // value-initialised record holds zeros and empty texts, which stay wherever a cell is missing.
    m_Units.assign(table.GetRowCount(), UNIT_RECORD());
    // Keys begin at 1, ids at 0: unit 0 reads the row with key 1.
    for (int id = 0; id < GetCount(); ++id) {
        UNIT_RECORD& unit = m_Units[id];
        for (const TextField& field : TEXT_FIELDS) {
            if (const SOX_CELL* pCell = table.FindCell(id + 1, field.szColumn))
                CopyText(unit.*field.szValue, sizeof(unit.*field.szValue), pCell->GetText());
        }
        for (const NumberField& field : NUMBER_FIELDS) {
            if (const SOX_CELL* pCell = table.FindCell(id + 1, field.szColumn))
                unit.*field.nValue = pCell->GetInt();
        }
    }
    return true;
}

const UNIT_RECORD* CQmUnitTable::GetUnit(int nUnitID) const { return nUnitID >= 0 && nUnitID < GetCount() ? &m_Units[nUnitID] : nullptr; }
