#include "EffectPanel.h"

// clang-format off
const ProgramResources g_Resources = {
    .texts = {{IDS_ABOUT, "About EarthLiftPanel..."}},
    .images = {{IDR_ICON, "icon.png"}},
    .dialogs =
        {
            {IDD_ABOUT,
             "About EarthLiftPanel",
             {{DLG_ICON, -1, "#128"}, {DLG_LABEL, -1, "EarthLiftPanel Version 1.0", 0, 200}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
            {IDD_PANEL,
             "EarthLiftPanel",
             {{DLG_GROUP, -1, "In"},
              {DLG_LABEL, -1, "갯수"},       {DLG_EDIT, 1000}, {DLG_ROW},
              {DLG_LABEL, -1, "반경"},       {DLG_EDIT, 1001}, {DLG_ROW},
              {DLG_LABEL, -1, "Up-Spd"},     {DLG_EDIT, 1002}, {DLG_ROW},
              {DLG_LABEL, -1, "Up-Time"},    {DLG_EDIT, 1003}, {DLG_ROW},
              {DLG_LABEL, -1, "Float-Time"}, {DLG_EDIT, 1004}, {DLG_ROW},
              {DLG_LABEL, -1, "높이Max"},    {DLG_EDIT, 1005}, {DLG_ROW},
              {DLG_LABEL, -1, "높이Min"},    {DLG_EDIT, 1006}, {DLG_ROW},
              {DLG_LABEL, -1, "크기Max"},    {DLG_EDIT, 1007}, {DLG_ROW},
              {DLG_LABEL, -1, "크기Min"},    {DLG_EDIT, 1008}, {DLG_ROW},
              {DLG_LABEL, -1, "Static"},     {DLG_EDIT, 1009, "", WS_DISABLED},
              {DLG_END},
              {DLG_GROUP, -1, "Out"},
              {DLG_LABEL, -1, "갯수"},       {DLG_EDIT, 1010}, {DLG_ROW},
              {DLG_LABEL, -1, "반경"},       {DLG_EDIT, 1011}, {DLG_ROW},
              {DLG_LABEL, -1, "Up-Spd"},     {DLG_EDIT, 1012}, {DLG_ROW},
              {DLG_LABEL, -1, "높이Max"},    {DLG_EDIT, 1015}, {DLG_ROW},
              {DLG_LABEL, -1, "높이Min"},    {DLG_EDIT, 1016}, {DLG_ROW},
              {DLG_LABEL, -1, "크기Max"},    {DLG_EDIT, 1017}, {DLG_ROW},
              {DLG_LABEL, -1, "크기Min"},    {DLG_EDIT, 1018}, {DLG_ROW},
              {DLG_LABEL, -1, "Static"},     {DLG_EDIT, 1019, "", WS_DISABLED},
              {DLG_END},
              {DLG_ROW},
              {DLG_DEFPUSH, IDOK, "Save"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        },
};
// clang-format on
