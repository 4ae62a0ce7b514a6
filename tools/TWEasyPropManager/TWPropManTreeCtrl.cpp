/*
 * Arranges the document's skins in groups and turns that tree into a skin list and back. A skin's
 * item holds its index in the document as item data, so one skin may stand in several groups, and
 * the document must not renumber its skins while the tree is filled. After each change by the
 * user, OnTreeChanged compares the tree with the skins' bRegistered flags and registers or
 * releases their numbers. While m_bFilling is set, selection handlers do nothing. A drag is
 * handled by the tree and its drop target together, through m_hDragged, m_hDropGroup and
 * m_hDropped.
 */
#include "TWPropManTreeCtrl.h"
#include "GroupNameDlg.h"
#include "SkinListDlg.h"
#include "TWAttrEditView.h"
#include "TWEasyPropManagerDoc.h"
#include "TWPropInfoFormView.h"
#include "TWPropInfoListView.h"
#include "resource.h"
#include "wintext.h"
#include <algorithm>

const MsgMap& CTWPropManTreeCtrl::Map()
{
    using Tree = CTWPropManTreeCtrl;
    static const MsgMap map{CTreeCtrl::Map,
                            {ReflectNotify<&Tree::OnSelChanging>(TVN_SELCHANGING), ReflectNotify<&Tree::OnSelChanged>(TVN_SELCHANGED),
                             ReflectNotify<&Tree::OnBeginDrag>(TVN_BEGINDRAG), Wm<WM_CONTEXTMENU, &Tree::OnContextMenu>(),
                             Wm<WM_KEYDOWN, &Tree::OnKeyDown>(), Command<&Tree::OnAddGroup>(ID_ADD_GROUP),
                             Command<&Tree::OnRenameGroup>(ID_RENAME_GROUP), Command<&Tree::OnDeleteGroup>(ID_DELETE_GROUP),
                             Command<&Tree::OnRegisterSkins>(ID_REGISTER_SKINS)}};
    return map;
}

static CTWEasyPropManagerDoc& GetDoc() { return *CTWEasyPropManagerDoc::Get(); }

void CTWPropManTreeCtrl::CreateInPane(CWnd* pParent)
{
    Create(WS_CHILD | WS_VISIBLE | WS_BORDER | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS, {0, 0, 100, 100},
           pParent, ID_PANE_PROPS);
    CImageList images;
    images.Create(IDB_TREE);
    SetImageList(images);
    m_DropTarget.Register(this);
    Reset();
}

void CTWPropManTreeCtrl::Reset()
{
    // Deleting items can move the selection, and the handlers must not react to items that are
    // about to go.
    m_bFilling = true;
    DeleteAllItems();
    AddGroup("Props", TVI_ROOT);
    m_bFilling = false;
}

HTREEITEM CTWPropManTreeCtrl::AddGroup(const char* szName, HTREEITEM hParent)
{
    return InsertItem(szName, IMAGE_GROUP, IMAGE_GROUP, hParent, TVI_LAST, GROUP);
}

HTREEITEM CTWPropManTreeCtrl::AddSkin(int nSkin, HTREEITEM hGroup)
{
    return InsertItem(GetDoc().GetSkin(nSkin)->strSkinName.c_str(), IMAGE_SKIN, IMAGE_SKIN, hGroup, TVI_LAST, nSkin);
}

std::vector<int> CTWPropManTreeCtrl::GetSkins(HTREEITEM hGroup) const
{
    std::vector<int> skins;
    // Just the direct children count; skins in groups below are left out.
    for (HTREEITEM hItem = GetChildItem(hGroup); hItem; hItem = GetNextSiblingItem(hItem)) {
        if (!IsGroup(hItem))
            skins.push_back(int(GetItemData(hItem)));
    }
    return skins;
}

// Skin lists

int CTWPropManTreeCtrl::Read(const TWSkinList& list)
{
    CTWEasyPropManagerDoc& doc = GetDoc();
    // The flag stays set until UpdateRegistered has run. The loop below registers the numbers
    // itself, and UpdateRegistered must not treat these skins as newcomers and give them other
    // numbers.
    m_bFilling = true;
    DeleteAllItems();
    doc.SelectSkin(-1);
    // The form lets go of its skin before the numbers change. Values typed but not applied are
    // dropped without a question.
    doc.FindView<CTWPropInfoFormView>()->ShowSkin(-1, "");
    doc.ReleaseAllBufferIndices();
    for (int i = 0; i < doc.GetSkinCount(); ++i)   // numbers of the list before mean other skins now
        doc.GetSkin(i)->nBufferIndex = doc.GetSkin(i)->nLinkID = -1;
    CString strMissing, strTaken;
    int nMissing = 0;
    std::vector<HTREEITEM> groups;   // the last one of each depth
    for (const TWSkinListLine& line : list.m_vecLine) {
        if (line.bGroup) {
            // Cutting the vector to the line's depth leaves the parent at its end. With groups of
            // depth 0, 1 and 2 open, a group line of depth 1 leaves one entry and becomes its
            // child. A depth larger than the open groups allow simply hangs below the last one.
            groups.resize(std::min<size_t>(groups.size(), line.nDepth));
            groups.push_back(AddGroup(line.szName, groups.empty() ? TVI_ROOT : groups.back()));
            continue;
        }
        int nSkin;
        PropSkinInfo* pSkin = doc.FindSkin(line.szName, &nSkin);
        if (!pSkin) {
            ++nMissing;
            strMissing += CString(line.szName) + ' ' + std::to_string(line.nBufferIndex) + '\n';
            continue;
        }
        // A skin goes into the group read last; its own depth is not consulted.
        const HTREEITEM hGroup = groups.empty() ? TVI_ROOT : groups.back();
        AddSkin(nSkin, hGroup);
        pSkin->Read(line);
        pSkin->strGroupName = groups.empty() ? "" : GetItemText(hGroup);
        // A skin whose number is taken keeps it all the same. It is merely not registered, and the
        // user is told to change it.
        if (pSkin->nBufferIndex != -1 && !doc.RegisterBufferIndex(pSkin->nBufferIndex, pSkin->strSkinName))
            strTaken += '[' + std::to_string(pSkin->nBufferIndex) + "] Buffer에 다른 Skin이 이미 등록되어 있습니다. '" +
                        pSkin->strSkinName + "'의 index를 변경해 주십시요.\r\n";
        if (IsReservedType(pSkin->nBufferIndex))
            strTaken += '[' + std::to_string(pSkin->nBufferIndex) + "] The map tool needs this number itself. '" + pSkin->strSkinName +
                        "'의 index를 변경해 주십시요.\r\n";
    }
    // This is a second pass, so that skins found in the folder get their numbers before missing
    // ones reserve theirs. If the number is already taken, the missing skin gets nothing.
    for (const TWSkinListLine& line : list.m_vecLine)   // a missing skin may come back, with its number
        if (!line.bGroup && line.nBufferIndex != -1 && !doc.FindSkin(line.szName))
            doc.RegisterBufferIndex(line.nBufferIndex, line.szName);
    for (HTREEITEM hItem = GetRootItem(); hItem; hItem = GetNextSiblingItem(hItem))
        Expand(hItem, TVE_EXPAND);
    UpdateRegistered();
    m_bFilling = false;
    if (!strTaken.empty())
        AfxMessageBox(strTaken.c_str(), MB_OK | MB_ICONWARNING);
    if (nMissing > 0)
        doc.WriteReport("EPMErrorList.txt", "** Prop 폴더에서 찾을 수 없는 skin들 **\n\n" + strMissing);
    return nMissing;
}

/// A list does not say where a group ends, so the skins of a group stand before the groups in it.
void CTWPropManTreeCtrl::AddLines(HTREEITEM hFirst, int nDepth, TWSkinList& list) const
{
    // The first pass writes the skins and the second the groups. A group of depth 0 has its skins
    // and its subgroups at depth 1.
    for (HTREEITEM hItem = hFirst; hItem; hItem = GetNextSiblingItem(hItem)) {
        if (IsGroup(hItem))
            continue;
        list.m_vecLine.push_back(GetDoc().GetSkin(int(GetItemData(hItem)))->MakeLine());
        list.m_vecLine.back().nDepth = nDepth;
    }
    for (HTREEITEM hItem = hFirst; hItem; hItem = GetNextSiblingItem(hItem)) {
        if (!IsGroup(hItem))
            continue;
        // The reference holds until the next line is added. The recursive call may move the
        // vector's memory, so nothing may be written through it afterwards.
        TWSkinListLine& line = list.m_vecLine.emplace_back();
        line.bGroup = true;
        line.nDepth = nDepth;
        CopyText(line.szName, sizeof(line.szName), GetItemText(hItem).c_str());
        AddLines(GetChildItem(hItem), nDepth + 1, list);
    }
}

TWSkinList CTWPropManTreeCtrl::MakeList() const
{
    TWSkinList list;
    AddLines(GetRootItem(), 0, list);
    return list;
}

std::vector<int> CTWPropManTreeCtrl::CountSkins(HTREEITEM hFirst) const
{
    std::vector<int> counts(size_t(GetDoc().GetSkinCount()));
    // Each call covers the given item, its later siblings and everything below them. To count what
    // is inside one group, pass its first child, not the group.
    const std::function<void(HTREEITEM)> count = [&](HTREEITEM hItem) {
        for (; hItem; hItem = GetNextSiblingItem(hItem)) {
            if (!IsGroup(hItem))
                ++counts[size_t(GetItemData(hItem))];
            count(GetChildItem(hItem));
        }
    };
    count(hFirst);
    return counts;
}

void CTWPropManTreeCtrl::UpdateRegistered()
{
    CTWEasyPropManagerDoc& doc = GetDoc();
    const std::vector<int> counts = CountSkins(GetRootItem());
    std::vector<PropSkinInfo*> came, taken;
    for (int i = 0; i < doc.GetSkinCount(); ++i) {
        PropSkinInfo& skin = *doc.GetSkin(i);
        // bRegistered still holds the state after the previous update, so comparing it with the
        // counts tells who came and who left.
        const bool bInTree = counts[size_t(i)] > 0, bBefore = std::exchange(skin.bRegistered, bInTree);
        if (bBefore && !bInTree) {
            skin.strGroupName.clear();
            // The skin itself keeps its number although the table lets it go, so it can claim the
            // number again when it returns.
            doc.ReleaseBufferIndex(skin.nBufferIndex);
        } else if (!bBefore && bInTree && !m_bFilling) {
            came.push_back(&skin);
        }
    }
    // The newcomers first register the numbers they bring; new numbers are sought only after this
    // loop has found out who needs one.
    for (PropSkinInfo* pSkin : came)
        if (pSkin->nBufferIndex != -1 && !doc.RegisterBufferIndex(pSkin->nBufferIndex, pSkin->strSkinName))
            taken.push_back(pSkin);
    CMapNumbers maps(doc.GetStartFolder());
    for (PropSkinInfo* pSkin : taken) {   // another skin got the number while this one was away
        const int nOld = std::exchange(pSkin->nBufferIndex, doc.FindFreeBufferIndex(0, 0, maps));
        doc.RegisterBufferIndex(pSkin->nBufferIndex, pSkin->strSkinName);
        // Links are changed just among those that came together. If A returns with the taken
        // number 50 and gets 70, a returning skin linked to 50 now points to 70. Skins that stayed
        // in the tree mean the present owner of 50 and are left alone.
        for (PropSkinInfo* pOther : came)
            if (pOther->nLinkID == nOld)
                pOther->nLinkID = pSkin->nBufferIndex;
    }
    if (!taken.empty())
        doc.FindView<CTWPropInfoListView>()->Fill();
}

void CTWPropManTreeCtrl::OnTreeChanged()
{
    // Read calls UpdateRegistered by itself instead, since a list just read does not count as
    // modified.
    UpdateRegistered();
    GetDoc().SetListModified();
}

// The user

/// The form keeps its skin while it holds a value that is refused.
void CTWPropManTreeCtrl::OnSelChanging(NMHDR* pHeader, LRESULT* pResult)
{
    const HTREEITEM hItem = reinterpret_cast<const NMTREEVIEW*>(pHeader)->itemNew.hItem;
    // A result other than 0 makes the tree keep its selection. Groups pass without a question,
    // because selecting one leaves the form as it is.
    if (!m_bFilling && hItem && !IsGroup(hItem))
        *pResult = !GetDoc().FindView<CTWPropInfoFormView>()->OfferChanges();
}

void CTWPropManTreeCtrl::OnSelChanged(NMHDR*, LRESULT*)
{
    const HTREEITEM hItem = GetSelectedItem();
    if (m_bFilling || !hItem || IsGroup(hItem))
        return;
    const int nSkin = int(GetItemData(hItem));
    const HTREEITEM hGroup = GetParentItem(hItem);
    GetDoc().SelectSkin(nSkin);   // the model decides about the grid
    GetDoc().FindView<CTWPropInfoFormView>()->ShowSkin(nSkin, hGroup ? GetItemText(hGroup) : "");
}

/// Who has just chosen a prop here changes the colour for its cells.
void CTWPropManTreeCtrl::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    auto* pCells = GetDoc().FindView<CTWAttrEditView>();
    if (nKey == VK_SPACE && pCells->IsWindowVisible())
        pCells->SendMessage(WM_KEYDOWN, nKey);
    else
        CTreeCtrl::OnKeyDown(nKey, nRepeat, nFlags);
}

void CTWPropManTreeCtrl::OnContextMenu(CWnd*, POINT point)
{
    POINT client = point;
    ScreenToClient(&client);
    UINT nHit = 0;
    HTREEITEM hItem = HitTest(client, &nHit);
    // WM_CONTEXTMENU gives -1, -1 when it comes from the keyboard, so the menu opens below the
    // selected item instead.
    if (point.x == -1 && point.y == -1) {   // by the keyboard
        hItem = GetSelectedItem();
        const RECT rect = hItem ? GetItemRect(hItem, true) : RECT{0, 0, 0, 0};
        point = {rect.left, rect.bottom};
        ClientToScreen(&point);
    } else if (!(nHit & TVHT_ONITEM)) {
        return;
    }
    if (!hItem)
        return;
    // The menu commands work on the selected item, so the one that was clicked has to be selected
    // first. The form may refuse to leave for a skin, but a skin's entries are grey anyway.
    SelectItem(hItem);
    CMenu menu;
    menu.LoadMenu(IDR_TREE_MENU);
    CMenu* pPopup = menu.GetSubMenu(0);
    for (const UINT nID : {ID_ADD_GROUP, ID_RENAME_GROUP, ID_DELETE_GROUP, ID_REGISTER_SKINS})
        pPopup->EnableMenuItem(nID, IsGroup(hItem) ? MF_ENABLED : MF_GRAYED);
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

void CTWPropManTreeCtrl::OnAddGroup()
{
    const HTREEITEM hParent = GetSelectedItem();
    CGroupNameDlg dialog("", this);
    if (!hParent || dialog.DoModal() != IDOK || dialog.m_strName.empty())
        return;
    AddGroup(dialog.m_strName.c_str(), hParent);
    Expand(hParent, TVE_EXPAND);
    OnTreeChanged();
}

void CTWPropManTreeCtrl::OnRenameGroup()
{
    const HTREEITEM hItem = GetSelectedItem();
    if (!hItem)
        return;
    CGroupNameDlg dialog(GetItemText(hItem), this);
    if (dialog.DoModal() != IDOK || dialog.m_strName.empty())
        return;
    SetItemText(hItem, dialog.m_strName.c_str());
    OnTreeChanged();
}

void CTWPropManTreeCtrl::OnDeleteGroup()
{
    const HTREEITEM hItem = GetSelectedItem();
    if (!hItem || (GetChildItem(hItem) && AfxMessageBox("자식 노드들이 존재 합니다. 지우시겠습니까?", MB_YESNO | MB_ICONQUESTION) != IDYES))
        return;
    const std::vector<int> all = CountSkins(GetRootItem()), below = CountSkins(GetChildItem(hItem));
    std::vector<int> leaving;
    // A skin leaves the tree only if all its places are below this group. With two places and one
    // of them here, the counts are 1 and 2, and it stays.
    for (int i = 0; i < int(all.size()); ++i)
        if (below[size_t(i)] > 0 && below[size_t(i)] == all[size_t(i)])
            leaving.push_back(i);
    // The question comes before anything is deleted, so a refusal leaves the tree unchanged.
    if (!GetDoc().ConfirmRemoval(leaving))
        return;
    DeleteItem(hItem);
    if (!GetRootItem())
        Reset();   // there must be a group to go on with
    OnTreeChanged();
}

void CTWPropManTreeCtrl::OnRegisterSkins()
{
    const HTREEITEM hGroup = GetSelectedItem();
    if (!hGroup || !IsGroup(hGroup))
        return;
    // New models are fetched before the dialog opens, so they can be chosen too.
    GetDoc().AddNewSkins();
    CSkinListDlg dialog(GetSkins(hGroup), this);
    if (dialog.DoModal() != IDOK)
        return;
    const std::vector<int> all = CountSkins(GetRootItem());
    std::vector<int> leaving = GetSkins(hGroup);
    // What remains are skins that the dialog no longer has and that stand in no other place. One
    // with a second place stays in the tree and needs no question.
    std::erase_if(leaving, [&](int nSkin) {
        return all[size_t(nSkin)] > 1 || std::find(dialog.m_Skins.begin(), dialog.m_Skins.end(), nSkin) != dialog.m_Skins.end();
    });
    if (!GetDoc().ConfirmRemoval(leaving))
        return;
    // One byte of the name's array is kept for the closing zero. The limit counts bytes, and a
    // Korean letter takes two, so 31 of them fill 62 of the 63.
    constexpr size_t nLongest = sizeof TWSkinListLine::szName - 1;
    CString strLong;
    // The predicate also collects the names for the message. That works because erase_if calls it
    // once for each element.
    std::erase_if(dialog.m_Skins, [&](int nSkin) {
        const CString& strName = GetDoc().GetSkin(nSkin)->strSkinName;
        strLong += strName.size() > nLongest ? strName + '\n' : "";
        return strName.size() > nLongest;
    });
    if (!strLong.empty())
        AfxMessageBox((strLong + "\nSkin lists hold names of 63 letters, or 31 Korean ones.").c_str(), MB_ICONWARNING);
    m_bFilling = true;
    for (HTREEITEM hItem = GetChildItem(hGroup); hItem;) {
        // The next item is fetched first, because a deleted item can no longer be asked for its
        // sibling. Groups below this one stay.
        const HTREEITEM hNext = GetNextSiblingItem(hItem);
        if (!IsGroup(hItem))
            DeleteItem(hItem);
        hItem = hNext;
    }
    // The skins are added behind any subgroups, which does no harm to a saved list, as AddLines
    // writes skins first.
    for (const int nSkin : dialog.m_Skins) {
        AddSkin(nSkin, hGroup);
        GetDoc().GetSkin(nSkin)->strGroupName = GetItemText(hGroup);
    }
    // The flag must be off before OnTreeChanged, or UpdateRegistered would pass over the new skins
    // and leave their numbers unregistered.
    m_bFilling = false;
    Expand(hGroup, TVE_EXPAND);
    OnTreeChanged();
}

// Drag and drop

void CTWPropManTreeCtrl::OnBeginDrag(NMHDR* pHeader, LRESULT*)
{
    m_hDragged = reinterpret_cast<const NMTREEVIEW*>(pHeader)->itemNew.hItem;
    SelectItem(m_hDragged);
    m_hDropped = nullptr;
    COleDataSource source;   // the tree itself knows what is dragged
    // DoDragDrop returns when the drag has ended. Until then the drop target's methods run inside
    // this call and leave the copied item in m_hDropped, or null if nothing was dropped.
    const UINT nEffect = source.DoDragDrop();
    // Without a dragged item OnDragOver refuses whatever is dragged here from elsewhere.
    const HTREEITEM hDragged = std::exchange(m_hDragged, nullptr);
    if (!m_hDropped)
        return;
    // A move is a copy whose original is deleted. The copy is selected first, so that the tree
    // need not choose another item when the selected one goes. Registration is updated after both
    // steps, so a moved skin never counts as gone.
    if (nEffect == DROPEFFECT_MOVE) {
        SelectItem(m_hDropped);
        DeleteItem(hDragged);
    }
    OnTreeChanged();
}

bool CTWPropManTreeCtrl::Holds(HTREEITEM hAncestor, HTREEITEM hItem) const
{
    // An item also holds itself, so a group cannot be dropped on itself either.
    while (hItem && hItem != hAncestor)
        hItem = GetParentItem(hItem);
    return hItem != nullptr;
}

HTREEITEM CTWPropManTreeCtrl::CopyItem(HTREEITEM hItem, HTREEITEM hGroup)
{
    int nImage, nSelected;
    GetItemImage(hItem, nImage, nSelected);
    // The copy gets the same item data, so a copied skin is a second place of the same skin, not a
    // new one. The target must not lie inside hItem, or the loop below would go on copying its own
    // copies; OnDragOver sees to that with Holds.
    const HTREEITEM hCopy = InsertItem(GetItemText(hItem).c_str(), nImage, nSelected, hGroup, TVI_LAST, GetItemData(hItem));
    for (HTREEITEM hChild = GetChildItem(hItem); hChild; hChild = GetNextSiblingItem(hChild))
        CopyItem(hChild, hCopy);
    return hCopy;
}

UINT CPropTreeDropTarget::OnDragOver(CWnd*, COleDataObject*, UINT nKeyFlags, POINT point)
{
    constexpr int nEdge = 10;
    if (!m_Tree.m_hDragged)
        return DROPEFFECT_NONE;
    RECT client;
    m_Tree.GetClientRect(&client);
    // Within 10 pixels of the upper or lower edge, each call scrolls by one visible row, before
    // the item under the mouse is looked up.
    if (point.y < nEdge || point.y >= client.bottom - nEdge) {   // a row comes into view
        const HTREEITEM hFirst = m_Tree.GetFirstVisibleItem();
        const HTREEITEM hNext = m_Tree.GetNextItem(hFirst, point.y < nEdge ? TVGN_PREVIOUSVISIBLE : TVGN_NEXTVISIBLE);
        if (hNext)
            m_Tree.SelectSetFirstVisible(hNext);
    }
    HTREEITEM hItem = m_Tree.HitTest(point);
    // Over a skin, the group around it is meant. A skin at the top level has none, so nothing can
    // be dropped there.
    if (hItem && !m_Tree.IsGroup(hItem))
        hItem = m_Tree.GetParentItem(hItem);
    m_Tree.m_hDropGroup = hItem && !m_Tree.Holds(m_Tree.m_hDragged, hItem) ? hItem : nullptr;
    m_Tree.SelectDropTarget(m_Tree.m_hDropGroup);
    if (!m_Tree.m_hDropGroup)
        return DROPEFFECT_NONE;
    m_Tree.Expand(m_Tree.m_hDropGroup, TVE_EXPAND);
    // Shift keeps the original in its place; without it OnBeginDrag deletes the original after the
    // drop.
    return nKeyFlags & MK_SHIFT ? DROPEFFECT_COPY : DROPEFFECT_MOVE;
}

void CPropTreeDropTarget::OnDragLeave(CWnd*)
{
    m_Tree.m_hDropGroup = nullptr;
    m_Tree.SelectDropTarget(nullptr);
}

bool CPropTreeDropTarget::OnDrop(CWnd* pWnd, COleDataObject*, UINT, POINT)
{
    // The group is taken before OnDragLeave, which clears it along with the highlight.
    const HTREEITEM hGroup = m_Tree.m_hDropGroup;
    OnDragLeave(pWnd);
    m_Tree.m_hDropped = hGroup ? m_Tree.CopyItem(m_Tree.m_hDragged, hGroup) : nullptr;
    return m_Tree.m_hDropped != nullptr;
}
