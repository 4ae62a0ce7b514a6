/*
 * Builds a tree with one root node for each sub-mesh and, below it, its effect file and textures,
 * and lets the user change both. A node's item data says which sub-mesh or sampler it stands for,
 * and its image decides which context menu fits. Selecting a node fills the property grid. Right
 * and double clicks store the node in m_hClickedItem, which the menu commands then read. A new
 * effect brings a rebuild of the whole tree, whereas a new texture rewrites the text of one node.
 */
#include "twsubmeshview.h"
#include "mainfrm.h"
#include "resource.h"
#include "twdiagnostics.h"
#include "twmtbridge.h"
#include "wintext.h"

namespace {

// Item data: what a node is, and its number
enum
{
    // Sub-mesh 3 is stored as 10003 and sampler 2 as 30002. GetSampler tells them apart by size
    // alone, so sub-mesh numbers must stay below 20000.
    DATA_SUBMESH = 10000,
    DATA_SAMPLER = 30000
};
constexpr int ROWS_A_COLUMN = 15;   // of the menu of effect files

CTwMeshInfoMgr& MeshInfo() { return *CTwMeshInfoMgr::GetInstance(); }
CTwMTBridge& Bridge() { return *CTwMTBridge::GetInstance(); }

CString GetSamplerText(int nSubMesh, int nSampler)
{
    const CTwSamplerInfo& sampler = MeshInfo().GetSubMesh(nSubMesh).Samplers[nSampler];
    return std::to_string(nSampler) + ", " + GetFileNameFromPath(sampler.strFile.c_str()) + ':' + sampler.strName;
}

}

const MsgMap& CTwSubMeshView::Map()
{
    using View = CTwSubMeshView;
    static const MsgMap map{CXTTreeView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), ReflectNotify<&View::OnSelChanged>(TVN_SELCHANGED),
                             ReflectNotify<&View::OnClick>(NM_CLICK), ReflectNotify<&View::OnRightClick>(NM_RCLICK),
                             ReflectNotify<&View::OnDoubleClick>(NM_DBLCLK), Command<&View::OnShowSubMesh>(ID_SHOW_SUBMESH),
                             Command<&View::OnReplaceTexture>(ID_TEXTURE_REPLACE), Command<&View::OnDeleteTexture>(ID_TEXTURE_DELETE),
                             Command<&View::OnFxHeading>(ID_FX_HEADING), CommandRange<&View::OnPickFx>(ID_FX_FIRST, ID_FX_LAST)}};
    return map;
}

int CTwSubMeshView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CXTTreeView::OnCreate(pCreate) == -1)
        return -1;
    // Keeps the selected node marked while the focus is in another pane, such as the property
    // grid.
    ModifyStyle(0, TVS_SHOWSELALWAYS);
    SetFont(&ToolkitFont());
    CImageList images;
    images.Create(IDB_TREE);
    GetTreeCtrl().SetImageList(images);
    return 0;
}

HTREEITEM CTwSubMeshView::InsertNode(const char* szText, int nImage, HTREEITEM hParent, LPARAM nData, bool bBold)
{
    const HTREEITEM hItem = GetTreeCtrl().InsertItem(szText, nImage, nImage, hParent, TVI_LAST, nData);
    if (bBold)
        GetTreeCtrl().SetItemState(hItem, TVIS_BOLD, TVIS_BOLD);
    return hItem;
}

void CTwSubMeshView::RebuildTree()
{
    // With the selection cleared first, OnSelChanged finds no item and loads no page while the
    // nodes are being deleted.
    GetTreeCtrl().SelectItem(nullptr);
    GetTreeCtrl().DeleteAllItems();
    // The handle died with its node, and the menu commands test for null before they use it.
    m_hClickedItem = nullptr;
    for (int i = 0; i < MeshInfo().GetSubMeshCount(); ++i)
        AddSubMesh(i);
}

void CTwSubMeshView::SelectSubMesh(int nSubMesh)
{
    HTREEITEM hItem = GetTreeCtrl().GetRootItem();
    // Looks at the root nodes only, as each sub-mesh has one there. For -1 none matches, and the
    // loop runs out to null.
    while (hItem && GetSubMesh(hItem) != nSubMesh)
        hItem = GetTreeCtrl().GetNextSiblingItem(hItem);
    if (!hItem)
        return;
    GetTreeCtrl().SelectItem(hItem);
    GetTreeCtrl().EnsureVisible(hItem);
}

void CTwSubMeshView::AddSubMesh(int nSubMesh)
{
    static constexpr int samplerImages[] = {IMAGE_TEXTURE, IMAGE_CUBE_TEXTURE, IMAGE_VOLUME_TEXTURE};   // by kind
    const CTwSubMeshInfo& subMesh = MeshInfo().GetSubMesh(nSubMesh);
    // The two headings and the effect node carry the sub-mesh's number too, so GetSubMesh can read
    // it from them directly.
    const LPARAM nData = DATA_SUBMESH + nSubMesh;
    const CString strText = subMesh.strName + ", (" + std::to_string(MeshInfo().GetPrimitiveCount(nSubMesh)) + '/' +
                            MeshInfo().GetPrimitiveTypeName(nSubMesh) + ')';
    const HTREEITEM hSubMesh = InsertNode(strText.c_str(), IMAGE_SUBMESH, TVI_ROOT, nData, true);
    const HTREEITEM hFx = InsertNode("Fx", IMAGE_FX_FOLDER, hSubMesh, nData, true);
    const HTREEITEM hSamplers = InsertNode("Sampler", IMAGE_SAMPLER_FOLDER, hSubMesh, nData, true);
    InsertNode(subMesh.strFx.c_str(), IMAGE_FX, hFx, nData, false);
    // nKind indexes samplerImages, so it must be 0, 1 or 2. A sampler node holds its place in
    // Samplers, not its sub-mesh.
    for (int j = 0; j < int(subMesh.Samplers.size()); ++j)
        InsertNode(GetSamplerText(nSubMesh, j).c_str(), samplerImages[subMesh.Samplers[j].nKind], hSamplers, DATA_SAMPLER + j, false);
    for (const HTREEITEM hItem : {hSubMesh, hFx, hSamplers})
        GetTreeCtrl().Expand(hItem, TVE_EXPAND);
}

int CTwSubMeshView::GetImage(HTREEITEM hItem)
{
    int nImage = -1, nSelected = -1;
    GetTreeCtrl().GetItemImage(hItem, nImage, nSelected);
    return nImage;
}

int CTwSubMeshView::GetSampler(HTREEITEM hItem)
{
    // No item counts as data 0, which is below DATA_SAMPLER and so gives -1. Callers can pass the
    // result of a hit test as it is.
    const auto nData = int(hItem ? GetTreeCtrl().GetItemData(hItem) : 0);
    return nData >= DATA_SAMPLER ? nData - DATA_SAMPLER : -1;
}

int CTwSubMeshView::GetSubMesh(HTREEITEM hItem)
{
    // A sampler's parent is the "Sampler" heading, which holds the sub-mesh's number, so one step
    // up is enough. Unlike GetSampler, this needs a real item.
    if (GetSampler(hItem) != -1)
        hItem = GetTreeCtrl().GetParentItem(hItem);
    return int(GetTreeCtrl().GetItemData(hItem)) - DATA_SUBMESH;
}

void CTwSubMeshView::OnSelChanged(NMHDR*, LRESULT*)
{
    if (const HTREEITEM hItem = GetTreeCtrl().GetSelectedItem())
        CTwPropertyControl::GetInstance()->ShowSubMesh(GetSubMesh(hItem));
}

void CTwSubMeshView::OnClick(NMHDR*, LRESULT*)
{
    const HTREEITEM hItem = GetTreeCtrl().GetSelectedItem();
    if (!hItem)
        return;
    // Clicking the node that is already selected sends no selection change, so a page that has
    // since been replaced is brought back here.
    if (CTwPropertyControl::GetInstance()->GetSubMesh() != GetSubMesh(hItem))   // a light's page is there
        OnSelChanged(nullptr, nullptr);
    CMainFrame::Get()->ShowProperties();
}

HTREEITEM CTwSubMeshView::FindItemAtCursor()
{
    POINT point;
    GetCursorPos(&point);
    // The cursor comes in screen coordinates, but HitTest expects those of the tree's client area.
    ScreenToClient(&point);
    return GetTreeCtrl().HitTest(point);
}

void CTwSubMeshView::OnRightClick(NMHDR*, LRESULT*)
{
    m_hClickedItem = FindItemAtCursor();
    if (!m_hClickedItem)
        return;
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    CMenu* pPopup = nullptr;
    // The image is tested because the item data can't tell a sub-mesh from its headings or its
    // effect node. The "Sampler" heading falls to the default and gets no menu.
    switch (GetImage(m_hClickedItem)) {
    case IMAGE_SUBMESH:
        pPopup = menu.GetSubMenu(POPUP_SUBMESH);
        // The check mark means "visible", the reverse of the stored flag.
        if (!MeshInfo().GetSubMesh(GetSubMesh(m_hClickedItem)).bHidden)
            pPopup->CheckMenuItem(ID_SHOW_SUBMESH, MF_CHECKED);
        break;
    case IMAGE_FX:
    case IMAGE_FX_FOLDER:
        pPopup = menu.GetSubMenu(POPUP_FX);
        AddFxFiles(*pPopup);
        break;
    case IMAGE_TEXTURE:
    case IMAGE_CUBE_TEXTURE:
    case IMAGE_VOLUME_TEXTURE:
        pPopup = menu.GetSubMenu(POPUP_SAMPLER);
        break;
    default:
        return;
    }
    POINT point;
    GetCursorPos(&point);
    pPopup->TrackPopupMenu(TPM_RIGHTBUTTON, point.x, point.y, this);
}

/// One entry for each effect file: X does not compile, * has changes that are not saved.
void CTwSubMeshView::AddFxFiles(CMenu& menu)
{
    const CString strNow = MeshInfo().GetSubMesh(GetSubMesh(m_hClickedItem)).strFx;
    menu.AppendMenu(MF_MENUBREAK);
    for (int i = 0; i < Bridge().GetFxCount(); ++i) {
        const FxFileEntry& entry = *Bridge().GetFxEntry(i);
        const CString strName = GetFileNameFromPath(entry.strPath.c_str());
        // Entries 15, 30 and so on start a new column. Entry 0 is left out because it would
        // otherwise pass the remainder test too.
        const UINT nBreak = i > 0 && i % ROWS_A_COLUMN == 0 ? MF_MENUBARBREAK : 0;
        // Only the file name is compared, without folder or case, since strFx is matched against a
        // name stripped of its path.
        const UINT nCheck = _stricmp(strName.c_str(), strNow.c_str()) == 0 ? MF_CHECKED : 0;
        const char* szMark = entry.bCompileFailed ? " X" : entry.bModified ? " *" : "";
        // The command number carries the entry's index, which OnPickFx gets back by subtracting
        // ID_FX_FIRST. The numbers must fit below ID_FX_LAST, where the message map's range ends.
        menu.AppendMenu(nBreak | nCheck, ID_FX_FIRST + UINT(i), (strName + szMark).c_str());
    }
}

void CTwSubMeshView::OnDoubleClick(NMHDR*, LRESULT*)
{
    // OnReplaceTexture works on m_hClickedItem, so a double click has to set it just as a right
    // click does.
    m_hClickedItem = FindItemAtCursor();
    if (GetSampler(m_hClickedItem) != -1)
        OnReplaceTexture();
}

void CTwSubMeshView::OnShowSubMesh()
{
    if (m_hClickedItem)
        MeshInfo().ToggleSubMeshHidden(GetSubMesh(m_hClickedItem));
}

// The text is read afresh from the mesh info, so call this after SetTexture. The item must be a
// sampler's.
void CTwSubMeshView::RefreshSamplerNode(HTREEITEM hItem)
{
    MeshInfo().SetModified();
    GetTreeCtrl().SetItemText(hItem, GetSamplerText(GetSubMesh(hItem), GetSampler(hItem)).c_str());
}

void CTwSubMeshView::OnReplaceTexture()
{
    if (GetSampler(m_hClickedItem) == -1)
        return;
    CFileDialog dialog(true, ".dds", nullptr, OFN_HIDEREADONLY, "DDS Texture file(*.dds, *.bmp, *.tga)|*.dds;*.bmp;*.tga||", this);
    if (dialog.DoModal() != IDOK)
        return;
    const CString strPath = dialog.GetPathName();
    // 0 means success. On failure the node keeps its text and the mesh is not marked as modified.
    if (MeshInfo().SetTexture(GetSubMesh(m_hClickedItem), GetSampler(m_hClickedItem), strPath.c_str()) == 0)
        return RefreshSamplerNode(m_hClickedItem);
    TwClearAssertText();   // the engine's own report of the same
    AfxMessageBox(("텍스쳐 파일(" + strPath + ")의 로딩에 실패했습니다.").c_str(), MB_ICONERROR);
}

void CTwSubMeshView::OnDeleteTexture()
{
    if (GetSampler(m_hClickedItem) == -1)
        return;
    MeshInfo().SetTexture(GetSubMesh(m_hClickedItem), GetSampler(m_hClickedItem), nullptr);
    RefreshSamplerNode(m_hClickedItem);
}

// "No" is the default button, so pressing Enter without reading declines the effect.
static bool AskForStiffFx(const std::string& path)
{
    const CString strWhat =
        " does not move with bones. In battles this part would stand stiff, or not be seen.\nDo you want it all the same?";
    TwClearAssertText();   // what else the engine does not like about it
    return AfxMessageBox((GetFileNameFromPath(path.c_str()) + strWhat).c_str(), MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) == IDYES;
}

void CTwSubMeshView::OnPickFx(UINT nID)
{
    const FxFileEntry* pEntry = Bridge().GetFxEntry(int(nID - ID_FX_FIRST));
    if (!m_hClickedItem || !pEntry)
        return;
    // These are the entries marked X in the menu: they can be clicked, but only beep.
    if (pEntry->bCompileFailed)
        return MessageBeep(MB_ICONWARNING);
    const int nSubMesh = GetSubMesh(m_hClickedItem);
    // The question comes up only if the first test fails. Declining leaves before the grid or the
    // mesh is touched.
    if (!MeshInfo().MovesWithFx(nSubMesh, pEntry->strPath.c_str()) && !AskForStiffFx(pEntry->strPath))
        return;
    // The grid's rows and colour dialogs belong to the old effect's page, so they go before the
    // effect is replaced. If loading then fails, the grid stays empty.
    CTwPropertyControl::GetInstance()->ResetContent();
    if (MeshInfo().PickFx(nSubMesh, pEntry->strPath.c_str()) != 0) {
        AfxMessageBox(("(" + pEntry->strPath + ") fx 파일 로딩 실패").c_str(), MB_ICONERROR);
        return;
    }
    // Rebuilding discards every handle, m_hClickedItem included, which is why nSubMesh was read
    // earlier. Selecting the sub-mesh again then fills the grid through OnSelChanged.
    RebuildTree();
    SelectSubMesh(nSubMesh);
}
