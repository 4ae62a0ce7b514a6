#pragma once
#include "GridScrollView.h"

class CToolFXElement;

/// The frames in which an element of the effect is there.
class CFrameItem : public CGridItem
{
public:
    CToolFXElement* m_pSource = nullptr;   // list entry that it was made from; null: missing
    CToolFXElement* m_pElement = nullptr;
};

/// The effect's elements over its frames. A double-click makes an element from the entry that is selected in the Particle List.
class CFrameGridView : public CGridScrollView
{
public:
    MESSAGE_MAP;

protected:
    std::unique_ptr<CGridItem> CreateItem() override;
    bool OnItemAdding(CGridItem* pItem) override;
    void OnItemSelected(CGridItem* pItem) override;
    void OnItemChanged(CGridItem* pItem) override;
    void OnRulerMoved(int nFrame) override;

private:
    LRESULT OnRebuild(WPARAM bNew, LPARAM);
    LRESULT OnListEntryChanged(WPARAM, LPARAM);
    LRESULT OnElementRemoved(WPARAM pElement, LPARAM);
    LRESULT OnElementSelected(WPARAM pElement, LPARAM);
    LRESULT OnSetTotalFrames(WPARAM nFrames, LPARAM);
    LRESULT OnSetStartFrame(WPARAM pElement, LPARAM nFrame);
    LRESULT OnSetEndFrame(WPARAM pElement, LPARAM nFrame);
    LRESULT OnSetCurrentFrame(WPARAM nFrame, LPARAM);
    LRESULT OnElementNameChanged(WPARAM pElement, LPARAM);
    void OnContextMenu(CWnd* pWnd, POINT point);
    void OnRemove();
    void OnCopyElement();
    void OnPasteElement();
    void OnAddRow() { ChangeRows(1); }
    void OnRemoveRow() { ChangeRows(-1); }

    CFrameItem* GetFrameItem(int n) const { return static_cast<CFrameItem*>(GetItem(n)); }
    int FindItem(WPARAM pElement) const;   // -1: none
    /// Makes an element from the item's source and gives it the item's place.
    void CreateElement(CFrameItem& item, const CToolFXElement* pCopyFrom);
    void ChangeRows(int nChange);

    bool m_bFilling = false;               // the view adds the items itself
    CToolFXElement* m_pCopied = nullptr;   // element to paste
};
