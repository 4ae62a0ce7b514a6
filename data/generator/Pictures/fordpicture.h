#pragma once
#include "paint.h"

/// The ford at dusk: hills, the river with its row of posts, reeds and spears on the near bank.
void PaintFord(Paint& picture);
