#pragma once

/// Shows the last report of TwAssert over the whole window, once; the scene goes on with the next frame.
void TwAssertReport();
