/*
 * Builds one constant table of menus, shortcuts, texts, pictures, cursors, toolbars and dialog
 * layouts; there is no logic here. The command IDs tie its parts together: ID_FILE_SAVE, for
 * example, appears in a menu, in the accelerators, in the texts and in a toolbar, so a change to a
 * command has to be followed through each of them. The words behind \t in a menu entry are only a
 * label, and the key itself is set under .accelerators. Dialogs are described as controls in
 * sequence, broken into lines by DLG_ROW. VIEWS stands apart because both the main menu and the
 * context menu of the view contain it.
 */
#include "resource.h"
#include "toolkit.h"

// clang-format off
static const MenuItem VIEWS = {"Views", {
    {ID_VIEW_PERSPECTIVE, "Perspective\tP"}, {}, {ID_VIEW_TOP, "Top\tT"}, {ID_VIEW_BOTTOM, "Bottom"}, {ID_VIEW_FRONT, "Front\tF"}, {ID_VIEW_BACK, "Back"},
    {ID_VIEW_LEFT, "Left\tL"}, {ID_VIEW_RIGHT, "Right"}}};

// Designated initialisers have to keep the order in which ProgramResources declares its members.
// The seven fields of the IDR_MAINFRAME text are told apart by position, so the empty second one
// must stay. Entries of context menus are also chosen by position: the tests press Down twice for
// Copy Element and three times for Paste Element, and {} does not count. Control numbers are
// unique within one dialog only; 1004 is a name in one and Z in another. WS_GROUP on the first
// radio button starts its group. UDS_AUTOBUDDY takes the control before it, so spin 1041 must
// directly follow edit 1005.
const ProgramResources g_Resources = {
    .menus = {
        {IDR_MAINFRAME, {
            {"파일(&F)", {
                {ID_FILE_NEW, "새로 만들기(&N)\tCtrl+N"}, {ID_FILE_OPEN, "열기(&O)...\tCtrl+O"}, {ID_FILE_SAVE, "저장(&S)\tCtrl+S"},
                {ID_FILE_SAVE_AS, "다른 이름으로 저장(&A)..."}, {}, {ID_EXPORT, "Export(&E)\tCtrl+E"}, {}, {ID_FILE_MRU_FIRST, "최근 파일"}, {},
                {ID_APP_EXIT, "끝내기(&X)"}}},
            {"편집(&E)", {{ID_DELETE, "Delete\tDelete"}}},
            {"보기(&V)", {
                VIEWS, {ID_SHOW_GRID, "Show Grid\tG"}, {ID_VIEW_MAXIMIZE, "Min/Max Toggle\tAlt+W"}, {},
                {ID_VIEW_TOOLBAR, "도구 모음(&T)"}, {ID_VIEW_STATUS_BAR, "상태 표시줄(&S)"}, {}, {ID_VIEW_PANES, "Panes"}}},
            {"View Control", {
                {ID_VIEW_SELECT, "Select\tEsc"}, {}, {ID_VIEW_ZOOM, "Zoom\tAlt+Z"}, {ID_VIEW_ZOOM_ALL, "Zoom All"}, {ID_VIEW_ZOOM_EXTENTS, "Zoom Extents"},
                {ID_VIEW_ZOOM_EXTENTS_ALL, "Zoom Extents All"}, {ID_VIEW_FIELD_OF_VIEW, "Field of View"}, {ID_VIEW_PAN, "Pan"},
                {ID_VIEW_ARC_ROTATE, "Arc Rotate\tCtrl+R"}}},
            {"Play Control", {
                {ID_PLAY_REWIND, "Rewind\tHome"}, {ID_PLAY_PREV, "Prev\t,"}, {ID_PLAY_STOP, "Play/Stop\t/"}, {ID_PLAY_NEXT, "Next\t."},
                {ID_PLAY_FORWARD, "Forward\tEnd"}, {}, {ID_PLAY_LOOP, "Loop On/Off"}}},
            {"Pane Window", {
                {ID_WINDOW_WORKSPACE, "Workspace Window"}, {ID_WINDOW_PARTICLE_LIST, "Particle List Window"},
                {ID_WINDOW_PARTICLE_PREVIEW, "Particle Preview Window"}, {ID_WINDOW_FRAME_CONTROL, "Frame Control Window"},
                {ID_WINDOW_KEY_CONTROL, "Key Control Window"}, {ID_WINDOW_PROPERTIES, "Properties Window"},
                {ID_WINDOW_TABLE_GRAPH, "Table Graph Window"}, {ID_WINDOW_TABLE_COLOR, "Table Color Window"}, {},
                {ID_WINDOW_GENERATOR, "Particle Generator / Controller Window"}}},
            {"도움말(&H)", {{ID_APP_ABOUT, "QMFXTool 정보(&A)..."}}}}},
        {IDR_CONTEXT, {
            {"Particle List Context", {
                {ID_ADD, "Add"}, {ID_REMOVE, "Remove"}, {ID_MODIFY, "Modify"}, {}, {ID_CREATE_PARTICLE, "Create Particle"}, {},
                {ID_LOAD_PACKAGE, "Load Package"}, {ID_SAVE_PACKAGE, "Save Package"}}},
            {"Frame Grid Context", {
                {ID_REMOVE, "Remove"}, {}, {ID_COPY_ELEMENT, "Copy Element"}, {ID_PASTE_ELEMENT, "Paste Element"}, {},
                {ID_ADD_ROW, "Add Vertical line"}, {ID_REMOVE_ROW, "Decline Vertical line"}}},
            {"WorkSpace Context", {{ID_REMOVE, "Remove"}, {}, {ID_UP, "Up"}, {ID_DOWN, "Down"}}},
            {"View Context", {VIEWS, {}, {ID_SHOW_GRID, "Show Grid"}, {ID_VIEW_MAXIMIZE, "Min/Max Toggle"}}},
            {"Position Context", {{ID_REMOVE_KEY, "Remove"}, {ID_RESET_KEYS, "Reset"}, {}, {ID_IMPORT_KEYS, "Import saf"}}},
            {"Particle Generator Tree Context", {
                {ID_ADD, "Add Object"}, {ID_REMOVE, "Remove Object"}, {}, {ID_COPY_EMITTER, "Copy"}, {ID_PASTE_EMITTER, "Paste"}}},
            {"Texture View Type", {{ID_SHOW_ALPHA, "Show Alpha"}, {ID_RELOAD_TEXTURE, "Reload Texture"}}}}},
    },
    .accelerators = {
        {IDR_MAINFRAME, {
            {ACC_VIRTKEY | ACC_CONTROL, 'N', ID_FILE_NEW}, {ACC_VIRTKEY | ACC_CONTROL, 'O', ID_FILE_OPEN}, {ACC_VIRTKEY | ACC_CONTROL, 'S', ID_FILE_SAVE},
            {ACC_VIRTKEY | ACC_CONTROL, 'E', ID_EXPORT}, {ACC_VIRTKEY, 'F', ID_VIEW_FRONT}, {ACC_VIRTKEY, 'L', ID_VIEW_LEFT},
            {ACC_VIRTKEY, 'P', ID_VIEW_PERSPECTIVE}, {ACC_VIRTKEY, 'T', ID_VIEW_TOP}, {ACC_VIRTKEY, VK_ESCAPE, ID_VIEW_SELECT},
            {ACC_VIRTKEY | ACC_ALT, 'Z', ID_VIEW_ZOOM}, {ACC_VIRTKEY | ACC_CONTROL, 'R', ID_VIEW_ARC_ROTATE}, {ACC_VIRTKEY | ACC_ALT, 'W', ID_VIEW_MAXIMIZE},
            {ACC_VIRTKEY, 'G', ID_SHOW_GRID}, {ACC_VIRTKEY, VK_DELETE, ID_DELETE}, {ACC_VIRTKEY, VK_HOME, ID_PLAY_REWIND}, {0, ',', ID_PLAY_PREV},
            {0, '/', ID_PLAY_STOP}, {0, '.', ID_PLAY_NEXT}, {ACC_VIRTKEY, VK_END, ID_PLAY_FORWARD},
            {ACC_VIRTKEY | ACC_CONTROL, '1', ID_ACTIVATE_FIRST}, {ACC_VIRTKEY | ACC_CONTROL, '2', ID_ACTIVATE_FIRST + 1},
            {ACC_VIRTKEY | ACC_CONTROL, '3', ID_ACTIVATE_FIRST + 2}, {ACC_VIRTKEY | ACC_CONTROL, '4', ID_ACTIVATE_FIRST + 3},
            {ACC_VIRTKEY | ACC_CONTROL, '5', ID_ACTIVATE_FIRST + 4}, {ACC_VIRTKEY | ACC_CONTROL, '6', ID_ACTIVATE_FIRST + 5},
            {ACC_VIRTKEY | ACC_CONTROL, '7', ID_ACTIVATE_FIRST + 6}, {ACC_VIRTKEY | ACC_CONTROL, '8', ID_ACTIVATE_LAST}}}},
    .texts = {
        {IDR_MAINFRAME, "QMFXTool\n\nQMFXTool\nQMFXTool Files (*.fxw)\n.fxw\nQMFXTool.Document\nFX Workspace File"},
        {ID_FILE_NEW, "Start a new, empty workspace\n새로 만들기"},
        {ID_FILE_OPEN, "Open a project\n열기"},
        {ID_FILE_SAVE, "Save the project\n저장"},
        {ID_FILE_SAVE_AS, "Save the project under another name\nSave As"},
        {ID_EXPORT, "Write the effect as the game loads it\nExport"},
        {ID_APP_ABOUT, "Show the program's version\nAbout"},
        {ID_APP_EXIT, "Quit the program\nExit"},
        {ID_DELETE, "Remove what is selected\nDelete"},
        {ID_VIEW_SELECT, "Select keys in the view\nSelect"},
        {ID_VIEW_ZOOM, "Move the camera of the active view forward and back\nZoom"},
        {ID_VIEW_ZOOM_ALL, "Move the cameras of all views forward and back\nZoom All"},
        {ID_VIEW_ZOOM_EXTENTS, "Zoom Extents\nZoom Extents"},
        {ID_VIEW_ZOOM_EXTENTS_ALL, "Zoom Extents All\nZoom Extents All"},
        {ID_VIEW_FIELD_OF_VIEW, "Field of View\nField of View"},
        {ID_VIEW_PAN, "Move the camera across the view\nPan"},
        {ID_VIEW_ARC_ROTATE, "Turn the camera about its pivot\nArc Rotate"},
        {ID_VIEW_MAXIMIZE, "Show the active view alone, or all four\nMin/Max Toggle"},
        {ID_SHOW_GRID, "Show or hide the grid\nShow Grid"},
        {ID_PLAY_REWIND, "Go to the first frame\nRewind"},
        {ID_PLAY_PREV, "Go back one frame\nPrev"},
        {ID_PLAY_STOP, "Play or stop the effect\nPlay/Stop"},
        {ID_PLAY_NEXT, "Go forward one frame\nNext"},
        {ID_PLAY_FORWARD, "Go to the last frame\nForward"},
        {ID_PLAY_LOOP, "Repeat the effect\nLoop On/Off"},
        {ID_WINDOW_WORKSPACE, "Show or hide the workspace\nWorkspace Window"},
        {ID_WINDOW_PARTICLE_LIST, "Show or hide the particle list\nParticle List Window"},
        {ID_WINDOW_PARTICLE_PREVIEW, "Show or hide the particle preview\nParticle Preview Window"},
        {ID_WINDOW_FRAME_CONTROL, "Show or hide the frame control\nFrame Control Window"},
        {ID_WINDOW_KEY_CONTROL, "Show or hide the key control\nKey Control Window"},
        {ID_WINDOW_PROPERTIES, "Show or hide the properties\nProperties Window"},
        {ID_WINDOW_TABLE_GRAPH, "Show or hide the table graph\nTable Graph Window"},
        {ID_WINDOW_TABLE_COLOR, "Show or hide the table color\nTable Color Window"},
        {ID_WINDOW_GENERATOR, "Show the particle generator or the 3D view\nParticle Generator / Controller Window"},
        {ID_VIEW_TOOLBAR, "Show or hide the toolbars\nToolbars"},
        {ID_VIEW_STATUS_BAR, "Show or hide the status bar\nStatus Bar"},
    },
    .images = {
        {IDR_MAINFRAME, "standard.png", 24}, {IDR_VIEW_CONTROL, "viewcontrol.png", 16}, {IDR_PLAY_CONTROL, "playcontrol.png", 16},
        {IDB_PANES, "panes.png", 16}, {IDB_PARTICLE_LIST, "particlelist.png", 16}, {IDB_WORKSPACE, "workspace.png", 16},
        {IDB_GENERATOR, "generator.png", 16}, {IDB_CHECK, "check.png", 16}, {IDB_PLAY, "play.png", 16}, {IDB_LOOP, "loop.png", 16},
        {IDB_ALPHA_GROUND, "alphaground.png"}, {IDR_ICON, "icon.png"}},
    .cursors = {
        {IDC_CURSOR_ADD, "cursoradd.png", 2, 1}, {IDC_CURSOR_REMOVE, "cursorremove.png", 2, 1}, {IDC_CURSOR_ARC_ROTATE, "cursorrotate.png", 11, 11},
        {IDC_CURSOR_PAN, "cursorpan.png", 11, 11}, {IDC_CURSOR_ZOOM, "cursorzoom.png", 11, 11}, {IDC_CURSOR_ZOOM_ALL, "cursorzoomall.png", 11, 11}},
    .toolbars = {
        {IDR_MAINFRAME, "Standard", IDR_MAINFRAME, {ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE, 0, ID_APP_ABOUT}},
        {IDR_VIEW_CONTROL, "View Control", IDR_VIEW_CONTROL, {
            ID_VIEW_SELECT, 0, ID_VIEW_ZOOM, ID_VIEW_ZOOM_ALL, ID_VIEW_ZOOM_EXTENTS, ID_VIEW_ZOOM_EXTENTS_ALL, ID_VIEW_FIELD_OF_VIEW, ID_VIEW_PAN,
            ID_VIEW_ARC_ROTATE, ID_VIEW_MAXIMIZE}},
        {IDR_PLAY_CONTROL, "Play Control", IDR_PLAY_CONTROL, {
            ID_PLAY_REWIND, ID_PLAY_PREV, ID_PLAY_STOP, ID_PLAY_NEXT, ID_PLAY_FORWARD, 0, ID_PLAY_LOOP}},
        {IDR_SHOW_HIDE, "Show/Hide Window", IDB_PANES, {   // only gives the menu its pictures
            ID_WINDOW_FRAME_CONTROL, ID_WINDOW_PARTICLE_LIST, ID_WINDOW_PARTICLE_PREVIEW, ID_WINDOW_WORKSPACE, ID_WINDOW_PROPERTIES,
            ID_WINDOW_TABLE_GRAPH, ID_WINDOW_TABLE_COLOR, ID_WINDOW_KEY_CONTROL}}},
    .dialogs = {
        {IDD_ABOUT, "About QMFXTool", {{DLG_ICON, -1, "#175"}, {DLG_LABEL, -1, "FX Tool Version 1.0", 0, 200}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_PARTICLE_LIST, "", {{DLG_TREE, 1001, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_EDITLABELS | TVS_SHOWSELALWAYS}}},
        {IDD_PARTICLE_PREVIEW, "", {}},
        {IDD_WORKSPACE, "", {{DLG_TREE, 1001, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_EDITLABELS | TVS_SHOWSELALWAYS}}},
        {IDD_FRAME_CONTROL, "", {}},
        {IDD_PROPERTIES, "", {}},
        {IDD_TABLE_GRAPH, "", {}},
        {IDD_TABLE_COLOR, "", {}},
        {IDD_KEY_CONTROL, "", {{DLG_LABEL, -1, "Select \"Position\" or \"Rotate\" of an element in the Workspace to edit its keys here."}}},
        {IDD_PARTICLE_GENERATOR, "", {
            {DLG_TREE, 1001, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS}, {DLG_GROUP, 1025, " Parameter Setting"}, {DLG_END}, {DLG_ROW},
            {DLG_GROUP, 1010, "Texture"}, {DLG_END}, {DLG_STATIC, 1011, "", 0, 150, 150}, {DLG_LABEL, 1012, "Texture Information", 0, 194, 46}, {DLG_ROW},
            {DLG_PUSH, 1029, "<", 0, 19, 22}, {DLG_PUSH, 1008, ">", 0, 19, 22}, {DLG_PUSH, 1030, "<", 0, 19, 22}, {DLG_PUSH, 1009, ">", 0, 19, 22},
            {DLG_PUSH, 1031, "<", 0, 19, 22}, {DLG_PUSH, 1013, ">", 0, 19, 22}, {DLG_EDIT, 1002, "", ES_READONLY | ES_AUTOHSCROLL}, {DLG_PUSH, 4, "Change"}, {DLG_ROW},
            {DLG_CHECK, 1039, "Auto Save"}, {DLG_PUSH, 1027, "Save"}, {DLG_PUSH, 1028, "Restore"}}},
        {IDD_LIST_ENTRY, "Add Element", {
            {DLG_LABEL, -1, "File name"}, {DLG_EDIT, 1002, "", ES_AUTOHSCROLL, 260}, {DLG_PUSH, 1003, "...", 0, 30}, {DLG_ROW},
            {DLG_LABEL, -1, "Usable name"}, {DLG_EDIT, 1004, "", ES_AUTOHSCROLL, 260}, {DLG_ROW},
            {DLG_LABEL, -1, "Usable icon"}, {DLG_EDIT, 1005, "", ES_CENTER, 30}, {DLG_LABEL, -1, "Text"}, {DLG_CUSTOM, 1006, "ColorButton", 0, 50, 22},
            {DLG_LABEL, -1, "Back"}, {DLG_CUSTOM, 1007, "ColorButton", 0, 50, 22}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_CREATE_PARTICLE, "Create Particle", {
            {DLG_LABEL, -1, "Particle name"}, {DLG_EDIT, 1004, "", ES_AUTOHSCROLL, 260}, {DLG_ROW},
            {DLG_LABEL, -1, "File name"}, {DLG_EDIT, 1002, "", ES_AUTOHSCROLL, 260}, {DLG_PUSH, 1003, "...", 0, 30}, {DLG_ROW},
            {DLG_LABEL, -1, "Usable icon"}, {DLG_EDIT, 1005, "", ES_CENTER, 30}, {DLG_LABEL, -1, "Text"}, {DLG_CUSTOM, 1006, "ColorButton", 0, 50, 22},
            {DLG_LABEL, -1, "Back"}, {DLG_CUSTOM, 1007, "ColorButton", 0, 50, 22}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_ADD_POSITION, "Add Position", {
            {DLG_RADIO, 1015, "Set the last position", WS_GROUP}, {DLG_ROW}, {DLG_RADIO, 1016, "Set specific position"}, {DLG_ROW},
            {DLG_LABEL, -1, "X :"}, {DLG_EDIT, 1002, "0.00", ES_RIGHT, 70}, {DLG_LABEL, -1, "Y :"}, {DLG_EDIT, 1003, "0.00", ES_RIGHT, 70},
            {DLG_LABEL, -1, "Z :"}, {DLG_EDIT, 1004, "0.00", ES_RIGHT, 70}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_ADD_ROTATION, "Add Rotation", {
            {DLG_RADIO, 1015, "Set the last rotation value", WS_GROUP}, {DLG_ROW}, {DLG_RADIO, 1016, "Set rotation value"}, {DLG_ROW},
            {DLG_LABEL, -1, "X :"}, {DLG_EDIT, 1002, "0.00", ES_RIGHT, 70}, {DLG_LABEL, -1, "Y :"}, {DLG_EDIT, 1003, "0.00", ES_RIGHT, 70},
            {DLG_LABEL, -1, "Z :"}, {DLG_EDIT, 1004, "0.00", ES_RIGHT, 70}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_ADD_VALUE, "Custom Value", {
            {DLG_RADIO, 1015, "Set the last value", WS_GROUP}, {DLG_ROW}, {DLG_RADIO, 1016, "Set specific value"}, {DLG_ROW},
            {DLG_LABEL, -1, "Value :"}, {DLG_EDIT, 1002, "0.00", ES_RIGHT, 70}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_IMPORT, "Import Animation Keys", {
            {DLG_RADIO, 1015, "오브젝트의 길이에 마춰 에니메이션 데이타 스케일링", WS_GROUP}, {DLG_ROW},
            {DLG_RADIO, 1016, "오브젝트의 길이까지만 에니메이션 데이타 Import"}, {DLG_ROW},
            {DLG_RADIO, 1017, "에니메이션 데이타 길이에 마춰 오브젝트 길이 늘임"}, {DLG_ROW},
            {DLG_LABEL, -1, "Select Ani Index"}, {DLG_EDIT, 1005, "", ES_NUMBER | ES_RIGHT, 60}, {DLG_SPIN, 1041, "", UDS_SETBUDDYINT | UDS_AUTOBUDDY | UDS_ARROWKEYS},
            {DLG_LABEL, -1, "/"}, {DLG_EDIT, 1006, "", ES_READONLY | ES_RIGHT, 50}, {DLG_ROW},
            {DLG_LABEL, -1, "Select Bone"}, {DLG_COMBO, 1040, "", CBS_DROPDOWNLIST, 200}, {DLG_ROW},
            {DLG_GROUP, -1, " SAF Information"}, {DLG_LABEL, -1, "Length"}, {DLG_EDIT, 1002, "", ES_READONLY | ES_RIGHT, 60}, {DLG_ROW},
            {DLG_LABEL, -1, "Key Count"}, {DLG_EDIT, 1003, "", ES_READONLY | ES_RIGHT, 60}, {DLG_END},
            {DLG_GROUP, -1, " Object Information "}, {DLG_LABEL, -1, "Length"}, {DLG_EDIT, 1004, "", ES_READONLY | ES_RIGHT, 60}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
    },
};
// clang-format on
