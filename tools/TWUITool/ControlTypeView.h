#pragma once
#include "PaneForm.h"

enum EditingMode
{
    EDITMODE_TOOLBOX,
    EDITMODE_FONT,
    EDITMODE_TEXTURE,
    EDITMODE_IMAGE
};
constexpr int NO_TOOL = -1;

/// The toolbox. Its open folder is what the whole program edits.
class CControlTypeView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CControlTypeView();

    static CControlTypeView* Get();   // null: the main window is gone
    static EditingMode GetMode();
    void SetEditingMode(int nMode);
    /// Type of the window that the next click on the surface makes, or NO_TOOL.
    int GetTool() const { return m_nTool; }
    /// After the language is chosen: what only English may do is disabled.
    void UpdateToolboxItems();
    /// In the idle time: what the last click on an item asked for.
    void RunPendingAction();

private:
    void SetUp() override;
    LRESULT OnToolboxNotify(WPARAM nCode, LPARAM nIndex);
    LRESULT OnToolboxReset(WPARAM, LPARAM);
    void OnItemClicked(int nItem);
    void OnFolderChanged(int nMode);
    void AddTexture();

    bool RemoveFolder(int nFolder);   // false: it stays

    CToolBox m_ToolBox;
    std::vector<EditingMode> m_Folders = {EDITMODE_TOOLBOX, EDITMODE_FONT, EDITMODE_TEXTURE, EDITMODE_IMAGE};   // those left
    EditingMode m_nMode = EDITMODE_TOOLBOX;
    int m_nTool = NO_TOOL;
    int m_nPending = 0;   // an item's data; 0: none
};
