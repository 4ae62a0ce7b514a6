#include "EffectPanel.h"

static const EffectFile PARAMETER_FILE = {
    "EarthCast.earth",
    ".earth",
    IDOK,
    {
        {EffectField::INT, 1000},     // rocks that rise: count
        {EffectField::FLOAT, 1001},   // radius
        {EffectField::FLOAT, 1002},   // speed
        {EffectField::FLOAT, 1003},   // time of rising
        {EffectField::FLOAT, 1004},   // time of floating
        {EffectField::INT, 1005},     // height, greatest and least
        {EffectField::INT, 1006},
        {EffectField::FLOAT, 1007},   // size, greatest and least
        {EffectField::FLOAT, 1008},
        {EffectField::INT, 1010},   // the outer ring: the same without its times
        {EffectField::FLOAT, 1011},
        {EffectField::FLOAT, 1012},
        {EffectField::INT, 1015},
        {EffectField::INT, 1016},
        {EffectField::FLOAT, 1017},
        {EffectField::FLOAT, 1018},
    },
};

static CEffectPanelApp s_App(PARAMETER_FILE);
