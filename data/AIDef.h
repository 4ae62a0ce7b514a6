// Words of the unit AI scripts, each with the values that follow it. Without a note it takes none.
// Conditions and actions stand in the order of their ids, from 0.
//
// AI_SEARCH says where an element finds its target, and then which it takes:
//   1 RADIUS          near the unit                       256                   one at random
//   2 ELEMENT         what that element finds, from 0     768                   the nearest first
//   3 "variable"      kept by DO_KEEP_TARGET              1024                  the farthest first
//   4 PLACE           in the memory; 0: whom it fights    1280 NUMBER OP_...    whom so many fight
//   5 RADIUS          near the unit's place               1536                  who hit it last
//   6 RADIUS          in the troop that it attacks;       2048 SIDE DEGREES     not in that angle
//                     -1: all of it                                             (0 right, 1 left, 2 front, 3 back)
// AI_SEARCH_TICK UPDATES says how long it keeps what it has found; AI_SEARCH_END closes both. The nearest within 900:
//   AI_SEARCH 1 900 768 AI_SEARCH_TICK 60 AI_SEARCH_END
//
// Each unit has its own variables. They stand above the elements with type (as those of parameters; 5: a target) and first value:
//   AI_GLOBAL_VARIABLE "alarmed" 0 0 "foe" 5 0 AI_GLOBAL_VARIABLE_END
// Type 7 has two values, and gives another number between them at each use.
//
// A value may be a number, a variable, a sum in brackets, which is worked out from left to right ("alarmed" + 1), or how many
// animations of a kind the unit has: _GetUnitAttackAmount, _GetUnitRunAttackAmount, _GetUnitHorseAttackAmount,
// _GetUnitBattleStandAmount, _GetUnitBattleRunAmount, _GetUnitVictoryAmount.
// The functions of AI_FUNC take neither of the last two, and of a variable only its first value.
//
// A troop keeps its men together: who stands still for five seconds and more than 500 from his place, in a fight 1200, is put there.
// To keep a man away from others give him a troop of his own, whose script leads it away.
//
// An element's AI_ACTION_ELSE ... AI_ACTION_ELSE_END is done when a condition doesn't hold. AI_ELEMENT_PARENT 1 in a horse's script
// is about its rider.
#define AI_ELEMENT_PROCESS_LOD 1

enum COMPARISON
{
    OP_NOT_EQUAL,
    OP_EQUAL,
    OP_ABOVE,
    OP_AT_LEAST,
    OP_BELOW,
    OP_AT_MOST
};

enum CONDITION
{
    IF_TARGET_FRIEND,
    IF_TARGET_ENEMY,
    IF_TARGET_ALIVE,
    IF_TARGET_DEAD,
    IF_SELF_ALIVE,
    IF_SELF_DEAD,
    IF_TARGET_HP,              // health, comparison
    IF_TARGET_DISTANCE,        // distance, comparison
    IF_ENEMIES_NEAR,           // radius, how many, comparison
    IF_VAR_INT,                // "variable", value, comparison
    IF_VAR_FLOAT,              // the same
    IF_VAR_STRING,             // the same
    IF_VAR_VECTOR,             // the same, and 0 0
    IF_VAR_VECTOR3,            // "variable", value, comparison
    IF_VAR_BOOLEAN,            // the same
    IF_VAR_RANGE,              // the same
    IF_VAR_PTR,                // "variable", "another one", comparison: an empty one equals none that holds a target
    IF_ANI,                    // its animation or -1, the one that it shall be free for or -1, 0
    IF_NOT_ANI,                // the same
    IF_SELF_ANI,               // attribute or -1, animation or -1, 0, comparison
    IF_TARGET_ANI,             // the same
    IF_MEMORY,                 // place in the memory
    IF_NO_MEMORY,              // the same
    IF_COMPARE,                // value, value, comparison
    IF_TARGET_CROWD,           // how many fight the target, comparison
    IF_TROOP_STATE,            // state, comparison
    IF_TROOP_FLAGS,            // 1 keeps its place or 2 fights, comparison
    IF_PLACE_DISTANCE,         // distance, comparison
    IF_TARGET_PLACE_DISTANCE,  // the same
    IF_PRINT                   // "text" for the console
};

enum ACTION
{
    DO_WAIT,                   // updates, 60 a second: so long this element rests
    DO_ANI,                    // attribute, animation, which of them, 1 at once
    DO_APPROACH,               // attribute, animation, which of them, distance to keep, speed or -1.0
    DO_PULL_SELF,              // distance from the target
    DO_PULL_TARGET,            // the same
    DO_IDLE,                   // attribute, animation, which of them: ends a walk or run, and does nothing to who stands already
    DO_FACE,
    DO_SET_INT,                // "variable", value
    DO_SET_FLOAT,              // the same
    DO_SET_STRING,             // the same
    DO_SET_VECTOR,             // "variable", x, y, z
    DO_SET_BOOLEAN,            // "variable", TRUE or FALSE
    DO_SET_RANGE,              // "variable", from, to
    DO_SET_PTR,                // "variable", which is empty then
    DO_KEEP_TARGET,            // "variable"
    DO_REMEMBER,               // place in the memory
    DO_FORGET,                 // the same
    DO_WATCH,                  // place in the memory, 1 turns to it
    DO_ENGAGE,                 // 1 fights the target, 0 no longer
    DO_CLEAR_ENGAGED,
    DO_ENGAGE_MEMORY,          // place in the memory, 1 or 0
    DO_SET_VALUE,              // in which of its standing animations it stands from the next way on
    DO_CHARGE,                 // 0 0
    DO_CIRCLE,                 // attribute, animation, which of them, speed or -1.0, degrees, distance from the target:
                               // 0 degrees lead behind it, 180 away from it
    DO_STOP_RUN,               // the elements below have no turn
    DO_TO_PLACE,               // attribute, animation, which of them, speed or -1.0
    DO_PRINT                   // "text" for the console
};
