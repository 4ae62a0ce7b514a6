#pragma once

/// Shows a report that TwAssert has kept on a screen of its own, once; the scene goes on with the next frame.
void TwAssertReport();
