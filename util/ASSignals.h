#pragma once

/// What a unit does at a frame of an animation (ASSignal::m_nType). The enums below name the places of its parameters.
enum SIGNAL_TYPE
{
    SIGNAL_WEAPON_HIT = 1,
    SIGNAL_PARTICLE = 2,
    SIGNAL_JUMP = 4,
    SIGNAL_EFFECT = 6,
    SIGNAL_BONE_PARTICLE = 7,
    SIGNAL_ROOT_FLAGS = 9,
    SIGNAL_BOOKING = 10,
    SIGNAL_SHAKE = 11,
    SIGNAL_MISSILE = 12,
    SIGNAL_TRAIL = 13,
    SIGNAL_FRAME_JUMP = 14,
    SIGNAL_ATTACHED_EFFECT = 16,
    SIGNAL_AREA_HIT = 17,
    SIGNAL_SECOND_JOB = 20,

    // Of heroes
    SIGNAL_LINK = 5,
    SIGNAL_LOOP = 8,
    SIGNAL_HOLD_LOOP = 14,
    SIGNAL_BURST_LINK = 15,   // while an orb burst runs
    SIGNAL_PUSH_PROPS = 18,
    SIGNAL_ABILITY = 19,
    SIGNAL_THROW = 21
};

/// The parameter that holds the number of frames, of all signals that last: weapon hits, trails, frame jumps, links.
constexpr int SIGNAL_FRAMES = 0;

/// Hits of weapons and of areas
enum HIT_PARAM
{
    HIT_DAMAGE = 1,
    HIT_REACTION = 2,   // animation type and index of the struck unit
    HIT_REACTION_INDEX = 3,
    HIT_LIFT = 4,
    HIT_PUSH = 5,
    HIT_SPARK = 6,   // particle group, and its place: to the right, up, to the front; -1: none
    HIT_SPARK_PLACE = 7,

    // Of a weapon
    HIT_MATRIX = 10,   // the first of its places, one for each frame
    HIT_REACH = 11,    // around the blade
    HIT_NOTIFIES = 12,

    // Of an area
    HIT_INNER_RING = 10,
    HIT_RADIUS = 11,
    HIT_LOW = 12,
    HIT_HIGH = 13,
    HIT_TURN = 14,
    HIT_HALF_ANGLE = 15,   // 0: all around
    HIT_AREA_NOTIFIES = 16
};

enum PARTICLE_PARAM
{
    PARTICLE_GROUP = 0,
    PARTICLE_PLACE = 1,
    PARTICLE_ITERATES = 4,
    PARTICLE_SCALE = 5,   // percent, as all scales
    PARTICLE_KINDS = 6,   // as many groups, one of which is picked at random
    PARTICLE_LOOPS = 7
};

enum BONE_PARTICLE_PARAM
{
    BONE_PARTICLE_BONE = 0,
    BONE_PARTICLE_GROUP = 1,
    BONE_PARTICLE_PLACE = 2,
    BONE_PARTICLE_SCALE = 5,
    BONE_PARTICLE_ITERATES = 6,
    BONE_PARTICLE_LOOPS = 7
};

enum EFFECT_PARAM
{
    EFFECT_NUMBER = 0,
    EFFECT_PLACE = 1,
    EFFECT_SCALE = 4,   // these three of an attached one
    EFFECT_LOOPS = 5,
    EFFECT_OPTION = 6
};

enum JUMP_PARAM
{
    JUMP_GRAVITY = 0,   // hundredths
    JUMP_SPEED = 1,
    JUMP_SETS_GRAVITY = 2,
    JUMP_SETS_SPEED = 3
};

enum SHAKE_PARAM
{
    SHAKE_AMPLITUDE = 0,
    SHAKE_SIDEWAYS = 1,
    SHAKE_UP = 2,
    SHAKE_UPDATES = 3
};

enum TRAIL_PARAM
{
    TRAIL_COLOR = 1,
    TRAIL_LIFE = 4,
    TRAIL_MATRIX = 5,
    TRAIL_BEYOND_TIP = 6
};

enum FRAME_JUMP_PARAM
{
    FRAME_JUMP_TO = 1,
    FRAME_JUMP_IN_AIR = 4
};

enum PART_PARAM
{
    PART_NUMBER = 0,   // of the unit's parts; also that of a missile
    PART_SHOWN = 1,
    MISSILE_PLACE = 1
};

/// Buttons count from 1; 0 is none.
enum LINK_PARAM
{
    LINK_BUTTON = 1,
    LINK_TYPE = 2,
    LINK_INDEX = 3,
    LINK_ANIMATION = 4,   // its number plus 1, in place of type and index
    LINK_HOLD_TIME = 5
};

enum LOOP_PARAM
{
    LOOP_TO = 0,
    LOOP_BUTTON = 1,
    LOOP_PRESSES = 2,
    LOOP_MORE_PRESSES = 3   // for each time that it has gone round
};

enum HOLD_LOOP_PARAM
{
    HOLD_LOOP_TO = 1,
    HOLD_LOOP_BUTTON = 2,
    HOLD_LOOP_WHILE_HELD = 3
};

enum PUSH_PARAM
{
    PUSH_REACH = 0,
    PUSH_HALF_ANGLE = 1,
    PUSH_SPEED = 2,
    PUSH_WHICH = 3,
    PUSH_PARTICLE = 4,
    PUSH_PARTICLE_HEIGHT = 5
};
