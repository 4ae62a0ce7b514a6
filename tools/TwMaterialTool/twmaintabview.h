#pragma once
#include "singleton.h"
#include "toolkit.h"

/// The middle of the main frame: the 3D view, the editor of effect files and what their compiler says.
class CTwMainTabView : public CXTTabView, public CSingleton<CTwMainTabView>
{
public:
    MESSAGE_MAP;

    void ActivateFxEditor();   // ready for typing
    void FocusSkinView();      // unless another page is shown
    void ActivateOutput() { SetActivePage(PAGE_OUTPUT); }

    void OnPageChanged(int nOld, int nNew) override;

private:
    enum
    {
        PAGE_SKIN_VIEW,
        PAGE_FX_EDITOR,
        PAGE_OUTPUT
    };

    int OnCreate(CREATESTRUCT* pCreate);
};
