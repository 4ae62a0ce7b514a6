// Words of the troop AI scripts.

// Conditions, each followed by the label to go on from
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
