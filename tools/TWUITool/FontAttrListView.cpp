/*
 * Keeps the tree of font looks and the current look in step with the property pane and the drawing
 * surface. g_nCurFontAttr holds the current look, and SetCurrent is where a change of it is passed
 * on to both. The tree's marking is separate, so methods that choose a look themselves set the
 * selection silently and then call SetCurrent. A null m_hRoot means that the tree is still to be
 * filled, which ShowCurrent does when it is next called.
 */
#include "FontAttrListView.h"
#include "ControlTypeView.h"
#include "LayoutReferences.h"
#include "MainFrm.h"
#include "TwUiFontAttrManager.h"
#include "TwUiToolView.h"
#include "resource.h"

int g_nCurFontAttr = -1;

constexpr int NO_ATTR = -1;   // data of the root

const MsgMap& CFontAttrListView::Map()
{
    static const MsgMap map{CPaneForm::Map,
                            {Notify<&CFontAttrListView::OnSelChanging>(IDC_FONT_TREE, TVN_SELCHANGING),
                             Notify<&CFontAttrListView::OnSelChanged>(IDC_FONT_TREE, TVN_SELCHANGED),
                             Message<&CFontAttrListView::OnSelectAttr>(UWM_SELECT_FONT_ATTR)}};
    return map;
}

CFontAttrListView::CFontAttrListView() : CPaneForm(IDD_FONT_LIST, IDC_FONT_TREE) {}

CFontAttrListView* CFontAttrListView::Get() { return static_cast<CFontAttrListView*>(CMainFrame::Get()->GetPaneView(ID_PANE_FONT_LIST)); }

void CFontAttrListView::SetUp()
{
    m_Tree.SubclassDlgItem(IDC_FONT_TREE, this);
    CImageList images;
    images.Create(IDB_ICONS);
    m_Tree.SetImageList(images);
}

// Looks through the root's children by their data; null if the tree is not filled or has no such
// look.
HTREEITEM CFontAttrListView::FindItem(int nAttr) const
{
    HTREEITEM hItem = m_hRoot ? m_Tree.GetChildItem(m_hRoot) : nullptr;
    while (hItem && m_Tree.GetItemData(hItem) != nAttr)
        hItem = m_Tree.GetNextSiblingItem(hItem);
    return hItem;
}

HTREEITEM CFontAttrListView::AddItem(int nAttr)
{
    return m_Tree.InsertItem(g_UiFontAttr.GetAttrName(nAttr), ICON_TEXT, ICON_TEXT, m_hRoot, TVI_LAST, nAttr);
}

void CFontAttrListView::SetCurrent(int nAttr)
{
    g_nCurFontAttr = nAttr;
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES, reinterpret_cast<WPARAM>(g_UiFontAttr.GetAttrInfo(nAttr)));
    CTwUiToolView::Redraw();
}

void CFontAttrListView::ShowCurrent()
{
    if (!m_hRoot) {
        m_hRoot = m_Tree.InsertItem("Font Attr List", ICON_ROOT, ICON_ROOT, TVI_ROOT, TVI_LAST, NO_ATTR);
        for (int i = 0; i < g_UiFontAttr.GetInfoCount(); ++i) {
            // The loop leaves the last look as the current one, so that is marked after filling.
            // With no looks the old value stays.
            g_nCurFontAttr = g_UiFontAttr.GetAttrID(g_UiFontAttr.GetNameByIndex(i));
            AddItem(g_nCurFontAttr);
        }
        m_Tree.Expand(m_hRoot, TVE_EXPAND);
        m_Tree.SelectItemSilent(FindItem(g_nCurFontAttr));
    }
    SetCurrent(g_nCurFontAttr);
}

void CFontAttrListView::Refresh()
{
    // Taken before ShowCurrent runs, because filling the tree overwrites g_nCurFontAttr. A look
    // that no longer exists becomes NO_ATTR.
    const int nCurrent = g_UiFontAttr.HasID(g_nCurFontAttr) ? g_nCurFontAttr : NO_ATTR;
    // With nothing selected, deleting the items does not move the selection from one to the next.
    m_Tree.SelectItemSilent(nullptr);
    m_Tree.DeleteAllItems();
    m_hRoot = nullptr;
    if (CControlTypeView::GetMode() != EDITMODE_FONT)
        return;   // it is filled when the mode begins
    ShowCurrent();
    // Puts back the look from before in place of the last one; for NO_ATTR no child matches and
    // nothing is marked.
    m_Tree.SelectItemSilent(FindItem(nCurrent));
    SetCurrent(nCurrent);
}

LRESULT CFontAttrListView::OnSelectAttr(WPARAM nAction, LPARAM nAttr)
{
    // Action 0 marks the look, or clears the marking for NO_ATTR; another action writes the look's
    // present name into its item.
    const HTREEITEM hItem = nAttr == NO_ATTR ? nullptr : FindItem(int(nAttr));
    if (nAction == 0)
        m_Tree.SelectItemSilent(hItem);
    else if (hItem)
        m_Tree.SetItemText(hItem, g_UiFontAttr.GetAttrName(int(nAttr)));
    return 0;
}

/// The current look stays marked when the root is clicked.
void CFontAttrListView::OnSelChanging(NMHDR* pHeader, LRESULT* pResult)
{
    *pResult = reinterpret_cast<const NMTREEVIEW*>(pHeader)->itemNew.hItem == m_hRoot;
}

void CFontAttrListView::OnSelChanged(NMHDR*, LRESULT*)
{
    const HTREEITEM hItem = m_Tree.GetSelectedItem();
    // The root and an empty selection both give NO_ATTR, and the look changes only for an id that
    // the manager knows.
    const int nAttr = hItem ? int(m_Tree.GetItemData(hItem)) : NO_ATTR;
    if (g_UiFontAttr.HasID(nAttr))
        SetCurrent(nAttr);
}

// Each new look starts with the same name and attribute string, so another can be made only after
// both have been changed in the last one.
void CFontAttrListView::NewAttribute()
{
    constexpr const char* szName = "FA_New";
    constexpr const char* szAttr = "@(reset)";
    const auto refuse = [this](const char* szWhat, const char* szText) {
        MessageBox((CString("Font ") + szWhat + ' ' + szText + " exists already.").c_str(), "Warning!!", MB_OK | MB_ICONWARNING);
    };
    if (g_UiFontAttr.HasName(szName))
        return refuse("Name", szName);
    if (g_UiFontAttr.HasAttrString(szAttr))
        return refuse("Attribute", szAttr);
    const int nAttr = g_UiFontAttr.AddAttr(szName, szAttr);
    if (nAttr == -1)
        return;
    m_Tree.SelectItemSilent(AddItem(nAttr));
    SetCurrent(nAttr);
}

void CFontAttrListView::RemoveAttribute(int nAttr)
{
    const HTREEITEM hItem = FindItem(nAttr);
    // The root's NO_ATTR ends here too, before anything is asked.
    if (!hItem)
        return;
    // Layouts refer to a look by its name, not by its id, so their users are searched by name.
    const CString strText = CString("It eliminates Font Attribute : ") + g_UiFontAttr.GetAttrName(nAttr) + '?' +
                            DescribeUsers(REFERENCE_FONT, {g_UiFontAttr.GetAttrName(nAttr)});
    if (MessageBox(strText.c_str(), "Warning!!", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    // The pane lets go of the look's properties before the look itself is removed.
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES);
    g_UiFontAttr.Remove(nAttr);
    m_Tree.SelectItemSilent(nullptr);   // the next one is not picked by itself
    m_Tree.DeleteItem(hItem);
    SetCurrent(NO_ATTR);
}

// With an item selected, Delete is used up here even where the language forbids removal; with none
// it goes on to the base class.
bool CFontAttrListView::PreTranslateMessage(MSG* pMsg)
{
    const HTREEITEM hItem = m_Tree.GetSelectedItem();
    if (pMsg->message != WM_KEYDOWN || pMsg->wParam != VK_DELETE || !hItem)
        return CPaneForm::PreTranslateMessage(pMsg);
    if (g_Language.GetIndex() == TwLANGUAGE_ENG)   // as in the toolbox
        RemoveAttribute(int(m_Tree.GetItemData(hItem)));
    return true;
}
