#pragma once

enum : unsigned
{
    IDD_ABOUT = 100,
    IDD_PROP_INFO = 101,
    IDR_MAINFRAME = 128,
    ID_PANE_PROPS = 129,   // also the tree in it, and its title
    IDB_TABS = 131,
    IDB_TREE = 132,
    IDB_PANES = 133,
    IDR_TREE_MENU = 134,
    IDD_GROUP_NAME = 135,
    IDD_SKIN_LIST = 136,
    IDD_PATH = 137,
    IDR_ICON = 138,

    // Prop Info
    IDC_SKIN_NAME = 1000,
    IDC_GROUP_NAME = 1001,
    IDC_AROUND_STAMP = 1002,
    IDC_SEARCH_DISTANCE = 1003,
    IDC_BUFFER_INDEX = 1004,
    IDC_EXPORT = 1005,
    IDC_CLIP_TYPE = 1006,
    IDC_BROKEN = 1007,
    IDC_CLIMB = 1008,
    IDC_RECV_SHADOW = 1009,
    IDC_DYNAMIC = 1010,
    IDC_LINK_ID = 1011,
    IDC_APPLY = 1012,
    IDC_SHADOW_TYPE = 1013,
    IDC_ALPHA_BLOCK = 1014,
    IDC_ATTR_TYPE = 1015,
    IDC_FREE_INDEX = 1016,
    IDC_LINK_INDEX = 1017,
    IDC_FX_INDEX = 1018,
    IDC_FX_NAME0 = 1019,
    IDC_FX_NAME1 = 1020,
    IDC_FIND_BR = 1021,
    IDC_RANGE_FROM = 1022,
    IDC_RANGE_TO = 1023,

    // The other dialogs
    IDC_NAME = 1004,
    IDC_FREE_SKINS = 1005,
    IDC_GROUP_SKINS = 1006,
    IDC_ADD = 1007,
    IDC_REMOVE = 1008,
    IDC_PATH = 1009,
    IDC_FOLDERS = 1010,
    IDC_FREE_COUNT = 1011,
    IDC_GROUP_COUNT = 1012,

    ID_OPEN_SKIN_LIST = 32771,
    ID_ADD_GROUP = 32773,
    ID_RENAME_GROUP = 32775,
    ID_DELETE_GROUP = 32776,
    ID_REGISTER_SKINS = 32778,
    ID_SET_PATH = 32780,
    ID_SAVE_SKIN_LIST = 32781,
    ID_TOGGLE_ALPHA = 32782,
    ID_CAMERA_RESET = 32786,
    ID_CAMERA_INSIGHT = 32787,
    ID_LINK_BR = 32791,
};

/// To the owner of a list whose cells are edited: row in the high half and column in the low, text.
constexpr unsigned UM_CELL_EDITED = 1025;

// Pictures of IDB_TREE
enum
{
    IMAGE_GROUP = 0,
    IMAGE_SKIN = 2
};
