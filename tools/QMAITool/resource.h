#pragma once

enum : unsigned
{
    IDD_ABOUT = 100,
    IDD_CHAR_LIST = 103,
    IDD_FUNCTION_LIST = 104,
    IDD_AI_SETTING = 105,
    IDD_PROPERTY = 106,
    IDD_DESCRIPTION = 108,
    IDR_MAINFRAME = 128,
    IDR_AI_CONTEXT = 130,
    IDD_ADD_FOLDER = 131,
    IDB_TREE = 132,
    IDR_ICON = 133,

    ID_PANE_CHAR_LIST = 200,
    ID_PANE_FUNCTION_LIST = 201,
    ID_PANE_AI_SETTING = 202,
    ID_PANE_PROPERTY = 203,
    ID_PANE_DESCRIPTION = 204,

    IDC_TREE = 1001,
    IDC_FUNCTION_LIST = 1003,
    IDC_DESCRIPTION = 1004,
    IDC_FOLDER_NAME = 1005,
    IDC_PROPERTY_GRID = 1006,

    ID_CREATE_FOLDER = 32771,
    ID_REMOVE = 32773,
    ID_UP = 32775,
    ID_DOWN = 32776,
};

// Messages between the panes
enum : unsigned
{
    UM_SELECT_UNIT = 1025,         // to AI Setting: unit name; empty: none
    UM_GET_FUNCTION_NAME = 1026,   // to Function List: row, CString* that takes the file name
    UM_SHOW_PARAMETERS = 1027,     // to Property: CAIFunctionData* or null
    UM_SHOW_DESCRIPTION = 1028,    // to Description: text or null, CAIElementData* that it belongs to or null
    UM_MARK_MODIFIED = 1029,       // to Char List: whether a unit has changes, its name
    UM_DROP_FUNCTION = 2024,       // to the window under the pointer: row of Function List, x in the high half and y in the low
};

// Pictures of IDB_TREE, each followed by the one of its selected state
enum
{
    IMAGE_ELEMENT = 0,
    IMAGE_UNIT = 2,
    IMAGE_FUNCTION = 4,
};
