// Everything of the extension toolkit: bars, docking panes, property grid, tabs, trees and panels.
#pragma once
#include "controls_ex.h"
#include "docking.h"
#include "propertygrid.h"
#include "resizing.h"
#include "tabs.h"
#include "taskpanel.h"
#include "toolbox.h"
#include "toolframe.h"

/// The toolkit's own colours; 52 is the grey of frames.
COLORREF ToolkitColor(int nIndex);
const CFont& ToolkitFont();   // 12 pixels
