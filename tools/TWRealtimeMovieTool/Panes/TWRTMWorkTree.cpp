/*
 * Shows the movie as a tree: one root for each kind, objects with folders for their tracks, and
 * cameras with their keys. Nodes store no entity. FindNode leads from an entity to its node by
 * item data and text, and GetEntity goes the opposite way by reading the node and its parents, so
 * the two must agree on layout and captions. Picking a node selects its entity in the document.
 * Menu and key commands work on m_hTarget, which must be set before they run, and make their
 * changes through the document.
 */
#include "TWRTMWorkTree.h"
#include "TWRealtimeMovieToolDoc.h"
#include "resource.h"
#include <algorithm>

namespace {

// Item data: the kind of the node, or of what a root or folder holds
constexpr int ROOT = 0x1000, FOLDER = 0x2000;
// Places in the image list that Create loads from IDB_TREE.
constexpr int FOLDER_IMAGE = 0, OPEN_IMAGE = 1, SETTINGS_IMAGE = 21;

struct RootRow
{
    int nKind;
    const char* szCaption;
    int nImage;
    const char *szInsert, *szRemoveAll;   // null: no menu
};
// The order here is the order in the tree. Areas have no menu texts, so OnRClick shows nothing on
// their root.
constexpr RootRow ROOTS[] = {
    {ENTITY_OBJECT, "Object", 2, "Insert New Object", "Remove all Objects"},
    {ENTITY_WAVE, "Wave", 5, "Insert new Wave", "Remove all waves"},
    {ENTITY_CAMERA, "Camera", 9, "Insert new camera", "Remove all cameras"},
    {ENTITY_AREA, "Area", FOLDER_IMAGE, nullptr, nullptr},
    {ENTITY_LIGHT, "Light", FOLDER_IMAGE, "Insert new light", "Remove all lights"},
    {ENTITY_POINT_LIGHT, "Point Light", FOLDER_IMAGE, "Insert new Point light", "Remove all Point lights"},
    {ENTITY_PACKAGE, "Package", FOLDER_IMAGE, "Insert new Package", "Remove all Packages"},
};

struct FolderRow
{
    int nKind;
    const char* szCaption;
    // Position 0 is the menu that the roots share, so folders start at 1.
    int nMenu;   // position among the root menus
};
constexpr FolderRow FOLDERS[] = {{ENTITY_ACT, "Act", 1}, {ENTITY_LIP, "Lip", 2}, {ENTITY_FACE, "Face", 3}, {ENTITY_BONE, "Bone", 4}};

int GetImage(int nKind)
{
    constexpr struct
    {
        int nKind, nImage;
    } images[] = {{ENTITY_OBJECT, 4}, {ENTITY_ACT, 18},         {ENTITY_LIP, 6},     {ENTITY_FACE, 7},
                  {ENTITY_BONE, 23},  {ENTITY_WAVE, 20},        {ENTITY_CAMERA, 17}, {ENTITY_AREA, 24},
                  {ENTITY_LIGHT, 25}, {ENTITY_POINT_LIGHT, 26}, {ENTITY_PACKAGE, 27}};
    for (const auto& row : images)
        if (row.nKind == nKind)
            return row.nImage;
    return 22;   // a camera's key
}

// GetEntity skips exactly this prefix to read the number back, so key 3 has to read "Path3" in
// both directions.
constexpr const char* KEY_CAPTION = "Path";
CString GetKeyCaption(int nKey) { return KEY_CAPTION + std::to_string(nKey); }

}

const MsgMap& CTWRTMWorkTree::Map()
{
    using Tree = CTWRTMWorkTree;
    // Several commands share a handler: OnInsert and OnRemoveAll learn from the target node which
    // kind is meant, not from the command.
    static const MsgMap map{
        CXTTreeCtrl::Map,
        {ReflectNotify<&Tree::OnSelChanged>(TVN_SELCHANGED), ReflectNotify<&Tree::OnRClick>(NM_RCLICK),
         ReflectNotify<&Tree::OnTreeKey>(TVN_KEYDOWN), Command<&Tree::OnInsert>(ID_INSERT), Command<&Tree::OnInsert>(ID_ADD_ACT),
         Command<&Tree::OnInsert>(ID_ADD_LIP), Command<&Tree::OnInsert>(ID_ADD_FACE), Command<&Tree::OnInsert>(ID_ADD_BONE),
         Command<&Tree::OnRemove>(ID_REMOVE), Command<&Tree::OnRemoveAll>(ID_REMOVE_ALL), Command<&Tree::OnRemoveAll>(ID_REMOVE_TRACKS),
         Command<&Tree::OnSelectView>(ID_SELECT_VIEW), Command<&Tree::OnInsertKey>(ID_INSERT_KEY),
         Command<&Tree::OnUpdateKeyTime>(ID_UPDATE_KEY_TIME), Command<&Tree::OnToggleAlpha>(ID_TOGGLE_ALPHA)}};
    return map;
}

bool CTWRTMWorkTree::Create(CWnd* pParent, UINT nID)
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS;
    if (!CXTTreeCtrl::Create(nStyle, {}, pParent, nID))
        return false;
    CImageList images;
    images.Create(IDB_TREE);
    SetImageList(images);
    // With no document yet this gives the bare roots, as AddChildren then returns at once.
    Rebuild();
    return true;
}

// Nodes

void CTWRTMWorkTree::Rebuild()
{
    SetRedraw(false);
    DeleteAllItems();
    // Carries its kind without the ROOT bit, an exception that FindRoot has to allow for.
    InsertItem("Set", SETTINGS_IMAGE, SETTINGS_IMAGE, TVI_ROOT, TVI_LAST, ENTITY_SETTINGS);
    for (const RootRow& root : ROOTS)
        InsertItem(root.szCaption, root.nImage, root.nImage == FOLDER_IMAGE ? OPEN_IMAGE : root.nImage, TVI_ROOT, TVI_LAST,
                   ROOT | root.nKind);
    // The roots have to stand by now, since AddNode looks them up.
    for (const RootRow& root : ROOTS)
        AddChildren(root.nKind);
    SetRedraw(true);
}

void CTWRTMWorkTree::AddChildren(int nKind, const CString& strOwner)
{
    const CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    if (!pDoc)
        return;
    // An object brings its tracks along through a second call per folder, with its name as the
    // owner. It goes no deeper, because tracks are not objects. AddNode comes first, as it makes
    // the folders that the tracks go into.
    for (const CString& strName : pDoc->GetNames(nKind, strOwner)) {
        AddNode({nKind, strName, strOwner});
        if (nKind == ENTITY_OBJECT)
            for (const FolderRow& folder : FOLDERS)
                AddChildren(folder.nKind, strName);
    }
}

void CTWRTMWorkTree::AddNode(const MovieEntity& entity)
{
    // Tracks have no root of their own, so their parent is looked up below: the folder of their
    // kind under the owner. If the owner is not in the tree, no node is added.
    HTREEITEM hParent = FindRoot(entity.nKind);
    if (entity.IsTrack())
        hParent = FindChild(FindNode({ENTITY_OBJECT, entity.strOwner}), FOLDER | entity.nKind);
    if (!hParent)
        return;
    const int nImage = GetImage(entity.nKind);
    const HTREEITEM hItem = InsertItem(entity.strName.c_str(), nImage, nImage, hParent, TVI_LAST, entity.nKind);
    // The folders are made together with the object, even if they stay empty, so that there is a
    // place to insert tracks from.
    if (entity.nKind == ENTITY_OBJECT)
        for (const FolderRow& folder : FOLDERS)
            InsertItem(folder.szCaption, FOLDER_IMAGE, OPEN_IMAGE, hItem, TVI_LAST, FOLDER | folder.nKind);
    else if (entity.nKind == ENTITY_CAMERA)
        ShowKeys(entity.strName);
    // Done last, because a tree view does not expand a node that has no children yet.
    for (const HTREEITEM hOpened : {hParent, hItem})
        Expand(hOpened, TVE_EXPAND);
}

void CTWRTMWorkTree::ShowKeys(const CString& strCamera)
{
    const HTREEITEM hCamera = FindNode({ENTITY_CAMERA, strCamera});
    if (!hCamera)
        return;
    // Kept aside to be marked again at the end. If a key was selected, its node is deleted and
    // made anew in between; if that key no longer exists, nothing is marked.
    const MovieEntity selection = CTWRealtimeMovieToolDoc::Get()->GetSelection();
    SelectItemSilent(nullptr);   // the camera is not picked by itself
    while (const HTREEITEM hKey = GetChildItem(hCamera))
        DeleteItem(hKey);
    const int nImage = GetImage(ENTITY_CAMERA_KEY);
    // Only the number of keys counts here. Captions come from the position, so three keys give
    // Path0, Path1 and Path2, and all of them are made anew rather than renumbered.
    const int nCount = int(CTWRealtimeMovieToolDoc::Get()->GetNames(ENTITY_CAMERA_KEY, strCamera).size());
    for (int i = 0; i < nCount; ++i)
        InsertItem(GetKeyCaption(i).c_str(), nImage, nImage, hCamera, TVI_LAST, ENTITY_CAMERA_KEY);
    Expand(hCamera, TVE_EXPAND);
    ShowSelection(selection);
}

void CTWRTMWorkTree::RemoveNode(const MovieEntity& entity)
{
    // Nodes below it go too, such as an object's folders and tracks.
    if (const HTREEITEM hItem = FindNode(entity))
        DeleteItem(hItem);
}

void CTWRTMWorkTree::RenameNode(const MovieEntity& entity, const char* szName)
{
    // The entity must still carry the old name, by which the node is found. Tracks and keys find
    // their owner through this text, so they need no change of their own.
    if (const HTREEITEM hItem = FindNode(entity))
        SetItemText(hItem, szName);
}

HTREEITEM CTWRTMWorkTree::FindChild(HTREEITEM hParent, int nData, const CString& strText) const
{
    // A null parent gives null, which lets FindNode nest its searches without checking each step.
    HTREEITEM hItem = hParent ? GetChildItem(hParent) : nullptr;
    // An empty text accepts the first child with the right data; folders are found that way.
    while (hItem && (GetItemData(hItem) != nData || (!strText.empty() && GetItemText(hItem) != strText)))
        hItem = GetNextSiblingItem(hItem);
    return hItem;
}

HTREEITEM CTWRTMWorkTree::FindRoot(int nKind) const
{
    const int nData = nKind == ENTITY_SETTINGS ? ENTITY_SETTINGS : ROOT | nKind;
    HTREEITEM hItem = GetRootItem();
    while (hItem && GetItemData(hItem) != nData)
        hItem = GetNextSiblingItem(hItem);
    return hItem;
}

HTREEITEM CTWRTMWorkTree::FindNode(const MovieEntity& entity) const
{
    if (entity.nKind == ENTITY_SETTINGS)
        return FindRoot(ENTITY_SETTINGS);
    // For a key, strName is the camera and nKey the place: key 2 of camera "A" is the child
    // "Path2" of node "A".
    if (entity.nKind == ENTITY_CAMERA_KEY)
        return FindChild(FindNode({ENTITY_CAMERA, entity.strName}), ENTITY_CAMERA_KEY, GetKeyCaption(entity.nKey));
    // Goes from the object to the folder and from there to the track, as tracks of different
    // objects may share a name.
    if (entity.IsTrack())
        return FindChild(FindChild(FindNode({ENTITY_OBJECT, entity.strOwner}), FOLDER | entity.nKind), entity.nKind, entity.strName);
    return FindChild(FindRoot(entity.nKind), entity.nKind, entity.strName);
}

MovieEntity CTWRTMWorkTree::GetEntity(HTREEITEM hItem) const
{
    const int nData = hItem ? int(GetItemData(hItem)) : ENTITY_SETTINGS;
    // "Set", roots, folders and no node at all give the default entity, which callers treat as the
    // settings.
    if (nData == ENTITY_SETTINGS || nData & (ROOT | FOLDER))
        return {};
    MovieEntity entity = {nData, GetItemText(hItem)};
    if (entity.IsTrack()) {
        // The parent is the folder; the object is one above it.
        entity.strOwner = GetItemText(GetParentItem(GetParentItem(hItem)));
    } else if (nData == ENTITY_CAMERA_KEY) {
        // The number has to be read before strName is replaced by the camera's name: "Path12"
        // gives 12.
        entity.nKey = atoi(entity.strName.c_str() + strlen(KEY_CAPTION));
        entity.strName = GetItemText(GetParentItem(hItem));
    }
    return entity;
}

// Selection and menus

void CTWRTMWorkTree::ShowSelection(const MovieEntity& entity)
{
    // A selected root or folder counts as the settings, so it keeps its mark while those are
    // shown.
    if (GetSelectedItem() && GetEntity(GetSelectedItem()) == entity)
        return;
    const HTREEITEM hItem = entity.nKind == ENTITY_SETTINGS ? nullptr : FindNode(entity);   // else the tree leaps to its top
    SelectItemSilent(hItem);                                                                // none: the next click on any node shows it
    if (hItem)
        EnsureVisible(hItem);
}

void CTWRTMWorkTree::OnSelChanged(NMHDR*, LRESULT*)
{
    CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    const MovieEntity entity = GetEntity(GetSelectedItem());
    pDoc->SelectEntity(entity);
    // While the view follows a camera, picking another one switches the view to it.
    if (entity.nKind == ENTITY_CAMERA && pDoc->m_Bridge.m_bCameraView)
        pDoc->ShowCamera(entity);
}

void CTWRTMWorkTree::OnRClick(NMHDR*, LRESULT*)
{
    POINT point;
    ::GetCursorPos(&point);
    POINT client = point;
    ScreenToClient(&client);
    // Kept in a member because the menu's commands are handled in other methods, which read the
    // target from there.
    m_hTarget = HitTest(client);
    if (!m_hTarget || CTWRealtimeMovieToolDoc::Get()->IsPlaying())
        return;
    // Selects the node as a left click would, so the document shows what the menu is about.
    SelectItem(m_hTarget);
    const int nData = int(GetItemData(m_hTarget));
    CMenu menus, menu;
    if (nData & ROOT) {
        // The search succeeds for each root, since Rebuild makes them from this same table.
        const auto* pRoot =
            std::find_if(std::begin(ROOTS), std::end(ROOTS), [=](const RootRow& row) { return nData == (ROOT | row.nKind); });
        if (!pRoot->szInsert)
            return;
        menus.LoadMenu(IDR_ROOT_MENUS);
        menu = *menus.GetSubMenu(0);
        menu.ModifyMenu(ID_INSERT, MF_STRING, ID_INSERT, pRoot->szInsert);
        menu.ModifyMenu(ID_REMOVE_ALL, MF_STRING, ID_REMOVE_ALL, pRoot->szRemoveAll);
        // Comes after ModifyMenu, which would replace the greyed state with its own flags.
        if (!ItemHasChildren(m_hTarget))
            menu.EnableMenuItem(ID_REMOVE_ALL, MF_GRAYED);
    } else if (nData & FOLDER) {
        menus.LoadMenu(IDR_ROOT_MENUS);
        for (const FolderRow& folder : FOLDERS)
            if (nData == (FOLDER | folder.nKind))
                menu = *menus.GetSubMenu(folder.nMenu);
        if (!ItemHasChildren(m_hTarget))
            menu.EnableMenuItem(ID_REMOVE_TRACKS, MF_GRAYED);
    } else if (nData != ENTITY_SETTINGS) {
        menus.LoadMenu(IDR_NODE_MENU);
        menu = *menus.GetSubMenu(0);
        // The caption is set before the line below greys the item, as ModifyMenu would enable it
        // again. A camera thus shows the text greyed; only its keys can use it.
        if (nData == ENTITY_CAMERA || nData == ENTITY_CAMERA_KEY)
            menu.ModifyMenu(ID_SELECT_VIEW, MF_STRING, ID_SELECT_VIEW, "Select View");
        if (nData != ENTITY_CAMERA_KEY)
            menu.EnableMenuItem(ID_SELECT_VIEW, MF_GRAYED);
        if (nData == ENTITY_OBJECT) {
            menu.AppendMenu(MF_SEPARATOR);
            menu.AppendMenu(MF_STRING, ID_TOGGLE_ALPHA, "Alpha On/Off");
        } else if (nData == ENTITY_CAMERA_KEY) {
            // The first key has none before it, so Path0 offers no insertion while Path1 does.
            if (GetPrevSiblingItem(m_hTarget)) {
                menu.AppendMenu(MF_SEPARATOR);
                menu.AppendMenu(MF_STRING, ID_INSERT_KEY, "Insert a path");
            }
            menu.AppendMenu(MF_SEPARATOR);
            menu.AppendMenu(MF_STRING, ID_UPDATE_KEY_TIME, "Update time");
        }
    } else {
        // The "Set" node has no menu.
        return;
    }
    menu.TrackPopupMenu(TPM_LEFTALIGN, point.x + 5, point.y, this);
}

void CTWRTMWorkTree::OnTreeKey(NMHDR* pHeader, LRESULT* pResult)
{
    *pResult = 0;
    if (reinterpret_cast<const NMKEY*>(pHeader)->wVKey != VK_DELETE || CTWRealtimeMovieToolDoc::Get()->IsPlaying())
        return;
    // OnRemove works on the target, not on the selection, so the key has to set it as the menu
    // does.
    m_hTarget = GetSelectedItem();
    if (GetEntity(m_hTarget).nKind != ENTITY_SETTINGS)   // no root or folder
        OnRemove();
    *pResult = 1;   // its row may be gone
}

void CTWRTMWorkTree::OnInsert()
{
    constexpr struct
    {
        int nKind;
        const char* szFailed;
    } tracks[] = {{ENTITY_ACT, "새로운 Act를 추가하지 못했습니다."},
                  {ENTITY_LIP, "새로운 Lip을 추가하지 못했습니다."},
                  {ENTITY_FACE, "새로운 Face을 추가하지 못했습니다."},
                  {ENTITY_BONE, "새로운 Bone을 추가하지 못했습니다."}};
    // Inserting starts from a root or a folder, so the mask leaves the kind to create: FOLDER |
    // ENTITY_LIP becomes ENTITY_LIP. For a folder the owner is the object above it; for a root it
    // stays empty.
    const int nData = int(GetItemData(m_hTarget));
    const int nKind = nData & ~(ROOT | FOLDER);
    CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    const MovieEntity created = nKind == ENTITY_CAMERA
                                    ? pDoc->CreateCameraHere()   // without a place it would never film
                                    : pDoc->CreateEntity(nKind, nData & FOLDER ? GetItemText(GetParentItem(m_hTarget)) : CString());
    // An empty name means that nothing was created. Only the track kinds listed above then show a
    // message.
    if (!created.strName.empty()) {
        pDoc->SelectEntity(created);
        return pDoc->MoveSelectedToView();
    }
    for (const auto& track : tracks)
        if (track.nKind == nKind)
            AfxMessageBox(track.szFailed);
}

void CTWRTMWorkTree::OnRemove()
{
    CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    // Read before the removal, which may take the node away.
    const MovieEntity entity = GetEntity(m_hTarget);
    if (pDoc->AskToRemove(entity))
        pDoc->RemoveEntity(entity);
}

void CTWRTMWorkTree::OnRemoveAll()
{
    // Asks once for all of them; the loop below does not ask again.
    if (AfxMessageBox("정말로 삭제 하시겠습니까?", MB_YESNO) != IDYES)
        return;
    // Takes the first child each time and relies on its node being gone after the removal.
    // Stopping at the first refusal keeps the loop from trying the same node forever.
    while (const HTREEITEM hItem = GetChildItem(m_hTarget))
        if (!CTWRealtimeMovieToolDoc::Get()->RemoveEntity(GetEntity(hItem)))
            break;
}

void CTWRTMWorkTree::OnSelectView() { CTWRealtimeMovieToolDoc::Get()->ShowCamera(GetEntity(m_hTarget)); }
// The menu offers this only on a key that has another before it.
void CTWRTMWorkTree::OnInsertKey() { CTWRealtimeMovieToolDoc::Get()->InsertCameraKey(GetEntity(m_hTarget)); }

void CTWRTMWorkTree::OnUpdateKeyTime()
{
    if (!CTWRealtimeMovieToolDoc::Get()->SetKeyTime(GetEntity(m_hTarget)))
        AfxMessageBox("The cursor must stand between the times of the points before and after this one.\n"
                      "Where an event films with the camera, its first point comes with the event.",
                      MB_ICONWARNING);
}

// Offered on objects only.
void CTWRTMWorkTree::OnToggleAlpha() { CTWRealtimeMovieToolDoc::Get()->ToggleTranslucent(GetEntity(m_hTarget)); }
