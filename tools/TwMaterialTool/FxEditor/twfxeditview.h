#pragma once
#include "singleton.h"
#include "toolkit.h"

/// The "Output" page: what the effect compiler said last.
class CTwFxEditView : public CEditView, public CSingleton<CTwFxEditView>
{
public:
    bool PreCreateWindow(CREATESTRUCT& create) override
    {
        create.style |= ES_READONLY | ES_AUTOHSCROLL;
        return CEditView::PreCreateWindow(create);
    }
    void OnInitialUpdate() override
    {
        CEditView::OnInitialUpdate();
        SetWindowText("Output view.");
    }
};
