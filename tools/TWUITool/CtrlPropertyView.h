#pragma once
#include "PaneForm.h"
#include "PropertySource.h"

/// Shows and edits what is selected: windows, a font look, or a texture page and its pieces.
class CCtrlPropertyView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CCtrlPropertyView();

private:
    void SetUp() override;
    LRESULT OnShowProperties(WPARAM wParam, LPARAM);
    LRESULT OnGridNotify(WPARAM nCode, LPARAM lItem);
    void AddPropertyItem(const PropertyRow& row, CXTPPropertyGridItem* pCategory);
    /// Shows the values and rules as they are now.
    void Refresh();

    CXTPPropertyGrid m_Grid;
    std::shared_ptr<CPropertySource> m_pSource;   // null: nothing is shown
    std::vector<bool> m_Expanded;                 // categories, as their rules said last
};
