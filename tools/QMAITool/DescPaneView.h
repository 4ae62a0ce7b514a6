#pragma once
#include "PaneForm.h"

class CAIElementData;

/// The text of a description's field, where each double quote becomes a single one at once: a script cannot hold it.
CString TakeDescription(HWND hEdit);

/// Description of the selected element, which can be edited, or function.
class CDescPaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CDescPaneView();

private:
    void SetUp() override;
    LRESULT OnShowDescription(WPARAM szText, LPARAM pElement);
    void OnTextChange();

    CAIElementData* m_pElement = nullptr;
};
