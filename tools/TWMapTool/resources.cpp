#include "resource.h"

// clang-format off
constexpr BYTE CTRL = ACC_VIRTKEY | ACC_CONTROL;
constexpr BYTE ALT = ACC_VIRTKEY | ACC_ALT;
constexpr BYTE SHIFT = ACC_VIRTKEY | ACC_SHIFT;

const ProgramResources g_Resources = {
    .menus = {
        {IDR_MAINFRAME, {
            {"&File", {
                {ID_FILE_NEW, "&New\tCtrl+N"}, {ID_FILE_OPEN, "&Open...\tCtrl+O"}, {ID_FILE_SAVE, "&Save\tCtrl+S"}, {ID_FILE_SAVE_AS, "Save &As..."}, {},
                {ID_IMPORT_SET, "Import '.set' file.."}, {}, {ID_SAVE_TERRAIN, "Save terrain.."}, {ID_LOAD_TERRAIN, "terrain Load.."}, {},
                {ID_HEIGHT_LOAD, "Height Load.."}, {},
                {ID_FILE_PRINT, "&Print...\tCtrl+P"}, {ID_FILE_PRINT_PREVIEW, "Print Pre&view"}, {ID_FILE_PRINT_SETUP, "P&rint Setup..."}, {},
                {ID_FILE_MRU_FIRST, "Recent File"}, {}, {ID_APP_EXIT, "E&xit"}}},
            {"&Edit", {
                {ID_EDIT_UNDO, "&Undo\tCtrl+Z"}, {ID_EDIT_REDO, "&Redo\tCtrl+Y"}, {},
                {ID_EDIT_CUT, "Cu&t\tCtrl+X"}, {ID_EDIT_COPY, "&Copy\tCtrl+C"}, {ID_EDIT_PASTE, "&Paste\tCtrl+V"}, {},
                {ID_MODE_BLEND, "Blend Draw Mode"}, {}, {ID_MODE_PAINT_MUL, "Vertex Paint Mul Mode"}, {ID_MODE_PAINT_ADD, "Vertex Paint Add Mode"}, {},
                {ID_MODE_HEIGHT, "Height Edit Mode"}, {ID_HEIGHT_FIXED, "Height Fixed"}, {ID_HEIGHT_RATE, "Edit Height rate.."},
                {ID_HEIGHT_INC_DEC, "Height Inc/Dec"}, {},
                {ID_MODE_PROP, "Put Prop"}, {ID_PROP_FIXED, "Prop Fixed"}, {ID_MODE_BILLBOARD, "Put Billboard Prop"}, {},
                {ID_MODE_AREA, "Area Edit Mode"}, {ID_MODE_TROOP, "Troop Edit Mode"}, {}, {ID_MODE_ATTRIBUTE, "Attribute Edit Mode"}, {},
                {ID_MODE_RIVER, "River Edit Mode"}, {}, {ID_MODE_PATH, "Path Edit Mode"}, {},
                {ID_PREVIOUS_LAYER, "Previous Brush"}, {ID_NEXT_LAYER, "Next Brush"}, {ID_SMOOTH_ALL, "Height Adjustment"}}},
            {"&View", {
                {"&Toolbars", {{ID_VIEW_TOOLBAR, "&Toolbar"}, {}, {ID_CUSTOMIZE, "&Customize..."}}}, {ID_VIEW_STATUS_BAR, "&Status Bar"},
                {ID_WINDOW_SPLIT, "S&plit"}, {},
                {ID_VIEW_NORMALS, "View Normal Vector"}, {ID_TOP_CAMERA, "Orthogonal Camera"}, {ID_VIEW_GRID, "View Grid"},
                {ID_HIDE_PROPS, "Hide All Props"}, {ID_VIEW_ATTRIBUTE, "View Attribute"}, {},
                {ID_VIEW_NAV_MESH, "View NavMesh"}, {ID_VIEW_COL_MESH, "View ColMesh"}, {}, {ID_VIEW_PANES, "Panes"}}},
            {"&Help", {{ID_APP_ABOUT, "&About TWMapTool..."}, {}, {ID_REVIEW_TIP, "Review Tooltip"}}},
            {"Option", {
                {ID_WIREFRAME, "Toggle Wire Frame"}, {}, {ID_PROP_LIST, "Show Prop List.."}, {}, {ID_MINIMAP, "Get Mini-map"}, {},
                {ID_WATER_HEIGHT, "Water height.."}, {}, {ID_RESET_IDS, "Troop/Area ID Reset"}}},
            {"Build", {
                {ID_MAKE_WATER_MESH, "Make water mesh"}, {ID_CLEAN_WATER_MESH, "Clean water mesh"}, {},
                {ID_MAKE_NAV_MESH, "Make navigation mesh"}, {ID_MAKE_COL_MESH, "Make collision mesh"}, {}, {ID_TEST_TRIGGER, "Test trigger.."}, {},
                {ID_EXPORT_PROPS, "Export prop list for MAX"}, {ID_EXPORT_TERRAIN, "Export terrain info for MAX"}}},
            {"&Command", {
                {ID_CLEAR_BILLBOARD_NAME, "Clear Billboard name.."}, {ID_TEXTURE_LIST, "Extract Mesh texture list"},
                {ID_USED_SKIN_LIST, "Extract Used skin list.."}, {}, {ID_SHOW_COMMANDS, "Show Fucking commander LOL"}}}}},
    },
    .accelerators = {
        {IDR_MAINFRAME, {
            {CTRL, 'N', ID_FILE_NEW}, {CTRL, 'O', ID_FILE_OPEN}, {CTRL, 'S', ID_FILE_SAVE}, {CTRL, 'P', ID_FILE_PRINT},
            {CTRL, 'Z', ID_EDIT_UNDO}, {ALT, VK_BACK, ID_EDIT_UNDO}, {CTRL, 'Y', ID_EDIT_REDO},
            {CTRL, 'X', ID_EDIT_CUT}, {SHIFT, VK_DELETE, ID_EDIT_CUT}, {CTRL, 'C', ID_EDIT_COPY}, {CTRL, VK_INSERT, ID_EDIT_COPY},
            {CTRL, 'V', ID_EDIT_PASTE}, {SHIFT, VK_INSERT, ID_EDIT_PASTE},
            {SHIFT, VK_F4, ID_WIREFRAME}, {ACC_VIRTKEY, VK_F4, ID_VIEW_GRID}, {ACC_VIRTKEY, VK_F9, ID_TOP_CAMERA},
            {CTRL, VK_DELETE, ID_ERASE_LINE}, {CTRL, 'H', ID_SMOOTH_ALL},
            {ALT, 'R', ID_MODE_HEIGHT}, {ALT, 'Q', ID_MODE_BLEND}, {ALT, 'W', ID_MODE_PAINT_MUL}, {ALT, 'E', ID_MODE_PAINT_ADD},
            {ALT, 'T', ID_MODE_PROP}, {ALT, 'A', ID_MODE_AREA}, {ALT, 'S', ID_MODE_TROOP}, {ALT, 'D', ID_MODE_ATTRIBUTE},
            {ALT, 'F', ID_MODE_RIVER}, {ALT, 'G', ID_MODE_PATH},
            {ALT, '1', ID_BRUSH_FIRST}, {ALT, '2', ID_BRUSH_FIRST + 1}, {ALT, '3', ID_BRUSH_FIRST + 2}, {ALT, '4', ID_BRUSH_FIRST + 3},
            {ALT, '5', ID_BRUSH_FIRST + 4}, {ALT, '6', ID_BRUSH_LAST},
            {0, '[', ID_PREVIOUS_BRUSH}, {0, ']', ID_NEXT_BRUSH}, {ALT, 'Z', ID_STRENGTH_DOWN}, {ALT, 'X', ID_STRENGTH_UP}}}},
    .texts = {
        {IDR_MAINFRAME, "TWMapTool\n\nTWMapTool\nTWMapTool Files (*.twmap)\n.twmap\nTWMapTool.Document\nTWMapTool.Document"},
        {ID_INDICATOR_POSITION, "x: 0.0000 y: 0.0000 z: 0.0000"}, {ID_INDICATOR_LINE, "Line Index : 0"},
        {IDS_TIP_PROP, "L Key: Toggle Prop Alpha on/off\r\nHome Key : recovery prop Y position\r\nN Key : Update Attribute of selected props.\r\nK Key : replace prop."},
        {IDS_TIP_RIVER, "Space Key : Change Line.\r\nShift+Del : Erase All."},
        {IDS_TIP_ATTRIBUTE, "Shift+L Click : Erase Attribute\r\nCtrl+L Click : Fill Attribute.\r\nSpace Key : Change Attribute"},
        {IDS_TIP_PATH, "Ctrl+L Click : Add a line to the selected path\r\nCtrl+Del : Erase selected path\r"},

        {ID_FILE_NEW, "Create a new map\nNew"}, {ID_FILE_OPEN, "Open a map\nOpen"}, {ID_FILE_SAVE, "Save the map\nSave"},
        {ID_EDIT_CUT, "Cut the selection to the clipboard\nCut"}, {ID_EDIT_COPY, "Copy the selection to the clipboard\nCopy"},
        {ID_EDIT_PASTE, "Paste at the mouse\nPaste"}, {ID_MINIMAP, "Save a picture of the whole map\nGet Mini-map"},
        {ID_FILE_PRINT, "Print the view\nPrint"}, {ID_APP_ABOUT, "Count props and billboards\nAbout"},
        {ID_REVIEW_TIP, "Show the keys of this mode again\nReview Tooltip"}, {ID_VIEW_NORMALS, "Show the terrain's normals\nView Normal Vector"},
        {ID_WIREFRAME, "Show the terrain as wires\nToggle Wire Frame"}, {ID_VIEW_GRID, "Show the cells of the terrain\nView Grid"},
        {ID_VIEW_ATTRIBUTE, "Show where units can walk\nView Attribute"}, {ID_TOGGLE_BILLBOARDS, "Toggle Billboard\nToggle Billboard"},
        {ID_MODE_BLEND, "Paint the terrain's layers\nBlend Draw"}, {ID_MODE_PAINT_MUL, "Paint the terrain darker\nVertex Paint Mul"},
        {ID_MODE_PAINT_ADD, "Paint the terrain lighter\nVertex Paint Add"}, {ID_MODE_HEIGHT, "Raise, lower and smooth the terrain\nHeight Edit"},
        {ID_MODE_PROP, "Put Prop\nPut Prop"}, {ID_MODE_BILLBOARD, "Put Billboard Prop\nPut Billboard Prop"}, {ID_MODE_AREA, "Area Edit\nArea Edit"},
        {ID_MODE_TROOP, "Troop Edit\nTroop Edit"}, {ID_MODE_ATTRIBUTE, "Paint where units can walk\nAttribute Edit"},
        {ID_MODE_RIVER, "River Edit\nRiver Edit"}, {ID_MAKE_WATER_MESH, "Write the water for the modelling package\nMake water mesh"},
        {ID_WATER_HEIGHT, "Height and width of the water\nWater height"}, {ID_MODE_PATH, "Path Edit\nPath Edit"},
        {ID_HEIGHT_LOAD_BAR, "Take the heights from a picture\nHeight Load"}, {ID_HEIGHT_FIXED, "Raising stops at the highest height\nHeight Fixed"},
        {ID_PREVIOUS_LAYER, "The layer before\nPrevious layer"}, {ID_NEXT_LAYER, "The next layer\nNext layer"},
        {ID_PREVIOUS_BRUSH, "A smaller brush\nPrevious brush"}, {ID_NEXT_BRUSH, "A larger brush\nNext brush"},
        {ID_PROP_FIXED, "Props stand in the middle of cells\nProp Fixed"}, {ID_PROP_LIST, "Show Prop List\nShow Prop List"},
        {ID_LOCK_PROP, "Pick props by their picture\nLock Prop"}, {ID_VIEW_LIGHT, "Show where the light comes from\nView Light"},
        {ID_TEST_TRIGGER, "Look for names that triggers do not find\nTest trigger"}, {ID_TRIGGER_SORT, "Change the order of the triggers\nTrigger Sort"},
    },
    .images = {
        {IDR_MAINFRAME, "standard.png", 16}, {IDR_TOOLBAR_2, "standard2.png", 16}, {IDR_TOOLBAR_3, "standard3.png", 16},
        {IDB_PANES, "panes.png", 16}, {IDB_TASK_ITEMS, "taskitems.png", 16}, {IDB_TASK_GROUPS, "taskgroups.png", 24}, {IDB_TABS, "tabs.png", 16},
        {IDB_DRAG, "drag.png", 30}, {IDB_PROP_TREE, "proptree.png", 16}, {IDB_TRIGGER_TREE, "triggertree.png", 14}, {IDB_LAYERS, "layers.png", 32},
        {IDB_BRUSHES, "brushes.png", 32}, {IDR_ICON, "icon.png"}},
    .toolbars = {
        {IDR_MAINFRAME, "Standard", IDR_MAINFRAME, {
            ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE, 0, ID_EDIT_CUT, ID_EDIT_COPY, ID_EDIT_PASTE, 0, ID_MINIMAP, ID_FILE_PRINT, ID_APP_ABOUT, ID_REVIEW_TIP, 0,
            ID_VIEW_NORMALS, ID_WIREFRAME, ID_VIEW_GRID, ID_VIEW_ATTRIBUTE, ID_TOGGLE_BILLBOARDS, 0, ID_MODE_BLEND, 0, ID_MODE_PAINT_MUL, ID_MODE_PAINT_ADD, 0,
            ID_MODE_HEIGHT, ID_MODE_PROP, ID_MODE_BILLBOARD, ID_MODE_AREA, ID_MODE_TROOP, ID_MODE_ATTRIBUTE, 0,
            ID_MODE_RIVER, ID_MAKE_WATER_MESH, ID_WATER_HEIGHT, 0, ID_MODE_PATH}},
        {IDR_TOOLBAR_2, "Standard 2", IDR_TOOLBAR_2, {
            ID_HEIGHT_LOAD_BAR, ID_HEIGHT_FIXED, 0, ID_PREVIOUS_LAYER, ID_NEXT_LAYER, 0, ID_PREVIOUS_BRUSH, ID_NEXT_BRUSH, 0, ID_PROP_FIXED, 0,
            ID_PROP_LIST, ID_LOCK_PROP, ID_VIEW_LIGHT}},
        {IDR_TOOLBAR_3, "Standard 3", IDR_TOOLBAR_3, {ID_TEST_TRIGGER, 0, ID_TRIGGER_SORT}},
    },
    .dialogs = {
        {IDD_ABOUT, "About TWMapTool", {
            {DLG_ICON, IDR_ICON}, {DLG_LABEL, -1, "TWMapTool Version 1.0.1.0"}, {DLG_ROW},
            {DLG_LABEL, -1, "Prop count"}, {DLG_EDIT, IDC_PROP_COUNT, "", ES_READONLY}, {DLG_ROW},
            {DLG_LABEL, -1, "Billboard Count"}, {DLG_EDIT, IDC_BILLBOARD_COUNT, "", ES_READONLY}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_MAP_SIZE, "TWMapTool - Map Size -", {
            {DLG_LABEL, -1, "Map X Size"}, {DLG_EDIT, IDC_X_SIZE, "", ES_NUMBER}, {DLG_LABEL, -1, "meter"}, {DLG_ROW},
            {DLG_LABEL, -1, "Map Y Size"}, {DLG_EDIT, IDC_Y_SIZE, "", ES_NUMBER}, {DLG_LABEL, -1, "meter"}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_HEIGHT_SET, "Height Initialize", {
            {DLG_GROUP, -1, "[ Height Info ]"}, {DLG_LABEL, IDC_HEIGHT_LABEL, "Height Inc/Dec"}, {DLG_EDIT, IDC_HEIGHT_VALUE}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_MINIMAP_SIZE, "Mini-map size", {
            {DLG_LABEL, -1, "Mini map size"}, {DLG_COMBO, IDC_MINIMAP_SIZE, "", CBS_DROPDOWNLIST}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_WATER_INFO, "Water Info", {
            {DLG_LABEL, -1, "Width"}, {DLG_EDIT, IDC_WATER_WIDTH}, {DLG_ROW}, {DLG_LABEL, -1, "Height"}, {DLG_EDIT, IDC_WATER_HEIGHT}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_SCALE, "Prop setting", {
            {DLG_LABEL, -1, "X Scale"}, {DLG_EDIT, IDC_SCALE_X, "", 0, 50}, {DLG_SLIDER, IDC_SCALE_SLIDER_X, "", TBS_AUTOTICKS}, {DLG_ROW},
            {DLG_LABEL, -1, "Y Scale"}, {DLG_EDIT, IDC_SCALE_Y, "", 0, 50}, {DLG_SLIDER, IDC_SCALE_SLIDER_Y, "", TBS_AUTOTICKS}, {DLG_ROW},
            {DLG_LABEL, -1, "Z Scale"}, {DLG_EDIT, IDC_SCALE_Z, "", 0, 50}, {DLG_SLIDER, IDC_SCALE_SLIDER_Z, "", TBS_AUTOTICKS}, {DLG_ROW},
            {DLG_LABEL, -1, "Rotate"}, {DLG_EDIT, IDC_SCALE_TURN, "", 0, 50}, {DLG_SLIDER, IDC_SCALE_SLIDER_TURN, "", TBS_AUTOTICKS}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}, {DLG_PUSH, IDC_SCALE_DEFAULT, "Default"}}},
        {IDD_PROP_LIST, "PropList Dialog", {{DLG_LIST, IDC_PROP_LIST, "", LVS_SINGLESEL | LVS_SHOWSELALWAYS, 300, 360}, {DLG_ROW}, {DLG_PUSH, IDOK, "Close"}}},
        {IDD_PLACE_LIST, "Select", {
            {DLG_LISTBOX, IDC_PLACE_LIST, "", LBS_NOTIFY, 180, 360}, {DLG_STATIC, IDC_PLACE_PLAN, "", 0, 360, 360},
            {DLG_SCROLL, IDC_PLACE_ZOOM, "", SBS_VERT, 16, 360}, {DLG_ROW},
            {DLG_CHECK, IDC_PLACE_NAMES, "Show name"}, {DLG_LABEL, IDC_PLACE_ZOOM_TEXT, "Zoom in: X 1.0"}, {DLG_ROW},
            {DLG_DEFPUSH, IDC_PLACE_SELECT, "Select"}, {DLG_PUSH, IDC_PLACE_CANCEL, "Cancel"}}},
        {IDD_TEXT_LIST, "Text", {
            {DLG_LISTBOX, IDC_TEXT_TABLES, "", LBS_NOTIFY, 220, 300}, {DLG_LISTBOX, IDC_TEXT_LIST, "", LBS_NOTIFY, 420, 300}, {DLG_ROW},
            {DLG_LABEL, -1, "Text"}, {DLG_EDIT, IDC_TEXT_TEXT, "", 0, 480}, {DLG_ROW},
            {DLG_LABEL, -1, "Number"}, {DLG_EDIT, IDC_TEXT_ID}, {DLG_ROW}, {DLG_PUSH, IDC_TEXT_EXIT, "Exit"}}},
        {IDD_TRIGGER_ORDER, "Trigger Change", {
            {DLG_LISTBOX, IDC_TEXT_LIST, "", LBS_NOTIFY | LBS_EXTENDEDSEL, 360, 360}, {DLG_ROW},
            {DLG_PUSH, IDC_TRIGGER_UP, "▲"}, {DLG_PUSH, IDC_TRIGGER_DOWN, "▼"}, {DLG_PUSH, IDC_TRIGGER_TOGGLE, "Enable/Disable"},
            {DLG_PUSH, IDC_TRIGGER_CLOSE, "Close"}}},
        {IDD_COMMAND, "Command", {
            {DLG_LABEL, -1, "Command"}, {DLG_EDIT, IDC_COMMAND, "", 0, 300}, {DLG_ROW},
            {DLG_EDIT, IDC_OUTPUT, "", ES_MULTILINE | ES_READONLY, 380, 180}}},
        {IDD_SKIN_LIST, "Skin list", {
            {DLG_GROUP, -1, "[ Skin list for replace ]"}, {DLG_LISTBOX, IDC_SKIN_LIST}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
    },
};
// clang-format on
