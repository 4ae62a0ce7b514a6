#pragma once
#include "toolkit.h"

/// The middle of the main frame. It stays empty: the panes do the work.
class CQMAIToolView : public CView
{};
