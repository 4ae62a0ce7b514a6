#pragma once

// Numbers in map files whose meaning the game and the tools share.

/// What a prop does in the game.
enum PROP_TYPE
{
    PROP_TYPE_EMPTY = -1,
    PROP_TYPE_NORMAL,
    PROP_TYPE_TOWER,
    PROP_TYPE_BRIDGE,
    PROP_TYPE_GATE,
    PROP_TYPE_ENABLE_ATTACK_WALL,
    PROP_TYPE_TRAP,
    PROP_TYPE_BILLBOARD,
    PROP_TYPE_PICKUP,
    PROP_TYPE_CRUMBLE,
    PROP_TYPE_FALLDOWN,
    PROP_TYPE_ANIMATION,
    PROP_TYPE_ITEM,
    PROP_TYPE_WALL
};

/// Whether men pass through such a prop or over it.
constexpr bool IsPassage(int nPropType) { return nPropType == PROP_TYPE_GATE || nPropType == PROP_TYPE_BRIDGE; }

enum TROOPTYPE
{
    TROOPTYPE_GUARDIAN = -2,
    TROOPTYPE_PLAYER_1 = 0,
    TROOPTYPE_PLAYER_2,
    TROOPTYPE_MELEE,
    TROOPTYPE_RANGE,
    TROOPTYPE_SIEGE,
    TROOPTYPE_FLYING,
    TROOPTYPE_ON_PROP
};

// Prop types in this range are billboards.
constexpr int FIRST_BILLBOARD_TYPE = 2900;
constexpr int LAST_BILLBOARD_TYPE = 2930;

// Where tools keep the sky, since props have the slots of their types.
constexpr int SKY_TYPE = 2999;

/// Whether no skin of a prop may have the number.
constexpr bool IsReservedType(int nType) { return (nType >= FIRST_BILLBOARD_TYPE && nType <= LAST_BILLBOARD_TYPE) || nType == SKY_TYPE; }
