#pragma once

enum : unsigned
{
    IDD_ABOUT = 100,
    IDD_OPERATION_TYPE = 103,
    IDD_SCENE_LIST = 104,
    IDD_PROPERTY = 106,
    IDD_CLASS_NAME = 107,
    IDD_FONT_LIST = 108,
    ID_INDICATOR_LANGUAGE = 111,
    IDR_MAINFRAME = 128,
    IDB_ICONS = 131,
    IDR_ICON = 132,
    IDD_TEXT_TABLE = 139,
    IDD_EDIT_TEXT = 141,
    IDR_UI_BAR = 143,
    IDD_TEXTURE_LIST = 145,
    IDD_UV_LIST = 146,
    IDB_ORDER = 149,
    IDB_TEXT_TABLE = 150,
    IDR_ALIGN_BAR = 151,
    IDD_LANGUAGE = 153,
    IDD_IMAGE = 156,

    ID_PANE_OPERATION_TYPE = 200,
    ID_PANE_SCENE_LIST = 201,
    ID_PANE_FONT_LIST = 202,
    ID_PANE_TEXTURE_LIST = 203,
    ID_PANE_IMAGE_LIST = 204,
    ID_PANE_PROPERTY = 205,
    ID_PANE_UV_LIST = 206,

    IDC_TREE = 1000,
    IDC_PROPERTY_GRID = 1005,
    IDC_FIND = 1008,
    IDC_TEXT_DEFINE = 1009,
    IDC_FONT_TREE = 1010,
    IDC_EDIT_TEXT = 1010,
    IDC_TEXT = 1011,
    IDC_EDIT_ID = 1012,
    IDC_EDIT_DEFINE = 1013,
    IDC_TOOLBOX = 1015,
    IDC_UP = 1018,
    IDC_DOWN = 1019,
    IDC_TOP = 1022,
    IDC_BOTTOM = 1023,
    IDC_NEW = 1018,
    IDC_TEXT_LIST = 1019,
    IDC_REMOVE = 1020,
    IDC_CONDITION = 1021,
    IDC_EDIT = 1022,
    IDC_LIST = 1023,
    IDC_LANGUAGE = 1025,
    IDC_IMAGE_INDEX = 1036,
    IDC_IMAGE_NAME = 1037,
    IDC_CLEAR_IMAGE = 1038,
    IDC_CLEAR_TEXT = 3,

    ID_EDIT_DELETE = 32775,
    ID_MODE_TOOLBOX = 32778,
    ID_MODE_FONT = 32779,
    ID_TEXT_TABLE = 32780,
    ID_MODE_IMAGE = 32781,
    ID_MODE_TEXTURE = 32782,
    ID_ZOOM_IN = 32785,
    ID_ZOOM_OUT = 32786,
    ID_ALIGN_LEFT = 32787,
    ID_ALIGN_TOP = 32790,
    ID_ALIGN_BOTTOM = 32791,
    ID_CENTER_HORIZONTAL = 32792,
    ID_CENTER_VERTICAL = 32793,
    ID_SAME_WIDTH = 32794,
    ID_SAME_HEIGHT = 32795,
    ID_ALIGN_RIGHT = 32797,
    ID_SAME_SIZE = 32798,
    ID_NEXT_PANE = 57680,
    ID_PREV_PANE = 57681,
};

// Messages to the views of the panes
enum : unsigned
{
    UWM_SHOW_PROPERTIES = 2024,   // to Control Property: window handle or 0; in the font mode the look's record or null
    UWM_REFRESH_UV_LIST = 2025,   // to Image UV Property: int* piece to select, or null
    UWM_REFRESH_TEXTURE_LIST = 2026,
    UWM_RESET_TOOLBOX = 2028,      // to Operation Type
    UWM_SELECT_FONT_ATTR = 2029,   // to Font Attribute List: 0 select, 1 show the new name; its id or -1
    UWM_SCENE_SELECT = 2124,       // to Scene List: 0 select, 1 show the new name; window handle or 0
    UWM_SCENE_ADD_WINDOW = 2125,   // window handle; it becomes the current item
    UWM_SCENE_RESET = 2126,
    UWM_SCENE_ADD_LAYER = 2127,   // window handle of a layer, which is shown with its children
    UWM_SCENE_RESELECT = 2128,
    UWM_SCENE_REMOVE = 2129,   // window handle
};

// Pictures of IDB_ICONS
enum
{
    ICON_ROOT = 1,
    ICON_BUTTON = 1,
    ICON_LIST_BOX = 5,
    ICON_TEXT = 8,
    ICON_IMAGE = 9,
    ICON_SLIDER = 12,
    ICON_LIST_CONTROL = 16,
    ICON_NEW = 26,
    ICON_SAVE = 27,
    ICON_REMOVE = 28,
    ICON_LAYER = 29,
    ICON_ADD_HALF = 30,
    ICON_ADD_BY_HAND = 31,
    ICON_COUNT
};
