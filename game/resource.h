#pragma once

enum
{
    IDC_QUILLMARROW = 109,   // accelerators, and the window class's name
    IDS_APP_TITLE = 103,
    IDI_QUILLMARROW = 107,
    IDI_SMALL = 108,
    IDD_ABOUTBOX = 103,
    IDM_ABOUT = 104,
    IDM_EXIT = 105
};
