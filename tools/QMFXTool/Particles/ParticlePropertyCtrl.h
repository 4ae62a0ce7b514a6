#pragma once
#include "toolkit.h"

class CFXPropertyItem;
class CPtcColorPicker;
class CPtcCtrlTableColor;
class CPtcCtrlTableGraph;

/// One row for each parameter of a group: its label, and below it the control that suits it. The parent learns by
/// WM_FX_PARAM_ROW_CHANGED which row the user has changed.
class CParticlePropertyCtrl : public CScrollView
{
public:
    MESSAGE_MAP;
    CParticlePropertyCtrl();
    ~CParticlePropertyCtrl() override;

    bool Create(const RECT& rect, CWnd* pParent, UINT nID);

    void AddRow(const CFXPropertyItem& item);
    void RemoveAllRows();
    int GetRowCount() const { return int(m_Rows.size()); }
    RECT GetRowRect(int nRow) const;   // in the whole column
    /// Puts the item's value and bounds into the row's control, or takes the value from it.
    void ShowItem(int nRow, const CFXPropertyItem& item);
    void ReadItem(int nRow, CFXPropertyItem& item) const;
    // Of the row that has one; null: no row does
    CPtcCtrlTableGraph* GetGraph() const { return m_pGraph; }
    CPtcCtrlTableColor* GetColorTable() const { return m_pColorTable; }
    CWnd* GetControl(int nRow) const;

private:
    struct Row;

    void OnSize(UINT nType, int cx, int cy);
    void OnPaint();
    LRESULT OnControl(WPARAM hControl, LPARAM);
    LRESULT OnGridNotify(WPARAM nCode, LPARAM pItem);
    LRESULT OnPickerColor(WPARAM nColor, LPARAM);
    LRESULT OnKeySelected(WPARAM pKey, LPARAM);
    void Layout();
    void Tell(int nRow);

    std::vector<std::unique_ptr<Row>> m_Rows;
    CPtcCtrlTableGraph* m_pGraph = nullptr;   // the views delete themselves
    CPtcColorPicker* m_pPicker = nullptr;
    CPtcCtrlTableColor* m_pColorTable = nullptr;
};
