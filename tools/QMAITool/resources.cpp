#include "resource.h"
#include "toolkit.h"

// clang-format off
const ProgramResources g_Resources = {
    .menus = {
        {IDR_MAINFRAME, {
            {"&File", {
                {ID_FILE_NEW, "&New\tCtrl+N"}, {ID_FILE_OPEN, "&Open...\tCtrl+O"}, {ID_FILE_SAVE, "&Save\tCtrl+S"}, {},
                {ID_FILE_PRINT_SETUP, "P&rint Setup..."}, {}, {ID_FILE_MRU_FIRST, "Recent File"}, {}, {ID_APP_EXIT, "E&xit"}}},
            {"&Edit", {
                {ID_EDIT_UNDO, "&Undo\tCtrl+Z"}, {}, {ID_EDIT_CUT, "Cu&t\tCtrl+X"}, {ID_EDIT_COPY, "&Copy\tCtrl+C"}, {ID_EDIT_PASTE, "&Paste\tCtrl+V"}}},
            {"&View", {{ID_VIEW_TOOLBAR, "&Toolbar"}, {ID_VIEW_STATUS_BAR, "&Status Bar"}, {}, {ID_VIEW_PANES, "Panes"}}},
            {"&Help", {{ID_APP_ABOUT, "&About QMAITool..."}}}}},
        {IDR_AI_CONTEXT, {
            {"AI Context", {{ID_CREATE_FOLDER, "Create Folder"}, {ID_REMOVE, "Remove"}, {}, {ID_UP, "Up"}, {ID_DOWN, "Down"}}}}},
    },
    .accelerators = {
        {IDR_MAINFRAME, {
            {ACC_VIRTKEY | ACC_CONTROL, 'N', ID_FILE_NEW}, {ACC_VIRTKEY | ACC_CONTROL, 'O', ID_FILE_OPEN}, {ACC_VIRTKEY | ACC_CONTROL, 'S', ID_FILE_SAVE},
            {ACC_VIRTKEY | ACC_CONTROL, 'Z', ID_EDIT_UNDO}, {ACC_VIRTKEY | ACC_CONTROL, 'X', ID_EDIT_CUT}, {ACC_VIRTKEY | ACC_CONTROL, 'C', ID_EDIT_COPY},
            {ACC_VIRTKEY | ACC_CONTROL, 'V', ID_EDIT_PASTE}}}},
    .texts = {
        {IDR_MAINFRAME, "QMAITool\n\nQMAITool\nQMAITool Files (*.ai)\n.ai\nQuillmarrow_AI_Script_File\nQuillmarrow AI Script File"},
        {ID_FILE_NEW, "Create a new document\nNew"},
        {ID_FILE_OPEN, "Open an existing document\nOpen"},
        {ID_FILE_SAVE, "Save all changed AI scripts\nSave"},
        {ID_FILE_PRINT_SETUP, "Change the printing options\nPrint Setup"},
        {ID_APP_EXIT, "Quit the application\nExit"},
        {ID_VIEW_TOOLBAR, "Show or hide the toolbar\nToggle ToolBar"},
        {ID_VIEW_STATUS_BAR, "Show or hide the status bar\nToggle StatusBar"},
        {ID_APP_ABOUT, "Display program information, version number and copyright\nAbout"},
    },
    .images = {{IDR_MAINFRAME, "toolbar.png", 16, RGB(0, 255, 0)}, {IDB_TREE, "tree.png", 16, RGB(0, 255, 0)}, {IDR_ICON, "icon.png"}},
    .toolbars = {{IDR_MAINFRAME, "Standard", IDR_MAINFRAME, {ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE, 0, ID_APP_ABOUT}}},
    .dialogs = {
        {IDD_ABOUT, "About QMAITool", {{DLG_ICON, -1, "#133"}, {DLG_LABEL, -1, "QMAITool Version 1.0", 0, 200}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_CHAR_LIST, "", {{DLG_TREE, IDC_TREE, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS}}},
        {IDD_FUNCTION_LIST, "", {{DLG_LIST, IDC_FUNCTION_LIST, "", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS}}},
        {IDD_AI_SETTING, "", {{DLG_TREE, IDC_TREE, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_EDITLABELS | TVS_SHOWSELALWAYS}}},
        {IDD_PROPERTY, "", {}},
        {IDD_DESCRIPTION, "", {{DLG_EDIT, IDC_DESCRIPTION, "", ES_MULTILINE | ES_WANTRETURN | ES_AUTOVSCROLL}}},
        {IDD_ADD_FOLDER, "Create Folder", {
            {DLG_LABEL, -1, "Folder Name"}, {DLG_EDIT, IDC_FOLDER_NAME}, {DLG_ROW},
            {DLG_LABEL, -1, "Description"}, {DLG_EDIT, IDC_DESCRIPTION, "", ES_MULTILINE | ES_WANTRETURN}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
    },
};
// clang-format on
