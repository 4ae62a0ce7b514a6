#include "resource.h"
#include "toolkit.h"

constexpr COLORREF GREEN = RGB(0, 255, 0);

// clang-format off
const ProgramResources g_Resources = {
    .menus = {
        {IDR_MAINFRAME, {
            {"&File", {
                {ID_FILE_NEW, "&New\tCtrl+N"}, {ID_FILE_OPEN, "&Open...\tCtrl+O"}, {ID_FILE_SAVE, "&Save\tCtrl+S"}, {ID_FILE_SAVE_AS, "Save &As..."}, {},
                {ID_FILE_PRINT, "&Print...\tCtrl+P"}, {ID_FILE_PRINT_PREVIEW, "Print Pre&view"}, {ID_FILE_PRINT_SETUP, "P&rint Setup..."}, {},
                {ID_FILE_MRU_FIRST, "Recent File"}, {}, {ID_APP_EXIT, "E&xit"}}},
            {"&Edit", {
                {ID_EDIT_UNDO, "&Undo\tCtrl+Z"}, {ID_EDIT_REDO, "&Redo\tCtrl+Y"}, {},
                {ID_EDIT_CUT, "Cu&t\tCtrl+X"}, {ID_EDIT_COPY, "&Copy\tCtrl+C"}, {ID_EDIT_PASTE, "&Paste\tCtrl+V"}, {ID_EDIT_DELETE, "&Delete\tDel"}}},
            {"&View", {
                {ID_MODE_TOOLBOX, "&Tool Box"}, {ID_MODE_FONT, "&Editing Font"}, {ID_MODE_TEXTURE, "E&diting Texture"}, {ID_MODE_IMAGE, "Editing &Image"}, {},
                {ID_TEXT_TABLE, "Te&xt Table"}, {}, {ID_VIEW_STATUS_BAR, "&Status Bar"}, {}, {ID_VIEW_PANES, "Panes"}}},
            {"F&ormat", {
                {"&Align", {{ID_ALIGN_LEFT, "&Lefts"}, {ID_ALIGN_RIGHT, "&Rights"}, {ID_ALIGN_TOP, "Top&s"}, {ID_ALIGN_BOTTOM, "&Bottoms"}}},
                {"&Center In Dialog", {{ID_CENTER_HORIZONTAL, "&Horizontal"}, {ID_CENTER_VERTICAL, "&Vertical"}}},
                {"&Make Same Size", {{ID_SAME_WIDTH, "Width"}, {ID_SAME_HEIGHT, "Height"}, {ID_SAME_SIZE, "Both"}}}}},
            {"&Help", {{ID_APP_ABOUT, "&About TWUITool..."}}}}},
    },
    .accelerators = {
        {IDR_MAINFRAME, {
            {ACC_VIRTKEY | ACC_CONTROL, 'N', ID_FILE_NEW}, {ACC_VIRTKEY | ACC_CONTROL, 'O', ID_FILE_OPEN}, {ACC_VIRTKEY | ACC_CONTROL, 'S', ID_FILE_SAVE},
            {ACC_VIRTKEY | ACC_CONTROL, 'P', ID_FILE_PRINT},
            {ACC_VIRTKEY | ACC_CONTROL, 'Z', ID_EDIT_UNDO}, {ACC_VIRTKEY | ACC_ALT, VK_BACK, ID_EDIT_UNDO}, {ACC_VIRTKEY | ACC_CONTROL, 'Y', ID_EDIT_REDO},
            {ACC_VIRTKEY | ACC_CONTROL, 'X', ID_EDIT_CUT}, {ACC_VIRTKEY | ACC_SHIFT, VK_DELETE, ID_EDIT_CUT},
            {ACC_VIRTKEY | ACC_CONTROL, 'C', ID_EDIT_COPY}, {ACC_VIRTKEY | ACC_CONTROL, VK_INSERT, ID_EDIT_COPY},
            {ACC_VIRTKEY | ACC_CONTROL, 'V', ID_EDIT_PASTE}, {ACC_VIRTKEY | ACC_SHIFT, VK_INSERT, ID_EDIT_PASTE},
            {ACC_VIRTKEY, VK_DELETE, ID_EDIT_DELETE}, {ACC_VIRTKEY, VK_F1 + 5, ID_NEXT_PANE}, {ACC_VIRTKEY | ACC_SHIFT, VK_F1 + 5, ID_PREV_PANE}}}},
    .texts = {
        {IDR_MAINFRAME, "TWUITool\n\nTWUITool\nTWUITool Files (*.uit)\n.uit\nTWUITool.Document\nTWUITool.Document"},
        {ID_INDICATOR_LANGUAGE, "Localized Language Show"},
        {ID_FILE_NEW, "Create a new layout\nNew"},
        {ID_FILE_OPEN, "Open an existing layout\nOpen"},
        {ID_FILE_SAVE, "Save the layout and the class ids\nSave"},
        {ID_FILE_SAVE_AS, "Save the layout under a new name\nSave As"},
        {ID_FILE_PRINT, "Print the layout as it is shown\nPrint"},
        {ID_FILE_PRINT_PREVIEW, "Show the page before it is printed\nPrint Preview"},
        {ID_FILE_PRINT_SETUP, "Change the printing options\nPrint Setup"},
        {ID_APP_EXIT, "Quit the application\nExit"},
        {ID_EDIT_UNDO, "Take back the last change\nUndo"},
        {ID_EDIT_REDO, "Make the change again that was taken back\nRedo"},
        {ID_EDIT_CUT, "Remove the selected windows and keep a copy\nCut"},
        {ID_EDIT_COPY, "Copy the selected windows\nCopy"},
        {ID_EDIT_PASTE, "Insert the copied windows\nPaste"},
        {ID_EDIT_DELETE, "Delete the selected windows\nDelete"},
        {ID_MODE_TOOLBOX, "Edit the layout\nTool Box"},
        {ID_MODE_FONT, "Edit the font attributes\nEditing Font"},
        {ID_MODE_TEXTURE, "Edit the pieces of the textures\nEditing Texture"},
        {ID_MODE_IMAGE, "Edit images\nEditing Image"},
        {ID_TEXT_TABLE, "Edit the texts of the working language\nText Table"},
        {ID_ZOOM_IN, "Each click enlarges the view\nZoom In"},
        {ID_ZOOM_OUT, "Each click makes the view smaller\nZoom Out"},
        {ID_ALIGN_LEFT, "Align the left edges with the focused window\nLefts"},
        {ID_ALIGN_RIGHT, "Align the right edges with the focused window\nRights"},
        {ID_ALIGN_TOP, "Align the top edges with the focused window\nTops"},
        {ID_ALIGN_BOTTOM, "Align the bottom edges with the focused window\nBottoms"},
        {ID_CENTER_HORIZONTAL, "Center horizontally in the layer\nCenter Horizontally"},
        {ID_CENTER_VERTICAL, "Center vertically in the layer\nCenter Vertically"},
        {ID_SAME_WIDTH, "Make as wide as the focused window\nSame Width"},
        {ID_SAME_HEIGHT, "Make as high as the focused window\nSame Height"},
        {ID_SAME_SIZE, "Make as large as the focused window\nSame Size"},
        {ID_VIEW_STATUS_BAR, "Show or hide the status bar\nToggle StatusBar"},
        {ID_APP_ABOUT, "Display program information, version number and copyright\nAbout"},
    },
    .images = {
        {IDR_MAINFRAME, "standard.png", 16, GREEN}, {IDR_UI_BAR, "uibar.png", 16, GREEN}, {IDR_ALIGN_BAR, "alignment.png", 16, GREEN},
        {IDB_ICONS, "icons.png", 16, GREEN}, {IDB_ORDER, "order.png", 16, GREEN}, {IDB_TEXT_TABLE, "texttable.png", 16, GREEN}, {IDR_ICON, "icon.png"}},
    .toolbars = {
        {IDR_MAINFRAME, "Standard", IDR_MAINFRAME, {
            ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE, 0, ID_EDIT_CUT, ID_EDIT_COPY, ID_EDIT_PASTE, ID_EDIT_DELETE, 0, ID_EDIT_UNDO, ID_EDIT_REDO}},
        {IDR_UI_BAR, "Ui Bar", IDR_UI_BAR, {
            ID_MODE_TOOLBOX, ID_MODE_FONT, ID_MODE_TEXTURE, ID_MODE_IMAGE, 0, ID_TEXT_TABLE, 0, ID_ZOOM_IN, ID_ZOOM_OUT}},
        {IDR_ALIGN_BAR, "Alignment Bar", IDR_ALIGN_BAR, {
            ID_ALIGN_LEFT, ID_ALIGN_RIGHT, ID_ALIGN_TOP, ID_ALIGN_BOTTOM, 0, ID_CENTER_HORIZONTAL, ID_CENTER_VERTICAL, 0,
            ID_SAME_WIDTH, ID_SAME_HEIGHT, ID_SAME_SIZE}},
    },
    .dialogs = {
        {IDD_ABOUT, "About TWUITool", {{DLG_ICON, -1, "#132"}, {DLG_LABEL, -1, "TWUITool Version 1.0", 0, 200}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_OPERATION_TYPE, "", {}},
        {IDD_SCENE_LIST, "", {
            {DLG_PUSH, IDC_TOP, "Top"}, {DLG_PUSH, IDC_UP, "Up"}, {DLG_ROW}, {DLG_PUSH, IDC_BOTTOM, "Bottom"}, {DLG_PUSH, IDC_DOWN, "Down"}, {DLG_ROW},
            {DLG_TREE, IDC_TREE, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS}}},
        {IDD_PROPERTY, "", {}},
        {IDD_CLASS_NAME, "Dialog", {
            {DLG_LABEL, -1, "Do You Want to Change Class Name?"}, {DLG_ROW}, {DLG_EDIT, IDC_FIND, "", 0, 260}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_FONT_LIST, "", {{DLG_TREE, IDC_FONT_TREE, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS}}},
        {IDD_TEXT_TABLE, "Text Table", {
            {DLG_LABEL, -1, "Find Text"}, {DLG_EDIT, IDC_FIND, "", 0, 400}, {DLG_LABEL, -1, "Condition"}, {DLG_COMBO, IDC_CONDITION, "", CBS_DROPDOWNLIST}, {DLG_ROW},
            {DLG_LIST, IDC_TEXT_LIST, "", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS, 910, 420}, {DLG_ROW},
            {DLG_PUSH, IDC_NEW, "New"}, {DLG_PUSH, IDC_EDIT, "Edit"}, {DLG_PUSH, IDC_REMOVE, "Remove"},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}, {DLG_PUSH, IDC_CLEAR_TEXT, "Clear"}}},
        {IDD_EDIT_TEXT, "Edit Text", {
            {DLG_GROUP, -1, "Source Data"},
                {DLG_LABEL, -1, "ID"}, {DLG_EDIT, IDC_FIND, "", ES_READONLY, 80}, {DLG_ROW}, {DLG_LABEL, -1, "Define"}, {DLG_EDIT, IDC_TEXT_DEFINE, "", ES_READONLY, 320}, {DLG_ROW},
                {DLG_LABEL, -1, "Text"}, {DLG_EDIT, IDC_TEXT, "", ES_READONLY, 500}, {DLG_END}, {DLG_ROW},
            {DLG_GROUP, -1, "Edit Data"},
                {DLG_LABEL, -1, "ID"}, {DLG_EDIT, IDC_EDIT_ID, "", ES_NUMBER, 80}, {DLG_ROW}, {DLG_LABEL, -1, "Define"}, {DLG_EDIT, IDC_EDIT_DEFINE, "", 0, 320}, {DLG_ROW},
                {DLG_LABEL, -1, "Text"}, {DLG_EDIT, IDC_EDIT_TEXT, "", 0, 500}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_TEXTURE_LIST, "", {{DLG_TREE, IDC_TREE, "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS}}},
        {IDD_UV_LIST, "", {{DLG_LIST, IDC_LIST, "", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS}}},
        {IDD_LANGUAGE, "TwUiTool", {
            {DLG_LABEL, -1, "Select Localized Language"}, {DLG_COMBO, IDC_LANGUAGE, "", CBS_DROPDOWNLIST, 160}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_IMAGE, "Dialog", {
            {DLG_GROUP, -1, "Before image Source"},
                {DLG_STATIC, IDC_IMAGE_INDEX, "Index", 0, 100, 18}, {DLG_STATIC, IDC_IMAGE_NAME, "ID", 0, 220, 18}, {DLG_END}, {DLG_ROW},
            {DLG_GROUP, -1, "Image Source"},
                {DLG_LABEL, -1, "Condition"}, {DLG_COMBO, IDC_CONDITION, "", CBS_DROPDOWNLIST, 200}, {DLG_ROW},
                {DLG_LABEL, -1, "Find Image"}, {DLG_EDIT, IDC_FIND, "", 0, 200}, {DLG_ROW},
                {DLG_LIST, IDC_LIST, "", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS, 320, 300}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}, {DLG_PUSH, IDC_CLEAR_IMAGE, "Clear"}}},
    },
};
// clang-format on
