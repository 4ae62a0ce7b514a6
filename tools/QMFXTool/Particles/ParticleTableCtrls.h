#pragma once
#include "TableColorPaneView.h"
#include "TableGraphPaneView.h"

// The tables of an emitter, edited in the particle generator, which learns of every change.

/// Alpha or scale over a particle's life.
class CPtcCtrlTableGraph : public CTableGraphCtrl
{
public:
    CPtcCtrlTableGraph() { SetMaxKeyCount(100); }

protected:
    float GetValueScale() const override { return m_nKind == KIND_SCALE ? 1 : 100; }
    int GetRangeOfKind(int nKind) const override { return nKind == KIND_SCALE ? 1000 : 200; }
    void OnTableChanged() override;
};

/// Colour over a particle's life.
class CPtcCtrlTableColor : public CTableColorCtrl
{
protected:
    void OnTableChanged() override;
};

/// Picks the colour of the selected key.
class CPtcColorPicker : public CColorPickerView
{};
