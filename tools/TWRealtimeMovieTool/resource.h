#pragma once
#include "toolkit.h"

enum : UINT
{
    IDD_ABOUT = 100,
    IDR_MAINFRAME = 128,
    IDR_RUN = 130,
    IDR_ICON = 150,

    // Panes; their controls have the same ids
    ID_PANE_TREE = 129,
    ID_PANE_PROPERTY = 130,
    ID_PANE_WORK = 131,
    ID_PANE_EFFECTS = 133,
    ID_PANE_OBJECTS = 135,

    // Pictures
    IDB_PANES = 129,
    IDB_TREE = 132,
    IDB_MARKER_FIRST = 133,   // of the three time strips
    IDB_SIGNALS = 143,
    IDC_DRAG_SIGNAL = 144,

    // Menus that open under the pointer
    IDR_ROOT_MENUS = 137,
    IDR_NODE_MENU = 138,
    IDR_GRID_MENU = 141,

    // Dialogs
    IDD_CONTROL_HELP = 136,
    IDD_EVENT_LIST = 142,
    IDD_ANI_LIST = 145,
    IDD_MOVE_EVENT = 146,
    IDC_HELP_TEXT = 1001,
    IDC_EVENT_LIST = 1002,
    IDC_EVENT_TITLE = 1003,
    IDC_ANI_LIST = 1004,
    IDC_EVENT_FRAME = 1005,

    IDC_GAME_VIEW = 1001,
    IDC_GRID = 1001,

    // Commands of the main menu and the bars
    ID_PLAY = 32771,
    ID_STOP = 32772,
    ID_PAUSE = 32773,
    ID_CONTROL_HELP = 32776,
    ID_LIGHT = 32777,
    ID_CAMERA = 32778,
    ID_AXIS_LINES = 32779,
    ID_LIP_DEBUG = 32780,
    ID_ANI_CAMERA = 32782,
    ID_PLAYED_EVENT = 32784,
    ID_REWIND = 32827,
    ID_MAP_GRID = 32828,
    ID_MODE_OBJECT = 32831,
    ID_MODE_AREA = 32835,
    ID_VIEW_PROPS = 32839,   // "Insert a path" in the tree
    ID_EXPORT_TERRAIN = 32843,
    ID_MODE_EFFECT = 32845,
    ID_BOUNDING_BOX = 32847,
    ID_BUILD_EVENTS = 32848,
    ID_REBUILD_PANEL = 32849,
    ID_OBJECT_CULL = 32855,
    ID_UPDATE_SCENE = 32858,
    ID_MODE_SELECT = 32859,
    ID_VIEW_FOG = 32860,
    ID_EFFECT_REPORT = 32862,
    ID_PHYSICS = 32864,
    ID_REMAKE_SIGNALS = 32865,
    ID_SAVE_LIGHTS = 32867,
    ID_LOAD_LIGHTS = 32868,
    ID_TROOP_REPORT = 32869,

    // Commands of the tree and the effect list
    ID_INSERT = 32786,
    ID_ADD_ACT = 32795,
    ID_ADD_LIP = 32797,
    ID_ADD_FACE = 32799,
    ID_REMOVE_TRACKS = 32805,
    ID_REMOVE_ALL = 32807,
    ID_SELECT_VIEW = 32813,
    ID_REMOVE = 32814,
    ID_ADD_BONE = 32838,
    ID_INSERT_KEY = 32839,
    ID_UPDATE_KEY_TIME = 32842,
    ID_TOGGLE_ALPHA = 50000,

    // Commands of the timeline
    ID_EVENT_INSERT = 32820,
    ID_EVENT_REMOVE = 32821,
    ID_EVENT_CREATE = 32841,
    ID_EVENT_MOVE = 32861,

    // Commands of the object list
    ID_PANEL_ADD = 1001,
    ID_PANEL_TO_CURSOR = 1003,

    // Panes of the status line
    ID_INDICATOR_TIME = 59142,
    ID_INDICATOR_CAMERA = 59143,
};
