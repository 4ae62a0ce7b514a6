#include "TextureListView.h"
#include "LayoutReferences.h"
#include "MainFrm.h"
#include "TwUiToolView.h"
#include "TwUiUVManager.h"
#include "resource.h"
#include "twkernel.h"

const MsgMap& CTextureListView::Map()
{
    static const MsgMap map{CPaneForm::Map,
                            {Notify<&CTextureListView::OnSelChanging>(IDC_TREE, TVN_SELCHANGING),
                             Notify<&CTextureListView::OnSelChanged>(IDC_TREE, TVN_SELCHANGED),
                             Message<&CTextureListView::OnRefresh>(UWM_REFRESH_TEXTURE_LIST)}};
    return map;
}

CTextureListView::CTextureListView() : CPaneForm(IDD_TEXTURE_LIST, IDC_TREE) {}
CImageListView::CImageListView() : CPaneForm(IDD_TEXTURE_LIST, IDC_TREE) {}

void CTextureListView::SetUp()
{
    m_Tree.SubclassDlgItem(IDC_TREE, this);
    CImageList images;
    images.Create(IDB_ICONS);
    m_Tree.SetImageList(images);
}

/// The current page, else the last one, is selected.
LRESULT CTextureListView::OnRefresh(WPARAM, LPARAM)
{
    m_Tree.SelectItemSilent(nullptr);
    m_Tree.DeleteAllItems();
    const HTREEITEM hRoot = m_Tree.InsertItem("Texture List", ICON_ROOT, ICON_ROOT, TVI_ROOT, TVI_LAST, -1);
    HTREEITEM hSelected = hRoot;
    const bool bCurrent = g_UiUV.GetTextureName(g_UiUV.m_nCurTexture) != nullptr;
    for (int i = 0; g_UiUV.GetTextureIDByIndex(i) != -1; ++i) {
        const int nTexture = g_UiUV.GetTextureIDByIndex(i);
        const HTREEITEM hItem = m_Tree.InsertItem(Kernel().GetTextureName(nTexture), ICON_IMAGE, ICON_IMAGE, hRoot, TVI_LAST, nTexture);
        if (!bCurrent || nTexture == g_UiUV.m_nCurTexture)
            hSelected = hItem;
    }
    m_Tree.Expand(hRoot, TVE_EXPAND);
    m_Tree.SelectItemSilent(hSelected);
    g_UiUV.SelectTexture(int(m_Tree.GetItemData(hSelected)));
    CMainFrame::SendToPane(ID_PANE_UV_LIST, UWM_REFRESH_UV_LIST);
    return 0;
}

/// The current page stays marked when the root is clicked.
void CTextureListView::OnSelChanging(NMHDR* pHeader, LRESULT* pResult)
{
    *pResult = reinterpret_cast<const NMTREEVIEW*>(pHeader)->itemNew.hItem == m_Tree.GetRootItem();
}

void CTextureListView::OnSelChanged(NMHDR*, LRESULT*)
{
    const HTREEITEM hItem = m_Tree.GetSelectedItem();
    if (!hItem || !g_UiUV.SelectTexture(int(m_Tree.GetItemData(hItem))))
        return;
    CMainFrame::SendToPane(ID_PANE_UV_LIST, UWM_REFRESH_UV_LIST);
    CTwUiToolView::Redraw();
}

void CTextureListView::DeleteCurrentTexture()
{
    const int nTexture = g_UiUV.m_nCurTexture;
    const std::vector<TwUiUV>* pPieces = g_UiUV.GetUVList(nTexture);
    if (!pPieces)
        return;
    std::set<std::string> pieces;
    for (const TwUiUV& uv : *pPieces)
        pieces.insert(std::to_string(uv.nID));
    const CString strText =
        "The UV List of the Texture it is selected all are eliminated.\n It eliminates?" + DescribeUsers(REFERENCE_PIECE, pieces);
    if (MessageBox(strText.c_str(), "Warning!!", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    g_UiUV.DeleteTexture(nTexture);
    OnRefresh(0, 0);
    CTwUiToolView::Redraw();
}

bool CTextureListView::PreTranslateMessage(MSG* pMsg)
{
    if (pMsg->message != WM_KEYDOWN || pMsg->wParam != VK_DELETE)
        return CPaneForm::PreTranslateMessage(pMsg);
    DeleteCurrentTexture();
    return true;
}
