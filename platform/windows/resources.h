// Menus, keys, texts, pictures and dialogs of a program: tables in its resources.cpp, picture files in its res folder.
#pragma once

#include "win32.h"

#include <string>
#include <vector>

struct MenuItem
{
    MenuItem() {}   // separator
    MenuItem(UINT nID, const char* szText) : nID(nID), szText(szText) {}
    MenuItem(const char* szText, std::vector<MenuItem> popup) : szText(szText), popup(std::move(popup)), bPopup(true) {}

    UINT nID = 0;
    const char* szText = "";   // "Text\tKey", & before the mnemonic
    std::vector<MenuItem> popup;
    bool bPopup = false;
};
struct MenuRes
{
    UINT nID;
    std::vector<MenuItem> items;
};

constexpr BYTE ACC_VIRTKEY = 1;   // else a character
constexpr BYTE ACC_SHIFT = 4;
constexpr BYTE ACC_CONTROL = 8;
constexpr BYTE ACC_ALT = 16;
struct AccelRow
{
    BYTE nFlags;
    WORD nKey;
    UINT nCommand;
};
struct AccelRes
{
    UINT nID;
    std::vector<AccelRow> rows;   // the first that fits acts
};

struct TextRes
{
    UINT nID;
    const char* szText;   // of a command: "status text\ntooltip"
};

/// Pictures in a strip, each nWidth wide, or one (0). nMask is the transparent colour, -1 the file's own alpha.
struct ImageRes
{
    UINT nID;
    const char* szFile;
    int nWidth = 0;
    COLORREF nMask = COLORREF(-1);
};
struct CursorRes
{
    UINT nID;
    const char* szFile;
    int x, y;   // hot spot
};
struct ToolBarRes
{
    UINT nID;
    const char* szTitle;
    UINT nImages;
    std::vector<UINT> commands;   // 0: separator; pictures go to the others in order
};

enum DialogKind
{
    DLG_LABEL,
    DLG_EDIT,
    DLG_PUSH,
    DLG_DEFPUSH,
    DLG_CHECK,
    DLG_RADIO,
    DLG_COMBO,
    DLG_LISTBOX,
    DLG_LIST,
    DLG_TREE,
    DLG_SLIDER,
    DLG_SPIN,
    DLG_SCROLL,
    DLG_STATIC,   // a frame, or a place for drawing
    DLG_ICON,
    DLG_CUSTOM,   // the text names the window class
    DLG_GROUP,    // one item that holds the rows up to DLG_END
    DLG_END,
    DLG_ROW,   // the next row begins
};
struct DialogItem
{
    DialogKind nKind;
    int nID = -1;
    const char* szText = "";
    DWORD nStyle = 0;
    int nWidth = 0, nHeight = 0;   // 0: the kind's own
};
struct DialogRes
{
    UINT nID;
    const char* szCaption;
    std::vector<DialogItem> items;
    DWORD nStyle = 0;
};

struct DataRes
{
    const char* szType;   // "WAVE"
    UINT nID;
    const char* szFile;
};

struct ProgramResources
{
    std::vector<MenuRes> menus = {};
    std::vector<AccelRes> accelerators = {};
    std::vector<TextRes> texts = {};
    std::vector<ImageRes> images = {};
    std::vector<CursorRes> cursors = {};
    std::vector<ToolBarRes> toolbars = {};
    std::vector<DialogRes> dialogs = {};
    std::vector<DataRes> data = {};
};
/// Each program with windows defines its own, an empty one too: const ProgramResources g_Resources = {};
extern const ProgramResources g_Resources;

// A missing resource is reported once and reads as empty.
int LoadStringA(UINT nID, char* szText, int nSize);   // bytes written
std::string LoadText(UINT nID);
bool HasText(UINT nID);
std::vector<BYTE> LoadData(const char* szType, UINT nID);

// null: missing, and reported
const MenuRes* FindMenuRes(UINT nID);
const AccelRes* FindAccelRes(UINT nID);
const ToolBarRes* FindToolBarRes(UINT nID);
const DialogRes* FindDialogRes(UINT nID);
const ImageRes* FindImageRes(UINT nID);

/// Drive path of a picture or data file of the program; empty: there is none.
std::string FindResourceFile(const char* szFile);
