#pragma once
#include "TriggerClipboard.h"
#include "TriggerPage.h"

enum TRIGGER_PAGE
{
    TRIGGER_PAGE_TRIGGER,
    TRIGGER_PAGE_CONDITION,
    TRIGGER_PAGE_ACTION,
    TRIGGER_PAGE_VARIABLE_LIST,
    TRIGGER_PAGE_EVENT
};

/// The right side of the trigger editor: a page that edits what was chosen in the tree or on the page before.
class CTriggerContentView : public CScrollView
{
public:
    MESSAGE_MAP;

    /// The argument is the number of the trigger, condition, action or variable; -1: none.
    void ShowPage(TRIGGER_PAGE page, int nArgument);
    CTriggerListPage& ShowTrigger();   // the one shown last
    /// Shows a condition or action that was just added; Escape removes it again.
    void ShowNewItem(TRIGGER_ITEM kind, int nItem);
    void ShowVariable(int nVariable, bool bNew);

    CTwTrigger* GetTrigger() const;   // null: none is chosen
    void OnTriggersEdited();          // marks the map as changed and shows the tree's signs again
    void RefreshPage() { m_pPage->Refresh(); }
    void FocusPage() { m_pPage->SetFirstFocus(); }
    TriggerClipboard& GetClipboard() { return m_Clipboard; }

    void OnInitialUpdate() override;
    void OnUpdate(CView* pSender, LPARAM lHint, CObject* pHint) override;
    bool OnCmdMsg(UINT nID, int nCode, void* pExtra) override;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    LRESULT OnDeletePages(WPARAM, LPARAM);
    template <class Page>
    Page& Show(std::unique_ptr<Page> pPage);
    void PlacePage();

    TriggerClipboard m_Clipboard;
    int m_nTrigger = -1;
    std::unique_ptr<CTriggerPage> m_pPage;
    std::vector<std::unique_ptr<CTriggerPage>> m_OldPages;   // whose handlers may still run
};
