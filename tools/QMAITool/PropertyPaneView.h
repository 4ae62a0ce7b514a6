#pragma once
#include "PaneForm.h"

class CAIFunctionData;

/// The parameter values of the selected function call.
class CPropertyPaneView : public CPaneForm
{
public:
    MESSAGE_MAP;
    CPropertyPaneView();

private:
    void SetUp() override;
    LRESULT OnShowParameters(WPARAM pFunction, LPARAM);
    LRESULT OnGridNotify(WPARAM nCode, LPARAM pItem);
    void LimitTexts();   // to what their call's line holds

    CXTPPropertyGrid m_Grid;
    CAIFunctionData* m_pFunction = nullptr;
};
