#include "resource.h"
#include "resources.h"
#include "gui.h"

// clang-format off
const ProgramResources g_Resources = {
    .accelerators = {{IDC_QUILLMARROW, {{ACC_ALT, '?', IDM_ABOUT}, {ACC_ALT, '/', IDM_ABOUT}}}},
    .texts = {{IDS_APP_TITLE, "Quillmarrow"}, {IDC_QUILLMARROW, "QUILLMARROW"}},
    .images = {{IDI_QUILLMARROW, "icon.png"}, {IDI_SMALL, "small.png"}},
    .dialogs = {
        {IDD_ABOUTBOX, "About", {
            {DLG_ICON, -1, "#107"}, {DLG_LABEL, -1, "Quillmarrow Version 1.0"}, {DLG_ROW},
            {DLG_LABEL, -1, "A battle at a river ford"}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}}},
};
// clang-format on
