#pragma once
#include "PaneForm.h"

/// The texture pages of the interface. The selected one is shown and edited.
class CTextureListView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CTextureListView();
    bool PreTranslateMessage(MSG* pMsg) override;

private:
    void SetUp() override;
    void OnSelChanging(NMHDR* pHeader, LRESULT* pResult);
    void OnSelChanged(NMHDR*, LRESULT*);
    LRESULT OnRefresh(WPARAM, LPARAM);
    void DeleteCurrentTexture();

    CXTTreeCtrl m_Tree;
};

/// Stays empty: no mode shows it.
class CImageListView : public CPaneForm
{
public:
    CImageListView();

private:
    void SetUp() override {}
};
