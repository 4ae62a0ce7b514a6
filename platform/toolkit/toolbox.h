/*
 * Keeps folders of items in a child window and reports clicks, folder changes and removals to its
 * parent, whose answer can refuse a removal. Callers address entries by index: a folder and an
 * item where any folder may be meant, an item alone where the open folder is understood. Indexes
 * after a removed entry shift, so a caller must not hold on to them.
 */
#pragma once
#include "mfc.h"

enum : UINT
{
    XTPWM_TOOLBOX_NOTIFY = 35304
};   // to the parent; wParam TOOLBOX_, lParam index
enum
{
    TOOLBOX_ITEM_CLICKED = 1,
    TOOLBOX_FOLDER_CHANGED = 2,
    TOOLBOX_REMOVE_ITEM = 3,     // not 0 refuses
    TOOLBOX_REMOVE_FOLDER = 4,   // not 0 refuses
};

/// Folders of tools, of which one is open; each begins with "Pointer".
class CToolBox : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(const RECT& rect, CWnd* pParent, UINT nID);
    void SetImages(const CImageList& images);
    int AddFolder(const char* szCaption);
    int AddItem(int nFolder, const char* szCaption, int nIcon, intptr_t nData);
    void EnableItem(int nFolder, int nItem, bool bEnable);
    void SelectItem(int nItem);   // of the open folder
    int GetSelectedItem() const;
    intptr_t GetItemData(int nFolder, int nItem) const;
    int GetItemCount(int nFolder) const;
    void SetActiveFolder(int nFolder);
    int GetActiveFolder() const { return m_nActive; }
    void RemoveItem(int nFolder, int nItem);
    void RemoveFolder(int nFolder);

    RECT GetFolderRect(int nFolder) const;   // title, client coordinates
    RECT GetItemRect(int nItem) const;

private:
    struct Item
    {
        CString strCaption;
        int nIcon;
        intptr_t nData;
        bool bEnabled = true;
    };
    struct Folder
    {
        CString strCaption;
        std::vector<Item> items;
        // Each folder remembers its own selection, starting at its first entry.
        int nSelected = 0;
    };
    int OnCreate(CREATESTRUCT* pCreate);
    void OnPaint();
    void OnSize(UINT, int, int);
    void OnLButtonDown(UINT, POINT point);
    void OnContextMenu(CWnd*, POINT point);
    bool OnMouseWheel(UINT, int nDelta, POINT);
    void OnVScroll(UINT nCode, int nPosition, CWnd*);
    void ScrollTo(int nTop);
    void UpdateBar();
    RECT GetItemsRect() const;
    LRESULT Tell(int nCode, int nIndex);

    // Folders and items are held by value, so a reference to one lasts only until the next
    // insertion or removal.
    std::vector<Folder> m_Folders;
    CImageList m_Images;
    CScrollBar m_Bar;
    // -1 means that no folder is open; GetActiveFolder passes it on, so check it before use as an
    // index.
    int m_nActive = -1;
    int m_nTop = 0;
};
