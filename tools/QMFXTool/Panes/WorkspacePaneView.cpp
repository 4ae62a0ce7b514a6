/*
 * Keeps the tree of effect objects, elements and property pages in step with the tool manager, and
 * makes the other panes follow its selection. Tree items of hosts carry a raw pointer to their
 * host, and hosts and pages remember their item, so either leads to the other. Nearly every action
 * ends in OnSelChanged, which empties the other panes and then shows the page that is selected.
 * While the tree itself is being changed, m_bBuilding holds that handler back. Items have to go
 * before the objects they point to.
 */
#include "WorkspacePaneView.h"
#include "FXToolManager.h"
#include "PaneLink.h"
#include "messages.h"
#include "resource.h"

namespace {

enum IMAGE   // each followed by the one of its selected state
{
    IMAGE_OBJECT = 0,
    IMAGE_ELEMENT = 2,   // mesh, particle
    IMAGE_PAGE = 6,
    IMAGE_LIGHT = 8
};

constexpr const char* OBJECT_NAME = "FX Object";
constexpr const char* FIRST_OBJECT = "FX Object - 1";   // stays

int GetImage(const CFXPropertyHost& host)
{
    const auto* pElement = dynamic_cast<const CToolFXElement*>(&host);
    if (!pElement)
        return IMAGE_OBJECT;
    // Two images per type leave room for types 0 and 1 before IMAGE_PAGE: type 1 gives 2 + 2 * 1 =
    // 4, with 5 for its selected state. The point light therefore has a case of its own.
    return pElement->GetType() == FX_ELEMENT_POINT_LIGHT ? IMAGE_LIGHT : IMAGE_ELEMENT + 2 * pElement->GetType();
}

}

const MsgMap& CWorkspacePaneView::Map()
{
    using View = CWorkspacePaneView;
    static const MsgMap map{CPaneForm::Map,
                            {Message<&View::OnRebuild>(WM_FX_REBUILD), Message<&View::OnCreateElement>(WM_FX_CREATE_ELEMENT),
                             Message<&View::OnSelectElement>(WM_FX_SELECT_ELEMENT), Message<&View::OnRemoveElements>(WM_FX_REMOVE_ELEMENTS),
                             Message<&View::OnCheck>(WM_FX_TREE_CHECK), Notify<&View::OnSelChanged>(IDC_TREE, TVN_SELCHANGED),
                             Notify<&View::OnBeginLabelEdit>(IDC_TREE, TVN_BEGINLABELEDIT),
                             Notify<&View::OnEndLabelEdit>(IDC_TREE, TVN_ENDLABELEDIT), Wm<WM_CONTEXTMENU, &View::OnContextMenu>(),
                             Command<&View::OnRemove>(ID_REMOVE), Command<&View::OnUp>(ID_UP), Command<&View::OnDown>(ID_DOWN)}};
    return map;
}

CWorkspacePaneView::CWorkspacePaneView() : CPaneForm(IDD_WORKSPACE, IDC_TREE) {}

void CWorkspacePaneView::SetUp()
{
    m_Tree.SubclassDlgItem(IDC_TREE, this);
    m_Tree.EnableMultiSelect();
    CImageList images;
    images.Create(IDB_WORKSPACE);
    m_Tree.SetImageList(images);
    m_Tree.UseCheckImages();
}

// Tree

HTREEITEM CWorkspacePaneView::InsertHost(CFXPropertyHost& host, HTREEITEM hParent, HTREEITEM hAfter)
{
    const int nImage = GetImage(host);
    // The host's address becomes the item's data, which GetHostOf reads back. The page items below
    // are inserted without any, and that is how the two are told apart.
    host.m_hTreeItem = m_Tree.InsertItem(host.m_strName.c_str(), nImage, nImage + 1, hParent, hAfter, reinterpret_cast<LPARAM>(&host));
    auto* pElement = dynamic_cast<CToolFXElement*>(&host);
    m_Tree.SetCheck(host.m_hTreeItem, !pElement || pElement->IsActive());
    // Makes the pages anew, so nobody may still hold one of the host's earlier pages when this
    // runs.
    host.CreatePages();
    for (int i = 0; i < host.GetPageCount(); ++i) {
        CFXPropertyPage& page = *host.GetPage(i);
        page.m_hTreeItem = m_Tree.InsertItem(page.m_strName.c_str(), IMAGE_PAGE, IMAGE_PAGE + 1, host.m_hTreeItem);
        if (pElement)
            pElement->SetupCustomParameter(i);
    }
    return host.m_hTreeItem;
}

LRESULT CWorkspacePaneView::OnRebuild(WPARAM bNew, LPARAM)
{
    // Forgotten without a call on it, so a rebuild doesn't depend on the old element still
    // existing.
    m_pCurrent = nullptr;
    // Deleting and inserting items can change the selection many times over. OnSelChanged ignores
    // this and is called once at the end.
    m_bBuilding = true;
    m_Tree.DeleteAllItems();
    if (bNew) {
        auto pObject = std::make_unique<CToolFXObject>();
        pObject->m_strName = Manager().MakeUniqueName(OBJECT_NAME);
        // pObject is empty after the move, so the frame count is read through the returned
        // pointer.
        const CToolFXObject* pAdded = Manager().AddEffectObject(std::move(pObject));
        SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_SET_TOTAL_FRAMES, pAdded->GetTotalFrames());
    }
    for (int i = 0; i < Manager().GetObjectCount(); ++i) {
        CToolFXObject& object = *Manager().GetEffectObject(i);
        const HTREEITEM hObject = InsertHost(object, TVI_ROOT);
        for (int n = 0; n < object.GetElementCount(); ++n)
            InsertHost(*object.GetToolElement(n), hObject);
        m_Tree.Expand(hObject, TVE_EXPAND);
    }
    m_bBuilding = false;
    if (m_Tree.GetRootItem())
        m_Tree.SelectOnly(m_Tree.GetRootItem());
    // Needed for an empty tree as well: nothing gets selected there, yet the other panes must let
    // go of what they show.
    OnSelChanged(nullptr, nullptr);
    return bNew;
}

CFXPropertyHost* CWorkspacePaneView::GetHostOf(HTREEITEM hItem) const
{
    return hItem ? reinterpret_cast<CFXPropertyHost*>(m_Tree.GetItemData(hItem)) : nullptr;
}

CToolFXElement* CWorkspacePaneView::GetElementOf(HTREEITEM hItem) const { return dynamic_cast<CToolFXElement*>(GetHostOf(hItem)); }

// Selection

void CWorkspacePaneView::SetCurrentHost(CToolFXElement* pElement, int nPage)
{
    // The element that is left hears of it before the next one is opened. Going from one page to
    // another of the same element gives just the second call.
    if (m_pCurrent && m_pCurrent != pElement)
        m_pCurrent->PageOpened(FXPAGE_OTHER);
    m_pCurrent = pElement;
    if (m_pCurrent)
        m_pCurrent->PageOpened(nPage);
}

void CWorkspacePaneView::OnSelChanged(NMHDR*, LRESULT*)
{
    if (m_bBuilding)
        return;
    // The panes are emptied first, so that no old page or table stays in them if the new selection
    // has no page.
    SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE);
    SendToPane(ID_PANE_TABLE_GRAPH, WM_FX_SET_GRAPH_TABLE);
    SendToPane(ID_PANE_TABLE_COLOR, WM_FX_SET_COLOR_TABLE);
    SendToPane(ID_PANE_KEY_CONTROL, WM_FX_SET_KEY_TABLE);
    const HTREEITEM hItem = m_Tree.GetOnlySelected();
    CFXPropertyPage* pPage = hItem ? Manager().FindPropertyPage(hItem) : nullptr;
    // A page leads to its element through its host. Any other item is looked up by its own data,
    // which gives null for an effect object or no item.
    CToolFXElement* pElement = pPage ? dynamic_cast<CToolFXElement*>(pPage->m_pHost) : GetElementOf(hItem);
    SetCurrentHost(pElement, pPage ? pPage->m_nPage : FXPAGE_OTHER);
    if (pElement)
        SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_ELEMENT_SELECTED, reinterpret_cast<WPARAM>(pElement));
    if (pPage)
        SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, reinterpret_cast<WPARAM>(pPage));
}

LRESULT CWorkspacePaneView::OnSelectElement(WPARAM pSelected, LPARAM)
{
    auto* pElement = reinterpret_cast<CToolFXElement*>(pSelected);
    // Selecting the current element again would move the selection from its open page up to its
    // own item.
    if (!pElement || pElement == m_pCurrent)
        return 0;
    m_Tree.EnsureVisible(pElement->m_hTreeItem);
    m_Tree.SelectOnly(pElement->m_hTreeItem);
    return 0;
}

LRESULT CWorkspacePaneView::OnCheck(WPARAM hItem, LPARAM bOn)
{
    CFXPropertyHost* pHost = GetHostOf(reinterpret_cast<HTREEITEM>(hItem));
    if (auto* pElement = dynamic_cast<CToolFXElement*>(pHost)) {
        pElement->SetActive(bOn);
    } else if (auto* pObject = dynamic_cast<CToolFXObject*>(pHost)) {
        // The boxes of the elements follow that of their object. A page's item has no host, so
        // neither branch is taken.
        pObject->SetActive(bOn);
        for (int i = 0; i < pObject->GetElementCount(); ++i)
            m_Tree.SetCheck(pObject->GetToolElement(i)->m_hTreeItem, bOn);
    }
    Manager().RedrawScene();
    return 0;
}

// Elements

LRESULT CWorkspacePaneView::OnCreateElement(WPARAM pListEntry, LPARAM)
{
    auto* pEntry = reinterpret_cast<CToolFXElement*>(pListEntry);
    // New elements go to the first effect object, whatever is selected in the tree.
    CToolFXObject* pObject = Manager().GetFirstEffectObject();
    if (!pEntry || !pObject)
        return 0;
    std::unique_ptr<CToolFXElement> pNew = CreateFXElement(pEntry->GetType(), true);
    // Copied first, so that the path, name and source set below are not overwritten by those of
    // the entry.
    pNew->CopyFrom(*pEntry);
    pNew->m_strFilePath.clear();   // of the instance, which it has not yet
    pNew->m_strName = Manager().MakeUniqueName(pEntry->m_strName);
    // The link to the list entry lets OnRemoveElements find all elements made from it.
    pNew->m_pSource = pEntry;
    // The object owns the element from here on, and pNew is empty.
    CToolFXElement* pElement = pObject->AddElement(std::move(pNew));
    pElement->SetFrames(0, 1);
    const HTREEITEM hItem = InsertHost(*pElement, pObject->m_hTreeItem);
    m_Tree.EnsureVisible(hItem);
    m_Tree.SelectOnly(hItem);
    Manager().Start();
    return reinterpret_cast<LRESULT>(pElement);
}

void CWorkspacePaneView::RemoveElement(CToolFXElement* pElement)
{
    if (m_pCurrent == pElement)
        SetCurrentHost(nullptr);
    // Sent while the element still exists, because the message carries its address.
    SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_ELEMENT_REMOVED, reinterpret_cast<WPARAM>(pElement));
    m_bBuilding = true;   // the item goes before its element
    m_Tree.DeleteItem(pElement->m_hTreeItem);
    m_bBuilding = false;
    Manager().RemoveElement(pElement);
    // Deleting the item may have moved the selection while the handler was held back, so the panes
    // are brought up to date here.
    OnSelChanged(nullptr, nullptr);
}

LRESULT CWorkspacePaneView::OnRemoveElements(WPARAM pRemoved, LPARAM bOne)
{
    auto* pGiven = reinterpret_cast<CToolFXElement*>(pRemoved);
    std::vector<CToolFXElement*> elements;
    Manager().ForEachElement([&](CToolFXElement& element) {
        // With bOne the pointer is the element to remove. Otherwise it is a list entry, and each
        // element made from it goes.
        if (bOne ? &element == pGiven : element.m_pSource == pGiven)
            elements.push_back(&element);
    });
    // Removed only after the walk, since RemoveElement changes the very collection that
    // ForEachElement goes through.
    for (CToolFXElement* pElement : elements)
        RemoveElement(pElement);
    return 0;
}

void CWorkspacePaneView::OnRemove()
{
    CFXPropertyHost* pHost = GetHostOf(m_Tree.GetOnlySelected());
    if (auto* pObject = dynamic_cast<CToolFXObject*>(pHost); pObject && CanRemove(pHost)) {
        // The current element may belong to this object, so it is released before the object goes.
        SetCurrentHost(nullptr);
        Manager().RemoveEffectObject(pObject);
        OnRebuild(0, 0);
        SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_REBUILD);
        return;
    }
    // The selected elements come as a separate vector, so deleting tree items doesn't disturb the
    // loop. An object that may not be removed yields no element and is left alone.
    for (CToolFXElement* pElement : GetSelectedElements())
        RemoveElement(pElement);
}

std::vector<CToolFXElement*> CWorkspacePaneView::GetSelectedElements() const
{
    std::vector<CToolFXElement*> elements;
    for (const HTREEITEM hItem : m_Tree.GetSelectedItems())
        if (CToolFXElement* pElement = GetElementOf(hItem))
            elements.push_back(pElement);
    return elements;
}

/// The last effect object stays.
bool CWorkspacePaneView::CanRemove(const CFXPropertyHost* pHost) const
{
    return pHost && Manager().GetObjectCount() > 1 && pHost->m_strName != FIRST_OBJECT;
}

void CWorkspacePaneView::MoveSelected(bool bUp)
{
    CToolFXElement* pElement = GetElementOf(m_Tree.GetOnlySelected());
    // The manager's order changes first, and the tree then follows it. If the element cannot move,
    // the tree stays untouched.
    if (!pElement || !Manager().MoveElement(pElement, bUp))
        return;
    const HTREEITEM hObject = m_Tree.GetParentItem(pElement->m_hTreeItem);
    const auto* pObject = static_cast<const CToolFXObject*>(GetHostOf(hObject));
    // This is the index after the move: an element going up from 2 is now at 1 and is inserted
    // behind the item of element 0.
    const int nIndex = pObject->FindElementIndex(pElement);
    // The object's page comes before its elements.
    const HTREEITEM hAfter = nIndex == 0 ? pObject->GetPage(0)->m_hTreeItem : pObject->GetToolElement(nIndex - 1)->m_hTreeItem;
    SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE);   // its pages are made anew
    m_bBuilding = true;
    m_Tree.DeleteItem(pElement->m_hTreeItem);
    const HTREEITEM hItem = InsertHost(*pElement, hObject, hAfter);
    m_bBuilding = false;
    // Comes after the flag is cleared, so that this change of selection counts and the other panes
    // show the element again.
    m_Tree.SelectOnly(hItem);
}

// Names

void CWorkspacePaneView::OnBeginLabelEdit(NMHDR* pHeader, LRESULT* pResult)
{
    *pResult = !GetElementOf(reinterpret_cast<const NMTVDISPINFO*>(pHeader)->item.hItem);
}

void CWorkspacePaneView::OnEndLabelEdit(NMHDR* pHeader, LRESULT*)
{
    const TVITEM& item = reinterpret_cast<const NMTVDISPINFO*>(pHeader)->item;
    // A null text means that the edit was cancelled. An unchanged name has to stop here too, as
    // NameExists could find the element's own name.
    if (!item.pszText || !*item.pszText || m_Tree.GetItemText(item.hItem) == item.pszText)
        return;
    const CString strName = item.pszText;
    if (Manager().NameExists(strName))
        ShowMessage("같은 이름의 엘리먼트가 존재합니다.");
    else {
        // Not null, because OnBeginLabelEdit refuses to edit the label of anything but an element.
        CToolFXElement* pElement = GetElementOf(item.hItem);
        pElement->m_strName = strName;
        m_Tree.SetItemText(item.hItem, strName.c_str());
        SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_ELEMENT_NAME_CHANGED, reinterpret_cast<WPARAM>(pElement));
    }
}

void CWorkspacePaneView::OnContextMenu(CWnd*, POINT point)
{
    // Selects the row under the pointer first, so that the menu's states and commands apply to it.
    SelectRowAt(m_Tree, point);
    const HTREEITEM hItem = m_Tree.GetOnlySelected();
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    CMenu* pPopup = menu.FindPopup("WorkSpace Context");
    const bool bRemove = !GetSelectedElements().empty() || CanRemove(GetHostOf(hItem));
    pPopup->EnableMenuItem(ID_REMOVE, bRemove ? MF_ENABLED : MF_GRAYED);
    for (const UINT nID : {ID_UP, ID_DOWN})
        pPopup->EnableMenuItem(nID, GetElementOf(hItem) ? MF_ENABLED : MF_GRAYED);
    if (point.x == -1 && point.y == -1) {   // by the keyboard
        const RECT rect = hItem ? m_Tree.GetItemRect(hItem, true) : RECT{0, 0, 0, 0};
        // Opened by key, the menu drops from the lower left corner of the selected item, or from
        // the tree's own corner if there is none.
        point = {rect.left, rect.bottom};
        m_Tree.ClientToScreen(&point);
    }
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}
