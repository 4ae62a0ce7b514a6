#pragma once

#include "QmParamVariable.h"

#include <memory>
#include <string>
#include <vector>

/// One word of a troop's orders: a condition, an action, or a label from which conditions let it go on.
struct TROOP_AI_COMMAND
{
    enum Kind
    {
        INVALID = -1,
        CONDITION,
        ACTION,
        LABEL
    };

    int nKind = INVALID;
    int nCode = -1;
    std::vector<CQmParamVariable> params;   // a label's name is its first one
};

/// What a command asks of another troop. Scripts write it as "+" or "-" and its number.
enum TROOP_AI_FILTER_TYPE
{
    FILTER_SAME_SIDE = 1,
    FILTER_OTHER_SIDE,
    FILTER_MELEE,
    FILTER_RANGE,
    FILTER_SIEGE,
    FILTER_FLYING,
    FILTER_PLAYER,
    FILTER_GUARDIAN,
    FILTER_HP_75,
    FILTER_HP_50,
    FILTER_HP_25,
    FILTER_ENGAGED = 29,   // the troop that asks, not the other one
    FILTER_GROUND = 33
};
struct TROOP_AI_FILTER
{
    bool bWanted;
    int nType;
};

/// Orders that a troop goes through from the top, once a second.
struct TROOP_AI_DEFINITION
{
    int nId = -1;
    std::string name;
    std::vector<TROOP_AI_COMMAND> commands;
};

using TROOP_AI_DEFINITIONS = std::vector<std::unique_ptr<const TROOP_AI_DEFINITION>>;

/// Adds the definitions of a file in AI\Troop. false: it cannot be read. Mistakes in it are reported and passed over.
bool LoadTroopAIScript(const char* szFile, TROOP_AI_DEFINITIONS& definitions);
