#pragma once
#include "toolkit.h"

/// Captures the mouse and shows the handler every move, and the release of the left button, which ends the loop. So does a
/// lost capture, the right button, Escape, or the answer false. Other keys and commands wait for the next time, and all other
/// messages go their usual way. false: the mouse was captured already.
bool RunDragLoop(CWnd* pWnd, const std::function<bool(const MSG&)>& onMouse);
