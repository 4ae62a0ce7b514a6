#pragma once
#include "toolkit.h"

/// Captures the mouse and shows the handler every move, and the release of the left button, which ends the loop. So does a
/// lost capture, or the answer false. All other messages go their usual way. false: the mouse was captured already.
bool RunDragLoop(CWnd* pWnd, const std::function<bool(const MSG&)>& onMouse);
