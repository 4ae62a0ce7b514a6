#include "resource.h"

// clang-format off
constexpr BYTE CTRL = ACC_VIRTKEY | ACC_CONTROL;

const ProgramResources g_Resources = {
    .menus = {
        {IDR_MAINFRAME, {
            {"&File", {
                {ID_FILE_NEW, "&New\tCtrl+N"}, {ID_FILE_OPEN, "&Open...\tCtrl+O"}, {ID_FILE_SAVE, "&Save\tCtrl+S"}, {ID_FILE_SAVE_AS, "Save &As..."}, {},
                {ID_EXPORT_TERRAIN, "Export Terrain Info"}, {},
                {ID_SAVE_LIGHTS, "Save Light Info.. (Bin)"}, {ID_LOAD_LIGHTS, "Load Light Info.. (Bin)"}, {},
                {ID_FILE_PRINT, "&Print...\tCtrl+P"}, {ID_FILE_PRINT_PREVIEW, "Print Pre&view"}, {ID_FILE_PRINT_SETUP, "P&rint Setup..."}, {},
                {ID_FILE_MRU_FIRST, "Recent File"}, {}, {ID_APP_EXIT, "E&xit"}}},
            {"&Edit", {
                {ID_MODE_OBJECT, "Object Mode"}, {ID_MODE_AREA, "Camera Path"}, {ID_MODE_EFFECT, "Effect Pos"}, {ID_MODE_SELECT, "Select"}}},
            {"&View", {
                {"&Toolbars", {{ID_VIEW_TOOLBAR, "&Toolbar"}, {}, {ID_CUSTOMIZE, "&Customize..."}}}, {ID_VIEW_STATUS_BAR, "&Status Bar"}, {},
                {ID_CAMERA, "Camera On/Off"}, {ID_ANI_CAMERA, "Ani Camera On/Off"}, {ID_LIGHT, "Light On/Off"}, {ID_AXIS_LINES, "Axis Line On/Off"},
                {ID_MAP_GRID, "Map Grid On/Off\tF4"}, {ID_VIEW_PROPS, "View Props On/Off"}, {ID_BOUNDING_BOX, "Bounding box On/Off"},
                {ID_OBJECT_CULL, "Object Cull Mode On/Off"}, {}, {ID_VIEW_PANES, "Panes"}}},
            {"&Play", {{ID_PLAY, "Play"}, {ID_STOP, "Stop"}, {ID_REWIND, "Rewind"}}},
            {"&Test", {
                {ID_LIP_DEBUG, "Debug Lipsink Information On/Off"}, {ID_PLAYED_EVENT, "PlayedEvent On/Off"}, {},
                {ID_BUILD_EVENTS, "Build Event Map (Debug)"}, {ID_REBUILD_PANEL, "Link to Property (temporarily)"}, {},
                {ID_EFFECT_REPORT, "View Effect List.."}, {ID_TROOP_REPORT, "View Troop List.."}}},
            {"&Help", {{ID_CONTROL_HELP, "Control Help..."}, {}, {ID_APP_ABOUT, "&About TWRealtimeMovieTool..."}}}}},
        {IDR_ROOT_MENUS, {
            {"_ObjectPopUp_", {{ID_INSERT, "Insert New Object"}, {ID_REMOVE_ALL, "Remove all Objects"}}},
            {"_ActPopUp_", {{ID_ADD_ACT, "Add new act"}, {ID_REMOVE_TRACKS, "Remove all act.."}}},
            {"_LipPopUp_", {{ID_ADD_LIP, "Add new lip"}}},
            {"_FacePopUp_", {{ID_ADD_FACE, "Add new face"}}},
            {"_BonePopUp_", {{ID_ADD_BONE, "Add new bone"}}}}},
        {IDR_NODE_MENU, {{"Obj_Popup", {{ID_SELECT_VIEW, "Update"}, {ID_REMOVE, "Remove"}}}}},
        {IDR_GRID_MENU, {
            {"Menu_Grid", {
                {ID_EVENT_INSERT, "Insert existing event"}, {ID_EVENT_CREATE, "Create new event"}, {},
                {ID_EVENT_REMOVE, "Remove event"}, {ID_EVENT_MOVE, "Event Move.."}}}}},
    },
    .accelerators = {
        {IDR_MAINFRAME, {
            {CTRL, 'N', ID_FILE_NEW}, {CTRL, 'O', ID_FILE_OPEN}, {CTRL, 'S', ID_FILE_SAVE}, {CTRL, 'P', ID_FILE_PRINT},
            {ACC_VIRTKEY, VK_F4, ID_MAP_GRID}}}},
    .texts = {
        {IDR_MAINFRAME, "TWRealtimeMovieTool\n\nTWRealtimeMovie\nTWRealtimeMovieTool Files (*.twrtm)\n.twrtm\nTWRealtimeMovieTool.Document\nTWRealtimeMovieTool.Document"},
        {ID_INDICATOR_CAMERA, "X: Y: Z:"}, {ID_INDICATOR_TIME, "Time : 0.00"},

        {ID_FILE_NEW, "Create a new movie\nNew"}, {ID_FILE_OPEN, "Open a movie\nOpen"}, {ID_FILE_SAVE, "Save the movie\nSave"},
        {ID_EDIT_CUT, "Cut\nCut"}, {ID_EDIT_COPY, "Copy\nCopy"}, {ID_EDIT_PASTE, "Paste\nPaste"},
        {ID_FILE_PRINT, "Print the view\nPrint"}, {ID_APP_ABOUT, "Show the program's version\nAbout"},
        {ID_MODE_OBJECT, "Move and turn objects\nObject Mode"}, {ID_MODE_EFFECT, "Move effects\nEffect Pos"},
        {ID_MODE_AREA, "Draw and move troop areas\nCamera Path"}, {ID_MODE_SELECT, "Select and move several objects\nSelect"},
        {ID_CAMERA, "Look through the movie's cameras\nCamera On/Off"}, {ID_ANI_CAMERA, "Look through the movie's cameras\nCam On/Off"},
        {ID_LIGHT, "Turn the light on or off\nLight On/Off"}, {ID_AXIS_LINES, "Show the axes of the world\nAxis Line On/Off"},
        {ID_MAP_GRID, "Show the cells of the terrain\nMap Grid"}, {ID_VIEW_PROPS, "Show the props of the map\nProps"},
        {ID_OBJECT_CULL, "Leave out objects outside the picture\nCulling"}, {ID_BOUNDING_BOX, "Show the boxes around objects\nShow box"},
        {ID_UPDATE_SCENE, "Show the scene as it begins\nUpdate scene"}, {ID_VIEW_FOG, "Show the map's fog\nView Fog"},
        {ID_PHYSICS, "Let props and ragdolls move\nPhysics On/Off"}, {ID_REMAKE_SIGNALS, "Place all events on the timeline again\nRemake twdp"},
        {ID_REWIND, "Go back to the start\nRewind"}, {ID_PLAY, "Play from the cursor\nPlay"}, {ID_PAUSE, "Pause\nPause"}, {ID_STOP, "Stop playing\nStop"},
    },
    .images = {
        {IDR_MAINFRAME, "standard.png", 16}, {IDR_RUN, "run.png", 16}, {IDB_PANES, "panes.png", 16}, {IDB_TREE, "tree.png", 16},
        {IDB_MARKER_FIRST, "minute.png"}, {IDB_MARKER_FIRST + 1, "second.png"}, {IDB_MARKER_FIRST + 2, "frame.png"},
        {IDB_SIGNALS, "signals.png", 14}, {IDR_ICON, "icon.png"}},
    .cursors = {{IDC_DRAG_SIGNAL, "dragsignal.png", 1, 1}},
    .toolbars = {
        {IDR_MAINFRAME, "Standard", IDR_MAINFRAME, {
            ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE, 0, ID_EDIT_CUT, ID_EDIT_COPY, ID_EDIT_PASTE, 0, ID_FILE_PRINT, ID_APP_ABOUT, 0,
            ID_MODE_OBJECT, ID_MODE_EFFECT, ID_MODE_AREA, ID_MODE_SELECT, 0, ID_ANI_CAMERA, ID_MAP_GRID, ID_VIEW_PROPS, ID_OBJECT_CULL,
            ID_BOUNDING_BOX, 0, ID_UPDATE_SCENE, ID_VIEW_FOG, ID_PHYSICS, ID_REMAKE_SIGNALS}},
        {IDR_RUN, "Run", IDR_RUN, {ID_REWIND, ID_PLAY, ID_PAUSE, ID_STOP}},
    },
    .dialogs = {
        {IDD_ABOUT, "About TWRealtimeMovieTool", {
            {DLG_ICON, IDR_ICON}, {DLG_LABEL, -1, "TWRealtimeMovieTool Version 1.0"}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_CONTROL_HELP, "Control Help", {
            {DLG_EDIT, IDC_HELP_TEXT, "", ES_MULTILINE | ES_READONLY, 360, 150}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_EVENT_LIST, "Event list", {
            {DLG_GROUP, IDC_EVENT_TITLE, "Event list"}, {DLG_LISTBOX, IDC_EVENT_LIST}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_ANI_LIST, "Ani list", {
            {DLG_GROUP, -1, "[ Ani list ]"}, {DLG_LISTBOX, IDC_ANI_LIST}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_MOVE_EVENT, "Move event ( Frames )", {
            {DLG_LABEL, -1, "New Position"}, {DLG_EDIT, IDC_EVENT_FRAME, "", ES_NUMBER}, {DLG_LABEL, -1, "frame"}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
    },
};
// clang-format on
