/*
 * Shows the elements of the effects as bars over frames and rows, and turns changes of the bars
 * into changes of the elements. A new bar gets its element through CreateElement, which asks the
 * Workspace for it, while OnRebuild makes bars for elements that exist already. Changes made
 * elsewhere arrive as messages and alter only the bars. Bars and m_pCopied hold plain pointers to
 * elements they do not own, so OnElementRemoved and OnRebuild have to drop them.
 */
#include "FrameGridView.h"
#include "FXToolManager.h"
#include "PaneLink.h"
#include "messages.h"
#include "resource.h"
#include <algorithm>

constexpr int USUAL_ROWS = 5;

const MsgMap& CFrameGridView::Map()
{
    using View = CFrameGridView;
    static const MsgMap map{
        CGridScrollView::Map,
        {Message<&View::OnRebuild>(WM_FX_REBUILD), Message<&View::OnListEntryChanged>(WM_FX_LIST_ENTRY_CHANGED),
         Message<&View::OnElementRemoved>(WM_FX_ELEMENT_REMOVED), Message<&View::OnElementSelected>(WM_FX_ELEMENT_SELECTED),
         Message<&View::OnSetTotalFrames>(WM_FX_SET_TOTAL_FRAMES), Message<&View::OnSetStartFrame>(WM_FX_SET_START_FRAME),
         Message<&View::OnSetEndFrame>(WM_FX_SET_END_FRAME), Message<&View::OnSetCurrentFrame>(WM_FX_SET_CURRENT_FRAME),
         Message<&View::OnElementNameChanged>(WM_FX_ELEMENT_NAME_CHANGED), Wm<WM_CONTEXTMENU, &View::OnContextMenu>(),
         Command<&View::OnRemove>(ID_REMOVE), Command<&View::OnCopyElement>(ID_COPY_ELEMENT),
         Command<&View::OnPasteElement>(ID_PASTE_ELEMENT), Command<&View::OnAddRow>(ID_ADD_ROW),
         Command<&View::OnRemoveRow>(ID_REMOVE_ROW)}};
    return map;
}

/// The entry that is selected in the Particle List; null: none.
static CToolFXElement* GetSelectedEntry()
{
    CString strName;
    // The pane writes the name through the pointer, so it has to answer before the call returns.
    SendToPane(ID_PANE_PARTICLE_LIST, WM_FX_GET_LIST_SELECTION, reinterpret_cast<WPARAM>(&strName));
    return strName.empty() ? nullptr : Manager().FindListEntry(strName);
}

std::unique_ptr<CGridItem> CFrameGridView::CreateItem()
{
    // While m_bFilling is set the source comes from an existing element, and no selection is
    // needed.
    if (!m_bFilling && !GetSelectedEntry()) {
        ShowMessage("Select one entry in the Particle List first. The new element will show it.");
        return nullptr;
    }
    return std::make_unique<CFrameItem>();
}

bool CFrameGridView::OnItemAdding(CGridItem* pItem)
{
    auto& item = static_cast<CFrameItem&>(*pItem);
    item.m_pSource = GetSelectedEntry();
    const CToolFXObject* pEffect = Manager().GetFirstEffectObject();   // where it goes
    // The end may equal the frame count: with 120 frames, 120 is accepted and 121 is not.
    if (!item.m_pSource || !pEffect || item.m_nEnd > int(pEffect->GetTotalFrames()))
        return false;
    CreateElement(item, nullptr);
    return item.m_pElement != nullptr;
}

void CFrameGridView::CreateElement(CFrameItem& item, const CToolFXElement* pCopyFrom)
{
    item.m_nTextColor = item.m_pSource->m_nTextColor;
    item.m_nFillColor = item.m_pSource->m_nBackColor;
    // The Workspace makes the element and returns its address as the result of the message; null
    // means that there is none.
    item.m_pElement =
        reinterpret_cast<CToolFXElement*>(SendToPane(ID_PANE_WORKSPACE, WM_FX_CREATE_ELEMENT, reinterpret_cast<WPARAM>(item.m_pSource)));
    if (!item.m_pElement)
        return;
    if (pCopyFrom) {
        // CopyFrom replaces the path too, but the element's instance was made from its own file.
        // The path is therefore kept aside and put back.
        const CString strFilePath = item.m_pElement->m_strFilePath;   // of the instance that it has
        item.m_pElement->CopyFrom(*pCopyFrom);
        item.m_pElement->m_strFilePath = strFilePath;
        if (item.m_nEnd - item.m_nStart < pCopyFrom->GetLength()) {   // into a shorter effect
            // Moves the start back until the last key fits. Frames 50 to 110 with the last key at
            // 40, pasted into 80 frames, arrive as 50 to 80; the start becomes 80 - 40 - 1 = 39,
            // and the length 41 holds key 40. With the last key at 90 the start stops at 0, and
            // CutKeys limits the keys to 80 frames.
            item.m_nStart = std::clamp(item.m_nEnd - pCopyFrom->GetLastKeyFrame() - 1, 0, item.m_nStart);
            item.m_pElement->CutKeys(item.m_nEnd - item.m_nStart);
        }
    }
    // Passes row and frames on to the element, so m_pElement must be set by now.
    OnItemChanged(&item);
    item.m_strLabel = item.m_pElement->m_strName;
}

void CFrameGridView::OnItemSelected(CGridItem* pItem)
{
    if (pItem)
        SendToPane(ID_PANE_WORKSPACE, WM_FX_SELECT_ELEMENT, reinterpret_cast<WPARAM>(static_cast<CFrameItem*>(pItem)->m_pElement));
}

/// Gives the element its new frames. When the keys of its position or rotation no longer fit into them, or they don't fit into its
/// effect, the item goes back to the old ones.
void CFrameGridView::OnItemChanged(CGridItem* pItem)
{
    CToolFXElement* pElement = static_cast<CFrameItem*>(pItem)->m_pElement;
    if (!pElement)
        return;
    // The row is taken even if the frames are refused below.
    pElement->m_nRow = pItem->m_nRow;
    // Keys count from the element's start, so a last key at 40 needs a length of at least 41.
    if (pElement->GetLastKeyFrame() >= pItem->m_nEnd - pItem->m_nStart ||
        pItem->m_nEnd > int(Manager().FindEffectOf(*pElement)->GetTotalFrames())) {
        pItem->m_nStart = int(pElement->GetStartFrame());
        pItem->m_nEnd = int(pElement->GetEndFrame());
        return;
    }
    pElement->SetFrames(pItem->m_nStart, pItem->m_nEnd);
    SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, 0, -1);
    Manager().RedrawScene();
}

void CFrameGridView::OnRulerMoved(int nFrame)
{
    Manager().GoToFrame(nFrame);
    Manager().RedrawScene();
}

// Messages

LRESULT CFrameGridView::OnRebuild(WPARAM bNew, LPARAM)
{
    RemoveAllItems();
    // The copied element may be gone after a rebuild, so nothing is left to paste.
    m_pCopied = nullptr;
    // Lets CreateItem make bars without a selected list entry.
    m_bFilling = true;
    int nRows = USUAL_ROWS;
    if (const CToolFXObject* pObject = Manager().GetLongestEffect())
        SetFrameRange(int(pObject->GetTotalFrames()));
    const auto isTaken = [this](const CToolFXElement& element) {
        for (int i = 0; i < GetItemCount(); ++i) {
            const CToolFXElement& other = *GetFrameItem(i)->m_pElement;
            // The end frame is not part of a bar: 0 to 20 and 20 to 40 can share a row, 0 to 21
            // and 20 to 40 cannot.
            if (element.m_nRow == other.m_nRow && element.GetStartFrame() < other.GetEndFrame() &&
                other.GetStartFrame() < element.GetEndFrame())
                return true;
        }
        return false;
    };
    Manager().ForEachElement([&](CToolFXElement& element) {
        // Compares with the bars added so far and tries one row further down until the frames are
        // free. The new row is stored in the element itself, not just in its bar.
        while (isTaken(element))   // by an element of another effect
            ++element.m_nRow;
        const CToolFXElement* pSource = element.m_pSource;
        auto* pItem = static_cast<CFrameItem*>(AddItem(0, int(element.GetStartFrame()), int(element.GetEndFrame()), element.m_nRow,
                                                       pSource ? pSource->m_nTextColor : RGB(0, 0, 0),
                                                       pSource ? pSource->m_nBackColor : RGB(255, 255, 255), element.m_strName.c_str()));
        pItem->m_pSource = element.m_pSource;
        // Must be set before the next element comes, as isTaken reads it from each bar.
        pItem->m_pElement = &element;
        // Rows count from 0, so an element in row 6 needs 7 rows.
        nRows = std::max(nRows, element.m_nRow + 1);
    });
    SetRowCount(nRows);
    UpdateScrollSizes();
    m_bFilling = false;
    return bNew;
}

// The callers pass -1 on as it is, and those that change a bar test the result of GetFrameItem for
// null.
int CFrameGridView::FindItem(WPARAM pElement) const
{
    for (int i = 0; i < GetItemCount(); ++i)
        if (GetFrameItem(i)->m_pElement == reinterpret_cast<CToolFXElement*>(pElement))
            return i;
    return -1;
}

LRESULT CFrameGridView::OnListEntryChanged(WPARAM, LPARAM)
{
    for (int i = 0; i < GetItemCount(); ++i) {
        CFrameItem& item = *GetFrameItem(i);
        if (!item.m_pSource)
            continue;
        // Bars hold copies of the colours, which have to be fetched again when the list entry
        // changes.
        item.m_nTextColor = item.m_pSource->m_nTextColor;
        item.m_nFillColor = item.m_pSource->m_nBackColor;
    }
    Invalidate();
    return 0;
}

LRESULT CFrameGridView::OnElementRemoved(WPARAM pElement, LPARAM)
{
    // A paste after this would otherwise read an element that no longer exists.
    if (reinterpret_cast<CToolFXElement*>(pElement) == m_pCopied)
        m_pCopied = nullptr;
    RemoveItem(FindItem(pElement));
    return 0;
}

LRESULT CFrameGridView::OnElementSelected(WPARAM pElement, LPARAM)
{
    SelectItem(FindItem(pElement));
    return 0;
}

LRESULT CFrameGridView::OnSetTotalFrames(WPARAM nFrames, LPARAM)
{
    SetFrameRange(int(nFrames));
    return 0;
}

LRESULT CFrameGridView::OnSetStartFrame(WPARAM pElement, LPARAM nFrame)
{
    // Only the bar moves. OnItemChanged is not called, so nothing is written back to the element.
    if (CFrameItem* pItem = GetFrameItem(FindItem(pElement)))
        pItem->m_nStart = int(nFrame);
    Invalidate();
    return 0;
}

LRESULT CFrameGridView::OnSetEndFrame(WPARAM pElement, LPARAM nFrame)
{
    if (CFrameItem* pItem = GetFrameItem(FindItem(pElement)))
        pItem->m_nEnd = int(nFrame);
    Invalidate();
    return 0;
}

LRESULT CFrameGridView::OnSetCurrentFrame(WPARAM nFrame, LPARAM)
{
    CSliderCtrlEx* pRuler = GetTrackSlider(0);
    // Frame messages come again and again while an effect runs; the same position needs no redraw.
    if (!pRuler || pRuler->GetPos() == int(nFrame))
        return 0;
    pRuler->SetPos(int(nFrame));
    Invalidate();
    return 0;
}

LRESULT CFrameGridView::OnElementNameChanged(WPARAM pElement, LPARAM)
{
    if (CFrameItem* pItem = GetFrameItem(FindItem(pElement)))
        pItem->m_strLabel = pItem->m_pElement->m_strName;
    Invalidate();
    return 0;
}

// Commands

void CFrameGridView::OnContextMenu(CWnd*, POINT point)
{
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    CMenu* pPopup = menu.FindPopup("Frame Grid Context");
    const auto enable = [pPopup](UINT nID, bool bEnable) { pPopup->EnableMenuItem(nID, bEnable ? MF_ENABLED : MF_GRAYED); };
    enable(ID_REMOVE, GetSelectedItem());
    enable(ID_COPY_ELEMENT, GetSelectedItem());
    enable(ID_PASTE_ELEMENT, m_pCopied);
    pPopup->TrackPopupMenu(TPM_LEFTALIGN | TPM_RIGHTBUTTON, point.x, point.y, this);
}

void CFrameGridView::OnRemove()
{
    if (const auto* pItem = static_cast<CFrameItem*>(GetSelectedItem()))   // the Workspace removes the item too
        SendToPane(ID_PANE_WORKSPACE, WM_FX_REMOVE_ELEMENTS, reinterpret_cast<WPARAM>(pItem->m_pElement), 1);
}

void CFrameGridView::OnCopyElement()
{
    if (const auto* pItem = static_cast<CFrameItem*>(GetSelectedItem()))
        m_pCopied = pItem->m_pElement;
}

void CFrameGridView::OnPasteElement()
{
    // Without a source entry the Workspace has nothing to make the new element from.
    if (!m_pCopied || !m_pCopied->m_pSource)
        return;
    int nRow = 0;
    const auto isUsed = [&] {
        for (int i = 0; i < GetItemCount(); ++i)
            if (GetItem(i)->m_nRow == nRow)
                return true;
        return false;
    };
    // Ends at the first row without any bar: with rows 0, 1 and 3 in use it is 2. This can lie
    // just behind the last row, and then the grid grows by what is needed.
    while (isUsed())
        ++nRow;
    if (nRow >= GetRowCount())
        SetRowCount(nRow + 1);
    m_bFilling = true;
    const CToolFXElement* pCopied = m_pCopied;
    const int nFrames = int(Manager().GetFirstEffectObject()->GetTotalFrames());   // where it goes
    // The limits leave at least one frame: 100 to 150 in an effect of 80 frames becomes 79 to 80.
    // CreateElement may then move the start back to make room for the keys.
    auto* pItem = static_cast<CFrameItem*>(AddItem(0, std::min(int(pCopied->GetStartFrame()), nFrames - 1),
                                                   std::min(int(pCopied->GetEndFrame()), nFrames), nRow, 0, 0,
                                                   pCopied->m_pSource->m_strName.c_str()));
    m_bFilling = false;
    // Needed before CreateElement, which reads the colours from the source and sends it to the
    // Workspace.
    pItem->m_pSource = pCopied->m_pSource;
    CreateElement(*pItem, pCopied);
    UpdateScrollSizes();
    SelectItem(GetItemCount() - 1);
}

void CFrameGridView::ChangeRows(int nChange)
{
    // nChange is a difference, so 10 rows and -1 give 9. The scroll sizes are updated after the
    // count has changed.
    SetRowCount(GetRowCount() + nChange);
    UpdateScrollSizes();
    Invalidate();
}
