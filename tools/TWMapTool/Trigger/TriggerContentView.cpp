/*
 * Holds one page at a time and replaces it when the tree or a page asks for another. ShowPage,
 * ShowNewItem and ShowVariable build the page and pass it to Show, which removes the old one, then
 * creates, places and fills the new one. m_nTrigger remembers the chosen trigger while pages for
 * its items or the variables are shown, so that ShowTrigger can return to it. Edits come back
 * through OnTriggersEdited, which marks the document and refreshes the tree.
 */
#include "TriggerContentView.h"
#include "TWMapToolDoc.h"
#include "TWTriggerTreeView.h"
#include <algorithm>

constexpr UINT WM_DELETE_PAGES = WM_APP;

const MsgMap& CTriggerContentView::Map()
{
    using View = CTriggerContentView;
    static const MsgMap map{
        CScrollView::Map, {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(), Message<&View::OnDeletePages>(WM_DELETE_PAGES)}};
    return map;
}

int CTriggerContentView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CScrollView::OnCreate(pCreate) == -1)
        return -1;
    m_Clipboard.SetManager(&CTWMapToolDoc::Get()->m_Triggers);
    // From here on there is a page, which RefreshPage, FocusPage and PlacePage use without a test.
    ShowPage(TRIGGER_PAGE_TRIGGER, -1);
    return 0;
}

void CTriggerContentView::OnInitialUpdate() { OnUpdate(nullptr, HINT_TRIGGERS, nullptr); }

void CTriggerContentView::OnUpdate(CView* pSender, LPARAM lHint, CObject* pHint)
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    if (lHint == HINT_MAP_GOES) {
        doc.m_TriggerLists.LoadAIList(nullptr);
        // Drops the chosen trigger, so that GetTrigger gives null while the map goes.
        return ShowPage(TRIGGER_PAGE_TRIGGER, -1);
    }
    if (lHint != HINT_TRIGGERS)
        return CScrollView::OnUpdate(pSender, lHint, pHint);
    doc.m_TriggerLists.SetStageName(doc.GetMapTitle().c_str());
    doc.m_TriggerLists.LoadWaveList();
    doc.m_TriggerLists.LoadAIList(doc.m_Map.GetTroopAIScript());
    RefreshPage();
}

/// The page's commands are for its lists; a text field has the usual ones.
bool CTriggerContentView::OnCmdMsg(UINT nID, int nCode, void* pExtra)
{
    const bool bList = dynamic_cast<const CTWTriggerListCtrl*>(GetFocus());
    return (bList && m_pPage->OnCmdMsg(nID, nCode, pExtra)) || CScrollView::OnCmdMsg(nID, nCode, pExtra);
}

// Pages

template <class Page>
Page& CTriggerContentView::Show(std::unique_ptr<Page> pPage)
{
    if (m_pPage) {
        m_OldPages.push_back(std::move(m_pPage));
        m_OldPages.back()->DestroyWindow();
    }
    Page& page = *pPage;
    // Comes before PlacePage, which works on m_pPage.
    m_pPage = std::move(pPage);
    ScrollToPosition({0, 0});
    page.Create();
    PlacePage();
    page.Fill();
    page.ShowWindow(SW_SHOWNA);
    PostMessage(WM_DELETE_PAGES);   // not before: a list of choices that cannot be read is reported, and messages are handled then
    return page;
}

LRESULT CTriggerContentView::OnDeletePages(WPARAM, LPARAM)
{
    m_OldPages.clear();
    return 0;
}

void CTriggerContentView::ShowPage(TRIGGER_PAGE page, int nArgument)
{
    switch (page) {
    case TRIGGER_PAGE_TRIGGER:
    case TRIGGER_PAGE_EVENT:
        // Events use the trigger page with no trigger chosen. The other pages leave m_nTrigger
        // alone.
        m_nTrigger = page == TRIGGER_PAGE_EVENT ? -1 : nArgument;
        ShowTrigger();
        // Returns without SetFirstFocus, as the variable list does below, so that who walks
        // through the tree with the keys keeps the focus there.
        return;
    case TRIGGER_PAGE_CONDITION:
    case TRIGGER_PAGE_ACTION:
        Show(std::make_unique<CTriggerItemPage>(*this, page == TRIGGER_PAGE_ACTION ? ITEM_ACTION : ITEM_CONDITION, nArgument, false));
        break;
    case TRIGGER_PAGE_VARIABLE_LIST:
        Show(std::make_unique<CTriggerVariableListPage>(*this)).SelectRow(nArgument);
        return;
    }
    m_pPage->SetFirstFocus();
}

CTriggerListPage& CTriggerContentView::ShowTrigger() { return Show(std::make_unique<CTriggerListPage>(*this)); }

void CTriggerContentView::ShowNewItem(TRIGGER_ITEM kind, int nItem)
{
    Show(std::make_unique<CTriggerItemPage>(*this, kind, nItem, true)).SetFirstFocus();
}

void CTriggerContentView::ShowVariable(int nVariable, bool bNew)
{
    Show(std::make_unique<CTriggerVariablePage>(*this, nVariable, bNew)).SetFirstFocus();
}

void CTriggerContentView::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    // A size can arrive before the first page exists.
    if (m_pPage)
        PlacePage();
}

void CTriggerContentView::PlacePage()
{
    const SIZE least = m_pPage->GetLeastSize();
    // Comes before the visible size is read, because scroll bars that appear or go change it.
    SetScrollSizes(MM_TEXT, least);
    const SIZE visible = GetVisibleSize();
    const POINT position = GetScrollPosition();
    // The page fills the view but never gets smaller than its least size: 600 wide in a visible
    // 500, scrolled by 40, it lies at -40 and is 600 wide.
    m_pPage->MoveWindow(-position.x, -position.y, std::max(visible.cx, least.cx), std::max(visible.cy, least.cy));
}

// Triggers

CTwTrigger* CTriggerContentView::GetTrigger() const
{
    const auto& triggers = CTWMapToolDoc::Get()->m_Triggers.m_Triggers;
    const auto n = size_t(m_nTrigger);
    // A number of -1 becomes the largest size_t and fails this test, so it needs no case of its
    // own.
    return n < triggers.size() ? triggers[n].get() : nullptr;
}

void CTriggerContentView::OnTriggersEdited()
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    doc.SetModifiedFlag();
    if (auto* pTree = doc.FindView<CTWTriggerTreeView>())
        pTree->RefreshRows();
}
