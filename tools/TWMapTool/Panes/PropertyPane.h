#pragma once
#include "CustomItems.h"

class CTWMapToolDoc;

/// Return and Escape lead back to the map, which also has the keys that are pressed on a group's title.
class CMapPropertyGrid : public CXTPPropertyGrid
{
public:
    bool PreTranslateMessage(MSG* pMsg) override;
};

/// A pane with a property grid whose items are described by a file. Their ids say what they edit.
class CTWPropertyPane : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(CWnd* pParent, UINT nID);
    void AddCategory(const char* szCaption);
    /// Under the last category, of a type that the files name; null: there is no such type.
    virtual CXTPPropertyGridItem* AddItem(const CString& strType, const char* szCaption, UINT nID, const char* szValue);
    CXTPPropertyGridItem* FindItem(UINT nID) const { return m_Grid.FindItem(nID); }
    CXTPPropertyGrid& GetGrid() { return m_Grid; }

protected:
    /// The user has changed a value; the document takes it over.
    virtual void Apply(UINT nID, const GRID_ITEM_VALUE& value) = 0;
    /// The values are those of one; what is entered holds for all.
    virtual bool ShowsOneOfSeveral() const { return false; }
    static CTWMapToolDoc& Doc();

    CMapPropertyGrid m_Grid;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnSetFocus(CWnd*) { m_Grid.SetFocus(); }
    LRESULT OnGridNotify(WPARAM nCode, LPARAM lItem);

    CXTPPropertyGridItem* m_pCategory = nullptr;
};

/// The sizes of a prop, with their dialog.
class CMapScaleItem : public CCustomItemScale
{
public:
    using CCustomItemScale::CCustomItemScale;
    bool IsValue(const char* szText) const override;

private:
    void OnEditScale() override;
};
