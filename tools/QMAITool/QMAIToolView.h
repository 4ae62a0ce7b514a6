#pragma once
#include "toolkit.h"

/// The middle of the main frame. It is empty, and leaves its place to the panes.
class CQMAIToolView : public CView
{
public:
    bool PreCreateWindow(CREATESTRUCT& create) override
    {
        const bool bCreated = CView::PreCreateWindow(create);
        create.style &= ~WS_VISIBLE;
        return bCreated;
    }
};
