/*
 * Declares a scrolling grid of keys in which each item is tied to a key of the table being edited.
 * The overrides answer the user's actions in the grid, the message handlers answer other panes,
 * and both work on the same table, kind and element.
 */
#pragma once
#include "GridScrollView.h"

class CToolFXElement;
class CTwFXTable;
class CTwFXTableValue;

/// A key at its frame.
class CKeyItem : public CGridItem
{
public:
    // Owned by the table, so it is valid only while the key is in there.
    CTwFXTableValue* m_pKey = nullptr;
};

/// The keys of one table of the selected element, each at its frame.
class CKeyControlView : public CGridScrollView
{
public:
    MESSAGE_MAP;
    enum Kind
    {
        // At -1, so that the real kinds count from 0 and can serve as array indexes.
        KIND_NONE = -1,
        KIND_POSITION,
        KIND_ROTATION,
        KIND_VALUE
    };

protected:
    std::unique_ptr<CGridItem> CreateItem() override { return std::make_unique<CKeyItem>(); }
    bool OnItemAdding(CGridItem* pItem) override;
    void OnItemSelected(CGridItem* pItem) override;
    void OnItemRemoved(CGridItem* pItem) override;
    void OnItemChanged(CGridItem* pItem) override;
    void OnRulerMoved(int nFrame) override;

private:
    LRESULT OnSetTable(WPARAM pTable, LPARAM nKind);
    LRESULT OnKeyMoved(WPARAM, LPARAM);
    LRESULT OnSetValue(WPARAM, LPARAM pData);
    LRESULT OnSetElement(WPARAM pElement, LPARAM);
    LRESULT OnSetFrames(WPARAM nFrames, LPARAM);
    LRESULT OnFrameMarker(WPARAM nFrame, LPARAM);
    LRESULT OnGetSelectedKey(WPARAM pIndex, LPARAM);
    void OnContextMenu(CWnd* pWnd, POINT point);
    void OnRemoveKey();
    void OnReset();
    void OnImport();

    void ShowTable();
    void KeysChanged();
    int FindKey(const CTwFXTableValue* pKey) const;   // -1: not in the table
    // Index on the properties page of the item that shows the key's value.
    int GetPropertyItem() const { return m_nKind == KIND_VALUE ? 2 : 1; }
    void ShowValue(const CKeyItem* pItem) const;

    CTwFXTable* m_pTable = nullptr;   // the element's
    int m_nKind = KIND_NONE;
    CToolFXElement* m_pElement = nullptr;
};
