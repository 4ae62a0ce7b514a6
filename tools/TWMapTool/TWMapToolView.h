#pragma once
#include "PageTabView.h"

/// The middle of the main frame: the map's 3D view and the trigger editor.
class CTWMapToolView : public CPageTabView
{
public:
    MESSAGE_MAP;
    enum Page
    {
        PAGE_MAP,
        PAGE_TRIGGER
    };

private:
    void OnPageChanged(int nOld, int nNew) override;
    int OnCreate(CREATESTRUCT* pCreate);
};
