#pragma once
#include "PageTabView.h"

/// The pages of the main window: values of one prop, its cells, and all props in a list.
class CTWEasyPropManagerView : public CPageTabView
{
public:
    MESSAGE_MAP;

private:
    int OnCreate(CREATESTRUCT* pCreate);
};
