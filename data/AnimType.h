// Animation types and attributes of units, as unit AI scripts name them.
// ANI_SHOOT: the missile flies at somebody of the troop that the unit's own one attacks; while it attacks none, none flies.
// The crew of a prop shoots at the nearest enemy.
#define ANI_STAND 1
#define ANI_WALK 2
#define ANI_RUN 3
#define ANI_FLINCH 6
#define ANI_SHOOT 7
#define ANI_ATTACK 12
#define ANI_RUN_ATTACK 14
#define ANI_CHEER 18
#define ANI_GESTURE 19

#define ATTR_BATTLE 256
#define ATTR_BEHIND 512
#define ATTR_RIDING 1024
