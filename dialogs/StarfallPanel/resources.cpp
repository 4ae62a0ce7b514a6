#include "EffectPanel.h"

// clang-format off
const ProgramResources g_Resources = {
    .texts = {{IDS_ABOUT, "About StarfallPanel..."}},
    .images = {{IDR_ICON, "icon.png"}},
    .dialogs =
        {
            {IDD_ABOUT,
             "About StarfallPanel",
             {{DLG_ICON, -1, "#128"}, {DLG_LABEL, -1, "StarfallPanel Version 1.0", 0, 200}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
            {IDD_PANEL,
             "Meteor Attribute Dialog",
             {{DLG_GROUP, -1, "메테오에 관련된 속성"},
              {DLG_LABEL, -1, "Speed"},      {DLG_EDIT, 1000, "", 0, 80}, {DLG_LABEL, -1, "Interval", 0, 88},   {DLG_EDIT, 1007, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "수평거리"},   {DLG_EDIT, 1002, "", 0, 80}, {DLG_LABEL, -1, "MinOnceNum", 0, 88}, {DLG_EDIT, 1027, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "전방거리"},   {DLG_EDIT, 1008, "", 0, 80}, {DLG_LABEL, -1, "MaxOnceNum", 0, 88}, {DLG_EDIT, 1005, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "전방거리"},   {DLG_EDIT, 1004, "", 0, 80}, {DLG_LABEL, -1, "Times", 0, 88},      {DLG_EDIT, 1006, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "상단반경"},   {DLG_EDIT, 1001, "", 0, 80}, {DLG_LABEL, -1, "데미지반경", 0, 88}, {DLG_EDIT, 1010, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "하단반경"},   {DLG_EDIT, 1003, "", 0, 80}, {DLG_LABEL, -1, "데미지크기", 0, 88}, {DLG_EDIT, 1024, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "시작높이"},   {DLG_EDIT, 1011, "", 0, 80}, {DLG_LABEL, -1, "스케일", 0, 88},     {DLG_EDIT, 1009, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "폭파스케일"}, {DLG_EDIT, 1012, "", 0, 80}, {DLG_LABEL, -1, "RScale", 0, 88},     {DLG_EDIT, 1038, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "Radius-Min"}, {DLG_EDIT, 1036, "", 0, 80}, {DLG_LABEL, -1, "Radius-Max", 0, 88}, {DLG_EDIT, 1037, "", 0, 80},
              {DLG_END},
              {DLG_GROUP, -1, "메테오 조각에 관련된 속성"},
              {DLG_LABEL, -1, "DeltaTime1"},    {DLG_EDIT, 1013, "", 0, 80}, {DLG_LABEL, -1, "DeltaTime2", 0, 88},   {DLG_EDIT, 1015, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "길이"},          {DLG_EDIT, 1016, "", 0, 80}, {DLG_LABEL, -1, "너비", 0, 88},         {DLG_EDIT, 1017, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "T-Epsilon"},     {DLG_EDIT, 1018, "", 0, 80}, {DLG_LABEL, -1, "Gravity", 0, 88},      {DLG_EDIT, 1021, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "Pos-Influence"}, {DLG_EDIT, 1020, "", 0, 80}, {DLG_LABEL, -1, "AniSpd", 0, 88},       {DLG_EDIT, 1022, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "Mul-P-Spd"},     {DLG_EDIT, 1019, "", 0, 80}, {DLG_LABEL, -1, "Incidence", 0, 88},    {DLG_EDIT, 1023, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "데미지반경"},    {DLG_EDIT, 1025, "", 0, 80}, {DLG_LABEL, -1, "Brght-Dis", 0, 88},    {DLG_EDIT, 1039, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "데미지크기"},    {DLG_EDIT, 1026, "", 0, 80}, {DLG_LABEL, -1, "Bright-Inten", 0, 88}, {DLG_EDIT, 1040, "", 0, 80}, {DLG_ROW},
              {DLG_LABEL, -1, "빤짝use"},       {DLG_EDIT, 1042, "", 0, 80},
              {DLG_END},
              {DLG_ROW},
              {DLG_DEFPUSH, 1014, "SAVE"}, {DLG_PUSH, IDCANCEL, "EXIT"}}},
        },
};
// clang-format on
