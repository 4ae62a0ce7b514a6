/*
 * Shows the keys of one table as grid items and carries edits back to the table. OnSetTable picks
 * table and kind, ShowTable rebuilds the items, and each item points to its key, which the table
 * owns. Adding, moving, removing, resetting and importing end in KeysChanged, which sorts the
 * table, tells the element and redraws the scene. Selecting an item sends its value to the
 * properties pane and, for positions and rotations, sets up the gizmo. Code that takes keys out of
 * the table clears the selection first.
 */
#include "KeyControlView.h"
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "ImportDlg.h"
#include "KeyPathHelper.h"
#include "KeyValueDlg.h"
#include "PaneLink.h"
#include "messages.h"
#include "resource.h"

namespace {

/// How the keys of each kind look.
constexpr struct
{
    const char* szLetter;
    COLORREF nFill, nText;
    int nValueType;
} KINDS[] = {
    {"P", RGB(220, 50, 50), RGB(255, 255, 255), FX_VALUE_POSITION},
    {"R", RGB(50, 50, 220), RGB(255, 255, 255), FX_VALUE_ROTATION},
    {"V", RGB(50, 255, 50), RGB(60, 60, 60), FX_VALUE_SCALE},
};

}

const MsgMap& CKeyControlView::Map()
{
    using View = CKeyControlView;
    static const MsgMap map{CGridScrollView::Map,
                            {Message<&View::OnSetTable>(WM_FX_SET_KEY_TABLE), Message<&View::OnKeyMoved>(WM_FX_KEY_MOVED),
                             Message<&View::OnSetValue>(WM_FX_SET_KEY_VALUE), Message<&View::OnSetElement>(WM_FX_SET_KEY_ELEMENT),
                             Message<&View::OnSetFrames>(WM_FX_SET_KEY_FRAMES), Message<&View::OnFrameMarker>(WM_FX_KEY_FRAME_MARKER),
                             Message<&View::OnGetSelectedKey>(WM_FX_GET_SELECTED_KEY), Wm<WM_CONTEXTMENU, &View::OnContextMenu>(),
                             Command<&View::OnRemoveKey>(ID_REMOVE_KEY), Command<&View::OnRemoveKey>(ID_REMOVE),
                             Command<&View::OnReset>(ID_RESET_KEYS), Command<&View::OnImport>(ID_IMPORT_KEYS)}};
    return map;
}

// Table

LRESULT CKeyControlView::OnSetTable(WPARAM pTable, LPARAM nKind)
{
    const auto* pSelected = static_cast<CKeyItem*>(GetSelectedItem());
    // The selection is remembered as an index, since ShowTable replaces the items. It is kept only
    // when the same table is passed again; another table or -1 drops it.
    const int nSelected = pSelected && reinterpret_cast<CTwFXTable*>(pTable) == m_pTable ? FindKey(pSelected->m_pKey) : -1;
    // WPARAM(-1) means that the present table has changed and is to be shown again; null hides the
    // grid.
    if (pTable != WPARAM(-1)) {
        m_pTable = reinterpret_cast<CTwFXTable*>(pTable);
        m_nKind = m_pTable ? int(nKind) : KIND_NONE;
    } else {
        ShowValue(nullptr);   // the selected key may be gone
    }
    ShowTable();
    SelectItem(nSelected);   // of the same table
    return m_pTable == nullptr;
}

void CKeyControlView::ShowTable()
{
    RemoveAllItems();
    ShowWindow(m_pTable ? SW_SHOW : SW_HIDE);
    if (!m_pTable)
        return;
    // The rows of KINDS stand in the order of the Kind enum, and there is none for KIND_NONE. A
    // table must therefore come with a kind from 0 to 2.
    const auto& look = KINDS[m_nKind];
    for (int i = 0; i < m_pTable->GetKeyCount(); ++i) {
        CTwFXTableValue* pKey = m_pTable->GetKey(i);
        // An item covers one whole frame, so a key at 7.5 is shown at frame 7.
        const int nFrame = int(pKey->m_fTime);
        auto* pItem = static_cast<CKeyItem*>(AddItem(0, nFrame, nFrame + 1, 0, look.nText, look.nFill, look.szLetter));
        pItem->m_pKey = pKey;
        pItem->m_bLocked = nFrame == 0;   // the first key is always there
        pItem->m_bRemovable = nFrame != 0;
    }
}

int CKeyControlView::FindKey(const CTwFXTableValue* pKey) const
{
    // Compares addresses without reading the key, so it may be asked about one that the table has
    // already dropped. The index changes whenever the table is sorted anew.
    for (int i = 0; m_pTable && i < m_pTable->GetKeyCount(); ++i)
        if (m_pTable->GetKey(i) == pKey)
            return i;
    return -1;
}

void CKeyControlView::KeysChanged()
{
    // Needs a table. Sorting comes first, so that the element and the scene meet the keys in their
    // new order.
    m_pTable->Sort();
    if (m_pElement)
        m_pElement->OnKeysChanged();
    Manager().RedrawScene();
}

LRESULT CKeyControlView::OnSetElement(WPARAM pElement, LPARAM)
{
    m_pElement = reinterpret_cast<CToolFXElement*>(pElement);
    return 0;
}

LRESULT CKeyControlView::OnSetFrames(WPARAM nFrames, LPARAM)
{
    SetFrameRange(int(nFrames));
    return 0;
}

LRESULT CKeyControlView::OnFrameMarker(WPARAM nFrame, LPARAM)
{
    CSliderCtrlEx* pRuler = GetTrackSlider(0);
    if (!pRuler || !m_pTable || !m_pElement)
        return 0;
    const int nBefore = pRuler->GetPos();
    // The ruler counts from the element's start, the message from the effect's: frame 45 for an
    // element that starts at 30 is position 15. OnRulerMoved adds the start again.
    pRuler->SetPos(int(nFrame) - int(m_pElement->GetStartFrame()));
    // The position is read back, so the grid is redrawn only if the marker really moved.
    if (pRuler->GetPos() != nBefore)
        Invalidate();
    return 0;
}

void CKeyControlView::OnRulerMoved(int nFrame)
{
    if (!m_pElement)
        return;
    Manager().GoToFrame(nFrame + int(m_pElement->GetStartFrame()));
    Manager().RedrawScene();
}

// Keys

bool CKeyControlView::OnItemAdding(CGridItem* pItem)
{
    if (!m_pTable)
        return false;
    float value[3] = {0, 0, 0};
    bool bTyped = false;
    // Asked before anything is made, so cancelling leaves the table as it was.
    if (!AskKeyValue(m_nKind, this, value, bTyped))
        return false;
    const auto& look = KINDS[m_nKind];
    auto pKey = std::make_unique<CTwFXTableValue>(look.nValueType, float(pItem->m_nStart), value[0], value[1], value[2]);
    // The last key in time is copied, not the one before the new frame: with keys at 0, 10 and 40,
    // a new one at 20 takes the value from 40. It must be fetched before the new key is added.
    if (const CTwFXTableValue* pLast = m_pTable->GetKey(m_pTable->GetKeyCount() - 1); pLast && !bTyped)
        pKey->Set(pLast->GetData());
    pItem->m_strLabel = look.szLetter;
    pItem->m_nFillColor = look.nFill;
    pItem->m_nTextColor = look.nText;
    // Taken before the move below, after which pKey is empty.
    static_cast<CKeyItem*>(pItem)->m_pKey = pKey.get();
    m_pTable->AddKey(std::move(pKey));
    KeysChanged();
    return true;
}

void CKeyControlView::OnItemChanged(CGridItem* pItem)
{
    const CTwFXTableValue* pKey = static_cast<CKeyItem*>(pItem)->m_pKey;
    // The item points to the table's own key, so this moves the key itself; KeysChanged then
    // restores the order.
    static_cast<CKeyItem*>(pItem)->m_pKey->m_fTime = float(pItem->m_nStart);
    KeysChanged();
    if (m_pElement && m_nKind == KIND_POSITION && m_pElement->GetKeyPath())
        m_pElement->GetKeyPath()->SelectOnly(FindKey(pKey));   // its place in the table may be another
}

void CKeyControlView::OnItemRemoved(CGridItem* pItem)
{
    // Property, path and gizmo have to let go while the key is still in the table.
    OnItemSelected(nullptr);
    m_pTable->RemoveKey(static_cast<CKeyItem*>(pItem)->m_pKey);
    KeysChanged();
}

void CKeyControlView::ShowValue(const CKeyItem* pItem) const
{
    // Without an item the property is only locked; the value it shows stays. The data pointer sent
    // below leads straight into the key, and the pane reads it as its own item's kind demands.
    SendToPane(ID_PANE_PROPERTIES, WM_FX_ENABLE_PROPERTY, GetPropertyItem(), pItem != nullptr);
    if (pItem)
        SendToPane(ID_PANE_PROPERTIES, WM_FX_SET_PROPERTY_VALUE, GetPropertyItem(), reinterpret_cast<LPARAM>(pItem->m_pKey->GetData()));
}

void CKeyControlView::OnItemSelected(CGridItem* pSelected)
{
    if (!m_pTable)
        return;
    const auto* pItem = static_cast<CKeyItem*>(pSelected);
    // Comes before the tests for scene and path, so that the property follows the selection even
    // without them.
    ShowValue(pItem);
    CFXToolScene* pScene = Manager().GetScene();
    CKeyPathHelper* pPath = m_pElement ? m_pElement->GetKeyPath() : nullptr;
    if (!pScene || !pPath)
        return;
    if (m_nKind == KIND_POSITION) {
        pPath->SelectOnly(pItem ? FindKey(pItem->m_pKey) : -1);
        if (pItem)
            pScene->GetMoveGizmo().Attach(pPath);
        else
            pScene->GetMoveGizmo().Release();
    } else if (m_nKind == KIND_ROTATION) {
        // A path implies an element, so m_pElement is not null here. Row 3 of the world matrix
        // holds the translation, which puts the gizmo where the element is.
        pScene->GetRotateGizmo().Attach(pItem ? m_pTable : nullptr, D3DXVECTOR3(m_pElement->GetWorldMatrix()->m[3]));
    }
    pScene->Invalidate();
}

LRESULT CKeyControlView::OnKeyMoved(WPARAM, LPARAM)
{
    // The properties pane also sends this after rebuilding its page, as the new grid item knows
    // nothing of the selected key.
    if (const auto* pItem = static_cast<CKeyItem*>(GetSelectedItem()))
        ShowValue(pItem);
    return 0;
}

LRESULT CKeyControlView::OnSetValue(WPARAM, LPARAM pData)
{
    const auto* pItem = static_cast<CKeyItem*>(GetSelectedItem());
    if (!pItem)
        return 1;
    pItem->m_pKey->Set(reinterpret_cast<const void*>(pData));
    return 0;
}

// pIndex is the address of the caller's int. It is written only when the result is 0.
LRESULT CKeyControlView::OnGetSelectedKey(WPARAM pIndex, LPARAM)
{
    const auto* pItem = static_cast<CKeyItem*>(GetSelectedItem());
    if (!pItem)
        return 1;
    *reinterpret_cast<int*>(pIndex) = FindKey(pItem->m_pKey);
    return 0;
}

// Commands

void CKeyControlView::OnContextMenu(CWnd*, POINT point)
{
    if (m_nKind == KIND_NONE)
        return;
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    CMenu* pPopup = menu.FindPopup("Position Context");
    const CGridItem* pItem = GetSelectedItem();
    pPopup->EnableMenuItem(ID_REMOVE_KEY, pItem && pItem->m_bRemovable ? MF_ENABLED : MF_GRAYED);
    pPopup->EnableMenuItem(ID_IMPORT_KEYS, m_nKind == KIND_VALUE ? MF_GRAYED : MF_ENABLED);   // animations move and turn
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

void CKeyControlView::OnRemoveKey()
{
    // Tested again because ID_REMOVE leads here too, and the context menu greys only
    // ID_REMOVE_KEY.
    if (GetSelectedItem() && GetSelectedItem()->m_bRemovable)
        RemoveItem(GetSelectedIndex());
}

void CKeyControlView::OnReset()
{
    if (!m_pTable)
        return;
    OnItemSelected(nullptr);
    m_pTable->Clear();
    // A table keeps a key at frame 0, so a zero value takes the place of the old keys.
    m_pTable->AddKey(std::make_unique<CTwFXTableValue>(KINDS[m_nKind].nValueType, 0.0f, 0.0f));
    KeysChanged();
    // The old items still point to keys that Clear took out, so they have to be rebuilt.
    ShowTable();
}

void CKeyControlView::OnImport()
{
    if (!m_pTable || !m_pElement)
        return;
    // The import may replace all keys, so the gizmo must not stay attached to one of them.
    OnItemSelected(nullptr);
    if (!ImportAnimationKeys(*m_pTable, m_nKind == KIND_ROTATION, m_pElement->GetLength(), this))
        return;
    KeysChanged();
    ShowTable();
}
