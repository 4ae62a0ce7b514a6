#include "EffectPanel.h"

// clang-format off
static const EffectFile PARAMETER_FILE = {
    "Meteor.mete",
    ".mete",
    1014,
    {
        {EffectField::FLOAT, 1000},        // meteors: speed
        {EffectField::INT, 1002},          // distance across
        {EffectField::INT, 1008},          // distance ahead, twice
        {EffectField::INT, 1004},
        {EffectField::INT, 1001},          // radius above
        {EffectField::INT, 1003},          // radius below
        {EffectField::INT, 1011},          // start height
        {EffectField::INT, 1007},          // interval
        {EffectField::UNUSED, 0},
        {EffectField::INT, 1027},          // fewest at once
        {EffectField::BYTE_SIZED, 1005},   // most at once
        {EffectField::BYTE_SIZED, 1006},   // times
        {EffectField::FLOAT, 1010},        // damage: radius, size
        {EffectField::FLOAT, 1024},
        {EffectField::FLOAT, 1025},        // damage of a fragment: radius, size
        {EffectField::FLOAT, 1026},
        {EffectField::FLOAT, 1009},        // scale, and its random part
        {EffectField::FLOAT, 1038},
        {EffectField::FLOAT, 1012},        // scale of the explosion
        {EffectField::FLOAT, 1036},        // least and greatest radius
        {EffectField::FLOAT, 1037},
        {EffectField::INT, 1013},          // fragments: their two times
        {EffectField::INT, 1015},
        {EffectField::FLOAT, 1016},        // length
        {EffectField::FLOAT, 1017},        // width
        {EffectField::FLOAT, 1018},        // flight
        {EffectField::FLOAT, 1020},
        {EffectField::FLOAT, 1019},
        {EffectField::FLOAT, 1021},
        {EffectField::FLOAT, 1022},
        {EffectField::FLOAT, 1023},
        {EffectField::FLOAT, 1039},        // brightness: distance, intensity
        {EffectField::FLOAT, 1040},
        {EffectField::BYTE_SIZED, 1042},   // sparkle
    },
};
// clang-format on

static CEffectPanelApp s_App(PARAMETER_FILE);
