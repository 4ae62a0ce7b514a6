#pragma once
#include "PaneForm.h"
#include "TableGraphView.h"

class CTwFXTable;
class CTwFXTableValue;

/// A point of the graph that stands for a key of a table.
class CBoundGraphKey : public CGraphKey
{
public:
    CTwFXTableValue* m_pValue = nullptr;
};

/// A graph over a table of single numbers. Times run from 0 to 1; the kind tells what the numbers are.
class CTableGraphCtrl : public CTableGraphView
{
public:
    enum Kind
    {
        KIND_ALPHA,
        KIND_SCALE,
        KIND_CUSTOM
    };

    void Bind(CTwFXTable* pTable, int nKind);   // null: none

protected:
    std::unique_ptr<CGraphKey> CreateKey() override { return std::make_unique<CBoundGraphKey>(); }
    void OnKeyAdded(CGraphKey* pKey) override;
    void OnKeyRemoved(CGraphKey* pKey) override;
    void OnKeyChanged(CGraphKey* pKey) override;

    /// Units of the axis for a value of 1.
    virtual float GetValueScale() const { return 100; }
    virtual int GetRangeOfKind(int nKind) const { return nKind == KIND_SCALE ? 1000 : 100; }
    virtual void OnTableChanged();

    int m_nKind = -1;

private:
    CTwFXTable* m_pTable = nullptr;   // its element's
};

/// The pane "Table Graph".
class CTableGraphPaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CTableGraphPaneView();

private:
    void SetUp() override;
    LRESULT OnSetTable(WPARAM pTable, LPARAM nKind);

    CTableGraphCtrl* m_pGraph = nullptr;   // deletes itself
};
