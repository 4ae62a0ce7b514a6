/*
 * Runs the toolbox pane, where the open folder sets the editing mode and the clicked item sets a
 * tool or an action. A click is only recorded: in toolbox mode as the current tool, in other modes
 * as a pending action that RunPendingAction carries out later. A folder change, whether notified
 * or asked for through SetEditingMode, ends in OnFolderChanged, which swaps the main view's scroll
 * position and zoom and shows the panes of the new mode. m_Folders maps toolbox positions to modes
 * and has to shrink together with the control when a folder is removed.
 */
#include "ControlTypeView.h"
#include "FontAttrListView.h"
#include "MainFrm.h"
#include "PropertySource.h"
#include "TwLanguage.h"
#include "TwUiToolView.h"
#include "TwUiTypes.h"
#include "TwUiUVManager.h"
#include "resource.h"
#include <algorithm>

namespace {

/// Data of the items that act, or that choose how texture pieces are added.
enum Action
{
    ACTION_NONE,
    ACTION_SAVE_FONT,
    ACTION_NEW_FONT,
    ACTION_REMOVE_FONT,
    ACTION_SAVE_UV,
    ACTION_ADD_TEXTURE,
    ACTION_ADD_UV_HALF,
    ACTION_ADD_UV_BY_HAND
};

// The window types and the Action values may share numbers, so nData means something only together
// with its folder or the current mode.
struct Item
{
    const char* szCaption;
    int nIcon;
    int nData;   // type of window, or an action
};
struct Folder
{
    const char* szCaption;
    std::vector<Item> items;   // behind the pointer, which every folder has
};

// The order must follow the EditingMode values, because SetUp and UpdateToolboxItems use a mode as
// a folder index.
const std::vector<Folder>& GetFolders()
{
    static const std::vector<Folder> folders = {
        {"Toolbox",
         {{"Scene", ICON_LAYER, TwUiTYPE_LAYER},
          {"Button", ICON_BUTTON, TwUiTYPE_BUTTON},
          {"List Box", ICON_LIST_BOX, TwUiTYPE_LISTBOX},
          {"Static Text", ICON_TEXT, TwUiTYPE_TEXT},
          {"Image Control", ICON_IMAGE, TwUiTYPE_IMAGECTRL},
          {"Slider", ICON_SLIDER, TwUiTYPE_SLIDER}}},
        {"Editing Font Attribute",
         {{"Save Attribute", ICON_SAVE, ACTION_SAVE_FONT},
          {"New Attribute", ICON_NEW, ACTION_NEW_FONT},
          {"Remove Attribute", ICON_REMOVE, ACTION_REMOVE_FONT}}},
        {"Editing Texture",
         {{"Save UV", ICON_SAVE, ACTION_SAVE_UV},
          {"Add Texture", ICON_IMAGE, ACTION_ADD_TEXTURE},
          {"Add UV (semiautomatic)", ICON_ADD_HALF, ACTION_ADD_UV_HALF},
          {"Add UV (hand-operated)", ICON_ADD_BY_HAND, ACTION_ADD_UV_BY_HAND}}},
        {"Editing Image", {}},
    };
    return folders;
}

/// Panes of each mode; the other ones of this list are closed.
struct ModePane
{
    UINT nPane;
    EditingMode nMode;
};
// One mode may own several panes, as EDITMODE_TEXTURE does; entering a mode without an entry
// closes all four.
constexpr ModePane MODE_PANES[] = {{ID_PANE_SCENE_LIST, EDITMODE_TOOLBOX},
                                   {ID_PANE_FONT_LIST, EDITMODE_FONT},
                                   {ID_PANE_TEXTURE_LIST, EDITMODE_TEXTURE},
                                   {ID_PANE_UV_LIST, EDITMODE_TEXTURE}};

}

const MsgMap& CControlTypeView::Map()
{
    static const MsgMap map{
        CPaneForm::Map,
        {Message<&CControlTypeView::OnToolboxNotify>(XTPWM_TOOLBOX_NOTIFY), Message<&CControlTypeView::OnToolboxReset>(UWM_RESET_TOOLBOX)}};
    return map;
}

CControlTypeView::CControlTypeView() : CPaneForm(IDD_OPERATION_TYPE, IDC_TOOLBOX) {}

CControlTypeView* CControlTypeView::Get()
{
    const CMainFrame* pFrame = CMainFrame::Get();
    return pFrame ? static_cast<CControlTypeView*>(pFrame->GetPaneView(ID_PANE_OPERATION_TYPE)) : nullptr;
}

EditingMode CControlTypeView::GetMode()
{
    const CControlTypeView* pView = Get();
    // Without a view to ask, callers get the mode of the folder that SetUp opens.
    return pView ? pView->m_nMode : EDITMODE_TOOLBOX;
}

void CControlTypeView::SetUp()
{
    RECT client;
    GetClientRect(&client);
    m_ToolBox.Create(client, this, IDC_TOOLBOX);
    CImageList images;
    images.Create(IDB_ICONS);
    m_ToolBox.SetImages(images);
    for (const Folder& folder : GetFolders()) {
        const int nFolder = m_ToolBox.AddFolder(folder.szCaption);
        for (const Item& item : folder.items) {
            const int nItem = m_ToolBox.AddItem(nFolder, item.szCaption, item.nIcon, item.nData);
            if (nFolder == EDITMODE_TEXTURE && item.nData == ACTION_ADD_UV_HALF)
                m_ToolBox.EnableItem(nFolder, nItem, false);
        }
    }
    m_ToolBox.SetActiveFolder(EDITMODE_TOOLBOX);
}

void CControlTypeView::UpdateToolboxItems()
{
    if (g_Language.GetIndex() == TwLANGUAGE_ENG)
        return;
    for (const int nFolder : {EDITMODE_FONT, EDITMODE_TEXTURE}) {
        // Starts at 1 because item 0 is the pointer, which carries no action.
        for (int i = 1; i < m_ToolBox.GetItemCount(nFolder); ++i) {
            const intptr_t nData = m_ToolBox.GetItemData(nFolder, i);
            if (nData == ACTION_NEW_FONT || nData == ACTION_REMOVE_FONT || nData == ACTION_ADD_TEXTURE)
                m_ToolBox.EnableItem(nFolder, i, false);
        }
    }
}

void CControlTypeView::SetEditingMode(int nMode)
{
    // Searches for the position instead of using the mode as index, since the two differ after a
    // removal: once the folder at 1 is gone, the mode that stood at 2 is found at 1. A mode whose
    // folder was removed is ignored.
    const auto folder = std::find(m_Folders.begin(), m_Folders.end(), nMode);
    if (nMode == m_nMode || folder == m_Folders.end())
        return;
    m_ToolBox.SetActiveFolder(int(folder - m_Folders.begin()));
    // Called directly, so the switch doesn't hinge on a notification; should the control send one
    // as well, the second call finds the mode unchanged and returns.
    OnFolderChanged(nMode);
}

LRESULT CControlTypeView::OnToolboxReset(WPARAM, LPARAM)
{
    m_ToolBox.SelectItem(0);
    if (m_nMode == EDITMODE_TOOLBOX)
        m_nTool = NO_TOOL;
    return 0;
}

LRESULT CControlTypeView::OnToolboxNotify(WPARAM nCode, LPARAM nIndex)
{
    // True means the user said no, and the handler passes it on as a nonzero result to stop the
    // removal. A hidden window asks nothing and lets it go on.
    const auto refuses = [this](const char* szQuestion) {
        return IsWindowVisible() && MessageBox(szQuestion, nullptr, MB_YESNO | MB_ICONWARNING) == IDNO;
    };
    switch (nCode) {
    case TOOLBOX_ITEM_CLICKED:
        OnItemClicked(int(nIndex));
        return 0;
    case TOOLBOX_FOLDER_CHANGED:
        OnFolderChanged(m_Folders.at(nIndex));
        return 0;
    case TOOLBOX_REMOVE_ITEM:
        return refuses("Are you sure you want to remove this folder shortcut?");
    case TOOLBOX_REMOVE_FOLDER:
        return refuses("Are you sure you want to remove the specified folder?") || !RemoveFolder(int(nIndex));
    default:
        return 0;
    }
}

/// Keeps the toolbox, without which no layout can be opened or saved. When the open folder goes, another one opens.
bool CControlTypeView::RemoveFolder(int nFolder)
{
    if (m_Folders.at(nFolder) == EDITMODE_TOOLBOX)
        return false;
    // The switch comes before the erase, while positions in m_Folders still match the control. The
    // comparison serves as an index: removing folder 0 opens m_Folders[1], removing folder 2 opens
    // m_Folders[0], so the folder opened is never the one that goes.
    if (m_Folders.at(nFolder) == m_nMode)
        SetEditingMode(m_Folders[nFolder == 0]);
    m_Folders.erase(m_Folders.begin() + nFolder);
    return true;
}

void CControlTypeView::OnItemClicked(int nItem)
{
    const int nData = nItem == 0 ? NO_TOOL : int(m_ToolBox.GetItemData(m_ToolBox.GetActiveFolder(), nItem));
    if (m_nMode == EDITMODE_TOOLBOX)
        m_nTool = nData;
    else if (nItem > 0)
        m_nPending = nData;
    // Gives 1 for the semiautomatic item, 2 for the hand-operated one and 0 for saving or adding a
    // texture.
    if (m_nMode == EDITMODE_TEXTURE)
        g_UiUV.m_nAddMode = nData == ACTION_ADD_UV_HALF ? 1 : nData == ACTION_ADD_UV_BY_HAND ? 2 : 0;
}

void CControlTypeView::OnFolderChanged(int nMode)
{
    if (nMode == m_nMode)
        return;
    // Has to run before m_nMode changes, because the current view belongs in the slot of the mode
    // being left.
    if (CTwUiToolView* pView = CTwUiToolView::Get()) {   // each mode remembers its scroll position and zoom
        CTwUiToolDoc* pDoc = CTwUiToolDoc::Get();
        pDoc->m_ModeViews[m_nMode] = pView->GetModeView();
        pView->SetModeView(pDoc->m_ModeViews[nMode]);
    }
    m_nMode = EditingMode(nMode);
    for (const ModePane& pane : MODE_PANES)
        CMainFrame::Get()->ShowPane(pane.nPane, pane.nMode == m_nMode);
    if (m_nMode == EDITMODE_TOOLBOX)
        return CTwUiToolView::NotifySelection();
    if (m_nMode == EDITMODE_FONT)
        return CFontAttrListView::Get()->ShowCurrent();
    if (m_nMode == EDITMODE_TEXTURE)
        CMainFrame::SendToPane(ID_PANE_TEXTURE_LIST, UWM_REFRESH_TEXTURE_LIST);
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES);
}

void CControlTypeView::AddTexture()
{
    g_UiUV.LoadMissingPictures();   // it may be one of them
    const CTwUiToolDoc::ImageFile file = CTwUiToolDoc::ChooseImageFile();
    if (file.strPath.empty())
        return;
    const bool bAdded = g_UiUV.AddTexture(file.strPath.c_str(), file.bLocal) != -1;
    // The lists are refreshed before the warning, so they are current while its box waits, and for
    // a duplicate too, as loading the missing pictures may have changed them.
    CMainFrame::SendToPane(ID_PANE_TEXTURE_LIST, UWM_REFRESH_TEXTURE_LIST);
    CMainFrame::SendToPane(ID_PANE_UV_LIST, UWM_REFRESH_UV_LIST);
    CTwUiToolView::Redraw();
    if (!bAdded)
        ShowWarning("The same Texture is becoming the Load already.");
}

void CControlTypeView::RunPendingAction()
{
    // Cleared before the work starts, so an action runs once even if a dialog it opens leads back
    // here.
    const int nAction = std::exchange(m_nPending, ACTION_NONE);
    switch (nAction) {
    case ACTION_SAVE_FONT:
    case ACTION_SAVE_UV:
        CTwUiToolDoc::Get()->SaveTables();
        break;
    case ACTION_NEW_FONT:
        CFontAttrListView::Get()->NewAttribute();
        break;
    case ACTION_REMOVE_FONT:
        CFontAttrListView::Get()->RemoveAttribute(g_nCurFontAttr);
        break;
    case ACTION_ADD_TEXTURE:
        AddTexture();
        break;
    default:   // a tool, which stays selected
        return;
    }
    OnToolboxReset(0, 0);
}
