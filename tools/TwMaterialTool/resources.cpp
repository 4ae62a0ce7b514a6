/*
 * Describes the program's menus, shortcut keys, hint texts, images, toolbars and dialogs as one
 * constant table. Nothing but the numeric ID ties the sections together: a menu entry shows a
 * command, the accelerator list gives it a key, the texts explain it, a toolbar puts it on a
 * button, and a message map such as the frame's carries it out. Adding or removing a command
 * therefore means following its ID through each of these sections. Dialog controls stand in the
 * order in which they are laid out, with DLG_ROW between the rows.
 */
#include "resource.h"
#include "toolkit.h"

// clang-format off
constexpr BYTE CTRL = ACC_VIRTKEY | ACC_CONTROL;
// ACC_VIRTKEY makes the key a virtual-key code instead of a character, and the Ctrl and Alt flags
// only have a meaning together with it. Letters must therefore be written as capitals, whose codes
// equal the virtual keys: 'Y' is the Y key, while a small 'y' has the code of F10. An entry such
// as {CTRL_ALT, 'Y', ID_CHECK_DDS} fires only with both keys held, so it can live beside a plain
// Ctrl shortcut on the same letter.
constexpr BYTE CTRL_ALT = ACC_VIRTKEY | ACC_CONTROL | ACC_ALT;
// For the text box of the information dialog. ES_MULTILINE is needed for line breaks to show as
// such. In a multi-line box ES_AUTOHSCROLL also switches word wrap off, so long lines run on to
// the right and keep their columns instead of being folded. ES_READONLY stops typing but still
// lets the user select and copy text, which a disabled box would not.
constexpr DWORD READ_ONLY_TEXT = ES_MULTILINE | ES_READONLY | ES_AUTOVSCROLL | ES_AUTOHSCROLL;
// For the tree of bones. The expand buttons of the topmost nodes appear only with TVS_LINESATROOT;
// without it the roots could be opened by double click or keyboard but would show no button. The
// light tree in the main frame sets its own styles and adds TVS_SHOWSELALWAYS, so a change here
// does not reach it.
constexpr DWORD TREE_LOOKS = TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT;

// In menus, {} is a separator, and the part after \t only displays a shortcut: the key works
// through .accelerators, so both must be changed together. "&&" shows a single ampersand. In
// .texts, the part before \n is the long hint and the part after it the short one. A 0 in a
// toolbar separates groups. IDs written as a base plus a number, such as IDC_BOX_FIRST + 3 for the
// first Max field, form a series: Min takes 0 to 2 and Max 3 to 5, and a slider and its text field
// share the same offset, so neither order nor gaps may change.
const ProgramResources g_Resources = {
    .menus = {
        {IDR_MAINFRAME, {
            {"파일(&F)", {
                {"새로 만들기", {{ID_FILE_NEW, "Skin\tCtrl+N"}, {ID_NEW_FX, "Fx"}}},
                {ID_FILE_OPEN, "열기...\tCtrl+O"}, {ID_FILE_SAVE, "저장\tCtrl+S"}, {ID_FILE_SAVE_AS, "다른 이름으로 저장(&A)..."}, {},
                {ID_MERGE_ANI, "모델 애니메이션 합치기...\tCtrl+M"}, {ID_MERGE_ANI_COMPARE, "모델 애니메이션 합치기 (비교 용도)...\tCtrl+K"},
                {ID_MERGE_LOD, "모델 메쉬 (LOD) 합치기...\tCtrl+L"}, {ID_BOUNDING_BOX, "바운딩 박스 편집...\tCtrl+B"}, {},
                {ID_OPEN_SKYBOX, "SkyBox 열기"}, {},
                {ID_RELOAD_TEXTURES, "메쉬에 연결된 모든 텍스쳐를 리로드 합니다\tF5"}, {ID_CHECK_DDS, "모든 텍스쳐가 DDS 인지 확인 합니다\tCtrl+Alt+Y"}, {},
                {ID_NETWORK_FX, "FX 폴더를 네트워크로 지정"}, {ID_LOCAL_FX, "FX 폴더를 하드드라이브로 지정 (프로그램 종료후 재실행)"}, {},
                {ID_APP_EXIT, "끝내기(&X)"}}},
            {"보기(&V)", {
                {ID_BONE_TREE_TM, "본 리스트 보기 TM (트리뷰)...\tCtrl+1"}, {ID_BONE_TREE_TA, "본 리스트 보기 TA (트리뷰)...\tCtrl+2"},
                {ID_BONE_LIST_TM, "본 리스트 보기 TM...\tCtrl+3"}, {ID_BONE_LIST_TA, "본 리스트 보기 TA...\tCtrl+4"}, {},
                {ID_SHOW_GRID, "바닥 그리드 보기 토글\tCtrl+D"}, {ID_SHOW_BOX, "바운딩 박스 보기 토글\tCtrl+Alt+X"},
                {ID_WIREFRAME, "와이어 프레임으로 보기 토글\tCtrl+W"}, {ID_SHOW_LIGHTS, "라이트 방향 화살표 보기 토글\tCtrl+A"}, {},
                {ID_LOD_UP, "LOD 증가\tCtrl+Up"}, {ID_LOD_DOWN, "LOD 감소\tCtrl+Down"}, {},
                {ID_BACKGROUND_COLOR, "Background Color"}, {ID_LOCK_CAMERA, "카메라 고정"}, {},
                {ID_UNIT_METRE, "사용단위: 3D max 1.0 = 1m"}, {ID_UNIT_CENTIMETRE, "사용단위: 3D max 1.0 = 1cm"}, {}, {ID_VIEW_PANES, "Panes"}}},
            {"화면효과(&E)", {{ID_BLOOM, "Bloom\tCtrl+E"}}},
            {"도움말(&H)", {{ID_SHORTCUT_INFO, "TwMaterialTool 단축키 정보..."}, {ID_APP_ABOUT, "TwMaterialTool 정보(&A)..."}}}}},
        {IDR_CONTEXT, {
            {"Sampler", {{ID_TEXTURE_REPLACE, "Replace"}, {ID_TEXTURE_DELETE, "Delete"}}},
            {"Fx", {{ID_FX_HEADING, "아래에서 고르세요"}}},
            {"SubMesh", {{ID_SHOW_SUBMESH, "Show SubMesh"}}},
            {"Light", {{ID_ADD_POINT_LIGHT, "Add Point Light"}}},
            {"Fx Editor", {
                {ID_COMPILE_APPLY, "Compile && Apply\tF5"}, {ID_COMPILE, "Compile\tF7"}, {ID_DISCARD_RELOAD, "Discard && Reload\tCtrl + Alt + F4"}}}}},
    },
    .accelerators = {
        {IDR_MAINFRAME, {
            {CTRL, 'N', ID_FILE_NEW}, {CTRL, 'O', ID_FILE_OPEN}, {CTRL, 'S', ID_FILE_SAVE},
            {CTRL, 'M', ID_MERGE_ANI}, {CTRL, 'K', ID_MERGE_ANI_COMPARE}, {CTRL, 'L', ID_MERGE_LOD}, {CTRL, 'B', ID_BOUNDING_BOX},
            {ACC_VIRTKEY, VK_F5, ID_RELOAD_TEXTURES}, {CTRL_ALT, 'Y', ID_CHECK_DDS},
            {CTRL, '1', ID_BONE_TREE_TM}, {CTRL, '2', ID_BONE_TREE_TA}, {CTRL, '3', ID_BONE_LIST_TM}, {CTRL, '4', ID_BONE_LIST_TA},
            {CTRL, 'D', ID_SHOW_GRID}, {CTRL_ALT, 'X', ID_SHOW_BOX}, {CTRL, 'W', ID_WIREFRAME}, {CTRL, 'A', ID_SHOW_LIGHTS},
            {CTRL, VK_UP, ID_LOD_UP}, {CTRL, VK_DOWN, ID_LOD_DOWN}, {CTRL, 'E', ID_BLOOM},
            {ACC_VIRTKEY, VK_F7, ID_COMPILE}, {ACC_VIRTKEY, VK_F5, ID_COMPILE_APPLY}, {CTRL_ALT, VK_F4, ID_DISCARD_RELOAD}}}},
    .texts = {
        {IDR_MAINFRAME, "TwMaterialTool\n\nTwMaterialTool\n\n\nTwMaterialTool.Document\nTwMaterialTool.Document"},
        {ID_INDICATOR_LINE, "라인"},
        {ID_FILE_NEW, "모델을 닫고 새 스킨을 시작한다.\n새 스킨"},
        {ID_FILE_OPEN, "스킨, 메쉬 또는 애니메이션을 연다.\n열기"},
        {ID_FILE_SAVE, "스킨을 저장한다.\n저장"},
        {ID_OPEN_MESH, "메쉬 파일을 연다.\n메쉬 열기"},
        {ID_OPEN_ANIMATION, "애니메이션 파일을 연다.\n애니메이션 열기"},
        {ID_OPEN_SIMUL, "시뮬레이션 파일을 연다.\nSimul 열기"},
        {ID_RESET_CAMERA, "카메라를 처음 위치로 옮긴다.\n카메라 리셋"},
        {ID_OPEN_SKYBOX, "하늘 스킨을 연다.\nSkyBox 열기"},
        {ID_BACKGROUND_COLOR, "배경색을 고른다.\n배경색"},
        {ID_PREV_ANIMATION, "맨 처음 프레임으로 옮긴다.\n이전 애니메이션"},
        {ID_PREV_FRAME, "한 프레임을 내린다.\n이전 프레임"},
        {ID_PLAY_BACKWARDS, "역방향 에니메이션\n역방향"},
        {ID_PLAY, "에니메이션 시킨다.\n플레이"},
        {ID_NEXT_FRAME, "다음 프레임으로 옮긴다.\n다음 프레임"},
        {ID_NEXT_ANIMATION, "마지막 프레임으로 옮긴다.\n다음 애니메이션"},
        {ID_LOOP, "리플레이를 하게 한다.\n루프"},
        {ID_FPS_EDIT, "프레임 카운터"},
        {ID_FPS_SPIN, "초당 몇 프레임으로 할지 결정한다."},
    },
    .images = {{IDR_MAINFRAME, "toolbar.png", 16}, {IDR_ANIMATION_BAR, "animationbar.png", 16}, {IDB_TREE, "tree.png", 16}, {IDR_ICON, "icon.png"}},
    .toolbars = {
        {IDR_MAINFRAME, "Standard", IDR_MAINFRAME, {
            ID_FILE_NEW, ID_FILE_OPEN, ID_FILE_SAVE, 0,
            ID_OPEN_MESH, ID_OPEN_ANIMATION, ID_OPEN_SIMUL, ID_RESET_CAMERA, ID_OPEN_SKYBOX, ID_BACKGROUND_COLOR}},
        {IDR_ANIMATION_BAR, "Animation Bar", IDR_ANIMATION_BAR, {
            ID_PREV_ANIMATION, ID_PREV_FRAME, ID_PLAY_BACKWARDS, ID_PLAY, ID_NEXT_FRAME, ID_NEXT_ANIMATION, ID_LOOP,
            ID_FPS_EDIT, ID_FPS_SPIN, ID_FRAME_SLIDER, ID_FRAME_INFO, ID_ANI_INFO}}},
    .dialogs = {
        {IDD_INFO, "TwMaterialTool 정보", {
            {DLG_ICON, -1, "#146"}, {DLG_LABEL, -1, "TwMaterialTool Version 1.0", 0, 300}, {DLG_ROW},
            {DLG_EDIT, IDC_INFO, "", READ_ONLY_TEXT, 480, 250}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "확인"}}},
        {IDD_BOUNDING_BOX, "바운딩 박스 편집", {
            {DLG_LABEL, -1, "Min"}, {DLG_EDIT, IDC_BOX_FIRST}, {DLG_EDIT, IDC_BOX_FIRST + 1}, {DLG_EDIT, IDC_BOX_FIRST + 2}, {DLG_ROW},
            {DLG_LABEL, -1, "Max"}, {DLG_EDIT, IDC_BOX_FIRST + 3}, {DLG_EDIT, IDC_BOX_FIRST + 4}, {DLG_EDIT, IDC_BOX_FIRST + 5}, {DLG_ROW},
            {DLG_LABEL, -1, "TM"}, {DLG_EDIT, IDC_MESH_FILE, "", ES_READONLY | ES_AUTOHSCROLL, 460}, {DLG_ROW},
            {DLG_DEFPUSH, IDC_APPLY_FIELDS, "편집 내용으로 적용하기"}, {DLG_PUSH, IDC_APPLY_MESH, "현재 TM 으로 적용하기"},
            {DLG_PUSH, IDCANCEL, "Cancel"}, {DLG_PUSH, IDOK, "Save"}}},
        {IDD_BONE_LIST, "본리스트 보기", {
            {DLG_LIST, IDC_BONE_LIST, "", LVS_REPORT | LVS_SHOWSELALWAYS, 380, 360}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDC_REMOVE_KEYS, "Do something"}}},
        {IDD_MERGE_ANI, "애니메이션 합치기", {
            {DLG_LIST, IDC_FILE_LIST, "", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS, 545, 240}, {DLG_ROW},
            {DLG_PUSH, IDC_ADD, "&Add"}, {DLG_PUSH, IDC_DELETE, "&Delete"}, {DLG_PUSH, IDC_CLEAR, "&Clear"}, {DLG_PUSH, IDC_READ_LIST, "*.txt로 읽기"},
            {DLG_LABEL, -1, "순서", SS_CENTERIMAGE, 50, 23}, {DLG_SPIN, IDC_MOVE}, {DLG_ROW},
            {DLG_EDIT, IDC_LAST_NAME, "", ES_READONLY | ES_AUTOHSCROLL, 545}, {DLG_ROW},
            {DLG_DEFPUSH, IDC_MERGE, "합치기"}, {DLG_PUSH, IDCANCEL, "Cancel"}, {DLG_PUSH, IDOK, "Save As"}}},
        {IDD_MERGE_LOD, "모델 메쉬 합치기 (LOD)", {
            {DLG_LIST, IDC_FILE_LIST, "", LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS, 545, 240}, {DLG_ROW},
            {DLG_PUSH, IDC_ADD, "&Add"}, {DLG_PUSH, IDC_DELETE, "&Delete"}, {DLG_PUSH, IDC_CLEAR, "&Clear"}, {DLG_PUSH, IDC_READ_LIST, "*.txt로 읽기"},
            {DLG_LABEL, -1, "순서", SS_CENTERIMAGE, 50, 23}, {DLG_SPIN, IDC_MOVE}, {DLG_ROW},
            {DLG_EDIT, IDC_LAST_NAME, "", ES_READONLY | ES_AUTOHSCROLL, 545}, {DLG_ROW},
            {DLG_LABEL, -1, "기존에 로드된 TM 과 상관없이 위의 파일만 합쳐 집니다"}, {DLG_ROW},
            {DLG_LABEL, -1, "세이브 할때 위에 있는 파일 이름을 사용하면 충돌이 일어 납니다 (주의)"}, {DLG_ROW},
            {DLG_PUSH, IDCANCEL, "Cancel"}, {DLG_DEFPUSH, IDOK, "Save As"}}},
        {IDD_BONE_TREE, "본리스트 보기", {
            {DLG_TREE, IDC_BONE_TREE, "", TREE_LOOKS, 360, 420}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}}},
        {IDD_POST_PROCESS, "화면효과", {
            {DLG_CHECK, IDC_BLOOM, "Bloom Effect사용"}, {DLG_ROW},
            {DLG_LABEL, -1, "Scene"}, {DLG_SLIDER, IDC_LEVEL_SLIDER, "", TBS_NOTICKS}, {DLG_EDIT, IDC_LEVEL_TEXT, "", 0, 80}, {DLG_ROW},
            {DLG_LABEL, -1, "Blur"}, {DLG_SLIDER, IDC_LEVEL_SLIDER + 1, "", TBS_NOTICKS}, {DLG_EDIT, IDC_LEVEL_TEXT + 1, "", 0, 80}, {DLG_ROW},
            {DLG_LABEL, -1, "Glow"}, {DLG_SLIDER, IDC_LEVEL_SLIDER + 2, "", TBS_NOTICKS}, {DLG_EDIT, IDC_LEVEL_TEXT + 2, "", 0, 80}, {DLG_ROW},
            {DLG_LABEL, -1, "Threshold"}, {DLG_SLIDER, IDC_LEVEL_SLIDER + 3, "", TBS_NOTICKS}, {DLG_EDIT, IDC_LEVEL_TEXT + 3, "", 0, 80}}},
        {IDD_COLOR, "", {
            {DLG_STATIC, IDC_SWATCH, "", 0, 80, 125}, {DLG_GROUP},
                {DLG_LABEL, -1, "Red"}, {DLG_SLIDER, IDC_COLOR_SLIDER, "", TBS_NOTICKS}, {DLG_EDIT, IDC_COLOR_TEXT, "", 0, 70}, {DLG_ROW},
                {DLG_LABEL, -1, "Green"}, {DLG_SLIDER, IDC_COLOR_SLIDER + 1, "", TBS_NOTICKS}, {DLG_EDIT, IDC_COLOR_TEXT + 1, "", 0, 70}, {DLG_ROW},
                {DLG_LABEL, -1, "Blue"}, {DLG_SLIDER, IDC_COLOR_SLIDER + 2, "", TBS_NOTICKS}, {DLG_EDIT, IDC_COLOR_TEXT + 2, "", 0, 70},
            {DLG_END}, {DLG_ROW},
            {DLG_CHECK, IDC_FLOAT, "float"}, {DLG_ROW},
            {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
        {IDD_GET_STRING, "입력하세요", {
            {DLG_EDIT, IDC_STRING, "", ES_AUTOHSCROLL, 300}, {DLG_ROW}, {DLG_DEFPUSH, IDOK, "OK"}, {DLG_PUSH, IDCANCEL, "Cancel"}}},
    },
};
// clang-format on
