#pragma once
#include "ColorPickerView.h"
#include "PaneForm.h"
#include "TableColorView.h"

class CTwFXTable;
class CTwFXTableValue;

/// A colour on the bar that stands for a key of a table.
class CBoundColorKey : public CColorKey
{
public:
    CTwFXTableValue* m_pValue = nullptr;
};

/// A colour bar over a table of colours.
class CTableColorCtrl : public CTableColorView
{
public:
    void Bind(CTwFXTable* pTable);   // null: none

protected:
    std::unique_ptr<CColorKey> CreateKey() override { return std::make_unique<CBoundColorKey>(); }
    void OnKeyAdded(CColorKey* pKey) override;
    void OnKeyRemoved(CColorKey* pKey) override;
    void OnKeyChanged(CColorKey* pKey) override;
    virtual void OnTableChanged();

private:
    CTwFXTable* m_pTable = nullptr;   // its element's
};

/// The pane "Table Color": a picker above the bar. Each tells the other of its colour.
class CTableColorPaneView : public CFormView
{
public:
    MESSAGE_MAP;
    CTableColorPaneView();
    void OnInitialUpdate() override;

private:
    LRESULT OnSetTable(WPARAM pTable, LPARAM);
    LRESULT OnPickerColor(WPARAM nColor, LPARAM);
    LRESULT OnKeySelected(WPARAM pKey, LPARAM);

    CColorPickerView* m_pPicker = nullptr;   // both delete themselves
    CTableColorCtrl* m_pTable = nullptr;
};
