#pragma once

#include "QmParamVariable.h"

#include <cstdint>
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

/// The words of the scripts, whose numbers data/TroopAIDef.h gives.
enum TROOP_AI_CODE
{
    TAI_IF_HP = -899999,
    TAI_IF_MELEE = -899998,
    TAI_IF_FRIEND = -899997,
    TAI_IF_ENEMY = -899996,
    TAI_IF_TROOP = -899995,
    TAI_IF_TYPE = -899994,

    TAI_ATTACK = -900499,
    TAI_CLOSE_IN = -900498,
    TAI_AVOID = -900497,
    TAI_RETREAT = -900496,
    TAI_KEEP_RANGE = -900495,
    TAI_PATH = -900492,
    TAI_PATH_LOOP = -900491,
    TAI_PATH_RANDOM = -900490,
    TAI_PATH_FULL = -900488,
    TAI_IDLE_1 = -900487,   // these three do nothing, and the next command is tried
    TAI_IDLE_2 = -900486,
    TAI_IDLE_3 = -900485,
    TAI_KEEP = -900484,
    TAI_FOLLOW = -900483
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
struct TROOP_AI_FILTERS
{
    uint64_t nWanted = 0, nUnwanted = 0;   // a bit for each type
};

/// Orders that a troop goes through from the top, once a second.
struct TROOP_AI_DEFINITION
{
    int nId = -1;
    std::string name;
    std::vector<TROOP_AI_COMMAND> commands;
};

using TROOP_AI_DEFINITIONS = std::vector<std::unique_ptr<const TROOP_AI_DEFINITION>>;

/// Adds the definitions of a file in AI\Troop, past any mistakes. false: it cannot be read or has mistakes, which has been told.
bool LoadTroopAIScript(const char* szFile, TROOP_AI_DEFINITIONS& definitions);
