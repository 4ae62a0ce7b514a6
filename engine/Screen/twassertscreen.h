#pragma once

/// Shows the last report of TwAssert over the whole window, once; the scene goes on with the next frame.
void TwAssertReport();

/// Off while a program tells of the reports itself.
extern bool g_bAssertScreen;
