/*
 * Passes on what the user does in a button, a combo box or a tree as a WM_FX_ message to the
 * parent. Button and combo get their own notifications reflected back from the parent and then
 * send their window handle with the new state. The tree handles key and mouse itself and sends the
 * item's handle instead. A surface that paints nothing and a property row with a file dialog
 * complete the set.
 */
#include "NotifyingControls.h"
#include "messages.h"
#include "resource.h"

const MsgMap& CButtonEx::Map()
{
    static const MsgMap map{CButton::Map, {ReflectControl<&CButtonEx::OnClicked>(BN_CLICKED)}};
    return map;
}

void CButtonEx::OnClicked() { GetParent()->SendMessage(WM_FX_BUTTON_CLICKED, reinterpret_cast<WPARAM>(m_hWnd), GetCheck()); }

const MsgMap& CComboExt::Map()
{
    static const MsgMap map{CComboBox::Map, {ReflectControl<&CComboExt::OnSelChange>(CBN_SELCHANGE)}};
    return map;
}

void CComboExt::OnSelChange() { GetParent()->SendMessage(WM_FX_COMBO_SELCHANGE, reinterpret_cast<WPARAM>(m_hWnd), GetCurSel()); }

const MsgMap& CTreeCtrlEx::Map()
{
    static const MsgMap map{CXTTreeCtrl::Map,
                            {Wm<WM_KEYDOWN, &CTreeCtrlEx::OnKeyDown>(), Wm<WM_LBUTTONDOWN, &CTreeCtrlEx::OnLButtonDown>()}};
    return map;
}

void CTreeCtrlEx::UseCheckImages()
{
    CImageList images;
    images.Create(IDB_CHECK);
    SetImageList(images, true);
}

void CTreeCtrlEx::ToggleCheck(HTREEITEM hItem)
{
    constexpr UINT nNoBox = 0, nEmpty = 1;
    // The tree keeps the number of the state image in bits 12 to 15: 0 is no box, 1 an empty one,
    // 2 a checked one.
    const UINT nBox = GetItemState(hItem, TVIS_STATEIMAGEMASK) >> 12;
    if (nBox == nNoBox)
        return;
    const bool bCheck = nBox == nEmpty;
    // Set before the message goes out, so that a parent that asks the tree sees the new state.
    SetCheck(hItem, bCheck);
    GetParent()->SendMessage(WM_FX_TREE_CHECK, reinterpret_cast<WPARAM>(hItem), bCheck);
}

void CTreeCtrlEx::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    if (nKey == VK_SPACE && GetSelectedItem())
        ToggleCheck(GetSelectedItem());
    else
        CXTTreeCtrl::OnKeyDown(nKey, nRepeat, nFlags);
}

void CTreeCtrlEx::OnLButtonDown(UINT nFlags, POINT point)
{
    UINT nHit = 0;
    const HTREEITEM hItem = HitTest(point, &nHit);
    // A click on the box does not reach the base class, so it leaves the selection alone.
    if (hItem && nHit == TVHT_ONITEMSTATEICON)
        ToggleCheck(hItem);
    else
        CXTTreeCtrl::OnLButtonDown(nFlags, point);
}

void SelectRowAt(CXTTreeCtrl& tree, POINT point)
{
    tree.ScreenToClient(&point);
    const HTREEITEM hItem = tree.HitTest(point);
    // A row already selected is left so, which keeps a selection of several rows for the menu.
    if (hItem && !tree.GetItemState(hItem, TVIS_SELECTED))
        tree.SelectOnly(hItem);
}

const MsgMap& CStaticNoEraBack::Map()
{
    static const MsgMap map{CStatic::Map,
                            {Wm<WM_PAINT, &CStaticNoEraBack::OnPaint>(), Wm<WM_ERASEBKGND, &CStaticNoEraBack::OnEraseBkgnd>()}};
    return map;
}

CXTPPropertyGridItemFile::CXTPPropertyGridItemFile(const char* szCaption, const char* szValue, CString* pBound)
    : CXTPPropertyGridItem(szCaption, szValue, pBound)
{
    SetFlags(ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
}

void CXTPPropertyGridItemFile::OnInplaceButtonDown()
{
    const CString& e = m_strExtension;
    // For the extension txt this gives "txt Files (*.txt)|*.txt|All Files (*.*)|*.*||".
    const CString strFilter = e + " Files (*." + e + ")|*." + e + "|All Files (*.*)|*.*||";
    CFileDialog dialog(true, e.c_str(), e.c_str(), OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, strFilter.c_str());
    if (dialog.DoModal() != IDOK)
        return;
    OnValueChanged(dialog.GetPathName().c_str());
    Invalidate();
}
