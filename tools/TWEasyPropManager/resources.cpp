#include "resource.h"
#include "toolkit.h"

constexpr COLORREF GREEN = RGB(0, 255, 0);
constexpr int FIELD = 90;

// clang-format off
const ProgramResources g_Resources = {
    .menus = {
        {IDR_MAINFRAME, {
            {"&File", {
                {ID_FILE_NEW, "&New\tCtrl+N"}, {ID_FILE_OPEN, "&Open...\tCtrl+O"}, {ID_FILE_SAVE, "&Save\tCtrl+S"}, {ID_FILE_SAVE_AS, "Save &As..."}, {},
                {ID_OPEN_SKIN_LIST, "Open Skinlist.txt"}, {ID_SAVE_SKIN_LIST, "Save Skinlist.txt"}, {},
                {ID_FILE_PRINT, "&Print...\tCtrl+P"}, {ID_FILE_PRINT_PREVIEW, "Print Pre&view"}, {ID_FILE_PRINT_SETUP, "P&rint Setup..."}, {},
                {ID_FILE_MRU_FIRST, "Recent File"}, {}, {ID_APP_EXIT, "E&xit"}}},
            {"&Edit", {
                {ID_EDIT_UNDO, "&Undo\tCtrl+Z"}, {}, {ID_EDIT_CUT, "Cu&t\tCtrl+X"}, {ID_EDIT_COPY, "&Copy\tCtrl+C"}, {ID_EDIT_PASTE, "&Paste\tCtrl+V"}}},
            {"&View", {{ID_VIEW_TOOLBAR, "&Toolbar"}, {ID_VIEW_STATUS_BAR, "&Status Bar"}, {}, {ID_CUSTOMIZE, "&Customize..."}, {}, {ID_VIEW_PANES, "Panes"}}},
            {"&Options", {
                {ID_SET_PATH, "Path 설정"}, {ID_LINK_BR, "Link BR Skin"}, {},
                {ID_TOGGLE_ALPHA, "Toggle Alpha\tF5"}, {ID_CAMERA_RESET, "Camera Reset\tHome"}, {ID_CAMERA_INSIGHT, "Camera Insight set..\tF9"}}},
            {"&Help", {{ID_APP_ABOUT, "&About TWEasyPropManager..."}}}}},
        {IDR_TREE_MENU, {
            {"Props", {{ID_ADD_GROUP, "그룹 추가"}, {ID_RENAME_GROUP, "그룹명 변경"}, {ID_DELETE_GROUP, "그룹 삭제"}, {}, {ID_REGISTER_SKINS, "Skin 등록"}}}}},
    },
    .accelerators = {
        {IDR_MAINFRAME, {
            {ACC_VIRTKEY | ACC_CONTROL, 'N', ID_FILE_NEW}, {ACC_VIRTKEY | ACC_CONTROL, 'O', ID_FILE_OPEN}, {ACC_VIRTKEY | ACC_CONTROL, 'S', ID_FILE_SAVE},
            {ACC_VIRTKEY | ACC_CONTROL, 'P', ID_FILE_PRINT}, {ACC_VIRTKEY | ACC_CONTROL, 'Z', ID_EDIT_UNDO}, {ACC_VIRTKEY | ACC_CONTROL, 'X', ID_EDIT_CUT},
            {ACC_VIRTKEY | ACC_CONTROL, 'C', ID_EDIT_COPY}, {ACC_VIRTKEY | ACC_CONTROL, 'V', ID_EDIT_PASTE},
            {ACC_VIRTKEY, VK_F1 + 4, ID_TOGGLE_ALPHA}, {ACC_VIRTKEY, VK_HOME, ID_CAMERA_RESET}, {ACC_VIRTKEY, VK_F1 + 8, ID_CAMERA_INSIGHT}}}},
    .texts = {
        {IDR_MAINFRAME, "TWEasyPropManager\n\nTWEasyPropManager\nProp Attribute Files (*.twattr)\n.twattr\nTWEasyPropManager.Document\nTWEasyPropManager.Document"},
        {ID_FILE_NEW, "Create a new document\nNew"},
        {ID_FILE_OPEN, "Open a prop attribute file\nOpen"},
        {ID_FILE_SAVE, "Save the prop attribute file\nSave"},
        {ID_FILE_SAVE_AS, "Save the prop attribute file under a new name\nSave As"},
        {ID_OPEN_SKIN_LIST, "Read the groups and values of the props\nOpen Skinlist.txt"},
        {ID_SAVE_SKIN_LIST, "Write the groups and values of the props\nSave Skinlist.txt"},
        {ID_FILE_PRINT, "Print the active view\nPrint"},
        {ID_FILE_PRINT_PREVIEW, "Show the page before it is printed\nPrint Preview"},
        {ID_FILE_PRINT_SETUP, "Change the printing options\nPrint Setup"},
        {ID_APP_EXIT, "Quit the application\nExit"},
        {ID_SET_PATH, "Choose the folder of the prop skins\nPath"},
        {ID_LINK_BR, "Link every skin with its broken one\nLink BR Skin"},
        {ID_TOGGLE_ALPHA, "Show the prop transparent\nToggle Alpha"},
        {ID_CAMERA_RESET, "Look at the prop from the front\nCamera Reset"},
        {ID_CAMERA_INSIGHT, "Look straight down at the cells\nCamera Insight"},
        {ID_VIEW_TOOLBAR, "Show or hide the toolbar\nToggle ToolBar"},
        {ID_VIEW_STATUS_BAR, "Show or hide the status bar\nToggle StatusBar"},
        {ID_CUSTOMIZE, "Change bars and commands\nCustomize"},
        {ID_APP_ABOUT, "Display program information, version number and copyright\nAbout"},
    },
    .images = {
        {IDR_MAINFRAME, "toolbar.png", 16, GREEN}, {IDB_TABS, "tabs.png", 16, GREEN}, {IDB_TREE, "tree.png", 16, GREEN}, {IDB_PANES, "panes.png", 16, GREEN},
        {IDR_ICON, "icon.png"}},
    .toolbars = {{IDR_MAINFRAME, "Standard", IDR_MAINFRAME, {
        ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE, 0, ID_OPEN_SKIN_LIST, ID_SAVE_SKIN_LIST, 0, ID_TOGGLE_ALPHA, ID_CAMERA_RESET, ID_CAMERA_INSIGHT}}},
    .dialogs = {
        {IDD_ABOUT, "About TWEasyPropManager", {
            {DLG_ICON, -1, "#138"}, {DLG_LABEL, -1, "TWEasyPropManager Version 1.0", 0, 220}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_PROP_INFO, "", {
            {DLG_LABEL, -1, "오브젝트 이름"}, {DLG_STATIC, IDC_SKIN_NAME, "", SS_NOPREFIX, 300, 18}, {DLG_ROW},
            {DLG_LABEL, -1, "그룹 이름"}, {DLG_STATIC, IDC_GROUP_NAME, "", SS_NOPREFIX, 300, 18}, {DLG_ROW},
            {DLG_LABEL, -1, "사용될 버퍼 번호"}, {DLG_EDIT, IDC_BUFFER_INDEX, "", 0, FIELD}, {DLG_EDIT, IDC_RANGE_FROM, "", 0, 60}, {DLG_LABEL, -1, "~"},
                {DLG_EDIT, IDC_RANGE_TO, "", 0, 60}, {DLG_PUSH, IDC_FREE_INDEX, "빈 버퍼 번호 얻기"}, {DLG_ROW},
            {DLG_LABEL, -1, "주변찍기 허용"}, {DLG_CHECK, IDC_AROUND_STAMP, "채크시 적용됨"}, {DLG_ROW},
            {DLG_LABEL, -1, "Export 여부"}, {DLG_CHECK, IDC_EXPORT, "채크시 출력됨"}, {DLG_ROW},
            {DLG_LABEL, -1, "검색할 거리(실수값)"}, {DLG_EDIT, IDC_SEARCH_DISTANCE, "", 0, FIELD}, {DLG_ROW},
            {DLG_LABEL, -1, "Clipping Type"}, {DLG_EDIT, IDC_CLIP_TYPE, "", 0, FIELD}, {DLG_LABEL, -1, "임시입니다. 0) 가까이. 1) 보통. 2) 멀리."}, {DLG_ROW},
            {DLG_LABEL, -1, "부서지는 Prop?"}, {DLG_EDIT, IDC_BROKEN, "", 0, FIELD}, {DLG_PUSH, IDC_FIND_BR, "같은 이름 BR 찾기"}, {DLG_ROW},
            {DLG_LABEL, -1, "올라타기 가능 여부"}, {DLG_EDIT, IDC_CLIMB, "", 0, FIELD}, {DLG_ROW},
            {DLG_LABEL, -1, "그림자 받는쪽"}, {DLG_EDIT, IDC_RECV_SHADOW, "", 0, FIELD}, {DLG_ROW},
            {DLG_LABEL, -1, "이동 가능 Prop?"}, {DLG_EDIT, IDC_DYNAMIC, "", 0, FIELD}, {DLG_ROW},
            {DLG_LABEL, -1, "Alpha blocking"}, {DLG_EDIT, IDC_ALPHA_BLOCK, "", 0, FIELD}, {DLG_ROW},
            {DLG_LABEL, -1, "연결된 Buf Index"}, {DLG_EDIT, IDC_LINK_ID, "", 0, FIELD}, {DLG_PUSH, IDC_LINK_INDEX, "반대편에 Index 연결"}, {DLG_ROW},
            {DLG_LABEL, -1, "연결된 FX Index"}, {DLG_EDIT, IDC_FX_INDEX, "", 0, FIELD}, {DLG_ROW},
            {DLG_LABEL, -1, "연결된 FX Name[0]"}, {DLG_EDIT, IDC_FX_NAME0, "", 0, 220}, {DLG_LABEL, -1, "( FX 파일명 : MAX 32 )"}, {DLG_ROW},
            {DLG_LABEL, -1, "연결된 FX Name[1]"}, {DLG_EDIT, IDC_FX_NAME1, "", 0, 220}, {DLG_ROW},
            {DLG_LABEL, -1, "그림자 타입"}, {DLG_EDIT, IDC_SHADOW_TYPE, "", 0, FIELD}, {DLG_LABEL, -1, "0: 없음 1: 쉐도우맵 2: 볼륨쉐도우 3: 라이트맵"}, {DLG_ROW},
            {DLG_LABEL, -1, "Attr Type"}, {DLG_COMBO, IDC_ATTR_TYPE, "", CBS_DROPDOWNLIST, 260}, {DLG_PUSH, IDC_APPLY, "변경된 값 적용"}}},
        {IDD_GROUP_NAME, "Group Dialog", {
            {DLG_LABEL, -1, "그룹 이름"}, {DLG_EDIT, IDC_NAME, "", 0, 200}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_SKIN_LIST, "Skin List", {
            {DLG_GROUP, -1, "폴더에 있는 Skin 들 :"}, {DLG_LISTBOX, IDC_FREE_SKINS, "", LBS_NOTIFY | LBS_EXTENDEDSEL, 240, 320}, {DLG_ROW},
                {DLG_STATIC, IDC_FREE_COUNT, "0", 0, 60, 18}, {DLG_END},
            {DLG_GROUP, -1, ""}, {DLG_PUSH, IDC_ADD, ">> 추가"}, {DLG_ROW}, {DLG_PUSH, IDC_REMOVE, "<< 삭제"}, {DLG_END},
            {DLG_GROUP, -1, "그룹에 등록된 Skin들 :"}, {DLG_LISTBOX, IDC_GROUP_SKINS, "", LBS_NOTIFY | LBS_EXTENDEDSEL, 240, 320}, {DLG_ROW},
                {DLG_STATIC, IDC_GROUP_COUNT, "0", 0, 60, 18}, {DLG_END}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_PATH, "Skin 패스 설정", {
            {DLG_LABEL, -1, "읽어올 패스"}, {DLG_EDIT, IDC_PATH, "", ES_READONLY, 320}, {DLG_ROW}, {DLG_STATIC, IDC_FOLDERS, "", 0, 400, 300}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
    },
};
// clang-format on
