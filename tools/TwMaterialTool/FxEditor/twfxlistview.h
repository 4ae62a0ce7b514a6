#pragma once
#include "singleton.h"
#include "toolkit.h"

/// The "Fx List" pane: the effect files with their state. A double-click opens one in the editor.
class CTwFxListView : public CXTListView, public CSingleton<CTwFxListView>
{
public:
    MESSAGE_MAP;

    bool PreCreateWindow(CREATESTRUCT& create) override;
    void OnInitialUpdate() override;
    /// Brings new files and changed states into the list.
    void FillList();
    /// Selects the file that the editor has opened.
    void ShowOpenFile();

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnDoubleClick(NMHDR* pHeader, LRESULT* pResult);
};
