/*
 * Shows the list's entries in a tree by kind and passes the selected one on to the generator and
 * the preview. An entry's item holds the entry's address and a category's holds 0, which is how
 * the methods tell them apart. Each selection goes through ShowEntry; the generator may refuse it
 * over unsaved changes, and then the selection returns to m_hShown, the last item accepted. While
 * m_bBuilding is set, changes of the selection made by the code itself are ignored. Entries belong
 * to the manager, so an item must be gone before its entry is.
 */
#include "ParticlePaneView.h"
#include "FXToolManager.h"
#include "ListEntryDlg.h"
#include "NotifyingControls.h"
#include "PaneLink.h"
#include "ToolFXParticleElement.h"
#include "messages.h"
#include "resource.h"
#include "twkernel.h"
#include "winfile.h"
#include <algorithm>

namespace {

constexpr const char* CATEGORIES[] = {"Mesh", "Particle", "Point Light"};   // by the elements' type
// Pairs of a description and a pattern, parted by bars and ended by two.
constexpr const char* PACKAGE_FILTER = "fpp File (*.fpp)|*.fpp|All Files (*.*)|*.*||";

}

const MsgMap& CParticlePaneView::Map()
{
    using View = CParticlePaneView;
    static const MsgMap map{CPaneForm::Map,
                            {Message<&View::OnRebuild>(WM_FX_REBUILD), Message<&View::OnGetSelection>(WM_FX_GET_LIST_SELECTION),
                             Notify<&View::OnSelChanged>(IDC_TREE, TVN_SELCHANGED),
                             Notify<&View::OnBeginLabelEdit>(IDC_TREE, TVN_BEGINLABELEDIT),
                             Notify<&View::OnEndLabelEdit>(IDC_TREE, TVN_ENDLABELEDIT), Wm<WM_CONTEXTMENU, &View::OnContextMenu>(),
                             Command<&View::OnAdd>(ID_ADD), Command<&View::OnRemove>(ID_REMOVE), Command<&View::OnModify>(ID_MODIFY),
                             Command<&View::OnLoadPackage>(ID_LOAD_PACKAGE), Command<&View::OnSavePackage>(ID_SAVE_PACKAGE),
                             Command<&View::OnCreateParticle>(ID_CREATE_PARTICLE)}};
    return map;
}

CParticlePaneView::CParticlePaneView() : CPaneForm(IDD_PARTICLE_LIST, IDC_TREE) {}

void CParticlePaneView::SetUp()
{
    m_Tree.SubclassDlgItem(IDC_TREE, this);
    m_Tree.EnableMultiSelect();
    CImageList images;
    images.Create(IDB_PARTICLE_LIST);
    m_Tree.SetImageList(images);
}

// Tree

/// Each kind's picture is followed by the one of its selected state; the first two are the categories'.
HTREEITEM CParticlePaneView::InsertEntry(const CToolFXElement& entry)
{
    // A type of 1 gives picture 4, and 5 when selected.
    const int nImage = 2 + 2 * entry.GetType();
    return m_Tree.InsertItem(entry.m_strName.c_str(), nImage, nImage + 1, m_hCategories[entry.GetType()], TVI_LAST,
                             reinterpret_cast<LPARAM>(&entry));
}

void CParticlePaneView::BuildTree()
{
    m_bBuilding = true;
    // The old handles are void once the items are deleted.
    m_hShown = nullptr;
    m_Tree.DeleteAllItems();
    for (int i = 0; i < CATEGORY_COUNT; ++i)
        m_hCategories[i] = m_Tree.InsertItem(CATEGORIES[i], 0, 1);
    for (int i = 0; i < Manager().GetListCount(); ++i) {
        Manager().GetListEntry(i)->CreateInstance();
        InsertEntry(*Manager().GetListEntry(i));
    }
    for (const HTREEITEM hCategory : m_hCategories)
        m_Tree.Expand(hCategory, TVE_EXPAND);
    m_bBuilding = false;
}

LRESULT CParticlePaneView::OnRebuild(WPARAM bNew, LPARAM)
{
    if (bNew) {   // every list has a light
        std::unique_ptr<CToolFXElement> pLight = CreateFXElement(FX_ELEMENT_POINT_LIGHT, false);
        pLight->m_strName = "Light";
        // Tries "Light", then "Light - 1", "Light - 2" and so on until the name is free, since
        // names in the list have to be unique.
        for (int i = 1; Manager().FindListEntry(pLight->m_strName); ++i)
            pLight->m_strName = "Light - " + std::to_string(i);
        pLight->m_nTextColor = 0;
        pLight->m_nBackColor = RGB(255, 255, 0);
        Manager().AddListEntry(std::move(pLight));
    }
    BuildTree();
    ShowEntry(nullptr);   // none is selected any more
    return 0;
}

CToolFXElement* CParticlePaneView::GetSelectedEntry() const
{
    const HTREEITEM hItem = m_Tree.GetOnlySelected();
    // Null for a category too, as its data is 0.
    return hItem ? reinterpret_cast<CToolFXElement*>(m_Tree.GetItemData(hItem)) : nullptr;
}

// The index is also the element type, so callers compare it with the FX_ELEMENT values. -1 stands
// for an entry, no selection or several items.
int CParticlePaneView::GetSelectedCategory() const
{
    const HTREEITEM hItem = m_Tree.GetOnlySelected();
    for (int i = 0; hItem && i < CATEGORY_COUNT; ++i)
        if (hItem == m_hCategories[i])
            return i;
    return -1;
}

// The sender passes the address of a string of its own. It is emptied if no entry is selected, and
// the answer is then 1.
LRESULT CParticlePaneView::OnGetSelection(WPARAM pText, LPARAM)
{
    const CToolFXElement* pEntry = GetSelectedEntry();
    *reinterpret_cast<CString*>(pText) = pEntry ? pEntry->m_strName : CString();
    return pEntry ? 0 : 1;
}

bool CParticlePaneView::ShowEntry(CToolFXElement* pEntry)
{
    if (pEntry)
        pEntry->CreateInstance();   // loads its group
    // Null for a mesh or a light, which empties the generator.
    auto* pParticle = dynamic_cast<CToolFXParticleElement*>(pEntry);
    // The generator comes first because it may refuse; the preview and m_hShown then stay as they
    // are. The cast back to the base gives the pointer the type that the receiver reads from the
    // number.
    if (Manager().SendToGenerator(WM_FX_EDIT_PARTICLE, reinterpret_cast<WPARAM>(static_cast<CToolFXElement*>(pParticle))))
        return false;
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_PREVIEW_ENTRY, reinterpret_cast<WPARAM>(pEntry));
    m_hShown = pEntry ? m_Tree.GetOnlySelected() : nullptr;
    return true;
}

void CParticlePaneView::OnSelChanged(NMHDR*, LRESULT*)
{
    if (m_bBuilding || ShowEntry(GetSelectedEntry()))
        return;
    // Without the flag, going back to the old item would ask the generator again.
    m_bBuilding = true;
    m_Tree.SelectOnly(m_hShown);
    m_bBuilding = false;
}

// Names

void CParticlePaneView::OnBeginLabelEdit(NMHDR* pHeader, LRESULT* pResult)
{
    *pResult = m_Tree.GetItemData(reinterpret_cast<const NMTVDISPINFO*>(pHeader)->item.hItem) == 0;   // a category
}

void CParticlePaneView::OnEndLabelEdit(NMHDR* pHeader, LRESULT*)
{
    const TVITEM& item = reinterpret_cast<const NMTVDISPINFO*>(pHeader)->item;
    auto* pEntry = reinterpret_cast<CToolFXElement*>(m_Tree.GetItemData(item.hItem));
    // The text is null if the user broke off the edit. An unchanged name is left out here, or it
    // would be found in the list as taken.
    if (!item.pszText || !pEntry || pEntry->m_strName == item.pszText)
        return;
    const CString strName = item.pszText;
    if (strName.empty() || Manager().FindListEntry(strName)) {
        ShowMessage("같은 이름이 있어요~ 겹치면 안되요~", "경고");
        return;
    }
    pEntry->m_strName = strName;
    // The message's result is not set, so the new text is put into the item here.
    m_Tree.SetItemText(item.hItem, strName.c_str());
    SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_LIST_ENTRY_CHANGED);
}

// Commands

void CParticlePaneView::OnContextMenu(CWnd*, POINT point)
{
    // Comes first, as all that is enabled below depends on the selection.
    SelectRowAt(m_Tree, point);
    const CToolFXElement* pEntry = GetSelectedEntry();
    const int nCategory = GetSelectedCategory();
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    CMenu* pPopup = menu.FindPopup("Particle List Context");
    const auto enable = [pPopup](UINT nID, bool bEnable) { pPopup->EnableMenuItem(nID, bEnable ? MF_ENABLED : MF_GRAYED); };
    enable(ID_ADD, nCategory == FX_ELEMENT_MESH || nCategory == FX_ELEMENT_PARTICLE);
    const std::vector<HTREEITEM> selected = m_Tree.GetSelectedItems();
    // One entry among the selected items is enough; OnRemove passes over the categories.
    enable(ID_REMOVE, std::any_of(selected.begin(), selected.end(), [this](HTREEITEM hItem) { return m_Tree.GetItemData(hItem) != 0; }));
    enable(ID_MODIFY, pEntry && pEntry->GetType() != FX_ELEMENT_POINT_LIGHT);
    enable(ID_CREATE_PARTICLE, nCategory == FX_ELEMENT_PARTICLE);
    if (point.x == -1 && point.y == -1) {   // by the keyboard
        const HTREEITEM hItem = m_Tree.GetOnlySelected();
        const RECT rect = hItem ? m_Tree.GetItemRect(hItem, true) : RECT{0, 0, 0, 0};
        point = {rect.left, rect.bottom};
        m_Tree.ClientToScreen(&point);
    }
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

void CParticlePaneView::OnAdd()
{
    const int nKind = GetSelectedCategory();
    if (nKind != FX_ELEMENT_MESH && nKind != FX_ELEMENT_PARTICLE)
        return;
    std::unique_ptr<CToolFXElement> pEntry = CreateFXElement(nKind, false);
    if (CPtcAndMeshAddDlg(*pEntry, false, this).DoModal() != IDOK)
        return;
    // The path goes in as a copy because it is a member of the entry that is being changed. If
    // this fails, the entry is dropped and never reaches the list.
    if (!Manager().ChangeFile(*pEntry, CString(pEntry->m_strFilePath))) {
        ShowMessage(Manager().GetError());
        return;
    }
    const CToolFXElement* pAdded = Manager().AddListEntry(std::move(pEntry));
    m_Tree.SelectOnly(InsertEntry(*pAdded));
    Manager().TellFilesNotShown(pAdded);
}

void CParticlePaneView::OnRemove()
{
    for (const HTREEITEM hItem : m_Tree.GetSelectedItems()) {
        auto* pEntry = reinterpret_cast<CToolFXElement*>(m_Tree.GetItemData(hItem));
        if (!pEntry)
            continue;
        const CString strQuestion = "워크스페쓰에 " + pEntry->m_strName + " 로 만들어진 모든 파티클들도 지워집니다. 그래두 지울라요?";
        if (ShowMessage(strQuestion, "생각좀 해봐!!", MB_YESNO) != IDYES)
            continue;
        // If the user cancels over unsaved particles, this entry and the ones after it stay.
        if (!ShowEntry(nullptr))   // nothing shows what is about to go
            return;
        // Whatever points to the entry goes before it does: first the workspace's elements, then
        // the tree's item. Resources are flushed last, when the entry no longer holds them.
        SendToPane(ID_PANE_WORKSPACE, WM_FX_REMOVE_ELEMENTS, reinterpret_cast<WPARAM>(pEntry));
        m_bBuilding = true;
        m_Tree.DeleteItem(hItem);
        m_bBuilding = false;
        Manager().RemoveListEntry(pEntry);
        Kernel().FlushResources();
    }
    // Selection changes were ignored during the deletions, so what is selected now is shown here.
    OnSelChanged(nullptr, nullptr);
}

void CParticlePaneView::OnModify()
{
    CToolFXElement* pEntry = GetSelectedEntry();
    const CString strFile = pEntry ? pEntry->m_strFilePath : CString();
    if (!pEntry || CPtcAndMeshAddDlg(*pEntry, true, this).DoModal() != IDOK)
        return;
    // The dialog has written the new path into the entry. The old one is put back, so that the
    // generator can still save changes to the file they belong to, and ChangeFile makes the
    // switch.
    const CString strNew = std::exchange(pEntry->m_strFilePath, strFile);
    if (strNew != strFile && Manager().SendToGenerator(WM_FX_EDIT_PARTICLE) == 0 && !Manager().ChangeFile(*pEntry, strNew))
        ShowMessage(Manager().GetError());   // what the generator neither saves nor gives up stays, too
    m_Tree.SetItemText(m_Tree.GetOnlySelected(), pEntry->m_strName.c_str());
    SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_LIST_ENTRY_CHANGED);
    // If the file is the same, the generator still has this entry open, recognises it and keeps
    // its unsaved changes.
    ShowEntry(pEntry);
    Manager().Start();
    if (pEntry->m_strFilePath != strFile)
        Manager().TellFilesNotShown(pEntry);
}

void CParticlePaneView::OnCreateParticle()
{
    std::unique_ptr<CToolFXElement> pEntry = CreateFXElement(FX_ELEMENT_PARTICLE, false);
    if (CPtcCreateDlg(*pEntry, this).DoModal() != IDOK)
        return;
    Kernel().FlushResources();
    // The entry joins the list only after this has succeeded; otherwise it is dropped on return.
    if (!static_cast<CToolFXParticleElement&>(*pEntry).LoadGroup(true)) {
        ShowMessage("파일 쓰기 실패!!\n" + pEntry->m_strFilePath + "\n" + GetErrorText(GetLastError()));
        return;
    }
    m_Tree.SelectOnly(InsertEntry(*Manager().AddListEntry(std::move(pEntry))));
}

void CParticlePaneView::OnLoadPackage()
{
    CFileDialog dialog(true, "fpp", nullptr, OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, PACKAGE_FILTER, this);
    dialog.m_strTitle = "Load Tarnwell Studios Particle List File";
    if (dialog.DoModal() != IDOK)
        return;
    const CString strPath = dialog.GetPathName();
    if (Manager().LoadPackage(strPath))
        Manager().TellFilesNotShown();
    else
        ShowMessage("파일 읽기 실패!!\n" + strPath + "\n" + Manager().GetError());
}

void CParticlePaneView::OnSavePackage()
{
    // A name typed without an extension gets "fpp", and the dialog asks before an existing file is
    // chosen.
    CFileDialog dialog(false, "fpp", nullptr, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, PACKAGE_FILTER, this);
    dialog.m_strTitle = "Save Tarnwell Studios Particle List File";
    if (dialog.DoModal() == IDOK)
        Manager().SavePackage(dialog.GetPathName());
}
