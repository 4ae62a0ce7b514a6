/*
 * Turns a word of the scripts into a count taken from a unit, by way of a fixed table that gives
 * the attribute and type to ask for. Names must match exactly, case included, and an unknown word
 * counts as 0.
 */
#include "QmUnitAIFunctionTable.h"

#include "QmGameObject.h"

#include <cstring>

const AI_NATIVE_FUNCTION CQmUnitAIFunctionTable::FUNCTIONS[6] = {
    {"_GetUnitAttackAmount", 256, 12}, {"_GetUnitRunAttackAmount", 256, 14}, {"_GetUnitBattleStandAmount", 256, 1},
    {"_GetUnitVictoryAmount", 0, 18},  {"_GetUnitBattleRunAmount", 256, 3},  {"_GetUnitHorseAttackAmount", 1024, 12}};

const AI_NATIVE_FUNCTION* CQmUnitAIFunctionTable::Find(const char* szName)
{
    for (const AI_NATIVE_FUNCTION& function : FUNCTIONS)
        if (strcmp(function.szName, szName) == 0)
            return &function;
    return nullptr;
}

int CQmUnitAIFunctionTable::Evaluate(const char* szName, const CQmGameObject& unit)
{
    const AI_NATIVE_FUNCTION* pFunction = Find(szName);
    return pFunction ? unit.GetUnitInfoCount(pFunction->nAttr, pFunction->nType) : 0;
}
