// Words of the troop AI scripts, each with the values that follow it. Every second a troop reads its AIDef from the top. A condition
// that holds leads on behind its label, which stands farther down ("Fight:"). An order that can be carried out ends the reading;
// a troop that has read to the end stands still, so that most AIDefs end with TAI_KEEP.
//
// FILTERS choose among the other troops: "+" F_OTHER_SIDE "-" F_FLYING means enemies that don't fly. RANGE is a distance.
//   TAI_IF_HP "<" PERCENT LABEL                             also "<=", "=", "!=", ">=", ">"
//   TAI_IF_MELEE 1 LABEL                                    it fights hand to hand; 0: it doesn't
//   TAI_IF_FRIEND 0 0 RANGE LABEL                           always, since the troop itself is one of its side
//   TAI_IF_ENEMY 0 0 RANGE LABEL
//   TAI_IF_TROOP FILTERS RANGE LABEL                        one is near, perhaps the troop itself
//   TAI_IF_TYPE TYPE LABEL                                  it is 7 melee, 8 range, 9 siege or 10 flying
//   TAI_ATTACK FILTERS RANGE                                the nearest
//   TAI_CLOSE_IN FILTERS NUMBER RANGE                       goes to one that fewer than so many fight, past its friends
//   TAI_AVOID FILTERS RANGE FILTERS                         goes to one of the first, past those of the second
//   TAI_RETREAT FILTERS RANGE                               until the nearest is so far away
//   TAI_KEEP_RANGE FILTERS NEAR FAR FILTERS RANGE TAI_KEEP  stays between two distances from the first, and attacks the second from there
//   TAI_PATH 0 DIRECTION FIRST LAST                         along the nearest of the AI paths with these numbers, which a trigger gives
//   TAI_PATH_LOOP, TAI_PATH_RANDOM, TAI_PATH_FULL           the same to and fro; along any of them; from the beginning of one to its end
//   TAI_KEEP                                                goes on with what it does
//   TAI_FOLLOW FILTERS PLACE RANGE SPACING                  the nearest; places are FRONT, 5 beside it, or TAIL

// Conditions
#define TAI_IF_HP -899999
#define TAI_IF_MELEE -899998
#define TAI_IF_FRIEND -899997
#define TAI_IF_ENEMY -899996
#define TAI_IF_TROOP -899995
#define TAI_IF_TYPE -899994

// Actions
#define TAI_ATTACK -900499
#define TAI_CLOSE_IN -900498
#define TAI_AVOID -900497
#define TAI_RETREAT -900496
#define TAI_KEEP_RANGE -900495
#define TAI_PATH -900492
#define TAI_PATH_LOOP -900491
#define TAI_PATH_RANDOM -900490
#define TAI_PATH_FULL -900488
#define TAI_KEEP -900484
#define TAI_FOLLOW -900483

// Filters of troops, each behind "+" or "-"
#define F_SAME_SIDE 1
#define F_OTHER_SIDE 2
#define F_MELEE 3
#define F_RANGE 4
#define F_SIEGE 5
#define F_FLYING 6
#define F_PLAYER 7
#define F_GUARDIAN 8
#define F_HP75 9
#define F_HP50 10
#define F_HP25 11
#define F_GROUND 33

// Directions along a path, places behind or before a leader
#define FORWARD 2
#define BACKWARD 3
#define FRONT 4
#define TAIL 6
