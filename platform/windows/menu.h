// Menus and accelerators.
#pragma once

#include "gdi.h"
#include "resources.h"

constexpr UINT MF_STRING = 0;
constexpr UINT MF_ENABLED = 0;
constexpr UINT MF_UNCHECKED = 0;
constexpr UINT MF_BYCOMMAND = 0;
constexpr UINT MF_GRAYED = 1;
constexpr UINT MF_DISABLED = 2;
constexpr UINT MF_CHECKED = 8;
constexpr UINT MF_POPUP = 16;
constexpr UINT MF_MENUBARBREAK = 32;   // a new column, with a line before it
constexpr UINT MF_MENUBREAK = 64;
constexpr UINT MF_BYPOSITION = 0x400;
constexpr UINT MF_SEPARATOR = 0x800;
constexpr UINT MF_RADIO = 0x1000;
constexpr UINT TPM_LEFTALIGN = 0;
constexpr UINT TPM_RIGHTBUTTON = 2;
constexpr UINT TPM_CENTERALIGN = 4;
constexpr UINT TPM_RIGHTALIGN = 8;
constexpr UINT TPM_BOTTOMALIGN = 32;
constexpr UINT TPM_RETURNCMD = 256;   // answers the command and posts nothing

/// A tree of records: it may be destroyed as soon as TrackPopupMenu returns.
class CMenu
{
public:
    struct Item
    {
        UINT nFlags = 0;
        UINT nID = 0;
        CString strText;
        std::shared_ptr<CMenu> pPopup;
        int nImage = -1;   // in the menu's image list
    };

    bool LoadMenu(UINT nID);
    bool CreatePopupMenu();

    CMenu* GetSubMenu(int nPos) const;               // null: no popup there
    CMenu* FindPopup(const char* szCaption) const;   // at any depth, without regard to & and key texts

    bool AppendMenu(UINT nFlags, UINT nID = 0, const char* szText = "");
    /// nItem is a command, at any depth, or with MF_BYPOSITION a position of this menu.
    bool InsertMenu(UINT nItem, UINT nFlags, UINT nID = 0, const char* szText = "");
    bool DeleteMenu(UINT nItem, UINT nFlags);
    bool ModifyMenu(UINT nItem, UINT nFlags, UINT nID = 0, const char* szText = "");
    UINT EnableMenuItem(UINT nItem, UINT nFlags);   // the state before, -1: none
    UINT CheckMenuItem(UINT nItem, UINT nFlags);
    bool CheckMenuRadioItem(UINT nFirst, UINT nLast, UINT nItem, UINT nFlags = MF_BYCOMMAND);

    UINT GetMenuState(UINT nItem, UINT nFlags) const;   // -1: no such item
    int GetMenuItemCount() const { return int(m_Items.size()); }
    CString GetMenuString(UINT nItem, UINT nFlags = MF_BYCOMMAND) const;

    void SetImages(const CImageList& images) { m_Images = images; }
    void SetItemImage(UINT nItem, UINT nFlags, int nImage);

    /// Shows the menu at a screen point and waits for its end. The command is posted to the owner as WM_COMMAND; false: none chosen.
    UINT TrackPopupMenu(UINT nFlags, int x, int y, WindowArg owner);

    std::vector<Item> m_Items;
    CImageList m_Images;

private:
    Item* Find(UINT nItem, UINT nFlags, CMenu** ppMenu = nullptr, int* pIndex = nullptr);
};

/// The menu of a dialog, which a right click on its free background offers. Its commands come as WM_SYSCOMMAND.
CMenu* GetSystemMenu(HWND hWnd);

/// Sends the command of the first row that fits the key record. false: none, or the key belongs to a text that is being edited.
bool TranslateAccelerator(HWND hWnd, UINT nTable, const MSG* pMsg);
bool TranslateAccelerator(HWND hWnd, const std::vector<AccelRow>& rows, const MSG* pMsg);
/// A text that is being edited takes this key before any accelerator.
bool IsKeyOfEdit(const MSG* pMsg);
