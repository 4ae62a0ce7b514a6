#pragma once
#include "toolkit.h"

/// The middle of the main frame. It is empty, and leaves its place to the panes.
class CQMAIToolView : public CView
{
public:
    void OnInitialUpdate() override { ShowWindow(SW_HIDE); }
};
