#include "EffectPanel.h"

static const EffectFile s_File = {
    "Meteor.mete",
    ".mete",
    1014,
    {
        {EffectField::FLOAT, 1000},                                                                   // speed
        {EffectField::INT, 1002},                                                                     // distances across and ahead
        {EffectField::INT, 1008},        {EffectField::INT, 1004},        {EffectField::INT, 1001},   // radius above and below
        {EffectField::INT, 1003},        {EffectField::INT, 1011},                                    // start height
        {EffectField::INT, 1007},                                                                     // interval
        {EffectField::UNUSED, 0},        {EffectField::INT, 1027},                                    // fewest and most at once
        {EffectField::BYTE_SIZED, 1005}, {EffectField::BYTE_SIZED, 1006},                             // times
        {EffectField::FLOAT, 1010},                                                                   // damage of a meteor: radius, size
        {EffectField::FLOAT, 1024},      {EffectField::FLOAT, 1025},                                  // damage of a fragment
        {EffectField::FLOAT, 1026},      {EffectField::FLOAT, 1009},   // scales: meteor, random part, explosion
        {EffectField::FLOAT, 1038},      {EffectField::FLOAT, 1012},      {EffectField::FLOAT, 1036},   // least and greatest radius
        {EffectField::FLOAT, 1037},      {EffectField::INT, 1013},                                      // fragments: times, length, width
        {EffectField::INT, 1015},        {EffectField::FLOAT, 1016},      {EffectField::FLOAT, 1017},
        {EffectField::FLOAT, 1018},   // flight
        {EffectField::FLOAT, 1020},      {EffectField::FLOAT, 1019},      {EffectField::FLOAT, 1021},
        {EffectField::FLOAT, 1022},      {EffectField::FLOAT, 1023},      {EffectField::FLOAT, 1039},   // brightness and sparkle
        {EffectField::FLOAT, 1040},      {EffectField::BYTE_SIZED, 1042},
    },
};

static CEffectPanelApp s_App(s_File);
